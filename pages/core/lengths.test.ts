// @vitest-environment happy-dom
import { expect, it } from 'vitest'
import { LONGEST_TEXT, limitFields } from './lengths.ts'

it('ends every field where the service does, unless it says where it ends', () => {
  limitFields()
  document.body.innerHTML = '<input><textarea></textarea><input maxlength="11">'
  const fields = [...document.querySelectorAll<HTMLInputElement>('input, textarea')]
  fields.forEach((field) => field.focus())
  expect(fields.map(({ maxLength }) => maxLength)).toEqual([LONGEST_TEXT, LONGEST_TEXT, 11])
})
