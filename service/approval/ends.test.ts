/*
 * Runs requests through the routes of a test house and checks how they end and what the people
 * concerned hear of it. Each test calls `open` for a house of its own, files something, lets
 * people decide or leave, and then compares the stored status and the last pushed notice. In these
 * checks 330 goes with a granted request and 332 with one that was taken back.
 */
import { expect, it } from 'vitest'
import { openTestHouse, type TestPerson } from '../testing.ts'

const call = (name: string) => `desktop/approval.StaffApproval/${name}`
const hr = (name: string) => `desktop/hr.${name}`

function open() {
  const house = openTestHouse()
  // The cast restores the fixed length that `map` loses in its type.
  const [boss, personnel, head, mate, applicant] = [1, 5, 25, 26, 27].map(house.as) as [
    TestPerson,
    TestPerson,
    TestPerson,
    TestPerson,
    TestPerson,
  ]
  // Throws with the server's message when nothing comes back, so a refused request fails here and
  // not at some later check.
  const send = async (by: TestPerson, name: string, form: object) => {
    const { data, msg } = await by.post(call(name), form)
    if (!data) throw new Error(msg)
    return (data as { staff_approval_id: number }).staff_approval_id
  }
  return {
    ...{ house, boss, personnel, head, mate, applicant, send },
    // `form` is spread last, so a test can add deciders with `approved_by`, people copied with
    // `cc`, or other times.
    goOut: (by: TestPerson, form = {}) => {
      const trip = { start_time: '2026-04-01 09:00', end_time: '2026-04-01 18:00', remarks: '巡检' }
      return send(by, 'sendOutApproval', { ...trip, ...form })
    },
    // `by` files the request and `about` is the one who would leave; the tests use this to file
    // for somebody else.
    resign: (by: TestPerson, about: TestPerson, expect_dimission_date = '2026-03-31') =>
      send(by, 'sendDimissionApproval', {
        ...{ applicant: about.staff_id, expect_dimission_date, dimission_reason: 241 },
      }),
    // Agrees unless another type is given; the tests pass 2 to refuse. It returns the message and
    // doesn't throw, so it is the status checked afterwards that shows whether the decision
    // counted.
    decide: async (by: TestPerson, staff_approval_id: number, type = 1) =>
      (await by.post(call('approvalAction'), { staff_approval_id, type })).msg,
    status: (id: number) => house.approvals.store.get(id)!.approval_status,
    /** The line under "审批助手". */
    heard: (by: TestPerson) => (by.pushed.at(-1)?.notice_data as { content?: string } | undefined)?.content,
    mayOpen: async (by: TestPerson, staff_approval_id: number) =>
      (await by.get(call('details'), { staff_approval_id })).code === 200,
  }
}

