/*
 * Drives the staff contract endpoints of a test house from signing and renewing through ending and
 * settling to the sheets that go out and come back and the reminders of ends. `open` gives a house
 * with helpers that act as person 5, and `recordsOf` narrows these to one person's contracts;
 * tests change something through them and read lists, counts or to-dos back. The state lives in
 * the house, so the steps within a test build on each other and can't be reordered. Tests move
 * time with `house.to`, and three of them close the house and open another on the same directory
 * to see how stored data is brought up to date.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import dayjs from 'dayjs'
import { expect, it, onTestFinished } from 'vitest'
import { readLines, writeLines } from '../../ground/workbooks.ts'
import type { HouseOptions } from '../../house.ts'
import { openTestHouse, type TestPerson } from '../../testing.ts'

/**
 * Three fields have types because the tests pass them on; whatever else a list returns stays
 * unknown and needs a cast, as `end_date` does before it goes into `Date.parse`.
 */
type Row = Record<string, unknown> & { staff_id: number; staff_contract_id: number; real_name: string }
/**
 * One entry of the overview. The first entry stands for the company as a whole, which `overview`
 * relies on when it takes its totals from there.
 */
interface Department {
  depart_id: number
  employees_num: number
  signed_num: number
  unsigned_num: number
  about_to_end_num: number
}

const call = (name: string) => `desktop/hr.StaffContract/${name}`
/**
 * The usual terms for signing and renewing. With `start_date_type` 1 the given `start_date`
 * counts; tests that put 2 over it expect the server to work out the first day, and the date here
 * is then ignored. Period 112 is one year: a start on 2026-03-01 ends on 2027-02-28.
 */
const term = { contract_type: 101, contract_period: 112, start_date_type: 1, start_date: '2026-03-12' }

/** Personnel, with what its three lists tell. */
function open(options: HouseOptions = {}) {
  // Without options the house is opened on its defaults; tests that need the data to outlast
  // `close` pass a directory as `data`.
  const house = openTestHouse(options)
  const personnel = house.as(5)
  const post = (name: string, input: object) => personnel.post(call(name), input)
  // Keeps the rows and the total together, as some tests compare counts and others look into the
  // rows.
  const rowsOf = ({ data }: { data: unknown }) => (data as { list: { data: Row[]; total: number } }).list
  // The query is spread last, so a test can override the page size as well as add filters.
  const signed = async (query = {}) => rowsOf(await post('list', { page_size: 100, ...query }))
  const unsigned = async (query = {}) =>
    rowsOf(await personnel.get(call('unsignedContractList'), { page_size: 100, ...query }))
  // Splits the reply into the departments and the rest, which is the range of dates that counts as
  // ending soon. Tests feed that range back into the list as `end_date_from` and `end_date_to`, so
  // that card and list are compared over the same days.
  async function overview() {
    const { data } = await post('contractGeneralSituation', {})
    const { list, ...window } = data as { list: Department[]; end_date_start: string; end_date_end: string }
    const [company] = list
    // An empty list makes this throw, so a missing company entry fails the test here and not in a
    // later comparison.
    const { signed_num: signed, unsigned_num: unsigned, about_to_end_num: ending } = company!
    return { list, window, signed, unsigned, ending }
  }
  return { house, post, signed, unsigned, overview }
}

it('counts in each department what its lists show, and everybody in the company', async () => {
  const { house, signed, unsigned, overview } = open()
  // Two people get `depart_id` 0, so the company's figure is checked with staff for whom the
  // overview may have no department entry. A company count made by adding up departments could
  // lose them.
  for (const ending of [26, 27]) house.people.changeStaff(house.as(ending).staff_id, { depart_id: 0 })
  const { list, window, ending } = await overview()
  // Keeps the loop below from passing on nothing: with no contract about to end, zero would equal
  // zero throughout.
  expect(ending).toBeGreaterThan(0)
  expect(list[0]!.employees_num).toBe(house.people.colleagues(1001).length)
  // What is left after `depart_id` is taken out holds the department's own counts, and each of the
  // three is set against the total of the list it belongs to, filtered by that same department.
  for (const { depart_id, ...counted } of list) {
    const where = { depart_id: [depart_id] }
    const soon = { end_date_from: window.end_date_start, end_date_to: window.end_date_end }
    expect({
      signed_num: (await signed(where)).total,
      unsigned_num: (await unsigned(where)).total,
      about_to_end_num: (await signed({ ...where, ...soon })).total,
    }).toEqual({
      signed_num: counted.signed_num,
      unsigned_num: counted.unsigned_num,
      about_to_end_num: counted.about_to_end_num,
    })
  }
})

it('counts every contract that ends soon, also one beside another', async () => {
  const { house, post, signed, overview } = open()
  const { ending } = await overview()
  const { staff_id } = house.as(3)
  // A second contract of another type for somebody, ending on 2026-03-20, within the range. A
  // count by person and not by contract could miss it.
  const beside = { staff_id, contract_type: 105, start_date: '2026-03-01', end_date: '2026-03-20' }
  expect((await post('createContract', { ...beside, contract_no: 'Ⅱ标-A1' })).code).toBe(200)
  // The search has a small a where the number has a capital one. The Roman numeral sign matters
  // too: JavaScript's `toLowerCase` changes it, while SQLite's built-in `lower()` changes ASCII
  // letters alone, so folding one side with each would find nothing.
  expect((await signed({ contract_no: 'Ⅱ标-a' })).total).toBe(1)
  const { window, ...now } = await overview()
  const { end_date_start: end_date_from, end_date_end: end_date_to } = window
  // Both the card and the list must rise by exactly one, so the two can't drift apart over the
  // added contract.
  expect([now.ending, (await signed({ end_date_from, end_date_to })).total]).toEqual([ending + 1, ending + 1])
})

