/*
 * Reads workbooks of employees into the roster and workbooks of leavers out of it, and writes the
 * empty template for the first kind. A workbook of employees is read while the request waits; its
 * rows then go through `take` one at a time in a job, each in a transaction of its own, with the
 * refused ones gathered as faults. The progress route finds that job by its shared name. Leavers
 * are matched against the roster before the first of them goes. Both kinds of workbook reach
 * `leave`, which decides between going now and going later.
 */
import { setImmediate } from 'node:timers/promises'
import { pipe, transform } from 'valibot'
import { type Member, refuse, type Tell } from '../../frame.ts'
import { pagesOf } from '../../ground/bit-by-bit.ts'
import { choiceTitle } from '../../ground/dictionaries.ts'
import { JobStatus } from '../../ground/jobs.ts'
import {
  alike,
  type Fault,
  plainTitle,
  readAll,
  readSheet,
  refuseRows,
  tellUnread,
  tryRow,
  whatIsKnown,
  writeForm,
} from '../../ground/workbooks.ts'
import { day, mobileNumber, mustName } from '../../ground/written.ts'
import type { House } from '../../house.ts'
import { orText } from '../../input.ts'
import { isGoing, LEAVING, LEFT, PROBATION, REGULAR } from '../../people/directory.ts'
import type { Contracts } from '../contracts/contracts.ts'
import { endOfProbation } from '../employees/consequences.ts'
import { employeeColumns, type ToldEmployee } from '../employees/employee-columns.ts'
import { employeeCells, placesOf, toldIn } from '../employees/employee-sheet.ts'
import type { EmployeeChanges, Employees } from '../employees/employees.ts'
import { faultsIn } from '../employees/faults.ts'
import { documentNumber } from '../employees/id-documents.ts'
import { checkLastDay, checkNoOwner } from '../employees/people-known.ts'
import type { Background } from '../file/background.ts'
import type { Resignations } from '../leaving/resignations.ts'
import type { CustomFields } from '../registration/custom-fields.ts'

const IMPORT = 'staff import'
/** More reasons than this nobody reads. */
const MOST_REASONS = 500

/** What the template has room for; a whole roster may say more. */
const TEMPLATE =
  'real_name mobile depart_ame code id_card_type id_card sex post_name job_name employee_type employee_status ' +
  'entry_time probation_type to_formal_time dimission_time customer_contract_company_id work_location mailbox remarks_job'

/**
 * What the job leaves behind. The progress route spreads it into its reply, so these names are
 * what the caller sees.
 */
interface Outcome {
  success: number
  fail: number
  /**
   * Sorted by row and cut to MOST_REASONS, while `fail` counts them all: with 620 faults `fail`
   * says 620 and this holds 500.
   */
  fail_list: Fault[]
  /** What else is good to know. */
  notes?: string[]
}

