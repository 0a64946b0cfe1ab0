import type { Id } from '@bridge'
import type { Option } from '@/kit/form/fields.ts'

/** The day of a time, seen from the one that the shift belongs to. */
export const ShiftDay = { same: 1, next: 2 } as const
type Flag = 0 | 1

/** A stretch between coming and leaving. Clock windows are hours and minutes, such as "8:0"; empty is none. */
export interface ShiftSegment extends Record<ClockWindow, string> {
  id?: number
  work_type: number
  work_time: string
  /** 1 people clock in, 2 the service does it for them. */
  work_clock_in: number
  closing_type: number
  closing_time: string
  closing_clock_in: number
}
export type ClockWindow =
  'start_work_before' | 'start_work_after' | 'start_closing_before' | 'start_closing_after'

export interface Allowances {
  /** 1 for the first coming and the last leaving of a day, 2 for all of them. */
  clock_relax_once: number
  clock_relax_on_h: number | ''
  clock_relax_on_m: number | ''
  clock_relax_off_h: number | ''
  clock_relax_off_m: number | ''
}

export interface ShiftSetting extends Allowances {
  shift_setting_id?: Id
  id?: Id
  shift_name: string
  shift_color: string
  /** The number of a type, or the name of a new one. */
  shift_type: string
  depart_id: Id
  values: ShiftSegment[]
  show_clock_in_period: Flag
  open_rest_time: Flag
  rest_start_time: string
  rest_end_time: string
  /** How many days of attendance it counts for. */
  shift_hours: number
  relaxed_open: Flag
  more_setting: Flag
  minutes_seriously_late: number
  minutes_of_serious_miners: number
  /** 1 once people may have gone by it: today keeps its hours. */
  is_in_use?: Flag
}

export interface ShiftRow extends ShiftSetting {
  shift_setting_id: Id
  rest_time_range: string
  shift_type_cn: string
  is_default: Flag
}

export const newSegment = (work_time = '', closing_time = ''): ShiftSegment => ({
  work_type: ShiftDay.same,
  work_time,
  work_clock_in: 1,
  start_work_before: '',
  start_work_after: '',
  closing_type: ShiftDay.same,
  closing_time,
  closing_clock_in: 1,
  start_closing_before: '',
  start_closing_after: '',
})

export const newShift = (): ShiftSetting => ({
  shift_name: '',
  shift_color: '#C2C2C2',
  shift_type: '',
  depart_id: '',
  values: [{ id: Date.now(), ...newSegment('09:00', '18:00') }],
  show_clock_in_period: 0,
  open_rest_time: 0,
  rest_start_time: '12:00',
  rest_end_time: '13:00',
  shift_hours: 1,
  relaxed_open: 0,
  clock_relax_once: 1,
  clock_relax_on_h: 0,
  clock_relax_on_m: 0,
  clock_relax_off_h: 0,
  clock_relax_off_m: 0,
  more_setting: 0,
  minutes_seriously_late: 30,
  minutes_of_serious_miners: 120,
})

/** As the service sends it: its allowances stand apart. */
export const readShift = ({
  relaxed_data,
  ...shift
}: Partial<ShiftSetting> & { relaxed_data?: Allowances }): ShiftSetting => ({
  ...newShift(),
  ...shift,
  ...relaxed_data,
})

export const sentShift = (shift: ShiftSetting) => ({
  ...shift,
  values: JSON.stringify(shift.values),
  rest_time_range: shift.open_rest_time ? `${shift.rest_start_time}-${shift.rest_end_time}` : '',
})

const DAY = 24 * 60
const minutesOf = (time: string) => Number(time.slice(0, 2)) * 60 + Number(time.slice(3))
const startOf = ({ work_type, work_time }: ShiftSegment) =>
  minutesOf(work_time) + (work_type === ShiftDay.next ? DAY : 0)
const endOf = ({ closing_type, closing_time }: ShiftSegment) =>
  minutesOf(closing_time) + (closing_type === ShiftDay.next ? DAY : 0)

const WINDOWS: readonly ClockWindow[] = [
  'start_work_before',
  'start_work_after',
  'start_closing_before',
  'start_closing_after',
]

