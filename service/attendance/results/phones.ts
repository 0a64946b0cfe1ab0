import dayjs from 'dayjs'
import type { House } from '../../house.ts'
import type { Staff } from '../../people/directory.ts'
import { dayBefore, minutesSince, momentAt } from '../calendar.ts'
import { once } from '../../ground/once.ts'
import type { ResultDay } from './results.ts'
import { Clocking, type Slot } from './slots.ts'

/** The same number between 0 and 1 for the same things. */
function chance(...about: number[]) {
  let hash = 2_166_136_261
  for (const one of about) hash = Math.imul(hash ^ one, 16_777_619)
  hash = Math.imul(hash ^ (hash >>> 15), 2_246_822_519)
  return ((hash ^ (hash >>> 13)) >>> 0) / 4_294_967_296
}

/** When somebody punches. Who comes and goes as he likes does it at the usual times. */
export const timeFor = (date: string, { due, clocking_type }: Pick<Slot, 'due' | 'clocking_type'>) =>
  due || `${date} ${clocking_type === Clocking.coming ? '09:30' : '18:30'}`

/** Punches of a day for which somebody remembered. Most are on time; now and then one is late, or leaves early. */
function punchesOn(staff_id: number, { date, slots }: ResultDay, forgets: (due: string) => boolean) {
  const day = minutesSince('2000-01-01', `${date} 00:00`)
  return slots.flatMap((slot) => {
    const { clocking_type, part } = slot
    if (slot.isMade) return []
    const luck = (of: number) => chance(staff_id, day, part, clocking_type, of)
    const comes = clocking_type === Clocking.coming
    const planned = timeFor(date, slot)
    if (forgets(planned)) return []
    const isOff = luck(1) < 0.03
    const minutes = Math.round(luck(2) * (isOff ? 40 : 14)) + (isOff ? 2 : 1)
    const away = comes === isOff ? minutes : -minutes
    const second = String(Math.floor(luck(3) * 60)).padStart(2, '0')
    return `${momentAt(date, minutesSince(date, planned) + away)}:${second}`
  })
}

const isForgotten = (staff_id: number, due: string) =>
  chance(staff_id, minutesSince('2000-01-01', due)) < 0.02

/**
 * Nobody here carries a phone to punch with, so the service plays them: whoever worked there on a day and hasn't punched
 * himself comes and leaves as most people do.
 *
 *     const play = openPhones(house)
 *     play(staff, '2026-03-11 10:00:00', '2026-03-11 11:00:00')
 */
export function openPhones({ results }: House, forgets = isForgotten) {
  const companies = once((customer_id: number) => results.of({ customer_id, staff_id: 0 }))
  return (staff: Staff, after: string, until: string) => {
    const { staff_id, customer_id } = staff
    const last = until.slice(0, 10)
    const yearAgo = dayjs(last).subtract(1, 'year').format('YYYY-MM-DD')
    // A night shift may still go on. Who has worked here for long is played for the days that people look at.
    const first = after > yearAgo ? dayBefore(after.slice(0, 10)) : yearAgo
    for (const day of companies(customer_id)(staff).between(first, last)) {
      if (!day.planned.minutes) continue
      const add = (time: string, machine_name = '') => {
        if (time > after && time <= until) results.clockings.add({ staff_id, time, machine_name, played: 1 })
      }
      for (const { isMade, punch } of day.slots) if (isMade && punch) add(punch.time, '系统自动打卡')
      if (day.punches.some(({ played, staff_approval_id }) => !played && !staff_approval_id)) continue
      for (const time of punchesOn(staff_id, day, (due) => forgets(staff_id, due))) add(time)
    }
  }
}
