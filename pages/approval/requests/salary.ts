/*
 * Builds two pay requests from one description: the first pay of a new employee and a later change
 * of pay. The chosen person, with the effective day if there is one, makes up the question behind
 * answers.pay, which brings the templates and his status on that day. The status decides whether
 * the probation or the regular amounts are asked for, and the template decides which items. On
 * sending, the amounts become two JSON lists along with a note of which were written by hand, and
 * restore reads those back.
 */
import type { Id } from '@bridge'
import AmountsInput from '@/kit/form/controls/AmountsInput.vue'
import { choice, date, dayOf, type Field, itemsOf, notes, own, radio, shown } from '@/kit/form/fields.ts'
import { type Amounts, type PayState, payStateOf, sentPay } from '@/kit/form/pay.ts'
import {
  getStaffChangeSalaryInfo,
  type SalaryInfo,
  sendChangeSalaryApprovalV2,
  sendConfirmSalaryApprovalV2,
  type StaffInfo,
} from '../api.ts'
import { type About, applicant, knownOf } from '../form/about.ts'
import { optionsFrom } from '../form/options.ts'
import { type Filling, requestForm, type RequestForm } from '../form/request-form.ts'
import { ApprovalType } from '../kinds.ts'

interface Salary extends About {
  pay_confirm_template_id: Id
  /**
   * Amounts by pay item, while he is on probation and after it: those that somebody wrote. Only those of what he is on
   * that day are asked for.
   */
  probation: Amounts
  regular: Amounts
  change_salary_reason?: Id
  change_salary_date?: string
  remarks: string
  /** Shown only. */
  entry_time?: undefined
  expect_to_formal_time?: undefined
  employee_status?: undefined
}
interface Answers {
  who: StaffInfo
  pay: SalaryInfo
}
type SalaryFilling = Filling<Salary, Answers>

/**
 * Ties each state to the record's key for its amounts, the property of a template item that holds
 * the present amount, and its wording.
 */
const STATES = {
  probation: { key: 'probation', value: 'value1', name: '试用期' },
  regular: { key: 'regular', value: 'value2', name: '转正后' },
} as const
/**
 * Gives nothing until pay is answered, and nothing for a status without a pay state; the amounts
 * are hidden in both cases.
 */
const stateOf = ({ answers: { pay } }: SalaryFilling) => {
  const state = pay && payStateOf(pay.info.status_then)
  return state && STATES[state]
}
const must = { required: true }
const amounts = own(AmountsInput)
/**
 * Undefined before the answer or when the chosen template isn't in it; itemsIn turns that into an
 * empty list.
 */
const templateOf = ({ record, answers }: SalaryFilling) =>
  answers.pay?.template_list.find(
    (one) => String(one.pay_confirm_template_id) === String(record.pay_confirm_template_id),
  )
const itemsIn = (filling: SalaryFilling) => templateOf(filling)?.template_item ?? []
/**
 * The record keeps the same written amounts under both states, so only the state he is in may pass
 * them on. The other state gets an empty object and is sent from what he earns already.
 */
const sentOf = (filling: SalaryFilling, { key, value }: (typeof STATES)[PayState]) =>
  sentPay(
    itemsIn(filling).map(({ field_id, [value]: earned }) => ({ field_id, earned })),
    key === stateOf(filling)?.key ? filling.record[key] : {},
  )
/** What an earlier request or a draft asked for; one that doesn't say so comes back whole. */
const fromItems = (items: unknown, written: unknown): Amounts =>
  Object.fromEntries(
    itemsOf<{ field_id: Id; salary: Id }>(items)
      .filter(
        ({ field_id }) => written === undefined || String(written).split(',').includes(String(field_id)),
      )
      .map(({ field_id, salary }) => [field_id, salary]),
  )

