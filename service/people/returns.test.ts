/*
 * Plays the same story of leaving and coming back twice, once with the listeners of
 * `people.returns` in their own order and once reversed, and expects the same rows in the
 * database. The mock of `event` makes this possible by showing its list of listeners. Each run has
 * a house of its own, so nothing carries over.
 */
import { expect, it, vi } from 'vitest'
import { openTestHouse } from '../testing.ts'

/** Events whose listeners can be put into another order. */
type Listeners = { heard: unknown[] }
// Vitest moves this above the imports, so the house is built with these events.
vi.mock('../ground/events.ts', () => ({
  event() {
    const heard: ((...told: unknown[]) => void)[] = []
    const listen = (listener: (typeof heard)[number]) => void heard.push(listener)
    return Object.assign(listen, {
      heard,
      // Goes through the list as it is at that moment, so a new order counts from the next call
      // on.
      tell: (...told: unknown[]) => heard.forEach((listener) => listener(...told)),
    })
  },
}))

/** All that is known once somebody has been made regular, has left with work to do, and has come back. */
async function afterReturn(turn: (all: unknown[]) => unknown[]) {
  const house = openTestHouse()
  const { heard } = house.people.returns as unknown as Listeners
  // Changes the list in place, because `tell` holds on to this very array and would not see
  // another one.
  heard.splice(0, heard.length, ...turn(heard))
  const personnel = house.as(5)
  const own = house.as(27)
  const { staff_id, real_name, mobile, depart_id } = house.people.staff(own.staff_id)!
  // Fails at the step that went wrong; otherwise two runs that both broke off early could look
  // equal.
  const done = async (path: string, form: object, who = personnel) => {
    const reply = await who.post(path, { staff_id, ...form })
    expect(reply).toMatchObject({ code: 200 })
  }
  const { data } = await personnel.get('desktop/hr.Staff/info', { type: 1, staff_id })
  const { info } = data as { info: object }
  // Sends back all that is known of him with only these fields changed.
  const onProbation = { ...info, method: 2, employee_status: 52, to_formal_time: '2026-03-20' }
  await done('desktop/hr.Staff/modify', onProbation)
  const regular = { to_formal_time: '2026-03-12', depart_id }
  await done('desktop/hr.StaffTurnRegular/handleInduction', regular)
  house.to('2026-03-13')
  const lent = { abnormal_type: 385, date: '2026-03-13', end_date: '2026-04-30' }
  const change_department = house.people.staff(house.as(3).staff_id)!.depart_id
  await done('desktop/hr.StaffAbnormalRecord/handleAbnormal', { ...lent, change_department })
  // He asks for this himself and nobody decides on it here, so it is still open when he leaves.
  const asked = { applicant: staff_id, abnormal_type: 81, date: '2026-03-15', change_department }
  await done('desktop/approval.StaffApproval/sendAbnormalApproval', asked, own)
  const resigned = { expect_dimission_date: '2026-03-16', dimission_reason: 241, apply_date: '2026-03-13' }
  await done('desktop/hr.StaffDimission/handleDimission', {
    ...resigned,
    salary_settlement_date: '2026-03-31',
  })
  // Two days after his last day, so that he has left before he comes back.
  house.to('2026-03-18')
  const back = { real_name, mobile, depart_id, employee_status1: 52, entry_time: '2026-03-18' }
  await done('desktop/hr.StaffDimission/backToJob', back)
  const { db } = house.service
  // Asks the database for its tables, so that a new one is compared without being named here.
  const tables = db.prepare<[], string>("SELECT name FROM sqlite_master WHERE type = 'table'").pluck().all()
  // Keeps rows that contain his `staff_id` anywhere as text, which may include a few where the
  // digits belong to another number.
  return tables.flatMap((name) =>
    db
      .prepare<[], object>(`SELECT * FROM ${name}`)
      .all()
      // Addresses that nobody can guess are other ones each time.
      .map((row) => `${name}: ${JSON.stringify(row).replace(/"[\w-]{24}\\*"/g, '')}`)
      .filter((row) => row.includes(String(staff_id))),
  )
}

it('has the same become of who comes back, whoever hears of it first', async () => {
  const one = await afterReturn((all) => all)
  // Only the listeners of this one event are turned round; those of other events keep their order.
  const other = await afterReturn((all) => all.toReversed())
  expect(other).toEqual(one)
})
