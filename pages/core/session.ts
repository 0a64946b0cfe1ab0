import { clearTray, signedOut, stopFlash } from '@bridge'
import { alert } from './message.ts'
import type { SessionReply } from './api/account.ts'
import type { Company, StaffRecord } from './api/records.ts'
import { sessionDebugLog } from './diagnostics.ts'
import { hasHost, tell } from './host.ts'
import { secureStorage } from './storage.ts'
import { endChildWindows, resizeMainWindow } from './window-control.ts'

export { sessionDebugLog }

declare global {
  interface Window {
    /** True from the kick until the sign-out has run: nothing connects or loads meanwhile. */
    __sessionKicked?: boolean
    __websocketManager?: { readonly isConnected?: boolean; closeWebSocket(): void }
  }
}

const read = <T>(key: string) => secureStorage.get<T>(key, { decrypt: true })

/** The signed-in person, or nothing. */
export const currentStaff = () => read<StaffRecord>('staff')
export const currentCompany = () => read<Company>('customer')
export const sessionToken = () => read<string>('token')

export interface SessionKeys {
  token: string
  staff: StaffRecord
  customer: Company
  is_attendance_group: number
}
/** Stores what is given of a session and leaves the rest as it was. */
export function keepSession(keys: Partial<SessionKeys>) {
  for (const [key, value] of Object.entries(keys))
    if (value !== undefined) secureStorage.set(key, value, { encrypt: true })
}
/** As the service opens it; after a switch on another device, perhaps with the token alone. */
export type OpenedSession = Pick<SessionReply, 'X-Token'> & Partial<SessionReply>
/** What is kept of it. Where it doesn't say whether the person attends, that isn't taken from the company before. */
export const sessionOf = ({
  'X-Token': token,
  staff,
  customer,
  is_attendance_group = 0,
}: OpenedSession): Partial<SessionKeys> => ({ token, staff, customer, is_attendance_group })
export function forgetSession() {
  for (const key of ['token', 'staff', 'customer']) secureStorage.remove(key)
}

let kickDialogOpen = false
export const isSessionKicked = () => globalThis.window?.__sessionKicked === true

/** A new session may be kicked again. */
export function resetKickState() {
  kickDialogOpen = false
  window.__sessionKicked = false
}

/** The account signed in elsewhere. */
export const handleKickedOut = (reason = 'other-device-login', detail?: unknown) =>
  signOutAfter('您的账号已在其他设备登录？', reason, detail)
/** He works in no company any more. Whoever signs in then is asked which one he wants to join. */
export const handleLeft = () => signOutAfter('您已不在任何企业中，请重新登录后加入企业', 'left-company')

/** The account was cancelled, perhaps on the phone. */
export const handleCancelled = () => signOutAfter('您的账号已注销', 'account-cancelled')

/** The service doesn't know the session any more, and may say why. */
export const handleExpired = (why: string) => signOutAfter(why || '登录已失效，请重新登录', 'session-expired')

/** Says why, once, and signs this client out. */
async function signOutAfter(why: string, reason: string, detail?: unknown) {
  if (kickDialogOpen) return
  kickDialogOpen = true
  window.__sessionKicked = true
  const ended = sessionToken()
  try {
    window.__websocketManager?.closeWebSocket()
  } catch (error) {
    console.warn('踢下线时关闭 WebSocket 失败:', error)
  }
  // Who has cancelled his account here reads the end of it where he did so.
  if (reason !== 'account-cancelled') endChildWindows()
  try {
    await alert(why, {
      title: '系统通知',
      ok: '重新登录',
      type: 'warning',
      mustAnswer: true,
    })
  } finally {
    // Another window may have been answered first, and somebody may have signed in since.
    if (sessionToken() === ended) performLogout(reason, detail)
    else resetKickState()
  }
}

/** Signs out: ends the connection, clears the tray and the session, and lets the host change the windows. */
export function performLogout(reason = 'unknown', detail: unknown = null) {
  const stack = new Error(`logout:${reason}`).stack
  const record = { reason, detail, stack }
  sessionDebugLog('renderer-logout-start', record)
  resizeMainWindow(1024)
  window.__websocketManager?.closeWebSocket()
  if (hasHost()) {
    tell(clearTray)
    tell(stopFlash)
  }
  forgetSession()
  if (hasHost()) tell(signedOut, record)
  secureStorage.clear()
  window.__sessionKicked = false
}
