/*
 * Registers the calls that show attendance reports as pages and export them as workbooks. Each
 * report question is first turned into a span of days and the people it is about; a report maker
 * then gives the rows, and the same makers serve pages and sheets. Pages work out only what they
 * show, while workbooks go through everybody a few people at a time and tell how far they are.
 * Exports are either waited for or started and asked about later.
 */
import type { Member, Tell } from '../../frame.ts'
import { bitByBit } from '../../ground/bit-by-bit.ts'
import { pagedOf, paging } from '../../ground/pages.ts'
import { sheetOf, writeBook } from '../../ground/workbooks.ts'
import type { House } from '../../house.ts'
import { num } from '../../input.ts'
import type { Staff } from '../../people/directory.ts'
import { clockRecords } from './clock-records.ts'
import { clockTimes } from './clock-times.ts'
import { daily } from './daily.ts'
import { reportExports } from './exports.ts'
import { manHours } from './man-hours.ts'
import { monthly } from './monthly.ts'
import { inParts, type MakeReport, type ReportQuery, reportQuery, type Span, spanOf } from './report.ts'
import { peopleIn } from './whom.ts'

/** What people's attendance came to, in tables and workbooks. */
export function reportCalls(house: House) {
  const { get } = house.service.for('attendance_statistics')
  const base = 'desktop/customer.CustomerAttendanceStatistics'
  const excel = 'desktop/excel.CustomerExcel'

  // The span comes first, so a bad range is refused before anybody is looked up.
  function asked(me: Member, query: ReportQuery, found = {}) {
    const span = spanOf(query, house.service.clock.today())
    return { span, people: peopleIn(house, me, query, span.first, span.last, found) }
  }
  /** A page of a report; nothing is worked out for the people on others. */
  function page<R, H>(make: MakeReport<R, H>, me: Member, query: ReportQuery, found = {}) {
    const { span, people } = asked(me, query, found)
    // A report that gives no `count` has one row for each person.
    const { heads, rows, count = () => 1 } = make(house, me, span, query)
    // The counts of all people are needed to tell on whom a page falls, so they are taken bit by
    // bit, and only when `list` is called.
    const list = async () => pagedOf(people, await bitByBit(people, count), rows, query)
    return { heads, list }
  }
  // The query is checked and the heads are made at once; the rows wait for the function that is
  // handed back.
  const table = <R, H>(path: string, make: MakeReport<R, H>) =>
    get(`${base}/${path}`, reportQuery, (me, query) => {
      const { heads, list } = page(make, me, query)
      return async () => ({ ...heads, list: await list() })
    })
  const month = table('monthlyReport', monthly)
  const day = table('dayStatistics', daily)
  const clockIn = table('clockInTime', clockTimes)
  const hours = table('lineData', manHours)
  // Replies with the list alone, without heads around it, unlike the tables above.
  const details = get(
    `${base}/clockDetailList`,
    reportQuery,
    (me, query) => page(clockRecords, me, query).list,
  )
  // `is_origin` is set after the spread, so the query can't undo it.
  get(
    `${base}/clockDetailOriginList`,
    reportQuery,
    (me, query) => page(clockRecords, me, { ...query, is_origin: 1 }, { byPost: true }).list,
  )

  /** The sheet that a report becomes in a workbook. */
  const sheet =
    <R>(name: string, make: MakeReport<R>) =>
    (me: Member, query: ReportQuery, span: Span, people: readonly Staff[], tell: (some: number) => void) => {
      const { rows, columns } = make(house, me, span, query)
      // `inParts` is a generator, so no rows are made until the workbook takes them. Over ten days
      // it works out 20 people at a time.
      return sheetOf({ name, columns, rows: inParts(people, span, rows, tell) })
    }
  const months = sheet('月度汇总', monthly)
  const days = sheet('日汇总', daily)
  const times = sheet('打卡时间', clockTimes)
  const records = sheet('打卡详情', clockRecords)

  const exports = reportExports(
    house,
    'statistical_report_download_records',
    'statistical_report_download_records_id',
  )
  /** A workbook of some reports, and how it stands in the list of exports. */
  function book(
    me: Member,
    query: ReportQuery,
    title: string,
    sheets: readonly (typeof months)[],
    found = {},
  ) {
    const { span, people } = asked(me, query, found)
    const dateRange = `${span.first} 至 ${span.last}`
    const make = (tell: Tell) => {
      let done = 0
      // All sheets share one counter: 50 people on 4 sheets end at 200 of 200.
      const count = (some: number) => tell((done += some), people.length * sheets.length)
      return writeBook(
        `${title} ${dateRange}`,
        sheets.map((one) => one(me, query, span, people, count)),
      )
    }
    // A fixed tuple, so that it can be spread as the arguments of `wait` or `start`.
    return [me, { title, dateRange, personnel_range: query.personnel_range }, make] as const
  }
  get(`${excel}/exportMonthlyReport`, reportQuery, (me, query) =>
    exports.wait(...book(me, query, '月度汇总', [months])),
  )
  // Replies before the workbook is done; its progress is asked for by the id of its record.
  get(`${base}/dayStatisticsExport`, reportQuery, (me, query) =>
    exports.start(...book(me, query, '日汇总', [days])),
  )
  get(`${excel}/exportTimeReport`, reportQuery, (me, query) =>
    exports.wait(...book(me, query, '打卡时间', [times])),
  )
  get(`${excel}/exportClockRecord`, reportQuery, (me, query) =>
    exports.wait(
      ...(query.is_origin
        ? book(me, query, '原始打卡时间', [records], { byPost: true })
        : book(me, query, '打卡详情', [records])),
    ),
  )
  get(`${excel}/exportShiftLineDate`, reportQuery, (me, query) =>
    exports.wait(...book(me, query, '工时汇总', [sheet('工时汇总', manHours)])),
  )
  // The records sheet shows judged punches here, whatever the query says about original ones.
  get(`${excel}/exportAllReport`, reportQuery, (me, query) =>
    exports.start(...book(me, { ...query, is_origin: 0 }, '考勤报表', [months, days, times, records])),
  )
  get(
    `${base}/getExportProgress`,
    { statistical_report_download_records_id: num },
    (me, { statistical_report_download_records_id: id }) => exports.progress(me, id),
  )
  get('desktop/statistics.StatisticalReportDownloadRecords/list', paging, exports.list)

  return { month, day, clockIn, hours, details }
}