it('renews a contract that runs out, and ends one', async () => {
  const { house, post, signed, unsigned, overview } = open()
  const before = await overview()
  const { end_date_start: end_date_from, end_date_end: end_date_to } = before.window
  // The contract to renew is taken from the ending range and not named, so the test holds whatever
  // the test data call it. It needs at least one such contract.
  const ending = await signed({ end_date_from, end_date_to })
  const [old] = ending.data
  const renew = (given: object) => post('batchRenewSignContract', { ...term, ...given })
  const { staff_contract_id } = old!
  // An empty period is refused before anything is stored; the same contract is renewed
  // successfully further down.
  expect(await renew({ staff_contract_id, contract_period: '' })).toMatchObject({
    code: 422,
    msg: '请选择合同期限',
  })
  // A renewal can't begin on the first day of the contract it follows.
  expect((await renew({ staff_contract_id, start_date: old!.start_date })).code).toBe(422)
  // Whoever has a contract for good has no day after it; nobody else is renewed then either.
  const forGood = (await signed({ contract_type: 102 })).data[0]!
  const together = [staff_contract_id, forGood.staff_contract_id]
  expect(await renew({ staff_contract_id: together, start_date_type: 2 })).toMatchObject({ code: 422 })
  // That this works after the refused batch shows that the batch left no renewal behind for the
  // one contract that could have been renewed. Doing it a second time is refused, as the contract
  // already has its successor.
  expect(await renew({ staff_contract_id, start_date_type: 2 })).toMatchObject({ code: 200 })
  expect(await renew({ staff_contract_id, start_date_type: 2 })).toMatchObject({ code: 422 })
  // The number of signed people stays the same, because he had a contract before and still has
  // one. The ending count falls by one, since an end with a renewal after it no longer asks for
  // attention.
  expect(await overview()).toMatchObject({ signed: before.signed, ending: before.ending - 1 })

  const [renewed] = (await signed({ search_value: old!.real_name })).data
  expect(renewed).toMatchObject({
    num: 2,
    contractStatus: { title: '未生效' },
    contractPeriod: { title: '一年' },
  })
  // A date without a time is parsed as UTC and `toISOString` writes UTC, so adding 86,400,000 ms
  // gives the next calendar day in whichever time zone the test runs. An old end of 2026-03-31
  // gives 2026-04-01, and the year from there ends on 2027-03-31.
  const day = new Date(Date.parse(old!.end_date as string) + 86_400_000).toISOString().slice(0, 10)
  expect(renewed!.start_date).toBe(day)
  expect(renewed!.end_date).toBe(dayjs(day).add(1, 'year').subtract(1, 'day').format('YYYY-MM-DD'))

  // The old one still runs, so he has a contract without the new one as well.
  const end = (one: Row, contract_dimission_date: string) =>
    post('batchDimissionContract', { staff_contract_id: one.staff_contract_id, contract_dimission_date })
  expect(await end(old!, '2020-01-01')).toMatchObject({ code: 422 })
  // The renewal is ended before it has begun. The old contract then has nothing after it, so the
  // ending count goes back to what it was at the start.
  expect(await end(renewed!, house.service.clock.today())).toMatchObject({ code: 200 })
  expect(await overview()).toMatchObject({ signed: before.signed, ending: before.ending })
  // Now the last running contract goes too, and he moves from the signed to the unsigned: one less
  // here, one more there.
  expect(await end(old!, house.service.clock.today())).toMatchObject({ code: 200 })
  expect(await overview()).toMatchObject({ signed: before.signed - 1, unsigned: before.unsigned + 1 })
  // He is listed under situation 2 with his last contract and not under 1. The last contract is
  // the renewal, although the old one was ended after it: the order of ending doesn't decide.
  const { data } = await unsigned({ contract_sign_situation: 2, search_value: old!.real_name })
  expect(data).toMatchObject([
    { staff_id: old!.staff_id, lastContract: { staff_contract_id: renewed!.staff_contract_id } },
  ])
  expect(await unsigned({ contract_sign_situation: 1, search_value: old!.real_name })).toMatchObject({
    total: 0,
  })

  // Two people who sign at once get numbers of their own.
  const another = (await signed()).data.find(({ end_date }) => end_date)!
  await end(another, house.service.clock.today())
  const staff_id = [old!.staff_id, another.staff_id]
  expect(await post('batchSignContract', { ...term, staff_id })).toMatchObject({ code: 200 })
  // Sent twice, the same batch is refused, so a repeated click gives nobody a second contract.
  expect(await post('batchSignContract', { ...term, staff_id })).toMatchObject({ code: 422 })
  const numbers = (await signed({ start_date_from: term.start_date, start_date_to: term.start_date })).data
  // A set drops duplicates, so two people with the same number would give 1. It also fails if a
  // third number starts on that day.
  expect(new Set(numbers.map(({ contract_no }) => contract_no)).size).toBe(2)
})

it('takes a paper contract as far as it is known, and changes only what it was given', async () => {
  const { house, post, signed } = open()
  const { staff_id } = house.as(3)
  const create = (given: object) => post('createContract', { staff_id, contract_type: 101, ...given })
  expect(await create({ staff_id: '' })).toMatchObject({ code: 422, msg: '员工姓名不能为空' })
  // A contract may lack an end, as the next one does, but it can't end on the day on which it
  // begins.
  expect(await create({ start_date: '2026-03-11', end_date: '2026-03-11' })).toMatchObject({ code: 422 })
  expect(await create({ start_date: '2026-03-11', contract_remarks: '原件在档案室' })).toMatchObject({
    code: 200,
  })
  const [added] = (await signed({ start_date_from: '2026-03-11', start_date_to: '2026-03-11' })).data
  const { staff_contract_id } = added!
  expect(await post('batchChangeContractType', { staff_contract_id, contract_type: 103 })).toMatchObject({
    code: 200,
  })
  // The remark was given when the contract was entered and not sent with the change of type.
  // Finding it still there shows that the batch change leaves other fields alone.
  const { data } = await house.as(5).get(call('editContract'), { staff_contract_id })
  expect(data).toMatchObject({ info: { contract_type: 103, contract_remarks: '原件在档案室' } })
  // The same list that person 5 reads is refused to person 3, to whom the contract belongs.
  expect(await house.as(3).post(call('list'))).toMatchObject({ code: 422 })
})

it('finds contracts by a part of their number', async () => {
  const { house, signed } = open()
  const { contract_no: number, staff_contract_id } = (await signed()).data[0] as Row & { contract_no: string }
  // Four ways to type one number: as it is, with blanks around it, its last four characters in
  // small letters, and the whole in small letters. Both lists must find the contract by each of
  // them.
  for (const contract_no of [number, ` ${number} `, number.slice(-4).toLowerCase(), number.toLowerCase()]) {
    const found = await house.as(5).get(call('contractSignLogList'), { page_size: 100, contract_no })
    for (const { data } of [await signed({ contract_no }), (found.data as { list: { data: Row[] } }).list])
      expect(data.map((one) => one.staff_contract_id)).toContain(staff_contract_id)
  }
  // One character too many finds nothing: the search text has to be part of the number, and not
  // the other way round.
  expect(await signed({ contract_no: `${number}0` })).toMatchObject({ total: 0 })
})

it('lists all contracts, takes them back from its own sheet, and settles those that ran out', async () => {
  const { house, post } = open()
  const personnel = house.as(5)
  const records = async (query: object) =>
    (
      (await personnel.get(call('contractSignLogList'), { page_size: 100, ...query })).data as {
        list: { data: Row[] }
      }
    ).list.data
  // Status 123 is that of contracts that have run out or been ended, and `is_processed` 0 leaves
  // those that still wait for a decision.
  const unsettled = () => records({ contract_status: 123, is_processed: 0 })
  const [expired, ...others] = await unsettled()
  // The rest of the test counts on exactly one such contract in the test data; a second one would
  // blur the later checks for an empty list.
  expect(others).toEqual([])
  const { staff_contract_id, staff_id, id_card, contract_no, real_name } = expired!
  expect(await records({ search_value: id_card })).toMatchObject([{ staff_contract_id }])

  const settle = (outcome: object) => post('processContract', { staff_contract_id, ...outcome })
  const [running] = await records({ contract_status: 122 })
  // The fields of `running` are spread after the id and replace it, so this call goes to the
  // running contract and not to the expired one. An end can't be settled before it has come.
  expect((await settle({ ...running, is_delete: 1 })).msg).toBe('合同尚未到期')
  // Without an outcome there is nothing to settle, and the contract stays open for the next call.
  expect(await settle({})).toMatchObject({ code: 422 })
  // `is_delete` settles the contract but leaves its record: the export below still finds it by its
  // number.
  expect(await settle({ is_delete: 1 })).toMatchObject({ code: 200 })
  expect(await unsettled()).toEqual([])

  // The export answers with a URL. The file behind it is looked up by that URL, and its bytes are
  // sent back untouched.
  const made = await personnel.get('desktop/excel.Excel/exportSignedContractData', { contract_no })
  const bytes = await house.files.read(house.files.find((made.data as { url: string }).url)!.key)
  const file = { field: 'file', name: '签订记录.xlsx', type: '', bytes }
  const take = () => personnel.post('desktop/excel.Excel/batchSignedContractDimission', {}, [file])
  expect(await take()).toMatchObject({ code: 200 })
  // The row was recognised as the contract it came from. Otherwise the same number would be listed
  // twice now.
  expect(await records({ contract_no })).toHaveLength(1)
  // Once the contract is deleted, the same sheet has nothing to match and enters it afresh. The
  // two uploads thus cover both ways a row can go.
  expect(await post('batchDeleteContract', { staff_contract_id: [staff_contract_id] })).toMatchObject({
    code: 200,
  })
  expect(await records({ search_value: real_name })).toEqual([])
  expect(await take()).toMatchObject({ code: 200 })
  expect(await records({ contract_no })).toMatchObject([
    // Somebody is told of the ends of those that came in a sheet, too.
    { real_name, contractStatus: { title: '已到期' }, is_expiration_reminder: 1 },
  ])

  // Signing anew settles it as well, in whichever way.
  expect(await unsettled()).toHaveLength(1)
  await post('createContract', { staff_id, contract_type: 101, start_date: '2026-03-11' })
  expect(await unsettled()).toEqual([])
  // An old one that is entered late asks for nothing.
  const old = { start_date: '2019-03-11', end_date: '2020-03-10' }
  expect((await post('createContract', { staff_id, contract_type: 101, ...old })).code).toBe(200)
  expect(await unsettled()).toEqual([])
})

