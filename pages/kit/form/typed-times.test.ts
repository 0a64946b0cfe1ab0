// @vitest-environment happy-dom
import { expect, it } from 'vitest'
import { readTypedTimes } from './typed-times.ts'

readTypedTimes()

it.each([
  ['time', '0930', '09:30'],
  ['time', '0930:15', '09:30'],
  ['datetime', '2027-01-09 0930', '2027-01-09 09:30'],
  ['datetime', '2027', '2027'],
  ['date', '2027', '2027'],
])('reads in a field for a %s what is typed as %s', (kind, typed, read) => {
  document.body.innerHTML = `<div class="el-date-editor--${kind}"><input /></div>`
  const field = document.querySelector('input')!
  field.value = typed
  field.dispatchEvent(new Event('input', { bubbles: true }))
  expect(field.value).toBe(read)
})
