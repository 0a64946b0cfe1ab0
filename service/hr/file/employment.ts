/*
 * Applies two kinds of change to an employee's file, 2 for the terms and status of his employment
 * and 3 for his retirement. Each change gets its input through `fileChange`, compares it with the
 * employee as he stands and makes the checks written here before its first write. The age check is
 * also open as a call of its own, `isRetire`, which writes nothing.
 */
import type { InferOutput, ObjectSchema } from 'valibot'
import { refuse } from '../../frame.ts'
import { isDay, yearsBetween } from '../../ground/days.ts'
import type { House } from '../../house.ts'
import { num, orDate, orNum } from '../../input.ts'
import { LEAVING, LEFT } from '../../people/directory.ts'
import { fileParts, schemasOf } from '../employees/employee-fields.ts'
import { type Employee, type Employees, retirementAge } from '../employees/employees.ts'
import { checkLastDay, checkNoOwner, checkSinceEntry } from '../employees/people-known.ts'
import { checkNotGoing } from '../leaving/resignations.ts'
import { fileChange } from './file-change.ts'

/**
 * Type, status and entry day are read leniently, so that an empty one gets as far as
 * `checkComplete` and is refused in its words. They come after the spread because later keys win.
 */
const fields = {
  ...schemasOf(fileParts.employment),
  employee_type: orNum(),
  employee_status: orNum(),
  entry_time: orDate,
}
type Told = InferOutput<ObjectSchema<typeof fields, undefined>>

/** How somebody is employed, from his first to his last day, and whether he has retired. */
export function openEmployment({ service, people }: House, employees: Employees) {
  const { today } = service.clock

  /** Of who is gone, it is also said why and since when. */
  function checkComplete(told: Told) {
    if (!told.employee_type) refuse('请选择员工类型')
    if (!told.employee_status) refuse('请选择员工状态')
    if (!told.entry_time) refuse('请选择日期')
    // Only of who is LEFT are reason and day asked. Today passes as the last day, tomorrow is
    // refused.
    if (told.employee_status !== LEFT) return
    if (!told.dimission_reason) refuse('请选择离职原因')
    if (!told.dimission_time) refuse('请选择离职日期')
    if (told.dimission_time > today()) refuse('离职日期晚于今天，请在“离职管理”中办理离职')
  }
  /** A resignation has its day, its reason and its heirs; who is gone at once needs none. */
  function checkStatus({ employee_status: now }: Told, { employee_status: before }: Employee) {
    // An unchanged status passes at once, so other fields can still be edited while somebody is
    // LEAVING.
    if (now === before) return
    if (now === LEAVING) refuse('请在“离职管理”中办理离职')
    // The step from LEAVING to LEFT is the one change of status that skips `checkNotGoing`.
    if (before !== LEAVING || now !== LEFT) checkNotGoing(before)
  }
  function checkDays(told: Told, known: Employee) {
    const { to_formal_time: formal, dimission_time: last } = told
    const staff = { real_name: known.real_name, entry_date: told.entry_time }
    // Days are checked only when they are filled in and differ from the file, so an old day can't
    // block an edit of something else.
    if (isDay(formal) && formal !== known.to_formal_time) checkSinceEntry(staff, '转正日期', formal)
    if (isDay(last) && last !== known.dimission_time) checkLastDay(staff, '离职日期', last, today())
  }

  function checkRetirement({ sex, birth }: Employee, day = today()) {
    const age = retirementAge(sex)
    // Without a birthday, or without an age for his sex, there is nothing to count with.
    if (!birth || !age) refuse('请先完善员工的性别和出生日期')
    if (yearsBetween(birth, day) < age)
      refuse(`该员工${day > today() ? `到${day}` : ''}未满${age}周岁，不能设置为已退休`)
  }
  service
    .for('staff_roster')
    .post('desktop/hr.StaffJob/isRetire', { staff_id: num }, (me, { staff_id }) =>
      checkRetirement(employees.one(me, staff_id)),
    )

  return {
    /** By the numbers that callers know them by. */
    changes: {
      2: fileChange(fields, (me, staff_id, told) => {
        const known = employees.one(me, staff_id)
        checkComplete(told)
        checkStatus(told, known)
        checkDays(told, known)
        // Only the step to LEFT is a dismissal. Whoever was LEFT before is edited like anybody
        // else.
        const isGone = told.employee_status === LEFT && known.employee_status !== LEFT
        if (!isGone) return employees.change(me, staff_id, told)
        checkNoOwner(people.staff(staff_id)!)
        // Status, last day and reason are kept out of the ordinary change; `dismiss` gets the day
        // and the reason after the rest is written.
        const { employee_status: _, dimission_time, dimission_reason, ...others } = told
        employees.change(me, staff_id, others)
        employees.dismiss(me, staff_id, { dimission_time, dimission_reason })
      }),
      3: fileChange(schemasOf(fileParts.retirement), (me, staff_id, retirement) => {
        const employee = employees.one(me, staff_id)
        const { is_retire, retire_time: day } = retirement
        // Who hasn't retired after all hasn't done so on that day.
        const isUndone = employee.is_retire && !is_retire && day === employee.retire_time
        // Another day counts as new, and so does a retirement that is switched on. Clearing both
        // the flag and the day needs no check of age.
        const isNew = day !== employee.retire_time || (is_retire && !employee.is_retire)
        // An empty day becomes undefined, because only that makes `checkRetirement` fall back on
        // today.
        if (isNew && (is_retire || day)) checkRetirement(employee, day || undefined)
        // With 1 and 2026-03-01 on file, sending 0 and the same day stores 0 and an empty day.
        employees.change(me, staff_id, { ...retirement, ...(isUndone && { retire_time: '' }) })
      }),
    },
  }
}
export type Employment = ReturnType<typeof openEmployment>
