import { type Message, MessageType } from './messages.ts'

/** How messages read in a session list, in a quote, and after a recall. */

/**
 * A recalled message leaves a tip in its place, which goes by a number of its own: who still holds the
 * old one can't mistake the tip for it.
 */
const TIPS_FROM = 900_000_000
export const tipId = (message_id: number) => TIPS_FROM + message_id
export const wireId = ({ message_id, recalled }: Pick<Message, 'message_id' | 'recalled'>) =>
  recalled ? tipId(message_id) : message_id

export const recallText = (own: boolean, name: string) =>
  own ? '你撤回了一条消息' : `"${name}"撤回了一条消息`

const LABELS: Record<number, string> = {
  [MessageType.image]: '[图片]',
  [MessageType.file]: '[文件]',
  [MessageType.voice]: '[音频]',
  [MessageType.video]: '[视频]',
}

/** Who would like to come into a group; `by` is who brings them, if they didn't ask themselves. */
export const requestText = (group: string, names: readonly string[], by = '') =>
  `${by && `${by}邀请`}${names.join('、')}${by ? '' : '申请'}加入“${group}”`

/** One line for the session list. */
export function preview(message: Message, own: boolean, name: string): string {
  if (message.recalled) return recallText(own, name)
  if (message.card) return message.card.title
  if (message.emoji_id) return '[表情]'
  const label = LABELS[message.type]
  return label && message.type === MessageType.file
    ? `${label} ${message.file?.name}`
    : (label ?? message.content)
}

/** The summary that a message carries of the one it quotes. */
export function quoted(message: Message, real_name: string, address: (key: string) => string) {
  const { uid, type, content, file, recalled } = message
  const shown = { id: wireId(message), uid, real_name }
  if (recalled) return { ...shown, type: MessageType.text, content: '该消息已撤回' }
  if (!file) return { ...shown, type, content: message.card?.title ?? content }
  const path = address(file.key)
  const { name, ext, size } = file
  return {
    ...shown,
    type,
    content,
    file_name: name,
    file_path: path,
    file_ext: ext,
    file_size: size,
    path,
    size,
  }
}
