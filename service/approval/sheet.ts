import type { approvalRecord } from './view.ts'

type ApprovalRecord = ReturnType<typeof approvalRecord>

/** An approval as a spreadsheet to keep or print: what was asked for, and who decided what. */
export async function approvalSheet(record: ApprovalRecord): Promise<Buffer> {
  // Large, and needed only here.
  const { Workbook } = (await import('exceljs')).default
  const book = new Workbook()
  const sheet = book.addWorksheet('审批单', { pageSetup: { paperSize: 9, fitToPage: true, fitToHeight: 0 } })
  sheet.columns = [{ width: 22 }, { width: 26 }, { width: 22 }, { width: 40 }]

  const heading = (text: string, size: number) => {
    const row = sheet.addRow([text])
    sheet.mergeCells(row.number, 1, row.number, 4)
    row.font = { bold: true, size }
    row.height = size * 2
    row.alignment = { vertical: 'middle' }
  }
  const line = (label: string, value: unknown) => {
    if (value === '' || value == null) return
    const row = sheet.addRow([label, typeof value === 'object' ? JSON.stringify(value) : value])
    sheet.mergeCells(row.number, 2, row.number, 4)
    row.getCell(1).font = { color: { argb: 'FF666666' } }
    row.alignment = { wrapText: true, vertical: 'top' }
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
  for (const group of (record.approve_attr ?? []) as [string, unknown][][])
    sheet.addRow([group.map(([label, value]) => `${label}：${String(value)}`).join('，')])
  line('附件', record.staffApprovalFile.map((file) => file.file_name).join('\n'))
  heading('审批流程', 12)
  const flows = [record.by_list, ...record.revoke_flow.map((flow) => flow.list)]
  for (const { real_name, approval_status_cn, update_time, approval_opinion } of flows.flat())
    sheet.addRow([real_name, approval_status_cn, update_time, approval_opinion])
  return Buffer.from(await book.xlsx.writeBuffer())
}
