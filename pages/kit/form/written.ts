import dayjs, { type Dayjs } from 'dayjs'

/** What a field can ask for, as its calendar is told. */
const FORMATS = { date: 'YYYY-MM-DD', datetime: 'YYYY-MM-DD HH:mm:ss', month: 'YYYY-MM', time: 'HH:mm' }
export type Asked = keyof typeof FORMATS

/** A time follows its day: 2027/1/15 9:30, 1月15日 930, 1-15 9. */
const MOMENT = /^(.+?[日号\sT,]|\d{8}|\d{4}[-/.]\d\d[-/.]\d\d)\s*(\d{3,4}|\d\d?(?:[:点时.。;]\S*)?)$/
const WEEKDAY = /\(?(?:周|星期)[一二三四五六日天]\)?/
const CLOCK = /^(\d\d?)(?:[:点时.。;,/\s-](\d\d?)?|(\d\d))分?(?::(\d\d)(?:\.\d+)?)?$/

/** How far into the day it is; nothing where there is no such time. */
function secondsIn(text: string) {
  const [, hours, minutes, digits, seconds = 0] = CLOCK.exec(text) ?? []
  const [m, s] = [Number(minutes ?? digits ?? 0), Number(seconds)]
  const all = Number(hours) * 3600 + m * 60 + s
  return m < 60 && s < 60 && all <= 86_400 ? all : undefined
}

/** Year, month and day, as far as they are told. */
function partsOf(text: string) {
  const told = text
    .trim()
    .replace(/\s*[-/.。,年月日号T]$/, '')
    .replaceAll(/\s*[-/.。、,年月]\s*|\s+/g, '-')
  const [, ...digits] = /^(\d{4}(?=\d\d))?(\d\d)(\d\d)?$/.exec(told) ?? []
  const parts = digits.length ? digits.filter(Boolean) : told.split('-')
  if (!parts.every((part) => /^\d+$/.test(part!))) return []
  const numbers = parts.map(Number)
  return numbers[0]! > 1000 ? numbers : [undefined, ...numbers]
}

/** Without a year, the nearest such day is meant. */
function dayIn(text: string, today: Dayjs, inMonths: boolean) {
  const [year, month = 0, day = inMonths ? 1 : 0, ...more] = partsOf(text)
  // A leap day is four years from the next.
  const years = year ? [year] : [0, -1, 1, -2, 2, -3, 3, -4, 4].map((by) => today.year() + by)
  return years
    .map((one) => dayjs(new Date(one, month - 1, day)))
    .filter((one) => one.month() === month - 1 && one.date() === day && !more.length)
    .toSorted((a, b) => Math.abs(a.diff(today)) - Math.abs(b.diff(today)))[0]
}

/**
 * A day, a month or a time as people write it, for the calendar of the field in which it stands; nothing where it can't
 * be read, or isn't there: `readWritten('1月8日 930', 'datetime')` // 2027-01-08 09:30:00
 */
export function readWritten(text: string, asked: Asked, today = dayjs()): string | undefined {
  const plain = text.normalize('NFKC').replace(WEEKDAY, ' ').trim()
  const at = (day?: Dayjs, seconds?: number) =>
    seconds === undefined ? undefined : day?.add(seconds, 'second').format(FORMATS[asked])
  if (asked === 'time') return at(today.startOf('day'), secondsIn(plain))
  const [, before = '', clock = ''] = MOMENT.exec(plain) ?? []
  const dayOf = (written: string) => dayIn(written, today, asked === 'month')
  return at(dayOf(plain), 0) ?? at(dayOf(before), secondsIn(clock.replace(/^\d\d?$/, '$&:')))
}
