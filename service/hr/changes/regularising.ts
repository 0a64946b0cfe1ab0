/*
 * Lets employees on probation become regular ones, at once or after consent, and serves the list
 * and the windows for it. Both the single and the batch window turn what was filled in into a form
 * by `settledIn` and hand it to `approvals.carryOut`. From there the registered kind takes over:
 * `read` checks the form and lays out its lines, and `sent` or `approved` has the change record
 * written by `jobChanges`. The employee's status isn't set here; `approved` passes the record on
 * to `jobChanges.settle`. `beginner` guards the way in, so nobody gets a second regularisation
 * while one is pending.
 */
import { array, object, optional } from 'valibot'
import { ApprovalType } from '../../approval/codes.ts'
import { consentFields, type Input } from '../../approval/requests/request.ts'
import { type Member, refuse, say } from '../../frame.ts'
import { choiceTitle } from '../../ground/dictionaries.ts'
import { employeeQuery } from '../../ground/employees.ts'
import { paging } from '../../ground/pages.ts'
import type { House } from '../../house.ts'
import { ids, mustDate, num, orDate, orNum, orText } from '../../input.ts'
import { LEAVING, LEFT, PROBATION } from '../../people/directory.ts'
import { BECOMES_REGULAR, ChangeStatus } from './change-records.ts'
import type { JobChanges } from './job-changes.ts'
import { isDay, lengthBetween } from '../../ground/days.ts'
import type { Employee, Employees } from '../employees/employees.ts'
import { checkSinceEntry, type PeopleKnown } from '../employees/people-known.ts'
import type { Resignations } from '../leaving/resignations.ts'
import type { PersonnelSettings } from '../settings.ts'

