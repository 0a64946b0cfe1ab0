/*
 * Takes staff registration from the first SMS code to the finished staff file, once as the
 * candidate on the phone routes and once as personnel on the desktop routes. Tests start with
 * open(), which builds a fresh house, so records and clock do not carry over between them. By
 * invitation the path runs code, messages, open, send: the address from messages carries
 * parameters that the later calls must repeat. By poster the parameters come from getQrcodeUrl
 * instead, and no code is asked for. Effects are then read back through info, the staff routes or
 * the notices.
 */
import { expect, it } from 'vitest'
import type { Reply } from '../../reply.ts'
import { openTestHouse } from '../../testing.ts'

const call = (name: string) => `desktop/hr.StaffEmployee/${name}`
const config = 'desktop/hr.StaffEmployeeConfig/edit'
/**
 * The field name tells the server what an upload is: 'sign' is the signature, while 'diploma' and
 * 'id_photo' end up under those names in staffAnnex.
 */
const picture = (field: string) => ({
  field,
  name: `${field}.png`,
  type: 'image/png',
  bytes: Buffer.from('x'),
})

function open() {
  const house = openTestHouse()
  const me = house.as(5)
  // The type argument is the test's own claim about the reply. Nothing checks it at run time, so a
  // changed reply shows up in the expectations and not here.
  const dataOf = <T>({ data }: Reply) => data as T
  type Config = { config: Record<string, { f: string; n: string; h: number; r: number; k?: number }[]> }
  type Info = Record<'staffEducation' | 'staffWork', { id: number }[]> & {
    custom: string
    nation: number
    staff_employee_id: number
    depart_id: number
    expect_entry_date: string
    registerStatus: { title: string }
  }
  // Leaving files out, or passing undefined, sends a signature by default. An explicit empty array
  // sends none, which is how the missing signature is tested.
  const phone = (name: string, input: object, files = [picture('sign')]) =>
    me.post(`phone/entry.Registration/${name}`, input, files)
  const rows = async () =>
    dataOf<{
      list: { data: { staff_employee_id: number; real_name: string; registerStatus: { title: string } }[] }
    }>(await me.get(call('list'), { limit: 100 })).list.data
  // Looks the person up by name in the one page that rows() fetches and takes the first match, so
  // names used in a test must be unique there. An unknown name throws at the destructuring, in
  // spite of the exclamation mark.
  const info = async (name: string) => {
    const { staff_employee_id } = (await rows()).find((one) => one.real_name === name)!
    return dataOf<Info>(await me.get(call('info'), { staff_employee_id }))
  }
  return {
    house,
    me,
    dataOf,
    phone,
    rows,
    info,
    config: async () => dataOf<Config>(await me.get(config)).config,
  }
}
/**
 * A set of answers that send accepts as it stands. Tests vary it by spreading, and the spread is
 * shallow: giving base or contact replaces that entire part, so whoever changes one field must
 * spread whole.base or whole.contact again. The name and mobile belong to a candidate whom the
 * test house already expects.
 */
const whole = {
  base: {
    real_name: '顾清扬',
    id_card_type: 4,
    id_card: 'E1',
    native_city_ids: [330000, 330100],
    is_long: '1',
    birth_lunar: '1',
    custom_1: '不问',
  },
  contact: { mobile: '13700000002', urgent_contact: '顾平', urgent_contact_number: '13700000090' },
  education: [{ school: '东湖大学', education: 405, start_date: '2015-09-01' }],
}

