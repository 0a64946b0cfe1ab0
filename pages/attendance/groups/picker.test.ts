// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { type AttendanceGroupRow, fetchAttendanceGroupList } from './api.ts'
import GroupPicker from './GroupPicker.vue'

vi.mock('./api.ts')
/**
 * The mock factory below is hoisted above ordinary declarations, so the function it uses has to be
 * hoisted as well.
 */
const confirm = vi.hoisted(() => vi.fn())
vi.mock('@/kit/dialogs/dialog.ts', () => ({
  // Group 3 is given as text although the list has it as a number, and 9 is not in the list at
  // all.
  useDialog: () => ({
    props: { id: 'attendance', idList: { attendance_group_ids: ['3', 9] } },
    confirm,
    cancel() {},
  }),
}))

it('answers with the groups in the order in which they were chosen, without those that are gone', async () => {
  const data = ['总部', '销售', '客服A'].map((attendance_group_name, index) => ({
    attendance_group_id: index + 1,
    attendance_group_name,
  }))
  vi.mocked(fetchAttendanceGroupList).mockResolvedValue({
    code: 200,
    msg: '',
    data: { data: data as AttendanceGroupRow[], total: 3, depart: [] },
  })
  const picker = mount(GroupPicker)
  await flushPromises()
  const chooser = picker.findComponent({ name: 'Chooser' })
  // The spaces and the lower case must not matter: ' a ' finds 客服A.
  chooser.vm.$emit('update:keyword', ' a ')
  await flushPromises()
  expect(chooser.props('rows')).toEqual([data[2]])
  chooser.vm.$emit('choose', data[0], true)
  chooser.vm.$emit('confirm')
  const [answer, names] = confirm.mock.lastCall as [string, object]
  // Group 3 was chosen beforehand and group 1 just now, so 3 comes first despite the order of the
  // list.
  expect(JSON.parse(answer)).toEqual([data[2], data[0]])
  expect(names).toEqual({ winId: 'attendanceGroup', pagesId: 'attendance' })
})
