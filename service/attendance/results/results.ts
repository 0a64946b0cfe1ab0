import type { Member } from '../../frame.ts'
import { event } from '../../ground/events.ts'
import { DAY as TODAY } from '../../ground/news.ts'
import type { House } from '../../house.ts'
import { isGoing, type Staff } from '../../people/directory.ts'
import { WHEREABOUTS } from '../whereabouts.ts'
import { datesBetween, dayAfter, dayBefore } from '../../ground/days.ts'
import { minutesSince, momentAt } from '../calendar.ts'
import { AttendanceType, type PlannedDay } from '../groups/groups-plans.ts'
import { once } from '../../ground/once.ts'
import type { LineClock } from '../lines/lines-clock.ts'
import { isAway } from './away.ts'
import { type ClockRecord, openClockings } from './clockings.ts'
import { openCorrections } from './corrections.ts'
import { type DayFacts, type DayResult, dayResult, nothingOn } from './day.ts'
import { DAY, type Stretch } from '../shifts/shift.ts'
import type { WorkingDays } from '../working-days.ts'
import { isWhole, timesOf } from '../overtime-times.ts'
import { EARLY, openingAfter } from './openings.ts'
import {
  dueWith,
  forgottenOn,
  isComing,
  NEAR,
  type GrantedTime,
  openAgreements,
  type OvertimeStay,
  presenceIn,
  punchesForWork,
  staysOn,
} from './overtime-day.ts'
import { beginOf, Clocking, type ClockRules, type Punch, PunchStatus, STRICT } from './slots.ts'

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

/** Each time of overtime that was granted. */
const grantedIn = (stays: ReturnType<House['whereabouts']['between']>): GrantedTime[] =>
  stays.filter((one) => !isAway(one)).flatMap((one) => timesOf(one).map((time) => ({ ...one, ...time })))

/** Whether somebody came, or left the company, on a day. */
export const Turn = { none: 0, joined: 1, left: 2 } as const

