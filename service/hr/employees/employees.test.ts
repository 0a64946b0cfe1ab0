/*
 * Runs an in-memory company through its own endpoints and checks what employee files, logs and
 * reports say afterwards. The two helpers, open and openFile, give a test a house, a member of
 * personnel who acts in it and somebody whose file is changed. A test mostly writes a first state
 * by a form, changes something by another way and reads the file anew, because what matters is
 * which values follow a change and which stay. Within a test the steps share one house, so their
 * order counts.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished, vi } from 'vitest'
import { writeLines } from '../../ground/workbooks.ts'
import { openTestHouse } from '../../testing.ts'
import { checkCharacter } from './resident-id.ts'

/** Somebody who has just begun, with the company's own fields by their names. */
async function open() {
  const house = openTestHouse()
  const me = house.as(5)
  const mobile = '13900000001'
  // The newcomer goes into the department of whoever adds him, so the place is sure to belong to
  // this company.
  const { depart_id } = house.people.staff(me.staff_id)!
  const ye = { real_name: '叶知秋', mobile, depart_id, id_card_type: 4, entry_time: '2026-03-11' }
  await me.post('desktop/hr.Staff/add', { ...ye, is_register: 1 })
  // He is looked up by his mobile number, because the reply to the request isn't used for his
  // staff_id.
  const { staff_id } = house.people.everybody().find((one) => one.mobile === mobile)!
  interface Answer {
    k: number
    n: string
    v: string
  }
  // The answer holds the company's own fields twice: `custom` lists them by part with key, name
  // and value, and `info.custom` is the JSON text of what is stored. The first tells what can be
  // asked, the second what was answered.
  const file = async () =>
    (await me.get('desktop/hr.Staff/info', { type: 2, staff_id })).data as {
      info: { custom: string }
      custom: Record<string, Answer[]>
    }
  // Read once, when the test opens. Keys, names and parts are taken from here later; the values in
  // it are those of the beginning, which is why `answers` reads the file again.
  const fields = Object.entries((await file()).custom).flatMap(([part, some]) =>
    some.map((one) => ({ ...one, part })),
  )
  const field = (name: string) => fields.find(({ n }) => n === name)!
  return {
    ...{ house, me, staff_id, ye, field },
    // Sends the form of the part to which the field belongs, with the file as it is now and a
    // single answer of the company's own. That the other answers outlast this is up to
    // `writeDown`, which merges them by `answersWith`.
    async write(name: string, v: string) {
      const { k, part: l } = field(name)
      // A field in a part other than these three would give no method at all; whoever tests one
      // has to add its number here.
      const method = { post: 1, base: 4, contact: 9 }[l]
      const { info } = await file()
      const custom = JSON.stringify([{ k, l, v }])
      expect(await me.post('desktop/hr.Staff/modify', { ...info, method, staff_id, custom })).toMatchObject({
        code: 200,
      })
    },
    // Gives the stored answers by the names of their fields. An answer that is an empty text is
    // left out, so a field that was emptied looks the same as one that nobody has answered.
    async answers() {
      const stored = JSON.parse((await file()).info.custom) as Answer[]
      return Object.fromEntries(
        fields.flatMap(({ k, n }) => stored.flatMap((one) => (one.k === k && one.v ? [[n, one.v]] : []))),
      )
    },
  }
}

