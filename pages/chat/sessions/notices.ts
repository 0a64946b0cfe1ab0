import { toMilliseconds } from '@/core/time-label.ts'
import type { ChatSession } from '../types.ts'

/** What `message_notice` tells in its `notice_data`. */
export interface NoticePush {
  notice_type?: number
  customer_id?: number
  /** The notification session. */
  chat_id?: number
  notice_id?: number
  title?: string
  des?: string
  content?: string
  time?: string | number
  /** 1: an approval was withdrawn, which is no news. */
  approval_audit_revoke?: number
}

/** The session after a new notice. */
export function withNotice(session: ChatSession, push: NoticePush): ChatSession {
  if (Number(push.approval_audit_revoke) === 1) return session
  const ms = toMilliseconds(push.time)
  return {
    ...session,
    des: push.des || push.content || push.title || session.des,
    last_notice_msg: push.title || session.last_notice_msg,
    time: ms === undefined ? session.time : Math.floor(ms / 1000),
    notices: session.notices + 1,
    counted_to: Number(push.notice_id) || session.counted_to,
  }
}
