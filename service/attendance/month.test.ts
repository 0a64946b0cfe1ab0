import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { openTestHouse, type TestHouse } from '../testing.ts'

const BEGAN = '2026-03-16'
const LEFT = '2026-03-13'
const MARCH = { start_date: '20260301', end_date: '20260331', page_size: 100 }
const [BOSS, HEAD, TRAVELLER, LEAVER, PERSONNEL] = [1, 2, 3, 4, 5] as const
const request = (name: string) => `desktop/approval.StaffApproval/${name}`

/** What happens in a company until the end of the month. */
function deedsIn(house: TestHouse) {
  const { people, leaves } = house
  const leaver = house.as(LEAVER).staff_id
  async function personnel(call: string, form: object) {
    const { code, msg, data } = await house.as(PERSONNEL).post(`desktop/hr.${call}`, form)
    expect([code, msg]).toEqual([200, msg])
    return data as object
  }
  /** Asks for something, which is granted at once; false if it can't be asked for. */
  async function granted(call: string, from: string, to: string, more: object) {
    const form = { start_time: `2026-03-${from}`, end_time: `2026-03-${to}`, remarks: '有事', ...more }
    const { data } = await house.as(TRAVELLER).post(request(call), form)
    if (!data) return false
    for (const decider of [HEAD, BOSS])
      await house.as(decider).post(request('approvalAction'), { ...(data as object), type: 1 })
    return true
  }
  return {
    overtime: () => granted('senWorkovertimeApproval', '14 09:00', '14 17:00', { calculate: 1 }),
    trip: (from: number, to: number) =>
      granted('senEvectionApproval', `${from} 09:00`, `${to} 18:00`, { out_addrs: '苏州', tool: '高铁' }),
    leave() {
      const { vacation_setting_id: type } = leaves.kinds(1001).find((kind) => kind.vacation_name === '年假')!
      return granted('senAskForLeaveApproval', '24', '24', { type, start_action: '1', end_action: '2' })
    },
    async begins() {
      const { depart_id } = people.staff(house.as(TRAVELLER).staff_id)!
      const offer = { real_name: '江晚晴', mobile: '13911112222', expect_entry_date: BEGAN }
      const candidate = await personnel('StaffEmployee/add', offer)
      await personnel('StaffEmployee/induction', { ...candidate, entry_time: BEGAN, depart_id })
    },
    leaves: () =>
      personnel('StaffDimission/handleDimission', {
        ...{ staff_id: leaver, expect_dimission_date: LEFT, dimission_reason: 241 },
        ...{ apply_date: '2026-03-11', salary_settlement_date: '2026-03-31' },
      }),
    comesBack(entry_time: string) {
      const { real_name, depart_id, post_id } = people.staff(leaver)!
      const place = { depart_id, post_id, employee_status1: 52, employee_type: 43, entry_time }
      const who = { staff_id: leaver, real_name, mobile: '13800000004' }
      return personnel('StaffDimission/backToJob', { ...who, ...place })
    },
  }
}

/** The month as the report has it, and what is left of somebody's leave. */
async function reported(house: TestHouse) {
  const call = 'desktop/customer.CustomerAttendanceStatistics/monthlyReport'
  const { data } = await house.as(BOSS).get(call, MARCH)
  const staff = house.people.staff(house.as(TRAVELLER).staff_id)!
  return {
    rows: (data as { list: { data: Record<string, unknown>[] } }).list.data.map(
      // Who comes back is on probation again.
      ({ employee_status_cn: _, ...row }) => row,
    ),
    left: house.leaves.withBalance(1001).map((kind) => house.leaves.balances.left(staff, kind, '2026-03-31')),
  }
}

it('reports the same month when the service was off, requests overlap, much is entered late and somebody comes back', async () => {
  const plain = openTestHouse()
  const planned = deedsIn(plain)
  const [annual] = (await reported(plain)).left
  await planned.overtime()
  await planned.trip(17, 19)
  await planned.leave()
  await planned.leaves()
  await planned.begins()
  for (let day = 12; day <= 31; day++) plain.to(`2026-03-${day}`)
  plain.to('2026-04-02')
  const expected = await reported(plain)
  expect(expected.left).toEqual([annual! - 8, 8])
  expect(expected.rows.find((row) => row.staff_id === plain.as(TRAVELLER).staff_id)).toMatchObject({
    attendance_data: { trip_hours: 3, overtime_rest: 8 },
  })
  plain.close()

  const data = mkdtempSync(join(tmpdir(), 'velqa-month-'))
  const before = openTestHouse({ data })
  const { overtime, trip, leave } = deedsIn(before)
  expect([await overtime(), await overtime()]).toEqual([true, false])
  expect([await trip(17, 19), await trip(18, 19)]).toEqual([true, true])
  expect([await leave(), await leave()]).toEqual([true, false])
  before.to('2026-03-12')
  before.close()
  const house = openTestHouse({ data })
  const late = deedsIn(house)
  house.to('2026-03-20')
  await late.begins()
  await late.leaves()
  house.to('2026-04-01')
  await late.comesBack('2026-04-01')
  house.to('2026-04-02')
  expect(await reported(house)).toEqual(expected)
  house.close()
  rmSync(data, { recursive: true })
})
