import { refuse } from '../frame.ts'
import { checkSignature } from '../ground/signature.ts'
import type { House } from '../house.ts'
import { checkLength, isMoment, num, orMade, orNum, orText } from '../input.ts'
import { NoticeType } from '../notices/kinds.ts'
import { cycleAt } from './cycles.ts'
import { JournalFieldType, type FormField, isMissing, textOf } from './fields.ts'
import { BASE, type Journal, type Journals, type Me } from './journals.ts'
import { numbers, template, type Templates } from './templates.ts'

/** Journals are written, sent now or later, changed and taken back. */
export function writingCalls(
  { service, people, notices, jobs }: House,
  templates: Templates,
  journals: Journals,
) {
  const { get, post, clock } = service
  const one = { journal_setting_id: num }
  const which = { journal_id: num }

  /** Its readers learn of a journal, and whoever was asked to write it is done. */
  function tell(me: Me, journal: Journal) {
    const found = templates.find(me, journal.journal_setting_id)
    const { journal_id, journal_setting_id, form, create_time, staff_id } = journal
    notices.send(found?.is_notice === 0 ? [] : journals.readers(journal_id).map((one) => one.staff_id), {
      notice_type: NoticeType.journal,
      title: `${people.staff(staff_id)?.real_name ?? ''}的${found?.name ?? '日志'}`,
      about: journal_id,
      card: {
        type: 1,
        journal_id,
        journal_setting_id,
        submit_time: create_time,
        content: form.slice(0, 3).map((field) => ({ name: field.name, value: textOf(field) })),
      },
    })
    if (found) {
      const cycle = cycleAt(clock.stamp(), found).day
      const done = { card: { status: 1, submit_time: create_time, journal_id }, of: staff_id }
      notices.change(NoticeType.journal, '', { ...done, where: { journal_setting_id, type: 2, cycle } })
    }
  }
  const release = jobs.later('release journal', (id: number) => {
    const journal = journals.release(id)
    const writer = journal && people.staff(journal.staff_id)
    if (journal && writer) tell(writer, journal)
  })

  const fields = {
    ...one,
    recipient_staff_id: orMade,
    recipient_cc_staff_id: orMade,
    form: template.form,
    is_release: orNum(1),
    reservation_release_time: orText(),
  }
  function check(given: {
    recipient_staff_id: string
    form: FormField[]
    is_release: number
    reservation_release_time: string
  }) {
    if (!numbers(given.recipient_staff_id).length) refuse('请选择汇报人')
    const missing = given.form.find((field) => field.required && isMissing(field))
    if (missing) refuse(`${missing.name} 必填`)
    for (const field of given.form) {
      checkLength(textOf(field))
      if (field.type === JournalFieldType.signature && field.value) checkSignature(String(field.value))
    }
    if (given.is_release) return
    const { reservation_release_time: time } = given
    if (time.length !== 'YYYY-MM-DD HH:mm'.length || !isMoment(time)) refuse('请选择定时发送时间')
    if (time <= clock.stamp().slice(0, 16)) refuse('定时发送时间需晚于当前时间')
  }
  function settle(me: Me, journal: Journal, isNew: boolean) {
    if (!journal.release_status) release.at(`${journal.reservation_release_time}:00`, journal.journal_id)
    else {
      release.drop(journal.journal_id)
      if (isNew) tell(me, journal)
    }
    return { journal_id: journal.journal_id }
  }
  post(`${BASE}/submit`, fields, (me, { journal_setting_id, ...given }) => {
    const found = templates.writable(me).find((one) => one.journal_setting_id === journal_setting_id)
    if (!found) refuse('该模板已停用，或您不在提交人范围内')
    check(given)
    const cycle = cycleAt(clock.stamp(), found)
    if (!found.is_multiple && journals.hasWritten(me, journal_setting_id, cycle))
      refuse('本周期已提交过日志，不能重复提交')
    return settle(me, journals.write(me, journal_setting_id, given), true)
  })
  post(`${BASE}/journalEdit`, { ...fields, ...which }, (me, { journal_id, journal_setting_id, ...given }) => {
    const journal = journals.own(me, journal_id)
    if (journal.journal_setting_id !== journal_setting_id) refuse('日志与模板不符')
    if (templates.find(me, journal.journal_setting_id)?.is_modify === 0) refuse('该日志不允许修改')
    if (journals.isRead(journal_id)) refuse('日志已被查看，不能修改')
    check(given)
    // What the others can see already isn't taken back.
    const timing = journal.release_status ? { is_release: 1, reservation_release_time: '' } : {}
    return settle(
      me,
      journals.write(me, journal_setting_id, { ...given, ...timing }, journal_id),
      !journal.release_status,
    )
  })
  post(`${BASE}/journalDelete`, which, (me, { journal_id: id }) => {
    journals.own(me, id)
    if (journals.isRead(id)) refuse('日志已被查看，不能删除')
    release.drop(id)
    journals.remove(me, id)
    notices.change(NoticeType.journal, id, { card: { is_delete: 1 } })
  })
  post(`${BASE}/saveDraft`, fields, (me, { journal_setting_id, ...draft }) =>
    journals.saveDraft(me, journal_setting_id, draft),
  )
  const draft = get(`${BASE}/getDraft`, one, (me, { journal_setting_id: id }) => {
    const draft = journals.draft(me, id)
    if (!draft) return null
    const { recipient_staff_id, recipient_cc_staff_id, ...rest } = draft
    return {
      ...rest,
      recipient_staff_list: numbers(recipient_staff_id).map(journals.person),
      recipient_cc_staff_list: numbers(recipient_cc_staff_id).map(journals.person),
    }
  })

  return { draft }
}
