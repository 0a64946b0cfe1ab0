import { datesBetween, dayBefore, dayNumber, dayOf } from '../ground/days.ts'
import type { PlannedDays } from './attendance.ts'
import type { PlannedDay } from './groups/groups-plans.ts'
import { clockOf, DAY, lengthOf, minutesOf, type Stretch } from './shifts/shift.ts'

export interface Duration {
  hour: number
  day: number
}

/** What of it belongs to one day. */
export interface DatedDuration extends Duration {
  date: string
}

export type Half = 'morning' | 'afternoon'

/** Balances are kept in hours, of which a day has so many, however long somebody's own days are. */
export const HOURS_A_DAY = 8

export const rounded = (value: number) => Math.round(value * 100) / 100

/** Minutes from the midnight of a day to a moment, `YYYY-MM-DD HH:mm`. */
export const minutesSince = (date: string, moment: string) =>
  // Reports ask for hundreds of thousands, nearly all of the day itself.
  (moment.startsWith(date) ? 0 : dayNumber(moment) - dayNumber(date)) * DAY + minutesOf(moment.slice(11, 16))
/** The same for the end of a stay: nobody can choose 24:00, so the minute before it is the end of the day. */
export const minutesUntil = (date: string, moment: string) =>
  minutesSince(date, moment) + Number(moment.endsWith('23:59'))
/** How much of the stretches lies between two others of the same day. */
export const minutesWithin = (stretches: readonly Stretch[], from: number, to: number) =>
  stretches.reduce(
    (sum, [opens, closes]) => sum + Math.max(0, Math.min(to, closes) - Math.max(from, opens)),
    0,
  )

/**
 * How much of a day's work lies between two moments of it. Who comes and goes as he likes may do it at any time, but not all
 * night: what goes on over midnight takes of his day what it would take of one from nine to six.
 */
export function workWithin(planned: PlannedDay, from: number, to: number) {
  const { shift, work, minutes, isFormer } = planned
  if (shift || !minutes || isFormer) return minutesWithin(work, from, to)
  const [[opens, closes]] = work as [Stretch]
  const isWithin = (begins: number, ends: number) => from >= begins && to <= ends
  if (isWithin(Math.max(opens, 1), DAY - 1) || isWithin(DAY, closes)) return minutesWithin(work, from, to)
  const { morning, afternoon } = halvesOn(planned)
  const [begins, ends] = [morning[0], afternoon[1]]
  if (from <= begins && to >= ends) return minutes
  return minutesWithin([[begins + 60, Math.min(closes, ends + 120)]], from, to)
}

/** Somebody's working time between two moments, `YYYY-MM-DD HH:mm`, by the days to which it belongs. */
export function* workedByDay(days: PlannedDays, start: string, end: string): Generator<DatedDuration> {
  // A night shift may have begun the day before.
  for (const date of datesBetween(dayBefore(start), end)) {
    const planned = days(date)
    const { minutes, days: counted } = planned
    if (!minutes) continue
    // Who comes and goes as he likes can be away for no more than a day's work.
    const away = Math.min(minutes, workWithin(planned, minutesSince(date, start), minutesUntil(date, end)))
    if (away) yield { date, hour: away / 60, day: (away / minutes) * counted }
  }
}
export const workedBetween = (...period: Parameters<typeof workedByDay>) =>
  totalOf([...workedByDay(...period)])

/** Whole and half days from one half of a day to another, both counted; `natural` counts free days too. */
export function* halvesByDay(
  days: PlannedDays,
  start: { date: string; half?: Half },
  end: { date: string; half?: Half },
  { natural = false } = {},
): Generator<DatedDuration> {
  for (const date of datesBetween(start.date, end.date)) {
    const planned = days(date)
    if (!planned.minutes && !natural) continue
    const { morning, afternoon } = sharesOn(planned)
    const share = Math.min(
      1,
      (date === start.date && start.half === 'afternoon' ? 0 : morning) +
        (date === end.date && end.half === 'morning' ? 0 : afternoon),
    )
    if (!share) continue
    yield {
      date,
      hour: ((planned.minutes || HOURS_A_DAY * 60) / 60) * share,
      day: (natural ? 1 : planned.days) * share,
    }
  }
}

export function totalOf(parts: readonly Duration[]): Duration {
  const sum = (of: keyof Duration) => rounded(parts.reduce((all, part) => all + part[of], 0))
  return { hour: sum('hour'), day: sum('day') }
}

/** When half of the work is done. */
function middleOf(work: readonly Stretch[]) {
  let left = lengthOf(work) / 2
  const [, ends] = work.find(([from, to]) => (left -= to - from) <= 0)!
  return ends + left
}

/** When the halves of somebody's day begin and end. `parts` are those of his shift, which may rest in between. */
export function halvesOf(work: readonly Stretch[], split = 0, parts = work.length): Record<Half, Stretch> {
  const [first, last] = [work[0]![0], work.at(-1)![1]]
  const middle = first < split && split < last ? split : (work.length === 1 || parts === 3) && middleOf(work)
  if (middle) return { morning: [first, middle], afternoon: [middle, last] }
  const second = Math.ceil(work.length / 2)
  return { morning: [first, work[second - 1]![1]], afternoon: [work[second]![0], last] }
}

/** A shift that counts for half a day is a morning's or an afternoon's, unless it lies around noon. */
const isShort = ({ shift, days }: PlannedDay) => shift !== undefined && days <= 0.5
const [NOON, AFTER_LUNCH] = [12 * 60, 13 * 60]
/** How much of a day's work each half of it has. */
export function sharesOn(planned: PlannedDay): Record<Half, number> {
  if (!isShort(planned)) return { morning: 0.5, afternoon: 0.5 }
  const [begins, ends] = [planned.work[0]![0], planned.work.at(-1)![1]]
  return { morning: Number(begins < NOON || ends <= AFTER_LUNCH), afternoon: Number(ends > AFTER_LUNCH) }
}

/** Who comes and goes as he likes works around noon, if anybody asks; a free day ends and begins at midnight. */
export function halvesOn(planned: PlannedDay): Record<Half, Stretch> {
  const { shift, work, minutes, middle, isFormer } = planned
  if (!work.length) return halvesOf([[0, DAY]])
  if (isShort(planned)) {
    const [first, last] = [work[0]![0], work.at(-1)![1]]
    const { morning, afternoon } = sharesOn(planned)
    return { morning: [first, morning ? last : first], afternoon: [afternoon ? first : last, last] }
  }
  if (shift) return halvesOf(work, middle, isFormer ? 0 : shift.values.length)
  const begins = Math.max(work[0]![0], (DAY - minutes) / 2)
  return halvesOf([[begins, begins + minutes]])
}

/** A moment as many minutes after the midnight of a day, as `YYYY-MM-DD HH:mm`. */
export function momentAt(date: string, minutes: number) {
  const days = Math.floor(minutes / DAY)
  return `${dayOf(dayNumber(date) + days)} ${clockOf(Math.floor(minutes) - days * DAY)}`
}