/** People on probation, and how they become regular employees. */
export function regularising(
  house: House,
  {
    employees,
    known: { about, known, named, placeOf, placeOn },
    jobChanges,
    resignations,
    settings,
  }: {
    employees: Employees
    known: PeopleKnown
    jobChanges: JobChanges
    resignations: Resignations
    settings: PersonnelSettings
  },
) {
  const { service, options, approvals, departures } = house
  const today = () => service.clock.today()
  const pending = (me: Parameters<typeof about>[0], staff_id: number) =>
    jobChanges.pending(me, staff_id, BECOMES_REGULAR)

  /** Who is leaving may have become a regular employee before. */
  function beginner(me: Parameters<typeof about>[0], staff_id: number, day = '') {
    const staff = about(me, staff_id)
    const { real_name, staff_status } = staff
    // Somebody who is leaving has LEAVING as his `staff_status`, which hides whether he is still
    // on probation. That is why `departures.statusOf` is asked instead.
    if (staff_status === LEFT || departures.statusOf(staff) !== PROBATION)
      refuse(`${real_name}不在试用期，无需转正`)
    // Days are compared as text, year first. If he stays until 2026-04-10, the 15th is refused and
    // the 10th is not. Without a `day` the empty string is never later, so callers that don't know
    // the day yet pass.
    const last = staff_status === LEAVING ? resignations.stayedUntil(me, staff_id) : ''
    if (last && day > last) refuse(`${real_name}正在离职，实际转正日期不能晚于${last}`)
    if (pending(me, staff_id)) refuse(`${staff.real_name}的转正正在办理中`)
    return staff
  }

  const regularisation = approvals.register({
    type: ApprovalType.regularisation,
    call: 'sendFormalApproval',
    fields: {
      applicant: num,
      to_formal_time: mustDate('请选择实际转正日期'),
      depart_id: orNum(),
      post_id: optional(orNum()),
      job_id: optional(orNum()),
      /** 1 when this is all of his place; otherwise what is empty stays as it is. */
      is_whole: orNum(),
      regular_salary: orText(),
      remarks: orText(),
      work_and_achievement: orText(),
      problems_and_improvement: orText(),
      comments_and_suggestions: orText(),
    },
    inner: ['is_whole'],
    // Everything that can refuse the form comes before the lines are made. `known` supplies the
    // entry date and the planned day, which stand beside what was filled in.
    read(form, me) {
      const staff = beginner(me, form.applicant, form.to_formal_time)
      checkSinceEntry(staff, '实际转正日期', form.to_formal_time)
      employees.checkPlace(me, form)
      // The comparison is negated because of NaN: "abc" is neither below 0 nor at least 0, and `<
      // 0` would let it through. An empty salary counts as 0 and passes, "-1" doesn't.
      if (!(Number(form.regular_salary) >= 0)) refuse(`${staff.real_name}的实际转正薪资不是正确的金额`)
      const { entry_time, expect_to_formal_time } = known(me, staff.staff_id)
      // `depart_id` in the condition is the department where he is to be from then on. `planFor`
      // in consent.ts passes the same one when it shows beforehand who decides, so the two have to
      // change together.
      return {
        staff_id: staff.staff_id,
        condition: { staff_id: staff.staff_id, depart_id: form.depart_id },
        lines: [
          ['applicant', '申请人', staff.real_name],
          ['entry_time', '入职日期', entry_time],
          [
            'expect_to_formal_time',
            '计划转正日期',
            isDay(expect_to_formal_time) ? expect_to_formal_time : '',
          ],
          ['to_formal_time', '实际转正日期', form.to_formal_time],
          ['depart_id', '部门', named.depart(form.depart_id)],
          ['post_id', '岗位', named.post(me, form.post_id ?? 0)],
          ['job_id', '职务', named.job(me, form.job_id ?? 0)],
          ['regular_salary', '实际转正薪资', form.regular_salary],
          ['work_and_achievement', '试用期内主要的工作和成绩', form.work_and_achievement],
          ['problems_and_improvement', '存在问题及改进意见', form.problems_and_improvement],
          ['comments_and_suggestions', '对公司的意见和建议', form.comments_and_suggestions],
        ],
      }
    },
    from: ({ to_formal_time }) => to_formal_time,
    into: ({ depart_id }) => depart_id,
    // Looks once more just before the record is written, because another regularisation may be
    // pending by now. No day is given, so the last day of somebody who is leaving isn't compared
    // here.
    sent(id, form, me) {
      beginner(me, form.applicant)
      write(id, form, me)
    },
    // Where `sent` has already written a record for this request, that one is settled; writing
    // again would make a second. Where there is none, it is written now and settled at once.
    approved: (id, form, me) =>
      jobChanges.settle(me, jobChanges.find(me, id)?.staff_abnormal_record_id ?? write(id, form, me)),
    undone: jobChanges.undone,
  })
  type Form = Input<typeof regularisation.fields>
  function write(staff_approval_id: number, form: Form, me: Parameters<typeof about>[0]) {
    // Renames the form's fields to those of a change record. What isn't picked out here, such as
    // `is_whole`, the salary and the three review texts, goes along in `rest` under its own name,
    // and so would a field that is added to the form.
    const { applicant: staff_id, to_formal_time: date, depart_id, post_id, job_id, remarks, ...rest } = form
    return jobChanges.write(me, {
      ...rest,
      staff_id,
      staff_approval_id,
      date,
      abnormal_type: BECOMES_REGULAR,
      abnormal_remarks: remarks,
      place: { depart_id, post_id, job_id },
      further: { is_regular: 1, to_formal_time: date },
    })
  }

  const { get, post } = service.for('become_employee')
  const call = (name: string) => `desktop/hr.StaffTurnRegular/${name}`

  function row(me: Member, employee: Employee) {
    // The two days are easily mixed up: `expect_to_formal_time` in the row is the employee's own
    // `to_formal_time`, the planned day, while `to_formal_time` in the row is that of the pending
    // change. With nothing pending, the latter, the salary and the remarks are empty.
    const change = pending(me, employee.staff_id)
    const isWaiting = change !== undefined && jobChanges.statusOf(me, change) === ChangeStatus.waiting
    const { job_id, job_name } = placeOf(me, employee)
    const { staff_id, real_name, avatar, code, department, post, depart_id, post_id, entry_time } = employee
    return {
      ...{ staff_id, real_name, avatar, code, department, post, depart_id, post_id, job_id, entry_time },
      job: { job_id, job_name },
      employee_type_cn: employee.employee_type_cn,
      employeeType: employee.employeeType,
      employeeStatus: employee.employeeStatus,
      probation_type_cn: choiceTitle('试用时间', employee.probation_type),
      expect_to_formal_time: employee.to_formal_time,
      to_formal_time: change?.date ?? '',
      regular_salary: change?.regular_salary ?? '',
      remarks: change?.abnormal_remarks ?? '',
      is_auto: Number(isWaiting),
      staffFormal: change && {
        approval_status: Number(change.staff_approval_id > 0),
        effective_status_cn: '未生效',
      },
      staffApproval: change?.staff_approval_id ? { staff_approval_id: change.staff_approval_id } : undefined,
      si_ling: lengthBetween(employee.company_age_start_time || entry_time, today()),
    }
  }

  const list = get(
    call('list'),
    {
      ...paging,
      ...employeeQuery,
      customer_contract_company_id: orNum(),
      job_id: orNum(),
      probation_type: orNum(),
      start_date: orDate,
      end_date: orDate,
      expect_to_formal_start_date: orDate,
      expect_to_formal_end_date: orDate,
    },
    (me, query) => {
      const {
        customer_contract_company_id,
        job_id,
        probation_type,
        start_date: from,
        end_date: to,
        expect_to_formal_start_date,
        expect_to_formal_end_date,
        ...wanted
      } = query
      employees.takeIn(me)
      const among = employees.whose(me, { customer_contract_company_id, job_id, probation_type })
      // Whose regularisation falls into the days asked for, as long as he has one pending. The
      // empty string means that no days were given, which isn't the same as an empty array: days
      // were given and nobody matched.
      const onDay =
        from || to
          ? jobChanges.store
              .all(me, { abnormal_type: BECOMES_REGULAR, date: { from, to } })
              .filter((one) => pending(me, one.staff_id) !== undefined)
              .map(({ staff_id }) => staff_id)
          : ''
      // With both filters only those in both remain: [3, 5] and [5, 8] give [5]. An empty array is
      // truthy, so "nobody matched" stays a filter and doesn't fall back to the other one.
      const found = employees.files.list(me, {
        ...wanted,
        employee_status: [PROBATION],
        staff_id: onDay && among ? onDay.filter((id) => among.includes(id)) : onDay || among,
        to_formal_time: { from: expect_to_formal_start_date, to: expect_to_formal_end_date },
      })
      return { ...found, data: found.data.map((employee) => row(me, employee)) }
    },
  )

  /** Whether nobody becomes regular without consent. */
  const approval_switch = (customer_id: number) => ({
    approval_turn_require: settings.get(customer_id, 'approval of regularisations', 0),
  })
  const handleInduction = get(call('handleInduction'), { staff_id: num }, (me, { staff_id }) => {
    // `beginner` refuses where something is pending, so the day, salary and remarks from `row` are
    // empty here. Only a refused try can fill them, and it is spread after `row` for that reason.
    const employee = employees.one(me, beginner(me, staff_id).staff_id)
    const refused = jobChanges.refused(me, staff_id, BECOMES_REGULAR)
    return {
      info: {
        ...row(me, employee),
        // What was written for the first try is there for the next, unless he has left in between.
        ...(refused &&
          refused.date >= employee.entry_time && {
            regular_salary: refused.regular_salary,
            to_formal_time: refused.date,
            remarks: refused.abnormal_remarks,
            work_and_achievement: refused.work_and_achievement,
            problems_and_improvement: refused.problems_and_improvement,
            comments_and_suggestions: refused.comments_and_suggestions,
          }),
      },
      approval_switch: approval_switch(me.customer_id),
      ...options.dropDown(me, 'depart_list', 'post_list', 'job_list'),
    }
  })

  const place = { depart_id: orNum(), post_id: optional(orNum()), job_id: optional(orNum()) }
  const details = {
    staff_id: num,
    ...place,
    /** How the fields stood when nobody had touched them there, unless that is as it is now. */
    began: optional(object(place)),
    regular_salary: orText(),
    to_formal_time: orDate,
    remarks: orText(),
  }
  /**
   * Without a day it is the planned one, or today once that has passed. The windows show where he works today: what was
   * left as it was there is as it will be by then.
   */
  function settledIn<F extends Input<typeof details>>(me: Member, { staff_id, began, ...form }: F) {
    // If today is 2026-03-10, a planned 2026-03-31 is taken as it is, while 2026-03-01 or no
    // planned day gives today.
    const planned = employees.one(me, staff_id).to_formal_time
    const to_formal_time = form.to_formal_time || (planned > today() ? planned : today())
    const then = placeOn(me, staff_id, to_formal_time)
    const shown = began ?? placeOn(me, staff_id)
    // Say he is in department 5 today and will be in 7 by then. A form that still says 5 was left
    // alone and becomes 7; one that says 9 was chosen and stays 9. `began` is what the window
    // showed at first, so a move made while it was open doesn't look like a choice.
    const left = (['depart_id', 'post_id', 'job_id'] as const).flatMap((name) =>
      form[name] === shown[name] ? [[name, then[name]]] : [],
    )
    // `left` has to come after `form` to replace what nobody touched. By now the place is
    // complete, hence `is_whole`: an empty post or job means none, not "as before".
    return { ...form, ...Object.fromEntries(left), is_whole: 1, to_formal_time, applicant: staff_id }
  }
  // The batch window doesn't ask for these three, but the form that `carryOut` takes has them.
  const noReview = { work_and_achievement: '', problems_and_improvement: '', comments_and_suggestions: '' }

  post(
    call('handleInduction'),
    {
      ...details,
      ...consentFields,
      work_and_achievement: orText(),
      problems_and_improvement: orText(),
      comments_and_suggestions: orText(),
    },
    (me, { approval_status, approved_by, cc, ...form }, files) => {
      if (!form.depart_id) refuse('请选择入职部门')
      // Checked here as well as shown in the window, since the setting may have been switched on
      // after it was opened.
      if (!approval_status && approval_switch(me.customer_id).approval_turn_require) refuse('转正需要审批')
      approvals.carryOut(
        me,
        regularisation,
        settledIn(me, form),
        approval_status ? { approved_by, cc, files } : undefined,
      )
      return say(approval_status ? '已发起审批' : '操作成功')
    },
  )
  // Many at once go only without consent, for there is nowhere to name who decides. Each still
  // passes the checks of `read`.
  post(call('batchHandleInduction'), { list: array(object(details)) }, (me, { list }) => {
    if (!list.length) refuse('请选择要确认转正的员工')
    if (approval_switch(me.customer_id).approval_turn_require) refuse('转正需要审批，请逐个办理')
    for (const form of list) approvals.carryOut(me, regularisation, { ...noReview, ...settledIn(me, form) })
    return say('操作成功')
  })

  post(call('revoke'), { staff_id: num }, (me, { staff_id }) => {
    // `refuse` doesn't return, so `change` is there afterwards.
    const change = pending(me, staff_id) ?? refuse('该员工的转正已生效或已撤销')
    jobChanges.drop(me, change.staff_abnormal_record_id)
    return say('撤销成功')
  })
  get(
    call('batchModifyToFormalDate'),
    { staff_id: ids, expect_to_formal_time: mustDate('请选择日期') },
    (me, { staff_id: chosen, expect_to_formal_time: to_formal_time }) => {
      if (!chosen.length) refuse('请先选择员工')
      for (const staff_id of chosen) {
        const { real_name, employee_status } = employees.one(me, staff_id)
        if (employee_status !== PROBATION) refuse(`${real_name}不在试用期`)
        checkSinceEntry(about(me, staff_id), '转正日期', to_formal_time)
        // Moves the planned day only, which `settledIn` falls back on when a form has no day.
        // Nobody becomes regular by this.
        employees.change(me, staff_id, { to_formal_time })
      }
      return say('修改成功')
    },
  )

  return { list, handleInduction }
}
