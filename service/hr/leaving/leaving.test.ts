/*
 * Runs departures from filing to their last effects in a test house, mostly through the desktop
 * calls, and moves its clock to let days pass. `open` gives each test its own company, a personnel
 * officer and helpers that file a resignation, read the lists and take a snapshot. Several tests
 * compare a snapshot from before with one from afterwards, so that anything left changed shows up.
 * People are picked by number, and the numbers recur: 1 and 5 act for the company, while 25
 * decides on what 26 and 27 ask for.
 */
import { expect, it } from 'vitest'
import { openTestHouse, type TestHouse, type TestPerson } from '../../testing.ts'
import { openSettings } from '../settings.ts'

const call = (name: string) => `desktop/hr.StaffDimission/${name}`
/**
 * The tests begin on 11 March: a last day of that date takes effect without moving the clock.
 */
const dates = { apply_date: '2026-03-11', salary_settlement_date: '2026-03-31' }

function open() {
  const house = openTestHouse()
  const personnel = house.as(5)
  const { to } = house
  // `form` is spread last, so a test can replace the last day of 31 March, the reason or the other
  // dates.
  const resign = (staff_id: number, form = {}) =>
    personnel.post(call('handleDimission'), {
      ...{ staff_id, expect_dimission_date: '2026-03-31', dimission_reason: 241 },
      ...{ ...dates, ...form },
    })
  // Keeps the order of the list, so a test can compare the names directly; an empty array means
  // that the list has nobody.
  const names = async (list: 'waitList' | 'list') => {
    const { data } = await personnel.get(call(list))
    return (data as { list: { data: { real_name: string }[] } }).list.data.map(({ real_name }) => real_name)
  }
  /** Everything that a resignation may change. */
  const all = (staff_id: number) => [
    house.attendance.groups.plans(people(house, 5)).group(staff_id, house.service.clock.today()),
    house.people.staff(staff_id),
    house.people.departments(1001),
    house.service.db
      .prepare(`SELECT contract_status, data ->> 'contract_dimission_date' FROM contracts WHERE staff_id = ?`)
      .all(staff_id),
    house.service.db
      .prepare(`SELECT json_remove(data, '$.contract_company_id') FROM employee_files WHERE staff_id = ?`)
      .all(staff_id),
  ]
  return { house, personnel, to, resign, names, all }
}
/**
 * 25 becomes the mobile number 13800000025, which leads to the account and from there to its
 * employee in company 1001. The number has to exist in the test company.
 */
const people = (house: TestHouse, ending: number) =>
  house.people.staffOf(house.people.accountByMobile(String(13_800_000_000 + ending))!.staff_account_id, 1001)!
const trip = { start_time: '2026-04-01 09:00', end_time: '2026-04-01 18:00', remarks: '巡检' }
/**
 * Asks for a trip on 1 April and gives back the id of the request, so that a test can have it
 * decided on later.
 */
const ask = async (person: TestPerson) =>
  (
    (await person.post('desktop/approval.StaffApproval/sendOutApproval', trip)).data as {
      staff_approval_id: number
    }
  ).staff_approval_id

// Follows the head of a department, 25, to his last day. 27 is to get his approvals and 28 his
// department, so the test can tell whether each part reaches its own heir.
it('ends the contract of who leaves and hands on what he held, each part to its heir', async () => {
  const { house, personnel, to, resign, names } = open()
  const { people } = house
  const head = people.staff(house.as(25).staff_id)!
  const [approvals, department] = [house.as(27), house.as(28)]
  // Both requests wait for the head. The second is by 27, who is about to inherit the approvals
  // and would then have to decide on his own request.
  const [waiting, own] = [await ask(house.as(26)), await ask(approvals)]

  expect((await resign(head.staff_id, { inherit_staff_id: head.staff_id })).msg).toBe(
    '交接人不能是离职人员本人',
  )
  await resign(head.staff_id)
  // Nobody fills in a form in vain.
  const another = await personnel.get(call('handleDimission'), { staff_id: head.staff_id })
  // An open resignation blocks the empty form as well as a second filing, so the list below still
  // has him once.
  for (const { msg } of [another, await resign(head.staff_id)]) expect(msg).toBe('冯建国的离职正在办理中')
  expect(await names('waitList')).toEqual(['冯建国'])

  const risk = async () =>
    (await personnel.get('desktop/hr.Workbenches/resignRisk', { staff_id: head.staff_id })).data
  // The two approvals are the requests filed above.
  expect(await risk()).toMatchObject({
    approval: { total: 2 },
    department_head: { total: 1, list: [{ title: '客户服务部' }] },
    manage_power: 0,
    department_leader_head_info: { head: { real_name: '周明远' } },
  })
  const hand = (to: object) =>
    personnel.post('desktop/hr.Workbenches/resignTransfer', { resign_staff_id: head.staff_id, ...to })
  expect((await hand({ approval_receive_staff_id: head.staff_id })).msg).toBe('交接人不能是离职人员本人')
  await hand({
    approval_receive_staff_id: approvals.staff_id,
    department_head_receive_staff_id: department.staff_id,
  })
  // Naming the heirs moves nothing yet: he stays head until he is gone.
  expect(people.headOf(head.depart_id)?.staff_id).toBe(head.staff_id)

  const confirm = { staff_id: head.staff_id, ...dates, dimission_reason: 241 }
  // The form proposes an end date for each contract, here 31 March. The page sends this list back
  // as text when it confirms.
  const { data } = await personnel.get(call('confirmDimission'), confirm)
  const { list: contracts } = (data as { contract_info: { list: object[] } }).contract_info
  expect(contracts).toMatchObject([{ contract_dimission_date: '2026-03-31' }])
  // Confirming moves the last day forward to 20 March, while the contracts go back with 31 March.
  // The two dates differ on purpose: further down, the contract must have kept its own.
  const form = { ...confirm, dimission_time: '2026-03-20', contract_dimission: JSON.stringify(contracts) }
  expect((await personnel.post(call('confirmDimission'), form)).code).toBe(200)

  to('2026-03-19')
  // The status changes when the clock reaches the confirmed day, not one day earlier and not at
  // the confirmation.
  expect(people.staff(head.staff_id)!.staff_status).toBe(54)
  to('2026-03-20')
  expect(people.staff(head.staff_id)!.staff_status).toBe(55)
  // He moves from one list to the other, so he is never in both.
  expect([await names('waitList'), await names('list')]).toEqual([[], ['冯建国']])
  expect(people.headOf(head.depart_id)?.staff_id).toBe(department.staff_id)
  const agree = (person: TestPerson, staff_approval_id: number) =>
    person.post('desktop/approval.StaffApproval/approvalAction', { staff_approval_id, type: 1 })
  expect((await agree(approvals, waiting)).code).toBe(200)
  // Nobody grants his own request: it goes to who leads him now.
  expect((await agree(approvals, own)).code).toBe(422)
  // 28 leads the department by now, so the request of 27 is his to decide.
  expect((await agree(department, own)).code).toBe(200)
  // `pluck` gives the bare `data` text instead of a row object, so it can be parsed as it comes.
  const [contract] = house.service.db
    .prepare<[number], string>('SELECT data FROM contracts WHERE staff_id = ?')
    .pluck()
    .all(head.staff_id)
  expect(JSON.parse(contract!)).toMatchObject({ contract_dimission_date: '2026-03-31' })
  // On the last day itself he belongs to no attendance group any more, while his heir is still in
  // one.
  const { group } = house.attendance.groups.plans(head)
  expect(
    [head, department].map(({ staff_id }) => group(staff_id, '2026-03-20')?.attendance_group_name),
  ).toEqual([undefined, '总部考勤组'])
  // He can sign in, and is asked which company he wants to join.
  expect((await house.signIn(25).get('desktop/staff.MyInfo/noticeNum')).msg).toContain('请先加入企业')
})