it('knows each contract again in its own sheet, also one that gets its number there', async () => {
  const opened = open()
  const { house } = opened
  const { personnel, real_name, all, enter } = recordsOf(opened, 26)
  // One contract without a number and two that share one, apart only in their first day. Neither
  // the number nor its absence is enough to tell them apart when the sheet returns.
  await enter({ start_date: '2026-03-01', end_date: '2026-06-30' })
  for (const start_date of ['2026-07-01', '2026-10-01']) await enter({ start_date, contract_no: 'HT-1' })
  const numbers = async () => (await all()).map((one) => [one.contract_no, one.start_date])
  const before = await numbers()
  const made = await personnel.get('desktop/excel.Excel/exportSignedContractData', {
    search_value: real_name,
  })
  const { key } = house.files.find((made.data as { url: string }).url)!
  const lines = await readLines({ name: '', type: '', bytes: await house.files.read(key) })
  // The third column holds the contract number. Empty cells are filled there and nothing else
  // changes; the title row isn't empty and stays as it is.
  const sheet = await writeLines(
    '签订记录',
    [],
    lines.map((cells) => ({ cells: cells.map((cell, at) => (at === 2 && !cell ? 'HT-2' : cell)) })),
  )
  // The first upload gives the contract its number, the second finds it with that number already
  // in place. Neither may add a contract or swap two, so order and first days are compared as
  // well.
  for (let time = 0; time < 2; time++) {
    const taken = await personnel.post('desktop/excel.Excel/batchSignedContractDimission', {}, [sheet])
    expect(taken).toMatchObject({ code: 200 })
    expect(await numbers()).toEqual(before.map(([number, day]) => [number || 'HT-2', day]))
  }
})

it.each(['another name', 'the same name'])(
  'knows whose contract it is where a leaver’s number has gone on to a colleague with %s',
  async (kind) => {
    const opened = open()
    const { house } = opened
    const [left, here] = [26, 27].map((ending) => recordsOf(opened, ending))
    const { personnel, real_name } = left!
    // He has to leave before his mobile number can stand in the colleague's file as that of
    // somebody who works here.
    house.people.leave(left!.staff_id)
    const { data } = await personnel.get('desktop/hr.Staff/edit', { staff_id: here!.staff_id })
    const { info } = data as { info: Row }
    // With the same name as well, name and mobile no longer tell the two people apart, which is
    // the harder of the two cases.
    const name = kind === 'the same name' ? real_name : info.real_name
    const changed = { ...info, id_card_type: 4, mobile: '13800000026', real_name: name }
    expect((await personnel.post('desktop/hr.Staff/edit', changed)).code).toBe(200)
    // Reads the table itself, in the order of entry, so that no filter of a list can hide a
    // contract that went to the wrong person.
    const all = async () =>
      house.service.db.prepare('SELECT staff_id, contract_no FROM contracts ORDER BY id').all()
    const before = await all()

    const made = await personnel.get('desktop/excel.Excel/exportSignedContractData')
    const { key } = house.files.find((made.data as { url: string }).url)!
    const lines = await readLines({ name: '', type: '', bytes: await house.files.read(key) })
    // The first two columns are name and mobile. This row serves as the pattern for a new
    // contract, so it must carry what the colleague now goes by.
    const his = lines.find(([one, mobile]) => one === name && mobile === '13800000026')!
    const take = async (more: string[][]) =>
      personnel.post('desktop/excel.Excel/batchSignedContractDimission', {}, [
        await writeLines('签订记录', [], [...lines, ...more].map((cells) => ({ cells }))), // prettier-ignore
      ])
    // The unchanged sheet must change nothing, for the leaver's contracts as for the colleague's.
    expect((await take([])).msg).toBe('success')
    expect(await all()).toEqual(before)
    // `with` returns a copy, so the row in `lines` keeps its number and the sheet has one row
    // more. The new contract has to go to the colleague who is here, not to the one who left.
    expect((await take([his.with(2, 'HT-NEW')])).msg).toBe('success')
    expect(await all()).toEqual([...before, { staff_id: here!.staff_id, contract_no: 'HT-NEW' }])
  },
)

/**
 * What a case may do to the exported sheet before it is sent back. Changes are made in place on
 * `lines`, and each `send` writes a new sheet from their current state.
 */
interface SentSheet {
  /**
   * The title row comes first, so `lines[1]` is row 2 in the messages of the server.
   */
  lines: string[][]
  /** Her only contract. */
  hers: string[]
  /**
   * Gives -1 for a title that isn't there. `set` would then write to no cell at all and the sheet
   * would go back unchanged, so a mistyped title shows up only in the outcome.
   */
  at(title: string): number
  set(title: string, text: string): void
  /**
   * Resolves to the message of the reply, which is where the server names the row or the column
   * that it objects to.
   */
  send(): Promise<string>
  /** What a colleague does with the same contract meanwhile. */
  meanwhile(name: string, change: object): Promise<unknown>
}
/**
 * The contract that the cases below start from. Several tests have an `old` or `ended` of their
 * own that hides these.
 */
