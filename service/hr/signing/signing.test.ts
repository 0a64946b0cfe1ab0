import { readFileSync } from 'node:fs'
import { expect, it, vi } from 'vitest'
import type { UploadedFile } from '../../frame.ts'
import { readLines, writeLines } from '../../ground/workbooks.ts'
import { openTestHouse } from '../../testing.ts'

/** What went to the printer; documents themselves need a browser. */
const printed = vi.hoisted(() => ({ markup: [] as string[], jam: false }))
vi.mock('../../ground/print.ts', async (original) => ({
  ...(await original<typeof import('../../ground/print.ts')>()),
  printPdf(name: string, markup: string) {
    if (printed.jam) return Promise.reject(new Error('out of paper'))
    printed.markup.push(markup)
    return Promise.resolve({ name: `${name}.pdf`, type: 'application/pdf', bytes: Buffer.from('%PDF') })
  },
}))

const SIGNATURE = `data:image/png;base64,${Buffer.from('ink').toString('base64')}`
interface Task {
  contract_sign_id: number
  contract_no: string
  real_name: string
  status: string
  sign_url: string
  [more: string]: unknown
}

function open() {
  const house = openTestHouse()
  const me = house.as(5)
  const esign = (name: string, body: object = {}) => me.post(`desktop/esign.ContractTemplate/${name}`, body)
  const ask = async <T>(name: string, query: object = {}) =>
    (await me.get(`desktop/esign.ContractTemplate/${name}`, query)).data as T
  const tasks = async (query: object = {}) =>
    ((await esign('dealSignList', query)).data as { info: { data: Task[] } }).info.data
  /** A template by its name, with what it asks for. */
  async function template(name: string) {
    type Template = { template_id: string; template_name: string; contract_type: number; local_file: string }
    const { info } = await ask<{ info: { data: Template[] } }>('getList')
    const { template_id } = info.data.find(({ template_name }) => template_name === name)!
    const known = await ask<{ contract_no: string; keys: { key: string; name: string; value: string }[] }>(
      'getFillKeys',
      { template_id },
    )
    return { template_id, ...known }
  }
  const dates = { contract_start_time: '2026-03-12', contract_end_time: '2027-03-11' }
  async function send(name: string, ending: number, more: object = {}) {
    const { keys, ...known } = await template(name)
    const values = JSON.stringify(Object.fromEntries(keys.map(({ key }) => [key, `<${key}>`])))
    const { staff_id } = house.as(ending)
    return esign('fillKeys', { doc_title: name, ...known, ...dates, staff_id, keys: values, ...more })
  }
  /** What somebody does on his phone, with the last link that he was sent. */
  async function phone(task: Task, name: string, body: object = {}) {
    const { searchParams } = new URL(task.sign_url.split(',').at(-1)!)
    return me.post(`phone/signing/${name}`, { ...Object.fromEntries(searchParams), ...body })
  }
  const archived = async (status: string) => {
    house.jobs.catchUp()
    await vi.waitFor(async () => expect((await tasks())[0]!.status).toBe(status))
  }
  return { house, me, esign, ask, tasks, template, dates, send, phone, archived }
}
const identity = { real_name: '陈思雨', code: '888888' }

