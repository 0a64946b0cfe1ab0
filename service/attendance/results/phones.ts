import dayjs from 'dayjs'
import type { House } from '../../house.ts'
import type { Staff } from '../../people/directory.ts'
import { dayAfter, dayBefore } from '../../ground/days.ts'
import { minutesSince, momentAt } from '../calendar.ts'
import { once } from '../../ground/once.ts'
import { dueWith, isForOvertime } from './overtime-day.ts'
import type { ResultDay } from './results.ts'
import { beginOf, Clocking, endOf, type Slot } from './slots.ts'

/** The same number between 0 and 1 for the same things. */
function chance(...about: number[]) {
  let hash = 2_166_136_261
  for (const one of about) hash = Math.imul(hash ^ one, 16_777_619)
  hash = Math.imul(hash ^ (hash >>> 15), 2_246_822_519)
  return ((hash ^ (hash >>> 13)) >>> 0) / 4_294_967_296
}

/** When somebody punches. Who comes and goes as he likes does it at the usual times. */
export const timeFor = (
  { date, planned }: Pick<ResultDay, 'date' | 'planned'>,
  { due, clocking_type }: Pick<Slot, 'due' | 'clocking_type'>,
) => due || momentAt(date, (clocking_type === Clocking.coming ? beginOf : endOf)(planned)!)

/**
 * Punches of a day that somebody still owes, and for which he remembered. Most are on time; now and then one is late, or
 * leaves early. Who has to punch for his overtime is there from its beginning to its end.
 */
function punchesOn(staff_id: number, played: ResultDay, forgets: (due: string) => boolean) {
  const { date, slots, planned, overtime } = played
  const day = minutesSince('2000-01-01', `${date} 00:00`)
  function punch(
    { clocking_type, part }: Pick<Slot, 'clocking_type' | 'part'>,
    due: string,
    isReliable = false,
  ) {
    const luck = (of: number) => chance(staff_id, day, part, clocking_type, of)
    const isOff = !isReliable && luck(1) < 0.03
    const minutes = Math.round(luck(2) * (isOff ? 40 : 14)) + (isOff ? 2 : 1)
    const away = (clocking_type === Clocking.coming) === isOff ? minutes : -minutes
    const second = String(Math.floor(luck(3) * 60)).padStart(2, '0')
    return `${momentAt(date, minutesSince(date, due) + away)}:${second}`
  }
  /** Who comes earlier for his overtime needn't do it once more. */
  const isCovered = ({ clocking_type, due }: Slot) =>
    clocking_type === Clocking.coming && dueWith(overtime, due, false) !== due
  const isOwed = (slot: Slot) =>
    !slot.isMade && !isCovered(slot) && (!slot.punch || isForOvertime(played, slot.punch.time))
  const owed = planned.minutes ? slots.filter(isOwed) : []
  const first = planned.minutes ? FIRST_BESIDE_WORK : 1
  return [
    ...owed.flatMap((slot) => {
      const due = timeFor(played, slot)
      return forgets(due) ? [] : punch(slot, due)
    }),
    ...overtime.flatMap(({ comes, leaves }, index) => [
      ...(comes ? [punch({ clocking_type: Clocking.coming, part: first + index }, comes, true)] : []),
      ...(leaves ? [punch({ clocking_type: Clocking.leaving, part: first + index }, leaves, true)] : []),
    ]),
  ]
}
/** Whether a punch can have been made for that moment, as phones are played. */
export const isPlayedFor = (moment: string, time: string) =>
  Math.abs(minutesSince(moment, time) - minutesSince(moment, moment)) <= FARTHEST
export const FARTHEST = 15
/** No shift has so many parts. */
const FIRST_BESIDE_WORK = 100

export const isForgotten = (staff_id: number, due: string) =>
  chance(staff_id, minutesSince('2000-01-01', due)) < 0.02

/** Whether somebody has punched himself on a day, or it was put right for him, so that his phone is left alone. */
const isHis = ({ punches, isCorrected }: ResultDay) =>
  isCorrected || punches.some(({ played, staff_approval_id }) => !played && !staff_approval_id)

/** Of two days; the next one of who works from midnight on has begun on the evening before. */
const later = (one: string, other: string) => (one > other ? one : other)
/** Who has worked here for long is played for the days that people look at. */
const yearBefore = (date: string) => dayjs(date).subtract(1, 'year').format('YYYY-MM-DD')

/**
 * Nobody here carries a phone to punch with, so the service plays them: whoever worked there on a day and hasn't punched
 * himself comes and leaves as most people do.
 *
 *     const play = openPhones(house)
 *     play(staff, '2026-03-11 10:00:00', '2026-03-11 11:00:00') // a second time adds nothing
 */
export function openPhones({ results }: House, forgets = isForgotten) {
  const companies = once((customer_id: number) => results.of({ customer_id, staff_id: 0 }))
  return (staff: Staff, after: string, until: string) => {
    const { staff_id, customer_id } = staff
    const days = companies(customer_id)(staff)
    const last = later(until.slice(0, 10), days.dateAt(until))
    const yearAgo = yearBefore(last)
    // A night shift may still go on.
    const first = after > yearAgo ? dayBefore(after.slice(0, 10)) : yearAgo
    for (const day of days.between(first, last)) {
      if (!day.planned.minutes && !day.overtime.length) continue
      const add = (time: string, machine_name = '') => {
        const isNew = !day.punches.some((one) => one.time === time)
        if (isNew && time > after && time <= until)
          results.clockings.add({ staff_id, time, machine_name, played: 1 })
      }
      for (const { isMade, punch } of day.slots) if (isMade && punch) add(punch.time, '系统自动打卡')
      if (isHis(day)) continue
      for (const time of punchesOn(staff_id, day, (due) => forgets(staff_id, due))) add(time)
    }
  }
}

/**
 * What somebody had to do turns out otherwise from one day until before another, as far as they are over, such as that he
 * was allowed to be away: he comes and leaves as if that had been known, but for days on which he has punched himself. Says
 * which days these were.
 */
export function playAnew(
  house: House,
  staff: Staff,
  [first, before]: readonly [string, string],
  forgets: typeof isForgotten,
) {
  const { staff_id } = staff
  const { between, opens } = house.results.of(staff)(staff)
  const { clock } = house.service
  const end = before > clock.today() ? clock.stamp() : `${opens(before)}:00`
  const days = [later(first, yearBefore(end)), later(first, end.slice(0, 10))] as const
  for (const day of between(...days))
    if (!isHis(day)) {
      const closes = opens(dayAfter(day.date))
      house.results.clockings.forgetPlayed(staff_id, opens(day.date), closes < end ? closes : end)
    }
  // Who leaves a night of overtime may punch a little later than before.
  const latest = clock.stamp(Math.min(clock.now(), Date.parse(end) + 2 * FARTHEST * 60_000))
  openPhones(house, forgets)(staff, opens(first), latest)
  return days
}
