/*
 * Checks which day the hint of to_formal_time promises, with the clock held still.
 */
import { afterEach, expect, it, vi } from 'vitest'
import type { HrOptions } from '@/kit/form/hr-options.ts'
import { regularisationFields, type TurnRegularForm } from './regularisation.ts'

afterEach(() => vi.useRealTimers())

it('says on which day somebody becomes regular whose day is left open', () => {
  // Today is 2026-04-20 here, so the 21st lies ahead.
  vi.useFakeTimers({ now: Date.parse('2026-04-20T09:00') })
  const day = regularisationFields({} as HrOptions).find(({ key }) => key === 'to_formal_time')!
  const hint = (expect_to_formal_time: string) => day.hint!({ expect_to_formal_time } as TurnRegularForm)
  expect(hint('2026-04-21')).toBe('不填则在计划转正日期当天转正')
  // An empty and a zero day sort before today as strings, just like a day that has passed.
  for (const passed of ['2026-04-11', '', '0000-00-00']) expect(hint(passed)).toBe('不填则在今天转正')
})
