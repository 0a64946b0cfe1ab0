import { expect, it, vi } from 'vitest'
import { jump, overlay } from '../../bridge/index.ts'
import type { IpcRenderer, IpcRendererListener } from '../../desktop/renderer.ts'
import { keepEarlyPushes } from './early-pushes.ts'

/**
 * Each change stores a new array, so a listener may remove itself while push still walks the old
 * one.
 */
function page() {
  const listeners = new Map<string, IpcRendererListener[]>()
  const of = (name: string) => listeners.get(name) ?? []
  const ipc = {
    on: (name: string, listener: IpcRendererListener) => listeners.set(name, [...of(name), listener]),
    removeListener: (name: string, listener: IpcRendererListener) =>
      listeners.set(
        name,
        of(name).filter((other) => other !== listener),
      ),
  } as unknown as IpcRenderer
  const push = (name: string, payload: unknown) =>
    of(name).forEach((listener) => listener({ sender: ipc }, payload as never))
  return { messages: keepEarlyPushes(ipc), push }
}

it('hands the latest early command to the first that listens, once', async () => {
  const { messages, push } = page()
  push(jump.name, 1)
  push(jump.name, 2)
  const [first, second] = [vi.fn(), vi.fn()]
  messages.on(jump.name, (_event, payload) => first(payload))
  messages.on(jump.name, (_event, payload) => second(payload))
  // The early push is handed over in a microtask; without this wait, 3 would arrive before 2.
  await Promise.resolve()
  push(jump.name, 3)
  // 2 has replaced 1. The second listener gets no early push, because the first registration
  // already took the keeper away.
  expect(first.mock.calls).toEqual([[2], [3]])
  expect(second.mock.calls).toEqual([[3]])
})

it('forgets what only matters at once, and removes just the listener given', async () => {
  const { messages, push } = page()
  // The overlay is not among the kept kinds, so this push is lost on purpose.
  push(overlay.name, true)
  const heard: unknown[] = []
  const listen = () => (_event: unknown, payload: unknown) => heard.push(payload)
  // Two functions with the same body but separate identities: removal must go by identity.
  const [one, twin] = [listen(), listen()]
  messages.on(overlay.name, one)
  messages.on(overlay.name, twin)
  messages.removeListener(overlay.name, one)
  push(overlay.name, false)
  await Promise.resolve()
  expect(heard).toEqual([false])
})
