import type { Member } from '../../frame.ts'
import type { House } from '../../house.ts'
import type { Staff } from '../../people/directory.ts'
import { dayAfter, dayBefore } from '../../ground/days.ts'
import { minutesWithin, momentAt, rounded } from '../calendar.ts'
import { Calculation, OvertimeChange, type OvertimeDay, OvertimeMode } from '../overtime-rules.ts'
import {
  type AgreedOvertime,
  besideWork,
  countedBy,
  minutesOfAll,
  modeOn,
  overtimeMinutes,
  overtimeOn,
  wantsPunches,
} from '../overtime.ts'
import type { Stretch } from '../shifts/shift.ts'
import type { Beside } from '../working-days.ts'
import { isWhole } from '../overtime-times.ts'
import { without } from './away.ts'
import { openAgreements } from './overtime-day.ts'
import { hours as inHours, sum } from './report.ts'
import type { ResultDay } from './results.ts'

/** Overtime that counts. */
export interface Overtime {
  date: string
  /** The request by which it was granted, or 0. */
  staff_approval_id: number
  hours: number
  /** On which kind of day, see `OvertimeMode`. */
  mode: number
  /** 1 is free time, 2 is pay; 0 where his rule gives nothing for it. */
  worth: number
  /** Hours off for an hour of it. */
  ratio: number
  /** Hours of it that are among those of his work, too: what was planned for a legal holiday. */
  atWork: number
}

const stretches = (pieces: readonly Beside[]) => pieces.map(({ from, to }): Stretch => [from, to])
/** What of some pieces lies within other stretches. */
const within = (pieces: readonly Beside[], present: readonly Stretch[]) =>
  pieces.flatMap((one) =>
    without(stretches([one]), without(stretches([one]), present)).map(([from, to]) => ({ ...one, from, to })),
  )
const isPunched = ({ calculation_method }: OvertimeDay) => calculation_method === Calculation.punched
/** Where he could choose, punches bring free time. */
const worthOf = ({ is_open, overtime_change }: OvertimeDay) =>
  !is_open ? 0 : overtime_change === OvertimeChange.pay ? OvertimeChange.pay : OvertimeChange.timeOff

/**
 * People's overtime, by the working days to which it belongs: what was granted, as far as they were there where punches are
 * wanted, and where nobody has to ask, how long they were there besides. What punches had brought before there were working
 * days stays as people have read it, until such a day has `changed`.
 */
export function overtimeByDay(
  { service, attendance, whereabouts }: Pick<House, 'service' | 'attendance' | 'whereabouts'>,
  me: Pick<Member, 'staff_id' | 'customer_id'>,
  changed?: readonly [first: string, last: string],
) {
  const rulesOn = attendance.overtimeRules(me)
  const agreed = openAgreements(service)
  const since = service.db.prepare<[], string>('SELECT time FROM working_days_since').pluck().get()!
  const former = service.db
    .prepare<[number, string], number | null>(
      `SELECT sum(ifnull(brings, hours)) FROM vacation_balances WHERE staff_id = ? AND start_date = ?
         AND vacation_balance_id > 0 AND staff_approval_id = 0 AND issued_by = 0`,
    )
    .pluck()

  return ({ staff_id }: Pick<Staff, 'staff_id'>, results: readonly ResultDay[]): Overtime[] => {
    const { days } = results[0]!
    const requests = whereabouts
      .overtime([staff_id], dayBefore(results[0]!.date), dayAfter(results.at(-1)!.date))
      .map((one) => ({ ...one, pieces: besideWork(days, one) }))
      .map((one) => ({ ...one, minutes: minutesOfAll(one.pieces) }))

    return results.flatMap((result): Overtime[] => {
      const { date, planned, worked } = result
      const { value } = rulesOn(staff_id, date)
      // Most people have none.
      if (!requests.length && !value.some(isPunched)) return []
      const present = result.present()
      const mode = modeOn(days.planned, date)
      const rule = value[mode - 1]!

      function brings(
        staff_approval_id: number,
        hours: number,
        { rule, worth }: Pick<AgreedOvertime, 'rule' | 'worth'>,
        pieces: readonly Beside[],
      ) {
        const ratio = rule.overtime_change_value
        const isPlanned = mode === OvertimeMode.holiday && planned.shift
        const asWork = isPlanned ? sum(pieces, ({ from, to }) => minutesWithin(planned.work, from, to)) : 0
        const atWork = Math.min(hours, inHours(Math.min(worked, asWork)))
        return hours ? [{ date, mode, staff_approval_id, hours, worth, ratio, atWork }] : []
      }
      const isHere = (one: { date: string }) => one.date === date
      const worth = worthOf(rule)
      const next = dayAfter(date)
      const wasOver = date < since && momentAt(next, days.begins(next)) <= since
      const isChanged = changed && changed[0] <= date && date <= changed[1]
      const isSettled = wasOver && !isChanged && worth === OvertimeChange.timeOff
      // Who comes and goes as he likes has no end of work that punches could tell.
      const hasEnd = mode !== OvertimeMode.workday || days.planned(date).shift
      const isByPunches = isPunched(rule) && rule.is_allow_overtime && (isSettled || hasEnd)
      const asked = requests.flatMap((one) => {
        const day = agreed(one.staff_approval_id, date)
        const isCounted = day && !(isByPunches && isPunched(day.rule))
        return isCounted ? { ...one, day, pieces: one.pieces.filter(isHere) } : []
      })
      const granted = asked.flatMap(({ staff_approval_id, end_time, day, pieces, minutes }) => {
        const isThere = day.isBrought || (isWhole({ end_time }) && present.length)
        // Who works on into another day punches as the first one wants it.
        const there = pieces.flatMap((one) =>
          isThere || !wantsPunches(agreed(staff_approval_id, one.begun)!.rule) ? one : within([one], present),
        )
        if (day.hours === undefined || day.minutes !== minutes)
          return brings(staff_approval_id, overtimeOn(day.rule, { end_time }, there).hour, day, there)
        const isAll =
          isThere || !wantsPunches(day.rule) || (there.length && minutesOfAll(there) === minutesOfAll(pieces))
        return isHere(day) && isAll ? brings(staff_approval_id, day.hours, day, there) : []
      })
      if (!isByPunches) return granted

      if (isSettled) {
        const hours = (former.get(staff_id, date) ?? 0) / rule.overtime_change_value
        return [...granted, ...brings(0, rounded(hours || 0), { rule, worth }, [])]
      }
      const others = without(present, stretches(asked.flatMap(({ pieces }) => pieces)))
      const pieces = others.flatMap(([from, to]) => days.besideOn(date, from, to))
      return [
        ...granted,
        ...brings(0, countedBy(rule, overtimeMinutes(rule, pieces)).hour, { rule, worth }, pieces),
      ]
    })
  }
}
