/*
 * Words an unread record for the tray's list, falling back from field to field until one is
 * usable.
 */
import { TrayKind, type TrayMessage } from '@bridge'

/** How an unread record reads in the tray's list. */

const UNNAMED = '新消息'

/**
 * The placeholder is passed over, so a real name in a later field wins.
 */
export function titleOf(record: TrayMessage): string {
  const { real_name, staff_name, name, title } = record
  return (
    ([real_name, staff_name, name, title].find((text) => text && text !== UNNAMED) as string | undefined) ??
    UNNAMED
  )
}

export const previewOf = ({ content, last_msg_content }: TrayMessage) => content || last_msg_content || ''

/** How many pushes the record stands for. */
export function countOf(record: TrayMessage): number {
  const { tray_notice_count, notices, show_bb_type: kind } = record
  if (tray_notice_count && tray_notice_count > 0) return tray_notice_count
  if (kind === TrayKind.friendRequest || kind === TrayKind.groupRequest) {
    const count = Number(notices)
    if (count > 0) return count
  }
  // `3条新消息` counts as 3, a text without such a number as 1.
  return Number(/(\d+)条新/.exec(previewOf(record))?.[1] ?? 1)
}
