/*
 * Lays out one approval record, as the view returns it, as rows of four columns. The rows stand in
 * the order in which they are pushed: general data, then what was asked for, then who decided.
 * Fields reach the sheet by three ways: as parallel lists of labels and values, as attributes and
 * added fields turned into text, and as table rows flattened into one cell each.
 */
import { type SheetCell, type SheetLine, writeLines } from '../ground/workbooks.ts'
import { REGULAR } from '../people/directory.ts'
import { asText } from './requests/template.ts'
import type { approvalRecord, Details, Pair, ShownField } from './view.ts'

type ApprovalRecord = ReturnType<typeof approvalRecord>

/** An approval as a spreadsheet to keep or print: what was asked for, and who decided what. */
export function approvalSheet(record: ApprovalRecord) {
  const lines: SheetLine[] = []
  const heading = (text: string, size: number) => lines.push({ cells: [text], heading: size, across: [1, 4] })
  const line = (label: string, value: unknown) => {
    // Empty text, null and undefined give no line, while 0 and false do. The callers below rely on
    // this and pass on missing values unchecked.
    if (value === '' || value == null) return
    const text = typeof value === 'object' ? JSON.stringify(value) : (value as SheetCell)
    lines.push({ cells: [label, text], across: [2, 4] })
  }

  heading(record.approval_title, 16)
  line('审批编号', record.approval_no)
  line('审批状态', record.approval_status_cn)
  line('发起人', record.real_name)
  line('所在部门', record.depart_name)
  line('发起时间', record.create_time)
  line('完成时间', record.finish_time)
  heading('申请内容', 12)
  // Labels and values are two parallel lists, matched by their index alone.
  record.field_serialize.forEach((label, index) => line(label, record.value_serialize[index]))
  for (const [label, amount] of amountsOf(record)) line(label, amount)

  const { approve_attr: attributes = [], custom: added } = record
  // The attributes mix two shapes: single fields are objects, table rows are arrays of pairs.
  // Being an array or not is what tells them apart, here and for the items below.
  const own = attributes.filter((one): one is ShownField => !Array.isArray(one))
  // Of a company's own form, all but the uploads are lines already.
  for (const field of [...own.filter((one) => one.fileName), ...added])
    if (!field.layout) line(field.label, textOf(field))
  const items = attributes.filter((one): one is Pair[] => Array.isArray(one))
  // A row with the pairs a=1 and b=2 becomes the single cell "a：1，b：2".
  for (const item of [...items, ...[...own, ...added].flatMap(rowsOf)])
    lines.push({
      cells: [item.map(([label, value]) => `${label}：${String(value)}`).join('，')],
      across: [1, 4],
    })
  // Without linked requests this is undefined, and with an empty list it is an empty text, so the
  // line is left out either way.
  line('关联审批单', record.join_approval?.list.map((one) => one.approval_title).join('\n'))
  line('图片', record.staffApprovalFileImg.map((file) => file.file_name).join('\n'))
  line('附件', record.staffApprovalFile.map((file) => file.file_name).join('\n'))
  heading('审批流程', 12)
  // The flow of the request itself comes first, then those about revoking it, flattened into one
  // run of people.
  const flows = [record.by_list, ...record.revoke_flow.map((flow) => flow.list)]
  for (const { real_name, approval_status_cn, update_time, approval_opinion } of flows.flat())
    lines.push({ cells: [real_name, approval_status_cn, update_time, approval_opinion] })
  return writeLines(`${record.approval_title}${record.approval_no}`, [22, 26, 22, 40], lines)
}

/**
 * File names win over the value. An empty list of them joins to an empty text, which doesn't fall
 * through to the value and so leaves no line.
 */
const textOf = ({ fileName, sectionValue: _, ...field }: ShownField) =>
  fileName?.join('\n') ?? asText(field, field)
const rowsOf = ({ layout, value1, sectionValue }: ShownField): Pair[][] =>
  layout ? (value1 ?? sectionValue ?? []).map((row) => row.map((field) => [field.label, textOf(field)])) : []

/** A raise shows what is paid after it, for the state in which somebody is. */
function amountsOf({ employee_status, ...of }: Details): Pair[] {
  const isRegular = employee_status === REGULAR
  // The amounts after the change come first; the plain ones stand in where there are none.
  const items = isRegular ? (of.regular_after ?? of.regular) : (of.probation_after ?? of.probation)
  // Without items there is no sum either, rather than one of 0.
  if (!items?.length) return []
  const amounts = items.map(({ name, salary }): Pair => [name, salary])
  // Added up in whole cents, since fractions drift: 0.1 and 0.2 are 10 and 20, which give exactly
  // 0.3. A salary that is undefined becomes NaN and makes the whole sum NaN, which is how the next
  // step knows that an amount was withheld.
  const cents = items.reduce((sum, { salary }) => sum + Math.round(Number(salary) * 100), 0)
  // Whoever asked without being shown what is earned is told no sum, either.
  return Number.isNaN(cents) ? amounts : [...amounts, ['合计', cents / 100]]
}