it('takes a contract from the template to the signatures, after which it stands with its document', async () => {
  const { house, me, esign, tasks, dates, send, phone, archived } = open()
  expect(await send('固定期限劳动合同', 3, { contract_end_time: '2026-03-12' })).toMatchObject({
    msg: '合同开始日期不能大于截止日期',
  })
  // Held back until personnel has looked at it once more.
  const ways = { is_check: 1, initiator_auto_sign: '0', is_disable_download: 1 }
  expect(await send('固定期限劳动合同', 3, ways)).toMatchObject({ code: 200 })
  const only = async () => (await tasks())[0]!
  const { contract_sign_id, contract_no } = await only()
  expect((await phone(await only(), 'open')).msg).toContain('失效')
  expect((await esign('initiatorGoSign', { contract_no: [contract_no] })).code).toBe(422)
  await esign('sendUrl', { contract_sign_id: [contract_sign_id] })
  const { paper } = (await phone(await only(), 'open')).data as { paper: { clauses: { text: string }[] } }
  expect(paper.clauses.map(({ text }) => text).join()).toContain(
    '<company_address>，乙方的送达地址为<address>',
  )

  expect((await phone(await only(), 'sign', identity)).msg).toBe('请先签名')
  // Whoever has the link alone can't sign.
  expect((await phone(await only(), 'sign', { ...identity, sign: SIGNATURE })).msg).toContain('验证码')
  await phone(await only(), 'prove')
  expect(await phone(await only(), 'sign', { ...identity, sign: SIGNATURE })).toMatchObject({ code: 200 })
  expect(await only()).toMatchObject({ status: '2', name_same: 1, mobile_same: 1, send_url_again: '1' })
  expect((await esign('sendSignUrlAgain', { contract_sign_id })).msg).toContain('无需员工签署')

  // A document that could not be made is made again, without new signatures.
  printed.jam = true
  const error = vi.spyOn(console, 'error').mockImplementation(() => {})
  expect((await esign('initiatorGoSign', { contract_no: [contract_no] })).code).toBe(200)
  await archived('7')
  expect(error).toHaveBeenCalledOnce()
  printed.jam = false
  await esign('reSign', { contract_sign_id: [contract_sign_id] })
  await archived('4')
  expect(printed.markup.at(-1)).toContain('&lt;post&gt;')
  // He hears of the seal, also where the company keeps the document.
  expect((await phone(await only(), 'open')).data).toMatchObject({ isSealed: true, document: '' })

  const { staff_id } = house.as(3)
  const contracts = async () =>
    (
      (await me.get('desktop/hr.Staff/info', { type: 5, staff_id })).data as {
        list: Record<string, unknown>[]
      }
    ).list
  const [contract] = await contracts()
  expect(contract).toMatchObject({
    ...{ contract_no, contract_create_type: 1, contract_sign_id, num: 2 },
    ...{ start_date: dates.contract_start_time, contract_signing_date: '2026-03-11' },
  })
  expect(house.files.find(contract!.viewpdf_url as string)).toMatchObject({ type: 'application/pdf' })
  // Whoever corrects it in the employee's file can't lose what was signed.
  const corrected = { ...contract, contract_annex: '', contract_remarks: '原件存档' }
  expect(await me.post('desktop/hr.StaffContract/edit', corrected)).toMatchObject({ code: 200 })
  expect((await contracts())[0]).toMatchObject({
    contract_remarks: '原件存档',
    viewpdf_url: contract!.viewpdf_url,
    contractPeriod: { title: '一年' },
  })
  // One side alone changes nothing that both have signed, and is told so.
  const { staff_contract_id } = contract!
  const longer = { ...corrected, end_date: '2028-03-11' }
  const type = { staff_contract_id, contract_type: 102 }
  const made = await me.get('desktop/excel.Excel/exportSignedContractData', { contract_no })
  const { key } = house.files.find((made.data as { url: string }).url)!
  const [header, known] = await readLines({ name: '', type: '', bytes: await house.files.read(key) })
  const take = async (row: string[]) =>
    me.post('desktop/excel.Excel/batchSignedContractDimission', {}, [
      await writeLines('签订记录', [], [{ cells: header! }, { cells: row }]),
    ])
  for (const refused of [
    await me.post('desktop/hr.StaffContract/edit', longer),
    await me.post('desktop/hr.StaffContract/batchChangeContractType', type),
    await take(known!.map((cell) => (cell === '2027-03-11' ? '2028-03-11' : cell))),
  ])
    expect(refused).toMatchObject({ code: 422, msg: expect.stringContaining('已由双方签署') as string })
  expect((await take(known!)).code).toBe(200)
  expect((await contracts())[0]).toMatchObject({ end_date: '2027-03-11', contract_type: 101 })

  // Taken back, it ends, and nobody has to deal with that; what was signed stays on record.
  await esign('deleteContractSign', { contract_sign_id })
  expect(await tasks()).toEqual([])
  const ended = { contract_dimission_date: '2026-03-11', is_settled: 1 }
  expect((await contracts())[0]).toMatchObject({ contract_no, ...ended })
  expect(await house.as(3).post('desktop/esign.ContractTemplate/dealSignList')).toMatchObject({ code: 422 })
})

