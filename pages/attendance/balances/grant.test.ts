import { expect, it } from 'vitest'
import { quantityOf, sentGrant } from './grant.ts'

it.each([
  ['days', 1, 2],
  ['hours', 2, 16],
  ['half days', 3, 4],
] as const)('shows hours as they are typed, in %s', (_, vacation_unit, quantity) =>
  expect(quantityOf(16, { vacation_unit, workingHours: 8 })).toBe(quantity),
)

it('sends what was typed, and an end only with what is added', () => {
  const grant = { balance_type: '1', issued_quantity: 2.5, reason: '项目上线', end_date: '2027-03-31' }
  expect(sentGrant(grant)).toEqual(grant)
  expect(sentGrant({ ...grant, balance_type: '2' })).toEqual({ ...grant, balance_type: '2', end_date: '' })
})
