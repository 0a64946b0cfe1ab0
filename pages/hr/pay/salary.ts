import type { Id } from '@bridge'
import dayjs from 'dayjs'
import { sumOf } from '@/core/money.ts'
import AmountsInput from '@/kit/form/controls/AmountsInput.vue'
import { choice, type Field, own, shown } from '@/kit/form/fields.ts'
import { type Amounts, type PayState, payStateOf, sentPay } from '@/kit/form/pay.ts'
import type { ItemAmount, OfferedTemplate, Paid, PresentSalary, SalaryLevel } from './api.ts'
import TemplateInput from './TemplateInput.vue'

/** What somebody is to earn, as its form holds it: amounts by pay item, for what he is. */
export interface SalaryChangeRecord {
  pay_confirm_template_id: Id
  level_id: Id
  probation?: Amounts
  regular?: Amounts
  remarks: string
  change_salary_reason?: Id
  change_salary_date?: string
  /** Shown only. */
  note?: undefined
}
/** What the reason is called when somebody gets his first salary. */
const FIRST_SALARY = 172

/** Nothing is written yet; a date counts only where one is asked for. */
export const newSalary = (
  templates: readonly OfferedTemplate[],
  { pay_confirm_template_id = templates[0]?.pay_confirm_template_id ?? '' }: Partial<PresentSalary>,
): SalaryChangeRecord => ({
  pay_confirm_template_id,
  level_id: '',
  probation: {},
  regular: {},
  remarks: '',
  change_salary_reason: FIRST_SALARY,
  change_salary_date: dayjs().format('YYYY-MM-DD'),
})

const same = (a: Id, b: Id) => String(a) === String(b)
const itemsIn = (
  templates: readonly OfferedTemplate[],
  { pay_confirm_template_id: chosen }: SalaryChangeRecord,
) => templates.find((one) => same(one.pay_confirm_template_id, chosen))?.template_item ?? []

/** All that a level says, as long as it says something; the rest stays as it was written. */
export function applyLevel(salary: SalaryChangeRecord, levels: readonly SalaryLevel[]) {
  const { content = [] } = levels.find(({ level_id }) => same(level_id, salary.level_id)) ?? {}
  const given = Object.fromEntries(
    content.filter((item) => Number(item.salary)).map((item) => [item.field_id, item.salary]),
  )
  salary.probation = { ...salary.probation, ...given }
  salary.regular = { ...salary.regular, ...given }
}

const amountIn = (list: readonly ItemAmount[] = [], field_id: Id) =>
  Number(list.find((item) => same(item.field_id, field_id))?.salary) || 0

/** What he is, and earns, on the day from which a change counts, before it. */
const onDay = (who: Paid, day = ''): Omit<Paid, 'planned'> =>
  who.planned?.findLast(({ from }) => from <= day) ?? who

/**
 * What is sent of a salary. The lists hold all items, and `written` says for which of them somebody wrote another amount:
 * the others stay as they are, whatever that is by then.
 */
export function sentSalary(
  { probation, regular, level_id, note: _, ...salary }: SalaryChangeRecord,
  templates: readonly OfferedTemplate[],
  who: Paid,
) {
  const then = onDay(who, salary.change_salary_date)
  const state = payStateOf(then.employee_status)
  // Only what he earns on that day is changed; it was written where his present state has its place.
  const place = payStateOf(who.employee_status)
  const written = { probation, regular }
  const items = itemsIn(templates, salary as SalaryChangeRecord)
  const sent = (of: PayState) =>
    sentPay(
      items.map(({ field_id }) => ({ field_id, earned: amountIn(then[`${of}_item`], field_id) })),
      !who.regular_item ? written[of] : of === state && place ? written[place] : {},
    )
  const lists = { probation: sent('probation'), regular: sent('regular') }
  const total = (of: PayState) =>
    of === state ? String(sumOf(lists[of].list.map((item) => item.salary))) : ''
  return {
    ...salary,
    level_id: level_id || undefined,
    try_after_change_wages: total('probation'),
    formal_after_change_wages: total('regular'),
    probation_item: JSON.stringify(lists.probation.list),
    regular_item: JSON.stringify(lists.regular.list),
    written: state ? lists[state].written.join() : '',
  }
}

const template = own(TemplateInput)
const amounts = own(AmountsInput)

/** What is asked for somebody in this state, beside what he earns already, if anything. */
export function salaryFields(
  word: '定薪' | '调薪',
  templates: readonly OfferedTemplate[],
  levels: readonly SalaryLevel[],
  { who, hint }: { who: Paid; hint: string },
): Field<SalaryChangeRecord>[] {
  const place = payStateOf(who.employee_status)
  const isPaid = who.regular_item !== undefined
  const table = (state: PayState) => {
    const name = `${state === 'probation' ? '试用期' : '转正后'}工资`
    const heads = isPaid ? ['调薪前(单位：元)', '调薪后(单位：元)'] : [`${name}(单位：元)`]
    return amounts<SalaryChangeRecord>(place!, '调薪明细', {
      ...(isPaid && { title: name }),
      options: (salary) => {
        const earned = onDay(who, salary.change_salary_date)[`${state}_item`]
        return itemsIn(templates, salary).map(({ field_id: value, name: label }) => ({
          value,
          label,
          ...(earned && { note: amountIn(earned, value) ? amountIn(earned, value).toFixed(2) : '' }),
        }))
      },
      items: [`${word}项目`, ...heads].map((head) => shown(head, head)),
      when: (salary) =>
        payStateOf(onDay(who, salary.change_salary_date).employee_status) === state &&
        itemsIn(templates, salary).length > 0,
      hint: () => hint,
      wide: true,
    })
  }
  return [
    template('pay_confirm_template_id', `${word}模板`, {
      options: templates.map((one) => ({ value: one.pay_confirm_template_id, label: one.template_name })),
      more: isPaid ? undefined : '设置定薪模板',
      required: true,
      wide: true,
      check: (_, salary) => (itemsIn(templates, salary).length ? undefined : `请选择有工资项的${word}模板`),
    }),
    choice(
      'level_id',
      '薪级',
      levels.map(({ level_id: value, name: label }) => ({ value, label })),
      { placeholder: '请选择', changed: (salary) => applyLevel(salary, levels) },
    ),
    ...(place ? [table('probation'), table('regular')] : []),
  ]
}
