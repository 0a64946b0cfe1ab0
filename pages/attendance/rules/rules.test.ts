/*
 * Checks the logic of the rules without drawing a form: how typed numbers are read, which fields a
 * kind of day asks for, which day lengths are offered and whether a card rule survives being read
 * and sent. Each test calls the functions directly with small values, most of them taken from the
 * defaults of new rules.
 */
import { expect, it } from 'vitest'
import { newCardRule, readCardRule, sentCardRule } from './card-rule.ts'
import { dayLengths, modeFields, newMode, type OvertimeModeRule } from './overtime.ts'
import { typedNumber } from './sentence.ts'

// Surplus decimals are cut off, not rounded, and a sign is skipped. "2." and "2.0" stay texts so
// that typing can go on, and 10000 stops at the largest number allowed.
it.each([
  ['12.345', '0.00', 12.34],
  ['2.', '0.00', '2.'],
  ['2.0', '0.00', '2.0'],
  ['-2', '0.00', 2],
  ['abc', '0.00', ''],
  ['30.5', '0', 30],
  ['10000', '0', 9999],
])('reads "%s" as a number like %s', (typed, format, number) =>
  expect(typedNumber(typed, format, 9999)).toBe(number),
)

it('asks only what matters on a kind of day', () => {
  // Gives the keys of the fields that show, counting a field without a condition as shown.
  const asked = (mode: number, change: Partial<OvertimeModeRule> = {}) => {
    const day = { ...newMode(mode), ...change }
    return modeFields()
      .filter((field) => field.when?.(day) ?? true)
      .map(({ key }) => key)
  }
  // With these off, the fields that hang on them disappear and the lists below stay short.
  const off = { is_deduct_rest_time: 0, is_open: 0, more_settings: 0 } as const
  expect(asked(1, { is_allow_overtime: 0 })).toEqual(['is_allow_overtime'])
  const usual = ['is_allow_overtime', 'calculation_method', 'total_less']
  const switches = ['is_deduct_rest_time', 'is_open', 'more_settings']
  // A holiday has an `overtime_type` of 1 as well, yet isn't asked for it.
  expect(asked(3, off)).toEqual([...usual, ...switches])
  expect(asked(1, { ...off, overtime_type: 2 })).toEqual(
    expect.arrayContaining([...usual, ...switches, 'overtime_type', 'before_less']),
  )
  expect(asked(1, { ...off, overtime_type: 2 })).not.toContain('after_less')
  expect(asked(2, { overtime_change: 2 })).not.toContain('overtime_change_value')
  expect(asked(2, { overtime_change: 3 })).toContain('overtime_change_value')
  // The key itself has to be absent, which comparing with undefined wouldn't tell.
  expect('before_less' in newMode(2)).toBe(false)
})

it('lets a day count for 1 hour 1 minute to 24 hours', () => {
  // Hour 1 has 7 choices, the 22 hours from 2 to 23 have 12 each and hour 24 has one: 272 pairs.
  const pairs = dayLengths().flatMap(({ value, children }) => children!.map((one) => `${value}:${one.value}`))
  expect([pairs[0], pairs.at(-1), pairs.length]).toEqual(['1:1', '24:0', 7 + 22 * 12 + 1])
})

it('gives a rule for missed punches back as it came', () => {
  const sent = { ...sentCardRule(newCardRule()), card_replacement_type: '1,2', suit_range: '7,8' }
  expect(sentCardRule(readCardRule(sent))).toEqual(sent)
})
