/*
 * Keeps pay as dated records per employee and finds what applies on a day by taking the latest
 * record not after it. Two approval requests, one for a first salary and one for a change, share
 * `read`, which checks a form and words it for the approvers, and `apply`, which stores it once
 * approved. Nothing is overwritten on approval: a new record is added under the id of its
 * approval, and undoing removes it by that id, so the one before applies again. The form's data
 * call reads the same records, but blanks the amounts for viewers who may not know them.
 */
import { array, object } from 'valibot'
import { ApprovalType } from '../approval/codes.ts'
import type { Made } from '../approval/requests/request.ts'
import { type Member, refuse } from '../frame.ts'
import { choiceTitle, dictionaries } from '../ground/dictionaries.ts'
import { records } from '../ground/records.ts'
import type { House } from '../house.ts'
import { json, must, num, orNum, orText } from '../input.ts'
import { PROBATION, type Staff } from '../people/directory.ts'

const REGULAR = 53

/** What a pay item comes to, in yuan a month. */
interface Amount {
  field_id: number
  salary: number
}
const amounts = json(array(object({ field_id: num, salary: orNum() })))
/**
 * Gives '' for a missing list, a missing item and an amount of 0 alike, so that the form shows an
 * empty field. Callers that calculate must add `|| 0`.
 */
const amountIn = (list: Amount[] = [], field_id: number) =>
  list.find((item) => item.field_id === field_id)?.salary || ''

/**
 * The id is the position plus one, so 餐补 is 4. Stored amounts and templates refer to these ids:
 * inserting or reordering names would relabel them, so new ones belong at the end.
 */
const ITEMS = ['基本工资', '岗位工资', '绩效工资', '餐补', '交通补贴', '销售提成'].map((name, index) => ({
  field_id: index + 1,
  name,
}))
/** What a company has that made no templates of its own. */
const TEMPLATES = Object.entries({ 标准薪资: [1, 2, 3, 4], 销售薪资: [1, 2, 6, 4, 5] }).map(
  ([template_name, items]) => ({ template_name, template_item: items.map((field_id) => ({ field_id })) }),
)