// The counterpart to the contract with a date of its own: here it ends on the same day as the
// person, 31 March, and must follow when that day moves to 20 March.
it('lets a contract that is to end with somebody do so when his last day moves', async () => {
  const { house, personnel, to, resign } = open()
  const { staff_id } = house.as(25)
  await resign(staff_id)
  const { data } = await personnel.get(call('confirmDimission'), { staff_id })
  const { list } = (data as { contract_info: { list: object[] } }).contract_info
  const known = { staff_id, ...dates, dimission_reason: 241, expect_dimission_date: '2026-03-31' }
  const confirmed = { ...known, dimission_time: '2026-03-31', contract_dimission: JSON.stringify(list) }
  expect((await personnel.post(call('confirmDimission'), confirmed)).code).toBe(200)
  // The edit names just the new expected day and says nothing about the contract.
  const moved = await personnel.post(call('editDimission'), { ...known, expect_dimission_date: '2026-03-20' })
  expect(moved.code).toBe(200)
  to('2026-03-20')
  // Read through his file after the day has come, so this shows what personnel would see.
  const file = await personnel.get('desktop/hr.Staff/info', { type: 5, staff_id })
  expect(file.data).toMatchObject({ list: [{ contract_dimission_date: '2026-03-20' }] })
})

// Files two resignations for 25, one without approval and one that waits for it, gives up both,
// and compares with the snapshot taken at the start each time.
it('leaves everything as it was when a resignation is given up or refused', async () => {
  const { house, personnel, to, resign, names, all } = open()
  const { staff_id } = house.as(25)
  const before = all(staff_id)
  // An heir is named, so that giving up also has to undo whatever that prepared.
  await resign(staff_id, { inherit_staff_id: house.as(27).staff_id })
  expect((await personnel.get(call('confirmDimission'), { staff_id })).data).toMatchObject({
    dimission_info: { inherit_staff_name: '萧逸辰' },
  })
  const giveUp = (employee_status: number) =>
    personnel.post(call('giveUpDimission'), { staff_id, employee_status })
  // Who stays needs a status to go on with; 0 is none.
  expect((await giveUp(0)).msg).toBe('请选择员工状态')
  const { info } = (await personnel.get('desktop/hr.Staff/info', { type: 1, staff_id })).data as {
    info: object
  }
  const stay = { ...info, method: 2, staff_id, employee_status: 53 }
  // The file can't take the way round the open resignation by setting the status back.
  expect((await personnel.post('desktop/hr.Staff/modify', stay)).msg).toBe('请在“离职管理”中放弃离职')
  expect((await giveUp(53)).code).toBe(200)
  expect(await names('waitList')).toEqual([])
  // 2 April lies after the planned last day. Nothing may happen on the way, or the given-up
  // resignation would still be at work.
  to('2026-04-02')
  expect(all(staff_id)).toEqual(before)

  // Given up while others still decide: nobody has to any more.
  await resign(staff_id, { approval_status: 1, expect_dimission_date: '2026-04-10' })
  // The staff page counts those who are leaving in the second of its reminders; it must agree with
  // the list itself, also while the approval is still open.
  const { data } = await personnel.post('desktop/hr.Staff/list')
  const { list } = (data as { expiration_reminder_list: { list: { count: number }[] } })
    .expiration_reminder_list
  expect(list[1]!.count).toBe((await names('waitList')).length)
  const toDecide = () => house.approvals.succession.titlesFor(house.people.staff(house.as(1).staff_id)!)
  expect(toDecide()).toContain('冯建国的离职申请')
  const form = { ...dates, staff_id, dimission_time: '2026-03-31', contract_dimission: '[]' }
  // Neither the confirmation of several at once nor the single one gets past an approval that is
  // still missing.
  for (const { msg } of [
    await personnel.post(call('batchConfirmDimission'), { staff_id: [staff_id] }),
    await personnel.post(call('confirmDimission'), form),
  ])
    expect(msg).toBe('冯建国的离职审批尚未通过')
  await giveUp(53)
  // Giving up also takes the request away from 1, who would otherwise be asked about a resignation
  // that no longer exists.
  expect(toDecide()).not.toContain('冯建国的离职申请')
  expect(all(staff_id)).toEqual(before)
})

