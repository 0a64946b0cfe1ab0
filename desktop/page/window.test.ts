// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest'
import { behaveAsWindow } from './window.ts'

it('leaves the page as large as it is where a browser would zoom', () => {
  behaveAsWindow(() => {}, false, false)
  const isTaken = (event: Event) => !dispatchEvent(event)
  const wheel = Object.assign(new Event('wheel', { cancelable: true }), { ctrlKey: true })
  const press = (key: string) => new KeyboardEvent('keydown', { key, ctrlKey: true, cancelable: true })
  for (const key of ['+', '-', '=', '0']) expect(isTaken(press(key))).toBe(true)
  expect(isTaken(wheel)).toBe(true)
  expect(isTaken(press('c'))).toBe(false)
})

it('is held by its edge, and a scrollbar there still by most of its width', () => {
  const post = vi.fn()
  behaveAsWindow(post, false, false).edges(true)
  const list = document.body.appendChild(document.createElement('div'))
  vi.spyOn(list, 'clientWidth', 'get').mockReturnValue(innerWidth - 8)
  const press = (place: Element, fromEdge: number) => {
    post.mockClear()
    const at = { clientX: innerWidth - fromEdge, clientY: 300 }
    place.dispatchEvent(new MouseEvent('mousedown', { bubbles: true, ...at }))
    return post.mock.calls
  }
  expect(press(document.body, 5)).toEqual([['grab', 'e']])
  expect(press(list, 1)).toEqual([['grab', 'e']])
  expect(press(list, 5)).toEqual([])
})