const old = { contract_no: 'HT-1', start_date: '2025-06-01', end_date: '2026-05-31' }
const ended = { ...old, contract_dimission_date: '2026-03-31' }
// Each case gives its title, the edit, the message expected from the last upload, and her
// contracts afterwards, newest first. `toMatchObject` compares the length of arrays too, so a
// contract too many or too few fails even where the fields named here fit.
it.each<[what: string, edit: (sheet: SentSheet) => unknown, reply: string, contracts: object[]]>([
  [
    'leaves what a colleague has put right',
    async ({ set, meanwhile }) => {
      // The sheet still shows 2026-05-31 as the end, as it was exported. Only the signing date
      // differs from the export, so only that is taken and the colleague's new end survives.
      await meanwhile('editContract', { end_date: '2026-06-30' })
      set('合同签订日期', '2025-05-20')
    },
    'success',
    [{ ...old, end_date: '2026-06-30', contract_signing_date: '2025-05-20' }],
  ],
  [
    'refuses what both have changed',
    async ({ set, meanwhile }) => {
      // Here both touch the same field: the contract now says 2026-06-30 and the sheet 2026-07-31.
      // Neither can win unseen, so the row is refused and the colleague's date stays.
      await meanwhile('editContract', { end_date: '2026-06-30' })
      set('合同结束日期', '2026-07-31')
    },
    '第2行：董晓燕的合同HT-1在导出后已有修改，请重新导出后再修改',
    [{ ...old, end_date: '2026-06-30' }],
  ],
  [
    'takes a renewal that was copied from the last contract and stands above it',
    ({ lines, hers, at }) => {
      // Dates as spreadsheets like to write them, with slashes and without leading zeros; 2026/6/1
      // must be stored as 2026-06-01.
      const next = { 合同编号: 'HT-2', 合同开始日期: '2026/6/1', 合同结束日期: '2027/5/31' }
      // The copy goes in at index 1 and pushes her own row to index 2. A reader that takes the
      // first matching row for the old contract would overwrite it with the renewal.
      lines.splice(1, 0, [...hers])
      for (const [title, text] of Object.entries(next)) lines[1]![at(title)] = text
    },
    'success',
    [{ contract_no: 'HT-2', start_date: '2026-06-01', end_date: '2027-05-31' }, old],
  ],
  [
    'takes a renewal that was written over the last contract',
    ({ set }) => {
      // Number and both dates change in her own row, and the new term begins the day after the old
      // one ends. That counts as another contract, and the old one stays as it was. A changed
      // number alone, in a case further down, corrects the same contract.
      const next = { 合同编号: 'HT-2', 合同开始日期: '2026/6/1', 合同结束日期: '2027/5/31' }
      for (const [title, text] of Object.entries(next)) set(title, text)
    },
    'success',
    [{ contract_no: 'HT-2', start_date: '2026-06-01', end_date: '2027-05-31' }, old],
  ],
  [
    'takes a renewal that was copied from a contract that had been ended, and puts its first day right',
    async ({ lines, hers, at, set, send }) => {
      // The end is sent first, so that the row copied next carries an end date that belongs to the
      // old contract. The renewal must not inherit it, hence the empty `contract_dimission_date`
      // expected below.
      set('合同解除日期', '2026-03-31')
      expect(await send()).toBe('success')
      const next = { 合同编号: 'HT-2', 合同开始日期: '2026-06-11', 合同结束日期: '2027-05-31' }
      lines.push([...hers])
      for (const [title, text] of Object.entries(next)) lines[2]![at(title)] = text
      expect(await send()).toBe('success')
      // The wrong first day has been stored by now. Correcting it must reach that same contract: a
      // third one would break the expected list of two.
      lines[2]![at('合同开始日期')] = '2026-06-01'
    },
    'success',
    [{ contract_no: 'HT-2', start_date: '2026-06-01', contract_dimission_date: '' }, ended],
  ],
  [
    'refuses a renewal with the number of the last contract',
    ({ lines, hers, at }) =>
      lines.push(hers.with(at('合同开始日期'), '2026-06-01').with(at('合同结束日期'), '2027-05-31')),
    '第3行：合同编号已存在',
    [old],
  ],
  [
    'refuses two new ones with the same number',
    ({ lines, hers, at }) => {
      // The copies become rows 3 and 4, and the message names the second. The first is not entered
      // either, as a refused sheet leaves just the old contract.
      for (const day of ['2026-06-01', '2027-06-01'])
        lines.push(
          hers.with(at('合同编号'), 'HT-2').with(at('合同开始日期'), day).with(at('合同结束日期'), ''),
        )
    },
    '第4行：合同编号已存在',
    [old],
  ],
  ['puts a number right', ({ set }) => set('合同编号', 'HT-2'), 'success', [{ ...old, contract_no: 'HT-2' }]],
  [
    'refuses the number of somebody else’s',
    ({ set }) => set('合同编号', 'HT-9'),
    '第2行：合同编号已存在',
    [old],
  ],
  ['ends it', ({ set }) => set('合同解除日期', '2026-03-31'), 'success', [ended]],
  [
    'takes that back',
    async ({ set, send }) => {
      // The end has to be stored by one upload before an emptied cell in the next can mean that it
      // is taken back.
      set('合同解除日期', '2026-03-31')
      expect(await send()).toBe('success')
      set('合同解除日期', '')
    },
    'success',
    [{ ...old, contract_dimission_date: '' }],
  ],
  [
    'takes no end back where its column is left out, or the sheet is older',
    async ({ lines, at, set, send, meanwhile }) => {
      // Both positions are taken while the columns are complete. The last column goes first, so
      // that the position of the other still holds when its turn comes.
      const rest = [at('合同解除日期'), lines[0]!.length - 1]
      // The contract is ended after the export, so the cell in the sheet is empty although there
      // is an end. That emptiness is no wish of the sender and must not clear the date.
      await meanwhile('batchDimissionContract', { contract_dimission_date: '2026-03-31' })
      set('合同签订日期', '2025-05-20')
      for (const line of lines) line.splice(rest[1]!, 1)
      expect(await send()).toBe('success')
      for (const line of lines) line.splice(rest[0]!, 1)
    },
    'success',
    [ended],
  ],
  ['names what it can’t change', ({ set }) => set('负责人', '萧逸辰'), '以下列不会导入：负责人', [old]],
])('%s, in a sheet of contracts that comes back', async (_, edit, reply, contracts) => {
  const opened = open()
  const { house, post } = opened
  const { personnel, real_name, all, enter, ids } = recordsOf(opened, 26)
  // Clears what the test data gave her, so that the export holds the title row and one contract,
  // as the destructuring of `lines` needs.
  await post('batchDeleteContract', { staff_contract_id: await ids() })
  const { staff_contract_id } = await enter(old)
  // A colleague's contract with a number of its own, for the case that tries to take it.
  await recordsOf(opened, 27).enter({ ...old, contract_no: 'HT-9' })
  const query = { search_value: real_name }
  const made = await personnel.get('desktop/excel.Excel/exportSignedContractData', query)
  const { key } = house.files.find((made.data as { url: string }).url)!
  const lines = await readLines({ name: '', type: '', bytes: await house.files.read(key) })
  // `hers` is the very array that stands in `lines`, not a copy: `set` therefore changes the
  // sheet, wherever her row has moved to since.
  const [titles, hers] = lines as [string[], string[]]
  const at = (title: string) => titles.indexOf(title)
  const send = async () => {
    const sheet = await writeLines('签订记录', [], lines.map((cells) => ({ cells }))) // prettier-ignore
    return (await personnel.post('desktop/excel.Excel/batchSignedContractDimission', {}, [sheet])).msg
  }
  await edit({
    ...{ lines, hers, at, send },
    set: (title, text) => void (hers[at(title)] = text),
    async meanwhile(name, change) {
      const { data } = await personnel.get(call('editContract'), { staff_contract_id })
      // The edit form is sent back whole, so its present content is fetched first and the change
      // laid over it. The other calls need just the id.
      const known = name === 'editContract' ? (data as { info: object }).info : { staff_contract_id }
      expect((await post(name, { ...known, ...change })).code).toBe(200)
    },
  })
  // The last upload is made here for each case, so an edit needs `send` itself only for the steps
  // before it.
  expect(await send()).toBe(reply)
  expect(await all()).toMatchObject(contracts)
  // The first contract must still be there under its id; deleting it and entering it again would
  // look the same in the fields above.
  expect(await ids()).toContain(staff_contract_id)
})

