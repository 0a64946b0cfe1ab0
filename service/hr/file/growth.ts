import type { Member } from '../../frame.ts'
import { LEFT, PROBATION } from '../../people/directory.ts'
import { isDay } from '../../ground/days.ts'
import type { Employee } from '../employees/employees.ts'
import type { Rewards } from './rewards.ts'
import type { WorkHistory } from './work-history.ts'

type Reader = Pick<Member, 'staff_id' | 'customer_id'>
/** A transfer, promotion or the like, as the file of an employee lists it. */
interface Move {
  id: number
  abnormalType: { title: string } | null
  date: string
  abnormal_details: string
}

/** How employees came along in the company, put together from their other records. */
export function openGrowth({
  rewards,
  history,
  moves,
  left,
  statusOf,
}: {
  rewards: Rewards
  history: WorkHistory
  moves(me: Reader, staff_id: number): Move[]
  /** His times in the company that are over, the newest first. */
  left(me: Reader, staff_id: number): { entry_time: string; dimission_time: string }[]
  /** Whether he is on probation, or a regular employee; of who has left or is to, what he was until then. */
  statusOf(staff_id: number): number
}) {
  return {
    moves,
    /** The newest first. */
    of(me: Reader, employee: Employee) {
      const { staff_id, entry_time, to_formal_time, employee_status, dimission_time } = employee
      // His file tells of the last time, the one that he may be in.
      const before = left(me, staff_id).slice(employee_status === LEFT ? 1 : 0)
      const moved = moves(me, staff_id).filter(
        ({ abnormalType, date }) => abnormalType?.title !== '转正' || date < entry_time,
      )
      const isRegular = statusOf(staff_id) !== PROBATION
      const events = [
        { date: employee_status === LEFT ? dimission_time : '', describe: '离职' },
        ...history.all(me, { staff_id }).map(({ start_date, department, post }) => ({
          date: start_date,
          describe: `任职：${[department, post].filter(Boolean).join(' ')}`,
        })),
        ...rewards.all(me, { staff_id }).map(({ time, category_type_cn, category_name, content }) => ({
          date: time,
          describe: `${category_type_cn}：${[category_name, content].filter(Boolean).join('，')}`,
        })),
        ...moved.map(({ date, abnormal_details }) => ({ date, describe: abnormal_details })),
        ...[...employee.formerly_regular, isRegular ? to_formal_time : '']
          .filter(
            (day) => !moved.some(({ abnormalType, date }) => abnormalType?.title === '转正' && date === day),
          )
          .map((date) => ({ date: String(date), describe: '转正' })),
        { date: entry_time, describe: '入职' },
        ...before.flatMap(({ entry_time, dimission_time }) => [
          { date: dimission_time, describe: '离职' },
          { date: entry_time, describe: '入职' },
        ]),
      ]
      return events
        .filter(({ date }) => isDay(date))
        .sort((a, b) => b.date.localeCompare(a.date))
        .map((event, index) => ({ id: index + 1, ...event }))
    },
  }
}
export type Growth = ReturnType<typeof openGrowth>
