/*
 * Feeds dayResult the facts of a single day and compares what comes out: the kind of day, the
 * hours worked, the days attended and the texts. Small builders make punches, shifts and requests
 * for time away, and judge fills in whatever facts a case leaves out and flattens the result into
 * one list. The cases go from planned shifts, lateness rules and corrections to people with free
 * hours, and end with requests that overlap.
 */
import { parse } from 'valibot'
import { describe, expect, it } from 'vitest'
import { FREE_DAY, freeHours, type PlannedDay } from '../groups/groups-plans.ts'
import { lengthOf, segments, workOf } from '../shifts/shift.ts'
import type { AwayTime } from './away.ts'
import { type DayFacts, DayKind, dayResult, Handling } from './day.ts'
import { type ClockRules, PunchStatus } from './slots.ts'

const DATE = '2026-03-09'
/**
 * Punches carry seconds, unlike the moments for away, now and since. Each one has the same
 * clocking_id, so no case here can tell punches apart by it.
 */
const at = (time: string, date = DATE) => ({ clocking_id: 1, time: `${date} ${time}:00` })
const punches = (...times: string[]) => times.map((time) => at(time))
/** "09:00-18:00", one for each part; the day rests from 12:00 to 13:00. */
function planned(...parts: string[]): PlannedDay {
  // A part that closes at an earlier clock time than it starts gets closing_type 2 and runs past
  // midnight: "22:00-06:00" compares "06:00" < "22:00". This needs two-digit hours, since the
  // times are compared as text.
  const shift = {
    shift_setting_id: 1,
    shift_name: '班',
    shift_hours: 1,
    values: parse(
      segments,
      parts.map((part) => ({
        work_time: part.slice(0, 5),
        closing_time: part.slice(6),
        closing_type: part.slice(6) < part.slice(0, 5) ? 2 : 1,
      })),
    ),
    open_rest_time: 1,
    rest_start_time: '12:00',
    rest_end_time: '13:00',
  }
  // The rest is already taken out of work, so "09:00-18:00" comes to 480 minutes, not 540.
  const work = workOf(shift)
  // It counts as one day however short the parts are; a case about a half-day shift has to set
  // days to 0.5 itself.
  return { shift, work, minutes: lengthOf(work), days: 1 }
}
/**
 * With closing_clock_in 2 on each part nobody has to punch when leaving, and the service makes
 * that punch. The shift is copied, so the plan that was passed in stays as it was.
 */
const unpunched = ({ shift, ...day }: PlannedDay): PlannedDay => ({
  ...day,
  shift: { ...shift!, values: shift!.values.map((one) => ({ ...one, closing_clock_in: 2 })) },
})
/**
 * A case names only what differs from a day on which somebody was due from 09:00 to 18:00 and
 * neither punched nor was away. Without now, the day counts as over.
 */
const judge = (facts: Partial<DayFacts>) => {
  const { kind, worked, attended, texts } = dayResult({
    date: DATE,
    planned: planned('09:00-18:00'),
    punches: [],
    away: [],
    ...facts,
  })
  // The order is kind, hours, days attended, then the texts spread out at the end, so a list with
  // three entries also proves that there was nothing to say.
  return [kind, worked / 60, attended, ...texts]
}
const away = (start: string, end: string, kind: AwayTime['kind'] = 'leave') => ({
  staff_approval_id: 1,
  kind,
  start_time: `${DATE} ${start}`,
  end_time: `${DATE} ${end}`,
})

