import { boxes, choice, type Field, text } from '@/kit/form/fields.ts'

/** A field that the company added to a part of its employees' files, with somebody's answer. */
export interface CustomFieldEntry {
  /** Key, and the part of the file to which it belongs. */
  k: number | string
  l: string
  /** Label, kind of control, invitation, what there is to choose, and whether it is shown. */
  n: string
  t: 'input' | 'select' | 'checkbox'
  p?: string
  i?: string[]
  h: number | string
  v?: string | string[]
}
export type Definitions = Readonly<Record<string, CustomFieldEntry[]>>
type Values = Record<string, string | string[]>

const keyOf = ({ k }: CustomFieldEntry) => `company_${k}`

/** The company's fields as they are now, with the answers. Those to fields that are gone are kept. */
function answered(definitions: Definitions = {}, stored = ''): CustomFieldEntry[] {
  const fields = new Map(
    Object.values(definitions)
      .flat()
      .map((field) => [String(field.k), field]),
  )
  for (const entry of read(stored)) {
    const { v, h } = entry
    const known = fields.get(String(entry.k))
    fields.set(String(entry.k), known ? { ...known, v, h: h ?? known.h } : entry)
  }
  return [...fields.values()]
}
function read(stored: string): CustomFieldEntry[] {
  try {
    const entries = JSON.parse(stored) as unknown
    return Array.isArray(entries) ? (entries as CustomFieldEntry[]).filter(({ k }) => k) : []
  } catch {
    return []
  }
}

function fieldOf(entry: CustomFieldEntry): Field<Values> {
  const { n: label, t: kind, p, i = [] } = entry
  const options = i.map((one) => ({ value: one, label: one }))
  const more = p ? { placeholder: p } : {}
  if (kind === 'select') return choice(keyOf(entry), label, options, more)
  if (kind === 'checkbox') return boxes(keyOf(entry), label, options)
  return text(keyOf(entry), label, more)
}

/**
 * The fields that the company added to a part of the file, beside those that every company has.
 *
 *     const own = companyFields('post', reply.custom, reply.info.custom)
 *     <EditSection :source="partOf(file, ({ info }) => ({ ...info, ...own.values }))" :fields="[...jobFields, ...own.fields]"
 *       :send="(values) => modifyStaff({ method: 1, staff_id, ...own.take(values) })" />
 */
export function companyFields<R = Values>(part: string, definitions?: Definitions, stored?: string) {
  const entries = answered(definitions, stored)
  const shown = entries.filter(({ l, h }) => l === part && Number(h) === 1)
  return {
    fields: shown.map(fieldOf) as object[] as Field<R>[],
    values: Object.fromEntries(shown.map((entry) => [keyOf(entry), entry.v ?? ''])),
    /** What a form gave back, with the answers where the service keeps them: all parts in one text. */
    take<V extends object>(values: V) {
      const given = { ...values } as Values
      const custom = entries.map((entry) => {
        const answer = given[keyOf(entry)] ?? entry.v ?? ''
        delete given[keyOf(entry)]
        return { ...entry, v: typeof answer === 'string' ? answer.trim() : answer }
      })
      return { ...(given as object as V), custom: JSON.stringify(custom) }
    },
  }
}
