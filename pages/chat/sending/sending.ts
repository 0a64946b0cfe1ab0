import { validateMessageLength, validateUploadFile } from '@/kit/files/files.ts'
import { toast } from '@/core/message.ts'
import { outbox } from '../history/conversation.ts'
import { fileExtension, isShowableImageFile } from '../message/files.ts'
import { quoteOf } from '../history/messages.ts'
import {
  type ChatMessage,
  type ChatSession,
  type InputFile,
  type InputSendItem,
  MessageSendStatus,
  MessageType,
} from '../types.ts'
import { me, myself } from '../store/state.ts'

const INVISIBLE = /[\s\u200B-\u200F\uFEFF]/g
const saysSomething = (item: InputSendItem) =>
  item.type === 'file' || item.content.replace(INVISIBLE, '') !== '' || item.mergedIds !== ''

/** What may be sent of it. Nothing when one item breaks a limit, which the person is told. */
export function admit(items: readonly InputSendItem[]): InputSendItem[] {
  for (const item of items) {
    const { isValid, message } =
      item.type === 'text' ? validateMessageLength(item.content) : validateUploadFile(item.content)
    if (isValid) continue
    toast.warning(message)
    return []
  }
  return items.filter(saysSomething)
}

/** Puts admitted items into the outbox, for the chat and with the quote that they were written for. */
export function enqueue(items: readonly InputSendItem[], session: ChatSession, quote: ChatMessage | null) {
  for (const item of items)
    outbox.add(
      {
        group_id: session.group_id,
        uid: me,
        ...myself,
        ...(quote?.id && { quote_id: quote.id, quote_info: quoteOf(quote) }),
        ...(item.type === 'text' ? textOf(item.content, item.mergedIds) : fileOf(item.content)),
        isMe: true,
        read_status: 0,
        send_status: MessageSendStatus.SENDING,
        request_id: outbox.nextId(session.group_id),
      },
      item.type === 'file' ? item.content : undefined,
    )
}

const textOf = (content: string, call_uids: string) => ({ type: MessageType.text, content, call_uids })

function fileOf(file: InputFile) {
  const type = isShowableImageFile(file)
    ? MessageType.image
    : file.type.includes('video')
      ? MessageType.video
      : MessageType.file
  const preview = type === MessageType.image ? URL.createObjectURL(file) : undefined
  const ext = fileExtension(file.name) || file.type.split('/')[1]
  return {
    type,
    content: '',
    file_info: { name: file.name, path: preview ?? file.path ?? '', ext, size: file.size },
    ...(preview && { preview }),
    ...(file.emoji_id && { is_emoji: true, emoji_id: file.emoji_id }),
  }
}
