import type { CustomFieldDefinition } from '@/kit/custom/definition.ts'
import { customForm } from '@/kit/custom/form.ts'
import type { Field } from '@/kit/form/fields.ts'

/**
 * A field that the company added to a part of its employees' files, with somebody's answer. What the service keeps of
 * everybody, and pages don't know by name, comes the same way.
 */
export interface CustomFieldEntry {
  /** Key, and the part of the file to which it belongs. */
  k: number | string
  l: string
  /** Label, kind of control, invitation, what there is to choose, and whether it is shown. */
  n: string
  t: 'input' | 'select' | 'checkbox' | 'date'
  p?: string
  i?: string[]
  h: number | string
  v?: string | string[]
}
export type Definitions = Readonly<Record<string, CustomFieldEntry[]>>
type Values = Record<string, string | string[]>

const TAGS = { input: 'el-input', select: 'el-select', checkbox: 'el-checkbox-group', date: 'el-date-picker' }
const keyOf = ({ k }: CustomFieldEntry) => `company_${k}`
const designed = (entry: CustomFieldEntry): CustomFieldDefinition => ({
  vModel: keyOf(entry),
  label: entry.n,
  tag: TAGS[entry.t] ?? TAGS.input,
  placeholder: entry.p,
  options: entry.i?.map((label) => ({ label })),
})

/** The company's fields as they are now, with the answers. Those to fields that are gone are kept. */
function answered(definitions: Definitions, stored: readonly CustomFieldEntry[]): CustomFieldEntry[] {
  const fields = new Map(
    Object.values(definitions)
      .flat()
      .map((field) => [String(field.k), field]),
  )
  for (const entry of stored) {
    const { v, h } = entry
    const known = fields.get(String(entry.k))
    fields.set(String(entry.k), known ? { ...known, v, h: h ?? known.h } : entry)
  }
  return [...fields.values()]
}
/** Nothing where it can't be read. */
function read(stored = ''): CustomFieldEntry[] | undefined {
  try {
    const entries = JSON.parse(stored || '[]') as unknown
    return Array.isArray(entries) ? (entries as CustomFieldEntry[]).filter(({ k }) => k) : undefined
  } catch {
    return undefined
  }
}

/**
 * The fields that the company added to a part of the file, beside those that every company has.
 *
 *     const own = companyFields('post', reply.custom, reply.info.custom)
 *     <EditSection :source="partOf(file, ({ info }) => ({ ...info, ...own.values }))" :fields="[...jobFields, ...own.fields]"
 *       :send="(values) => modifyPart({ method: 1, staff_id, ...values }, own)" />
 */
export function companyFields<R = Values>(part: string, definitions: Definitions = {}, stored?: string) {
  const known = read(stored)
  const shown = known ? answered(definitions, known).filter(({ l, h }) => l === part && Number(h) === 1) : []
  const form = customForm(shown.map(designed), 'extra')
  const values = form.read(shown.map((entry) => ({ name: keyOf(entry), value: entry.v }))) as Values
  const before = Object.fromEntries(shown.map((entry) => [keyOf(entry), values[keyOf(entry)] ?? '']))
  return {
    fields: form.fields as object[] as Field<R>[],
    values: before,
    /**
     * What a form gave back, with the answers where the service keeps them: those of all parts in one text. Only what
     * was changed here goes into it; the rest is as it was stored last.
     */
    take<V extends object>(given: V, newest = stored) {
      const others = { ...given } as Values
      const changed = new Map<string, string | string[]>()
      for (const [key, was] of Object.entries(before)) {
        const answer = others[key]
        delete others[key]
        if (answer !== undefined && JSON.stringify(answer) !== JSON.stringify(was))
          changed.set(key, typeof answer === 'string' ? answer.trim() : answer)
      }
      const entries = read(newest)
      const custom = entries
        ? JSON.stringify(
            answered(definitions, entries).map((entry) => ({
              ...entry,
              v: changed.get(keyOf(entry)) ?? entry.v ?? '',
            })),
          )
        : // What can't be read isn't this form's to replace.
          newest!
      return { ...(others as object as V), custom }
    },
  }
}
export type CompanyFields = Pick<ReturnType<typeof companyFields>, 'take'>

/**
 * The same for a list of which each record has its own answers, such as the jobs that somebody had.
 *
 *     const own = companyFieldsOfEach('work', reply.custom)
 *     <RecordList :source="partOf(file, ({ info }) => own.read(info.staffWork))" :fields="[...jobFields, ...own.fields]"
 *       :change="(job) => modifyStaff({ ...own.take(job), method: 5, staff_id })" />
 */
export function companyFieldsOfEach<R extends object & { custom?: string }>(
  part: string,
  definitions: Definitions = {},
) {
  const designed = Object.values(definitions)
    .flat()
    .filter(({ l }) => l === part)
  const ownOf = ({ custom }: R) => companyFields<R>(part, { designed }, custom)
  return {
    fields: ownOf({} as R).fields,
    read: (records: readonly R[] = []) => records.map((one): R => ({ ...one, ...ownOf(one).values })),
    take: (record: R) => ownOf(record).take(record),
  }
}