/** All contracts of somebody, the newest first, with what can be done about them. */
function recordsOf({ house, post }: ReturnType<typeof open>, ending: number) {
  const personnel = house.as(5)
  const { staff_id } = house.as(ending)
  const { real_name } = house.people.staff(staff_id)!
  // Searches by name, so the rows are one person's as long as nobody else in the test bears that
  // name.
  const all = async (query = {}) => {
    const { data } = await personnel.get(call('contractSignLogList'), { search_value: real_name, ...query })
    return (data as { list: { data: Row[] } }).list.data
  }
  const enter = async (given: object) => {
    const contract = { staff_id, contract_type: 101, is_expiration_reminder: 1, ...given }
    expect(await post('createContract', contract)).toMatchObject({ code: 200 })
    // The contract just entered has the highest id, but need not be first in the list, where one
    // with a later term can stand above it. `toSorted` leaves the fetched list alone.
    return (await all()).toSorted((a, b) => a.staff_contract_id - b.staff_contract_id).at(-1)!
  }
  const ids = async () => (await all()).map((one) => one.staff_contract_id)
  return { personnel, staff_id, real_name, all, enter, ids }
}

it('lets a contract go on that was ended by mistake, and asks for the end that a new type needs', async () => {
  const opened = open()
  const { house, post } = opened
  const { personnel, all } = recordsOf(opened, 26)
  const [{ staff_contract_id }] = (await all()) as [Row]
  const today = house.service.clock.today()
  await post('batchDimissionContract', { staff_contract_id, contract_dimission_date: today })
  house.to('2026-03-12')
  // Sends the form as it was read, with the change on top, so the old end date goes along each
  // time unless the server drops it.
  const edit = async (change: object) => {
    const { data } = await personnel.get(call('editContract'), { staff_contract_id })
    return post('editContract', { ...(data as { info: object }).info, ...change })
  }
  // A new remark must not revive the contract, although the form was sent as a whole. An end that
  // somebody set by hand also counts as processed.
  expect((await edit({ contract_remarks: '已电话确认' })).code).toBe(200)
  expect(await all()).toMatchObject([
    { contract_dimission_date: today, contract_status: 123, is_processed: 1 },
  ])
  // Setting the status back to 122 is what lifts the end. The clock then moves a day on, to show
  // that the passing of a day doesn't end the contract again.
  expect((await edit({ contract_status: 122 })).code).toBe(200)
  house.to('2026-03-13')
  expect(await all()).toMatchObject([{ contract_dimission_date: '', contract_status: 122 }])

  const retype = (contract_type: number) =>
    post('batchChangeContractType', { staff_contract_id, contract_type })
  // Kept for comparison, since the next two changes of type empty both fields.
  const [{ contract_period, end_date }] = (await all()) as [Row]
  for (const type of [102, 103]) expect((await retype(type)).code).toBe(200)
  expect(await all()).toMatchObject([{ contract_type: 103, contract_period: 0, end_date: '' }])
  // It was a mistake.
  expect((await retype(101)).code).toBe(200)
  // Back at a type with an end, the contract has its former period and last day again, although
  // they were shown as 0 and empty in between.
  expect(await all()).toMatchObject([{ contract_type: 101, contract_period, end_date, contract_status: 122 }])
  // The same through the edit form, which sends the emptied fields along explicitly. The former
  // term must come back here too.
  const forGood = { contract_type: 102, contract_period: 0, end_date: '' }
  await edit(forGood)
  await edit({ contract_type: 104 })
  expect(await all()).toMatchObject([{ contract_type: 104, contract_period, end_date }])
  await post('batchDeleteContract', { staff_contract_id })
  // This contract never had an end, so there is no former one to restore. The change to type 101
  // is refused and the type stays 102.
  const [other] = [await recordsOf(opened, 26).enter({ ...forGood, start_date: '2026-03-01' })]
  const fixed = { staff_contract_id: other.staff_contract_id, contract_type: 101 }
  expect((await post('batchChangeContractType', fixed)).msg).toContain('没有结束日期')
  expect(await all()).toMatchObject([{ contract_type: 102 }])
})

it('knows the last day of a contract by its term, in a form, in a sheet and where an earlier version did not', async () => {
  // A directory of its own lets a second house open the data that the first one wrote. The cleanup
  // is registered at once, so it also runs when the test fails.
  const data = mkdtempSync(join(tmpdir(), 'velqa-terms-'))
  onTestFinished(() => rmSync(data, { recursive: true, force: true }))
  const opened = open({ data })
  const { house, post } = opened
  const { personnel, staff_id, real_name, all, enter, ids } = recordsOf(opened, 26)
  await post('batchDeleteContract', { staff_contract_id: await ids() })
  const year = { contract_no: 'HT-1', contract_period: 112, start_date: '2025-04-01' }
  // No end was given: a year from 2025-04-01 is worked out as running to 2026-03-31.
  expect(await enter(year)).toMatchObject({ end_date: '2026-03-31' })
  const { data: made } = await personnel.get('desktop/excel.Excel/exportSignedContractData', {
    search_value: real_name,
  })
  const { key } = house.files.find((made as { url: string }).url)!
  const [titles, hers] = await readLines({ name: '', type: '', bytes: await house.files.read(key) })
  // Empties the last day in her row and keeps the period, so the upload has to work the day out
  // from the term.
  const cells = hers!.map((cell, at) => (titles![at] === '合同结束日期' ? '' : cell))
  const sheet = await writeLines('签订记录', [], [{ cells: titles! }, { cells }])
  // The contract is deleted first, so that the sheet enters a new one and can't lean on the end
  // that is already stored.
  await post('batchDeleteContract', { staff_contract_id: await ids() })
  expect(await personnel.post('desktop/excel.Excel/batchSignedContractDimission', {}, [sheet])).toMatchObject(
    {
      code: 200,
    },
  )
  expect(await all()).toMatchObject([{ ...year, end_date: '2026-03-31' }])
  // With neither a term nor an end there is nothing to work out, and the last day stays empty.
  expect(await recordsOf(opened, 27).enter({ start_date: '2026-03-02' })).toMatchObject({ end_date: '' })

  // Puts the stored contract into the state of older data: no last day, and the mark of the steps
  // already done set back, so that the next opening has to fill the day in.
  house.service.db
    .exec(`UPDATE contracts SET data = json_set(data, '$.end_date', '') WHERE staff_id = ${staff_id};
    UPDATE schema_steps SET seen = 6 WHERE module = 'contracts'`)
  house.close()
  const later = open({ data })
  expect(await recordsOf(later, 26).all()).toMatchObject([{ ...year, end_date: '2026-03-31' }])
  // The day after 2026-03-31. The filled-in date has to take effect too and not merely show, so
  // she counts as unsigned now.
  later.house.to('2026-04-01')
  expect(await later.unsigned({ search_value: real_name })).toMatchObject({ total: 1 })
  later.house.close()
})

