/*
 * Checks what overtime a period comes to, and what an employee may ask for it. The first cases
 * parse three rules and give them straight to overtimeBetween with a plain working week. The last
 * goes through the requests of a test house: personnel edits the rule, then the form's settings
 * and the answers to the applicant must follow it.
 */
import { parse } from 'valibot'
import { expect, it } from 'vitest'
import { openTestHouse, type TestPerson } from '../testing.ts'
import { dayBy, USUAL_PLAN } from './groups/groups-plans.ts'
import { publicHolidays } from './holidays.ts'
import { overtimeBetween } from './overtime.ts'
import { wholeDays } from '../approval/requests/times.ts'
import { type OvertimeDay, overtimeValue } from './overtime-rules.ts'
import { workingDays } from './working-days.ts'

/** Weekdays from 9:00 to 18:00. */
const days = (date: string) => dayBy(USUAL_PLAN, date, { shift: () => undefined, holidays: publicHolidays })
const overtime = (start: string, end: string, change: Partial<OvertimeDay> = {}) => {
  // One rule for each kind of day, in order of mode, since ruleOn takes its entry by mode minus
  // one. With more_settings at 0 the unit and the rounding of a case would be ignored.
  const value = [1, 2, 3].map((overtime_mode) => ({ overtime_mode, more_settings: 1, ...change }))
  const rules = parse(overtimeValue, value)
  const period = wholeDays({ start_time: start, end_time: end })
  return overtimeBetween(
    () => rules,
    workingDays(days, () => undefined),
    period,
  ).length
}
const noon = { is_deduct_rest_time: 1, rest_time_range: [{ start_time: '12:00', end_time: '13:00' }] }

// On Wednesday the 11th, 7:00 to 20:00 leaves two hours before 9:00 and two after 18:00. Type 3
// drops the first two. From 8:40 there are only 20 minutes before the shift, fewer than
// before_less, so just the evening counts. On Saturday the 14th, 2:40 is rounded down to 2 and
// 2:10 up to 3.
it.each<[why: string, start: string, end: string, change: Partial<OvertimeDay>, hours: number]>([
  ['only what is not his work', '2026-03-11 07:00', '2026-03-11 20:00', {}, 4],
  ['only after the shift', '2026-03-11 07:00', '2026-03-11 20:00', { overtime_type: 3 }, 2],
  ['half an hour later', '2026-03-11 18:00', '2026-03-11 20:00', { start_time_of_overtime: 30 }, 1.5],
  ['not the few minutes before', '2026-03-11 08:40', '2026-03-11 20:00', { before_less: 30 }, 2],
  ['over midnight', '2026-03-11 22:00', '2026-03-12 01:30', {}, 3.5],
  ['a free day without its rest', '2026-03-14 10:00', '2026-03-14 16:00', noon, 5],
  ['whole hours', '2026-03-14 10:00', '2026-03-14 12:40', { overtime_duration_method: 2 }, 2],
  ['started hours', '2026-03-14 10:00', '2026-03-14 12:10', { overtime_duration_method: 3 }, 3],
])('counts %s', (_why, start, end, change, hours) => expect(overtime(start, end, change).hour).toBe(hours))

it('counts days where the rule does, and nothing that is too short or not allowed', () => {
  const inDays = { overtime_duration_unit: 2, hour: 7, minute: 30 }
  // A whole free day counts as one day length of 450 minutes, not as 24 hours.
  expect(overtime('2026-03-14', '2026-03-15', inDays)).toEqual({ hour: 15, day: 2 })
  // 225 of 450 minutes are half a day.
  expect(overtime('2026-03-14 09:00', '2026-03-14 12:45', inDays)).toEqual({ hour: 3.75, day: 0.5 })
  const refusal = (msg: string) => expect.objectContaining({ msg }) as Error
  // Twenty minutes are under total_less and become 0, so no day is left that brings something.
  expect(() => overtime('2026-03-14 09:00', '2026-03-14 09:20', { total_less: 30 })).toThrow(
    refusal('所选时间内没有可计的加班时长'),
  )
  expect(() => overtime('2026-10-01 09:00', '2026-10-01 12:00', { is_allow_overtime: 0 })).toThrow(
    refusal('节假日不允许加班'),
  )
})

it('asks for overtime by the rule of the applicant’s own group', async () => {
  const house = openTestHouse()
  const [personnel, applicant] = [house.as(5), house.as(3)] as [TestPerson, TestPerson]
  const { staff_id } = applicant
  const me = house.people.staff(staff_id)!
  const { overtime: rules } = house.attendance
  const settings = async () =>
    (await applicant.get('desktop/approval.StaffApproval/initiateApproval', { type: 347 })).data
  expect(await settings()).toMatchObject({ info: { calculate: 3, overtime_duration_unit: 1 } })

  const { overtime_rule_id } = house.attendance.overtimeRule(me)
  const paid = [1, 2, 3].map((overtime_mode) => ({ overtime_mode, overtime_change: 2 }))
  const rule = { overtime_rule_id, value: JSON.stringify(paid) }
  expect((await personnel.post('desktop/customer.CustomerOvertimeRule/edit', rule)).code).toBe(200)
  expect(rules.one(me, overtime_rule_id).value[0]!.overtime_change).toBe(2)
  // All three rules now give the same, so the form offers just that.
  expect(await settings()).toMatchObject({ info: { calculate: 2 } })
  const evening = { start_time: '2026-03-11 19:00', end_time: '2026-03-11 20:00', remarks: '上线' }
  const ask = (calculate: number) =>
    applicant.post('desktop/approval.StaffApproval/senWorkovertimeApproval', { ...evening, calculate })
  expect((await ask(1)).msg).toBe('工作日加班只能计为加班费')
  expect((await ask(2)).code).toBe(200)

  // Over midnight the rule of the evening counts.
  const value = rules.one(me, overtime_rule_id).value.map((one) => ({ ...one }))
  // Only the second entry gives 1 now; the workday's keeps 2, so the answers tell which one was
  // used for the night.
  rules.change(me, { overtime_rule_id, value: value.with(1, { ...value[1]!, overtime_change: 1 }) })
  const friday = { start_time: '2026-03-13 20:00', end_time: '2026-03-14 01:00', remarks: '上线' }
  const night = (calculate: number) =>
    applicant.post('desktop/approval.StaffApproval/senWorkovertimeApproval', { ...friday, calculate })
  expect((await night(1)).msg).toBe('工作日加班只能计为加班费')
  expect((await night(2)).code).toBe(200)
})
