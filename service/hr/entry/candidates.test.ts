/*
 * Drives the service from the outside, with calls as the console sends them, and follows somebody
 * from being written down as a candidate to being an employee, given up, refused or imported. Most
 * tests start with a house of their own from `open`, add a candidate, settle his first day with
 * `induction` and then move the day on with `to`. What has happened is read back mainly from the
 * lists, by name, and from the message of a refusal. Steps within a test build on each other: a
 * number that has been taken or an approval that is pending decides what the next call answers.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished } from 'vitest'
import { writeLines } from '../../ground/workbooks.ts'
import { hasClient } from '../../people/directory.ts'
import { handleCall } from '../../reply.ts'
import { openTestHouse } from '../../testing.ts'
import { openSettings } from '../settings.ts'

const call = (name: string) => `desktop/hr.StaffEmployee/${name}`

/**
 * Each call without an argument opens another house, so tests don't see each other's candidates. A
 * house can be passed in where two must share the same data.
 */
function open(house = openTestHouse()) {
  const me = house.as(5)
  // A name with a slash is taken as a full path, any other is put under the candidates' own calls.
  // The query is spread after the limit of 100, so a test can set a limit itself.
  const rows = async (name: string, query: object = {}) =>
    (
      (await me.get(name.includes('/') ? name : call(name), { limit: 100, ...query })).data as {
        list: { data: Row[] }
      }
    ).list.data
  type Row = {
    staff_employee_id: number
    staff_id: number
    real_name: string
    registerStatus: { title: string }
  }
  const names = async (name: string, query?: object) => (await rows(name, query)).map((one) => one.real_name)
  // Takes the first one with exactly this name. The `!` hides that he may be missing: then the
  // value is undefined, and reading a field of it throws.
  const found = async (real_name: string, name = 'list') =>
    (await rows(name)).find((one) => one.real_name === real_name)!
  // What a test passes replaces the usual values. When the service refuses and sends no data, `id`
  // becomes 0 instead of throwing, so that a test can still look at `msg`.
  const add = async (offer: object = {}) => {
    const hire = { real_name: '江晚晴', mobile: '13911112222', expect_entry_date: '2026-03-20', ...offer }
    const reply = await me.post(call('add'), hire)
    return { ...reply, id: (reply.data as { staff_employee_id: number } | null)?.staff_employee_id ?? 0 }
  }
  const { to } = house
  // Person 25 also decides on approvals in these tests; the approval test expects him as the
  // default approver for exactly this department.
  const depart_id = house.people.staff(house.as(25).staff_id)!.depart_id
  return { house, me, rows, names, found, add, to, depart_id }
}

it('waits for people until they come, are given up, or come after all', async () => {
  const { me, names, add, found } = open()
  const { id } = await add({ is_register: 1 })
  expect((await found('江晚晴')).registerStatus.title).toBe('已发送')
  // The same day as start and end still finds him, so both ends of the range count.
  expect(await names('list', { start_date: '2026-03-20', end_date: '2026-03-20' })).toEqual(['江晚晴'])

  const give = { staff_employee_id: [id], reason: 431, remarks: '已去别处' }
  // The later `reason: 0` replaces 431. The refusal must leave him where he is, for the next call
  // gives him up with a proper reason.
  expect((await me.post(call('giveUp'), { ...give, reason: 0 })).msg).toBe('请选择放弃入职原因')
  await me.post(call('giveUp'), give)
  expect(await names('list')).not.toContain('江晚晴')
  expect(await found('江晚晴', 'giveUpList')).toMatchObject({ remarks: '已去别处' })
  expect((await me.post(call('induction'), { staff_employee_id: id, entry_time: '2026-03-11', depart_id: 1 })).msg) // prettier-ignore
    .toBe('江晚晴已放弃入职，请先移到待入职')

  // Brings him back among those who are waited for. He can't be deleted from there, which is why
  // he is given up a second time before the last `delete`.
  await me.post(call('modifyStatus'), { staff_employee_id: id })
  expect(await names('list')).toContain('江晚晴')
  expect((await me.post(call('delete'), { staff_employee_id: id })).msg).toBe('只能删除已放弃入职的人员')
  await me.post(call('giveUp'), give)
  await me.post(call('delete'), { staff_employee_id: id })
  expect(await names('giveUpList')).not.toContain('江晚晴')
})

