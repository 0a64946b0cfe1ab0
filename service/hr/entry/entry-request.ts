import { type InferOutput, object, type ObjectSchema, optional } from 'valibot'
import { ApprovalStatus, ApprovalType } from '../../approval/codes.ts'
import { type Member, refuse } from '../../frame.ts'
import { choiceTitle, dictionary } from '../../ground/dictionaries.ts'
import { mobileNumber, mustName } from '../../ground/written.ts'
import type { House } from '../../house.ts'
import { mustDate, num, orDate, orNum, orText } from '../../input.ts'
import { entryFields } from './candidate-fields.ts'
import { NO_PROBATION } from '../employees/consequences.ts'
import { codeTitle, SEXES } from '../employees/employee-fields.ts'
import { refuseFaults } from '../employees/faults.ts'
import type { Candidate, Candidates } from './candidates.ts'
import type { Inductions } from './inductions.ts'
import type { Employees } from '../employees/employees.ts'
import type { PeopleKnown } from '../employees/people-known.ts'

type Reader = Pick<Member, 'staff_id' | 'customer_id'>
type Settled = InferOutput<ObjectSchema<typeof entryFields, undefined>>

/**
 * Somebody is to be taken on: asked for by whoever wants him as a colleague, or by the personnel department for one of
 * those it waits for.
 */
