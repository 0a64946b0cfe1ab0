import { custom, optional } from 'valibot'
import { ApprovalType } from '../../approval/codes.ts'
import { consentFields, type RequestContent, type RequestType } from '../../approval/requests/request.ts'
import { type Member, refuse, say } from '../../frame.ts'
import { choiceTitle, dictionaries } from '../../ground/dictionaries.ts'
import { employeeRow } from '../../ground/employees.ts'
import type { House } from '../../house.ts'
import { ids, mustDate, num, orDate, orNum, orText } from '../../input.ts'
import { isStaying, type Staff } from '../../people/directory.ts'
import { isDay } from '../../ground/days.ts'
import type { Employees } from '../employees/employees.ts'
import { checkSinceEntry } from '../employees/people-known.ts'
import {
  inWords,
  type Lists,
  LISTS,
  openEarnings,
  payOf,
  type Raised,
  raiseOf,
  type State,
  STATES,
  STATUS,
} from './earnings.ts'
import { type Amount, amountIn, amounts, asItems, EARNED, itemName, LEVELS, sumIn } from './items.ts'
import { openSalaryTemplates, withNames } from './templates.ts'

/** From which day a form counts, on which it was sent, and whether by somebody who may not know what the other earns. */
interface Filled {
  day: string
  sent: string
  isHidden: boolean
}
interface Agreed {
  staff_id: number
  day: string
  /** The number of what it belongs to. */
  cause?: number
}
const earns = ({ salary }: Amount) => salary > 0

/**
 * How pay is set and changed: by requests, in the windows of the personnel department, and as a sum that was agreed on.
 *
 *     salaries.agree(me, { staff_id, day: '2026-04-01', regular: '15000' })
 */
