/*
 * Checks the value helpers against tables of input and expected result, from money, numerals and
 * time labels to arithmetic, identity numbers and trees. The time labels are given a fixed `now`,
 * so their cases don't depend on the day of the run.
 */
import { describe, expect, it } from 'vitest'
import { evaluateMathExpression } from './arithmetic.ts'
import { isValidIdCardNumber, isValidMobile } from './checks.ts'
import { Arabia_to_Chinese, Chinese_to_Arabia } from './chinese-numbers.ts'
import { sumOf } from './money.ts'
import { formatChatTime } from './time-label.ts'
import { buildTree } from './trees.ts'

// `toBe` compares exactly, so a sum that keeps a binary rounding error would fail.
it('adds up money to the cent', () => expect(sumOf([19.99, 0.1, 0.2])).toBe(20.29))

describe('Chinese numbers', () => {
  it.each([
    [0, '零'],
    [5, '五'],
    [10, '十'],
    [12, '十二'],
    [110, '一百一十'],
    [1005, '一千零五'],
    [1010, '一千零一十'],
    [10_000, '一万'],
    [10_010, '一万零一十'],
    [100_000, '十万'],
    [200_000, '二十万'],
    [1_002_000, '一百万二千'],
    [20_000_100, '二千万零一百'],
    [100_000_000, '一亿'],
    [100_010_001, '一亿零一万零一'],
    [3_500_000_000_000, '三万五千亿'],
  ])('%i is %s, both ways', (number, text) => {
    expect(Arabia_to_Chinese(number)).toBe(text)
    expect(Chinese_to_Arabia(text)).toBe(number)
  })

  it('reads a unit alone as one of it, nothing as zero, and anything else as no number', () => {
    expect(['', '百', '万'].map(Chinese_to_Arabia)).toEqual([0, 100, 0])
    expect(Chinese_to_Arabia('三x')).toBeNaN()
  })
})

describe('time labels', () => {
  // Two days lie between Monday and this day: the 13th, two days back, still gets its weekday,
  // while Sunday the 12th, three back, gets a date. Days ahead count as negative and get a date
  // too.
  const now = new Date(2026, 6, 15, 9, 30) // a Wednesday
  it.each([
    [new Date(2026, 6, 15, 0, 5), '00:05'],
    [new Date(2026, 6, 14, 23, 59), '昨天 23:59'],
    [new Date(2026, 6, 13, 8, 0), '周一 08:00'],
    [new Date(2026, 6, 12, 8, 0), '7月12日 08:00'],
    [new Date(2026, 6, 16, 8, 0), '7月16日 08:00'],
    [new Date(2025, 11, 31, 8, 0), '2025年12月31日 08:00'],
    [new Date(2027, 0, 2, 8, 0), '2027年1月2日 08:00'],
  ])('%s is %s', (time, label) => {
    // One moment in five forms. Numbers below 1e12 are taken as seconds and multiplied by 1000, so
    // all five must give the same label.
    const ms = time.getTime()
    for (const value of [time, ms, String(ms), ms / 1000, `${ms / 1000}`])
      expect(formatChatTime(value, now)).toBe(label)
  })

  it('counts the days of a week that spans two years', () => {
    // Yesterday is decided before the years are compared, so 31 December keeps the short form. The
    // 29th lies in the same week, but its other year rules out the weekday.
    const friday = new Date(2027, 0, 1, 10, 0)
    expect(formatChatTime(new Date(2026, 11, 31, 8, 0), friday)).toBe('昨天 08:00')
    expect(formatChatTime(new Date(2026, 11, 29, 8, 0), friday)).toBe('2026年12月29日 08:00')
  })

  it('reads written dates and says nothing about the rest', () => {
    expect(formatChatTime('2026-07-15 08:05:00', now)).toBe('08:05')
    // '-5' passes the number pattern and is turned away as negative, while 'soon' gets as far as
    // `Date.parse` and yields NaN.
    for (const nothing of ['', ' ', null, undefined, -1, '-5', NaN, 'soon', new Date(NaN)])
      expect(formatChatTime(nothing, now)).toBe('')
  })
})

// `toBe` compares by `Object.is`, so an expected NaN matches a NaN result.
it.each([
  ['1 + 2 * 3', 7],
  ['(1 + 2) * 3 / 4', 2.25],
  ['-(2 - 5)', 3],
  ['.5 + 1.', 1.5],
  ['1 / 0', NaN],
  ['2 ** 3', NaN],
  ['1 2', NaN],
  ['1.2.3', NaN],
  ['(1', NaN],
  ['1)', NaN],
  ['', NaN],
  ['alert(1)', NaN],
])('%s comes to %d', (text, value) => expect(evaluateMathExpression(text)).toBe(value))

it('takes only identity numbers whose check character fits', () => {
  expect(isValidIdCardNumber('11010519491231002X')).toBe(true)
  expect(isValidIdCardNumber('11010519491231002x')).toBe(true)
  // In turn a wrong last character, a month 13, a leading 0, and only 16 characters.
  for (const wrong of ['110105194912310021', '11010519491331002X', '01010519491231002X', '1101051949123100'])
    expect(isValidIdCardNumber(wrong)).toBe(false)
})

it('knows mobile numbers', () => {
  expect(['13800000001', '12800000001', '138000000011', ''].map(isValidMobile)).toEqual([
    true,
    false,
    false,
    false,
  ])
})

// Children stand before their parents here, and the parent '2' must find the id 2, which works
// because ids are compared as text.
it('builds a forest whatever the order and the type of the ids', () => {
  const flat = [
    { id: 3, parent: '2' },
    { id: 2, parent: 1 },
    { id: 1, parent: 0 },
    { id: 9, parent: 8 },
  ]
  // Entry 9 names a parent that isn't in the list and is left out; `toMatchObject` also compares
  // the length of an array, so an extra root would fail.
  expect(buildTree(flat, 'id', 'parent')).toMatchObject([
    { id: 1, children: [{ id: 2, children: [{ id: 3 }] }] },
  ])
})