export function entryRequest(
  { service, people, approvals }: House,
  {
    employees,
    candidates,
    inductions,
    known: { lists, named },
  }: { employees: Employees; candidates: Candidates; inductions: Inductions; known: PeopleKnown },
) {
  /** Whoever asks for somebody who is to come anyway would move him elsewhere without a word. */
  function checkFree(me: Reader, mobile: string) {
    const one = candidates.awaited(me, mobile)
    if (one && (one.is_auto || candidates.isLocked(one))) refuse(`${one.real_name}的入职已在办理中`)
  }

  /** Somebody whom a colleague wants, and nobody has settled anything with. */
  function unexpected<F extends { applicant_name: string; mobile: string; entry_date: string }>(
    me: Reader,
    form: F,
  ) {
    checkFree(me, form.mobile)
    const asked = { real_name: form.applicant_name, mobile: form.mobile }
    employees.checkNew(me, asked)
    candidates.checkReturn(me, candidates.awaited(me, form.mobile) ?? asked, form.entry_date)
    return { ...form, settled: undefined }
  }
  /** One of those for whom the company waits. Those who agree read just what comes of it. */
  function settledWith(
    me: Reader,
    { staff_employee_id: id, settled }: { staff_employee_id: number; settled?: Settled | undefined },
  ) {
    if (!people.may(me.staff_id, 'entry_employee')) refuse('您没有该操作的权限')
    if (!settled) refuse('请选择实际入职日期')
    const salaries = { 试用期薪酬: settled.probation_salary, 预计转正薪酬: settled.regular_salary }
    for (const [name, salary] of Object.entries(salaries))
      if (!(Number(salary) >= 0)) refuse(`${name}不是正确的金额`)
    const candidate = candidates.ready(me, id)
    candidates.checkReturn(me, candidate, settled.entry_time)
    return askedFor(candidate, settled, service.clock.today())
  }

  // Whom a request names is known by it when he begins; what its deciders read stays.
  service.steps('entry requests', [
    `UPDATE approvals SET content = json_set(content, '$.applicant_name', person_name(content ->> 'applicant_name'))
     WHERE approval_type = ${ApprovalType.onboarding} AND approval_status = ${ApprovalStatus.running}
       AND content ->> 'applicant_name' <> person_name(content ->> 'applicant_name')`,
  ])
  // Nobody decides any more whether somebody may come who works here already.
  employees.comes(({ customer_id }, staff_id) => {
    const { real_name, mobile } = people.staff(staff_id)!
    for (const { staff_approval_id, content } of approvals.store.runningFor(customer_id, mobile))
      if (content.applicant_name === real_name) approvals.cameTrue(staff_approval_id, `${real_name}已入职`)
  })

  return approvals.register({
    type: ApprovalType.onboarding,
    call: 'sendEmployeeApproval',
    fields: {
      applicant_name: mustName('请输入申请人（员工姓名）'),
      mobile: mobileNumber('请输入手机号'),
      sex: num,
      depart_id: orNum(),
      post_id: orNum(),
      employee_type: orNum(),
      entry_date: mustDate('请选择入职日期'),
      probation_type: orNum(),
      expect_to_formal_time: orDate,
      customer_contract_company_id: orNum(),
      post_duty: orText(),
      /** For whom the company waits, and what else has been settled with him. */
      staff_employee_id: orNum(),
      settled: optional(object(entryFields)),
    },
    settings: (me) => ({
      ...lists(me),
      probation_type_list: Object.fromEntries(
        dictionary('试用时间').map(({ dictionary_id }, months) => [dictionary_id, months]),
      ),
    }),
    read(given, me) {
      const form = given.staff_employee_id ? settledWith(me, given) : unexpected(me, given)
      const { settled, entry_date: entry_time, expect_to_formal_time: to_formal_time } = form
      refuseFaults({ entry_time, to_formal_time }, service.clock.today())
      employees.checkPlace(me, form)
      return {
        newcomer: form.applicant_name,
        condition: { depart_id: form.depart_id },
        lines: [
          ['applicant_name', '姓名', form.applicant_name],
          ['mobile', '手机号', form.mobile],
          ['sex', '性别', codeTitle(SEXES, form.sex)],
          ['depart_id', '入职部门', named.depart(form.depart_id)],
          ['post_id', '入职岗位', named.post(me, form.post_id)],
          ['job_id', '职务', named.job(me, settled?.job_id ?? 0)],
          ['employee_type', '员工类型', choiceTitle('员工类型', form.employee_type)],
          ['entry_date', '入职日期', form.entry_date],
          ['probation_type', '试用期', choiceTitle('试用时间', form.probation_type)],
          ['expect_to_formal_time', '转正日期', form.expect_to_formal_time],
          ['probation_salary', '试用期薪酬', settled?.probation_salary],
          ['regular_salary', '预计转正薪酬', settled?.regular_salary],
          ['customer_contract_company_id', '合同公司', named.company(me, form.customer_contract_company_id)],
          ['work_location', '工作地点', settled?.work_location],
          ['post_duty', '岗位职责', form.post_duty],
        ],
      }
    },
    into: ({ depart_id }) => depart_id,
    sent(id, { staff_employee_id }, me) {
      if (staff_employee_id) candidates.ask(me, staff_employee_id, id)
    },
    approved(id, { applicant_name: real_name, staff_employee_id, settled, ...form }, me) {
      if (staff_employee_id) return inductions.begin(me, staff_employee_id, settled!)
      const { mobile, sex, entry_date: entry_time, post_duty: remarks, ...place } = form
      checkFree(me, mobile)
      const known = candidates.awaited(me, mobile)?.staff_employee_id
      const who = known ?? candidates.add(me, { real_name, mobile, sex, added_by: me.real_name })
      candidates.ask(me, who, id, !known)
      inductions.begin(me, who, { ...place, entry_time, remarks })
    },
    revoking: (id, me) => candidates.checkAwaited(me, id),
    undone: (id, me) => candidates.undo(me, id),
  })
}
export type EntryRequest = ReturnType<typeof entryRequest>

/** What those read who have to agree to it. */
export function askedFor(candidate: Candidate, given: Settled, today: string) {
  // Forms keep the day that they proposed for a probation which he won't have after all. In a file a past one is real.
  const isProposed =
    given.probation_type === NO_PROBATION && (!candidate.hired || given.expect_to_formal_time > today)
  const settled = isProposed ? { ...given, expect_to_formal_time: '' } : given
  return {
    staff_employee_id: candidate.staff_employee_id,
    settled,
    applicant_name: candidate.real_name,
    mobile: candidate.mobile,
    sex: candidate.sex,
    depart_id: settled.depart_id,
    post_id: settled.post_id,
    employee_type: settled.employee_type,
    entry_date: settled.entry_time,
    probation_type: settled.probation_type,
    expect_to_formal_time: settled.expect_to_formal_time,
    customer_contract_company_id: settled.customer_contract_company_id,
    post_duty: settled.remarks,
  }
}
