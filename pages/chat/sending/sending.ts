import type { Id } from '@bridge'
import { fetchNoticeNum } from '@/core/api/account.ts'
import { toast } from '@/core/message.ts'
import { uploadFilesToOss, validateMessageLength, validateUploadFile } from '@/kit/files/files.ts'
import { sendMessage } from '../api.ts'
import { fileExtension, isShowableImageFile } from '../message/files.ts'
import { chatState, me, myself, openGroup } from '../store/state.ts'
import {
  type ChatMessage,
  type ChatSession,
  type InputFile,
  type InputSendItem,
  MessageSendStatus,
  MessageType,
  type QuoteInfo,
} from '../types.ts'
import { ForbiddenWordFilter } from './forbidden-words.ts'
import { createOutbox } from './outbox.ts'
import { openSendQueue } from './send-queue.ts'

/** They look for what the service took from that conversation, but didn't send back. */
export const lostListeners = new Set<(group: Id) => void>()

/** What waits to be sent, in all chats. */
export const outbox = createOutbox({
  check: async (text) => (await ForbiddenWordFilter.checkText(text)).safeText,
  post: sendMessage,
  async upload(file) {
    const { code, msg, data } = await uploadFilesToOss('files', 'mit', false, [file])
    const path = data?.[0]?.full_file_path
    const [kind, subtype] = file.type.split('/')
    const ext = kind === 'image' || kind === 'video' ? subtype : fileExtension(file.name)
    return { code, msg, info: path ? { name: file.name, path, ext, size: file.size } : undefined }
  },
  store: openSendQueue(me),
  ping: () => fetchNoticeNum({ time: Date.now() }),
  changed: showWaiting,
  lost: (group) => lostListeners.forEach((look) => look(group)),
})
/** Puts what waits in the open chat on the screen. */
export function showWaiting() {
  const group = openGroup()
  chatState.waiting = group === undefined ? [] : outbox.of(group)
}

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

/** What the quoted message looks like in the one that answers it. */
function quoteOf(message: ChatMessage): QuoteInfo {
  const { id, type, uid, name, content, file_info } = message
  return {
    id,
    type,
    uid,
    real_name: name,
    content,
    file_name: file_info?.name ?? '',
    file_path: file_info?.path ?? '',
    file_ext: file_info?.ext ?? '',
    file_size: file_info?.size,
  }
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