it('lets the employee fill in his part first and correct it, and only him sign, in time', async () => {
  const { house, esign, tasks, send, phone } = open()
  await send('实习协议', 3)
  const only = async () => (await tasks())[0]!
  expect(await only()).toMatchObject({ can_view: '0', sign_url: expect.stringContaining(',') as string })
  const sign = (who: object = identity) => phone(only_, 'sign', { ...identity, ...who, sign: SIGNATURE })
  let only_ = await only()
  for (const refused of [await sign(), await phone(only_, 'prove')])
    expect(refused.msg).toBe('请先填写合同内容')
  expect((await phone(only_, 'fill', { answers: { school: '同济大学' } })).msg).toBe('请填写紧急联系人及电话')
  const fill = (school: string) =>
    phone(only_, 'fill', { answers: { school, contact: '陈父 13900000000', post: '总经理' } })
  await fill('同济大学')
  expect(await only()).toMatchObject({ status: '8', can_view: '1' })
  await fill('复旦大学')
  const { asked, mobile, paper } = (await phone(only_, 'open')).data as Record<string, unknown>
  expect([asked, mobile]).toMatchObject([[{ value: '复旦大学' }, {}], '138****0003'])
  expect(JSON.stringify(paper)).toContain('复旦大学')

  // Personnel can take along what can be read, also before it is signed.
  const { contract_no } = only_
  expect((await esign('batchDownloadContract', { contract_no: [contract_no] })).code).toBe(200)
  expect(printed.markup.at(-1)).toContain('复旦大学')

  // Whoever has mistyped something is told, and the contract goes on.
  await phone(only_, 'prove')
  expect((await sign({ real_name: ' ' })).msg).toBe('请填写姓名')
  expect((await sign({ real_name: '陈思语' })).msg).toContain('不一致')
  expect((await sign({ code: '123456' })).msg).toBe('验证码错误')
  expect(await only()).toMatchObject({ status: '8', name_same: 0, mobile_same: 0 })

  await esign('reSign', { contract_sign_id: [only_.contract_sign_id] })
  // The old link leads nowhere.
  expect((await phone(only_, 'open')).code).toBe(422)
  only_ = await only()
  house.to('2026-03-27')
  expect(await only()).toMatchObject({ status: '5', reason: expect.stringContaining('截止') as string })
  expect((await sign()).msg).toBe('该合同已不能签署：员工未在截止时间前签署')
})

it('lets nobody sign who has left, until he is back, and takes what stands in his fields when he signs', async () => {
  const { house, esign, tasks, send, phone } = open()
  const only = async (query: object = {}) => (await tasks(query))[0]!
  await send('实习协议', 3)
  const contact = '陈父 13900000000'
  await phone(await only(), 'fill', { answers: { school: '同济大学', contact } })
  await phone(await only(), 'prove')
  const sign = async (school: string) =>
    phone(await only(), 'sign', { ...identity, sign: SIGNATURE, answers: { school, contact } })

  const { staff_id } = house.as(3)
  const { staff_status } = house.people.staff(staff_id)!
  house.people.leave(staff_id)
  const ended = '该合同已不能签署：员工已离职'
  expect((await phone(await only(), 'open')).data).toMatchObject({ ended, maySign: false, asked: [] })
  expect((await sign('复旦大学')).msg).toBe(ended)
  expect(await only({ sign_status: '5' })).toMatchObject({ status: '5', send_url_again: '1' })
  expect(await tasks({ sign_status: '8' })).toEqual([])
  const { contract_sign_id } = await only()
  for (const name of ['sendSignUrlAgain', 'reSign'])
    expect((await esign(name, { contract_sign_id: [contract_sign_id] })).msg).toContain('已离职')

  house.people.changeStaff(staff_id, { staff_status })
  expect((await sign(' ')).msg).toBe('请填写就读学校')
  expect(await sign('复旦大学')).toMatchObject({ code: 200 })
  const { paper } = (await phone(await only(), 'open')).data as { paper: object }
  expect(JSON.stringify(paper)).toContain('复旦大学')

  // Who begins anew signs nothing that was meant for his former time.
  const other = house.people.staff(house.as(4).staff_id)!
  await send('固定期限劳动合同', 4)
  house.people.leave(other.staff_id)
  house.people.join(other.staff_account_id, 1001, '2026-03-11')
  expect((await phone(await only(), 'open')).data).toMatchObject({ ended, maySign: false })
})