it('is taken back when personnel takes back what it brought, and whom it concerns reads who did', async () => {
  const { house, boss, personnel, head, mate, applicant, send, resign, decide, status, heard, mayOpen } =
    open()
  const { depart_id } = house.people.staff(house.as(3).staff_id)!
  const move = { applicant: applicant.staff_id, abnormal_type: 81, date: '2026-04-01' }
  const moved = await send(mate, 'sendAbnormalApproval', { ...move, change_department: depart_id })
  // One after the other, as each can decide only when his turn has come. The status is 330 after
  // the third.
  for (const by of [head, house.as(2), boss]) await decide(by, moved)
  expect(status(moved)).toBe(330)
  const { data } = await personnel.get(hr('StaffAbnormalRecord/list'))
  // Personnel revokes by the id of the staff record and not by that of the approval, so the id has
  // to be read from the list first.
  const [{ staff_abnormal_record_id }] = (data as { data: [{ staff_abnormal_record_id: number }] }).data
  expect((await personnel.post(hr('StaffAbnormalRecord/revoke'), { staff_abnormal_record_id })).code).toBe(
    200,
  )
  expect(status(moved)).toBe(332)
  const { real_name } = house.people.staff(personnel.staff_id)!
  expect(heard(mate)).toMatch(new RegExp(`^${real_name}撤销了萧逸辰的.+申请$`))
  expect(heard(applicant)).toMatch(new RegExp(`^${real_name}撤销了与您有关的`))
  // Being taken back doesn't close the request to the person it concerns.
  expect(await mayOpen(applicant, moved)).toBe(true)
  const { data: notices } = await applicant.get('desktop/mit.chat/getApproveNoticeList')
  const [card] = (notices as { list: [{ infos: object[] }] }).list
  expect(card.infos[0]).toEqual({ field: '撤销人', value: real_name })

  // Changed for the regularisation alone and set back to 53 before the resignations below.
  house.people.changeStaff(applicant.staff_id, { staff_status: 52 })
  const regular = { applicant: applicant.staff_id, to_formal_time: '2026-04-01', regular_salary: '9000' }
  const formal = await send(applicant, 'sendFormalApproval', regular)
  await decide(head, formal)
  expect(status(formal)).toBe(330)
  await personnel.post(hr('StaffTurnRegular/revoke'), { staff_id: applicant.staff_id })
  // Here he filed for himself, so the notice speaks of his own request, unlike the move above that
  // a colleague had filed.
  expect([status(formal), heard(applicant)]).toEqual([332, `${real_name}撤销了您的转正申请`])
  house.people.changeStaff(applicant.staff_id, { staff_status: 53 })

  // He stays after all: before anybody has decided, once it was granted, and when he wasn't to take that back himself.
  for (const how of ['undecided', 'granted', 'kept']) {
    // Each round ends with the request at 332, which leaves the way free for the resignation of
    // the next round.
    const left = await resign(applicant, applicant)
    if (how !== 'undecided') await decide(head, left)
    if (how === 'kept') {
      // The resignation is already granted at this point, so his wish to revoke it goes to the
      // head, whose refusal leaves it standing until personnel steps in.
      await applicant.post(call('revoke'), { staff_approval_id: left, remarks: '想留下' })
      await decide(head, left, 2)
    }
    const stay = { staff_id: applicant.staff_id, employee_status: 53 }
    expect((await personnel.post(hr('StaffDimission/giveUpDimission'), stay)).code).toBe(200)
    expect([status(left), applicant.pushed.at(-1)]).toMatchObject([
      332,
      { notice_data: { title: '萧逸辰的离职申请', content: `${real_name}撤销了您的离职申请` } },
    ])
  }
})

it('tells the applicant also when it ends because somebody has left', async () => {
  const { house, head, mate, applicant, goOut, resign, decide, status, heard } = open()
  // The head decides first and the colleague named in `approved_by` after him, so the request
  // still waits for the colleague when he leaves.
  const id = await goOut(applicant, { approved_by: String(mate.staff_id) })
  const filed = await resign(house.as(28), applicant)
  await decide(head, id)
  // Who would decide in his place has agreed already.
  house.people.leave(mate.staff_id)
  expect([status(id), heard(applicant)]).toEqual([330, '您的外出申请已通过'])

  // The resignation was filed by person 28, who therefore gets the notice. The name appears twice
  // in it: once as the person who has left and once in the title of the request.
  house.people.leave(applicant.staff_id)
  expect([status(filed), heard(house.as(28))]).toEqual([332, '萧逸辰已离职，萧逸辰的离职申请已自动撤销'])
})

it('takes one agreement for all steps that follow each other and wait for the same person', async () => {
  const { house, head, mate, applicant, goOut, decide, status, heard } = open()
  const id = await goOut(applicant, { approved_by: String(mate.staff_id) })
  // The first step waits for the head. Once it is handed on, that step and the one from
  // `approved_by` both belong to the same colleague.
  const { people } = house.approvals.store.steps(house.approvals.store.get(id)!.flow_id)[0]!
  const { staff_approval_cc_by_id } = people[0]!
  const hand = { staff_approval_cc_by_id, new_staff_id: mate.staff_id, change_remarks: '我在出差' }
  expect((await head.post(call('transmitApprover'), hand)).code).toBe(200)
  // One decision passes the first step; `advance` then finds his agreement there, uses it for the
  // second step and reaches the end, hence 330.
  await decide(mate, id)
  expect([status(id), heard(applicant)]).toEqual([330, '您的外出申请已通过'])
})

