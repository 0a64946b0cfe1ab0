import { envConfig } from '@/core/endpoints.ts'
import { copyAttachmentFile } from '@/kit/files/files.ts'
import { secureStorage } from '@/core/storage.ts'
import { copyToClipboard } from '@/core/utils.ts'
import { openDiligenceWindow, openInBrowser, webAddress } from '@/core/windows.ts'
import { useAction } from '@/kit/action.ts'
import { copyPicture } from '@/kit/files/media.ts'
import type { MenuEntry } from '@/kit/dialogs/menu.ts'
import { toast } from '@/core/message.ts'
import { openBusinessCard } from '@/kit/people/business-card.ts'
import { addEmojiCollect } from '../api.ts'
import { cacheEmojiGroups } from '../editor/emoji-cache.ts'
import { isRecalled } from '../history/recalls.ts'
import { forward } from '../forward/forward.ts'
import { type ChatMessage, MessageType, mayWrite } from '../types.ts'
import { useChat } from '../store/store.ts'
import { openGroupCard } from './cards.ts'
import { linkTarget } from './links.ts'
import { saveMessageFileAs } from './opening.ts'
import { actionsFor, type MenuAction, menuTexts } from './rules.ts'

/** What a person can do with a message, beside opening it. */

const chat = useChat()

export const sites = () => ({ site: envConfig.getSiteUrl(), console: envConfig.getBaseBUrl() })

export async function followLink(url: string) {
  const target = linkTarget(url, sites())
  if (!target) return
  if ('id' in target) return target.kind === 'group' ? openGroupCard(target.id) : openBusinessCard(target.id)
  if (target.kind === 'page') return openDiligenceWindow(target.address, 'Velqa')
  await openInBrowser(target.address)
}

function copy({ type, content, file_info, preview }: ChatMessage, selected: string) {
  if (selected) return copyToClipboard(selected, 0)
  if (type === MessageType.text) return copyToClipboard(content, 0)
  if (type === MessageType.image) return void copyPicture(preview ?? webAddress(file_info?.path))
  if (file_info?.path) return void copyAttachmentFile(file_info)
  toast.error('没有可复制的内容')
}

const collecting = useAction(addEmojiCollect, { ok: '收藏成功！', then: cacheEmojiGroups })
const recalling = useAction(chat.recall, { ok: '撤回成功' })

const unlessExpired = (action: (message: ChatMessage) => unknown) => (message: ChatMessage) =>
  message.is_expired ? toast.error('该文件已过期！') : action(message)

const actions: Record<MenuAction, (message: ChatMessage, selected: string) => unknown> = {
  collect: ({ file_info }) =>
    file_info?.path ? collecting.run({ emoji_url: file_info.path }) : toast.error('该文件不存在！'),
  copy,
  forward: unlessExpired((message) => forward(message, () => !isRecalled(message.id))),
  quote: unlessExpired(chat.setQuote),
  recall(message) {
    secureStorage.set('revoke_txt', message, { encrypt: true })
    return recalling.run(message)
  },
  save: saveMessageFileAs,
  discard: chat.discard,
}

/** The service takes these only from members. */
const FOR_WRITERS: readonly MenuAction[] = ['quote', 'recall']

/** `selected` is the text of the message that was marked when the menu opened. Afterwards he goes on writing. */
export const menuOf = (message: ChatMessage, selected: string): MenuEntry[] =>
  actionsFor(message, Date.now() / 1000)
    .filter((action) => mayWrite(chat.session!) || !FOR_WRITERS.includes(action))
    .map((action) => ({
      text: menuTexts[action],
      danger: action === 'discard',
      run() {
        void actions[action](message, selected)
        chat.editor?.focus()
      },
    }))
