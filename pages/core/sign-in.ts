import { companySwitched, signedIn, type SessionIdentity } from '@bridge'
import type { SessionReply } from './api/account.ts'
import type { SignInReply, StaffRecord } from './api/records.ts'
import { tell } from './host.ts'
import { alert } from './message.ts'
import { keepSession, resetKickState } from './session.ts'
import { secureStorage } from './storage.ts'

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

/** Lets the host open the main window for the person and close the sign-in window. */
export const enter = (staff: StaffRecord | null) => tell(signedIn, identityOf(staff))

/** Keeps the session of another company and lets the host reload the main window, which begins with the jump. */
export function enterCompany(session: SessionReply, pendingTrayJump?: Record<string, unknown>) {
  const { 'X-Token': token, staff, customer } = session
  keepSession({ token, staff, customer })
  if (pendingTrayJump) secureStorage.set('pendingTrayJump', pendingTrayJump, { encrypt: true })
  tell(companySwitched, { ...identityOf(staff), pendingTrayJump })
}

/** What is open belongs to the company before. Stays until the person has read it, and saved what he wants to keep. */
export const tellOfSwitch = () =>
  alert('企业已在其他设备切换？', { title: '系统通知', ok: '确认操作', type: 'warning', mustAnswer: true })

/** Marks a switch of company as this client's own, so that the news of it isn't taken for another device's. */
export function markSwitch() {
  const digits = String(Math.floor(Math.random() * 1e8)).padStart(8, '0')
  const request_id = `velq_x_${digits}${Date.now()}`
  secureStorage.set('velq_x_id', request_id, { encrypt: true })
  return request_id
}