it.each([
  ['that the company gave her', '13900000031', '13800000003'],
  ['with which she signs in', '13800000003', '13900000032'],
])('shows nobody what was sent to a colleague who had his number before, one %s', async (_, given, hers) => {
  const { house, me, send } = open()
  const [her, him] = [house.as(3).staff_id, house.as(4).staff_id]
  const give = async (staff_id: number, mobile: string) => {
    const { data } = await me.get('desktop/hr.Staff/edit', { staff_id })
    const { info } = data as { info: object }
    return (await me.post('desktop/hr.Staff/edit', { ...info, id_card_type: 4, staff_id, mobile })).msg
  }
  /** The titles of the contracts that somebody finds with a number. */
  async function found(mobile: string) {
    house.service.clock.set(house.service.clock.now() + 61_000)
    await me.post('phone/signing/code', { mobile })
    const { data } = await me.post('phone/signing/messages', { mobile, code: '888888' })
    return (data as { text: string }[]).map(({ text }) => /《(.+)》/.exec(text)![1])
  }
  await send('固定期限劳动合同', 3, { doc_title: '她的合同' })
  expect(await give(her, given)).toBe('success')
  expect(await found(given)).toEqual(['她的合同'])
  house.people.leave(her)
  expect(await found(given)).toEqual(['她的合同'])

  expect(await give(him, given)).toBe('success')
  await send('固定期限劳动合同', 4, { doc_title: '他的合同' })
  expect(await found(given)).toEqual(['他的合同'])
  const back = async () =>
    (await me.post('desktop/hr.StaffDimission/cancelDimission', { staff_id: her, employee_status: 53 })).msg
  if (given === '13800000003') {
    expect(await back()).toBe(`陈思雨的手机号${given}已由其他员工使用，请先在花名册中更换其手机号`)
    expect(await give(her, hers)).toBe('success')
  }
  expect(await found(hers)).toEqual(['她的合同'])
  expect(await back()).toBe('success')
  await send('固定期限劳动合同', 3, { doc_title: '她的新合同' })
  expect(await found(hers)).toEqual(['她的新合同', '她的合同'])
  expect(await found(given)).toEqual(['他的合同'])
})

it('keeps what he has read and signed, whatever changes before the company seals it', async () => {
  const { house, me, esign, tasks, send, phone, archived } = open()
  const only = async () => (await tasks())[0]!
  await send('实习协议', 3, { initiator_auto_sign: '0' })
  const answers = { school: '同济大学', contact: '陈父 13900000000' }
  await phone(await only(), 'fill', { answers })
  await phone(await only(), 'prove')
  expect((await phone(await only(), 'sign', { ...identity, sign: SIGNATURE })).code).toBe(200)
  const read = async () => ((await phone(await only(), 'open')).data as { paper: object }).paper
  const signed = await read()
  expect(JSON.stringify(signed)).toContain('陈思雨')

  // Nothing ends on the last day for signing, which has passed.
  house.to('2026-03-27')
  expect(await only()).toMatchObject({ status: '2' })
  const { staff_id } = house.as(3)
  house.people.changeAccount(house.as(3).staff_account_id, { real_name: '陈思语', mobile: '13800000093' })
  const company = house.options.contractCompanies.all({ customer_id: 1001, staff_id: 0 })[0]!
  house.options.contractCompanies.change(
    { customer_id: 1001, staff_id: 0 },
    { ...company, company_name: '云杉科技' },
  )
  expect(await read()).toEqual(signed)
  expect(await only()).toMatchObject({ real_name: '陈思语', name_same: 1, mobile_same: 1 })

  // He has left since: the contract stands as it was signed, and ended with him.
  house.people.leave(staff_id)
  const { contract_no } = await only()
  expect((await esign('initiatorGoSign', { contract_no: [contract_no] })).code).toBe(200)
  await archived('4')
  const paper = printed.markup.at(-1)!
  expect(paper).toContain('<td>陈思雨</td>')
  expect(paper).not.toMatch(/陈思语|13800000093|云杉科技/)
  const { data } = await me.get('desktop/hr.Staff/info', { type: 5, staff_id })
  const [contract] = (data as { list: object[] }).list
  expect(contract).toMatchObject({ contract_no, contract_dimission_date: '2026-03-27' })

  // It turns out that he never left.
  await me.post('desktop/hr.StaffDimission/cancelDimission', { staff_id, employee_status: 53 })
  const after = await me.get('desktop/hr.Staff/info', { type: 5, staff_id })
  expect((after.data as { list: object[] }).list[0]).toMatchObject({ contract_dimission_date: '' })
})

