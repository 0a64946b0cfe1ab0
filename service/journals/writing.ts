/*
 * Takes a journal from its form to its readers, and serves the draft kept beside it. Submitting
 * and editing check the form, store it through `journals.write` and end in `send`, which either
 * tells the readers at once or leaves the journal's id with the release job, which tells them when
 * it runs. Deleting drops that job as well. Reminders are settled after each of these steps, since
 * each may change what somebody still has to write. What `get` returns for the draft is handed
 * back to the caller.
 */
import { refuse } from '../frame.ts'
import { checkSignature } from '../ground/signature.ts'
import type { House } from '../house.ts'
import { checkLength, isMoment, num, orMade, orNum, orText } from '../input.ts'
import { NoticeType } from '../notices/kinds.ts'
import type { Dues } from './dues.ts'
import { JournalFieldType, type FormField, isMissing, textOf } from './fields.ts'
import { BASE, type Journal, type Journals, type Me } from './journals.ts'
import type { JournalReminders } from './reminders.ts'
import { numbers, template, type Templates } from './templates.ts'

/** Journals are written, sent now or later, changed and taken back. */
export function writingCalls(
  { service, people, notices, jobs }: House,
  {
    templates,
    journals,
    dues,
    reminders,
  }: { templates: Templates; journals: Journals; dues: Dues; reminders: JournalReminders },
) {
  const { get, post, clock } = service
  const one = { journal_setting_id: num }
  const which = { journal_id: num }

  const readersOf = ({ journal_id }: Journal) => journals.readers(journal_id).map(({ staff_id }) => staff_id)
  /** Its readers learn of a journal; those who have `heard` of it see what it says now, as long as it is for them. */
  function tell(journal: Journal, heard: readonly number[] = []) {
    // The template may not be found: the title then falls back to a general word, and the notices
    // still go out, since only an `is_notice` of 0 holds them back.
    const found = templates.find(journal, journal.journal_setting_id)
    const { journal_id, journal_setting_id, form, create_time, staff_id } = journal
    const content = form.slice(0, 3).map((field) => ({ name: field.name, value: textOf(field) }))
    const readers = readersOf(journal)
    // With `heard` 3 and 4 and readers 4 and 5, the card of 3 is marked deleted, that of 4 gets
    // the new content, and only 5 is sent a new notice below. The set keeps 4 from being handled
    // twice.
    for (const one of new Set([...heard, ...readers]))
      notices.change(NoticeType.journal, journal_id, {
        of: one,
        where: { type: 1 },
        card: readers.includes(one) ? { content, is_delete: 0 } : { is_delete: 1 },
      })
    notices.send(found?.is_notice === 0 ? [] : readers.filter((one) => !heard.includes(one)), {
      notice_type: NoticeType.journal,
      title: `${people.staff(staff_id)?.real_name ?? ''}的${found?.name ?? '日志'}`,
      about: journal_id,
      card: { type: 1, journal_id, journal_setting_id, submit_time: create_time, content },
    })
  }
  // The job is given the id alone, so it tells what `journals.release` returns at that moment.
  // Where that returns nothing, nobody is told.
  const release = jobs.later('release journal', (id: number) => {
    const journal = journals.release(id)
    if (!journal) return
    tell(journal)
    reminders.settle(journal)
  })

  const fields = {
    ...one,
    recipient_staff_id: orMade,
    recipient_cc_staff_id: orMade,
    form: template.form,
    is_release: orNum(1),
    reservation_release_time: orText(),
  }
  function check(given: { recipient_staff_id: string; form: FormField[] }) {
    if (!numbers(given.recipient_staff_id).length) refuse('请选择汇报人')
    const missing = given.form.find((field) => field.required && isMissing(field))
    // Only the first missing field is named; the lengths and signatures are looked at once nothing
    // required is missing.
    if (missing) refuse(`${missing.name} 必填`)
    for (const field of given.form) {
      checkLength(textOf(field))
      if (field.type === JournalFieldType.signature && field.value) checkSignature(String(field.value))
    }
  }
  function checkTime({
    is_release,
    reservation_release_time: time,
  }: Pick<Journal, 'is_release' | 'reservation_release_time'>) {
    if (is_release) return
    // Exactly 16 characters, because the next check compares with a stamp cut to 16 and `send`
    // appends the seconds.
    if (time.length !== 'YYYY-MM-DD HH:mm'.length || !isMoment(time)) refuse('请选择定时发送时间')
    // Text of this form sorts as time does. At 09:30:45 a time of 09:30 on the same day is refused
    // and 09:31 is accepted.
    if (time <= clock.stamp().slice(0, 16)) refuse('定时发送时间需晚于当前时间')
  }
  /** Sends it now or at its time, to those who haven't heard of it yet. */
  function send(journal: Journal, heard?: readonly number[]) {
    const { journal_id, release_status, reservation_release_time } = journal
    if (release_status) {
      // A journal that was waiting for its time may be sent now instead; without this its job
      // would still be there to tell the readers again.
      release.drop(journal_id)
      tell(journal, heard)
    } else release.at(`${reservation_release_time}:00`, journal_id)
    reminders.settle(journal)
    return { journal_id }
  }
  post(`${BASE}/submit`, fields, (me, { journal_setting_id, ...given }) => {
    const found = templates.writable(me).find((one) => one.journal_setting_id === journal_setting_id)
    if (!found) refuse('该模板已停用，或您不在提交人范围内')
    check(given)
    checkTime(given)
    // The cycle is stored with the journal, which is how `lastFor` finds an earlier one of the
    // same cycle. Templates with `is_multiple` set skip that test.
    const cycle_id = dues.toWrite(me, found)
    if (!found.is_multiple && journals.lastFor(me.staff_id, cycle_id))
      refuse('本周期已提交过日志，不能重复提交')
    return send(journals.write(me, { journal_setting_id, cycle_id }, given))
  })
  post(`${BASE}/journalEdit`, { ...fields, ...which }, (me, { journal_id, journal_setting_id, ...given }) => {
    const journal = journals.own(me, journal_id)
    if (journal.journal_setting_id !== journal_setting_id) refuse('日志与模板不符')
    if (templates.find(me, journal.journal_setting_id)?.is_modify === 0) refuse('该日志不允许修改')
    if (journals.isRead(journal)) refuse('日志已被查看，不能修改')
    check(given)
    // This is the status before the edit. Nobody has been told of an unreleased journal, so it may
    // get another time or go out now, and no `heard` is passed.
    if (!journal.release_status) {
      checkTime(given)
      return send(journals.write(me, journal, given))
    }
    // What the others can see already isn't taken back.
    const heard = readersOf(journal)
    // `heard` was read before this write, which brings its own recipients. Whatever the client
    // sent, the journal stays released, so its time needs no check.
    return send(journals.write(me, journal, { ...given, is_release: 1, reservation_release_time: '' }), heard)
  })
  post(`${BASE}/journalDelete`, which, (me, { journal_id: id }) => {
    const journal = journals.own(me, id)
    if (journals.isRead(journal)) refuse('日志已被查看，不能删除')
    // Dropped along with the journal, or a waiting one would still come up for release after its
    // removal.
    release.drop(id)
    journals.remove(me, id)
    notices.change(NoticeType.journal, id, { card: { is_delete: 1 } })
    reminders.settle(journal)
  })
  /** Those who get all that is written on a template belong to it, not to a draft: they may be others by then. */
  const usual = (me: Me, id: number) => {
    const { recipient_staff_id = '', cc_staff_id = '' } = templates.find(me, id) ?? {}
    return { recipients: numbers(recipient_staff_id), copies: numbers(cc_staff_id) }
  }
  post(`${BASE}/saveDraft`, fields, (me, { journal_setting_id: id, ...draft }) =>
    journals.saveDraft(me, id, { ...draft, usual: usual(me, id) }),
  )
  const draft = get(`${BASE}/getDraft`, one, (me, { journal_setting_id: id }) => {
    const draft = journals.draft(me, id)
    if (!draft) return null
    const { recipient_staff_id, recipient_cc_staff_id, usual: then, ...rest } = draft
    const now = usual(me, id)
    // Say the usual recipients were 2 and 3 when the draft was saved and are 3 and 4 now, and the
    // draft names 2, 3 and 9. Then 3 stays as still usual, 9 stays as the writer's own choice, and
    // 2 is left out. 4 isn't added here. A draft without `usual` keeps everybody.
    const chosen = (list: string, role: keyof typeof now) =>
      numbers(list)
        .filter((one) => now[role].includes(one) || !then?.[role].includes(one))
        .map(journals.person)
    return {
      ...rest,
      recipient_staff_list: chosen(recipient_staff_id, 'recipients'),
      recipient_cc_staff_list: chosen(recipient_cc_staff_id, 'copies'),
    }
  })

  return { draft }
}
