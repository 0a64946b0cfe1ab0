/*
 * Answers how many requests somebody sent, or had to decide on, in a chosen period, and how long
 * they took. Two prepared queries yield rows of the same shape, and one function counts either of
 * them, so both sides get the same figures. It turns the choice into a first and a last day, runs
 * the query for that period and for the equally long one before it, and derives totals, ratio and
 * chart from the two lists.
 */
import dayjs from 'dayjs'
import { type Member, refuse } from '../frame.ts'
import { DAY } from '../ground/news.ts'
import type { House } from '../house.ts'
import { num, orText } from '../input.ts'
import { ApprovalStatus, Method, PlaceStatus } from './codes.ts'

/** The stretches of time that one can choose; the first and the last day both count. */
function periodOf(type: number, today: dayjs.Dayjs, start: string, end: string): [dayjs.Dayjs, dayjs.Dayjs] {
  // Weeks begin on Monday, but day() is 0 for Sunday: a Sunday goes back (0 + 6) % 7 = 6 days, a
  // Wednesday 2.
  const monday = today.subtract((today.day() + 6) % 7, 'day')
  const last = { 0: 7, 1: 14, 2: 30 }[type]
  // Today is one of the days, so seven days begin six days ago.
  if (last) return [today.subtract(last - 1, 'day'), today]
  if (type === 4) return [monday.subtract(7, 'day'), monday.subtract(1, 'day')]
  if (type === 5) return [today.startOf('month'), today]
  if (type === 6) {
    const month = today.subtract(1, 'month').startOf('month')
    // The end of a month is its last millisecond; cut to midnight, it lies whole days from the
    // first, as the length in days needs it.
    return [month, month.endOf('month').startOf('day')]
  }
  if (type === 7 && start && end) return [dayjs(start), dayjs(end)]
  // The running week, also for type 7 when one of its two dates is missing.
  return [monday, today]
}

interface Row {
  staff_approval_id: number
  approval_title: string
  /** When it began: for whoever sent it, or for whoever has had to decide since. */
  begin: string
  /** Hours until now, or until it was done. */
  duration: number
  /**
   * 1 or 0, as SQL has no booleans.
   */
  waits: number
}
const MOST_DAYS = 366
/** Requests that were made longer before a period are left out of it. */
const MONTHS = 4

/** It is somebody's turn when the step before, or whoever comes before him in his own, is done. */
export const TURNS = `SELECT p.staff_id, f.staff_approval_id, p.status = ${PlaceStatus.deciding} AS waits, p.update_time AS done,
    max(f.create_time,
      ifnull((SELECT max(update_time) FROM approval_steps b WHERE b.flow_id = s.flow_id AND b.step_id < s.step_id), ''),
      ifnull((SELECT max(update_time) FROM approval_places b WHERE b.step_id = p.step_id
        AND b.status IN (${PlaceStatus.agreed}, ${PlaceStatus.transferred})
        AND (b.position < p.position AND s.method = ${Method.inTurn}
          OR b.position = p.position AND b.staff_approval_cc_by_id < p.staff_approval_cc_by_id)), '')) AS begin
  FROM approval_places p JOIN approval_steps s USING (step_id) JOIN approval_flows f USING (flow_id)
  WHERE p.status IN (${PlaceStatus.deciding}, ${PlaceStatus.agreed}, ${PlaceStatus.refused})`

