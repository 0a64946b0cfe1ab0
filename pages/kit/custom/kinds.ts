/*
 * Maps the tag and type of a designed field to the way it is asked for, read and written.
 * customKindOf picks the entry, and customForm then calls `field` for the input, `read` to turn a
 * stored entry into what that input holds, and `write` for the way back. Simple kinds take `read`
 * and `write` from `plain`; lists, paths, stretches of time and uploads bring their own, as they
 * are stored in more than one shape. What `write` gives must stay readable for `read`.
 */
import { defineAsyncComponent } from 'vue'
import { isValidIdCardNumber, isValidMobile } from '@/core/checks.ts'
import { addressOf, nameOf, type StoredFile } from '../files/stored-files.ts'
import {
  boxes,
  choice,
  date,
  dates,
  department,
  type Field,
  files,
  findOption,
  isEmpty,
  notes,
  number,
  type Option,
  optionsOf,
  own,
  person,
  pictures,
  radio,
  region,
  shown,
  text,
} from '../form/fields.ts'
import { regionsTo } from '../form/sources.ts'
import type { CustomFieldDefinition, CustomFieldValue, CustomValues, CustomFieldPlace } from './definition.ts'
import { computeDurationText, isInDays, type TimeEnds } from './stretch.ts'

type F = Field<CustomValues>
type More = Partial<Omit<F, 'key' | 'label' | 'kind'>>

/** How a designed kind is asked for, and how its value is stored. */
export interface CustomKind {
  /**
   * `more` brings the message for a missing value and the placeholder. Kinds spread it first, so
   * that their own settings win.
   */
  field(key: string, label: string, definition: CustomFieldDefinition, more: More): F
  /**
   * Called just for a field that was found among the stored ones; otherwise the form's own start
   * value stays.
   */
  read(stored: CustomFieldValue, definition: CustomFieldDefinition): unknown
  /**
   * The result is laid over name, label, tag, type, required and an empty `value`, so it holds
   * just what differs. The value may be undefined.
   */
  write(value: unknown, definition: CustomFieldDefinition, place: CustomFieldPlace): Partial<CustomFieldValue>
  /** Only the whole forms of a company ask for it, and not within their sections. */
  topOnly?: boolean
}

/**
 * Null and undefined become an empty text, while 0 and false stay as they are.
 */
const plain: Pick<CustomKind, 'read' | 'write'> = {
  read: ({ value }) => value ?? '',
  write: (value) => ({ value: value ?? '' }),
}
const asked = (field: CustomKind['field'], own: Partial<CustomKind> = {}): CustomKind => ({
  ...plain,
  field,
  ...own,
})

/**
 * "a,b" gives ['a', 'b'] and an empty value gives []. An array comes back itself, not as a copy.
 */
const listOf = (value: unknown): unknown[] =>
  Array.isArray(value) ? value : isEmpty(value) ? [] : String(value).split(',')
/**
 * `value1` goes first because it is the list itself: an entry with a comma in it comes back whole,
 * which the joined `value` can't give.
 */
const listIn = ({ value, value1 }: CustomFieldValue) => listOf(isEmpty(value1) ? value : value1)

/**
 * Empty input passes here, as a missing value is the concern of `required`.
 */
const checked = (isRight: (value: string) => boolean, fault: string): More => ({
  check: (value) => (isEmpty(value) || isRight(String(value)) ? undefined : fault),
})
/**
 * An option without a value is stored by its label; a value of 0 or '' is kept.
 */
const choices = ({ options = [] }: CustomFieldDefinition) =>
  options.map((option) => ({ label: option.label, value: option.value ?? option.label }))

