/*
 * Tests through the approval endpoints which requests may stand beside each other, and when a
 * refused or revoked one frees its time again. open gives each test a house with an applicant, his
 * head and helpers to ask, decide, revoke and read a balance. A table covers pairs of requests;
 * two longer tests follow one request through its decisions, where the order of the steps is the
 * point. Dates are in March 2026, whose 16th is a Monday.
 */
import { expect, it } from 'vitest'
import { openTestHouse, type TestPerson } from '../../testing.ts'

const call = (name: string) => `desktop/approval.StaffApproval/${name}`

/** Somebody with a head who decides for him; his shift is from 9 to 18. */
function open() {
  const house = openTestHouse()
  const [head, applicant] = [house.as(2), house.as(3)]
  const kinds = house.leaves.kinds(1001)
  const type = (name: string) => kinds.find((kind) => kind.vacation_name === name)!.vacation_setting_id
  // Times are the part after the month: '16' gives a whole date, '16 19:00' a date with time. A
  // form not listed in calls is taken for the name of a kind of leave. A refused request comes
  // back with id 0 and the reason in msg.
  async function ask([form, start_time, end_time, more = {}]: Asked) {
    const calls = { 加班: 'senWorkovertimeApproval', 外出: 'sendOutApproval', 出差: 'senEvectionApproval' }
    const own = form in calls ? { calculate: 1, out_addrs: '苏州', tool: '高铁' } : { type: type(form) }
    const { data, msg } = await applicant.post(call(calls[form as never] ?? 'senAskForLeaveApproval'), {
      ...{ start_time: `2026-03-${start_time}`, end_time: `2026-03-${end_time}`, remarks: '有事' },
      ...own,
      ...more,
    })
    const id = (data as { staff_approval_id: number } | null)?.staff_approval_id ?? 0
    return { id, msg }
  }
  // 1 agrees and 2 refuses.
  const decide = (person: TestPerson, staff_approval_id: number, type: 1 | 2) =>
    person.post(call('approvalAction'), { staff_approval_id, type, approval_opinion: '已阅' })
  const revoke = (staff_approval_id: number) =>
    applicant.post(call('revoke'), { staff_approval_id, remarks: '有变' })
  // The balance as it stands on 20 March, whatever day the test runs.
  const left = (name: string) => {
    const staff = house.people.staff(applicant.staff_id)!
    return house.leaves.balances.left(
      staff,
      kinds.find((kind) => kind.vacation_name === name)!,
      '2026-03-20',
    )
  }
  return { house, head, applicant, ask, decide, revoke, left }
}
type Asked = [form: string, start: string, end: string, more?: object]

/**
 * Action 1 stands for the morning and 2 for the afternoon, so 1 to 2 is the full day, and 1 to 1
 * and 2 to 2 are halves that don't meet.
 */
