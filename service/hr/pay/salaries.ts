import { ApprovalType } from '../../approval/codes.ts'
import { consentFields, type RequestContent, type RequestType } from '../../approval/requests/request.ts'
import { type Member, refuse, say } from '../../frame.ts'
import { choiceTitle, dictionaries } from '../../ground/dictionaries.ts'
import { employeeRow } from '../../ground/employees.ts'
import { records } from '../../ground/records.ts'
import type { House } from '../../house.ts'
import { mustDate, num, orDate, orNum, orText } from '../../input.ts'
import { LEFT, PROBATION, REGULAR, type Staff } from '../../people/directory.ts'
import { type Amount, amountIn, amounts, itemName, LEVELS, sumIn, totalOf, yuan } from './items.ts'
import { isDay } from '../dates.ts'
import type { Employees } from '../employees/employees.ts'
import { openSalaryTemplates } from './templates.ts'

/** The reason for what somebody begins with, and for what he earns as a regular employee. */
const FIRST_SALARY = 172
const AFTER_PROBATION = 152

/** What somebody earns while he is on probation, and after it. */
const LISTS = { probation: 'probation_item', regular: 'regular_item' } as const
const NAMES = { probation: '试用期工资', regular: '转正后工资' }
type State = keyof typeof LISTS
const STATES = ['probation', 'regular'] as const
type Lists = { [list in (typeof LISTS)[State]]: Amount[] }
type NamedAmount = Amount & { name: string }

/** For which day a form was filled in, on which day, and whether by somebody who may not know what the other earns. */
interface Filled {
  day: string
  sent: string
  isHidden: boolean
}
interface Agreed {
  staff_id: number
  day: string
  /** The change of his place that it belongs to. */
  staff_abnormal_record_id?: number
}

const inWords = (list: readonly Amount[] = []) => {
  const total = totalOf(list.map(({ salary }) => salary))
  return total ? yuan(total) : ''
}

/**
 * What people earn: for each employee the amounts of his pay items, and from which day on they apply.
 *
 *     salaries.agree(me, { staff_id, day: '2026-04-01', regular: '15000' })
 */
