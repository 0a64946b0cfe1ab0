import type { Id } from '@bridge'
import { resolveAsset } from '@/core/assets.ts'
import { fileIconIndex } from '@/kit/files/files.ts'
import { type ChatMember, type FileInfo, MessageType, sameId } from '../types.ts'

/** A message as the search of the records gives it. */
export interface FoundRecord {
  id?: Id
  uid: Id
  type: number
  content: string
  /** A text whose first word is the day. */
  time?: string
  file_info?: FileInfo
  sender_name?: string
  nickname?: string
  name?: string
  avatar?: string
}

/** Pages overlap when something was said since: each record counts once. */
export function withoutRepeats(records: readonly FoundRecord[]): FoundRecord[] {
  const seen = new Set<string>()
  return records.filter(({ id }) => {
    if (id == null) return true
    const isNew = !seen.has(String(id))
    seen.add(String(id))
    return isNew
  })
}

export interface RecordDateGroup {
  date: string
  items: FoundRecord[]
}
/** By day, the days in the order in which they first occur. */
export function groupByDay(records: readonly FoundRecord[], today: string): RecordDateGroup[] {
  const days = new Map<string, FoundRecord[]>()
  for (const record of records) {
    const date = record.time?.split(' ')[0] || today
    const items = days.get(date)
    if (items) items.push(record)
    else days.set(date, [record])
  }
  return [...days].map(([date, items]) => ({ date, items }))
}

/** Who said it: a member as he is called now, or what the record itself tells. */
export function senderOf(
  { uid, sender_name, nickname, name, avatar = '' }: FoundRecord,
  members: readonly ChatMember[],
): ChatMember & { name: string } {
  const member = members.find((one) => sameId(one.uid, uid))
  const shown = member ? member.real_name || member.name || member.nickname : sender_name || nickname || name
  return { ...(member ?? { uid, avatar }), name: shown || '未知用户' }
}

/** Always one of the web, whatever a sender named. */
export const recordAddress = ({ file_info }: FoundRecord) => resolveAsset(file_info?.path, '', true)
export const isVideo = ({ type }: FoundRecord) => Number(type) === MessageType.video
/** Pictures and unknown kinds have a common icon. */
export const recordIcon = ({ file_info }: FoundRecord) =>
  `icon_${fileIconIndex(file_info?.ext ?? '') || 7}.png`
