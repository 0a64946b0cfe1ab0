import { setImmediate } from 'node:timers/promises'
import { refuse, type UploadedFile } from '../../frame.ts'
import { JobStatus } from '../../ground/jobs.ts'
import { type Fault, readSheet, takeAll, tryRow, writeLines } from '../../ground/workbooks.ts'
import type { House } from '../../house.ts'
import { must, orDate, orText } from '../../input.ts'
import { LEFT } from '../../people/directory.ts'
import { isDay } from '../dates.ts'
import { employeeColumns } from '../employees/employee-columns.ts'
import type { Employees } from '../employees/employees.ts'

const IMPORT = 'staff import'
/** More reasons than this nobody reads. */
const MOST_REASONS = 500

/** Employees who come in workbooks, and go with them. */
export function rosterImport(house: House, employees: Employees) {
  const { service, files, jobs } = house
  const { get, post } = service.for('staff_roster')

  get('desktop/excel.Excel/createStaffImportTemplate', {}, (me) => {
    const titles = Object.values(employeeColumns(house, me)).map(([title, , may]) => ({ title, must: !may }))
    const lines = [
      {
        cells: [`${titles.flatMap((one) => (one.must ? one.title : [])).join('、')}必填；日期写成2026-01-31`],
        across: [1, titles.length] as [number, number],
      },
      { cells: titles.map(({ title }) => title), heading: 11 },
    ]
    const widths = titles.map(() => 16)
    return files.made(me, () => writeLines('员工导入模板', widths, lines))
  })

  post('desktop/excel.Excel/importStaffInfo', {}, (me, _, [file]) => async () => {
    const { rows, faults } = await readSheet(file, employeeColumns(house, me))
    if (!rows.length && !faults.length) refuse('表格中没有内容')
    const import_id = jobs.run(me, IMPORT, '导入员工', async (tell) => {
      const total = rows.length + faults.length
      for (const [at, { row, ...employee }] of rows.entries()) {
        tryRow(faults, row, () =>
          service.transact(() =>
            employees.add(me, {
              ...employee,
              employee_type: employee.employee_type || 43,
              employee_status: employee.employee_status || 52,
              entry_time: employee.entry_time || service.clock.today(),
            }),
          ),
        )
        tell(at + 1, total)
        // Others are answered in between.
        await setImmediate()
      }
      faults.sort((a, b) => a.row - b.row)
      return { success: total - faults.length, fail: faults.length, fail_list: faults.slice(0, MOST_REASONS) }
    })
    return { import_id }
  })

  get('desktop/excel.Excel/checkImportStaffInfo', {}, (me) => {
    const [job] = jobs.list(me, IMPORT, { page: 1, page_size: 1 }).data
    if (!job) refuse('没有正在导入的表格')
    if (job.status === JobStatus.failed) refuse(job.reason)
    // `total` is what still waits, `all` how much there was.
    if (job.status === JobStatus.running)
      return { total: Math.max(1, job.total - job.done), all: job.total, success: 0, fail: 0 }
    return { total: 0, ...(job.result as { success: number; fail: number; fail_list: Fault[] }) }
  })

  post('desktop/excel.Excel/batchExcelDimission', {}, (me, _, [file]) => async () => {
    const sheet = await readDepartures(file)
    service.transact(() => {
      employees.takeIn(me)
      const present = employees.files.all(me).filter((one) => one.employee_status !== LEFT)
      takeAll(sheet, ({ real_name, mobile, id_card, dimission_time }) => {
        if (!mobile && !id_card) refuse('请填写手机号码或证件号码')
        const found = present.find(
          (one) =>
            one.real_name === real_name &&
            (mobile ? one.mobile === mobile : one.id_card === id_card.toUpperCase()),
        )
        if (!found) refuse(`花名册中没有${real_name}，或已离职`)
        employees.change(me, found.staff_id, {
          employee_status: LEFT,
          dimission_time: isDay(dimission_time) ? dimission_time : service.clock.today(),
        })
      })
    })
  })
}

const readDepartures = (file: UploadedFile | undefined) =>
  readSheet(file, {
    real_name: ['姓名', must('请填写姓名')],
    mobile: ['手机号码', orText(), 'may be missing'],
    id_card: ['证件号码', orText(), 'may be missing'],
    dimission_time: ['离职日期', orDate, 'may be missing'],
  })
