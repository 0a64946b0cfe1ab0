import { object } from 'valibot'
import { type Member, readInput } from '../../frame.ts'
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

/** When the lines of a group begin, and how its people punch. */
export function openLineClocks(house: Pick<House, 'service' | 'people'>) {
  const settings = records(house, 'line_settings', {
    id: 'line_setting_id',
    fields: { attendance_group_id: num, line_start: timeOfDay('08:00'), ...clockFields },
    by: ['attendance_group_id'],
  })
  function one(me: Company, attendance_group_id: number) {
    const [known] = settings.all(me, { attendance_group_id })
    return known ?? { line_setting_id: 0, ...readInput(object(settings.fields), { attendance_group_id }) }
  }
  return {
    one,
    /** As shifts say it: what is serious is stored under another name than it is read by. */
    read(me: Company, attendance_group_id: number) {
      const { minutes_of_serious_minors: minutes_of_serious_miners, ...clock } = one(me, attendance_group_id)
      return { ...clock, minutes_of_serious_miners }
    },
    set(
      me: Company,
      attendance_group_id: number,
      changes: Partial<Omit<ReturnType<typeof one>, 'line_setting_id'>>,
    ) {
      const before = one(me, attendance_group_id)
      if (before.line_setting_id) settings.change(me, { line_setting_id: before.line_setting_id, ...changes })
      else settings.add(me, { ...before, ...changes })
    },
  }
}
