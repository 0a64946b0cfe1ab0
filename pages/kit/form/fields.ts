import type { Id } from '@bridge'
import type { Component } from 'vue'
import { toMinutes } from '@/core/time-label.ts'
import { findInTree } from '@/core/trees.ts'
import { asPlace } from '@/core/utils.ts'
import type { StoredFile } from '../files/stored-files.ts'
import type { Upload } from '../files/upload.ts'
import type { OrgMember } from '../organization/organization.ts'
import { colleagues, companyDepartments, regionsTo } from './sources.ts'

/**
 * A field of a record, described once: `FieldForm` asks for it, `FieldView` shows it, and the filters of
 * `ListPage` search by it.
 *
 *     const fields: Field<Overtime>[] = [
 *       dateTime('start_time', '开始时间', { required: true }),
 *       choice('unit', '单位', [{ value: 1, label: '小时' }, { value: 2, label: '天' }]),
 *       notes('remarks', '加班事由', { required: '请填写加班事由', max: 200 }),
 *       person('witness', '证明人', { named: 'witness_name' }),
 *       files('file', '附件', { when: (form) => form.unit === 2, accept: '.pdf, image/*' }),
 *     ]
 *
 * A new kind is a line in `controls.ts` and one below.
 */
export interface Field<R = Record<string, unknown>> {
  key: keyof R & string
  label: string
  kind: FieldKind
  /** A text is what is said while it is missing. */
  required?: boolean | string
  /** Only then it belongs to the record. */
  when?(record: R): boolean
  /** It can be read but not changed, because of what another field says. */
  disabled?(record: R): boolean
  /** Of choices. */
  options?: readonly Option[] | ((record: R) => readonly Option[])
  /** Of choices: any other answer can be typed. */
  typed?: boolean
  /** Of people: the service's name for those who can be picked, such as "probation_period". */
  only?: string
  /** Of people: what their picker is called. Of amounts: what stands above them. */
  title?: string
  /** Of people: another picker than the company's, which starts with whom is chosen. */
  pick?(chosen: readonly Id[]): Promise<Picked[] | null | undefined>
  /** Of files: their types, as a browser knows them. Of people: what speaks against whom was picked, if anything. */
  accept?: string | ((picked: OrgMember, record: R) => Reason | Promise<Reason>)
  /** Of pictures: what they are called where there are too many. */
  what?: string
  /** Of files: how they are sent, unless at once. */
  upload?: Upload
  /** Holds the words for the value, where the record keeps them too: a name beside its number. */
  named?: keyof R & string
  /** Of rows: what each of them holds. */
  items?: readonly Field[]
  /** Of rows: what adds one. */
  more?: string
  /** Of rows: how it is asked whether one may go, and what is said when it has gone. */
  removal?: { text: string; title: string; ok: string; done: string }
  /** Of rows: what they come to together. */
  total?: { label: string; of(item: object): number }
  placeholder?: string
  /** Most characters of a text, most files, or the largest number. */
  max?: number
  min?: number
  /** Of numbers: how many digits stand behind the point. */
  decimals?: number
  /** Of dates: the last day is a field of its own, and `key` holds only the first. */
  until?: keyof R & string
  /** Of an audience: where the departments are kept. */
  departs?: keyof R & string
  /** Of dates: days that can't be chosen, as `YYYY-MM-DD`. */
  isOut?(day: string): boolean
  /** How a date, time or number is written. */
  format?: string
  /** Another answer than "it is missing" to what is wrong with a value. */
  check?(value: R[keyof R & string], record: R): string | undefined
  /** Runs after the person changed it; `before` is how all stood until then. */
  changed?(record: R, before: R): void
  /** A sentence below its control. */
  hint?(record: R): string
  /** What is shown for it, where its value does not say it. */
  show?(record: R): string
  /** Of the first field of a part of the form: what that is called. */
  heading?: string
  /** Takes a whole row where a form has several columns. */
  wide?: boolean
  /** Of a module's own kind. */
  control?: Component
  /** Asked for in the same place: a half of the day, the upper end of a range. */
  beside?: Field<R>
}

type Reason = string | undefined
export interface Picked {
  staff_id: Id
  real_name: string
}

