/*
 * Plays leave requests through the desktop calls of the approval service, from asking to deciding,
 * handing over, revoking, commenting and drafting, and checks what the people involved then see.
 * Each case opens a house of its own and takes its people from it, so balances, clock, notices and
 * company rules start afresh. The helpers `ask`, `decide`, `see`, `balance` and `waiting` wrap the
 * calls that the cases share: `ask` yields the id that `decide` and `see` need. Order matters
 * within a case, since later steps build on the state that earlier ones left. Where the standard
 * rules don't serve, `withWay` changes them before the request is made.
 */
import { expect, it } from 'vitest'
import { openTestHouse, type TestPerson, type TestHouse } from '../testing.ts'
import { Method } from './codes.ts'
import type { KindSettings, Way, Who } from './kinds.ts'

const call = (name: string) => `desktop/approval.StaffApproval/${name}`
/**
 * `house.as` turns these numbers into people. They are not staff ids: requests take the `staff_id`
 * of the person it returns.
 */
const BOSS = 1
const HEAD = 25
const MATE = 26
const APPLICANT = 27
const PERSONNEL = 31

/**
 * One entry in a step. `staff_approval_cc_by_id` names the place in the flow rather than the
 * person, and handing a decision over needs that id.
 */
interface Person_ {
  staff_id: number
  real_name: string
  approval_status: number
  staff_approval_cc_by_id: number
}
/**
 * The part of the reply that the cases read by name. It is a cast without any check at runtime,
 * and `toMatchObject` also looks at fields that aren't declared here.
 */
interface Details {
  approval_status: number
  show_approval_btn: number
  is_revoke_flow: number
  approval_urge: number
  node_List: { node_status: number; list: Person_[] }[]
  by_list: Person_[]
  revoke_flow: { list: (Person_ & { approval_opinion: string })[] }[]
  discuss: { staff_approval_discuss_id: number; content: string; is_revokable: number }[]
}

/** The company with other rules for leave. */
function withWay(house: TestHouse, way: Partial<Way>, more: Partial<KindSettings> = {}) {
  // The single way given here replaces all the others, with empty lists for whatever `way` leaves
  // out; other settings stay unless `more` overrides them. So `withWay(house, {})` means that
  // nobody has to decide.
  const { kinds } = house.approvals
  const kind = kinds.find(1001, 343)!
  const settings = { ...kind.settings, ways: [{ when: [], steps: [], copies: [], ...way }], ...more }
  kinds.save({ ...kind, settings })
}
const named = (house: TestHouse, ...endings: number[]): Who[] =>
  endings.map((ending) => ({ is: 'staff', staff_id: house.as(ending).staff_id }))

/**
 * A request for a single day. Cases that ask several times use it to put the later requests on
 * days other than the default one.
 */
const on = (day: string) => ({ start_time: day, end_time: day })
/**
 * Looks the kind of leave up by its name, as its id comes from the server. `more` is spread last
 * and so wins over the defaults. A refused request has null as its data and gets id 0, so cases
 * that expect a refusal read `msg` instead.
 */
async function ask(person: TestPerson, more: Record<string, unknown> = {}) {
  const kinds = (await person.get(call('getAskForLeaveApprovalType'))).data as Record<string, unknown>[]
  const type = kinds.find((kind) => kind.vacation_name === '年假')!.vacation_setting_id
  const reply = await person.post(call('senAskForLeaveApproval'), {
    type,
    start_time: '2026-03-16',
    end_time: '2026-03-16',
    start_action: '1',
    end_action: '2',
    remarks: '搬家',
    ...more,
  })
  return { ...reply, id: (reply.data as { staff_approval_id: number } | null)?.staff_approval_id ?? 0 }
}
/**
 * Type 1 agrees and 2 refuses. Just the code comes back: 200 if the decision counted, 422 if it
 * wasn't his to make.
 */
