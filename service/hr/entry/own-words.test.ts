/*
 * Plays an employee's file against the registration that he fills in himself, and checks which of
 * the two wins for each value. A test opens a house with one employee, lets personnel write to his
 * file, opens the registration page, sends answers from it and confirms the entry; then it reads
 * the file again. What the page showed when it was opened is kept and sent along with the answers,
 * so the order of opening, writing and sending is what is being tested. The last test builds its
 * stored data by SQL and opens a second house on it.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished } from 'vitest'
import type { UploadedFile } from '../../frame.ts'
import { openTestHouse } from '../../testing.ts'

/**
 * Groups of answers are single records except for education. The work group is a list as well,
 * which is why a test below has to cast it.
 */
type Answers = Record<string, Record<string, unknown>> & { education: Record<string, unknown>[] }
type Line = Record<string, unknown>

const ye = { real_name: '叶知秋', mobile: '13900000001' }
const picture = (field: string): UploadedFile => ({
  ...{ field, name: `${field}.png`, type: 'image/png', bytes: Buffer.from('x') },
})

/** Ye works here since today, and has a file that says something. */
async function open(house = openTestHouse()) {
  const personnel = house.as(5)
  // A reply other than 200 throws with its path, so a failed preparation stops the test where it
  // happens. Where a refusal is expected, or the code itself is checked, the tests post through
  // personnel instead.
  async function call<T>(path: string, form: object = {}, files?: UploadedFile[], who = personnel) {
    const reply = await who.post(path, form, files)
    if (reply.code !== 200) throw new Error(`${path}: ${reply.msg}`)
    return reply.data as T
  }
  const { depart_id } = house.people.staff(house.as(27).staff_id)!
  const job = { depart_id, id_card_type: 4, entry_time: '2026-03-11', is_register: 1 }
  const { staff_id } = await call<{ staff_id: number }>('desktop/hr.Staff/add', { ...ye, ...job })

  // Two views of the file are read and joined: type 2 gives the person, type 6 the papers. The
  // papers stay under a key of their own, so their names can't cover those of the person.
  async function file() {
    const parts = [2, 6].map((type) => personnel.get('desktop/hr.Staff/info', { type, staff_id }))
    const [person, papers] = (await Promise.all(parts)).map(({ data }) => (data as { info: Line }).info)
    return { ...person, papers } as Line & { staffEducation: Line[]; staffWork: Line[]; papers: Line }
  }
  /** A part of his file, as personnel saves it. */
  const write = async (method: number, changes: object, files?: UploadedFile[]) =>
    call('desktop/hr.Staff/modify', { ...(await file()), ...changes, method, staff_id }, files)
  // These have to follow one another. Each write reads the whole file and lays its changes over
  // it, so two at once could send back a value that the other had just replaced.
  await write(4, { id_card: 'E1', english_name: 'Ye' })
  const contact = { urgent_contact: '叶平', urgent_contact_number: '13700000090', urgent_relation: '父亲' }
  await write(9, { ...contact, mailbox: 'old@example.com', qq: '10001' })
  await write(6, { school: '东湖大学', education_type: 37, education: 405, remarks: '夜校' })

  async function address() {
    // Each opening of the page moves the clock two minutes on, so a test that opens it twice asks
    // for its codes at different times.
    house.service.clock.advance(120_000)
    await call('phone/entry.Registration/code', { mobile: ye.mobile })
    const sent = { mobile: ye.mobile, code: '888888' }
    const [message] = await call<[{ address: string }]>('phone/entry.Registration/messages', sent)
    // The query of the link in the message is what opens the page, and the same values go along
    // when the answers are sent.
    return Object.fromEntries(new URL(message.address).searchParams)
  }
  /** The page of the registration, as long as it is open. */
  async function form() {
    const where = await address()
    const { answers: began } = await call<{ answers: Answers }>('phone/entry.Registration/open', where)
    return {
      began,
      // Groups are replaced whole: to change one contact answer, a test must spread began.contact
      // too, or the others are missing from what is sent. A picture for sign always goes along.
      send: (answers: object, ...files: string[]) =>
        call('phone/entry.Registration/send', { ...where, began, answers: { ...began, ...answers } }, [
          ...['sign', ...files].map(picture),
        ]),
    }
  }
  // Sends back the induction form as it was offered. With approval_status 0 it takes effect at
  // once, whereas the test about those who agree sends 1 and finds an approval running. The reply
  // is returned unchecked, since one test expects a refusal.
  async function confirm() {
    const { data } = await personnel.get('desktop/hr.Staff/staffRelationInformation', { staff_id })
    const { staff_employee_id } = data as { staff_employee_id: number }
    const { data: entry } = await personnel.get('desktop/hr.StaffEmployee/induction', { staff_employee_id })
    const { info } = entry as { info: object }
    return personnel.post('desktop/hr.StaffEmployee/induction', { ...info, approval_status: 0 })
  }
  return { house, personnel, staff_id, depart_id, call, file, write, form, confirm }
}
type Company = Awaited<ReturnType<typeof open>>

