/*
 * Checks the logic behind the details of an approval without mounting the panel: which buttons are
 * offered, how the request is laid out, how the personnel department's form of a record is
 * converted, and how the flow is listed. `record`, `person` and `step` build small valid objects
 * that each test bends with a few fields. Most groups then flatten the result into short texts, so
 * that a whole outcome can be compared at once.
 */
import { describe, expect, test } from 'vitest'
import { actionsOf, type Viewing } from './actions.ts'
import { approvalBody } from './body.ts'
import { flowOf } from './flow.ts'
import { toRecord } from './personnel.ts'
import { type ApprovalFlowPerson, type ApprovalNode, type ApprovalRecord, decisionSlot } from './record.ts'

/**
 * A running leave request that employee 1 has made for himself; since `promoter` is 1, a viewer
 * with another id counts as somebody else when no mode is given.
 */
const record = (more: Partial<ApprovalRecord> = {}): ApprovalRecord => ({
  staff_approval_id: 90000001,
  approval_type: 343,
  approval_type_cn: '请假',
  approval_title: '张三的请假',
  approval_status: 329,
  approval_status_cn: '审批中',
  real_name: '张三',
  staff_id: 1,
  promoter: 1,
  ...more,
})
const person = (staff_id: number, approval_status: number, more: Partial<ApprovalFlowPerson> = {}) => ({
  staff_id,
  approval_status,
  real_name: `员工${staff_id}`,
  ...more,
})
/**
 * A step under way in which people decide together: method 3 reads 会签 in the flow, method 1 reads
 * 依次.
 */
const step = (list: ApprovalFlowPerson[], more: Partial<ApprovalNode> = {}): ApprovalNode => ({
  node_id: 1,
  node_type: 1,
  auto_type: 1,
  approval_method: 3,
  node_status: 1,
  list,
  ...more,
})

describe('what the viewer may do', () => {
  // Writes the buttons as one line, in their order, with those that are off in brackets. The
  // viewer is 2 and so not the applicant. `viewing` is spread last, so an explicit `mode:
  // undefined` does replace the '1'.
  const offered = (more: Partial<ApprovalRecord>, viewing: Partial<Viewing> = {}) =>
    actionsOf(record(more), { mode: '1', viewer: 2, slot: 0, resubmittable: false, ...viewing })
      .map(({ name, off }) => (off ? `(${name})` : name))
      .join(' ')
  // Deciding takes both this flag and a running approval, which `record` supplies with 329.
  const asked = { show_approval_btn: 1 }
  // Both fields are needed for the rewards button, and a mode must be given besides.
  const reward = { approval_type: 387, is_application: 1 }

  // Numbers and texts are mixed on purpose in modes, statuses and types, for the record may hold
  // either and both must lead to the same buttons. Of the statuses, 330 is approved, 331 refused
  // and 332 revoked. The two salary cases differ only in status: a refused one can be sent again,
  // an approved one cannot. The last rows show that an unknown mode offers nothing, while an empty
  // one compares the viewer with the promoter.
  test.each<[string, Partial<ApprovalRecord>, Partial<Viewing>, string]>([
    ['who decides', asked, { slot: 7 }, 'comment transfer refuse agree'],
    ['who decides without a part to hand on', asked, {}, 'comment (transfer) refuse agree'],
    ['who has decided', {}, { mode: 2 }, '(revoke) comment'],
    ['who has decided, at the end', { approval_status: '331' }, { mode: 2 }, '(revoke) comment download'],
    ['who asked', { approval_urge: 1, is_revoke_flow: 0 }, { mode: 3 }, 'urge revoke comment'],
    ['who is taking it back', { is_revoke_flow: 1 }, { mode: '3' }, 'stopRevoke comment'],
    [
      'approved',
      { approval_status: 330 },
      { mode: '3', resubmittable: true },
      'revoke resubmit comment download',
    ],
    [
      'an approved salary',
      { approval_status: 330, approval_type: '326' },
      { mode: '3', resubmittable: true },
      'revoke comment download',
    ],
    [
      'a refused salary',
      { approval_status: 331, approval_type: 326 },
      { mode: '3', resubmittable: true },
      'resubmit comment download',
    ],
    ['revoked', { approval_status: 332 }, { mode: '3' }, '(revoke) comment'],
    ['a copy', {}, { mode: '4' }, '(revoke) comment download'],
    ['a reward', { ...reward, approval_status: 330 }, { mode: 4 }, 'rewards (revoke) comment download'],
    ['no mode, his own', { is_revoke_flow: 0 }, { mode: '', viewer: '1' }, 'revoke comment'],
    ['no mode, his own to decide', asked, { mode: '', viewer: 1, slot: 3 }, 'comment transfer refuse agree'],
    [
      'no mode, a reward',
      { ...reward, approval_status: 330 },
      { mode: undefined },
      '(revoke) comment download',
    ],
    ['a window of its own', asked, { mode: '-1' }, ''],
    ['inside a form', asked, { mode: 'third' }, ''],
  ])('%s', (_case, more, viewing, expected) => expect(offered(more, viewing)).toBe(expected))

  test('only who decides now has a part to hand on', () => {
    const mine = person(2, 1, { staff_approval_cc_by_id: 55 })
    // The same person in an earlier step: status 2 is over, so its number 54 must not be chosen.
    const decided = person(2, 2, { staff_approval_cc_by_id: 54 })
    expect(decisionSlot(record({ node_List: [step([decided]), step([mine])] }), '2')).toBe(55)
    // With an empty node_List the part is found in by_list.
    expect(decisionSlot(record({ node_List: [], by_list: [mine] }), 2)).toBe(55)
    // A viewer who is not among the people gets 0, which turns the transfer button off.
    expect(decisionSlot(record({ by_list: [mine] }), 3)).toBe(0)
  })
})