it.each(['ended as of today', 'ended as of a later day', 'running out'])(
  'knows who goes on with another kind of contract from the day on which his last one ends: %s',
  async (how) => {
    const opened = open()
    const { house, post, signed, unsigned } = opened
    const { staff_id, real_name: search_value, enter, ids } = recordsOf(opened, 26)
    const [staff_contract_id] = await ids()
    const day = how === 'ended as of today' ? house.service.clock.today() : '2026-04-10'
    if (how === 'running out') {
      await post('batchDeleteContract', { staff_contract_id })
      await enter({ start_date: '2025-04-10', end_date: day })
    } else await post('batchDimissionContract', { staff_contract_id, contract_dimission_date: day })
    // The next contract begins on the very day on which the last one ends, so on that day both
    // could claim to be the current one.
    const next = await enter({ contract_type: 105, start_date: day, end_date: '2026-12-31' })
    // Looks at the shared day and at a day when the first contract is over. On both the new one
    // must be the last row of the signed list, and she must not slip among the unsigned in
    // between.
    for (const later of [day, '2026-04-11']) {
      house.to(later)
      expect((await signed({ search_value })).data.at(-1)).toMatchObject({
        staff_contract_id: next.staff_contract_id,
      })
      expect((await unsigned({ search_value })).total).toBe(0)
    }
    // The new contract is of another type than the one in `term`, yet it is enough to refuse
    // signing again.
    expect((await post('batchSignContract', { ...term, staff_id })).msg).toBe(`${search_value}已签订合同`)
  },
)

it('ends the contract of who leaves today at once', async () => {
  const opened = open()
  const { personnel, staff_id, all } = recordsOf(opened, 26)
  const day = opened.house.service.clock.today()
  const leave = { staff_id, dimission_reason: 241, expect_dimission_date: day, salary_settlement_date: day }
  await personnel.post('desktop/hr.StaffDimission/handleDimission', leave)
  // The clock isn't moved: the contract is ended within the same request and doesn't wait for the
  // next day.
  expect(await all()).toMatchObject([{ contract_dimission_date: day, contract_status: 123 }])
})

it('renews with the company in his file, for whoever minds it, and not before he came back', async () => {
  const opened = open()
  const { house, post } = opened
  const { personnel, staff_id, all, ids, enter } = recordsOf(opened, 26)
  const company = { customer_id: 1001, staff_id: 0 }
  // `moved` holds the fields that point to the added company. They go into his file, not into his
  // contract, so a renewal that merely copied the old contract would fail below.
  const moved = house.options.contractCompanies.add(company, { company_name: '云杉科技' })
  const [old] = await ids()
  // Names person 31 for his department, so the renewal has to take its minder from there.
  await post('changeWarningServer', {
    server_user_id: house.as(31).staff_id,
    depart_id: house.people.staff(staff_id)!.depart_id,
  })
  const { data } = await personnel.get('desktop/hr.Staff/info', { type: 1, staff_id })
  const { info } = data as { info: object }
  expect(
    (await personnel.post('desktop/hr.Staff/modify', { ...info, ...moved, method: 1, staff_id })).code,
  ).toBe(200)
  expect(await post('batchRenewSignContract', { ...term, staff_contract_id: old })).toMatchObject({
    code: 200,
  })
  expect((await all())[0]).toMatchObject({ ...moved, server_user_id: house.as(31).staff_id })

  await post('batchDeleteContract', { staff_contract_id: await ids() })
  // The day after this term would be 2021-01-01. The expected start is his entry date instead, so
  // the first day is never put before he joined.
  await enter({ start_date: '2019-01-01', end_date: '2020-12-31' })
  const anew = { ...term, start_date_type: 2, staff_id }
  expect(await post('batchSignContract', anew)).toMatchObject({ code: 200 })
  expect((await all())[0]).toMatchObject({ start_date: house.people.staff(staff_id)!.entry_date })
})

it('signs anew from the day after the last term, also where that contract is void since then', async () => {
  const opened = open()
  const { post } = opened
  const { staff_id, all, enter, ids } = recordsOf(opened, 26)
  await post('batchDeleteContract', { staff_contract_id: await ids() })
  const { staff_contract_id } = await enter({ start_date: '2025-03-01', end_date: '2026-02-28' })
  // Settling with `is_delete` makes the contract void, but its term still counts: it ended on
  // 2026-02-28, so the next begins on 2026-03-01.
  expect((await post('processContract', { staff_contract_id, is_delete: 1 })).code).toBe(200)
  expect((await post('batchSignContract', { ...term, start_date_type: 2, staff_id })).code).toBe(200)
  expect((await all())[0]).toMatchObject({ start_date: '2026-03-01', end_date: '2027-02-28' })
})

it('does so after one that was void in an earlier version, but not after one that somebody ended on its last day', async () => {
  const data = mkdtempSync(join(tmpdir(), 'velqa-void-'))
  onTestFinished(() => rmSync(data, { recursive: true, force: true }))
  const opened = open({ data })
  const { house, post } = opened
  // Both people get the same term, ending on 2026-03-11, and differ just in how it ends: one is
  // settled as void afterwards, the other is ended by hand on that day.
  const dates = { start_date: '2025-03-12', end_date: '2026-03-11' }
  const [done, ended] = [26, 27].map((ending) => recordsOf(opened, ending))
  for (const { ids, enter } of [done!, ended!]) {
    await post('batchDeleteContract', { staff_contract_id: await ids() })
    await enter(dates)
  }
  const end = { staff_contract_id: await ended!.ids(), contract_dimission_date: dates.end_date }
  expect((await post('batchDimissionContract', end)).code).toBe(200)
  house.to('2026-03-13')
  const [staff_contract_id] = await done!.ids()
  expect((await post('processContract', { staff_contract_id, is_delete: 1 })).code).toBe(200)
  // It wrote down the last day of the term.
  house.service.db.exec(`
    UPDATE contracts SET data = json_set(data, '$.contract_dimission_date', end_date) WHERE id = ${staff_contract_id};
    UPDATE contracts SET update_time = '2026-03-13 09:00:00';
    UPDATE schema_steps SET seen = 5 WHERE module = 'contracts'`)
  // Closed before the second house opens the same directory. The rows of the two now agree in end
  // date, last day and time of change.
  house.close()

  const later = open({ data })
  const [before, other] = [26, 27].map((ending) => recordsOf(later, ending))
  expect(await before!.all()).toMatchObject([
    { contract_dimission_date: dates.end_date, contract_status: 123 },
  ])
  const staff_id = [before!.staff_id, other!.staff_id]
  expect((await later.post('batchSignContract', { ...term, start_date_type: 2, staff_id })).code).toBe(200)
  // After the void one the next begins on the day after its term, 2026-03-12. After the one ended
  // by hand it begins on the day of that end, 2026-03-11, which also shows that the date in `term`
  // is not simply taken over.
  expect([(await before!.all())[0], (await other!.all())[0]]).toMatchObject([
    { start_date: '2026-03-12' },
    { start_date: '2026-03-11' },
  ])
  later.house.close()
})

