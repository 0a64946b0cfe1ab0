import type { Id } from '@bridge'
import { useAction } from '@/kit/action.ts'
import { openDialog } from '@/kit/dialogs/dialog.ts'
import { toast } from '@/core/message.ts'
import { sendGroupCard, sendMessage } from '../api.ts'
import { CardType, type ChatMessage } from '../types.ts'
import { copyFor, type ForwardTarget } from './targets.ts'

/** The card of a group, which others can join by it. */
export interface GroupCardItem {
  type: 'sendGroupCard'
  group_id: Id
}

/** A group's card in a message is passed on as the group's card of today. */
const itemOf = (item: ChatMessage | GroupCardItem): ChatMessage | GroupCardItem => {
  const card = item.type === 'sendGroupCard' ? undefined : (item as ChatMessage).module_info
  return Number(card?.type) === CardType.group
    ? { type: 'sendGroupCard', group_id: card!.ext_param!.group_id as Id }
    : item
}
const isGroupCard = (item: ChatMessage | GroupCardItem): item is GroupCardItem =>
  item.type === 'sendGroupCard'

/**
 * Lets the person choose chats, people and groups, and gives each a copy. True when something was sent.
 * While he chooses, the message may be recalled.
 */
export async function forward(
  given: ChatMessage | GroupCardItem,
  isStillThere: () => boolean = () => true,
): Promise<boolean> {
  const item = itemOf(given)
  if (!isGroupCard(item) && item.is_expired) {
    toast.error('已过期')
    return false
  }
  const targets = await openDialog<ForwardTarget[]>('Forward', {
    title: '转发',
    winId: 'forwards',
    size: { width: 720, height: 560, resizable: false },
    props: { item: JSON.stringify(item) },
  })
  if (!targets?.length) return false
  if (!isStillThere()) {
    toast.error('该消息已撤回，无法转发')
    return false
  }
  if (isGroupCard(item)) return Boolean(await sendGroupCardTo(targets, item))
  const sent = await Promise.all(targets.map((target) => forwardMessageTo(target, item)))
  return sent.some(Boolean)
}

const forwardMessageTo = (target: ForwardTarget, message: ChatMessage) =>
  useAction(sendMessage, { ok: ({ msg }) => msg, failed: '转发失败' }).run(
    copyFor(target, message, Date.now()),
  )

const sendGroupCardTo = (targets: readonly ForwardTarget[], { group_id }: GroupCardItem) => {
  const all = (key: 'uid' | 'group_id') => targets.flatMap((target) => target[key] || []).join()
  return useAction(sendGroupCard, { ok: ({ msg }) => msg, failed: '转发失败' }).run({
    group_id,
    to_uids: all('uid'),
    to_group_ids: all('group_id'),
  })
}