async function leave({ call, staff_id, house }: Company) {
  await call('desktop/hr.StaffDimission/handleDimission', {
    ...{ staff_id, expect_dimission_date: '2026-03-11', dimission_reason: 241 },
    ...{ apply_date: '2026-03-11', salary_settlement_date: '2026-03-31' },
  })
  // His last day is the 11th, so the house moves to the 12th before anything brings him back.
  house.to('2026-03-12')
}
/** He is expected again, and registers before his day. */
async function comeBack(company: Company, entry_time: string) {
  await leave(company)
  const { personnel, staff_id, call } = company
  const { data } = await personnel.get('desktop/hr.StaffDimission/backToJob', { staff_id })
  const back = { ...(data as { info: object }).info, staff_id, entry_time, is_register: 1 }
  await call('desktop/hr.StaffDimission/backToJob', back)
}

// Both ways must end in the same file. Who works here is confirmed by personnel; who comes back is
// planned for 2026-03-20 and begins when the house reaches that day, with no confirmation.
it.each([
  ['works here', () => Promise.resolve(), ({ confirm }: Company) => confirm()],
  [
    'comes back',
    (company: Company) => comeBack(company, '2026-03-20'),
    ({ house }: Company) => Promise.resolve(house.to('2026-03-20')),
  ],
])('adds to the file of who %s what he has written himself, and leaves the rest', async (_, come, begin) => {
  const company = await open()
  await come(company)
  const { write, form, file, house } = company
  // From here on, began holds what the page showed before personnel's corrections below.
  const { began, send } = await form()
  expect(began).toMatchObject({
    base: { id_card: 'E1', id_card_type: 4 },
    contact: { urgent_contact: '叶平', mailbox: 'old@example.com' },
    education: [{ school: '东湖大学' }],
  })

  // Personnel corrects his file while he has the page open, and once more after he has sent it.
  await write(9, { urgent_contact: '林音', urgent_contact_number: '13700000091', urgent_relation: '配偶' })
  // The row is read back and spread, so that the write changes this school and doesn't add
  // another: two schools are expected at the end, not three.
  const [school] = (await file()).staffEducation
  await write(6, { ...school, school: '东湖大学本部' })
  // The urgent contact goes out as 叶平, just as the page showed it, though the file says 林音 by now;
  // being unchanged, it must not win. The emptied qq is a change and must clear 10001. The first
  // school gets only a major, which has to meet the name that personnel corrected.
  await send(
    {
      contact: { ...began.contact, current_address: '文三路218号', qq: '' },
      education: [
        { ...began.education[0], major: '法学' },
        { school: '滨海学院', education: '404' },
      ],
      work: [{ work_unit: '远山商贸' }],
    },
    'diploma',
    'id_photo',
  )
  // Personnel's diploma comes a minute after his, so it must be the one that stays, while his
  // id_photo, which nobody else has sent, goes in.
  house.service.clock.advance(60_000)
  await write(9, { mailbox: 'new@example.com' })
  await write(13, {}, [picture('diploma')])
  const { diploma } = (await file()).papers
  await begin(company)

  expect(await file()).toMatchObject({
    ...{ urgent_contact: '林音', urgent_relation: '配偶', mailbox: 'new@example.com', english_name: 'Ye' },
    ...{ current_address: '文三路218号', qq: '' },
    papers: { diploma, id_photo: expect.stringContaining('/storage/') as string },
    staffEducation: [
      { school: '滨海学院', education_type: 38, full_time_cn: '' },
      { school: '东湖大学本部', major: '法学', remarks: '夜校', education_type: 37 },
    ],
    staffWork: [{ work_unit: '远山商贸' }],
  })
})

