import type { Option } from '@/kit/form/fields.ts'

/** Choices that the settings of a form bring along. */
export const optionsFrom = (list: unknown, id = 'id', name = 'name'): Option[] =>
  ((list ?? []) as Record<string, never>[]).map((entry) => ({ value: entry[id]!, label: entry[name]! }))
