import type { Field } from '@/kit/form/fields.ts'
import type { Filling } from './request-form.ts'

/** What is missing is said with the company's name for it. */
export const mustHave = <R extends object>(
  { label }: Pick<Filling<R>, 'label'>,
  fields: readonly Field<R>[],
  say = (name: string) => `${name}不能为空`,
): Field<R>[] =>
  fields.map((field) =>
    field.required === true ? { ...field, required: say(label(field.key, field.label)) } : field,
  )
