import { ApprovalType } from '../../approval/codes.ts'
import { consentFields, type RequestContent, type RequestType } from '../../approval/requests/request.ts'
import { type Member, refuse, say } from '../../frame.ts'
import { choiceTitle, dictionaries } from '../../ground/dictionaries.ts'
import { employeeRow } from '../../ground/employees.ts'
import { records } from '../../ground/records.ts'
import type { House } from '../../house.ts'
import { mustDate, num, orDate, orNum, orText } from '../../input.ts'
import { LEFT, PROBATION, REGULAR, type Staff } from '../../people/directory.ts'
import { type Amount, amountIn, amounts, itemName, LEVELS, totalOf, yuan } from './items.ts'
import { isDay } from '../dates.ts'
import { openSalaryTemplates } from './templates.ts'

/** The reason for what somebody begins with. */
const FIRST_SALARY = 172

/** What people earn: for each employee the amounts of his pay items, and from which day on they apply. */
export function openSalaries(house: House) {
  const { service, people, approvals, departures } = house
  type Reader = Pick<Member, 'staff_id' | 'customer_id'>
  const { clock } = service
  const templates = openSalaryTemplates(house)

  const salaries = records(house, 'salaries', {
    id: 'staff_change_salary_id',
    fields: {
      staff_id: num,
      pay_confirm_template_id: num,
      change_salary_date: orText(),
      change_salary_reason: orNum(),
      remarks: orText(),
      probation_item: amounts,
      regular_item: amounts,
      staff_approval_id: orNum(),
      /** The day on which he began anew; from then on it is a thing of the past. */
      until: orDate,
    },
    by: ['staff_id', 'staff_approval_id'],
    order: 'change_salary_date',
  })
  function current(me: Reader, staff_id: number, day = clock.today()) {
    /** What was to change after his last day doesn't. */
    function isVoid(from: string) {
      const staff = people.staff(staff_id)!
      return staff.staff_status === LEFT && from >= departures.dayOf(staff)
    }
    return salaries
      .all(me, { staff_id })
      .findLast(
        ({ change_salary_date: from, until }) => from <= day && !(until && until <= day) && !isVoid(from),
      )
  }
  people.returns((staff) => {
    for (const { staff_change_salary_id, until } of salaries.all(staff, { staff_id: staff.staff_id }))
      if (!until) salaries.change(staff, { staff_change_salary_id, until: staff.entry_date })
  })
  people.isPaid = (staff) => current(staff, staff.staff_id) !== undefined

  /** He himself, those who lead him and the personnel department know what somebody earns. */
  const mayKnow = (me: Reader, staff_id: number) =>
    me.staff_id === staff_id ||
    people.may(me.staff_id, 'staff_roster') ||
    people.leadersOf(staff_id).some((leader) => leader.staff_id === me.staff_id)

  const employee = (me: Reader, staff_id: number) => {
    const staff = people.staff(staff_id)
    return staff?.customer_id === me.customer_id ? staff : refuse('请选择申请人')
  }

  service.post(
    'desktop/approval.StaffApproval/GetStaffChangeSalaryInfo',
    { staff_id: num },
    (me, { staff_id }) => {
      const { real_name, staff_status } = employee(me, staff_id)
      const now = mayKnow(me, staff_id) ? current(me, staff_id) : undefined
      return {
        info: {
          real_name,
          pay_confirm_template_id: now?.pay_confirm_template_id ?? '',
          employee_status: staff_status,
          employee_status_cn: choiceTitle('员工状态', staff_status),
        },
        template_list: templates.all(me).map((template) => ({
          ...template,
          template_item: template.template_item.map(({ field_id }) => ({
            field_id,
            name: itemName(field_id),
            value1: amountIn(now?.probation_item, field_id),
            value2: amountIn(now?.regular_item, field_id),
          })),
        })),
      }
    },
  )

  const fields = {
    applicant: num,
    pay_confirm_template_id: num,
    remarks: orText(),
    probation_item: amounts,
    regular_item: amounts,
  }
  type Form = { applicant: number; pay_confirm_template_id: number; remarks: string } & {
    [list in 'probation_item' | 'regular_item']: Amount[]
  }

  /** What both requests come to; `after` is what their records call the new amounts. */
  function read(
    form: Form,
    me: Staff,
    after: '' | '_after',
    lines: (about: Staff) => RequestContent['lines'],
  ): RequestContent {
    const about = employee(me, form.applicant)
    const { staff_id, real_name, staff_status } = about
    if (staff_status !== PROBATION && staff_status !== REGULAR) refuse(`${real_name}正在离职，不能调整薪资`)
    const template = templates
      .all(me)
      .find((one) => one.pay_confirm_template_id === form.pay_confirm_template_id)
    if (!template) refuse('请选择定薪模版')
    const named = (list: Amount[]) =>
      template.template_item.map(({ field_id }) => {
        const salary = amountIn(list, field_id) || 0
        if (salary < 0) refuse('薪资不能为负数')
        return { field_id, name: itemName(field_id), salary }
      })
    return {
      staff_id,
      condition: { staff_id },
      lines: [
        ['applicant', '申请人（员工姓名）', real_name],
        ...lines(about),
        ['remarks', '备注', form.remarks],
      ],
      details: {
        employee_status: staff_status,
        [`probation${after}`]: named(form.probation_item),
        [`regular${after}`]: named(form.regular_item),
      },
    }
  }

  /** Only the amounts of his present state were on the form; the others stay, once there are some. */
  function apply(staff_approval_id: number, { applicant: staff_id, ...form }: Form, me: Staff, day: string) {
    const before = current(me, staff_id, day) ?? form
    const others =
      people.staff(staff_id)!.staff_status === PROBATION
        ? { regular_item: before.regular_item }
        : { probation_item: before.probation_item }
    salaries.add(me, {
      change_salary_reason: FIRST_SALARY,
      ...form,
      ...others,
      staff_id,
      staff_approval_id,
      change_salary_date: day,
      until: '',
    })
  }
  const undone = (staff_approval_id: number, me: Staff) => salaries.clear(me, { staff_approval_id })

  function checkUnpaid(staff: Staff) {
    if (people.isPaid(staff)) refuse(`${staff.real_name}已定薪，请发起调薪`)
    if (approvals.store.isRunning(ApprovalType.salarySetting, staff.staff_id))
      refuse(`${staff.real_name}的定薪正在审批中`)
  }

  const setting = approvals.register({
    type: ApprovalType.salarySetting,
    call: 'sendConfirmSalaryApprovalV2',
    fields,
    read: (form, me) =>
      read(form, me, '', (about) => {
        checkUnpaid(about)
        return [['entry_date', '入职日期', about.entry_date]]
      }),
    // He has earned it since he came.
    approved: (id, form, me) => {
      const { entry_date } = people.staff(form.applicant)!
      const today = clock.today()
      apply(id, form, me, isDay(entry_date) && entry_date < today ? entry_date : today)
    },
    undone,
  })
  const change = approvals.register({
    type: ApprovalType.salaryChange,
    call: 'sendChangeSalaryApprovalV2',
    fields: {
      ...fields,
      change_salary_reason: num,
      change_salary_date: mustDate('请选择生效日期'),
    },
    settings: () => ({ dictionary_list: dictionaries() }),
    read: (form, me) =>
      read(form, me, '_after', (about) => [
        ['entry_time', '入职日期', about.entry_date],
        ['employee_status', '员工状态', choiceTitle('员工状态', about.staff_status)],
        [
          'change_salary_reason',
          '调整原因',
          choiceTitle('调薪原因', form.change_salary_reason) || refuse('请选择调整原因'),
        ],
        ['change_salary_date', '生效日期', form.change_salary_date],
      ]),
    from: ({ change_salary_date }) => change_salary_date,
    approved: (id, form, me) => apply(id, form, me, form.change_salary_date),
    undone,
  })

  service.steps('salaries', [
    () => {
      // The newest employee is still to get his.
      const staff = people.everybody().toSorted((a, b) => a.entry_date.localeCompare(b.entry_date))
      staff.slice(0, -1).forEach((one, rank) => {
        const [{ pay_confirm_template_id } = refuse('没有定薪模版')] = templates.all(one)
        const amounts = [12_000, 5_000, 2_000, 500].map((salary, index) => ({
          field_id: index + 1,
          salary: index < 2 ? salary - rank * 100 : salary,
        }))
        salaries.add(one, {
          staff_id: one.staff_id,
          pay_confirm_template_id,
          change_salary_date: one.entry_date,
          change_salary_reason: FIRST_SALARY,
          remarks: '',
          probation_item: amounts.map((item) => ({ ...item, salary: item.salary * 0.8 })),
          regular_item: amounts,
          staff_approval_id: 0,
          until: '',
        })
      })
    },
  ])
  // The windows in which the personnel department sets salaries.
  const { get, post } = service.for('staff_roster')
  const windows = {
    set: 'desktop/hr.Staff/confirmSalary',
    change: 'desktop/hr.StaffChangeSalary/handleChangeSalary',
  }
  get(windows.set, { staff_id: num }, (me, { staff_id }) => {
    const staff = employee(me, staff_id)
    checkUnpaid(staff)
    const about = employeeRow(staff)
    return {
      info: {
        ...about,
        employee_type_name: about.employee_type_cn,
        employee_status_name: about.employee_status_cn,
      },
      template_list: templates.offered(me),
    }
  })
  get(windows.change, { staff_id: num }, (me, { staff_id }) => {
    const about = employee(me, staff_id)
    const now = current(me, staff_id) ?? refuse(`${about.real_name}还未定薪，请先定薪`)
    const { pay_confirm_template_id, probation_item, regular_item } = now
    return {
      info: { ...employeeRow(about), pay_confirm_template_id, probation_item, regular_item },
      template_list: templates.offered(me),
    }
  })
  for (const [path, request, done] of [
    [windows.set, setting, '定薪成功'],
    [windows.change, change, '调薪成功'],
  ] as unknown as [string, RequestType, string][]) {
    const { applicant, ...asked } = request.fields
    post(
      path,
      { ...asked, staff_id: applicant!, ...consentFields },
      (me, { approval_status, approved_by, cc, staff_id, ...form }, files) => {
        const consent = approval_status ? { approved_by, cc, files } : undefined
        approvals.carryOut(me, request, { ...form, applicant: staff_id }, consent)
        return say(consent ? '已发起审批' : done)
      },
    )
  }
  get('desktop/customer.CustomerPaySalaryLevel/dictionary', {}, () => LEVELS)

  return {
    /** What somebody earns in a month on probation and after it, in words; empty where it isn't set. */
    wages(me: Reader, staff_id: number) {
      const now = current(me, staff_id)
      const inWords = (list: readonly Amount[] = []) => {
        const total = totalOf(list.map(({ salary }) => salary))
        return total ? yuan(total) : ''
      }
      return { probation_salary: inWords(now?.probation_item), regular_salary: inWords(now?.regular_item) }
    },
    /** What somebody earned on a day, item by item. */
    earned(staff: Staff, day: string) {
      const then = current(staff, staff.staff_id, day)
      const isSet = then?.regular_item.some(({ salary }) => salary)
      return (staff.staff_status === PROBATION || !isSet ? then?.probation_item : then?.regular_item) ?? []
    },
  }
}
export type Salaries = ReturnType<typeof openSalaries>
