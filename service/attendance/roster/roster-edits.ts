import { refuse } from '../../frame.ts'
import { monthDay } from '../../ground/days.ts'
import type { ScheduledDay } from '../groups/groups-plans.ts'

/** How a planned day is, in a word that windows keep as `seen` and bring back with it. */
export const seenStateOf = ({ shift_setting_id, shift_type_by_day, work_day, painted }: ScheduledDay) =>
  JSON.stringify([shift_setting_id, shift_type_by_day, work_day, painted])

/** Windows send whole pages: a day that is as it was seen there was not edited, and stays as it is now. */
export const isEdited = (wanted: ScheduledDay, now: ScheduledDay, seen?: string) =>
  ![seenStateOf(now), seen].includes(seenStateOf(wanted))

/** Refuses to write over what others have changed since. */
export function checkSeen(now: ScheduledDay, seen: string | undefined, whose: string) {
  if (seen && seen !== seenStateOf(now)) refuse(`${whose}的排班刚被他人修改，请核对后再保存`)
}

export const refuseElsewhere = (name: string, date: string) =>
  refuse(`${name}在${monthDay(date)}不属于该考勤组，无法排班`)
export function checkToCome(date: string, today: string) {
  if (date < today) refuse(`${monthDay(date)}已过，不能再修改排班`)
}
