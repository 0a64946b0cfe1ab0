/*
 * Turns a group's clock settings into a flat form for the drawer and back into what is sent, and
 * lists the fields that ask for them. readClock merges the nested parts of the setting, fills gaps
 * with defaults and joins hours and minutes into one time. The fields work on that form, two of
 * them switching others on through `when`. sentClock then splits the times again and turns the
 * values into text, so a new setting has to go through all three.
 */
import type { Id } from '@bridge'
import { type Field, number, radio, time, yesNo } from '@/kit/form/fields.ts'

/** When punches of a group with painted days count, and from when on being late is serious. */

type Amount = number | string
interface Windows {
  clock_on_front: Amount
  clock_on_after: Amount
  clock_off_front: Amount
  clock_off_after: Amount
}
interface Relaxed {
  clock_relax_once: Amount
  clock_relax_on_h: Amount
  clock_relax_on_m: Amount
  clock_relax_off_h: Amount
  clock_relax_off_m: Amount
}
/** As the service has it; some of it may lie deeper. */
export interface ClockSetting extends Partial<Windows>, Partial<Relaxed> {
  clock_range_data?: Partial<Windows> | null
  relaxed_data?: Partial<Relaxed> | null
  relaxed_open?: Amount
  more_setting?: Amount
  minutes_seriously_late?: Amount
  /**
   * readClock takes this into minutes_of_serious_minors, the name under which the form holds it
   * and sentClock sends it.
   */
  minutes_of_serious_miners?: Amount
}
/** As the drawer asks for it. */
export interface ClockForm extends Windows {
  relaxed_open: number
  clock_relax_once: number
  /**
   * Hours and minutes in one, as HH:MM: readClock makes 01:05 of 1 and 5, and sentClock makes '1'
   * and '5' of that.
   */
  relax_on: string
  relax_off: string
  more_setting: number
  minutes_seriously_late: Amount
  minutes_of_serious_minors: Amount
}
export type SentClockSetting = { attendance_group_id: Id } & Record<
  keyof Windows | keyof Relaxed | 'relaxed_open' | 'more_setting' | 'minutes_seriously_late',
  string
> & { minutes_of_serious_minors: string }

/**
 * A part that is missing or no number counts as 0, so the time always has two halves to split
 * later.
 */
const twoDigits = (part: unknown) => String(Number(part) || 0).padStart(2, '0')
const timeOf = (hours: unknown, minutes: unknown) => `${twoDigits(hours)}:${twoDigits(minutes)}`

/**
 * Without data both relaxed times start at 00:15, but data that lacks their parts reads as 00:00.
 * The four ranges fall back to 300 only on null or undefined, so a saved 0 stays 0. A
 * clock_relax_once of 0 becomes 1, because the radio offers just 1 and 2.
 */
export function readClock(data: ClockSetting | null): ClockForm {
  // The later spread wins: a nested value covers the one at the top level, even if it is null, and
  // then the default below applies. Spreading null or undefined adds nothing.
  const windows = { ...data, ...data?.clock_range_data }
  const relaxed = { ...data, ...data?.relaxed_data }
  return {
    clock_on_front: windows.clock_on_front ?? 300,
    clock_on_after: windows.clock_on_after ?? 300,
    clock_off_front: windows.clock_off_front ?? 300,
    clock_off_after: windows.clock_off_after ?? 300,
    relaxed_open: Number(data?.relaxed_open) || 0,
    clock_relax_once: Number(relaxed.clock_relax_once) || 1,
    relax_on: data ? timeOf(relaxed.clock_relax_on_h, relaxed.clock_relax_on_m) : '00:15',
    relax_off: data ? timeOf(relaxed.clock_relax_off_h, relaxed.clock_relax_off_m) : '00:15',
    more_setting: Number(data?.more_setting) || 0,
    minutes_seriously_late: data?.minutes_seriously_late ?? 30,
    minutes_of_serious_minors: data?.minutes_of_serious_miners ?? 120,
  }
}

const partsOf = (time: string) => time.split(':').map((part) => String(Number(part) || 0))
/** Everything goes as text, also what its switch has put away. */
export function sentClock(attendance_group_id: Id, form: ClockForm): SentClockSetting {
  // An empty time splits into a single '0', so the minutes need a default of their own.
  const [clock_relax_on_h = '0', clock_relax_on_m = '0'] = partsOf(form.relax_on || '')
  const [clock_relax_off_h = '0', clock_relax_off_m = '0'] = partsOf(form.relax_off || '')
  // Null and undefined become empty text, while 0 stays '0'.
  const text = (value: unknown) => String(value ?? '')
  return {
    attendance_group_id,
    clock_on_front: text(form.clock_on_front),
    clock_on_after: text(form.clock_on_after),
    clock_off_front: text(form.clock_off_front),
    clock_off_after: text(form.clock_off_after),
    relaxed_open: text(form.relaxed_open || 0),
    clock_relax_once: text(form.clock_relax_once || 1),
    clock_relax_on_h,
    clock_relax_on_m,
    clock_relax_off_h,
    clock_relax_off_m,
    more_setting: text(form.more_setting || 0),
    minutes_seriously_late: text(form.minutes_seriously_late),
    minutes_of_serious_minors: text(form.minutes_of_serious_minors),
  }
}

/**
 * The padding stays in the hint: 01:05 reads 01小时05分钟.
 */
const length = (time: string) => {
  const [hours, minutes] = (time || '00:00').split(':')
  return `${hours}小时${minutes}分钟`
}
const isRelaxed = (form: ClockForm) => Number(form.relaxed_open) === 1
const isStrict = (form: ClockForm) => Number(form.more_setting) === 1
const most = { min: 0, max: 99_999 }
/**
 * Unlike the ranges, which may be 0, these begin at 1, and they apply only while more_setting is
 * 1.
 */
const serious = { min: 1, max: 99_999, when: isStrict }

export const lineClockFields: readonly Field<ClockForm>[] = [
  number('clock_on_front', '上班前时间范围', { ...most, heading: '打卡时间范围（分钟）' }),
  number('clock_on_after', '上班后时间范围', most),
  number('clock_off_front', '下班前时间范围', most),
  number('clock_off_after', '下班后时间范围', most),
  yesNo('relaxed_open', '是否开启弹性打卡', { heading: '弹性打卡' }),
  radio(
    'clock_relax_once',
    '生效机制',
    [
      { value: 1, label: '仅第一次上班，最后一次下班生效' },
      { value: 2, label: '每次上下班都生效' },
    ],
    { when: isRelaxed },
  ),
  time('relax_on', '上班弹性打卡', {
    when: isRelaxed,
    hint: (form) => `晚到${length(form.relax_on)}不算迟到`,
  }),
  time('relax_off', '下班弹性打卡', {
    when: isRelaxed,
    hint: (form) => `早走${length(form.relax_off)}不算早退`,
  }),
  yesNo('more_setting', '更多设置', { heading: '更多设置' }),
  number('minutes_seriously_late', '严重迟到分钟数', serious),
  number('minutes_of_serious_minors', '严重旷工分钟数', serious),
]
