/*
 * Sends leave requests through the service's own calls, as different people of a test house. The
 * first test follows one leave from the choice of its kind through measuring, sending and two
 * decisions to the balance and the phone book; each step builds on the state the last one left, so
 * their order can't be changed. The second sends forms that must be refused and compares the
 * messages.
 */
import { expect, it } from 'vitest'
import type { Frame } from '../frame.ts'
import { openTestHouse, type TestPerson } from '../testing.ts'

const call = (name: string) => `desktop/approval.StaffApproval/${name}`
type Entry = { real_name: string }
const names = (list: unknown) => (list as Entry[]).map((one) => one.real_name)
/**
 * A notice is told by its text; a pushed frame without any is told by its action instead.
 */
const heard = (person: TestPerson) =>
  person.pushed.map((frame: Frame) => (frame.notice_data as { content?: string }).content ?? frame.action)

it('leads a leave from the form through the company and takes it off the balance', async () => {
  const house = openTestHouse()
  const [boss, head, dong, personnel] = [house.as(1), house.as(25), house.as(26), house.as(5)]
  const waiting = (person: TestPerson) => house.badges.of(person).approval_num
  // The boss may have requests waiting from the start, so later counts are compared with this one
  // and not with zero.
  const others = waiting(boss)

  const kinds = (await dong.get(call('getAskForLeaveApprovalType'))).data as Record<string, unknown>[]
  const annual = kinds.find((kind) => kind.vacation_name === '年假')!
  expect(annual).toMatchObject({ vacation_unit: 3, set_leave_balance: 1, surplus: 17, surplus_cn: '天' })
  expect(kinds.map((kind) => kind.vacation_name)).not.toContain('陪产假')

  const settings = (await dong.get(call('initiateApproval'), { type: 343 })).data as Record<string, unknown>
  expect(settings).toMatchObject({ is_self_process: 1, system_field_naming: { items: {} } })
  expect(names(settings.default_approver)).toEqual(['冯建国'])

  // Friday to Tuesday: the weekend doesn't count.
  const form = { start_time: '2026-03-13', end_time: '2026-03-17', start_action: '1', end_action: '2' }
  const type = annual.vacation_setting_id
  const length = { ...form, type: 343, ask_type: type, calculate: '', overtime_duration_unit: 3 }
  // Friday, Monday and Tuesday are left, at 8 hours each: 24 hours or 3 days.
  expect((await dong.post(call('CalculateDuration'), length)).data).toEqual({ hour: 24, day: 3 })
  const flow = (day: number) =>
    dong.get(call('getApprovalFlow'), { approval_type: 343, condition: JSON.stringify({ day }) })
  // The usual ways for leave bring in the head of the company from 3 days on. With 2.5 the first
  // way's test fails and the leader decides alone; 3 just meets it.
  expect(names(((await flow(2.5)).data as Record<string, unknown>).default_approver)).toEqual(['冯建国'])
  const long = (await flow(3)).data as Record<string, unknown>
  expect(names(long.default_approver)).toEqual(['冯建国', '周明远'])
  expect(names(long.default_cc)).toContain('赵雅婷')

  // The client leaves the boss out; the service doesn't.
  const sent = await dong.post(call('senAskForLeaveApproval'), {
    ...form,
    type,
    remarks: '回家探亲',
    approved_by: String(head.staff_id),
    cc: '',
  })
  const { staff_approval_id } = sent.data as { staff_approval_id: number }
  expect(heard(head)).toEqual(['董晓燕的请假申请待审批'])
  expect(heard(personnel)).toEqual(['董晓燕的请假申请抄送给您'])
  // Steps are taken in turn, so the boss's count must not grow before the leader has agreed.
  expect([waiting(head), waiting(boss)]).toEqual([1, others])

  const decide = (person: TestPerson, type: 1 | 2, approval_opinion = '') =>
    person.post(call('approvalAction'), { staff_approval_id, type, approval_opinion })
  // Nobody decides before his turn, and only who has to.
  for (const person of [boss, dong, personnel, house.as(4)]) expect((await decide(person, 1)).code).toBe(422)
  expect((await decide(head, 1, '注意交接')).code).toBe(200)
  // A second decision by the same person is refused, as his place is no longer open.
  expect((await decide(head, 1)).code).toBe(422)
  expect([waiting(head), waiting(boss)]).toEqual([0, others + 1])
  const { data: sessions } = await head.get('desktop/mit.chat/sessions')
  expect(JSON.stringify(sessions)).toContain('董晓燕的请假申请已处理')
  expect((await decide(boss, 1)).code).toBe(200)

  const { data } = await dong.get(call('details'), { staff_approval_id })
  // Of the 17 days 3 are taken, which leaves 14. The boss sent no opinion, and 同意 stands in its
  // place.
  expect(data).toMatchObject({
    approval_status: 330,
    field_serialize: ['请假类型', '开始时间', '结束时间', '时长', '请假事由'],
    value_serialize: ['年假', '2026-03-13 上午', '2026-03-17 下午', '3天', '回家探亲'],
    countData: { month: '2026-03', apply_num_cn: '本月请假1次', left_info: '年假余额14天' },
    node_List: [
      { node_type: 1, node_status: 2, list: [{ real_name: '冯建国', approval_opinion: '注意交接' }] },
      { node_type: 1, node_status: 2, list: [{ real_name: '周明远', approval_opinion: '同意' }] },
      { node_type: 2 },
    ],
  })
  expect(heard(dong)).toContain('您的请假申请已通过')

  // While she is away from her shifts, the phone book says so.
  const entry = async () => JSON.stringify((await boss.get('desktop/staff.Company/PhoneBook')).data)
  expect(await entry()).not.toContain('2026-03-13 12:00 至 2026-03-17 20:00')
  // This Monday lies inside the leave. The two halves of days have become times of the clock by
  // now, 12:00 on the first day and 20:00 on the last.
  house.service.clock.set(Date.parse('2026-03-16T15:00:00'))
  expect(await entry()).toContain(
    '"approval_type_cn":"请假中","approval_type_time":"2026-03-13 12:00 至 2026-03-17 20:00"',
  )
})

