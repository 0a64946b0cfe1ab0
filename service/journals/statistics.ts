import type { House } from '../house.ts'
import { isLegalHoliday, publicHolidays } from '../attendance/holidays.ts'
import { type Cycle, cycleAt, cyclesBetween, CycleType } from './cycles.ts'
import type { Journal, Journals, Me } from './journals.ts'
import type { Template, Templates } from './templates.ts'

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
const monthDay = (day: string) => `${Number(day.slice(5, 7))}月${Number(day.slice(8, 10))}日`

/** Who has written in time, and who hasn't. */
export function openStatistics(house: House, templates: Templates, journals: Journals) {
  const { people, service } = house
  const { clock } = service

  const on = (me: Me, { journal_setting_id }: Template) =>
    journals.find(me, 'WHERE j.journal_setting_id = @journal_setting_id AND j.release_status = 1', {
      journal_setting_id,
    })
  const isIn =
    ({ start, next }: Cycle) =>
    (journal: Journal) =>
      journal.release_time >= start && journal.release_time < next
  const isOnTime =
    ({ end }: Cycle) =>
    ({ release_time }: Journal) =>
      release_time <= end

  /** Everything on the template in a stretch, by who wrote it last, and who of its writers has not. */
  function of(me: Me, template: Template, cycle: Cycle, all = on(me, template)) {
    const inTime = all.filter(isIn(cycle)).filter(isOnTime(cycle))
    const done = new Set(inTime.map(({ staff_id }) => staff_id))
    const silent = templates.writersOf(template, me.customer_id).filter(({ staff_id }) => !done.has(staff_id))
    return { inTime, silent, missing: isSkipped(template, cycle) ? [] : silent, count: done.size }
  }
  /** The stretches that count, the newest first: one that is skipped only does where somebody wrote nonetheless. */
  function counted(template: Template, all: Journal[], until = clock.stamp()) {
    return cyclesBetween(template.create_time, until, template).filter(
      (cycle) => !isSkipped(template, cycle) || all.filter(isIn(cycle)).some(isOnTime(cycle)),
    )
  }

  function cycles(me: Me, template: Template) {
    const all = on(me, template)
    return counted(template, all).map((cycle) => {
      const { count, missing } = of(me, template, cycle, all)
      const { day, start, end } = cycle
      const last = end.slice(0, 10)
      return {
        type: template.type,
        time:
          template.type === CycleType.daily
            ? monthDay(day)
            : `${monthDay(start.slice(0, 10))}-${monthDay(last)}`,
        full_time: end,
        full_range: { start, end },
        submit: count,
        answer: missing.length,
      }
    })
  }

  /** The card of a template: how it stands in the newest stretch or, of one's own, how it went in all of them. */
  function card(me: Me, template: Template, isOwn = false) {
    const now = clock.stamp()
    const all = on(me, template)
    const mine = all.filter(({ staff_id }) => staff_id === me.staff_id)
    return {
      ...template,
      id: template.journal_setting_id,
      ...(isOwn ? ownRecord(mine, template, now) : newest(me, template, all)),
      curr_cycle_fill: Number(mine.some(isIn(cycleAt(now, template)))),
    }
  }
  function newest(me: Me, template: Template, journals: Journal[]) {
    const [cycle] = counted(template, journals)
    if (!cycle) return { submit: 0, fault: 0 }
    const { count, missing } = of(me, template, cycle, journals)
    return { submit: count, fault: missing.length }
  }
  function ownRecord(mine: Journal[], template: Template, now: string) {
    const all = counted(template, mine, now)
    const isKept = (cycle: Cycle) => mine.filter(isIn(cycle)).some(isOnTime(cycle))
    return {
      submit: all.filter(isKept).length,
      fault: all.filter((cycle) => cycle.end < now && !isKept(cycle)).length,
    }
  }

  /** The people of the stretch that ends then. */
  function peopleIn(me: Me, template: Template, end_time: string) {
    const { inTime, missing } = of(me, template, cycleEndingAt(end_time, template))
    const journal_list = inTime.map(({ journal_id, staff_id, release_time }) => {
      const { real_name = '', avatar = '' } = people.staff(staff_id) ?? {}
      return { journal_id, staff_id, real_name, avatar, release_time }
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

  const silentNow = (me: Me, template: Template) => of(me, template, cycleAt(clock.stamp(), template)).silent
  return { cycles, card, people: peopleIn, silentNow }
}
export type Statistics = ReturnType<typeof openStatistics>
