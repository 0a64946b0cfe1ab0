/*
 * Checks the host's windows without a real desktop: the handlers run against a fake runtime,
 * messages go in through tell and ask, and the tests read what became of the windows and what
 * their pages were sent. Each test starts with one loaded main window of known bounds, to which
 * the helper adds child windows. The registry, the window configs and the quitting flag are module
 * state that outlives a test, so what one test changes there has to be put back.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import {
  childExists,
  childResult,
  childResultPush,
  closeAllChildren,
  closeOverlays,
  controlWindow,
  editing,
  endChildren,
  jump,
  maximised,
  openChild,
  overlay,
  readChildWindowQuery,
  requestJump,
  restored,
  type ChildWindowRequest,
} from '../../bridge/index.ts'
import { state } from '../state.ts'
import { ask, BrowserWindow, tell } from '../testing/runtime.ts'
import { serveChildWindows } from './children.ts'
import { windowConfigs } from './config.ts'
import { serveWindowControl } from './control.ts'
import { createWindow, reopenWindow } from './factory.ts'
import { serveJumps } from './jumps.ts'
import { childWindow, windowInstances } from './registry.ts'

// Vitest lifts this call above the imports, so the modules under test get the fake windows from
// their first import on.
vi.mock('../../desktop/index.ts', () => import('../testing/runtime.ts'))

// Registered once for all tests; the handlers look up the windows at each message, so they also
// work with those that beforeEach renews.
serveChildWindows()
serveWindowControl()
serveJumps()

let main: BrowserWindow
/**
 * The default for `from` is read at each call, so it is the main window of the current test.
 */
const open = async (request: Partial<ChildWindowRequest>, from = main) => {
  await tell(from.webContents, openChild, { componentName: 'Form', ...request })
  // The newest window, whether or not this request made it. A request that is answered with an
  // open window therefore shows by returning the same object again.
  return BrowserWindow.all.at(-1)!
}

beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue()
  BrowserWindow.all = []
  Object.assign(windowInstances, { main: null, login: null, childWindows: [] })
  state.isQuiting = false
  main = createWindow('main') as unknown as BrowserWindow
  // The odd width makes centring come out at half a pixel, so the expected positions of child
  // windows also pin down the rounding.
  main.bounds = { x: 100, y: 50, width: 1001, height: 800 }
  main.webContents.loaded()
})

describe('the main and the sign-in window', () => {
  it('closing hides to the tray, quitting gets through', () => {
    main.close()
    expect(main).toMatchObject({ visible: false, destroyed: false })
    // The close handler of createWindow looks at this flag each time: unset, it cancels the
    // closing and hides the window; set, it lets the window go, and 'closed' then empties the
    // registry.
    state.isQuiting = true
    main.close()
    expect(main.destroyed).toBe(true)
    expect(windowInstances.main).toBeNull()
  })

  it('tells the page, also a new one, when the window is maximised and restored', async () => {
    const press = () => tell(main.webContents, controlWindow, { windowType: 'main', action: 'maximize' })
    await press()
    // A new page knows nothing of the window's state, so the load repeats the message. The second
    // press then finds the window maximised and restores it, which makes three messages in all.
    main.webContents.loaded()
    await press()
    const told = main.webContents.sent.map(([name]) => name)
    expect(told).toEqual([maximised.name, maximised.name, restored.name])
  })

  it('comes back as it stood when its browser has died: in the tray, or at its place and filling the screen', () => {
    main.hide()
    // The place is remembered only when one of the window's events fires, so this makes sure that
    // the hidden state is noted before the window dies.
    main.emit('hide')
    main.destroy()
    reopenWindow('main')
    const hidden = BrowserWindow.all.at(-1)!
    expect(hidden).toMatchObject({ visible: false, bounds: { x: 100, y: 50, width: 1001 } })
    hidden.show()
    hidden.emit('show')
    hidden.maximize()
    // While maximised, a window keeps the bounds noted before. These 1920 by 1080 must not replace
    // x 100, y 50 and width 1001, or the window would have no normal size to return to.
    hidden.bounds = { x: 0, y: 0, width: 1920, height: 1080 }
    hidden.emit('resize')
    hidden.destroy()
    reopenWindow('main')
    const full = BrowserWindow.all.at(-1)!
    // Maximising waits for this event; until then the reopened window only has its remembered
    // bounds.
    full.emit('ready-to-show')
    expect(full).toMatchObject({ visible: true, maximized: true, bounds: { x: 100, y: 50, width: 1001 } })
  })

  it('a new width is kept for windows opened later', async () => {
    const resize = { windowType: 'main', action: 'resize', payload: { width: 1388 } } as const
    await tell(main.webContents, controlWindow, resize)
    // The request has no height, so the window keeps its own 800 and the height in the config
    // stays untouched.
    expect(main.bounds).toMatchObject({ width: 1388, height: 800 })
    expect(createWindow('main').getBounds()).toMatchObject({ width: 1388, height: 800 })
    // The resize has written 1388 into the shared config, which would otherwise reach the windows
    // of later tests.
    windowConfigs.main.width = 1050
  })
})

