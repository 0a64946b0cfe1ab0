// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest'
import { behaveAsWindow } from './window.ts'

// The grip is 5 wide, but only 2 on a scrollbar. The list leaves 8 pixels for its scrollbar, so a
// press 5 from the edge belongs to the scrollbar and one at 1 still grabs the window.
it('is held by its edge, and a scrollbar there still by most of its width', () => {
  const post = vi.fn()
  behaveAsWindow(post, false).edges(true)
  const list = document.body.appendChild(document.createElement('div'))
  vi.spyOn(list, 'clientWidth', 'get').mockReturnValue(innerWidth - 8)
  const press = (place: Element, fromEdge: number) => {
    // Forgets earlier presses, so that each result holds only its own messages.
    post.mockClear()
    const at = { clientX: innerWidth - fromEdge, clientY: 300 }
    place.dispatchEvent(new MouseEvent('mousedown', { bubbles: true, ...at }))
    return post.mock.calls
  }
  expect(press(document.body, 5)).toEqual([['grab', 'e']])
  expect(press(list, 1)).toEqual([['grab', 'e']])
  expect(press(list, 5)).toEqual([])
})