const decide = async (person: TestPerson, staff_approval_id: number, type: 1 | 2, approval_opinion = '') =>
  (await person.post(call('approvalAction'), { staff_approval_id, type, approval_opinion })).code
const see = async (person: TestPerson, staff_approval_id: number) =>
  (await person.get(call('details'), { staff_approval_id })).data as Details
/**
 * Reads the first kind in the list, while `ask` searches by name. Comparing balances therefore
 * relies on the annual leave being the first one.
 */
const balance = async (person: TestPerson) =>
  ((await person.get(call('getAskForLeaveApprovalType'))).data as { surplus: number }[])[0]!.surplus
/**
 * Type 1 counts what he has still to decide on; type 2 of the same call lists what he has decided.
 */
const waiting = async (person: TestPerson) =>
  ((await person.get(call('myApproval'), { type: 1 })).data as { total: number }).total

it('gives back what a refused request took, and keeps it to be made again', async () => {
  const house = openTestHouse()
  const [head, applicant] = [house.as(HEAD), house.as(APPLICANT)]
  const before = await balance(applicant)
  const { id } = await ask(applicant)
  // The day is taken when the request is made, before anybody has decided on it.
  expect(await balance(applicant)).toBe(before - 1)
  expect(await decide(head, id, 2, '月底请错开')).toBe(200)
  expect((await applicant.get('desktop/mit.chat/getApproveNoticeList')).data).toMatchObject({
    list: [{ content: expect.stringContaining('被拒绝') as string }],
  })

  // `toMatchObject` wants arrays of equal length, so the bare `{}` stands for a second step that
  // must exist but whose content doesn't matter here.
  expect(await see(applicant, id)).toMatchObject({
    approval_status: 331,
    node_List: [{ node_status: 3, list: [{ approval_status: 3, approval_opinion: '月底请错开' }] }, {}],
  })
  expect(await balance(applicant)).toBe(before)
  const again = (person: TestPerson) => person.get(call('getNewApproval'), { staff_approval_id: id })
  expect((await again(applicant)).data).toMatchObject({
    init_post: { remarks: '搬家', start_time: '2026-03-16' },
  })
  // The old form is handed back to its applicant alone; the one who refused it gets null instead
  // of an error.
  expect((await again(head)).data).toMatchObject({ init_post: null })
  // It is over for everybody.
  expect((await applicant.post(call('revoke'), { staff_approval_id: id })).msg).toBe('该审批已结束，无法撤销')
})

it('lets one or all of a step decide, as the company has it', async () => {
  const house = openTestHouse()
  // `house.as` is passed on without its object, so it has to work without `this`, and it must not
  // mind the index that `map` adds as a second argument.
  const [boss, head, mate, applicant] = [BOSS, HEAD, MATE, APPLICANT].map(house.as)
  const step = (method: Method) => ({ title: '审批人', method, who: named(house, HEAD, MATE) })

  withWay(house, { steps: [step(Method.anyOne), { ...step(Method.inTurn), who: [{ is: 'owner' }] }] })
  const one = (await ask(applicant!)).id
  // Counted while the first step is still open. The owner may have other requests waiting, so the
  // check below is for one more than this, which shows that the request reaches him after the
  // first step and not before.
  const others = await waiting(boss!)
  expect([await waiting(head!), await waiting(mate!)]).toEqual([1, 1])
  expect(await decide(mate!, one, 1)).toBe(200)
  // One agreement was enough for this step, so the other's place is closed and his late decision
  // is turned down.
  expect(await decide(head!, one, 1)).toBe(422)
  expect([await waiting(head!), await waiting(boss!)]).toEqual([0, others + 1])
  expect((await see(head!, one)).show_approval_btn).toBe(0)

  // With `conditional` off, the details leave `node_List` empty and give one flat `by_list` that
  // begins with the applicant's own entry. After the head's agreement it reads applicant, 2 for
  // agreed, 1 for still to decide, and the whole stays at 329 until the colleague agrees too.
  withWay(house, { steps: [step(Method.all)] }, { conditional: false })
  const all = (await ask(applicant!, on('2026-03-17'))).id
  await decide(head!, all, 1)
  expect(await see(mate!, all)).toMatchObject({
    approval_status: 329,
    show_approval_btn: 1,
    approval_method_cn: '会签',
    node_List: [],
    by_list: [{ approval_status_cn: '发起申请' }, { approval_status: 2 }, { approval_status: 1 }],
  })
  await decide(mate!, all, 1)
  expect((await see(applicant!, all)).approval_status).toBe(330)

  // Where all must agree, a single refusal ends the request at 331 and takes it off the other's
  // list as well, though he never answered.
  const refused = (await ask(applicant!, on('2026-03-18'))).id
  await decide(mate!, refused, 2)
  expect((await see(applicant!, refused)).approval_status).toBe(331)
  expect(await waiting(head!)).toBe(0)
})