// A plan may apply for only part of a day. In the cases with before, the stretches are minutes
// since midnight: 600 is 10:00, so coming at 09:50 is on time by the earlier group, while 540 is
// 09:00 and makes 09:30 late by 30 minutes.
describe('a day with its times', () => {
  // Hours are the overlap of the punches with what was owed: 09:30 to 18:00 less the rest is 7.5.
  // A part that lacks either punch counts 0, because workedIn gets NaN for it and the comparison
  // fails. With now, a leave not yet punched is no fault. Time away moves what is due: after leave
  // until 12:00 the work begins at 13:00, as the rest isn't owed, so 13:10 is 10 minutes late.
  it.each<[string, Partial<DayFacts>, (string | number)[]]>([
    ['on time', { punches: punches('08:55', '18:10') }, [DayKind.normal, 8, 1]],
    [
      'punched again and again',
      { punches: punches('08:55', '09:20', '12:00', '18:00') },
      [DayKind.normal, 8, 1],
    ],
    ['late', { punches: punches('09:30', '18:00') }, [DayKind.late, 7.5, 1, '上班迟到30分钟']],
    ['early', { punches: punches('09:00', '13:30') }, [DayKind.early, 3.5, 1, '下班早退270分钟']],
    [
      'forgot to leave',
      { punches: punches('09:05') },
      [DayKind.missing, 0, 1, '上班迟到5分钟', '下班缺卡（18:00）'],
    ],
    [
      'forgot to come',
      { punches: punches('17:59') },
      [DayKind.missing, 0, 1, '上班缺卡（09:00）', '下班早退1分钟'],
    ],
    ['never there', {}, [DayKind.absent, 0, 0, '旷工']],
    [
      'punched twice, and forgot to leave',
      { punches: punches('08:55', '09:20') },
      [DayKind.missing, 0, 1, '下班缺卡（18:00）'],
    ],
    [
      'forgot to come, and punched twice',
      { punches: punches('18:01', '18:20') },
      [DayKind.missing, 0, 1, '上班缺卡（09:00）'],
    ],
    ['still at work', { punches: punches('08:58'), now: `${DATE} 10:00` }, [DayKind.normal, 0, 1]],
    ['out for lunch', { punches: punches('08:58', '12:00'), now: `${DATE} 12:30` }, [DayKind.normal, 0, 1]],
    [
      'came after lunch',
      { punches: punches('13:30'), now: `${DATE} 15:00` },
      [DayKind.late, 0, 1, '上班迟到270分钟'],
    ],
    [
      'gone too early by now',
      { punches: punches('08:58', '17:00'), now: `${DATE} 18:00` },
      [DayKind.early, 7, 1, '下班早退60分钟'],
    ],
    [
      'away in the morning',
      { punches: punches('13:00', '18:00'), away: [away('09:00', '12:00')] },
      [DayKind.leave, 5, 0.5, '请假：09:00 至 12:00'],
    ],
    [
      'away, and late afterwards',
      { punches: punches('13:10', '18:00'), away: [away('09:00', '12:00', 'out')] },
      [DayKind.late, 5 - 1 / 6, 0.5, '上班迟到10分钟', '外出：09:00 至 12:00'],
    ],
    [
      'away all day',
      { away: [away('00:00', '24:00', 'trip')] },
      [DayKind.trip, 0, 0, '出差：00:00 至 24:00'],
    ],
    [
      'away until a minute to midnight',
      {
        planned: planned('16:00-00:00'),
        punches: punches('15:55', '20:02'),
        away: [away('20:00', '23:59')],
      },
      [DayKind.leave, 4, 0.5, '请假：20:00 至 23:59'],
    ],
    [
      'away for a morning that is a whole shift',
      { planned: { ...planned('09:00-12:00'), days: 0.5 }, away: [away('09:00', '12:00')] },
      [DayKind.leave, 0, 0, '请假：09:00 至 12:00'],
    ],
    ...[
      ['09', '11', '出差：09:00起'],
      ['08', '10', '出差'],
      ['07', '09', '出差：至18:00'],
    ].map(([first, last, text]): [string, Partial<DayFacts>, (string | number)[]] => [
      `away from ${first} to ${last}`,
      {
        away: [
          {
            ...away('', '', 'trip'),
            start_time: `2026-03-${first} 09:00`,
            end_time: `2026-03-${last} 18:00`,
          },
        ],
      },
      [DayKind.trip, 0, 0, text!],
    ]),
    [
      'in two parts',
      {
        planned: planned('09:00-12:00', '14:00-18:00'),
        punches: punches('09:00', '12:03', '13:50', '17:50'),
      },
      [DayKind.early, 7 - 1 / 6, 1, '下班早退10分钟'],
    ],
    [
      'at night',
      { planned: planned('22:00-06:00'), punches: [at('21:50'), at('06:05', '2026-03-10')] },
      [DayKind.normal, 8, 1],
    ],
    [
      'left when nobody has to punch',
      { planned: unpunched(planned('09:00-18:00')), punches: punches('09:00') },
      [DayKind.normal, 8, 1],
    ],
    [
      'nobody came where leaving is punched by the service',
      { planned: unpunched(planned('09:00-18:00')) },
      [DayKind.absent, 0, 0, '旷工'],
    ],
    ['entered at noon', { punches: punches('18:00'), since: `${DATE} 12:00` }, [DayKind.normal, 8, 1]],
    [
      'came at noon from a group that began an hour later',
      { punches: punches('09:50', '18:00'), since: `${DATE} 12:00`, before: [[600, 1080]] },
      [DayKind.normal, 8, 1],
    ],
    [
      'came at noon from a group that began at the same time',
      { punches: punches('09:30', '18:00'), since: `${DATE} 12:00`, before: [[540, 1080]] },
      [DayKind.late, 7.5, 1, '上班迟到30分钟'],
    ],
    [
      'stayed until after midnight',
      { punches: [at('09:00'), at('00:10', '2026-03-10')] },
      [DayKind.normal, 8, 1],
    ],
    [
      'worked overtime until midnight',
      { punches: [at('09:00'), at('00:10', '2026-03-10')], overtime: [[1080, 1440]] },
      [DayKind.normal, 8, 1],
    ],
    ['free', { planned: FREE_DAY, punches: punches('10:00') }, [DayKind.rest, 0, 0]],
  ])('%s', (_, facts, expected) => expect(judge(facts)).toEqual(expected))

  // Both switches, relaxed_open and more_setting, are off here, so each case turns on just the one
  // that it is about and the other numbers stay without effect.
  const rules: ClockRules = {
    show_clock_in_period: 0,
    relaxed_open: 0,
    clock_relax_once: 1,
    clock_relax_on_h: 0,
    clock_relax_on_m: 15,
    clock_relax_off_h: 0,
    clock_relax_off_m: 0,
    more_setting: 0,
    minutes_seriously_late: 30,
    minutes_of_serious_miners: 120,
  }
  // The limits belong to the stricter side for serious lateness: exactly 30 minutes is serious and
  // exactly 120 is as good as absent. Both have the kind veryLate, since faultIn only asks whether
  // the lateness is above the plain one; the text tells them apart.
  it.each<[string, Partial<ClockRules>, string[], DayKind, string[]]>([
    ['15 minutes are nothing', { relaxed_open: 1 }, ['09:15', '18:00'], DayKind.normal, []],
    ['16 are all of them', { relaxed_open: 1 }, ['09:16', '18:00'], DayKind.late, ['上班迟到16分钟']],
    ['serious', { more_setting: 1 }, ['09:30', '18:00'], DayKind.veryLate, ['上班严重迟到30分钟']],
    ['as good as absent', { more_setting: 1 }, ['11:00', '18:00'], DayKind.veryLate, ['上班旷工迟到120分钟']],
  ])('is judged by its rules: %s', (_, changed, times, kind, texts) => {
    const result = judge({ punches: punches(...times), rules: { ...rules, ...changed } })
    // Hours and days attended are cut out, so these cases fix only the kind and the wording.
    expect([result[0], ...result.slice(3)]).toEqual([kind, ...texts])
  })

  it('has the punches that the service makes, on time', () => {
    const last = (now?: string) =>
      dayResult({
        date: DATE,
        planned: unpunched(planned('09:00-18:00')),
        punches: punches('09:00', '17:20'),
        away: [],
        now,
      }).slots.at(-1)
    // The punch at 17:20 doesn't close the slot, for leaving isn't punched by people here. Until
    // 18:00 it stays open.
    expect(last(`${DATE} 17:59`)).toMatchObject({ status: PunchStatus.open })
    const made = { status: PunchStatus.normal, punch: { time: `${DATE} 18:00:00` } }
    // From 18:00 on the minute, and also once the day is over, the slot has a punch at 18:00:00
    // and not the one of 17:20.
    expect([last(`${DATE} 18:00`), last()]).toMatchObject([made, made])
  })

  it('is what a correction says, whatever was punched', () => {
    const row = (type: 1 | 2, due: string, time: string, status: 1 | 2 | 5 | 6) => ({
      part: 1,
      type,
      due: `${DATE} ${due}`,
      clock_time: `${DATE} ${time}`,
      status,
    })
    // The punch at 09:30 would make the day late by 30 minutes; where that text is absent, the
    // correction has taken the place of the punches.
    const corrected = (day_type: number, ...rows: ReturnType<typeof row>[]) =>
      judge({ punches: punches('09:30'), correction: { day_type, rows } })
    const [comes, leaves] = [row(1, '09:00', '09:00', 1), row(2, '18:00', '17:50', 6)]
    // Leaving at 17:50 when 18:00 was due is 10 minutes early, so 8 hours lose a sixth. With
    // status 1 the fault goes, but the hours still follow the corrected time.
    expect(corrected(Handling.attendance, comes, leaves)).toEqual([
      DayKind.early,
      8 - 1 / 6,
      1,
      '下班早退10分钟',
    ])
    // Who keeps the records may let it pass.
    expect(corrected(Handling.attendance, comes, { ...leaves, status: 1 })).toEqual([
      DayKind.normal,
      8 - 1 / 6,
      1,
    ])
    expect(corrected(Handling.absent)).toEqual([DayKind.absent, 0, 0, '旷工'])
    // That is about the time that he owed.
    const absent = (end: string) =>
      judge({ away: [away('09:00', end)], correction: { day_type: Handling.absent, rows: [] } })
    // Leave until 12:00 still leaves 13:00 to 18:00 owed, so the absence stands.
    expect(absent('12:00')).toEqual([DayKind.absent, 0, 0, '旷工', '请假：09:00 至 12:00'])
    // Leave until 18:00 leaves nothing owed, so dayResult passes over the correction and the leave
    // names the day.
    expect(absent('18:00')).toEqual([DayKind.leave, 0, 0, '请假：09:00 至 18:00'])
    // It was free then, and is worked by the plan of now; or the other way round.
    expect(corrected(Handling.rest)).toEqual([DayKind.missing, 0, 1, '上班迟到30分钟', '下班缺卡（18:00）'])
    const correction = { day_type: Handling.attendance, rows: [comes, leaves] }
    // A plan of 0 minutes leads to freeDay, which reads corrected rows only where overtime was
    // allowed, and its kind doesn't depend on them.
    expect(judge({ planned: FREE_DAY, correction })).toEqual([DayKind.rest, 0, 0])
  })
})

