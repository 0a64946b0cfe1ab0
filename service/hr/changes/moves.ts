/*
 * Changes a person's department, post, job or contract company, whether he asks for it in a
 * request or personnel enters it directly. Both ways share one registered approval kind: `read`
 * checks the form and words it for those who decide, `write` makes a record of it in `jobChanges`,
 * and `settle` puts that record into force. The desktop routes list the records, fill the form,
 * take back what is pending and delete what is over.
 */
import { optional } from 'valibot'
import { ApprovalType } from '../../approval/codes.ts'
import { consentFields, type Input } from '../../approval/requests/request.ts'
import { type Member, refuse, say } from '../../frame.ts'
import { choiceTitle } from '../../ground/dictionaries.ts'
import { employeeQuery } from '../../ground/employees.ts'
import { paging } from '../../ground/pages.ts'
import type { House } from '../../house.ts'
import { ids, mustDate, num, orDate, orNum, orText } from '../../input.ts'
import { LEFT } from '../../people/directory.ts'
import { ChangeStatus, SECONDMENT, TRANSFER } from './change-records.ts'
import type { JobChanges } from './job-changes.ts'
import type { Employees } from '../employees/employees.ts'
import { checkSinceEntry, type PeopleKnown } from '../employees/people-known.ts'
import type { PersonnelSettings } from '../settings.ts'

/** Some forms call a demotion by an older number. */
const DEMOTION = 83
/**
 * `read` and `write` both pass the form's number through here, so that the checks and the record
 * agree: 178 becomes 83, and 81 stays 81.
 */
const codeOf = (abnormal_type: number) => (abnormal_type === 178 ? DEMOTION : abnormal_type)