it('keeps what else stands in the fields of the company when a registration answers some of them', async () => {
  const { me, staff_id, ye, write, answers, field } = await open()
  await write('工位号', 'A12')
  await write('工服尺码', 'L')

  // Posts as the phone page does and expects success, so that a refused step fails where it
  // happens and not in the comparison at the end.
  const phone = async <T>(name: string, input: object, files?: Parameters<typeof me.post>[2]) => {
    const reply = await me.post(`phone/entry.Registration/${name}`, input, files)
    expect(reply).toMatchObject({ code: 200 })
    return reply.data as T
  }
  const { mobile } = ye
  await phone('code', { mobile })
  const [message] = await phone<{ address: string }[]>('messages', { mobile, code: '888888' })
  // The query of the address in the message is sent along with the answers later; without it the
  // registration would not say which message it belongs to.
  const where = Object.fromEntries(new URL(message!.address).searchParams)
  const own = (name: string) => `custom_${field(name).k}`
  const person = { real_name: ye.real_name, id_card_type: 4, id_card: 'E1' }
  const contact = { mobile, urgent_contact: '叶平', urgent_contact_number: '13700000090' }
  // Three cases in one registration: 工服尺码 is sent empty, 通勤方式 is new and a list, and 工位号 isn't
  // sent.
  const told = {
    base: { ...person, [own('工服尺码')]: '' },
    contact: { ...contact, [own('通勤方式')]: ['地铁'] },
  }
  const sign = { field: 'sign', name: 'sign.png', type: 'image/png', bytes: Buffer.from('x') }
  await phone('send', { ...where, answers: told }, [sign])
  const { data } = await me.get('desktop/hr.Staff/staffRelationInformation', { staff_id })
  const { staff_employee_id } = data as { staff_employee_id: number }
  await me.post('desktop/hr.StaffEmployee/batchInduction', { staff_employee_id: [staff_employee_id] })
  // The empty answer leaves “L” standing, the one that wasn't sent leaves “A12”, and the new one
  // is added as the list that it was. This is read after the induction, when the registration has
  // met the existing file.
  expect(await answers()).toEqual({ 工位号: 'A12', 工服尺码: 'L', 通勤方式: ['地铁'] })
})

it('writes down what became of them', async () => {
  const { me, staff_id, write } = await open()
  await write('工服尺码', 'M')
  await write('工服尺码', 'XL')
  const { data } = (await me.get('desktop/hr.Staff/info', { type: 8, staff_id })).data as { data: object[] }
  // The newest entry comes first, and a field without an answer is written as “空”. Arrays are
  // compared with their length here, so a fourth entry, such as one for a field that was sent
  // along unchanged, would fail the test.
  expect(data).toMatchObject([
    { content: '赵雅婷将工服尺码由“M”改为“XL”' },
    { content: '赵雅婷将工服尺码由“空”改为“M”' },
    { content: '赵雅婷新增了员工' },
  ])
})

it('keeps them when a sheet answers one of them for somebody who comes back', async () => {
  const { me, staff_id, ye, write, answers } = await open()
  await write('工位号', 'A12')
  await write('工服尺码', 'L')
  // He has to be gone before the sheet names him, or his number would be that of a colleague. The
  // last day told here is also his first day in the sheet: a return is refused when it is earlier
  // than the last departure, not on the same day.
  await me.post('desktop/hr.StaffDimission/handleDimission', {
    ...{ staff_id, expect_dimission_date: '2026-03-11', dimission_reason: 241 },
    ...{ apply_date: '2026-03-11', salary_settlement_date: '2026-03-31' },
  })
  // The titles in the first line decide which field a cell answers. There is no column for 工位号, so
  // the sheet says nothing of it and “A12” has to stay, while “XL” replaces “L”.
  const book = await writeLines('员工', [], [
    { cells: ['姓名', '手机号码', '部门', '入职日期', '工服尺码'] },
    { cells: [ye.real_name, ye.mobile, '测试部', '2026-03-11', 'XL'] },
  ]) // prettier-ignore
  await me.post('desktop/excel.Excel/importStaffInfo', {}, [book])
  // The reply to the upload doesn't say that the rows are done. The state is asked for again until
  // it reports one success; the file is read after that.
  await vi.waitFor(async () =>
    expect((await me.get('desktop/excel.Excel/checkImportStaffInfo')).data).toMatchObject({ success: 1 }),
  )
  expect(await answers()).toEqual({ 工位号: 'A12', 工服尺码: 'XL' })
})

