/*
 * Plays through how somebody expected by the company becomes an employee, sending the same posts
 * that personnel, colleagues and she herself would send. Each test opens its own house with
 * open(), whose helpers share that house and its clock. The usual path is to write her down, let
 * her register, plan her first day, move the clock with house.to and then read the list or her
 * file. Order matters: what is due on a day shows only after the clock has reached it, and her
 * file can be read only once she is on the staff.
 */
import { expect, it } from 'vitest'
import { openTestHouse } from '../../testing.ts'
import { checkCharacter } from '../employees/resident-id.ts'

/**
 * house.as(7) acts as this woman wherever she joins by herself, so the name and number here have
 * to stay those of that account.
 */
const gu = { real_name: '顾南星', mobile: '13800000007' }

/** She is expected on 20 March, on probation for a month, and has an account in no company. */
function open(who = gu) {
  // Each call gets a house of its own. Tests may therefore move the clock and use up numbers
  // without regard to one another.
  const house = openTestHouse()
  const personnel = house.as(5)
  // Two departments, so that a test can tell which one won: she is planned for the first, while
  // the roster entry puts her into the second.
  const [depart_id, elsewhere] = [3, 27].map((one) => house.people.staff(house.as(one).staff_id)!.depart_id)
  // Posts as personnel and throws on any reply but 200, so a step of the preparation can't fail
  // unnoticed. The error carries the reply's message, which lets a test match a refusal with
  // toThrow. Tests that need the bare reply post through house.as(5) instead.
  async function call<T>(path: string, form: object = {}, files?: Parameters<typeof personnel.post>[2]) {
    const reply = await personnel.post(path, form, files)
    if (reply.code !== 200) throw new Error(`${path}: ${reply.msg}`)
    return reply.data as T
  }
  // Unlike call, this doesn't look at the code of the reply. A refused read shows only where its
  // data is used.
  const get = async <T>(path: string, query: object = {}) => (await personnel.get(path, query)).data as T

  // Writes her down without settling her first day; that takes plan. What is in `more` comes last
  // and replaces the defaults, as with is_register or another name.
  async function expected(more: object = {}) {
    const { staff_employee_id } = await call<{ staff_employee_id: number }>('desktop/hr.StaffEmployee/add', {
      ...{ ...who, expect_entry_date: '2026-03-20', depart_id, work_location: '三楼', ...more },
    })
    return staff_employee_id
  }
  // Probation ends exactly a month after the first day, from 20 March to 20 April. Tests that
  // shift the first day check that the end moves along with it. The two salaries differ so that
  // mixing them up would show.
  const planned = {
    ...{ depart_id, entry_time: '2026-03-20', company_age_start_time: '2026-03-20', salary_type: 1 },
    ...{ probation_type: 70, expect_to_formal_time: '2026-04-20', work_location: '三楼' },
    ...{ probation_salary: '8000', regular_salary: '10000' },
  }
  // With a day still ahead she stays among the expected until house.to reaches it. With 2026-03-11
  // she has begun when this returns, and several tests call staffId or file straight afterwards.
  // With approval_status 1 the plan goes to others for a decision first.
  const plan = (staff_employee_id: number, more: object = {}) =>
    call('desktop/hr.StaffEmployee/induction', { staff_employee_id, ...planned, ...more })

  const sign = { field: 'sign', name: 'sign.png', type: 'image/png', bytes: Buffer.from('x') }
  /** She registers on her phone, with the address of her invitation. */
  async function register(answer: (known: Record<string, object>) => object) {
    const { mobile } = who
    house.service.clock.advance(120_000)
    await call('phone/entry.Registration/code', { mobile })
    // The message is fetched anew at each registration, because every candidate gets a secret of
    // his own and a changed number renews it.
    const sent = await call<{ address: string }[]>('phone/entry.Registration/messages', {
      mobile,
      code: '888888',
    })
    // What the address carries in its query is all that identifies her. The same values open the
    // form and send it.
    const where = Object.fromEntries(new URL(sent[0]!.address).searchParams)
    const { answers } = await call<{ answers: Record<string, object> }>(
      'phone/entry.Registration/open',
      where,
    )
    // `answer` is given what the form already knows, so a test can ignore that and tell
    // everything, or return it with a single correction. The same small image is sent a second
    // time as the diploma, which is where the diploma in the file comes from.
    await call('phone/entry.Registration/send', { ...where, answers: answer(answers) }, [
      sign,
      { ...sign, field: 'diploma' },
    ])
  }

  const awaited = async () =>
    (await get<{ list: { data: { real_name: string }[] } }>('desktop/hr.StaffEmployee/list')).list.data.some(
      ({ real_name }) => real_name === who.real_name,
    )
  // Finds her by name among all who work anywhere in the house, taking the first match. Before she
  // has begun there is none and this throws, so it also fails a test in which she should have
  // begun but hasn't.
  const staffId = () =>
    house.people.everybody().find(({ real_name }) => real_name === who.real_name)!.staff_id
  // Puts together one object from four parts of the staff record, so that a test can compare
  // everything with a single toMatchObject. `pay` lists the probation salary first, then the
  // regular one. `growth` joins date and event, the latest first, as the expectations show.
  async function file() {
    const part = async (type: number) =>
      get<{ info: Record<string, unknown>; list: { date: string; describe: string }[] }>(
        'desktop/hr.Staff/info',
        {
          type,
          staff_id: staffId(),
        },
      )
    const [{ list }, { info: person }, { info: pay }, { info: papers }] = [
      await part(0),
      await part(2),
      await part(4),
      await part(6),
    ]
    const { probation_salary, regular_salary } = pay
    return {
      ...person,
      pay: [probation_salary, regular_salary],
      diploma: papers.diploma,
      growth: list.map(({ date, describe }) => `${date} ${describe}`),
    }
  }
  return { house, depart_id, elsewhere, call, get, expected, plan, register, awaited, staffId, file }
}
type Company = ReturnType<typeof open>