it('waits for somebody to deal with an end where who stays has no contract after it, each kind for itself', async () => {
  const opened = open()
  const { house, post, signed } = opened
  const { staff_id, personnel, all, enter, ids } = recordsOf(opened, 26)
  const waiting = () => all({ is_processed: 0 })
  await post('batchDeleteContract', { staff_contract_id: await ids() })
  // Ended on 2026-02-28 with nothing after it, so it waits.
  const old = await enter({ start_date: '2025-03-01', end_date: '2026-02-28' })
  expect(await waiting()).toMatchObject([{ staff_contract_id: old.staff_contract_id }])
  const renewal = await enter({ start_date: '2026-03-01', end_date: '2027-02-28' })
  // The renewal alone settles the old contract; nobody had to process it.
  expect([await waiting(), await all({ is_processed: 1 })]).toMatchObject([
    [],
    [{ staff_contract_id: old.staff_contract_id }],
  ])
  // What he does beside his work hides nothing, and follows nothing.
  const beside = await enter({ contract_type: 105, start_date: '2026-02-01', end_date: '2026-09-04' })
  const both = await signed({ search_value: '董晓燕' })
  expect(new Set(both.data.map((one) => one.staff_contract_id))).toEqual(
    new Set([renewal.staff_contract_id, beside.staff_contract_id]),
  )
  // With the renewal gone the old end waits again, although the contract of the other type still
  // runs. Being processed is thus worked out from what follows and not fixed once.
  await post('batchDeleteContract', { staff_contract_id: [renewal.staff_contract_id] })
  expect(await waiting()).toMatchObject([{ staff_contract_id: old.staff_contract_id }])

  const leave = { staff_id, expect_dimission_date: '2026-03-11', salary_settlement_date: '2026-03-11' }
  await personnel.post('desktop/hr.StaffDimission/handleDimission', { ...leave, dimission_reason: 241 })
  // Nobody needs to decide about the contract of somebody who has left, and nobody can sign a new
  // one with her. Taking the leave back brings the open end back with it.
  house.to('2026-03-13')
  expect(await waiting()).toEqual([])
  expect(await post('batchSignContract', { ...term, staff_id })).toMatchObject({ code: 422 })
  await personnel.post('desktop/hr.StaffDimission/cancelDimission', { staff_id, employee_status: 53 })
  expect(await waiting()).toMatchObject([{ staff_contract_id: old.staff_contract_id }])
})

it('keeps what somebody had dealt with before that was written down for itself', async () => {
  const data = mkdtempSync(join(tmpdir(), 'velqa-contracts-'))
  onTestFinished(() => rmSync(data, { recursive: true, force: true }))
  const before = open({ data })
  const { all, staff_id } = recordsOf(before, 26)
  const [running] = (await all()) as [Row]
  const { db } = before.house.service
  // `pluck` makes the query return the bare id instead of a row. It is read before the contract is
  // settled, as the condition no longer fits afterwards.
  const expired = db
    .prepare<[], number>('SELECT id FROM contracts WHERE contract_status = 123 AND is_processed = 0')
    .pluck()
    .get()!
  await before.post('processContract', { staff_contract_id: expired, is_renew: 1 })
  // Takes away the flag that records the decision and sets the mark of the steps done back, as in
  // data from the time before the flag.
  db.exec(`UPDATE contracts SET data = json_remove(data, '$.is_settled');
    UPDATE schema_steps SET seen = 3 WHERE module = 'contracts'`)
  // Signed online, it had no term.
  db.prepare(
    `UPDATE contracts SET data = json_set(data, '$.contract_create_type', 1, '$.contract_period', 0) WHERE id = ?`,
  ).run(running.staff_contract_id)
  before.house.close()

  const after = open({ data })
  const { data: kept } = await after.house.as(5).get(call('contractSignLogList'), { is_processed: 1 })
  // The decision must have been recovered without its flag, and for this contract alone: one more
  // entry in the list would fail.
  expect(kept).toMatchObject({ list: { data: [{ staff_contract_id: expired }] } })
  // The period that was overwritten with 0 has to be back at its former value, while the running
  // contract must not count as processed.
  expect(await recordsOf(after, 26).all()).toMatchObject([
    { staff_id, contract_period: running.contract_period, is_processed: 0 },
  ])
  after.house.close()
})

it('tells who minds a contract 30 days before its end, until it is renewed or dealt with', async () => {
  const { house, post, signed } = open()
  const [minder, other] = [house.as(5), house.as(31)]
  const todos = async (person: TestPerson, content = '董晓燕') => {
    const { data } = await person.get('desktop/hr.AgencyMatters/list', { is_complete: 0, content })
    return (data as { agency_matters_list: { data: Row[] } }).agency_matters_list.data
  }
  const { staff_id } = house.as(26)
  // The reminder is due 30 days before 2026-06-10, which is 2026-05-11. On 2026-05-10 there are
  // still 31 days to go and the list must be empty.
  const days = { start_date: '2026-03-11', end_date: '2026-06-10' }
  const contract = { staff_id, contract_type: 101, is_expiration_reminder: 1, ...days }
  expect((await post('createContract', contract)).code).toBe(200)
  // Nobody wants to hear of this one.
  const silent = { ...contract, staff_id: house.as(27).staff_id, is_expiration_reminder: 0 }
  expect((await post('createContract', silent)).code).toBe(200)
  house.to('2026-05-10')
  expect(await todos(minder)).toEqual([])
  house.to('2026-05-11')
  const told = { content: '董晓燕的合同2026-06-10到期，请续签或处理', contract_staff_id: staff_id }
  // The second search is for the person whose contract has the same dates but no reminder, so its
  // empty result isn't a matter of the day.
  expect([await todos(minder), await todos(minder, '萧逸辰')]).toMatchObject([[told], []])

  // Whoever takes over the department's contracts gets it, also those of the departments below.
  const { data } = await minder.get(call('contractSignLogList'))
  const able = (data as { server_user_list: { admin_user_id: number }[] }).server_user_list
  expect(able.map((one) => one.admin_user_id)).toEqual(expect.arrayContaining([minder.staff_id]))
  // Reads `company`, which is declared on the next line. That works because the function runs
  // later; a call placed above that declaration would throw.
  const hand = (server_user_id: number) => post('changeWarningServer', { server_user_id, depart_id: company })
  const company = house.people.departments(1001)[0]!.depart_id
  // She is an employee with a contract but not among those who may mind one, so the choice is
  // refused and the to-do stays where it is.
  expect((await hand(staff_id)).msg).toBe('请先选择负责人')
  expect((await hand(other.staff_id)).code).toBe(200)
  // The open to-do moves over at once and isn't kept by both.
  expect([await todos(minder), await todos(other)]).toMatchObject([[], [told]])
  // Who leaves no longer minds anything.
  const today = house.service.clock.today()
  const leaver = { staff_id: other.staff_id, expect_dimission_date: today, dimission_reason: 241 }
  const leave = { ...leaver, salary_settlement_date: today }
  expect((await minder.post('desktop/hr.StaffDimission/handleDimission', leave)).code).toBe(200)
  expect(await todos(minder)).toMatchObject([told])

  const [old] = (await signed({ search_value: '董晓燕' })).data
  await post('batchRenewSignContract', {
    ...{ ...term, start_date_type: 2, staff_contract_id: old!.staff_contract_id },
  })
  // The renewal begins the day after the old end, and the reminder goes without anybody ticking it
  // off.
  expect(await todos(minder)).toEqual([])
})

