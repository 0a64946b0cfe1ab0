/*
 * Sends requests to a test house as a personnel member and reads back what the staff file then
 * holds. The first test follows one employee through hiring, planned changes, leaving, return and
 * deletion; the others settle who counts as the same person when a mobile number, a name or an
 * identity number is already known. Changes are planned with a date and take effect once the
 * house's clock is moved there with to, so the order of planning and moving matters. The tests
 * share no house: the first two open their own, and the later ones get one from withoutDong, in
 * which an employee has already left.
 */
import { expect, it } from 'vitest'
import { openTestHouse } from '../../testing.ts'
import { checkCharacter } from './resident-id.ts'

it('has at each step of a life in the company the file that a careful clerk would keep', async () => {
  const house = openTestHouse()
  const personnel = house.as(5)
  const { to } = house
  // A refused step throws with its path and message, so the test stops at the step that failed and
  // not at some later expectation.
  const done = async (path: string, form: object) => {
    const reply = await personnel.post(`desktop/hr.${path}`, form)
    if (reply.code !== 200) throw new Error(`${path}: ${reply.msg}`)
    return reply.data as Record<string, number>
  }
  // Two departments are taken from people who already work there: he starts in the first, and the
  // second is where he is moved to.
  const [depart_id, elsewhere] = [3, 27].map((who) => house.people.staff(house.as(who).staff_id)!.depart_id)
  const who = { real_name: '叶知秋', mobile: '13900000001' }

  // He is hired, on probation until April.
  const { staff_employee_id } = await done('StaffEmployee/add', {
    ...{ ...who, sex: 2, expect_entry_date: '2026-03-11', depart_id, work_location: '三楼' },
  })
  await done('StaffEmployee/induction', {
    ...{ staff_employee_id, depart_id, entry_time: '2026-03-11', work_location: '三楼', salary_type: 1 },
    ...{ probation_type: 70, expect_to_formal_time: '2026-04-11' },
    ...{ probation_salary: '8000', regular_salary: '10000' },
  })
  // The id is found by name because the reply to the induction isn't read. If the induction had
  // created nobody, the destructuring would throw here.
  const { staff_id } = house.people.everybody().find(({ real_name }) => real_name === who.real_name)!

  // One section of his file, chosen by number. The reply's code isn't checked, so a file that is
  // gone comes back as null, which the end of this test relies on.
  const part = async (type: number) =>
    (await personnel.get('desktop/hr.Staff/info', { type, staff_id })).data as {
      info: Record<string, unknown>
      list: Record<string, string>[]
      data: { content: string }[]
    }
  const growth = async () => (await part(0)).list.map(({ date, describe }) => `${date} ${describe}`)
  // Probation salary first, regular salary second, as strings with two decimals: the '8000' sent
  // above is read as '8000.00'.
  const pay = async () => {
    const { probation_salary, regular_salary } = (await part(4)).info
    return [probation_salary, regular_salary]
  }
  const job = async () => (await part(1)).info
  expect(await pay()).toEqual(['8000.00', '10000.00'])
  expect(await growth()).toEqual(['2026-03-11 入职'])

  // A raise for the time after it, a better agreement when it ends, and another department.
  const { info: earned } = (
    await personnel.get('desktop/hr.StaffChangeSalary/handleChangeSalary', { staff_id })
  ).data as { info: Record<'probation_item' | 'regular_item', { field_id: number }[]> }
  // The form's own pay items go back with it. Only the first gets a new amount, 12000, and the
  // rest return as they were given.
  const [basic, ...rest] = earned.regular_item
  // The item lists arrive as arrays but are sent as JSON strings, so both are overridden after the
  // spread of the form. The probation items are unchanged, which is why 8000.00 has to stay to the
  // end.
  await done('StaffChangeSalary/handleChangeSalary', {
    ...{ ...earned, staff_id, change_salary_reason: 151, change_salary_date: '2026-05-01' },
    regular_item: JSON.stringify([{ ...basic, salary: 12_000 }, ...rest]),
    probation_item: JSON.stringify(earned.probation_item),
  })
  // This takes him off probation on 2026-04-01, ten days before the date expected at his
  // induction, and with 11000 in place of 10000.
  await done('StaffTurnRegular/handleInduction', {
    ...{ staff_id, depart_id, to_formal_time: '2026-04-01', regular_salary: '11000' },
  })
  await done('StaffAbnormalRecord/handleAbnormal', {
    ...{ staff_id, abnormal_type: 81, change_department: elsewhere, date: '2026-04-10', approval_status: 0 },
  })
  // Three changes are planned by now, for 1 April, 10 April and 1 May. None of them may show
  // before its day.
  expect(await pay()).toEqual(['8000.00', '10000.00'])
  // One move of the clock passes two planned dates, so both the new salary of 1 April and the
  // department of 10 April must have been applied. The raise of 1 May still waits.
  to('2026-04-10')
  expect(await pay()).toEqual(['8000.00', '11000.00'])
  expect(await job()).toMatchObject({
    employee_status: 53,
    to_formal_time: '2026-04-01',
    depart_id: elsewhere,
  })
  // The raise was planned before the agreement that set 11000, yet it has the later date, so it
  // wins from this day on.
  to('2026-05-01')
  expect(await pay()).toEqual(['8000.00', '12000.00'])
  // The entries are joined into one string to look for a sentence in it. The sentence must name
  // 10000.00 as the old amount, the one in force when probation ended.
  const log = (await part(8)).data.map(({ content }) => content).join()
  expect(log).toContain('转正后工资由“10000.00”改为“11000.00”')

  // He goes, though something else was planned, and comes back.
  await done('StaffAbnormalRecord/handleAbnormal', {
    ...{ staff_id, abnormal_type: 81, change_department: depart_id, date: '2026-07-01', approval_status: 0 },
  })
  // His last day, 2026-05-31, comes before the transfer just planned for 2026-07-01. That transfer
  // must therefore never happen, even though he is employed again by then.
  await done('StaffDimission/handleDimission', {
    ...{ staff_id, expect_dimission_date: '2026-05-31', dimission_reason: 241 },
    ...{ apply_date: '2026-05-01', salary_settlement_date: '2026-05-31' },
  })
  to('2026-05-31')
  // The status changes on the last day itself, not on the day after.
  expect(await job()).toMatchObject({ employee_status: 55, dimission_time: '2026-05-31' })
  to('2026-06-15')
  // The form calls the status employee_status1, and the file gives it back as employee_status.
  // Place of work and salary type are left out on purpose, to see whether the file still knows
  // them.
  await done('StaffDimission/backToJob', {
    ...{ ...who, staff_id, entry_time: '2026-06-15', employee_status1: 52, employee_type: 43 },
    ...{ depart_id: elsewhere, sex: 2, marriage: '0' },
  })
  // Both dates of the first employment must be empty again, or he would look like somebody who has
  // already passed probation or left.
  const back = {
    ...who,
    entry_time: '2026-06-15',
    employee_status: 52,
    to_formal_time: '',
    dimission_time: '',
  }
  // The form is what the file itself returned, with only the entry date moved to 2026-05-30, one
  // day before he last left. So the date is the reason for the refusal.
  const early = { ...(await job()), staff_id, method: 2, entry_time: '2026-05-30' }
  expect((await personnel.post('desktop/hr.Staff/modify', early)).msg).toBe(
    '入职日期早于上次的离职日期2026-05-31',
  )
  // The place of work and the salary type weren't in the form for his return, so they can only
  // come from the first employment.
  const known = { work_location: '三楼', salary_type: 1, sex: 2, marriage: 5, depart_id: elsewhere }
  expect(await job()).toMatchObject({ ...back, ...known })
  // This is the day of the transfer planned before he left. The same expectation again shows that
  // he is still in the other department.
  to('2026-07-01')
  expect(await job()).toMatchObject({ ...back, ...known })
  // Newest first, and exactly five entries: neither the raise nor the dropped transfer has one.
  expect(await growth()).toEqual([
    ...['2026-06-15 入职', '2026-05-31 离职', expect.stringContaining('2026-04-10 调岗：')],
    ...[expect.stringContaining('2026-04-01 转正'), '2026-03-11 入职'],
  ])

  // He was never meant to be there, and another time he is somebody new.
  await done('Staff/delete', { staff_id: [staff_id] })
  // Reading a deleted file gives null and no failure.
  await expect(part(1)).resolves.toBeNull()
  expect(house.standings.of({ staff_id, customer_id: 1001 })).toEqual([])
  const anew = await done('Staff/add', { ...who, depart_id, id_card_type: 4, entry_time: '2026-07-01' })
  // The same name and number bring back the same staff_id. Whatever the deletion had left behind
  // under that id would show up again, so the following lines look for leftovers section by
  // section.
  expect(anew.staff_id).toBe(staff_id)
  expect(await job()).toMatchObject({ work_location: '', salary_type: 0, sex: 0, marriage: 0, birth: '' })
  expect(await pay()).toEqual(['', ''])
  expect(await growth()).toEqual(['2026-07-01 入职'])
  for (const type of [5, 7]) expect((await part(type)).list).toEqual([])
  // An array has to match in length as well, so the log holds this one entry and nothing from
  // before the deletion.
  expect((await part(8)).data).toMatchObject([{ content: '赵雅婷新增了员工' }])
})