it('counts the hours of people who come and go as they like', () => {
  // Half a day is worth 4 hours here; what isn't given is filled in by the schema. By the results
  // below, 9 hours make a whole day and 5 a half.
  const free = (more: object) =>
    parse(freeHours, { weekday: [], working_hours_half_open: 1, working_hours_half: 4, ...more })
  // The hours may lie anywhere between midnight and midnight, hence a stretch of 1440 minutes, but
  // no more than 480 of them are owed.
  const day = { work: [[0, 1440]] as const, minutes: 480, days: 1 }
  const of = (times: string[], more = {}, ...aways: ReturnType<typeof away>[]) =>
    judge({ planned: day, free: free(more), punches: punches(...times), away: aways })
  // Only the first and last punch count: 10:00 to 19:00 is 9 hours, with nothing taken off for the
  // one at 12:00 or for a rest.
  expect(of(['10:00', '12:00', '19:00'])).toEqual([DayKind.normal, 9, 1])
  expect(of(['10:00', '15:00'])).toEqual([DayKind.normal, 5, 0.5])
  // With working_clock_type 2 the punches go in pairs, so the gap from 12:00 to 14:00 isn't
  // worked: 2 and 2 hours.
  expect(of(['10:00', '12:00', '14:00', '16:00'], { working_clock_type: 2 })).toEqual([
    DayKind.normal,
    4,
    0.5,
  ])
  // He has punched, yet 0 hours are worth 0 days. No time is named, as none was due.
  expect(of(['10:00'])).toEqual([DayKind.missing, 0, 0, '下班缺卡'])
  // Who punches each time forgets to leave, or to come when he can't have done a day's work before midnight.
  const inTurns = (...times: string[]) => of(times, { working_clock_type: 2 }).slice(3)
  // Eight hours after 10:00 is 18:00.
  expect(inTurns('10:00')).toEqual(['下班缺卡（18:00）'])
  // Eight hours after 18:05 would pass midnight, so the punch is taken for a leave, and coming was
  // due eight hours earlier.
  expect(inTurns('18:05')).toEqual(['上班缺卡（10:05）'])
  // From 09:00 to 12:00 three of the eight hours are done; the other five before 18:05 give 13:05.
  expect(inTurns('09:00', '12:00', '18:05')).toEqual(['上班缺卡（13:05）'])
  expect(of([])).toEqual([DayKind.absent, 0, 0, '旷工'])
  // Who was away for a day's work owes nothing more; who was for half of it owes the other half.
  expect(of([], {}, away('09:00', '17:00'))).toEqual([DayKind.leave, 0, 0, '请假：09:00 至 17:00'])
  // The 4 hours away are added to the 4 worked, which makes a whole day; the half day of leave
  // then comes off, so 0.5 is attended.
  expect(of(['13:00', '17:00'], {}, away('08:00', '12:00'))).toEqual([
    DayKind.leave,
    4,
    0.5,
    '请假：08:00 至 12:00',
  ])
  // Until noon he is away for half a day, however long that was, and so he is from noon on.
  const before = { ...away('', '12:00'), start_time: '2026-03-08 09:00' }
  expect(of(['13:00', '18:00'], {}, before)).toEqual([DayKind.leave, 5, 0.5, '请假：至12:00'])
  expect(of([], {}, before)).toEqual([DayKind.absent, 0, 0, '旷工', '请假：至12:00'])
  const after = { ...away('12:00', ''), end_time: '2026-03-11 18:00' }
  expect(of(['09:30', '12:00'], {}, after)).toEqual([DayKind.leave, 2.5, 0.5, '请假：12:00起'])
  const evening = away('12:00', '21:00', 'trip')
  // Nine hours away are more than the 480 minutes of a day, but from noon on they count as half a
  // day. The morning stays owed, and its 2.5 hours are counted.
  expect(of(['09:30', '12:00'], {}, evening)).toEqual([DayKind.trip, 2.5, 0.5, '出差：12:00 至 21:00'])

  // Some hours of leave on a trip are no less than the whole day.
  const onTrip = { ...away('', '', 'trip'), start_time: '2026-03-08 09:00', end_time: '2026-03-10 18:00' }
  const facts = {
    date: DATE,
    planned: day,
    free: free({}),
    punches: [],
    away: [onTrip, away('10:00', '12:00')],
  }
  // The leave takes its 120 minutes out of the trip, which keeps 360, so together they are exactly
  // one day and not more.
  expect(dayResult(facts).away.map(({ minutes, days }) => [minutes, days])).toEqual([
    [360, 0.75],
    [120, 0.25],
  ])

  // The due moment equals the punch, so no corrected row is late or early.
  const put = (type: 1 | 2, clock_time: string) => ({
    part: 1,
    type,
    due: clock_time,
    clock_time,
    status: 1 as const,
  })
  const rows = [put(1, `${DATE} 20:00`), put(2, '2026-03-10 01:30')]
  // The day runs from 06:00 to 06:00 of the next, 360 to 1800. From 20:00 to 01:30 is 1200 to
  // 1530, or 5.5 hours; with an end at 1440 only 4 would count.
  const late = { ...day, work: [[360, 1800]] as const }
  const correction = { day_type: Handling.attendance, rows }
  expect(judge({ planned: late, free: free({}), correction })).toEqual([DayKind.normal, 5.5, 0.5])
})

