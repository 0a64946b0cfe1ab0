/*
 * Takes employees in from a workbook, gives out the template for it, and lets the people of
 * another workbook go. `columnsFor` serves both template and import, so the titles given out are
 * those that are read back. The import runs as a job with a transaction for each row, so a refused
 * row costs no other, and `checkImportStaffInfo` is asked for its progress. Departures share one
 * transaction and happen together or not at all.
 */
import { setImmediate } from 'node:timers/promises'
import { pipe, transform } from 'valibot'
import { type Member, Refusal, refuse, type UploadedFile } from '../frame.ts'
import { dictionary, type DictionaryTitle } from '../ground/dictionaries.ts'
import { JobStatus } from '../ground/jobs.ts'
import { type Fault, readSheet, writeLines } from '../ground/workbooks.ts'
import type { House } from '../house.ts'
import { must, orDate, orText } from '../input.ts'
import { LEFT } from '../people/directory.ts'
import { isDay } from './dates.ts'
import type { Employees } from './employees.ts'

/**
 * Jobs are started and looked up under this key, so both places have to use the same one.
 */
const IMPORT = 'staff import'
/** More reasons than this nobody reads. */
const MOST_REASONS = 500

/** Something that people write as a name, and records keep as a number. */
const named = (what: string, list: () => readonly (readonly [id: number, name: string])[]) =>
  pipe(
    orText(),
    transform((text) => {
      const name = text.trim()
      if (!name) return 0
      // An empty cell has become 0 above, meaning no choice. `??` lets whatever number the list
      // has pass, so that a name is refused only if the list lacks it.
      return list().find(([, known]) => known === name)?.[0] ?? refuse(`${what}“${name}”不存在`)
    }),
  )
const coded = (title: DictionaryTitle) =>
  named(title, () => dictionary(title).map((choice) => [choice.id, choice.title]))

