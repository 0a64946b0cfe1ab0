import type { House } from '../house.ts'
import { NoticeType } from '../notices/kinds.ts'
import { cycleAt, isLeftOut, nextReminder } from './cycles.ts'
import type { Dues } from './dues.ts'
import type { Journal, Journals } from './journals.ts'
import type { Template, Templates } from './templates.ts'

/** Whoever was away isn't asked for each day anew. */
const YEAR = 366 * 24 * 3_600_000

/** People are asked for the journals that they still owe: at the template's time, or when its owner says so. */
export function openJournalReminders(
  { service, notices, jobs }: House,
  templates: Templates,
  journals: Journals,
  dues: Dues,
) {
  const { clock } = service
  const remind = jobs.later(
    'journal reminder',
    ({ id, customer_id }: { id: number; customer_id: number }) => {
      const found = templates.find({ staff_id: 0, customer_id }, id)
      if (!found?.is_remind || found.status !== 1) return
      const now = clock.stamp()
      // Where the service was off at that time, people may be asked for the same journal once more today.
      const isLast = nextReminder(now, found) >= cycleAt(now, found).next
      if (isLast && !isLeftOut(clock.today(), found)) askMissing(found, customer_id)
      schedule(found, customer_id)
    },
    { within: YEAR },
  )
  function schedule(found: Template, customer_id: number) {
    const about = { id: found.journal_setting_id, customer_id }
    if (found.is_remind && found.status === 1) remind.at(nextReminder(clock.stamp(), found), about)
    else remind.drop(about)
  }
  /** Asks whoever is missing in the newest stretch and can still write, and says how many that were. */
  function askMissing(found: Template, customer_id: number) {
    const [stretch] = dues.stretches(found.journal_setting_id)
    const missing = new Set(stretch ? dues.missing(stretch, found) : [])
    const asked = templates.writersOf(found, customer_id).filter(({ staff_id }) => missing.has(staff_id))
    notices.send(
      asked.map(({ staff_id }) => staff_id),
      {
        notice_type: NoticeType.journal,
        title: found.name,
        content: `请填写${found.name}`,
        card: {
          type: 2,
          content: `请填写${found.name}`,
          journal_type: found.type,
          status: 0,
          journal_setting_id: found.journal_setting_id,
          cycle: stretch?.day,
        },
      },
    )
    return asked.length
  }
  /** Something was written for a stretch, sent or taken back: lists count it, and who was asked for it sees how it stands. */
  function settle({ staff_id, cycle_id, journal_setting_id }: Journal) {
    const stretch = dues.count(cycle_id)
    if (!stretch) return
    const { journal_id, create_time } = journals.lastFor(staff_id, cycle_id) ?? {}
    notices.change(NoticeType.journal, '', {
      of: staff_id,
      where: { type: 2, journal_setting_id, journal_type: stretch.type, cycle: stretch.day },
      card: { status: Number(Boolean(journal_id)), journal_id, submit_time: create_time },
      isRead: Boolean(journal_id),
    })
  }
  const drop = (id: number, customer_id: number) => remind.drop({ id, customer_id })
  return { schedule, drop, askMissing, settle }
}
export type JournalReminders = ReturnType<typeof openJournalReminders>