it('tells of an end whose renewal was taken back, and of none once somebody has left', async () => {
  const { house, post } = open()
  const minder = house.as(5)
  const told = async () => {
    const { data } = await minder.get('desktop/hr.AgencyMatters/list', { is_complete: 0, content: '董晓燕' })
    return (data as { agency_matters_list: { data: Row[] } }).agency_matters_list.data.length
  }
  const { staff_id } = house.as(26)
  const contract = { staff_id, contract_type: 101, is_expiration_reminder: 1 }
  async function newest() {
    const { data } = await minder.get(call('contractSignLogList'), { search_value: '董晓燕' })
    return (data as { list: { data: Row[] } }).list.data[0]!
  }
  await post('batchDeleteContract', { staff_contract_id: [(await newest()).staff_contract_id] })
  const sign = async (start_date: string, end_date: string) => {
    const dates = { start_date, end_date }
    expect(await post('createContract', { ...contract, ...dates })).toMatchObject({ code: 200 })
    // Returns the id of the first row, which is the right one as long as the contract just signed
    // stands first in the list.
    return (await newest()).staff_contract_id
  }
  // Ends on 2026-04-01, near enough that the to-do is there as soon as it is signed. Deleting the
  // contract has to take the to-do away too.
  const mistaken = await sign('2026-03-11', '2026-04-01')
  expect(await told()).toBe(1)
  await post('batchDeleteContract', { staff_contract_id: [mistaken] })
  expect(await told()).toBe(0)
  await sign('2026-03-11', '2026-06-10')
  const renewal = await sign('2026-06-11', '2027-06-10')
  // 29 days before the end of the first contract, so a reminder would be due, but the renewal from
  // 2026-06-11 holds it back.
  house.to('2026-05-12')
  expect(await told()).toBe(0)
  // Ended before its first day, the renewal covers nothing any more, and the reminder it held back
  // appears.
  const ended = { staff_contract_id: [renewal], contract_dimission_date: '2026-05-12' }
  expect(await post('batchDimissionContract', ended)).toMatchObject({ code: 200 })
  expect(await told()).toBe(1)
  // So it stays when nobody has dealt with it by then.
  house.to('2026-06-12')
  expect(await told()).toBe(1)

  // Of two that run, only the later one was ended with him, and all was written down late.
  await sign('2026-06-01', '2026-07-01')
  const staff_contract_id = await sign('2026-06-12', '2027-06-11')
  house.to('2026-06-16')
  // Entered on 2026-06-16 for somebody whose last day was the 15th, so the clock is already past
  // the day on which he left.
  const [apply_date, dimission_time] = ['2026-06-16', '2026-06-15']
  const dates = { apply_date, dimission_time, salary_settlement_date: dimission_time }
  const leave = { staff_id, dimission_reason: 241, ...dates, expect_dimission_date: '2026-06-30' }
  await minder.post('desktop/hr.StaffDimission/handleDimission', leave)
  const contract_dimission = JSON.stringify([{ staff_contract_id, contract_dimission_date: dimission_time }])
  const left = await minder.post('desktop/hr.StaffDimission/confirmDimission', {
    ...leave,
    contract_dimission,
  })
  expect([left.code, await told()]).toEqual([200, 0])
})

it('tells somebody else of ends that nobody minds once the one who was told has left', async () => {
  const { house } = open()
  const ends = async (person: TestPerson) => {
    const { data } = await person.get('desktop/hr.AgencyMatters/list', { is_complete: 0, content: '到期' })
    return (data as { agency_matters_list: { data: Row[] } }).agency_matters_list.data.map(
      (one) => one.content,
    )
  }
  const told = await ends(house.as(5))
  // An empty list would make the final comparison pass without anything having been handed over.
  expect(told.length).toBeGreaterThan(0)
  const { staff_id } = house.as(5)
  const leave = { staff_id, expect_dimission_date: '2026-03-11', salary_settlement_date: '2026-03-11' }
  const reply = await house
    .as(1)
    .post('desktop/hr.StaffDimission/handleDimission', { ...leave, dimission_reason: 241 })
  expect(reply.code).toBe(200)
  // The same texts in the same order: nothing is lost on the way, and nothing is added.
  expect(await ends(house.as(31))).toEqual(told)
})

it('has those mind contracts again who do so no more only for a while, whoever did meanwhile', async () => {
  const { house, post } = open()
  const [owner, minder, heir, next] = [1, 5, 30, 31].map((ending) => house.as(ending))
  const done = async (path: string, form: object, who = owner!) =>
    expect(await who.post(`desktop/${path}`, form)).toMatchObject({ code: 200 })
  const ids = [minder, heir, next].map((one) => one!.staff_id)
  // Counts the open to-dos in the store, in the order minder, heir, next. Asking the store needs
  // no request from somebody who has left or has no account.
  const told = () =>
    ids.map((staff_id) => house.todos.store.all({ staff_id, customer_id: 1001 }, { is_complete: 0 }).length)
  // She was chosen for one of them, and minds all others because nobody was.
  const contract = { contract_type: 101, is_expiration_reminder: 1, start_date: '2026-03-02' }
  await post('createContract', { ...contract, staff_id: house.as(26).staff_id, end_date: '2026-03-31' })
  // Due on 2026-03-21, 30 days before its end, so it isn't among the first count and comes in
  // later while somebody else is minding.
  await post('createContract', { ...contract, staff_id: house.as(27).staff_id, end_date: '2026-04-20' })
  const [all] = told() as [number]
  expect(all).toBeGreaterThan(1)
  const { staff_id } = minder!
  const leaves = { staff_id, dimission_reason: 241, apply_date: '2026-03-11' }
  const day = { expect_dimission_date: '2026-03-11', salary_settlement_date: '2026-03-11' }
  const rights = { resign_staff_id: staff_id, manage_power_receive_staff_id: heir!.staff_id }
  const stays = () => done('hr.StaffDimission/cancelDimission', { staff_id, employee_status: 53 })

  await done('hr.StaffDimission/handleDimission', { ...leaves, ...day })
  // With no rights handed over yet, they fall to the third person. The transfer that follows moves
  // them on to the heir.
  expect(told()).toEqual([0, 0, all])
  await done('hr.Workbenches/resignTransfer', rights)
  expect(told()).toEqual([0, all, 0])
  // Taking the leave back returns them to her, even though they had passed through two other
  // hands.
  await stays()
  expect(told()).toEqual([all, 0, 0])
  // This time she leaves a day later and hands her rights over beforehand. The heir must have them
  // once that day has come.
  await done('hr.StaffDimission/handleDimission', { ...leaves, ...day, expect_dimission_date: '2026-03-12' })
  await done('hr.Workbenches/resignTransfer', rights)
  house.to('2026-03-12')
  expect(told()).toEqual([0, all, 0])
  // What is due by then is hers as well.
  house.to('2026-03-23')
  // One more than before: the end of 2026-04-20 has come due meanwhile and went to the heir.
  expect(told()).toEqual([0, all + 1, 0])
  await stays()
  expect(told()).toEqual([all + 1, 0, 0])

  // She can't read them without an account.
  const cancels = { mobile: '13800000005', code: '888888' }
  await done('staff.MyInfo/SenSmsForUnAccount', cancels, minder)
  await done('staff.MyInfo/UnAccount', cancels, minder)
  // Without an account they go to the third person again and not to the heir: the transfer made
  // for her leave no longer holds.
  expect(told()).toEqual([0, 0, all + 1])
  // Opening her account again is enough to bring them back, including the one that came due while
  // she was away.
  await done('hr.Staff/openStaff', { staff_id })
  expect(told()).toEqual([all + 1, 0, 0])
})