/** Employees who come in workbooks, and go with them. */
export function rosterImport(
  house: House,
  {
    employees,
    background,
    contracts,
    customFields,
    resignations,
  }: {
    employees: Employees
    background: Background
    contracts: Contracts
    customFields: CustomFields
    resignations: Resignations
  },
) {
  const { service, people, files, jobs } = house
  const { get, post } = service.for('staff_roster')
  // A function and not a value, since the routes live on past midnight and an import may run
  // across it.
  const today = () => service.clock.today()

  get('desktop/excel.Excel/createStaffImportTemplate', {}, (me) => {
    const cells = employeeCells(house, me)
    // Each name in TEMPLATE must be a key of `employeeCells`; an unknown one gives undefined here
    // and breaks the destructuring below.
    const columns = TEMPLATE.split(' ').map((field) => cells[field]!)
    // The third entry of a cell marks it as optional, so only titles without it land in the
    // sentence on what must be filled in.
    const needed = columns.flatMap(([title, , may]) => (may ? [] : title))
    const lines = [
      {
        cells: [
          `${needed.join('、')}必填；日期写成2026-01-31；没有“入职日期”的按导入当天入职，没有“员工状态”的按试用期，没有“证件类型”的按居民身份证；花名册导出的其他列也可以导入`,
        ],
        across: [1, columns.length] as [number, number],
      },
      { cells: columns.map(([title]) => title), heading: 11 },
    ]
    const widths = columns.map(([title]) => (title === '证件号码' ? 24 : 16))
    return files.made(me, () => writeForm('员工导入模板', widths, lines))
  })

  /** The company's own fields, each with its answer among the others. */
  const ownCells = (me: Member) =>
    Object.fromEntries(
      customFields.ofPeople(me).map((field) => {
        // An empty or blank cell becomes undefined instead of being read, so that an unanswered
        // field is dropped later on.
        const schema = pipe(
          orText(),
          transform((text) => (text.trim() ? customFields.read(field, text.trim()) : undefined)),
        )
        // The prefix keeps a company's field apart from an employee field of the same name when
        // both are spread into one set of cells, and lets the job pick the answers out again.
        return [`custom_${field.k}`, [field.n, schema, 'may be missing'] as const]
      }),
    )

  /** Who has left, or is to, is taken in first; then his contracts and duties end as they always do. */
  function take(
    me: Member,
    told: ToldEmployee & { real_name: string; mobile: string },
    add: (what: string, name: string) => void,
  ) {
    // Both checks stand before `placesOf`, which may add what the row names and reports it through
    // `add`.
    checkRow(told, today())
    checkNotFormer(me, told)
    const {
      employee_status,
      dimission_time: last,
      dimission_reason,
      ...known
    } = placesOf(house, me, told, add)
    /** The row tells how he is by now, or was on his last day. */
    const present = last && last < today() ? last : today()
    // Without an entry date he came today, or on his last day if that is past, so he never enters
    // after he left.
    const { entry_time = present, probation_type = 0 } = known
    // Somebody told to be regular gets no invented date; for the others the end of probation
    // follows from entry date and probation type.
    const planned = employee_status === REGULAR ? '' : endOfProbation(entry_time, probation_type)
    const { to_formal_time = planned } = known
    // Dates are compared as text, which works for the form 2026-01-31. With 2026-02-05 as the day
    // of becoming regular and today 2026-03-10 he is regular; had he left on 2026-01-20, `present`
    // would be that day and he is not.
    const isRegular = to_formal_time && to_formal_time <= present
    // The told status counts only without a last day. With one, it can only be a leaving status,
    // which `leave` has to bring about itself; undefined leaves the choice to `employees.add`.
    const staff_id = employees.add(me, {
      ...{ ...known, entry_time, to_formal_time },
      employee_status: (!last && employee_status) || (isRegular ? REGULAR : undefined),
    })
    background.addDegree(me, staff_id, known)
    // `checkRow` has refused a contract number or start date without a type, so neither is lost
    // silently here.
    if (known.contract_type) contracts.add(me, contractOf(staff_id, known))
    if (last) leave(me, staff_id, last, dimission_reason)
    // Read back after `leave`, because the caller judges by the status that came out of it all.
    return people.staff(staff_id)!
  }
  /** Who has left stands in the roster as his colleagues do, unless the row says that he came once more. */
  function checkNotFormer(me: Member, { mobile, entry_time = '' }: ToldEmployee & { mobile: string }) {
    const former = people.formerOn(mobile, me.customer_id)
    const gone = former && employees.find(me, former.staff_id)?.dimission_time
    // A missing entry date is the empty text, which sorts before any date and so is refused. For
    // somebody gone on 2025-06-30, a row with entry on that day or later passes, an earlier one
    // does not.
    if (gone && entry_time < gone) refuse(`该手机号的员工已在花名册中，并于${gone}离职`)
  }
  /** He goes on his day, which may be past or still to come. */
  function leave(me: Member, staff_id: number, day: string, dimission_reason?: number) {
    checkNoOwner(people.staff(staff_id)!)
    // Today counts as gone, in line with `checkRow`. Only a later day becomes a resignation, which
    // is written and settled at once.
    if (day <= today()) return employees.dismiss(me, staff_id, { dimission_time: day, dimission_reason })
    const going = { staff_id, expect_dimission_date: day, dimission_reason, dimission_from: '花名册' }
    resignations.settle(me, resignations.write(me, going))
  }

  post('desktop/excel.Excel/importStaffInfo', whatIsKnown, (me, known, [file]) => async () => {
    const others: string[] = []
    const own = ownCells(me)
    const { rows, faults } = await readSheet(file, { ...employeeCells(house, me), ...own }, others)
    // A sheet whose rows are all unreadable still goes on, so that the job can list its faults.
    if (!rows.length && !faults.length) refuse('表格中没有内容')
    // Nobody misses what follows from the rest.
    const derived = employeeColumns(house, me).flatMap(({ read, title }) => (read ? [] : title))
    const unread = others.filter((title) => !derived.includes(title))
    tellUnread(unread, known)
    const import_id = jobs.run(me, IMPORT, '导入员工', async (tell): Promise<Outcome> => {
      // Counted before the loop, since `faults` grows within it. With 2 unreadable rows and 10
      // good ones the total is 12, and progress runs from 3 to 12.
      const refused = faults.length
      const total = rows.length + refused
      const added: Record<string, Set<string>> = {}
      const assumed = { 入职日期: 0, 员工状态: 0 }
      for (const [at, cells] of rows.entries()) {
        const answers = Object.keys(own).flatMap((name) => cells[name] ?? [])
        const known = Object.entries(cells).filter(([name]) => !(name in own))
        const told = {
          ...toldIn(Object.fromEntries(known)),
          ...(answers.length && { custom: JSON.stringify(answers) }),
        }
        // Kept per row and merged into `added` only after the transaction went through, so that a
        // refused row announces nothing as new.
        const fresh: [what: string, name: string][] = []
        tryRow(faults, cells.row, () => {
          const { staff_status } = service.transact(() => take(me, told, (...one) => fresh.push(one)))
          if (!told.entry_time && !told.dimission_time) assumed.入职日期++
          // Judged by the status that resulted: somebody whose computed probation is already over
          // became regular and is not counted as assumed.
          if (!told.employee_status && !told.to_formal_time && staff_status === PROBATION) assumed.员工状态++
          for (const [what, name] of fresh) (added[what] ??= new Set()).add(name)
        })
        tell(refused + at + 1, total)
        // Others are answered in between.
        await setImmediate()
      }
      // Faults from reading come first and those of the loop after them; sorting before the cut
      // keeps the topmost rows.
      faults.sort((a, b) => a.row - b.row)
      const notes = [
        ...(unread.length ? [`以下列没有导入：${unread.join('、')}`] : []),
        ...(assumed.入职日期 ? [`${assumed.入职日期}人没有“入职日期”，按今天入职`] : []),
        ...(assumed.员工状态 ? [`${assumed.员工状态}人没有“员工状态”，按试用期`] : []),
        ...Object.entries(added).map(([what, names]) => `新增了${what}：${[...names].join('、')}`),
      ]
      const fail_list = faults.slice(0, MOST_REASONS)
      return {
        success: total - faults.length,
        fail: faults.length,
        fail_list,
        ...(notes.length && { notes }),
      }
    })
    return { import_id }
  })

  const state = get('desktop/excel.Excel/checkImportStaffInfo', {}, (me) => {
    const [job] = jobs.list(me, IMPORT, { page: 1, page_size: 1 }).data
    if (!job) refuse('没有正在导入的表格')
    if (job.status === JobStatus.failed) refuse(job.reason)
    // `total` is what still waits, `all` how much there was.
    if (job.status === JobStatus.running)
      return { total: Math.max(1, job.total - job.done), all: job.total, success: 0, fail: 0 }
    // A total of 0 marks the end. That is why a running job says at least 1, even when 12 of 12
    // rows are done but the result is not stored yet.
    return { total: 0, ...(job.result as Outcome) }
  })

  // The day comes with each item and is not asked for here, so a run that passes midnight keeps
  // the day settled at reading.
  const letGo = jobs.many(
    'import departures',
    ({ me, staff_id, day }: { row: number; me: Member; staff_id: number; day: string }) =>
      leave(me, staff_id, day),
  )
  post('desktop/excel.Excel/batchExcelDimission', whatIsKnown, (me, known, [file]) => async (tell: Tell) => {
    const [others, missing]: [string[], string[]] = [[], []]
    const sheet = await readSheet(file, DEPARTURE, others, missing)
    // What the roster says of them stays as it is.
    const columns = employeeColumns(house, me).flatMap(({ field, title }) =>
      field.startsWith('dimission') ? [] : alike(title),
    )
    // Titles about leaving were left out above, so such a column stays among the unread if the
    // sheet reader did not take it.
    const told = [...columns, ...customFields.ofPeople(me).map(({ n }) => n)].map(plainTitle)
    const unread = others.filter((title) => !told.includes(plainTitle(title)))
    // Only an empty cell means today, and not a day under a title that nobody knows. “剩余年假（天）” is none.
    const days = unread.filter((title) => /(?<![（(])[日天]|时间/.test(title))
    // Without this, an unread “离岗日” in a sheet lacking “离职日期” would let everybody go today.
    if (days.length && missing.includes('离职日期'))
      refuse(`表格中缺少“离职日期”列，以下列无法识别：${days.join('、')}`)
    tellUnread(unread, known)
    service.transact(() => employees.takeIn(me))
    const present: ReturnType<typeof employees.files.all> = []
    // Those already gone are dropped, so a second upload of the same leavers finds no match and is
    // refused row by row.
    for await (const some of pagesOf((page) => employees.files.list(me, page)))
      present.push(...some.filter((one) => one.employee_status !== LEFT))
    const leavers = await readAll(sheet, ({ row, real_name, mobile, id_card, dimission_time }) => {
      if (!mobile && !id_card) refuse('请填写手机号码或证件号码')
      // The name must fit in any case. A given mobile number decides alone, and the card number is
      // only looked at when there is none.
      const found = present.find(
        (one) =>
          one.real_name === real_name &&
          (mobile ? one.mobile === mobile : one.id_card === documentNumber(id_card)),
      )
      if (!found) refuse(`花名册中没有${real_name}，或已离职`)
      if (dimission_time) checkLastDay(people.staff(found.staff_id)!, '离职日期', dimission_time, today())
      return { row, me, staff_id: found.staff_id, day: dimission_time || today() }
    })
    await letGo(leavers, tell, refuseRows)
  })

  return { state }
}

/**
 * Each entry is title, schema and, if the cell may be empty, a third mark. Mobile and card number
 * are both optional here; the route itself insists on one of them.
 */
const DEPARTURE = {
  real_name: ['姓名', mustName('请填写姓名')],
  mobile: ['手机号码', mobileNumber(), 'may be missing'],
  id_card: ['证件号码', orText(), 'may be missing'],
  dimission_time: ['离职日期', day('离职日期'), 'may be missing'],
} as const

/** Refuses a row that says one thing here and another there; nobody knows which of them is true. */
function checkRow(told: ToldEmployee, today: string) {
  const { employee_status: status, dimission_time: last = '' } = told
  const words = choiceTitle('员工状态', status ?? 0)
  const isLeaving = isGoing(status ?? 0)
  // All contradictions are gathered, not just the first. On the last day itself the status must be
  // LEFT: LEAVING is refused from that day on, LEFT before it.
  const faults: [isSo: unknown, reason: string][] = [
    [isLeaving && !last, `员工状态为${words}，请填写离职日期`],
    [last && status && !isLeaving, `员工状态为${words}，却有离职日期`],
    [status === LEFT && last > today, `员工状态为${words}，离职日期却还没到`],
    [status === LEAVING && last && last <= today, `员工状态为${words}，离职日期却已经过了`],
    [(told.contract_no || told.contract_start_time) && !told.contract_type, '请填写现合同类型'],
  ]
  const reasons = faults.flatMap(([isSo, reason]) => (isSo ? reason : []))
  reasons.push(...Object.values(faultsIn(told, today)))
  // Without a type the card counts as a resident identity card, which does not begin with a
  // letter, so a number like E12345678 needs its type told.
  const isOtherCard = !told.id_card_type && /^[a-z]/i.test(told.id_card ?? '')
  if (isOtherCard) reasons.push('不是身份证的，请填写证件类型')
  // Joined into one refusal, so that a row with several reasons is still a single fault in the
  // count.
  if (reasons.length) refuse(reasons.join('；'))
}

/** His present contract, as the sheet has it in his row. */
const contractOf = (staff_id: number, told: EmployeeChanges) => ({
  staff_id,
  contract_no: told.contract_no,
  contract_type: told.contract_type,
  contract_period: told.contract_period,
  start_date: told.contract_start_time,
  end_date: told.contract_end_time,
  contract_signing_date: told.contract_signing_date,
  customer_contract_company_id: told.contract_company_id || told.customer_contract_company_id,
  is_expiration_reminder: 1,
})