it('refuses who works here, is waited for already, or is on the blacklist', async () => {
  const { house, add } = open()
  expect((await add({ real_name: '陈思雨', mobile: '13800000003' })).msg).toBe('该手机号的员工已在花名册中')
  await add()
  // The second call repeats the first one unchanged; the number alone now stands for somebody in
  // the waiting list, and the message differs from the one for employees.
  expect((await add()).msg).toBe('该手机号的员工已在待入职列表中')

  const { staff_id } = house.as(26)
  const form = {
    applicant: staff_id,
    expect_dimission_date: '2026-03-11',
    dimission_reason: 141,
    is_black: 1,
  }
  // Person 5 files the departure for person 26, with `is_black` set, and person 25 grants it.
  const sent = await house.as(5).post('desktop/approval.StaffApproval/sendDimissionApproval', form)
  const { staff_approval_id } = sent.data as { staff_approval_id: number }
  await house.as(25).post('desktop/approval.StaffApproval/approvalAction', { staff_approval_id, type: 1 })
  // The jobs that are due run before he is written down anew, so that his departure can have been
  // carried out by the time the blacklist is asked.
  house.jobs.catchUp()
  expect((await add({ real_name: '董晓燕', mobile: '13800000026' })).msg).toContain('在离职黑名单中')
})

it('makes an employee of him on his first day, who signs in once his client is opened', async () => {
  const { house, me, names, found, add, to, depart_id } = open()
  const { id } = await add()
  const entry = { staff_employee_id: id, entry_time: '2026-03-20', depart_id, probation_type: 72 }
  // Nobody begins by leaving.
  expect((await me.post(call('induction'), { ...entry, employee_status: 55 })).msg).toBe('请选择员工状态')
  expect(await me.post(call('induction'), entry)).toMatchObject({ code: 200, msg: '办理成功' })
  // The first day is still to come, so `induction` only plans: he stays in the waiting list with
  // `is_auto` 1 and has no employee number yet.
  expect(await found('江晚晴')).toMatchObject({ is_auto: 1, entry_date: '2026-03-20', staff_id: 0 })

  to('2026-03-20')
  expect(await names('list')).not.toContain('江晚晴')
  const { staff_id } = await found('江晚晴', 'desktop/hr.Staff/recentlyList')
  const file = (await me.get('desktop/hr.Staff/info', { staff_id })).data
  // `entry` carried no `employee_status`, so 52 is what the service filled in; 72 is the
  // `probation_type` that was sent.
  expect(file).toMatchObject({
    info: { depart_id, entry_time: '2026-03-20', employee_status: 52, probation_type: 72 },
  })

  // Moves the clock on by 120,000 before each code is asked for, so that the second sign-in
  // doesn't ask at the same moment as the first.
  const signIn = async () => {
    const mobile = '13911112222'
    house.service.clock.advance(120_000)
    await me.post('desktop/staff.Auth/SenSms', { mobile })
    return me.post('desktop/staff.Auth/mobileCodeLogin', { mobile, code: '888888' })
  }
  expect((await signIn()).msg).toBe('您的员工端尚未开通，请联系人事部门')
  const matters = async () => (await me.get('desktop/hr.Staff/inductionMatters', { staff_id })).data
  expect(await matters()).toMatchObject({ info: { real_name: '江晚晴', is_open_client: 0, is_salary: 0 } })
  await me.post('desktop/hr.Staff/openStaff', { staff_id })
  expect(await matters()).toMatchObject({ info: { is_open_client: 1 } })
  const { data } = await signIn()
  expect(data).toMatchObject({ Myinfo: { staff: { staff_id } } })

  // Once it is closed again, he doesn't go on in it.
  house.people.changeStaff(staff_id, { opened: 0 })
  // The token was given out while the client was open. It is used directly, since `me` is somebody
  // else, and 201 shows that a later call asks again whether the client is open.
  const { 'X-Token': token } = data as { 'X-Token': string }
  const book = { method: 'GET', path: 'desktop/staff.Company/PhoneBook', token }
  expect(await handleCall(house, book)).toMatchObject({ code: 201 })
})

