/*
 * Checks the statistics of both sides, the sender's and the decider's, through their posts. The
 * first test compares counts before and after one request, so it doesn't depend on what the test
 * house already holds. The second moves the clock by known hours to check durations and which
 * period a request falls into. The third covers the dependence on the day and the limit of a year.
 */
import { expect, it } from 'vitest'
import { openTestHouse } from '../testing.ts'
import { Method } from './codes.ts'

const call = (name: string) => `desktop/approval.StaffApproval/${name}`

it('counts what was sent and what was decided on, each step at once, and compares it with the time before', async () => {
  const house = openTestHouse()
  // Nobody else asks this head of a department for anything.
  const [head, applicant] = [house.as(25), house.as(27)]
  // Type 0 is the last seven days, today included. Besides returning the numbers, this checks on
  // each call that they agree with the lists.
  const count = async (who: typeof head, side: 'MySenStats' | 'MyApprovalStats', type = 0) => {
    const { data } = await who.post(call(side), { type, start_date: '', end_date: '' })
    const { total, wait, finish, list, chart, ratio, ratio_cn } = data as {
      chart: Record<'current' | 'last', { value: number[] }>
      list: Record<'all' | 'wait' | 'finish', object[]>
    } & Record<string, unknown>
    expect([list.all, list.wait, list.finish].map((rows) => rows.length)).toEqual([total, wait, finish])
    const [now, before] = [chart.current.value, chart.last.value]
    // The chart adds up day by day, and its last day is today, so it must end at the total.
    expect(now.at(-1)).toBe(total)
    return { total, wait, finish, ratio, ratio_cn, now, before }
  }
  // Both sides are counted before anything is sent; later expectations are differences from these.
  const sent = await count(applicant, 'MySenStats')
  const decided = await count(head, 'MyApprovalStats')

  const field = [
    { name: 'where', value: '市内' },
    { name: 'aim', value: '会展中心' },
    { name: 'day', value: '2026-03-12' },
    { name: 'why', value: '布展' },
  ]
  const { data } = await applicant.post('desktop/approval.SelfApproval/submitApproval', {
    template_id: 900_001,
    approved_by: '[]',
    field: JSON.stringify(field),
  })
  const { staff_approval_id } = data as { staff_approval_id: number }
  // What one more request of today must change: the total and the last point of the chart rise by
  // one, and the earlier points and the period before stay. The ratio isn't compared, as it
  // depends on what was there.
  const plus = (before: typeof sent, wait: number, finish: number) => ({
    total: Number(before.total) + 1,
    wait: Number(before.wait) + wait,
    finish: Number(before.finish) + finish,
    now: [...before.now.slice(0, -1), before.now.at(-1)! + 1],
    before: before.before,
  })
  expect(await count(applicant, 'MySenStats')).toMatchObject(plus(sent, 1, 0))
  expect(await count(head, 'MyApprovalStats')).toMatchObject(plus(decided, 1, 0))
  await head.post(call('approvalAction'), { staff_approval_id, type: 1 })
  // Agreeing moves the request from waiting to finished; the total remains one above the start,
  // not two.
  expect(await count(applicant, 'MySenStats')).toMatchObject(plus(sent, 0, 1))
  expect(await count(head, 'MyApprovalStats')).toMatchObject(plus(decided, 0, 1))
})

it('counts what was open in a period, whenever it was sent, and how long it has waited', async () => {
  const house = openTestHouse()
  const [head, boss, applicant] = [house.as(25), house.as(1), house.as(27)]
  const { kinds } = house.approvals
  const out = kinds.find(1001, 345)!
  // A level is given for the leader but not for the owner.
  const step = (who: 'leader' | 'owner') => ({
    title: '审批人',
    method: Method.inTurn,
    who: [who === 'owner' ? { is: who } : { is: who, level: 1 }],
  })
  // A single way without conditions, so the outing needs two decisions in turn, first the leader's
  // and then the owner's.
  const ways = [{ when: [], steps: [step('leader'), step('owner')], copies: [] }]
  kinds.save({ ...out, settings: { ...out.settings, ways } })
  const stats = async (who: typeof head, side: 'MySenStats' | 'MyApprovalStats') => {
    const { data } = await who.post(call(side), { type: 0, start_date: '', end_date: '' })
    const { list } = data as {
      list: Record<'wait' | 'finish', { staff_approval_id: number; duration: number }[]>
    }
    // Gives undefined when the request isn't in that list, and toEqual passes over undefined keys.
    // So { wait: 720 } also proves that it isn't among the finished ones. The id is declared
    // further down, which works because nothing calls this before it is set.
    const rowIn = (part: 'wait' | 'finish') =>
      list[part].find((row) => row.staff_approval_id === id)?.duration
    return { wait: rowIn('wait'), finish: rowIn('finish') }
  }
  const { data } = await applicant.post(call('sendOutApproval'), {
    start_time: '2026-03-12 09:00',
    end_time: '2026-03-12 11:00',
    remarks: '布展',
  })
  const { staff_approval_id: id } = data as { staff_approval_id: number }
  const decide = (who: typeof head) => who.post(call('approvalAction'), { staff_approval_id: id, type: 1 })

  // Sent long before the last seven days, it still waits.
  house.service.clock.advance(30 * 24 * 3_600_000)
  // 30 days of 24 hours are 720. The leader's turn began with the sending, so he has the same
  // number.
  expect(await stats(applicant, 'MySenStats')).toEqual({ wait: 720 })
  expect(await stats(head, 'MyApprovalStats')).toEqual({ wait: 720 })
  await decide(head)
  house.service.clock.advance(2 * 3_600_000)
  // His time stopped when he agreed, while the owner's began at that moment and has run for 2
  // hours.
  expect(await stats(head, 'MyApprovalStats')).toEqual({ finish: 720 })
  expect(await stats(boss, 'MyApprovalStats')).toEqual({ wait: 2 })
  await decide(boss)
  // For the sender both steps count: 720 and 2 hours.
  expect(await stats(applicant, 'MySenStats')).toEqual({ finish: 722 })
  house.service.clock.advance(10 * 24 * 3_600_000)
  // Finished ten days ago, it lies outside the last seven days and is in neither list.
  expect(await stats(applicant, 'MySenStats')).toEqual({})
})

it('tells open windows of the next day, and says so when somebody asks for more than a year', async () => {
  const who = openTestHouse().as(27)
  const count = (type: number, start_date = '', end_date = '') =>
    who.post(call('MySenStats'), { type, start_date, end_date })
  // The answer must name the company's day among its sources, since its period shifts at midnight.
  expect((await count(3)).sources!.of).toContain('1001/day')
  // Both end days count, so this is 365 + 1 = 366 days, exactly the most that is allowed; the next
  // one has 547.
  expect(await count(7, '2025-03-11', '2026-03-11')).toMatchObject({ data: { end_time: '2026-03-11' } })
  expect(await count(7, '2024-09-11', '2026-03-11')).toMatchObject({
    code: 422,
    msg: '日期范围不能超过一年，请缩小后重试',
  })
})
