import { dayAfter, dayBefore, dayInWords } from '../ground/days.ts'
import type { House } from '../house.ts'
import { NoticeType } from '../notices/kinds.ts'
import type { Staff } from '../people/directory.ts'
import { minutesSince } from './calendar.ts'
import { once } from '../ground/once.ts'
import { DayKind } from './results/day.ts'
import { overtimeByDay } from './results/overtime.ts'
import { type Miss, missesOn } from './results/results.ts'

interface Repairs {
  /** The request that makes up for a punch, or 0. */
  askedBy(staff_id: number, time: string): number
  /** Why nobody can ask for one, if so. */
  faultOf(staff: Staff, miss: Miss): string | undefined
}

/**
 * Reminds people of a punch that they have missed. A card shows what has become of it since. Times are
 * `YYYY-MM-DD HH:mm:ss`.
 */
export function openPunchReminders(
  { notices, people, results }: Pick<House, 'notices' | 'people' | 'results'>,
  { askedBy, faultOf }: Repairs,
) {
  const told = (time: string) => ({
    content: `您在${dayInWords(time)} ${time.slice(11, 16)}缺卡，请及时处理`,
    card: { day: time.slice(0, 10).replaceAll('-', ''), attendance_time: time.slice(11, 16) },
  })
  const hasReminded = (staff_id: number, time: string) =>
    notices.hasTold(people.staff(staff_id)!, NoticeType.attendanceException, `${staff_id} ${time}`)
  /**
   * What is still missing of that for which he was reminded: the punch itself, or what is due in its place since he was
   * allowed to be away for a part of the day.
   */
  function missingFor(staff_id: number, time: string) {
    const staff = people.staff(staff_id)!
    const { missing, dateAt } = results.of(staff)(staff)
    const date = dateAt(time)
    const distance = (other: string) => Math.abs(minutesSince(date, other) - minutesSince(date, time))
    return missing(date, date)
      .filter((one) => one.time === time || !hasReminded(staff_id, one.time))
      .toSorted((one, other) => distance(one.time) - distance(other.time))[0]
  }
  notices.views.set(NoticeType.attendanceException, (about) => {
    const [who, ...moment] = String(about).split(' ')
    // What tells heads of a day is about no punch.
    if (!who) return {}
    const [staff_id, time] = [Number(who), moment.join(' ')]
    const missing = missingFor(staff_id, time)
    const due = missing?.time ?? time
    const asked = askedBy(staff_id, due)
    const [processing_status, processing_status_cn] = !missing
      ? [2, '已处理']
      : asked
        ? [2, '处理中']
        : faultOf(people.staff(staff_id)!, missing)
          ? [3, '已过期']
          : [1, '待处理']
    const { content, card } = told(due)
    const state = { processing_status, processing_status_cn, staff_approval_id: asked, approval_id: asked }
    return { content, ...card, ...state }
  })

  return {
    faultOf,
    hasReminded,
    remind: (staff_id: number, time: string) =>
      notices.send(staff_id, {
        ...told(time),
        notice_type: NoticeType.attendanceException,
        title: '考勤异常提醒',
        about: `${staff_id} ${time}`,
      }),
  }
}
export type PunchReminders = ReturnType<typeof openPunchReminders>

/** Tells those who look after the attendance of a group about it. */
export const tellHeads = (
  { notices }: Pick<House, 'notices'>,
  heads: readonly number[],
  title: string,
  content: string,
) =>
  notices.send(heads, {
    notice_type: NoticeType.attendanceException,
    title,
    content,
    card: { processing_status: 2 },
  })

const MOST_NAMED = 5
const FAULTS: [DayKind[], string][] = [
  [[DayKind.late, DayKind.veryLate], '迟到'],
  [[DayKind.early], '早退'],
  [[DayKind.missing], '缺卡'],
  [[DayKind.absent], '旷工'],
  [[DayKind.leave], '请假'],
]

/** How a day went in a group, for its heads. */
interface GroupDay {
  name: string
  heads: number[]
  date: string
  /** How many had to attend, and who didn't, by what went wrong. */
  due: number
  faulty: string[][]
}
/** By group and date. */
export type GroupDays = Record<string, GroupDay>

/**
 * What is due on the morning after a day has ended; a night shift's ends around noon. Somebody hears what he has missed
 * and gets free time for overtime that nobody had to approve. How it went is noted for the heads of groups that want to
 * know.
 */
export function settleDays(
  house: House,
  reminders: PunchReminders,
  [since, until]: readonly [string, string],
  groupDays: GroupDays,
) {
  const { attendance, results, timeOff } = house
  const companies = once((customer_id: number) => {
    const me = { customer_id, staff_id: 0 }
    return {
      of: results.of(me),
      overtime: overtimeByDay(house, me),
      plans: attendance.groups.plans(me),
    }
  })
  return (staff: Staff) => {
    const { of, overtime, plans } = companies(staff.customer_id)
    const { between, opens } = of(staff)
    const ends = ({ date }: { date: string }) => opens(dayAfter(date))
    const over = between(dayBefore(since), dayBefore(until)).filter((day) => ends(day) <= until)
    const days = over.filter((day) => ends(day) > since)
    if (!days.length) return
    // Whether somebody had stayed on from the day before is known when he has punched again.
    timeOff.note(staff, [over[0]!.date, over.at(-1)!.date], overtime(staff, over))
    for (const day of days) {
      const { date, kind } = day
      for (const miss of missesOn(day))
        if (!reminders.faultOf(staff, miss)) reminders.remind(staff.staff_id, miss.time)
      const group = plans.group(staff.staff_id, date)
      // Where the service was off for long, older days are no news.
      const isNew = date >= dayBefore(dayBefore(until))
      if (!isNew || !group?.lack_clock_remind || !day.planned.minutes) continue
      const { attendance_group_id, attendance_group_name: name } = group
      const faulty = FAULTS.map(() => [])
      const noted = (groupDays[`${attendance_group_id} ${date}`] ??= {
        name,
        heads: attendance.groups.heads(staff, attendance_group_id),
        date,
        due: 0,
        faulty,
      })
      noted.due++
      noted.faulty[FAULTS.findIndex(([kinds]) => kinds.includes(kind))]?.push(staff.real_name)
    }
  }
}

/** Tells the heads of groups how the day went there. */
export function tellOfDays(house: Pick<House, 'notices'>, groupDays: GroupDays) {
  for (const { name, heads, date, due, faulty } of Object.values(groupDays)) {
    const faults = faulty.flatMap((who, at) => {
      const names = who.slice(0, MOST_NAMED).join('、') + (who.length > MOST_NAMED ? '等' : '')
      return who.length ? `${FAULTS[at]![1]}${who.length}人（${names}）` : []
    })
    const content = `${dayInWords(date)}，${name}应出勤${due}人，${faults.join('，') || '全部正常'}`
    tellHeads(house, heads, '考勤结果', content)
  }
}
