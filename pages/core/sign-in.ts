import { companySwitched, signedIn, type SessionIdentity } from '@bridge'
import { GetMyCompany, GetMyinfo, type SessionReply } from './api/account.ts'
import type { SignInReply, StaffRecord } from './api/records.ts'
import { hasHost, tell } from './host.ts'
import { hasLeft, sessionIn, switchInWords } from './http.ts'
import { alert } from './message.ts'
import { currentStaff, keepSession, resetKickState, sessionOf, sessionToken } from './session.ts'
import { secureStorage } from './storage.ts'
import { endChildWindows } from './window-control.ts'

/** The person as the host knows him; an empty record when he is in no company. */
export const identityOf = (staff: StaffRecord | null | undefined): SessionIdentity =>
  staff?.staff_id
    ? {
        staff_id: staff.staff_id,
        staff_name: staff.real_name,
        customer_id: staff.customer_id,
        staff_account_id: staff.staff_account_id,
      }
    : {}

/** Keeps the session that the service opened. */
export function keepSignIn({ 'X-Token': token, Myinfo }: SignInReply) {
  const { staff, customer, is_attendance_group } = Myinfo
  resetKickState()
  keepSession({ token, staff, customer, is_attendance_group })
}

/** The person as the service has him now: on another device he may have changed his number since. */
export async function renewedStaff(): Promise<StaffRecord | null> {
  const { code, data } = await GetMyinfo()
  const before = currentStaff()
  if (code !== 200) return before
  const staff = { ...before, ...data.staff }
  keepSession({ ...data, staff })
  if (JSON.stringify(staff) !== JSON.stringify(before)) window.dispatchEvent(new Event('staff-updated'))
  return staff
}

/** Lets the host open the main window for the person and close the sign-in window. */
export const enter = (staff: StaffRecord | null) => tell(signedIn, identityOf(staff))

/** Keeps the session of another company and lets the host reload the main window, which begins with the jump. */
export function enterCompany(session: SessionReply, pendingTrayJump?: Record<string, unknown>) {
  keepSession(sessionOf(session))
  if (pendingTrayJump) secureStorage.set('pendingTrayJump', pendingTrayJump, { encrypt: true })
  tell(companySwitched, { ...identityOf(session.staff), pendingTrayJump })
}

let following = false
/**
 * Another device has switched the company. What is open belongs to the one before, so this window stays in it until the
 * person has read that. If he is back there by then, or the service can't be asked, nothing changes: the next call tells.
 */
export async function followSwitch() {
  if (following) return
  following = true
  const token = sessionToken()
  const words = { title: '系统通知', ok: '确认操作', mustAnswer: true }
  const why: unknown = await GetMyCompany().catch((reason: unknown) => reason)
  // Whoever has only switched may finish what he has open, and is told there.
  if (hasLeft(why)) endChildWindows()
  await alert(switchInWords(why), { ...words, type: 'warning' })
  // Where another window was answered first, the host starts this one anew.
  const asked = sessionToken() === token ? GetMyCompany() : undefined
  const session = await asked?.then(() => undefined, sessionIn)
  if (!session?.staff) return void (following = false)
  keepSession(session)
  if (hasHost()) tell(companySwitched, identityOf(session.staff))
  else location.reload()
}

const OWN_SWITCH_MS = 1000
/** The service no longer takes the session of this company. Where a window of this client has switched, the next one is on the way. */
export function followRefusal() {
  const token = sessionToken()
  setTimeout(() => sessionToken() === token && followSwitch(), OWN_SWITCH_MS)
}

/** Marks a switch of company as this client's own, so that the news of it isn't taken for another device's. */
export function markSwitch() {
  const digits = String(Math.floor(Math.random() * 1e8)).padStart(8, '0')
  const request_id = `velq_x_${digits}${Date.now()}`
  secureStorage.set('velq_x_id', request_id, { encrypt: true })
  return request_id
}
