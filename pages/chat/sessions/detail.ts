import type { Id } from '@bridge'
import { mit_chat_detail } from '../api.ts'
import { chatState, patchSession } from '../store/state.ts'
import { findChat } from './rules.ts'

const TILES = 9
/** Who is in a conversation, and what the person may do there. */
export async function loadDetail(group: Id) {
  const reply = await mit_chat_detail({ group_id: group }).catch((error) =>
    console.warn('获取会话详情失败:', error),
  )
  const session = findChat(chatState.sessions, { group_id: group })
  if (reply?.code !== 200 || !reply.data || !session) return
  const { current_member_state, des, type, admin_uid, user_list } = reply.data
  patchSession(session, {
    current_member_state,
    desp: des,
    isGroup: type,
    admin_uid,
    user_list,
    // A group's picture is made of its first members, who may have changed.
    ...(session.members?.length && user_list?.length && { members: user_list.slice(0, TILES) }),
  })
}