/**
 * Her sex is left out on purpose of the comparison below: it has to come from the identity number,
 * whose seventeenth digit is even for a woman.
 */
const told = {
  base: { real_name: gu.real_name, id_card_type: 1, id_card: '320599199604121220', birth_lunar: '1' },
  contact: { mobile: gu.mobile, urgent_contact: '顾平', urgent_contact_number: '13700000090' },
  education: [{ school: '东湖大学', education: 405, start_date: '2015-09-01' }],
}
/**
 * What must have reached her file from `told`. The sex of 2 is read from the identity number,
 * birth_lunar went out as text and is expected as a number, and of the diploma only the storage
 * path is checked since its file name isn't fixed.
 */
const inFile = {
  ...{ id_card: '320599199604121220', sex: 2, birth_lunar: 1, urgent_contact: '顾平' },
  staffEducation: [expect.objectContaining({ school: '东湖大学' })],
  diploma: expect.stringContaining('/storage/'),
}

/**
 * Each row holds a label, the way she comes, and what her file must show for that way besides the
 * common part. In the first row personnel types a place and a document type of its own: the typed
 * place wins over the planned one, but the document she registered with stays. The first test
 * below recognises that row by the identity of its last object, so don't copy it.
 */
const WAYS: [how: string, comes: (company: Company) => Promise<unknown>, file: object][] = [
  [
    'the roster',
    ({ call, elsewhere }) =>
      call('desktop/hr.Staff/add', {
        ...{ ...gu, id_card_type: 4, depart_id: elsewhere, work_location: '五楼' },
        ...{ entry_time: '2026-03-16', employee_status: 52 },
      }),
    { work_location: '五楼', id_card_type: 1 },
  ],
  [
    'the code of the company',
    async ({ house, get, call }) => {
      const apply = { customer_id: 1001, real_name: gu.real_name, apply_reason: '新同事' }
      // She applies herself, as an account outside the company; personnel then accepts the
      // application from its own list.
      await house.as(7).post('desktop/staff.Company/nonStaffApplyJoin', apply)
      const { list } = await get<{ list: { data: [object] } }>('desktop/hr.NonStaffApply/list')
      await call('desktop/hr.NonStaffApply/toExamine', { ...list.data[0], apply_status: 2 })
    },
    { work_location: '三楼' },
  ],
  [
    'an invitation',
    async ({ house }) => {
      const own = house.as(7)
      // The invitation is put straight into the house. Only her acceptance goes through a post.
      house.people.invite(own.staff_account_id, 1001)
      await own.post('desktop/staff.Company/JoinCompany', { customer_id: [1001] })
    },
    { work_location: '三楼' },
  ],
]
it.each(WAYS)(
  'gives who comes before the planned day, by %s, what is still missing',
  async (_, comes, more) => {
    const company = open()
    const { house, depart_id, elsewhere, awaited, file } = company
    const id = await company.expected({ is_register: 1 })
    await company.register(() => told)
    await company.plan(id)
    house.to('2026-03-16')
    await comes(company)
    // She comes four days early, and probation keeps its length: planned from 20 March to 20
    // April, it now runs from 16 March to 16 April. Department and workplace are those of the plan
    // unless the roster entry named others.
    const known = {
      ...{
        entry_time: '2026-03-16',
        depart_id: more === WAYS[0]![2] ? elsewhere : depart_id,
        ...inFile,
        ...more,
      },
      ...{ employee_status: 52, probation_type: 70, to_formal_time: '2026-04-16' },
      pay: ['8000.00', '10000.00'],
    }
    expect(await awaited()).toBe(false)
    expect(await file()).toMatchObject(known)
    // On the day first planned nothing may happen a second time. The old plan must be used up by
    // her early start, or it would overwrite her dates.
    house.to('2026-03-20')
    expect(await file()).toMatchObject(known)
  },
)

