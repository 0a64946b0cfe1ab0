import { SETTINGS_KEYS as keys } from '@/core/settings.ts'

/** The sections of the settings; the active one's image ends in `_a`. */
export const settingSections = [
  { id: 'setting_1', name: '账号与安全', image: 'icon_01' },
  { id: 'setting_2', name: '通用', image: 'icon_02' },
  { id: 'setting_3', name: '消息通知', image: 'icon_03' },
  { id: 'setting_4', name: '快捷键', image: 'icon_04' },
  { id: 'setting_5', name: '软件更新', image: 'icon_05' },
  { id: 'setting_6', name: '关于我们', image: 'icon_06' },
] as const
export type SectionId = (typeof settingSections)[number]['id']

/** What each setting is until the person chooses. */
export const defaults = {
  [keys.AUTO_START]: true,
  [keys.WINDOW_SCALE]: '100%',
  [keys.UI_THEME]: 'teal',
  [keys.FILE_SAVE_PATH]: '',
  [keys.ASK_SAVE_LOCATION]: true,
  [keys.NEW_MESSAGE_NOTIFICATION]: true,
  [keys.ARCHIVE_MAINTENANCE]: true,
  [keys.APPROVAL_ASSISTANT]: true,
  [keys.PROOF_RECEIPT]: true,
  [keys.SMART_FORM]: true,
  [keys.FUNCTION_UPDATE]: true,
  [keys.FORGET_CLOCK_IN]: true,
  [keys.CHAT_NOTIFICATION]: true,
  [keys.DESKTOP_TOAST]: false,
  [keys.SHORTCUTS]: 'Enter（默认）',
  [keys.AUTO_UPDATE]: true,
}
export type Shown = keyof typeof defaults

export const scales = [
  { value: '100%', label: '100%（默认）' },
  { value: '90%', label: '90%' },
  { value: '80%', label: '80%' },
]
export const sendKeys = ['Enter（默认）', 'Ctrl+Enter']
export const uiThemes = [
  { value: 'teal', label: '默认' },
  { value: 'blue', label: '商务蓝' },
] as const

/** Which news the person wants to be told. */
export const notifications = [
  {
    title: '系统通知消息',
    switches: [
      {
        key: keys.NEW_MESSAGE_NOTIFICATION,
        label: '新消息通知',
        hint: '开启后，可收到公告、制度、工资条提醒等消息通知',
      },
    ],
  },
  {
    title: '打开推送通知',
    switches: [
      { key: keys.ARCHIVE_MAINTENANCE, label: '档案维护', hint: '开启后，可收到档案维护提醒' },
      { key: keys.APPROVAL_ASSISTANT, label: '审批助手', hint: '开启后，可收到审批、评论和统计提醒' },
      { key: keys.PROOF_RECEIPT, label: '证明查收', hint: '开启后，可收到证明查收提醒' },
      { key: keys.SMART_FORM, label: '智能填表', hint: '开启后，可收到智能填表站内消息' },
    ],
  },
  {
    title: '系统提示',
    switches: [
      { key: keys.FUNCTION_UPDATE, label: '功能更新', hint: '开启后，可收到功能更新提醒' },
      { key: keys.FORGET_CLOCK_IN, label: '忘记打卡', hint: '开启后，可收到忘记打卡提醒' },
      { key: keys.CHAT_NOTIFICATION, label: '聊天通知', hint: '开启后，可收到好友消息提醒' },
      {
        key: keys.DESKTOP_TOAST,
        label: '系统桌面通知',
        hint: '开启后，新消息除托盘外会在系统通知中心弹出（与托盘共用未读）',
      },
    ],
  },
] satisfies { title: string; switches: { key: Shown; label: string; hint: string }[] }[]

/** How far above the pane's top a section may start and still count as the one that is read. */
const LEAD = 80

/** The section that is read: the last one above the eye, at the very end the last of all. */
export function sectionAt(
  tops: readonly number[],
  { scrollTop, clientHeight, scrollHeight }: Pick<Element, 'scrollTop' | 'clientHeight' | 'scrollHeight'>,
): number {
  if (scrollTop + clientHeight >= scrollHeight - 2) return tops.length - 1
  return Math.max(
    0,
    tops.findLastIndex((top) => top <= scrollTop + LEAD),
  )
}

/** The next larger or smaller scale; the ends stay. */
export function stepScale(scale: string, key: string) {
  const values = scales.map(({ value }) => value)
  const next = Math.max(0, values.indexOf(scale)) + (key === '-' ? 1 : -1)
  return values[Math.min(Math.max(next, 0), values.length - 1)]!
}

/** What the change log says of one version. */
export function notesOf(log: string, version: string): string {
  const number = version.replace(/^v/, '')
  if (!number) return ''
  const heading = `## v${number}`
  const from = log
    .split(/^(?=## v)/m)
    .find((part) => part.startsWith(heading) && !/^[\w.]/.test(part.slice(heading.length)))
  if (from) return from.slice(heading.length).trim()
  const [, ...after] = log.split(number)
  return after.join(number).split('## v')[0]!.trim()
}