export interface ResultDay extends DayResult {
  punches: readonly ClockRecord[]
  /** What begins on it of the overtime that he was granted. */
  overtime: readonly OvertimeStay[]
  /** What he has forgotten to punch for that, `YYYY-MM-DD HH:mm`. */
  forgotten?: string | undefined
  /** All that he works, this day among them. */
  days: WorkingDays
  /** When he was there, in minutes since its midnight. */
  present(): readonly Stretch[]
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
  forgotten = '',
}: Pick<ResultDay, 'date' | 'isCorrected' | 'slots' | 'overtime' | 'forgotten'>): Miss[] {
  if (isCorrected) return []
  const miss = (due: string, isLeaving: boolean) => ({ time: `${due}:00`, date, isLeaving })
  const missed = slots
    .filter(({ status, due }) => status === PunchStatus.missing && due)
    .map(({ due, clocking_type }) =>
      clocking_type === Clocking.leaving ? miss(due, true) : miss(dueWith(overtime, due, false), false),
    )
  if (!forgotten) return missed
  const isLeaving = overtime.some(({ leaves }) => leaves === forgotten)
  // Who has stayed on from his work leaves that by it, too.
  const last = missed.at(-1)
  const others = isLeaving && last?.isLeaving && last.time < forgotten ? missed.slice(0, -1) : missed
  return [...others, miss(forgotten, isLeaving)]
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
    for (const kind of [WHEREABOUTS, TODAY]) news.read(me.customer_id, kind)
    const plans = attendance.groups.plans(me)
    const now = clock.stamp()
    const since = clockings.since()
    const formerStays = once(departures.formerStays)
    const staffOn = standings.all(me)
    const workingDays = attendance.workingDays(me)
    const agreed = openAgreements(service)
    const lineClockOn = attendance.lineClocks.allOn(me)

    return (staff: Staff) => {
      asked.tell(staff)
      const { staff_id, entry_date } = staff
      const group = (date: string) => plans.group(staff_id, date)
      const days = workingDays(staff_id)
      // Where days are planned one by one, nobody may have planned this one yet.
      const planned = (date: string) =>
        group(date)?.attendance_type === AttendanceType.shifts ? plans.on(staff_id, date) : days.planned(date)
      const { begins } = days
      const beginning = once((date: string) => momentAt(date, begins(date)))
      const approvedOn = (date: string) => whereabouts.between(staff_id, dayBefore(date), dayAfter(date))

      /** When punches begin to be for a day, and until when he had stayed from the one before. He may punch at `moment`. */
      function openingOf(
        date: string,
        overtime: readonly GrantedTime[] = grantedIn(approvedOn(date)),
        punches: readonly Punch[] = clockings.between(staff_id, beginning(date), beginning(dayAfter(date))),
        moment = '',
      ) {
        const opens = beginning(date)
        const isNext = moment >= opens && moment < (punches[0]?.time ?? beginning(dayAfter(date)))
        const times = [...(isNext ? [moment] : []), ...punches.map(({ time }) => time)]
        // Most days have nothing to do with the one before.
        if (!overtime.length && times.length % 2 === 0) return { opens }
        const at = (time: string) => minutesSince(date, time)
        const opening = openingAfter(
          {
            begins: begins(date),
            comes: beginOf(days.planned(date)) ?? Infinity,
            overtime: overtime
              .filter((one) => !isWhole(one))
              .map((one) => [at(one.start_time), at(one.end_time)]),
          },
          times.map(at),
          (on) => isAtWork(dayBefore(date), on),
        )
        return { ...opening, opens: momentAt(date, opening.opens) }
      }
      /** Whether he hasn't left as a day ends; he may have punched last as overtime began that goes on then. */
      function isAtWork(date: string, on?: Stretch) {
        const punches = clockings.between(staff_id, openingOf(date).opens, beginning(dayAfter(date)))
        const last = punches.at(-1)?.time
        if (!last) return false
        if (on && Math.abs(minutesSince(dayAfter(date), last) - on[0]) <= NEAR) return true
        const approved = approvedOn(date)
        const overtime = staysOn(date, grantedIn(approved), approved.filter(isAway), days, agreed)
        return punches.length % 2 === 1 && isComing({ date, planned: days.planned(date), overtime }, last)
      }
      const opens = (date: string) => openingOf(date).opens
      /** To which day a moment belongs: a night shift ends on the next one, and one from midnight begins before it. */
      function dateAt(moment: string) {
        const date = moment.slice(0, 10)
        const hasBegun = (one: string) =>
          moment >= momentAt(one, begins(one) - EARLY) &&
          moment >= openingOf(one, undefined, undefined, moment).opens
        return [dayAfter(date), date].find(hasBegun) ?? dayBefore(date)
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
        // Who works from midnight on comes on the evening before.
        const isToCome = date > dayAfter(now) || (date > now.slice(0, 10) && date > dateAt(now))
        return isToCome ? '未到考勤日期' : ''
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
        facts: Pick<DayFacts, 'away' | 'correction' | 'now'> & Pick<ResultDay, 'punches' | 'overtime'>,
        around: readonly OvertimeStay[],
        stayed: readonly Stretch[],
        { isThere = false, staysOn = false },
      ): ResultDay {
        const rules = group(date)
        const turn = joined(date) ? Turn.joined : rules && left(date) ? Turn.left : Turn.none
        const why = whyNot(date)
        const { punches, overtime, correction } = facts
        const known = { date, planned: planned(date), overtime }
        if (why)
          return Object.assign(nothingOn(date), {
            punches,
            overtime,
            present: () => [...presenceIn(date, [punches.map(({ time }) => time)]), ...stayed],
            isCorrected: false,
            days,
            turn,
            why,
          })
        const due = dueOn(date, rules!)
        const isFree = !due.planned.minutes
        // Who is still there as his work begins needn't come to it.
        const came = { clocking_id: 0, time: `${momentAt(date, beginOf(known.planned) ?? 0)}:00` }
        const his = isThere && !isFree ? [came, ...punches] : punches
        const result = dayResult({
          date,
          ...due,
          punches: punchesForWork(known, around, his, !facts.now),
          away: facts.away,
          expected: facts.away.length ? plans.expected(staff_id, date) : undefined,
          correction,
          now: facts.now,
          overtime: overtime.map(({ start_time, end_time }) => [
            minutesSince(date, start_time),
            minutesSince(date, end_time),
          ]),
        })
        const isInTurns = (isFree ? rules!.type : due.free?.working_clock_type) === STRICT
        /** What somebody who keeps the records has entered stands beside his punches where he has a shift, and else in their place. */
        function times() {
          const entered = correction ? result.slots.flatMap(({ punch }) => punch ?? []) : []
          const own = correction && (isFree || isInTurns) ? [] : punches
          // What he has made up for stands for the overtime beside it, too.
          const meant = (due: string) => dueWith(overtime, dueWith(overtime, due, true), false)
          return [
            ...own.map(({ time, staff_approval_id }) =>
              staff_approval_id ? meant(time.slice(0, 16)) : time,
            ),
            ...entered.map(({ time }) => time),
          ]
        }
        function stays() {
          const all = times()
          return isInTurns
            ? all.flatMap((time, index) => (index % 2 ? [[all[index - 1]!, time]] : []))
            : [all]
        }
        return Object.assign(result, {
          punches,
          overtime,
          forgotten:
            overtime.length && !facts.now && !staysOn ? forgottenOn(known, new Set(times())) : undefined,
          present: () => [...presenceIn(date, stays()), ...stayed],
          isCorrected: Boolean(correction),
          days,
          turn,
          why,
        })
      }

      function between(first: string, last: string): ResultDay[] {
        const dates = [...datesBetween(first, dayAfter(dayAfter(last)))]
        const approved = whereabouts.between(staff_id, dayBefore(first), dayAfter(last))
        const away = approved.filter(isAway)
        const overtime = grantedIn(approved)
        const beginnings = dates.map(beginning)
        const punches = clockings.between(
          staff_id,
          momentAt(first, begins(first) - EARLY),
          beginnings.at(-1)!,
        )
        const openings = dates.slice(0, -1).map((date, index) => {
          const [from, until] = [beginnings[index]!, beginnings[index + 1]!]
          const his = punches.filter(({ time }) => time >= from && time < until)
          return openingOf(date, overtime, his, now)
        })
        const stays = overtime.length
          ? [dayBefore(first), ...dates].map((date) => staysOn(date, overtime, away, days, agreed))
          : []
        const corrected = corrections.between(staff_id, first, last)
        return dates.slice(0, -2).map((date, index) => {
          const [{ opens: from, stayed, isThere = false }, next] = [openings[index]!, openings[index + 1]!]
          const his = punches.filter(({ time }) => time >= from && time < next.opens)
          const [last] = next.stayed === undefined ? [] : his.slice(-1)
          return day(
            date,
            {
              punches: his,
              away: away.filter((one) => one.start_time < next.opens && one.end_time > from),
              overtime: stays[index + 1] ?? [],
              correction: corrected.get(date),
              now: now < next.opens ? now : undefined,
            },
            stays.slice(index, index + 3).flat(),
            [
              ...(stayed === undefined ? [] : [[begins(date), stayed] as const]),
              ...(last ? [[minutesSince(date, last.time), begins(dayAfter(date)) + DAY] as const] : []),
            ].filter(([came, left]) => came < left),
            { isThere, staysOn: next.stayed !== undefined },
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