// An undecided request ends as withdrawn, with 332, once she has begun. A granted one keeps 330,
// even where its withdrawal was already asked for: that withdrawal lapses, and the notice says
// that the entry remains valid.
it.each([
  ['undecided', 'earlier', 332, '顾南星已入职，顾南星的入职申请已自动撤销'],
  ['granted', 'earlier', 330, '顾南星的入职申请已通过'],
  ['to be taken back', 'earlier', 330, '顾南星已入职，原入职仍然有效'],
  ['to be taken back', 'on her day', 330, '顾南星已入职，原入职仍然有效'],
])(
  'asks nobody any more about who has begun: her request was %s, she came %s',
  async (how, when, approval_status, content) => {
    const company = open()
    const { house, plan, expected, call, get } = company
    await plan(await expected(), { approval_status: 1 })
    const { list } = await get<{ list: { data: { staffApproval?: { staff_approval_id: number } }[] } }>(
      'desktop/hr.StaffEmployee/list',
    )
    const { staff_approval_id } = list.data.find(({ staffApproval }) => staffApproval)!.staffApproval!
    // Agrees to whatever is open on this request at the moment: first to the entry itself, and
    // after a revoke it would be to the withdrawal. The third and fourth rows leave that second
    // decision out.
    const decide = () =>
      house.as(2).post('desktop/approval.StaffApproval/approvalAction', { staff_approval_id, type: 1 })
    if (how !== 'undecided') expect((await decide()).code).toBe(200)
    if (how === 'to be taken back')
      await call('desktop/approval.StaffApproval/revoke', { staff_approval_id, remarks: '岗位取消' })
    // On 20 March the granted plan takes her on by itself. On 16 March nothing is due yet, so she
    // has to be entered through the roster.
    house.to(when === 'earlier' ? '2026-03-16' : '2026-03-20')
    if (when === 'earlier') await WAYS[0]![1](company)
    expect(house.approvals.store.get(staff_approval_id)).toMatchObject({ approval_status })
    expect(house.as(5).pushed.at(-1)).toMatchObject({ notice_data: { content } })
  },
)

it.each(WAYS)('leaves what a colleague has asked for her as she comes by %s', async (_, comes) => {
  const company = open()
  const { house, depart_id } = company
  const head = house.as(25)
  async function ask() {
    const form = {
      applicant_name: gu.real_name,
      mobile: gu.mobile,
      sex: 2,
      depart_id,
      entry_date: '2026-03-20',
    }
    const { data } = await head.post('desktop/approval.StaffApproval/sendEmployeeApproval', form)
    return data as { staff_approval_id: number }
  }
  // Both requests are sent before either is decided, so that on her arrival one is settled and the
  // other still open. The array awaits them in order, so the names fit.
  const [granted, undecided] = [await ask(), await ask()]
  await house.as(2).post('desktop/approval.StaffApproval/approvalAction', { ...granted, type: 1 })
  house.to('2026-03-16')
  await comes(company)
  const status = ({ staff_approval_id: id }: typeof granted) => house.approvals.store.get(id)!.approval_status
  expect([status(granted), status(undecided)]).toEqual([330, 332])
  const content = '顾南星已入职，顾南星的入职申请已自动撤销'
  // The last notice goes to the head who asked, not to personnel, and concerns the undecided
  // request.
  expect(head.pushed.at(-1)).toMatchObject({ notice_data: { content } })
})

