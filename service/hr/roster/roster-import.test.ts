/*
 * Tries the import, the export and the departure by workbook through the calls of a client, with
 * sheets written on the spot. An import goes on after its upload is answered, so a case waits for
 * the outcome before it looks at the list or at `house.people`. Each case opens a house of its
 * own, whose calendar stands at 2026-03-11 until it is moved.
 */
import { expect, it, vi } from 'vitest'
import type { UploadedFile } from '../../frame.ts'
import { readLines, readSheet, writeLines } from '../../ground/workbooks.ts'
import { orText } from '../../input.ts'
import { planOf } from '../../long-searches.ts'
import { PROBATION, REGULAR } from '../../people/directory.ts'
import { openTestHouse } from '../../testing.ts'

/**
 * The first line holds the titles and is row 1, so the first person is row 2. The row numbers in
 * the expected reasons count this way.
 */
const book = (...lines: (string | number)[][]) =>
  writeLines('员工', [], lines.map((cells) => ({ cells }))) // prettier-ignore
function open() {
  const house = openTestHouse()
  const me = house.as(5)
  // `known` carries what is sent along with the file, such as `unread_is_known` for columns that
  // the sender knows won't be read.
  const upload = (name: string, file: UploadedFile, known: object = {}) =>
    me.post(`desktop/excel.Excel/${name}`, known, [file])
  // `url` is of use only where the query asks for an export; the cast covers both kinds of answer.
  const list = async (query: object) =>
    (await me.post('desktop/hr.Staff/list', query)).data as { url: string; list: { total: number } }
  // `waitFor` asks again as long as the check inside throws, which it does until `total` is 0. An
  // import that ends in a refusal has no such `total`, and shows as a timeout after 20 seconds.
  const outcomeFor = async (person: typeof me) => {
    let data: unknown
    await vi.waitFor(async () => {
      data = (await person.get('desktop/excel.Excel/checkImportStaffInfo')).data
      expect(data).toMatchObject({ total: 0 })
    }, 20_000)
    return data
  }
  // Gives a made file the shape of an uploaded one, so that an export can be read here or sent
  // straight back as an import.
  async function made(url: string) {
    const { key, name, type } = house.files.find(url)!
    return { name, type, bytes: await house.files.read(key) }
  }
  return { house, me, upload, list, made, outcomeFor, outcome: () => outcomeFor(me) }
}

it('takes in who can be taken in, and says of every other row why not', async () => {
  const { house, me, upload, list, outcome } = open()
  // The titles differ from those of the template on purpose: marks such as `*` or `（必填）` and other
  // usual names for a column have to be understood.
  const file = await book(
    ['姓名（必填）', '手机号', '所属部门', '岗位', '入职日期*', '转正时间', '离职时间'],
    ['叶知秋', '13900000001', '测试部', '测试工程师', '2026/3/1', '2026/6/1', '-'],
    ['陈思雨', '13800000003', '研发中心', '', '', ''],
    ['', '13900000002', '火星分部', '', '去年', ''],
    ['江晚晴', '13900000004', '测试部', '', '2019/5/6', '2019/8/6'],
    ['许知远', '13900000005', '测试部', '', '', ''],
  )
  expect(await upload('importStaffInfo', file)).toMatchObject({ code: 200 })
  // Both reasons of row 4 come together. The notes count only people who were taken in: the last
  // row alone lacks a first day as well as anything that tells its state, while rows 3 and 4 lack
  // them too but were refused.
  expect(await outcome()).toEqual({
    total: 0,
    success: 3,
    fail: 2,
    fail_list: [
      { row: 3, reason: '该手机号的员工已在花名册中' },
      { row: 4, reason: '请填写姓名；入职日期应写成2026-01-31' },
    ],
    notes: ['1人没有“入职日期”，按今天入职', '1人没有“员工状态”，按试用期'],
  })
  // Written as `2026/3/1`, and found by a search from 2026-03-01 on.
  expect((await list({ search_value: '叶知秋', entry_start_time: '2026-03-01' })).list.total).toBe(1)
  const count = async (employee_status: number) =>
    (await list({ search_value: '1390000000', employee_status })).list.total
  // The state follows from the day of becoming regular: 2026/6/1 is still to come, so probation;
  // 2019/8/6 is past, so regular. The last row has no such day and is on probation.
  expect([await count(PROBATION), await count(REGULAR)]).toEqual([2, 1])
  // What isn't a workbook is refused at the upload, not later in the outcome.
  const other = { name: 'a.xlsx', type: '', bytes: Buffer.from('no workbook') }
  expect(await upload('importStaffInfo', other)).toMatchObject({ code: 422 })
  expect(await house.as(3).post('desktop/excel.Excel/importStaffInfo', {}, [file])).toMatchObject({
    code: 422,
  })

  const { path } = (await me.get('desktop/excel.Excel/createStaffImportTemplate')).data as { path: string }
  expect(house.files.find(path)).toMatchObject({ name: '员工导入模板.xlsx' })
})

