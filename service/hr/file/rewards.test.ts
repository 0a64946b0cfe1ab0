/*
 * Follows rewards and punishments through the calls of the desktop: one is written down directly,
 * another is asked for, approved and then revoked. The list of the person is read after each step
 * to see which records count at that time.
 */
import { expect, it } from 'vitest'
import { openTestHouse, type TestPerson } from '../../testing.ts'

it('keeps rewards that were approved with those written down, until they are taken back', async () => {
  const house = openTestHouse()
  const [personnel, leader, about] = [31, 25, 27].map(house.as) as [TestPerson, TestPerson, TestPerson]
  const { staff_id } = about
  const list = async () =>
    (
      (await personnel.get('desktop/hr.StaffRewardPunishment/staffRewardPunishment', { staff_id })).data as {
        list: object[]
      }
    ).list
  const punished = { staff_id, category_type: 2, category_id: 4, time: '2026-03-02', content: '迟到三次' }
  const add = (record: object) => personnel.post('desktop/hr.StaffRewardPunishment/add', record)
  // Category 1 is a reward while the record says punishment, so the pair is refused though both
  // numbers exist.
  expect(await add({ ...punished, category_id: 1 })).toMatchObject({ code: 422, msg: '请选奖励类别' })
  expect((await add(punished)).code).toBe(200)
  // A record of somebody else, which must not turn up in the list below.
  expect((await add({ ...punished, staff_id: leader.staff_id })).code).toBe(200)

  const call = (name: string) => `desktop/approval.StaffApproval/${name}`
  const form = {
    applicant: staff_id,
    category_type: 1,
    category_id: 2,
    mode_type: 131,
    time: '2026-03-11',
    money: '500',
  }
  const { staff_approval_id } = (await personnel.post(call('sendRewardPunishment'), form)).data as {
    staff_approval_id: number
  }
  // Who decides may have two people of that name.
  expect(house.approvals.store.get(staff_approval_id)!.lines.slice(-2)).toEqual([
    ['工号', house.people.codeOf(staff_id)],
    ['岗位', house.people.staff(staff_id)!.post_name],
  ])
  // Still the punishment alone: a request isn't listed before it is approved.
  expect(await list()).toHaveLength(1)
  const agree = () => leader.post(call('approvalAction'), { staff_approval_id, type: 1 })
  await agree()
  // The latest day comes first, so the reward of 03-11 stands above the punishment of 03-02,
  // though it was added later.
  expect(await list()).toMatchObject([
    { category_type_cn: '奖励', category_name: '项目贡献', money: '500' },
    { category_type_cn: '惩罚', category_name: '迟到早退', content: '迟到三次' },
  ])
  await personnel.post(call('revoke'), { staff_approval_id, remarks: '重复申请' })
  // Revoking has to be agreed to as well. Until then the reward stays.
  expect(await list()).toHaveLength(2)
  // The same approval is agreed to a second time, which now takes the reward away and leaves the
  // punishment.
  await agree()
  expect(await list()).toHaveLength(1)
})