it('lets who was invited register with his own address, as often as he likes until it is confirmed', async () => {
  const { house, me, dataOf, phone, info } = open()
  const mobile = '13700000002'
  // A code has to be requested before messages can be read. The wrong code below does not use it
  // up, since the right one is still accepted afterwards.
  await phone('code', { mobile })
  expect((await phone('messages', { mobile, code: '1' })).msg).toBe('验证码错误')
  const [invitation] = dataOf<{ address: string }[]>(await phone('messages', { mobile, code: '888888' }))
  // The query parameters of the address, the key among them, are what identifies the registration.
  // They are spread into later calls in place of a login.
  const where = Object.fromEntries(new URL(invitation!.address).searchParams)
  expect(dataOf(await phone('open', where))).toMatchObject({
    department: '测试部',
    answers: { base: { real_name: '顾清扬' }, education: [] },
  })

  // When files is undefined the default of phone applies, so these sends are signed unless a test
  // says otherwise.
  const send = (answers: object, files?: ReturnType<typeof picture>[]) =>
    phone('send', { ...where, answers }, files)
  // Each refusal says which field it is about.
  const refusals: [object, string, object][] = [
    [{ contact: { mobile } }, '请填写紧急联系人', { part: 'contact', line: 0, field: 'urgent_contact' }],
    [{ education: [{ school: '东湖大学' }, { major: '法学' }] }, '请填写毕业院校', { part: 'education', line: 1, field: 'school' }], // prettier-ignore
    [{ work: [{ work_unit: '远山商贸', start_date: '2021-02-01', end_date: '2020-02-01' }] }, '结束时间不能早于开始时间', { field: 'end_date' }], // prettier-ignore
    [{ base: { ...whole.base, id_card_type: 1, id_card: '12' } }, '请输入正确的身份证号码', { field: 'id_card' }], // prettier-ignore
    [{ base: { ...whole.base, birth: '2031-01-01' } }, '生日不能晚于今天', { field: 'birth' }],
    [
      { base: { ...whole.base, native_city_ids: [330000] } },
      '请选择完整的籍贯',
      { field: 'native_city_ids' },
    ],
    [{ contact: { ...whole.contact, mobile: '123' } }, '请输入正确的手机号', { field: 'mobile' }],
  ]
  for (const [answers, msg, data] of refusals)
    expect(await send({ ...whole, ...answers })).toMatchObject({ code: 422, msg, data })
  expect(await send(whole, [])).toMatchObject({ msg: '请签名', data: { field: 'sign' } })
  // check looks at single fields while they are being filled in. The empty id_card yields no fault
  // here, and toEqual makes sure that birth is the sole one reported.
  expect(dataOf(await phone('check', { told: { birth: '2031-01-01', id_card: '' } }))).toEqual({
    birth: '生日不能晚于今天',
  })
  await send(whole)
  // The same link is used a second time, now with a diploma beside the signature. The school goes
  // along again and must not be entered twice.
  await send(whole, [picture('sign'), picture('diploma')])
  // What personnel puts right while the page is open stays.
  const { answers: began } = dataOf<{ answers: Record<string, object> }>(await phone('open', where))
  // Method 5 saves the contact part, which insists on a mobile number, so the known record is sent
  // along with the new qq. The answers in began still hold the old qq, yet 10002 has to survive
  // the send that follows.
  await me.post(call('modify'), { ...(await info('顾清扬')), method: '5', qq: '10002' })
  const contact = { ...began.contact, wechat_number: 'gu' }
  await phone('send', { ...where, began, answers: { ...began, contact } })
  expect(await info('顾清扬')).toMatchObject({ qq: '10002', wechat_number: 'gu' })

  const { staff_employee_id, ...told } = await info('顾清扬')
  // The codes 330000 and 330100 come back with the name of the city. No census place was told, so
  // its name is empty, and id_photo is empty because just a diploma was uploaded.
  expect(told).toMatchObject({
    registerStatus: { title: '已登记' },
    id_card_type_name: '护照',
    native_city_cn: '杭州市',
    census_register_city_cn: '',
    sign_date: '2026-03-11',
    staffEducation: [{ school: '东湖大学' }],
    staffAnnex: { diploma: expect.stringContaining('/storage/documents/'), id_photo: '' },
  })
  expect(told).not.toHaveProperty('secret')
  // Three successful sends carried the same school, and one line is left.
  expect(told.staffEducation).toHaveLength(1)

  await me.post(call('batchInduction'), { staff_employee_id: [staff_employee_id] })
  // Thirty days in milliseconds. Moving the clock does not suffice: catchUp runs the jobs that
  // have fallen due, and the staff record is looked up after that.
  house.service.clock.advance(30 * 86_400_000)
  house.jobs.catchUp()
  const { staff_id } = house.people.everybody().find(({ real_name }) => real_name === '顾清扬')!
  const papers = await me.get('desktop/hr.Staff/info', { type: 6, staff_id })
  // The diploma uploaded during registration has to arrive among the papers of the staff file.
  expect(papers.data).toMatchObject({ info: { diploma: expect.stringContaining('/storage/documents/') } })
  expect((await phone('open', where)).msg).toContain('已确认')
  // The key is judged apart from the state of the registration: with a wrong or empty key the
  // reply says that the link is invalid, and not that the registration is confirmed.
  expect((await phone('open', { ...where, key: 'x' })).msg).toBe('该链接已失效，请联系人事部门')
  expect((await phone('open', { ...where, key: '' })).msg).toBe('该链接已失效，请联系人事部门')
})

