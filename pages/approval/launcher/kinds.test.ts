/*
 * Checks how stored keys, codes and typed text lead to kinds of request, and when a kind may be
 * opened in a tab. The list `all` mixes numbers with texts and lets a template share the number
 * 343 with a standard kind, so a comparison by bare number or strict type would fail.
 */
import { expect, it, vi } from 'vitest'
import { GetMyinfo } from '@/core/api/account.ts'
import { toast } from '@/core/message.ts'
import { findKind, kindsNamed, recentKindsInOrder, tabFor } from './kinds.ts'

vi.mock('../forms.ts', () => ({ canFillIn: () => true }))
vi.mock('@/core/assets.ts')
vi.mock('@/core/api/account.ts')
vi.mock('@/core/session.ts')
// With 0 stored, `tabFor` can't rely on known membership and has to ask `GetMyinfo` for leave.
vi.mock('@/core/storage.ts', () => ({ secureStorage: { get: () => 0 } }))
vi.mock('@/core/message.ts')

const kind = (approval_type: number | string, template_id: number | string, approval_name: string) => ({
  approval_type,
  template_id,
  approval_name,
})
// A company's own form may have the number of a standard kind.
const all = [
  kind(343, 0, '请假'),
  kind('347', '0', '加班'),
  kind(0, 343, 'IT设备借用'),
  kind('0', '58', '用印'),
]
const names = (kinds: readonly { approval_name: string }[]) => kinds.map(({ approval_name }) => approval_name)

// In the last row 58 matches no key and is found by its template number; `58_custom` then yields
// the same object, which is listed once.
it.each([
  ['in their order, without those that are gone', [347, 999, '343'], ['加班', '请假']],
  ['telling templates from standard kinds', ['343_custom', 343], ['IT设备借用', '请假']],
  ['reading older entries, each kind once', [58, '58_custom', '343'], ['用印', '请假']],
])('lists the kinds used last %s', (_, stored, found) =>
  expect(names(recentKindsInOrder(all, stored))).toEqual(found),
)

it('finds kinds by code and by a part of their name', () => {
  expect(findKind(all, { approval_type: '343', template_id: 0 })).toBe(all[0])
  expect(findKind(all, { approval_type: 0, template_id: 343 })).toBe(all[2])
  // 347 is the number of a standard kind here, but as a template it becomes `347_custom`, which
  // nothing has.
  expect(findKind(all, { approval_type: 0, template_id: 347 })).toBeUndefined()
  expect(names(kindsNamed(all, ' it '))).toEqual(['IT设备借用'])
  expect(kindsNamed(all, ' ')).toEqual([])
})

it('opens what goes by attendance for members of a group alone, who may have joined just now', async () => {
  const answer = (is_attendance_group: number) =>
    vi.mocked(GetMyinfo).mockResolvedValueOnce({ code: 200, data: { is_attendance_group } } as never)
  answer(0)
  expect(await tabFor(all[0]!)).toBeUndefined()
  expect(toast.error).toHaveBeenCalledExactlyOnceWith('请注意:未加入考勤组,无法申请')
  answer(1)
  expect(await tabFor(all[0]!)).toMatchObject({ path: '343', title: '请假' })
  // A template needs no attendance group, so no third answer is prepared.
  expect(await tabFor(all[2]!)).toMatchObject({ path: '343_custom' })
})
