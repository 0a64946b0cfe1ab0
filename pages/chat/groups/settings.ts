import type { Id } from '@bridge'
import { onScopeDispose, reactive } from 'vue'
import { type SocketEvent, websocketManager } from '@/core/socket.ts'
import { useAction } from '@/kit/action.ts'
import { openDialog } from '@/kit/dialogs/dialog.ts'
import { prompt, toast } from '@/core/message.ts'
import { showOver } from '@/kit/dialogs/overlay.ts'
import {
  dissolve,
  getGroupSetting,
  type GroupSetting,
  quit,
  setGroupJoinMethod,
  setGroupName,
  setGroupNameEditMethod,
  setGroupNickName,
} from '../api.ts'
import { isTip } from '../message/rules.ts'
import { type ChatSession, sameId, SessionType } from '../types.ts'
import { dropSession } from '../sessions/list.ts'
import { useChat } from '../store/store.ts'
import { useMembership } from './membership.ts'

const isGroup = (session: ChatSession) => Number(session.type) === SessionType.group

/** A group's settings, or what there is to know and set about a person. */
export const openChatSettings = useAction(
  async (session: ChatSession) =>
    isGroup(session)
      ? getGroupSetting({ group_id: session.group_id })
      : { code: 200, msg: '', data: undefined },
  { then: (settings, session) => void showOver(() => import('./ChatSettings.vue'), { session, settings }) },
).run

/** The `join_state` of a member. */
const INSIDE = 2

/**
 * All that can be done to a group. It belongs to the group for which it was made: whatever is open when an
 * answer comes, nothing else changes. `left` runs when the person is no longer in it.
 */
export function useGroup(session: ChatSession, initial: GroupSetting, left: () => unknown) {
  const chat = useChat()
  const { group_id } = session
  const group = reactive({ settings: initial })

  /** What others change, and the person himself elsewhere, shows at once. */
  function hear({ action, msg, group_setting }: SocketEvent) {
    // Who comes, goes or owns the group is told in a line of the chat.
    if (action === 'chat_msg' && isTip({ type: Number(msg?.type) }) && sameId(msg?.group_id as Id, group_id))
      return void reloadGroupSettings()
    const { chat_id, type, group_name, uid, nickname } = (group_setting ?? {}) as Record<string, Id>
    if (action !== 'group_setting' || !sameId(chat_id, session.id)) return
    const own = group.settings.member_setting
    if (type === 'edit_group_name') group.settings.name = String(group_name)
    else if (own && sameId(uid, chat.me)) own.group_nickname = String(nickname)
  }
  const { messageListeners } = websocketManager.state
  messageListeners.add(hear)
  onScopeDispose(() => messageListeners.delete(hear), true)

  async function reloadGroupSettings() {
    const { code, data } = await getGroupSetting({ group_id })
    if (code !== 200 || Number(data.join_state) < INSIDE) return left()
    group.settings = data
  }
  async function reloadGroup() {
    await reloadGroupSettings()
    // The open chat names its members, too.
    void chat.reload()
  }
  const change = { ok: '设置成功', failed: '设置失败', then: reloadGroup }
  const gone = () => {
    dropSession(session)
    left()
  }

  const rename = useAction(setGroupName, change)
  async function renameGroup() {
    if (Number(group.settings.group_name_edit) !== 1) return toast.error('仅限群主才能修改')
    await prompt('请输入新的群名', {
      title: '修改群名',
      ok: '提交修改',
      value: group.settings.name,
      check: (name) =>
        (name.trim() !== '' && !/所有人|@/.test(name)) || '请输入新的群名，不能包含“所有人”或“@”',
      send: (name) => rename.run({ group_id, name }),
    })
  }

  const nickname = useAction(setGroupNickName, change)
  const editMyGroupNickname = () =>
    prompt('请输入新的昵称', {
      title: '我在本群的昵称',
      ok: '提交修改',
      value: group.settings.member_setting?.group_nickname,
      check: (name) =>
        (name !== '' && !/所有人|@|\s/.test(name)) || '请输入新的昵称，不能包含“所有人”、“@”或空格',
      send: (name) => nickname.run({ group_id, nickname: name }),
    })

  const joinMethod = useAction(setGroupJoinMethod, change)
  const nameEditMethod = useAction(setGroupNameEditMethod, change)

  const dissolving = useAction(() => dissolve({ group_id }), {
    ask: { text: '你确定要解散该群聊吗？', title: '温馨提示', ok: '确认群聊', danger: true },
    ok: '解散成功',
    failed: '解散失败',
    then: gone,
  })
  const quitting = useAction(() => quit({ group_id }), {
    ask: { text: '你确定要退出群聊？', title: '温馨提示', ok: '确认退出', danger: true },
    ok: '成功退出群聊',
    failed: '删除失败',
    then: gone,
  })

  return Object.assign(group, useMembership(group, reloadGroup), {
    renameGroup,
    editMyGroupNickname,
    joinMethod,
    applyJoinMethod: (method: 1 | 2) => joinMethod.run({ group_id, method }),
    nameEditMethod,
    applyNameEditMethod: (method: 1 | 2) => nameEditMethod.run({ group_id, method }),
    confirmDissolveGroup: () => dissolving.run(),
    confirmQuitGroup: () => quitting.run(),
  })
}
export type ManagedGroup = ReturnType<typeof useGroup>

/** Company and department groups follow the staff: nobody shares or leaves them. */
export const isFreeGroup = ({ group_type }: Pick<ChatSession, 'group_type'>) =>
  ![1, 2].includes(Number(group_type))
/** True when the group was shared there. */
export const openQrCard = (props: { group_id: GroupSetting['id'] } | { uid: ChatSession['uid'] }) =>
  openDialog<true>('QrCode', { winId: 'qrCode', title: '', props })
