import type { Member } from '../../frame.ts'
import { paged } from '../../ground/pages.ts'
import type { House } from '../../house.ts'
import { daily } from './daily.ts'
import { monthly } from './monthly.ts'
import { type MakeReport, reportQuery, spanOf } from './report.ts'
import { peopleIn } from './whom.ts'

/** What people's attendance came to, in tables and workbooks. */
export function reportCalls(house: House) {
  const { get } = house.service.for('attendance_statistics')
  const base = 'desktop/customer.CustomerAttendanceStatistics'

  /** A page of it; nothing is worked out for those on others. */
  function table<R>(path: string, make: MakeReport<R>) {
    get(`${base}/${path}`, reportQuery, (me: Member, query) => {
      const span = spanOf(query, house.service.clock.today())
      const { heads, rows } = make(house, me, span)
      const page = paged(peopleIn(house, me, query, span.first, span.last), query)
      return { ...heads, list: { ...page, data: rows(page.data) } }
    })
  }
  table('monthlyReport', monthly)
  table('dayStatistics', daily)
}
