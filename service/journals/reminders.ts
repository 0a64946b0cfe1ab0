import type { House } from '../house.ts'
import { NoticeType } from '../notices/kinds.ts'
import { cycleAt, nextReminder } from './cycles.ts'
import type { Me } from './journals.ts'
import { isSkipped, type Statistics } from './statistics.ts'
import type { Template, Templates } from './templates.ts'

/** Whoever was away isn't asked for each day anew. */
const YEAR = 366 * 24 * 3_600_000

/** People are asked for the journals that they still owe: at the template's time, or when its owner says so. */
export function openJournalReminders(
  { service, people, notices, jobs }: House,
  templates: Templates,
  statistics: Statistics,
) {
  const { clock } = service
  const remind = jobs.later(
    'journal reminder',
    ({ id, customer_id }: { id: number; customer_id: number }) => {
      const found = templates.find({ staff_id: 0, customer_id }, id)
      if (!found?.is_remind || found.status !== 1) return
      const owner = people.staff(found.owner_staff_id)
      if (owner && !isSkipped(found, cycleAt(clock.stamp(), found))) askMissing(owner, found)
      schedule(found, customer_id)
    },
    { within: YEAR },
  )
  function schedule(found: Template, customer_id: number) {
    const about = { id: found.journal_setting_id, customer_id }
    if (found.is_remind && found.status === 1) remind.at(nextReminder(clock.stamp(), found), about)
    else remind.drop(about)
  }
  /** Says how many have been asked. */
  function askMissing(me: Me, found: Template) {
    const late = statistics.silentNow(me, found)
    notices.send(
      late.map(({ staff_id }) => staff_id),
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
          cycle: cycleAt(clock.stamp(), found).day,
        },
      },
    )
    return late.length
  }
  const drop = (id: number, customer_id: number) => remind.drop({ id, customer_id })
  return { schedule, drop, askMissing }
}
export type JournalReminders = ReturnType<typeof openJournalReminders>