it('takes somebody in without going through all colleagues', async () => {
  const { house, upload, outcome } = open()
  const { db } = house.service
  // Notes each SQL text that is prepared during the import, so that the plans of the queries can
  // be examined afterwards.
  const prepare = vi.spyOn(db, 'prepare')
  await upload(
    'importStaffInfo',
    await book(['姓名', '手机号码', '部门'], ['叶知秋', '13900000001', '测试部']),
  )
  expect(await outcome()).toMatchObject({ success: 1 })
  // The texts are copied out before the spy is restored, because restoring it can clear its calls.
  // The set drops repeats.
  const asked = new Set(prepare.mock.calls.map(([sql]) => sql))
  prepare.mockRestore()
  const people = '(staff|s|accounts|a|employee_files)'
  // The next number is the end of its index.
  const all = new RegExp(`^(SCAN ${people}\\b|SEARCH ${people} .*(?<!_numbered) \\(customer_id=\\?\\)$)`)
  // Compared with an empty list, so that a failure shows the very queries that go through
  // everybody.
  expect([...asked].filter((sql) => planOf(db, sql).some((step) => all.test(step)))).toEqual([])
})

/**
 * The text is split at its blanks, so a piece that goes on in the next line has to end with one,
 * or two names would grow together.
 */
const USUAL =
  'code real_name name_used_before english_name depart_ame job_name post_name mobile id_card work_area work_location ' +
  'customer_contract_company_id employee_type employee_status entry_time si_ling probation_type to_formal_time ' +
  'dimission_time id_card_validity sex age birth birth_lunar marriage bred nation face native_place ' +
  'census_register_area census_register permanent_address first_working_time qq wechat_number mailbox work_phone ' +
  'work_mailbox current_address bank_card_no bank_name bank_card_deposit_bank bank_card_opening_city ' +
  'personal_social_security_account personal_provident_fund_account urgent_contact urgent_contact_number education ' +
  'school c_company_ame contract_no contract_type start_date end_date contract_period contract_signing_date ' +
  'remarks_job education_type education_full_time education_major'

