import type { Member } from '../../frame.ts'
import { event } from '../../ground/events.ts'
import { DAY } from '../../ground/news.ts'
import type { House } from '../../house.ts'
import { isGoing, type Staff } from '../../people/directory.ts'
import { WHEREABOUTS } from '../whereabouts.ts'
import { datesBetween, dayAfter, dayBefore } from '../../ground/days.ts'
import { AttendanceType, type PlannedDay } from '../groups/groups-plans.ts'
import { once } from '../../ground/once.ts'
import type { LineClock } from '../lines/lines-clock.ts'
import { isAway } from './away.ts'
import { type ClockRecord, openClockings } from './clockings.ts'
import { openCorrections } from './corrections.ts'
import { type DayFacts, type DayResult, dayResult, nothingOn } from './day.ts'
import { opensOn } from './openings.ts'
import { type GrantedTime, openOvertimeDays, type OvertimeStay } from './overtime-day.ts'
import { Clocking, type ClockRules, PunchStatus } from './slots.ts'

/** Hours that were painted belong to no shift. */
const PAINTED = 0
/** They are punched by the settings of their roster, whose windows are in minutes. */
function painted(planned: PlannedDay, clock: LineClock): PlannedDay {
  const windows = {
    start_work_before: `0:${clock.clock_on_front}`,
    start_work_after: `0:${clock.clock_on_after}`,
    start_closing_before: `0:${clock.clock_off_front}`,
    start_closing_after: `0:${clock.clock_off_after}`,
  }
  const shift = planned.shift!
  const values = shift.values.map((one) => ({ ...one, ...windows }))
  return { ...planned, shift: { ...shift, ...clock, show_clock_in_period: 1, values } }
}

/** Whether somebody came, or left the company, on a day. */
export const Turn = { none: 0, joined: 1, left: 2 } as const

export interface ResultDay extends DayResult {
  punches: readonly ClockRecord[]
  /** What belongs to it of the overtime that he was granted. */
  overtime: readonly OvertimeStay[]
  isCorrected: boolean
  turn: (typeof Turn)[keyof typeof Turn]
  /** Why there was nothing to attend. */
  why: string
}

/** A punch that somebody owes, `YYYY-MM-DD HH:mm:ss`. */
export interface Miss {
  time: string
  /** The day to which it belongs: a night shift ends on the next. */
  date: string
  isLeaving: boolean
}

/** What can be made up for on a day: a correction has the last word. */
export function missesOn({
  date,
  isCorrected,
  slots,
  overtime,
}: Pick<ResultDay, 'date' | 'isCorrected' | 'slots' | 'overtime'>): Miss[] {
  if (isCorrected) return []
  const missed = slots
    .filter(({ status, due }) => status === PunchStatus.missing && due)
    .map(({ due, clocking_type }) => ({
      time: `${due}:00`,
      date,
      isLeaving: clocking_type === Clocking.leaving,
    }))
  const forgotten = overtime
    .filter((one) => one.forgotten)
    .map((one) => ({ time: `${one.forgotten}:00`, date, isLeaving: one.forgotten === one.leaves }))
    // What he misses of his shift then makes up for that, too.
    .filter(({ time, isLeaving }) => !missed.some((one) => one.time > time === isLeaving))
  return [...missed, ...forgotten]
}

/**
 * What people's days came to: everybody who speaks of attendance reads it here.
 *
 *     const of = results.of(me)
 *     of(staff).between('2026-03-01', '2026-03-31')[0].texts // ['上班迟到12分钟']
 */