describe('child windows', () => {
  it('are never larger than the screen, where nobody could close them', async () => {
    const child = await open({ winId: 'a', windowSize: { width: 1200, height: 1200 } })
    // The height is cut to the screen's 1080. Centred on the opener, x is 100 + (1001 - 1200) / 2
    // = 0.5, rounded to 1; y would be 50 + (800 - 1080) / 2 = -90 and is held at 0.
    expect(child.bounds).toEqual({ x: 1, y: 0, width: 1200, height: 1080 })
  })

  it('stand in the middle of their opener and carry what it sent', async () => {
    // The percent sign, the ampersand and the Chinese text would be damaged by careless encoding,
    // as all of it travels in the window's address and is read back from there below.
    const props = { rate: '100%', list: [1, '甲&乙'] }
    const child = await open({
      title: '选择 50%',
      props,
      winId: 'a',
      windowSize: { width: 400, height: 300 },
    })
    // x is 100 + (1001 - 400) / 2 = 400.5, rounded to 401; y is 50 + (800 - 300) / 2 = 300.
    expect(child.bounds).toEqual({ x: 401, y: 300, width: 400, height: 300 })
    expect(child.visible).toBe(false)
    child.emit('ready-to-show')
    expect(child.visible).toBe(true)
    expect(readChildWindowQuery(child.webContents.url)).toEqual({
      component: 'Form',
      title: '选择 50%',
      winId: 'a',
      resizable: true,
      props,
    })
  })

  it('a modal one locks the main window until it is gone', async () => {
    const child = await open({})
    expect(main.enabled).toBe(false)
    // Minimised while locked, the main window has to come back when the child goes, not just be
    // enabled again.
    main.minimized = true
    child.close()
    expect(main).toMatchObject({ enabled: true, minimized: false })
    expect(main.webContents.heard(overlay)).toEqual([true, false])
  })

  // In Electron destroy() gives no 'close' event, only 'closed', so the release can't depend on
  // the former.
  it('a window that vanishes without being asked releases the main window too', async () => {
    ;(await open({})).destroy()
    expect(main.enabled).toBe(true)
    expect(await ask(main.webContents, childExists, 'default')).toBe(false)
  })

  it('after a picker on top of a form the form goes on, and the main window still waits', async () => {
    const form = await open({ winId: 'form' })
    const picker = await open({ winId: 'picker', parentWindowId: 'form' }, form)
    expect(form.webContents.heard(overlay)).toEqual([true])
    // Neither can be covered by what it locks.
    expect([form.options.parent, picker.options.parent]).toEqual([main, form])
    const focus = vi.spyOn(form, 'focus')
    picker.close()
    expect(form.webContents.heard(overlay)).toEqual([true, false])
    expect(focus).toHaveBeenCalled()
    // Closing the picker frees only the form; the form is still open and goes on locking the main
    // window.
    expect(main.enabled).toBe(false)
    form.close()
    expect(main.enabled).toBe(true)
  })

  it('a card that is closed beside a form leaves the form in front', async () => {
    const card = await open({ winId: 'card', disableMainWindow: false })
    const form = await open({ winId: 'form' })
    card.close()
    // The card goes while the modal form is still open, so the last word to the main page must
    // remain that it is covered.
    expect(main.webContents.heard(overlay).at(-1)).toBe(true)
    form.close()
    expect(main.webContents.heard(overlay).at(-1)).toBe(false)
  })

  it('one record has one window, forms may open twice', async () => {
    const card = { winId: 'card_1', allowMultiple: true, disableMainWindow: false }
    const first = await open(card)
    first.minimize()
    // Asking for the card again leads back to its open window, which is also restored from being
    // minimised.
    expect(await open(card)).toBe(first)
    expect(first.minimized).toBe(false)
    expect(main.enabled).toBe(true)

    const older = await open({ winId: 'form' })
    // A double click asks again before the first window is there.
    expect(await open({ winId: 'form' })).toBe(older)
    older.emit('ready-to-show')
    const newer = await open({ winId: 'form' })
    expect(newer).not.toBe(older)
    // Both have the id 'form' now, and a lookup by id finds the one opened last.
    expect(childWindow('form')).toBe(newer)
    const close = { windowType: 'childWindow', action: 'close', payload: { winId: 'form' } } as const
    // The sender has the id itself, so its own window is meant, although the lookup alone would
    // give the newer one.
    await tell(older.webContents, controlWindow, close)
    expect([older.destroyed, newer.destroyed]).toEqual([true, false])
  })

  it('closes the sender when its id is not known', async () => {
    const child = await open({ winId: 'a' })
    const close = { windowType: 'childWindow', action: 'close', payload: { winId: 'b' } } as const
    // The main page is no child window, so an unknown id leaves nothing to fall back on and
    // nothing closes. The same message from the child falls back to the child itself.
    await tell(main.webContents, controlWindow, close)
    expect(child.destroyed).toBe(false)
    await tell(child.webContents, controlWindow, close)
    expect(child.destroyed).toBe(true)
  })

  it('results reach the main window and the parent', async () => {
    const parent = await open({ winId: 'a' })
    const child = await open({ winId: 'b', parentWindowId: 'a' }, parent)
    const result = { winId: 'iniversalID', pagesId: 'x', parentWindowId: 'a', data: '[1]' }
    await tell(child.webContents, childResult, result)
    // A result may be empty. It names no parent then, so only the main window hears of it.
    await tell(child.webContents, childResult, undefined)
    expect(main.webContents.heard(childResultPush)).toEqual([result, undefined])
    expect(parent.webContents.heard(childResultPush)).toEqual([result])
  })

  it('all close at once', async () => {
    await open({ winId: 'a' })
    await open({ winId: 'b', parentWindowId: 'a' })
    await tell(main.webContents, closeAllChildren)
    expect(BrowserWindow.all.filter((window) => !window.destroyed)).toEqual([main])
    expect(main.enabled).toBe(true)
    expect(main.webContents.sent.at(-1)![0]).toBe(closeOverlays.name)
  })
})