// A candidate who exists only because of the request is given up when it is taken back. One whom
// personnel had written down before stays pending. `undo` in candidates.ts tells them apart by
// is_requested.
it('awaits nobody any more whose request was granted and taken back, unless personnel did before', async () => {
  for (const isExpected of [false, true]) {
    const { house, depart_id, expected, awaited, call, get } = open()
    if (isExpected) await expected()
    const head = house.as(25)
    const decide = (id: object) =>
      house.as(2).post('desktop/approval.StaffApproval/approvalAction', { ...id, type: 1 })
    const entry = { applicant_name: gu.real_name, mobile: gu.mobile, sex: 2, entry_date: '2026-03-20' }
    // The second round shows that a request taken back stands in the way of no new one, and that
    // her state is judged afresh each time.
    for (let time = 0; time < 2; time++) {
      const sent = await head.post('desktop/approval.StaffApproval/sendEmployeeApproval', {
        ...entry,
        depart_id,
      })
      const id = sent.data as { staff_approval_id: number }
      await decide(id)
      expect(await awaited()).toBe(true)
      await head.post('desktop/approval.StaffApproval/revoke', { ...id, remarks: '岗位取消' })
      // Taking back a granted request needs consent too. This second decision agrees to the
      // withdrawal, not to the entry.
      await decide(id)
      expect(house.approvals.store.get(id.staff_approval_id)).toMatchObject({ approval_status: 332 })
      expect(await awaited()).toBe(isExpected)
    }
    // Neither case lets her begin on the day that was asked for, because `undo` also clears
    // is_auto. Being expected alone starts nobody.
    house.to('2026-03-20')
    expect(house.people.staffOf(house.as(7).staff_account_id, 1001)).toBeUndefined()
    // She was never given up in this case, so there is nobody to bring back from that list.
    if (isExpected) continue
    // Personnel waits for her all the same.
    const { list } = await get<{ list: { data: { staff_employee_id: number }[] } }>(
      'desktop/hr.StaffEmployee/giveUpList',
    )
    const { staff_employee_id } = list.data[0]!
    await call('desktop/hr.StaffEmployee/modifyStatus', { staff_employee_id: [staff_employee_id] })
    expect(await awaited()).toBe(true)
  }
})

it.each([
  ['list', 'desktop/hr.StaffEmployee/edit', {}],
  ['record', 'desktop/hr.StaffEmployee/modify', { method: '1' }],
])('plans the first day anew when it is changed in the %s of those to come', async (_, path, more) => {
  const { house, expected, plan, call, get, awaited, file } = open()
  const staff_employee_id = await expected()
  await plan(staff_employee_id)
  const { info } = await get<{ info: object }>('desktop/hr.StaffEmployee/edit', { staff_employee_id })
  // The form is returned whole, as a browser would do, with only the day altered. Since she was
  // planned to begin by herself, `change` passes the new day on through plannedDayMoves.
  await call(path, { ...info, ...more, staff_employee_id, expect_entry_date: '2026-03-25' })
  // The old day, 20 March, has passed by now. Still being awaited proves that the former plan
  // didn't run.
  house.to('2026-03-24')
  expect(await awaited()).toBe(true)
  house.to('2026-03-25')
  // Everything that hung on the first day has moved by the same five days, so probation ends on 25
  // April instead of 20 April. The salaries are untouched.
  expect(await file()).toMatchObject({
    ...{ entry_time: '2026-03-25', company_age_start_time: '2026-03-25', to_formal_time: '2026-04-25' },
    pay: ['8000.00', '10000.00'],
  })
})

it('makes somebody regular on the day that his file says last, and not at all once that is revoked', async () => {
  const { house, expected, plan, call, get, staffId, depart_id, file } = open()
  await plan(await expected(), { entry_time: '2026-03-11', expect_to_formal_time: '2026-04-11' })
  const staff_id = staffId()
  const form = { staff_id, depart_id, regular_salary: '11000' }
  // Settles that she becomes regular on the given day, each time with 11000 instead of the planned
  // 10000, so that the salary tells later whether this or the plan took effect.
  const settle = (to_formal_time: string) =>
    call('desktop/hr.StaffTurnRegular/handleInduction', { ...form, to_formal_time })
  await settle('2026-04-01')
  expect(await file()).toMatchObject({ employee_status: 52, to_formal_time: '2026-04-01' })
  await call('desktop/hr.StaffTurnRegular/revoke', { staff_id })
  // Revoking restores the day that her entry had set, 11 April, not an empty one.
  expect(await file()).toMatchObject({ employee_status: 52, to_formal_time: '2026-04-11' })

  await settle('2026-04-01')
  const { info } = await get<{ info: object }>('desktop/hr.Staff/info', { type: 1, staff_id })
  await call('desktop/hr.Staff/modify', { ...info, method: 2, to_formal_time: '2026-04-15' })
  const later = { staff_id: [staff_id], expect_to_formal_time: '2026-04-20' }
  // This changes the day although it goes through get, which doesn't throw on a refusal. The
  // checks on 19 and 20 April are what prove that it worked.
  await get('desktop/hr.StaffTurnRegular/batchModifyToFormalDate', later)
  house.to('2026-04-19')
  expect(await file()).toMatchObject({ employee_status: 52, pay: ['8000.00', '10000.00'] })
  house.to('2026-04-20')
  // The day was 1 April, then 15 April, then 20 April, and only the last counts: growth has a
  // single entry for becoming regular. The salary of 11000 from the settlement survives both
  // moves.
  expect(await file()).toMatchObject({
    ...{ employee_status: 53, to_formal_time: '2026-04-20', pay: ['8000.00', '11000.00'] },
    growth: ['2026-04-20 转正', '2026-03-11 入职'],
  })
})

