import { expect, it } from 'vitest'
import type { Frame } from '../frame.ts'
import { openTestHouse, type Person } from '../testing.ts'

const call = (name: string) => `desktop/approval.StaffApproval/${name}`
type Entry = { real_name: string }
const names = (list: unknown) => (list as Entry[]).map((one) => one.real_name)
const heard = (person: Person) =>
  person.pushed.map((frame: Frame) => (frame.notice_data as { content?: string }).content ?? frame.action)

it('leads a leave from the form through the company and takes it off the balance', async () => {
  const house = openTestHouse()
  const [boss, head, chen, personnel] = [house.as(1), house.as(2), house.as(3), house.as(5)]

  const kinds = (await chen.get(call('getAskForLeaveApprovalType'))).data as Record<string, unknown>[]
  const annual = kinds.find((kind) => kind.vacation_name === '年假')!
  expect(annual).toMatchObject({ vacation_unit: 3, set_leave_balance: 1, surplus: 11, surplus_cn: '天' })
  expect(kinds.map((kind) => kind.vacation_name)).not.toContain('陪产假')

  const settings = (await chen.get(call('initiateApproval'), { type: 343 })).data as Record<string, unknown>
  expect(settings).toMatchObject({ is_self_process: 1, system_field_naming: { items: {} } })
  expect(names(settings.default_approver)).toEqual(['林晓峰'])

  // Friday to Tuesday: the weekend doesn't count.
  const form = { start_time: '2026-03-13', end_time: '2026-03-17', start_action: '1', end_action: '2' }
  const type = annual.vacation_setting_id
  const length = { ...form, type: 343, ask_type: type, calculate: '', overtime_duration_unit: 3 }
  expect((await chen.post(call('CalculateDuration'), length)).data).toEqual({ hour: 24, day: 3 })
  const flow = (day: number) =>
    chen.get(call('getApprovalFlow'), { approval_type: 343, condition: JSON.stringify({ day }) })
  expect(names(((await flow(2.5)).data as Record<string, unknown>).default_approver)).toEqual(['林晓峰'])
  const long = (await flow(3)).data as Record<string, unknown>
  expect(names(long.default_approver)).toEqual(['林晓峰', '周明远'])
  expect(names(long.default_cc)).toContain('赵雅婷')

  // The client leaves the boss out; the service doesn't.
  const sent = await chen.post(call('senAskForLeaveApproval'), {
    ...form,
    type,
    remarks: '回家探亲',
    approved_by: String(head.staff_id),
    cc: '',
  })
  const { staff_approval_id } = sent.data as { staff_approval_id: number }
  expect(staff_approval_id).toBe(90_000_001)
  expect(heard(head)).toEqual(['陈思雨的请假申请需要您审批'])
  expect(heard(personnel)).toEqual(['陈思雨的请假申请抄送给您'])
  expect(house.badges.of(head).approval_num).toBe(1)
  expect(house.badges.of(boss).approval_num).toBe(0)

  const decide = (person: Person, type: 1 | 2, approval_opinion = '') =>
    person.post(call('approvalAction'), { staff_approval_id, type, approval_opinion })
  // Nobody decides before his turn, and only who has to.
  for (const person of [boss, chen, personnel, house.as(4)]) expect((await decide(person, 1)).code).toBe(422)
  expect((await decide(head, 1, '注意交接')).code).toBe(200)
  expect((await decide(head, 1)).code).toBe(422)
  expect((await decide(boss, 1)).code).toBe(200)

  const { data } = await chen.get(call('details'), { staff_approval_id })
  expect(data).toMatchObject({
    approval_status: 330,
    field_serialize: ['请假类型', '开始时间', '结束时间', '时长', '请假事由'],
    value_serialize: ['年假', '2026-03-13 上午', '2026-03-17 下午', '3天', '回家探亲'],
    node_List: [
      { node_type: 1, node_status: 2, list: [{ real_name: '林晓峰', approval_opinion: '注意交接' }] },
      { node_type: 1, node_status: 2, list: [{ real_name: '周明远', approval_opinion: '同意' }] },
      { node_type: 2 },
    ],
  })
  expect(heard(chen).at(-1)).toBe('您的请假申请已通过')
  const after = (await chen.get(call('getAskForLeaveApprovalType'))).data as Record<string, unknown>[]
  expect(after.find((kind) => kind.vacation_setting_id === type)!.surplus).toBe(8)
})
