/*
 * Checks that ids are resolved across several pages of results, against a mocked list that is
 * sliced as the request asks.
 */
import { expect, it, vi } from 'vitest'
import { fetchOptionalApprovalList } from '../api.ts'
import { fetchOptionalApprovalsByIds } from './related.ts'

vi.mock('../api.ts')
vi.mock('@/kit/dialogs/dialog.ts')
vi.mock('@/kit/form/fields.ts', () => ({ own: () => undefined }))

it('finds related approvals however long ago they were, in the order in which they were chosen', async () => {
  const all = Array.from({ length: 1200 }, (_, index) => ({
    staff_approval_id: 5000 - index,
    approval_title: `第${index}个`,
  }))
  vi.mocked(fetchOptionalApprovalList).mockImplementation(({ page, page_size }) =>
    Promise.resolve({
      code: 200,
      msg: '',
      data: { data: all.slice((page - 1) * page_size, page * page_size) as never, total: all.length },
    }),
  )
  // 3801 has index 1199 and so comes on the third page of 500. 7 doesn't exist, so the search ends
  // when 3 * 500 reaches the total of 1200.
  const { data } = await fetchOptionalApprovalsByIds('3801, 5000,7')
  expect(data.map((one) => one.approval_title)).toEqual(['第1199个', '第0个'])
})
