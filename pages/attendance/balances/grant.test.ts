/*
 * Checks the hours that askGrant loads for an adjustment and the end date that sentGrant lets
 * through, with the dialog and both form calls mocked.
 */
import { expect, it, vi } from 'vitest'
import { askFields } from '@/kit/dialogs/ask-fields.ts'
import { fetchStaffVacationBalanceAddForm, fetchStaffVacationBalanceEditForm } from './api.ts'
import { askGrant, sentGrant } from './grant.ts'

vi.mock('@/kit/dialogs/ask-fields.ts', () => ({ askFields: vi.fn() }))
// The rest of the module stays real, because grant.ts reads BalanceType from it at run time.
vi.mock('./api.ts', async (load) => ({
  ...(await load<object>()),
  fetchStaffVacationBalanceAddForm: vi.fn(),
  fetchStaffVacationBalanceEditForm: vi.fn(),
}))

// With 8 working hours, 16 hours are 16 / 8 = 2 days, 16 / 1 = 16 hours or 16 / 4 = 4 half days.
it.each([
  ['days', 1, 2],
  ['hours', 2, 16],
  ['half days', 3, 4],
] as const)('adjusts hours as they are typed, in %s', async (_, vacation_unit, quantity) => {
  const reply = (data: object) => ({ code: 200, msg: '', data: data as never })
  vi.mocked(fetchStaffVacationBalanceAddForm).mockResolvedValue(reply({ balance_type: { 1: '增加' } }))
  vi.mocked(fetchStaffVacationBalanceEditForm).mockResolvedValue(
    reply({ balance_type: 1, issued_quantity: 16 }),
  )
  const whose = { staff_id: 1, vacation_setting_id: 2 }
  const unit = { vacation_unit, workingHours: 8 }
  await askGrant({ whose: whose as never, name: '年假', unit, vacation_balance_id: 3 })
  // The mocked dialog never runs load itself, so it is taken from the latest call and run here.
  const { load } = vi.mocked(askFields).mock.lastCall![0]
  expect(await load!()).toMatchObject({ data: { issued_quantity: quantity } })
})

it('sends what was typed, and an end only with what is added', () => {
  const grant = { balance_type: '1', issued_quantity: 2.5, reason: '项目上线', end_date: '2027-03-31' }
  expect(sentGrant(grant)).toEqual(grant)
  expect(sentGrant({ ...grant, balance_type: '2' })).toEqual({ ...grant, balance_type: '2', end_date: '' })
})