it('takes away only what he was shown, and tells of nothing twice', async () => {
  const { me, dataOf, phone, info } = open()
  const mobile = '13700000002'
  await phone('code', { mobile })
  const [invitation] = dataOf<{ address: string }[]>(await phone('messages', { mobile, code: '888888' }))
  const where = Object.fromEntries(new URL(invitation!.address).searchParams)
  const { staff_employee_id } = await info('顾清扬')
  // isNew makes modify append a line instead of changing an existing one. Method 6 writes to
  // education and method 8 to family.
  const add = (method: number, line: object) =>
    me.post(call('modify'), { staff_employee_id, method, isNew: true, ...line })
  await add(6, { school: '东湖大学' })
  await add(6, { school: '滨海学院' })
  // At this moment the candidate is shown two schools, 东湖大学 and 滨海学院. What personnel adds below is
  // missing from began.
  const { answers: began } = dataOf<{ answers: { education: object[] } }>(await phone('open', where))

  await add(6, { school: '云岭学院', remarks: '已核实' })
  await add(6, { school: '西湖大学' })
  await add(8, { full_name: '顾平' })
  // Against began he keeps the first school, drops 滨海学院 and adds 云岭学院, which personnel has entered
  // in the meantime as well.
  const education = [began.education[0], { school: '云岭学院', major: '法学' }]
  const send = { ...where, began, answers: { ...whole, education } }
  expect(await phone('send', send)).toMatchObject({ code: 200 })
  const told = await info('顾清扬')
  // 滨海学院 goes because he saw it and left it out. 西湖大学 stays because he was not shown it. 云岭学院 is
  // one line holding his major and the remark from personnel. The family line stays too, as his
  // answers have no family part.
  expect(told).toMatchObject({
    staffEducation: [
      { school: '东湖大学' },
      { school: '云岭学院', major: '法学', remarks: '已核实' },
      { school: '西湖大学' },
    ],
    staffFamily: [{ full_name: '顾平' }],
  })
})

it('leaves a line as personnel has put it right where he has not changed it himself', async () => {
  const { me, dataOf, phone, info } = open()
  const mobile = '13700000002'
  await phone('code', { mobile })
  const [invitation] = dataOf<{ address: string }[]>(await phone('messages', { mobile, code: '888888' }))
  const where = Object.fromEntries(new URL(invitation!.address).searchParams)
  // The first employer is misspelt on purpose, 商茂 for 商贸, so that personnel has something to
  // correct after the page has been opened.
  const work = [{ work_unit: '远山商茂', job: '客服' }, { work_unit: '晨曦咨询' }]
  await phone('send', { ...where, answers: { ...whole, work } })
  const { answers: began } = dataOf<{ answers: { work: object[] } }>(await phone('open', where))

  const { staff_employee_id, staffWork } = await info('顾清扬')
  // Spreading the stored line keeps its id, and without isNew method 7 then overwrites that line
  // instead of appending another.
  const right = { ...staffWork[0], work_unit: '远山商贸', witness: '吴海涛' }
  await me.post(call('modify'), { ...right, staff_employee_id, method: 7 })
  // He returns the first line with the old spelling from began and a new job title. The spelling
  // equals what he was shown, so it does not count as a change of his.
  const answers = { ...began, work: [{ ...began.work[0], job: '客户经理' }, began.work[1]] }
  expect(await phone('send', { ...where, began, answers })).toMatchObject({ code: 200 })
  // The merge works field by field within a line: name and witness come from personnel, the job
  // from the candidate.
  expect(await info('顾清扬')).toMatchObject({
    staffWork: [{ work_unit: '远山商贸', witness: '吴海涛', job: '客户经理' }, { work_unit: '晨曦咨询' }],
  })
})

