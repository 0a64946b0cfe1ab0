import { showOver } from '@/kit/dialogs/overlay.ts'

/** Shows the poster by which people register themselves; ends when it is closed. */
export const showPoster = () => showOver(() => import('./EntryPoster.vue'), {})

/** Who vouches for the names of those who register, and which app they scan the code with. */
export const POSTER_MODES = {
  alipay_auth: { label: '（实名入职）支付宝扫码', image: 'z.png', app: '支付宝' },
  shujubao_auth: { label: '（实名入职）微信扫码', image: 'w.png', app: '微信' },
  mr: { label: '默认', image: 'm.png', app: '微信' },
}
export type Mode = keyof typeof POSTER_MODES
/** 1 for each mode that a department offers. */
export type PosterRules = Partial<Record<Mode, number | string>>

const isOffered = (rules: PosterRules, mode: Mode) => Number(rules[mode]) === 1
/** Where names are vouched for, people can also do without. */
export const modesIn = (rules: PosterRules): Mode[] => {
  const real = (['alipay_auth', 'shujubao_auth'] as const).filter((mode) => isOffered(rules, mode))
  return real.length ? [...real, 'mr'] : []
}
/** The mode stays as it was chosen, unless another department lacks it. */
export function keepMode(rules: PosterRules, mode?: Mode): Mode | undefined {
  const modes = modesIn(rules)
  return mode && modes.includes(mode) ? mode : modes[0]
}
/** What the code says. */
export const codeText = (url: string, mode?: Mode) => `${url}&${mode ? `${mode}=1` : 'noFace=1'}`