// Takes 26 out of the company twice. The first departure is cancelled and must leave no trace;
// after the second, 26 is hired again and must come back as the same employee.
it('brings somebody back whose departure is cancelled, but nobody from the blacklist', async () => {
  const { house, personnel, to, resign, names, all } = open()
  const { staff_id } = house.as(26)
  const before = all(staff_id)
  await resign(staff_id, { is_black: 1 })
  // Ending the contract on a separate day needs that day, so the same form without
  // `cancel_contract_date` is refused first.
  const now = { staff_id: [staff_id], dimission_contract_type: 2 }
  expect((await personnel.post(call('batchConfirmDimission'), now)).msg).toBe('请选择解除合同的日期')
  // 27 has no resignation, and the answer names him: one wrong person is enough to have the
  // request for both refused.
  const others = { staff_id: [staff_id, house.as(27).staff_id] }
  const refused = '萧逸辰没有待处理的离职，请刷新后查看'
  expect((await personnel.post(call('batchConfirmDimission'), others)).msg).toBe(refused)
  await personnel.post(call('batchConfirmDimission'), { ...now, cancel_contract_date: '2026-03-20' })
  expect(await names('list')).toEqual(['董晓燕'])
  const row = async (is_black: string) =>
    ((await personnel.get(call('list'), { is_black })).data as { list: { total: number } }).list.total
  expect(await row('1')).toBe(1)
  const back = {
    ...{ staff_id, real_name: '董晓燕', mobile: '13911112222', entry_time: '2026-03-16' },
    ...{ employee_status1: 52, employee_type: 43, depart_id: house.people.staff(staff_id)!.depart_id },
  }
  // The blacklist stops a new start while the mark is set.
  expect((await personnel.post(call('backToJob'), back)).msg).toContain('黑名单')
  // Sends no `is_black`, which counts as clearing the mark. The totals below swap from 1 and 0 to
  // 0 and 1.
  await personnel.get(call('removeBlack'), { staff_id })
  expect([await row('1'), await row('0')]).toEqual([0, 1])
  await personnel.post(call('cancelDimission'), { staff_id, employee_status: 53 })
  expect(all(staff_id)).toEqual(before)

  // Hired again, he is the same employee, also with another mobile number. What nobody asked for stays.
  const kept = { birth: '1990-02-28', work_location: '三楼东侧', salary_type: 2 }
  const { info } = (await personnel.get('desktop/hr.Staff/info', { type: 1, staff_id })).data as {
    info: object
  }
  await personnel.post('desktop/hr.Staff/modify', { ...info, ...kept, method: 1, staff_id })
  await personnel.post('desktop/hr.Staff/modify', { ...info, ...kept, method: 4, staff_id })
  // The last day is today, so the departure is complete at once and 26 can be hired again in the
  // next step.
  await resign(staff_id, { expect_dimission_date: '2026-03-11' })
  // '1' on this form is stored as 6, which the file shows further down as 已婚.
  expect((await personnel.post(call('backToJob'), { ...back, marriage: '1' })).code).toBe(200)
  // The new start is on 16 March, so until then 26 is still among those who have left.
  expect(await names('list')).toEqual(['董晓燕'])
  to('2026-03-16')
  expect(await names('list')).toEqual([])
  const { data } = await personnel.get('desktop/hr.Staff/info', { staff_id })
  // The code and the details saved before the departure are still there, next to the new mobile
  // number, first day and status.
  expect(data).toMatchObject({
    info: {
      ...{ ...kept, code: 'ST0025', mobile: '13911112222', entry_time: '2026-03-16', employee_status: 52 },
      marriage_cn: '已婚',
    },
  })
  const { list } = data as { list: { date: string; describe: string }[] }
  const times = list.filter(({ describe }) => ['入职', '离职'].includes(describe))
  // Three entries, the latest first: the new start, the second departure and the first start. The
  // comparison also checks the length, so the cancelled departure must not appear.
  expect(times).toMatchObject([
    { date: '2026-03-16', describe: '入职' },
    { date: '2026-03-11', describe: '离职' },
    { describe: '入职' },
  ])
})

// Here the handover is filled in after 5 has left, so it has to work at once instead of waiting
// for a last day.
it('hands on the management of the company and of attendance groups, also when somebody has left already', async () => {
  const { house, resign } = open()
  const { people, departures } = house
  const boss = house.as(1)
  const [leaver, heir] = [house.as(5).staff_id, house.as(30).staff_id]
  // Counts what somebody holds in each duty, so that the numbers of the leaver can be compared
  // with those of his heir.
  const held = (staff_id: number) =>
    (['manage_power', 'attendance_group_head'] as const).map(
      (duty) => departures.held(duty, people.staff(staff_id)!).length,
    )
  const [rights, groups] = held(leaver)
  // Without this the later comparison could pass with nothing to hand on.
  expect(groups).toBeGreaterThan(0)
  await resign(leaver, { expect_dimission_date: '2026-03-11' })
  expect(people.staff(leaver)!.staff_status).toBe(55)
  await boss.post('desktop/hr.Workbenches/resignTransfer', {
    resign_staff_id: leaver,
    manage_power_receive_staff_id: heir,
    attendance_group_head_receive_staff_id: heir,
  })
  // Everything has moved and nothing is doubled: the leaver is at zero and the heir has exactly
  // the former numbers.
  expect([held(leaver), held(heir)]).toEqual([
    [0, 0],
    [rights, groups],
  ])

  // Nobody gives himself more than he has.
  const grab = {
    resign_staff_id: house.as(10).staff_id,
    manage_power_receive_staff_id: house.as(30).staff_id,
  }
  // 30 has already taken over from 5 and is still refused, because the role of 10 is wider than
  // that.
  expect((await house.as(30).post('desktop/hr.Workbenches/resignTransfer', grab)).msg).toBe(
    '不能把自己没有的管理权限转交给自己',
  )

  // Nobody hands anything to who has left himself, and who never really left has it back.
  departures.give('attendance_group_head', people.staff(heir)!, leaver)
  // The direct call raises no error; it simply has no effect, because the receiver has left.
  expect(held(heir)).toEqual([rights, groups])
  // Cancelling brings back both duties and takes them from the heir, so neither is held twice.
  await boss.post(call('cancelDimission'), { staff_id: leaver, employee_status: 53 })
  expect([held(leaver), held(heir)]).toEqual([
    [rights, groups],
    [0, 0],
  ])
})

/**
 * Files a resignation as a request that others decide on, for 12 March unless told otherwise. `by`
 * and `applicant` may differ, since a colleague can file it for somebody else.
 */
const resignFor = (by: TestPerson, applicant: number, form = {}) =>
  by.post('desktop/approval.StaffApproval/sendDimissionApproval', {
    ...{ applicant, expect_dimission_date: '2026-03-12', dimission_reason: 241, is_black: '2', ...form },
  })
/**
 * Gives back just the code, 200 if the decision was accepted and 422 if it was not for this person
 * to make.
 */
