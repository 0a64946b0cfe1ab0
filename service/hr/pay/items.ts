import { array, object, pipe, transform } from 'valibot'
import { json, num, orNum } from '../../input.ts'

/** What a pay item comes to, in yuan a month. */
export interface Amount {
  field_id: number
  salary: number
}

/** Money is added up in cents, so that nothing is left behind them. */
const cents = (yuan: number) => Math.round(yuan * 100)
const rounded = (yuan: number) => cents(yuan) / 100
export const totalOf = (amounts: readonly number[]) =>
  amounts.reduce((sum, yuan) => sum + cents(yuan), 0) / 100
export const yuan = (value: number) => value.toFixed(2)

/** A sum as a form has it; 0 where there is none. */
export const sumIn = (text = '') => rounded(Number(text)) || 0

/** A sum as the items of which it was made up before: the first makes up for the rest, or is all where that is too much. */
export function asItems(sum: number, [first, ...others]: readonly [Amount, ...Amount[]]): Amount[] {
  const rest = totalOf([sum, ...others.map(({ salary }) => -salary)])
  if (rest > 0) return [{ ...first, salary: rest }, ...others]
  return [{ ...first, salary: sum }, ...others.map((one) => ({ ...one, salary: 0 }))]
}

export const amounts = pipe(
  json(array(object({ field_id: num, salary: orNum() }))),
  transform((list) => list.map((one) => ({ ...one, salary: rounded(one.salary) }))),
)
export const amountIn = (list: readonly Amount[] = [], field_id: number) =>
  list.find((item) => item.field_id === field_id)?.salary || ''

/** What is set for each employee, and what his pay comes to less than that. */
const SET = ['基本工资', '岗位工资', '绩效工资', '餐补', '交通补贴', '销售提成']
const DEDUCTED = ['社保（个人）', '公积金（个人）', '个人所得税']
export const ITEMS = [...SET, ...DEDUCTED].map((name, index) => ({
  field_id: index + 1,
  name,
  belong: index < SET.length ? 1 : 2,
}))
export const EARNED = ITEMS.filter(({ belong }) => belong === 1)
export const itemName = (field_id: number) => ITEMS.find((item) => item.field_id === field_id)?.name ?? ''

/** Income tax of a month: up to which amount, at which rate, less how much. */
const TAX = [
  [3_000, 0.03, 0],
  [12_000, 0.1, 210],
  [25_000, 0.2, 1_410],
  [35_000, 0.25, 2_660],
  [55_000, 0.3, 4_410],
  [80_000, 0.35, 7_160],
  [Infinity, 0.45, 15_160],
] as const
const TAX_FREE = 5_000

/** What somebody gets in a month for what he earns, with all that lies between. */
export function paid(earned: readonly Amount[]) {
  const salary_payable = totalOf(earned.map(({ salary }) => salary))
  const insurance = rounded(salary_payable * 0.105)
  const fund = rounded(salary_payable * 0.07)
  const taxed = Math.max(0, salary_payable - insurance - fund - TAX_FREE)
  const [, rate, less] = TAX.find(([upTo]) => taxed <= upTo)!
  const deducted = [insurance, fund, rounded(taxed * rate - less)]
  return {
    salary_payable: yuan(salary_payable),
    paid_salary: yuan(totalOf([salary_payable, ...deducted.map((value) => -value)])),
    header_list: [...earned.map(({ field_id }) => itemName(field_id)), ...DEDUCTED],
    serialize_field: [...earned.map(({ salary }) => (salary ? yuan(salary) : '')), ...deducted.map(yuan)],
  }
}

/** What people of a grade earn. */
export const LEVELS = [
  [9_000, 3_000, 1_500],
  [12_000, 5_000, 2_000],
  [16_000, 7_000, 3_000],
  [22_000, 9_000, 5_000],
].map((salaries, index) => ({
  level_id: index + 1,
  name: `P${index + 1}`,
  content: salaries.map((salary, at) => ({ field_id: at + 1, salary })),
}))