it('has what somebody tells last when he registers at a poster once more, and what personnel has added', async () => {
  const { house, me, dataOf, phone, info } = open()
  const { depart_id } = house.people.staff(house.as(25).staff_id)!
  const { url } = dataOf<{ url: string }>(await me.get(call('getQrcodeUrl'), { qr_depart_id: depart_id }))
  const where = Object.fromEntries(new URL(url).searchParams)
  // No began is sent here, so the server has no opened page to compare the answers with and must
  // go by what was told before.
  const register = (lists: object) => phone('send', { ...where, answers: { ...whole, ...lists } })
  const father = { self_relation: '父亲' }
  const education = [{ school: '西湖大学', education: 405 }]
  // The first registration sets the baseline: a father whose name is misspelt, one job and two
  // schools, the first of them with a major.
  await register({
    family: [{ ...father, full_name: '顾萍' }],
    work: [{ work_unit: '远山商贸' }],
    education: [{ ...education[0], major: '法学' }, { school: '东湖大学' }],
  })
  const { staff_employee_id } = await info('顾清扬')
  const mother = { full_name: '林音', self_relation: '母亲' }
  await me.post(call('modify'), { staff_employee_id, method: 8, isNew: true, ...mother })
  // The second time he corrects his father's name, repeats one school without its major and leaves
  // out the work part altogether.
  expect(await register({ family: [{ ...father, full_name: '顾平' }], education })).toMatchObject({
    code: 200,
  })
  const told = await info('顾清扬')
  // A list that he sends replaces what he told in it before: 东湖大学 and the old spelling of the
  // father are gone. The major left out of a repeated school stays, as does the work list that was
  // not sent. The mother came from personnel, so his family list does not remove her.
  expect(told).toMatchObject({
    // What he leaves out is still so.
    staffEducation: [{ school: '西湖大学', major: '法学' }],
    staffWork: [{ work_unit: '远山商贸' }],
    staffFamily: [mother, { full_name: '顾平' }],
  })
})

it('keeps what somebody has told by his invitation when he registers at a poster as well', async () => {
  const { house, me, dataOf, phone, info } = open()
  // Invitation and poster are both answered with this mobile and the same identity document, which
  // is why they meet in one record.
  const { mobile } = whole.contact
  await phone('code', { mobile })
  const [sent] = dataOf<{ address: string }[]>(await phone('messages', { mobile, code: '888888' }))
  const { depart_id } = house.people.staff(house.as(25).staff_id)!
  const poster = dataOf<{ url: string }>(await me.get(call('getQrcodeUrl'), { qr_depart_id: depart_id }))
  const register = (address: string, work: object[]) =>
    phone('send', { ...Object.fromEntries(new URL(address).searchParams), answers: { ...whole, work } })
  await register(sent!.address, [{ work_unit: '远山商贸' }, { work_unit: '晨曦咨询' }])
  // The poster registration names one of the two jobs. Unlike a second registration at a poster,
  // it must not remove the other, which was told by invitation, but it may fill in the missing job
  // title.
  await register(poster.url, [{ work_unit: '远山商贸', job: '客服' }])
  const { staffWork } = await info('顾清扬')
  expect(staffWork).toHaveLength(2)
  // The order of the two lines is left open here, so the expectation looks for the line anywhere
  // in the list.
  expect(staffWork).toContainEqual(expect.objectContaining({ work_unit: '远山商贸', job: '客服' }))
})