// The second row names no day, so the default of 20 March applies, which is also the planned first
// day. The first row asks for status 52 and the second proposes a day for the end of probation;
// without probation neither may have any effect.
it.each([
  ['at once', { entry_time: '2026-03-11', employee_status: 52 }, '2026-03-11'],
  ['also if a day was proposed before', { employee_status: 53, expect_to_formal_time: '2026-06-20' }],
])('makes a regular employee of who has no probation, %s', async (_, more, day = '2026-03-20') => {
  const { house, expected, plan, file } = open()
  await plan(await expected(), { probation_type: 69, ...more })
  house.to(day)
  // Growth must hold the entry alone. A separate line for becoming regular would mean that a
  // probation had been run after all.
  expect(await file()).toMatchObject({ employee_status: 53, to_formal_time: '', growth: [`${day} 入职`] })
})

it('takes on who has no probation and begins later than was granted, and who is ticked with her', async () => {
  const { house, expected, depart_id, call, get, file, awaited } = open()
  const asked = {
    applicant_name: gu.real_name,
    mobile: gu.mobile,
    sex: 2,
    depart_id,
    entry_date: '2026-03-20',
  }
  const { staff_approval_id } = await call<{ staff_approval_id: number }>(
    'desktop/approval.StaffApproval/sendEmployeeApproval',
    { ...asked, probation_type: 69, expect_to_formal_time: '2026-03-20' },
  )
  const decision = { staff_approval_id, type: 1 }
  for (const by of [2, 1]) await house.as(by).post('desktop/approval.StaffApproval/approvalAction', decision)
  const { list } = await get<{ list: { data: { real_name: string; staff_employee_id: number }[] } }>(
    'desktop/hr.StaffEmployee/list',
  )
  const { staff_employee_id } = list.data.find(({ real_name }) => real_name === gu.real_name)!
  const { info } = await get<{ info: object }>('desktop/hr.StaffEmployee/edit', { staff_employee_id })
  // The request set the end of probation on the first day itself. Moving that day from 20 to 25
  // March must move both, or she would become regular before she began.
  const later = { ...info, staff_employee_id, expect_entry_date: '2026-03-25' }
  await call('desktop/hr.StaffEmployee/edit', later)
  house.to('2026-03-24')
  expect(await awaited()).toBe(true)
  const other = await expected({ real_name: '叶知秋', mobile: '13900000001' })
  // The other one was due on 20 March and is ticked together with her on the 24th, a day before
  // she is due. Taking both on in one go must not disturb her later start.
  await call('desktop/hr.StaffEmployee/batchInduction', { staff_employee_id: [other, staff_employee_id] })
  house.to('2026-03-25')
  expect(await file()).toMatchObject({ employee_status: 53, to_formal_time: '2026-03-25' })
})

it('takes nobody for a man of whom nobody has said so', async () => {
  const ye = { real_name: '叶知秋', mobile: '13900000001' }
  const { house, expected, plan, register, file, staffId } = open(ye)
  // Which kinds of leave are offered depends on the sex in the file, so this shows from outside
  // what the house takes somebody for.
  const kinds = () => house.leaves.kindsFor(house.people.staff(staffId())!).map((kind) => kind.vacation_name)
  const id = await expected({ is_register: 1 })
  await plan(id, { entry_time: '2026-03-11' })
  expect(await file()).toMatchObject({ sex: 0 })
  // As long as the sex is 0, both maternity and paternity leave are offered; nothing is ruled out
  // by a guess.
  expect(kinds()).toEqual(expect.arrayContaining(['产假', '陪产假']))
  await register(() => ({
    ...{ ...told, base: { ...told.base, ...ye }, contact: { ...told.contact, ...ye } },
  }))
  // She has begun already, and having it done once more is allowed by `ready`. Here it follows her
  // registration, so that her file can take over what she told.
  await plan(id, { entry_time: '2026-03-11' })
  // The list has to hold exactly one school, whatever it contains, since toMatchObject compares
  // the length of arrays.
  expect(await file()).toMatchObject({ sex: 2, staffEducation: [{}] })
  expect(kinds()).not.toContain('陪产假')
})

