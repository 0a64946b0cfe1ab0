/*
 * Checks staff changes end to end, driving the desktop endpoints as a personnel member and reading
 * back lists, standings and department heads. Each test opens its own house through the shared
 * helper, posts forms, then moves the clock with `to`, because planned changes show their effect
 * only once their day has come. The steps inside a test build on one another: later expectations
 * rest on the day reached and on the changes already made, so they can't be reordered or run
 * singly.
 */
import { expect, it } from 'vitest'
import { PROBATION } from '../../people/directory.ts'
import { openTestHouse } from '../../testing.ts'
import { openSettings } from '../settings.ts'

/**
 * Names just the part of a list row that the tests read; the row itself holds the whole record and
 * more.
 */
interface Row {
  staff_abnormal_record_id: number
  staff_id: number
  real_name: string
  /**
   * For a change this is the title of its computed status, except that a refused approval puts
   * '审批未通过' in its place.
   */
  abnormalStatus: { title: string }
  abnormalType: { title: string }
  /**
   * Both department names are worked out when the list is read, so they can differ from what was
   * written down if something earlier has changed since.
   */
  original_depart_name: string
  change_depart_name: string
}

function open() {
  const house = openTestHouse()
  const personnel = house.as(5)
  const { to } = house
  // Looks the person up anew on every call, so that an expectation after `to` or a post sees the
  // present state. A value needed from before a change has to be kept in a constant first.
  const about = (ending: number) => house.people.staff(house.as(ending).staff_id)!
  // The rows lie two levels deep: the reply's `data` holds a page, whose own `data` is the array.
  const list = async <T>(path: string, query = {}) =>
    ((await personnel.get(`desktop/hr.${path}/list`, query)).data as { data: T[] }).data
  return { house, personnel, to, about, list }
}

it('moves people on their day, lends them for a time, and takes back what has not come yet', async () => {
  const { house, personnel, to, about, list } = open()
  // Read before anything moves, since `about(27).depart_id` gives another department later on.
  const [home, elsewhere] = [about(27).depart_id, about(3).depart_id]
  // The given form is spread last and so overrides the defaults: a transfer on the 15th, not
  // synced and without approval.
  const move = (form: object) =>
    personnel.post('desktop/hr.StaffAbnormalRecord/handleAbnormal', {
      staff_id: about(27).staff_id,
      abnormal_type: 81,
      change_department: elsewhere,
      date: '2026-03-15',
      is_sync: 0,
      approval_status: 0,
      ...form,
    })
  const changes = () => list<Row>('StaffAbnormalRecord')
  // Looks at the first row only, so the change made last has to head the list.
  const state = async () => (await changes())[0]!.abnormalStatus.title
  const revoke = async () =>
    personnel.post('desktop/hr.StaffAbnormalRecord/revoke', {
      staff_abnormal_record_id: (await changes())[0]!.staff_abnormal_record_id,
    })

  expect((await move({})).msg).toBe('操作成功')
  // The 15th is still to come, so a change that is set counts as waiting, not as done.
  expect(await state()).toBe('待生效')
  const remove = async () =>
    personnel.post('desktop/hr.StaffAbnormalRecord/delete', {
      staff_abnormal_record_id: [(await changes())[0]!.staff_abnormal_record_id],
    })
  expect((await remove()).msg).toBe('萧逸辰的异动尚未生效，请先撤销')
  expect((await revoke()).msg).toBe('撤销成功')
  // Revoking keeps the record and only changes its state, which is why the row can still be read
  // here.
  expect(await state()).toBe('已撤销')
  // Reaching the day itself shows that a revoked plan no longer moves him.
  to('2026-03-15')
  expect(about(27).depart_id).toBe(home)

  // Lent until the 20th; what changes for good meanwhile stays. Whom he leads somebody else leads until then.
  house.people.setHead(home, about(27).staff_id)
  await move({ abnormal_type: 385, date: '2026-03-16', end_date: '2026-03-20' })
  to('2026-03-16')
  expect(about(27).depart_id).toBe(elsewhere)
  expect(house.people.department(home)!.head_staff_id).toBe(0)
  expect(await state()).toBe('已生效')
  // Revoking is for what hasn't begun; a loan that is running is refused with this message.
  expect((await revoke()).msg).toBe('该异动已生效或已撤销')
  // Also on his last day there.
  to('2026-03-20')
  expect(about(27).depart_id).toBe(elsewhere)
  const { data } = await personnel.post('desktop/hr.Staff/list', { search_value: '萧逸辰' })
  expect((data as { list: { data: object[] } }).list.data).toMatchObject([
    { transfer_status: 1, transfer_depart_name: '研发中心', transfer_end: '2026-03-20' },
  ])
  // The department sent along is the one he is lent to already, so it must not count as a move for
  // good. Only the post lasts: on the 21st he is back home but keeps it.
  const { post_id } = about(3)
  await personnel.post('desktop/hr.Staff/batchUpdateDepart', {
    staff_id: [about(27).staff_id],
    depart_id: elsewhere,
    post_id,
  })
  to('2026-03-21')
  expect(about(27)).toMatchObject({ depart_id: home, post_id })
  expect(house.people.department(home)!.head_staff_id).toBe(about(27).staff_id)

  // Long past: only written down, unless wanted otherwise.
  await move({ date: '2026-01-01' })
  expect(about(27).depart_id).toBe(home)
  await move({ date: '2026-01-01', is_sync: 1 })
  expect(about(27).depart_id).toBe(elsewhere)
  expect((await changes())[0]).toMatchObject({
    original_depart_name: '客户服务部',
    change_depart_name: '研发中心',
  })

  // With consent it waits for that first, and doesn't come without.
  await move({ change_department: home, date: '2026-03-21', approval_status: 1 })
  expect(await state()).toBe('审批中')
  // Takes the last request running with this approver, which is the one the move has just raised.
  const request = house.approvals.store.running(about(2).staff_id).at(-1)
  await house.as(2).post('desktop/approval.StaffApproval/approvalAction', {
    staff_approval_id: request,
    type: 2,
  })
  expect(await state()).toBe('审批未通过')
  expect(about(27).depart_id).toBe(elsewhere)
  const count = (await changes()).length
  // A refused change is done with and can be deleted at once, unlike the waiting one above, which
  // had to be revoked first.
  expect((await remove()).msg).toBe('删除成功')
  expect(await changes()).toHaveLength(count - 1)

  // A company may want consent to every change.
  openSettings(house).set(about(5).customer_id, 'approval of changes', 1)
  // The form still says `approval_status: 0`, so with the setting on it is turned away instead of
  // being carried out.
  expect((await move({ change_department: home })).msg).toBe('异动需要审批')
})

