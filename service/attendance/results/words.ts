import { weekdayOf } from '../groups/groups-plans.ts'
import { DayKind } from './day.ts'
import { type ResultDay, Turn } from './results.ts'
import { PunchStatus } from './slots.ts'

/** How the column of a day is headed. */
export const headOf = (date: string) => ({
  day: date.slice(5),
  week: `周${'一二三四五六日'[weekdayOf(date) - 1]}`,
})

/** A time as it is read beside its day: "18:05", or "次日06:05". */
export const timeOn = (date: string, moment: string) =>
  `${moment.slice(0, 10) > date ? '次日' : ''}${moment.slice(11, 16)}`

export const KIND_NAMES: Record<DayKind, string> = {
  [DayKind.none]: '无需考勤',
  [DayKind.rest]: '休息',
  [DayKind.late]: '迟到',
  [DayKind.leaveRest]: '假休',
  [DayKind.missing]: '缺卡',
  [DayKind.early]: '早退',
  [DayKind.absent]: '旷工',
  [DayKind.normal]: '正常',
  [DayKind.leave]: '请假',
  [DayKind.out]: '外出',
  [DayKind.trip]: '出差',
  [DayKind.veryLate]: '严重迟到',
}

/** What somebody's day came to, a text for each thing that there is to say. */
export function wordsOf({ kind, texts, slots, why }: ResultDay): readonly string[] {
  if (texts.length) return texts
  const isOpen = slots.length > 0 && slots.every(({ status }) => status === PunchStatus.open)
  return [why || (isOpen ? '未打卡' : KIND_NAMES[kind])]
}

/** The mark on the day when somebody came or left. */
export const TURN_NAMES = { [Turn.none]: '', [Turn.joined]: '入', [Turn.left]: '离' }
/** A day as it stands in a workbook. */
export const cellOf = (turn: string, words: readonly string[]) => [turn, ...words].filter(Boolean).join('\n')
