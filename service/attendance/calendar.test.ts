/*
 * Checks how time away becomes hours and days, and which days are holidays. `dayBy` makes planned
 * days from a plan, the public holidays and, for `shiftDay`, a made-up shift; these days then go
 * through `workedBetween`, `halvesByDay` or `halvesOn`. The holiday lists are compared directly
 * with `holidaysIn`, by month or gathered for a year.
 */
import { parse } from 'valibot'
import { expect, it } from 'vitest'
import { type Half, halvesByDay, halvesOf, halvesOn, totalOf, workedBetween } from './calendar.ts'
import { AttendanceType, type AttendancePlan, dayBy, readPlan, USUAL_PLAN } from './groups/groups-plans.ts'
import { holidaysIn, publicHolidays } from './holidays.ts'
import { clockOf, segments, type Stretch } from './shifts/shift.ts'

/**
 * No shift is ever found here, so a day depends on its plan and the public holidays alone.
 */
const daysOf = (plan: AttendancePlan) => (date: string) =>
  dayBy(plan, date, { shift: () => undefined, holidays: publicHolidays })
const days = daysOf(USUAL_PLAN)

// From 11:30 to 13:30 lunch leaves 60 of 480 minutes, 0.125 of a day, rounded to 0.13. From Friday
// 17:00 to Monday 09:20 it is 60 + 20 minutes, hence 1.33 hours. An end before the start must give
// 0, not a negative time.
it('counts working time, without nights, lunch, weekends and holidays', () => {
  for (const [start, end, hour, day] of [
    ['2026-03-11 09:00', '2026-03-11 18:00', 8, 1],
    ['2026-03-11 11:30', '2026-03-11 13:30', 1, 0.13],
    ['2026-03-13 17:00', '2026-03-16 09:20', 1.33, 0.17],
    ['2026-03-11 12:10', '2026-03-11 12:50', 0, 0],
    ['2026-03-11 19:00', '2026-03-12 08:00', 0, 0],
    // Ten days around the new year, of which a Saturday is worked and nine days are free.
    ['2026-02-14 00:00', '2026-02-24 23:59', 16, 2],
    ['2026-03-12 09:00', '2026-03-11 18:00', 0, 0],
  ] as const)
    expect([start, end, workedBetween(days, start, end)]).toEqual([start, end, { hour, day }])
})

// A stay within one day counts in full, but at most 8 hours: 14:00 to 21:00 is 7. One that touches
// or crosses midnight counts only what lies between 09:00 and 18:00, so 14:00 to 11:00 the next
// day is 4 + 2 hours. An end at 23:59 counts as midnight, which is why it gives 4 hours and not
// 10.
it.each<[string, start: string, end: string, hour: number]>([
  ['within a day', '17 14:00', '17 21:00', 7],
  ['until late', '17 09:00', '17 21:00', 8],
  ['over midnight', '17 14:00', '18 11:00', 6],
  ['from midnight on', '17 00:00', '17 12:00', 3],
  ['until midnight', '17 14:00', '17 23:59', 4],
  ['for two days, as others come and go', '17 10:00', '18 17:00', 16],
  ['in the night', '17 20:00', '18 07:00', 0],
  ['over a weekend', '13 16:00', '16 09:00', 2],
])('counts no nights of who comes and goes as he likes: %s', (_, start, end, hour) => {
  const weekday = [1, 2, 3, 4, 5].map((day) => ({ weekday: day, check: 1 }))
  // The hour at which the working day starts must not change the result.
  for (const working_day_start of ['00:00', '05:00'])
    expect(
      workedBetween(
        daysOf(readPlan(AttendanceType.free, { weekday, working_day_start })),
        `2026-03-${start}`,
        `2026-03-${end}`,
      ).hour,
    ).toBe(hour)
})

