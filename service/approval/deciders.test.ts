/*
 * Checks who is asked to decide on a request, by sending real forms to a test house and reading
 * the people of the resulting flow back from the store. Many cases also compare that with what the
 * form shows beforehand, since both must name the same people in the same order. Later cases
 * change the staff while a request waits (somebody leaves, moves or cancels his account) and check
 * who can then act on it. Expected values are names joined by commas, or the message of a refusal.
 */
import { beforeEach, describe, expect, it } from 'vitest'
import { LEFT } from '../people/directory.ts'
import { openTestHouse, type TestHouse } from '../testing.ts'
import { ApprovalType as Type, Method } from './codes.ts'
import type { Who } from './kinds.ts'

const call = (name: string) => `desktop/approval.StaffApproval/${name}`
/**
 * These are the endings that house.as takes, not staff ids; idOf turns one into the other. Where a
 * mobile is needed, a two-digit ending is appended to it: 25 gives 13800000025.
 */
const OWNER = 1
const OTHER_HEAD = 2
const OTHER = 3
const HEAD = 25
const MATE = 26
const APPLICANT = 27
const PERSONNEL = 31

let house: TestHouse
// Cases remove heads, change roles and move the clock, so each starts from a house of its own. The
// void keeps the hook from returning the house to the test runner.
beforeEach(() => void (house = openTestHouse()))
const idOf = (ending: number) => house.as(ending).staff_id
/**
 * Reads the department at the moment of the call, so a test that moves or dismisses somebody must
 * ask before or after on purpose.
 */
const departOf = (ending: number) => house.people.staff(idOf(ending))!.depart_id

/** What each form about somebody sends. */
const forms: [name: string, call: string, form: (applicant: number) => Promise<object>][] = [
  [
    '奖惩',
    'sendRewardPunishment',
    async () => ({ category_type: 1, category_id: 1, mode_type: 1, time: '2026-03-11' }),
  ],
  ['异动', 'sendAbnormalApproval', async () => ({ abnormal_type: 83, date: '2026-04-01' })],
  [
    '调薪',
    'sendChangeSalaryApprovalV2',
    async (staff_id) => {
      // The template has to be one offered for this person, so its id is fetched rather than
      // written down. The fetch is always made as APPLICANT, whoever sends the form later.
      const { data } = await house.as(APPLICANT).post(call('GetStaffChangeSalaryInfo'), { staff_id })
      const [template] = (data as { template_list: { pay_confirm_template_id: number }[] }).template_list
      const { pay_confirm_template_id } = template!
      const amounts = { probation_item: '[]', regular_item: '[{"field_id":1,"salary":1}]' }
      const why = { change_salary_reason: 172, change_salary_date: '2026-04-01' }
      return { pay_confirm_template_id, ...amounts, ...why }
    },
  ],
]

/** The names of those who are asked, in their order; or why nobody is. */
async function sent(by: number, name: string, form: object) {
  // A refusal comes back as its message, so one string comparison covers both outcomes. An empty
  // string is neither: the request was accepted and nobody has to decide.
  const { data, msg } = await house.as(by).post(call(name), form)
  if (!data) return msg
  const { flow_id } = house.approvals.store.get((data as { staff_approval_id: number }).staff_approval_id)!
  // Flattening the steps loses where one ends and the next begins; the test about separate steps
  // reads them one by one instead.
  const places = house.approvals.store.steps(flow_id).flatMap((step) => step.people)
  return places.map(({ staff_id }) => house.people.staff(staff_id)!.real_name).join()
}
/**
 * Asks for the approvers that the form displays, without sending anything, in the same joined
 * shape as sent.
 */
const shown = async (by: number, approval_type: number, about: object) => {
  const { data } = await house.as(by).get(call('getApprovalHeaderList'), { approval_type, ...about })
  return (data as { real_name: string }[]).map(({ real_name }) => real_name).join()
}

