/*
 * Sets up the request to take somebody on and what becomes of it. A sent form passes `fields`,
 * then `read`, which refuses unfit people and gives the lines to show. Nothing joins the roster at
 * that point: `approved` hands the form to `planned` under the number of the request, and `undone`
 * uses that number to take it back.
 */
import { ApprovalType } from '../approval/codes.ts'
import { choiceTitle, dictionary } from '../ground/dictionaries.ts'
import type { House } from '../house.ts'
import { must, num, orDate, orNum, orText } from '../input.ts'
import type { Employees } from './employees.ts'
import type { PeopleKnown } from './people-known.ts'
import type { Planned } from './planned-changes.ts'

/** Requests to take people on. */
export function personnelRequests(
  { service, people, approvals }: House,
  {
    employees,
    planned,
    known: { lists, named, known },
  }: { employees: Employees; planned: Planned; known: PeopleKnown },
) {
  service.get('desktop/approval.StaffApproval/staffInfo', { staff_id: num }, (me, { staff_id }) =>
    known(people.staff(me.staff_id)!, staff_id),
  )

  approvals.register({
    type: ApprovalType.onboarding,
    call: 'sendEmployeeApproval',
    fields: {
      applicant_name: must('请输入申请人（员工姓名）'),
      mobile: must('请输入手机号'),
      sex: num,
      depart_id: orNum(),
      post_id: orNum(),
      employee_type: orNum(),
      entry_date: must('请选择入职日期'),
      probation_type: orNum(),
      expect_to_formal_time: orDate,
      customer_contract_company_id: orNum(),
      post_duty: orText(),
    },
    // The place of a choice in the dictionary serves as its number of months: the first gives 0,
    // the fourth 3. Putting a choice in between or changing their order would shift the months of
    // those after it.
    settings: (me) => ({
      ...lists(me),
      probation_type_list: Object.fromEntries(
        dictionary('试用时间').map(({ dictionary_id }, months) => [dictionary_id, months]),
      ),
    }),
    // The check comes first, so that a person who can't be taken on is refused before any line is
    // made.
    read(form, me) {
      employees.checkNew(me, { real_name: form.applicant_name, mobile: form.mobile })
      return {
        condition: { depart_id: form.depart_id },
        lines: [
          ['applicant_name', '姓名', form.applicant_name],
          ['mobile', '手机号', form.mobile],
          ['sex', '性别', form.sex === 2 ? '女' : '男'],
          ['depart_id', '入职部门', named.depart(form.depart_id)],
          ['post_id', '入职岗位', named.post(me, form.post_id)],
          ['employee_type', '员工类型', choiceTitle('员工类型', form.employee_type)],
          ['entry_date', '入职日期', form.entry_date],
          ['probation_type', '试用期', choiceTitle('试用时间', form.probation_type)],
          ['expect_to_formal_time', '转正日期', form.expect_to_formal_time],
          ['customer_contract_company_id', '合同公司', named.company(me, form.customer_contract_company_id)],
          ['post_duty', '岗位职责', form.post_duty],
        ],
      }
    },
    // Translates the names of the form into those of an employee. `entry_date` is passed twice, as
    // the day on which the plan is due and as the employee's `entry_time`. `post_duty` is taken
    // out so that the rest doesn't carry it along.
    approved(id, { applicant_name, entry_date, expect_to_formal_time, post_duty: _duty, ...form }, me) {
      planned.join(id, me, entry_date, {
        ...form,
        real_name: applicant_name,
        entry_time: entry_date,
        to_formal_time: expect_to_formal_time,
      })
    },
    undone: (id, me) => planned.undo(me, id),
  })
}
