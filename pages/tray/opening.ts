/*
 * Opens what a tray record tells of: directly if it names no company or the current one, otherwise
 * by changing the company first and handing the jump along. The host hears that the entry was
 * clicked only once the jump or the change has been started, so a refused or failed change doesn't
 * report it.
 */
import { mayLoseEdits, trayEntryClicked, type TrayMessage } from '@bridge'
import { SwitchCompany } from '@/core/api/account.ts'
import { sessionDebugLog } from '@/core/diagnostics.ts'
import { ask, tell } from '@/core/host.ts'
import type { ServiceReply } from '@/core/http.ts'
import { toast } from '@/core/message.ts'
import { currentCompany, currentStaff } from '@/core/session.ts'
import { enterCompany, markSwitch } from '@/core/sign-in.ts'
import { jumpToModule } from '@/core/windows.ts'
import { jumpOf } from './jump.ts'

/**
 * Shared by all calls: one change of company at a time, while records of the current company still
 * open.
 */
let switching = false
/** Leads to what a record of the tray tells of, in its company. */
export async function openRecord(record: TrayMessage) {
  try {
    if (isElsewhere(record)) await openElsewhere(record)
    else openHere(record)
  } catch (error) {
    sessionDebugLog('tray-message-click-error', { message: String(error) })
    toast.error('打开消息失败，请重试')
  }
}
const companyId = () => String(currentCompany()?.customer_id ?? currentStaff()?.customer_id ?? '')
/** It is of another company than the one that the person works in at the moment. */
const isElsewhere = ({ customer_id }: TrayMessage) =>
  Boolean(customer_id) && String(customer_id) !== companyId()
const done = ({ new_M_id }: TrayMessage) => tell(trayEntryClicked, new_M_id ?? '')

function openHere(record: TrayMessage) {
  const { moduleName, params } = jumpOf(record)
  jumpToModule(moduleName, params)
  done(record)
}

/** The main window changes to the record's company first, and jumps when it has started there. */
async function openElsewhere(record: TrayMessage) {
  if (switching) {
    const { customer_id, new_M_id } = record
    sessionDebugLog('tray-switch-company-busy', { customer_id, new_M_id })
    return toast.warning('正在切换企业，请稍候')
  }
  // Set before the first `await`, so a second click can't start another change while the person is
  // being asked about unsaved edits.
  switching = true
  try {
    if (await ask(mayLoseEdits)) await enterFor(record)
  } finally {
    switching = false
  }
}

async function enterFor(record: TrayMessage) {
  const about = { customer_id: record.customer_id, new_M_id: record.new_M_id }
  sessionDebugLog('tray-switch-company-start', about)
  // A rejection becomes the reply, so its `code` and `msg` pass through the same branches.
  const reply = await SwitchCompany({ customer_id: record.customer_id!, request_id: markSwitch() }).catch(
    (error: ServiceReply<never>) => error,
  )
  if (reply.code === 200) {
    const { params } = jumpOf(record)
    sessionDebugLog('tray-switch-company-pending', { ...about, jump: params })
    enterCompany(reply.data, params)
    return done(record)
  }
  // Taken to mean that the company is already the current one, so the record opens without a
  // change.
  if (reply.code === 422 || reply.msg?.includes('当前企业')) {
    sessionDebugLog('tray-switch-company-already', about)
    return openHere(record)
  }
  sessionDebugLog('tray-switch-company-failed', { ...about, code: reply.code, msg: reply.msg })
  toast.error(reply.msg || '切换企业失败，请重试')
}