it('takes the whole roster of one company into another, with those who left or are to', async () => {
  const { house, me, upload, made, outcomeFor } = open()
  // Belongs to the other company, into which the exported roster is taken.
  const owner = house.as(41)
  // Asks for the list twice: first to learn which fields of its own the company has, then for the
  // export with these behind the usual ones. The four states make sure that people who left come
  // along.
  async function exported(person: typeof me) {
    const list = async (query: object) =>
      (await person.post('desktop/hr.Staff/list', { employee_status: [52, 53, 54, 55], ...query })).data
    const { custom_search } = (await list({})) as { custom_search: { field: string }[] }
    const field = [...USUAL.split(' '), ...custom_search.map((one) => one.field)].join(',')
    const { url } = (await list({ is_export: 1, field })) as { url: string }
    return made(url)
  }
  const { staff_id } = house.as(3)
  const { data } = await me.get('desktop/hr.Staff/info', { type: 2, staff_id })
  const { info, custom: own } = data as {
    info: object
    custom: { base: { k: string | number; n: string }[] }
  }
  const answers = { 工服尺码: 'XL', 是否农历生日: '是' }
  // The cast only satisfies the type of the index. A field without an answer gets `undefined`,
  // which `JSON.stringify` leaves out.
  const custom = JSON.stringify(own.base.map((field) => ({ ...field, l: 'base', v: answers[field.n as '工服尺码'] }))) // prettier-ignore
  expect(await me.post('desktop/hr.Staff/modify', { ...info, method: 4, staff_id, custom })).toMatchObject({
    code: 200,
  })
  // One day is past and one still to come, so the first has left at once and the second is leaving
  // until 2026-05-01. The export has to carry both states.
  const days = [['王子轩', '13800000004', '2026-03-01'], ['陈思雨', '13800000003', '2026/5/1']] // prettier-ignore
  const going = await book(['姓名', '手机号码', '离职日期'], ...days)
  expect(await upload('batchExcelDimission', going)).toMatchObject({ code: 200 })

  // Exported before the other company takes anything in, so it serves both as the import and as
  // the measure for the comparison below.
  const file = await exported(me)
  expect(await owner.post('desktop/excel.Excel/importStaffInfo', {}, [file])).toMatchObject({ code: 200 })
  expect(await outcomeFor(owner)).toMatchObject({
    success: 28,
    // One of them works there already.
    fail_list: [{ reason: '该手机号的员工已在花名册中' }],
    notes: expect.arrayContaining([expect.stringMatching(/^新增了部门：.*测试部/)]),
  })
  const [titles, ...before] = await readLines(file)
  const after = await readLines(await exported(owner))
  const name = titles!.indexOf('姓名')
  // These names are left out on both sides, so that only people who came with the workbook are
  // compared.
  const there = new Set(['孙博文', '沈清秋', '江疏影'])
  const people = (lines: string[][]) => lines.filter((line) => !there.has(line[name]!)).toSorted()
  // `after` still has its row of titles, so the titles are put back in front of `before`. Both
  // sides are sorted, as the order of people may differ between the companies.
  expect(people(after)).toEqual(people([titles!, ...before]))
  expect(after.find((line) => line[name] === '陈思雨')).toEqual(
    expect.arrayContaining(['待离职', '2026-05-01', 'XL', '是']),
  )

  // The departure that was still to come has moved along with its day: on that day the new company
  // counts two who have left, not one.
  house.to('2026-05-01')
  const { total } = ((await owner.post('desktop/hr.Staff/list', { employee_status: [55] })).data as { list: { total: number } }).list // prettier-ignore
  expect(total).toBe(2)
})

it('takes nobody in again by a sheet that has been taken in before, but who came back since', async () => {
  const { house, me, upload, outcome } = open()
  const titles = ['姓名', '手机号码', '部门', '入职日期', '离职日期']
  // The first has already left again by the sheet, the second is still there. Both cases have to
  // be recognised when the sheet comes a second time.
  const [ye, jiang] = [
    ['叶知秋', '13900000001', '测试部', '2021/3/1', '2025/6/1'],
    ['江晚晴', '13900000004', '测试部', '2019/5/6', ''],
  ]
  await upload('importStaffInfo', await book(titles, ye!, jiang!))
  expect(await outcome()).toMatchObject({ success: 2 })
  // Kept for comparison, since a repeated sheet must not touch what is on record about those who
  // left.
  const before = house.people.former(1001)
  const [name, mobile, department, first] = ye!
  // The same employment with a later last day. It is refused as well, and the day on record stays
  // 2025-06-01.
  const mended = [name!, mobile!, department!, first!, '2025/6/30']
  await upload(
    'importStaffInfo',
    await book(titles, ye!, jiang!, mended, [name!, mobile!, department!, '', '']),
  )
  const reason = '该手机号的员工已在花名册中，并于2025-06-01离职'
  // All four rows fail. The last has no first day at all, so nothing in it says that he came back.
  expect(await outcome()).toMatchObject({
    success: 0,
    fail_list: [{ reason }, { reason: '该手机号的员工已在花名册中' }, { reason }, { reason }],
  })
  expect(house.people.former(1001)).toEqual(before)
  const { data } = await me.get('desktop/hr.StaffDimission/dimissionList', { search_value: name })
  expect(data).toMatchObject({ list: { total: 1 } })
  // A first day of 2026/3/1 lies after his departure on 2025-06-01, so this row is a return and is
  // taken in.
  await upload('importStaffInfo', await book(titles, [name!, mobile!, department!, '2026/3/1', '']))
  expect(await outcome()).toMatchObject({ success: 1 })
})