/** Somebody whose file is complete, as personnel sees and changes it. */
function openFile(ending = 3, house = openTestHouse()) {
  const me = house.as(5)
  const { staff_id } = house.as(ending)
  // For steps that have to succeed. Where a refusal is expected, tests post by themselves and look
  // at `msg`.
  const done = async (path: string, input: object, who = me) => {
    const reply = await who.post(path, input)
    expect(reply).toMatchObject({ code: 200 })
    return reply.data
  }
  // Reads the file anew with each call, so a test sees what was stored and not what it sent. The
  // type chooses the view: 9 is the one for the tax office in the tests below.
  const info = async (type = 1) =>
    ((await me.get('desktop/hr.Staff/info', { type, staff_id })).data as { info: Record<string, unknown> })
      .info
  return {
    ...{ house, me, staff_id, done, info },
    /** As a form of the file sends it: with all that it showed. */
    change: async (method: number, changes: object) =>
      done('desktop/hr.Staff/modify', { ...(await info()), method, staff_id, ...changes }),
    // The texts of the log, newest first; a test that looks at the first entry relies on that.
    log: async () =>
      (
        (await me.get('desktop/hr.Staff/info', { type: 8, staff_id })).data as { data: { content: string }[] }
      ).data.map(({ content }) => content),
  }
}

/**
 * The first 17 digits are written out and the last character is computed, so the numbers hold up
 * when checked. Digits 7 to 14 are the birthday, 19610427 and 19910315. The 17th tells the sex: 2
 * is even, for a woman, and 1 is odd, for a man. So moving from the first number to the second
 * changes both.
 */
const [of1961, of1991] = ['32059919610427002', '32059919910315001'].map(
  (digits) => digits + checkCharacter(digits),
)
const wife = { urgent_contact: '王志远', urgent_contact_number: '13900000090', urgent_relation: '配偶' }
const father = { urgent_contact: '陈建国', urgent_contact_number: '13900000091' }
/**
 * Both days are the same, which is how the file shows that his years count from his first day. A
 * case that sets another start of these years expects it to stay.
 */
const began = { entry_time: '2016-03-11', company_age_start_time: '2016-03-11', to_formal_time: '' }
/**
 * From 2026-03-02 to 2026-06-01 are three months less a day. When the first day moves to
 * 2026-03-09, the end moves to 2026-06-08. An end on 2026-05-01 doesn't fit that span, so it was
 * agreed on and stays.
 */
const newly = { employee_status: 52, probation_type: 72, entry_time: '2026-03-02' }
/** What stood in the file, what is put right there by a form that shows only that, and what else is so then. */
const CORRECTIONS: Record<string, [method: number, before: object, change: object, after: object]> = {
  'identity number': [
    4,
    { id_card: of1961, birth: '1961-04-27', sex: 2 },
    { id_card: of1991, sex: 2 },
    { birth: '1991-03-15', sex: 1 },
  ],
  'identity number, but not the day that he celebrates': [
    4,
    { id_card: of1961, birth: '1961-03-01', birth_lunar: 1 },
    { id_card: of1991 },
    { birth: '1961-03-01' },
  ],
  'kind of document': [
    4,
    { id_card: of1961, birth: '1961-04-27' },
    { id_card_type: 4, id_card: 'E1' },
    { birth: '1961-04-27' },
  ],
  'first day': [
    2,
    began,
    { entry_time: '2026-03-02' },
    { company_age_start_time: '2026-03-02', first_working_time: '2026-03-02' },
  ],
  'first day, but not since when his years count': [
    2,
    { ...began, company_age_start_time: '2010-01-01' },
    { entry_time: '2026-03-02' },
    { company_age_start_time: '2010-01-01' },
  ],
  'first day of who has had no probation': [
    2,
    { ...began, to_formal_time: '2016-03-11' },
    { entry_time: '2026-03-02' },
    { to_formal_time: '2026-03-02' },
  ],
  'first day of a probation': [
    2,
    { ...newly, to_formal_time: '2026-06-01' },
    { entry_time: '2026-03-09' },
    { to_formal_time: '2026-06-08' },
  ],
  'first day of a probation that ends when it was agreed on': [
    2,
    { ...newly, to_formal_time: '2026-05-01' },
    { entry_time: '2026-03-09' },
    { to_formal_time: '2026-05-01' },
  ],
}
// A value follows where it agreed with the old one, and stays where somebody had chosen it. With
// the old identity number, a birthday of 1961-04-27 becomes 1991-03-15, but 1961-03-01 is kept.
// The sex is sent along as 2, as it stood before, and still becomes 1, because an unchanged value
// doesn't count as a decision.
it.each(Object.entries(CORRECTIONS))(
  'lets what followed from it follow when it is put right: the %s',
  async (_, [method, before, correction, after]) => {
    const { change, info, done, me, staff_id } = openFile()
    await change(method, before)
    // Read after the first state was written, so the form is sent with what it would really show
    // then, and the correction is laid over it.
    const { info: quick } = (await me.get('desktop/hr.Staff/edit', { staff_id })).data as { info: object }
    await done('desktop/hr.Staff/edit', { ...quick, ...correction })
    expect(await info()).toMatchObject(after)
  },
)

