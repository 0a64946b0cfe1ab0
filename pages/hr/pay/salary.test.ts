/*
 * Checks the steps between a salary form and the server: sentSalary builds the body from the form,
 * the templates and present pay, applyLevel copies a level's amounts into the form, and tickedIn
 * and withChosen carry a template's ticks. The first two tests build their forms with one helper,
 * which picks template 1.
 */
import { expect, it } from 'vitest'
import type { OfferedTemplate } from './api.ts'
import { applyLevel, type SalaryChangeRecord, sentSalary } from './salary.ts'
import { tickedIn, withChosen } from './template.ts'

const item = (field_id: number) => ({ field_id, name: `项目${field_id}` })
/**
 * These ids are numbers while the form holds '1', so finding a template relies on comparing ids as
 * text.
 */
const templates: OfferedTemplate[] = [
  { pay_confirm_template_id: 1, template_name: '标准', template_item: [item(1), item(2), item(3)] },
  { pay_confirm_template_id: 2, template_name: '销售', template_item: [item(1), item(4)] },
]
/**
 * With 53 the total goes to formal_after_change_wages, with 52 to try_after_change_wages.
 */
const regular = { employee_status: 53 }
const beginner = { employee_status: 52 }
/** A form holds amounts only for what somebody is. */
const salary = (more: Partial<SalaryChangeRecord>): SalaryChangeRecord => ({
  pay_confirm_template_id: '1',
  level_id: '',
  remarks: '',
  ...more,
})
const amounts = (list: string) =>
  (JSON.parse(list) as { field_id: number; salary: number }[]).map((one) => one.salary)

it('sends what was written, and leaves the rest as it was, in cents', () => {
  const before = {
    probation_item: [{ field_id: 1, salary: 8000 }],
    regular_item: [
      { field_id: 1, salary: 10000.1 },
      { field_id: 2, salary: 0.2 },
      { field_id: 3, salary: 500 },
    ],
  }
  const paid = { ...regular, ...before }
  // He is regular, so the 1 written under probation is dropped: that list keeps 8000, and items
  // without an amount become 0.
  const changed = sentSalary(salary({ regular: { 3: 0 }, probation: { 1: 1 } }), templates, paid)
  expect(changed).toMatchObject({ try_after_change_wages: '', formal_after_change_wages: '10000.3' })
  expect(amounts(changed.regular_item)).toEqual([10000.1, 0.2, 0])
  expect(amounts(changed.probation_item)).toEqual([8000, 0, 0])
  // Also 0 is an amount; what he earns already changes nothing.
  expect(changed.written).toBe('3')
  // '0.20' equals the 0.2 he has, and item 4 isn't in template 1, so only item 3 counts.
  expect(sentSalary(salary({ regular: { 2: '0.20', 3: 600, 4: 1 } }), templates, paid).written).toBe('3')

  // Somebody on probation earns it from a day on which he won't be any more.
  const later = salary({ probation: { 1: 12000 }, change_salary_date: '2099-04-01' })
  const regularThen = { ...before, ...regular, from: '2099-04-01' }
  // The 12000 is written under probation, his present state, but lands in the regular list: 12000
  // + 0.2 + 500 = 12500.2. A plan that starts on the very day of the change already counts.
  const raised = sentSalary(later, templates, { ...beginner, ...before, planned: [regularThen] })
  expect(raised).toMatchObject({ try_after_change_wages: '', formal_after_change_wages: '12500.2' })
  expect(amounts(raised.probation_item)).toEqual([8000, 0, 0])

  // What is planned until then counts on that day.
  const regular_item = [{ field_id: 1, salary: 20_000 }]
  // The planned list replaces the present one entirely, so item 2 falls to 0 and the total is
  // 20000 + 0 + 600.
  const planned = [{ ...paid, from: '2099-02-01', regular_item }]
  const meals = salary({ regular: { 3: 600 }, change_salary_date: '2099-02-01' })
  expect(sentSalary(meals, templates, { ...paid, planned })).toMatchObject({
    formal_after_change_wages: '20600',
    written: '3',
  })

  // Without a regular_item this is a first salary, and a blank amount is sent as 0.
  const first = sentSalary(salary({ probation: { 1: '', 2: 1.1 } }), templates, beginner)
  expect(first).toMatchObject({ try_after_change_wages: '1.1', formal_after_change_wages: '' })
  expect(amounts(first.probation_item)).toEqual([0, 1.1, 0])
})

it('takes from a level what that says, also for another template', () => {
  const levels = [
    {
      level_id: 7,
      name: 'P1',
      content: [
        { field_id: 1, salary: 9000 },
        { field_id: 2, salary: 0 },
        { field_id: 4, salary: 300 },
      ],
    },
  ]
  const record = salary({ level_id: '7', probation: { 1: 5, 2: 6 } })
  // The level's 0 for item 2 leaves the 6 alone; item 4 is kept although template 1 lacks it.
  applyLevel(record, levels)
  expect(record).toMatchObject({ probation: { 1: 9000, 2: 6, 4: 300 }, regular: { 1: 9000, 4: 300 } })
  record.level_id = ''
  applyLevel(record, levels)
  expect(record.probation).toEqual({ 1: 9000, 2: 6, 4: 300 })
})

it('ticks the items of a template, and changes only those that were ticked or unticked', () => {
  const all = [1, 2, 3].map((id) => ({
    ...item(id),
    pay_item_id: id === 3 ? 1 : id,
    belong: id === 3 ? 2 : 1,
    check: 0,
  }))
  // Items 1 and 3 share pay_item_id 1, yet only item 1 is ticked, because ticks are matched by
  // field_id. Choosing 1 again must not tick item 3.
  const ticked = tickedIn(all, [{ field_id: '1' }])
  const checks = (items: readonly { check: number }[]) => items.map(({ check }) => check)
  expect(checks(ticked)).toEqual([1, 0, 0])
  expect(checks(withChosen(ticked, [1, 2]))).toEqual([1, 1, 0])
  expect(checks(withChosen(ticked, []))).toEqual([0, 0, 0])
})