const agree = async (person: TestPerson, staff_approval_id: number) =>
  (await person.post('desktop/approval.StaffApproval/approvalAction', { staff_approval_id, type: 1 })).code

// 27 files the resignation of 5 and names himself as the heir, and 1 agrees. The approval covers
// the departure, but it must not turn an ordinary employee into a personnel officer.
it('gives no rights to whom a colleague has named as the heir of a personnel officer', async () => {
  const { house, to } = open()
  const [officer, mate] = [house.as(5).staff_id, house.as(27)]
  const { data } = await resignFor(mate, officer, { inherit_staff_id: mate.staff_id })
  expect(await agree(house.as(1), (data as { staff_approval_id: number }).staff_approval_id)).toBe(200)
  to('2026-03-12')
  expect(house.people.staff(officer)!.staff_status).toBe(55)
  // What he was responsible for passes on, but not what he was allowed to.
  expect(house.departures.held('department_head', house.people.staff(mate.staff_id)!)).toEqual(['人力资源部'])
  expect(house.people.staff(mate.staff_id)!.role).toBe('staff')
  // With the role unchanged, 27 also can't open the file of somebody else.
  expect((await mate.get('desktop/hr.Staff/info', { staff_id: house.as(1).staff_id })).code).toBe(422)
})

// Lets 25 leave with two requests of 27 behind him, one undecided and one granted, and has 1 step
// in for both.
it("asks the applicant's present leader in place of who has left without an heir, also to take it back", async () => {
  const { house } = open()
  const [boss, head, applicant] = [house.as(1), house.as(25), house.as(27)]
  const [waiting, granted] = [await ask(applicant), await ask(applicant)]
  // Filed by 1 himself. Nobody agrees to it below, and yet it ends with the same status as the
  // request that was agreed to.
  const ofOwner = (await resignFor(boss, applicant.staff_id)).data as { staff_approval_id: number }
  expect(await agree(head, granted)).toBe(200)
  // Called directly, without a resignation, so there is no heir whom the requests could go to.
  house.people.leave(head.staff_id)
  expect(await agree(boss, waiting)).toBe(200)
  const revoke = { staff_approval_id: granted, remarks: '行程取消' }
  // Taking back a granted trip needs a decision again. 25 made the first one, but 1 has to make
  // this one.
  expect((await applicant.post('desktop/approval.StaffApproval/revoke', revoke)).code).toBe(200)
  expect(await agree(boss, granted)).toBe(200)
  const status = (id: number) => house.approvals.store.get(id)!.approval_status
  expect([waiting, granted, ofOwner.staff_approval_id].map(status)).toEqual([330, 332, 330])
})

// A colleague, 26, files for 27 first. 27 can read that request and put his own in its place, but
// not the other way round.
it('lets somebody see the resignation that a colleague has filed for him, and replace it by his own', async () => {
  const { house, personnel, resign } = open()
  const [mate, applicant] = [house.as(26), house.as(27)]
  // A refused filing carries no data, so the result is undefined instead of an id.
  const file = async (by: TestPerson) =>
    ((await resignFor(by, applicant.staff_id)).data as { staff_approval_id: number } | null)
      ?.staff_approval_id
  const theirs = (await file(mate))!
  const see = await applicant.get('desktop/approval.StaffApproval/details', { staff_approval_id: theirs })
  expect(see.data).toMatchObject({ approval_title: '萧逸辰的离职申请' })
  const own = (await file(applicant))!
  // The request of the colleague is closed by the new one, and just one is left to decide on.
  expect([theirs, own].map((id) => house.approvals.store.get(id)!.approval_status)).toEqual([332, 329])
  // Once is enough, and nobody else's takes its place.
  for (const by of [applicant, mate]) expect(await file(by)).toBeUndefined()
  // What others decide on stays as it is, and a company may want that of every resignation.
  const other = { ...dates, staff_id: applicant.staff_id, expect_dimission_date: '2026-03-20' }
  // Personnel can't change the day directly while others are still deciding on it.
  expect((await personnel.post(call('editDimission'), other)).msg).toBe('该离职已发起审批，不能修改')
  // Switches on the company's rule that each resignation needs approval; filing one directly, as
  // `resign` does, is refused from then on.
  openSettings(house).set(1001, 'approval of resignations', 1)
  expect((await resign(mate.staff_id)).msg).toBe('离职需要审批')
})

// The request names 12 March. Allowed on that same day, it holds; allowed on 16 March, the wished
// day is past, and the next day, 17 March, takes its place.
it.each([
  ['2026-03-12', '2026-03-12'],
  ['2026-03-16', '2026-03-17'],
])('lets who wanted to be gone by 12 March, and was allowed to on %s, go on %s', async (allowed, gone) => {
  const { house, to } = open()
  const { staff_id } = house.as(27)
  const { data } = await resignFor(house.as(27), staff_id)
  // The clock moves before anybody agrees, so `allowed` is the day of the decision and not that of
  // the request.
  to(allowed)
  const { staff_approval_id } = data as { staff_approval_id: number }
  for (const decider of [house.as(25), house.as(1)]) await agree(decider, staff_approval_id)
  expect(house.departures.dayOf(house.people.staff(staff_id)!)).toBe(gone)
})

// The heir stands in a request that was never granted, so when 25 leaves all the same, the choice
// must count for nothing.
it.each(['refused', 'undecided'])('passes nothing on to the heir of a request that is %s', async (state) => {
  const { house } = open()
  const [head, mate] = [house.people.staff(house.as(25).staff_id)!, house.as(27)]
  const { data } = await resignFor(mate, head.staff_id, { inherit_staff_id: mate.staff_id })
  if (state === 'refused') {
    // `type` 2 refuses, where `agree` sends 1.
    const refusal = { ...(data as object), type: 2 }
    await house.as(1).post('desktop/approval.StaffApproval/approvalAction', refusal)
  }
  // Asked while 25 is still there, so the request waits for him when he leaves.
  const waiting = await ask(house.as(26))
  house.people.leave(head.staff_id)
  expect(house.people.headOf(head.depart_id)).toBeUndefined()
  expect(house.departures.heirOf('approval', house.people.staff(head.staff_id)!)).toBeUndefined()
  // 27 tries first, because once 1 has agreed there would be nothing left to refuse.
  expect([await agree(mate, waiting), await agree(house.as(1), waiting)]).toEqual([422, 200])
})