/** Transfers, promotions, demotions and secondments. */
export function moves(
  house: House,
  {
    employees,
    known: { about, lists, named, known, placeOn },
    jobChanges,
    settings,
  }: { employees: Employees; known: PeopleKnown; jobChanges: JobChanges; settings: PersonnelSettings },
) {
  const { service, people, options, approvals, standings, departures } = house

  // Who is merely leaving passes. `read` therefore checks again for the day of the change, by
  // which he may be gone.
  function checkPresent(me: Parameters<typeof known>[0], staff_id: number) {
    const staff = about(me, staff_id)
    if (staff.staff_status === LEFT) refuse(`${staff.real_name}已离职`)
    return staff
  }

  // An id of 0 and a missing one differ. With `is_whole` 1, a 0 empties the post, job or company,
  // while a field that isn't sent leaves it alone; without it, both leave it alone. The optional
  // fields keep that difference until `jobChanges.write` looks at it. A department of 0 changes
  // nothing either way.
  const move = approvals.register({
    type: ApprovalType.jobChange,
    call: 'sendAbnormalApproval',
    fields: {
      applicant: num,
      abnormal_type: num,
      abnormal_reason: orNum(),
      change_department: orNum(),
      change_post: optional(orNum()),
      change_job: optional(orNum()),
      change_customer_contract_company_id: optional(orNum()),
      /** 1 when this is all of his place; otherwise what is empty stays as it is. */
      is_whole: orNum(),
      date: mustDate('请选择生效日期'),
      end_date: orDate,
      is_sync: orNum(1),
      shift_transfer_staff_id: orNum(),
      abnormal_remarks: orText(),
    },
    inner: ['is_whole'],
    settings: lists,
    read(form, me) {
      const { applicant: staff_id, change_department: depart_id, date, end_date } = form
      const abnormal_type = codeOf(form.abnormal_type)
      const staff = checkPresent(me, staff_id)
      checkSinceEntry(staff, '生效日期', date)
      employees.checkPlace(me, { depart_id, post_id: form.change_post })
      // Asks how he stands on the day of the change, not today. If he leaves on 31 March, a change
      // on 30 March passes and one on 31 March is refused.
      if (standings.known(staff, date).has_left)
        refuse(`${staff.real_name}将于${departures.dayOf(staff)}离职，生效日期须早于该日`)
      const before = known(me, staff_id, date)
      const isSecondment = abnormal_type === SECONDMENT
      if (isSecondment && !end_date) refuse('请选择借调结束日期')
      if (isSecondment && end_date < date) refuse('借调截止日期必须大于等于生效日期')
      // A loan with days in common stands in the way, unless this one prolongs it in the same
      // department. If he is lent there until 31 March, a loan there until 30 April passes, but
      // one that ends by 31 March is refused, as is one elsewhere that begins by then.
      const other =
        isSecondment && jobChanges.lentBetween(me, staff_id, { depart_id, first: date, last: end_date })
      if (other) refuse(`${before.real_name}在${other.date}至${other.end_date}已借调到${other.depart_name}`)
      /** Who empties a field in a form that shows all of his place means it. */
      const chosen = (id: number | undefined, name: string) => (form.is_whole && id === 0 ? '无' : name)
      // `company` makes a missing id 0 just to look up a name. `chosen` gets the form's own value,
      // since a 0 made up here would read as 无 though nobody emptied the field.
      const { change_post, change_job, change_customer_contract_company_id: company = 0 } = form
      const heir = form.shift_transfer_staff_id
      if (heir === staff_id) refuse('排班权限不能转让给异动人员本人')
      // Those who agree don't read of it, so it isn't for everybody to ask for.
      if (heir && !people.may(me.staff_id, 'transfer_employee')) refuse('您无权转让排班权限')
      return {
        staff_id,
        condition: { staff_id, depart_id, abnormal_type: form.abnormal_type },
        lines: [
          ['applicant', '申请人', before.real_name],
          ['abnormal_type', '异动类型', choiceTitle('异动类型', abnormal_type) || refuse('请选择异动类型')],
          ['old_depart_cn', '原部门', before.depart_cn],
          ['change_department', '新部门', named.depart(depart_id)],
          ['old_post_cn', '原岗位', before.post_cn],
          ['change_post', '新岗位', chosen(change_post, named.post(me, change_post ?? 0))],
          ['old_job_cn', '原职务', before.job_cn],
          ['change_job', '新职务', chosen(change_job, named.job(me, change_job ?? 0))],
          ['old_company_cn', '原合同公司', before.company_cn],
          [
            'change_customer_contract_company_id',
            '新合同公司',
            chosen(form.change_customer_contract_company_id, named.company(me, company)),
          ],
          ['date', '生效日期', date],
          ...(isSecondment ? [['end_date', '借调结束日期', end_date] as [string, string, string]] : []),
          ['abnormal_remarks', '备注', form.abnormal_remarks],
        ],
      }
    },
    from: ({ date }) => date,
    into: ({ change_department }) => change_department,
    sent: (id, form, me) => void write(id, form, me),
    // A request that was sent has its record from `sent`. If `find` has none, as for number 0, it
    // is written first. `settle` then acts on it if it is still 'asked'.
    approved: (id, form, me) =>
      jobChanges.settle(me, jobChanges.find(me, id)?.staff_abnormal_record_id ?? write(id, form, me)),
    undone: jobChanges.undone,
  })
  function write(
    staff_approval_id: number,
    form: Input<typeof move.fields>,
    me: Parameters<typeof known>[0],
  ) {
    const { applicant: staff_id, change_department, change_post, change_job, ...given } = form
    const abnormal_type = codeOf(form.abnormal_type)
    const { change_customer_contract_company_id, end_date, ...rest } = given
    // The kind from `codeOf` must come after `rest`, which still holds the form's own number. The
    // end date is kept for loans alone, because it limits how long the new place lasts: on a
    // transfer it would send him home.
    return jobChanges.write(me, {
      ...rest,
      staff_id,
      staff_approval_id,
      abnormal_type,
      end_date: abnormal_type === SECONDMENT ? end_date : '',
      place: {
        depart_id: change_department,
        post_id: change_post,
        job_id: change_job,
        customer_contract_company_id: change_customer_contract_company_id,
      },
    })
  }

  const { get, post } = service.for('transfer_employee')
  const call = (name: string) => `desktop/hr.StaffAbnormalRecord/${name}`

  const list = get(
    call('list'),
    {
      ...paging,
      ...employeeQuery,
      customer_contract_company_id: orNum(),
      job_id: orNum(),
      abnormal_type: orNum(),
      abnormal_reason: orNum(),
      start_date: orDate,
      end_date: orDate,
    },
    (me, query) => {
      // These dates limit the day on which a change begins. In `wanted`, `end_date` would mean the
      // last day of a loan. Company and job are matched against employees, not records.
      const { customer_contract_company_id, job_id, start_date: from, end_date: to, ...wanted } = query
      const found = jobChanges.store.list(me, {
        ...wanted,
        staff_id: employees.whose(me, { customer_contract_company_id, job_id }),
        abnormal_type: wanted.abnormal_type || '',
        abnormal_reason: wanted.abnormal_reason || '',
        date: { from, to },
      })
      return { ...found, data: found.data.map((one) => jobChanges.row(me, one)) }
    },
  )

  /** Whether nobody is moved without consent. */
  const approval_switch = (customer_id: number) => ({
    approval_move_require: settings.get(customer_id, 'approval of changes', 0),
  })

  function placeFor(me: Member, staff_id: number, day?: string) {
    const { depart_id, depart_name, post_id, post_name, job_id, job_name, ...company } = placeOn(
      me,
      staff_id,
      day,
    )
    return {
      department: depart_id ? { depart_id, depart_name } : null,
      post: post_id ? { post_id, post_name } : null,
      job: job_id ? { job_id, job_name } : null,
      customerContractCompany: company.customer_contract_company_id ? company : null,
    }
  }
  const handleAbnormal = get(call('handleAbnormal'), { staff_id: num }, (me, { staff_id }) => {
    checkPresent(me, staff_id)
    const { real_name, employeeType, employeeStatus } = employees.one(me, staff_id)
    const [latest] = jobChanges.of(me, staff_id)
    return {
      info: {
        ...{ staff_id, real_name, employeeType, employeeStatus },
        ...placeFor(me, staff_id),
        /** Where he works from each day on which that changes. */
        places: standings
          .turns({ ...me, staff_id })
          .map((from) => ({ from, ...placeFor(me, staff_id, from) })),
        staffAbnormalRecord: latest
          ? { abnormal_details: `${latest.date} ${latest.abnormal_details}` }
          : null,
      },
      approval_switch: approval_switch(me.customer_id),
      ...options.places(me),
    }
  })

  const { applicant: _, ...given } = move.fields
  post(
    call('handleAbnormal'),
    { ...given, ...consentFields, staff_id: num },
    (me, { staff_id: applicant, approval_status, approved_by, cc, ...form }, files) => {
      // The field lets an empty department through as 0, which `jobChanges.write` would take as
      // staying where he is.
      if (!form.change_department) refuse('请选择异动后部门')
      if (!approval_status && approval_switch(me.customer_id).approval_move_require) refuse('异动需要审批')
      // This form shows his whole place, so `is_whole` is set after the spread and an emptied post
      // really goes. Without an approval status no consent is asked for.
      approvals.carryOut(
        me,
        move,
        { ...form, is_whole: 1, abnormal_type: form.abnormal_type || TRANSFER, applicant },
        approval_status ? { approved_by, cc, files } : undefined,
      )
      return say(approval_status ? '已发起审批' : '操作成功')
    },
  )

  post(call('revoke'), { staff_abnormal_record_id: num }, (me, { staff_abnormal_record_id: id }) => {
    const change = jobChanges.store.one(me, id)
    const status = jobChanges.statusOf(me, change)
    if (status !== ChangeStatus.waiting && status !== ChangeStatus.asked) refuse('该异动已生效或已撤销')
    jobChanges.drop(me, id)
    return say('撤销成功')
  })
  post(call('delete'), { staff_abnormal_record_id: ids }, (me, chosen) => {
    // The whole choice is checked before anything is removed, so that one refusal leaves every
    // record in place.
    for (const id of chosen.staff_abnormal_record_id) {
      const one = jobChanges.store.find(me, id)
      const status = one && jobChanges.statusOf(me, one)
      if (status === ChangeStatus.waiting || status === ChangeStatus.asked)
        refuse(`${one!.real_name}的异动尚未生效，请先撤销`)
      // A running loan still needs its record: the job on the day after it looks the record up by
      // number, and without it would send nobody home.
      if (one && jobChanges.isAway(me, one)) refuse(`${one.real_name}的借调尚未结束，不能删除`)
    }
    jobChanges.store.remove(me, chosen)
    return say('删除成功')
  })

  return { list, handleAbnormal }
}
