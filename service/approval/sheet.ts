import { type SheetCell, type SheetLine, writeLines } from '../ground/workbooks.ts'
import type { approvalRecord } from './view.ts'

type ApprovalRecord = ReturnType<typeof approvalRecord>

/** An approval as a spreadsheet to keep or print: what was asked for, and who decided what. */
export function approvalSheet(record: ApprovalRecord) {
  const lines: SheetLine[] = []
  const heading = (text: string, size: number) => lines.push({ cells: [text], heading: size, across: [1, 4] })
  const line = (label: string, value: unknown) => {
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
  record.field_serialize.forEach((label, index) => line(label, record.value_serialize[index]))
  for (const group of groupsOf(record.approve_attr))
    lines.push({
      cells: [group.map(([label, value]) => `${label}：${String(value)}`).join('，')],
      across: [1, 4],
    })
  line('附件', record.staffApprovalFile.map((file) => file.file_name).join('\n'))
  heading('审批流程', 12)
  const flows = [record.by_list, ...record.revoke_flow.map((flow) => flow.list)]
  for (const { real_name, approval_status_cn, update_time, approval_opinion } of flows.flat())
    lines.push({ cells: [real_name, approval_status_cn, update_time, approval_opinion] })
  return writeLines(`${record.approval_title}${record.approval_no}`, [22, 26, 22, 40], lines)
}

type Pair = [label: string, value: unknown]
/** The rows of items. Those of a company's own form stand in its sections, beside fields that are lines already. */
const groupsOf = (attributes: unknown) =>
  (
    (attributes ?? []) as (Pair[] | { layout?: string; value1?: { label: string; value: unknown }[][] })[]
  ).flatMap((one): Pair[][] => {
    if (Array.isArray(one)) return [one]
    return one.layout ? (one.value1 ?? []).map((row) => row.map(({ label, value }) => [label, value])) : []
  })
