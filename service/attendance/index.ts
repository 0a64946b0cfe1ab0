/*
 * Puts the calls of attendance on one house, a module at a time, and hands each the house that
 * they share. Place and group calls also get parts of `house.attendance` directly. The one call
 * answered here is the calendar of public holidays, which needs nothing of the house but its
 * service.
 */
import { refuse } from '../frame.ts'
import type { House } from '../house.ts'
import { text } from '../input.ts'
import { cardRuleCalls } from './card-rules.ts'
import { attendanceConfirmations } from './confirmations.ts'
import { attendanceGroupCalls } from './groups/groups-calls.ts'
import { clockPlaceCalls } from './groups/groups-places.ts'
import { holidaysIn } from './holidays.ts'
import { leaveBalanceCalls } from './leaves/balance-calls.ts'
import { leaveBalanceSheet } from './leaves/balance-sheet.ts'
import { lineCalls } from './lines/lines-calls.ts'
import { overtimeRuleCalls } from './overtime-rules.ts'
import { attendanceRequests } from './requests.ts'
import { anomalyCalls } from './results/anomalies.ts'
import { clockInCalls } from './results/clock-in.ts'
import { reportCalls } from './results/reports.ts'
import { rosterCalls } from './roster/roster-calls.ts'
import { shiftSettingCalls } from './shifts/shift-settings.ts'

/** Who works when, and what becomes of it. */
export function attendance(house: House) {
  const rules = house.attendance
  shiftSettingCalls(house)
  overtimeRuleCalls(house)
  cardRuleCalls(house)
  clockPlaceCalls(house, rules.places)
  attendanceGroupCalls(house, rules.groups, rules)
  rosterCalls(house)
  lineCalls(house)
  attendanceRequests(house)
  leaveBalanceCalls(house)
  leaveBalanceSheet(house)
  anomalyCalls(house)
  // The pattern lets through six digits that begin with 20, so `holidaysIn` can cut the year from
  // the first four and match days by the whole prefix. It doesn't check the month itself: 202613
  // passes and gives an empty list, since no day begins so. Anything else is refused before a year
  // is looked up.
  house.service
    .for('attendance_open')
    .get(
      'desktop/customer.CustomerLegalHolidayCalendar/legalHolidayCalendar',
      { month: text },
      (_, { month }) => ({
        list: holidaysIn(/^20\d{4}$/.test(month) ? month : refuse('请选择月份')),
      }),
    )
  reportCalls(house)
  attendanceConfirmations(house)
  clockInCalls(house)
}
