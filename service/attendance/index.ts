import type { House } from '../house.ts'
import { text } from '../input.ts'
import { cardRuleCalls, openCardRules } from './card-rules.ts'
import { attendanceGroupCalls } from './groups-calls.ts'
import { clockPlaceCalls, openClockPlaces } from './groups-places.ts'
import { seedGroups } from './groups-seed.ts'
import { openAttendanceGroups } from './groups.ts'
import { holidaysIn } from './holidays.ts'
import { openOvertimeRules, overtimeRuleCalls } from './overtime-rules.ts'
import { attendanceConfirmations } from './confirmations.ts'
import { attendanceRequests } from './requests.ts'
import { openShiftSettings, shiftSettingCalls } from './shift-settings.ts'

/** Who works when, and what becomes of it. */
export function attendance(house: House) {
  const shifts = openShiftSettings(house)
  const overtimeRules = openOvertimeRules(house)
  const cardRules = openCardRules(house)
  const places = openClockPlaces(house)
  const groups = openAttendanceGroups(house, shifts)
  const rules = { shifts, overtime: overtimeRules, cards: cardRules, places }
  seedGroups(house, groups, rules)

  shiftSettingCalls(house, shifts)
  overtimeRuleCalls(house, overtimeRules)
  cardRuleCalls(house, cardRules)
  clockPlaceCalls(house, places)
  attendanceGroupCalls(house, groups, rules)
  attendanceRequests(house, shifts, groups)
  house.service
    .for('attendance_open')
    .get(
      'desktop/customer.CustomerLegalHolidayCalendar/legalHolidayCalendar',
      { month: text },
      (_, { month }) => ({
        list: holidaysIn(month),
      }),
    )
  attendanceConfirmations(house)
}
