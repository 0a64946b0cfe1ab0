/*
 * Checks that `changedIn` compares values by how they read, not by their type.
 */
import { expect, it } from 'vitest'
import { changedIn } from './fields.ts'

it('tells what reads otherwise than before, also within lists', () => {
  const before = { age: 30, note: null, city: [310000, 310100], files: [{ name: '简历.pdf' }] }
  expect(
    changedIn({ age: '30', note: '', city: ['310000', '310100'], files: [{ name: '简历.pdf' }] }, before),
  ).toEqual([])
  // 31 isn't 30, and another file name gives another JSON text.
  expect(changedIn({ age: 31, city: [], files: [{ name: '证书.pdf' }] }, before)).toEqual([
    'age',
    'city',
    'files',
  ])
})