it('keeps what has happened, and what is known, of somebody who comes back', async () => {
  const { house, expected, plan, register, call, get, staffId, file } = open()
  const id = await expected({ is_register: 1 })
  await register(() => told)
  await plan(id, { entry_time: '2026-03-11', expect_to_formal_time: '2026-03-31' })
  const staff_id = staffId()
  // Makes her regular with effect from her first day, which later accounts for two entries of 11
  // March in her growth.
  await call('desktop/hr.Staff/modify', {
    ...{ method: 2, staff_id, entry_time: '2026-03-11', employee_type: 43 },
    ...{ employee_status: 53, to_formal_time: '2026-03-11' },
  })
  house.to('2026-03-20')
  await call('desktop/hr.StaffDimission/handleDimission', {
    ...{ staff_id, expect_dimission_date: '2026-03-20', dimission_reason: 241 },
    ...{ apply_date: '2026-03-20', salary_settlement_date: '2026-03-20' },
  })
  house.to('2026-04-01')
  const { info } = await get<{ info: object }>('desktop/hr.StaffDimission/backToJob', { staff_id })
  const back = { ...info, staff_id, entry_time: '2026-04-01', is_register: 1 }
  await call('desktop/hr.StaffDimission/backToJob', back)
  // The form knows what the file does, and she only puts right what is wrong.
  await register((known) => ({ ...known, contact: { ...known.contact, urgent_contact: '顾安' } }))
  const { staff_employee_id } = await get<{ staff_employee_id: number }>(
    'desktop/hr.Staff/staffRelationInformation',
    { staff_id },
  )
  // She can be leaving once more by then, and has begun anew all the same.
  await call('desktop/hr.StaffDimission/handleDimission', {
    ...{ staff_id, expect_dimission_date: '2026-04-30', dimission_reason: 241 },
    ...{ apply_date: '2026-04-01', salary_settlement_date: '2026-04-30' },
  })
  // She last left on 20 March, so the 19th is a day too early. call puts the path before the
  // message, and toThrow is content with finding the text inside.
  const early = plan(staff_employee_id, { entry_time: '2026-03-19' })
  await expect(early).rejects.toThrow('入职日期早于上次的离职日期2026-03-20')
  await plan(staff_employee_id, { entry_time: '2026-04-01' })
  // The history of both employments stands in one file, the latest first. Her planned leaving on
  // 30 April is absent because that day hasn't come. The corrected contact has replaced the old
  // one, and all else from her first registration is still there.
  expect(await file()).toMatchObject({
    ...{ ...inFile, urgent_contact: '顾安' },
    growth: ['2026-04-01 入职', '2026-03-20 离职', '2026-03-11 转正', '2026-03-11 入职'],
  })
})

it('comes as who she is when she has another number by then', async () => {
  const shen = { real_name: '沈清秋', mobile: '13800000041' }
  const { house, call, expected, plan } = open(shen)
  const her = house.as(41)
  await plan(await expected())
  const mobile = '13911110020'
  await her.post('desktop/staff.MyInfo/SenSmsForEditMobile', { mobile })
  // The change happens between planning and beginning. The candidate was written down with the old
  // number, so he has to follow the account, or a second person would begin on 20 March.
  await her.post('desktop/staff.MyInfo/EditMobile', { mobile, code: '888888' })
  house.to('2026-03-20')
  const works = house.people.everybody().filter(({ real_name }) => real_name === shen.real_name)
  const { staff_account_id } = her
  // Exactly two jobs, the one she already had and the new one, both under one account and with the
  // new number.
  expect(works).toMatchObject([
    { staff_account_id, mobile },
    { staff_account_id, mobile },
  ])
  // Nobody is known by the old one any more.
  await call('desktop/hr.Staff/add', { ...gu, mobile: shen.mobile, depart_id: 4003, id_card_type: 4 })
})

it('leaves the number of who was written down by mistake to others', async () => {
  const { house, call, expected } = open()
  const { depart_id, staff_id: colleague } = house.people.staff(house.as(3).staff_id)!
  const mobile = '13911110052'
  const add = async (real_name: string) => {
    const form = { real_name, mobile, depart_id, id_card_type: 4 }
    return (await call<{ staff_id: number }>('desktop/hr.Staff/add', form)).staff_id
  }
  const remove = (staff_id: number) => call('desktop/hr.Staff/delete', { staff_id: [staff_id] })
  // The second person gets the same number right after the first is deleted. This passes only if a
  // deleted entry no longer holds on to it.
  await remove(await add('石二'))
  await remove(await add('石三'))
  const info = house.people.staff(colleague)!
  // The form calls the first day entry_time while the record has entry_date, so it is handed over
  // by hand. The colleague then takes the number that two deleted people had before.
  await call('desktop/hr.Staff/edit', { ...info, entry_time: info.entry_date, mobile })
  expect(house.people.staff(colleague)).toMatchObject({ mobile })
  await expected()
})