it('counts whole and half days, and free ones where they count', () => {
  // Without a half, the first or last day counts from its beginning or to its end.
  const between = (start: string, from: Half | undefined, end: string, to?: Half, natural = false) =>
    totalOf([...halvesByDay(days, { date: start, half: from }, { date: end, half: to }, { natural })]).day
  // Friday afternoon to Monday afternoon is 0.5 + 1, as the weekend adds nothing. With `natural`
  // the nine dates from the 14th to the 22nd all count.
  expect([
    between('2026-03-11', undefined, '2026-03-11'),
    between('2026-03-11', 'morning', '2026-03-11', 'morning'),
    between('2026-03-11', 'afternoon', '2026-03-12', 'morning'),
    between('2026-03-13', 'afternoon', '2026-03-16', 'afternoon'),
    // It begins and ends on a free day, of which no half is taken off.
    between('2026-03-14', 'afternoon', '2026-03-22', 'morning'),
    between('2026-03-14', undefined, '2026-03-15'),
    between('2026-03-14', undefined, '2026-03-22', undefined, true),
    // From one year to the next.
    between('2026-12-31', undefined, '2027-01-04'),
  ]).toEqual([1, 0.5, 1, 1.5, 5, 0, 9, 2])
})

it('knows a holiday from the days that are only free, or worked, because of it', () => {
  // These hide the outer `days`: each is the day of the month with its joined texts, so that a
  // named holiday, a free day and a worked one stay distinct.
  const days = holidaysIn('202610').map(({ date, holiday_or_cn, holiday_value_cn }) => [
    Number(date.slice(6)),
    holiday_or_cn + holiday_value_cn,
  ])
  expect(days).toEqual([
    ...[1, 2, 3].map((day) => [day, '国庆节']),
    ...[4, 5, 6, 7].map((day) => [day, '放假']),
    [10, '补班'],
  ])
})

/**
 * Months are padded to two digits for `holidaysIn`, and the year is cut off each date, which
 * leaves entries such as `0101元旦`.
 */
const holidaysOf = (year: number) =>
  Array.from({ length: 12 }, (_, month) => holidaysIn(`${year}${String(month + 1).padStart(2, '0')}`))
    .flat()
    .map(({ date, holiday_or_cn, holiday_value_cn }) => date.slice(4) + holiday_or_cn + holiday_value_cn)

const NATIONAL = ['1001国庆节', '1002国庆节', '1003国庆节']

it('knows the holidays of years for which nothing has been announced', () => {
  expect(holidaysOf(2028)).toEqual([
    ...['0101元旦', '0103放假', '0125春节', '0126春节', '0127春节', '0128春节', '0404清明节'],
    ...['0501劳动节', '0502劳动节', '0528端午节', '0529放假'],
    // The festival of the moon falls on the third of October.
    ...[...NATIONAL, '1004放假', '1005放假'],
  ])
  // Planned days have to follow the computed holidays too: Wednesday the 26th is free, while
  // Monday the 31st has its usual 480 minutes.
  expect([days('2028-01-26'), days('2028-01-31')].map(({ minutes }) => minutes)).toEqual([0, 480])
  // A year too far ahead gives an empty list instead of an error.
  expect(holidaysIn('220002')).toEqual([])
})

// In 2027 the first two days of May are a Saturday and a Sunday, so the 3rd and 4th are free
// instead. In October 2044 the second such day passes over the 5th, a holiday itself, to the 6th.
it.each([
  ['on a whole weekend', 2027, '05', ['0501劳动节', '0502劳动节', '0503放假', '0504放假']],
  ['within a holiday', 2027, '02', ['0205春节', '0206春节', '0207春节', '0208春节', '0209放假', '0210放假']],
  ['around another one', 2044, '10', [...NATIONAL, '1004放假', '1005中秋节', '1006放假']],
  ['where it was announced', 2026, '04', ['0404放假', '0405清明节', '0406放假']],
])('makes up for legal days on the next working ones: %s', (_, year, month, free) =>
  expect(holidaysOf(year).filter((day) => day.startsWith(month))).toEqual(free),
)