export const YES_NO: readonly Option[] = [
  { value: 1, label: '是' },
  { value: 0, label: '否' },
]

export type FieldKind =
  | 'text'
  | 'notes'
  | 'number'
  | 'date'
  | 'datetime'
  | 'month'
  | 'time'
  | 'days'
  | 'dates'
  | 'choice'
  | 'choices'
  | 'radio'
  | 'boxes'
  | 'tree'
  | 'trees'
  | 'region'
  | 'person'
  | 'people'
  | 'switch'
  | 'files'
  | 'pictures'
  | 'rows'
  /** Worked out by the form; nobody types it. */
  | 'shown'
  /** Drawn by the slot that carries its key. */
  | 'slot'
  /** Of one module alone, which brings the control. */
  | 'own'

export interface Option {
  value: string | number | boolean
  label: string
  disabled?: boolean
  /** Of trees. */
  children?: readonly Option[]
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
/** Any number of days. */
export const days = kind('days', { format: 'YYYY-MM-DD' })
/** A first and a last day, as a list of two; with `until` as two fields. */
export const dates = kind('dates', { format: 'YYYY-MM-DD' })
export const yesNo = kind('switch')
export const files = kind('files')
export const pictures = kind('pictures')
export const shown = kind('shown')
export const slot = kind('slot')
/** A kind that only one module has, by its control: `const signature = own(SignatureInput)`. */
export const own = (control: Component) => kind('own', { control })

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
/** All options stand there, and any of them can be ticked. */
export const boxes = chosen('boxes')
/** One or several of options that lie within each other. */
export const tree = chosen('tree')
export const trees = chosen('trees')

/** Departments of the company, unless a form has its own. */
export const department = kind('tree', { options: companyDepartments })
export const departments = kind('trees', { options: companyDepartments })
/** Somebody of the company, by his `staff_id`. */
export const person = kind('person', { options: colleagues })
export const people = kind('people', { options: colleagues })
/** A list of codes: province, city and district, or only the first two. */
export const region = kind('region', { options: regionsTo(3) })
export const city = kind('region', { options: regionsTo(2) })

/**
 * Records within the record, such as what is to be bought.
 *
 *     const goods: Field<Goods>[] = [text('name', '名称', must), number('number', '数量', must), number('price', '单价', must)]
 *
 *     rows('items', '采购明细', goods, {
 *       more: '增加明细',
 *       total: { label: '总价格（元）', of: ({ number, price }) => Number(number) * Number(price) },
 *     })
 */
export const rows = <R, I extends object>(
  key: keyof R & string,
  label: string,
  items: readonly Field<I>[],
  more?: Omit<More<R>, 'total'> & { total?: { label: string; of(item: I): number } },
) => ({ kind: 'rows', key, label, items: items as readonly object[], ...more }) as Field<R>

const TYPED: readonly FieldKind[] = ['text', 'notes', 'number']
const DAYS: readonly FieldKind[] = ['date', 'days', 'datetime']
const STORED: readonly FieldKind[] = ['files', 'pictures']
const MANY: readonly FieldKind[] = [
  ...STORED,
  'choices',
  'boxes',
  'trees',
  'region',
  'people',
  'days',
  'rows',
]
/** What is said when the control stays empty. */
export const invitation = <R>({ kind, label }: Field<R>) =>
  `${TYPED.includes(kind) ? '请输入' : STORED.includes(kind) ? '请上传' : '请选择'}${label}`

/** What stands in the empty control. */
export const placeholderOf = <R>(field: Field<R>) =>
  field.placeholder ?? (DAYS.includes(field.kind) ? '选择日期' : invitation(field))

/** Long answers take a whole row. */
export const isWide = <R>({ kind, wide }: Field<R>) => wide ?? ['notes', 'rows', ...STORED].includes(kind)

export const isEmpty = (value: unknown) =>
  value == null || value === '' || value === '0000-00-00' || (Array.isArray(value) && value.length === 0)
/** A day as it is read: nothing where none is kept. */
export const dayOf = (day: string | null | undefined) => (isEmpty(day) ? '' : day!)

/** What is wrong with the field of the record, if anything. */
export function fault<R extends object>(field: Field<R>, record: R): string | undefined {
  const missing = [valueOf(field, record)]
    .flat()
    .every((value) => isEmpty(typeof value === 'string' ? value.trim() : value))
  if (missing && field.required)
    return typeof field.required === 'string' ? field.required : invitation(field)
  return field.check?.(record[field.key], record)
}

export const optionsOf = <R>({ options = [] }: Field<R>, record: R): readonly Option[] =>
  typeof options === 'function' ? options(record) : options

export const findOption = (options: readonly Option[], value: unknown): Option | undefined =>
  findInTree<Tree>(options as readonly Tree[], (option) => String(option.value) === String(value))
type Tree = Option & { children?: Tree[] }

/** Where a choice is stored as a number, 0 stands for none, unless it is one of the options. */
const isNone = <R>(field: Field<R>, value: unknown, record: R) =>
  field.options !== undefined && Number(value) === 0 && !findOption(optionsOf(field, record), value)

/** The value that its control works with. */
export function valueOf<R extends object>(field: Field<R>, record: R): unknown {
  const { key, until, departs, kind } = field
  const value = record[key]
  if (departs) return [value || '', record[departs] || '']
  if (until) return [value, record[until]].some(isEmpty) ? [] : [value, record[until]]
  if (kind === 'rows') return itemsOf(value)
  return isEmpty(value) || isNone(field, value, record) ? emptyOf(kind) : value
}
/** What the record holds after the control gave this. */
export function valuesFrom<R>({ key, until, departs, kind }: Field<R>, given: unknown): object {
  const second = until ?? departs
  if (!second) return { [key]: given ?? emptyOf(kind) }
  const [first = '', last = ''] = (given as unknown[] | null) ?? []
  return { [key]: first, [second]: last }
}
const emptyOf = (kind: FieldKind) => (MANY.includes(kind) ? [] : '')

/** Rows as a list, also where they come as its JSON text. */
export function itemsOf<I extends object>(value: unknown): I[] {
  if (typeof value !== 'string') return (value ?? []) as I[]
  try {
    return itemsOf(JSON.parse(value || '[]'))
  } catch {
    return []
  }
}
export const totalOf = <I extends object>(items: readonly I[], of: (item: I) => number) =>
  items.reduce((sum, item) => sum + (of(item) || 0), 0)

/** What the fields hold of a record, as a form begins with it; without a record, everything is empty. */
export function valuesOf<R extends object>(fields: readonly Field<R>[], record?: Partial<R>): R {
  const given = (field: Field<R>) => {
    const value = record && valueOf(field, record as R)
    // A switch is either on or off.
    return field.kind === 'switch' ? Number(value ?? 0) : value
  }
  const of = (field: Field<R>): object => ({
    ...valuesFrom(field, given(field)),
    ...(field.named && { [field.named]: record?.[field.named] ?? emptyOf(field.kind) }),
    ...(field.beside && of(field.beside)),
  })
  return Object.assign({}, ...fields.map(of)) as R
}

/** The value in words; empty when there is none. */
export function fieldText<R extends object>(field: Field<R>, record: R): string {
  if (field.show) return field.show(record)
  const value = valueOf(field, record)
  if (isEmpty(value)) return ''
  const { kind, named, items = [] } = field
  if (kind === 'switch') return Number(value) ? '是' : '否'
  if (kind === 'rows')
    return itemsOf(value)
      .map((item) => items.map((one) => fieldText(one, item as never)).join(' '))
      .join('\n')
  const words = named && record[named]
  const many = [isEmpty(words) ? value : words].flat()
  const separator = kind === 'dates' ? ' 至 ' : kind === 'region' ? '/' : '、'
  if (kind === 'region' && !isEmpty(words)) return asPlace(many)
  if (!field.options || !isEmpty(words)) return many.map(String).map(toMinutes).join(separator)
  const options = optionsOf(field, record)
  // While the options are on their way, nobody wants to see their numbers.
  return options.length
    ? many.map((one) => findOption(options, one)?.label ?? String(one)).join(separator)
    : ''
}

export const filesOf = <R extends object>(field: Field<R>, record: R) =>
  (record[field.key] ?? []) as StoredFile[]