it('lets anybody register who stands before the poster of a department', async () => {
  const { house, me, dataOf, phone, rows, info } = open()
  const depart_id = house.people.staff(house.as(25).staff_id)!.depart_id
  const { url } = dataOf<{ url: string }>(await me.get(call('getQrcodeUrl'), { qr_depart_id: depart_id }))
  const where = Object.fromEntries(new URL(url).searchParams)
  // Name and mobile are new, so this person matches no candidate who is already expected.
  const answers = { ...whole, base: { ...whole.base, real_name: '江晚晴' }, contact: { ...whole.contact, mobile: '13911112222' } } // prettier-ignore
  expect((await phone('send', { ...where, code: 'x', answers })).code).toBe(422)
  expect(await phone('send', { ...where, answers, voucher: 1 })).toMatchObject({ code: 200 })
  // A newcomer gets the department of the poster and the current day of the house as the expected
  // entry date.
  expect(await info('江晚晴')).toMatchObject({ depart_id, is_auth: 1, expect_entry_date: '2026-03-11' })

  // Asked by SMS he can do it once more, and what he has told stays.
  const { staff_employee_id: id } = await info('江晚晴')
  // Personnel asks for a registration that already exists. The candidate finds one invitation
  // under his number, and the status stays 已登记 instead of falling back.
  await me.post(call('sendInductionRegistration'), { staff_employee_id: [id] })
  const mobile = '13911112222'
  await phone('code', { mobile })
  expect(dataOf(await phone('messages', { mobile, code: '888888' }))).toHaveLength(1)
  expect((await info('江晚晴')).registerStatus.title).toBe('已登记')

  // That he is who he says counts as well when he works here.
  await me.post(call('batchInduction'), { staff_employee_id: [id] })
  // He is expected today, so he is on the staff straight after the confirmation, without moving
  // the clock as in the first test.
  const { staff_id } = house.people.everybody().find(({ real_name }) => real_name === '江晚晴')!
  const file = await me.get('desktop/hr.Staff/info', { staff_id })
  expect(file.data).toMatchObject({ info: { staffJob: { is_auth: 1 } } })

  // Who is expected already stays the one whom the company waits for, on the day and in the place that are planned.
  const { depart_id: planned, expect_entry_date, staff_employee_id } = await info('顾清扬')
  expect(await phone('send', { ...where, answers: whole })).toMatchObject({ code: 200 })
  // One row means that the poster registration was joined to the expected candidate and did not
  // create a second one.
  expect((await rows()).filter((one) => one.real_name === '顾清扬')).toHaveLength(1)
  expect(await info('顾清扬')).toMatchObject({
    ...{ staff_employee_id, depart_id: planned, expect_entry_date, id_card: 'E1' },
    registerStatus: { title: '已登记' },
  })

  // Nobody writes over what is known of somebody else, or learns who works here. Personnel hears of it, once.
  const notices = async () =>
    JSON.stringify((await me.get('desktop/mit.chat/getApproveNoticeList')).data).split('未能提交入职登记')
  // The first row has the mobile of an expected candidate with another identity number, the second
  // that of an employee. The third repeats the second to show that it raises no further notice.
  for (const [person, mobile, why] of [
    [{ id_card: 'E2' }, '13700000002', '该手机号的员工已在待入职列表中'],
    [{ real_name: '陈思雨' }, '13800000003', '该手机号的员工已在花名册中'],
    [{ real_name: '陈思雨' }, '13800000003', '该手机号的员工已在花名册中'],
  ] as const) {
    const answers = { ...whole, base: { ...whole.base, ...person }, contact: { ...whole.contact, mobile } }
    // Whoever stands at the poster gets the same neutral message in both cases. The actual reason
    // appears in the notice to personnel.
    expect(await phone('send', { ...where, answers })).toMatchObject({ code: 422, msg: '请联系人事部门' })
    expect((await notices()).join()).toContain(why)
  }
  // Three attempts leave three pieces, which is two notices: the repeated one was not reported
  // again.
  expect(await notices()).toHaveLength(3)
  expect(await info('顾清扬')).toMatchObject({ id_card: 'E1' })
})

