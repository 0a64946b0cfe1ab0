import { expect, it, vi } from 'vitest'
import { messenger } from './ipc.ts'

it('removes the listener that is given, and none that only reads the same', () => {
  const { desktop, receiver } = messenger(() => {})
  const heard = vi.fn()
  const listener = (name: string) => () => heard(name)
  const [first, second] = [listener('first'), listener('second')]
  desktop.ipcRenderer.on('news', first).on('news', second)
  desktop.ipcRenderer.removeListener('news', first)
  receiver.push('news', [])
  expect(heard.mock.calls).toEqual([['second']])
})