it('tells only him who got it that somebody has handed it on, not whose turn comes because he has agreed already', async () => {
  const { house, head, mate, applicant, goOut, decide, heard } = open()
  const last = house.as(28)
  // Three steps: the head, then the colleague, then person 28.
  const id = await goOut(applicant, { approved_by: `${mate.staff_id},${last.staff_id}` })
  await decide(head, id)
  const { staff_approval_cc_by_id } = house.approvals.turnOf(mate, house.approvals.store.get(id)!)!
  // The colleague hands his step to the head, who has agreed in the step before. It passes at once
  // and the turn goes to person 28, who should read of a request waiting for him and nothing of
  // the handing on.
  const hand = { staff_approval_cc_by_id, new_staff_id: head.staff_id, change_remarks: '我在出差' }
  expect((await mate.post(call('transmitApprover'), hand)).code).toBe(200)
  expect(heard(last)).toBe('萧逸辰的外出申请待审批')
})

it('tells whoever has commented of the answer, and marks all that a decision settles as read', async () => {
  const { house, head, applicant, goOut, decide, heard } = open()
  const copied = house.as(31)
  const id = await goOut(applicant, { cc: String(copied.staff_id) })
  const comment = (by: TestPerson, content: string) =>
    by.post(call('Discuss'), { staff_approval_id: id, content, filelist: '[]', file_new_list: '[]' })
  // The copied person has to comment first, since the answer is announced to those who have
  // written before.
  await comment(copied, '几点回来？')
  await comment(applicant, '六点')
  expect(heard(copied)).toBe('萧逸辰评论了审批：六点')

  await applicant.get(call('urge'), { staff_approval_id: id })
  const unread = () => house.notices.unread({ staff_account_id: head.staff_account_id, customer_id: 1001 })
  // Four of the head's unread notices are taken to belong to this request. A further notice sent
  // before this point would change that number.
  const others = unread() - 4
  await decide(head, id)
  // The decision clears those four and leaves the others unread.
  expect(unread()).toBe(others)
})

// The second name is that of the applicant himself, so two people share it. Texts that told them
// apart by name would then go wrong.
it.each(['董晓燕', '萧逸辰'])('names whom it is about, not who has asked for him, here %s', async (name) => {
  const { house, head, mate, applicant, send, resign, decide, heard } = open()
  house.people.changeAccount(mate.staff_account_id, { real_name: name })
  const id = await resign(mate, applicant)
  expect(heard(head)).toBe('萧逸辰的离职申请待审批')
  await mate.get(call('urge'), { staff_approval_id: id })
  expect(heard(head)).toBe(`${name}催您处理萧逸辰的离职申请`)
  await decide(head, id, 2)
  // Whoever filed the request reads whose it is, while the person it concerns is addressed
  // directly.
  expect([heard(mate), heard(applicant)]).toEqual(['萧逸辰的离职申请被拒绝', '与您有关的离职申请被拒绝'])

  const { depart_id } = house.people.staff(mate.staff_id)!
  // The newcomer isn't on the staff yet, so the name in the notice can only come from the form.
  const newcomer = { applicant_name: '萧逸辰', mobile: '13900000001', sex: 1, entry_date: '2026-04-01' }
  await decide(head, await send(mate, 'sendEmployeeApproval', { ...newcomer, depart_id }), 2)
  expect(heard(mate)).toBe('萧逸辰的入职申请被拒绝')
})

it('lets somebody go after the day of the decision when that came late', async () => {
  const { house, head, applicant, resign, decide } = open()
  const id = await resign(applicant, applicant, '2026-03-20')
  // The wished day, 20 March, has passed when the head agrees on the 23rd. He stays through that
  // day and counts as gone from the 24th.
  house.to('2026-03-23')
  const { staff_id } = applicant
  await decide(head, id)
  // A function, because the status has to be read again after the date moves on.
  const is = () => house.people.staff(staff_id)!.staff_status
  expect(is()).toBe(54)
  house.to('2026-03-24')
  expect(is()).toBe(55)
  expect(house.departures.dayOf(house.people.staff(staff_id)!)).toBe('2026-03-24')
})