// The last two columns are the expected deciders with and without department heads. Whoever asks
// is passed over as a decider: when HEAD asks for one of his people, the next leader up decides,
// and when the owner asks in a company without heads, nobody is left and the result is empty.
describe.each([
  // Who asks, about whom, and who decides where departments have heads and where they have none.
  ['himself', APPLICANT, APPLICANT, '冯建国', '周明远'],
  ['himself, as a head', HEAD, HEAD, '周明远', '周明远'],
  ['himself, as the owner', OWNER, OWNER, '', ''],
  ['his leader', APPLICANT, HEAD, '周明远', '周明远'],
  ['one of his people', HEAD, APPLICANT, '周明远', '周明远'],
  ['the owner', APPLICANT, OWNER, '周明远', '周明远'],
  ['somebody of another department', APPLICANT, OTHER, '林晓峰', '周明远'],
  ['an employee, as the owner', OWNER, APPLICANT, '冯建国', ''],
])('who decides when somebody asks about %s', (_, by, about, led, unled) => {
  it.each([
    ['with leaders', led],
    ['without leaders', unled],
  ])('in a company %s', async (company, expected) => {
    const { people, approvals } = house
    // A head of 0 means the department has none, so the search for a leader ends at the owner.
    if (company === 'without leaders')
      people.departments(1001).forEach(({ depart_id }) => people.setHead(depart_id, 0))
    const applicant = idOf(about)
    // The form's name is compared along with the result, so a failure tells which form of the loop
    // it was.
    for (const [name, path, form] of forms)
      expect([name, await sent(by, path, { applicant, ...(await form(applicant)) })]).toEqual([
        name,
        expected,
      ])
    // The forms show those who are really asked, of every kind.
    for (const { approval_type, approval_name } of approvals.offered(1001))
      if (approval_type)
        expect([approval_name, await shown(by, approval_type, { staff_id: applicant })]).toEqual([
          approval_name,
          expected,
        ])
  })
})

it('asks the present and the new leader about a move, and the new one alone about a newcomer', async () => {
  // The form windows call the target department depart_id, while the sent form calls it
  // change_department; both are built from the same ending.
  const to = (ending: number) => ({ depart_id: departOf(ending) })
  const move = (by: number, about: number, where: number) =>
    sent(by, 'sendAbnormalApproval', {
      ...{ applicant: idOf(about), abnormal_type: 81, date: '2026-04-01' },
      change_department: departOf(where),
    })
  // The present leader comes first, then the new one. In the second row the new leader is the one
  // asking, so the owner stands in for him. In the last row both departments are the same, and
  // their head is asked once.
  for (const [by, about, where, expected] of [
    [APPLICANT, APPLICANT, OTHER, '冯建国,林晓峰'],
    [OTHER_HEAD, APPLICANT, OTHER, '冯建国,周明远'],
    [APPLICANT, HEAD, OTHER, '周明远,林晓峰'],
    [APPLICANT, OTHER, APPLICANT, '林晓峰,冯建国'],
    [APPLICANT, MATE, APPLICANT, '冯建国'],
  ] as const) {
    // The sent request and the display must agree, so each row is checked against both.
    expect(await move(by, about, where)).toBe(expected)
    expect(await shown(by, Type.jobChange, { staff_id: idOf(about), ...to(where) })).toBe(expected)
  }
  // The personnel department's own windows show the same.
  for (const [approval_type, where] of [
    [Type.jobChange, { new_depart_id: departOf(OTHER) }],
    [Type.regularisation, to(OTHER)],
  ] as const) {
    // The target goes in as new_depart_id for a move but as depart_id for a regularisation. The
    // match below also fixes the length of the list, so a third approver would fail it.
    const about = { approval_type, staff_id: idOf(APPLICANT), ...where }
    expect(
      (await house.as(PERSONNEL).post('desktop/hr.Staff/getApprovalHeaderList', about)).data,
    ).toMatchObject({ default_approver: [{ real_name: '冯建国' }, { real_name: '林晓峰' }] })
  }
  // No staff_id is given, as the newcomer isn't on the staff yet; the target department alone
  // decides. If its own head asks, the owner takes his place.
  for (const kind of [Type.onboarding, Type.staffing]) {
    expect(await shown(APPLICANT, kind, to(OTHER))).toBe('林晓峰')
    expect(await shown(OTHER_HEAD, kind, to(OTHER))).toBe('周明远')
  }
})