it('fills in what the file knows, for one and in the sheet for many, and remembers where the company is', async () => {
  const { house, me, ask, esign, template, dates } = open()
  const { template_id, keys: usual } = await template('固定期限劳动合同')
  const chen = house.as(3)
  const keysOf = async (staff_id: number) =>
    (await ask<{ keys: typeof usual }>('getFillKeys', { template_id, staff_id })).keys
  const valuesOf = (keys: typeof usual) => keys.map(({ value }) => value)
  const { info } = (await me.get('desktop/hr.Staff/info', { type: 1, staff_id: chen.staff_id })).data as {
    info: { current_address: string }
  }
  const known = [
    house.people.staff(chen.staff_id)!.post_name,
    '江苏省苏州市吴中区松涛大厦',
    expect.stringMatching(/^\d+\.\d\d$/) as string,
    '',
    info.current_address,
  ]
  expect(valuesOf(await keysOf(chen.staff_id))).toEqual(known)

  // Many go out within a second, each with a number of its own.
  const numbers = new Set<string>()
  for (let at = 0; at < 300; at++)
    numbers.add((await ask<{ contract_no: string }>('getFillKeys', { template_id })).contract_no)
  expect(numbers.size).toBe(300)

  const sheet = async (keys: object[]) => {
    const staff_ids = [chen.staff_id]
    const { data } = await me.post('desktop/excel.Excel/exportEsignUploadTemplate', {
      ...{ keys, staff_ids, template_id },
    })
    const made = house.files.find((data as { url: string }).url)!
    const bytes = readFileSync(`${house.files.folder}/${house.files.nameOnDisk(made.key)}`)
    return (await readLines({ ...made, bytes }))[1]!.slice(2, -1)
  }
  expect(await sheet(usual)).toEqual(known)
  const typed = usual.map((one) => (one.key === 'pay' ? { ...one, value: '9000' } : one))
  expect((await sheet(typed))[2]).toBe('9000')

  // What holds on the contract's first day, not today.
  const { people, standings } = house
  const staff = people.staff(chen.staff_id)!
  const post = people.posts(1001).find(({ post_id }) => post_id !== staff.post_id)!
  const { post_id } = post
  standings.write(staff, { from: '2026-04-01', change: { post_id }, cause: 1 }, { post_id: staff.post_id })
  const pay = {
    ...{ staff_id: chen.staff_id, pay_confirm_template_id: 1, change_salary_reason: 151 },
    ...{ change_salary_date: '2026-04-01', probation_item: '[]', approval_status: 0 },
    regular_item: JSON.stringify([{ field_id: 1, salary: 20_000 }]),
  }
  const { data: offered } = await me.post('desktop/approval.StaffApproval/GetStaffChangeSalaryInfo', pay)
  const { info: paid } = offered as { info: { pay_confirm_template_id: number } }
  const raised = await me.post('desktop/hr.StaffChangeSalary/handleChangeSalary', { ...pay, ...paid })
  expect(raised).toMatchObject({ code: 200 })
  const from = async (contract_start_time: string) =>
    valuesOf(
      (
        await ask<{ keys: typeof usual }>('getFillKeys', {
          ...{ template_id, contract_start_time, staff_id: chen.staff_id },
        })
      ).keys,
    )
  expect(await from('2026-03-31')).toEqual(known)
  const [then, , earned] = await from('2026-04-01')
  expect(then).toBe(post.post_name)
  expect(Number(earned)).toBeGreaterThan(20_000)

  const keys = JSON.stringify({ company_address: '南京路1号' })
  const contract = { template_id, contract_no: 'HT1', doc_title: '劳动合同', ...dates, keys }
  expect(await esign('fillKeys', { ...contract, staff_id: chen.staff_id })).toMatchObject({ code: 200 })
  expect(valuesOf(await keysOf(house.as(4).staff_id))[3]).toBe('南京路1号')

  // Whoever is about to send him another hears of this one, and whose number is missing.
  const staff_id = [chen.staff_id, house.as(4).staff_id]
  house.service.db
    .prepare("UPDATE employee_files SET data = json_set(data, '$.id_card', '') WHERE staff_id = ?")
    .run(house.as(4).staff_id)
  expect((await esign('checkRecipients', { staff_id })).data).toMatchObject([
    { began: '2026-03-11', has_id_card: 1 },
    { began: '', has_id_card: 0 },
  ])
})