it('asks what the company wants to know', async () => {
  const { me, dataOf, phone, info, config: load } = open()
  const before = await load()
  // Starts from the loaded settings and changes three of them. For other fields the lookup gives
  // undefined, and spreading that adds nothing.
  const base = before.base!.map((one) => {
    const change = { nation: { h: 0, r: 1 }, real_name: { h: 0, r: 0 }, height: { r: 1 } }[one.f]
    return { ...one, ...change }
  })
  const [seat, ...others] = before.custom!
  const shoes = { f: 'custom', k: '', l: 'base', n: '鞋码', h: 1, r: 1, p: '', t: 'input', i: '', m: '' }
  // Both lists travel as JSON text inside the form, not as nested objects.
  const post = (custom: object[]) =>
    me.post(config, { base: JSON.stringify(base), custom: JSON.stringify(custom) })
  expect((await post([{ ...shoes, t: 'select' }])).msg).toBe('请添加设置项')
  // The first custom question is missing from the list that is sent, which removes it. The new one
  // comes last and keeps that place when the settings are loaded again.
  await post([...others, shoes])
  const now = await load()
  expect(now.custom!.map(({ n }) => n)).toEqual([...others.map(({ n }) => n), '鞋码'])
  expect(now.custom).not.toContainEqual(expect.objectContaining({ k: seat!.k }))
  const of = (f: string) => now.base!.find((one) => one.f === f)
  // Not everything is stored as sent: nation went in with r 1 and comes back with 0, real_name
  // went in with two zeros and comes back with two ones. The change to height is kept.
  expect([of('nation'), of('real_name'), of('height')]).toMatchObject([
    { h: 0, r: 0 },
    { h: 1, r: 1 },
    { r: 1 },
  ])

  const mobile = '13700000002'
  await phone('code', { mobile })
  const [invitation] = dataOf<{ address: string }[]>(await phone('messages', { mobile, code: '888888' }))
  const where = Object.fromEntries(new URL(invitation!.address).searchParams)
  // more is spread last, so a test can add to the base answers or override them. The height goes
  // along because the settings saved above changed its r to 1.
  const send = (more: object) => phone('send', { ...where, answers: { ...whole, base: { ...whole.base, height: '180', ...more } } }) // prettier-ignore
  expect((await send({})).msg).toBe('请填写鞋码')
  // The question was sent with an empty k, so its k has to be read from the reloaded settings. The
  // answer is then filed under custom_ followed by that value.
  const { k } = now.custom!.at(-1)!
  await send({ [`custom_${k}`]: '42', nation: 502 })
  // A child has no employer, and a company may take a school without its name.
  await me.post(config, { education: JSON.stringify([{ f: 'school', h: 1, r: 0, p: '' }]) })
  // An education line with a major but no school was refused in the first test. After the change
  // of settings it has to pass.
  const more = { family: [{ full_name: '顾小满' }], education: [{ major: '法学' }] }
  const answers = { ...whole, ...more, base: { ...whole.base, height: '180', [`custom_${k}`]: '42' } }
  expect(await phone('send', { ...where, answers })).toMatchObject({ code: 200 })
  const told = await info('顾清扬')
  // Answers to custom questions are kept as JSON text in one field. The nation 502 sent above has
  // left no trace, so the record still says 0.
  expect(JSON.parse(told.custom)).toMatchObject([{ k, v: '42' }])
  expect(told.nation).toBe(0)
})

