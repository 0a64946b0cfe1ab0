/*
 * Checks rules that hold for all calls together, by going through the routes that the service has
 * registered, so a new call is covered without being named here. One test calls those for
 * personnel and attendance as an ordinary employee and lists which let him in. The other hands
 * every route the same odd value in each field and expects no error to be logged.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { answer } from './reply.ts'
import { openTestHouse, type TestHouse } from './testing.ts'

let house: TestHouse
// Each test puts its own house into `house`, which is closed even if the test fails.
afterEach(() => house.close())

const callsOf = ({ service }: TestHouse) => [...service.routes.values()]

it('keeps everybody without rights out of what personnel and attendance are run with', async () => {
  house = openTestHouse()
  const employee = house.as(3)
  const answered: string[] = []
  for (const { method, path } of callsOf(house)) {
    if (!/^desktop\/(hr|customer|excel|esign|statistics)\./.test(path)) continue
    // Called without input: a complaint about missing fields shows that the call let him past the
    // check of rights.
    const { code, msg } = await employee[method === 'GET' ? 'get' : 'post'](path)
    // Other refusals have code 422 as well, so the message must match, too.
    if (code !== 422 || msg !== '您没有该操作的权限') answered.push(path.replace('desktop/', ''))
  }
  // What everybody chooses from, asks for and has to do.
  expect(answered.sort()).toEqual([
    'hr.agencymatters/add',
    'hr.agencymatters/complete',
    'hr.agencymatters/delete',
    'hr.agencymatters/list',
    'hr.hrdepartment/add',
    'hr.staff/dropdown',
    'hr.staff/getapprovalheaderlist',
    'hr.staff/getdictionary',
    'hr.staffapproval/initiateapproval',
    'hr.staffemployee/getdepartmentlist',
  ])
})

/** An input in which every field holds the same. */
const filledWith = (value: unknown) =>
  new Proxy({}, { has: () => true, get: (_, name) => (typeof name === 'string' ? value : undefined) })

it.each([
  ['nothing', null],
  ['a number', 1],
  ['a huge number', 1e18],
  ['a fraction', 1.5],
  ['a day that no calendar has', '2027-02-30'],
  ['what every object has', '__proto__'],
  ['an object that is no text', { toString: 1 }],
  ['a list of such', [{ toString: 1 }, null]],
])(
  'answers every call, also when all that it gets is %s',
  async (_, value) => {
    house = openTestHouse({ people: 8 })
    const { people } = house
    const { staff_id, staff_account_id } = house.as(1)
    const { customer_id, real_name } = people.staff(staff_id)!
    // `answer` is called directly, without signing in, so the person is put together by hand.
    const me = { staff_id, staff_account_id, customer_id, real_name, session_id: 1 }
    const failed: unknown[] = []
    // Errors are gathered instead of printed. A refusal is a fair answer to such input, a logged
    // error isn't.
    vi.spyOn(console, 'error').mockImplementation((...what) => failed.push(what))
    vi.spyOn(console, 'warn').mockReturnValue()
    // One after another in the same house, so later calls meet whatever earlier ones have changed.
    for (const route of callsOf(house)) await answer(route, me, filledWith(value))
    expect(failed).toEqual([])
    // Many of them answer with a workbook, which takes a while.
  },
  300_000,
)