it('tells who moves a first day alone that somebody was regular, or gone, before it', async () => {
  const { me, staff_id, change, done } = openFile()
  const { info } = (await me.get('desktop/hr.Staff/edit', { staff_id })).data as { info: object }
  const begin = (entry_time: string) => me.post('desktop/hr.Staff/edit', { ...info, entry_time })
  await change(2, { entry_time: '2026-01-05', to_formal_time: '2026-02-05' })
  // One day too late is refused here, and the same day passes in the next step: the day on which
  // he became regular may be his first one, but not lie before it.
  expect((await begin('2026-02-06')).msg).toBe('入职日期晚于转正日期2026-02-05')
  await done('desktop/hr.Staff/edit', { ...info, entry_time: '2026-02-05' })
  const gone = { employee_status: 55, dimission_reason: 241, dimission_time: '2026-03-02' }
  // The day on which he became regular is emptied along with this. It is compared before the day
  // of leaving, so 2026-02-05 would otherwise be what the refusal names.
  await change(2, { ...gone, to_formal_time: '' })
  expect((await begin('2026-03-03')).msg).toBe('入职日期晚于离职日期2026-03-02')
})

// Somebody counts as the same person when either the name or the number is still the one in the
// file. The father shares neither with the wife, so her relation must not stand beside his name
// and is emptied.
it.each([
  ['another person', father, ''],
  ['the same one, spelt right', { ...wife, urgent_contact: '王致远' }, '配偶'],
  ['the same one, with another number', { ...wife, urgent_contact_number: '13900000092' }, '配偶'],
])('knows what %s is to him who is called when something happens', async (_, told, urgent_relation) => {
  const { house, change, info } = openFile()
  const own = house.as(3)
  await change(9, wife)
  // The relation is left out of what he hands in, though two of the rows carry it. What the file
  // says of it afterwards can therefore come from nowhere but the file itself.
  const { urgent_contact, urgent_contact_number } = told
  const answers = { contact: { urgent_contact, urgent_contact_number } }
  const reply = await own.post('site/archives/handIn', { answers: JSON.stringify(answers) })
  expect(reply).toMatchObject({ code: 200 })
  expect(await info()).toMatchObject({ urgent_contact, urgent_relation })
})

it('calls her on her new number where the company had written down the old one', async () => {
  const { house, done, staff_id, info } = openFile()
  const her = house.as(3)
  // The number as personnel writes it into the file, which is apart from the one with which she
  // signs in.
  const edit = async (mobile: string) =>
    done('desktop/hr.Staff/edit', { ...(await info()), id_card_type: 4, staff_id, mobile })
  // The number as she changes it herself: a code is sent to the new one first and has to be given
  // back with it.
  const moveTo = async (mobile: string) => {
    await done('desktop/staff.MyInfo/SenSmsForEditMobile', { mobile }, her)
    await done('desktop/staff.MyInfo/EditMobile', { mobile, code: '888888' }, her)
  }
  const [first, second] = ['13900000021', '13900000022'] as const
  await edit(first)
  // From here on her own number and the one in the file are the same. That is the condition under
  // which the next move, to the second number, takes the file along.
  await moveTo(first)
  await moveTo(second)
  expect(await info()).toMatchObject({ mobile: second })
  expect(house.people.staff(staff_id)).toMatchObject({ mobile: second })
  // The old one is free for others.
  const { depart_id } = house.people.staff(staff_id)!
  await done('desktop/hr.Staff/add', { real_name: '叶知秋', mobile: first, depart_id, id_card_type: 4 })

  // A number that is the company's alone stays.
  await edit('13900000023')
  // The file says 13900000023, which was not her own number before this move, so it isn't taken
  // for an old one of hers and stays.
  await moveTo('13900000024')
  expect(await info()).toMatchObject({ mobile: '13900000023' })
})