/** How many requests there are in a period, and how long they take: all that were open in it, whenever they were made. */
export function approvalStatistics({ service }: House) {
  const { db, clock } = service
  const input = { type: num, start_date: orText(), end_date: orText() }
  // Takes SQL expressions, not values. julianday counts in days, hence the factor of 24.
  const hours = (from: string, to: string) => `(julianday(${to}) - julianday(${from})) * 24`

  // Open in the period means sent by its end, and still running or finished no earlier than its
  // first day. Times are compared as text, which works because they go from year down to second.
  // An unfinished request has an empty finish_time and is measured until now.
  const sent = db.prepare<[object], Row>(
    `SELECT staff_approval_id, approval_title, create_time AS begin,
       approval_status = ${ApprovalStatus.running} AS waits,
       ${hours('create_time', "IIF(finish_time = '', @now, finish_time)")} AS duration
     FROM approvals
     WHERE promoter = @me AND create_time BETWEEN @since AND @to
       AND (approval_status = ${ApprovalStatus.running} OR finish_time >= @from)
     ORDER BY staff_approval_id DESC`,
  )
  // Somebody can have several turns in one request. They become one row: it begins with his first
  // turn, waits if one of them does, and lasts the sum of his turns, without the time others took
  // in between.
  const handled = db.prepare<[object], Row>(
    `SELECT staff_approval_id, approval_title, min(t.begin) AS begin, max(t.waits) AS waits,
       sum(${hours('t.begin', 'IIF(t.waits, @now, t.done)')}) AS duration
     FROM (${TURNS}) t JOIN approvals a USING (staff_approval_id)
     WHERE t.staff_id = @me AND a.create_time >= @since AND t.begin <= @to AND (t.waits OR t.done >= @from)
     GROUP BY staff_approval_id ORDER BY staff_approval_id DESC`,
  )
  // Relies on the order of the codes: a status above waiting means that it has been this person's
  // turn.
  const hasDecided = db.prepare<[number], unknown>(
    `SELECT 1 FROM approval_places WHERE staff_id = ? AND status > ${PlaceStatus.waiting} LIMIT 1`,
  )

  const count = (
    rows: typeof sent,
    me: Member,
    { type, start_date, end_date }: { type: number; start_date: string; end_date: string },
  ) => {
    const [first, last] = periodOf(type, dayjs(clock.now()).startOf('day'), start_date, end_date)
    // Both ends count, so a period of one day has the length 1.
    const length = last.diff(first, 'day') + 1
    if (length > MOST_DAYS) refuse('日期范围不能超过一年，请缩小后重试')
    // Reads the company's day as a source of the answer, because the periods depend on today.
    service.news.read(me.customer_id, DAY)
    // The length stays the same and only the start differs, so both periods are measured alike.
    // The last day runs to 23:59:59, as a bare date would sort before its own times.
    const find = (from: dayjs.Dayjs) =>
      rows.all({
        me: me.staff_id,
        now: clock.stamp(),
        since: from.subtract(MONTHS, 'month').format('YYYY-MM-DD'),
        from: from.format('YYYY-MM-DD'),
        to: from.add(length - 1, 'day').format('YYYY-MM-DD 23:59:59'),
      })
    // Ends on the day before the first: for 5 to 11 March it is 26 February to 4 March.
    const before = find(first.subtract(length, 'day'))
    const found = find(first).map((row) => ({
      ...row,
      approval_status: row.waits ? '未完成' : '已完成',
      duration: Math.round(row.duration * 100) / 100,
    }))
    const wait = found.filter((row) => row.waits)
    const finish = found.filter((row) => !row.waits)
    // From 4 to 5 requests is 25. With none before, dividing would fail, so it is 100 if there are
    // some now and 0 if not.
    const change = before.length
      ? ((found.length - before.length) / before.length) * 100
      : found.length && 100

    /** How many there had been by the end of each day. */
    const growing = (list: Row[], from: dayjs.Dayjs) =>
      Array.from({ length }, (_, day) => {
        const end = from.add(day, 'day').format('YYYY-MM-DD 23:59:59')
        // A request that began before the period is counted from the first day on.
        return list.filter((row) => row.begin <= end).length
      })
    const labels = Array.from({ length }, (_, day) => first.add(day, 'day').format('MM-DD'))
    return {
      total: found.length,
      wait: wait.length,
      finish: finish.length,
      average_duration: found.length
        ? Math.round((found.reduce((sum, row) => sum + row.duration, 0) / found.length) * 100) / 100
        : 0,
      ratio_cn: change < 0 ? '较上期减少' : '较上期增加',
      ratio: `${Math.round(change * 10) / 10}%`,
      ratio_type: Number(change < 0),
      show_my_approve: Number(hasDecided.get(me.staff_id) !== undefined),
      start_time: first.format('YYYY-MM-DD'),
      end_time: last.format('YYYY-MM-DD'),
      list: { all: found, wait, finish },
      chart: {
        current: { key: { key: labels }, value: growing(found, first) },
        last: { value: growing(before, first.subtract(length, 'day')) },
      },
    }
  }

  service.post('desktop/approval.StaffApproval/MySenStats', input, (me, query) => count(sent, me, query))
  service.post('desktop/approval.StaffApproval/MyApprovalStats', input, (me, query) =>
    count(handled, me, query),
  )

  return { count }
}
