/*
 * Checks lookups and side effects of the people directory on the records that a newly opened house
 * begins with. Each test calls `openHouse` itself and changes only what it got from there. People
 * are found by the ending of their mobile number: 13800000000 plus 13 leads to an account, and
 * from there to the staff row in company 1001. Those rows are read once, before any change, so the
 * tests compare later answers with ids and names from the beginning.
 */
import { expect, it, vi } from 'vitest'
import { openHouse } from '../house.ts'

const named = (people: { real_name: string }[]) => people.map((one) => one.real_name)

it('knows who leads whom, and who belongs to a department', () => {
  const { people } = openHouse()
  const at = (ending: number) =>
    people.staffOf(people.accountByMobile(String(13_800_000_000 + ending))!.staff_account_id, 1001)!

  expect(named(people.leadersOf(at(13).staff_id))).toEqual(['刘浩然', '林晓峰', '周明远'])
  expect(named(people.leadersOf(at(11).staff_id))).toEqual(['林晓峰', '周明远'])
  expect(people.leadersOf(at(1).staff_id)).toEqual([])

  const centre = at(2).depart_id
  expect(people.membersOf(centre)).toHaveLength(3)
  // `deep` also counts those in departments below, so 3 become 9.
  expect(people.membersOf(centre, { deep: true })).toHaveLength(9)

  const [root, ...below] = people.departments(1001)
  expect(root).toMatchObject({ parent_id: 0, depart_name: '松涛智能科技有限公司' })
  // Parents have to come before their children, as `departmentsWithin` finds everything below a
  // department in a single pass over this list.
  const seen = new Set([root!.depart_id])
  for (const one of below) {
    expect(seen).toContain(one.parent_id)
    seen.add(one.depart_id)
  }
})

it('has the next leader up lead the people of a head who was moved away', () => {
  const { people } = openHouse()
  const at = (ending: number) =>
    people.staffOf(people.accountByMobile(String(13_800_000_000 + ending))!.staff_account_id, 1001)!
  const [head, member, elsewhere] = [at(11), at(13), at(5).depart_id]
  // A new post leaves the department as it was, so `changeStaff` returns before it touches who
  // leads.
  people.changeStaff(head.staff_id, { post_id: at(13).post_id })
  expect(named(people.leadersOf(member.staff_id))).toContain(head.real_name)

  const led = people.headOf(elsewhere)!
  people.changeStaff(head.staff_id, { depart_id: elsewhere })
  // The move sets the old department's `head_staff_id` to 0, and `headsFrom` passes over a
  // department without a head and climbs on.
  expect(named(people.leadersOf(member.staff_id))).toEqual(['林晓峰', '周明远'])
  expect(people.headOf(elsewhere)).toMatchObject({ staff_id: led.staff_id })
})

it('knows a head who was moved away before that ended his lead from one who took over from a leaver', () => {
  const { people, departures } = openHouse()
  const at = (ending: number) =>
    people.staffOf(people.accountByMobile(String(13_800_000_000 + ending))!.staff_account_id, 1001)!
  const [leaver, heir, away, empty] = [at(17), at(20), at(21), at(11).depart_id]
  // Has to be set before `leave`, which hands the duties over while the leaver still counts as
  // staff.
  departures.heirs = ({ staff_id }) =>
    staff_id === leaver.staff_id ? { department_head: heir.staff_id } : {}
  people.leave(leaver.staff_id)
  expect(people.headOf(leaver.depart_id)).toMatchObject({ staff_id: heir.staff_id })
  people.setHead(empty, away.staff_id)
  // Both lead a department by now, but the heir is left out because `heirOf` leads from a former
  // colleague to him.
  expect(departures.headsMovedAway()).toMatchObject([[{ staff_id: away.staff_id }, empty]])
})

it('tells companies and rights apart', () => {
  const { people } = openHouse()
  const account = (ending: number) =>
    people.accountByMobile(String(13_800_000_000 + ending))!.staff_account_id
  const [boss, hr, both, nobody, artist] = [1, 5, 6, 7, 42].map(account) as [
    number,
    number,
    number,
    number,
    number,
  ]

  expect(people.companiesOf(both)).toHaveLength(2)
  expect(people.companiesOf(nobody)).toHaveLength(0)
  expect(people.sharedCompany(both, artist)?.customer_name).toBe('晴川文化传播有限公司')
  expect(people.sharedCompany(boss, artist)).toBeUndefined()

  const may = (who: number, right: 'hr_open' | 'staff_roster' | 'company_manage') =>
    people.may(people.staffOf(who, 1001)!.staff_id, right)
  expect(may(hr, 'staff_roster')).toBe(true)
  expect(may(hr, 'company_manage')).toBe(false)
  expect(may(boss, 'company_manage')).toBe(true)
  expect(may(both, 'hr_open')).toBe(false)
  // No staff row has the id 0, and without a row `may` refuses every right.
  expect(people.may(0, 'hr_open')).toBe(false)
})

it('starts with a large company when asked to', () => {
  const { people } = openHouse({ people: 5000 })
  expect(people.colleagues(1001)).toHaveLength(5000)
  // The company's own root is among the 301.
  expect(people.departments(1001)).toHaveLength(301)
})

it('tells all that want to know when somebody is new somewhere', () => {
  const { people } = openHouse()
  const listeners = [vi.fn(), vi.fn()]
  listeners.forEach(people.moves)
  const { staff_id, depart_id } = people.colleagues(1001).at(-1)!
  people.changeStaff(staff_id, { depart_id: depart_id + 1 })
  people.changeStaff(staff_id, { staff_type: 44 })
  // One call each: the change of `staff_type` keeps the department, so `moves` stays silent. The
  // last argument is a first day, given only to who comes from department 0.
  for (const told of listeners)
    expect(told.mock.calls).toMatchObject([[{ staff_id, depart_id: depart_id + 1 }, depart_id, undefined]])
})