/** What a new employee earns and what somebody earns from some day on are asked for alike. */
const salaryForm = (
  kind: Pick<RequestForm<Salary, Answers>, 'type' | 'name' | 'send'>,
  {
    label,
    only,
    known,
    table,
    more = () => [],
  }: {
    label?: string
    /** Who can be chosen. */
    only: string
    /**
     * Fields placed between the applicant and the template.
     */
    known(filling: SalaryFilling): Field<Salary>[]
    /** What the amounts are called. */
    table(label: SalaryFilling['label'], state: { key: string; name: string }): string
    /**
     * Fields placed between the amounts and the remarks.
     */
    more?(settings: SalaryFilling['settings']): Field<Salary>[]
  },
) =>
  requestForm<Salary, Answers>({
    ...kind,
    // Nobody is preset as the applicant, and without one there is no pay question.
    defaults: () => ({
      applicant: '',
      applicant_name: '',
      pay_confirm_template_id: '',
      probation: {},
      regular: {},
      remarks: '',
    }),
    asks: {
      who: knownOf(kind.type, ({ applicant }) => applicant),
      pay: {
        // The day is part of the question, since another day can mean another status and so other
        // amounts. An empty day is left out altogether.
        of: ({ record: { applicant: staff_id, change_salary_date } }) =>
          staff_id ? { staff_id, ...(change_salary_date && { change_salary_date }) } : undefined,
        ask: getStaffChangeSalaryInfo,
        take({ info, template_list }, { record }) {
          // A template already chosen or restored stays. Otherwise it is the one he has, then the
          // first in the list, then empty.
          record.pay_confirm_template_id ||=
            info.pay_confirm_template_id || (template_list[0]?.pay_confirm_template_id ?? '')
        },
      },
    },
    fields(filling) {
      const { answers, settings } = filling
      const state = stateOf(filling)
      const templates = optionsFrom(answers.pay?.template_list, 'pay_confirm_template_id', 'template_name')
      // The present amount is read from the column of his state: on probation a value1 of '5000'
      // gives the note 5000 and the detail 调薪前 5000.00, while value2 is ignored.
      const items = itemsIn(filling).map((item) => ({
        value: item.field_id,
        label: item.name,
        note: state && String(item[state.value]),
        // It follows the day, whatever was written. Some who ask aren't told what he earns.
        detail: state && item[state.value] ? `调薪前 ${Number(item[state.value]).toFixed(2)}` : undefined,
      }))
      return [
        applicant(filling, {
          ...(label && { label }),
          title: '选申请人',
          only,
          required: '请选择申请人',
          wide: true,
          // There are no amounts to write then.
          hint: () => (answers.pay && !state ? '正在离职，不能调整薪资' : ''),
          // The template has to be emptied along with the amounts, because take keeps whatever is
          // set and would leave the previous person's template in place.
          changed: (record) =>
            Object.assign(record, { pay_confirm_template_id: '', probation: {}, regular: {} }),
        }),
        ...known(filling),
        ...(templates.length
          ? [radio<Salary>('pay_confirm_template_id', '定薪模版', templates, { ...must, wide: true })]
          : []),
        ...(state && items.length
          ? [
              amounts<Salary>(state.key, table(filling.label, state), {
                options: items,
                wide: true,
                // The day comes further down, and he may be something else on it.
                changed: (record) =>
                  Object.assign(record, { probation: record[state.key], regular: record[state.key] }),
              }),
            ]
          : []),
        ...more(settings),
        notes('remarks', '备注'),
      ]
    },
    restore({ record }) {
      // These aren't fields of the form but what payload adds when sending, so the record's type
      // doesn't know them.
      const { probation_item, regular_item, written, status_then } = record as {
        probation_item?: unknown
        regular_item?: unknown
        written?: unknown
        status_then?: Id
      }
      // A written of '3,5' brings back only the amounts of items 3 and 5, and an empty one brings
      // back none; the rest follow the present pay again.
      const typed = {
        probation: fromItems(probation_item, written),
        regular: fromItems(regular_item, written),
      }
      // The list of what he was to be on that day has them; another may be chosen now.
      const place = payStateOf(status_then ?? '')
      // Both states get the list of the state he was in, so the amounts survive if a new day
      // changes it: sent as regular with 6000 for item 3, both hold 6000. Without a known state
      // each takes its own list. Amounts the record already holds win.
      for (const { key } of Object.values(STATES)) record[key] = { ...typed[place ?? key], ...record[key] }
    },
    // Gives the question to confirm when an amount goes down, or undefined when there is nothing
    // to ask.
    doubt(filling) {
      const state = stateOf(filling)
      if (!state) return undefined
      const { list } = sentOf(filling, state)
      // Items and sent amounts are paired by position, so sentPay has to return one entry for each
      // item in the same order.
      const less = itemsIn(filling).flatMap(({ name, [state.value]: before }, at) => {
        const { salary } = list[at]!
        // The empty array makes flatMap drop items that aren't lowered. From 5000 to 4500 reads as
        // the item's name followed by 由5000元降为4500元.
        return salary < Number(before) ? `${name}由${before}元降为${salary}元` : []
      })
      return less.length ? `${less.join('，')}。确定发起审批吗？` : undefined
    },
    flow: ({ record: { applicant: staff_id } }) => ({ staff_id }),
    // Undefined as long as nobody is chosen, since the leaders depend on him.
    leaders: ({ record: { applicant: staff_id } }) => (staff_id ? { staff_id } : undefined),
    payload(filling) {
      // The two objects of amounts are left out because they travel as the JSON lists below.
      const { probation: _, regular: __, ...record } = filling.record
      const sent = { probation: sentOf(filling, STATES.probation), regular: sentOf(filling, STATES.regular) }
      const state = stateOf(filling)
      // written and status_then are there for restore: they tell which amounts somebody typed and
      // which of the two lists they belong to.
      return {
        ...record,
        probation_item: JSON.stringify(sent.probation.list),
        regular_item: JSON.stringify(sent.regular.list),
        written: state ? sent[state.key].written.join() : '',
        status_then: filling.answers.pay?.info.status_then,
      }
    },
  })

