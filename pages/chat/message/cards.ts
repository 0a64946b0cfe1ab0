import type { Id } from '@bridge'
import { openChildWindow } from '@/core/windows.ts'
import { useAction } from '@/kit/action.ts'
import { showOver } from '@/kit/dialogs/overlay.ts'
import { getAnniversaryWishes, getBirthdayBlessingWords, getOnboardingWishes } from '../api.ts'
import { CardType, type ChatSession, type ModuleInfo } from '../types.ts'

/** Cards in a chat, and what a click on one does. */

export const openGroupCard = (group_id: Id) =>
  openChildWindow({
    type: 'ext-internal',
    name: 'QrCode',
    winId: 'qrCode',
    title: '',
    props: { group_id, isJoin: true },
  })

/** Somebody who is greeted. */
export interface GreetedPerson {
  uid?: Id
  name: string
  avatar?: string
  years?: string
  date?: string
}
export function greetedOf({ ext_param = {} }: ModuleInfo): GreetedPerson {
  const text = (...names: string[]) =>
    String(names.map((name) => ext_param[name]).find((value) => value != null && value !== '') ?? '')
  return {
    uid: text('uid', 'birth_uid'),
    name: text('user', 'birth_user'),
    avatar: text('avatar', 'birth_avatar'),
    years: text('years'),
    date: text('entry_date', 'birth_date'),
  }
}

const greetings = {
  [CardType.birthday]: {
    title: '生日祝福词',
    button: '发送祝福',
    line: '送生日祝福',
    wishes: getBirthdayBlessingWords,
  },
  [CardType.welcome]: {
    title: '入职欢迎词',
    button: '发送欢迎',
    line: '欢迎加入我们',
    wishes: getOnboardingWishes,
  },
  [CardType.anniversary]: {
    title: '入职周年词',
    button: '发送祝福',
    line: '送上祝福',
    wishes: getAnniversaryWishes,
  },
} as const

/** A wish with the person's name and years in it. */
export const fillWish = (wish: string, { name, years = '' }: GreetedPerson) =>
  wish.replace(/\{\s*name\s*\}/gi, () => name).replace(/\{years\}/g, () => years)

type Greeting = keyof typeof greetings
const isGreeting = (type: number): type is Greeting => type in greetings

/** Offers wishes for somebody, to be changed and sent. */
const greet = useAction(
  (type: Greeting, { id }: ModuleInfo, _session: ChatSession) => greetings[type].wishes({ message_id: id }),
  {
    then({ list }, type, card, session) {
      const person = greetedOf(card)
      const wishes = (list ?? []).map((wish) => fillWish(wish, person))
      const { title, button, line } = greetings[type]
      void showOver(() => import('./GreetingDrawer.vue'), { session, title, button, line, person, wishes })
    },
  },
)

/** A group's card shows the group; a greeting lets the person choose a wish and sends it. */
export function openCard(card: ModuleInfo, session: ChatSession) {
  const { type, ext_param } = card
  if (type === CardType.group) return openGroupCard(ext_param?.group_id as Id)
  if (isGreeting(type)) return greet.run(type, card, session)
}