// Gives 26 plans on both sides of a last day, 20 March, and of a new start, 1 September. What
// falls on or after the last day ends with it, and none of the old plans may come alive again in
// the new employment.
it('ends what somebody has asked for later days, and begins anew with him when he comes back', async () => {
  const { house, personnel, to, resign, names } = open()
  const person = house.as(26)
  const { staff_id, staff_account_id } = person
  const send = async (call: string, form: object) => {
    const { data } = await person.post(`desktop/approval.StaffApproval/${call}`, form)
    return (data as { staff_approval_id: number }).staff_approval_id
  }
  // Reuses the trip with the hours of another day; the order of the spread lets the new times win.
  const away = (day: string) =>
    send('sendOutApproval', { ...trip, start_time: `${day} 09:00`, end_time: `${day} 18:00` })
  const cost = {
    reimburse_user: '董晓燕',
    reimburse_money: 80,
    reimburse_type: '交通',
    reimburse_attr: '客服',
  }
  const items = JSON.stringify([{ ...cost, reimburse_code: 'A1' }])
  const { vacation_setting_id: type } = house.leaves.kinds(1001).find((one) => one.vacation_name === '年假')!
  const leave = { type, start_time: '2026-03-20', end_time: '2026-03-20', remarks: '搬家' }
  // In this order the requests are a trip the day before the last one, leave on the last day
  // itself, a reimbursement, and below a change of department. The status checks further down list
  // them in the same order, after the granted trip.
  const asked = [
    await away('2026-03-19'),
    await send('senAskForLeaveApproval', leave),
    await send('sendReimburse', { items }),
  ]
  // Nobody decides any more on what was to change about him before he left.
  const move = { abnormal_type: 81, date: '2026-03-15', change_department: people(house, 3).depart_id }
  asked.push(await send('sendAbnormalApproval', { ...move, applicant: staff_id }))
  // Granted directly in the store, so that nobody has to decide on it. The trip lies after both
  // the departure and the return.
  const granted = await away('2026-09-10')
  house.approvals.store.change(granted, { approval_status: 330 })

  const raise = 'desktop/hr.StaffChangeSalary/handleChangeSalary'
  const { data } = await personnel.get(raise, { staff_id })
  const { info } = data as { info: { pay_confirm_template_id: number } }
  const regular_item = JSON.stringify([{ field_id: 1, salary: 99_000 }])
  const planned = { ...info, staff_id, change_salary_reason: 151, regular_item, probation_item: '[]' }
  // One raise falls into the time away, the other after the return; neither may ever take effect.
  for (const change_salary_date of ['2026-04-01', '2026-10-01'])
    expect((await personnel.post(raise, { ...planned, change_salary_date })).code).toBe(200)
  const { depart_id } = house.people.staff(house.as(3).staff_id)!
  // A change of department for the same day as the second raise, entered by personnel and not
  // asked for.
  const later = { ...move, staff_id, date: '2026-10-01' }
  expect((await personnel.post('desktop/hr.StaffAbnormalRecord/handleAbnormal', later)).code).toBe(200)
  const matters = async () =>
    ((await personnel.get('desktop/hr.Staff/inductionMatters', { staff_id })).data as { info: object }).info
  const wages = async () => {
    const { data } = await personnel.post('desktop/approval.StaffApproval/GetStaffChangeSalaryInfo', {
      staff_id,
    })
    return (data as { template_list: { template_item: object[] }[] }).template_list[0]!.template_item[0]
  }
  // Kept for the comparison after 1 April, when the first raise would have shown.
  const before = await wages()

  await resign(staff_id, { expect_dimission_date: '2026-03-20', is_black: 1 })
  const confirm = { staff_id, ...dates, dimission_time: '2026-03-20' }
  const form = (await personnel.get(call('confirmDimission'), confirm)).data as { info: { is_black: number } }
  // The mark from the filing reaches the form of the confirmation. The confirmation then clears
  // it, which makes the later return possible.
  expect(form.info.is_black).toBe(1)
  // His contract is to go on; so it ends only when he begins anew.
  await personnel.post(call('confirmDimission'), { ...confirm, is_black: 0, contract_dimission: '[]' })
  to('2026-04-02')
  const status = (id: number) => house.approvals.store.get(id)!.approval_status
  // The granted trip in September and the leave on 20 March are closed. The trip of 19 March was
  // still within the employment, and the reimbursement and the change of department stay open as
  // well.
  expect([granted, ...asked].map(status)).toEqual([332, 329, 332, 329, 329])
  expect(await names('list')).toEqual(['董晓燕'])
  expect(await matters()).toMatchObject({ contract_status: 1, is_salary: 1 })
  // The raise of 1 April has not been applied to somebody who is gone.
  expect(await wages()).toEqual(before)

  to('2026-09-01')
  const back = { staff_id, real_name: '董晓燕', mobile: '13800000026', employee_status1: 52 }
  const again = (entry_time: string) => personnel.post(call('backToJob'), { ...back, entry_time })
  // One day before the former last day is too early, as the two employments would overlap.
  expect((await again('2026-03-19')).msg).toBe('入职日期早于上次的离职日期2026-03-20')
  expect((await again('2026-09-01')).code).toBe(200)
  // The last one has changed: with the new start, the old request for another department is closed
  // too. The reimbursement is still open, since that money is owed either way.
  expect([granted, ...asked].map(status)).toEqual([332, 329, 332, 329, 332])
  // Contract and pay count as not yet settled, although the employee is the same.
  expect(await matters()).toMatchObject({ contract_status: 0, is_salary: 0 })
  // A contract from his former time that turns up later ended with it.
  const former = { contract_type: 101, start_date: '2026-01-01', end_date: '2027-01-01', staff_id, type: 1 }
  expect((await personnel.post('desktop/hr.StaffContract/add', former)).code).toBe(200)
  expect(await matters()).toMatchObject({ contract_status: 0 })
  to('2026-10-02')
  // On 2 October the second raise would have been due.
  expect(await matters()).toMatchObject({ is_salary: 0 })
  const now = house.people.staffOf(staff_account_id, 1001)!
  expect(now).toMatchObject({ staff_id, staff_status: 52 })
  // The change of department planned for 1 October has lapsed too.
  expect(now.depart_id).not.toBe(depart_id)
})