it('takes on, and back, somebody who has signed in with a code before anybody knew his number', async () => {
  const house = openTestHouse()
  const { people } = house
  const personnel = house.as(5)
  const { depart_id } = people.staff(personnel.staff_id)!
  // Signing in with a code leaves an account for the number before any company has entered it. Its
  // id is returned, to compare with the account that the employee gets later.
  async function signedIn(mobile: string) {
    const hers = house.signIn(3, 'phone')
    await hers.post('desktop/staff.Auth/SenSms', { mobile, method: 0 })
    await hers.post('phone/staff.Auth/mobileCodeLogin', { mobile, code: '888888' })
    return people.accountByMobile(mobile)!.staff_account_id
  }
  const mobile = '13900000001'
  const account = await signedIn(mobile)
  const employee = { real_name: '叶知秋', mobile, depart_id, id_card_type: 4, entry_time: '2026-03-11' }
  expect(await personnel.post('desktop/hr.Staff/add', employee)).toMatchObject({ code: 200 })
  // He must be found under the account that he signed in with, not under a second one for the same
  // number.
  const { staff_id } = people.staffOf(account, 1001)!
  expect(people.staff(staff_id)).toMatchObject({ real_name: '叶知秋' })

  const call = (name: string) => `desktop/hr.StaffDimission/${name}`
  const leaving = { staff_id, expect_dimission_date: '2026-03-13', dimission_reason: 241 }
  const days = { apply_date: '2026-03-11', salary_settlement_date: '2026-03-31' }
  expect(await personnel.post(call('handleDimission'), { ...leaving, ...days })).toMatchObject({ code: 200 })
  // His last day was 2026-03-13, so he has left by now and can be taken back.
  house.to('2026-03-16')
  const other = '13900000002'
  const nobody = await signedIn(other)
  // He returns with a number for which another account was opened by signing in. He must stay on
  // his first account, and not be moved to the one that has the number.
  const back = { ...employee, staff_id, mobile: other, entry_time: '2026-03-16', employee_status1: 53 }
  expect(await personnel.post(call('backToJob'), back)).toMatchObject({ code: 200 })
  expect(people.staffOf(account, 1001)).toMatchObject({ staff_id, staff_status: 53 })

  // Whose number it really is can sign in with it.
  const own = house.as(4)
  // The code is asked for first and then used for the change. Afterwards the number leads to the
  // account of this person, and the account that was opened by the mere sign-in is cancelled.
  await own.post('desktop/staff.MyInfo/SenSmsForEditMobile', { mobile: other })
  await own.post('desktop/staff.MyInfo/EditMobile', { mobile: other, code: '888888' })
  expect(people.accountByMobile(other)).toMatchObject({ real_name: '王子轩' })
  expect(people.isCancelled(nobody)).toBe(true)
})

