// @vitest-environment happy-dom
import {
  childResult,
  closeAllChildren,
  controlWindow,
  openChild,
  requestJump,
  writeChildWindowQuery,
} from '@bridge'
import { beforeEach, expect, it, vi } from 'vitest'
import { fakeHost } from './testing.ts'
import {
  CHILD_WINDOW_ID_KEYS,
  dismissChildWindow,
  jumpToModule,
  MODULE_JUMP_TABLE,
  MULTI_INSTANCE_COMPONENTS,
  openChildWindow,
  openExternalUrl,
  type OpenRequest,
  reportChildResult,
} from './windows.ts'

// As modules declare them.
MULTI_INSTANCE_COMPONENTS.add('BusinessCard').add('Approval')
// The first key with a value wins, and an empty string counts as none: `{ uid: '' }` without a
// `staff_id` ends in `BusinessCard_default`.
CHILD_WINDOW_ID_KEYS.BusinessCard = ['uid', 'staff_id']
CHILD_WINDOW_ID_KEYS.Approval = ['approval_id', 'id']
MODULE_JUMP_TABLE.message = '/home/message'

let host: ReturnType<typeof fakeHost>
// The bridge and the hash belong to the window that all these tests share, so both are set anew.
// The declarations above stay for the whole file.
beforeEach(() => {
  host = fakeHost()
  location.hash = ''
})

const internal = (name: string, more = {}): OpenRequest => ({ type: 'ext-internal', name, ...more })
/**
 * What the default arguments come to: web pages and components declared as multi-instance turn
 * into `many`, other components stay `modal`.
 */
const many = { disableMainWindow: false, allowMultiple: true }
const modal = { disableMainWindow: true, allowMultiple: false }

// For Approval the record in `item` is asked before the props: its JSON text is parsed, the first
// entry gives 12, and the id becomes `Approval_12`. The broken text '{' gives no record, so `id:
// 3` from the props steps in. A `winId` of the request's own counts for a multi-instance component
// only when no key has a value.
it.each<[OpenRequest, object]>([
  [internal('Organization'), { winId: 'Organization', ...modal }],
  [internal('Organization', { winId: 'organization' }), { winId: 'organization', ...modal }],
  [internal('BusinessCard', { props: { staff_id: 7 } }), { winId: 'BusinessCard_7', ...many }],
  [internal('BusinessCard', { props: { uid: '' } }), { winId: 'BusinessCard_default', ...many }],
  [internal('BusinessCard', { winId: 'card' }), { winId: 'card', ...many }],
  [internal('Approval', { props: { item: '[{"approval_id":12}]' } }), { winId: 'Approval_12', ...many }],
  [internal('Approval', { props: { item: '{', id: 3 } }), { winId: 'Approval_3', ...many }],
  [
    { type: 'ext-web', url: 'https://a.example/?b=c' },
    { winId: 'ExtWeb_https%3A%2F%2Fa.example%2F%3Fb%3Dc', windowSize: { width: 1200, height: 900 }, ...many },
  ],
])('opens %o as one window for each record', (request, expected) => {
  openChildWindow(request)
  expect(host.toldOf(openChild)[0]).toMatchObject(expected)
})

it('refuses to open what it does not know, or without the client', () => {
  expect(() => openChildWindow({ type: 'other' } as never)).toThrow('未知的窗口类型: other')
  delete window.hostBridge
  expect(() => openChildWindow(internal('Join'))).toThrow('Velqa客户端')
})

it('tells the opener how a child window ended, under the mark of the call that opened it', () => {
  // The mark travels in the props within the hash, and `reportChildResult` copies it from there
  // into the answer.
  const props = { parentWindowId: 'fixedSalary', callId: 'call-1' }
  const query = { component: 'X', title: '', winId: 'x', resizable: false }
  location.hash = `/child-window?${writeChildWindowQuery({ ...query, props })}`
  dismissChildWindow()
  expect(host.toldOf(childResult)).toEqual([
    { winId: 'x', parentWindowId: 'fixedSalary', data: true, dismissed: true, callId: 'call-1' },
  ])
  expect(host.toldOf(controlWindow)).toEqual([
    { windowType: 'childWindow', action: 'close', payload: { winId: 'x' } },
  ])

  // Without a `callId` the result is passed on as it came, here undefined, and not wrapped in an
  // object.
  location.hash = `/child-window?${writeChildWindowQuery({ ...query, props: {} })}`
  reportChildResult()
  expect(host.told.at(-1)).toEqual([childResult.name, undefined])
})

it.each([
  ['\u200b https://a.example ', 'https://a.example'],
  ['HTTP://a.example', 'HTTP://a.example'],
  ['ftp://a.example', undefined],
  ['javascript:alert(1)//https://', undefined],
  [null, undefined],
])('opens %j outside only when it is a web address', async (url, opened) => {
  expect(await openExternalUrl(url)).toBe(opened !== undefined)
  expect(host.told).toEqual(opened ? [['openExternal', opened]] : [])
})

it('asks the host for a module, and goes there itself without one', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // This module has no path in the table, so the jump ends before any child window is told to
  // close.
  jumpToModule('workbench')
  expect(host.told).toEqual([])
  jumpToModule('message', { id: 3 })
  // The order counts: the child windows are closed first, then the jump is requested.
  expect(host.told.map(([name]) => name)).toEqual([closeAllChildren.name, requestJump.name])
  expect(host.toldOf(requestJump)).toEqual([{ moduleName: 'message', params: { id: 3 } }])

  delete window.hostBridge
  jumpToModule('message', { id: 3 })
  // Without a host the page changes its own hash. `title` and `time` are added for this module
  // alone and come before the caller's params, which would replace them under the same name.
  expect(location.hash).toMatch(/^#\/home\/message\?title=message&time=\d+_0\.\d+&id=3$/)
})