it('asks the leaders of both who exchange their shifts, each once', async () => {
  const exchange = async (by: number, partner: number) => {
    // The flow is asked for with a condition in JSON text that names both sides of the exchange.
    const condition = JSON.stringify({ staff_id: idOf(by), change_staff_id: idOf(partner) })
    const { data } = await house
      .as(by)
      .get(call('getApprovalFlow'), { approval_type: Type.shiftChange, condition })
    const { default_approver } = data as { default_approver: { real_name: string }[] }
    return default_approver.map(({ real_name }) => real_name).join()
  }
  // Partners from two departments bring two leaders, and a mate shares the same one, who then
  // appears once. With HEAD as the partner, HEAD decides for the applicant and the owner for HEAD.
  expect(await exchange(APPLICANT, OTHER)).toBe('冯建国,林晓峰')
  expect(await exchange(APPLICANT, MATE)).toBe('冯建国')
  expect(await exchange(APPLICANT, HEAD)).toBe('冯建国,周明远')
})

it('keeps the people of each step of a form apart, also who decides in another', async () => {
  const { kinds } = house.approvals
  const template_id = 900_001
  const car = kinds.find(1001, Type.template, template_id)!
  const step = (method: Method, who: Who) => ({ title: '审批人', method, who: [who] })
  const steps = [
    step(Method.all, { is: 'leader', level: 1 }),
    step(Method.inTurn, { is: 'pick' }),
    step(Method.anyOne, { is: 'owner' }),
  ]
  // The single way has no conditions, so it applies whatever the values are, and its three steps
  // replace those of the template for this test.
  kinds.save({ ...car, settings: { ...car.settings, ways: [{ when: [], steps, copies: [] }] } })
  const values = { where: '市内', aim: '会展中心', day: '2026-03-12', why: '布展' }
  const send = async (...chosen: number[][]) => {
    // Each inner list fills the step at the same position, numbered from 1. Ids are joined with a
    // comma after each, so two people become "a,b,", while an ending of 0 is sent as "0," and
    // stands for nobody chosen.
    const nodes = chosen.map((people, at) => ({
      node_id: at + 1,
      node_type: 1,
      staff_id: people.map((ending) => `${ending && idOf(ending)},`).join(''),
    }))
    const { data, msg } = await house.as(APPLICANT).post('desktop/approval.SelfApproval/submitApproval', {
      template_id,
      field: JSON.stringify(Object.entries(values).map(([name, value]) => ({ name, value }))),
      approved_by: JSON.stringify(nodes),
    })
    if (!data) return msg
    // One string per step, so that a person who slipped into a neighbouring step would show.
    const { flow_id } = house.approvals.store.get((data as { staff_approval_id: number }).staff_approval_id)!
    return house.approvals.store
      .steps(flow_id)
      .map(({ people }) => people.map((one) => house.people.staff(one.staff_id)!.real_name).join())
  }
  // MATE is added behind the leader in the first step, PERSONNEL is picked for the free second
  // one, and the third keeps the owner.
  expect(await send([HEAD, MATE], [PERSONNEL], [OWNER])).toEqual(['冯建国,董晓燕', '邓紫薇', '周明远'])
  // The owner is picked in the second step and decides in the third as well; he must keep both
  // places, not be merged into one.
  expect(await send([HEAD], [OWNER], [OWNER, OTHER_HEAD])).toEqual(['冯建国', '周明远', '周明远,林晓峰'])
  // Somebody added to the first step doesn't fill the free place of the second.
  expect(await send([HEAD, MATE], [0], [OWNER])).toBe('请选择自选审批人')
})

it('lets nobody decide about himself, however he came to it', async () => {
  const [, path, form] = forms[0]!
  // This form ignores the staff id it is given, so 0 will do. The request is about MATE but sent
  // by APPLICANT, which makes MATE the one who may not decide.
  const reward = { applicant: idOf(MATE), ...(await form(0)) }
  const ask = async (more = {}) => house.as(APPLICANT).post(call(path), { ...reward, ...more })
  expect((await ask({ approved_by: String(idOf(MATE)) })).msg).toBe(
    '董晓燕不能审批关于自己的申请，请重新选择审批人',
  )
  // Without MATE among the approvers the same request goes through, and the second way in can be
  // tried: a transfer by HEAD.
  const { staff_approval_id } = (await ask()).data as { staff_approval_id: number }
  const { data } = await house.as(HEAD).get(call('details'), { staff_approval_id })
  // The second entry of the list is the place that HEAD hands on; the first is skipped.
  const [, place] = (data as { by_list: { staff_approval_cc_by_id: number }[] }).by_list
  const hand = { ...place, new_staff_id: idOf(MATE), change_remarks: '你来定' }
  expect((await house.as(HEAD).post(call('transmitApprover'), hand)).msg).toBe('董晓燕不能审批关于自己的申请')
})