/**
 * Seventeen digits and the check character worked out from them. The first two differ only in the
 * last digit before it; the third works out to X, which the case with a small x needs.
 */
const residents = ['32059919910315001', '32059919910315002', '32059919910315127'].map(
  (digits) => digits + checkCharacter(digits),
)
const [his, another, withX] = residents as [string, string, string]
/**
 * Three different refusals, compared in full: the number belongs to somebody with another name or
 * identity, the identity number is that of a present employee, or the person is blacklisted.
 */
const others = '该手机号属于其他人，请核对姓名和手机号'
const isHere = '该证件号码的员工已在花名册中'
const isBlack = (real_name: string) => `${real_name}在离职黑名单中，如需入职，请先解除黑名单`

/** Dong has left, and his work number is free. He signs in with his own. */
async function withoutDong(id_card: string, is_black: 0 | 1, mobile = '13900000026') {
  const house = openTestHouse()
  const personnel = house.as(5)
  const { staff_id } = house.as(26)
  async function done(path: string, form: object) {
    const reply = await personnel.post(`desktop/hr.${path}`, form)
    if (reply.code !== 200) throw new Error(`${path}: ${reply.msg}`)
    return reply.data as Record<string, number>
  }
  // The edit form is read first and sent back with only the identity fields and the mobile number
  // replaced, so that the rest of his file stays as it was.
  const { data } = await personnel.get('desktop/hr.Staff/edit', { staff_id })
  const { info } = data as { info: { real_name: string; depart_id: number } }
  const person = { id_card_type: 1, id_card, sex: 0, birth: '' }
  await done('Staff/edit', { ...info, ...person, staff_id, mobile })
  await done('StaffDimission/handleDimission', {
    ...{ staff_id, expect_dimission_date: '2026-03-11', dimission_reason: 241 },
    ...{ apply_date: '2026-03-11', salary_settlement_date: '2026-03-31' },
  })
  // Despite its name, the call sets the mark either way: with is_black 1 he is refused as
  // blacklisted from then on, with 0 he isn't.
  await personnel.get('desktop/hr.StaffDimission/removeBlack', { staff_id, is_black })
  house.to('2026-03-16')
  const { real_name, depart_id } = info
  // The case's own fields come last and so replace any default, the document type included. The
  // raw reply is returned, since many cases expect a refusal.
  const add = (who: object) =>
    personnel.post('desktop/hr.Staff/add', {
      ...{ real_name, depart_id, id_card_type: 1, entry_time: '2026-03-16', ...who },
    })
  return { house, personnel, staff_id, real_name, depart_id, done, add }
}

