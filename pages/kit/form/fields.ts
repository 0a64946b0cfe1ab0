import type { StoredFile } from '../files/stored-files.ts'

/**
 * A field of a record, described once: `FieldForm` asks for it, `FieldView` shows it, and the filters of
 * `ListPage` search by it.
 *
 *     const fields: Field<Overtime>[] = [
 *       dateTime('start_time', '开始时间', { required: true }),
 *       choice('unit', '单位', [{ value: 1, label: '小时' }, { value: 2, label: '天' }]),
 *       notes('remarks', '加班事由', { required: '请填写加班事由', max: 200 }),
 *       files('file', '附件', { when: (form) => form.unit === 2 }),
 *     ]
 */
export interface Field<R = Record<string, unknown>> {
  key: keyof R & string
  label: string
  kind: FieldKind
  /** A text is what is said while it is missing. */
  required?: boolean | string
  /** Only then it belongs to the record. */
  when?(record: R): boolean
  /** Of choices. */
  options?: readonly Option[] | ((record: R) => readonly Option[])
  placeholder?: string
  /** Most characters of a text, most files, or the largest number. */
  max?: number
  min?: number
  /** Of dates: the last day is a field of its own, and `key` holds only the first. */
  until?: keyof R & string
  /** How a date or time is written. */
  format?: string
  /** Another answer than "it is missing" to what is wrong with a value. */
  check?(value: R[keyof R & string], record: R): string | undefined
  /** Runs after the person changed it. */
  changed?(record: R): void
  /** What is shown for it, where its value does not say it. */
  show?(record: R): string
  /** Takes a whole row where a form has several columns. */
  wide?: boolean
  /** Asked for in the same place: a half of the day, the upper end of a range. */
  beside?: Field<R>
}

export type FieldKind =
  | 'text'
  | 'notes'
  | 'number'
  | 'date'
  | 'datetime'
  | 'month'
  | 'time'
  | 'dates'
  | 'choice'
  | 'choices'
  | 'radio'
  | 'switch'
  | 'files'
  | 'pictures'
  /** Worked out by the form; nobody types it. */
  | 'shown'
  /** Drawn by the slot that carries its key. */
  | 'slot'

export interface Option {
  value: string | number | boolean
  label: string
  disabled?: boolean
  /** More about it, in the open list only: behind the label, and in small print at the right. */
  detail?: string
  note?: string
}

type More<R> = Omit<Field<R>, 'key' | 'label' | 'kind'>
const kind =
  (kind: FieldKind, own: Partial<Field> = {}) =>
  <R>(key: keyof R & string, label: string, more?: More<R>): Field<R> =>
    ({ kind, ...own, key, label, ...more }) as Field<R>

export const text = kind('text')
/** A text of several lines. */
export const notes = kind('notes')
export const number = kind('number')
export const date = kind('date', { format: 'YYYY-MM-DD' })
export const dateTime = kind('datetime', { format: 'YYYY-MM-DD HH:mm' })
export const month = kind('month', { format: 'YYYY-MM' })
export const time = kind('time', { format: 'HH:mm' })
/** A first and a last day, as a list of two; with `until` as two fields. */
export const dates = kind('dates', { format: 'YYYY-MM-DD' })
export const yesNo = kind('switch')
export const files = kind('files')
export const pictures = kind('pictures')
export const shown = kind('shown')
export const slot = kind('slot')

const chosen =
  (kind: FieldKind) =>
  <R>(key: keyof R & string, label: string, options: Field<R>['options'], more?: More<R>): Field<R> => ({
    kind,
    key,
    label,
    options,
    ...more,
  })
export const choice = chosen('choice')
export const choices = chosen('choices')
export const radio = chosen('radio')

const TYPED: readonly FieldKind[] = ['text', 'notes', 'number']
/** What stands in the empty control, and what is said when it stays empty. */
export const invitation = <R>({ kind, label }: Field<R>) =>
  `${TYPED.includes(kind) ? '请输入' : kind === 'files' || kind === 'pictures' ? '请上传' : '请选择'}${label}`

/** Long answers take a whole row. */
export const isWide = <R>({ kind, wide }: Field<R>) =>
  wide ?? (kind === 'notes' || kind === 'files' || kind === 'pictures')

export const isEmpty = (value: unknown) =>
  value == null || value === '' || value === '0000-00-00' || (Array.isArray(value) && value.length === 0)

/** What is wrong with the field of the record, if anything. */
export function fault<R extends object>(field: Field<R>, record: R): string | undefined {
  const value = record[field.key]
  const missing = typeof value === 'string' ? isEmpty(value.trim()) : isEmpty(value)
  if (missing && field.required)
    return typeof field.required === 'string' ? field.required : invitation(field)
  return field.check?.(value, record)
}

export const optionsOf = <R>({ options = [] }: Field<R>, record: R): readonly Option[] =>
  typeof options === 'function' ? options(record) : options

/** The value that its control works with. */
export function valueOf<R extends object>({ key, until }: Field<R>, record: R): unknown {
  if (!until) return record[key]
  const days = [record[key], record[until]]
  return days.some(isEmpty) ? [] : days
}
/** What the record holds after the control gave this. */
export function valuesFrom<R>({ key, until }: Field<R>, given: unknown): object {
  if (!until) return { [key]: given ?? '' }
  const [first = '', last = ''] = (given as unknown[] | null) ?? []
  return { [key]: first, [until]: last }
}

/** The value in words; empty when there is none. */
export function fieldText<R extends object>(field: Field<R>, record: R): string {
  if (field.show) return field.show(record)
  const value = valueOf(field, record)
  if (isEmpty(value)) return ''
  const many = Array.isArray(value) ? value : [value]
  if (field.kind === 'switch') return Number(value) ? '是' : '否'
  if (field.kind === 'dates') return many.join(' 至 ')
  if (field.options) {
    const options = optionsOf(field, record)
    return many
      .map((one) => options.find((option) => String(option.value) === String(one))?.label ?? String(one))
      .join('、')
  }
  return many.map(String).join('、')
}

export const filesOf = <R extends object>(field: Field<R>, record: R) =>
  (record[field.key] ?? []) as StoredFile[]