it('hands a decision over to somebody else', async () => {
  const house = openTestHouse()
  const [head, mate, applicant] = [HEAD, MATE, APPLICANT].map(house.as) as [
    TestPerson,
    TestPerson,
    TestPerson,
  ]
  const { id } = await ask(applicant)
  // The id of the head's own place. All attempts below use it, and as each of them is refused, it
  // is still his when the valid one comes.
  const place = (await see(head, id)).node_List[0]!.list[0]!.staff_approval_cc_by_id
  const hand = (by: TestPerson, new_staff_id: number, change_remarks = '我在出差') =>
    by.post(call('transmitApprover'), { staff_approval_cc_by_id: place, new_staff_id, change_remarks })

  // The order of the checks shows in the first two rows: the same colleague, who has no part in
  // the request, hears about the missing remark first and about his missing access once he gives
  // one. The applicant may see the request, so he gets a different answer from a stranger.
  for (const [by, to, remark, msg] of [
    [mate, mate, '', '请填写转交备注！'],
    [mate, mate, '我来', '暂无权限访问或已被删除'],
    [applicant, mate, '换人', '您不是当前审批人，无法转交'],
    [head, applicant, '自己批', '不能转交给发起人'],
    [head, head, '给我', '不能转交给自己'],
    [head, house.as(41), '外人', '所选人员不在本企业，请重新选择'],
  ] as const)
    expect((await hand(by, to.staff_id, remark)).msg).toBe(msg)

  expect((await hand(head, mate.staff_id)).code).toBe(200)
  expect(mate.pushed.at(-1)).toMatchObject({ notice_data: { notice_type: 1, title: '萧逸辰的请假申请' } })
  // Handing over takes the decision away from the head at once; from then on it counts from the
  // colleague alone.
  expect(await decide(head, id, 1)).toBe(422)
  expect(await decide(mate, id, 1)).toBe(200)
  // Both stay visible in the same step: the old place as transferred, with the remark, and behind
  // it the new one that decided.
  expect((await see(applicant, id)).node_List[0]!.list).toMatchObject([
    { real_name: '冯建国', approval_status_cn: '已转交', approval_opinion: '转交给董晓燕，备注：我在出差' },
    { real_name: '董晓燕', approval_status: 2 },
  ])
})

