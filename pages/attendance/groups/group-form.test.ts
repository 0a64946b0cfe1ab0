// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { choose, confirm } from '@/core/message.ts'
import { showOver } from '@/kit/dialogs/overlay.ts'
import { fetchCycleStaffList } from './api.ts'
import { type AttendanceGroup, type Lists, newGroup } from './group.ts'
import GroupForm from './GroupForm.vue'
import { AttendanceType, newShiftGroup, type ShiftCycle } from './time/plans.ts'

// Vitest hoists these calls above the imports, so GroupForm calls the same mocked functions that
// the tests below steer.
vi.mock('@/core/message.ts')
vi.mock('@/kit/dialogs/overlay.ts')
vi.mock('./api.ts')

it('says whose roster ends with a cycle that was deleted, and when, before it saves', async () => {
  const rule = { id: 1, name: '通用', rule_content: [] }
  const somebody = [{ id: 5, name: '苏梦瑶' }]
  const lists: Lists = { shifts: [], organization: [], overtime: [], cards: [] }
  const cycle = (shift_cycle_id: number, cycle_name: string, is_auto_monthly: number) =>
    ({ shift_cycle_id, cycle_name, is_auto_monthly, set_shift: [] }) as unknown as ShiftCycle
  // Cycles 7 and 8 have is_auto_monthly set, 9 doesn't. Further down both 7 and 9 leave the plan,
  // yet the expected query names 7.
  const cycles = [cycle(7, '早班周', 1), cycle(8, '晚班周', 1), cycle(9, '临时', 0)]
  const shifts = { ...newShiftGroup(), shift_setting_ids: '31', shift_cycle: cycles }
  // The group has what faultInGroup asks for: a name, departments, heads, both rules and a shift.
  // Its depart_id stays empty, which faultInGroup accepts only when there are no departments to
  // choose from, so the organization list is empty too.
  const loaded: AttendanceGroup = {
    ...newGroup(lists),
    ...{ attendance_group_name: '客服', departs: somebody, heads: somebody, overtime: rule, cards: rule },
    ...{ attendance_type: AttendanceType.shifts, shifts },
  }
  const page = mount(GroupForm, { props: { loaded, lists, attendance_group_id: 3 } })
  const save = async () => {
    await page.get('form').trigger('submit')
    await flushPromises()
  }
  // The number of calls to choose tells how often saving got as far as that question. With the
  // cycles unchanged it gets there at once and no staff list is fetched.
  vi.mocked(choose).mockResolvedValue(null)
  await save()
  expect([vi.mocked(choose).mock.calls.length, vi.mocked(fetchCycleStaffList).mock.calls]).toEqual([1, []])

  // "早班周" is made anew under its name, which makes it another one.
  const again = { ...shifts, shift_cycle: [cycles[1]!, { ...cycles[0]!, shift_cycle_id: undefined }] }
  // Answers in place of the drawer: as soon as the form opens it, the changed part comes back
  // through onConfirm.
  vi.mocked(showOver).mockImplementation(async (_, drawer) =>
    (drawer as { onConfirm(part: object): void }).onConfirm({ shifts: again }),
  )
  await page.get('[aria-label=设置考勤时间]').trigger('click')
  const data = { until: '2026-04-30', staff: [{ real_name: '董晓燕' }, { real_name: '萧逸辰' }] }
  vi.mocked(fetchCycleStaffList).mockResolvedValue({ code: 200, msg: '', data })
  await save()
  expect(fetchCycleStaffList).toHaveBeenCalledWith({ attendance_group_id: 3, shift_cycle_id: '7' })
  // The date loses its leading zero, 2026-04-30 becoming 2026年4月30日. Nothing has told confirm what
  // to answer yet, so it isn't a yes, and choose stays at one call.
  expect(vi.mocked(confirm).mock.lastCall![0]).toMatch(/^董晓燕、萧逸辰.*2026年4月30日/)
  expect(choose).toHaveBeenCalledTimes(1)

  vi.mocked(confirm).mockResolvedValue(true)
  await save()
  expect(choose).toHaveBeenCalledTimes(2)

  // With another kind of plan all of them go, also those that nobody follows.
  vi.mocked(confirm).mockResolvedValue(false)
  vi.mocked(showOver).mockImplementation(async (_, drawer) =>
    (drawer as { onConfirm(part: object): void }).onConfirm({ attendance_type: AttendanceType.fixed }),
  )
  await page.get('[aria-label=设置考勤时间]').trigger('click')
  await save()
  expect(vi.mocked(confirm).mock.lastCall![0]).toContain('全部排班周期')
  expect(choose).toHaveBeenCalledTimes(2)
})

it.each(['加班规则', '补卡规则'])(
  'shows its own %s as it was edited in the list, also without a choice',
  async (name) => {
    const lists: Lists = { shifts: [], organization: [], overtime: [], cards: [] }
    // One rule stands for both overtime and cards, so the same steps fit either name.
    const rule = { id: 1, name: '通用', rule_content: ['按审批时长计算'] }
    const loaded = { ...newGroup(lists), overtime: rule, cards: rule }
    const page = mount(GroupForm, { props: { loaded, lists, attendance_group_id: 3 } })
    // Calls onShown and never a choice. The id is still that of the group's own rule, so the new
    // name has to reach the page.
    vi.mocked(showOver).mockImplementation(async (_, list) =>
      (list as { onShown(rule: object): void }).onShown({
        ...rule,
        name: '按打卡',
        rule_content: ['按打卡时长计算'],
      }),
    )
    await page.get(`[aria-label=设置${name}]`).trigger('click')
    await flushPromises()
    expect(page.text()).toContain('规则名称：按打卡')
  },
)
