/*
 * Tests the validation of resident identity numbers and what is read from them, for 15 and 18
 * characters.
 */
import { expect, it } from 'vitest'
import { birthIn, sexIn, validateResidentIdNumber } from './resident-id.ts'

// The order of the checks counts: 10010519490230002X has both an unknown region and a 30 February,
// and the region is reported.
it.each([
  ['11010519491231002X', ''],
  ['11010519491231002x', ''],
  ['110105194912310021', '你输入的身份证号非法'],
  ['10010519490230002X', '你的身份证地区非法'],
  ['110105194902300021', '身份证上的出生日期非法'],
  ['110105194913310021', '身份证上的出生日期非法'],
  ['1101051949123100', '你输入的身份证长度或格式错误'],
  ['110105491231002', ''],
  ['110105490230002', '身份证上的出生日期非法'],
])('checks %s', (number, wrong) => expect(validateResidentIdNumber(number)).toBe(wrong))

it('reads the birthday and the sex from numbers of both lengths', () => {
  for (const number of ['11010519491231002X', '110105491231002'])
    expect([birthIn(number), sexIn(number)]).toEqual(['1949-12-31', 0])
  expect(sexIn('110105194912310011')).toBe(1)
})