/** What people earn: templates of pay items, and for each employee the amounts and from which day on they apply. */
export function pay({ service, people, approvals }: House) {
  type Reader = Pick<Member, 'staff_id' | 'customer_id'>
  const { clock } = service
  const ownTemplates = records({ service, people }, 'salary_templates', {
    id: 'pay_confirm_template_id',
    fields: { template_name: must('请输入模板名称'), template_item: json(array(object({ field_id: num }))) },
    order: 'create_time',
  })
  // Reading can write: a company without templates gets the standard ones stored first, and the
  // second `all` then returns them with their ids. Should it ever have none left, they come back
  // on the next read.
  function templates(me: Reader) {
    if (!ownTemplates.all(me).length) TEMPLATES.forEach((template) => ownTemplates.add(me, template))
    return ownTemplates.all(me)
  }

  const salaries = records({ service, people }, 'salaries', {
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
    },
    by: ['staff_id', 'change_salary_date', 'staff_approval_id'],
    order: 'change_salary_date',
  })
  // Relies on the records being ordered by date, so the last one not after `day` applies. A raise
  // dated 2099-01-01 stays out until then. The result is undefined for somebody who has no pay yet
  // by that day.
  const current = (me: Reader, staff_id: number, day = clock.today()) =>
    salaries.all(me, { staff_id, change_salary_date: { to: day } }).at(-1)
  // Hands the directory its answer to whether somebody has pay yet. A record that only starts in
  // the future doesn't count.
  people.isPaid = (staff) => current(staff, staff.staff_id) !== undefined

  /** He himself, those who lead him and the personnel department know what somebody earns. */
  const mayKnow = (me: Reader, staff_id: number) =>
    me.staff_id === staff_id ||
    people.may(me.staff_id, 'staff_roster') ||
    people.leadersOf(staff_id).some((leader) => leader.staff_id === me.staff_id)

  // An unknown id and an employee of another company end in the same refusal, so the reply doesn't
  // tell which it was.
  const employee = (me: Reader, staff_id: number) => {
    const staff = people.staff(staff_id)
    return staff?.customer_id === me.customer_id ? staff : refuse('请选择申请人')
  }

  service.post(
    'desktop/approval.StaffApproval/GetStaffChangeSalaryInfo',
    { staff_id: num },
    (me, { staff_id }) => {
      const { real_name, staff_status } = employee(me, staff_id)
      // Without the right to know, `now` stays undefined: the templates and the status are still
      // returned, with '' for each amount and for the chosen template.
      const now = mayKnow(me, staff_id) ? current(me, staff_id) : undefined
      return {
        info: {
          real_name,
          pay_confirm_template_id: now?.pay_confirm_template_id ?? '',
          employee_status: staff_status,
          employee_status_cn: choiceTitle('员工状态', staff_status),
        },
        template_list: templates(me).map((template) => ({
          ...template,
          template_item: template.template_item.map(({ field_id }) => ({
            ...ITEMS.find((item) => item.field_id === field_id),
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
  function read(form: Form, me: Staff, after: '' | '_after', lines: (about: Staff) => Made['lines']): Made {
    const about = employee(me, form.applicant)
    const { staff_id, real_name, staff_status } = about
    // Any state besides probation and regular is refused, since the two amount lists cover just
    // these two.
    if (staff_status !== PROBATION && staff_status !== REGULAR) refuse(`${real_name}正在离职，不能调整薪资`)
    const template = templates(me).find((one) => one.pay_confirm_template_id === form.pay_confirm_template_id)
    if (!template) refuse('请选择定薪模版')
    // Goes by the template's items and not by the list sent, so the approvers see each item of the
    // template in its order, with 0 where no amount came. The `!` needs every template to use ids
    // found in `ITEMS`.
    const named = (list: Amount[]) =>
      template.template_item.map(({ field_id }) => {
        const salary = amountIn(list, field_id) || 0
        if (salary < 0) refuse('薪资不能为负数')
        return { field_id, name: ITEMS.find((item) => item.field_id === field_id)!.name, salary }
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

  /** Only the amounts of his present state were on the form; the others stay. */
  function apply(staff_approval_id: number, { applicant: staff_id, ...form }: Form, me: Staff, day: string) {
    // Looks up the pay on the day the new one starts, not today's, so a raise for a later month
    // carries over what will apply by then.
    const before = current(me, staff_id, day)
    // The state counts as it is at approval, which may differ from the one at sending.
    const others =
      people.staff(staff_id)!.staff_status === PROBATION
        ? { regular_item: before?.regular_item ?? [] }
        : { probation_item: before?.probation_item ?? [] }
    // The order of the spreads matters. The reason 0 is a default for the first salary, whose form
    // has none, and `others` must follow `form` to replace the list that wasn't asked for: a
    // regular employee's form with 0 for probation leaves his probation amounts untouched.
    salaries.add(me, {
      change_salary_reason: 0,
      ...form,
      ...others,
      staff_id,
      staff_approval_id,
      change_salary_date: day,
    })
  }
  const undone = (staff_approval_id: number, me: Staff) => salaries.clear(me, { staff_approval_id })

  approvals.register({
    type: ApprovalType.salarySetting,
    call: 'sendConfirmSalaryApprovalV2',
    fields,
    read: (form, me) =>
      read(form, me, '', (about) => {
        // Runs when the request is read, before the amounts are checked, so somebody who already
        // has pay is told to ask for a change instead.
        if (people.isPaid(about)) refuse(`${about.real_name}已定薪，请发起调薪`)
        return [['entry_date', '入职日期', about.entry_date]]
      }),
    // A first salary carries no date of its own and applies from the day of its approval, not from
    // that of the request.
    approved: (id, form, me) => apply(id, form, me, clock.today()),
    undone,
  })
  approvals.register({
    type: ApprovalType.salaryChange,
    call: 'sendChangeSalaryApprovalV2',
    fields: {
      ...fields,
      change_salary_reason: num,
      change_salary_date: must('请选择生效日期'),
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
    approved: (id, form, me) => apply(id, form, me, form.change_salary_date),
    undone,
  })

  service.steps('salaries', [
    () => {
      // The newest employee is still to get his.
      const staff = people.everybody().toSorted((a, b) => a.entry_date.localeCompare(b.entry_date))
      staff.slice(0, -1).forEach((one, rank) => {
        // The default is evaluated only if the list is empty, so `refuse` doesn't run otherwise.
        const [{ pay_confirm_template_id } = refuse('没有定薪模版')] = templates(one)
        // The first two items fall by 100 with each rank, the others stay: rank 29 gets 9,100,
        // 2,100, 2,000 and 500. Inside this step the name hides the form field `amounts` from
        // above.
        const amounts = [12_000, 5_000, 2_000, 500].map((salary, index) => ({
          field_id: index + 1,
          salary: index < 2 ? salary - rank * 100 : salary,
        }))
        // The pay starts on the entry date, so each of them has some from the first day. The
        // approval id 0 marks pay that no request has brought, and probation comes to 80 percent,
        // such as 9,600 for 12,000.
        salaries.add(one, {
          staff_id: one.staff_id,
          pay_confirm_template_id,
          change_salary_date: one.entry_date,
          change_salary_reason: 0,
          remarks: '',
          probation_item: amounts.map((item) => ({ ...item, salary: item.salary * 0.8 })),
          regular_item: amounts,
          staff_approval_id: 0,
        })
      })
    },
  ])
}