it('sends a template to everybody in a sheet, and logs who could not get it and why', async () => {
  const { house, me, esign, tasks, template, dates } = open()
  const { template_id, keys } = await template('固定期限劳动合同')
  const staff_ids = [3, 4].map((ending) => house.as(ending).staff_id)
  const { data } = await me.post('desktop/excel.Excel/exportEsignUploadTemplate', {
    ...{ keys, staff_ids, doc_title: '劳动合同' },
  })
  const made = house.files.find((data as { url: string }).url)!
  const bytes = readFileSync(`${house.files.folder}/${house.files.nameOnDisk(made.key)}`)
  const [titles, first, second] = await readLines({ ...made, bytes })
  // People also fill in sheets of their own, without a number of the system's.
  const header = titles!.slice(0, -1)
  expect(header.slice(-2)).toEqual(['甲方送达地址（公司）', '乙方送达地址（员工）'])
  expect(first!.slice(0, 2)).toEqual(['陈思雨', '13800000003'])

  const fill = (line: string[], post: string) => [
    ...line.slice(0, 2),
    post,
    '上海市',
    '9000',
    '南京路1号',
    '延安路2号',
  ]
  const check = async (lines: string[][], more: object = {}) => {
    const file: UploadedFile = await writeLines('模板', [], lines.map((cells) => ({ cells }))) // prettier-ignore
    return me.post('desktop/excel.Excel/checkEsignStaffMobile', { confirm_add: 0, ...more }, [file])
  }
  const lines = [
    header,
    fill(first!, '工程师'),
    fill(['某某', '13800000004'], '设计师'),
    fill(['白露', '13911113333'], '设计师'),
  ]
  expect((await check([['姓名', '电话'], ['白露', '1']])).msg).toContain('不符') // prettier-ignore
  expect(await check(lines)).toMatchObject({
    code: 422,
    data: { unknown: 1 },
    msg: expect.stringContaining('白露') as string,
  })
  const left = await check(lines, { confirm_add: 2 })
  const unlike = expect.stringContaining('不一致') as string
  const unknown = '花名册中没有该手机号的员工'
  expect(left.data).toMatchObject({
    ...{ sign_num: 1, header, list: lines.slice(1) },
    reasons: ['', unlike, unknown],
  })
  // What is promised is what goes out: nobody gets two.
  const twice = await check([header, lines[1]!, lines[1]!])
  expect(twice.data).toMatchObject({ sign_num: 1, reasons: ['', '表格中已有该员工'] })
  const { fill_data } = (await check(lines, { confirm_add: 1 })).data as { fill_data: object[] }
  expect(second).toBeDefined()

  const send = (fill_data: unknown) =>
    esign('mutilFillKeys', { template_id, doc_title: '劳动合同', fill_data, ...dates })
  expect(await send(fill_data)).toMatchObject({
    code: 200,
    msg: expect.stringContaining('已发起2份') as string,
  })
  expect((await tasks({ doc_title: '劳动' })).map(({ real_name }) => real_name)).toEqual(['白露', '陈思雨'])
  const log = async () =>
    (
      (await esign('sendLogList', { create_time_end: '2026-03-11' })).data as {
        info: { data: { send_log_id: number }[] }
      }
    ).info.data
  const [{ send_log_id } = { send_log_id: 0 }] = await log()
  expect(await log()).toMatchObject([{ total_num: 3, success_num: 2, error_num: 1, real_name: '赵雅婷' }])
  expect((await esign('errorLogList', { send_log_id })).data).toMatchObject({
    info: { data: [{ real_name: '某某', error_message: expect.stringContaining('不一致') as string }] },
  })
  await esign('sendLogStatus', { send_log_id, remark: '已电话核实' })
  expect(await log()).toMatchObject([{ status: 1, remark: '已电话核实' }])
  // Nobody at all: a failure, of which the log tells as well.
  expect(await send(fill_data.slice(1, 2))).toMatchObject({ code: 422 })
  expect(await log()).toHaveLength(2)
})