// The parts may not add up to more than their union. Of the two outings, the first has 10:00 to
// 12:00; the second keeps 13:00 to 14:00, because the hour before is the rest.
it.each<[string, ReturnType<typeof away>[], [kind: string, minutes: number, days: number][]]>([
  [
    'the same trip twice',
    [away('09:00', '18:00', 'trip'), away('00:00', '24:00', 'trip')],
    [['trip', 480, 1]],
  ],
  [
    'leave on a trip, which began earlier',
    [away('00:00', '24:00', 'trip'), away('13:00', '18:00')],
    [
      ['trip', 180, 0.5],
      ['leave', 300, 0.5],
    ],
  ],
  [
    'two outings that overlap',
    [away('10:00', '12:00', 'out'), away('11:00', '14:00', 'out')],
    [
      ['out', 120, 0.25],
      ['out', 60, 0.125],
    ],
  ],
])('counts time once that several requests cover: %s', (_, requests, counted) => {
  const facts = { date: DATE, planned: planned('09:00-18:00'), punches: [], away: requests }
  // A request whose time is counted by another stays in the result with 0 minutes, so it is
  // dropped before comparing.
  const those = dayResult(facts).away.filter(({ minutes }) => minutes)
  expect(those.map(({ kind, minutes, days }) => [kind, minutes, days])).toEqual(counted)
})
