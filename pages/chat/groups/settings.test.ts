// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest'
import { websocketManager } from '@/core/socket.ts'
import { openDialog } from '@/kit/dialogs/dialog.ts'
import { confirm, prompt, toast } from '@/core/message.ts'
import * as api from '../api.ts'
import type { GroupSetting } from '../api.ts'
import type { ChatSession } from '../types.ts'
import { useGroup } from './settings.ts'

// Without a factory every exported function becomes a mock that returns undefined until a test
// gives it an answer.
vi.mock('../api.ts')
vi.mock('@/kit/dialogs/dialog.ts')
vi.mock('@/core/message.ts')
/**
 * `vi.mock` is moved above the imports, so the list its factory refers to is created up there as
 * well.
 */
const dropped = vi.hoisted(() => [] as unknown[])
vi.mock('../sessions/list.ts', () => ({
  dropSession: (session: ChatSession) => dropped.push(session.group_id),
}))
// `me` is 1, which decides below whose nickname counts as one's own.
vi.mock('../store/store.ts', () => ({ useChat: () => ({ me: 1, reload: async () => {} }) }))

const done = { code: 200, msg: '', data: null }
const info = { id: 7, group_id: 7, name: '周末爬山', join_method: 1, group_name_edit: 1 } as GroupSetting
/**
 * The settings are spread into a new object each time, so what one group changes doesn't reach
 * `info`. The session's id 31 differs from the group's 7: pushes are matched by the first, calls
 * are made with the second.
 */
function group(more: Partial<GroupSetting> = {}) {
  const session = { id: 31, group_id: 7, type: 2 } as ChatSession
  return useGroup(session, { ...info, ...more }, () => {})
}
beforeEach(() => {
  dropped.length = 0
  vi.mocked(confirm).mockResolvedValue(true)
  // A reload brings `join_method` 2 where the group starts with 1, so the value tells whether a
  // reload took place. There is no `join_state`; `Number(undefined)` is NaN, which isn't below
  // `INSIDE`, so the group counts as still joined.
  vi.mocked(api.getGroupSetting).mockResolvedValue({ ...done, data: { ...info, join_method: 2 } })
})

it('does what was asked to the group for which it was asked', async () => {
  vi.mocked(openDialog).mockResolvedValue([{ uid: 2 }, { uid: 3 }])
  for (const call of [api.dissolve, api.quit, api.deleteGroupMember] as const)
    vi.mocked(call).mockResolvedValue(done)
  await group().openRemoveMembersWindow()
  expect(api.deleteGroupMember).toHaveBeenCalledWith({ group_id: 7, uids: '2,3' })
  await group().confirmQuitGroup()
  expect(api.quit).toHaveBeenCalledWith({ group_id: 7 })
  await group().confirmDissolveGroup()
  expect(api.dissolve).toHaveBeenCalledWith({ group_id: 7 })
  // One entry from quitting and one from dissolving; removing members leaves the chat in the list.
  expect(dropped).toEqual([7, 7])
})

it('shows what was changed elsewhere, in this group alone', () => {
  // `member_setting` has to be there, because a pushed nickname is ignored without it.
  const mine = group({ member_setting: { group_nickname: '', not_disturb_state: 0, chat_top_state: 0 } })
  const push = (group_setting: object) =>
    websocketManager.state.messageListeners.forEach((hear) =>
      hear({ action: 'group_setting', group_setting }),
    )
  // The id comes as text here and as a number below; `sameId` has to match both with 31.
  push({ type: 'edit_group_name', chat_id: '31', group_name: '周六爬山' })
  push({ type: 'edit_group_name', chat_id: 32, group_name: '别的群' })
  push({ type: 'edit_group_nickname', chat_id: 31, uid: 1, nickname: '队长' })
  push({ type: 'edit_group_nickname', chat_id: 31, uid: 2, nickname: '队员' })
  expect(mine.settings).toMatchObject({ name: '周六爬山', member_setting: { group_nickname: '队长' } })
})

it('leaves a switch and the list as they were when the service refuses', async () => {
  const refused = { code: 422, msg: '', data: null }
  vi.mocked(api.setGroupJoinMethod).mockResolvedValue(refused)
  const mine = group()
  await mine.applyJoinMethod(2)
  // Still 1 although a reload would have brought 2, so the follow-up didn't run after the refusal.
  expect(mine.settings.join_method).toBe(1)
  expect(toast.error).toHaveBeenLastCalledWith('设置失败')
  // With a `msg` the service's own words are shown; the empty one above fell back to the action's
  // `failed` text.
  vi.mocked(api.quit).mockResolvedValue({ ...refused, msg: '群主请先转让群聊，再退出' })
  await mine.confirmQuitGroup()
  expect(toast.error).toHaveBeenLastCalledWith('群主请先转让群聊，再退出')
  expect(dropped).toEqual([])

  vi.mocked(api.setGroupJoinMethod).mockResolvedValue(done)
  const other = group()
  await other.applyJoinMethod(2)
  // This 2 comes from the reloaded settings, not from the argument.
  expect(other.settings.join_method).toBe(2)
})

it('takes no name that could be read as a mention', async () => {
  vi.mocked(prompt).mockResolvedValue(null)
  const mine = group()
  await mine.renameGroup()
  await mine.editMyGroupNickname()
  // Relies on the order of the two calls above: the first prompt is for the group's name, the
  // second for the nickname.
  const [name, nickname] = vi.mocked(prompt).mock.calls.map(([, options]) => options!.check!)
  // `check` returns true or the text of the complaint, which is truthy too, hence the strict
  // comparison.
  const accepted = (check: typeof name) =>
    ['周末 爬山', '爬山', '', '@爬山', '所有人'].filter((text) => check!(text) === true)
  // Only the space sets them apart: "周末 爬山" will do as a group's name but not as a nickname.
  expect([accepted(name), accepted(nickname)]).toEqual([['周末 爬山', '爬山'], ['爬山']])

  await group({ group_name_edit: 0 }).renameGroup()
  expect(toast.error).toHaveBeenLastCalledWith('仅限群主才能修改')
  // Still the two prompts from before: without the right to rename, the method returns before it
  // asks.
  expect(prompt).toHaveBeenCalledTimes(2)
})
