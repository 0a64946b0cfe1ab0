import { once } from '../ground/once.ts'
import type { House } from '../house.ts'
import type { Staff } from '../people/directory.ts'
import { openCardRules } from './card-rules.ts'
import { openClockPlaces } from './groups/groups-places.ts'
import { FREE_DAY, type PlannedDay } from './groups/groups-plans.ts'
import { seedGroups } from './groups/groups-seed.ts'
import { openAttendanceGroups } from './groups/groups.ts'
import { openLineClocks } from './lines/lines-clock.ts'
import { openOvertimeRules } from './overtime-rules.ts'
import { openShiftSettings } from './shifts/shift-settings.ts'
import { openShifts } from './shifts/shifts.ts'
import { workingDays } from './working-days.ts'

type Person = Pick<Staff, 'staff_id' | 'customer_id'>

/** What somebody has to do, by date. */
export type PlannedDays = (date: string) => PlannedDay

/**
 * What companies have laid down about attendance, and what it comes to for each person:
 *
 *     house.attendance.days(staff)('2026-03-11').minutes // 480
 *     house.attendance.overtimeRule(staff, '2026-03-11').value
 */
export function openAttendance(house: Pick<House, 'service' | 'people' | 'standings' | 'departures'>) {
  const shifts = openShiftSettings(house)
  const overtime = openOvertimeRules(house)
  const cards = openCardRules(house)
  const places = openClockPlaces(house)
  const groups = openAttendanceGroups(house, shifts)
  const turns = openShifts(house, groups)
  const lineClocks = openLineClocks(house)
  seedGroups(house, groups, { shifts, overtime, cards, places })

  const { today } = house.service.clock
  house.service.steps('working days', [
    // What an earlier version has settled stays so: what was over on the last morning on which people heard of their days.
    `CREATE TABLE working_days_since AS
       SELECT ifnull(date(max(about ->> 'reminded'), '+1 day') || ' 09:30', '') AS time
       FROM due_jobs WHERE name = 'attendance'`,
  ])
  const groupOf = (who: Person, date: string) => groups.plans(who).group(who.staff_id, date)
  const opened = {
    shifts,
    overtime,
    cards,
    places,
    groups,
    turns,
    lineClocks,
    days(who: Person): PlannedDays {
      const plans = groups.plans(who)
      return (date) => plans.on(who.staff_id, date)
    },
    /**
     * The same for who asks to be away: a day that nobody has planned yet is a usual one until somebody does, and there is
     * nothing to do before his first day and after his last.
     */
    expectedDays(staff: Staff): PlannedDays {
      const plans = groups.plans(staff)
      const staffOn = house.standings.all(staff)
      return (date) => (staffOn(staff, date) ? plans.expected(staff.staff_id, date) : FREE_DAY)
    },
    /** When each day of somebody begins, and what he does beside his work. A day that nobody has planned is a usual one. */
    workingDays(me: Person) {
      const plans = groups.plans(me)
      return (staff_id: number) =>
        workingDays(
          once((date) => plans.expected(staff_id, date)),
          (date) => plans.group(staff_id, date),
        )
    },
    /** By which rule each day's overtime counts. Who attends in no group goes by the first one of the company. */
    overtimeRules(me: Person) {
      const plans = groups.plans(me)
      const everyRule = overtime.allOn(me)
      // Reports ask for each day of thousands of people, who share a few rules.
      const ruleBy = once((id: number) => once((date: string) => everyRule(id, date)))
      const ruleOn = (id: number, date: string) => ruleBy(id)(date)
      const usual = once(() => overtime.all(me)[0]!.overtime_rule_id)
      return (staff_id: number, date: string) =>
        ruleOn(plans.group(staff_id, date)?.overtime_rule_id ?? 0, date) ?? ruleOn(usual(me), date)!
    },
    overtimeRule: (who: Person, date = today()) => opened.overtimeRules(who)(who.staff_id, date),
    cardRule: (who: Person, date = today()) =>
      cards.on(who, groupOf(who, date)?.card_replacement_rule_id ?? 0, date) ??
      cards.on(who, cards.all(who)[0]!.card_replacement_rule_id, date)!,
  }
  return opened
}
export type Attendance = ReturnType<typeof openAttendance>
