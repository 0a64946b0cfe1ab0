/*
 * Checks what `loosened` makes of a shift that is changed during the day, by comparing whole
 * results. The table covers being late, and the test after it the windows for punches. Since every
 * field is compared, one that slipped through from the later shift would show.
 */
import { parse } from 'valibot'
import { expect, it } from 'vitest'
import { loosened } from './loosened.ts'
import { segments } from './shift.ts'

const usual = {
  ...{
    show_clock_in_period: 0,
    relaxed_open: 0,
    clock_relax_once: 1,
    clock_relax_on_h: 0,
    clock_relax_on_m: 0,
  },
  ...{ clock_relax_off_h: 0, clock_relax_off_m: 0 },
  ...{ more_setting: 1, minutes_seriously_late: 30, minutes_of_serious_miners: 120 },
}
/**
 * Written without leading zeros, as `loosened` writes them: three hours are 3:0.
 */
const windows = (before: string, after: string) => ({
  ...{ start_work_before: before, start_work_after: after },
  ...{ start_closing_before: before, start_closing_after: after },
})
const segment = (fields: object = {}) =>
  parse(segments, [{ work_time: '09:00', closing_time: '18:00', ...fields }])
/**
 * In the first case 10 minutes become 90, which are held as 1 hour and 30 minutes.
 */
const relaxed = (minutes: number) => ({ relaxed_open: 1, clock_relax_on_m: minutes })

it.each([
  ['to come late', relaxed(10), relaxed(90), { ...relaxed(30), clock_relax_on_h: 1 }],
  ['no longer to come late', relaxed(10), { ...relaxed(90), relaxed_open: 0 }, relaxed(10)],
  [
    'to be more than late later',
    {},
    { minutes_seriously_late: 60, minutes_of_serious_miners: 90 },
    { minutes_seriously_late: 60 },
  ],
  ['to be no more than late', {}, { more_setting: 0 }, { more_setting: 0 }],
])('allows %s from now on only as far as that is more', (_, before, after, held) => {
  const values = segment()
  // Where `relaxed_open` is switched off, the 10 minutes of before stay, and the 90 given with it
  // count for nothing.
  expect(loosened({ ...usual, ...before, values }, { ...usual, ...after, values })).toEqual({
    ...usual,
    ...held,
    values,
  })
})

it('widens the times in which punches count, and keeps the hours of work', () => {
  const shift = (show_clock_in_period: number, fields: object) => ({
    ...{ ...usual, show_clock_in_period },
    values: segment(fields),
  })
  // Each window keeps the longer of its two lengths: 2:30 beats 1:0, and 3:0 beats 0:30. The start
  // at 08:00 waits for the next day.
  const before = shift(1, windows('1:0', '3:0'))
  expect(loosened(before, shift(1, { ...windows('2:30', '0:30'), work_time: '08:00' }))).toEqual(
    shift(1, windows('2:30', '3:0')),
  )
  // Without any, a punch counts for five hours, and who stays late leaves when he leaves.
  expect(loosened(before, shift(0, { closing_clock_in: 2 }))).toEqual(
    shift(1, { ...windows('5:0', '5:0'), start_closing_after: '24:0', closing_clock_in: 2 }),
  )
})