// Tries a day in 2015 in each place that takes one: filing, asking, moving, editing and
// confirming. The snapshot at the end shows that no refusal left anything behind.
it('lets nothing happen to somebody before his first day', async () => {
  const { house, personnel, resign, all } = open()
  const { staff_id } = house.as(26)
  const before = all(staff_id)
  // The part that all the messages share, as each begins with the name of its own date.
  const late = '早于董晓燕的入职日期'
  const day = '2015-01-01'
  const move = { staff_id, abnormal_type: 81, change_department: house.people.staff(staff_id)!.depart_id }
  const refused = [
    await resign(staff_id, { expect_dimission_date: day }),
    await resignFor(house.as(26), staff_id, { expect_dimission_date: day }),
    await personnel.post('desktop/hr.StaffAbnormalRecord/handleAbnormal', { ...move, date: day }),
  ]
  for (const { msg } of refused) expect(msg).toContain(late)
  // Editing and confirming need an open resignation, so one with a valid day is filed first.
  await resign(staff_id)
  const form = {
    staff_id,
    ...dates,
    dimission_time: day,
    expect_dimission_date: day,
    contract_dimission: '[]',
  }
  for (const one of ['editDimission', 'confirmDimission'])
    expect((await personnel.post(call(one), form)).msg).toContain(late)
  await personnel.post(call('giveUpDimission'), { staff_id, employee_status: 53 })
  expect(all(staff_id)).toEqual(before)
})

/** Each lets somebody go today who is to begin on 25 March. */
const BEFORE_HIS_FIRST_DAY: Record<string, (company: ReturnType<typeof open>, staff_id: number) => unknown> =
  {
    'who is deleted with others': ({ house, personnel }, staff_id) =>
      personnel.post('desktop/hr.Staff/delete', { staff_id: [staff_id, people(house, 26).staff_id] }),
    'who resigns': ({ resign }, staff_id) => resign(staff_id, { expect_dimission_date: '2026-03-11' }),
    // The resignation is for 31 March; confirming it this way, without a day, lets the person go
    // today.
    async 'whose resignation is confirmed earlier'({ resign, personnel }, staff_id) {
      await resign(staff_id)
      await personnel.post(call('batchConfirmDimission'), { staff_id: [staff_id] })
    },
    // The departure is entered in the file alone, without any resignation before it.
    async 'whose file says so'({ personnel }, staff_id) {
      const { data } = await personnel.get('desktop/hr.Staff/info', { type: 1, staff_id })
      const gone = { employee_status: 55, dimission_reason: 241, dimission_time: '2026-03-11' }
      const { info } = data as { info: object }
      await personnel.post('desktop/hr.Staff/modify', { ...info, ...gone, method: 2, staff_id })
    },
  }
// The key completes the title of the test, and the function does the letting go.
it.each(Object.entries(BEFORE_HIS_FIRST_DAY))(
  'lets go of somebody before his first day %s',
  async (_, go) => {
    const company = open()
    const { personnel, house, to } = company
    const { depart_id } = people(house, 27)
    const who = { real_name: '江晚晴', mobile: '13900000004', id_card_type: 4, entry_time: '2026-03-25' }
    const { data } = await personnel.post('desktop/hr.Staff/add', { ...who, depart_id })
    const { staff_id } = data as { staff_id: number }
    await go(company, staff_id)
    // The departure counts at once, though the first day is still two weeks off.
    expect(house.people.staff(staff_id)!.staff_status).toBe(55)
    to('2026-03-26')
    // The clock has passed the planned first day, and the induction must not have brought the
    // person in after all.
    expect(house.standings.on(house.people.staff(staff_id)!, '2026-03-26')).toBeUndefined()
  },
)

// A granted departure is being taken back, but the last day arrives before anybody decides on
// that. The departure then stands, and the way back is closed.
it('lets somebody go on his day whose way back nobody has decided on, and nobody take it back afterwards', async () => {
  const { house, personnel, to, names } = open()
  const [mate, { staff_id }] = [house.as(26), house.as(27)]
  const leave = async () => {
    const { data } = await resignFor(mate, staff_id, { expect_dimission_date: '2026-03-20', is_black: '1' })
    return (data as { staff_approval_id: number }).staff_approval_id
  }
  const id = await leave()
  expect(await agree(house.as(25), id)).toBe(200)
  // 26 filed the request for 27, so it is 26 who asks to take it back.
  const revoke = () =>
    mate.post('desktop/approval.StaffApproval/revoke', { staff_approval_id: id, remarks: '他想留下' })
  expect((await revoke()).code).toBe(200)
  to('2026-03-20')
  expect([await names('waitList'), await names('list')]).toEqual([[], ['萧逸辰']])
  // The request is back at its granted state, and 25 has nothing left to decide on.
  expect(house.approvals.store.get(id)).toMatchObject({ approval_status: 330 })
  expect(house.approvals.succession.titlesFor(people(house, 25))).toEqual([])
  to('2026-04-20')
  expect((await revoke()).msg).toBe('萧逸辰已离职，不能撤销，请联系人事办理撤销离职')

  // His file doesn't bring him back by half, and knows no day before his first one.
  const { info } = (await personnel.get('desktop/hr.Staff/info', { type: 1, staff_id })).data as {
    info: object
  }
  const modify = (form: object) =>
    personnel.post('desktop/hr.Staff/modify', { ...info, method: 2, staff_id, ...form })
  // The file refuses to set the status alone, since that would skip what cancelling or hiring
  // again has to do besides.
  expect((await modify({ employee_status: 53 })).msg).toBe('请在“离职管理”中撤销离职或办理重新入职')
  expect((await modify({ dimission_time: '2001-01-01' })).msg).toContain('离职日期早于萧逸辰的入职日期')
  await personnel.post(call('cancelDimission'), { staff_id, employee_status: 53 })
  expect(people(house, 27)).toMatchObject({ staff_status: 53 })

  // Personnel lets him go while a request of his own still waits.
  const own = await leave()
  const gone = { employee_status: 55, dimission_reason: 241, dimission_time: '2026-04-20' }
  // Entering the departure in the file overrides the request that is still open; the checks below
  // find it closed and 27 off the waiting list.
  expect((await modify(gone)).code).toBe(200)
  expect([await names('waitList'), await names('list')]).toEqual([[], ['萧逸辰']])
  expect(house.approvals.store.get(own)).toMatchObject({ approval_status: 332 })
  // A departure entered in the file can be cancelled like one that was filed.
  expect((await personnel.post(call('cancelDimission'), { staff_id, employee_status: 53 })).code).toBe(200)
})

