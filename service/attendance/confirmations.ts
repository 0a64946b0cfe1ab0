/*
 * Asks people to confirm the attendance counted for them over a stretch of days, and takes their
 * confirmation or their question. A summary holds the stretch and its wording for a company; each
 * person asked gets a record of his own that points to it, and a notice that points to that
 * record. Until he confirms, the figures are counted from the results at each look; confirming
 * writes them into his record, and from then on the stored ones are shown. A monthly job, a
 * control call and a first step at the opening create summaries, and all of them end in `ask`.
 */
import dayjs from 'dayjs'
import { refuse, say } from '../frame.ts'
import { records } from '../ground/records.ts'
import type { House } from '../house.ts'
import { must, mustDate, num, orNum, orText } from '../input.ts'
import { NoticeType } from '../notices/kinds.ts'
import type { Staff } from '../people/directory.ts'
import { peopleToSignInAs } from '../people/seed.ts'
import { rounded } from './calendar.ts'
import { tellHeads } from './reminders.ts'
import { countedSlots } from './results/day.ts'
import type { ResultDay } from './results/results.ts'
import { PunchStatus } from './results/slots.ts'

/** A stretch of attendance that a company lets its people confirm. Dates are `YYYY-MM-DD`, and both days count. */
interface Summary {
  title: string
  start: string
  end: string
  notice_content: string
  /** 1: people may ask about it, and confirm it. */
  is_set_feedback: number
  /**
   * When this is 0, doConfirm refuses, and the notice shows as confirmed from the start.
   */
  is_staff_confirm: number
}
/** What is shown of it, in this order. */
const FIGURES = { due: '应出勤天数', present: '实出勤天数', leave: '请假天数', missing: '缺卡次数' }

