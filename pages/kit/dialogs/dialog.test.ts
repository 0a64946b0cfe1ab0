// @vitest-environment happy-dom
import {
  childExists,
  childResult,
  childResultPush,
  controlWindow,
  openChild,
  overlay,
  writeChildWindowQuery,
} from '@bridge'
import { beforeEach, expect, it, vi } from 'vitest'
import { fakeHost } from '@/core/testing.ts'
import { openDialog, useDialog } from './dialog.ts'
import { pickOrganization } from '../organization/organization.ts'

let host: ReturnType<typeof fakeHost>
// `enter` changes the address, so it is set back; otherwise the next test would begin inside a
// child window. A new host begins with empty records, on which the indexes below rely.
beforeEach(() => {
  vi.useFakeTimers()
  location.hash = '#/home/hr'
  host = fakeHost()
})

/** Puts this page into the window that was opened as the n-th. */
function enter(at: number) {
  // Counted from zero, in the order of opening; that window must have been opened before.
  const { componentName, props, title = '', winId = '' } = host.toldOf(openChild)[at]!
  const query = { component: componentName, props: props ?? {}, title, winId, resizable: false }
  location.hash = `#/child-window?${writeChildWindowQuery(query)}`
}
/** The host hands every result to every window that may have asked. */
const relay = () => host.push(childResultPush, host.toldOf(childResult).at(-1))

it('brings each answer to the call that asked, though all use the same names', async () => {
  const first = pickOrganization({ kind: 'people' })
  const second = pickOrganization({ kind: 'people', multiple: true })
  // Neither an empty message nor a result that carries just the shared names may settle one of the
  // calls.
  host.push(childResultPush, undefined)
  host.push(childResultPush, { winId: 'iniversalID', pagesId: 'picker', data: '[]' })

  // The second call is answered first, so matching answers by the order of asking would fail here.
  enter(1)
  useDialog().confirm(JSON.stringify([{ staff_id: 2 }]), { winId: 'iniversalID', pagesId: 'picker' })
  relay()
  expect(await second).toEqual([{ staff_id: 2 }])
  enter(0)
  useDialog().confirm('{"staff_id":1}', { winId: 'iniversalID', pagesId: 'picker' })
  relay()
  expect(await first).toEqual({ staff_id: 1 })
  // Both calls have taken their listeners away once they are answered.
  expect(host.listeners(childResultPush)).toBe(0)
  expect(host.toldOf(controlWindow)).toHaveLength(2)
})

it('gives null for a window that was cancelled', async () => {
  const answer = openDialog('Join')
  enter(0)
  useDialog().cancel()
  relay()
  expect(await answer).toBeNull()
})

it('gives null for a window that the host closed, and waits on while it is open', async () => {
  const settled = vi.fn()
  void openDialog('Join').then(settled)
  // The overlay goes away while the host still knows the window, which must not count as closing.
  host.answer(childExists, () => true)
  host.push(overlay, false)
  await vi.advanceTimersByTimeAsync(1000)
  expect(settled).not.toHaveBeenCalled()
  host.answer(childExists, () => false)
  host.push(overlay, false)
  await vi.advanceTimersByTimeAsync(1000)
  expect(settled).toHaveBeenCalledWith(null)
  expect(host.listeners(overlay)).toBe(0)
})

it('names a child window that asks as the parent, so that the answer reaches it', () => {
  void openDialog('FixedSalary', { winId: 'fixedSalary' })
  enter(0)
  // Asked from within the first window, whose `winId` must therefore become the parent.
  void openDialog('SetSalaryTemplate')
  expect(host.toldOf(openChild)[1]).toMatchObject({
    parentWindowId: 'fixedSalary',
    props: { parentWindowId: 'fixedSalary' },
  })
  enter(1)
  useDialog().confirm()
  // Without arguments, the result is `true` and the window goes by the name of its component.
  expect(host.toldOf(childResult)[0]).toMatchObject({
    winId: 'SetSalaryTemplate',
    parentWindowId: 'fixedSalary',
    data: true,
  })
})

it('leaves nobody waiting outside the client', async () => {
  delete window.hostBridge
  // The timers stand still here, so the refusal can't depend on a time limit running out.
  await expect(openDialog('Join')).rejects.toThrow('Velqa客户端')
})
