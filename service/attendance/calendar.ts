/** When a company works. Times of day are minutes since midnight. */
export interface WorkCalendar {
  morning: readonly [from: number, to: number]
  afternoon: readonly [from: number, to: number]
  /** Weekdays are worked; these days (`YYYY-MM-DD`) are different: true is worked, false is free. */
  exceptions: ReadonlyMap<string, boolean>
}

export interface Duration {
  hour: number
  day: number
}

export type Half = 'morning' | 'afternoon'

const DAY = 86_400_000
/** Nobody asks for longer at once; a slip of the year is caught here. */
const MOST_DAYS = 400

/** Dates are counted as days since 1970, so neither time zones nor clock changes matter. */
const dayNumber = (date: string) => Math.floor(Date.parse(`${date.slice(0, 10)}T00:00:00Z`) / DAY)
const dateOf = (day: number) => new Date(day * DAY).toISOString().slice(0, 10)
const weekday = (day: number) => (day + 4) % 7
const minuteOf = (time: string) => Number(time.slice(11, 13)) * 60 + Number(time.slice(14, 16))
const rounded = (value: number) => Math.round(value * 100) / 100

export const dayHours = ({ morning, afternoon }: WorkCalendar) =>
  (morning[1] - morning[0] + afternoon[1] - afternoon[0]) / 60

export function isWorked(calendar: WorkCalendar, date: string) {
  const day = weekday(dayNumber(date))
  return calendar.exceptions.get(date.slice(0, 10)) ?? (day !== 0 && day !== 6)
}

function* datesBetween(start: string, end: string) {
  const first = dayNumber(start)
  const last = dayNumber(end)
  for (let day = first; day <= last && day - first < MOST_DAYS; day++) yield dateOf(day)
}

/** Working time between two moments, `YYYY-MM-DD HH:mm`. */
export function workedBetween(calendar: WorkCalendar, start: string, end: string): Duration {
  let minutes = 0
  for (const date of datesBetween(start, end)) {
    if (!isWorked(calendar, date)) continue
    const from = date === start.slice(0, 10) ? minuteOf(start) : 0
    const to = date === end.slice(0, 10) ? minuteOf(end) : 24 * 60
    for (const [opens, closes] of [calendar.morning, calendar.afternoon])
      minutes += Math.max(0, Math.min(to, closes) - Math.max(from, opens))
  }
  const hour = minutes / 60
  return { hour: rounded(hour), day: rounded(hour / dayHours(calendar)) }
}

/** Whole and half days from one half of a day to another, both counted; `natural` counts free days too. */
export function daysBetween(
  calendar: WorkCalendar,
  start: { date: string; half?: Half },
  end: { date: string; half?: Half },
  { natural = false } = {},
): Duration {
  let halves = 0
  for (const date of datesBetween(start.date, end.date)) if (natural || isWorked(calendar, date)) halves += 2
  if (halves && start.half === 'afternoon' && (natural || isWorked(calendar, start.date))) halves--
  if (halves && end.half === 'morning' && (natural || isWorked(calendar, end.date))) halves--
  const day = Math.max(0, halves) / 2
  return { hour: rounded(day * dayHours(calendar)), day }
}

/** Time on the clock between two moments. */
export function elapsedBetween(calendar: WorkCalendar, start: string, end: string): Duration {
  const minutes = (dayNumber(end) - dayNumber(start)) * 24 * 60 + minuteOf(end) - minuteOf(start)
  const hour = Math.max(0, minutes) / 60
  return { hour: rounded(hour), day: rounded(hour / dayHours(calendar)) }
}
