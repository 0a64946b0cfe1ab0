// @vitest-environment happy-dom
import { expect, it } from 'vitest'
import { sessionIn } from './http.ts'
import { keepSession } from './session.ts'
import { enterCompany } from './sign-in.ts'
import { secureStorage } from './storage.ts'
import { fakeHost } from './testing.ts'

it.each([
  ['attends in the next one', { is_attendance_group: 1 }, 1],
  ['does not attend there', { is_attendance_group: 0 }, 0],
  ['is not told about it', {}, 0],
])('forgets that the person attended in the company before when he %s', (_, more, attends) => {
  // In the third case the field is missing. `keepSession` skips undefined values, so without the
  // default of 0 in `sessionOf` the old 1 would stay.
  const next = { 'X-Token': 'next', staff: { staff_id: 8 }, customer: { customer_id: 4 }, ...more } as never
  const here = () => enterCompany(next)
  const elsewhere = () => keepSession(sessionIn({ new_token_data: next })!)
  fakeHost()
  for (const change of [here, elsewhere]) {
    // Each way starts from 1 again, or the second could pass on what the first had stored.
    keepSession({ token: 'before', is_attendance_group: 1 })
    change()
    expect(secureStorage.get('is_attendance_group', { decrypt: true })).toBe(attends)
  }
})
