import type { Member } from '../../frame.ts'
import type { House } from '../../house.ts'
import type { Staff } from '../../people/directory.ts'
import { dayAfter } from '../calendar.ts'
import { once } from '../../ground/once.ts'
import { Calculation, OvertimeChange, type OvertimeDay } from '../overtime-rules.ts'
import { countedBy, modeOn, overtimeMinutes, ruleOn } from '../overtime.ts'
import { sum } from './report.ts'
import type { ResultDay } from './results.ts'
import { presenceIn } from './slots.ts'

/** Overtime that counts. */
export interface Overtime {
  hours: number
  /** On which kind of day, see `OvertimeMode`. */
  mode: number
  /** 1 is free time, 2 is pay; 0 where his rule gives nothing for it. */
  worth: number
  rule: OvertimeDay
}

interface Approved {
  hours: number
  worth: string
  start_time: string
  end_time: string
}

/** People's overtime, by the day on which it began: what was approved, or what was punched where their rule says so. */
export function overtimeByDay({ service, attendance }: House, me: Pick<Member, 'staff_id' | 'customer_id'>) {
  const plans = attendance.groups.plans(me)
  const [usual] = attendance.overtime.all(me)
  const ruleBy = once((id: number) => attendance.overtime.find(me, id) ?? usual!)
  const approved = service.db.prepare<[number, string, string, string], Approved>(
    `SELECT hours, content ->> 'calculate' AS worth, start_time, end_time
     FROM absences JOIN approvals USING (staff_approval_id)
     WHERE absences.staff_id = ? AND end_time > ? AND why = '加班中' AND start_time >= ? AND start_time < ?
     ORDER BY start_time`,
  )

  return ({ staff_id }: Staff, days: readonly ResultDay[]): Overtime[] => {
    const [first, last] = [days[0]!.date, days.at(-1)!.date]
    const requests = approved.all(staff_id, first, first, dayAfter(last))
    const planned = (date: string) => plans.on(staff_id, date)
    return days.flatMap(({ date, punches, slots, planned: { minutes: owed } }) => {
      const rule = ruleOn(ruleBy(plans.group(staff_id, date)?.overtime_rule_id ?? 0).value, planned, date)
      const [came, left] = [punches[0]?.time ?? '', punches.at(-1)?.time ?? '']
      const counted = { mode: modeOn(planned, date), rule }
      if (rule.calculation_method === Calculation.punched) {
        // On a free day his breaks may have been punched as well.
        const stretches = owed ? [[came, left] as const] : presenceIn(slots)
        const all = sum(stretches, ([from, to]) =>
          from < to
            ? overtimeMinutes({ ...rule, total_less: 0 }, planned, from.slice(0, 16), to.slice(0, 16))
            : 0,
        )
        const minutes = rule.is_allow_overtime && all >= rule.total_less ? all : 0
        // Nobody was asked: where he could choose, it is free time.
        const worth =
          rule.overtime_change === OvertimeChange.pay ? rule.overtime_change : OvertimeChange.timeOff
        return minutes
          ? [{ ...counted, hours: countedBy(rule, minutes).hour, worth: rule.is_open ? worth : 0 }]
          : []
      }
      const mustPunch = rule.more_settings && rule.is_clock_in_required
      return requests
        .filter(({ start_time }) => start_time.slice(0, 10) === date)
        .filter((one) => !mustPunch || (came && came <= `${one.start_time}:59` && left >= one.end_time))
        .map(({ hours, worth }) => ({ ...counted, hours, worth: rule.is_open ? Number(worth) : 0 }))
    })
  }
}
