/*
 * Checks whose windows are pushed a `record_changes` message when something changes. Somebody
 * first reads through the routes of a test house, which decides what concerns him; then a change
 * is made, and `heard` gives what was pushed to him since it was last asked. Answers name in
 * `sources` what they were drawn from, and the messages use names of the same form. As
 * `setTimeout` is faked, what waits on a timer comes when `heard` runs it. Calling `heard` without
 * using its result drops the news of the preparation.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { openTestHouse, type TestPerson, type TestHouse } from '../testing.ts'

let house: TestHouse
beforeEach(() => {
  // Faked before the house opens, so that the house sets its timers with these. Just the two are
  // replaced; promises and other scheduling go on as usual while requests are awaited.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  house = openTestHouse()
})
afterEach(() => {
  // Closed while the timers are still faked, so that whatever it clears is one of those set during
  // the test.
  house.close()
  vi.useRealTimers()
})

/**
 * The numbers by which `house.as` and `house.signIn` pick a person.
 */
const [boss, head, employee, personnel] = [1, 2, 3, 5]
/** What a window has been told since the last time, without the company. */
function heard({ pushed }: TestPerson) {
  // Gives one inner list for each message, so that one message naming a thing once differs from
  // two messages. `splice(0)` empties the array itself, and the next call starts afresh. The
  // leading number is cut off: `1001/contracts` becomes `contracts`.
  vi.runAllTimers()
  return pushed
    .splice(0)
    .filter(({ action }) => action === 'record_changes')
    .map(({ of }) => (of as string[]).map((name) => name.replace(/^\d+\//, '')))
}
const historyOf = (reader: TestPerson, { staff_id }: TestPerson) =>
  reader.get('desktop/hr.StaffJobWork/workList', { staff_id })

it('tells who has read a kind of record and may do so, once for all that happens together', async () => {
  const [reader, writer, other, subject] = [boss, personnel, head, employee].map(house.as) as [TestPerson, TestPerson, TestPerson, TestPerson] // prettier-ignore
  const { sources } = await historyOf(reader, subject)
  expect(sources!.of).toEqual([expect.stringMatching(`/work_history/${subject.staff_id}$`)])
  // Without the right nobody reads, nor hears.
  expect(await historyOf(other, subject)).toMatchObject({ code: 422 })
  // No timer runs between the two additions, so both fall into one message, which names the
  // history once.
  for (const duty of ['销售', '客户'])
    await writer.post('desktop/hr.StaffJobWork/add', { staff_id: subject.staff_id, duty })
  // Whom he hasn't looked at is none of his business, nor is what was refused.
  await writer.post('desktop/hr.StaffJobWork/add', { staff_id: writer.staff_id, duty: '人事' })
  // The third addition was to the writer's own history, which the reader hasn't opened, so it is
  // missing here. The other's reading was turned down, so he hears nothing at all.
  expect([heard(reader), heard(other)]).toEqual([[[`work_history/${subject.staff_id}`]], []])
  expect(await writer.post('desktop/hr.StaffJobWork/add', { staff_id: subject.staff_id })).toMatchObject({
    code: 422,
  })
  // Announces a change and then throws within the same transaction, so the news must be dropped
  // along with it.
  const refused = () => {
    house.service.news.changed(1001, 'work_history', subject.staff_id)
    throw new Error('refused')
  }
  expect(() => house.service.transact(refused)).toThrow('refused')
  expect(heard(reader)).toEqual([])

  const { at } = (await historyOf(reader, subject)).sources!
  // The additions lie between the two readings, so the later answer must carry a greater `at`.
  expect(at).toBeGreaterThan(sources!.at)
  // He has just read the history again, so it is the changed role that keeps the next addition
  // from him.
  house.people.changeStaff(reader.staff_id, { role: 'staff' })
  await writer.post('desktop/hr.StaffJobWork/add', { staff_id: subject.staff_id, duty: '培训' })
  expect(heard(reader)).toEqual([])
})

it('tells somebody who knows his rights that they have changed', async () => {
  const [reader, other] = [house.as(personnel), house.as(boss)]
  // Both ask for their rights, but one role is changed, so the other window must stay silent.
  for (const one of [reader, other]) await one.get('desktop/home.power/getUserPermissions')
  house.people.changeStaff(reader.staff_id, { role: 'staff' })
  expect([heard(reader), heard(other)]).toEqual([[[`rights/${reader.staff_id}`]], []])
})

it('tells at midnight those whose window counts days from now', async () => {
  const [reader, other] = [house.as(personnel), house.as(boss)]
  await reader.get('desktop/hr.StaffCare/birthStatis')
  // He reads once, before the loop, and must still be told on the second day: the first message
  // doesn't use up his interest.
  for (const day of ['2026-03-12', '2026-03-13']) {
    house.to(day)
    // Flattened and searched, as a new day may bring other news too; `day` just has to be among
    // it.
    expect(heard(reader).flat()).toContain('day')
    expect(heard(other)).toEqual([])
  }
})

it('tells personnel when what it has granted is to be taken back, and when a contract is renewed', async () => {
  const [reader, applicant, leader] = [house.as(personnel), house.as(employee), house.as(head)]
  const call = (name: string) => `desktop/approval.StaffApproval/${name}`
  // Checks the code of each step, so that a request turned down fails here and not later as
  // missing news. The data it returns names the request for the calls that follow.
  const done = async (who: TestPerson, path: string, form: object) => {
    const reply = await who.post(path, form)
    expect(reply).toMatchObject({ code: 200 })
    return reply.data as { staff_approval_id: number }
  }
  const resigns = {
    applicant: applicant.staff_id,
    expect_dimission_date: '2026-04-30',
    dimission_reason: 241,
  }
  const { depart_id } = house.people.staff(applicant.staff_id)!
  // Somebody who has no staff id yet. The news about this request therefore goes by the id of the
  // one who sent it, as the loop expects for both forms.
  const comes = {
    applicant_name: '叶知秋',
    mobile: '13900000001',
    sex: 2,
    depart_id,
    entry_date: '2026-03-20',
  }
  for (const [name, form, lists] of [
    ['sendDimissionApproval', resigns, ['hr.StaffDimission/waitList', 'hr.StaffDimission/dimissionList']],
    ['sendEmployeeApproval', comes, ['hr.StaffEmployee/list']],
  ] as const) {
    const asked = await done(applicant, call(name), form)
    await done(leader, call('approvalAction'), { ...asked, type: 1 })
    for (const list of lists) {
      const { sources } = await reader.get(`desktop/${list}`)
      // The list must name the applicant's requests as a source, though what it shows are people.
      expect(sources!.of, list).toContainEqual(expect.stringContaining(`/approvals/${applicant.staff_id}`))
    }
    // Drops what sending and deciding have caused, so that the name found below comes from the
    // revocation.
    heard(reader)
    await done(applicant, call('revoke'), { ...asked, remarks: '情况有变' })
    expect(heard(reader).flat()).toContain(`approvals/${applicant.staff_id}`)
  }

  const { sources } = await reader.post('desktop/hr.Staff/list')
  // The name ends without a staff id, so it stands for the contracts as a whole.
  expect(sources!.of).toContain('1001/contracts')
})

it('tells of names, places and departments without saying whose to those who need no right', async () => {
  const [reader, personnelOfficer] = [house.as(employee), house.as(personnel)]
  await reader.get('desktop/staff.Company/PhoneBook')
  await personnelOfficer.post('desktop/hr.Staff/list')
  // Both have read by now; what came so far is dropped, for the comparison below allows nothing
  // but the change of name.
  heard(personnelOfficer)
  heard(reader)
  const { staff_id, staff_account_id } = house.as(head)
  house.people.changeAccount(staff_account_id, { real_name: '王小明' })
  // One change, told in two ways: the reader of the phone book learns that some name has changed,
  // the reader of the staff list also whose. The account was changed, but the name in the news
  // carries the staff id.
  expect([heard(reader), heard(personnelOfficer)]).toEqual([[['people']], [[`people/${staff_id}`]]])
  // So does who talks with him.
  const colleague = house.as(boss)
  // The first of the day greets them all.
  for (const one of [reader, colleague]) await one.get('desktop/mit.chat/sessions')
  // Drops what opening the chats has caused, greetings included, before the name changes again.
  heard(colleague)
  house.people.changeAccount(staff_account_id, { real_name: '王大明' })
  expect(heard(colleague)).toEqual([[`people/${staff_id}`]])
  heard(reader)
  // What nobody sees of him is nobody's business.
  house.people.changeAccount(staff_account_id, { online_state: 2, password: 'x' })
  // He was told of the first change of name, so his silence here is due to the fields: state and
  // password aren't announced to him.
  expect(heard(reader)).toEqual([])
})

it('tells whoever looks at a request what is decided and said about it', async () => {
  const [reader, applicant] = [house.as(personnel), house.as(employee)]
  const leave = { applicant: applicant.staff_id, expect_dimission_date: '2026-04-30', dimission_reason: 241 }
  const sent = await applicant.post('desktop/approval.StaffApproval/sendDimissionApproval', leave)
  await reader.get('desktop/hr.StaffApproval/details', sent.data as object)
  heard(reader)
  const decided = { ...(sent.data as object), type: 1 }
  // The news goes by the applicant's id, though it is the head who decides and comments.
  const [own, comment] = [`approvals/${applicant.staff_id}`, { ...decided, content: '一路顺风' }]
  const files = { filelist: '[]', file_new_list: '[]' }
  // Entries come in the order written, so the decision is made before the comment. `heard` empties
  // the window each time, so the comment has to bring news of its own.
  for (const [call, input] of Object.entries({
    approvalAction: decided,
    Discuss: { ...comment, ...files },
  })) {
    await house.as(head).post(`desktop/approval.StaffApproval/${call}`, input)
    expect(heard(reader).flat(), call).toContain(own)
  }
})

it('tells who has his requests on a list what becomes of them, and those who decide as well', async () => {
  const [applicant, leader, other] = [house.as(employee), house.as(head), house.as(personnel)]
  const call = (name: string) => `desktop/approval.StaffApproval/${name}`
  const trip = { start_time: '2026-03-16 09:00', end_time: '2026-03-16 18:00', remarks: '巡检' }
  // Read before the request exists, so he hears of it because of the list and not because he
  // opened the request.
  await applicant.get(call('myInitiateApproval'), { type: 0 })
  heard(applicant)
  const { data } = await applicant.post(call('sendOutApproval'), trip)
  const own = `approvals/${applicant.staff_id}`
  expect(heard(applicant)).toEqual([[own]])
  await leader.get(call('myApproval'), { type: 1 })
  const { staff_approval_id } = data as { staff_approval_id: number }
  // Gives the leader's place in the course of the request, whose fields `transmitApprover` needs
  // along with the new person.
  const place = house.approvals.turnOf(leader, house.approvals.store.get(staff_approval_id)!)!
  const hand = { ...place, new_staff_id: other.staff_id, change_remarks: '我在出差' }
  expect((await leader.post(call('transmitApprover'), hand)).code).toBe(200)
  // The one it is handed to has read no such list in this test, so he isn't among those told.
  expect([heard(applicant), heard(leader), heard(other)]).toEqual([[[own]], [[own]], []])
  // Revoked from a second sign-in of the same person: the window that showed the list must hear of
  // it all the same.
  await house.signIn(employee, 'phone').post(call('revoke'), { staff_approval_id })
  expect(heard(applicant)).toEqual([[own]])
})
