/*
 * Plays join applications through the service's own calls in a test house: one person asks to
 * join, and somebody from personnel lists and answers. The first test bars a person who has left,
 * sees the acceptance refused, lifts the bar and checks the file after the return. The second
 * compares the count of waiting applications before and after one comes in.
 */
import { expect, it, vi } from 'vitest'
import { openTestHouse } from '../../testing.ts'

it('lets nobody from the blacklist in by the back door; who may come back begins anew', async () => {
  const house = openTestHouse()
  const personnel = house.as(5)
  const { staff_id } = house.as(3)
  const file = async () =>
    (
      (await personnel.get('desktop/hr.Staff/info', { type: 1, staff_id })).data as {
        info: Record<'code' | 'birth', string>
      }
    ).info
  const { code, birth } = await file()
  const left = { employee_status: 55, dimission_time: '2026-03-10', dimission_reason: 141 }
  // The whole file goes back with the leaving fields laid over it, so they have to stand after the
  // spread.
  await personnel.post('desktop/hr.Staff/modify', { ...(await file()), ...left, method: 2, staff_id })
  const ban = (is_black: number) =>
    personnel.get('desktop/hr.StaffDimission/removeBlack', { staff_id, is_black })
  await ban(1)

  const apply = { customer_id: 1001, real_name: '陈思雨', apply_reason: '想回来' }
  expect((await house.signIn(3).post('desktop/staff.Company/nonStaffApplyJoin', apply)).code).toBe(200)
  const list = async () =>
    ((await personnel.get('desktop/hr.NonStaffApply/list')).data as { list: { data: object[] } }).list.data
  // A listed row carries `apply_status` as the text '1', so the answer 2 must come after the
  // spread to replace it.
  const accept = async () =>
    personnel.post('desktop/hr.NonStaffApply/toExamine', { ...(await list())[0], apply_status: 2 })
  expect(await list()).toMatchObject([{ is_black: 1, apply_status: '1' }])
  expect((await accept()).msg).toBe('陈思雨在离职黑名单中，如需入职，请先解除黑名单')

  await ban(0)
  // Still '1': the refused acceptance has left the application waiting, which is why the same one
  // can be accepted below.
  expect(await list()).toMatchObject([{ is_black: 0, apply_status: '1' }])
  expect((await accept()).code).toBe(200)
  const anew = { employee_status: 52, entry_time: '2026-03-11', to_formal_time: '', dimission_time: '' }
  expect(await file()).toMatchObject({ ...anew, code, birth })
})

it('tells whoever sees how many wait for an answer that another one does', async () => {
  const house = openTestHouse()
  const personnel = house.as(5)
  const waiting = async () => (await personnel.post('desktop/hr.Staff/GetOpeningStatistics')).data
  expect(await waiting()).toMatchObject({ non_staff_apply_num: 0 })
  const apply = { customer_id: 1001, real_name: '顾南星', apply_reason: '新同事' }
  await house.as(7).post('desktop/staff.Company/nonStaffApplyJoin', apply)
  // The push may arrive after the post has answered, hence the polling.
  await vi.waitFor(() => expect(JSON.stringify(personnel.pushed)).toContain('join_applications'))
  expect(await waiting()).toMatchObject({ non_staff_apply_num: 1 })
})