const WHOLE = { start_action: '1', end_action: '2' }
const MORNING = { start_action: '1', end_action: '1' }
const AFTERNOON = { start_action: '2', end_action: '2' }
// Each row has a title, the request that is there first, the one asked for next, and the word the
// refusal uses for the first; '' means that both may stand. The 21st and 22nd are a weekend: 年假
// passes over them and leaves room for overtime, while 产假 counts them.
it.each<[string, Asked, Asked, string]>([
  ['the same leave', ['年假', '16', '16', WHOLE], ['年假', '16', '16', WHOLE], '请假'],
  ['leave of another kind', ['年假', '16', '18', WHOLE], ['事假', '17 15:00', '17 16:00'], '请假'],
  ['the other half of a day', ['年假', '16', '16', MORNING], ['年假', '16', '16', AFTERNOON], ''],
  ['overtime that overlaps', ['加班', '16 19:00', '16 21:00'], ['加班', '16 20:00', '16 22:00'], '加班'],
  ['overtime that follows', ['加班', '16 19:00', '16 21:00'], ['加班', '16 21:00', '16 22:00'], ''],
  ['overtime while on leave', ['年假', '16', '17', WHOLE], ['加班', '16 19:00', '16 21:00'], '请假'],
  ['leave while working overtime', ['加班', '16 19:00', '16 21:00'], ['年假', '16', '17', WHOLE], '加班'],
  ['overtime on a free day within leave', ['年假', '16', '24', WHOLE], ['加班', '21 09:00', '21 17:00'], ''],
  ['leave around overtime on a free day', ['加班', '21 09:00', '22 00:00'], ['年假', '16', '24', WHOLE], ''],
  [
    'overtime on a free day that counts',
    ['产假', '16', '24', WHOLE],
    ['加班', '21 09:00', '21 17:00'],
    '请假',
  ],
  ['a trip while on leave', ['年假', '16', '17', WHOLE], ['出差', '17 08:00', '17 20:00'], '请假'],
  ['a trip that goes on after it', ['年假', '16', '17', WHOLE], ['出差', '17 08:00', '18 18:00'], ''],
  ['leave on a trip', ['出差', '16 08:00', '18 18:00'], ['病假', '17', '17', WHOLE], ''],
  ['overtime on a trip', ['出差', '16 08:00', '18 18:00'], ['加班', '17 19:00', '17 21:00'], ''],
  ['trips that overlap', ['出差', '16 08:00', '18 18:00'], ['出差', '18 08:00', '19 18:00'], ''],
])('lets nobody ask for what he can’t do at once: %s', async (_, first, second, refusedFor) => {
  const { house, ask } = open()
  expect((await ask(first)).msg).toBe('success')
  const { msg } = await ask(second)
  // The message must name the earlier request, so it shows the 16th even where the second one
  // starts on the 17th. '^success$' is anchored to rule out longer texts.
  expect(msg).toMatch(
    refusedFor ? new RegExp(`与您的${refusedFor}申请（2026-03-16 .* 至 .*）时间重叠`) : /^success$/,
  )
  house.close()
})

it('lets somebody ask again for what was refused or taken back', async () => {
  const { house, head, ask, decide, revoke, left } = open()
  const leave = () => ask(['年假', '16', '16', WHOLE])
  // Read before anything is asked for, to compare with once the leave is given back.
  const before = left('年假')
  const refused = (await leave()).id
  expect((await leave()).id).toBe(0)
  await decide(head, refused, 2)
  const taken = (await leave()).id
  // Nobody has decided on this one, so revoking frees the day at once, without the head.
  await revoke(taken)
  const granted = (await leave()).id
  await decide(head, granted, 1)
  expect((await leave()).id).toBe(0)
  await revoke(granted)
  // Until his head agrees, he is still on leave.
  expect((await leave()).id).toBe(0)
  // The second decision on the same id agrees to the revocation, not to the leave; that restores
  // the balance.
  await decide(head, granted, 1)
  expect(left('年假')).toBe(before)
  expect((await leave()).id).toBeGreaterThan(0)
  house.close()
})

it('takes no overtime back while its time off is in use', async () => {
  const { house, head, ask, decide, revoke, left } = open()
  // The 14th is a Saturday; 9 to 17 there earns 8 hours of time off.
  const overtime = (await ask(['加班', '14 09:00', '14 17:00'])).id
  await decide(head, overtime, 1)
  expect(left('调休')).toBe(8)
  const leave = (await ask(['调休', '20 09:00', '20 12:00'])).id
  await decide(head, leave, 1)
  expect((await revoke(overtime)).msg).toBe('该加班换得的调休已使用3小时，请先撤销相应的请假申请')

  // With the three hours given back, the overtime may be revoked; its head still has to agree.
  await revoke(leave)
  await decide(head, leave, 1)
  expect((await revoke(overtime)).code).toBe(200)
  // He may use it before his head has decided.
  const again = (await ask(['调休', '20 09:00', '20 12:00'])).id
  expect((await decide(head, overtime, 1)).msg).toMatch('请先撤销相应的请假申请')
  // The new leave is undecided but already blocks the overtime's revocation, so it has to go
  // first. After that the 8 hours disappear.
  await revoke(again)
  await decide(head, overtime, 1)
  expect(left('调休')).toBe(0)
  house.close()
})