// Two stretches are parted at their gap. One or three are cut where half of the work is done: of
// three times 120 minutes, 180 are reached 60 minutes into the second, at 660 + 60 = 720.
it.each([
  [
    [
      [540, 720],
      [780, 1080],
    ],
    [540, 720],
    [780, 1080],
  ],
  [[[720, 1200]], [720, 960], [960, 1200]],
  [
    [
      [480, 600],
      [660, 780],
      [840, 960],
    ],
    [480, 720],
    [720, 960],
  ],
] as [Stretch[], Stretch, Stretch][])('halves a day of %j', (work, morning, afternoon) =>
  expect(halvesOf(work)).toEqual({ morning, afternoon }),
)

/** A shift of some parts, such as "09:00-12:00", with a rest in the first one. */
const shiftDay = (parts: string[], rest = '', shift_hours = 1) =>
  dayBy(USUAL_PLAN, '2026-03-11', {
    holidays: publicHolidays,
    // Whatever shift is asked for, it is this one. The slices take the times before and after the
    // dash.
    shift: () => ({
      ...{ shift_setting_id: 1, shift_name: '', shift_hours },
      values: parse(
        segments,
        parts.map((part) => ({ work_time: part.slice(0, 5), closing_time: part.slice(6) })),
      ),
      ...{ open_rest_time: 1, rest_start_time: rest.slice(0, 5), rest_end_time: rest.slice(6) },
    }),
  })

// The parts of the shift decide, not the pieces that a rest makes of them: the two parts with a
// rest make three pieces, yet are parted at their gap. Three parts of 210, 180 and 120 minutes are
// cut after 255, which is 45 minutes past 13:30. In a short shift, the half without work is empty
// and begins and ends at the same time.
it.each<[string, ReturnType<typeof shiftDay>, morning: string, afternoon: string]>([
  ['with a rest', shiftDay(['09:00-18:00'], '12:00-13:00'), '09:00-12:00', '13:00-18:00'],
  [
    'of two parts, one with a rest',
    shiftDay(['08:00-14:00', '16:00-20:00'], '11:00-12:00'),
    '08:00-14:00',
    '16:00-20:00',
  ],
  ['of three parts', shiftDay(['08:00-11:30', '13:30-16:30', '18:00-20:00']), '08:00-14:15', '14:15-20:00'],
  [
    'of three parts, one with a rest',
    shiftDay(['08:00-12:00', '13:30-16:30', '18:00-20:00'], '10:00-10:30'),
    '08:00-14:15',
    '14:15-20:00',
  ],
  ['that is a morning', shiftDay(['09:00-12:00'], '', 0.5), '09:00-12:00', '12:00-12:00'],
  ['that is an afternoon', shiftDay(['13:00-17:00'], '', 0.5), '13:00-13:00', '13:00-17:00'],
  ['around noon that counts half a day', shiftDay(['10:00-14:00'], '', 0.5), '10:00-14:00', '10:00-14:00'],
])('halves a shift %s', (_, planned, morning, afternoon) => {
  // The morning comes first because `halvesOn` puts it first in what it returns.
  const times = Object.values(halvesOn(planned)).map((half) => half.map(clockOf).join('-'))
  expect(times).toEqual([morning, afternoon])
})

it('takes a shift that is a morning or an afternoon as a whole, and once', () => {
  const taken = (planned: ReturnType<typeof shiftDay>) =>
    (
      [
        ['morning', 'morning'],
        ['afternoon', 'afternoon'],
        ['morning', 'afternoon'],
      ] as const
    ).map(([from, to]) => {
      // A Saturday does no harm here, since the planned day is handed over for whatever date is
      // asked.
      const date = '2026-03-14'
      return totalOf([...halvesByDay(() => planned, { date, half: from }, { date, half: to })]).day
    })
  // The afternoon of a morning shift has no share, so nothing is taken for it.
  expect(taken(shiftDay(['09:00-12:00'], '', 0.5))).toEqual([0.5, 0, 0.5])
  expect(taken(shiftDay(['13:00-17:00'], '', 0.5))).toEqual([0, 0.5, 0.5])
  // Around noon each half stands for the whole shift. Both together would be 2, but the share is
  // capped at 1, so 0.5 days are taken and not 1.
  expect(taken(shiftDay(['10:00-14:00'], '', 0.5))).toEqual([0.5, 0.5, 0.5])
})
