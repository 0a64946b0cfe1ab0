import { expect, it } from 'vitest'
import { openTestHouse } from '../testing.ts'

const call = (name: string) => `desktop/approval.StaffApproval/${name}`

it('counts what was sent and what was decided on, each step at once, and compares it with the time before', async () => {
  const house = openTestHouse()
  // Nobody else asks this head of a department for anything.
  const [head, applicant] = [house.as(25), house.as(27)]
  const count = async (who: typeof head, side: 'MySenStats' | 'MyApprovalStats', type = 0) => {
    const { data } = await who.post(call(side), { type, start_date: '', end_date: '' })
    const { total, wait, finish, chart, ratio, ratio_cn } = data as {
      chart: Record<'current' | 'last', { value: number[] }>
    } & Record<string, unknown>
    return { total, wait, finish, ratio, ratio_cn, now: chart.current.value, before: chart.last.value }
  }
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
  expect(await count(applicant, 'MySenStats')).toMatchObject(plus(sent, 0, 1))
  expect(await count(head, 'MyApprovalStats')).toMatchObject(plus(decided, 0, 1))
})
