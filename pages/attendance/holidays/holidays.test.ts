/*
 * Checks what the calendar writes on a day: the tag for a holiday or a moved day, and the name of
 * its lunar date.
 */
import { expect, it } from 'vitest'
import { tagsOf } from './holidays.ts'
import { lunarDay } from './lunar.ts'

it('names holidays, and the days that are free or worked for them', () => {
  const day = (
    date: string | number,
    holiday_legal: number,
    holiday_value: number,
    holiday_value_cn = '',
  ) => ({
    date,
    holiday_legal,
    holiday_value,
    holiday_value_cn,
    holiday_or_cn: '国庆节',
  })
  const days = [
    day(20261001, 1, 1),
    day('20261010', 0, 3, '补班'),
    day('20261003', 1, 2, '放假'),
    day('20261012', 0, 0),
  ]
  expect([...tagsOf(days)]).toEqual([
    ['2026-10-01', '国庆节'],
    ['2026-10-10', '补班'],
    ['2026-10-03', '放假'],
  ])
})

// Without a zone the time is local, and `lunarDay` formats locally too, so the date holds wherever
// this runs.
it.each([
  ['2026-02-16', '腊月廿九'],
  ['2026-02-17', '正月初一'],
  ['2025-07-25', '闰六月初一'],
  ['2027-01-07', '冬月三十'],
  ['2027-02-06', '正月初一'],
])('knows %s as %s', (date, name) => expect(lunarDay(new Date(`${date}T00:00`))).toBe(name))