const own = '13800000026'
// The second column is the identity number that his file holds when he leaves, the third is what
// he brings when he comes back. The old form drops the two digits of the century and the check
// character: 6 digits and then 9 make 15. In the last three cases there is no pair of identity
// numbers to compare, so number and name must be enough.
it.each([
  ['his identity number', his, { id_card: his }],
  ['it with a small x and blanks', withX, { id_card: ` ${withX.toLowerCase()} ` }],
  ['it as it was before 1999', `${his.slice(0, 6)}${his.slice(8, 17)}`, { id_card: his }],
  ['his passport', his, { id_card_type: 4, id_card: 'E1' }],
  ['none', his, { id_card_type: 4 }],
  ['his first one', '', { id_card: his }],
])('knows who comes back by his own number and name, with %s', async (_, before, document) => {
  const { house, add, staff_id } = await withoutDong(before, 0, own)
  // Getting the old staff_id back shows that his earlier file is continued and no second one is
  // begun.
  expect(await add({ mobile: own, ...document })).toMatchObject({ data: { staff_id } })
  expect(house.people.staff(staff_id)).toMatchObject({ staff_status: 52 })
})

it('takes nobody for a namesake who had his number, or for somebody new who works here', async () => {
  const { house, personnel, add, done, staff_id, real_name } = await withoutDong(his, 0, own)
  // Name and mobile number fit, but the identity numbers contradict each other, and that outweighs
  // them.
  expect((await add({ mobile: own, id_card: another })).msg).toBe(others)
  // So it is where he registers, or personnel does it for him.
  const expected = { real_name, mobile: own, expect_entry_date: '2026-03-20' }
  const { staff_employee_id } = await done('StaffEmployee/add', expected)
  // Returns the message without throwing, because the same call is made with numbers that are
  // refused and one that is accepted.
  const tell = async (id_card: string) => {
    const told = { staff_employee_id, method: 2, real_name, id_card_type: 1, id_card }
    return (await personnel.post('desktop/hr.StaffEmployee/modify', told)).msg
  }
  expect(await tell(another)).toBe(others)

  // Somebody who still works here lends her identity number; nobody new may be entered with it,
  // whether awaited or added directly.
  const { data } = await personnel.get('desktop/hr.Staff/edit', { staff_id: house.as(3).staff_id })
  const { info: colleague } = data as { info: { id_card: string } }
  const { id_card } = colleague
  expect(await tell(id_card)).toBe(isHere)
  expect((await add({ real_name: '陈思雨', mobile: '13900000003', id_card })).msg).toBe(isHere)
  expect(await tell(his)).toBe('保存成功')
  // With this his entry is decided. Only then is his identity number put into a colleague's file,
  // which would have led to a refusal had it been there before. Even after his date is moved to 21
  // March, he must be taken on that day.
  await done('StaffEmployee/batchInduction', { staff_employee_id: [staff_employee_id] })
  // What was decided comes true, whoever has the number by mistake by then.
  await done('Staff/edit', { ...colleague, sex: 0, birth: '', id_card: his })
  await done('StaffEmployee/edit', { ...expected, staff_employee_id, expect_entry_date: '2026-03-21' })
  house.to('2026-03-21')
  expect(house.people.staff(staff_id)).toMatchObject({ staff_status: 52 })
})

