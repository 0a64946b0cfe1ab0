/*
 * Checks the rules for facts that can't be true of somebody, first directly and then through the
 * endpoints that take such facts in. The direct tests call `faultsIn` for the fields found wrong
 * and `refuseFaults` for what a change may leave standing. The last test runs each entry of `WAYS`
 * in a house of its own and expects the same refusal, so a path that skips the check shows up
 * under its own name.
 */
import { expect, it } from 'vitest'
import { writeLines } from '../../ground/workbooks.ts'
import { openTestHouse, type TestHouse } from '../../testing.ts'
import { faultsIn, refuseFaults } from './faults.ts'

/**
 * Digits 7 to 14 give the birth date 1991-03-15, and the odd 17th digit, 7, gives sex 1; the cases
 * below agree with these or contradict them.
 */
const of1991 = '32059919910315127X'
const TODAY = '2026-03-11'

it('says which field of what somebody tells has to change', () => {
  const card = { id_card_type: 1, id_card: of1991 }
  // The expected names stand in the order of the rules in `FAULTS`, not of the told fields,
  // because `toEqual` compares the order too. Without an `id_card_type` a number counts as a
  // resident's, so '12' alone is wrong, while under type 4 it passes.
  const cases: [told: object, wrong: string[]][] = [
    [card, []],
    [{ ...card, id_card: '12' }, ['id_card']],
    [{ id_card: '12' }, ['id_card']],
    [{ id_card_type: 4, id_card: '12', birth: '1990-01-01' }, []],
    [{ ...card, sex: 2, birth: '1991-03-16' }, ['sex', 'birth']],
    [{ ...card, sex: '1', birth: '1991-03-15' }, []],
    [{ ...card, sex: 0, birth: '0000-00-00' }, []],
    [{ ...card, birth: '1991-02-01', birth_lunar: 1 }, []],
    [{ birth: '2031-01-01', mobile: '138-0000-0001', mailbox: 'a@b' }, ['birth', 'mailbox']],
    [{ native_city_ids: [330000], city_ids: [330000, 330100] }, []],
    [{ entry_time: TODAY, to_formal_time: '2026-03-10', dimission_time: TODAY }, ['to_formal_time']],
    [{ start_date: TODAY, end_date: '2020-01-01', is_long: 1 }, []],
  ]
  for (const [told, wrong] of cases) expect(Object.keys(faultsIn({ ...told }, TODAY))).toEqual(wrong)
})

it('leaves alone what was wrong before, and who knows better than one of two facts', () => {
  // Holds several faults at once: `mailbox` has no @, and '12' would fail as a resident's number.
  // The cases below change some fields and expect the rest to be left alone.
  const before = { id_card_type: 4, id_card: '12', mailbox: 'abc', birth: '1990-01-01', sex: 2 }
  const refused =
    (changes: object, was: object = before) =>
    () =>
      refuseFaults(changes, TODAY, was)
  expect(refused({ ...before, sex: 1 })).not.toThrow()
  // The number stays '12', but a changed type makes `refuseFaults` look at `id_card` again, now as
  // a resident's.
  expect(refused({ ...before, id_card_type: 1 })).toThrow('请输入正确的身份证号码')
  // The new number says sex 1 and the record says 2. As `sex` isn't among the changes, the
  // contradiction doesn't count.
  expect(refused({ id_card_type: 1, id_card: of1991 })).not.toThrow()
  expect(refused({ birth: '1991-03-16' }, { ...before, id_card_type: 1, id_card: of1991 })).not.toThrow()
  // Both sides of the contradiction change here, so nothing tells which is right, and it is
  // refused.
  expect(refused({ id_card_type: 1, id_card: of1991, birth: '1991-03-16' })).toThrow('出生日期')
})

const who = { real_name: '叶知秋', mobile: '13900000001' }
type Way = (house: TestHouse, wrong: { id_card: string; birth: string }) => Promise<{ msg: string }>

const WAYS: Record<string, Way> = {
  async 'a new employee'(house, { id_card }) {
    const { depart_id } = house.people.staff(house.as(3).staff_id)!
    return house.as(5).post('desktop/hr.Staff/add', { ...who, depart_id, id_card_type: 1, id_card })
  },
  async 'quick edit'(house, { id_card }) {
    const { staff_id } = house.as(3)
    const { data } = await house.as(5).get('desktop/hr.Staff/edit', { staff_id })
    // Sends back the whole record as it was read, with just the number replaced.
    return house.as(5).post('desktop/hr.Staff/edit', { ...(data as { info: object }).info, id_card })
  },
  async 'a file'(house, wrong) {
    const { staff_id } = house.as(3)
    const { data } = await house.as(5).get('desktop/hr.Staff/info', { type: 2, staff_id })
    const form = { ...(data as { info: object }).info, ...wrong, method: 4, staff_id }
    return house.as(5).post('desktop/hr.Staff/modify', form)
  },
  async 'what was registered'(house, wrong) {
    const { data } = await house.as(5).get('desktop/hr.StaffEmployee/list')
    const { list } = data as { list: { data: { real_name: string; staff_employee_id: number }[] } }
    const { staff_employee_id } = list.data.find(({ real_name }) => real_name === '陆子谦')!
    const told = await house.as(5).get('desktop/hr.StaffEmployee/info', { staff_employee_id })
    const form = { ...(told.data as object), ...wrong, method: '2', staff_employee_id }
    return house.as(5).post('desktop/hr.StaffEmployee/modify', form)
  },
  async "somebody's own page"(house, wrong) {
    await house.as(3).post('control/invite_archives', { remind_list_cn: '基本信息' })
    const answers = { base: { id_card_type: 1, ...wrong } }
    return house.as(3).post('site/archives/handIn', { answers })
  },
  async 'a sheet'(house, { id_card }) {
    const titles = ['姓名', '手机号码', '部门', '证件号码']
    const lines = [titles, [who.real_name, who.mobile, '测试部', id_card]].map((cells) => ({ cells }))
    await house.as(5).post('desktop/excel.Excel/importStaffInfo', {}, [await writeLines('员工', [], lines)])
    const state = async () => {
      const { data } = await house.as(5).get('desktop/excel.Excel/checkImportStaffInfo')
      return data as { total: number; fail_list: [{ reason: string }] }
    }
    // The outcome isn't taken from the reply to the upload, so this asks again until `total` is 0
    // and then reads the reason from the first failed row.
    await expect.poll(async () => (await state()).total).toBe(0)
    return { msg: (await state()).fail_list[0].reason }
  },
}
it.each(Object.entries(WAYS))('refuses an identity number that nobody has in %s', async (_, tell) => {
  const house = openTestHouse({ control: true })
  // The birth date is a possible one, so the number is what has to be refused.
  const reply = await tell(house, { id_card: '12', birth: '1991-03-15' })
  expect(reply.msg).toBe('请输入正确的身份证号码')
})
