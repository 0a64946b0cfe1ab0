import type { Id } from '@bridge'
import type { PhoneBook, PhoneBookDepartment, PhoneBookEntry } from '@/core/api/account.ts'
import { personName } from '@/core/checks.ts'
import type { ChooserRow } from '@/kit/people/chooser.ts'
import { placeOf } from '@/kit/people/entry.ts'
import { type ChatMember, type ChatMessage, type OutgoingMessage, sameId } from '../types.ts'

/** A chat, a friend, a group or a colleague, with all that its list says of him. */
export interface ForwardTarget {
  group_id?: Id
  uid?: Id
  name?: string
  real_name?: string
  avatar?: string
  members?: ChatMember[]
  /** Can't be chosen. */
  unable?: boolean
  depart_name?: string
  parent_name?: string
  [more: string]: unknown
}

/** The service's own text for what is in a message goes along, but nobody is mentioned and nothing quoted. */
export function copyFor(target: ForwardTarget, message: ChatMessage, now: number): OutgoingMessage {
  // Where the file lies on this machine is nobody else's business.
  const { local_file_info: _own, ...file } = message.file_info ?? {}
  return {
    group_id: target.group_id!,
    uid: target.uid,
    type: message.type,
    content: message.content,
    call_uids: '',
    file_info: file.path ? JSON.stringify(file) : {},
    quote_id: 0,
    quote_info: {},
    isMe: true,
    video_height: '',
    module_data: [],
    read_status: 0,
    ...(message.is_emoji && { emoji_id: message.emoji_id }),
    request_id: `${target.group_id}_${now}`,
  }
}

/** Everybody in the company once, with the first department in which he stands; not the person himself. */
export function flattenPhoneBook(book: PhoneBook, me: Id | undefined): ForwardTarget[] {
  const found = new Map<string, ForwardTarget>()
  function add(person: PhoneBookEntry) {
    const id = (person.staff_account_id || person.uid) as Id | undefined
    if (!id || sameId(id, me) || found.has(String(id))) return
    const first = (...names: string[]) => String(names.map((name) => person[name]).find(Boolean) ?? '')
    const name = first('real_name', 'name', 'staff_name')
    const avatar = first('avatar', 'head_img', 'cover')
    found.set(String(id), { ...person, uid: id, staff_account_id: id, real_name: name, name, avatar })
  }
  function walk({ PhoneBook, child }: PhoneBookDepartment) {
    PhoneBook?.forEach(add)
    child?.forEach(walk)
  }
  book.department?.forEach(walk)
  book.not_in_department_staff_phone_nook?.forEach(add)
  return [...found.values()]
}

/** By name, whatever the case; colleagues also by their department. */
export function filterTargets(targets: readonly ForwardTarget[], keyword: string) {
  const part = keyword.trim().toLowerCase()
  if (!part) return targets
  const parts = [part, personName(part)]
  return targets.filter(({ name, real_name, depart_name, parent_name }) =>
    [name || real_name, depart_name, parent_name].some((text) =>
      parts.some((one) => text?.toLowerCase().includes(one)),
    ),
  )
}

export const targetRow = (target: ForwardTarget, key: Id): ChooserRow => ({
  key: String(key),
  name: target.name || target.real_name || '',
  person: target,
  members: target.members?.length ? target.members : undefined,
  lines: [placeOf(target)],
  disabled: target.unable,
})