it('has the birthday of the number that personnel puts right in a registration', async () => {
  const { house, call, get, expected, plan, register, file } = open()
  const staff_employee_id = await expected({ is_register: 1 })
  await plan(staff_employee_id)
  // Only the first seventeen characters are written out, and the check character is computed, so
  // both numbers are valid. They differ in the birthday: 27 April 1961 and 15 March 1991.
  const [wrong, right] = ['32059919610427002', '32059919910315001'].map((one) => one + checkCharacter(one))
  const urgent = { urgent_contact: '顾平', urgent_contact_number: '13700000090' }
  await register(({ base, contact, ...others }) => ({
    ...{ ...others, contact: { ...contact, ...urgent } },
    base: { ...base, id_card_type: 1, id_card: wrong, birth: '1961-04-27' },
  }))
  const told = await get<object>('desktop/hr.StaffEmployee/info', { staff_employee_id })
  // Whatever the record showed goes back with it, and only the number is corrected. The birthday
  // must then follow the new number, as `change` lets toldByCard override what was given.
  await call('desktop/hr.StaffEmployee/modify', { ...told, staff_employee_id, method: 2, id_card: right })
  house.to('2026-03-20')
  expect(await file()).toMatchObject({ id_card: right, birth: '1991-03-15' })
})

it('comes back with the name and the number that have been put right since', async () => {
  const { house, depart_id, call, get } = open()
  const staff = { real_name: '石六', mobile: '13911110063', depart_id, id_card_type: 4 }
  const { staff_id } = await call<{ staff_id: number }>('desktop/hr.Staff/add', staff)
  await call('desktop/hr.StaffDimission/handleDimission', {
    ...{ staff_id, expect_dimission_date: '2026-03-11', dimission_reason: 241 },
    ...{ apply_date: '2026-03-11', salary_settlement_date: '2026-03-31' },
  })
  house.to('2026-03-12')
  const { info: back } = await get<{ info: object }>('desktop/hr.StaffDimission/backToJob', { staff_id })
  const again = { ...back, staff_id, entry_time: '2026-03-20', employee_status: 52 }
  await call('desktop/hr.StaffDimission/backToJob', again)
  const right = { real_name: '石陆', mobile: '13911110064' }
  // The correction is made in the file of the former employee, not in the entry of the candidate.
  // The list must show it all the same, since nobody had written down anything different there.
  await call('desktop/hr.Staff/edit', { ...staff, entry_time: '2026-03-11', ...right, staff_id })
  const { list } = await get<{ list: { data: object[] } }>('desktop/hr.StaffEmployee/list')
  expect(list.data).toContainEqual(expect.objectContaining(right))
  house.to('2026-03-20')
  // She comes back under the same staff_id, with the corrected name and number.
  expect(house.people.staff(staff_id)).toMatchObject({ ...right, staff_status: 52 })
})

// The last day decides the case. The clock still stands at 11 March, so 31 March means that she is
// leaving and 11 March that she has left. The message names the right way for each.
it.each([
  ['is leaving', '2026-03-31', 54, '请在“离职管理”中放弃离职'],
  ['has left', '2026-03-11', 55, '请在“离职管理”中撤销离职或办理重新入职'],
])('lets a form that was open all the while bring back nobody who %s', async (_, last, now, msg) => {
  const { house, expected, plan, call, get, staffId } = open()
  const staff_employee_id = await expected()
  await plan(staff_employee_id, { entry_time: '2026-03-11', employee_status: 52 })
  const form = 'desktop/hr.StaffEmployee/induction'
  const { info } = await get<{ info: object }>(form, { staff_employee_id })
  // She works here already, and yet the form is sent for approval once more. That leaves a running
  // request which is decided only after her leaving has been entered.
  await call(form, { ...info, staff_employee_id, approval_status: 1 })
  const [{ staff_approval_id } = {}] = house.approvals.store.runningFor(1001, gu.mobile)
  const staff_id = staffId()
  await call('desktop/hr.StaffDimission/handleDimission', {
    ...{ staff_id, expect_dimission_date: last, dimission_reason: 241 },
    ...{ apply_date: '2026-03-11', salary_settlement_date: last },
  })
  expect((await house.as(5).post(form, { ...info, staff_employee_id })).msg).toBe(msg)
  // The list of states must have exactly three entries, with her present one as the third.
  expect(await get(form, { staff_employee_id })).toMatchObject({
    info: { employee_status: now },
    employee_status_list: [{}, {}, { id: now }],
  })
  const decision = { staff_approval_id, type: 1 }
  // Consent given late must not bring her back either: her status stays what the leaving made it.
  for (const by of [2, 1]) await house.as(by).post('desktop/approval.StaffApproval/approvalAction', decision)
  expect(house.people.staff(staff_id)).toMatchObject({ staff_status: now })
})

