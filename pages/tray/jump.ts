import { type JumpRequest, TrayKind, type TrayMessage } from '@bridge'
import { jumpTime } from '@/core/windows.ts'

/** Notices of one kind and company are one session. */
export const noticeKeyOf = ({ notice_type, type }: TrayMessage) =>
  notice_type != null && notice_type !== '' ? notice_type : type

/** Where an unread record leads: its conversation, or the requests in the address book. */
export function jumpOf(record: TrayMessage): Required<JumpRequest> {
  const kind = record.show_bb_type
  const time = jumpTime()
  if (kind === TrayKind.friendRequest || kind === TrayKind.groupRequest) {
    const type = kind === TrayKind.groupRequest ? 'group' : 'contacts'
    return { moduleName: 'addressBook', params: { title: 'addressBook', type, model: 'NewBromance', time } }
  }
  const isNotice = kind === TrayKind.notice
  const id = isNotice ? noticeKeyOf(record) : record.chat_id
  return {
    moduleName: 'message',
    params: {
      title: 'message',
      type: isNotice ? 'notice_type' : 'id',
      id,
      chat_id: id,
      customer_id: record.customer_id,
      from_tray: '1',
      time,
    },
  }
}