it('refuses rows that say one thing here and another there', async () => {
  const { me, upload, outcomeFor } = open()
  const titles = ['姓名', '手机号码', '部门', '证件号码', '性别', '员工状态', '入职日期', '离职日期', '星座']
  // `at` gives each row a mobile of its own and is one less than its row in the sheet. The hyphens
  // in the mobile are dropped in reading, as the last check of this case shows.
  const row = (id_card: string, sex: string, state: string, first: string, last: string, at: number) =>
    ['叶知秋', `139-0000-000${at}`, '新部门', id_card, sex, state, first, last, '天秤座'] // prettier-ignore
  const file = await book(
    titles,
    row('320599200001010017', '女', '', '2026-02-31', '', 1),
    row('320599200001010017', '女', '', '', '', 2),
    row('', '', '已离职', '2025年3月1日', '', 3),
    row('', '', '正式', '2025-03-01', '2025-02-01', 4),
    row('', '', '已离职', '2025-03-01', '2025/12/1', 5),
    row('', '', '正式员工', '', '', 6),
  )
  // What isn't read is told before anybody comes in.
  const told = { code: 422, msg: '以下列不会导入：星座', data: { unread: 1 } }
  // The first upload is only answered with what won't be read. The second confirms it, and the
  // column then turns up among the notes instead.
  expect(await upload('importStaffInfo', file)).toMatchObject(told)
  await upload('importStaffInfo', file, { unread_is_known: 1 })
  // Row 2 has the same mismatch of sex as row 3, whose document has an odd, that is male,
  // seventeenth digit, but it is told only of its unreadable day. Row 5 is told of both its
  // contradictions. Row 6 has a state and days that fit each other and comes in as somebody who
  // has left.
  expect(await outcomeFor(me)).toMatchObject({
    success: 1,
    fail_list: [
      { row: 2, reason: '入职日期“2026-02-31”不存在' },
      { row: 3, reason: '性别与证件号码不符' },
      { row: 4, reason: '员工状态为已离职，请填写离职日期' },
      { row: 5, reason: '员工状态为正式，却有离职日期；离职日期早于入职日期' },
      { row: 7, reason: '员工状态“正式员工”不存在，可填写：试用期、正式、待离职、已离职' },
    ],
    notes: ['以下列没有导入：星座', '新增了部门：新部门'],
  })
  const { list } = (await me.post('desktop/hr.Staff/list', { employee_status: [55] })).data as {
    list: object
  }
  expect(list).toMatchObject({ data: [{ mobile: '13900000005', dimission_time: '2025-12-01' }] })
})

it('takes in as much as a row says of places, documents and probation', async () => {
  const { upload, list, made, outcome } = open()
  const titles = ['姓名', '手机号码', '部门', '入职日期', '试用期', '员工状态', '证件类型', '证件号码', '籍贯', '户籍城市'] // prettier-ignore
  const file = await book(
    titles,
    [
      '叶知秋',
      '13900000001',
      '测试部',
      '2026-03-02',
      '三个月',
      '',
      '护照',
      'E12345678',
      '山东',
      '江苏省苏州市',
    ],
    ['许知远', '13900000002', '测试部', '2019-03-02', '三个月', '正式', '', '', '苏州', '上海市'],
    ['江晚晴', '13900000003', '测试部', '2019-03-02', '无试用期', '', '', 'E12345678', '', ''],
  )
  await upload('importStaffInfo', file)
  // Without a kind of document the number is taken for that of an identity card, which `E12345678`
  // can't be. The first row has the same number and passes as a passport.
  expect(await outcome()).toMatchObject({
    success: 2,
    fail_list: [{ row: 4, reason: '请输入正确的身份证号码；不是身份证的，请填写证件类型' }],
  })
  // Six fields give seven cells, since `id_card` is exported as the kind of document and its
  // number.
  const shown = 'real_name,id_card,native_place,census_register_area,employee_status,to_formal_time'
  const { url } = await list({ is_export: 1, field: shown, search_value: '1390000000' })
  const [, ...people] = await readLines(await made(url))
  // Places come out in full, so 苏州 has gained its province. Three months from 2026-03-02 end on
  // 2026-06-02. The second is regular by his row, so no day of becoming regular is made up for
  // him.
  expect(people.toSorted()).toEqual([
    ['叶知秋', '护照', 'E12345678', '山东省', '江苏省苏州市', '试用期', '2026-06-02'],
    ['许知远', '居民身份证', '', '江苏省苏州市', '上海市', '正式', ''],
  ])
})

