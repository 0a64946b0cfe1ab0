// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { toast } from '@/core/message.ts'
import { pickOrganization } from '@/kit/organization/organization.ts'
import { transmitApprover } from './api.ts'
import TransferSheet from './TransferSheet.vue'

vi.mock('./api.ts')
vi.mock('@/core/message.ts')
vi.mock('@/kit/organization/organization.ts')

it('stays open with the remark until somebody has taken over', async () => {
  // Only `performance` is faked: the test moves that clock by hand, while promises and the timers
  // behind `flushPromises` run for real.
  vi.useFakeTimers({ toFake: ['performance'] })
  vi.mocked(pickOrganization).mockResolvedValue({ staff_id: 5, real_name: '赵雅婷' } as never)
  const sheet = mount(TransferSheet, { props: { part: 55 } })
  await (sheet.vm as unknown as { ask(): Promise<void> }).ask()
  // Moves the clock on by a second before the click, then tells whether the dialog is still there.
  const send = async () => {
    vi.advanceTimersByTime(1000)
    await sheet.get('.send').trigger('click')
    await flushPromises()
    return sheet.find('[role=dialog]').exists()
  }

  expect(await send()).toBe(true)
  expect(toast.error).toHaveBeenLastCalledWith('请填写转交备注！')
  await sheet.get('textarea').setValue('我在出差')
  // The reply counts for one call only, so the next attempt needs its own.
  vi.mocked(transmitApprover).mockResolvedValueOnce({ code: 422, msg: '不能转交给发起人', data: null })
  expect(await send()).toBe(true)
  expect(toast.error).toHaveBeenLastCalledWith('不能转交给发起人')
  // A refusal by the service must cost neither the typed remark nor the open sheet, and must not
  // report the transfer as done.
  expect(sheet.get('textarea').element.value).toBe('我在出差')
  expect(sheet.emitted('done')).toBeUndefined()

  vi.mocked(transmitApprover).mockResolvedValueOnce({ code: 200, msg: '', data: null })
  expect(await send()).toBe(false)
  expect(sheet.emitted('done')).toHaveLength(1)
  // The `part` prop, 55, goes out as `staff_approval_cc_by_id`, and the picked person's 5 as
  // `new_staff_id`.
  expect(transmitApprover).toHaveBeenLastCalledWith({
    title: '转交给赵雅婷',
    change_remarks: '我在出差',
    new_staff_id: 5,
    staff_approval_cc_by_id: 55,
  })
})
