/*
 * Checks how contracts stand on a given day, and how they are entered, edited, numbered and
 * downloaded through the endpoints. The first three tests call contractStateOn and endOfTerm
 * directly with fixed dates. The last two each open a test house, post as one member and read back
 * what was kept. Their steps build on one another: later expectations rely on the contracts, files
 * and day that earlier steps left.
 */
import { expect, it } from 'vitest'
import { openTestHouse } from '../../testing.ts'
import { ContractState, contractStateOn, endOfTerm } from './contract-days.ts'

const paper = (name: string) => ({
  field: 'contract_annex',
  name,
  type: 'application/pdf',
  bytes: Buffer.from('%PDF'),
})

// Each row is judged on 2026-03-11. The last day still counts, so an end on 2026-03-10 has expired
// while one on 2026-03-11 keeps the status it was given, running or expired. An end moved to 2027
// makes an expired one run again. Without an end, expired stays, but not begun turns into running
// once the first day has come.
it.each([
  ['2026-03-11', '2026-03-12', 0, ContractState.running],
  ['2026-03-12', '2027-03-11', 0, ContractState.notBegun],
  ['2025-03-11', '2026-03-10', ContractState.running, ContractState.expired],
  ['2025-03-11', '2026-03-11', ContractState.expired, ContractState.expired],
  ['2025-03-11', '2026-03-11', ContractState.running, ContractState.running],
  ['2025-03-11', '2027-03-11', ContractState.expired, ContractState.running],
  ['2025-03-11', '', ContractState.expired, ContractState.expired],
  ['2025-03-11', '', ContractState.notBegun, ContractState.running],
])('knows how a contract from %s to %s stands', (start_date, end_date, contract_status, expected) => {
  const contract = { contract_type: 101, contract_status, start_date, end_date, contract_dimission_date: '' }
  expect(contractStateOn(contract, '2026-03-11')).toBe(expected)
})

// A term ends the day before its first day comes round again: 2026-09-01 plus six months is
// 2027-03-01, so 2027-02-28. Where the month is too short for that day, its last day is the end
// and nothing more is taken off: 2026-08-31 also gives 2027-02-28, while 2026-08-28 gives
// 2027-02-27.
it.each([
  ['2026-03-11', 12, '2027-03-10'],
  ['2026-09-01', 6, '2027-02-28'],
  ['2026-08-31', 6, '2027-02-28'],
  ['2026-08-28', 6, '2027-02-27'],
  ['2024-02-29', 12, '2025-02-28'],
  ['2027-03-01', 12, '2028-02-29'],
])('lets a term that begins on %s end after %i months on %s', (start, months, end) =>
  expect(endOfTerm(start, months)).toBe(end),
)

it('holds on the last day of its term, but not on the one as of which it was ended', () => {
  const contract = { contract_type: 101, contract_status: 122, start_date: '2025-03-11', end_date: '' }
  // The dismissal date is the first day without the contract, so the day before it is still
  // covered.
  const stateOn = (day: string) =>
    contractStateOn({ ...contract, contract_dimission_date: '2026-03-11' }, day)
  expect([stateOn('2026-03-10'), stateOn('2026-03-11')]).toEqual([
    ContractState.running,
    ContractState.expired,
  ])
})

