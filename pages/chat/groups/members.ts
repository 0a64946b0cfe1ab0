import type { Id } from '@bridge'
import * as userApi from '@/core/api/people.ts'
import type { ServiceReply } from '@/core/http.ts'
import type { ChooserRow } from '@/kit/people/chooser.ts'
import * as chatApi from '../api.ts'
import { type ChatMember, sameId } from '../types.ts'

/** What the opener asks for; the names are those on the wire. */
export interface MemberPickerProps {
  /** Which family of service calls, and which of them lists the people. */
  directory: 'chat' | 'user'
  api: string
  params: { group_id?: Id; admin_uid?: Id; is_show_admin?: number; [more: string]: unknown }
  isMultiSelect?: boolean
  /** Only shows the people. */
  isView?: boolean
  disabledIds?: readonly Id[]
  /** The name under which the choice is returned. */
  returnId?: string
}

export interface OfferedMember extends ChatMember {
  real_name: string
  /** What he is in the group, such as "（群主）". */
  adminItem?: string
  approval_type_cn?: string
  approval_type_time?: string
  unable?: boolean
}

type MemberCall = (params: object) => Promise<ServiceReply<{ list?: OfferedMember[] }>>
const families = { chat: chatApi, user: userApi }

/** The call that lists the people; nothing when there is none of that name. */
export function memberCall({ directory, api }: MemberPickerProps): MemberCall | undefined {
  const family = families[directory] as unknown as Record<string, MemberCall> | undefined
  return family && Object.hasOwn(family, api) ? family[api] : undefined
}

/**
 * Who can be chosen. With one choice, who hands over stands first and can't be chosen; the group's owner is
 * left out unless he is asked for.
 */
export function offeredMembers(
  list: readonly OfferedMember[],
  { params, isMultiSelect, disabledIds = [] }: MemberPickerProps,
): OfferedMember[] {
  const isDisabled = ({ uid }: OfferedMember) => disabledIds.some((id) => sameId(id, uid))
  const marked = list.map((member) => ({ ...member, unable: isDisabled(member) }))
  const first = isMultiSelect ? undefined : marked.find((member) => member.unable)
  const ordered = first
    ? [{ ...first, adminItem: '（群主）' }, ...marked.filter((member) => member !== first)]
    : marked
  return params.is_show_admin ? ordered : ordered.filter(({ uid }) => !sameId(uid, params.admin_uid))
}

export const memberRow = (member: OfferedMember): ChooserRow => ({
  key: String(member.uid),
  name: member.real_name,
  note: member.adminItem,
  tags: member.approval_type_cn ? [member.approval_type_cn] : [],
  lines: member.approval_type_time ? [`起止时间：${member.approval_type_time}`] : [],
  person: member,
  disabled: member.unable,
})