it('takes requests back: at once while they run, by the same road once they are approved', async () => {
  const house = openTestHouse()
  const [head, applicant] = [house.as(HEAD), house.as(APPLICANT)]
  const before = await balance(applicant)
  const revoke = (staff_approval_id: number, remarks?: string, by = applicant) =>
    by.post(call('revoke'), { staff_approval_id, remarks })

  const early = (await ask(applicant)).id
  // While the request runs, the applicant needs neither a reason nor anybody's consent, but nobody
  // else can do it for him.
  expect((await revoke(early, undefined, head)).msg).toBe('只有发起人可以操作')
  expect((await revoke(early)).code).toBe(200)
  expect(await see(applicant, early)).toMatchObject({
    approval_status: 332,
    node_List: [{ node_status: 1 }, {}],
  })
  expect([await waiting(head), await balance(applicant)]).toEqual([0, before])

  const { id } = await ask(applicant)
  await decide(head, id, 1)
  // Once approved, taking it back has to be decided on, so the same call now demands a reason.
  expect((await revoke(id)).msg).toBe('填写撤销理由')
  // Begun and stopped: it stays approved.
  await revoke(id, '计划取消')
  // The request counts as running again, 329 instead of 330, and the head gets his buttons back,
  // this time for the revocation.
  expect(await see(head, id)).toMatchObject({ approval_status: 329, is_revoke_flow: 1, show_approval_btn: 1 })
  // A second call while the revocation runs stops that revocation, and needs no reason. The
  // request returns to 330, and the attempt is kept in `revoke_flow`.
  await revoke(id)
  expect(await see(head, id)).toMatchObject({
    approval_status: 330,
    is_revoke_flow: 0,
    show_approval_btn: 0,
    revoke_flow: [{ node_List: [{ node_status: 0 }, {}] }],
  })
  // An object with the key 0 checks the first entry whatever the length of the list; `{ length: 2
  // }` further down counts entries without looking at them.
  expect((await applicant.get(call('myInitiateApproval'))).data).toMatchObject({
    data: { 0: { staff_approval_id: id, history_by: '冯建国' } },
  })
  // Refused: it stays approved as well.
  await revoke(id, '计划取消')
  await decide(head, id, 2, '已安排顶岗')
  expect(await see(applicant, id)).toMatchObject({ approval_status: 330, revoke_flow: { length: 2 } })
  expect((await head.get(call('myApproval'), { type: 2 })).data).toMatchObject({
    data: { 0: { staff_approval_id: id, approval_status: '330', sa_approval_status: '330' } },
  })
  // Neither the stopped nor the refused attempt gives the day back; it returns once a revocation
  // is granted.
  expect(await balance(applicant)).toBe(before - 1)

  await revoke(id, '行程取消')
  await decide(head, id, 1)
  const { approval_status, revoke_flow } = await see(applicant, id)
  expect(approval_status).toBe(332)
  // Index 2 is the third attempt, after the stopped one and the refused one. Its list starts with
  // the applicant's own entry, which carries his reason.
  expect(revoke_flow[2]!.list[0]).toMatchObject({
    approval_status_cn: '申请撤销',
    approval_opinion: '行程取消',
  })
  expect(await balance(applicant)).toBe(before)
})

