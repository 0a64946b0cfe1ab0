import type { Id } from '@bridge'
import dayjs from 'dayjs'
import { sumOf } from '@/core/money.ts'
import AmountsInput from '@/kit/form/controls/AmountsInput.vue'
import { choice, type Field, isEmpty, own, shown } from '@/kit/form/fields.ts'
import { StaffStatus, statusOn } from '@/kit/form/hr-options.ts'
import type { Earnings, ItemAmount, OfferedTemplate, PresentSalary, SalaryLevel } from './api.ts'
import TemplateInput from './TemplateInput.vue'

type Amounts = Record<string, Id>
/** What somebody is to earn, as its form holds it: amounts by pay item. */
export interface SalaryChangeRecord {
  pay_confirm_template_id: Id
  level_id: Id
  probation: Amounts
  regular: Amounts
  remarks: string
  change_salary_reason?: Id
  change_salary_date?: string
  /** Shown only. */
  note?: undefined
}
/** What the reason is called when somebody gets his first salary. */
const FIRST_SALARY = 172

/** By the state of the employee: in the others nothing is set. */
export const payStateOf = (employee_status: Id) =>
  (({ [StaffStatus.probation]: 'probation', [StaffStatus.regular]: 'regular' }) as const)[
    Number(employee_status)
  ]

type PayState = ReturnType<typeof payStateOf>
/** For whom a salary is set, and since when he is, or will be, a regular employee. */
export interface Paid {
  employee_status: Id
  to_formal_time?: string
}
/** What he is on the day from which a new salary holds. */
const payStateOn = (who: Paid, day?: string) => payStateOf(statusOn(who, day))

/** Nothing is written yet; a date counts only where one is asked for. */
export const newSalary = (
  templates: readonly OfferedTemplate[],
  before?: PresentSalary,
): SalaryChangeRecord => ({
  pay_confirm_template_id: (before ?? templates[0])?.pay_confirm_template_id ?? '',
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

const amountIn = (list: readonly ItemAmount[], field_id: Id) =>
  Number(list.find((item) => same(item.field_id, field_id))?.salary) || 0

/** What he earns on the day from which a change counts, before it. */
const earnedOn = (before: Earnings | undefined, day = '') =>
  before?.planned?.findLast(({ from }) => from <= day) ?? before

/**
 * What is sent of a salary. The lists hold all items, and `written` says for which of them somebody wrote an amount: the
 * others stay as they are, whatever that is by then.
 */
export function sentSalary(
  { probation, regular, level_id, note: _, ...salary }: SalaryChangeRecord,
  templates: readonly OfferedTemplate[],
  who: Paid,
  known?: Earnings,
) {
  const before = earnedOn(known, salary.change_salary_date)
  const state = payStateOn(who, before && salary.change_salary_date)
  const items = itemsIn(templates, salary as SalaryChangeRecord)
  const listOf = (amounts: Amounts = {}, old: ItemAmount[] = []) =>
    items.map(({ field_id }) => ({
      field_id,
      salary: isEmpty(amounts[field_id]) ? amountIn(old, field_id) : Number(amounts[field_id]),
    }))
  // Only what he earns on that day is changed; it was written where his present state has its place.
  const asked = payStateOf(who.employee_status) === 'regular' ? regular : probation
  const written = (of: PayState, amounts: Amounts) => (!before ? amounts : of === state ? asked : {})
  const lists = {
    probation_item: listOf(written('probation', probation), before?.probation_item),
    regular_item: listOf(written('regular', regular), before?.regular_item),
  }
  const total = (of: PayState) =>
    of === state ? String(sumOf(lists[`${of!}_item`].map((item) => item.salary))) : ''
  return {
    ...salary,
    level_id: level_id || undefined,
    try_after_change_wages: total('probation'),
    formal_after_change_wages: total('regular'),
    probation_item: JSON.stringify(lists.probation_item),
    regular_item: JSON.stringify(lists.regular_item),
    written: items
      .map(({ field_id }) => field_id)
      .filter((field_id) => !isEmpty(asked[field_id]))
      .join(),
  }
}

const template = own(TemplateInput)
const amounts = own(AmountsInput)

/** What is asked for somebody in this state; `before` is what he earns already, if anything. */
export function salaryFields(
  word: '定薪' | '调薪',
  templates: readonly OfferedTemplate[],
  levels: readonly SalaryLevel[],
  { who, before, hint }: { who: Paid; before?: PresentSalary; hint: string },
): Field<SalaryChangeRecord>[] {
  const place = payStateOf(who.employee_status)
  const table = (state: NonNullable<PayState>) => {
    const name = `${state === 'probation' ? '试用期' : '转正后'}工资`
    const heads = before ? ['调薪前(单位：元)', '调薪后(单位：元)'] : [`${name}(单位：元)`]
    return amounts<SalaryChangeRecord>(place!, '调薪明细', {
      ...(before && { title: name }),
      options: (salary) => {
        const earned = earnedOn(before, salary.change_salary_date)?.[`${state}_item`]
        return itemsIn(templates, salary).map(({ field_id: value, name: label }) => ({
          value,
          label,
          ...(earned && { note: amountIn(earned, value) ? amountIn(earned, value).toFixed(2) : '' }),
        }))
      },
      items: [`${word}项目`, ...heads].map((head) => shown(head, head)),
      when: (salary) =>
        payStateOn(who, before && salary.change_salary_date) === state &&
        itemsIn(templates, salary).length > 0,
      hint: () => hint,
      wide: true,
    })
  }
  return [
    template('pay_confirm_template_id', `${word}模板`, {
      options: templates.map((one) => ({ value: one.pay_confirm_template_id, label: one.template_name })),
      more: before ? undefined : '设置定薪模板',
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
