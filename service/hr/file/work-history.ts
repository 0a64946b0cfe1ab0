/*
 * Keeps the jobs that an employee has held inside the company in one `work_history` store and
 * serves four desktop calls on it. One call lists a person's rows; the other three write through
 * `logged`, which is given the employees' log. The store is also handed to `keeps`, and it is
 * returned so that others can read it.
 */
import type { House } from '../../house.ts'
import { records } from '../../ground/records.ts'
import { must, num, orNum, orText } from '../../input.ts'
import type { Employees } from '../employees/employees.ts'
import { logged } from './file-log.ts'
import { inOrder, period } from './period.ts'
import { workedHere } from '../seed.ts'

/** What each employee has done in the company so far: periods with department, post, duties and appraisal. */
export function workHistory(house: House, { log, keeps }: Employees) {
  const { service, people } = house
  // Rows come with the latest start first, and `duty` has its own message for when it is missing.
  const history = records(house, 'work_history', {
    id: 'job_work_id',
    fields: {
      staff_id: num,
      ...period,
      is_long: orNum(),
      department: orText(),
      post: orText(),
      duty: must('请填写主要职责'),
      achievements: orText(),
      skill: orText(),
      honor: orText(),
      evaluate: orText(),
    },
    by: ['staff_id'],
    order: 'start_date DESC',
    check: inOrder,
  })
  keeps(history)
  const { get, post } = service.for('staff_roster')
  get('desktop/hr.StaffJobWork/workList', { staff_id: num }, (me, of) => ({ list: history.all(me, of) }))
  const { add, change, remove } = logged(log, '工作履历', 'job_work_id', history)
  post('desktop/hr.StaffJobWork/add', history.fields, add)
  post('desktop/hr.StaffJobWork/edit', history.changes, change)
  post('desktop/hr.StaffJobWork/delete', history.chosen, remove)

  // Each employee is passed as the acting member for his own rows; `period` is here one such row,
  // not the imported fields.
  service.steps('work history', [
    () =>
      people
        .everybody()
        .forEach((staff) => workedHere(staff).forEach((period) => history.add(staff, period))),
  ])
  return history
}
export type WorkHistory = ReturnType<typeof workHistory>