it('takes people into the departments and posts that are there, however a sheet spells them', async () => {
  const { house, upload, outcome } = open()
  const { people } = house
  const { depart_id: parent_id } = people.root(1001)!
  // Puts a department right under the root, beside those that the test house has.
  const add = (depart_name: string) => people.addDepartment({ customer_id: 1001, parent_id, depart_name })
  add('测试部（苏州）')
  // The post is written with a blank between its characters in each row of `take`, and still has
  // to be found as the same one.
  const post = people.posts(1001)[0]!.post_name
  const before = people.posts(1001).length
  const take = async (...places: string[]) => {
    // The number of places is part of the mobile, so the calls with four and with three places
    // don't meet: 13900004000 and 13900003000 are the first of each.
    const rows = places.map((place, at) => ['叶知秋', `1390000${places.length}00${at}`, place, [...post].join(' ')]) // prettier-ignore
    await upload('importStaffInfo', await book(['姓名', '手机号码', '部门', '岗位'], ...rows))
    const { notes } = (await outcome()) as { notes: string[] }
    const staff = rows.map(([, mobile]) => people.everybody().find((one) => one.mobile === mobile)!)
    expect(new Set(staff.map(({ post_name }) => post_name))).toEqual(new Set([post]))
    // The departments in the order of the rows, followed by the note on new ones if there is one.
    return [...staff.map(({ depart_name }) => depart_name), ...notes.filter((one) => one.startsWith('新增'))]
  }
  const known = ['测试部', '测试部（苏州）']
  // Blanks and the width of brackets make no difference, so the first two rows find departments
  // that are there. The other two only resemble them and are made anew.
  expect(await take('测 试 部', '测试部(苏州)', '测试二部', '测试部(杭州)')).toEqual([
    ...[...known, '测试二部', '测试部(杭州)'],
    '新增了部门：测试二部、测试部(杭州)',
  ])
  // Earlier sheets have made two.
  add('测试部(苏州)')
  // Where two departments differ by their brackets alone, the exact spelling decides. The third
  // row fits neither exactly and goes to the older one; no note follows, as nothing is added.
  expect(await take('测试部（苏州）', '测试部(苏州)', '测试部 (苏州)')).toEqual([
    known[1],
    '测试部(苏州)',
    known[1],
  ])
  // The odd spelling of the post has added none in either call.
  expect(people.posts(1001)).toHaveLength(before)
})

it('reads a sheet that is headed as the roster on the screen', async () => {
  const { upload, list, outcome } = open()
  const file = await book(
    ['员工姓名', '身份证号', '手机号码', '入职时间', '员工类型', '员工状态', '部门'],
    ['叶知秋', '', '13900000001', '2026-03-01', '实习', '正式', '测试部'],
  )
  await upload('importStaffInfo', file)
  // Compared as a whole, so a note about one of these titles would fail the case.
  expect(await outcome()).toEqual({ total: 0, success: 1, fail: 0, fail_list: [] })
  const { list: found } = await list({ search_value: '叶知秋' })
  expect(found).toMatchObject({ data: [{ employee_type: '实习', entry_time: '2026-03-01' }] })
})

it('takes in who is to leave as he is until then', async () => {
  const { house, upload, outcome } = open()
  const file = await book(
    ['姓名', '手机号码', '部门', '入职日期', '试用期', '员工状态', '离职日期'],
    ['叶知秋', '13900000001', '测试部', '', '', '待离职', '2026-05-01'],
    ['江晚晴', '13900000002', '测试部', '2026-03-02', '一个月', '待离职', '2026-05-01'],
  )
  await upload('importStaffInfo', file)
  expect(await outcome()).toMatchObject({ success: 2 })
  const people = house.people.colleagues(1001).filter(({ mobile }) => mobile.startsWith('1390000000'))
  // `statusOf` gives the state that he has until his last day, here probation for both. The first
  // has no first day in the sheet and begins on the day of the import, 2026-03-11.
  expect(people.map((one) => [one.real_name, one.entry_date, house.departures.statusOf(one)])).toEqual([
    ['叶知秋', '2026-03-11', PROBATION],
    ['江晚晴', '2026-03-02', PROBATION],
  ])
})