it('lends somebody to one department at a time, until he is there for good, at home again or elsewhere', async () => {
  const { house, personnel, to, about } = open()
  const { staff_id, depart_id: home, post_id } = about(27)
  const [there, elsewhere] = [about(3).depart_id, about(28).depart_id]
  const [lentPost, lentJob] = [about(3).post_id, house.options.jobs.all(about(5))[0]!.job_id]
  const call = 'desktop/hr.StaffAbnormalRecord/handleAbnormal'
  const move = (form: object) =>
    personnel.post(call, { staff_id, abnormal_type: 81, change_department: there, ...form })
  const lend = (date: string, end_date: string, form: object = {}) =>
    move({ abnormal_type: 385, date, end_date, change_post: lentPost, ...form })
  // Finds him wherever he is nested in the phone book by matching its JSON text. The pattern
  // allows no braces inside, so it works only while his entry holds no nested object.
  const tag = async () => {
    const { data } = await personnel.get('desktop/staff.Company/PhoneBook')
    const all = JSON.stringify(data).match(/\{[^{}]*"real_name":"萧逸辰"[^{}]*\}/)![0]
    return (JSON.parse(all) as { transfer_status: number }).transfer_status
  }

  await lend('2026-03-12', '2026-03-31')
  // The last day of a loan belongs to it, so one beginning on the 31st overlaps the first by that
  // single day and is refused.
  expect((await lend('2026-03-31', '2026-04-05', { change_department: elsewhere })).msg).toBe(
    '萧逸辰在2026-03-12至2026-03-31已借调到研发中心',
  )
  to('2026-03-12')
  expect([about(27).depart_id, await tag()]).toEqual([there, 1])

  // Promoted where he is for a time, he is still to come back.
  await move({ abnormal_type: 82, date: '2026-03-13', change_post: lentPost, change_job: lentJob })
  to('2026-03-13')
  expect(await tag()).toBe(1)
  // He is at home before it is over, and where he was isn't asked once more.
  house.people.setHead(home, 0)
  // A lasting change of department cuts the loan short: with this one from the 14th, its last day
  // becomes the 13th instead of the 31st.
  await move({ date: '2026-03-14', change_department: home, change_post: post_id })
  to('2026-03-14')
  expect([about(27), await tag()]).toMatchObject([{ depart_id: home, post_id }, 0])
  // Lies wholly within the days first planned for the earlier loan, and is accepted because that
  // one is over.
  expect((await lend('2026-03-15', '2026-03-20')).msg).toBe('操作成功')
  to('2026-03-15')

  // What he does there for a time becomes his for good.
  await move({ date: '2026-03-16', change_post: lentPost })
  to('2026-03-16')
  expect(await tag()).toBe(0)
  // Later than the planned ends of both loans, the 20th and the 31st, so nothing is left that
  // could send him home.
  to('2026-04-02')
  expect(about(27)).toMatchObject({ depart_id: there, post_id: lentPost })

  // What is emptied in the form is empty.
  await move({ date: '2026-04-02', change_post: '' })
  expect(about(27)).toMatchObject({ depart_id: there, post_id: 0 })
})

