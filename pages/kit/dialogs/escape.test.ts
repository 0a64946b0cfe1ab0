// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest'
import './escape.ts'

const add = (html: string) => {
  document.body.insertAdjacentHTML('beforeend', html)
  return document.body.lastElementChild as HTMLElement
}
/**
 * Setting the value alone would leave the field unmarked: escape.ts adds a field to its typed set
 * only when an input event reaches the window.
 */
const type = (place: Element, text: string) => {
  const input = place.querySelector('input')!
  input.value = text
  input.dispatchEvent(new Event('input', { bubbles: true }))
}
/** Whether the component kit, which listens on the document, hears of the key. */
function closes(place: Element = document.body, pressed: KeyboardEventInit = { key: 'Escape' }) {
  const hear = vi.fn()
  // The listeners in escape.ts sit on the body, below the document, so whatever they stop never
  // gets here, and the count of calls tells whether it got through.
  document.addEventListener('keydown', hear)
  place.dispatchEvent(new KeyboardEvent('keydown', { ...pressed, bubbles: true }))
  document.removeEventListener('keydown', hear)
  return hear.mock.calls.length > 0
}
beforeEach(() => {
  document.body.innerHTML = ''
  // escape.ts asks checkVisibility whether an element is shown; with this answer, being connected
  // to the page is enough.
  Element.prototype.checkVisibility = () => true
})

it('leaves a dialog open while something typed stands in it', () => {
  const form = add('<div class="el-overlay" style="z-index: 2001"><input value="from the start"></div>')
  // The text came with the markup and no input event announced it, so it doesn't count as typed.
  expect(closes()).toBe(true)
  type(form, 'mine')
  expect(closes()).toBe(false)
  // An emptied field stays in the typed set but holds no text, so it no longer keeps the key back.
  // What stops the next press is the composing alone: its key is Process, and only its code says
  // Escape.
  type(form, '')
  expect(closes(form, { key: 'Process', code: 'Escape', isComposing: true })).toBe(false)
  type(form, 'mine')
  // What lies above it may go.
  const question = add('<div class="el-overlay" style="z-index: 2002"></div>')
  // Only the overlay with the highest z-index is looked at: 2002 is empty, so what is typed in
  // 2001 doesn't matter.
  expect(closes()).toBe(true)
  question.remove()
  type(form, '')
  expect(closes()).toBe(true)
})

it('closes a dialog also from a list of choices, unless that is open', () => {
  const form = add('<div class="el-overlay"><div class="el-select"><input></div></div>')
  const list = form.querySelector('input')!
  // The field swallows the key itself. When the list is closed, passOn catches the key on its way
  // down and sends a copy from the parent of .el-select, which goes round this listener.
  list.addEventListener('keydown', (event) => event.stopPropagation())
  list.setAttribute('aria-expanded', 'true')
  expect(closes(list)).toBe(false)
  list.setAttribute('aria-expanded', 'false')
  expect(closes(list)).toBe(true)
})

it('closes a menu that was opened with a click, and nothing around it', () => {
  const form = add(
    '<div class="el-overlay"><div class="el-dropdown"><button aria-haspopup="menu" aria-expanded="true"></button></div></div>',
  )
  const opener = form.querySelector('button')!
  opener.addEventListener('click', () => opener.setAttribute('aria-expanded', 'false'))
  expect(closes(opener)).toBe(false)
  // The key was turned into a click on the opener, whose listener set this. The next press finds
  // no expanded menu and goes through.
  expect(opener.getAttribute('aria-expanded')).toBe('false')
  expect(closes(opener)).toBe(true)
})