/** A way through options that lie within each other, by their labels. */
const path = (options: (definition: CustomFieldDefinition) => () => readonly Option[]): CustomKind => ({
  field: (key, label, definition, more) => region(key, label, { ...more, options: options(definition) }),
  read({ value, cascaderValue }, definition) {
    const given = isEmpty(cascaderValue) ? value : cascaderValue
    // A list of labels needs no search and is taken as it is.
    if (Array.isArray(given) || isEmpty(given)) return given ?? []
    const { separator = '/' } = definition
    const whole = String(given)
    // The designed separator is tried first, then "/", because whole forms are written with "/"
    // whatever the separator is.
    return (
      pathIn(options(definition)(), whole, separator) ??
      pathIn(options(definition)(), whole, '/') ??
      // Options that have changed meanwhile show nothing for it, but it isn't lost.
      (definition.type === 'city' ? whole.split('/') : [whole])
    )
  },
  // With the separator "-", ['A', 'B'] becomes "A/B" in a whole form. Below a standard one it
  // becomes "A-B", with the list beside it in `cascaderValue`; a city is stored there as the list
  // alone.
  write: (value, { separator = '/', type }, place) => {
    const labels = listOf(value)
    if (place === 'template') return { value: labels.join('/') }
    return type === 'city' ? { value: labels } : { value: labels.join(separator), cascaderValue: labels }
  },
})
/** Labels may hold the separator themselves. */
function pathIn(options: readonly Option[], text: string, separator: string): string[] | undefined {
  // With the label "A/B" above "C", the text "A/B/C" gives ['A/B', 'C'], where plain splitting
  // would give three parts. The text must be used up to its end, but the way may stop at an option
  // that has children.
  for (const { label, children = [] } of options) {
    if (text === label) return [label]
    const rest =
      text.startsWith(label + separator) &&
      pathIn(children, text.slice(label.length + separator.length), separator)
    // A label that fits the beginning but leads nowhere doesn't end the search; the next one is
    // tried.
    if (rest) return [label, ...rest]
  }
}
/**
 * Keyed by the array of options itself, so a repeated call gets the same result and an entry
 * doesn't keep its options alive. An array changed in place would still give the earlier result.
 */
const made = new WeakMap<object, readonly Option[]>()
/** The same options, chosen by their labels. */
function byLabel(options: readonly { label: string; children?: readonly object[] }[]): readonly Option[] {
  const labelled =
    made.get(options) ??
    options.map(({ label, children }) => ({
      value: label,
      label,
      ...(children?.length && { children: byLabel(children as typeof options) }),
    }))
  made.set(options, labelled)
  return labelled
}
const regions = regionsTo(3)

const stretch = own(defineAsyncComponent(() => import('./StretchInput.vue')))
const period: CustomKind = {
  field: (key, label, { format }, more) =>
    stretch(key, label, {
      ...more,
      wide: true,
      format: isInDays(format) ? 'YYYY-MM-DD' : 'YYYY-MM-DD HH:mm',
      // Two blank ends pass, and a single one asks for the other. The ends are compared as text,
      // which works because year, month, day and time stand in this order with fixed widths; equal
      // ends pass.
      check(value) {
        const { startTime, endTime } = (value || {}) as Partial<TimeEnds>
        if (Boolean(startTime) !== Boolean(endTime)) return `请选择${startTime ? '结束' : '开始'}时间`
        return startTime && endTime && endTime < startTime ? '结束时间不能早于开始时间' : undefined
      },
    }),
  // Without either end the value is an empty text, not a record of two blank ends.
  read: ({ startTime = '', endTime = '' }) => (startTime || endTime ? { startTime, endTime } : ''),
  write(value, { format, calculationMode }) {
    // An empty value spreads to nothing, so both ends stay ''. From 2024-03-01 to 2024-03-03 in
    // whole days the length is "3天"; 1530 minutes give "1天1小时30分钟".
    const ends = { startTime: '', endTime: '', ...(value as Partial<TimeEnds>) }
    const timeDifference = computeDurationText(ends, isInDays(format))
    return { value: '', ...ends, timeDifference, format, calculationMode }
  },
}
const range: CustomKind = {
  field: (key, label, _, more) => dates(key, label, more),
  read(stored) {
    const days = listIn(stored)
      .map((day) => String(day).trim())
      .filter(Boolean)
    // A single day is no range and is dropped; what follows the second is cut off.
    return days.length < 2 ? [] : days.slice(0, 2)
  },
  write: (value) => ({ value: listOf(value).join(','), value1: listOf(value) }),
}

/**
 * `topOnly` leaves customForm without a kind for it in sections and below standard forms: no input
 * appears there, and an empty `value` is written.
 */