it('keeps the contracts of an employee, and follows the calendar', async () => {
  const house = openTestHouse()
  const personnel = house.as(5)
  const { staff_id } = house.as(3)
  const info = async <T>(type: number) =>
    (await personnel.get('desktop/hr.Staff/info', { type, staff_id })).data as T
  const list = async () => (await info<{ list: Record<string, unknown>[] }>(5)).list
  const [first] = await list()
  expect(first).toMatchObject({
    num: 1,
    contract_annex: [],
    customerContractCompany: { company_name: expect.stringContaining('松涛') as string },
  })

  const contract = {
    staff_id,
    contract_no: 'HT-9',
    contract_type: 101,
    contract_period: 112,
    start_date: '2026-03-20',
    end_date: '2026-04-19',
    customer_contract_company_id: first!.customer_contract_company_id,
    contract_signing_date: '',
  }
  const add = (given: object, files = [paper('合同.pdf')]) =>
    personnel.post('desktop/hr.StaffContract/add', { ...contract, ...given }, files)
  // Type 101 needs an end, so checkWhole refuses before a contract is stored.
  expect(await add({ end_date: '' })).toMatchObject({ code: 422, msg: '请选择日期' })
  // An end equal to the start is refused too, by the store's own check.
  expect(await add({ end_date: '2026-03-20' })).toMatchObject({ code: 422 })
  expect(await add({})).toMatchObject({ code: 200 })

  const present = async () => (await info<{ info: Record<string, unknown> }>(1)).info
  // The list runs newest first while num counts from the oldest, so the added one comes first with
  // num 2.
  const [added] = await list()
  expect(added).toMatchObject({ num: 2, contractStatus: { title: '未生效' } })
  expect(added!.contract_annex).toHaveLength(1)
  // Until the new contract begins, the employee's own record goes on naming the one before it.
  expect(await present()).toMatchObject({ contract_no: first!.contract_no })

  // The clock has to move first, since catchUp then runs the jobs that have become due; these
  // settle the contracts again.
  const goTo = (day: string) => {
    house.service.clock.set(Date.parse(`${day}T00:00:01`))
    house.jobs.catchUp()
  }
  goTo('2026-03-20')
  expect((await list())[0]).toMatchObject({ contractStatus: { title: '生效中' } })
  expect(await present()).toMatchObject({ contract_no: 'HT-9', contract_end_time: '2026-04-19' })
  goTo('2026-04-20')
  expect((await list())[0]).toMatchObject({ contractStatus: { title: '已到期' } })

  // A file that is no longer named goes, one of somebody else's never comes.
  const [kept] = added!.contract_annex as string[]
  // Takes the paths to keep, joined by commas, and always uploads one more file. Type 102 may go
  // without an end, and then the expired status given here stands.
  const edit = (contract_annex: string) =>
    personnel.post(
      'desktop/hr.StaffContract/edit',
      { ...added, contract_annex, contract_type: 102, end_date: '', contract_status: ContractState.expired },
      [paper('补充.pdf')],
    )
  expect(await edit(`${kept},documents/other.png`)).toMatchObject({ code: 200 })
  expect((await list())[0]).toMatchObject({
    contract_annex: [kept, expect.any(String)],
    contractStatus: { title: '已到期' },
  })
  // No stored path is named, so both earlier files go and just the new upload is left.
  await edit('')
  expect((await list())[0]!.contract_annex).toHaveLength(1)

  // Without an end, the department says itself whether it holds yet.
  const waits = { contract_type: 102, end_date: '', contract_status: ContractState.notBegun }
  await personnel.post('desktop/hr.StaffContract/edit', { ...added, ...waits, contract_annex: '' })
  // The first day, 2026-03-20, is long past, yet the contract doesn't start running: the edit set
  // is_held, because it said "not begun" after that day.
  goTo('2026-04-22')
  expect((await list())[0]).toMatchObject({ contractStatus: { title: '未生效' } })

  // The number already belongs to this same employee, which checkNumber allows; the refusal turns
  // on who is posting.
  expect(await house.as(3).post('desktop/hr.StaffContract/add', contract)).toMatchObject({ code: 422 })
})

it('gives nobody the number of somebody else’s contract, nor his papers where an earlier version did', async () => {
  const house = openTestHouse()
  const personnel = house.as(5)
  const call = (name: string, input: object, files = [paper('合同.pdf')]) =>
    personnel.post(`desktop/hr.StaffContract/${name}`, input, files)
  // With type 1, add skips checkWhole, so the signing company can be left out.
  const contract = { contract_type: 101, start_date: '2026-03-20', end_date: '2027-03-19', type: 1 }
  const hers = { ...contract, staff_id: house.as(3).staff_id, contract_no: 'HT-9' }
  const his = { ...contract, staff_id: house.as(4).staff_id }
  await call('add', hers)
  const { data } = await call('add', { ...his, contract_no: 'HT-10' })
  const { staff_contract_id } = data as { staff_contract_id: number }
  // All three ways of writing refuse HT-9, as it belongs to another employee. The edit is checked
  // because it would change HT-10 into HT-9.
  for (const [name, input] of [
    ['add', his],
    ['createContract', his],
    ['editContract', { ...his, staff_contract_id }],
  ] as const)
    expect((await call(name, { ...input, contract_no: 'HT-9' })).msg).toBe('合同编号已存在')

  const { db } = house.service
  // Written straight into the database, since change would refuse to create this duplicate.
  db.prepare(`UPDATE contracts SET data = json_set(data, '$.contract_no', 'HT-9') WHERE id = ?`).run(
    staff_contract_id,
  )
  // The number now fits two contracts; the id has to narrow the download to his.
  const wanted = { contract_no: ['HT-9'], staff_contract_id: [staff_contract_id] }
  const made = await personnel.post('desktop/esign.ContractTemplate/batchDownloadContract', wanted)
  const { key } = house.files.find((made.data as { url: string }).url)!
  const archive = (await house.files.read(key)).toString()
  const names = [his, hers].map(({ staff_id }) => house.people.staff(staff_id)!.real_name)
  // His name is in the archive and hers is not, in the order of names above.
  expect(names.map((name) => archive.includes(name))).toEqual([true, false])
  // It can still be changed otherwise.
  expect((await call('editContract', { ...his, staff_contract_id, contract_no: 'HT-9' })).code).toBe(200)
})
