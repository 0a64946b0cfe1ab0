import {
  array,
  type InferOutput,
  looseObject,
  nullish,
  number,
  object,
  optional,
  safeParse,
  string,
  union,
} from 'valibot'
import { json, num, orText, text } from '../input.ts'

/** What a template asks for; the kinds are numbers from 1 to 10. */
export const JournalFieldType = {
  text: 1,
  notes: 2,
  radio: 3,
  boxes: 4,
  choice: 5,
  pictures: 6,
  files: 7,
  signature: 8,
  department: 9,
  member: 10,
} as const

const words = nullish(string())
const id = nullish(union([number(), string()]))
const file = object({
  name: words,
  path: words,
  full_file_path: words,
  file_name: words,
  file_path: words,
  size: id,
})
/** What was written into a field; departments and people stand in `values`. */
const answer = {
  value: optional(nullish(union([string(), number(), array(union([string(), number(), file]))]), '')),
  values: optional(
    nullish(array(object({ depart_id: id, depart_name: words, staff_id: id, real_name: words })), []),
  ),
}
const field = looseObject({
  key: orText(),
  name: orText(),
  type: num,
  item: optional(array(text)),
  ...answer,
})
export const form = json(array(field))
export type FormField = InferOutput<typeof field>

/** A stored form. Answers of a shape that nobody can read were stored before shapes were checked; they are left out. */
export const readForm = (stored: string) =>
  (JSON.parse(stored) as FormField[]).map((one) => {
    const { success, output } = safeParse(object(answer), one)
    return { ...one, ...(success ? output : { value: '', values: [] }) }
  })

/** A value in words, for cards and workbooks. */
export function textOf({ type, value, values }: FormField): string {
  if (type === JournalFieldType.department)
    return (values ?? []).map((one) => one.depart_name ?? '').join('、')
  if (type === JournalFieldType.member) return (values ?? []).map((one) => one.real_name ?? '').join('、')
  if (type === JournalFieldType.signature) return value ? '已签名' : ''
  if (!Array.isArray(value)) return String(value ?? '')
  return value
    .map((one) => (typeof one === 'object' ? ((one as { name?: string }).name ?? '') : String(one)))
    .join('、')
}
/** The addresses of pictures and other files that came with a form. */
export const filesIn = (form: readonly FormField[]) =>
  form.flatMap(({ value }) =>
    Array.isArray(value) ? value.flatMap((one) => (typeof one === 'object' && one.path) || []) : [],
  )
export const isMissing = ({ type, value, values }: FormField) =>
  type === JournalFieldType.department || type === JournalFieldType.member
    ? !values?.length
    : Array.isArray(value)
      ? !value.length
      : !String(value ?? '').trim()
