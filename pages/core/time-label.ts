import { shallowRef, toValue } from 'vue'

export type TimeValue = number | string | Date | null | undefined

const DAY = 86_400_000
const MILLISECONDS_FROM = 1e12
const weekdays = ['周日', '周一', '周二', '周三', '周四', '周五', '周六']

/** Milliseconds of a time that may come in seconds, in milliseconds, as text or as a date. */
export function toMilliseconds(value: TimeValue): number | undefined {
  if (value instanceof Date) return finite(value.getTime())
  const text = typeof value === 'string' ? value.trim() : value
  if (text == null || text === '') return
  const number = Number(text)
  if (typeof text === 'number' || /^[+-]?\d+(\.\d+)?$/.test(text)) {
    if (!Number.isFinite(number) || number < 0) return
    return Math.floor(number >= MILLISECONDS_FROM ? number : number * 1000)
  }
  // Date-times with a blank are read as local time, as they were written.
  return finite(Date.parse(text.replace(/^(\d{4}-\d\d-\d\d) (?=\d)/, '$1T')))
}
const finite = (ms: number) => (Number.isFinite(ms) ? ms : undefined)

const today = shallowRef(new Date().toDateString())
setInterval(() => (today.value = new Date().toDateString()), 30_000)
/** Whatever asks while it is drawn is drawn anew on the next day, for people leave the client open. */
export function nowUntilMidnight() {
  toValue(today)
  return new Date()
}

/** The time label of chat lists and messages: the nearer, the shorter. */
export function formatChatTime(value: TimeValue, now = nowUntilMidnight()): string {
  const ms = toMilliseconds(value)
  if (ms === undefined) return ''
  const time = new Date(ms)
  const clock = `${twoDigits(time.getHours())}:${twoDigits(time.getMinutes())}`
  const daysAgo = Math.round((midnight(now) - midnight(time)) / DAY)
  if (daysAgo === 0) return clock
  if (daysAgo === 1) return `昨天 ${clock}`
  const sameYear = time.getFullYear() === now.getFullYear()
  const sinceMonday = (now.getDay() + 6) % 7
  if (sameYear && daysAgo > 0 && daysAgo <= sinceMonday) return `${weekdays[time.getDay()]} ${clock}`
  const date = `${time.getMonth() + 1}月${time.getDate()}日 ${clock}`
  return sameYear ? date : `${time.getFullYear()}年${date}`
}
/** A moment as people read it: the service's also have seconds. */
export const toMinutes = (time: string | null | undefined) =>
  (time ?? '').replace(/^(\d{4}-\d\d-\d\d \d\d:\d\d):\d\d$/, '$1')
const twoDigits = (value: number) => String(value).padStart(2, '0')
const midnight = (date: Date) => new Date(date.getFullYear(), date.getMonth(), date.getDate()).getTime()
