/*
 * Starts the host process: one instance takes the lock and waits for the runtime, and a further
 * one exits. The start fills the shared state first, then opens the sign-in window, registers what
 * pages may ask for, and sets up updates and tray. The database joins later, without holding up
 * the rest. Afterwards a second start or an activation brings a window back.
 */
import { join } from 'node:path'
import { connectionTest, connectionTestReply, buildId, secondInstance } from '../bridge/index.ts'
import { app, ipcMain } from '../desktop/index.ts'
import { checkInstallFingerprint } from './diagnostics/fingerprint.ts'
import { serveDiagnosticLog } from './diagnostics/log.ts'
import { serveEdits } from './edits.ts'
import { readBuildInfo } from './environment.ts'
import { serveLocalFiles } from './files/local-scheme.ts'
import { serveFiles } from './files/serve.ts'
import { handle, on, pushTo } from './messages.ts'
import { serveQuitting } from './quit.ts'
import { serveSession } from './session.ts'
import { serveSettings } from './settings.ts'
import { state } from './state.ts'
import { serveScreenshots } from './system/screenshot.ts'
import { serveSettingsPage } from './system/settings-requests.ts'
import { destroyTray } from './tray/icon.ts'
import { createTray, serveTray } from './tray/tray.ts'
import { UpdateOrchestrator } from './update/index.ts'
import { serveChildWindows } from './windows/children.ts'
import { serveWindowControl } from './windows/control.ts'
import { reviveCrashedPages } from './windows/crashes.ts'
import { createLoginWindow, reopenWindow } from './windows/factory.ts'
import { serveJumps } from './windows/jumps.ts'
import { mainWindow, primaryWindow, reveal } from './windows/registry.ts'

if (app.requestSingleInstanceLock()) void app.whenReady().then(start)
else app.exit(0)

/** Brings the client up. The sign-in window comes first; its page needs longer than all that follows here. */
function start() {
  // An empty build id counts as missing too, and the default in the state stays.
  state.appBuildId = readBuildInfo().buildId || state.appBuildId
  // Has to be known before the first window is created, because the first page to load acts on it.
  state.needClearStorageOnReinstall = checkInstallFingerprint(
    app.getPath('userData'),
    // Written by an installation, unlike the programs, which every build writes anew.
    join(app.getAppPath(), 'package.json'),
  )
  serveLocalFiles()
  reviveCrashedPages()
  createLoginWindow()

  // These run in the same turn as the window's creation, so no message from its page can be
  // handled before they are all registered.
  serveQuitting()
  serveEdits()
  serveSession()
  serveSettings()
  serveDiagnosticLog()
  serveWindowControl()
  serveChildWindows()
  serveJumps()
  serveTray()
  serveFiles()
  serveSettingsPage()
  serveScreenshots()
  handle(buildId, () => state.appBuildId)
  on(connectionTest, (originalMessage, sender) =>
    pushTo(sender, connectionTestReply, { status: 'success', timestamp: Date.now(), originalMessage }),
  )
  const updates = new UpdateOrchestrator()
  updates.getFullUpdater().setBeforeInstall(destroyTray, createTray)
  updates.init()
  createTray()
  // Not awaited: its handlers are registered only once the module has loaded.
  void serveDatabase()

  app.on('second-instance', handleSecondStart)
  app.on('activate', () => primaryWindow() ?? reopenWindow(state.appUserSessionActive ? 'main' : 'login'))
}

/**
 * The import lies inside the try, so a database module that can't be loaded costs a warning and
 * not the start.
 */
async function serveDatabase() {
  try {
    const { registerIpcHandlers } = await import('./database/index.ts')
    registerIpcHandlers(ipcMain)
  } catch (error) {
    console.warn('SQLite 数据库系统初始化失败:', error)
  }
}

function handleSecondStart() {
  const window = primaryWindow()
  if (window) reveal(window)
  else createLoginWindow()
  // Goes to the main window, even where another window was revealed.
  pushTo(mainWindow(), secondInstance)
}
