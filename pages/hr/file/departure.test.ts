/*
 * Checks that only what has no receiver is counted.
 */
import { expect, it } from 'vitest'
import { sumDepartureRisks } from './departure.ts'

it('counts what nobody takes over yet', () => {
  expect(sumDepartureRisks({})).toBe(0)
  // The 2 approvals go to 9, which leaves 3.
  expect(sumDepartureRisks({ manage_power: 3, approval: { total: 2, handover_staff_id: 9 } })).toBe(3)
  const held = { total: 1 }
  const all = { approval: held, attendance_group_head: held, department_head: held, journal: held }
  // Four are held, one has a receiver.
  expect(sumDepartureRisks({ ...all, department_head_receive_staff_id: '7' })).toBe(3)
})
