/*
 * Turns an approval record into blocks of labelled rows, and for salaries a table, without drawing
 * anything. The kind of approval decides the path: salaries, expenses, purchases and company forms
 * have layouts of their own, and the rest goes through one generic row. Labels and values arrive
 * as two parallel lists, which are paired first. Addresses within values become pictures or files
 * on the way. A reason for taking the approval back is put in front at the end.
 */
import type { Id } from '@bridge'
import { resolveAsset } from '@/core/assets.ts'
import { isEmpty } from '@/kit/form/fields.ts'
import { StaffStatus } from '@/kit/form/hr-options.ts'
import type { StoredFile } from '@/kit/files/stored-files.ts'
import { ApprovalType } from '../kinds.ts'
import {
  type ApprovalRecord,
  type CustomField,
  type FileRecord,
  is,
  type RelatedApprovalEntry,
} from './record.ts'

/** A line of what was requested: its label, and whichever of the others it has. */
interface BodyRow {
  label: string
  text?: string
  pictures?: StoredFile[]
  files?: StoredFile[]
  approvals?: RelatedApprovalEntry[]
}
export interface Block {
  /**
   * A first block without a title also takes in the reason for revoking, so setting a title
   * changes where that reason appears.
   */
  title?: string
  rows: BodyRow[]
  /** Items with their amounts; of a change perhaps also with those before it. */
  table?: { head: string[]; rows: [string, ...string[]][]; before?: string; sum?: string }
}

/** What was requested, as the blocks that the panel draws; while it is to be taken back, first of all why. */
export function approvalBody(record: ApprovalRecord): Block[] {
  // The first entry of the latest revoke flow. Without a running revocation the empty list leaves
  // `asking` undefined, and the blocks stay as they are.
  const [asking] = (is(record.is_revoke_flow, 1) && record.revoke_flow?.at(-1)?.list) || []
  const blocks = requested(record)
  const reason = { label: '撤销理由：', text: asking?.approval_opinion }
  // This also covers a request with no blocks at all. Just the rows are carried over, so an
  // untitled first block must not hold a table; the salary table comes second and has a title.
  if (asking && blocks[0]?.title === undefined) blocks[0] = { rows: [reason, ...(blocks[0]?.rows ?? [])] }
  else if (asking) blocks.unshift({ rows: [reason] })
  return blocks
}
function requested(record: ApprovalRecord): Block[] {
  const { template_id, approve_attr = [], amount } = record
  const fields = fieldsOf(record)
  // Salaries use `fields` and so keep lines without a value; the other layouts leave those out.
  const filled = fields.filter(({ value }) => !isEmpty(value))
  switch (Number(record.approval_type)) {
    case ApprovalType.salarySetting:
    case ApprovalType.salaryChange:
      return [{ rows: fields.map(salaryRow).map(withColon) }, salaryTable(record)]
    case ApprovalType.expense:
      // An expense shows just its third field, then the total. The slice comes before the filter,
      // so the position counts: with 甲, 乙, 事由 only 事由 is shown, and an empty third field is not
      // replaced by a later one.
      return [
        ...details(approve_attr, '报销明细'),
        {
          rows: [
            ...fields
              .slice(2, 3)
              .filter(({ value }) => !isEmpty(value))
              .map(plain),
            { label: '总报销金额（元）', text: String(amount ?? '') },
          ],
        },
      ]
    case ApprovalType.purchase:
      return [{ rows: filled.map(plain).map(withColon) }, ...details(approve_attr, '采购明细')]
    case ApprovalType.requisition:
      return [{ rows: filled.map(plain) }, ...details(approve_attr, '采购明细')]
    case ApprovalType.template:
      // Without a template number the case leaves the switch and ends in the generic rows below.
      // That keeps a plain request of this type readable from its serialized fields.
      if (Number(template_id) > 0) return customApprovalDetails(approve_attr as CustomField[])
  }
  return [{ rows: filled.map(genericRow).map(withColon) }]
}
const withColon = (row: BodyRow): BodyRow => ({ ...row, label: `${row.label}：` })