it('makes several people regular at once, each on his day, and can cancel it before', async () => {
  const { house, personnel, to, about, list } = open()
  for (const ending of [26, 27, 29])
    house.people.changeStaff(about(ending).staff_id, { staff_status: PROBATION })
  const rows = () =>
    list<{ staff_id: number; real_name: string; depart_id: number; staffFormal?: object }>('StaffTurnRegular')
  expect((await rows()).map(({ real_name }) => real_name).sort()).toEqual(['曹雪莹', '萧逸辰', '董晓燕'])

  // Number 29 is left out here and used further down, where no day is given.
  const chosen = (await rows()).filter(({ staff_id }) => staff_id !== about(29).staff_id)
  // The position in the list gives the day: the first becomes regular on 2026-03-12, the second on
  // 2026-03-13.
  const days = chosen.map((row, at) => ({ ...row, to_formal_time: `2026-03-${12 + at}`, post_id: '' }))
  const settle = (list: object[]) => personnel.post('desktop/hr.StaffTurnRegular/batchHandleInduction', list)
  // One wrong amount keeps all of them waiting.
  const [first, second] = days
  // The first row is valid by itself, yet it must not be settled either; the next check finds
  // nobody with a `staffFormal`.
  expect((await settle([first!, { ...second, regular_salary: '八千' }])).msg).toMatch('不是正确的金额')
  expect((await rows()).filter(({ staffFormal }) => staffFormal)).toHaveLength(0)
  expect((await settle(days)).code).toBe(200)
  expect((await rows()).filter(({ staffFormal }) => staffFormal)).toHaveLength(2)
  // Cancelled by person here, not by the id of the change, and before the 13th has come.
  await personnel.post('desktop/hr.StaffTurnRegular/revoke', { staff_id: days[1]!.staff_id })
  to('2026-03-14')
  expect(house.people.staff(days[0]!.staff_id)!.staff_status).toBe(53)
  expect(house.people.staff(days[1]!.staff_id)!.staff_status).toBe(PROBATION)
  // Each change of a place or state stands in the one list.
  expect((await list<Row>('StaffAbnormalRecord')).map(({ abnormalType }) => abnormalType.title)).toEqual([
    '转正',
    '转正',
  ])

  // Who is given no day becomes it on the one that was planned.
  const { staff_id } = about(29)
  const planned = { staff_id: [staff_id], expect_to_formal_time: '2026-03-20' }
  await personnel.get('desktop/hr.StaffTurnRegular/batchModifyToFormalDate', planned)
  await settle([{ staff_id, depart_id: about(29).depart_id }])
  expect(about(29).staff_status).toBe(PROBATION)
  to('2026-03-21')
  expect(about(29).staff_status).toBe(53)
  // Once that has passed, he becomes it today.
  const { staff_id: late, depart_id } = days[1]!
  // The planned day, the 20th, is already past on the 21st, so the record shows the 21st and not
  // the plan.
  await personnel.get('desktop/hr.StaffTurnRegular/batchModifyToFormalDate', { ...planned, staff_id: [late] })
  await settle([{ staff_id: late, depart_id }])
  expect((await personnel.get('desktop/hr.Staff/info', { type: 1, staff_id: late })).data).toMatchObject({
    info: { employee_status: 53, to_formal_time: '2026-03-21' },
  })

  openSettings(house).set(1001, 'approval of regularisations', 1)
  expect((await settle(days)).msg).toBe('转正需要审批，请逐个办理')
  // `days[0]` carries no `approval_status`, so even a single form is turned away while the setting
  // is on.
  const alone = await personnel.post('desktop/hr.StaffTurnRegular/handleInduction', days[0])
  expect(alone.msg).toBe('转正需要审批')
})

