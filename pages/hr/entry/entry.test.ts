/*
 * Checks how the induction form reacts to changes and which values it starts with. The helper
 * after replays changes on a blank entry and calls the changed hook of the field concerned, so
 * their order is part of each case. The real inductionFields and the steps behind it run;
 * contractCompany is replaced by a stub.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { hrOptions } from '@/kit/form/hr-options.ts'
import { type Induction, inductionFields, withUsual } from './entry.ts'

// vi.mock is lifted above the imports, so entry.ts already gets this stub. It keeps the key, as
// blank is made from the keys of the fields.
vi.mock('../companies.ts', () => ({ contractCompany: () => ({ key: 'customer_contract_company_id' }) }))

beforeAll(() => void vi.setSystemTime('2026-03-11'))
afterAll(() => void vi.useRealTimers())

const options = hrOptions({
  contract_company_list: [{ customer_contract_company_id: 8, company_name: '松涛' }],
  probation_type_list: [
    { dictionary_id: 69, title: '无试用期' },
    { dictionary_id: 72, title: '三个月' },
  ],
})
const blank = Object.fromEntries(inductionFields(options).map(({ key }) => [key, ''])) as unknown as Induction

/** What the form holds after somebody has changed these, one after another. */
function after(changes: Partial<Induction>[], employment_rules?: number) {
  // The loop below runs the hook of the first field whose key is in a change, so a change should
  // carry one key. The value is assigned first, because the hook reads it from the entry.
  const fields = inductionFields(options, { employment_rules })
  const entry = { ...blank }
  for (const change of changes) {
    Object.assign(entry, change)
    fields.find(({ key }) => key in change)?.changed?.(entry, blank)
  }
  return { entry, formalDate: fields.find(({ key }) => key === 'expect_to_formal_time')! }
}
const begins = { entry_time: '2026-03-20' }
/**
 * 72 has to be an id from probation_type_list above, where it is 三个月.
 */
const onProbation = { probation_type: 72 }

// Three months from the 20th lead to the 20th under rule 2, which undefined falls back to, and to
// the 19th under rule 1. With 69 the date stays and the status turns from 52 to 53; choosing 72
// afterwards gives 52 again.
it.each<[string, Partial<Induction>[], number | undefined, Partial<Induction>]>([
  ['the first day comes first', [begins, onProbation], undefined, { expect_to_formal_time: '2026-06-20' }],
  ['the probation comes first', [onProbation, begins], 1, { expect_to_formal_time: '2026-06-19' }],
  [
    'there is no probation after all',
    [{ employee_status: 52 }, begins, onProbation, { probation_type: 69 }],
    undefined,
    { expect_to_formal_time: '2026-06-20', employee_status: 53 },
  ],
  [
    'there is one after all',
    [{ employee_status: 52 }, begins, { probation_type: 69 }, onProbation],
    undefined,
    { expect_to_formal_time: '2026-06-20', employee_status: 52 },
  ],
  [
    'nobody knows yet when he begins',
    [begins, onProbation, { entry_time: '' }],
    undefined,
    { expect_to_formal_time: '2026-06-20', company_age_start_time: '' },
  ],
])('proposes the formal date: %s', (_, changes, rule, expected) =>
  expect(after(changes, rule).entry).toMatchObject(expected),
)

it('says by which rule the formal date is proposed, as long as it is', () => {
  // Rule 3 is passed, so the hint must be its text; the date is locked while there is a probation,
  // and 69 unlocks it.
  const { entry, formalDate } = after([begins, onProbation], 3)
  expect(formalDate.hint!(entry)).toBe('转正规则：试用期满次日转正')
  expect(formalDate.disabled!(entry)).toBe(true)
  expect(formalDate.disabled!({ ...entry, probation_type: 69 })).toBe(false)
})

it('begins with what is usual where nothing has been settled', () => {
  expect(withUsual(blank, options)).toMatchObject({
    employee_status: 52,
    employee_type: 43,
    customer_contract_company_id: 8,
  })
  // A value already there wins: 45 stays, where blank gets 43.
  expect(withUsual({ ...blank, employee_type: 45 }, options).employee_type).toBe(45)
})
