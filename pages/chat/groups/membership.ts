/*
 * Opens the pickers for inviting, removing and handing over, and sends what was chosen to the
 * service. The calls that write go through `useAction` with `changed` as their follow-up, so the
 * caller can load the group again. The group's id is read once, but its owner is read from
 * `group.settings` at each opening, because a reload replaces that object.
 */
import { currentCompany } from '@/core/session.ts'
import { toast } from '@/core/message.ts'
import { useAction } from '@/kit/action.ts'
import { openDialog } from '@/kit/dialogs/dialog.ts'
import { pickOrganization } from '@/kit/organization/organization.ts'
import { FRIENDS } from '@/kit/organization/tree.ts'
import {
  addGroupMember,
  deleteGroupMember,
  editGroupAdmin,
  getGroupMemberList,
  type GroupSetting,
} from '../api.ts'
import { useChat } from '../store/store.ts'
import type { OfferedMember, MemberPickerProps } from './members.ts'

/** Who is in a group, who comes and goes, and whose it is. `changed` runs after any of it. */
export function useMembership(group: { settings: GroupSetting }, changed: () => Promise<unknown>) {
  const chat = useChat()
  const group_id = group.settings.group_id

  const invite = useAction(addGroupMember, { ok: ({ msg }) => msg || '邀请成功', then: changed })
  async function openInvitePicker() {
    const { admin_uid } = group.settings
    // A failed request is only logged and leaves `members` undefined. The picker then still opens,
    // with nobody disabled.
    const members = await getGroupMemberList({ group_id, keyword: '', admin_uid }).catch((error) =>
      console.warn('获取群成员失败:', error),
    )
    const people = await pickOrganization({
      kind: 'people',
      multiple: true,
      title: '邀请加入',
      friends: true,
      disabled: { accounts: (members?.data?.list ?? []).map(({ uid }) => uid) },
      id: 'yqjr',
    })
    if (!people?.length) return
    // The staff account goes before the plain `uid`, and `join()` makes one string such as "2,3".
    // The same function serves the full list and the one without friends, so both name a person by
    // the same id.
    const accounts = (chosen: typeof people) => chosen.map((one) => one.staff_account_id ?? one.uid).join()
    await invite.run({
      group_id,
      uids: accounts(people),
      customer_uids: accounts(people.filter(({ parent_id }) => Number(parent_id) !== FRIENDS)),
      customer_id: currentCompany()?.customer_id,
    })
  }

  // `params` comes after `...more` and is merged by itself. Otherwise the `params` of a caller,
  // such as `is_show_admin`, would replace the group's id and owner instead of adding to them.
  const pickMembers = (title: string, width: number, more: Partial<MemberPickerProps>) =>
    openDialog<OfferedMember[]>('Person', {
      title,
      winId: 'person',
      size: { width, height: 560, resizable: false },
      props: {
        directory: 'chat',
        api: 'getGroupMemberList',
        ...more,
        params: { group_id, keyword: '', admin_uid: group.settings.admin_uid, ...more.params },
      },
    })
  // `is_show_admin` keeps the owner in the list; `offeredMembers` drops him without it.
  const openAllMembersWindow = () =>
    pickMembers('全部群成员', 430, { isView: true, isMultiSelect: true, params: { is_show_admin: 1 } })

  const remove = useAction(deleteGroupMember, { ok: '移除成功', then: changed })
  async function openRemoveMembersWindow() {
    const members = await pickMembers('移除群成员', 720, { isMultiSelect: true, returnId: 'remove' })
    // A closed picker and an empty choice both end here without a call.
    if (members?.length) await remove.run({ group_id, uids: members.map(({ uid }) => uid).join() })
  }

  // Takes the whole member, not just the id, because the question needs his name.
  const transfer = useAction(({ uid }: OfferedMember) => editGroupAdmin({ group_id, admin_uid: uid }), {
    ask: {
      text: ({ real_name }) => `你确定要将群主转让给${real_name}？`,
      title: '温馨提示',
      ok: '确认转让',
    },
    ok: '转让成功',
    failed: '转让失败',
    then: changed,
  })
  /** True when the group has another owner now. */
  async function openTransferOwnerWindow() {
    // With a single choice, `offeredMembers` puts the disabled person first, here whoever is
    // handing over, unless he is dropped as the owner.
    const members = await pickMembers('移交群主', 720, { disabledIds: [chat.me], returnId: 'transfer' })
    // An empty list means that the picker was confirmed with nobody chosen, which gets a message.
    // No list at all ends quietly; both return false.
    if (members && !members.length) toast.error('请选择要转让的群主')
    return Boolean(members?.[0] && (await transfer.run(members[0])))
  }

  async function openRequestsList() {
    await openDialog('RequestsList', {
      title: '进群申请确认',
      winId: 'Requests-list',
      size: { width: 560, height: 660, resizable: false },
      props: { group_id: group.settings.id },
    })
    // Runs whatever the dialog returned, since requests may have been answered in it.
    await changed()
  }

  return {
    openInvitePicker,
    openRemoveMembersWindow,
    openAllMembersWindow,
    openTransferOwnerWindow,
    openRequestsList,
  }
}
