/*
 * Turns a session into the entries of its context menu, with the actions prepared once and each
 * call reading the session's state afresh. Only removal asks for confirmation first.
 */
import { useAction } from '@/kit/action.ts'
import type { MenuEntry } from '@/kit/dialogs/menu.ts'
import { askAbout } from '@/kit/people/whom.ts'
import { type ChatSession, isNotice } from '../types.ts'
import { useChat } from '../store/store.ts'

/** What a right-click on a session offers. */
export function useSessionMenu() {
  const chat = useChat()
  const pin = useAction(chat.pin, { ok: '设置成功', failed: '设置失败' })
  const mute = useAction(chat.mute, { ok: '设置成功', failed: '设置失败' })
  const remove = useAction(chat.remove, {
    ask: {
      text: ({ name }) => askAbout('你确定要删除该会话吗？')({ real_name: name }),
      title: '温馨提示',
      ok: '确认删除',
      danger: true,
    },
    ok: '移除成功',
    failed: '删除失败',
  })

  // A notice session yields false in the last two places, so whoever draws the list must skip
  // those. The two flags read in opposite ways: top_status 1 offers to unpin, while notice_status
  // 1 offers to mute, and anything else, even a missing value, offers to unmute.
  return (session: ChatSession): (MenuEntry | false)[] => [
    { text: Number(session.top_status) === 1 ? '取消置顶' : '置顶会话', run: () => pin.run(session) },
    !isNotice(session) && { text: '删除会话', danger: true, run: () => remove.run(session) },
    !isNotice(session) && {
      text: Number(session.notice_status) === 1 ? '免打扰' : '取消免打扰',
      run: () => mute.run(session),
    },
  ]
}
