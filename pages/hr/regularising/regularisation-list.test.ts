// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils'
import ElementPlus from 'element-plus'
import { beforeEach, expect, it, vi } from 'vitest'
import { fetchStaffDropDown } from '@/core/api/account.ts'
import { choose, confirm } from '@/core/message.ts'
import { secureStorage } from '@/core/storage.ts'
import * as api from './api.ts'
import { CHOSEN } from './batch.ts'
import RegularisationList from './RegularisationList.vue'

// Mocked functions without an answer of their own return undefined, so the test sets the replies
// that it needs.
vi.mock('./api.ts')
vi.mock('@/core/api/account.ts')
vi.mock('@/core/message.ts')

// Drafts and chosen people must not reach the next test.
beforeEach(() => localStorage.clear())

it('has only what was written there again, over how people are by now', async () => {
  vi.mocked(choose).mockResolvedValue('ok')
  vi.mocked(fetchStaffDropDown).mockResolvedValue({ code: 200, msg: '', data: {} as never })
  vi.mocked(api.batchHandleInduction).mockResolvedValue({ code: 422, msg: '', data: null })
  // Leaves two people where the list would leave them and then mounts the page, which is given no
  // props. Each call may change what is known of them.
  const open = async (one: object, other: object) => {
    const people = [
      { staff_id: 1, real_name: '谢佳琪', depart_id: 10, remarks: '', ...one },
      { staff_id: 2, real_name: '曹雪莹', depart_id: 10, remarks: '', ...other },
    ]
    secureStorage.set(CHOSEN, people, { encrypt: true })
    const page = mount(RegularisationList, { global: { plugins: [ElementPlus] } })
    await flushPromises()
    return page
  }
  const first = await open({}, {})
  // Only the first person gets a remark, so that the second shows whether it spreads to others.
  await first.findAll('input[aria-label=备注]')[0]!.setValue('表现很好')
  // The first page is never unmounted; this event alone tells it that it is being left.
  window.dispatchEvent(new Event('pagehide'))

  // Both departments differ from the earlier 10, so an old draft taken over whole would show up in
  // what is sent.
  const again = await open({ depart_id: 20 }, { depart_id: 30 })
  // A day that can't be read is put right first.
  const unread = document.createElement('div')
  unread.className = 'unread-day'
  again.get('.el-date-editor').element.append(unread)
  await again.get('footer button').trigger('click')
  await flushPromises()
  expect(api.batchHandleInduction).not.toHaveBeenCalled()
  unread.remove()
  // The same click goes through now that the mark is gone.
  await again.get('footer button').trigger('click')
  await flushPromises()
  expect(api.batchHandleInduction).toHaveBeenCalledExactlyOnceWith([
    expect.objectContaining({ depart_id: 20, remarks: '表现很好' }),
    expect.objectContaining({ depart_id: 30, remarks: '' }),
  ])
  expect(confirm).not.toHaveBeenCalled()
})
