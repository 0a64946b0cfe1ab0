/*
 * Checks what a template's form tells the service: steps and people go through stepsOf, the
 * helpers that add and renew approvers, and peopleAsSent; the form's values go through
 * conditionOf. The first test carries one list of people through its stages, so the later
 * expectations build on the earlier additions.
 */
import { expect, it, vi } from 'vitest'
import { emptied, renewed, withAdded } from '../form/approvers.ts'
import { ApprovedBy } from '../types.ts'
import type { TemplateNode } from './api.ts'
import { conditionOf } from './condition.ts'
import { peopleAsSent, stepsOf } from './steps.ts'

vi.mock('@/kit/files/stored-files.ts')
vi.mock('@/kit/form/sources.ts')

const person = (staff_id: number, approved_by = 2) => ({ staff_id, real_name: `${staff_id}`, approved_by })
const node = (node_id: number, approved: Partial<TemplateNode['approved']>): TemplateNode => ({
  node_id,
  node_type: 1,
  approved: { type: 1, approver_way: 1, ...approved },
})
const place = { ...emptied(), staff_id: 0 }

it('sends each step with its own people, wherever the applicant has put them', () => {
  // Person 12 stands in steps 1 and 3, step 2 passes by itself, and step 4 is for copies.
  const nodes = [
    node(1, { staff: [person(0, 1), person(12)], approver_way: 3 }),
    node(2, { type: 2 }),
    node(3, { staff: [person(12), place, place] }),
    { ...node(4, { type: 4, cc_notice: '抄送人', staff: [person(50)] }), node_type: 2 },
  ]
  const { steps, default_approver, default_cc } = stepsOf(nodes, { staff_id: 9, real_name: '林晓峰' })
  expect(steps.map(({ title, automatic }) => [title, automatic])).toEqual([
    ['会签审批', false],
    ['自动通过', true],
    ['依次审批', false],
    ['抄送人', false],
  ])
  expect(default_approver[0]).toMatchObject({ staff_id: 9, real_name: '林晓峰' })

  // The second free place is filled, and somebody joins the first step.
  const chosen = { ...person(77, ApprovedBy.picked), step: 3 }
  // The list is now 9 and 12 for step 1, then 12, 0 and 77 for step 3; adding 12 to step 1 again
  // must not double him there.
  const filled = [...default_approver.slice(0, -1), chosen]
  const people = withAdded(filled, [
    { ...person(12), step: 1 },
    { ...person(30), step: 1 },
  ])
  expect(JSON.parse(peopleAsSent(steps, [...people, ...default_cc]).approved_by)).toEqual([
    { node_id: 1, staff_id: '9,12,30,', node_type: 1 },
    { node_id: 2, staff_id: 0, node_type: 1 },
    { node_id: 3, staff_id: '12,0,77,', node_type: 1 },
    { node_id: 4, staff_id: '50,', node_type: 2 },
  ])

  // Another condition leaves only the first step: whom he has added there or elsewhere stays.
  const later = withAdded(people, [{ ...person(31), step: 3 }])
  // No leader is passed this time, so his entry keeps staff_id 0. The added 31 moves to step 1
  // because step 3 is gone, while 77, who filled a place of that step, goes with it.
  const short = stepsOf(nodes.slice(0, 1))
  expect(renewed(short.default_approver, later, short.steps).map((one) => [one.staff_id, one.step])).toEqual(
    [0, 12, 30, 31].map((id) => [id, 1]),
  )
})

it('tells the service on what the approvers depend, as it stands now', () => {
  const field = (vModel: string, tag: string, more = {}) => ({ vModel, label: vModel, tag, ...more })
  const twice = { expression: [{ vModel: 'price' }, '×', '2'] }
  const fields = [
    field('where', 'el-radio-group'),
    field('items', 'section', {
      layout: 'rowFormItem',
      rowType: 'layout',
      children: [field('price', 'fc-amount'), field('sum', 'fc-calculate', twice)],
    }),
  ]
  const asked = ['where', 'sum', 'gone'].map((name) => ({ name, value: 'old' }))
  // The rows yield the sums 2 and 8, of which the last counts; gone matches no field and keeps its
  // old value.
  expect(conditionOf(asked, fields, { where: '', items: [{ price: 1 }, { price: 4 }] })).toEqual([
    { name: 'where', value: '' },
    { name: 'sum', value: 8 },
    { name: 'gone', value: 'old' },
  ])
})