it('has his only school as his highest degree, also when he tells which one that was', async () => {
  const { write, file, form, confirm } = await open()
  const [school] = (await file()).staffEducation
  await write(6, { ...school, education: 0 })
  const { began, send } = await form()
  // In the first test, 404 came with a second school, which got education_type 38. Here it is told
  // of the only school, which must stay one row and keep its 37.
  await send({ education: [{ ...began.education[0], education: '404' }] })
  await confirm()
  expect(await file()).toMatchObject({
    staffEducation: [{ school: '东湖大学', education: 404, education_type: 37 }],
  })
})

it('puts name and number into his file as he corrects them, or says why not', async () => {
  const { personnel, staff_id, call, form, file, confirm } = await open()
  const { began, send } = await form()
  const corrected = { real_name: '叶知湫', mobile: '13800000003' }
  await send({ base: { ...began.base, ...corrected }, contact: { ...began.contact, ...corrected } })
  // The refusal must leave the file whole: the corrected name isn't written either, although only
  // the number is taken.
  expect(await confirm()).toMatchObject({ code: 422, msg: '该手机号已被使用' })
  expect(await file()).toMatchObject(ye)

  // Personnel asks him, and puts it right in what he has registered.
  const { data } = await personnel.get('desktop/hr.Staff/staffRelationInformation', { staff_id })
  const told = { ...(data as object), method: '5', mobile: '13900000009' }
  await call('desktop/hr.StaffEmployee/modify', told)
  expect(await confirm()).toMatchObject({ code: 200 })
  expect(await file()).toMatchObject({ real_name: '叶知湫', mobile: '13900000009', qq: '10001' })
})

it('adds up what he has written each time, and takes nothing out of his file', async () => {
  const { house, form, file, write, confirm } = await open()
  await write(5, { work_unit: '远山商贸', is_so_far: 1 })
  const first = await form()
  const address = { contact: { ...first.began.contact, current_address: '文三路218号' } }
  // The empty education list must not remove the school from the file. The job, saved as going on
  // with is_so_far 1, is given an end, so the file has to say is_so_far 0 later.
  await first.send({ ...address, education: [], work: [{ ...(first.began.work as unknown as Line[])[0], is_long: '0', end_date: '2026-02-28' }] }) // prettier-ignore
  await write(9, { qq: '10002' })
  const second = await form()
  // The page now shows both sides: the address and the job's end from his first answers, which
  // aren't confirmed yet, and the qq that personnel wrote after them.
  expect(second.began).toMatchObject({
    contact: { current_address: '文三路218号', qq: '10002' },
    education: [{ school: '东湖大学' }],
    work: [{ work_unit: '远山商贸', is_long: 0, end_date: '2026-02-28' }],
  })
  await second.send({ contact: { ...second.began.contact, wechat_number: 'ye' } })
  house.service.clock.advance(60_000)
  await confirm()
  expect(await file()).toMatchObject({
    ...{ current_address: '文三路218号', qq: '10002', wechat_number: 'ye' },
    staffEducation: [{ school: '东湖大学' }],
    staffWork: [{ work_unit: '远山商贸', is_so_far: 0, end_date: '2026-02-28' }],
  })
  // Nor does it come back when it is confirmed once more.
  await write(9, { wechat_number: 'ye2' })
  // Taking over empties the list of names that he wrote himself, so a second confirmation finds no
  // word of his own to put over ye2.
  expect(await confirm()).toMatchObject({ code: 200 })
  expect(await file()).toMatchObject({ wechat_number: 'ye2' })
})

it('leaves the day on which he became a regular employee where he has had no probation', async () => {
  const { write, file, form, confirm } = await open()
  // Confirming also writes the terms of his place, not just his answers, so a day that was worked
  // out anew would replace 2026-03-11 here.
  const regular = { employee_status: 53, probation_type: 69, to_formal_time: '2026-03-11' }
  await write(2, regular)
  const { began, send } = await form()
  await send({ contact: { ...began.contact, qq: '10002' } })
  expect(await confirm()).toMatchObject({ code: 200 })
  expect(await file()).toMatchObject({ ...regular, qq: '10002' })
})