it('asks to take a granted request back as what it is, and leaves the notices of the request alone', async () => {
  const house = openTestHouse()
  const [head, applicant] = [house.as(HEAD), house.as(APPLICANT)]
  interface Notice {
    title: string
    deal_state: number
    deal_result: number
    infos: { field: string; value: string }[]
    btn_group: { name: string }[]
  }
  /** The two newest that he got about requests. */
  const told = async (person: TestPerson) => {
    const { data } = await person.get('desktop/mit.chat/getApproveNoticeList')
    // The list has the newest first. Each notice is cut down to what tells a request from the wish
    // to revoke it: title, first field, buttons and state.
    return (data as { list: Notice[] }).list
      .slice(0, 2)
      .map(({ title, infos, btn_group, deal_state, deal_result }) => ({
        title,
        first: `${infos[0]!.field}：${infos[0]!.value}`,
        buttons: btn_group.map(({ name }) => name).join(),
        state: [deal_state, deal_result],
      }))
  }
  const { id } = await ask(applicant)
  await decide(head, id, 1)
  const revoke = () => applicant.post(call('revoke'), { staff_approval_id: id, remarks: '计划取消' })
  await revoke()

  // How the notice of the request looks once the head has agreed. It is compared whole before and
  // after the revocation is decided on, so any change to it would show.
  const request = {
    title: '萧逸辰的请假申请',
    first: '请假类型：年假',
    buttons: '已同意',
    state: [1, 1],
  }
  const wish = { title: '撤销：萧逸辰的请假申请', first: '撤销理由：计划取消' }
  expect(await told(head)).toEqual([{ ...wish, buttons: '拒绝,同意', state: [0, 0] }, request])
  const listed = (await head.get(call('myApproval'), { type: 1 })).data as { data: object[] }
  // While the revocation runs, its title replaces that of the request, and the reason comes before
  // the usual fields.
  expect(listed.data[0]).toMatchObject({
    approval_title: wish.title,
    field_serialize: ['撤销理由', '请假类型', '开始时间', '结束时间', '时长', '请假事由'],
  })
  expect(await see(head, id)).toMatchObject({ approval_title: wish.title })

  await decide(head, id, 2)
  expect(await told(head)).toEqual([{ ...wish, buttons: '驳回', state: [1, 2] }, request])
  expect(applicant.pushed.at(-1)).toMatchObject({
    notice_data: { content: '您撤销请假的申请未通过，原请假仍然有效' },
  })
  // With the refusal the revocation is over, so the title is that of the request again, and the
  // comment made next is announced under it too.
  expect(await see(head, id)).toMatchObject({ approval_title: request.title })
  await head.post(call('Discuss'), {
    staff_approval_id: id,
    content: '好好休息',
    filelist: '[]',
    file_new_list: '[]',
  })
  expect((await told(applicant))[0]).toMatchObject({ title: request.title })
  await revoke()
  await decide(head, id, 1)
  // The two revocations now fill the two newest places, which pushes the notice of the request out
  // of view. The first keeps its refusal, [1, 2], while the second ends as [2, 1].
  expect(await told(head)).toEqual([
    { ...wish, buttons: '已同意', state: [2, 1] },
    { ...wish, buttons: '驳回', state: [1, 2] },
  ])
})

it('leaves places to the applicant, takes the people he adds, and drops nobody silently', async () => {
  const house = openTestHouse()
  const [head, mate, applicant] = [HEAD, MATE, APPLICANT].map(house.as) as [
    TestPerson,
    TestPerson,
    TestPerson,
  ]
  const outsider = house.as(41).staff_id
  // The first step names the applicant next to his leader, and the second leaves its person to be
  // picked. The form then offers the leader and one open place with `staff_id` 0: the applicant
  // isn't proposed as his own approver.
  withWay(house, {
    steps: [
      {
        title: '直属上级',
        method: Method.inTurn,
        who: [{ is: 'leader', level: 1 }, ...named(house, APPLICANT)],
      },
      { title: '交接人', method: Method.inTurn, who: [{ is: 'pick' }] },
    ],
  })
  const settings = (await applicant.get(call('initiateApproval'), { type: 343 })).data
  expect(settings).toMatchObject({
    default_approver: [
      { real_name: '冯建国' },
      { staff_id: 0, real_name: '发起人自选', approved_by: 3, node_title: '交接人' },
    ],
  })
  // The ids go by position, and a 0 sent back means that the open place wasn't filled.
  expect((await ask(applicant, { approved_by: `${head.staff_id},0` })).msg).toBe('请选择自选审批人')
  const refused = { approved_by: `${head.staff_id},${outsider}` }
  expect((await ask(applicant, refused)).msg).toBe('所选人员不在本企业，请重新选择')
  expect((await ask(applicant, { approved_by: `${head.staff_id},${applicant.staff_id}` })).msg).toBe(
    '审批人不能是发起人本人，请重新选择',
  )
  // Two people for one open place: the colleague fills it, and the owner, for whom no place is
  // left, gets a step of his own. The last list holds the same two as receivers of copies, in
  // another order than they were sent.
  const others = [mate.staff_id, house.as(BOSS).staff_id]
  const { id } = await ask(applicant, { approved_by: [head.staff_id, ...others].join(), cc: String(others) })
  const steps = (await see(applicant, id)).node_List.map((step) => step.list.map((one) => one.real_name))
  expect(steps).toEqual([['冯建国'], ['董晓燕'], ['周明远'], ['周明远', '董晓燕']])
})

