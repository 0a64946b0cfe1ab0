import { nowUntilMidnight } from '@/core/time-label.ts'
import type { CycleRules, JournalStatCycle } from './api.ts'

export const CycleType = { daily: 1, weekly: 2, monthly: 3 } as const
export const Deadline = { same: 1, next: 2 } as const
const WEEK = ['周一', '周二', '周三', '周四', '周五', '周六', '周日']

export const everies = [
  { value: CycleType.daily, label: '按日', unit: '日', repeats: '每日重复' },
  { value: CycleType.weekly, label: '按周', unit: '周', repeats: '每周重复' },
  { value: CycleType.monthly, label: '按月', unit: '月', repeats: '每月重复' },
]
export const everyOf = (type: number) => everies.find(({ value }) => value === Number(type))

/** The days on which a deadline can lie. */
export const deadlineDays = (type: number) =>
  type === CycleType.weekly
    ? WEEK.map((label, at) => ({ value: at + 1, label }))
    : Array.from({ length: 31 }, (_, at) => ({ value: at + 1, label: `${at + 1}日` }))

type Due = Pick<CycleRules, 'type' | 'end_time_type' | 'end_time_day' | 'end_time'>
/** From when until when a journal is due, in words. */
export function formatJournalCycle(
  { type, end_time_type, end_time_day: day, end_time: time }: Due,
  separator = ' - ',
) {
  const week = WEEK[Number(day) - 1] ?? ''
  const isSame = Number(end_time_type) !== 2
  switch (Number(type)) {
    case CycleType.daily:
      return isSame ? `每日 0:00${separator}${time}` : `每日 ${time}${separator}次日 ${time}`
    case CycleType.weekly:
      return isSame
        ? `每周一0:00${separator}${week}${time}`
        : `每周 ${week}${time}${separator}下周 ${week}${time}`
    case CycleType.monthly:
      return isSame
        ? `每月一日0:00${separator}${day}日${time}`
        : `每月 ${day}日${time}${separator}次月 ${day}日${time}`
    default:
      return ''
  }
}

/** A day of the list: today and yesterday by name, others by month and day. */
export function formatJournalDayLabel(text: string, now = nowUntilMidnight()): string {
  const found = /^(?:(\d{4})年)?(\d{1,2})月(\d{1,2})日$/.exec(text) ?? /^()(\d\d)(\d\d)$/.exec(text)
  if (!found) return text
  const [, year, month, day] = found
  const at = (wanted: number) => {
    const date = new Date(wanted, Number(month) - 1, Number(day))
    return date.getMonth() + 1 === Number(month) && date.getDate() === Number(day) ? date : undefined
  }
  const midnight = new Date(now.getFullYear(), now.getMonth(), now.getDate())
  // Journals lie behind us: without its year, a day that is still to come was in the last one.
  const here = year ? at(Number(year)) : at(now.getFullYear())
  const date = !year && here && here > midnight ? at(now.getFullYear() - 1) : here
  if (!date) return text
  const days = Math.round((midnight.getTime() - date.getTime()) / 86_400_000)
  return ['今天', '昨天'][days] ?? `${Number(month)}月${Number(day)}日`
}

const PRESENT = { [CycleType.daily]: '今天', [CycleType.weekly]: '本周', [CycleType.monthly]: '本月' }
/** A stretch for which journals are due; of the present day, week or month it is said. */
export function formatStatCycle(
  { type, time, full_range }: Pick<JournalStatCycle, 'type' | 'time' | 'full_range'>,
  now = nowUntilMidnight(),
): string {
  const past =
    { [CycleType.weekly]: (now.getDay() + 6) % 7, [CycleType.monthly]: now.getDate() - 1 }[type] ?? 0
  const first = new Date(now.getFullYear(), now.getMonth(), now.getDate() - past)
  const isPresent = full_range && Date.parse(full_range.start.replace(' ', 'T')) >= first.getTime()
  return isPresent ? `${PRESENT[type as keyof typeof PRESENT] ?? ''} ${time}`.trim() : time
}
