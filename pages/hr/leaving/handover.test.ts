import { expect, it } from 'vitest'
import { givenTo, heirsOf, heldDuties, orphan, type ResignRiskReport, usualHeirs } from './handover.ts'

const head = { staff_id: 7, real_name: '周明远' }
const risk: ResignRiskReport = {
  approval: { total: 2, list: [], handover_staff_id: 5 },
  manage_power: 0,
  department_head: { total: 1, list: [] },
  department_head_receive_staff_id: 5,
  journal: { total: 3, list: [], handover_staff_id: 0 },
  last_setting: { department_head_receive_staff_id: 6, approval_receive_staff_id: 0 },
  department_leader_head_info: { head, leader: null },
}

it('knows what is still to be handed over, and to whom', () => {
  // What a report leaves out is nothing that anybody holds.
  expect(heldDuties(risk).map(({ title }) => title)).toEqual(['审批', '组织负责人', '日志'])
  const heirs = heirsOf(risk)
  expect(heirs).toMatchObject({ approval_receive_staff_id: 5, department_head_receive_staff_id: 6 })
  expect(orphan(risk, heirs)?.heir).toBe('日志交接人')

  expect(usualHeirs(risk)).toEqual([{ role: '部门主管', heir: head }])
  const all = givenTo(risk, heirs, head)
  expect(all).toMatchObject({
    approval_receive_staff_id: 5,
    journal_receive_staff_id: 7,
    manage_power_receive_staff_id: '',
  })
  expect(orphan(risk, all)).toBeUndefined()
  expect([usualHeirs({}), orphan({}, heirsOf({}))]).toEqual([[], undefined])
})
