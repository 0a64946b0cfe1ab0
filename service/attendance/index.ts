import type { House } from '../house.ts'
import { attendanceRequests } from './requests.ts'

/** Who works when, and what becomes of it. */
export function attendance(house: House) {
  attendanceRequests(house)
}