it('says in one way everywhere whether somebody has the client', async () => {
  const { house, me, depart_id } = open()
  const employee = { real_name: '江晚晴', mobile: '13911112222', depart_id, id_card_type: 4 }
  const { data } = await me.post('desktop/hr.Staff/add', employee)
  const { staff_id } = data as { staff_id: number }
  async function answers() {
    const about = (name: string) => me.get(`desktop/hr.Staff/${name}`, { staff_id })
    const told = [(await about('inductionMatters')).data, (await about('info')).data]
    const book = JSON.stringify((await me.get('desktop/staff.Company/PhoneBook')).data)
    const { is_open } = (await me.post('desktop/hr.Staff/GetOpeningStatistics')).data as { is_open: number }
    // The phone book holds many people, so its text is cut to begin at his number; the first
    // `is_open_client` after that is his as long as it follows `staff_id` in an entry. The comma
    // keeps 12 from matching 123. If he is missing, the cut leaves one character, and the answer
    // is undefined.
    const found = [
      ...told.map((one) => JSON.stringify(one)),
      book.slice(book.indexOf(`"staff_id":${staff_id},`)),
    ]
    return [...found.map((text) => /"is_open_client":(\d)/.exec(text)?.[1]), is_open]
  }
  // Others in the house may have the client already, so the count is compared with what it was
  // before: opening his must add exactly one.
  const [, , , before] = (await answers()) as [string, string, string, number]
  expect(await answers()).toEqual(['0', '0', '0', before])
  await me.post('desktop/hr.Staff/openStaff', { staff_id })
  expect(await answers()).toEqual(['1', '1', '1', before + 1])
  // Marking him as opened once more and activating his account must not count him twice.
  house.people.changeStaff(staff_id, { opened: 1 })
  house.people.changeAccount(house.people.staff(staff_id)!.staff_account_id, { activated: 1 })
  expect(await answers()).toEqual(['1', '1', '1', before + 1])
})

it('still says that somebody has the client whom an earlier version had opened it for', async () => {
  const data = mkdtempSync(join(tmpdir(), 'velqa-opened-'))
  // Registered before anything can fail, so the directory goes away even when an expectation below
  // doesn't hold.
  onTestFinished(() => rmSync(data, { recursive: true, force: true }))
  const before = open(openTestHouse({ data }))
  const { add, me, depart_id, found } = before
  // Nobody moves the day on here: with this `entry_time` he is found among the employees right
  // after the call.
  const come = async (real_name: string, mobile: string) => {
    const { id } = await add({ real_name, mobile })
    await me.post(call('induction'), { staff_employee_id: id, entry_time: '2026-03-11', depart_id })
    return (await found(real_name, 'desktop/hr.Staff/recentlyList')).staff_id
  }
  const opened = await come('江晚晴', '13911112222')
  const waits = await come('苏半夏', '13911113333')
  const added = { real_name: '何以宁', mobile: '13911114444', depart_id, id_card_type: 4 }
  const { staff_id: byHand } = (await me.post('desktop/hr.Staff/add', added)).data as { staff_id: number }
  // Whose registration is confirmed began with it as others do.
  const asked = { ...added, real_name: '沈一舟', mobile: '13911115555', is_register: 1 }
  const { staff_id: confirmed } = (await me.post('desktop/hr.Staff/add', asked)).data as { staff_id: number }
  // `add` answers with the employee number, but `induction` wants the candidate's, so it is looked
  // up here.
  const known = await me.get('desktop/hr.Staff/staffRelationInformation', { staff_id: confirmed })
  const { staff_employee_id } = known.data as { staff_employee_id: number }
  await me.post(call('induction'), { staff_employee_id, entry_time: '2026-03-11', depart_id })
  before.house.people.changeStaff(opened, { opened: 1 })
  // Sets the stored count of steps for candidates back to 1, so that the next opening finds the
  // data as an earlier version left it. It has to come after the changes above and before the
  // close, while this database is still open.
  before.house.service.db.exec("UPDATE schema_steps SET seen = 1 WHERE module = 'candidates'")
  before.house.close()

  const { house } = open(openTestHouse({ data }))
  const has = (staff_id: number) => hasClient(house.people.staff(staff_id)!)
  expect([opened, waits, byHand, confirmed].map(has)).toEqual([1, 0, 0, 0])
  house.close()
})

it('finds on his day that somebody has come on another way already', async () => {
  const { me, names, add, to, depart_id } = open()
  const { id } = await add()
  await me.post(call('induction'), { staff_employee_id: id, entry_time: '2026-03-20', depart_id })
  const employee = { real_name: '江晚晴', mobile: '13911112222', depart_id, id_card_type: 4 }
  // A candidate who is waited for under the same number doesn't keep personnel from adding him as
  // an employee.
  expect((await me.post('desktop/hr.Staff/add', employee)).code).toBe(200)
  to('2026-03-20')
  expect(await names('list')).not.toContain('江晚晴')
})