describe('what was requested', () => {
  // Flattens the blocks into titles and "label=text". A row without text shows its counts instead:
  // 2+0 means two pictures and no files.
  const rows = (more: Partial<ApprovalRecord>) =>
    approvalBody(record(more)).flatMap(({ title, rows }) => [
      ...(title ? [title] : []),
      ...rows.map(({ label, text, pictures, files }) =>
        [label, text ?? `${pictures?.length ?? 0}+${files?.length ?? 0}`].join('='),
      ),
    ])
  // Splits an object into the two parallel lists of a record; the keys keep the order in which
  // they are written, so label and value stay side by side.
  const fields = (values: Record<string, unknown>) => ({
    field_serialize: Object.keys(values),
    value_serialize: Object.values(values),
  })
  // The space after the comma belongs to the test: each address is trimmed before it is checked.
  const two = 'https://a.example/1.png, https://a.example/2.png'

  test('fields with a value, pictures and files among them', () => {
    const files = [{ id: 1, file: 'storage/1.pdf', file_name: '病历.pdf' }]
    // 备注 is empty and drops out. 链接 holds the same addresses as 图片 but stays text, because its
    // label does not ask for pictures.
    expect(rows(fields({ 事由: '看病', 图片: two, 链接: two, 附件: files, 备注: '' }))).toEqual([
      '事由：=看病',
      '图片：=2+0',
      `链接：=${two}`,
      '附件：=0+1',
    ])
    // Under 图片 too, words that are no address are shown as they are.
    expect(rows(fields({ 图片: '没有' }))).toEqual(['图片：=没有'])
  })
  test('what is attached to a salary', () => {
    const value = 'https://a.example/1.png, https://a.example/2.docx'
    // The ending of each address sorts it, and the numbers given before the sorting are kept.
    const [row] = approvalBody(record({ approval_type: 326, ...fields({ 证明: value }) }))[0]!.rows
    expect(row).toMatchObject({ pictures: [{ name: '附件1' }], files: [{ name: '附件2' }] })
  })
  test('details are numbered when there are several', () => {
    const group = [['名称', '纸']]
    // 甲 and 乙 only fill the first two places, since an expense shows its third field.
    const expenses = { approval_type: 366, amount: '30.5', ...fields({ 甲: 1, 乙: 2, 事由: '出差' }) }
    expect(rows({ ...expenses, approve_attr: [group] })).toEqual([
      '名称=纸',
      '事由=出差',
      '总报销金额（元）=30.5',
    ])
    // Cut to four entries, because the field and the total follow the groups as before.
    expect(rows({ ...expenses, approve_attr: [group, group] }).slice(0, 4)).toEqual([
      '报销明细1',
      '名称=纸',
      '报销明细2',
      '名称=纸',
    ])
  })
  test('a salary adds up for the stage in which the employee is', () => {
    const salary = [
      { name: '底薪', salary: '12.5' },
      { name: '补贴', salary: '100' },
    ]
    const table = (more: Partial<ApprovalRecord>) => approvalBody(record(more)).at(-1)!.table
    // Status 53 reads the `regular` list: 12.5 + 100 = 112.5.
    expect(table({ approval_type: 326, employee_status: 53, regular: salary })).toMatchObject({
      head: ['定薪项目', '转正后'],
      sum: '112.5',
    })
    // Status 51 is neither of the two known stages, so there is no heading for it and no sum,
    // though the `probation` list is still read.
    expect(table({ approval_type: 326, employee_status: 51, probation: salary })).toMatchObject({ sum: '' })
    // In a change, status 52 takes its items from probation_after.
    expect(table({ approval_type: 327, employee_status: 52, probation_after: salary })!.rows).toHaveLength(2)
    // Both items were 200 before, which makes 400 in all and gives rows and headings a third cell.
    const changed = salary.map((one) => ({ ...one, was: 200 }))
    expect(table({ approval_type: 327, employee_status: 53, regular_after: changed })).toMatchObject({
      ...{ head: { length: 3 }, rows: [['底薪', '200', '12.5'], { length: 3 }] },
      ...{ before: '400', sum: '112.5' },
    })
  })
  test("a company's own fields; a number that is also a template's is told apart", () => {
    // These three fields together mark a section; without one of them it would be treated as a
    // single field.
    const section = { label: '明细', type: 'default', layout: 'rowFormItem', rowType: 'layout' }
    const approve_attr = [
      { label: '地区', value: ['北京', '朝阳'] },
      { label: '日期', value: '0000-00-00' },
      { ...section, value1: [[{ label: '数量', value: 0 }]] },
      { ...section, sectionValue: [[{ label: '数量', value: 1 }]] },
      {
        label: '行程',
        tag: 'fc-date-duration',
        calculationMode: true,
        startTime: '周一',
        endTime: '周二',
        value: 1,
      },
    ]
    // 地区 and 行程 stand in separate blocks around the section. The date of zeros counts as empty and
    // is left out, and the second section is too, as it keeps its rows under sectionValue. 数量
    // keeps its 0 because it stands inside a section, and the duration has no line because none
    // was given. The template number 343 does not turn the form into a leave request, since
    // approval_type is '0'.
    expect(rows({ approval_type: '0', template_id: 343, approve_attr })).toEqual([
      '地区=北京/朝阳',
      '明细',
      '数量=0',
      '行程=开始时间: 周一\n结束时间: 周二',
    ])
    // With template number 0 the generic rows are used, recognisable by the colon after the label.
    expect(rows({ approval_type: '0', template_id: 0, ...fields({ 事由: '其他' }) })).toEqual(['事由：=其他'])
  })
})

