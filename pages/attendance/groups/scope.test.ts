// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import type { ServiceReply } from '@/core/http.ts'
import { confirm, toast } from '@/core/message.ts'
import { fetchOtherAttendanceGroups, fetchStaffNotAttendList, fetchWhereabouts } from './api.ts'
import type { AttendanceGroup } from './group.ts'
import { chooseAnew, takeOver } from './picking.ts'
import ScopeRule from './ScopeRule.vue'

// Vitest hoists these calls above the imports, so a component that imports these modules gets the
// very mocks the tests set up through `vi.mocked`.
vi.mock('@/core/message.ts')
vi.mock('@/core/api/account.ts')
vi.mock('./api.ts')
vi.mock('./picking.ts')

/**
 * A department's row as the service gives it: 11 attends, and the caller says who is left out.
 * Tests spread over it to change `in_child` or `auto_join_state`.
 */
const row = (not_in_child: number[]) => ({
  depart_id: 2,
  depart_cn: '研发',
  in_child: [11],
  not_in_child,
  auto_join_state: 0,
})
const research = { id: 2, name: '研发' }
const [chen, xie] = [
  { id: 11, name: '陈思雨' },
  { id: 22, name: '谢佳琪' },
]
/**
 * A code other than 200 brings the message 服务忙, which the toast is expected to repeat after the
 * 422 below.
 */
const reply = <T>(data: T, code = 200): ServiceReply<T> => ({ code, msg: code === 200 ? '' : '服务忙', data })

/**
 * Mounts the drawer over an empty group, with `group` laid over it. The teleport is stubbed so
 * that its content stays within the wrapper, where `findAll` and `text` reach it. `keep` is the
 * same for each mount, which the last test relies on.
 */
function open(group: Partial<AttendanceGroup>) {
  const confirmed = vi.fn()
  const drawer = mount(ScopeRule, {
    props: {
      group: { departs: [], staff: [], exempt: [], rows: [], ...group } as unknown as AttendanceGroup,
      keep: 'group.7',
      attendance_group_id: 7,
      onConfirm: confirmed,
    } as never,
    global: { stubs: { teleport: true, transition: true } },
  })
  // Finds a button by its exact text or its aria-label and throws if there is none. The flush lets
  // mocked replies arrive before the test goes on.
  const press = async (name: string) => {
    await drawer
      .findAll('button')
      .find((one) => one.text() === name || one.attributes('aria-label') === name)!
      .trigger('click')
    await flushPromises()
  }
  return { drawer, press, confirmed }
}

it('hands back what was taken over, without asking the service again', async () => {
  const rows = [{ ...row([]), in_child: [11, 12], auto_join_state: 1 }]
  const { press, confirmed } = open({ departs: [research], staff: [xie], rows })
  await flushPromises()
  await press('确定')
  expect(confirmed).toHaveBeenCalledWith(expect.objectContaining({ rows, staff: [xie] }))
  expect(fetchStaffNotAttendList).not.toHaveBeenCalled()
})

it('waits until the service has said who attends elsewhere, and takes only those who are taken over', async () => {
  const { drawer, press, confirmed } = open({})
  await flushPromises()
  await press('确定')
  expect(toast.error).toHaveBeenLastCalledWith('请选择考勤人员')

  vi.mocked(chooseAnew).mockResolvedValue({ departs: [research], staff: [chen, xie] })
  vi.mocked(fetchStaffNotAttendList).mockResolvedValue(reply([row([12, 13])]))
  // One of the department attends elsewhere, too; another needn't attend at all.
  const others = [
    { staff_id: 12, real_name: '赵敏', attendance_group_name: '总部' },
    { staff_id: 13, real_name: '孙浩', attendance_group_name: '' },
  ]
  vi.mocked(fetchWhereabouts).mockResolvedValue(reply(others))
  // Fails once only, so 确定 is refused with the message of the service, and 重试 meets the reply set
  // further down.
  vi.mocked(fetchOtherAttendanceGroups).mockResolvedValueOnce(reply({ depart_list: [], staff_list: [] }, 422))
  await press('参与考勤人员')
  await press('确定')
  expect(toast.error).toHaveBeenLastCalledWith('服务忙')
  expect(confirmed).not.toHaveBeenCalled()

  // 谢佳琪 was chosen by name and 赵敏 (12) comes with the department, which makes the two people of
  // the message. 孙浩 (13) has no group name and isn't counted.
  const elsewhere = { staff_id: 22, real_name: '谢佳琪', attendance_group_name: '销售' }
  vi.mocked(fetchOtherAttendanceGroups).mockResolvedValue(reply({ depart_list: [], staff_list: [elsewhere] }))
  await press('重试')
  expect(drawer.text()).toContain('有2人由于已加入其他考勤组，未添加成功')
  // `takeOver` answers with those who were taken over. With nobody the count stays at two; with
  // all of them the message goes.
  vi.mocked(takeOver).mockResolvedValueOnce([])
  await press('立即查看')
  expect(drawer.text()).toContain('有2人')
  vi.mocked(takeOver).mockImplementationOnce(({ people }) => Promise.resolve([...people]))
  await press('立即查看')
  expect(drawer.text()).not.toContain('未添加成功')
  await press('确定')
  // 12 has moved into `in_child` after being taken over, while 13, who attends nowhere, stays in
  // `not_in_child`.
  expect(confirmed).toHaveBeenCalledWith(
    expect.objectContaining({
      departs: [research],
      staff: [chen, xie],
      rows: [{ ...row([13]), in_child: [11, 12] }],
    }),
  )
})

it('asks before what was left half written takes out somebody whom others have taken in since', async () => {
  const first = open({ departs: [research], rows: [row([12])] })
  await flushPromises()
  await first.drawer.get('input[type=checkbox]').setValue(true)
  window.dispatchEvent(new Event('pagehide'))
  const { press, confirmed } = open({ departs: [research], rows: [{ ...row([]), in_child: [11, 12] }] })
  await flushPromises()
  await press('确定')
  // The mocked `confirm` gives undefined until told otherwise, which counts as a no: the question
  // was put once, and nothing was handed on.
  expect([vi.mocked(confirm).mock.calls.length, confirmed.mock.calls]).toEqual([1, []])
  vi.mocked(confirm).mockResolvedValueOnce(true)
  await press('确定')
  expect(confirmed).toHaveBeenCalledOnce()
})
