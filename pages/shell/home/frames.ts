import { ClientNotice, type SocketEvent } from '@/core/socket-event.ts'

/** What the main window knows of itself when a push arrives. */
export interface Self {
  /** The mark of the last switch of company that started here. */
  switchId?: string | null
  /** The service's id of this client's connection. */
  clientId?: string | null
}
export type Meaning = 'nothing' | 'badges' | 'switched-elsewhere' | 'signed-in-elsewhere' | 'left'

const same = (a: unknown, b: unknown) => String(a ?? '') === String(b ?? '')

/** What a push means for the main window as a whole; modules hear it too. Chat counts its messages by itself. */
export function meaningOf({ action, notice_data }: SocketEvent, self: Self): Meaning {
  if (action !== 'message_notice') return counted.includes(action ?? '') ? 'badges' : 'nothing'
  const { type, customer_id, request_id, request_client_id } = notice_data ?? {}
  // His last company has let him go.
  if (Number(type) === ClientNotice.switched && same(customer_id, 0)) return 'left'
  // Not every device marks its switches.
  if (Number(type) === ClientNotice.switched)
    return request_id && same(request_id, self.switchId) ? 'nothing' : 'switched-elsewhere'
  if (Number(type) === ClientNotice.elsewhere)
    return same(request_client_id, self.clientId) ? 'nothing' : 'signed-in-elsewhere'
  return 'badges'
}

const requests = ['add_friend_apply', 'chat_group_apply', 'chat_apply_deal', 'add_group_chat']
/** An approval that waited here was decided or taken back, perhaps on another device of the same person. */
const DECIDED = 'approval_audit_deal'
const counted = [...requests, DECIDED]
const noticed = ['AddressBook', 'Approval', 'Notice', 'KnowledgeManagement', 'Institution']

/** Whether the module on screen shows something that the push has changed. */
export const refreshesView = (action: string | undefined, route: unknown) =>
  action === 'message_notice'
    ? noticed.includes(String(route))
    : action === DECIDED
      ? route === 'Approval'
      : requests.includes(action ?? '') && route === 'AddressBook'
