import { beforeEach, describe, expect, it, vi } from 'vitest'
import {
  clearTray,
  clearTrayKinds,
  clearTraySession,
  flashAll,
  mayLoseEdits,
  notificationClicked,
  quitWarning,
  stopFlash,
  trayEntryClicked,
  trayList,
  trayChats,
  trayRecord,
} from '../../bridge/index.ts'
import { serveEdits } from '../edits.ts'
import { serveQuitting } from '../quit.ts'
import { state } from '../state.ts'
import { app, ask, BrowserWindow, cursor, journal, Notification, tell, Tray } from '../testing/runtime.ts'
import { createWindow } from '../windows/factory.ts'
import { windowInstances } from '../windows/registry.ts'
import { popupBounds } from './place.ts'
import { destroyMessageWindow } from './popup.ts'
import { createTray, serveTray } from './tray.ts'
import { clearTrayMessages } from './unread.ts'

vi.mock('../../desktop/index.ts', () => import('../testing/runtime.ts'))

serveTray()
serveQuitting()
serveEdits()
createTray()
const tray = Tray.last!
const image = tray.image

let main: BrowserWindow
const receive = (chat_id: number, toast = false) =>
  tell(main.webContents, trayRecord, {
    messages: { show_bb_type: 1, chat_id, name: `会话${chat_id}`, content: '在吗' },
    toast,
  })
const flashes = () => {
  vi.advanceTimersByTime(500)
  const flashing = tray.image !== image
  vi.advanceTimersByTime(500)
  return flashing
}
const popup = () => BrowserWindow.all.find((window) => window.name === '/message-window' && !window.destroyed)
const settle = () => vi.advanceTimersByTimeAsync(0)

beforeEach(() => {
  vi.useFakeTimers()
  for (const method of ['log', 'warn'] as const) vi.spyOn(console, method).mockReturnValue()
  Object.assign(state, { isQuiting: false, appUserSessionActive: true })
  destroyMessageWindow()
  clearTrayMessages()
  BrowserWindow.all = []
  Notification.shown = []
  Object.assign(cursor, { x: 0, y: 0 })
  windowInstances.login = null
  main = createWindow('main') as unknown as BrowserWindow
  journal.length = 0
})

describe('the unread list', () => {
  it('drops what arrives while nobody is signed in', async () => {
    state.appUserSessionActive = false
    await receive(1)
    expect(state.trayMessages).toEqual([])
  })

  it('flashes until it is read, and counts in the menu', async () => {
    await receive(1)
    expect(flashes()).toBe(false)
    await tell(main.webContents, flashAll)
    expect(flashes()).toBe(true)
    expect(main.setOverlayIcon).toHaveBeenLastCalledWith(expect.anything(), '新消息')
    await receive(2)
    expect(tray.menu[0]?.label).toBe('查看未读 (2)')

    await tell(main.webContents, clearTraySession, { chat_id: '1' })
    expect(flashes()).toBe(true)
    await tell(main.webContents, clearTraySession, {})
    expect(state.trayMessages).toHaveLength(1)
    await tell(main.webContents, clearTraySession, { chat_id: 2 })
    expect(flashes()).toBe(false)
    expect(tray.image).toBe(image)
    expect(main.setOverlayIcon).toHaveBeenLastCalledWith(null, '')
    expect(tray.menu.map((item) => item.label)).toEqual(['显示窗口', undefined, '退出Velqa'])
  })

  it('stops when only muted chats are left, and when the requests that it told of were decided', async () => {
    await tell(main.webContents, flashAll)
    const kinds = { chat: 1, friendRequest: 3, groupRequest: 5 }
    const record = { show_bb_type: kinds.chat, chat_id: 1, flashes: false }
    await tell(main.webContents, trayRecord, { messages: record })
    await tell(main.webContents, trayRecord, { messages: { ...record, chat_id: 2 } })
    await tell(main.webContents, trayRecord, {
      messages: { show_bb_type: kinds.groupRequest, flashes: true },
    })
    // What happens to muted chats leaves the flashing alone.
    const listed = { chat_id: 1, name: '项目组', real_name: '项目组', content: '在吗', tray_notice_count: 1 }
    await tell(main.webContents, trayChats, [listed])
    expect(flashes()).toBe(true)
    await tell(main.webContents, clearTraySession, { chat_id: 2 })
    await tell(main.webContents, clearTrayKinds, [kinds.friendRequest])
    expect(flashes()).toBe(true)
    await tell(main.webContents, clearTrayKinds, [kinds.friendRequest, kinds.groupRequest])
    expect(flashes()).toBe(false)
    expect(state.trayMessages).toMatchObject([{ chat_id: 1 }])
  })

  it('says of a chat what the list says, whatever was recalled, renamed or read since', async () => {
    const messages = {
      show_bb_type: 1,
      chat_id: 1,
      content: '秘密',
      last_msg_content: '秘密',
      tray_notice_count: 1,
    }
    await tell(main.webContents, trayRecord, { messages })
    await receive(2)
    const listed = (content: string, tray_notice_count: number) =>
      tell(main.webContents, trayChats, [
        { chat_id: '1', name: '项目组', real_name: '项目组', content, tray_notice_count },
        { chat_id: 3, name: '别人', real_name: '别人', content: '在吗', tray_notice_count: 4 },
      ])
    await tell(main.webContents, trayRecord, {
      messages: { ...messages, tray_notice_count: 9 },
    })
    expect(state.trayMessages).toMatchObject([{ content: '9条新消息', tray_notice_count: 9 }, { chat_id: 2 }])
    await listed('"李"撤回一条消息', 1)
    expect(state.trayMessages).toMatchObject([
      { name: '项目组', content: '"李"撤回一条消息', tray_notice_count: 1 },
      { content: '在吗' },
    ])
    expect(JSON.stringify(state.trayMessages)).not.toContain('秘密')
    await listed('', 0)
    expect(state.trayMessages).toMatchObject([{ chat_id: 2 }])
  })

  it('a flash that comes before its record waits for it, unless it is called off', async () => {
    await tell(main.webContents, flashAll)
    expect(flashes()).toBe(false)
    await receive(1)
    expect(flashes()).toBe(true)
    await tell(main.webContents, clearTray)
    await tell(main.webContents, flashAll)
    await tell(main.webContents, stopFlash)
    await receive(1)
    expect(flashes()).toBe(false)
  })

  it('notifies of the record that came, one notification at a time', async () => {
    await receive(1)
    await receive(2)
    await receive(1, true)
    await receive(2, true)
    expect(Notification.shown.map(({ options }) => [options.title, options.body])).toEqual([
      ['Velqa(velq)-会话1', '2条新消息'],
    ])
    main.hide()
    Notification.shown[0]!.emit('click')
    expect(main.visible).toBe(true)
    expect(main.webContents.heard(notificationClicked)).toMatchObject([{ chat_id: 1, new_M_id: 'type_1_1' }])
    Notification.shown[0]!.emit('close')
    await receive(2, true)
    expect(Notification.shown).toHaveLength(2)
  })
})