it('refuses leave that cannot be', async () => {
  const dong = openTestHouse().as(26)
  const kinds = (await dong.get(call('getAskForLeaveApprovalType'))).data as Record<string, unknown>[]
  // A kind that she isn't offered has no id here; 0 is sent for it and must be answered with the
  // demand to choose a kind.
  const id = (name: string) => kinds.find((kind) => kind.vacation_name === name)?.vacation_setting_id ?? 0
  const halves = { start_action: '1', end_action: '2' }
  // The 14th and 15th of March are a weekend, so nothing is left to take. The stretch to the end
  // of April needs far more than the 17 days there are. The last kind is counted in hours, so its
  // form has times and no halves.
  for (const [name, form, msg] of [
    ['陪产假', { start_time: '2026-03-16', end_time: '2026-03-16' }, '请选择请假类型'],
    ['年假', { start_time: '2026-03-17', end_time: '2026-03-16', ...halves }, '结束时间不能早于开始时间'],
    [
      '年假',
      { start_time: '2026-03-14', end_time: '2026-03-15', ...halves },
      '所选时间内没有工作时间，无需请假',
    ],
    ['年假', { start_time: '2026-03-16', end_time: '2026-04-30', ...halves }, '年假余额不足，剩余17天'],
    ['调休', { start_time: '2026-03-16 13:00', end_time: '2026-03-16 14:00' }, '调休余额不足，剩余0小时'],
  ] as const)
    expect(
      (await dong.post(call('senAskForLeaveApproval'), { type: id(name), ...form, remarks: '休息' })).msg,
    ).toBe(msg)
})