const upload = (ask: typeof files): CustomKind => ({
  topOnly: true,
  field: (key, label, _, more) => ask(key, label, more),
  read: ({ value, value1, fileName }) => {
    const names = listOf(fileName)
    const known = Array.isArray(value) ? (value as StoredFile[]) : []
    // The paths in `value1` decide how many files there are. Names are matched by position, first
    // from `value`, then from `fileName`, and at last the path stands in.
    return listOf(value1).map((path, index) => ({
      full_file_path: String(path),
      file_name: String(known[index]?.file_name ?? names[index] ?? path),
    }))
  },
  write(value) {
    const stored = ((value || []) as StoredFile[]).map((file) => ({
      full_file_path: addressOf(file),
      file_name: nameOf(file),
    }))
    // The three lists keep one order, since `read` puts them together by index.
    const value1 = stored.map((file) => file.full_file_path)
    return { value: stored, value1, fileName: stored.map((file) => file.file_name) }
  },
})

/** By tag and type. */
const customKinds: Readonly<Record<string, CustomKind>> = {
  'el-input/': asked((key, label, _, more) => text(key, label, more)),
  'el-input/textarea': asked((key, label, _, more) => notes(key, label, { ...more, max: 800 })),
  'el-input/idcard': asked((key, label, _, more) =>
    text(key, label, { ...more, ...checked(isValidIdCardNumber, '身份证格式错误') }),
  ),
  'el-input/mobile': asked((key, label, _, more) =>
    text(key, label, { ...more, max: 11, ...checked(isValidMobile, '手机号格式错误') }),
  ),
  // People and departments are stored by their names.
  'el-input/contacts': asked((key, label, _, more) => {
    // The name is kept under a second key of the record and copied over the first after a choice.
    // Writing goes by the keys of the definitions, so the second one isn't stored.
    const name = `${key} name`
    const changed = (record: CustomValues) => void (record[key] = record[name])
    return person(key, label, { ...more, options: undefined, named: name, changed })
  }),
  'el-input/depart': asked((key, label, _, more) => {
    const field = department<CustomValues>(key, label, more)
    // Once the label has replaced the value, a lookup may find no option; the value then stays as
    // it is.
    const nameIn = (record: CustomValues) => findOption(optionsOf(field, record), record[key])?.label
    return { ...field, changed: (record) => void (record[key] = nameIn(record) ?? record[key]) }
  }),
  'el-input/collection': asked((key, label, _, more) => number(key, label, more)),
  'el-input-number/*': asked((key, label, _, more) => number(key, label, more)),
  'fc-amount/*': asked((key, label, _, more) => number(key, label, more)),
  'el-radio-group/*': asked((key, label, definition, more) => radio(key, label, choices(definition), more)),
  'el-select/*': asked((key, label, definition, more) => choice(key, label, choices(definition), more)),
  'el-checkbox-group/*': {
    field: (key, label, definition, more) => boxes(key, label, choices(definition), more),
    read: listIn,
    write: (value) => ({ value: listOf(value).join(','), value1: listOf(value) }),
  },
  'el-date-picker/*': asked((key, label, _, more) => date(key, label, more)),
  'fc-date-duration/calculated': period,
  'fc-date-duration/*': range,
  'el-cascader/': path(
    ({ options = [] }) =>
      () =>
        byLabel(options),
  ),
  'el-cascader/city': path(() => () => byLabel(regions())),
  'el-link/': asked((key, label, { linkText = '' }) => shown(key, label, { show: () => linkText })),
  'el-upload/upFlie': upload(files),
  'el-upload/upImg': upload(pictures),
}
/**
 * The exact type goes before "*". "el-input" has no such entry, so an unknown type of it gives
 * undefined and the field is left out of the form. For a stretch of time, `calculationMode`
 * decides in place of the type.
 */
export const customKindOf = ({
  tag,
  type = '',
  calculationMode,
}: CustomFieldDefinition): CustomKind | undefined =>
  customKinds[`${tag}/${tag === 'fc-date-duration' && calculationMode ? 'calculated' : type}`] ??
  customKinds[`${tag}/*`]
