/*
 * Checks `readWritten` against tables of what people type, one for each kind of field, where
 * `undefined` marks a text that must stay unread. The tables are flattened into one test per text,
 * with the same fixed `today` for each, since a text without a year depends on it. A separate test
 * moves that day to where the nearest match lies in another year.
 */
import dayjs from 'dayjs'
import { expect, it } from 'vitest'
import { type Asked, readWritten } from './written.ts'

/**
 * Nearest counts both ways: from here '12-30' is three days back and falls in 2026, while '2-8'
 * lies ahead in 2027.
 */
const today = dayjs('2027-01-02T10:00')
/**
 * Keys without quotes become strings, too; '0212' and '0830' need theirs to keep the zero.
 */
const cases: Record<Asked, Record<string, string | undefined>> = {
  date: {
    '2027-01-05': '2027-01-05',
    '1/4': '2027-01-04',
    '12-30': '2026-12-30',
    '2-8': '2027-02-08',
    '2.10': '2027-02-10',
    '2。10': '2027-02-10',
    '2027 2 10': '2027-02-10',
    '0212': '2027-02-12',
    20270108: '2027-01-08',
    '2027年1月8日': '2027-01-08',
    '１月８日': '2027-01-08',
    '2027 年 1 月 8 日': '2027-01-08',
    '2027/1/15 0:00': '2027-01-15',
    '2027-04-31': undefined,
    '2-29': '2028-02-29',
    '2027-2-29': undefined,
    11: undefined,
    2027: undefined,
    '2026-9': undefined,
    '2027-1-5 至 2027-1-8': undefined,
    明天: undefined,
  },
  datetime: {
    '1/2 19:00': '2027-01-02 19:00:00',
    '2027-01-05 930': '2027-01-05 09:30:00',
    '2027-01-05 9': '2027-01-05 09:00:00',
    '2027-01-05 9.30': '2027-01-05 09:30:00',
    '2027-01-05 0830': '2027-01-05 08:30:00',
    '1月8日14：05': '2027-01-08 14:05:00',
    '2027-01-05T09:30:15': '2027-01-05 09:30:15',
    '2027-01-05 24:00': '2027-01-06 00:00:00',
    '2027-01-05': '2027-01-05 00:00:00',
    '2027年1月15日 14:00-18:00': undefined,
    '2027-01-05 9:75': undefined,
    '2027-01-05 2530': undefined,
    '19:00': undefined,
  },
  month: {
    '2026年9月': '2026-09',
    '2026-9': '2026-09',
    202609: '2026-09',
    '9月': '2026-09',
    '2026-09-15': '2026-09',
    '2026-13': undefined,
    2026: undefined,
  },
  time: {
    930: '09:30',
    '0830': '08:30',
    '9:30': '09:30',
    '09:30:15': '09:30',
    '9点30分': '09:30',
    '9时30分': '09:30',
    '9.30': '09:30',
    '9；30': '09:30',
    '24:00': '00:00',
    '25:00': undefined,
    1875: undefined,
    9: undefined,
  },
}

it.each(
  Object.entries(cases).flatMap(([asked, read]) =>
    Object.entries(read).map(([text, written]) => [asked as Asked, text, written] as const),
  ),
)('reads for a %s what is written as %s', (asked, text, written) =>
  expect(readWritten(text, asked, today)).toBe(written),
)

// The leap day of 2028 is 703 days back, that of 2032 is 758 days ahead. In the years between,
// `Date` rolls 29 February over into March, so they drop out.
it('means the nearest leap day, however far that is', () =>
  expect(readWritten('2-29', 'date', dayjs('2030-02-01'))).toBe('2028-02-29'))
