import { clearTrayKinds, flashAll, type Id, TrayKind, trayRecord } from '@bridge'
import { resolveCompanyName } from '@/core/companies.ts'
import { hasHost, tell } from '@/core/host.ts'
import { type ChatSession, isBeingRead, lastLine } from '@/chat/open.ts'
import { currentCompany, currentStaff, sessionToken } from '@/core/session.ts'
import { getAppSetting, SETTINGS_KEYS } from '@/core/settings.ts'
import { isForClient, NoticeType, type SocketEvent } from '@/core/socket-event.ts'
import { asListed } from './chats.ts'
import { completeTrayMessage, formatNoticeTitle, groupOf, normalizeTrayMessage } from './records.ts'

/** Which pushes reach the tray, and which of them make it flash. */

type Record_ = Record<string, unknown>

/** The switch that a notice of this type follows; the others are always on. */
const noticeSwitches: Partial<Record<number, string>> = {
  [NoticeType.systemUpdate]: SETTINGS_KEYS.FUNCTION_UPDATE,
  [NoticeType.approval]: SETTINGS_KEYS.APPROVAL_ASSISTANT,
  [NoticeType.paySlip]: SETTINGS_KEYS.NEW_MESSAGE_NOTIFICATION,
  [NoticeType.attendanceException]: SETTINGS_KEYS.FORGET_CLOCK_IN,
  [NoticeType.certificate]: SETTINGS_KEYS.PROOF_RECEIPT,
  [NoticeType.companyNotice]: SETTINGS_KEYS.NEW_MESSAGE_NOTIFICATION,
  [NoticeType.institution]: SETTINGS_KEYS.NEW_MESSAGE_NOTIFICATION,
  [NoticeType.archive]: SETTINGS_KEYS.ARCHIVE_MAINTENANCE,
  [NoticeType.smartForm]: SETTINGS_KEYS.SMART_FORM,
}

const SWITCH_KEPT_FOR = 3000
const switches = new Map<string, { on: boolean; until: number }>()
/** A burst of pushes reads each switch once. */
function isOn(key: string | undefined, missing = true) {
  if (!key) return true
  const known = switches.get(key)
  if (known && known.until > performance.now()) return known.on
  const on = Boolean(getAppSetting<boolean>(key, missing))
  switches.set(key, { on, until: performance.now() + SWITCH_KEPT_FOR })
  return on
}

interface Alert {
  source: Record_
  kind: number
  /** It may draw attention; otherwise it is only listed. */
  flash: boolean
  /** The person sees it by himself, so nobody tells him. */
  seen?: boolean
}

/** What a push says to the tray; `me` is the account of the connection. */
const alerts: Record<string, (event: SocketEvent, me: Id) => Alert | undefined | Promise<Alert | undefined>> =
  {
    async chat_msg({ msg = {} }, me) {
      // Nobody has to read what a grey line says.
      if (String(msg.uid) === String(me) || Number(msg.type) === 0) return
      return {
        source: { ...msg, ...(await groupOf(msg)) },
        kind: TrayKind.chat,
        flash: Number(msg.chat_notice_status) === 1 && isOn(SETTINGS_KEYS.CHAT_NOTIFICATION),
        seen: isBeingRead(msg.group_id as Id),
      }
    },
    async message_notice({ notice_data: notice = {} }) {
      if (isForClient(notice)) return
      const company = await resolveCompanyName(notice.customer_id as Id)
      if (!company) return
      const title = notice.title as string | undefined
      return {
        source: { ...notice, title: formatNoticeTitle(title, company), notice_base_title: title || '通知' },
        kind: TrayKind.notice,
        flash: isOn(noticeSwitches[Number(notice.notice_type)]),
      }
    },
    add_friend_apply: ({ apply_info = {} }) => ({
      source: apply_info,
      kind: TrayKind.friendRequest,
      flash: true,
    }),
    add_group_chat: ({ chat_info = {} }, me) =>
      String(chat_info.add_uid) === String(me)
        ? undefined
        : { source: { ...chat_info, name: '新的群申请' }, kind: TrayKind.addedToGroup, flash: true },
    chat_group_apply: ({ apply_info }) => ({
      source: { name: '新的入群申请', des: apply_info?.des },
      kind: TrayKind.groupRequest,
      flash: true,
    }),
  }

/** Hands a push to the tray if it concerns it. Never throws. */
export async function alertTray(event: SocketEvent, me: Id = currentStaff()?.staff_account_id ?? '') {
  const read = alerts[event.action ?? '']
  if (read) await tellTray(event.action, () => read(event, me))
}

/** The same for sessions in which something has come while no push could be heard. */
export async function alertMissed(sessions: readonly ChatSession[]) {
  for (const { id, type, notices, des, notice_status, ...session } of sessions)
    if (type === 0) await alertTray({ action: 'message_notice', notice_data: noticeOf(session, notices) })
    else
      await tellTray('missed', () => ({
        source: {
          ...session,
          chat_id: id,
          content: notices > 1 ? `${notices}条新消息` : lastLine({ ...session, des }),
        },
        kind: TrayKind.chat,
        flash: Number(notice_status) === 1 && isOn(SETTINGS_KEYS.CHAT_NOTIFICATION),
      }))
}
const noticeOf = ({ notice_type, customer_id, name }: Partial<ChatSession>, tray_notice_count: number) => ({
  notice_type,
  customer_id: customer_id ?? currentCompany()?.customer_id,
  title: name,
  tray_notice_count,
})

async function tellTray(
  what: string | undefined,
  read: () => Alert | undefined | Promise<Alert | undefined>,
) {
  if (!hasHost() || !sessionToken()) return
  try {
    const alert = await read()
    if (!alert) return
    const { source, kind, flash, seen } = alert
    const messages = asListed(await completeTrayMessage(normalizeTrayMessage(source, kind)))
    if (!messages) return
    tell(trayRecord, {
      messages: { ...messages, flashes: flash },
      toast: flash && !seen && isOn(SETTINGS_KEYS.DESKTOP_TOAST, false),
    })
    if (flash) tell(flashAll)
  } catch (error) {
    console.error('托盘提醒失败:', what, error)
  }
}

/** The person has decided on all requests of these kinds, here or elsewhere: the tray stops asking for it. */
export function requestsDecided(...kinds: TrayKind[]) {
  if (hasHost() && kinds.length) tell(clearTrayKinds, kinds)
}