it('has a column for what a company asks of everybody, and none for what it asks of each school', async () => {
  const { me, upload, list, outcome } = open()
  const field = { f: 'custom', k: '', t: 'input', i: '', h: 1, r: 0, p: '', m: '' }
  // The two fields differ in where they belong: `base` is there once for a person, `education`
  // once for each school, which one column of a roster can't hold.
  const custom = [{ ...field, l: 'base', n: '鞋码' }, { ...field, l: 'education', n: '班主任' }] // prettier-ignore
  await me.post('desktop/hr.StaffEmployeeConfig/edit', { custom: JSON.stringify(custom) })
  const { custom_search } = (await list({})) as object as { custom_search: { title: string }[] }
  const titles = custom_search.map(({ title }) => title)
  expect([titles.includes('鞋码'), titles.includes('班主任')]).toEqual([true, false])
  const row = ['叶知秋', '13900000001', '测试部', '42', '林老师']
  const file = await book(['姓名', '手机号码', '部门', '鞋码', '班主任'], row)
  // The form teacher's column can't be read, so the upload has to say that this is known.
  await upload('importStaffInfo', file, { unread_is_known: 1 })
  const notes = expect.arrayContaining(['以下列没有导入：班主任']) as string[]
  expect(await outcome()).toMatchObject({ success: 1, notes })
})

it('reads what a company asks under its own title, though others mean a post by it, and misses no number of a row', async () => {
  const { house, me, upload, outcome } = open()
  // The company's own field bears a title that would otherwise be read as the post.
  const field = { f: 'custom', k: '', t: 'input', i: '', h: 1, r: 0, p: '', m: '', l: 'base', n: '职位' }
  await me.post('desktop/hr.StaffEmployeeConfig/edit', { custom: JSON.stringify([field]) })
  const titles = ['序号', '姓名', '手机号码', '部门', '职位']
  // The running number in the first column is passed over without a question: `unread_is_known`
  // isn't sent here.
  await upload('importStaffInfo', await book(titles, [1, '叶知秋', '13900000001', '测试部', '班长']))
  expect(await outcome()).toMatchObject({ success: 1 })
  const { staff_account_id } = house.people.accountByMobile('13900000001')!
  // An empty post shows that 班长 went to the company's own field and wasn't taken for a post.
  expect(house.people.staffOf(staff_account_id, 1001)).toMatchObject({ post_name: '' })
})

it('writes the chosen fields of those who are listed, in their order', async () => {
  const { list, made } = open()
  const { url } = await list({ is_export: 1, field: 'mobile,real_name,education', search_value: '陈思雨' })
  // The keys are chosen for this case; the columns are found by their titles.
  const columns = {
    mobile: ['手机号码', orText()],
    name: ['姓名', orText()],
    level: ['最高学历', orText()],
  } as const
  // One row shows that the search limits the export as it does the list. The education comes as
  // its title and not as a number.
  expect((await readSheet(await made(url), columns)).rows).toEqual([
    { row: 2, mobile: '13800000003', name: '陈思雨', level: '硕士研究生' },
  ])
})

it('lets everybody of a workbook go, or nobody', async () => {
  const { house, upload, list } = open()
  const titles = ['姓名', '手机号码', '离职日期']
  const two = [['王子轩', '13800000004', '2026-03-01'], ['没有谁', '13800000099', '']] // prettier-ignore
  expect(await upload('batchExcelDimission', await book(titles, ...two))).toMatchObject({
    code: 422,
    msg: expect.stringContaining('第3行'),
  })
  // A day that nobody can read is none, and doesn't mean today.
  const unlike = await book(['姓名', '手机号码', '最后工作日'], two[0]!)
  expect((await upload('batchExcelDimission', unlike, { unread_is_known: 1 })).msg).toContain('最后工作日')
  // The first row of the refused sheet was in order, yet its person is still there.
  expect((await list({ employee_status: [55] })).list.total).toBe(0)
  // Marks and other usual names in the titles are understood here as they are in the import.
  const written = await book(['姓名*', '手机', '离职时间（必填）'], two[0]!)
  expect(await upload('batchExcelDimission', written)).toMatchObject({ code: 200 })
  expect((await list({ dimission_start_time: '2026-03-01' })).list.total).toBe(1)
  // What else a list of them says, the roster knows.
  const own = await book(
    ['序号', '姓名', '手机号码', '部门', '入职时间*', '剩余年假（天）'],
    [1, '董晓燕', '13800000026', '研发中心', '2020-03-01', 3],
  )
  // The number, the department and the first day pass unmentioned, so only the column of remaining
  // leave has to be confirmed before the same sheet goes through.
  expect((await upload('batchExcelDimission', own)).msg).toBe('以下列不会导入：剩余年假（天）')
  expect(await upload('batchExcelDimission', own, { unread_is_known: 1 })).toMatchObject({ code: 200 })
  // Who has left by a workbook can't open his own page any more.
  expect(await house.as(4).get('desktop/staff.MyInfo/GetMyinfo')).not.toMatchObject({ code: 200 })
})