/** What no day can have, in the words for who set it. */
export function faultInShift(shift: ShiftSetting): string | undefined {
  const { values } = shift
  for (const [index, one] of values.entries()) {
    const before = values[index - 1]
    const name = `第${index + 1}段`
    if (!one.work_time || !one.closing_time) return `${name}上下班时间不能为空`
    if (one.work_type === one.closing_type && one.closing_time < one.work_time)
      return `${name}下班时间不能小于上班时间`
    if (before && startOf(one) < endOf(before)) return `${name}上班时间不能小于第${index}段下班时间`
    if (endOf(one) - startOf(one) > DAY) return `${name}工作时间不能超过24小时`
  }
  const { open_rest_time, rest_start_time: from, rest_end_time: until } = shift
  if (open_rest_time && (!from || !until || from >= until)) return '休息结束时间要大于休息开始时间'
  let last = -1
  for (const [index, one] of values.entries())
    for (const time of [startOf(one), endOf(one)]) {
      if (time <= last) return `请检查第${index + 1}段打卡时间设置`
      last = time
    }
  if (shift.show_clock_in_period && values.some((one) => WINDOWS.some((window) => !one[window])))
    return '打卡时段开启后，打卡时段必选'
}

/** Minutes that such a shift comes to. A rest counts where it lies within the first segment. */
export function workingMinutes(shift: ShiftSetting): number {
  const all = shift.values.filter(({ work_time, closing_time }) => work_time && closing_time)
  const minutes = all.reduce((sum, one) => {
    const length = endOf(one) - startOf(one)
    return sum + (length < 0 && one.work_type === one.closing_type ? length + DAY : length)
  }, 0)
  return minutes - restOf(shift)
}
function restOf({ values: [first], open_rest_time, rest_start_time, rest_end_time }: ShiftSetting): number {
  if (!open_rest_time || !rest_start_time || !rest_end_time || !first?.work_time || !first.closing_time)
    return 0
  const [from, end] = [startOf(first), endOf(first)]
  const to = end < from ? end + DAY : end
  const [start, stop] = [minutesOf(rest_start_time), minutesOf(rest_end_time)]
  const later = start < from ? DAY : 0
  return start < stop && stop + later <= to ? stop - start : 0
}

/** Minutes from one time of day to the next of the other. */
const span = (from: string, to: string) => minutesOf(to) - minutesOf(from) + (to > from ? 0 : DAY)
const FAR = 8 * 60

/** How long a clock window can be, in minutes; nothing while a time is missing. */
export function longestWindow(values: readonly ShiftSegment[], index: number, window: ClockWindow): number {
  const { work_time, closing_time } = values[index]!
  const between = (from = '', to = '') => (from && to ? span(from, to) : 0)
  if (window === 'start_work_before') return index ? between(values[index - 1]!.closing_time, work_time) : FAR
  if (window !== 'start_closing_after') return between(work_time, closing_time)
  const next = values[index + 1]?.work_time
  return next ? between(closing_time, next) : FAR
}

/** Hours, and minutes in each, from one minute up to so many. */
export function lengthsUpTo(most: number): Option[] {
  const hours = Array.from({ length: Math.floor(most / 60) + 1 }, (_, hour) => hour)
  const minutesIn = (hour: number) =>
    Array.from({ length: Math.min(59, most - hour * 60) + 1 }, (_, minute) => minute)
      .filter((minute) => hour || minute)
      .map((minute) => ({ value: minute, label: `${minute}分钟` }))
  return hours
    .map((hour) => ({ value: hour, label: `${hour}小时`, children: minutesIn(hour) }))
    .filter(({ children }) => children.length)
}

const DAYS: Record<number, string> = { [ShiftDay.same]: '当日', [ShiftDay.next]: '次日' }
/** As lists show it: "当日 22:00 - 次日 06:00". */
export const segmentText = ({ work_type, work_time, closing_type, closing_time }: ShiftSegment) =>
  `${DAYS[work_type] ?? ''} ${work_time} - ${DAYS[closing_type] ?? ''} ${closing_time}`