describe('a child window in which something is being written', () => {
  it('stays when the person is led elsewhere, with the one that it was opened from', async () => {
    const opener = await open({ winId: 'a' })
    const form = await open({ winId: 'b', parentWindowId: 'a' })
    const other = await open({ winId: 'c', disableMainWindow: false })
    await tell(form.webContents, editing, true)
    await tell(main.webContents, closeAllChildren)
    // The form is being edited and stays, and its opener stays with it; the third window has no
    // tie to them and closes.
    expect([opener, form, other].map(({ destroyed }) => destroyed)).toEqual([false, false, true])
    expect(main.enabled).toBe(false)
    await tell(form.webContents, editing, false)
    await tell(main.webContents, closeAllChildren)
    expect([form.destroyed, main.enabled]).toEqual([true, true])
  })

  it('goes with its session, so that the main window can be answered', async () => {
    const form = await open({ winId: 'a' })
    await tell(form.webContents, editing, true)
    // Unlike closeAllChildren, this closes a window even while something is being written in it.
    await tell(main.webContents, endChildren)
    expect([form.destroyed, main.enabled]).toEqual([true, true])
    expect(main.webContents.heard(overlay)).toEqual([true, false])
  })
})

describe('jumps', () => {
  const request = (moduleName: string) =>
    tell(main.webContents, requestJump, { moduleName, params: { id: 1 } })

  it('bring the main window back and reach its page', async () => {
    const child = await open({})
    main.hide()
    await request('message')
    expect(child.destroyed).toBe(true)
    expect(main.visible).toBe(true)
    expect(main.webContents.heard(jump)).toEqual([{ moduleName: 'message', params: { id: 1 } }])
  })

  it('wait for a page that loads; the last one counts', async () => {
    main.webContents.loading = true
    await request('message')
    await request('approval')
    expect(main.webContents.heard(jump)).toEqual([])
    main.webContents.loaded()
    // The second load shows that the waiting jump is sent once and then forgotten.
    main.webContents.loaded()
    expect(main.webContents.heard(jump).map(({ moduleName }) => moduleName)).toEqual(['approval'])
  })

  it('go to the sign-in window when there is no other', async () => {
    main.destroy()
    const login = createWindow('login') as unknown as BrowserWindow
    login.webContents.loaded()
    await request('message')
    expect(login.webContents.heard(jump)).toHaveLength(1)
  })
})

it('drops a message that breaks its description', async () => {
  // The types forbid such an action, so the cast is needed to get it as far as the check at run
  // time.
  const broken = { windowType: 'main', action: 'explode' } as unknown as {
    windowType: 'main'
    action: 'close'
  }
  await tell(main.webContents, controlWindow, broken)
  expect(console.error).toHaveBeenCalledOnce()
  // A message is dropped with an error in the log, but a question has somebody waiting, so it
  // rejects and names the channel.
  await expect(ask(main.webContents, childExists, 5 as unknown as string)).rejects.toThrow(
    'window.child-exists',
  )
})
