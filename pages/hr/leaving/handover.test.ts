// @vitest-environment happy-dom
import { childResult } from '@bridge'
import { flushPromises, mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { fakeHost } from '@/core/testing.ts'
import { fetchResignRisk, resignTransfer } from './api.ts'
import DepartureCheck from './DepartureCheck.vue'
import { givenTo, heirsOf, heldDuties, orphan, type ResignRiskReport, usualHeirs } from './handover.ts'

vi.mock('./api.ts')
vi.mock('@/core/message.ts')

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
  // Approval was last given to 0, which counts as nobody, so the report's own 5 stands; for the
  // department head the earlier 6 goes before the 5 known now.
  const heirs = heirsOf(risk)
  expect(heirs).toMatchObject({ approval_receive_staff_id: 5, department_head_receive_staff_id: 6 })
  // Management power and attendance have no heir either, but nothing of them is held, so the first
  // duty without one is the journal, whose 0 names nobody.
  expect(orphan(risk, heirs)?.heir).toBe('日志交接人')

  expect(usualHeirs(risk)).toEqual([{ role: '部门主管', heir: head }])
  // Approval keeps its 5 and the journal goes to 7; management power stays without an heir because
  // its count is 0.
  const all = givenTo(risk, heirs, head)
  expect(all).toMatchObject({
    approval_receive_staff_id: 5,
    journal_receive_staff_id: 7,
    manage_power_receive_staff_id: '',
  })
  expect(orphan(risk, all)).toBeUndefined()
  expect([usualHeirs({}), orphan({}, heirsOf({}))]).toEqual([[], undefined])
})

it('goes on only once those who take over are known to the service', async () => {
  // Only the clock behind `performance` is faked. Real timers go on, so `flushPromises` can still
  // settle.
  vi.useFakeTimers({ toFake: ['performance'] })
  const host = fakeHost()
  const { last_setting } = risk
  vi.mocked(fetchResignRisk).mockResolvedValue({ code: 200, msg: '', data: { last_setting } })
  const check = mount(DepartureCheck, { props: { staff_id: 9 }, global: { stubs: { FieldInput: true } } })
  await flushPromises()
  // The 422 must tell the host nothing and the 200 after it exactly one result, so the expected
  // length is 0 and then 1, from the same mounted check.
  for (const code of [422, 200]) {
    vi.mocked(resignTransfer).mockResolvedValue({ code, msg: '', data: null as never })
    vi.advanceTimersByTime(1000)
    await check.get('footer .el-button--primary').trigger('click')
    await flushPromises()
    expect(host.toldOf(childResult)).toHaveLength(Number(code === 200))
  }
})