// Corrects the day and the reason of a finished departure in the file and looks for them wherever
// they are shown: the list, the contract and the standing of the employee.
it('has one day and one reason for which somebody left, also when his file is put right', async () => {
  const { house, personnel, to, resign, all } = open()
  const { staff_id } = people(house, 27)
  const before = all(staff_id)
  await resign(staff_id, { expect_dimission_date: '2026-03-20' })
  to('2026-03-25')
  const { info } = (await personnel.get('desktop/hr.Staff/info', { type: 1, staff_id })).data as {
    info: object
  }
  const modify = (form: object) =>
    personnel.post('desktop/hr.Staff/modify', { ...info, method: 2, staff_id, ...form })
  // On 25 March, the 26th is still to come, and nobody can have left already on a future day.
  expect((await modify({ dimission_time: '2026-03-26' })).msg).toContain('离职日期晚于今天')
  const told = { dimission_time: '2026-03-18', dimission_reason: 242 }
  expect((await modify(told)).code).toBe(200)
  const { data } = await personnel.get(call('list'))
  expect((data as { list: { data: object[] } }).list.data).toMatchObject([told])
  const contracts = await personnel.get('desktop/hr.Staff/info', { type: 5, staff_id })
  // The contract had ended with the person and follows the correction from 20 to 18 March.
  expect(contracts.data).toMatchObject({ list: [{ contract_dimission_date: '2026-03-18' }] })
  const staff = house.people.staff(staff_id)!
  // The 17th is the last day that counts; from the corrected day on there is no standing any more.
  expect(house.standings.on(staff, '2026-03-17')).toBeDefined()
  expect(house.standings.on(staff, '2026-03-18')).toBeUndefined()
  await personnel.post(call('cancelDimission'), { staff_id, employee_status: 53 })
  // Cancelling has to undo the correction as well, not just the original departure.
  expect(all(staff_id)).toEqual(before)
})

// Needs two departures, because the limit comes from the former one: away from 20 March, back on
// the 25th, gone again on 10 April.
it('puts right when somebody began who has left, as long as it was after he had left before', async () => {
  const { house, personnel, to, resign } = open()
  const { staff_id, real_name, mobile, depart_id } = people(house, 27)
  await resign(staff_id, { expect_dimission_date: '2026-03-20' })
  to('2026-03-25')
  const back = { staff_id, real_name, mobile, depart_id, employee_status1: 53, entry_time: '2026-03-25' }
  expect((await personnel.post(call('backToJob'), back)).code).toBe(200)
  to('2026-04-10')
  await resign(staff_id, { expect_dimission_date: '2026-04-10' })
  const { data } = await personnel.get('desktop/hr.Staff/info', { type: 1, staff_id })
  const { info } = data as { info: object }
  const began = (entry_time: string) =>
    personnel.post('desktop/hr.Staff/modify', { ...info, method: 2, staff_id, entry_time })
  // 19 March lies before the first departure and is refused; the 23rd lies after it and is
  // accepted, though the return was entered for the 25th.
  expect((await began('2026-03-19')).msg).toBe('入职日期早于上次的离职日期2026-03-20')
  expect((await began('2026-03-23')).code).toBe(200)
  const { list } = (await personnel.get(call('list'))).data as { list: { data: object[] } }
  // The row of the second departure shows the corrected first day, so the list doesn't keep the
  // old one.
  expect(list.data[0]).toMatchObject({ entry_time: '2026-03-23', dimission_time: '2026-04-10' })
})

// Goes through the same departure twice in one company, first with 27 as heir and then with
// nobody, since the duties go to different people in the two cases.
it('gives somebody back what others hold of him when his departure is taken back at once', async () => {
  const { house, personnel, resign } = open()
  const { departures, approvals } = house
  for (const heir of [house.as(27).staff_id, 0]) {
    const [head, about] = [house.as(25), people(house, 25)]
    const { staff_id } = head
    const duties = [
      'department_head',
      'approval',
      'attendance_group_head',
      'journal',
      'manage_power',
    ] as const
    // Looks the employee up anew each time, because the record changes while he leaves and comes
    // back.
    const held = () => duties.map((duty) => departures.held(duty, house.people.staff(staff_id)!))
    // One request stays open throughout; the second is decided while he is away.
    await ask(house.as(26))
    const settled = await ask(house.as(26))
    const before = held()
    expect(before[0]).toEqual(['客户服务部'])
    await resign(staff_id, { expect_dimission_date: '2026-03-11', inherit_staff_id: heir })
    expect(approvals.succession.titlesFor(about)).toEqual([])
    // What was decided meanwhile is done.
    expect(await agree(heir ? house.as(27) : house.as(1), settled)).toBe(200)
    await personnel.post(call('cancelDimission'), { staff_id, employee_status: 53 })
    // Both requests of 26 have the same title, so exactly one is removed from the expected list;
    // filtering by title would remove the open one too.
    before[1]!.splice(before[1]!.indexOf('董晓燕的外出申请'), 1)
    expect(held()).toEqual(before)
  }
  // Who was put in his place since then stays there.
  const { staff_id, depart_id } = people(house, 25)
  await resign(staff_id, { expect_dimission_date: '2026-03-11', inherit_staff_id: house.as(27).staff_id })
  // Changes the head after the heir has taken over, so cancelling finds neither the leaver nor his
  // heir in that place.
  house.people.setHead(depart_id, house.as(28).staff_id)
  await personnel.post(call('cancelDimission'), { staff_id, employee_status: 53 })
  expect(house.people.headOf(depart_id)?.staff_id).toBe(house.as(28).staff_id)
})