/** Employees who come in workbooks, and go with them. */
export function rosterImport(house: House, employees: Employees) {
  const { service, people, options, files, jobs } = house
  const { get, post } = service.for('staff_roster')

  /** The titles are those of an exported roster, so that a workbook can go out and come back. */
  const columnsFor = (me: Member) => {
    // These lists belong to the company of `me` and are fetched once for a sheet, not for each
    // cell.
    const departments = people.departments(me.customer_id)
    const posts = people.posts(me.customer_id)
    const { job_list, contract_company_list } = options.dropDown(me, 'job_list', 'contract_company_list')
    // Brings the usual ways to write a day into one. `2026/3/1` becomes `2026-3-1` and then
    // `2026-03-01`; in `2026.1.31` the lookahead leaves the 31 alone, since its 3 is followed by a
    // digit. An empty cell stays empty.
    const day = (what: string) =>
      pipe(
        orText(),
        transform((text) =>
          text
            .trim()
            .replaceAll(/[/.]/g, '-')
            .replace(/-(\d)(?!\d)/g, '-0$1'),
        ),
        transform((text) => (/^(\d{4}-\d\d-\d\d)?$/.test(text) ? text : refuse(`${what}应写成2026-01-31`))),
      )
    // Each key is a field of the employee, with its title, the reader of its cells and, where the
    // column may be left out, a mark. A department has to be given, so the 0 that `named` makes of
    // an empty cell is refused there.
    return {
      real_name: ['姓名', must('请填写姓名')],
      mobile: ['手机号码', must('请填写手机号码')],
      depart_id: [
        '部门',
        pipe(
          named('部门', () => departments.map((one) => [one.depart_id, one.depart_name])),
          transform((id) => id || refuse('请填写部门')),
        ),
      ],
      code: ['工号', orText(), 'may be missing'],
      id_card: ['证件号码', orText(), 'may be missing'],
      sex: ['性别', named('性别', () => [[1, '男'], [2, '女']]), 'may be missing'], // prettier-ignore
      post_id: [
        '岗位',
        named('岗位', () => posts.map((one) => [one.post_id, one.post_name])),
        'may be missing',
      ],
      job_id: [
        '职务',
        named('职务', () => job_list.map((one) => [one.job_id, one.job_name])),
        'may be missing',
      ],
      employee_type: ['工作性质', coded('员工类型'), 'may be missing'],
      employee_status: ['员工状态', coded('员工状态'), 'may be missing'],
      entry_time: ['入职日期', day('入职日期'), 'may be missing'],
      probation_type: ['试用期', coded('试用时间'), 'may be missing'],
      to_formal_time: ['转正日期', day('转正日期'), 'may be missing'],
      customer_contract_company_id: [
        '合同公司',
        named('合同公司', () => contract_company_list.map((one) => [one.id, one.company_name])),
        'may be missing',
      ],
      work_location: ['工作地点', orText(), 'may be missing'],
      mailbox: ['个人邮箱', orText(), 'may be missing'],
      remarks_job: ['备注', orText(), 'may be missing'],
    } as const
  }

  get('desktop/excel.Excel/createStaffImportTemplate', {}, (me) => {
    // Whether a title is listed as required follows from the missing mark in `columnsFor`, so the
    // hint can't drift from what the import asks.
    const titles = Object.values(columnsFor(me)).map(([title, , may]) => ({ title, must: !may }))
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
    // The sheet is read before the job starts, so one that can't be read is refused in the answer
    // to the upload.
    const { rows, faults } = await readSheet(file, columnsFor(me))
    // A sheet with nothing but faulty rows still goes on, so that its reasons can be fetched.
    if (!rows.length && !faults.length) refuse('表格中没有员工')
    const import_id = jobs.run(me, IMPORT, '导入员工', async (tell) => {
      // Has to be taken before the loop, which adds to `faults`. With 3 readable rows and 2 faults
      // it is 5; if one more row is refused, 5 - 3 leaves 2 successes.
      const total = rows.length + faults.length
      // `row` is split off, so that it serves the reasons and doesn't reach `employees.add` as a
      // field.
      for (const [at, { row, ...employee }] of rows.entries()) {
        try {
          service.transact(() =>
            employees.add(me, {
              ...employee,
              employee_type: employee.employee_type || 43,
              employee_status: employee.employee_status || 52,
              entry_time: employee.entry_time || service.clock.today(),
            }),
          )
        } catch (error) {
          // A refusal is the fault of one row. Anything else is an error of the program and ends
          // the job, while rows taken in before it keep their own finished transactions.
          if (!(error instanceof Refusal)) throw error
          faults.push({ row, reason: error.msg })
        }
        tell(at + 1, total)
        // Others are answered in between.
        await setImmediate()
      }
      // Faults from reading come first in the list and refusals after them, so they are sorted
      // before the cut. `fail` still counts those beyond the cut.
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
    // A `total` of 0 tells the client that the job is over. For this reason the running answer
    // above stays at 1 or more, even when 5 of 5 rows are done and the result isn't there yet.
    return { total: 0, ...(job.result as { success: number; fail: number; fail_list: Fault[] }) }
  })

  post('desktop/excel.Excel/batchExcelDimission', {}, (me, _, [file]) => async () => {
    const { rows, faults } = await readDepartures(file)
    service.transact(() => {
      employees.takeIn(me)
      // Who has left already isn't searched, so he gets the same reason as somebody unknown.
      const present = employees.files.all(me).filter((one) => one.employee_status !== LEFT)
      for (const { row, real_name, mobile, id_card, dimission_time } of rows) {
        // The name has to fit as well as the number. The document counts only where the row has no
        // mobile, and its letters are raised, so that a final `x` finds `X`.
        const found = present.find(
          (one) =>
            one.real_name === real_name &&
            (mobile ? one.mobile === mobile : one.id_card === id_card.toUpperCase()),
        )
        // After the first fault, rows are still checked for their reasons, but nobody is changed
        // any more. The refusal below ends the transaction and takes back the changes made before
        // that fault.
        if (!mobile && !id_card) faults.push({ row, reason: '请填写手机号码或证件号码' })
        else if (!found) faults.push({ row, reason: `花名册中没有${real_name}，或已离职` })
        else if (!faults.length)
          employees.change(me, found.staff_id, {
            employee_status: LEFT,
            dimission_time: isDay(dimission_time) ? dimission_time : service.clock.today(),
          })
      }
      // Nobody leaves unless all of them can.
      if (faults.length)
        refuse(faults.slice(0, 5).map(({ row, reason }) => `第${row}行：${reason}`).join('；')) // prettier-ignore
      if (!rows.length) refuse('表格中没有员工')
    })
  })
}

/**
 * Either number is enough to find somebody, so both columns may be missing here, and the caller
 * asks for at least one of them in each row.
 */
const readDepartures = (file: UploadedFile | undefined) =>
  readSheet(file, {
    real_name: ['姓名', must('请填写姓名')],
    mobile: ['手机号码', orText(), 'may be missing'],
    id_card: ['证件号码', orText(), 'may be missing'],
    dimission_time: ['离职日期', orDate, 'may be missing'],
  })