it('refuses what nobody can decide on, whomever the applicant adds', async () => {
  const { people } = house
  people.departments(1001).forEach(({ depart_id }) => people.setHead(depart_id, 0))
  // Without heads the owner would still decide, as in the table above, so his role has to go too
  // before nobody is left.
  people.changeStaff(idOf(OWNER), { role: 'staff' })
  const trip = { start_time: '2026-03-16 09:00', end_time: '2026-03-16 18:00', remarks: '巡检' }
  // Once with nobody added and once with MATE: an added approver doesn't make up for the missing
  // leader.
  for (const approved_by of ['', String(idOf(MATE))])
    expect(await sent(APPLICANT, 'sendOutApproval', { ...trip, approved_by })).toBe(
      '企业内没有可以审批该申请的人，请先设置部门负责人',
    )
})

it('goes past leaders who have left, also where they had left before anybody took over', async () => {
  const { people, approvals } = house
  const trip = { start_time: '2026-03-16 09:00', end_time: '2026-03-16 18:00', remarks: '巡检' }
  // Sent while HEAD still leads, so this request waits for him when he goes.
  const { data } = await house.as(APPLICANT).post(call('sendOutApproval'), trip)
  // Only the status is set, without people.leave, which leaves the waiting request to be handed on
  // by the separate call below.
  people.changeStaff(idOf(HEAD), { staff_status: LEFT })
  expect(await sent(APPLICANT, 'sendOutApproval', trip)).toBe('周明远')
  // New requests already go past him; this deals with the one that was waiting, after which the
  // owner can agree to it.
  approvals.succession.handOnOfFormer()
  const agreed = await house.as(OWNER).post(call('approvalAction'), { ...(data as object), type: 1 })
  expect(agreed.code).toBe(200)
})

it('goes past a head who has cancelled his account, until he has the client again', async () => {
  const trip = { start_time: '2026-03-16 09:00', end_time: '2026-03-16 18:00', remarks: '巡检' }
  const [head, staff_id] = [house.as(HEAD), idOf(HEAD)]
  // Two requests are needed: this one HEAD grants before he goes, the other still waits for him.
  const before = { ...trip, start_time: '2026-03-13 09:00', end_time: '2026-03-13 18:00' }
  const { data: granted } = await house.as(APPLICANT).post(call('sendOutApproval'), before)
  await head.post(call('approvalAction'), { ...(granted as object), type: 1 })
  const { data } = await house.as(APPLICANT).post(call('sendOutApproval'), trip)
  // The code has to be sent for before the account can be cancelled with it.
  await head.post('desktop/staff.MyInfo/SenSmsForUnAccount', { mobile: `138000000${HEAD}` })
  expect((await head.post('desktop/staff.MyInfo/UnAccount', { code: '888888' })).code).toBe(200)
  // Also where he had granted it himself, and it is taken back.
  await house.as(APPLICANT).post(call('revoke'), { ...(granted as object), remarks: '不去了' })
  // Taking back a granted request needs a decision of its own, so the owner must be able to act on
  // that one as well as on the one still waiting.
  for (const waiting of [data, granted])
    expect(
      await house.as(OWNER).post(call('approvalAction'), { ...(waiting as object), type: 1 }),
    ).toMatchObject({ code: 200 })
  const later = { ...trip, start_time: '2026-03-17 09:00', end_time: '2026-03-17 18:00' }
  expect(await sent(APPLICANT, 'sendOutApproval', later)).toBe('周明远')
  // Opening the client again restores him as a leader; the head of the department was never
  // changed.
  await house.as(PERSONNEL).post('desktop/hr.Staff/openStaff', { staff_id })
  const last = { ...trip, start_time: '2026-03-18 09:00', end_time: '2026-03-18 18:00' }
  expect(await sent(APPLICANT, 'sendOutApproval', last)).toBe('冯建国')
})

