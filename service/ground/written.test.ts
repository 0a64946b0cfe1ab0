import { expect, it } from 'vitest'
import { writtenDay, writtenMobile } from './written.ts'

it.each([
  ['2026-03-05', '2026-03-05'],
  ['2026/3/5', '2026-03-05'],
  [' 2026.3.5 ', '2026-03-05'],
  ['2026年3月5日', '2026-03-05'],
  ['２０２６年３月５日', '2026-03-05'],
  ['20260305', '2026-03-05'],
  ['2026-03-05 00:00:00', '2026-03-05'],
  ['2024-2-29', '2024-02-29'],
  ['', ''],
  ['0000-00-00', ''],
])('reads the day “%s”', (text, day) => expect(writtenDay(text)).toBe(day))

it.each(['2026-02-29', '2026-12-40', '2026-13-1', '3/5/2026', '2026-3', '去年', '202635'])(
  'takes “%s” for no day',
  (text) => expect(() => writtenDay(text)).toThrow(),
)

it.each([
  '138 0000 0004',
  '138-0000-0004',
  '+86 13800000004',
  '86-138-0000-0004',
  '０１３８',
  '１３８００００ ０００４',
])('reads the number “%s”', (text) =>
  expect(writtenMobile(text)).toBe(text.startsWith('０') ? '0138' : '13800000004'),
)
