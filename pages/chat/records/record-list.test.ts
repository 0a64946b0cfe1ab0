/*
 * Builds records by hand and checks how the list drops repeats, groups by day, names the sender
 * and picks an icon.
 */
import { expect, it } from 'vitest'
import { type FoundRecord, groupByDay, recordIcon, senderOf, withoutRepeats } from './record-list.ts'

const record = (id: number | undefined, time?: string): FoundRecord => ({
  id,
  uid: 5,
  type: 3,
  content: '',
  time,
})

it('lists a record once, and under its day', () => {
  // Id 2 stands here twice and is listed once; the two records without an id both stay, since
  // nothing shows them to be the same.
  const records = withoutRepeats([
    record(3, '2026-03-11 10:00'),
    record(2, '2026-03-10 09:00'),
    record(2, '2026-03-10 09:00'),
    record(1, '2026-03-11 08:00'),
    record(undefined),
    record(undefined),
  ])
  // Id 1 joins the 11th although the 10th came between, and records without a time go under the
  // day passed as today.
  expect(
    groupByDay(records, '2026-03-12').map(({ date, items }) => [date, items.map(({ id }) => id)]),
  ).toEqual([
    ['2026-03-11', [3, 1]],
    ['2026-03-10', [2]],
    ['2026-03-12', [undefined, undefined]],
  ])
})

it.each([
  ['a member by his own name', {}, [{ uid: '5', real_name: '陈思雨', name: '小雨' }], '陈思雨'],
  ['who has left by the record', { sender_name: '', nickname: '小王', name: '王' }, [], '小王'],
  ['nobody', {}, [], '未知用户'],
])('names %s', (_, more, members, name) => {
  expect(senderOf({ ...record(1), ...more }, members).name).toBe(name)
})

it.each([
  ['pdf', 'icon_4.png'],
  ['png', 'icon_7.png'],
  ['PDF', 'icon_7.png'],
  [undefined, 'icon_7.png'],
])('gives %s the icon %s', (ext, icon) => {
  // The extension is looked up as written, so 'PDF' ends at the common icon 7.
  expect(recordIcon({ ...record(1), file_info: { ext } })).toBe(icon)
})