it('leaves the first day of somebody who has begun when a list that still shows him takes him on', async () => {
  const { expected, plan, call, file } = open()
  const staff_employee_id = await expected()
  await plan(staff_employee_id, { entry_time: '2026-03-11' })
  // She was expected on 20 March but began on the 11th. Taking her on from an outdated list must
  // not put the expected day in place of the real one.
  await call('desktop/hr.StaffEmployee/batchInduction', { staff_employee_id: [staff_employee_id] })
  expect(await file()).toMatchObject({ entry_time: '2026-03-11' })
})

/**
 * Only for the table below. Inside the tests `call` is the function from open() that posts, which
 * hides this one.
 */
const call = (name: string) => `desktop/hr.StaffEmployee/${name}`
/**
 * One day under three names, because induction, the list and the request of a colleague each call
 * it differently. Every way is thus given the same day, which lies before she left.
 */
const early = { entry_time: '2026-03-11', expect_entry_date: '2026-03-11', entry_date: '2026-03-11' }
it.each([
  ['taken on', call('induction'), {}],
  ['taken on with the consent of others', call('induction'), { approval_status: 1 }],
  ['ticked in the list', call('batchInduction'), {}],
  ['planned for another day', call('edit'), {}],
  ['asked for by a colleague', 'desktop/approval.StaffApproval/sendEmployeeApproval', { sex: 2 }],
])('begins nobody anew before he had last left, whichever way that is typed: %s', async (how, path, more) => {
  const { house, call, expected, plan, depart_id, staffId } = open()
  await call('desktop/hr.Staff/add', { ...gu, depart_id, id_card_type: 4, entry_time: '2026-03-02' })
  const staff_id = staffId()
  house.to('2026-03-20')
  await call('desktop/hr.StaffDimission/handleDimission', {
    ...{ staff_id, expect_dimission_date: '2026-03-20', dimission_reason: 241 },
    ...{ apply_date: '2026-03-20', salary_settlement_date: '2026-03-20' },
  })
  house.to('2026-04-01')
  const about = { ...gu, applicant_name: gu.real_name, depart_id, ...early, ...more }
  const isExpected = how !== 'asked for by a colleague'
  // Writing her down with so early a day is accepted; what gets refused is beginning on it. A
  // colleague's request needs no candidate, hence the 0.
  const staff_employee_id = isExpected ? await expected({ expect_entry_date: '2026-03-11' }) : 0
  // `change` checks the day of a returner only if she is to begin by herself. Without this valid
  // plan for 15 April the edit would pass.
  if (how === 'planned for another day') await plan(staff_employee_id, { entry_time: '2026-04-15' })
  const reply = await house.as(5).post(path, { ...about, staff_employee_id })
  expect(reply.msg).toBe('入职日期早于上次的离职日期2026-03-20')
  // The refusal must leave the old employment as it was, both her status and her first day.
  expect(house.people.staff(staff_id)).toMatchObject({ staff_status: 55, entry_date: '2026-03-02' })
})

it('takes on whose entry was asked for, also when a colleague has got her identity number by mistake since', async () => {
  const { house, expected, plan, register, get, call, staffId } = open()
  const id = await expected({ is_register: 1 })
  await register(() => told)
  await plan(id, { approval_status: 1 })
  const { info } = await get<{ info: object }>('desktop/hr.Staff/edit', { staff_id: house.as(3).staff_id })
  const { id_card } = told.base
  await call('desktop/hr.Staff/edit', { ...info, id_card_type: 1, id_card, sex: 0, birth: '' })
  const { staff_approval_id } = house.approvals.store.runningFor(1001, gu.mobile)[0]!
  const decision = { staff_approval_id, type: 1 }
  // By now a colleague's file has the same identity number. `ready` skips the check of documents
  // once the decision has been made, so the consent goes through. The code is checked here because
  // a bare post doesn't throw.
  expect(await house.as(2).post('desktop/approval.StaffApproval/approvalAction', decision)).toMatchObject({
    code: 200,
  })
  house.to('2026-03-20')
  expect(house.people.staff(staffId())).toMatchObject({ entry_date: '2026-03-20' })
})
