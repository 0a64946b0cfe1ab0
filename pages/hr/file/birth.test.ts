/*
 * Checks ages and signs on both sides of the day on which they change, and that missing or zero
 * dates give nothing.
 */
import { expect, it } from 'vitest'
import { aboutBirth } from './birth.ts'

/**
 * Months count from 0, so this is 11 March 2026.
 */
const today = new Date(2026, 2, 11)

it.each([
  ['1988-01-19', { age: 38, generation: '88后', animal: '龙', sign: '魔羯' }],
  ['1988-01-20', { age: 38, generation: '88后', animal: '龙', sign: '水瓶' }],
  ['2000-03-11', { age: 26, generation: '00后', animal: '龙', sign: '双鱼' }],
  ['2000-03-12', { age: 25, generation: '00后', animal: '龙', sign: '双鱼' }],
  ['1992-12-21', { age: 33, generation: '92后', animal: '猴', sign: '射手' }],
  ['1992-12-22', { age: 33, generation: '92后', animal: '猴', sign: '魔羯' }],
  ['', undefined],
  ['0000-00-00', undefined],
])('tells of %s', (birth, expected) => expect(aboutBirth(birth, today)).toEqual(expected))