it('puts the name of somebody right who works in two companies, and tells the other', async () => {
  const { house, done, staff_id, info, log } = openFile(6)
  await done('desktop/hr.Staff/edit', { ...(await info()), staff_id, real_name: '孙博闻' })
  expect((await log())[0]).toBe('赵雅婷将姓名由“孙博文”改为“孙博闻”')
  const other = house.as(41)
  const { customer_id } = house.people.staff(other.staff_id)!
  // One account has a staff record in each company. The account leads from the record that was
  // changed to the one in the other company, whose staff_id is another.
  const there = house.people.staffOf(house.as(6).staff_account_id, customer_id)!
  expect(there.real_name).toBe('孙博闻')
  const heard = await other.get('desktop/mit.chat/getApproveNoticeList')
  expect(JSON.stringify(heard.data)).toContain('孙博文的姓名已更正')
  const file = await other.get('desktop/hr.Staff/info', { type: 8, staff_id: there.staff_id })
  expect(JSON.stringify(file.data)).toContain('将姓名由“孙博文”改为“孙博闻”')
})

it('celebrates the birthday that stands in the file', async () => {
  const { house, me, change } = openFile()
  await change(4, { birth: '1992-04-29' })
  // Asks for the conversations anew each time, because it is called once before and once after the
  // day moves on.
  const cards = async () => {
    const { data } = (await me.get('desktop/mit.chat/sessions')).data as {
      data: { group_type: number; group_id: number }[]
    }
    const { group_id } = data.find(({ group_type }) => group_type === 1)!
    return JSON.stringify((await me.get('desktop/mit.chat/getMessageList', { group_id })).data)
  }
  // The clock goes forward, first to a day without a greeting and then to the birthday in the
  // file. The other way round, the greeting would already be there when its absence is checked.
  house.to('2026-04-27')
  expect(await cards()).not.toContain('祝陈思雨生日快乐')
  house.to('2026-04-29')
  expect(await cards()).toContain('祝陈思雨生日快乐')
})

it('keeps another kind of document that he has left as it was on the page of his file', async () => {
  const { house, change, info } = openFile(3, openTestHouse({ control: true }))
  const own = house.as(3)
  await change(4, { id_card_type: 5, id_card: 'A1' })
  await own.post('control/invite_archives', { remind_list_cn: '证件类型、证件号码' })
  const { parts } = (await own.post('site/archives/asked')).data as {
    parts: {
      part: string
      answers: Record<string, unknown>
      fields: { f: string; options?: unknown[][] }[]
    }[]
  }
  const { answers, fields } = parts.find(({ part }) => part === 'base')!
  const chosen = fields.find(({ f }) => f === 'id_card_type')!.options!
  // What the form shows as chosen must be among its own options, or it would come back empty.
  // `asKept` turns the form's value for another kind of document into the one that files keep, and
  // so 5 is read at the end.
  expect(chosen.find(([value]) => value === answers.id_card_type)).toContain('其他')
  // The parts go back as they were asked, apart from the number and the education, so the kind of
  // document makes the whole way to the page and back untouched.
  const wanted = Object.fromEntries(parts.map((one) => [one.part, one.answers]))
  wanted.base!.id_card = 'A2'
  wanted.education = [{ school: '东湖大学' }] as never
  expect(await own.post('site/archives/handIn', { answers: JSON.stringify(wanted) })).toMatchObject({
    code: 200,
  })
  expect(await info()).toMatchObject({ id_card_type: 5, id_card: 'A2' })
})

