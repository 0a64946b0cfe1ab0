/*
 * Sends a notice about approval times on Mondays and keeps itself going. A service step sends this
 * week's notice and plans the first job; each run of that job then tells the people found for the
 * week before and plans its successor seven days on.
 */
import dayjs from 'dayjs'
import type { House } from '../house.ts'
import { NoticeType } from '../notices/kinds.ts'
import { peopleToSignInAs } from '../people/seed.ts'
import { TURNS } from './statistics.ts'

/** Every Monday morning, whoever had to do with requests in the week before is told how long they took. */
export function weeklyStatistics({ service, people, notices, jobs }: House) {
  const { db, clock } = service
  const concerned = db
    .prepare<[object], number>(
      `SELECT promoter FROM approvals WHERE create_time BETWEEN @from AND @to
       UNION SELECT t.staff_id FROM approvals a CROSS JOIN (${TURNS}) t USING (staff_approval_id)
         WHERE a.create_time BETWEEN @from AND @to AND t.begin <= @to`,
    )
    .pluck()

  /** `monday` follows the week, as `YYYY-MM-DD`. */
  function tell(monday: string, to: readonly number[]) {
    notices.send(to, {
      notice_type: NoticeType.approvalEfficiency,
      title: '审批效率周报',
      content: '上周的审批效率已统计完成，请查看。',
      about: monday,
    })
  }
  const weekly = jobs.later('approval statistics', (monday: string) => {
    const day = (ago: number) => dayjs(monday).subtract(ago, 'day').format('YYYY-MM-DD')
    // For 2026-03-16 this covers 2026-03-09 to 2026-03-15 23:59:59.
    tell(monday, concerned.all({ from: day(7), to: `${day(1)} 23:59:59` }))
    plan(day(-7))
  })
  const plan = (monday: string) => weekly.at(`${monday} 09:00`, monday)

  service.steps('approval statistics', [
    () => {
      const today = dayjs(clock.now())
      // Sunday is day 0, so it goes back six days, a Wednesday two and a Monday none.
      const monday = today.subtract((today.day() + 6) % 7, 'day')
      clock.at(monday.startOf('day').add(9, 'hour').valueOf(), () =>
        tell(
          monday.format('YYYY-MM-DD'),
          peopleToSignInAs(people).map((one) => one.staff_id),
        ),
      )
      plan(monday.add(7, 'day').format('YYYY-MM-DD'))
    },
  ])
}