it('is corrected part by part, and line by line', async () => {
  const { me, info } = open()
  const { staff_employee_id, staffEducation } = await info('陆子谦')
  // body is spread after staff_employee_id, so a call can name another candidate. The attempt with
  // a foreign line below depends on this order.
  const modify = (body: object, files?: ReturnType<typeof picture>[]) =>
    me.post(call('modify'), { staff_employee_id, ...body }, files)
  // What would stand in the way of his first day is refused where it is written.
  const job = { method: '7', isNew: true, work_unit: '远山商贸' }
  for (const [given, why] of [
    [{ method: '5', mobile: '' }, '请填写手机号码'],
    [{ method: '5', mobile: '123' }, '请输入正确的手机号'],
    [{ method: '5', mobile: '13700000002' }, '该手机号的员工已在待入职列表中'],
    [{ ...job, start_date: '2021-01-01', end_date: '2020-01-01' }, '结束时间不能早于开始时间'],
  ] as const)
    expect((await modify(given)).msg).toBe(why)
  await modify({ method: '3', bank_name: '招商银行' })
  // With isNew the id is disregarded and a new line is made, so a made-up number such as the
  // current time does no harm.
  await modify({ method: '6', isNew: true, id: Date.now(), school: '滨海师范大学' })
  const [first] = staffEducation
  await modify({ method: '6', id: first!.id, school: '云岭财经大学' })
  await modify({ method: '14' }, [picture('id_photo')])
  const { staffWork } = await info('陆子谦')
  // Striking uses the number of the writing method plus four: work lines are written with 7 and
  // struck with 11.
  await modify({ method: '11', id: staffWork[0]!.id })
  // The line id is real but belongs to 陆子谦. Sent with another candidate's id it has to be refused,
  // and the school is still there below.
  const other = await info('沈若溪')
  expect(
    (await modify({ method: '10', id: first!.id, staff_employee_id: other.staff_employee_id })).code,
  ).toBe(422)
  expect(await info('陆子谦')).toMatchObject({
    staffBankCard: { bank_name: '招商银行', bank_card_no: '' },
    staffEducation: [{ school: '云岭财经大学' }, { school: '滨海师范大学' }],
    staffWork: [{ work_unit: '晨曦咨询有限公司' }],
    staffAnnex: { id_photo: expect.stringContaining('/storage/') },
  })
})

it('is confirmed also for somebody who has begun before he registered', async () => {
  const { house, me, dataOf, phone, info } = open()
  const { staff_employee_id } = await info('顾清扬')
  // The order matters: he is confirmed and his first day passes before he registers. The link
  // still works because he had not yet told anything.
  await me.post(call('batchInduction'), { staff_employee_id: [staff_employee_id] })
  house.service.clock.advance(30 * 86_400_000)
  house.jobs.catchUp()
  const mobile = '13700000002'
  await phone('code', { mobile })
  const [invitation] = dataOf<{ address: string }[]>(await phone('messages', { mobile, code: '888888' }))
  await phone('send', { ...Object.fromEntries(new URL(invitation!.address).searchParams), answers: whole })

  const recent = dataOf<{ list: { data: { staff_id: number; registerStatus: { title: string } }[] } }>(
    await me.get('desktop/hr.Staff/recentlyList'),
  )
  // The cast to a tuple of one tells the compiler that the first row exists. The test relies on
  // him being the first in the recent list.
  const [{ staff_id, registerStatus }] = recent.list.data as [(typeof recent.list.data)[0]]
  expect(registerStatus.title).toBe('已登记')
  // Meanwhile he has moved.
  const depart_id = house.people.staff(house.as(28).staff_id)!.depart_id
  // The move happens in the staff record alone. Both the registration and the confirmation form
  // must then show the new department and not the planned one.
  house.people.changeStaff(staff_id, { depart_id })
  const told = await me.get('desktop/hr.Staff/staffRelationInformation', { staff_id })
  expect(told.data).toMatchObject({ staff_employee_id, depart_id, employee_status: 52 })
  const { info: entry } = dataOf<{ info: object }>(await me.get(call('induction'), { staff_employee_id }))
  expect(entry).toMatchObject({ depart_id })
  // The form is posted back as it was read, so what the server hands out must also be acceptable
  // to it as input.
  expect(await me.post(call('induction'), { ...entry, approval_status: 0 })).toMatchObject({ code: 200 })
  // After confirmation the answers have reached the staff file. birth_lunar was sent as the text
  // '1' and is now a number.
  expect(dataOf(await me.get('desktop/hr.Staff/info', { type: 2, staff_id }))).toMatchObject({
    info: { id_card: 'E1', id_card_type: 4, birth_lunar: 1, staffEducation: [{ school: '东湖大学' }] },
  })
})