it('finds an identity number with a small x, a large one or as papers print it, whichever was written down', async () => {
  const { me, change } = openFile()
  // Three ways to write it down times three ways to look for it: each of the nine pairs has to
  // find exactly one employee. That works because a number is brought into one form before it is
  // kept.
  for (const written of ['32059919910315127x', '32059919910315127X', '320599 19910315 127x']) {
    await change(4, { id_card: written })
    for (const id_card of ['32059919910315127x', '32059919910315127X ', '320599 19910315 127X'])
      expect((await me.post('desktop/hr.Staff/list', { id_card })).data).toMatchObject({ list: { total: 1 } })
  }
})

it('reports somebody to the tax office as his file has him, but for what was written for the office', async () => {
  const { house, done, change, info, staff_id } = openFile()
  const report = () => info(9)
  // Sends the whole report back, as the form does. Values that are the same as in the file must
  // not be taken for something written for the office, or they would stop following it.
  const send = async (changes: object) =>
    done('desktop/customer.CustomerPaySubmittingPersonnel/setStaffPersonalTax', {
      ...(await report()),
      ...changes,
    })
  await send({ remarks: '残疾证办理中', mobile: '13900000031' })
  const depart_id = house.people.staff(house.as(28).staff_id)!.depart_id
  await done('desktop/hr.Staff/batchUpdateDepart', { staff_id: [staff_id], depart_id })
  await change(4, { real_name: '陈思语', id_card: of1991, birth: '1991-03-15' })
  // The taxpayer number isn't typed anywhere in this test; it has to follow the identity number.
  const follows = { real_name: '陈思语', depart_id, id_card: of1991, taxpayer_identification_number: of1991 }
  const own = { remarks: '残疾证办理中', mobile: '13900000031' }
  expect(await report()).toMatchObject({ ...follows, ...own, birth: '1991-03-15' })

  // Saved once more, and put back to what the file says.
  await send({ mobile: '13800000003' })
  await done('desktop/hr.Staff/edit', { ...(await info()), staff_id, mobile: '13900000032' })
  // The later `mobile` replaces the one in `own`. Once the report's number was the same as the
  // file's, it follows the file again, while the remark, which was not touched, stays.
  expect(await report()).toMatchObject({ ...follows, ...own, mobile: '13900000032' })
})

it('lets files of an earlier version be found, and what was reported of them follow', async () => {
  // The data lies in a folder so that a second house can open what the first one has left.
  const data = mkdtempSync(join(tmpdir(), 'velqa-files-'))
  onTestFinished(() => rmSync(data, { recursive: true, force: true }))
  const before = openFile(3, openTestHouse({ data }))
  const report = await before.info(9)
  await before.done('desktop/customer.CustomerPaySubmittingPersonnel/setStaffPersonalTax', {
    ...report,
    mobile: '13900000031',
  })
  // Takes the stored data back to an earlier state. With six steps seen, the seventh runs again
  // when the house opens and writes identity numbers in capitals; the eighth creates its index
  // only if there is none, so it can be repeated. The reports lose the note of what was written
  // for the office, and their steps run from the start.
  before.house.service.db.exec(`
    UPDATE tax_reports SET data = json_remove(data, '$.own');
    UPDATE employee_files SET data = json_set(data, '$.id_card', '32059919910315127x') WHERE staff_id = ${before.staff_id};
    UPDATE schema_steps SET seen = 6 WHERE module = 'employees';
    DELETE FROM schema_steps WHERE module = 'tax reports'`)
  before.house.close()

  const { house, change, info, done } = openFile(3, openTestHouse({ data }))
  expect(await done('desktop/hr.Staff/list', { id_card: '32059919910315127x' })).toMatchObject({
    list: { total: 1 },
  })
  await change(4, { real_name: '陈思语' })
  // The name follows the file and the number doesn't, although the note of what was the office's
  // own had been removed: it has to be worked out again from where report and file differ.
  expect(await info(9)).toMatchObject({ real_name: '陈思语', mobile: '13900000031' })
  house.close()
})