it('tells who planned his first day what stands in its way, once, and lets him plan another', async () => {
  const { house, me, found, add, to, depart_id } = open()
  const { id } = await add()
  await me.post(call('induction'), { staff_employee_id: id, entry_time: '2026-03-20', depart_id })
  // The number is somebody else's by then.
  house.people.changeAccount(house.as(6).staff_account_id, { mobile: '13911112222' })
  to('2026-03-20')
  // The second day is what proves "once": `toMatchObject` also compares the length of the array,
  // so a notice repeated on the 21st would fail below.
  to('2026-03-21')
  const { data } = await me.get('desktop/mit.chat/getApproveNoticeList')
  expect(
    (data as { list: object[] }).list.filter((one) => 'infos' in one && !('action' in one)),
  ).toMatchObject([{ title: '江晚晴未能按计划入职', infos: [{ value: '该手机号的员工已在花名册中' }] }])
  // The plan is dropped but he is still in the list, so another day can be set.
  expect(await found('江晚晴')).toMatchObject({ is_auto: 0 })
})

it.each(['has left', 'has left without an heir', 'has cancelled his account'])(
  'tells who has the rights by then where the one who planned it %s',
  async (how) => {
    const { house, me, add, to, depart_id } = open()
    const { id } = await add()
    await me.post(call('induction'), { staff_employee_id: id, entry_time: '2026-03-20', depart_id })
    house.people.changeAccount(house.as(6).staff_account_id, { mobile: '13911112222' })
    const [heir, next] = [house.as(30), house.as(31)]
    const rights = { resign_staff_id: me.staff_id, manage_power_receive_staff_id: heir.staff_id }
    // The rights are handed over while he still works here; the `else` further down then lets him
    // leave. Without an heir only that `else` runs, and an account that is cancelled takes the
    // other branch.
    if (how === 'has left') await house.as(1).post('desktop/hr.Workbenches/resignTransfer', rights)
    if (how === 'has cancelled his account') {
      await me.post('desktop/staff.MyInfo/SenSmsForUnAccount', { mobile: '13800000005' })
      expect((await me.post('desktop/staff.MyInfo/UnAccount', { code: '888888' })).code).toBe(200)
    } else house.people.leave(me.staff_id)
    to('2026-03-20')
    const told = [heir, next].map(({ pushed }) =>
      pushed.some((one) => JSON.stringify(one).includes('江晚晴未能按计划入职')),
    )
    // With a handover only person 30 is told. In the two other cases person 30 hears nothing, and
    // person 31 is told.
    expect(told).toEqual(how === 'has left' ? [true, false] : [false, true])
  },
)

it('puts what somebody has registered into his file, with all that he brings along', async () => {
  const { me, found, to } = open()
  const { staff_employee_id } = await found('陆子谦')
  // The call names only the candidate; neither a day nor terms are sent along.
  await me.post(call('batchInduction'), { staff_employee_id: [staff_employee_id] })
  to('2026-03-14')
  const hired = await found('陆子谦', 'desktop/hr.Staff/recentlyList')
  expect(hired.registerStatus.title).toBe('已确认')
  const person = (await me.get('desktop/hr.Staff/info', { type: 2, staff_id: hired.staff_id })).data
  // Arrays must match in length and order, so a lost or doubled job fails here. The identity
  // number fits `checkCharacter`: its weighted sum is 333, 333 % 11 is 3, and the character at 3
  // of '10X98765432' is 9, its last one.
  expect(person).toMatchObject({
    info: {
      id_card: '320599199604121239',
      native_city_cn: '杭州市',
      staffEducation: [{ school: '江南理工大学', education_type_cn: '最高学历' }],
      staffWork: [{ work_unit: '晨曦咨询有限公司' }, { work_unit: '远山商贸有限公司' }],
      staffFamily: [{ full_name: '陆建民', self_relation_id: 421 }],
    },
  })
})

it('takes in the rows of the template, all of them or nobody', async () => {
  const { me, names } = open()
  // The path is relative, so the tests have to be started from the root of the project.
  const template = readFileSync('service/public/console/static/excel/wait_staff.xlsx')
  const upload = (file: { name: string; type: string; bytes: Buffer }) =>
    me.post('desktop/excel.Excel/importStaffEmployee', {}, [file])
  expect((await upload({ name: 'a.xlsx', type: '', bytes: template })).msg).toBe('表格中没有内容')

  const titles = ['姓名', '手机号码', '部门', '预计入职日期']
  // The titles become the first row of the sheet, and the people follow from row 2 on.
  const book = (...lines: string[][]) =>
    writeLines(
      '待入职',
      [],
      [titles, ...lines].map((cells) => ({ cells })),
    )
  const good = ['江晚晴', '13911112222', '测试部', '2026/4/1']
  // The good line is row 2 and the one with a known number row 3, hence 第3行. The good one must not
  // be taken in either.
  const wrong = await upload(await book(good, ['陈思雨', '13800000003', '测试部', '2026-04-01']))
  expect(wrong.msg).toBe('第3行：该手机号的员工已在花名册中')
  expect(await names('list')).not.toContain('江晚晴')
  // The same line passes on its own, written with slashes in the date, so it was only held back by
  // its neighbour.
  expect((await upload(await book(good))).msg).toBe('已导入1人')
  expect(await names('list')).toContain('江晚晴')
})