export function openResults(
  house: Pick<House, 'service' | 'people' | 'standings' | 'departures' | 'attendance' | 'whereabouts'>,
) {
  const { service, standings, departures, attendance, whereabouts } = house
  const { clock, news } = service
  /** What is known of somebody's days has changed, from one to another: he punched otherwise, or it was put right. */
  const changed = event<[staff_id: number, first: string, last: string]>()
  const clockings = openClockings(house, changed.tell)
  const corrections = openCorrections(house, changed.tell)
  /** Somebody's days are about to be looked at: whoever has something to add to them does it first. */
  const asked = event<[staff: Staff]>()

  /** Everybody of a company, with what is asked for again and again read once. */
  function of(me: Pick<Member, 'staff_id' | 'customer_id'>) {
    for (const kind of [WHEREABOUTS, DAY]) news.read(me.customer_id, kind)
    const plans = attendance.groups.plans(me)
    const now = clock.stamp()
    const since = clockings.since()
    const formerStays = once(departures.formerStays)
    const staffOn = standings.all(me)
    const overtimeOn = openOvertimeDays(house, me)
    const lineClockOn = attendance.lineClocks.allOn(me)

    return (staff: Staff) => {
      asked.tell(staff)
      const { staff_id, entry_date } = staff
      const group = (date: string) => plans.group(staff_id, date)
      const planned = once((date: string) => plans.on(staff_id, date))
      function opensBeside(overtime: readonly GrantedTime[], date: string) {
        const before = dayBefore(date)
        return opensOn([before, date], {
          today: planned(date),
          yesterday: planned(before),
          group: group(date),
          overtime,
        })
      }
      /** When punches begin to be for that day. */
      const opens = (date: string) =>
        opensBeside(
          whereabouts.between(staff_id, dayBefore(date), date).filter((one) => !isAway(one)),
          date,
        )
      /** To which day a moment belongs: a night shift ends on the next one. */
      function dateAt(moment: string) {
        const date = moment.slice(0, 10)
        return moment >= opens(date) ? date : dayBefore(date)
      }
      const joined = (date: string) =>
        date === entry_date || (date < entry_date && formerStays(staff).some(({ from }) => from === date))
      const left = (date: string) =>
        date < entry_date
          ? formerStays(staff).some(({ until }) => until === dayAfter(date))
          : isGoing(staff.staff_status) && !group(dayAfter(date)) && !staffOn(staff, dayAfter(date))
      /** Why there is nothing to attend, if so. */
      function whyNot(date: string): string {
        if (date < entry_date) {
          const before = formerStays(staff).filter(({ from }) => from <= date)
          if (!before.length) return '未入职'
          if (before.every(({ until }) => until <= date)) return '已离职'
        }
        if (date < since) return '尚无考勤记录'
        if (!group(date)) return left(date) ? '已离职' : '未加入考勤组'
        return date > now.slice(0, 10) ? '未到考勤日期' : ''
      }

      /** What he has to do by the plan and the rules of his group. */
      function dueOn(date: string, rules: NonNullable<ReturnType<typeof group>>) {
        const known = planned(date)
        const due =
          known.shift?.shift_setting_id === PAINTED
            ? painted(known, lineClockOn(rules.attendance_group_id, date))
            : known
        const began = plans.began(staff_id, date)
        return {
          planned: due,
          since: began && `${date} ${began.at}`,
          before: began?.until,
          rules: due.shift as ClockRules | undefined,
          freeDayMode: rules.type,
          free: rules.attendance_type === AttendanceType.free ? rules.attendance_value : undefined,
          roster:
            rules.attendance_type === AttendanceType.shifts ? plans.scheduled(staff_id, date) : undefined,
        }
      }

      function day(
        date: string,
        facts: Pick<DayFacts, 'away' | 'correction' | 'now'> & Pick<ResultDay, 'punches'>,
        overtime: ReturnType<typeof overtimeOn> | undefined,
      ): ResultDay {
        const rules = group(date)
        const turn = joined(date) ? Turn.joined : rules && left(date) ? Turn.left : Turn.none
        const why = whyNot(date)
        if (why)
          return Object.assign(nothingOn(date), {
            punches: facts.punches,
            overtime: overtime?.stays(facts.punches) ?? [],
            isCorrected: false,
            turn,
            why,
          })
        const due = dueOn(date, rules!)
        const result = dayResult({
          date,
          ...due,
          punches: (due.planned.minutes && overtime?.others(facts.punches, !facts.now)) || facts.punches,
          away: facts.away,
          expected: facts.away.length ? plans.expected(staff_id, date) : undefined,
          correction: facts.correction,
          now: facts.now,
          overtime: overtime?.until,
        })
        const { punches, correction } = facts
        const counted = () => result.slots.flatMap(({ punch }) => punch ?? [])
        return Object.assign(result, {
          punches,
          // What somebody who keeps the records has entered counts like what was punched, and instead of it on a free day:
          // there it was all for his overtime.
          overtime:
            overtime?.stays(
              correction && !due.planned.minutes ? counted() : [...punches, ...counted()],
              facts.now ? undefined : result.slots,
            ) ?? [],
          isCorrected: Boolean(correction),
          turn,
          why,
        })
      }

      function between(first: string, last: string): ResultDay[] {
        const dates = [...datesBetween(first, last)]
        const approved = whereabouts.between(staff_id, dayBefore(first), dayAfter(last))
        const away = approved.filter(isAway)
        const overtime = approved.filter((one) => !isAway(one))
        const openings = [...dates, dayAfter(last)].map((date) => opensBeside(overtime, date))
        const punches = clockings.between(staff_id, openings[0]!, openings.at(-1)!)
        const corrected = corrections.between(staff_id, first, last)
        return dates.map((date, index) => {
          const [from, until] = [openings[index]!, openings[index + 1]!]
          const correction = corrected.get(date)
          return day(
            date,
            {
              punches: punches.filter(({ time }) => time >= from && time < until),
              away: away.filter((one) => one.start_time < until && one.end_time > from),
              correction,
              now: now < until ? now : undefined,
            },
            overtime.length ? overtimeOn(staff_id, date, [from, until], overtime, planned) : undefined,
          )
        })
      }
      /** What he has forgotten to punch, the newest first. */
      const missing = (first: string, last: string) => between(first, last).flatMap(missesOn).reverse()
      return { between, missing, opens, dateAt }
    }
  }
  return {
    of,
    clockings,
    corrections,
    asked,
    changed,
  }
}
export type Results = ReturnType<typeof openResults>