it('leaves somebody where he was put while others made him regular from a list', async () => {
  const { house, personnel, about, list } = open()
  const [home, there, elsewhere] = [27, 3, 28].map((one) => about(one).depart_id)
  const { staff_id } = about(27)
  // In the first round the form repeats the department it was opened with, so the move made
  // meanwhile stands. In the second it names another one, and that choice wins.
  for (const [written, ends] of [
    [home, there],
    [elsewhere, elsewhere],
  ]) {
    house.people.changeStaff(staff_id, { staff_status: PROBATION, depart_id: home! })
    // Must be read before the move below, so that the form is out of date when it is sent; `began`
    // hands over what it showed at first.
    const [row] = await list<object>('StaffTurnRegular')
    await personnel.post('desktop/hr.Staff/batchUpdateDepart', { staff_id: [staff_id], depart_id: there })
    const form = { ...row, depart_id: written, to_formal_time: '2026-03-11', began: row }
    await personnel.post('desktop/hr.StaffTurnRegular/batchHandleInduction', [form])
    expect(about(27)).toMatchObject({ staff_status: 53, depart_id: ends })
  }
})

it('tells those who agree to a regular employee what he will be, and keeps what they refused for the next try', async () => {
  const { house, personnel, about } = open()
  const { staff_id, depart_id } = about(27)
  house.people.changeStaff(staff_id, { staff_status: PROBATION })
  const form = 'desktop/hr.StaffTurnRegular/handleInduction'
  const settled = { regular_salary: '9500.5', work_and_achievement: '接待了两百位客户' }
  // With `approval_status: 1` the form goes to an approver, whose request lists the department and
  // salary as label and value pairs.
  await personnel.post(form, { staff_id, depart_id, ...settled, approval_status: 1 })

  const head = house.as(25)
  const [staff_approval_id] = house.approvals.store.running(head.staff_id)
  const { lines } = house.approvals.store.get(staff_approval_id!)!
  expect(Object.fromEntries(lines)).toMatchObject({ 部门: '客户服务部', 实际转正薪资: '9500.5' })
  await head.post('desktop/approval.StaffApproval/approvalAction', { staff_approval_id, type: 2 })
  // Reading the same path after the refusal gives back the salary and the text, so they needn't be
  // typed again.
  expect((await personnel.get(form, { staff_id })).data).toMatchObject({ info: settled })
})

it('knows where somebody is who was entered late, moved at once, and put right on the same day', async () => {
  const { house, personnel, about } = open()
  const [home, there, elsewhere] = [27, 3, 28].map((one) => about(one).depart_id)
  const who = { real_name: '叶知秋', mobile: '13900000001', id_card_type: 4, depart_id: home }
  // His entry day, the 2nd, lies before the move of the 11th, so his standing must be known for
  // the days between as well.
  const { data } = await personnel.post('desktop/hr.Staff/add', { ...who, entry_time: '2026-03-02' })
  const { staff_id } = data as { staff_id: number }
  const move = { staff_id, abnormal_type: 81, change_department: there, date: '2026-03-11' }
  await personnel.post('desktop/hr.StaffAbnormalRecord/handleAbnormal', move)
  const put = (depart_id: number) =>
    personnel.post('desktop/hr.Staff/batchUpdateDepart', { staff_id: [staff_id], depart_id })
  await put(elsewhere!)
  const staff = () => house.people.staff(staff_id)!
  const on = (day: string) => house.standings.on(staff(), day)?.depart_id
  // The move and the correction both count from the 11th, and the later one wins: home on the
  // 10th, `elsewhere` from the 11th, and no trace of `there`.
  expect([on('2026-03-10'), on('2026-03-11'), staff().depart_id]).toEqual([home, elsewhere, elsewhere])

  // Who has left leads nobody, wherever he is put.
  house.people.setHead(elsewhere!, staff_id)
  await put(there!)
  house.people.leave(staff_id)
  await put(elsewhere!)
  expect(house.people.department(elsewhere!)!.head_staff_id).toBe(0)
})