export function openSalaries(house: House, employees: Employees) {
  const { service, people, approvals } = house
  type Reader = Pick<Member, 'staff_id' | 'customer_id'>
  const { clock } = service
  const templates = openSalaryTemplates(house)
  const earnings = openEarnings(house, employees, templates)
  people.isPaid = (staff) => earnings.on(staff, staff.staff_id) !== undefined

  /** He himself, those who lead him and the personnel department know what somebody earns. */
  const mayKnow = (me: Reader, staff_id: number) =>
    me.staff_id === staff_id ||
    people.may(me.staff_id, 'staff_roster') ||
    people.leadersOf(staff_id).some((leader) => leader.staff_id === me.staff_id)

  const employee = (me: Reader, staff_id: number) => {
    const staff = people.staff(staff_id)
    return staff?.customer_id === me.customer_id ? staff : refuse('请选择申请人')
  }

  /** What somebody earns besides the items of a template stands there, too, when it is offered for him. */
  function offeredTo<T extends { template_item: ReturnType<typeof withNames> }>(
    ...known: readonly (Lists | undefined)[]
  ) {
    const earned = known
      .flatMap((lists) => STATES.flatMap((state) => lists?.[LISTS[state]] ?? []))
      .filter(earns)
    return (template: T) => {
      const has = (list: readonly { field_id: number }[], id: number) =>
        list.some((one) => one.field_id === id)
      const besides = EARNED.filter(
        ({ field_id }) => has(earned, field_id) && !has(template.template_item, field_id),
      )
      return { ...template, template_item: [...template.template_item, ...withNames(besides)] }
    }
  }

  const known = service.post(
    'desktop/approval.StaffApproval/GetStaffChangeSalaryInfo',
    /** With a day, the amounts are those that he earns then. */
    { staff_id: num, change_salary_date: orDate },
    (me, { staff_id, change_salary_date: day }) => {
      const about = employee(me, staff_id)
      const { real_name, staff_status } = about
      const today = clock.today()
      const then = mayKnow(me, staff_id) ? earnings.on(me, staff_id, day || today) : undefined
      return {
        info: {
          real_name,
          pay_confirm_template_id: then ? templates.present(me, then.pay_confirm_template_id) : '',
          employee_status: staff_status,
          employee_status_cn: choiceTitle('员工状态', staff_status),
          status_then: earnings.statusOn(about, day > today ? day : today),
        },
        template_list: templates
          .all(me)
          .map(offeredTo(then))
          .map((template) => ({
            ...template,
            template_item: template.template_item.map(({ field_id, name }) => ({
              ...{ field_id, name },
              value1: amountIn(then?.probation_item, field_id),
              value2: amountIn(then?.regular_item, field_id),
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
    /** The items for which somebody wrote an amount; the lists hold all others as well. */
    written: optional(ids),
  }
  type Form = {
    applicant: number
    pay_confirm_template_id: number
    remarks: string
    written?: number[]
  } & Lists

  /** What both requests come to. */
  function read(
    form: Form,
    me: Staff,
    lines: (about: Staff) => RequestContent['lines'],
    more: (
      about: Staff,
      named: (list: Amount[]) => (Amount & { name: string })[],
    ) => Pick<RequestContent, 'details' | 'agreed'>,
  ): RequestContent {
    const about = employee(me, form.applicant)
    const { staff_id, real_name } = about
    checkStays(about)
    const template = templates
      .all(me)
      .find((one) => one.pay_confirm_template_id === form.pay_confirm_template_id)
    if (!template) refuse('请选择定薪模板')
    if ([...form.probation_item, ...form.regular_item].some(({ salary }) => salary < 0))
      refuse('薪资不能为负数')
    const named = (list: Amount[]) =>
      offeredTo({ probation_item: [], regular_item: list })(template!).template_item.map(
        ({ field_id, name }) => ({
          ...{ field_id, name },
          salary: amountIn(list, field_id) || 0,
        }),
      )
    return {
      staff_id,
      condition: { staff_id },
      lines: [
        ['applicant', '申请人（员工姓名）', real_name],
        ...lines(about),
        ['remarks', '备注', form.remarks],
      ],
      ...more(about, named),
    }
  }

  /** What he is on the day from which a form counts, and not before it was sent. */
  const stateFor = (about: Staff, { day, sent }: Pick<Filled, 'day' | 'sent'>) =>
    earnings.stateOn(about, day > sent ? day : sent)

  /**
   * The amounts that somebody wrote into a form, which sends along all others that it showed. One that doesn't say which
   * were written has shown what is earned today. The new ones may stand in the list of what he was when it was opened.
   * What he earns anyway isn't one, but where that was hidden nobody is told so.
   */
  function writtenIn(form: Form, about: Staff, { day, sent, isHidden }: Filled): Raised[] {
    const state = stateFor(about, { day, sent })
    const other: State = state === 'probation' ? 'regular' : 'probation'
    const earned = earnings.on(about, about.staff_id, form.written ? day : sent)
    const shown = isHidden ? undefined : earned
    const amount = (list: readonly Amount[] | undefined, id: number) => amountIn(list, id) || 0
    return EARNED.flatMap(({ field_id }) => {
      if (form.written && !form.written.includes(field_id)) return []
      const changed = [state, other].find(
        (one) =>
          form[LISTS[one]].some((item) => item.field_id === field_id) &&
          amount(form[LISTS[one]], field_id) !== amount(shown?.[LISTS[one]], field_id),
      )
      if (!changed && !(form.written && isHidden)) return []
      const salary = amount(form[LISTS[changed ?? state]], field_id)
      return [{ field_id, salary, was: amount(earned?.[LISTS[state]], field_id) }]
    })
  }

  /** Refuses what would change nothing, though it looks as if it did. */
  function checkEffect(about: Staff, state: State, written: readonly Amount[], day: string) {
    if (!written.length) refuse('请填写调整后的金额')
    checkSinceEntry(about, '生效日期', day)
    const since = earnings.since(about, about.staff_id, day)
    for (const { field_id } of written) {
      const later = since.findLast(({ change }) => `${state}_${field_id}` in change)
      if (later) refuse(`${itemName(field_id)}自${later.from}起已有调整，生效日期不能早于该日`)
    }
  }

  function checkStays({ real_name, staff_status }: Staff) {
    if (!isStaying(staff_status)) refuse(`${real_name}正在离职，不能调整薪资`)
  }
  function checkUnpaid(staff: Staff) {
    if (people.isPaid(staff)) refuse(`${staff.real_name}已定薪，请发起调薪`)
    if (approvals.store.isRunning(ApprovalType.salarySetting, staff.staff_id))
      refuse(`${staff.real_name}的定薪正在审批中`)
  }
  const undone = (staff_approval_id: number, me: Staff) => earnings.undo(me, staff_approval_id)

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
          if (![...form.probation_item, ...form.regular_item].some(earns)) refuse('请填写定薪金额')
          return [['entry_date', '入职日期', about.entry_date]]
        },
        ({ staff_status: employee_status }, named) => ({
          details: {
            employee_status,
            ...{ probation: named(form.probation_item), regular: named(form.regular_item) },
          },
        }),
      ),
    // He has earned it since he came.
    approved: (cause, { applicant: staff_id, pay_confirm_template_id: template, written, ...form }, me) => {
      const { entry_date } = people.staff(staff_id)!
      const today = clock.today()
      const from = isDay(entry_date) && entry_date < today ? entry_date : today
      // A form shows one list only, so nobody has written the zeros of the other.
      const lists = STATES.filter((state) => form[LISTS[state]].some(earns)).map((state) =>
        payOf(state, written ? form[LISTS[state]].filter(earns) : form[LISTS[state]]),
      )
      earnings.write(me, staff_id, { from, cause, change: Object.assign({ template }, ...lists) })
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
      /** What was written, and whether by somebody who wasn't shown what is earned. */
      raise: optional(custom<Raised[]>(Array.isArray)),
      is_hidden: orNum(),
    },
    inner: ['raise', 'is_hidden'],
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
          const { change_salary_date: day } = form
          const isHidden = !mayKnow(me, about.staff_id)
          const filled = { day, sent: clock.today(), isHidden }
          const state = stateFor(about, filled)
          const raise = writtenIn(form, about, filled)
          checkEffect(about, state, raise, day)
          const before = isHidden ? [] : (earnings.on(me, about.staff_id, day)?.[LISTS[state]] ?? [])
          const after = named([...raise, ...before])
          const isWritten = (id: number) => raise.some(({ field_id }) => field_id === id)
          return {
            agreed: { raise, is_hidden: Number(isHidden) },
            details: {
              employee_status: STATUS[state],
              // Who asks reads this as well, and is told no amounts in this way.
              [`${state}_after`]: isHidden
                ? after.map((one) => (isWritten(one.field_id) ? one : { ...one, salary: '不变' }))
                : after.map((one) => ({ ...one, was: amountIn(before, one.field_id) || 0 })),
            },
          }
        },
      ),
    from: ({ change_salary_date }) => change_salary_date,
    approved: (cause, form, me) => {
      const { applicant: staff_id, change_salary_date: day, pay_confirm_template_id: template } = form
      const about = people.staff(staff_id)!
      const isHidden = form.is_hidden > 0
      const sent = approvals.store.get(cause)?.create_time.slice(0, 10) ?? clock.today()
      const filled = { day, sent, isHidden }
      // Those who asked before it was kept get what their form says.
      const raise = form.raise ?? writtenIn(form, about, filled)
      const state = stateFor(about, filled)
      // Something else may have been settled since it was asked for.
      if (cause) checkEffect(about, state, raise, day)
      // Who didn't see his template hasn't chosen another.
      const change = { ...raiseOf(state, raise), ...(!isHidden && { template }) }
      earnings.write(me, staff_id, { from: day, cause, change })
    },
    undone,
  })

  // What was worked out when a raise was asked for stood among what its record shows.
  service.steps('raises', [
    `UPDATE approvals SET details = json_remove(details, '$.written', '$.is_hidden'),
       content = json_patch(content, json_object('raise', details -> '$.written', 'is_hidden', details -> '$.is_hidden'))
     WHERE approval_type = ${ApprovalType.salaryChange}`,
  ])

  // The windows in which the personnel department sets salaries.
  const { get, post } = service.for('staff_roster')
  const windows = {
    set: 'desktop/hr.Staff/confirmSalary',
    change: 'desktop/hr.StaffChangeSalary/handleChangeSalary',
  }
  const first = get(windows.set, { staff_id: num }, (me, { staff_id }) => {
    const staff = employee(me, staff_id)
    checkStays(staff)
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
  const present = get(windows.change, { staff_id: num }, (me, { staff_id }) => {
    const about = employee(me, staff_id)
    checkStays(about)
    const now = earnings.on(me, staff_id) ?? refuse(`${about.real_name}还未定薪，请先定薪`)
    const planned = earnings.planned(about)
    const { probation_item, regular_item } = now
    const pay_confirm_template_id = templates.present(me, now.pay_confirm_template_id)
    return {
      info: {
        ...employeeRow(about),
        ...{ pay_confirm_template_id, probation_item, regular_item, planned },
        to_formal_time: employees.one(me, staff_id).to_formal_time,
      },
      template_list: templates.offered(me).map(offeredTo(now, ...planned)),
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
    isMonthly: earnings.isMonthly,
    /** What somebody earns in a month on probation and after it, in words; empty where nobody has agreed on it. */
    wages(me: Reader, staff_id: number, day = clock.today()) {
      const now = earnings.on(me, staff_id, day)
      const isRegular = earnings.stateOn(people.staff(staff_id)!, day) === 'regular'
      return {
        probation_salary: inWords(now?.probation_item),
        regular_salary: now?.isAgreed || isRegular ? inWords(now?.regular_item) : '',
      }
    },
    /** What somebody earned by the month on a day, item by item. */
    earned(staff: Staff, day: string): Amount[] {
      if (staff.entry_date > day || !earnings.isMonthly(staff.staff_id)) return []
      const then = earnings.on(staff, staff.staff_id, day)
      return (then?.[LISTS[earnings.stateOn(staff, day)]] ?? []).filter(earns)
    },
    /** What was settled as a sum is all that he earns, whatever becomes of what was settled before. */
    agree(me: Reader, { staff_id, day: from, cause = 0, ...sums }: Agreed & { [state in State]?: string }) {
      const before = earnings.on(me, staff_id, from)
      const template = templates.offered(me)[0]!
      const agreed = STATES.flatMap((state) => {
        const sum = sumIn(sums[state])
        const [first = { ...template.template_item[0]!, salary: 0 }, ...others] = (
          before?.[LISTS[state]] ?? []
        ).filter(earns)
        return sum ? payOf(state, asItems(sum, [first, ...others])) : []
      })
      if (!agreed.length) return
      const chosen = before ? {} : { template: template.pay_confirm_template_id }
      earnings.write(me, staff_id, { from, cause, change: Object.assign(chosen, ...agreed) })
    },
    undo: earnings.undo,
    known,
    first,
    present,
  }
}
export type Salaries = ReturnType<typeof openSalaries>
