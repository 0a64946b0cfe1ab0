// @vitest-environment happy-dom
import { closeOverlays } from '@bridge'
import { expect, it, vi } from 'vitest'
import { defineComponent, h } from 'vue'
import { fakeHost } from '@/core/testing.ts'

const host = fakeHost()
/**
 * Imported only after fakeHost has run, since overlay.ts calls hear while it loads; a static
 * import would come first.
 */
const { showOver } = await import('./overlay.ts')
const part = async () => ({
  default: defineComponent({
    props: { text: { type: String, required: true } },
    emits: ['close'],
    setup:
      ({ text }, { emit }) =>
      () =>
        h('button', { onClick: () => emit('close') }, text),
  }),
})

it('takes away what lies over the window, by itself or all at once', async () => {
  const ended: string[] = []
  // Each call appends its place to the body before it waits for the component, so the order of the
  // calls decides the order of the text.
  const shown = ['a', 'b', 'c'].map((text) => showOver(part, { text }).then(() => ended.push(text)))
  await expect.poll(() => document.body.textContent).toBe('abc')
  document.querySelectorAll('button')[1]!.click()
  await shown[1]
  expect([document.body.textContent, ended]).toEqual(['ac', ['b']])
  // Runs every closer still in the open set. Each of them waits for mayLeave before it ends, so
  // the emptiness of the body can be checked only after all promises are settled.
  host.push(closeOverlays)
  await Promise.all(shown)
  expect(document.body.childElementCount).toBe(0)
})

it('gives the keyboard back to where it was', async () => {
  const field = document.body.appendChild(document.createElement('input'))
  field.focus()
  const shown = showOver(part, { text: 'a' })
  // The field still has the keyboard when the component has loaded, and that is when showOver
  // remembers it. Removing the focused button leaves the keyboard with the body, the one case in
  // which it is given back.
  const button = await vi.waitUntil(() => document.querySelector('button'))
  button.focus()
  button.click()
  await shown
  expect(document.activeElement).toBe(field)
  field.remove()
})

it('leaves nothing over the window when what it should show does not come', async () => {
  // The place is on the page before loading begins. The finally block removes it though nothing
  // was rendered, and the error still reaches the caller.
  await expect(showOver(() => Promise.reject(new Error('gone')), {})).rejects.toThrow('gone')
  expect(document.body.childElementCount).toBe(0)
})

it('keeps open what a double click has opened', () => {
  document.body.innerHTML = '<div class="el-overlay"></div>'
  const shade = document.querySelector('.el-overlay')!
  const close = vi.fn()
  shade.addEventListener('click', close)
  // The detail of a click is its number in a quick series. With 2, the capturing listener on the
  // document stops it before the shade hears of it.
  const press = (detail: number) => shade.dispatchEvent(new MouseEvent('click', { detail, bubbles: true }))
  press(2)
  expect(close).not.toHaveBeenCalled()
  press(1)
  expect(close).toHaveBeenCalledOnce()
})