it('tells those who agree of no day on which somebody without a probation is still to become regular', async () => {
  const { house, write, personnel, staff_id } = await open()
  await write(2, { employee_status: 52, probation_type: 72, to_formal_time: '2026-06-11' })
  const { data } = await personnel.get('desktop/hr.Staff/staffRelationInformation', { staff_id })
  const { staff_employee_id } = data as { staff_employee_id: number }
  const entry = await personnel.get('desktop/hr.StaffEmployee/induction', { staff_employee_id })
  const { info } = entry.data as { info: object }
  const settled = { ...info, entry_time: '2026-03-11', probation_type: 69, approval_status: 1 }
  expect(await personnel.post('desktop/hr.StaffEmployee/induction', settled)).toMatchObject({ code: 200 })
  const [asked] = house.approvals.store.runningFor(1001, ye.mobile)
  // The line has to be there with an empty value. Neither a missing line nor the 2026-06-11 from
  // his file will do.
  expect(asked!.lines).toContainEqual(['转正日期', ''])
})

it('is found on his number, and no longer on a wrong one that personnel has put right', async () => {
  const { house, call, file, staff_id, form } = await open()
  // Since call throws on a refusal, a number that finds nobody must still be answered with 200 and
  // an empty list.
  const found = async (mobile: string) => {
    house.service.clock.advance(120_000)
    await call('phone/entry.Registration/code', { mobile })
    return call<object[]>('phone/entry.Registration/messages', { mobile, code: '888888' })
  }
  const { began, send } = await form()
  await send({ contact: { ...began.contact, qq: '10002' } })
  const right = { real_name: '叶知湫', mobile: '13900000009' }
  await call('desktop/hr.Staff/edit', { ...(await file()), ...right, staff_id })
  expect(await found(ye.mobile)).toEqual([])
  expect(await found(right.mobile)).toHaveLength(1)
})

// The second column is spliced into json_set as further arguments, hence its leading comma. In an
// UPDATE, SQLite reads columns as they were before it, so worked_as gets the old hired although
// the same statement sets $.hired to 0. The copy says qq 1: who works here must see 10001 from the
// file, who comes back must see 1.
it.each([
  ['works here', '', '10001'],
  [
    'comes back, with what personnel has written down',
    ", '$.hired', 0, '$.worked_as', hired, '$.state', 'pending'",
    '1',
  ],
])(
  'shows the file as it is now to who was asked by an earlier version, which kept a copy, and %s',
  async (_, more, qq) => {
    // The data lies on disk because a second house has to open what the first one left. The folder
    // is removed at the end even if the test fails.
    const data = mkdtempSync(join(tmpdir(), 'velqa-registrations-'))
    onTestFinished(() => rmSync(data, { recursive: true, force: true }))
    const { house: before } = await open(openTestHouse({ data }))
    const line = (school: string, since: string) => `
    INSERT INTO candidate_background (customer_id, create_time, update_time, data)
      SELECT customer_id, create_time, datetime(create_time, '${since}'), json_object('staff_employee_id', id,
        'part', 'staffEducation', 'row', json_object('school', '${school}')) FROM candidates WHERE hired > 0;`
    // The rows are inserted first because they are selected by hired > 0, and the UPDATE sets
    // $.hired to 0 in the second case. Taking out $.wrote leaves no record of which answers are
    // his own, and without its schema_steps the module has no steps on record when the next house
    // opens.
    before.service.db.exec(`
    ${line('东湖大学', '0 days')} ${line('西湖大学', '1 day')}
    UPDATE candidates SET data = json_remove(json_set(data, '$.qq', '1'${more}), '$.wrote') WHERE hired > 0;
    DELETE FROM schema_steps WHERE module = 'registrations'`)
    before.close()

    const house = openTestHouse({ data })
    const phone = async <T>(name: string, input: object) =>
      (await house.as(5).post(`phone/entry.Registration/${name}`, input)).data as T
    await phone('code', { mobile: ye.mobile })
    const [{ address }] = await phone<[{ address: string }]>('messages', { ...ye, code: '888888' })
    const where = Object.fromEntries(new URL(address).searchParams)
    // 东湖大学 stands both in the file and in the inserted rows, but must show once and with the
    // file's remarks. 西湖大学, which only the rows have, is added.
    expect(await phone('open', where)).toMatchObject({
      answers: {
        contact: { qq },
        education: [{ school: '东湖大学', remarks: '夜校' }, { school: '西湖大学' }],
      },
    })
    house.close()
  },
)
