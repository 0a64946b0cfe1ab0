import {
  finite,
  type GenericSchema,
  nullish,
  number,
  optional,
  pipe,
  rawTransform,
  regex,
  string,
  transform,
  union,
  unknown,
} from 'valibot'
import { refuse } from './frame.ts'

/** Descriptions of call fields. Queries carry everything as text, bodies carry numbers now so, now so. */

export const text = pipe(
  union([string(), number()]),
  transform((value) => String(value)),
)
export const num = pipe(
  union([
    number(),
    pipe(
      string(),
      transform((value) => (value.trim() === '' ? NaN : Number(value))),
    ),
  ]),
  number(),
  finite(),
)

/** May be missing, null or empty; then it is the value given here. */
export const orText = (missing = '') =>
  pipe(
    nullish(text, missing),
    transform((value) => value ?? missing),
  )
export const orNum = (missing = 0) =>
  pipe(
    optional(unknown(), ''),
    transform((value) =>
      value == null || value === '' || Number.isNaN(Number(value)) ? missing : Number(value),
    ),
  )

/** A text without which the call says what is missing. */
export const must = (missing: string) =>
  pipe(
    orText(),
    transform((value) => value.trim() || refuse(missing)),
  )

/** A day as `YYYY-MM-DD`, or nothing. */
export const orDate = pipe(orText(), regex(/^(\d{4}-\d\d-\d\d)?$/))

/** Which page of a list, from 1. */
export const pageNumber = pipe(
  orNum(1),
  transform((value) => Math.max(1, Math.trunc(value))),
)

/** Ids, joined by commas or as a list. */
export const ids = pipe(
  optional(unknown(), ''),
  transform((value) =>
    (Array.isArray(value) ? value : String(value ?? '').split(','))
      .map(Number)
      .filter((one) => Number.isInteger(one) && one > 0),
  ),
)

/** A record or list that may travel as its JSON text. */
export const json = <T>(schema: GenericSchema<unknown, T>) =>
  pipe(
    unknown(),
    rawTransform<unknown, unknown>(({ dataset, addIssue, NEVER }) => {
      if (typeof dataset.value !== 'string') return dataset.value
      try {
        return JSON.parse(dataset.value)
      } catch {
        addIssue({ message: 'not JSON' })
        return NEVER
      }
    }),
    schema,
  )
