import { type ClockRules, lengthOfWindow, WINDOW } from '../results/slots.ts'
import { DAY, type ShiftSegment } from './shift.ts'

interface ShiftRules extends ClockRules {
  values: readonly ShiftSegment[]
}
/** For how many minutes a punch counts where a shift doesn't say so: whoever stays late leaves when he leaves. */
const USUAL = {
  start_work_before: WINDOW,
  start_work_after: WINDOW,
  start_closing_before: WINDOW,
  start_closing_after: DAY,
}
const WINDOWS = Object.keys(USUAL) as (keyof typeof USUAL)[]

const inParts = (minutes: number) => [Math.floor(minutes / 60), minutes % 60] as const
/** What is switched off allows nothing. */
function allowances({ relaxed_open, clock_relax_once, ...one }: ShiftRules) {
  if (!relaxed_open) return { once: 1, coming: 0, leaving: 0 }
  const coming = one.clock_relax_on_h * 60 + one.clock_relax_on_m
  const leaving = one.clock_relax_off_h * 60 + one.clock_relax_off_m
  return { once: clock_relax_once, coming, leaving }
}

/**
 * A shift for the rest of the day on which it changes: what it allows from now on counts at once, such as to come later
 * or to punch earlier. Hours of work, and whatever gets stricter, wait for the next day.
 */
export function loosened<S extends ShiftRules>(before: S, after: S): S {
  const [was, is] = [allowances(before), allowances(after)]
  const [clock_relax_on_h, clock_relax_on_m] = inParts(Math.max(was.coming, is.coming))
  const [clock_relax_off_h, clock_relax_off_m] = inParts(Math.max(was.leaving, is.leaving))
  const most = (name: Exclude<keyof ShiftRules, 'values'>) => Math.max(before[name], after[name])
  const show_clock_in_period = most('show_clock_in_period')

  const values = before.values.map((then, index) => {
    const now = after.values[index] ?? then
    const lengthIn = (shift: ShiftRules, segment: ShiftSegment, name: keyof typeof USUAL) =>
      lengthOfWindow(shift.show_clock_in_period ? segment[name] : '', USUAL[name])
    const widest = WINDOWS.map((name) => [
      name,
      inParts(Math.max(lengthIn(before, then, name), lengthIn(after, now, name))).join(':'),
    ])
    return {
      ...then,
      ...(show_clock_in_period && (Object.fromEntries(widest) as Record<keyof typeof USUAL, string>)),
      // Where nobody has to punch, the service does.
      work_clock_in: Math.max(then.work_clock_in, now.work_clock_in),
      closing_clock_in: Math.max(then.closing_clock_in, now.closing_clock_in),
    }
  })
  return {
    ...before,
    values,
    show_clock_in_period,
    relaxed_open: most('relaxed_open'),
    clock_relax_once: Math.max(was.once, is.once),
    clock_relax_on_h,
    clock_relax_on_m,
    clock_relax_off_h,
    clock_relax_off_m,
    // Without it, nobody is more than late.
    more_setting: Math.min(before.more_setting, after.more_setting),
    minutes_seriously_late: most('minutes_seriously_late'),
    minutes_of_serious_miners: most('minutes_of_serious_miners'),
  }
}
