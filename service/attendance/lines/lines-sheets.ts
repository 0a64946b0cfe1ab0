/*
 * Writes painted days into workbooks and takes them back. A template of one day goes out with a
 * row for each person and a column for each half hour. When it is sent in again, every row is
 * compared with what it was when it began and with what is saved now, and just the edited ones are
 * handed to `lines.save`, in parts. `sheetOf` builds the columns for both directions, so titles
 * and cell texts have to mean the same going out and coming in. A second export lists planned days
 * over a range of dates and is not read back.
 */
import { pipe, regex, transform } from 'valibot'
import { type Member, refuse, type Tell } from '../../frame.ts'
import { datesBetween, monthDay } from '../../ground/days.ts'
import {
  begunWith,
  comingBack,
  differing,
  readBack,
  sentSheets,
  type SheetTexts,
} from '../../ground/edited-sheets.ts'
import { readAll, type SheetColumn, writeSheet } from '../../ground/workbooks.ts'
import type { House } from '../../house.ts'
import { date, num, orText } from '../../input.ts'
import type { Staff } from '../../people/directory.ts'
import { DayType } from '../groups/groups-plans.ts'
import { DayPart, HALF_HOUR, HALF_HOURS, timesIn } from './lines-day.ts'
import { dayIn, keyOf, type LineRow, type Lines, Wage } from './lines.ts'
import { LEAVE_REST, REST } from '../roster/roster.ts'
import { minutesOf, TIME } from '../shifts/shift.ts'

/**
 * Read in both directions: `kindOf` writes these words and `dayOf` looks them up again. They must
 * differ from each other and from the words for rest, and a template that still carries an old
 * word is refused once it changes here.
 */
const PARTS: Record<number, string> = {
  [DayPart.whole]: '全天',
  [DayPart.morning]: '上午班',
  [DayPart.afternoon]: '下午班',
}
/** What a rest day reads as, by its `work_day`. */
const RESTS = [REST, LEAVE_REST]
/**
 * `work_day` is used as a position in `RESTS`, so on a rest day it has to be 0 or 1.
 */
const kindOf = (row: LineRow) =>
  row.shift_line_type_by_day === DayType.rest ? RESTS[row.work_day]! : PARTS[row.day_type]!
const KIND = '班次类型'
const MIDDLE = '上下午分割时间'
const DAY = '日期'
/** A year of a large company is as much as anybody opens. */
const MOST_DAYS = 366
/**
 * Stands in a cell for work of which no type is named, and is read back as work type 0.
 */
const WORKED = '1'

/** So many people's hours are saved at once. */
const TOGETHER = 50
/**
 * One part of an import: at most `TOGETHER` rows, all of one group and one day.
 */
interface Painted {
  me: Member
  attendance_group_id: number
  day: string
  rows: LineRow[]
}

