import { defineAsyncComponent } from 'vue'
import { type Field, isEmpty, itemsOf, own, rows, shown, valuesOf } from '../form/fields.ts'
import {
  type CustomFieldDefinition,
  type CustomFieldValue,
  type CustomValues,
  isSection,
  customFieldKey,
  type CustomFieldPlace,
} from './definition.ts'
import { isFormula, resultOf } from './formulas.ts'
import { type CustomKind, customKindOf } from './kinds.ts'

/** What is made of the fields that a company has designed. */
export interface CustomForm {
  fields: Field<CustomValues>[]
  /** What was filled in, from a list of stored fields or its JSON text; without one the form is empty. */
  read(stored?: unknown): CustomValues
  write(values: CustomValues): CustomFieldValue[]
}

const group = own(defineAsyncComponent(() => import('./CustomFields.vue')))
/** The designed fields as one field of a standard form, whose record holds their values under this key. */
export const customFields = <R>(key: keyof R & string, { fields }: CustomForm): Field<R>[] =>
  fields.length ? [group(key, '', { items: fields as readonly object[] as Field[], wide: true })] : []

/**
 * The fields that a company has designed, for a form: either below those of a standard one or as the whole of it.
 *
 *     const extra = customForm(settings.custom_field?.fields, 'extra')
 *     const record = reactive({ …, custom: extra.read(draft.fullStructure) })
 *     <FieldForm :record="record" :fields="[…, ...customFields('custom', extra)]" />
 *     send({ …, custom: JSON.stringify(extra.write(record.custom)) })
 *
 * `more` holds kinds that only the caller's module has, by tag and type.
 */
export function customForm(
  definitions: readonly CustomFieldDefinition[] = [],
  place: CustomFieldPlace,
  more: Readonly<Record<string, CustomKind>> = {},
): CustomForm {
  const kindFor = (definition: CustomFieldDefinition, isInside: boolean) => {
    const kind = more[`${definition.tag}/${definition.type}`] ?? customKindOf(definition)
    return kind?.topOnly && (isInside || place === 'extra') ? undefined : kind
  }

  /** What has no input is neither shown nor missing. */
  function fieldsOf(among: readonly CustomFieldDefinition[], section?: string): Field<CustomValues>[] {
    const where = section === undefined ? '' : place === 'extra' ? '分栏' : section
    return among.flatMap((definition) => {
      const { label, required, placeholder } = definition
      const key = customFieldKey(definition)
      const missing = `请检查${where}${label}`
      if (isSection(definition))
        return rows<CustomValues, CustomValues>(key, label, fieldsOf(definition.children ?? [], label), {
          more: '添加分栏',
          removal: { text: '确定要删除这个分栏吗？', title: '确认删除', ok: '确定', done: '删除成功' },
        })
      if (isFormula(definition)) {
        const result = (values: CustomValues) => resultOf(definition, among, values, place)
        return shown<CustomValues>(key, label, {
          show: (values) => String(result(values)),
          check: (_, values) => (required && isEmpty(result(values)) ? missing : undefined),
        })
      }
      const own = { required: required && missing, ...(placeholder && { placeholder }) }
      return kindFor(definition, section !== undefined)?.field(key, label, definition, own) ?? []
    })
  }

  function read(
    among: readonly CustomFieldDefinition[],
    stored: readonly CustomFieldValue[],
    isInside: boolean,
  ) {
    const values = valuesOf(fieldsOf(among))
    for (const definition of among) {
      const key = customFieldKey(definition)
      const found = findValue(stored, key)
      if (isSection(definition)) {
        const { children = [] } = definition
        const given = found?.sectionValue?.length ? found.sectionValue : [[]]
        const sections = Array.isArray(given[0]) ? given : [given as unknown as CustomFieldValue[]]
        values[key] = sections.map((row) => read(children, row, true))
      } else if (found && !isFormula(definition)) {
        const kind = kindFor(definition, isInside)
        if (kind) values[key] = kind.read(found, definition)
      }
    }
    return values
  }

  function write(
    among: readonly CustomFieldDefinition[],
    values: CustomValues,
    nameOf = (key: string) => key,
    isInside = false,
  ): CustomFieldValue[] {
    return among.map((definition) => {
      const { label, tag, type, required, layout, rowType, children = [], expression = [] } = definition
      const key = customFieldKey(definition)
      const own = { name: nameOf(key), label, tag, type, required, value: '' }
      if (isSection(definition)) {
        const sectionValue = itemsOf<CustomValues>(values[key]).map((row, index) =>
          write(children, row, (key) => (index ? `${key}_${index}_0` : key), true),
        )
        return { ...own, layout, rowType, sectionValue }
      }
      if (isFormula(definition)) {
        const result = resultOf(definition, among, values, place)
        const isNeighbour = (key: string) => among.some((one) => customFieldKey(one) === key)
        const renamed = expression.map((token) =>
          typeof token === 'object' && token?.vModel && isNeighbour(token.vModel)
            ? { ...token, vModel: nameOf(token.vModel) }
            : token,
        )
        return { ...own, value: result === '' && place === 'template' ? null : result, expression: renamed }
      }
      return { ...own, ...kindFor(definition, isInside)?.write(values[key], definition, place) }
    })
  }

  return {
    fields: fieldsOf(definitions),
    read: (stored) => read(definitions, itemsOf<CustomFieldValue>(stored), false),
    write: (values) => write(definitions, values),
  }
}

/** The fields of added rows carry a number behind their key. */
const findValue = (stored: readonly CustomFieldValue[], key: string) =>
  stored.find((one) => customFieldKey(one) === key) ??
  stored.find(
    (one) =>
      customFieldKey(one).startsWith(`${key}_`) && /^_[\d_]+$/.test(customFieldKey(one).slice(key.length)),
  )

/** The stored fields without what the form itself knows, as drafts and requests carry them beside the whole. */
export const compact = (stored: readonly CustomFieldValue[]): CustomFieldValue[] =>
  stored.map(({ name, tag, type = '', value, startTime, endTime, timeDifference, ...more }) => ({
    vModel: name,
    tag,
    type,
    ...(more.sectionValue
      ? {
          layout: more.layout,
          rowType: more.rowType,
          sectionValue: more.sectionValue.map(compact),
        }
      : { value: more.cascaderValue ? (more.cascaderValue as string[]).join('/') : (value ?? '') }),
    ...(startTime !== undefined && { startTime, endTime, timeDifference }),
  }))