it('shows an approval and takes comments only from those it concerns', async () => {
  const house = openTestHouse()
  const [head, mate, applicant, copied] = [HEAD, MATE, APPLICANT, PERSONNEL].map(house.as) as TestPerson[]
  const { id } = await ask(applicant!)
  const comment = (by: TestPerson, content: string) =>
    by.post(call('Discuss'), {
      staff_approval_id: id,
      content,
      filelist: '[]',
      file_new_list: '[]',
      is_promoter: 1,
    })

  // A colleague without a part in it and somebody from another company get the same answer, which
  // doesn't reveal that the approval exists.
  for (const stranger of [mate!, house.as(41)]) {
    expect((await stranger.get(call('details'), { staff_approval_id: id })).msg).toBe(
      '暂无权限访问或已被删除',
    )
    expect((await comment(stranger, '看看')).code).toBe(422)
  }
  const unread = async () =>
    ((await copied!.get(call('myCcApproval'), { type: 2 })).data as { list: { total: number } }).list.total
  // Between the two counts he comments and opens the details, after which one copy fewer is
  // unread.
  const before = await unread()
  expect(await comment(copied!, '请补充交接安排')).toMatchObject({ code: 200 })
  expect(head!.pushed.at(-1)).toMatchObject({ notice_data: { content: '邓紫薇评论了审批：请补充交接安排' } })
  const { discuss } = await see(copied!, id)
  expect(discuss).toMatchObject([{ content: '请补充交接安排', is_revokable: 1 }])
  expect(await unread()).toBe(before - 1)

  const withdraw = (by: TestPerson) =>
    by.post(call('UnDiscuss'), { staff_approval_discuss_id: discuss[0]!.staff_approval_discuss_id })
  // Others see the comment but can't withdraw it: the flag is 0 for them, and the call itself
  // refuses as well.
  expect((await see(head!, id)).discuss[0]!.is_revokable).toBe(0)
  expect((await withdraw(head!)).code).toBe(422)
  const notice = async () =>
    ((await head!.get('desktop/mit.chat/getApproveNoticeList')).data as { list: unknown[] }).list[0]
  expect(await notice()).toMatchObject({ content: '请补充交接安排' })
  expect((await withdraw(copied!)).code).toBe(200)
  expect((await see(head!, id)).discuss).toEqual([])
  expect(await notice()).toMatchObject({ content: '邓紫薇撤回了评论' })
})

it('takes the notices of copies for read together with them, and leaves those to decide', async () => {
  const house = openTestHouse()
  const [applicant, both] = [APPLICANT, PERSONNEL].map(house.as) as [TestPerson, TestPerson]
  // He is named as an approver and gets a copy too, so once the head has agreed, notices of both
  // sorts are unread.
  await decide(house.as(HEAD), (await ask(applicant, { approved_by: String(both.staff_id) })).id, 1)
  const unread = async () => {
    const { data } = await both.get('desktop/mit.chat/getApproveNoticeList')
    const { list } = data as { list: { is_read: number; action: string }[] }
    return new Set(list.flatMap((one) => (one.is_read ? [] : [one.action])))
  }
  expect(await unread()).toEqual(new Set(['approve_audit', 'approve_cc']))
  // Emptied so that the check at the end sees just what marking as read sends: exactly one push.
  both.pushed.length = 0
  expect((await both.post(call('myCcApprovalBatchRead'))).code).toBe(200)
  expect(await unread()).toEqual(new Set(['approve_audit']))
  // His other windows hear of it.
  expect(both.pushed).toMatchObject([{ action: 'app_notice_readed', notice_data: { notice_type: 1 } }])
})

