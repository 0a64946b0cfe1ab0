import { array, type InferOutput, object, optional, pipe, regex, transform } from 'valibot'
import { refuse } from '../../frame.ts'
import { orNum, orText } from '../../input.ts'

/** In minutes. */
export const DAY = 24 * 60
export const TODAY = 1
export const TOMORROW = 2

export const TIME = /^(([01]\d|2[0-3]):[0-5]\d)?$/
/** A time of day such as "09:00", or nothing. */
export const timeOfDay = (missing = '') => pipe(orText(missing), regex(TIME))
export const minutesOf = (time: string) => Number(time.slice(0, 2)) * 60 + Number(time.slice(3, 5))
export const clockOf = (minutes: number) => {
  const of = (part: number) => String(part).padStart(2, '0')
  return `${of(Math.floor((minutes % DAY) / 60))}:${of(minutes % 60)}`
}

/** On which day a time lies, seen from the one that the shift belongs to. */
const day = pipe(
  orNum(TODAY),
  transform((value) => (value === TOMORROW ? TOMORROW : TODAY)),
)
/** A stretch between coming and leaving. Clock windows are hours and minutes, such as "8:0". */
const segment = object({
  id: optional(orNum()),
  work_type: day,
  work_time: timeOfDay(),
  work_clock_in: orNum(1),
  start_work_before: orText(),
  start_work_after: orText(),
  closing_type: day,
  closing_time: timeOfDay(),
  closing_clock_in: orNum(1),
  start_closing_before: orText(),
  start_closing_after: orText(),
})
export const segments = array(segment)
export type ShiftSegment = InferOutput<typeof segment>

/** What a shift says of its times. */
export interface ShiftTimes {
  values: readonly ShiftSegment[]
  open_rest_time: number
  rest_start_time: string
  rest_end_time: string
}

/** Minutes since the midnight at which the shift's day begins; a night shift ends after 1440. */
export type Stretch = readonly [from: number, to: number]

export const stretchOf = ({ work_type, work_time, closing_type, closing_time }: ShiftSegment): Stretch => [
  minutesOf(work_time) + (work_type === TOMORROW ? DAY : 0),
  minutesOf(closing_time) + (closing_type === TOMORROW ? DAY : 0),
]

/** When there is work. A rest counts only where it lies within the first stretch. */
export function workOf({ values, open_rest_time, rest_start_time, rest_end_time }: ShiftTimes): Stretch[] {
  const [first, ...others] = values.map(stretchOf)
  if (!first) return []
  if (open_rest_time !== 1 || !rest_start_time || !rest_end_time) return [first, ...others]
  const [from, to] = first
  const start = minutesOf(rest_start_time)
  // After midnight in a night shift.
  const later = start < from ? DAY : 0
  const rest: Stretch = [start + later, minutesOf(rest_end_time) + later]
  if (rest[0] >= rest[1] || rest[1] > to) return [first, ...others]
  return [[from, rest[0]] as const, [rest[1], to] as const, ...others].filter(([from, to]) => from < to)
}

export const lengthOf = (stretches: readonly Stretch[]) =>
  stretches.reduce((sum, [from, to]) => sum + to - from, 0)

/** Refuses times that no day can have. */
export function checkTimes({ values, open_rest_time, rest_start_time, rest_end_time }: ShiftTimes) {
  if (!values.length) refuse('请添加上下班时间')
  let before = -1
  for (const [index, one] of values.entries()) {
    if (!one.work_time || !one.closing_time) refuse(`第${index + 1}段上下班时间不能为空`)
    const [from, to] = stretchOf(one)
    if (to - from > DAY) refuse(`第${index + 1}段工作时间不能超过24小时`)
    if (from <= before || to <= from) refuse(`请检查第${index + 1}段打卡时间设置`)
    before = to
  }
  if (open_rest_time === 1 && rest_start_time >= rest_end_time) refuse('休息结束时间要大于休息开始时间')
}

const DAYS = { [TODAY]: '当日', [TOMORROW]: '次日' }
/** As the lists say it: "当日 09:00 - 当日 18:00". */
export const segmentText = ({ work_type, work_time, closing_type, closing_time }: ShiftSegment) =>
  `${DAYS[work_type]} ${work_time} - ${DAYS[closing_type]} ${closing_time}`