interface FieldValue {
  label: string
  value: unknown
}
/**
 * Pairs by position; a label without a value beside it gets undefined.
 */
const fieldsOf = ({ field_serialize = [], value_serialize = [] }: ApprovalRecord): FieldValue[] =>
  field_serialize.map((label, index) => ({ label, value: value_serialize[index] }))

/**
 * A list such as ['北京', '朝阳'] reads 北京/朝阳. Emptiness is tested first, so missing values become ''
 * and not "undefined".
 */
const inWords = (value: unknown): string =>
  isEmpty(value) ? '' : Array.isArray(value) ? value.join('/') : String(value)
const plain = ({ label, value }: FieldValue): BodyRow => ({ label, text: inWords(value) })

/** The addresses of a text that consists of them, else nothing. */
export function addressesOf(value: unknown): string[] | undefined {
  if (typeof value !== 'string') return
  // Backslashes are turned round before the test, since the pattern demands "://" and the name is
  // later cut at the last slash.
  const parts = value.split(',').map((part) => part.replaceAll('\\', '/').trim())
  // One part that is no address makes the whole value ordinary text. An empty text splits into one
  // empty part, fails the pattern and gives undefined too.
  return parts.every((part) => /^https?:\/\/[^\s"]+$/.test(part)) ? parts : undefined
}

const stored = (address: string) => resolveAsset(address, 'storage/', true)
const picture = (address: string): StoredFile => ({ url: stored(address), name: nameIn(address) })
/**
 * An address that ends in a slash has an empty last part, so the whole address serves as its name.
 */
const nameIn = (address: string) => address.split('/').pop() || address

/** Files of a record, each with a name to read. */
export const recordFiles = (files: readonly FileRecord[] = []): StoredFile[] =>
  files.map(({ file, file_name, name }, index) => ({
    url: stored(file),
    name: file_name || name || `附件${index + 1}`,
  }))
export const picturesOf = (images: readonly { file: string }[] = []) =>
  images.map(({ file }) => picture(file))
/** Files that were uploaded with a comment. */
export const uploadsOf = (files: readonly { path: string; name?: string }[] = []): StoredFile[] =>
  files.map(({ path, name }, index) => ({ url: stored(path), name: name || `附件${index + 1}` }))

/**
 * The label decides here: two addresses under 图片 become pictures, while the same two under 链接 stay
 * text.
 */
function genericRow({ label, value }: FieldValue): BodyRow {
  const addresses = addressesOf(value)
  if (addresses && (label === '图片' || label === '拍照')) return { label, pictures: addresses.map(picture) }
  if (label === '附件' && Array.isArray(value) && typeof value[0] === 'object')
    return { label, files: recordFiles(value as FileRecord[]) }
  return plain({ label, value })
}

/**
 * Matches the ending of the address, so one with a query after ".png" counts as another file.
 */
const PICTURE = /\.(jpe?g|png|gif|bmp|svg)$/i
function salaryRow({ label, value }: FieldValue): BodyRow {
  const addresses = addressesOf(value)
  if (!addresses) return plain({ label, value })
  // Numbered before they are split, so 1.png and 2.docx become 附件1 among the pictures and 附件2
  // among the files.
  const files = addresses.map((url, index) => ({ url, name: `附件${index + 1}` }))
  const [pictures, others] = [true, false].map((are) => files.filter(({ url }) => PICTURE.test(url) === are))
  return { label, pictures, files: others }
}

/** A salary setting tells what is paid from now on, a change what is paid after it. */
function salaryTable(record: ApprovalRecord): Block {
  const changed = is(record.approval_type, ApprovalType.salaryChange)
  const regular = is(record.employee_status, StaffStatus.regular)
  // Four lists are possible: a change for a regular employee reads regular_after, a setting for
  // anybody else reads probation.
  const items = changed
    ? regular
      ? record.regular_after
      : record.probation_after
    : regular
      ? record.regular
      : record.probation
  // Any other employee status leaves the stage empty, and with it the sum.
  const stage = regular ? '转正后' : is(record.employee_status, StaffStatus.probation) ? '试用期' : ''
  // A row has three cells when the item knows its former amount and two otherwise; the former
  // amount stands in the middle, as in the headings.
  const rows = (items ?? []).map(({ name, salary, was }): [string, ...string[]] => [
    name,
    ...(was === undefined ? [] : [String(was)]),
    String(salary ?? ''),
  ])
  // Gathers the former amounts in the shape that `total` takes. When there are none, the middle
  // heading and the sum before are both left out.
  const before = (items ?? []).flatMap(({ was }) => (was === undefined ? [] : { salary: was }))
  const after = before.length ? ['调薪项目', '调薪前', '调整后的薪资'] : ['调整后的薪资']
  return {
    title: `${record.approval_type_cn}明细`,
    rows: [],
    table: {
      head: changed ? after : ['定薪项目', stage],
      rows,
      ...(before.length && { before: total(before) }),
      sum: stage && total(items),
    },
  }
}
/** Nothing where some of them stay as they are, and nobody says what that is. */
const total = (items: readonly { salary: Id }[] = []) =>
  items.some(({ salary }) => Number.isNaN(Number(salary)))
    ? ''
    : String(Math.round(items.reduce((sum, { salary }) => sum + (Number(salary) || 0), 0) * 100) / 100)

/**
 * A single group gets no title, so that numbering starts only where there is something to tell
 * apart.
 */
function details(groups: unknown[], heading: string): Block[] {
  return (groups as [unknown, unknown][][]).map((pairs, index) => ({
    title: groups.length > 1 ? `${heading}${index + 1}` : undefined,
    rows: pairs.map(([label, value]) => plain({ label: String(label), value })),
  }))
}

/** Fields that a company designed itself. `rowsIn` names the place where a section keeps its rows. */
export function customApprovalDetails(
  fields: readonly CustomField[],
  rowsIn: 'value1' | 'sectionValue' = 'value1',
): Block[] {
  const blocks: Block[] = []
  // The untitled block that collects single fields until a section interrupts them.
  let open: Block | undefined
  for (const field of fields) {
    if (field.type === 'default' && field.layout === 'rowFormItem' && field.rowType === 'layout') {
      const rows = (field[rowsIn] ?? []) as CustomField[][]
      // Each row of a section becomes a block; a section without rows adds none.
      blocks.push(
        ...rows.map((row, index) => ({
          title: rows.length > 1 ? `${field.label}${index + 1}` : field.label,
          rows: row.map(customRow),
        })),
      )
      // The next single field must start a new block, or it would appear above the section it
      // follows.
      open = undefined
      continue
    }
    const row = customRow(field)
    // A number 0 counts as not filled in here, but rows inside a section skip this test and keep
    // their 0.
    const shown = row.pictures?.length || row.files?.length || (row.text && field.value !== 0)
    if (!shown) continue
    // The same object is pushed and remembered, so rows added later show up in `blocks`.
    if (!open) blocks.push((open = { rows: [] }))
    open.rows.push(row)
  }
  return blocks
}

/**
 * Spreading an empty or missing name adds nothing, so the name taken from the address remains.
 */
const named = (name: string | undefined) => name && { name }

function customRow(field: CustomField): BodyRow {
  const { label, tag, type, value, fileName } = field
  const addresses = (Array.isArray(field.value1) ? field.value1 : []).filter(Boolean).map(String)
  if (tag === 'el-upload')
    return type === 'upImg'
      ? { label, pictures: addresses.map(picture) }
      : {
          label,
          files: addresses.map((address, index) => ({ ...picture(address), ...named(fileName?.[index]) })),
        }
  if (tag === 'el-link' && type === 'approval')
    return { label, approvals: Array.isArray(value) ? (value as RelatedApprovalEntry[]) : [] }
  if (tag === 'fc-date-duration' && field.calculationMode) {
    const lines = [
      ['开始时间', field.startTime],
      ['结束时间', field.endTime],
      ['时长', field.timeDifference],
    ]
    // Lines without a value are dropped: a start and an end without a duration give two lines.
    const text = lines.flatMap(([name, one]) => (one ? `${name}: ${one}` : [])).join('\n')
    return { label, text }
  }
  return plain({ label, value })
}
