// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest'
import { showMedia } from './media.ts'

// With showOver mocked no viewer is loaded, and showMedia resolves at once.
vi.mock('../dialogs/overlay.ts')

it('leaves the keyboard where the person was writing, unless he came by key', async () => {
  document.body.innerHTML = '<textarea></textarea><button></button>'
  const [field, picture] = [document.querySelector('textarea')!, document.querySelector('button')!]
  // Plays a press in the browser's order: the writer is in the field, the event reaches the
  // button, the button takes the focus, and only then is showMedia called.
  const press = (event: Event) => {
    field.focus()
    picture.dispatchEvent(event)
    picture.focus()
    return showMedia([{ url: 'https://files/a.png' }])
  }
  await press(new Event('pointerdown', { bubbles: true }))
  expect(document.activeElement).toBe(field)
  await press(new Event('keydown', { bubbles: true }))
  expect(document.activeElement).toBe(picture)
})