it('takes somebody on only once those have agreed who must, and keeps what was settled if they refuse', async () => {
  const { house, me, names, found, add, to, depart_id } = open()
  const { id } = await add()
  const settled = { entry_time: '2026-03-20', depart_id, employee_status: 52, regular_salary: '9000' }
  const entry = { staff_employee_id: id, ...settled }
  // `staff_id` carries the candidate's number here, as he has no employee number yet.
  const about = { approval_type: 321, staff_id: id, depart_id }
  const plan = (await me.post('desktop/hr.Staff/getApprovalHeaderList', about)).data
  expect(plan).toMatchObject({ default_approver: [{ staff_id: house.as(25).staff_id }] })

  // 1 grants and 2 refuses. The approval is looked up anew on each call, because the test asks for
  // consent twice.
  const decide = async (type: 1 | 2) => {
    const { staffApproval } = (await found('江晚晴')) as unknown as {
      staffApproval: { staff_approval_id: number }
    }
    const approval = { staff_approval_id: staffApproval.staff_approval_id }
    const details = (await me.get('desktop/hr.StaffApproval/details', approval)).data
    expect(details).toMatchObject({ approval_type: 321, promoter_info: { promoter_name: '赵雅婷' } })
    return house.as(25).post('desktop/approval.StaffApproval/approvalAction', { ...approval, type })
  }
  // `approval_status` '1' turns the same call from planning the entry into asking for consent to
  // it.
  const ask = () => me.post(call('induction'), { ...entry, approval_status: '1', approved_by: '', cc: '' })
  expect((await ask()).msg).toBe('已发起入职审批')
  expect(await found('江晚晴')).toMatchObject({ approval_status: 1, approval_status_cn: '审批中' })
  // All four calls are sent while the approval is pending, and each must be turned down with the
  // same message, whether it asks again, goes round the approval, gives him up or edits him.
  for (const forbidden of [
    ask(),
    me.post(call('induction'), entry),
    me.post(call('giveUp'), { staff_employee_id: [id], reason: 431, remarks: '…' }),
    me.post(call('edit'), { ...entry, real_name: '江晚晴', mobile: '13911112222' }),
  ])
    expect((await forbidden).msg).toBe('江晚晴的入职审批正在进行中')

  await decide(2)
  expect(await found('江晚晴')).toMatchObject({ approval_status_cn: '审批拒绝', entry_date: '' })
  // The refusal has taken the day out of the list, but the form still offers the day, department,
  // status and salary that were settled, so nobody has to type them again.
  const form = (await me.get(call('induction'), { staff_employee_id: id })).data
  expect(form).toMatchObject({ info: { ...settled, approval_status: 1 } })

  await ask()
  await decide(1)
  // Granting does what `induction` does without approval: it plans the day, and he becomes an
  // employee only when it comes.
  expect(await found('江晚晴')).toMatchObject({ is_auto: 1, entry_date: '2026-03-20' })
  to('2026-03-20')
  expect(await names('list')).not.toContain('江晚晴')
  expect(await names('desktop/hr.Staff/recentlyList')).toContain('江晚晴')

  // A company may want consent to everybody.
  openSettings(house).set(house.people.companies()[0]!.customer_id, 'approval of entries', 1)
  // Needs another number, since the first one belongs to an employee by now. `entry` has no
  // `approval_status`, so with the setting on it is refused.
  const next = await add({ mobile: '13911113333' })
  expect((await me.post(call('induction'), { ...entry, staff_employee_id: next.id })).msg).toContain(
    '需要审批',
  )

  // Nobody can send for a candidate what isn't his to decide.
  const other = (await found('沈若溪')).staff_employee_id
  const forged = { applicant_name: '沈若溪', mobile: '13700000001', sex: 2, entry_date: '2026-03-20' }
  const send = 'desktop/approval.StaffApproval/sendEmployeeApproval'
  // Looks for the word for rights in the message, so that a refusal for some other reason, such as
  // a field left out, doesn't pass.
  expect((await house.as(3).post(send, { ...forged, staff_employee_id: other })).msg).toContain('权限')
})