it('knows who has left by his identity number where he comes with another mobile number', async () => {
  const { house, personnel, add, done, staff_id, real_name, depart_id } = await withoutDong(his, 0)
  const back = `${real_name}已离职，请在“离职管理”中办理重新入职`
  const mobile = '13900000027'
  // Blanks around the identity number must not hide who he is. He isn't taken on by this route but
  // pointed to the one for returning.
  for (const id_card of [his, ` ${his} `]) expect((await add({ mobile, id_card })).msg).toBe(back)
  // So it is when his number is entered while he is awaited, and he comes all the same on the right way.
  const { staff_employee_id } = await done('StaffEmployee/add', { real_name, mobile })
  const told = { staff_employee_id, method: 2, real_name, id_card_type: 1, id_card: his }
  expect((await personnel.post('desktop/hr.StaffEmployee/modify', told)).msg).toBe(back)
  // The awaited entry is given up first. Then he returns by the route that the message names,
  // under his old staff_id and with the new mobile number.
  await done('StaffEmployee/giveUp', { staff_employee_id, reason: 431, remarks: '重新入职' })
  const again = { staff_id, real_name, mobile, id_card: his, entry_time: '2026-03-16' }
  await done('StaffDimission/backToJob', { ...again, employee_status1: 52, depart_id })
  expect(house.people.staff(staff_id)).toMatchObject({ staff_status: 52, mobile })
})

it('keeps out who is on the blacklist, and not who has his work number now', async () => {
  const { add, real_name } = await withoutDong(his, 1)
  const mobile = '13900000026'
  // One trace is enough to be kept out: his own number, his name with his former work number even
  // beside a different identity number, or his identity number with an unknown mobile number.
  for (const who of [{ mobile: own }, { mobile, id_card: another }, { mobile: '13900000027', id_card: his }])
    expect((await add({ id_card_type: who.id_card ? 1 : 4, ...who })).msg).toBe(isBlack(real_name))
  const li = { real_name: '李娜', mobile }
  // Somebody with another name has his former work number. Without an identity number, or with
  // his, she is refused, and the message carries her name; only a different identity number shows
  // that she is somebody else.
  expect((await add({ ...li, id_card_type: 4 })).msg).toBe(isBlack('李娜'))
  expect((await add({ ...li, id_card: his })).msg).toBe(isBlack('李娜'))
  expect(await add({ ...li, id_card: another })).toMatchObject({ code: 200 })
})

it('takes on who is planned with the work number of somebody who has come on the blacklist since', async () => {
  const { house, personnel, done, staff_id, depart_id } = await withoutDong(his, 0)
  const li = { real_name: '李娜', mobile: '13900000026' }
  const { staff_employee_id } = await done('StaffEmployee/add', li)
  const document = { id_card_type: 1, id_card: another }
  await done('StaffEmployee/modify', { staff_employee_id, method: 2, real_name: '李娜', ...document })
  // The mark comes after her entry was planned and her identity number recorded. The induction
  // must still go through, and on 20 March the number leads to her account.
  await personnel.get('desktop/hr.StaffDimission/removeBlack', { staff_id, is_black: 1 })
  await done('StaffEmployee/induction', { staff_employee_id, entry_time: '2026-03-20', depart_id })
  house.to('2026-03-20')
  expect(house.people.accountByMobile(li.mobile)).toMatchObject({ real_name: '李娜' })
})
