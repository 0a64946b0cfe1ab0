import { halvesOn, sharesOn, workWithin } from '../calendar.ts'
import type { PlannedDay } from '../groups/groups-plans.ts'
import type { Stretch } from '../shifts/shift.ts'
import { GRANTED, type Granted } from '../whereabouts.ts'

/** Time away by an approved request, `YYYY-MM-DD HH:mm`. */
export interface AwayTime {
  staff_approval_id: number
  kind: Exclude<Granted, 'overtime'>
  start_time: string
  end_time: string
  /** What people have read of it until that day stays: work had other halves, and nights counted like days. */
  settled_until?: string
}
export const isSettled = (date: string, { settled_until = '' }: AwayTime) => date <= settled_until
export const isAway = <T extends { kind: Granted }>(one: T): one is T & Pick<AwayTime, 'kind'> =>
  one.kind !== 'overtime'

/** Where several requests cover the same time, the first of these counts: leave was taken from somebody's balance. */
const RANKS: AwayTime['kind'][] = ['leave', 'trip', 'out']

/** What is left of stretches when others are taken out. */
export const without = (stretches: readonly Stretch[], others: readonly Stretch[]) =>
  others.reduce<readonly Stretch[]>(
    (left, [from, to]) =>
      left
        .flatMap(([begins, ends]): Stretch[] => [
          [begins, Math.min(ends, from)],
          [Math.max(begins, to), ends],
        ])
        .filter(([begins, ends]) => begins < ends),
    stretches,
  )

/** How much of his day somebody is away. Both halves of it count the same, however long they are. */
function shareOf(planned: PlannedDay, [from, to]: Stretch, length: number) {
  const { morning, afternoon } = halvesOn(planned)
  const covers = ([begins, ends]: Stretch) => from <= begins && to >= ends
  if (covers(morning) && to <= afternoon[0]) return sharesOn(planned).morning
  if (covers(afternoon) && from >= morning[1]) return sharesOn(planned).afternoon
  return length / planned.minutes
}

/** How long somebody is away by each of his requests. No time counts twice, however many cover it. */
export function awayOn(
  date: string,
  planned: PlannedDay,
  all: readonly AwayTime[],
  stretches: readonly Stretch[],
) {
  const away = all.map((one) => ({ ...one, minutes: 0, days: 0 }))
  const left = { minutes: planned.minutes, days: planned.days }
  const covered: Stretch[] = []
  const order = [...away.keys()].sort((a, b) => RANKS.indexOf(all[a]!.kind) - RANKS.indexOf(all[b]!.kind))
  for (const index of order) {
    const one = away[index]!
    const stretch = stretches[index]!
    const day = isSettled(date, one) ? { ...planned, isFormer: true } : planned
    for (const piece of without([stretch], covered)) {
      const minutes = Math.min(left.minutes, workWithin(day, ...piece))
      // Beside another request, all that is left of his hours is all that is left of a day without times.
      const isRest = !day.shift && minutes === left.minutes && minutes < planned.minutes
      const days =
        minutes && (isRest ? left.days : Math.min(left.days, shareOf(day, piece, minutes) * planned.days))
      one.minutes += minutes
      one.days += days
      left.minutes -= minutes
      left.days -= days
    }
    covered.push(stretch)
  }
  return away
}

/** When somebody was away, as far as it is about that day. */
export function awayText(date: string, { kind, start_time, end_time }: AwayTime) {
  const name = GRANTED[kind]
  const [start, end] = [start_time, end_time].map((time) => time.startsWith(date) && time.slice(11))
  if (start && end) return `${name}：${start} 至 ${end}`
  if (start) return `${name}：${start}起`
  return end ? `${name}：至${end}` : name
}
