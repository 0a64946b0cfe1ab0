import dayjs from 'dayjs'
import type { Member } from '../frame.ts'
import type { House } from '../house.ts'
import { num, orText } from '../input.ts'
import { ApprovalStatus, PlaceStatus } from './codes.ts'

/** The stretches of time that one can choose; the first and the last day both count. */
function periodOf(type: number, today: dayjs.Dayjs, start: string, end: string): [dayjs.Dayjs, dayjs.Dayjs] {
  const monday = today.subtract((today.day() + 6) % 7, 'day')
  const last = { 0: 7, 1: 14, 2: 30 }[type]
  if (last) return [today.subtract(last - 1, 'day'), today]
  if (type === 4) return [monday.subtract(7, 'day'), monday.subtract(1, 'day')]
  if (type === 5) return [today.startOf('month'), today]
  if (type === 6) {
    const month = today.subtract(1, 'month').startOf('month')
    return [month, month.endOf('month').startOf('day')]
  }
  if (type === 7 && start && end) return [dayjs(start), dayjs(end)]
  return [monday, today]
}

interface Row {
  staff_approval_id: number
  approval_title: string
  approval_status: string
  create_time: string
  /** Hours until now, or until it was decided. */
  duration: number
  waits: number
}
const LONGEST_LIST = 500
const MOST_DAYS = 366

/** How many requests there are in a period, and how long they take. */
export function approvalStatistics({ service }: House) {
  const { db, clock } = service
  const input = { type: num, start_date: orText(), end_date: orText() }
  const hours = (from: string, to: string) => `(julianday(${to}) - julianday(${from})) * 24`

  const sent = db.prepare<[object], Row>(
    `SELECT staff_approval_id, approval_title, create_time, approval_status = ${ApprovalStatus.running} AS waits,
       ${hours('create_time', "IIF(finish_time = '', @now, finish_time)")} AS duration
     FROM approvals WHERE promoter = @me AND create_time BETWEEN @from AND @to ORDER BY staff_approval_id DESC`,
  )
  /** Counted from the moment at which it was the person's turn: when the request or the step before was done. */
  const handled = db.prepare<[object], Row>(
    `SELECT a.staff_approval_id, a.approval_title, a.create_time, max(p.status = ${PlaceStatus.deciding}) AS waits,
       max(${hours('a.create_time', "IIF(p.update_time = '', @now, p.update_time)")}) AS duration
     FROM approval_places p JOIN approvals a USING (staff_approval_id)
     WHERE p.staff_id = @me AND p.status IN (${PlaceStatus.deciding}, ${PlaceStatus.agreed}, ${PlaceStatus.refused})
       AND a.create_time BETWEEN @from AND @to
     GROUP BY a.staff_approval_id ORDER BY a.staff_approval_id DESC`,
  )
  const hasDecided = db.prepare<[number], unknown>(
    `SELECT 1 FROM approval_places WHERE staff_id = ? AND status > ${PlaceStatus.waiting} LIMIT 1`,
  )

  const count = (
    rows: typeof sent,
    me: Member,
    { type, start_date, end_date }: { type: number; start_date: string; end_date: string },
  ) => {
    const [first, last] = periodOf(type, dayjs(clock.now()).startOf('day'), start_date, end_date)
    const length = Math.min(last.diff(first, 'day') + 1, MOST_DAYS)
    const find = (from: dayjs.Dayjs) =>
      rows.all({
        me: me.staff_id,
        now: clock.stamp(),
        from: from.format('YYYY-MM-DD'),
        to: from.add(length - 1, 'day').format('YYYY-MM-DD 23:59:59'),
      })
    const before = find(first.subtract(length, 'day'))
    const found = find(first).map((row) => ({
      ...row,
      approval_status: row.waits ? '未完成' : '已完成',
      duration: Math.round(row.duration * 100) / 100,
    }))
    const wait = found.filter((row) => row.waits)
    const finish = found.filter((row) => !row.waits)
    const change = before.length
      ? ((found.length - before.length) / before.length) * 100
      : found.length && 100

    /** How many there were by the end of each day. */
    const growing = (list: Row[], from: dayjs.Dayjs) =>
      Array.from({ length }, (_, day) => {
        const end = from.add(day, 'day').format('YYYY-MM-DD 23:59:59')
        return list.filter((row) => row.create_time <= end).length
      })
    const labels = Array.from({ length }, (_, day) => first.add(day, 'day').format('MM-DD'))
    return {
      total: found.length,
      wait: wait.length,
      finish: finish.length,
      average_duration: finish.length
        ? Math.round((finish.reduce((sum, row) => sum + row.duration, 0) / finish.length) * 100) / 100
        : 0,
      ratio_cn: change < 0 ? '比上同期减少' : '比上同期增加',
      ratio: `${Math.round(change * 10) / 10}%`,
      ratio_type: Number(change < 0),
      show_my_approve: Number(hasDecided.get(me.staff_id) !== undefined),
      start_time: first.format('YYYY-MM-DD'),
      end_time: last.format('YYYY-MM-DD'),
      list: {
        all: found.slice(0, LONGEST_LIST),
        wait: wait.slice(0, LONGEST_LIST),
        finish: finish.slice(0, LONGEST_LIST),
      },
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
}