/** Days that are painted, as workbooks: to be filled in, and to be read. */
export function lineSheets(house: House, lines: Lines) {
  const { files, attendance, jobs } = house
  const { lineClocks } = attendance
  const { get, post } = house.service.for('attendance_schedule')
  const own = { attendance_group_id: num }

  type Row = LineRow & Pick<Staff, 'mobile' | 'real_name'>
  // The key 202603120930 becomes the title "09:30".
  const titleOf = (key: string) => `${key.slice(8, 10)}:${key.slice(10)}`

  /** What a half hour says in a workbook: its work type, or only that there is work. */
  function wordsFor(me: Member, wage: number) {
    // Where wages don't go by work type there are no names to look up: each worked cell says "1",
    // and any other word is refused.
    const works = wage === Wage.work ? lines.works.all(me) : []
    const names = new Map(works.map((one) => [one.customer_hour_salary_work_id, one.work_name]))
    return {
      // An empty id becomes 0, and an id without a name falls back to "1".
      text: (work_id: number | '') => names.get(Number(work_id)) ?? WORKED,
      read(word: string): number {
        // Names are tried first, so a work type that is itself called "1" would be found before
        // the plain mark.
        const named = works.find((one) => one.work_name === word)
        if (named) return named.customer_hour_salary_work_id
        return word === WORKED ? 0 : refuse(`没有用工“${word}”`)
      },
    }
  }
  /** The columns of a day from the hour with which the group begins. */
  const keysFrom = (me: Member, attendance_group_id: number, day: string) => {
    // With a start at 08:00, which is minute 480, the first column is 08:00. Half hours before it
    // have no column at all, and `hoursOf` relies on that to leave them alone.
    const begins = minutesOf(lineClocks.one(me, attendance_group_id).line_start)
    return HALF_HOURS.filter((at) => at >= begins).map((at) => keyOf(day, at))
  }

  /** A day as it goes out to be filled in, and as it is when it comes back. */
  function sheetOf(me: Member, attendance_group_id: number, day: string) {
    const words = wordsFor(me, lines.painted(me, attendance_group_id).wage)
    const keys = keysFrom(me, attendance_group_id, day)
    const columns: SheetColumn<Row>[] = [
      { title: KIND, value: kindOf },
      { title: MIDDLE, value: (row) => row.middle_line },
      ...keys.map((key) => ({
        title: titleOf(key),
        width: 9,
        value: (row: Row) => {
          const slot = row.data_value.find((one) => one.key === key)
          return slot?.value ? words.text(slot.customer_hour_salary_work_id) : ''
        },
      })),
    ]
    // A function, so that an import can read the rows after the file has been opened and compare
    // with what is saved by then.
    const rows = () =>
      lines
        .staffOn(me, attendance_group_id, day)
        .map(lines.rowsOf(me, attendance_group_id, day)) satisfies Row[]
    return { words, columns, rows }
  }
  const sheet = { ...own, day: date }
  get('desktop/excel.Excel/exportCustomerShiftLineRecord', sheet, (me, { attendance_group_id, day }) => {
    const { columns, rows } = sheetOf(me, attendance_group_id, day)
    const all = comingBack(columns, (row) => row, [{ title: DAY, value: () => day }])
    // Read before the file is made, so it holds the days as they were when it was asked for.
    const painted = rows()
    return files.made(me, () => writeSheet(`排班模板表${day}`, all, painted))
  })

  const paint = jobs.many('import painted hours', ({ me, attendance_group_id, day, rows }: Painted) =>
    lines.save(me, attendance_group_id, day, rows),
  )
  const sheets = sentSheets(house)
  post('desktop/excel.Excel/importLineData', sheet, (me, { attendance_group_id, day }, [file]) => {
    const { words, columns, rows } = sheetOf(me, attendance_group_id, day)
    const titles = columns.map(({ title }) => title)
    return async (tell: Tell) => {
      const read = await readBack(file, titles, { [MIDDLE]: [MIDDLE, splitTime] })
      // The day written into the template must be the one it is sent for. Rows that carry no day
      // are let through.
      const other = read.rows.map(({ made }) => made?.[DAY]).find((one) => one && one !== day)
      if (other) refuse(`表格是${monthDay(other)}的，请在当天的排班中导入`)
      // An earlier file counts as the same one if person, group, day and file name agree. Somebody
      // can thus correct his own file and send it again without his first try looking like
      // another's change.
      const sent = { by: me.staff_id, about: `lines ${attendance_group_id} ${day}`, file: file!.name }
      const earlier = sheets.earlier(sent)
      const present = new Map(rows().map((row) => [row.staff_id, row]))
      const painted = await readAll(read, ({ staff_id, made, written }) => {
        const known = present.get(staff_id)
        const { before, now } = begunWith(columns, { staff_id, made, written }, known, earlier)
        // A row is left out if nothing was filled in since it began, or if the saved day already
        // says the same. This comes before the refusals, so an untouched row can't fail because
        // others have painted that day or its owner has left the group.
        if (!differing(titles, written, before).length || !differing(titles, written, now).length) return []
        if (!known) return refuse('该员工不属于该考勤组')
        // The row was edited, but the saved day has moved on as well. Taking it would put the old
        // cells over the newer ones.
        if (differing(titles, before, now).length)
          refuse(`${known.real_name}${monthDay(day)}的排班与模板导出时不同，请重新下载当天的模板后填写`)
        // `seen` comes from the row just read, not from the template, because the comparison above
        // was made with that row.
        return { ...dayOf(written), staff_id, seen: known.seen, data_value: hoursOf(written, known) }
      })
      const changed = painted.flat()
      // 120 changed rows make parts of 50, 50 and 20; none make no part.
      const parts = Array.from({ length: Math.ceil(changed.length / TOGETHER) }, (_, at) => ({
        me,
        attendance_group_id,
        day,
        rows: changed.slice(at * TOGETHER, (at + 1) * TOGETHER),
      }))
      await paint(parts, tell)
      // Kept after the painting: if that throws, this file isn't remembered as one that was sent.
      sheets.keep(sent, read.rows)
    }

    /** What kind of day it is. */
    function dayOf(written: SheetTexts) {
      // An empty cell means a whole day.
      const kind = written[KIND] || PARTS[DayPart.whole]!
      const work_day = RESTS.indexOf(kind)
      const rests = work_day >= 0
      // An unknown word gives NaN here, which is refused below unless it is a word for rest.
      const day_type = Number(Object.keys(PARTS).find((part) => PARTS[Number(part)] === kind))
      if (!rests && !day_type) refuse(`没有班次类型“${kind}”`)
      // The dividing time may stay on a rest day; any filled half hour is refused.
      if (rests && titles.some((title) => ![KIND, MIDDLE].includes(title) && written[title]))
        refuse('休息日不能填写工时')
      return {
        day_type: day_type || DayPart.whole,
        middle_line: written[MIDDLE]!,
        shift_line_type_by_day: rests ? DayType.rest : DayType.shift,
        rest_day: Number(rests),
        work_day: Math.max(0, work_day),
      }
    }
    /** Its half hours; those before the first column stay as they are. */
    function hoursOf(written: SheetTexts, { data_value }: Row) {
      return data_value.map((slot) => {
        // No column at all leaves the slot as it is, while an empty cell clears it. With a start
        // at 08:00, work at 07:30 survives the import.
        const word = written[titleOf(slot.key)]
        if (word === undefined) return slot
        return {
          key: slot.key,
          value: Number(word !== ''),
          customer_hour_salary_work_id: word ? words.read(word) : ('' as const),
        }
      })
    }
  })

  get(
    'desktop/excel.Excel/exportLineData',
    { ...own, start_day: date, end_day: date },
    (me, { attendance_group_id, start_day, end_day }) => {
      const { wage } = lines.painted(me, attendance_group_id)
      const days = [...datesBetween(start_day, end_day)]
      // Checked before anybody's rows are read: 366 days pass, 367 don't.
      if (days.length > MOST_DAYS) refuse('导出日期范围不能超过一年')
      const works = new Map(
        lines.works.all(me).map((one) => [one.customer_hour_salary_work_id, one.work_name]),
      )
      const rows = days.flatMap((day) =>
        lines.staffOn(me, attendance_group_id, day).flatMap((staff) => {
          const row = lines.rowsOf(me, attendance_group_id, day)(staff)
          const { painted, shift_type_by_day } = dayIn(row)
          // Days without a plan are left out, but rest days stay, with 0 hours and no times.
          if (shift_type_by_day === DayType.nothing) return []
          const work = painted?.work ?? []
          return [{ day, row, work }]
        }),
      )
      if (!rows.length) refuse('没有数据需要导出')
      type Planned = (typeof rows)[number]
      // Two half hours from 09:00 give 2 × 30 / 60 = 1 hour and the single line "09:00 - 10:00".
      const columns: SheetColumn<Planned>[] = [
        { title: '日期', value: ({ day }) => day },
        { title: '姓名', value: ({ row }) => row.real_name },
        { title: '岗位', value: ({ row }) => row.post_cn },
        { title: '手机号', value: ({ row }) => row.mobile, width: 14 },
        { title: '班次类型', value: ({ row }) => kindOf(row) },
        { title: '排班工时', value: ({ work }) => (work.length * HALF_HOUR) / 60 },
        { title: '时间', value: ({ work }) => timesIn({ work }).join('\n'), width: 18 },
      ]
      if (wage === Wage.work)
        columns.push({
          title: '用工',
          // Each name once, however many half hours it fills. Work without a known type gives an
          // empty name, which is dropped.
          value: ({ work }) =>
            [...new Set(work.map(([, work_id]) => works.get(work_id) ?? ''))].filter(Boolean).join('、'),
          width: 24,
        })
      return files.made(me, () => writeSheet('排班表', columns, rows))
    },
  )
}
/** Excel keeps a time that somebody types as a moment of its first day. */
const splitTime = pipe(
  orText(),
  transform((value) => /(\d\d:\d\d)(:\d\d)?$/.exec(value.trim())?.[1] ?? value.trim()),
  regex(TIME),
)
