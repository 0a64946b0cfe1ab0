import type { House } from '../house.ts'
import { cardRuleCalls, openCardRules } from './card-rules.ts'
import { openOvertimeRules, overtimeRuleCalls } from './overtime-rules.ts'
import { attendanceRequests } from './requests.ts'
import { openShiftSettings, shiftSettingCalls } from './shift-settings.ts'

/** Who works when, and what becomes of it. */
export function attendance(house: House) {
  const shifts = openShiftSettings(house)
  const overtimeRules = openOvertimeRules(house)
  const cardRules = openCardRules(house)

  shiftSettingCalls(house, shifts)
  overtimeRuleCalls(house, overtimeRules)
  cardRuleCalls(house, cardRules)
  attendanceRequests(house, shifts)
}
