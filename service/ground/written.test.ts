/*
 * Checks that days, choices, mobile numbers and names typed in many ways come out in one spelling,
 * and that what stays unclear is refused or left unmatched.
 */
import { expect, it } from 'vitest'
import { personName } from './person-name.ts'
import { choiceMeant, writtenDay, writtenMobile } from './written.ts'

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

// 2026-02-29 fits the pattern but not the calendar; 3/5/2026 fails sooner, as the year must come
// first.
it.each(['2026-02-29', '2026-12-40', '2026-13-1', '3/5/2026', '2026-3', '去年', '202635'])(
  'takes “%s” for no day',
  (text) => expect(() => writtenDay(text)).toThrow(),
)

// A beginning or end counts only if the choice is at most three times as long: 无 has one
// character, 无固定期限劳动合同 nine. 离职 ends both choices, so neither is taken.
it.each([
  ['汉', '汉族 回族', '汉族'],
  ['身份证', '居民身份证 护照', '居民身份证'],
  ['固定期限', '固定期限劳动合同 无固定期限劳动合同', '固定期限劳动合同'],
  ['2个月', '一个月 两个月', '两个月'],
  ['离职', '待离职 已离职', undefined],
  ['无', '固定期限劳动合同 无固定期限劳动合同', undefined],
])('takes “%s” among “%s” for %s', (text, choices, meant) =>
  expect(choices.split(' ')[choiceMeant(text, choices.split(' '))]).toBe(meant),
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

it.each([
  ['王伟', ['王　伟', ' 王 伟 ', '王\u00a0伟']],
  ['𠮷田', ['𠮷 田']],
  [
    '阿依古丽·买买提',
    ['阿依古丽•买买提', '阿依古丽‧买买提', '阿依古丽・买买提', '阿依古丽．买买提', '阿依古丽 . 买买提'],
  ],
  ["Connor O'Brien", ['Connor O’Brien', 'Connor　O‘Brien']],
  ['David 王', ['David　王']],
  ['J.R. Smith', []],
  ['Jean-Luc 王', []],
  ['金 Kim 伟', []],
])('takes “%s” for one name, however it is written', (name, others) => {
  // `name` goes through as well, so the kept spelling must come out unchanged.
  expect([name, ...others].map(personName)).toEqual([name, ...others].map(() => name))
})