it('lets nobody register with the address that went to a wrong number, before and after the first day', async () => {
  const { house, me, dataOf, phone, info } = open()
  // Moves the clock on by two minutes before asking, so that codes for the same number are not
  // requested at one instant. Gives undefined when no invitation waits for the number.
  const addressFor = async (mobile: string) => {
    house.service.clock.advance(120_000)
    await phone('code', { mobile })
    const [sent] = dataOf<{ address: string }[]>(await phone('messages', { mobile, code: '888888' }))
    return sent && Object.fromEntries(new URL(sent.address).searchParams)
  }
  const [wrong, right] = ['13700000002', '13700000022']
  const before = (await addressFor(wrong))!
  const { staff_employee_id } = await info('顾清扬')
  // Reads the current form and posts it back with the change on top, so that fields which are not
  // meant to change keep their values.
  const edit = async (change: object) => {
    const { info: known } = dataOf<{ info: object }>(await me.get(call('edit'), { staff_employee_id }))
    expect(await me.post(call('edit'), { ...known, staff_employee_id, ...change })).toMatchObject({
      code: 200,
    })
  }
  await edit({ work_location: '三楼' })
  // A change of the workplace leaves the address valid. The change of the mobile below ends it,
  // and from then on the invitation is found under the new number alone.
  expect((await phone('open', before)).code).toBe(200)
  await edit({ mobile: right })
  expect(await phone('open', before)).toMatchObject({ code: 422, msg: '该链接已失效，请联系人事部门' })
  expect(await addressFor(wrong)).toBeUndefined()
  expect((await phone('open', (await addressFor(right))!)).code).toBe(200)

  const { depart_id } = house.people.staff(me.staff_id)!
  const who = { real_name: '江晚晴', mobile: '13911112222', depart_id, id_card_type: 4 }
  // The same rule for somebody entered directly as staff: is_register asks for a registration, and
  // the entry date is the current day of the house.
  const added = await me.post('desktop/hr.Staff/add', { ...who, entry_time: '2026-03-11', is_register: 1 })
  const { staff_id } = added.data as { staff_id: number }
  const hers = (await addressFor(who.mobile))!
  const { info: file } = dataOf<{ info: object }>(await me.get('desktop/hr.Staff/edit', { staff_id }))
  // This time the number is changed in the staff file and not in the candidate's form, and the old
  // address has to end just the same.
  await me.post('desktop/hr.Staff/edit', { ...file, staff_id, mobile: '13911113333' })
  expect((await phone('open', hers)).code).toBe(422)
  expect((await phone('open', (await addressFor('13911113333'))!)).code).toBe(200)
})

it('knows another identity document by the number that registrations have for it, and files by theirs', async () => {
  const { house, me, dataOf } = open()
  const { depart_id } = house.people.staff(house.as(27).staff_id)!
  const who = { real_name: '江晚晴', mobile: '13911112222', depart_id, id_card_type: 5, id_card: 'X1' }
  await me.post('desktop/hr.Staff/add', { ...who, entry_time: '2026-03-11', is_register: 1 })
  const { list } = dataOf<{ list: { data: { staff_id: number }[] } }>(
    await me.post('desktop/hr.Staff/list', { search_value: '江晚晴' }),
  )
  const { staff_id } = list.data[0]!
  // The title 其他 is the same on both sides while the number differs: 5 in the staff file is 0 in
  // the registration. Both replies are therefore checked for number and title together.
  const as = (id_card_type: number) => ({ id_card_type, id_card_type_name: '其他' })
  const told = await me.get('desktop/hr.Staff/staffRelationInformation', { staff_id })
  expect(told.data).toMatchObject(as(0))
  const file = await me.get('desktop/hr.Staff/info', { type: 2, staff_id })
  expect(file.data).toMatchObject({ info: as(5) })
})