export const salarySetting = salaryForm(
  { type: ApprovalType.salarySetting, name: '入职定薪', send: sendConfirmSalaryApprovalV2 },
  {
    label: '申请人',
    only: 'not_induction_wage',
    known: ({ label, answers: { who } }) => [
      shown('entry_time', label('entry_date', '入职日期'), { show: () => dayOf(who?.entry_time) }),
      shown('expect_to_formal_time', '转正日期', { show: () => dayOf(who?.to_formal_time) }),
    ],
    // With the default wording, probation gives 定薪明细（试用期，元/月）. The key also forms the name under
    // which a company's own wording is looked up, here probation_salary.
    table: (label, { key, name }) =>
      `${label('regular_item', '定薪明细')}（${label(`${key}_salary`, name)}，元/月）`,
  },
)

/** The service's place for reasons among its dictionaries. */
const REASONS = 23
/**
 * Unlike the first pay, this form has an effective day, so its pay question can carry one.
 */
export const salaryChange = salaryForm(
  { type: ApprovalType.salaryChange, name: '调薪', send: sendChangeSalaryApprovalV2 },
  {
    only: '0',
    known: ({ answers: { who, pay } }) => [
      shown('entry_time', '入职日期', { show: () => dayOf(who?.entry_time) }),
      shown('employee_status', '员工状态', { show: () => pay?.info.employee_status_cn ?? '' }),
    ],
    table: (label) => `${label('after_change_wages', '调整后工资项')}（元/月）`,
    more({ dictionary_list }) {
      // REASONS is a position in the list, not an id. A missing or shorter list gives undefined
      // instead of failing.
      const reasons = (dictionary_list as { dictionary: object[] }[] | undefined)?.[REASONS]?.dictionary
      return [
        choice('change_salary_reason', '调整原因', optionsFrom(reasons, 'dictionary_id', 'title'), must),
        date('change_salary_date', '生效日期', must),
      ]
    },
  },
)