it('refuses who has cancelled his account as an approver, and as who takes a request over', async () => {
  const trip = { start_time: '2026-03-16 09:00', end_time: '2026-03-16 18:00', remarks: '巡检' }
  const [mate, staff_id] = [house.as(MATE), idOf(MATE)]
  const { data } = await house.as(APPLICANT).post(call('sendOutApproval'), trip)
  await mate.post('desktop/staff.MyInfo/SenSmsForUnAccount', { mobile: `138000000${MATE}` })
  expect((await mate.post('desktop/staff.MyInfo/UnAccount', { code: '888888' })).code).toBe(200)
  const gone = '董晓燕已注销账号，请重新选择'
  // A function, because the same choice is tried twice: refused while the account is cancelled,
  // accepted once it is open again.
  const chosen = () => sent(APPLICANT, 'sendOutApproval', { ...trip, approved_by: String(staff_id) })
  expect(await chosen()).toBe(gone)
  const { staff_approval_id } = data as { staff_approval_id: number }
  // The place where HEAD's turn is now, which a transfer has to name along with the new person.
  const place = house.approvals.turnOf(house.as(HEAD), house.approvals.store.get(staff_approval_id)!)!
  const hand = { ...place, new_staff_id: staff_id, change_remarks: '你来定' }
  expect((await house.as(HEAD).post(call('transmitApprover'), hand)).msg).toBe(gone)
  await house.as(PERSONNEL).post('desktop/hr.Staff/openStaff', { staff_id })
  expect(await chosen()).toBe('冯建国,董晓燕')
})

it.each(['has no client yet', 'is still to begin'])(
  'leaves to the next leader what was for a head who has left, as long as his heir %s',
  async (why) => {
    const { people, departures } = house
    const trip = { start_time: '2026-03-16 09:00', end_time: '2026-03-16 18:00', remarks: '巡检' }
    const waiting = await house.as(APPLICANT).post(call('sendOutApproval'), trip)
    // Read before the departure, since HEAD's department is needed afterwards to check who took it
    // over.
    const [leaver, heir, depart_id] = [idOf(HEAD), idOf(OTHER), departOf(HEAD)]
    // Each case blocks the heir in just one way: a first day still ahead, or a client not opened.
    people.changeStaff(heir, why === 'is still to begin' ? { entry_date: '2026-04-01' } : { opened: 0 })
    // The heir gets both the waiting approvals and the department, but only for this leaver;
    // anybody else has no heirs.
    departures.heirs = ({ staff_id }) =>
      staff_id === leaver ? { approval: heir, department_head: heir } : {}
    people.leave(leaver)
    // He is head at once, even though he can't decide yet. That is why the next leader up is
    // asked, and not because the post is empty.
    expect(people.headOf(depart_id)).toMatchObject({ staff_id: heir })
    const agreed = { ...(waiting.data as object), type: 1 }
    expect((await house.as(OWNER).post(call('approvalAction'), agreed)).code).toBe(200)
    expect(await sent(APPLICANT, 'sendOutApproval', trip)).toBe('周明远')
    // Both obstacles are lifted whichever case runs: the client is opened and the clock reaches
    // the first day. From then on new requests go to the heir.
    people.changeStaff(heir, { opened: 2 })
    house.to('2026-04-01')
    const later = { ...trip, start_time: '2026-04-07 09:00', end_time: '2026-04-07 18:00' }
    expect(await sent(APPLICANT, 'sendOutApproval', later)).toBe('陈思雨')
  },
)

it('leaves to the next leader up what waits for a head who is moved away, but not what he was chosen for', async () => {
  const { people } = house
  const trip = { start_time: '2026-03-16 09:00', end_time: '2026-03-16 18:00', remarks: '巡检' }
  const waiting = async () => {
    const { data } = await house.as(APPLICANT).post(call('sendOutApproval'), trip)
    return data as { staff_approval_id: number }
  }
  // Here HEAD is asked because he leads the applicant's department.
  const led = await waiting()
  // Here he is asked because OTHER named him; OTHER's own leader is OTHER_HEAD.
  const chosen = await house
    .as(OTHER)
    .post(call('sendOutApproval'), { ...trip, approved_by: String(idOf(HEAD)) })
  people.changeStaff(idOf(HEAD), { depart_id: departOf(OTHER) })
  const decide = async (by: number, request: unknown) =>
    (await house.as(by).post(call('approvalAction'), { ...(request as object), type: 1 })).code
  // The move ends his say over his former department's request, and it passes to the owner.
  expect(await decide(HEAD, led)).not.toBe(200)
  expect(await decide(OWNER, led)).toBe(200)
  // The leader's place comes before the added one, so OTHER_HEAD agrees first; only then is it
  // HEAD's turn, which he has kept despite the move.
  expect(await decide(OTHER_HEAD, chosen.data)).toBe(200)
  expect(await decide(HEAD, chosen.data)).toBe(200)
})
