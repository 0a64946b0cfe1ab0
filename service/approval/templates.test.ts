/*
 * Runs the designed-form routes end to end in a test house, from reading a form and its steps
 * through sending, viewing, exporting, counting and drafting. The first test gives such a form the
 * same number as leave requests, so each lookup has to keep type and number apart. The second adds
 * fields to a standard form and sends them along with its usual ones. Both send a forged label or
 * a forged `required` flag, and expect the stored definition to win in error texts and in the
 * details shown.
 */
import { expect, it } from 'vitest'
import { openTestHouse, type TestPerson } from '../testing.ts'

const self = (name: string) => `desktop/approval.SelfApproval/${name}`
const call = (name: string) => `desktop/approval.StaffApproval/${name}`

it("leads a company's own form by its own conditions, whatever number it has", async () => {
  const house = openTestHouse()
  const [head, applicant] = [house.as(25), house.as(27)]
  const { kinds } = house.approvals
  const car = kinds.all(1001).find((kind) => kind.approval_name === '用车')!
  // Its number is that of leave requests.
  const template_id = 343
  // A section holds repeatable rows of its child fields. When sent, each child's name carries its
  // row index, so two stops arrive as `place_0` and `place_1`.
  const rows = {
    vModel: 'stops',
    label: '途经',
    tag: 'section',
    type: 'default',
    layout: 'rowFormItem',
    rowType: 'layout',
    children: [{ vModel: 'place', label: '地点', tag: 'el-input', required: true }],
  }
  const fields = [...car.settings.template!.fields, rows]
  kinds.save({ ...car, template_id, settings: { ...car.settings, template: { fields } } })

  // Only `where` is tested by the ways of this form, so it is the one field that the client must
  // send to learn the steps. The six fields are those of the stored form plus the section added
  // above.
  expect((await applicant.get(self('getForm'), { template_id, is_preview: 0 })).data).toMatchObject({
    approval_setting_info: { approval_name: '用车' },
    fields: { length: 6 },
    condition_fields: [{ name: 'where', value: '' }],
  })
  // Gives one list of names per node. The last node holds the copy recipients, so a flow with one
  // deciding step yields two lists.
  const steps = async (where: string) => {
    const condition = JSON.stringify([{ name: 'where', value: where }])
    const { data } = await applicant.get(self('getApprovalNodeList'), { template_id, condition })
    return (data as { approval_list: { approved: { staff: { real_name: string }[] } }[] }).approval_list.map(
      ({ approved }) => approved.staff.map((one) => one.real_name),
    )
  }
  // The empty list at the end is the copy node without recipients. Going to another city adds a
  // second deciding step before it.
  expect(await steps('市内')).toEqual([['冯建国'], []])
  expect(await steps('跨市')).toEqual([['冯建国'], ['周明远'], []])

  // The comma after the staff number is deliberate: splitting leaves an empty piece, which turns
  // into 0 and is dropped.
  const submit = (filled: Record<string, unknown>, stops: string[] = []) =>
    applicant.post(self('submitApproval'), {
      template_id,
      approval_type: '0',
      approved_by: JSON.stringify([{ node_id: 1, staff_id: `${head.staff_id},`, node_type: 1 }]),
      field: JSON.stringify([
        // What the client calls it and whether it must be filled in is not for the client to say.
        ...Object.entries(filled).map(([name, value]) => ({ name, value, label: '伪造', required: false })),
        { name: 'stops', sectionValue: stops.map((value, i) => [{ name: `place_${i}`, value }]) },
      ]),
    })
  const trip = { where: '市内', aim: '会展中心', day: '2026-03-12', why: '布展' }
  // The message names the field by its stored label although the client sent another one, and it
  // is still required although the client said it wasn't.
  expect((await submit({ ...trip, aim: '' })).msg).toBe('请检查目的地')
  // Inside a section the message joins both labels, that of the section and that of the child.
  expect((await submit(trip, [''])).msg).toBe('请检查途经地点')
  const { staff_approval_id } = (await submit(trip, ['仓库', '印刷厂'])).data as Record<string, number>

  const details = async (person: TestPerson) =>
    (await person.get(call('details'), { staff_approval_id })).data
  // Arrays are matched by length too, so the empty objects hold the places of the three fields
  // that aren't checked here.
  expect(await details(head)).toMatchObject({
    approval_type: 0,
    template_id,
    approval_title: '萧逸辰的用车申请',
    show_approval_btn: 1,
    approve_attr: [
      { label: '用车范围', value: '市内' },
      { label: '目的地', value: '会展中心' },
      {},
      {},
      {},
      { label: '途经', value1: [[{ label: '地点', value: '仓库' }], [{ label: '地点', value: '印刷厂' }]] },
    ],
  })
  expect(await head.get(call('downLoadApproval'), { staff_approval_id })).toMatchObject({
    data: { url: expect.stringMatching(/xlsx$/) },
  })
  const found = async (query: object) =>
    ((await applicant.get(call('myInitiateApproval'), query)).data as { total: number }).total
  // One, not three: the two refused attempts above have left no request behind.
  expect(await found({ approval_type: '0', template_id })).toBe(1)
  // This test sends no leave request, so the one counted here must already be in the test house.
  // The form with number 343 must not add to it.
  expect(await found({ approval_type: '343', template_id: '0' })).toBe(1)

  await applicant.post(call('saveDraft'), {
    type: 0,
    template_id,
    content: '[{"name":"aim","value":"机场"}]',
  })
  expect((await applicant.get(call('getDraft'), { type: 0, template_id })).data).toMatchObject({
    content: [{ name: 'aim', value: '机场' }],
  })
  // The draft was saved under type 0 with this number; asking for the leave type must not bring it
  // up.
  expect((await applicant.get(call('getDraft'), { type: 343 })).data).toEqual({})
})

it('asks for what a company has added to a standard form, and shows it under its own names', async () => {
  const house = openTestHouse()
  const [head, applicant] = [house.as(25), house.as(27)]
  const { kinds } = house.approvals
  const out = kinds.find(1001, 345)!
  const way = { vModel: 'way', label: '交通方式', tag: 'el-radio-group', required: true }
  // Nobody can fill this in below a standard form.
  const ticket = { vModel: 'ticket', label: '车票', tag: 'el-upload', type: 'upImg', required: true }
  // Both added fields are marked as required, yet the request below goes through without a ticket,
  // because an upload isn't demanded here.
  kinds.save({ ...out, settings: { ...out.settings, custom_field: { fields: [way, ticket] } } })

  const send = (value: string) =>
    applicant.post(call('sendOutApproval'), {
      start_time: '2026-03-12 09:00',
      end_time: '2026-03-12 11:00',
      remarks: '布展',
      custom: JSON.stringify([{ name: 'way', value, label: '伪造' }]),
    })
  expect((await send('')).msg).toBe('请检查交通方式')
  const { staff_approval_id } = (await send('自驾')).data as Record<string, number>
  // The unfilled upload is still listed by its label, after the field that was filled in.
  expect((await head.get(call('details'), { staff_approval_id })).data).toMatchObject({
    custom: [{ label: '交通方式', value: '自驾' }, { label: '车票' }],
  })
})
