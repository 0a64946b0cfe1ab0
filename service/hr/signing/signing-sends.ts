/*
 * Sends contract templates out for signing, singly or from a filled workbook, and logs each bulk
 * send. For many, a workbook is exported with what is known of the chosen people, read back and
 * checked, and its rows then come in again as fill_data to be sent. Both the check and the send
 * match rows to employees through recipients, so they apply the same rules at two different
 * moments. A row that can't go out carries a reason and doesn't stop the others, whereas a sheet
 * that doesn't fit the template is refused as a whole.
 */
import { array, type InferOutput, object, optional, pipe, record, string, transform } from 'valibot'
import { type Member, Refusal, refuse, say } from '../../frame.ts'
import { paged } from '../../ground/pages.ts'
import { personName } from '../../ground/person-name.ts'
import { records } from '../../ground/records.ts'
import {
  type Fault,
  plainTitle,
  readLines,
  refuseRows,
  SYSTEM_NUMBER,
  tryRow,
  writeBook,
  writeSheet,
} from '../../ground/workbooks.ts'
import { writtenMobile } from '../../ground/written.ts'
import type { House } from '../../house.ts'
import { ids, json, must, num, orDate, orNum, orText, text } from '../../input.ts'
import { FULL_TIME, LEFT, PROBATION } from '../../people/directory.ts'
import { isMobile } from '../../people/profile.ts'
import type { Employee, Employees } from '../employees/employees.ts'
import type { Candidates } from '../entry/candidates.ts'
import type { SigningTasks } from './signing.ts'
import type { ContractTemplates } from './signing-templates.ts'

/** In a sheet the blanks of the template follow these. */
const PERSON = ['姓名', '手机号']
const MOST_AT_ONCE = 100

/**
 * One row as the check hands it out and the bulk send takes it back. Without titles the values are
 * taken to stand in the order of the template's blanks.
 */
const line = object({
  ...{ real_name: pipe(string(), transform(personName)), mobile: string(), values: array(string()) },
  /** Above the values; and from whose file the row was made. */
  ...{ titles: optional(array(string())), staff_id: orNum() },
})
type Line = InferOutput<typeof line>

/** Blanks are found by their titles, wherever somebody has moved them; of two with the same one, the first comes first. */
function valuesFor(blanks: readonly { name: string }[], { titles, values }: Line) {
  if (!titles) return values
  // Columns that no blank has claimed yet. delete is true only the first time, so two blanks with
  // the same title take two different columns, from left to right.
  const left = new Set(titles.keys())
  // This pass must be finished before the fallback below. With blanks 岗位, 地点 and titles 职务, 地点,
  // the second claims column 1, column 0 stays in left, and 岗位 then takes it by position. A blank
  // that finds neither adds nothing, so the result is shorter than blanks, which is how the bulk
  // send notices a sheet that doesn't fit.
  const places = blanks.map(({ name }) =>
    titles.findIndex((title, at) => plainTitle(title) === plainTitle(name) && left.delete(at)),
  )
  // One that was given another title is where it was.
  return places.flatMap((at, place) => values[at < 0 && left.has(place) ? place : at] ?? [])
}
const failures = array(
  object({ real_name: string(), mobile: string(), depart_name: string(), error_message: string() }),
)

/** What is settled for every contract, whether one goes out or many. */
const settled = {
  template_id: text,
  doc_title: must('请输入合同标题'),
  contract_start_time: orDate,
  contract_end_time: orDate,
  is_expiration_reminder: orNum(),
  is_disable_download: orNum(),
  is_check: orNum(),
}

