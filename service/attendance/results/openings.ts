import type { Stretch } from '../shifts/shift.ts'
import { NEAR } from './overtime-day.ts'

/** So long before overtime somebody may come for it, in minutes. */
export const EARLY = 60
/** So long after his day has begun, or after his overtime, he may still leave. */
const LATEST = 180
/** Until then a night lasts after a free day, which ends at midnight. */
const NIGHT = 300
/** Who leaves so shortly before his shift goes on to it. */
const AT_ONCE = 15

/** A day that begins, in minutes since its midnight: when he comes to work, and the overtime that he was granted around that. */
interface Beginning {
  begins: number
  comes: number
  overtime: readonly Stretch[]
}
interface Opening {
  /** When punches begin to be for that day. */
  opens: number
  /** Until when he was there from the day before. */
  stayed?: number
  /** He has stayed for his work at once, and needn't come to it. */
  isThere?: boolean
}

/** Overtime over the beginning of a day, or until shortly before: the last part of it, where one follows soon on another. */
const overtimeOver = ({ begins, overtime }: Beginning) =>
  overtime
    .toSorted(([one], [other]) => one - other)
    .reduce<Stretch | undefined>((on, [from, to]) => {
      if (on && from - on[1] <= NEAR) return [from, Math.max(on[1], to)]
      return from < begins && to >= begins - NEAR ? [from, to] : on
    }, undefined)

/**
 * Who is still at work when a day begins, for he has punched an odd number of times, goes on with the day before: until he
 * leaves, or until he begins anew where his overtime lasts so long. `times` are his punches since then.
 */
export function openingAfter(
  day: Beginning,
  times: readonly number[],
  wasAtWork: (on: Stretch | undefined) => boolean,
): Opening {
  const { begins, comes } = day
  const on = overtimeOver(day)
  // Who comes for overtime with which it begins, or soon afterwards, is early.
  const early = day.overtime.find(([from]) => from >= begins && from < begins + EARLY)
  if (early && !(on && on[1] > early[0])) return { opens: early[0] - EARLY }

  const [first = Infinity] = times
  const ends = on?.[1]
  if (ends !== undefined && ends + (times.length ? NEAR : AT_ONCE) < comes) {
    // He leaves with the last punch that is for it, and if that is as it ends, he was there, however often he had punched.
    const latest = Math.min(ends + LATEST, (ends + comes) / 2)
    const left = times.findLast((time) => time <= Math.min(ends + NEAR, latest)) ?? first
    const hasLeft = left <= latest && (Math.abs(left - ends) <= NEAR || wasAtWork(on))
    return hasLeft ? { opens: left + 1, stayed: left } : { opens: begins }
  }
  // Who doesn't punch between his overtime and the shift that follows soon has stayed for that.
  const latest = on ? comes - AT_ONCE : Math.min(Math.max(begins + LATEST, NIGHT), comes - 60)
  const isLeaving = times.length % 2 === 1 && first <= latest
  if (!(on || isLeaving) || !wasAtWork(on)) return { opens: begins }
  if (isLeaving) return { opens: first + 1, stayed: first }
  return { opens: begins, stayed: times[0] ?? comes, isThere: first > comes + NEAR }
}
