/*
 * Reads what was filled into forms that a company designed itself. The client's fields are parsed
 * loosely, indexed by name and then walked in the order of the company's definitions, so a sent
 * field without a definition yields no record. readFields gives the records to show, the ids of
 * linked approvals and the raw values. templateRequest makes a request of them, using the values
 * again for its condition and its plain lines.
 */
import { array, type GenericSchema, lazy, looseObject, nullish, string } from 'valibot'
import { refuse } from '../../frame.ts'
import { json } from '../../input.ts'
import type { Files } from '../../storage/files.ts'
import type { Condition, FieldDefinition, ApprovalKind } from '../kinds.ts'
import { ApprovalType } from '../codes.ts'
import { requestType } from './request.ts'

/** A field as the form of a template sends it; sections hold rows of them. */
interface Filled {
  name: string
  value?: unknown
  value1?: unknown
  startTime?: unknown
  endTime?: unknown
  timeDifference?: unknown
  sectionValue?: Filled[][] | null
}
/**
 * looseObject keeps keys it doesn't list, such as value and startTime; a plain object schema would
 * drop them. lazy is needed because the schema refers to itself for the rows of a section.
 */
const filled: GenericSchema<unknown, Filled> = looseObject({
  name: string(),
  sectionValue: nullish(array(array(lazy(() => filled)))),
}) as unknown as GenericSchema<unknown, Filled>
export const filledFields = json(array(filled))

const isSection = ({ layout, rowType }: FieldDefinition) => layout === 'rowFormItem' && rowType === 'layout'
const isRange = ({ tag }: Pick<FieldDefinition, 'tag'>) => tag === 'fc-date-duration'
const isUpload = ({ tag }: FieldDefinition) => tag === 'el-upload'
/**
 * 0 and false count as filled in.
 */
const isEmpty = (value: unknown) => value == null || value === '' || (Array.isArray(value) && !value.length)

function missing(definition: FieldDefinition, { value, value1, startTime, endTime }: Filled) {
  // Words that lead somewhere ask for nothing.
  const isLink = definition.tag === 'el-link' && definition.type !== 'approval'
  // The cases go from special to general. A range with a calculationMode needs both ends and
  // ignores value. Uploads and checkbox groups may deliver in value or value1, so they are missing
  // only when both are empty.
  if (!definition.required || isLink) return false
  if (isRange(definition) && definition.calculationMode) return isEmpty(startTime) || isEmpty(endTime)
  const lists = isUpload(definition) || definition.tag === 'el-checkbox-group'
  return isEmpty(value) && (!lists || isEmpty(value1))
}

/**
 * A calculated range reads '09:00 至 18:00（9小时）', with the brackets left out when there is no
 * difference. The list ['a', 'b'] reads 'a/b'; objects in a list turn into empty parts, and null
 * or undefined into ''.
 */
export const asText = (
  definition: Pick<FieldDefinition, 'tag' | 'calculationMode'>,
  { value, startTime, endTime, timeDifference }: Omit<Filled, 'name'>,
) =>
  isRange(definition) && definition.calculationMode
    ? [startTime, endTime].join(' 至 ') + (timeDifference ? `（${String(timeDifference)}）` : '')
    : Array.isArray(value)
      ? value.map((one) => (typeof one === 'object' ? '' : String(one))).join('/')
      : String(value ?? '')

/**
 * What was filled into fields that a company has designed, as approvers read it. Captions and kinds are the
 * company's, whatever the client says. Below a standard form, uploads and approvals have no input.
 */
export function readFields(
  definitions: FieldDefinition[],
  field: Filled[],
  files: Files,
  place: 'template' | 'extra',
) {
  // If a name was sent twice, the last one counts.
  const values = new Map(field.map((one) => [one.name, one]))
  const related: number[] = []
  const isAsked = ({ tag }: FieldDefinition) =>
    place === 'template' || (tag !== 'el-upload' && tag !== 'el-link')

  /** The record of one field; rows that were added carry the key with a suffix. */
  const show = (definition: FieldDefinition, value: Filled, section = '') => {
    if (isAsked(definition) && missing(definition, value)) refuse(`请检查${section}${definition.label}`)
    const { label, tag, type = '', calculationMode } = definition
    const own = { name: value.name, label, tag, type }
    if (isUpload(definition)) {
      // Only what was uploaded here; another address could lead anywhere.
      const known = [value.value1 ?? []].flat().flatMap((one) => {
        const file = files.find(String(one))
        return file ? [{ path: String(one), name: file.name }] : []
      })
      // value1 and fileName run in parallel: the same position means the same file.
      return {
        ...own,
        value: '',
        value1: known.map((file) => file.path),
        fileName: known.map((file) => file.name),
      }
    }
    // Links in the rows of sections are gathered too, since their fields also pass through here.
    if (tag === 'el-link' && type === 'approval') related.push(...idsOf(value.value))
    // own comes after value so that the company's caption, tag and type win over those sent.
    return { ...value, ...own, calculationMode, sectionValue: undefined }
  }
  const shown = definitions.map((definition) => {
    // A field that wasn't sent becomes a bare record, so a required one is still refused.
    const value = values.get(definition.vModel) ?? { name: definition.vModel }
    if (!isSection(definition)) return show(definition, value)
    const { label, tag, type = 'default', layout, rowType, children = [] } = definition
    const rows = (value.sectionValue ?? []).map((row) =>
      children.map((child) => {
        // With the key 'price', both 'price' and 'price_2' match, but 'prices' does not.
        const own = row.find(({ name }) => name === child.vModel || name.startsWith(`${child.vModel}_`))
        return show(child, own ?? { name: child.vModel }, label)
      }),
    )
    const rowsIn = place === 'template' ? 'value1' : 'sectionValue'
    return { name: definition.vModel, label, tag, type, layout, rowType, value: '', [rowsIn]: rows }
  })
  return { shown, related, values }
}

/** What a company's own form comes to. */
export const templateRequest = ({ settings }: ApprovalKind, files: Files) =>
  requestType({
    type: ApprovalType.template,
    call: '',
    fields: { field: filledFields },
    read({ field }) {
      const definitions = settings.template?.fields ?? []
      const { shown, related, values } = readFields(definitions, field, files, 'template')
      // Numbers stay numbers and everything else becomes text: 3 stays 3, ['a', 'b'] becomes 'a,b'
      // and a missing value ''. Keys are those of the definitions.
      const condition: Condition = {}
      for (const { vModel } of definitions) {
        const { value } = values.get(vModel) ?? {}
        condition[vModel] = typeof value === 'number' ? value : String(value ?? '')
      }
      // Sections, uploads and links have no plain line; they appear among the details, which hold
      // every defined field.
      return {
        condition,
        lines: definitions
          .filter(
            (definition) => !isSection(definition) && !isUpload(definition) && definition.tag !== 'el-link',
          )
          .map((definition) => [
            definition.vModel,
            definition.label,
            asText(definition, values.get(definition.vModel) ?? { name: '' }),
          ]),
        details: { approve_attr: shown },
        related,
      }
    },
  })

/**
 * '12,,x,15' gives [12, 15]: an empty part becomes 0 and a word NaN, and neither is above 0.
 */
const idsOf = (value: unknown) =>
  String(value ?? '')
    .split(',')
    .map(Number)
    .filter((one) => one > 0)
