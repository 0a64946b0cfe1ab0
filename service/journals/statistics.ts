import { setImmediate } from 'node:timers/promises'
import { monthDay } from '../ground/days.ts'
import type { House } from '../house.ts'
import type { Staff } from '../people/directory.ts'
import { isLegalHoliday, publicHolidays } from '../attendance/holidays.ts'
import { type Cycle, cycleAt, cyclesBetween, CycleType } from './cycles.ts'
import type { Journals, Me } from './journals.ts'
import { numbers, type Template, type Templates } from './templates.ts'

/** Others wait no longer than this while stretches are counted, in milliseconds. */
const AT_ONCE = 20

function isFree(day: string) {
  const weekday = new Date(`${day}T00:00:00Z`).getUTCDay()
  const worked = publicHolidays.get(day)
  return { weekend: worked !== true && weekday % 6 === 0, festival: worked === false || isLegalHoliday(day) }
}
/** On a day that its template skips nobody has to write, though anybody may. */
export function isSkipped({ type, skip_weekend, skip_festival }: Template, { day }: Cycle) {
  if (type !== CycleType.daily) return false
  const { weekend, festival } = isFree(day)
  return Boolean((skip_weekend && weekend) || (skip_festival && festival))
}

/** Who has written in time, and who hasn't. */
export function openStatistics(house: House, templates: Templates, journals: Journals) {
  const { people, service } = house
  const { clock } = service

  /** Who looks after a template or is among its recipients learns of all; others of what they got themselves. */
  const readerOf = (me: Me, { owner_staff_id, recipient_staff_id }: Template) =>
    owner_staff_id === me.staff_id || numbers(recipient_staff_id).includes(me.staff_id)
      ? undefined
      : me.staff_id
  /** Who wrote in a stretch, and who of the writers has not, as far as it is due. */
  function of(template: Template, cycle: Cycle, writers: readonly Staff[], reader?: number) {
    const inTime = journals.inTime(template.journal_setting_id, cycle, reader)
    if (reader || isSkipped(template, cycle)) return { inTime, missing: [] }
    const done = new Set(inTime.map(({ staff_id }) => staff_id))
    return { inTime, missing: writers.filter(({ staff_id }) => !done.has(staff_id)) }
  }

  /** The stretches that count, the newest first: one that is skipped only does where somebody wrote nonetheless. */
  function* counted(me: Me, template: Template) {
    const reader = readerOf(me, template)
    const writers = templates.writersOf(template, me.customer_id)
    for (const cycle of cyclesBetween(template.create_time, clock.stamp(), template)) {
      const found = of(template, cycle, writers, reader)
      if (found.inTime.length || !isSkipped(template, cycle)) yield { cycle, ...found }
    }
  }
  function cycles(me: Me, template: Template) {
    journals.seen(me)
    return async () => {
      const all = []
      let since = performance.now()
      for (const { cycle, inTime, missing } of counted(me, template)) {
        const { day, start, end } = cycle
        const last = end.slice(0, 10)
        all.push({
          type: template.type,
          time:
            template.type === CycleType.daily
              ? monthDay(day)
              : `${monthDay(start.slice(0, 10))}-${monthDay(last)}`,
          full_time: end,
          full_range: { start, end },
          submit: inTime.length,
          answer: missing.length,
        })
        if (performance.now() - since < AT_ONCE) continue
        // Others are answered in between.
        await setImmediate()
        since = performance.now()
      }
      return all
    }
  }

  /** The card of a template: how it stands in the newest stretch or, of one's own, how it went in all of them. */
  function card(me: Me, template: Template, isOwn = false) {
    journals.seen(me)
    const now = clock.stamp()
    const mine = journals.timesOf(me, template.journal_setting_id)
    return {
      ...template,
      id: template.journal_setting_id,
      ...(isOwn ? ownRecord(mine, template, now) : newest(me, template)),
      curr_cycle_fill: Number(mine.some(isIn(cycleAt(now, template)))),
    }
  }
  function newest(me: Me, template: Template) {
    for (const { inTime, missing } of counted(me, template))
      return { submit: inTime.length, fault: missing.length }
    return { submit: 0, fault: 0 }
  }
  const isIn =
    ({ start, next }: Cycle) =>
    (time: string) =>
      time >= start && time < next
  function ownRecord(mine: readonly string[], template: Template, now: string) {
    let [submit, fault] = [0, 0]
    for (const cycle of cyclesBetween(template.create_time, now, template))
      if (mine.some((time) => isIn(cycle)(time) && time <= cycle.end)) submit++
      else if (cycle.end < now && !isSkipped(template, cycle)) fault++
    return { submit, fault }
  }

  /** The people of the stretch that ends then. */
  function peopleIn(me: Me, template: Template, end_time: string) {
    journals.seen(me)
    const writers = templates.writersOf(template, me.customer_id)
    const cycle = cycleEndingAt(end_time, template)
    const { inTime, missing } = of(template, cycle, writers, readerOf(me, template))
    const known = new Map(writers.map((staff) => [staff.staff_id, staff]))
    const journal_list = inTime.map((written) => {
      const { real_name = '', avatar = '' } =
        known.get(written.staff_id) ?? people.staff(written.staff_id) ?? {}
      return { ...written, real_name, avatar }
    })
    const answer = missing.map(({ staff_id, real_name, avatar }) => ({ staff_id, real_name, avatar }))
    return { journal_list, answer }
  }
  /** A deadline belongs to the stretch that it ends, not to the one that begins with it. */
  const cycleEndingAt = (end_time: string, template: Template) => {
    const here = cycleAt(end_time, template)
    return here.start === end_time
      ? cycleAt(clock.stamp(Date.parse(end_time.replace(' ', 'T')) - 1000), template)
      : here
  }

  /** Who could still write for the present stretch, also where nobody has to. */
  function silentNow(me: Me, template: Template) {
    const done = journals.inTime(template.journal_setting_id, cycleAt(clock.stamp(), template))
    const written = new Set(done.map(({ staff_id }) => staff_id))
    return templates.writersOf(template, me.customer_id).filter(({ staff_id }) => !written.has(staff_id))
  }
  return { cycles, card, people: peopleIn, silentNow, readerOf }
}
export type Statistics = ReturnType<typeof openStatistics>