it('sends what stands under each title to whom the row was made for, whatever has changed since', async () => {
  const { house, me, esign, template, dates } = open()
  const { template_id, keys } = await template('固定期限劳动合同')
  const staff_ids = [3, 4, 26].map((ending) => house.as(ending).staff_id)
  house.people.changeStaff(staff_ids[1]!, { company_mobile: '13911114444' })
  const { data } = await me.post('desktop/excel.Excel/exportEsignUploadTemplate', { keys, staff_ids })
  const made = house.files.find((data as { url: string }).url)!
  const bytes = readFileSync(`${house.files.folder}/${house.files.nameOnDisk(made.key)}`)
  const lines = await readLines({ ...made, bytes })

  // She has another number by now, he has left and passed his on, one comes back, and somebody is still to come.
  house.people.changeStaff(staff_ids[0]!, { company_mobile: '13911112222' })
  house.people.leave(staff_ids[1]!)
  const offer = { real_name: '江晚晴', mobile: '13911113333', expect_entry_date: '2026-04-01', sex: 2 }
  const { depart_id } = house.people.staff(me.staff_id)!
  house.people.leave(staff_ids[2]!)
  house.to('2026-03-12')
  const back = { ...offer, real_name: '董晓燕', mobile: '13800000026' }
  for (const one of [offer, back, { ...offer, real_name: '李娜', mobile: '13911114444' }])
    expect(await me.post('desktop/hr.StaffEmployee/add', { ...one, depart_id })).toMatchObject({ code: 200 })
  const newcomer = lines[2]!.map((cell, at) => [offer.real_name, offer.mobile][at] ?? cell)

  // The pay stands before the post, and the names come last.
  lines[0]![0] += '*'
  lines[0]![2] += '（必填）'
  const moved = [...lines, newcomer].map(([name, mobile, post, place, pay, ...rest]) => [pay, place, post, ...rest, mobile, name]) // prettier-ignore
  const file = await writeLines('模板', [], moved.map((cells) => ({ cells }))) // prettier-ignore
  const check = (confirm_add: number) =>
    me.post('desktop/excel.Excel/checkEsignStaffMobile', { confirm_add, keys: keys.map(({ key }) => key).join() }, [file]) // prettier-ignore
  expect(await check(0)).toMatchObject({
    code: 422,
    data: { unknown: 2 },
    msg: expect.stringMatching(/^董晓燕、江晚晴不在/),
  })
  const read = (await check(1)).data as { fill_data: object[]; reasons: string[]; header: string[] }
  expect(read.reasons).toEqual(['', '该员工已离职', '', ''])
  // What is still empty is looked for behind the names.
  expect(read.header.slice(0, 3)).toEqual(['姓名*', '手机号', keys[2]!.name])
  for (const mobile of [offer.mobile, '13800000026'])
    expect(house.people.staffOf(house.people.accountByMobile(mobile)!.staff_account_id, 1001)).toMatchObject({
      entry_date: '2026-04-01',
    })
  const { fill_data } = read
  await esign('mutilFillKeys', { template_id, doc_title: '劳动合同', fill_data, ...dates })
  const sent = house.service.db.prepare(
    "SELECT data ->> 'staff_id' AS staff_id, data ->> '$.values.post' AS post, data ->> '$.values.pay' AS pay FROM signing_tasks",
  )
  expect(sent.all()).toMatchObject([{ staff_id: staff_ids[0], post: lines[1]![2], pay: lines[1]![4] }, { staff_id: staff_ids[2] }, { pay: lines[2]![4] }]) // prettier-ignore
})

it('sends to whom a number was put right, also where both have the same name, and what stands where a blank was', async () => {
  const { house, me, esign, template, dates } = open()
  const { template_id, keys } = await template('固定期限劳动合同')
  const [one, other] = [3, 4].map((ending) => house.as(ending).staff_id)
  const { data } = await me.get('desktop/hr.Staff/edit', { staff_id: other })
  const same = { ...(data as { info: object }).info, id_card_type: 4, real_name: '陈思雨' }
  expect(await me.post('desktop/hr.Staff/edit', same)).toMatchObject({ code: 200 })
  const titles = ['姓名', '手机号', ...keys.map(({ name }) => name), '系统编号（请勿修改）'].with(2, '职务')
  const line = ['陈思雨', '13800000004', ...keys.map(({ key }) => `<${key}>`), String(one)]
  const file = await writeLines('模板', [], [titles, line].map((cells) => ({ cells }))) // prettier-ignore
  const read = (await me.post('desktop/excel.Excel/checkEsignStaffMobile', { confirm_add: 0 }, [file])).data
  const { fill_data } = read as { fill_data: object[] }
  await esign('mutilFillKeys', { template_id, doc_title: '劳动合同', fill_data, ...dates })
  const sent = house.service.db.prepare("SELECT data ->> 'staff_id' AS staff_id, data ->> '$.values.post' AS post FROM signing_tasks ORDER BY rowid DESC LIMIT 1") // prettier-ignore
  expect(sent.get()).toEqual({ staff_id: other, post: '<post>' })
})
