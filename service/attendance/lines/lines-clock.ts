import { object } from 'valibot'
import { type Member, readInput } from '../../frame.ts'
import { withPast } from '../../ground/dated-records.ts'
import { once } from '../../ground/once.ts'
import { records } from '../../ground/records.ts'
import type { House } from '../../house.ts'
import { num, orNum } from '../../input.ts'
import { timeOfDay } from '../shifts/shift.ts'

/** Around painted work, how early and late punches count, in minutes, and from when on being late is serious. */
export const clockFields = {
  clock_on_front: orNum(300),
  clock_on_after: orNum(300),
  clock_off_front: orNum(300),
  clock_off_after: orNum(300),
  relaxed_open: orNum(),
  clock_relax_once: orNum(1),
  clock_relax_on_h: orNum(),
  clock_relax_on_m: orNum(15),
  clock_relax_off_h: orNum(),
  clock_relax_off_m: orNum(15),
  more_setting: orNum(),
  minutes_seriously_late: orNum(30),
  minutes_of_serious_minors: orNum(120),
}

type Company = Pick<Member, 'staff_id' | 'customer_id'>

/** As shifts say it: what is serious is stored under another name than it is read by. */
const asShifts = <C extends { minutes_of_serious_minors: number }>({
  minutes_of_serious_minors: minutes_of_serious_miners,
  ...clock
}: C) => ({ ...clock, minutes_of_serious_miners })

/** When the lines of a group begin, and how its people punch. Each day keeps the settings that held on it. */
export function openLineClocks(house: Pick<House, 'service' | 'people'>) {
  const kept = records(house, 'line_settings', {
    id: 'line_setting_id',
    fields: { attendance_group_id: num, line_start: timeOfDay('08:00'), ...clockFields },
    by: ['attendance_group_id'],
  })
  const settings = withPast(house, 'line_setting_changes', 'line_setting_id', kept)
  function one(me: Company, attendance_group_id: number) {
    const [known] = settings.all(me, { attendance_group_id })
    return known ?? { line_setting_id: 0, ...readInput(object(settings.fields), { attendance_group_id }) }
  }
  return {
    one,
    read: (me: Company, attendance_group_id: number) => asShifts(one(me, attendance_group_id)),
    /** How the people of each group punched on a day. */
    allOn(me: Company) {
      const now = once((attendance_group_id: number) => one(me, attendance_group_id))
      const then = settings.allOn(me)
      return (attendance_group_id: number, date: string) => {
        const known = now(attendance_group_id)
        return asShifts(then(known.line_setting_id, date) ?? known)
      }
    },
    set(
      me: Company,
      attendance_group_id: number,
      changes: Partial<Omit<ReturnType<typeof one>, 'line_setting_id'>>,
    ) {
      const before = one(me, attendance_group_id)
      const line_setting_id = before.line_setting_id || settings.add(me, before).line_setting_id
      settings.change(me, { line_setting_id, ...changes })
    },
  }
}
/** How people punched on a day. */
export type LineClock = ReturnType<ReturnType<ReturnType<typeof openLineClocks>['allOn']>>