// 5 and 31 share their duties and leave to the same heir, 30, who leaves too in the orders that
// contain him. The five orders of coming back must all end where it began.
it.each([[[5, 31]], [[31, 5]], [[5, 31, 30]], [[30, 5, 31]], [[31, 30, 5]]])(
  'leaves what two have handed on to whoever took it over until both are back, here in the order %j',
  async (order) => {
    const { house } = open()
    const { people, service, attendance } = house
    const boss = house.as(1)
    // A Map keeps its insertion order, so the four ids come out in the same order as the numbers
    // 5, 31, 30 and 28.
    const ids = new Map([5, 31, 30, 28].map((ending) => [ending, house.as(ending).staff_id]))
    const [zhao, deng, heir, next] = [...ids.values()] as [number, number, number, number]
    // Written straight into the tables to give each group and each rule two heads, 5 and 31.
    for (const table of ['attendance_groups', 'attendance_rules'])
      service.db
        .prepare(`UPDATE ${table} SET data = json_set(data, '$.attendance_head', json(?))`)
        .run(JSON.stringify([zhao, deng]))
    /** Who of them manages people, and who leads the attendance groups. */
    const held = () => [
      [...ids.values()].filter((one) => people.staff(one)!.role === 'personnel'),
      attendance.groups.all(people.staff(next)!)[0]!.attendance_head,
    ]
    // Files for 31 March, names one receiver for both duties, then confirms, which makes the
    // departure count at once. The heir has to be saved before that.
    const leaves = async (staff_id: number, to: number) => {
      const why = { expect_dimission_date: '2026-03-31', dimission_reason: 241 }
      await boss.post(call('handleDimission'), { staff_id, ...why, ...dates })
      const receivers = { manage_power_receive_staff_id: to, attendance_group_head_receive_staff_id: to }
      await boss.post('desktop/hr.Workbenches/resignTransfer', { resign_staff_id: staff_id, ...receivers })
      await boss.post(call('batchConfirmDimission'), { staff_id: [staff_id] })
    }
    const before = held()
    await leaves(zhao, heir)
    await leaves(deng, heir)
    // Both have handed on to the same person, who is listed once and not twice.
    expect(held()).toEqual([[heir], [heir]])
    // Who took it over may leave as well.
    if (order.includes(30)) await leaves(heir, next)

    const gone = new Set(order)
    for (const ending of order) {
      const back = { staff_id: ids.get(ending), employee_status: 53 }
      expect((await boss.post(call('cancelDimission'), back)).code).toBe(200)
      gone.delete(ending)
      // Read again after each return, so the steps in between are checked and not just the end.
      const [managers, heads] = held() as [number[], number[]]
      for (const one of [5, 31]) {
        // Who is back has his duties again at once, and who is still away must not have them yet.
        expect(managers.includes(ids.get(one)!)).toBe(!gone.has(one))
        expect(heads.includes(ids.get(one)!)).toBe(!gone.has(one))
      }
      // Whoever is still gone has somebody in his place.
      const isOpen = gone.has(5) || gone.has(31)
      // In the order 30, 5, 31 a substitute is still needed after the first two returns, and none
      // may be left after the third.
      for (const all of [managers, heads])
        expect(all.some((one) => one === heir || one === next)).toBe(isOpen)
    }
    expect(held()).toEqual(before)
  },
)

// During the loan, from 11 to 20 March, the department of 25 has no head. The heir must still get
// it, and what cancelling restores depends on whether the loan is over.
it('has the own department of a head led by his heir, also when he leaves while he is lent elsewhere', async () => {
  const { house, personnel, to, resign } = open()
  const { people } = house
  const [{ staff_id }, heir] = [house.as(25), house.as(27).staff_id]
  const { depart_id } = people.staff(staff_id)!
  // Always looks at the department that he came from, whose id was read before the loan began.
  const lead = () => people.department(depart_id)
  const loan = { staff_id, abnormal_type: 385, date: '2026-03-11', end_date: '2026-03-20' }
  const elsewhere = { change_department: people.staff(house.as(3).staff_id)!.depart_id }
  const lent = await personnel.post('desktop/hr.StaffAbnormalRecord/handleAbnormal', {
    ...loan,
    ...elsewhere,
  })
  expect(lent.code).toBe(200)
  const before = lead()
  expect(before).toMatchObject({ head_staff_id: 0 })
  // Just lets him leave and checks that the heir leads; the cancelling is done by `stay`.
  const leaveAndStay = async (day: string) => {
    await resign(staff_id, { expect_dimission_date: day, inherit_staff_id: heir })
    expect(lead()).toMatchObject({ head_staff_id: heir })
  }
  const stay = () => personnel.post(call('cancelDimission'), { staff_id, employee_status: 53 })
  await leaveAndStay('2026-03-11')
  await stay()
  // The loan still runs, so restoring means a department without a head and not his return as
  // head.
  expect(lead()).toEqual(before)
  // The loan may end while he is gone.
  await leaveAndStay('2026-03-11')
  to('2026-03-21')
  await stay()
  // By 21 March the loan is over, and he comes back as head of his own department.
  expect(lead()).toMatchObject({ head_staff_id: staff_id })
})

// Lets 5 leave twice on the same day. Cancelling the first departure returns the attendance
// groups; being hired again after the second doesn't.
it('leaves the attendance groups of who begins anew to personnel, and gives them back to who never left', async () => {
  const { house } = open()
  const { people, attendance } = house
  const [boss, next] = [house.as(1), house.as(31)]
  const { staff_id, real_name, mobile } = people.staff(house.as(5).staff_id)!
  const { groups } = attendance
  // Seen through 31, who stays, so the same groups are looked at throughout.
  const everywhere = groups.all(people.staff(next.staff_id)!)
  const heads = () =>
    everywhere.map(({ attendance_group_id }) => groups.heads({ customer_id: 1001 }, attendance_group_id))
  const leave = () =>
    boss.post(call('handleDimission'), {
      ...{ staff_id, expect_dimission_date: '2026-03-11', dimission_reason: 241, ...dates },
    })
  const led = heads()
  // Makes sure that 5 alone leads them all; otherwise the comparisons below would say less.
  expect(new Set(led.flat())).toEqual(new Set([staff_id]))
  const hers = led.map(() => [next.staff_id])
  await leave()
  // No receiver was named, and the groups have gone to 31.
  expect(heads()).toEqual(hers)
  await boss.post(call('cancelDimission'), { staff_id, employee_status: 53 })
  expect(heads()).toEqual(led)
  await leave()
  const back = { staff_id, real_name, mobile, employee_status1: 53, entry_time: '2026-03-11' }
  const { depart_id } = people.staff(house.as(27).staff_id)!
  // The first day is today, so the new employment has begun before the last check, which still
  // finds 31 in charge.
  expect((await boss.post(call('backToJob'), { ...back, depart_id })).code).toBe(200)
  expect(heads()).toEqual(hers)
})
