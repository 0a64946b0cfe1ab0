/*
 * Checks that listing a company's kinds puts back a usual one whose row is gone, and that a name
 * the company has changed survives this.
 */
import { expect, it } from 'vitest'
import { openHouse } from '../house.ts'
import { ApprovalType } from './codes.ts'

it('gives companies that exist what an update brings, and leaves alone what they have made of the rest', () => {
  const { approvals, service } = openHouse()
  const names = () => approvals.kinds.all(1001).map(({ approval_name }) => approval_name)
  const before = names()
  const leave = approvals.kinds.find(1001, ApprovalType.leave)!
  approvals.kinds.save({ ...leave, approval_name: '休假' })
  // As if the program had not known it so far.
  service.db.prepare('DELETE FROM approval_kinds WHERE approval_type = ?').run(ApprovalType.overtime)
  // Order counts as well: the row put back gets its old place from `sort`.
  expect(names()).toEqual(before.map((name) => (name === '请假' ? '休假' : name)))
})