it('reminds the deciders once an hour, and their notices show what became of it', async () => {
  const house = openTestHouse()
  const [head, applicant] = [house.as(HEAD), house.as(APPLICANT)]
  const { id } = await ask(applicant)
  const urge = () => applicant.get(call('urge'), { staff_approval_id: id, index: 7 })
  expect((await urge()).code).toBe(200)
  expect(head.pushed.at(-1)).toMatchObject({ notice_data: { content: '萧逸辰催您处理请假申请' } })
  expect((await urge()).code).toBe(422)
  expect((await see(applicant, id)).approval_urge).toBe(0)
  // 3,600,000 milliseconds are one hour, and exactly that is enough for the next reminder.
  house.service.clock.advance(3_600_000)
  expect((await urge()).code).toBe(200)

  const notices = async (person: TestPerson, deal_type = 0) =>
    ((await person.get('desktop/mit.chat/getApproveNoticeList', { deal_type })).data as { list: unknown[] })
      .list
  // Type 1 leaves out what is settled. The request and two reminders show up as one entry here,
  // since the expected array has a single element.
  expect(await notices(head, 1)).toMatchObject([
    {
      action: 'approve_audit',
      approval_id: id,
      deal_state: 0,
      btn_group: [{ key: 'reject' }, { key: 'approve' }],
      infos: [{ field: '请假类型', value: '年假' }, {}, {}, {}, {}],
      ext_param: { approval_title: '萧逸辰的请假申请', audit_user: ['冯建国'] },
    },
  ])
  await decide(head, id, 1)
  expect(await notices(head, 1)).toEqual([])
  expect((await notices(head)).at(-1)).toMatchObject({
    deal_state: 1,
    deal_result: 1,
    approval_complete: 1,
    btn_group: [{ key: 'pass' }],
  })
  expect(await notices(applicant)).toMatchObject([{ action: 'approve_result', deal_result: 1 }])
})

it('calls fields as the company does, and keeps a half-filled form for its writer', async () => {
  const house = openTestHouse()
  const applicant = house.as(APPLICANT)
  withWay(house, {}, { naming: { remarks: '请假说明' } })
  expect((await applicant.get(call('initiateApproval'), { type: 343 })).data).toMatchObject({
    system_field_naming: { items: { remarks: '请假说明' } },
  })

  const kind = { type: 343, template_id: '0' }
  expect((await applicant.get(call('getDraft'), { type: 343 })).data).toEqual({})
  const save = (draft_id: number | string, remarks: string) => {
    // Moves the clock on by a second so that no two drafts are saved at the same time, as the
    // check below depends on their order.
    house.service.clock.advance(1_000)
    return applicant.post(call('saveDraft'), { ...kind, draft_id, content: JSON.stringify({ remarks }) })
  }
  const { staff_approval_draft_id: first } = (await save('', '一')).data as Record<string, number>
  // Like the empty string, 0 starts a new draft, while a known id overwrites that one. Saving 一, 二
  // and then 三 over the first leaves two, with the overwritten one in front as the latest saved.
  await save(0, '二')
  await save(first!, '三')
  const drafts = (person: TestPerson) => person.get(call('getDraftList'), kind)
  expect((await drafts(applicant)).data).toMatchObject([
    { content: { remarks: '三' } },
    { content: { remarks: '二' } },
  ])
  expect((await drafts(house.as(HEAD))).data).toEqual([])
  expect((await house.as(HEAD).post(call('delDraft'), { draft_id: first })).code).toBe(422)
  // A template of that number is something else.
  expect((await applicant.get(call('getDraftList'), { type: 0, template_id: 343 })).data).toEqual([])

  // Nobody needs to decide: it is approved by itself, and says so.
  const { id } = await ask(applicant)
  // The way set at the start has no steps, so the request is at 330 right after asking. The
  // company's name for the remarks shows in the finished approval as well as in the form.
  expect(await see(applicant, id)).toMatchObject({
    approval_status: 330,
    field_serialize: ['请假类型', '开始时间', '结束时间', '时长', '请假说明'],
  })
})
