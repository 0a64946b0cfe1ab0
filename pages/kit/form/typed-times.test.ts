// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest'
import { dropUnread, isAllRead, readTypedTimes } from './typed-times.ts'

// Called once, before any field exists; `write` replaces the whole body each time, and the new
// fields are still read.
readTypedTimes()

/** Writes in a field, and says how it then stands there and what its calendar has last been told. */
function write(kind: string, text: string) {
  document.body.innerHTML = `<form><div class="el-date-editor el-date-editor--${kind}"><input /></div></form>`
  const field = document.querySelector('input')!
  const told: string[] = []
  // Notes the value at each input event, both the one sent here for the typing and those that
  // follow from a change.
  field.addEventListener('input', () => told.push(field.value))
  const tell = (type: string) => field.dispatchEvent(new Event(type, { bubbles: true }))
  field.value = text
  tell('input')
  return { field, told, tell }
}

it.each([
  ['time', '930', '09:30'],
  ['datetime', '2027-01-09 0930', '2027-01-09 09:30:00'],
  ['daterange', '2027年1月9日', '2027-01-09'],
  ['month', '2027年1月', '2027-01'],
])('hands to the calendar of a %s what was meant by %s, once it is written', (kind, text, meant) => {
  const { field, told, tell } = write(kind, text)
  expect(field.value).toBe(text)
  tell('change')
  // Two entries: the text as typed, then what it was read as once the change came, such as 930 and
  // 09:30.
  expect(told).toEqual([text, meant])
})

it('leaves what is no day where it stands, says so, and sends nothing until it is put right', async () => {
  // April has 30 days, so this looks like a date but is none.
  const { field, told, tell } = write('date', '2027-04-31')
  const form = document.querySelector('form')!
  tell('change')
  // The calendar is told of an empty field, while the typed text comes back a moment later for the
  // person to correct.
  expect(told.at(-1)).toBe('')
  expect([form.textContent, isAllRead(form)]).toEqual([expect.stringContaining('2027-01-31'), false])
  await vi.waitFor(() => expect(field.value).toBe('2027-04-31'))
  // The calendar is drawn once more.
  field.value = ''
  // Emptying the field from code doesn't wipe the unread text, nor does it count as put right; a
  // real date, further down, does both.
  expect([field.value, isAllRead(form)]).toEqual(['2027-04-31', false])
  // Nobody asks for what was switched off.
  const { classList } = field.closest('.el-date-editor')!
  classList.add('is-disabled')
  expect(isAllRead(form)).toBe(true)
  classList.remove('is-disabled')
  // Another day was chosen.
  field.value = '2027-04-30'
  expect([field.value, form.textContent, isAllRead(form)]).toEqual(['2027-04-30', '', true])
})

it('takes both ends of a stretch or none, and forgets them when somebody begins anew', async () => {
  // January has no 32nd. The other end is a proper day, yet both are emptied and both come back as
  // typed.
  const { field, tell } = write('daterange', '2027年1月32日')
  const last = document.createElement('input')
  field.after(last)
  last.value = '2027年1月8日'
  const ends = () => [field.value, last.value]
  tell('change')
  expect(ends()).toEqual(['', ''])
  await vi.waitFor(() => expect(ends()).toEqual(['2027年1月32日', '2027年1月8日']))
  field.value = '2027年1月3日'
  tell('input')
  tell('change')
  // Only the first end was written again, but the last, kept as 2027年1月8日, is now read along with
  // it.
  expect(ends()).toEqual(['2027-01-03', '2027-01-08'])

  field.value = '?'
  tell('input')
  tell('change')
  await vi.waitFor(() => expect(field.value).toBe('?'))
  // Clears both ends, also the one that was readable, and nothing is left that would hold up the
  // form.
  dropUnread(document)
  expect([...ends(), isAllRead(document.body)]).toEqual(['', '', true])
})