/** Sends contracts out to be signed: to one employee, or to many from a filled sheet, of which a log remains. */
export function signingSends(
  house: House,
  {
    employees,
    candidates,
    templates,
    signing,
  }: { employees: Employees; candidates: Candidates; templates: ContractTemplates; signing: SigningTasks },
) {
  const { service, people, files } = house
  const { post } = service.for('contract_manage')
  const base = 'desktop/esign.ContractTemplate'

  post(
    `${base}/fillKeys`,
    {
      ...settled,
      contract_no: must('请输入合同编号'),
      staff_id: num,
      initiator_auto_sign: orText(),
      keys: json(record(string(), string())),
      is_view: orNum(),
    },
    (me, { is_view, keys: values, initiator_auto_sign, ...given }) => {
      const template = templates.find(me, given.template_id)
      // A preview is only printed and kept among the exports: no signing is started and no address
      // remembered.
      if (is_view)
        return async () => {
          const paper = await signing.print(me, template, { ...given, values })
          return { viewpdf_url: files.keep('exports', paper, me.staff_account_id).full_file_path }
        }
      // This is text, so a chosen "0" is truthy and wins over the template; only an empty one
      // falls back to the template's setting.
      const seals = Number(initiator_auto_sign || template.initiator_auto_sign)
      signing.start(me, template, { ...given, values, initiator_auto_sign: seals })
      // After start, so that a contract which was refused leaves the template as it was.
      templates.remember(me, template, values)
    },
  )

  const blanks = array(object({ key: string(), name: string(), value: orText() }))
  post(
    'desktop/excel.Excel/exportEsignUploadTemplate',
    {
      ...{ keys: blanks, staff_ids: array(num), doc_title: orText(), template_id: orText() },
      contract_start_time: orDate,
    },
    (me, { keys, staff_ids, doc_title, template_id, contract_start_time: day }) => {
      const chosen = staff_ids.map((staff_id) => employees.one(me, staff_id))
      // The cells of each row below must keep this order: name, mobile, blanks, and the system's
      // number last.
      const titles = [...PERSON, ...keys.map(({ name }) => name), SYSTEM_NUMBER]
      const template = template_id ? templates.find(me, template_id) : undefined
      // Empty without a template; then everything in the form counts as typed.
      const usual = new Map(template?.keys.map(({ key, value }) => [key, value]))
      // What stands there anyway, nobody has typed.
      const typed = Object.fromEntries(
        keys.flatMap(({ key, value }) => (value === usual.get(key) ? [] : [[key, value]])),
      )
      // Puts the template's own value back as the last resort. If the form says 9000 for a pay
      // that is usually empty, 9000 goes into typed and beats each person's file; if the form was
      // left alone, the file is asked first.
      const blank = keys.map((one) => ({ ...one, value: usual.get(one.key) ?? '' }))
      const lines = chosen.map(({ real_name, mobile, staff_id }) => {
        const values = templates.fillIn(me, blank, { staff_id, day, typed }).map(({ value }) => value)
        return { cells: [real_name, mobile, ...values, staff_id] }
      })
      const widths = titles.map((title) => Math.max(14, title.length * 2 + 4))
      const name = `${doc_title || '合同'}模板`
      return files.made(me, () =>
        writeBook(name, [
          { name, widths, lines: [[{ cells: titles, heading: 11 }, ...lines]], isForm: true, hidden: 1 },
        ]),
      )
    },
  )

  /** Looks people up by what a sheet says of them. */
  function roster(me: Member) {
    employees.takeIn(me)
    // Read once for each roster. One that was made before people were added doesn't know them,
    // which is why recipients makes its own.
    const all = employees.files.all(me)
    const hasLeft = (one: Employee) => one.employee_status === LEFT
    function anybody({ staff_id, real_name, mobile }: Line) {
      // A number can have several holders, since leavers keep theirs on file. The order of the
      // attempts matters: who holds the number now and has the name comes first, even if the row
      // was made for a namesake; then the system's number together with the name; then the present
      // holder under another name, so that find can tell of the mismatch; last a leaver with that
      // name.
      const holders = all.filter((one) => one.mobile === mobile)
      const present = holders.find((one) => !hasLeft(one))
      if (present?.real_name === real_name) return present
      const isNamed = (one: Employee) => one.real_name === real_name
      return (
        // She may have another number than when the sheet was made.
        all.find((one) => one.staff_id === staff_id && isNamed(one)) ??
        present ??
        // A leaver's number may be somebody else's by now.
        holders.find(isNamed)
      )
    }
    function known(one: Line) {
      const found = anybody(one)
      // Who comes back is new until he does.
      const isAwaited = () => candidates.awaited(me, one.mobile)?.real_name === one.real_name
      // Somebody who left but is expected back under the same name and number counts as unknown,
      // so that the check can add him as a new employee.
      return found && hasLeft(found) && isAwaited() ? undefined : found
    }
    return {
      // Rows without a name or with an unusable number aren't unknown people; they are left to
      // find, which says what is wrong with them.
      isUnknown: (one: Line) => one.real_name !== '' && isMobile(one.mobile) && !known(one),
      find(one: Line): Employee {
        if (!one.real_name) refuse('请填写姓名')
        if (!isMobile(one.mobile)) refuse('请填写正确的手机号')
        const found = known(one) ?? refuse('花名册中没有该手机号的员工')
        if (found.real_name !== one.real_name) refuse('姓名与花名册中该手机号的员工不一致')
        return hasLeft(found) ? refuse('该员工已离职') : found
      },
    }
  }

  /** To whom the contracts of a sheet go, in its order, or why one can't. */
  function recipients(me: Member, lines: readonly Line[]) {
    const { find } = roster(me)
    const seen = new Set<number>()
    return lines.map((one) => {
      const faults: Fault[] = []
      let employee: Employee | undefined
      tryRow(faults, 0, () => {
        const found = find(one)
        // Compared by employee and not by number, as two rows with different numbers can lead to
        // the same person. The first row keeps him. The refusal comes before employee is set, so a
        // row has either an employee or a reason.
        if (seen.has(found.staff_id)) refuse('表格中已有该员工')
        seen.add(found.staff_id)
        employee = found
      })
      return { ...one, employee, reason: faults[0]?.reason ?? '' }
    })
  }

  /** With 422 clients ask whether the unknown people are new; all else that is wrong with a sheet is only told. */
  async function onlyAsked<T>(read: () => Promise<T>) {
    try {
      // The await is needed: a promise returned as it is would reject outside this try.
      return await read()
    } catch (error) {
      // Only the question about unknown people carries data, so it alone passes with its 422.
      if (error instanceof Refusal && !error.data) refuse(error.msg, 400)
      throw error
    }
  }

  /** 0 nothing has been asked yet, 1 unknown people are new employees, 2 they aren't. */
  const confirm_add = orNum()
  const sheet = post(
    'desktop/excel.Excel/checkEsignStaffMobile',
    { customer_contract_company_id: orNum(), confirm_add, keys: orText() },
    (me, { customer_contract_company_id, confirm_add, keys }, [file]) =>
      () =>
        onlyAsked(async () => {
          const [titles = [], ...rest] = await readLines(file, PERSON)
          // Gives -1 for a title that isn't there.
          const placeOf = (title: string) => titles.findIndex((one) => plainTitle(one) === plainTitle(title))
          const own = placeOf(SYSTEM_NUMBER)
          const [name, number] = PERSON.map(placeOf) as [number, number]
          // All other columns are taken for blanks, in the order of the sheet. A sheet of
          // somebody's own may lack the system's number; own is then -1 and excludes nothing.
          const blanks = [...titles.keys()].filter((at) => ![own, name, number].includes(at))
          const places = [name, number, ...blanks]
          const header = places.map((at) => titles[at]!)
          // The number of blanks can only be compared when the client says which keys the template
          // has; the bulk send compares it in any case.
          if (Math.min(name, number) < 0 || (keys && keys.split(',').length !== blanks.length))
            refuse('表格与合同模板不符，请使用下载的模板填写')
          // A row in which only the system's number stands is dropped as empty, because places
          // doesn't include that column.
          const filled = rest.filter((cells) => places.some((at) => cells[at]))
          const list = filled.map((cells) => places.map((at) => cells[at] ?? ''))
          if (!list.length) refuse('表格中没有内容')
          if (list.length > MOST_AT_ONCE) refuse(`一次最多发起${MOST_AT_ONCE}名员工`)
          // Made from the same rows as list, so fill_data, list and reasons belong together by
          // position. Each row takes the titles along, since the bulk send gets no header. A
          // missing or unreadable system number becomes 0.
          const fill_data = filled.map((cells) => ({
            real_name: personName(cells[name] ?? ''),
            mobile: writtenMobile(cells[number] ?? ''),
            values: blanks.map((at) => cells[at] ?? ''),
            titles: blanks.map((at) => titles[at]!),
            staff_id: Number(cells[own]) || 0,
          }))

          const rows = fill_data.map((one, at) => ({ ...one, row: at + 2 }))
          // Asked before anything is written. With 0 the client gets the names and the count and
          // has to call again with its answer; with 2 nobody is added, and these rows get their
          // reason from recipients.
          const unknown = rows.filter(roster(me).isUnknown)
          if (unknown.length && !confirm_add) {
            const names = unknown.map(({ real_name }) => real_name).join('、')
            refuse(`${names}不在花名册中，是否新增为员工？`, 422, { unknown: unknown.length })
          }
          if (unknown.length && confirm_add === 1)
            service.transact(() => {
              const faults: Fault[] = []
              const first = {
                customer_contract_company_id,
                employee_type: FULL_TIME,
                employee_status: PROBATION,
              }
              for (const { row, real_name, mobile } of unknown) {
                // Who is waited for may sign before her first day.
                const entry_time = candidates.awaited(me, mobile)?.expect_entry_date || service.clock.today()
                tryRow(faults, row, () => employees.add(me, { real_name, mobile, entry_time, ...first }))
              }
              // After the loop, so that the faults of all new people are told together, and still
              // inside the transaction that added them.
              refuseRows(faults)
            })
          // Looks everybody up afresh, so those just added are found.
          const found = recipients(me, fill_data)
          // Without a reason there is an employee, see recipients; hence the exclamation mark.
          const staff_ids = found.flatMap(({ employee, reason }) => (reason ? [] : employee!.staff_id))
          const reasons = found.map(({ reason }) => reason)
          return { fill_data, sign_num: staff_ids.length, header, list, reasons, staff_ids }
        }),
  )

  /** What to know of people before they are sent a contract, or sign one on paper. */
  const check = post(`${base}/checkRecipients`, { staff_id: ids }, (me, { staff_id: those }) => {
    // By employee; of several contracts under way the last in the list counts. Who has none gets
    // an empty date below.
    const sent = new Map(signing.underWay(me, those).map((task) => [task.staff_id, task.create_time]))
    return those.map((staff_id) => {
      const { real_name, id_card } = employees.one(me, staff_id)
      const began = sent.get(staff_id)?.slice(0, 10) ?? ''
      return { staff_id, real_name, began, has_id_card: Number(Boolean(id_card)) }
    })
  })

  const sends = records(house, 'signing_sends', {
    id: 'send_log_id',
    fields: {
      doc_title: text,
      admin_user_id: num,
      status: orNum(),
      total_num: num,
      success_num: num,
      error_num: num,
      remark: orText(),
      failures,
    },
    by: ['admin_user_id', 'status'],
  })

  post(
    `${base}/mutilFillKeys`,
    { ...settled, initiator_auto_sign: orText(), fill_data: json(array(line)) },
    (me, { fill_data, initiator_auto_sign, ...given }) => {
      if (!fill_data.length) refuse('请选择参与方信息')
      if (fill_data.length > MOST_AT_ONCE) refuse(`一次最多发起${MOST_AT_ONCE}名员工`)
      const template = templates.find(me, given.template_id)
      const blanks = template.keys
      // Before the first contract goes out, so a sheet of another template reaches nobody. Both
      // lengths count: the values as they came, and those that found a blank.
      if (
        fill_data.some((one) =>
          [one.values, valuesFor(blanks, one)].some((all) => all.length !== blanks.length),
        )
      )
        refuse('表格与合同模板不符，请使用下载的模板填写')
      // People may have changed since the sheet was checked, so every row is looked up again. Each
      // row gives one failure or none: where there is a reason there is no employee, and nothing
      // is started.
      const failed = recipients(me, fill_data).flatMap(({ real_name, mobile, employee, reason, ...row }) => {
        const faults: Fault[] = reason ? [{ row: 0, reason }] : []
        const values = valuesFor(blanks, { real_name, mobile, ...row })
        // Safe to index by position, as valuesFor keeps the order of the blanks and the lengths
        // were compared above.
        const filled = Object.fromEntries(template.keys.map(({ key }, at) => [key, values[at]!]))
        if (employee)
          tryRow(faults, 0, () => {
            signing.start(me, template, {
              ...given,
              staff_id: employee.staff_id,
              contract_no: templates.newNumber(),
              initiator_auto_sign: Number(initiator_auto_sign || template.initiator_auto_sign),
              values: filled,
            })
            templates.remember(me, template, filled)
          })
        const depart_name = employee?.depart_name ?? ''
        return faults.map((fault) => ({ real_name, mobile, depart_name, error_message: fault.reason }))
      })
      const [total_num, error_num] = [fill_data.length, failed.length]
      const { doc_title } = given
      const send = { doc_title, total_num, success_num: total_num - error_num, error_num, failures: failed }
      // Written before the answer, also when everything failed.
      sends.add(me, { ...send, admin_user_id: me.staff_id, status: 0, remark: '' })
      if (!error_num) return say('发起合同成功')
      const rest = `${error_num}份未能发起，原因见“电子合同发送记录”`
      // say returns where refuse would throw, so the log entry remains even with a 422. Of 3 rows
      // with 1 failure, 2 are reported as sent; only 3 of 3 make it a failure.
      return error_num === total_num ? say(rest, null, 422) : say(`已发起${send.success_num}份，${rest}`)
    },
  )

  const nameOf = (staff_id: number) => people.staff(staff_id)?.real_name ?? ''
  const sendLog = post(
    `${base}/sendLogList`,
    { ...sends.query, create_time_start: orDate, create_time_end: orDate },
    (me, { create_time_start: from, create_time_end: to, ...wanted }) => {
      const { data, ...page } = sends.list(me, { ...wanted, create_time: { from, to } })
      // From all sends and not from the page found, so the choice of senders doesn't shrink with
      // the filter.
      const senders = new Set(sends.all(me).map(({ admin_user_id }) => admin_user_id))
      return {
        info: {
          ...page,
          data: data.map(({ failures: _, ...send }) => ({ ...send, real_name: nameOf(send.admin_user_id) })),
        },
        admin_user_list: [...senders].map((id) => ({ id, admin_user_id: id, name: nameOf(id) })),
      }
    },
  )
  type Failure = InferOutput<typeof failures>[number]
  const columns = [
    { title: '姓名', value: (row: Failure) => row.real_name },
    { title: '电话', value: (row: Failure) => row.mobile, width: 16 },
    { title: '部门', value: (row: Failure) => row.depart_name, width: 18 },
    { title: '失败原因', value: (row: Failure) => row.error_message, width: 40 },
  ]
  const failed = post(
    `${base}/errorLogList`,
    { send_log_id: num, export_excel: orNum() },
    (me, { send_log_id, export_excel }) => {
      const { failures: data } = sends.one(me, send_log_id)
      if (export_excel) return files.made(me, () => writeSheet('发送失败记录', columns, data))
      // One page holds them all: a send has at most MOST_AT_ONCE rows, with one failure each at
      // most.
      return { info: paged(data, { page: 1, page_size: MOST_AT_ONCE }) }
    },
  )
  post(`${base}/sendLogStatus`, { send_log_id: num, remark: orText() }, (me, { send_log_id, remark }) =>
    sends.change(me, { send_log_id, remark, status: 1 }),
  )

  return { sheet, check, sendLog, failed }
}
