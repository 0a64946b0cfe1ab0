/*
 * Checks that what is left for one kind reaches the form of that kind, whether it opens later or
 * is open already, and not another.
 */
import { expect, it, vi } from 'vitest'
import { effectScope, nextTick } from 'vue'
import { ApprovalType } from '../kinds.ts'
import { handOver, useHandover } from './handover.ts'

it('reaches only the form of its kind, once, whether that is open already or not', async () => {
  const [leave, trip] = [vi.fn(), vi.fn()]
  const forms = effectScope()
  forms.run(() => useHandover(ApprovalType.businessTrip, trip))
  handOver('343', { staff_approval_id: 7 })
  await nextTick()
  forms.run(() => useHandover(ApprovalType.leave, leave))
  expect(leave).toHaveBeenCalledExactlyOnceWith({ staff_approval_id: 7 })
  handOver(343, { staff_approval_id: 8 })
  await nextTick()
  // Taking the entry deletes it, which changes the watched value again; a second call would show
  // by now.
  await nextTick()
  expect(leave.mock.calls).toEqual([[{ staff_approval_id: 7 }], [{ staff_approval_id: 8 }]])
  expect(trip).not.toHaveBeenCalled()
  forms.stop()
})
