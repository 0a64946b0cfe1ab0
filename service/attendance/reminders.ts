import type { House } from '../house.ts'
import { NoticeType } from '../notices/kinds.ts'
import { dayAfter, dayBefore } from './calendar.ts'
import type { GroupRecord } from './groups.ts'
import { Calculation, OvertimeChange } from './overtime-rules.ts'
import { DayKind } from './results/day.ts'
import { overtimeByDay } from './results/overtime.ts'
import { missesOn } from './results/results.ts'

/** Reminds people of a punch that they have missed, and shows there what became of it. Times are `YYYY-MM-DD HH:mm:ss`. */
export function openPunchReminders({ notices }: Pick<House, 'notices'>) {
  const about = (staff_id: number, time: string) => `${staff_id} ${time}`
  const state = (processing_status: 1 | 2, processing_status_cn: string, staff_approval_id = 0) => ({
    processing_status,
    processing_status_cn,
    staff_approval_id,
    approval_id: staff_approval_id,
  })
  const change = (staff_id: number, time: string, card: object) =>
    notices.change(NoticeType.attendanceException, about(staff_id, time), { card: { ...card } })

  return {
    remind(staff_id: number, time: string) {
      const content = `您在${time.slice(0, 16)}缺卡，请及时处理`
      notices.send(staff_id, {
        notice_type: NoticeType.attendanceException,
        title: '考勤异常提醒',
        content,
        about: about(staff_id, time),
        card: {
          ...state(1, '待处理'),
          day: time.slice(0, 10).replaceAll('-', ''),
          attendance_time: time.slice(11, 16),
        },
      })
    },
    /** What a day came to for the people whose attendance somebody looks after. */
    tell(staff_id: number, title: string, content: string) {
      notices.send(staff_id, {
        notice_type: NoticeType.attendanceException,
        title,
        content,
        card: { processing_status: 2 },
      })
    },
    asked: (staff_id: number, time: string, staff_approval_id: number) =>
      change(staff_id, time, state(2, '处理中', staff_approval_id)),
    settled: (staff_id: number, time: string) => change(staff_id, time, { processing_status_cn: '已处理' }),
    reopened: (staff_id: number, time: string) => change(staff_id, time, state(1, '待处理')),
  }
}
type PunchReminders = ReturnType<typeof openPunchReminders>

const MOST_NAMED = 5
const FAULTS: [DayKind[], string][] = [
  [[DayKind.late, DayKind.veryLate], '迟到'],
  [[DayKind.early], '早退'],
  [[DayKind.missing], '缺卡'],
  [[DayKind.absent], '旷工'],
  [[DayKind.leave], '请假'],
]

/**
 * What is due on the morning after a day has ended; a night shift's ends around noon. People hear what they have missed
 * and get free time for overtime that nobody had to approve, and the heads of groups that want it hear how the day
 * went there.
 */
export function settleDays(
  house: House,
  reminders: PunchReminders,
  customer_id: number,
  since: string,
  until: string,
) {
  const { people, attendance, results, leaves } = house
  const me = { customer_id, staff_id: 0 }
  const of = results.of(me)
  const overtime = overtimeByDay(house, me)
  const plans = attendance.groups.plans(me)
  /** By group and date. */
  const told = new Map<
    string,
    { group: GroupRecord; date: string; days: { name: string; kind: DayKind }[] }
  >()
  for (const staff of people.colleagues(customer_id)) {
    const { between, opens } = of(staff)
    const days = between(dayBefore(since), dayBefore(until)).filter(({ date }) => {
      const end = opens(dayAfter(date))
      return end > since && end <= until
    })
    if (!days.length) continue
    for (const { rule, worth, hours } of overtime(staff, days))
      if (rule.calculation_method === Calculation.punched && worth === OvertimeChange.timeOff)
        leaves.grantForOvertime(0, staff, hours * rule.overtime_change_value)
    for (const day of days) {
      for (const { time } of missesOn(day)) reminders.remind(staff.staff_id, time)
      const group = plans.group(staff.staff_id, day.date)
      // Where the service was off for long, older days are no news.
      const isNew = day.date >= dayBefore(dayBefore(until))
      if (!isNew || !group?.lack_clock_remind || !day.planned.minutes) continue
      const key = `${group.attendance_group_id} ${day.date}`
      if (!told.has(key)) told.set(key, { group, date: day.date, days: [] })
      told.get(key)!.days.push({ name: staff.real_name, kind: day.kind })
    }
  }
  for (const { group, date, days } of told.values()) {
    const faults = FAULTS.flatMap(([kinds, name]) => {
      const who = days.filter(({ kind }) => kinds.includes(kind)).map((one) => one.name)
      const names = who.slice(0, MOST_NAMED).join('、') + (who.length > MOST_NAMED ? '等' : '')
      return who.length ? `${name}${who.length}人（${names}）` : []
    })
    const content = `${date} ${group.attendance_group_name}应出勤${days.length}人，${faults.join('，') || '全部正常'}`
    for (const head of group.attendance_head) reminders.tell(head, '考勤结果', content)
  }
}