describe('the popup', () => {
  it.each([
    [1, 1600, 1490, 920, 122],
    [4, 1600, 1490, 740, 300],
    [9, 1880, 1680, 740, 300],
    [1, 20, 0, 920, 122],
  ])('with %i entries stands above the tray icon at %i, within its display', (entries, at, x, y, height) => {
    const display = { x: 0, y: 0, width: 1920, height: 1080 }
    expect(popupBounds(entries, { x: at, y: 1050 }, display)).toEqual({ x, y, width: 240, height })
  })

  it('shows on hovering, stays on the way to it, and goes once it is left', async () => {
    await receive(1)
    tray.emit('mouse-enter')
    await vi.advanceTimersByTimeAsync(199)
    expect(popup()?.visible).toBe(false)
    await vi.advanceTimersByTimeAsync(1)
    expect(popup()?.visible).toBe(true)
    expect(popup()!.webContents.heard(trayList).at(-1)).toHaveLength(1)
    expect(tray.tooltip).toBe('')

    tray.emit('mouse-leave')
    Object.assign(cursor, { x: 1800, y: 1045 })
    vi.advanceTimersByTime(300)
    Object.assign(cursor, { x: 1800, y: 1000 })
    vi.advanceTimersByTime(3000)
    expect(popup()?.visible).toBe(true)
    Object.assign(cursor, { x: 500, y: 500 })
    vi.advanceTimersByTime(150)
    expect(popup()?.visible).toBe(false)
    expect(tray.tooltip).toBe('Velqa')
  })

  it('a page that starts anew gets the list again', async () => {
    await receive(1)
    const { webContents } = popup()!
    const before = webContents.heard(trayList).length
    webContents.loaded()
    expect(webContents.heard(trayList).slice(before)).toMatchObject([[{ chat_id: 1 }]])
  })

  it.each([
    ['a passing pointer', 'mouse-leave'],
    ['whoever wants the menu', 'right-click'],
  ] as const)('%s opens nothing', async (_who, event) => {
    await receive(1)
    tray.emit('mouse-enter')
    vi.advanceTimersByTime(100)
    tray.emit(event)
    await vi.advanceTimersByTimeAsync(1000)
    expect(popup()?.visible).toBe(false)
  })

  it('a clicked entry is gone and the main window is there', async () => {
    await receive(1)
    await receive(2)
    main.hide()
    await tell(popup()!.webContents, trayEntryClicked, 'type_1_1')
    expect(state.trayMessages).toMatchObject([{ chat_id: 2 }])
    expect(main.visible).toBe(true)
    await settle()
    expect(popup()!.webContents.heard(trayList).at(-1)).toHaveLength(1)
  })
})

const quitFromMenu = async () => {
  tray.menu.at(-1)!.click!()
  await settle()
}

it('quits from the menu after the page had time to say goodbye', async () => {
  await receive(1)
  const login = createWindow('login')
  await quitFromMenu()
  expect(main.webContents.heard(quitWarning)).toEqual([{ actions: ['close-websocket'] }])
  vi.advanceTimersByTime(599)
  expect(main.destroyed).toBe(false)
  vi.advanceTimersByTime(1)
  expect(app.quit).toHaveBeenCalled()
  expect([main.destroyed, login.isDestroyed(), popup()]).toEqual([true, true, undefined])
})

it('asks before it quits or changes company while somebody writes, where the question can be answered', async () => {
  const window = new BrowserWindow({})
  windowInstances.childWindows = [
    { winId: '1', window: window as never, modal: true, opener: main as never, edited: false },
  ]
  main.webContents.run = () => true
  main.visible = window.visible = false
  window.webContents.run = (script) => script.includes('__askToLeave') && false
  await quitFromMenu()
  expect([main.visible, window.visible]).toEqual([false, true])
  expect(await ask(main.webContents, mayLoseEdits)).toBe(false)
  expect(main.webContents.heard(quitWarning)).toEqual([])

  windowInstances.childWindows = []
  expect(await ask(main.webContents, mayLoseEdits)).toBe(true)
  await quitFromMenu()
  expect(main.webContents.heard(quitWarning)).toHaveLength(1)
})
