// @vitest-environment happy-dom
import { expect, it } from 'vitest'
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