test('an approval as the personnel department is told of it reads like any other', () => {
  // Comments are taken out of the record here because they are told in another form: their files
  // arrive as JSON text.
  const { discuss: _, ...told } = record({ promoter: 7, by_list: [person(2, 1)] })
  const read = toRecord({
    ...told,
    promoter_info: { promoter_name: '赵雅婷', approval_status_cn: '发起申请' },
    discuss: [
      { content: '已阅', file_new: '[{"path":"a/1.png"}]' },
      { content: '好', file_new: '' },
    ],
    staffApprovalFile: ['a/2.pdf', { file: 'a/3.pdf' }],
    staffApprovalImages: ['a/4.png'],
  })
  // The promoter is put first in by_list, with the id from `promoter` and status 0. An empty file
  // text becomes an empty list, bare paths are wrapped as objects, and the pictures move to
  // staffApprovalFileImg.
  expect(read).toMatchObject({
    by_list: [{ staff_id: 7, real_name: '赵雅婷', approval_status: 0 }, { staff_id: 2 }],
    discuss: [{ file_new: [{ path: 'a/1.png' }] }, { file_new: [] }],
    staffApprovalFile: [{ file: 'a/2.pdf' }, { file: 'a/3.pdf' }],
    staffApprovalFileImg: [{ file: 'a/4.png' }],
  })
})