/** People confirm what the company has counted of their attendance, or ask about it. */
export function attendanceConfirmations(house: House) {
  const { service, people, attendance, results, notices, jobs } = house
  const { clock } = service
  const summaries = records(house, 'attendance_summaries', {
    id: 'confirm_id',
    fields: {
      title: must('请输入标题'),
      start: mustDate('请选择开始日期'),
      end: mustDate('请选择结束日期'),
      notice_content: orText(),
      is_set_feedback: orNum(1),
      is_staff_confirm: orNum(1),
    },
  })
  const sends = records(house, 'attendance_confirmations', {
    id: 'confirm_send_id',
    fields: {
      confirm_id: num,
      confirm_status: orNum(),
      // What was confirmed.
      ...{ due: orNum(), present: orNum(), leave: orNum(), missing: orNum() },
    },
    own: true,
  })
  const questions = records(house, 'attendance_questions', {
    id: 'feedback_id',
    fields: { confirm_send_id: num, content: must('请输入反馈内容') },
  })

  // Counts parts of days. A day half attended and half spent on a trip adds 0.5 + 0.5 = 1 to
  // present and nothing to leave, while half a day of leave goes to leave alone. Rounding comes
  // after the adding, not day by day.
  function count(staff: Staff, { start, end }: Summary) {
    const days = results.of(staff)(staff).between(start, end)
    const sum = (of: (day: ResultDay) => number) => rounded(days.reduce((all, day) => all + of(day), 0))
    // The comparison works both ways: with true it takes the leave, with false whatever else keeps
    // somebody away.
    const away = (day: ResultDay, isLeave: boolean) =>
      day.away.reduce((all, one) => all + ((one.kind === 'leave') === isLeave ? one.days : 0), 0)
    return {
      due: sum((day) => day.planned.days),
      present: sum((day) => day.attended + away(day, false)),
      leave: sum((day) => away(day, true)),
      missing: sum((day) => countedSlots(day).filter(({ status }) => status === PunchStatus.missing).length),
    }
  }

  /** They follow the records, as requests and corrections change them, until he confirms them. */
  function figuresOf(staff_id: number, confirm_send_id: number) {
    const staff = people.staff(staff_id)!
    const { confirm_id, confirm_status, due, present, leave, missing } = sends.one(staff, confirm_send_id)
    // The zeros stored at the start are no figures. They stay hidden because an unconfirmed record
    // leads to a count.
    return confirm_status ? { due, present, leave, missing } : count(staff, summaries.one(staff, confirm_id))
  }
  // A notice knows only which record it is about, so its view has to find the person here before
  // it can count.
  const whose = service.db
    .prepare<[number], number>('SELECT staff_id FROM attendance_confirmations WHERE id = ?')
    .pluck()
  notices.views.set(NoticeType.attendanceConfirmation, (about) => {
    const staff_id = whose.get(Number(about))
    // Without a record there is nothing to add to the notice.
    if (!staff_id) return {}
    const { due, present } = figuresOf(staff_id, Number(about))
    return { attendance_due: due, attendance_day: present }
  })

  function ask(staff: Staff, confirm_id: number) {
    const summary = summaries.one(staff, confirm_id)
    const figures = { due: 0, present: 0, leave: 0, missing: 0 }
    // The record comes first, because the notice needs its number.
    const { confirm_send_id } = sends.add(staff, { confirm_id, confirm_status: 0, ...figures })
    // The card says confirmed at once if no confirmation is wanted. The record itself stays at 0
    // then, so its figures go on following the results.
    notices.send(staff.staff_id, {
      notice_type: NoticeType.attendanceConfirmation,
      title: summary.title,
      about: confirm_send_id,
      card: {
        confirm_status: Number(!summary.is_staff_confirm),
        customer_name: people.company(staff.customer_id)!.customer_name,
        confirm_period_start: summary.start,
        confirm_period_end: summary.end,
      },
    })
  }

  const add = (customer_id: number, summary: Summary) =>
    summaries.add({ customer_id, staff_id: 0 }, summary).confirm_id
  /** The month before the present one. */
  function lastMonth(): Summary {
    // dayjs keeps to the shorter month when it subtracts: from 31 March it gets to the end of
    // February, not into March again. A run on 2026-05-01 gives 2026-04-01 to 2026-04-30.
    const month = dayjs(clock.now()).subtract(1, 'month')
    return {
      title: `${month.format('YYYY年M月')}考勤确认`,
      start: month.startOf('month').format('YYYY-MM-DD'),
      end: month.endOf('month').format('YYYY-MM-DD'),
      notice_content: '请核对您的考勤，有疑问请在5日内反馈，逾期视为确认无误。',
      is_set_feedback: 1,
      is_staff_confirm: 1,
    }
  }

  /** Each month's end brings his figures to everybody who has attended in it. */
  const asking = jobs.later('attendance to confirm', (about: { staff_id: number; confirm_id: number }) => {
    // The job carries numbers only; the person and the stretch are looked up when it runs.
    const staff = people.staff(about.staff_id)!
    const { start, end } = summaries.one(staff, about.confirm_id)
    const days = results.of(staff)(staff).between(start, end)
    // One day without a `why` is enough. Somebody who has none in the whole stretch, such as a
    // newcomer who started after it, is not asked.
    if (days.some(({ why }) => !why)) ask(staff, about.confirm_id)
  })
  const planMonths = jobs.monthly('month to confirm', () => {
    for (const { customer_id } of people.companies()) {
      // One summary serves the whole company; the jobs then decide for each person whether he is
      // asked about it.
      const confirm_id = add(customer_id, lastMonth())
      const everybody = people.colleagues(customer_id)
      asking.all(
        clock.stamp(),
        everybody.map(({ staff_id }) => ({ staff_id, confirm_id })),
      )
    }
  })

  const base = 'desktop/attendance.AttendanceConfirm'

  const summary = service.get(`${base}/getSendInfo`, { confirm_send_id: num }, (me, { confirm_send_id }) => {
    // Looking up the record as the person who asks comes first, so that somebody else's is refused
    // before anything is marked as read.
    const { confirm_id, confirm_status } = sends.one(me, confirm_send_id)
    notices.read(me, NoticeType.attendanceConfirmation, confirm_send_id)
    return {
      confirm_info: summaries.one(me, confirm_id),
      send_info: {
        confirm_send_id,
        confirm_status,
        confirm_content: { real_name: me.real_name, ...figuresOf(me.staff_id, confirm_send_id) },
      },
      header: Object.entries(FIGURES).map(([field, name]) => ({ field, name })),
    }
  })
  service.post(`${base}/doConfirm`, { confirm_send_id: num }, (me, { confirm_send_id }) => {
    const { confirm_id } = sends.one(me, confirm_send_id)
    if (!summaries.one(me, confirm_id).is_staff_confirm) refuse('该考勤无需确认')
    // The figures are worked out while the record is still open, so this freezes the count of this
    // moment. On a second confirmation figuresOf returns the stored ones, and nothing changes.
    sends.change(me, { ...figuresOf(me.staff_id, confirm_send_id), confirm_send_id, confirm_status: 1 })
    // The notice keeps a status of its own on its card, which has to follow the record.
    notices.change(NoticeType.attendanceConfirmation, confirm_send_id, { card: { confirm_status: 1 } })
  })
  service.post(`${base}/feedback`, questions.fields, (me, question) => {
    const { confirm_id } = sends.one(me, question.confirm_send_id)
    const { is_set_feedback, title, end } = summaries.one(me, confirm_id)
    if (!is_set_feedback) refuse('该考勤不接受反馈')
    questions.add(me, question)
    const { groups } = attendance
    // The group is that of the last day of the stretch, since he may have changed to another one
    // by the time he asks.
    const heads = groups.heads(me, groups.plans(me).group(me.staff_id, end)?.attendance_group_id)
    tellHeads(house, heads, '考勤反馈', `${me.real_name}对“${title}”有疑问：${question.content}`)
    return say('反馈成功')
  })

  service.control('attendance_summary', summaries.fields, (me, summary) =>
    askAll(add(me.customer_id, summary), people.colleagues(me.customer_id)),
  )
  // The control call above may use this before its line, because it runs only when somebody calls.
  const askAll = (confirm_id: number, whom: readonly Staff[]) => whom.forEach((one) => ask(one, confirm_id))
  service.steps('attendance confirmations', [firstSummary, planMonths])
  /** The last month is waiting to be confirmed. */
  function firstSummary() {
    // Only the first company gets this one, and in it only the people meant for signing in.
    const { customer_id } = people.companies()[0]!
    const meant = peopleToSignInAs(people).filter((one) => one.customer_id === customer_id)
    const summary = lastMonth()
    // The month is worked out beforehand from the present; the asking is then set to 18:00 on its
    // last day. A time without a zone is read as local time.
    clock.at(Date.parse(`${summary.end}T18:00`), () => askAll(add(customer_id, summary), meant))
  }

  return { summary }
}
