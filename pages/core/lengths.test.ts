// @vitest-environment happy-dom
import { beforeAll, expect, it, vi } from 'vitest'
import { LONGEST_TEXT, limitFields } from './lengths.ts'
import { toast } from './message.ts'

// Checks the limits on text fields through real focus and paste events, with the document's
// listeners added once, since a second set would double each warning.
beforeAll(limitFields)

it('ends every field where the service does, unless it says where it ends', () => {
  document.body.innerHTML = '<input><textarea></textarea><input maxlength="11">'
  const fields = [...document.querySelectorAll<HTMLInputElement>('input, textarea')]
  fields.forEach((field) => field.focus())
  expect(fields.map(({ maxLength }) => maxLength)).toEqual([LONGEST_TEXT, LONGEST_TEXT, 11])
})

// The trailing line break is trimmed, so six characters fit exactly; the other text has 3 + 6 = 9.
it.each([
  ['888888\n', 0],
  ['验证码888888', 1],
])('says when the end of what is pasted is missing: %j', (text, times) => {
  const warn = vi.spyOn(toast, 'warning').mockImplementation(() => {})
  document.body.innerHTML = '<input maxlength="6">'
  const clipboardData = new DataTransfer()
  clipboardData.setData('text', text)
  // The event must bubble, because the listener sits on the document.
  document
    .querySelector('input')!
    .dispatchEvent(new ClipboardEvent('paste', { bubbles: true, clipboardData } as never))
  expect(warn).toHaveBeenCalledTimes(times)
})