export function openSalaries(house: House, employees: Employees) {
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
      /** An empty list changes nothing. */
      probation_item: amounts,
      regular_item: amounts,
      staff_approval_id: orNum(),
      /** The change of his place that it belongs to. */
      staff_abnormal_record_id: orNum(),
      /** The day on which he began anew; from then on it is a thing of the past. */
      until: orDate,
    },
    by: ['staff_id', 'staff_approval_id', 'staff_abnormal_record_id'],
    order: 'change_salary_date',
  })
  type Salary = Parameters<typeof salaries.add>[1]
  type New = Lists &
    Pick<Salary, 'staff_id' | 'pay_confirm_template_id' | 'change_salary_date'> &
    Partial<Salary>
  employees.keeps(salaries)
  people.returns((staff) => {
    for (const { staff_change_salary_id, until } of salaries.all(staff, { staff_id: staff.staff_id }))
      if (!until) salaries.change(staff, { staff_change_salary_id, until: staff.entry_date })
  })

  function current(me: Reader, staff_id: number, day = clock.today()) {
    const staff = people.staff(staff_id)!
    /** What was to change after his last day doesn't. */
    const isVoid = (from: string) => staff.staff_status === LEFT && from >= departures.dayOf(staff)
    const known = salaries
      .all(me, { staff_id })
      .filter(
        ({ change_salary_date: from, until }) => from <= day && !(until && until <= day) && !isVoid(from),
      )
    const list = (name: (typeof LISTS)[State]) => known.findLast((one) => one[name].length)?.[name] ?? []
    const last = known.at(-1)
    return last && { ...last, probation_item: list('probation_item'), regular_item: list('regular_item') }
  }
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

  /** Whether he was, is or will be on probation on a day, as far as his file tells. */
  function stateOn(staff: Staff, day: string): State {
    const turn = employees.one(staff, staff.staff_id).to_formal_time
    const today = clock.today()
    const isBefore =
      staff.staff_status === PROBATION
        ? turn <= today || day < turn
        : day < turn && (staff.staff_status !== REGULAR || turn <= today)
    return isBefore ? 'probation' : 'regular'
  }

  /** Writes down what is different from a day on, and whose doing it was. */
  function write(me: Reader, salary: New) {
    const { staff_id, change_salary_date: day } = salary
    const before = current(me, staff_id, day)
    salaries.add(me, {
      ...{ change_salary_reason: FIRST_SALARY, remarks: '' },
      ...{ staff_approval_id: 0, staff_abnormal_record_id: 0, until: '' },
      ...salary,
    })
    const changed = STATES.flatMap((state) => {
      const [from, to] = [before?.[LISTS[state]], salary[LISTS[state]]].map(inWords)
      return !to || from === to ? [] : `${NAMES[state]}由“${from || '空'}”改为“${to}”`
    })
    if (changed.length) employees.log.note(me, staff_id, `将${changed.join('，')}，自${day}起生效`)
  }
  function undo(me: Reader, cause: { staff_approval_id: number } | { staff_abnormal_record_id: number }) {
    for (const { staff_id, change_salary_date: day } of salaries.all(me, cause))
      employees.log.note(me, staff_id, `撤销了自${day}起生效的工资`)
    salaries.clear(me, cause)
  }

  const fields = {
    applicant: num,
    pay_confirm_template_id: num,
    remarks: orText(),
    probation_item: amounts,
    regular_item: amounts,
  }
  type Form = { applicant: number; pay_confirm_template_id: number; remarks: string } & Lists

  /** What both requests come to. */
  function read(
    form: Form,
    me: Staff,
    lines: (about: Staff) => RequestContent['lines'],
    details: (about: Staff, named: (list: Amount[]) => NamedAmount[]) => object,
  ): RequestContent {
    const about = employee(me, form.applicant)
    const { staff_id, real_name, staff_status } = about
    if (staff_status !== PROBATION && staff_status !== REGULAR) refuse(`${real_name}正在离职，不能调整薪资`)
    const template = templates
      .all(me)
      .find((one) => one.pay_confirm_template_id === form.pay_confirm_template_id)
    if (!template) refuse('请选择定薪模板')
    if ([...form.probation_item, ...form.regular_item].some(({ salary }) => salary < 0))
      refuse('薪资不能为负数')
    const named = (list: Amount[]) =>
      template.template_item.map(({ field_id }) => ({
        field_id,
        name: itemName(field_id),
        salary: amountIn(list, field_id) || 0,
      }))
    return {
      staff_id,
      condition: { staff_id },
      lines: [
        ['applicant', '申请人（员工姓名）', real_name],
        ...lines(about),
        ['remarks', '备注', form.remarks],
      ],
      details: { employee_status: staff_status, ...details(about, named) },
    }
  }

  /**
   * What a form changes for somebody. What he is on that day counts, though the form may have asked for what he earns
   * today; and what was hidden from whoever filled it in, and left empty, stays.
   */
  function changed(form: Form, about: Staff, { day, sent, isHidden }: Filled) {
    const state = stateOn(about, day > sent ? day : sent)
    const other = state === 'probation' ? 'regular' : 'probation'
    const before = current(about, about.staff_id, day)
    const known = isHidden ? (before?.[LISTS[state]] ?? []) : []
    const items = new Set([...form.probation_item, ...form.regular_item, ...known].map((one) => one.field_id))
    const amount = (field_id: number) => {
      const earned = (one: State) => amountIn(before?.[LISTS[one]], field_id) || 0
      const said = (one: State) => amountIn(form[LISTS[one]], field_id) || 0
      if (said(state) !== earned(state) && (said(state) || !isHidden)) return said(state)
      return said(other) && said(other) !== earned(other) ? said(other) : earned(state)
    }
    return {
      state,
      pay_confirm_template_id: (isHidden && before?.pay_confirm_template_id) || form.pay_confirm_template_id,
      items: [...items].map((field_id) => ({ field_id, salary: amount(field_id) })),
    }
  }

  function checkUnpaid(staff: Staff) {
    if (people.isPaid(staff)) refuse(`${staff.real_name}已定薪，请发起调薪`)
    if (approvals.store.isRunning(ApprovalType.salarySetting, staff.staff_id))
      refuse(`${staff.real_name}的定薪正在审批中`)
  }
  const undone = (staff_approval_id: number, me: Staff) => undo(me, { staff_approval_id })

  const setting = approvals.register({
    type: ApprovalType.salarySetting,
    call: 'sendConfirmSalaryApprovalV2',
    fields,
    read: (form, me) =>
      read(
        form,
        me,
        (about) => {
          checkUnpaid(about)
          return [['entry_date', '入职日期', about.entry_date]]
        },
        (_, named) => ({ probation: named(form.probation_item), regular: named(form.regular_item) }),
      ),
    // He has earned it since he came.
    approved: (staff_approval_id, { applicant: staff_id, ...form }, me) => {
      const { entry_date } = people.staff(staff_id)!
      const today = clock.today()
      const change_salary_date = isDay(entry_date) && entry_date < today ? entry_date : today
      write(me, { ...form, staff_id, staff_approval_id, change_salary_date })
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
      read(
        form,
        me,
        (about) => [
          ['entry_time', '入职日期', about.entry_date],
          ['employee_status', '员工状态', choiceTitle('员工状态', about.staff_status)],
          [
            'change_salary_reason',
            '调整原因',
            choiceTitle('调薪原因', form.change_salary_reason) || refuse('请选择调整原因'),
          ],
          ['change_salary_date', '生效日期', form.change_salary_date],
        ],
        (about, named) => {
          const isHidden = !mayKnow(me, about.staff_id)
          const filled = { day: form.change_salary_date, sent: clock.today(), isHidden }
          const { state, items } = changed(form, about, filled)
          // Who asks reads this as well, and is told no amounts in this way.
          const said = STATES.flatMap((one) => form[LISTS[one]]).filter(({ salary }) => salary)
          const after = named(isHidden ? said : items)
          return {
            is_hidden: Number(isHidden),
            employee_status: state === 'probation' ? PROBATION : REGULAR,
            [`${state}_after`]: isHidden
              ? after.map((one) => ({ ...one, salary: one.salary || '不变' }))
              : after,
          }
        },
      ),
    from: ({ change_salary_date }) => change_salary_date,
    approved: (staff_approval_id, { applicant: staff_id, ...form }, me) => {
      const { change_salary_date: day } = form
      const asked = approvals.store.get(staff_approval_id)
      const { state, items, ...more } = changed({ ...form, applicant: staff_id }, people.staff(staff_id)!, {
        day,
        sent: asked?.create_time.slice(0, 10) ?? clock.today(),
        isHidden: Boolean(asked?.details.is_hidden ?? !mayKnow(me, staff_id)),
      })
      const lists = { probation_item: [], regular_item: [], [LISTS[state]]: items }
      write(me, { ...form, ...more, ...lists, staff_id, staff_approval_id })
    },
    undone,
  })

  service.steps('salaries', [
    () => {
      // The newest employee is still to get his.
      const staff = people.everybody().toSorted((a, b) => a.entry_date.localeCompare(b.entry_date))
      staff.slice(0, -1).forEach((one, rank) => {
        const [{ pay_confirm_template_id } = refuse('没有定薪模板')] = templates.all(one)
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
          staff_abnormal_record_id: 0,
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
      info: {
        ...employeeRow(about),
        ...{ pay_confirm_template_id, probation_item, regular_item },
        to_formal_time: employees.one(me, staff_id).to_formal_time,
      },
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
    mayKnow,
    /** What somebody earns in a month on probation and after it, in words; empty where it isn't set. */
    wages(me: Reader, staff_id: number) {
      const now = current(me, staff_id)
      return { probation_salary: inWords(now?.probation_item), regular_salary: inWords(now?.regular_item) }
    },
    /** What somebody earned on a day, item by item. */
    earned(staff: Staff, day: string) {
      const then = current(staff, staff.staff_id, day)
      const isSet = then?.regular_item.some(({ salary }) => salary)
      return (stateOn(staff, day) === 'probation' || !isSet ? then?.probation_item : then?.regular_item) ?? []
    },
    /** What was settled as a sum stands for the first item, and the rest stays to be set. */
    agree(
      me: Reader,
      { staff_id, day, staff_abnormal_record_id = 0, ...sums }: Agreed & { [state in State]?: string },
    ) {
      const before = current(me, staff_id, day)
      const template = templates.offered(me)[0]!
      const listOf = (state: State) => {
        const sum = sumIn(sums[state])
        const known = before?.[LISTS[state]] ?? []
        if (!sum || sum === totalOf(known.map(({ salary }) => salary))) return []
        const items = known.length ? known : template.template_item
        return items.map(({ field_id }, at) => ({ field_id, salary: at ? 0 : sum }))
      }
      const lists = { probation_item: listOf('probation'), regular_item: listOf('regular') }
      const { pay_confirm_template_id } = before ?? template
      const about = { staff_id, pay_confirm_template_id, change_salary_date: day, staff_abnormal_record_id }
      const change_salary_reason = staff_abnormal_record_id ? AFTER_PROBATION : FIRST_SALARY
      if (STATES.some((state) => lists[LISTS[state]].length))
        write(me, { ...lists, ...about, change_salary_reason })
    },
    undo,
  }
}
export type Salaries = ReturnType<typeof openSalaries>
