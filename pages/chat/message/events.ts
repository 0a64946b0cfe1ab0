import { openMenu } from '@/kit/dialogs/menu.ts'
import { toast } from '@/core/message.ts'
import { openBusinessCard } from '@/kit/people/business-card.ts'
import { type ChatMessage, MessageType, mayWrite } from '../types.ts'
import { useChat } from '../store/store.ts'
import { followLink, menuOf } from './actions.ts'
import { openCard } from './cards.ts'
import { openMessageFile, openVideo, playVoice, showPicture } from './opening.ts'

const chat = useChat()

/** What a click does on the part of a bubble that names it in `data-click`. */
const clicks = {
  sender: ({ uid }) => openBusinessCard(uid),
  link: (_message, part) => followLink(part.dataset.chatUrl!),
  picture: showPicture,
  lostPicture: () => toast.warning('图片加载失败'),
  file: openMessageFile,
  voice: playVoice,
  video: openVideo,
  card: ({ module_info }) => openCard(module_info!, chat.session!),
  rewrite: (message) => chat.editor?.rewrite(message),
  resend: chat.retry,
} satisfies Record<string, (message: ChatMessage, part: HTMLElement) => unknown>
export type BubbleClick = keyof typeof clicks

/** Bubbles carry their message; so does a quote within one. */
type Carrier = HTMLElement & { message: ChatMessage }
const messageAt = (part: Element) => part.closest<Carrier>('[data-message]')?.message

function click(event: MouseEvent) {
  const part = (event.target as Element).closest<HTMLElement>('[data-click]')
  const message = part && messageAt(part)
  if (!message) return
  event.preventDefault()
  // Marking text ends with a click as well.
  if (part.dataset.click !== 'link' || getSelection()?.isCollapsed)
    void clicks[part.dataset.click as BubbleClick](message, part)
}

function contextmenu(event: MouseEvent) {
  const target = event.target as Element
  const message = target.closest<Carrier>('article')?.message
  if (!message) return
  if (target.closest('[data-click=sender]')) {
    const { uid, name, real_name } = message
    const entry = { text: ` @${name || real_name}`, run: () => chat.editor?.mention(uid) }
    openMenu(event, [mayWrite(chat.session!) && entry])
    return
  }
  const body = target.closest('.body')
  if (body && message.type !== MessageType.card) openMenu(event, menuOf(message, selectedIn(body)), body)
}
/** What is marked in the message field, or elsewhere, has nothing to do with this message. */
function selectedIn(body: Element) {
  const selection = getSelection()
  return selection?.containsNode(body, true) ? String(selection).trim() : ''
}

/** One set of listeners for all bubbles: the list that shows them binds it to its element. */
export const bubbleEvents = {
  click,
  contextmenu,
  // Who writes goes on writing, also after he has only looked at the menu.
  mousedown: (event: MouseEvent) => event.button === 2 && event.preventDefault(),
  // The middle button would open a window of the browser.
  auxclick: (event: MouseEvent) => event.preventDefault(),
}