describe('the flow', () => {
  // Gives one short text for each entry: a person's id with his notes, a step's heading with its
  // state, and just the kind for the others. The lists are taken from the record unless `flow`
  // replaces them.
  const told = (more: Partial<ApprovalRecord>, flow: Partial<Parameters<typeof flowOf>[0]> = {}) => {
    const shown = record(more)
    return flowOf({ record: shown, node_List: shown.node_List, by_list: shown.by_list, ...flow }).map(
      (entry) =>
        entry.kind === 'person'
          ? `${entry.person.staff_id}${entry.notes.map(({ text }) => text).join('')}`
          : entry.kind === 'step'
            ? `${entry.heading}${entry.state?.text ?? ''}`
            : entry.kind,
    )
  }
  const comment = { staff_approval_discuss_id: 1, real_name: '李四', update_time: '2026-01-01 10:00:00' }

  test('in steps: who asked, each step with people, copies, comments', () => {
    // One step for each case: two people at work, nobody and not yet begun, automatic, one person
    // still to come, and copies.
    const node_List = [
      step([person(2, 2), person(3, 1)]),
      step([], { node_status: 0 }),
      step([], { auto_type: 2 }),
      step([person(4, 0)], { node_status: 0, approval_method: 1 }),
      step([person(5, 0)], { node_type: 2 }),
    ]
    const flow = {
      node_List,
      by_list: [person(1, 0, { approval_status_cn: '发起' }), person(2, 2)],
      discuss: [comment],
    }
    // The second step has no people and leaves no entry. The fourth has not begun, so its heading
    // carries no state. Person 1 comes from by_list as the promoter, while person 2 there is not
    // listed again beside the steps.
    expect(told(flow)).toEqual(['1发起', '2人会签审批中', 'automatic', '1人依次审批', 'copies'])
    // The same flow gives one entry more than the five above.
    expect(told(flow, { isCx: true })).toHaveLength(6)
    // Revoking changes the state of the step that was under way.
    expect(told({ ...flow, approval_status: '332' })[1]).toBe('2人会签审批撤销')
  })
  test('as a list: somebody else refused, or nobody needs to decide any more', () => {
    // Still waiting with status 1, and handled by an administrator; the words in approval_msg do
    // not turn up among the notes expected below.
    const waiting = person(3, 1, { is_hr_handle: 1, approval_msg: '已转交' })
    const flow = { by_list: [person(2, 3), waiting], cc_list: [person(4, 0)] }
    // Person 2 has refused, so the one still waiting is told that the matter was settled by
    // somebody else.
    expect(told({ ...flow, approval_method: 1, approval_status: 331 })).toEqual([
      '2',
      '3(管理员操作)(已被他人拒绝)',
      'copies',
    ])
    const revoked = { ...flow, approval_method: 2, approval_status: 332 }
    expect(told(revoked)).toHaveLength(3)
    // With isPl the person who was still waiting is left out; those who have acted and the copies
    // remain.
    expect(told(revoked, { isPl: true })).toEqual(['2', 'copies'])
  })
})