const real_name = '陈思语'
/** A part of the file as its form shows it, what is changed there, and what a colleague changes on another way meanwhile. */
const MEANWHILE: Record<string, [path: string, method: number, here: object, there: [number, object]]> = {
  快速编辑: ['hr.Staff/edit', 0, { code: 'A7' }, [4, { real_name, birth: '1992-04-29' }]],
  基本信息: ['hr.Staff/modify', 4, { english_name: 'Siyu' }, [4, { real_name, face: 451 }]],
  在职信息: ['hr.Staff/modify', 1, { code: 'A7' }, [1, { work_location: '3号楼', city_ids: [310000, 310100] }]],
  联系信息: ['hr.Staff/modify', 9, { qq: '10001' }, [9, { wechat_number: 'siyu', mailbox: 'siyu@example.com' }]],
  工资卡信息: ['hr.Staff/modify', 10, { bank_name: '招商银行' }, [10, { bank_card_no: '6225' }]],
  个税信息: ['customer.CustomerPaySubmittingPersonnel/setStaffPersonalTax', 9, { remarks: '残疾证办理中' }, [4, { real_name }]],
} // prettier-ignore
it.each(Object.entries(MEANWHILE))(
  'keeps what a colleague changes while a form is on its way that says how it began: %s',
  async (title, [path, method, here, [part, there]]) => {
    const { change, done, info, staff_id } = openFile()
    const type = title === '个税信息' ? 9 : 1
    // The cities where he works are read as `work_city_ids`, but the form for method 1 sends them
    // as `city_ids`. They are renamed here, so that the form says how they began under the name by
    // which it changes them.
    const { work_city_ids, ...shown } = await info(type)
    const began = { ...shown, ...(method === 1 && { city_ids: work_city_ids }) }
    // This has to come after the form was read and before it is sent; in another order there would
    // be nothing old in the form that could overwrite the colleague's change.
    await change(part, there)
    // The form carries the old values twice, as its content and under `began`. Where the two are
    // the same, nobody has touched the field, and what the colleague wrote in the meantime stays.
    await done(`desktop/${path}`, { ...began, ...here, began, method, staff_id })
    const { city_ids, ...others } = there as { city_ids?: number[] }
    const after = await info(type)
    expect(after).toMatchObject({ ...(type === 9 ? { real_name } : others), ...here })
    if (city_ids) expect(after.work_city_ids).toEqual(city_ids)
  },
)

it('takes nobody into a department of another company, whichever way that is typed', async () => {
  const { house, me, staff_id, change } = openFile()
  await change(2, { employee_status: 52 })
  // The department exists, but in the company of another member. A number that nobody has would
  // not show whether the company is compared.
  const { depart_id } = house.people.staff(house.as(41).staff_id)!
  const ye = { real_name: '叶知秋', mobile: '13900000001' }
  // Two of the ways below need somebody who is expected already, so he is entered first, without a
  // department.
  const expected = await me.post('desktop/hr.StaffEmployee/add', ye)
  const { staff_employee_id } = expected.data as { staff_employee_id: number }
  const day = '2026-03-20'
  const asked = { applicant_name: '江晚晴', mobile: '13900000004', sex: 2, entry_date: day }
  const moved = { staff_id, abnormal_type: 81, date: day }
  const ways: [path: string, form: object][] = [
    ['hr.Staff/add', { ...ye, id_card_type: 4 }],
    ['hr.Staff/batchUpdateDepart', { staff_id: [staff_id] }],
    ['hr.StaffEmployee/add', { real_name: '江晚晴', mobile: '13900000004' }],
    ['hr.StaffEmployee/modify', { staff_employee_id, method: '1', expect_entry_date: day }],
    ['hr.StaffEmployee/induction', { staff_employee_id, entry_time: day }],
    ['approval.StaffApproval/sendEmployeeApproval', asked],
    ['hr.StaffAbnormalRecord/handleAbnormal', { ...moved, change_department: depart_id }],
    ['hr.StaffTurnRegular/handleInduction', { staff_id, to_formal_time: day }],
  ]
  for (const [path, form] of ways) {
    const { msg } = await me.post(`desktop/${path}`, { depart_id, ...form })
    // The path is compared along with the message so that a failure names the way that let it
    // through. The exact text matters too: a refusal for another reason would not show that the
    // department was looked at.
    expect({ path, msg }).toEqual({ path, msg: '部门不存在' })
  }
})
