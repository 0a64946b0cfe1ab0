import {
  companySwitched,
  pendingJump,
  sessionEnded,
  signedIn,
  signedOut,
  type SessionIdentity,
} from '../bridge/index.ts'
import type { BrowserWindow } from '../desktop/index.ts'
import { appendSessionDebugLog } from './diagnostics/log.ts'
import { on, pushTo } from './messages.ts'
import { prepareCompanySwitch, scriptOf } from './page-scripts.ts'
import { state } from './state.ts'
import { rebuildTrayContextMenu } from './tray/menu.ts'
import { destroyMessageWindow } from './tray/popup.ts'
import { clearTrayMessages } from './tray/unread.ts'
import { closeAllChildWindows } from './windows/children.ts'
import { createLoginWindow, createWindow } from './windows/factory.ts'
import { loginWindow, mainWindow, reveal, windowInstances } from './windows/registry.ts'

/** The shell of a reloaded page needs a moment until it listens. */
const JUMP_DELAY_MS = 400

const database = () => import('./database/index.ts')

/** Opens the account's database. The session goes on without one: pages then fall back to the service. */
export async function switchUserDatabase(userInfo: SessionIdentity) {
  if (!userInfo.staff_account_id) return console.error('❌ 没有提供有效的用户ID')
  try {
    ;(await database()).switchUserDatabase(userInfo)
    console.log(`✅ 已切换到用户 ${userInfo.staff_account_id} 的专属数据库`)
  } catch (error) {
    console.error('❌ 切换用户数据库失败:', error)
  }
}

function destroyMainWindowIfExists() {
  mainWindow()?.destroy()
  windowInstances.main = null
}

const PATIENCE_MS = 5000
const hasSomethingToShow = (window: BrowserWindow) =>
  new Promise<void>((resolve) => {
    window.once('ready-to-show', resolve)
    window.once('closed', resolve)
    setTimeout(resolve, PATIENCE_MS).unref()
  })

export async function handleSignedIn(userInfo: SessionIdentity) {
  if (state.loginSuccessFlowActive) return console.warn(`⚠️ 登录成功流程进行中，忽略重复的 ${signedIn.name}`)
  state.loginSuccessFlowActive = true
  state.appUserSessionActive = true
  try {
    // The database first: the main window's pages ask it at once.
    await switchUserDatabase(userInfo)
    destroyMessageWindow()
    clearTrayMessages()
    const login = loginWindow()
    destroyMainWindowIfExists()
    const main = createWindow('main')
    // Without this there would be nothing of the client on the screen for a moment.
    if (login) await hasSomethingToShow(main)
    // Whose session has ended in the meantime signs in there again.
    if (!main.isDestroyed()) login?.destroy()
    rebuildTrayContextMenu()
  } finally {
    state.loginSuccessFlowActive = false
  }
}

type SwitchedIdentity = SessionIdentity & { pendingTrayJump?: Record<string, unknown> }

export async function handleCompanySwitched({ pendingTrayJump: jump, ...userInfo }: SwitchedIdentity) {
  closeAllChildWindows()
  destroyMessageWindow()
  await switchUserDatabase(userInfo)
  if (jump) appendSessionDebugLog('switch-database-pending-jump', { jump })

  const main = mainWindow()
  if (!main) return
  // A full reload, so that the shell starts afresh for the new company.
  await main.webContents.executeJavaScript(scriptOf(prepareCompanySwitch)).catch(() => {})
  if (main.isDestroyed()) return
  if (jump)
    main.webContents.once('did-finish-load', () =>
      setTimeout(() => {
        pushTo(main, pendingJump, jump)
        appendSessionDebugLog('apply-pending-tray-jump-ipc', { jump })
      }, JUMP_DELAY_MS),
    )
  main.webContents.reload()
}

interface SignOut {
  reason?: string
  detail?: unknown
  stack?: unknown
}

export async function handleSignedOut({ reason, detail = null, stack = null }: SignOut, senderId: number) {
  appendSessionDebugLog('logout', { reason: reason || 'unknown', detail, stack, senderId })
  state.appUserSessionActive = false
  destroyMessageWindow()
  clearTrayMessages()
  pushTo(mainWindow(), sessionEnded)
  // Several pages may report the end of one session; one sign-in window is enough.
  const login = loginWindow()
  if (login) reveal(login)
  else createLoginWindow()
  destroyMainWindowIfExists()
  // The next person must neither see what they show nor act in them.
  closeAllChildWindows()
  try {
    ;(await database()).closeDatabase()
  } catch (error) {
    console.error('❌ 关闭数据库连接失败:', error)
  }
  rebuildTrayContextMenu()
}

export function serveSession() {
  on(signedIn, handleSignedIn)
  on(companySwitched, handleCompanySwitched)
  on(signedOut, (payload, sender) => handleSignedOut(payload, sender.id))
}
