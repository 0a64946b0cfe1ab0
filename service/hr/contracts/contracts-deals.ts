/*
 * Enters, renews, ends, retypes and deletes contracts, and takes in sheets that were exported and
 * edited. The batch routes hand their ids to named jobs, which do one contract or employee at a
 * time. `sign` serves first contracts and renewals alike, and `end` serves both the batch route
 * and the import. The import first compares all rows with the export, the store and earlier
 * sendings, and only then lets `takeIn` write. Writing goes through `contracts`, while `store` is
 * only read here.
 */
import { pipe, transform } from 'valibot'
import { type Member, refuse, say, type Tell } from '../../frame.ts'
import { pagesOf } from '../../ground/bit-by-bit.ts'
import { dictionary } from '../../ground/dictionaries.ts'
import { type FilledRow, MADE, sentSheets } from '../../ground/edited-sheets.ts'
import { changedIn, only } from '../../ground/fields.ts'
import {
  meantBy,
  readAll,
  readSheet,
  refuseRows,
  SYSTEM_NUMBER,
  tellUnread,
  whatIsKnown,
} from '../../ground/workbooks.ts'
import { day, mobileNumber, mustName } from '../../ground/written.ts'
import type { House } from '../../house.ts'
import { ids, must, mustDate, num, orDate, orNum, orText } from '../../input.ts'
import { LEFT } from '../../people/directory.ts'
import { ContractState, endOfTerm, firstWithout, isOpenEnded, MONTHS } from './contract-days.ts'
import { COLUMNS } from './contracts-lists.ts'
import { type Contracts, PRESENT, SHEET, TOLD, written } from './contracts.ts'
import type { Employees } from '../employees/employees.ts'
import type { PeopleKnown } from '../employees/people-known.ts'

const AFTER_LAST = 2

/** What becomes of contracts on paper: entered, renewed, changed and ended, for one employee or for many. */
export function contractDeals(
  { service, options, jobs }: House,
  { employees, contracts, known }: { employees: Employees; contracts: Contracts; known: PeopleKnown },
) {
  const { db, clock } = service
  const { store } = contracts
  const { get, post } = service.for('contract_manage')
  const call = (name: string) => `desktop/hr.StaffContract/${name}`
  type Contract = ReturnType<typeof store.one>

  /** By the year in which it begins. */
  function newNumber({ customer_id }: Member, start_date: string) {
    // "HT" and the year take six characters, so the count starts at the seventh. After HT20260041
    // comes HT20260042, and a year without any begins with HT20260001. The pattern wants a digit
    // after the year, and the limit on the length keeps long numbers that somebody typed from
    // setting the count.
    const year = `HT${start_date.slice(0, 4)}`
    const last = db
      .prepare<[number, string], number>(
        `SELECT max(CAST(substr(contract_no, 7) AS INTEGER)) FROM contracts
         WHERE customer_id = ? AND contract_no GLOB ? AND length(contract_no) < 12`,
      )
      .pluck()
      .get(customer_id, `${year}[0-9]*`)
    return `${year}${String((last ?? 0) + 1).padStart(4, '0')}`
  }

  const term = {
    contract_type: orNum(),
    contract_period: orNum(),
    /** 1 on a day that is given, 2 on the one after the last contract. */
    start_date_type: orNum(1),
    start_date: orDate,
  }
  interface Term {
    contract_type: number
    contract_period: number
    start_date_type: number
    start_date: string
  }
  /** Where he is on its first day, not where he signed the last one. Who came by himself has none in his file. */
  const companyOf = (me: Member, ...those: (Pick<Contract, 'customer_contract_company_id'> | undefined)[]) =>
    [...those, ...options.contractCompanies.all(me)]
      .map((one) => one?.customer_contract_company_id)
      .find(Boolean) ?? 0
  // `last` is the contract that this one follows, or undefined for a first one. It decides the
  // earliest start, may lend its company, and tells a renewal from a first signing in the log.
  function sign(me: Member, staff_id: number, last: Contract | undefined, wanted: Term) {
    const { real_name, employee_status, entry_time } = employees.one(me, staff_id)
    const { contract_type, start_date_type } = wanted
    if (employee_status === LEFT) refuse(`${real_name}已离职`)
    if (!contract_type) refuse('请选择类型')
    // A term that was sent along with an open-ended type is dropped, so `months` is undefined and
    // the end date stays empty. For the other types an undefined `months` means that no known term
    // was chosen.
    const contract_period = isOpenEnded(contract_type) ? 0 : wanted.contract_period
    const months = MONTHS[contract_period]
    if (!months && !isOpenEnded(contract_type)) refuse('请选择合同期限')
    // The first day that the last contract no longer covers. It is undefined without a last
    // contract and empty when that one has no end, and both rule out starting right after it.
    const over = last && firstWithout(last)
    if (start_date_type === AFTER_LAST && !over)
      refuse(`${real_name}的上份合同没有结束日期，请选择“按固定日期”`)
    // Who was away in between begins anew on the day on which he came back.
    const afterLast = () => [over!, entry_time].toSorted().at(-1)!
    // With a last contract that is over as of 2026-04-01 and an entry on 2026-05-10, the new one
    // starts on 2026-05-10. The check above guarantees that `over` is there.
    const start_date = start_date_type === AFTER_LAST ? afterLast() : wanted.start_date
    if (!start_date) refuse('请选择日期')
    // While the last contract still runs or hasn't begun, the new one has to start later than it
    // did. An expired one sets no such bound.
    if (last && last.contract_status !== ContractState.expired && start_date <= last.start_date)
      refuse(`${real_name}的新合同须晚于上份合同的开始日期（${last.start_date}）`)
    // The number comes from the highest one in the table, so it has to be taken right before the
    // contract is added. When many are signed in one job, the next one counts on from this.
    const contract_no = newNumber(me, start_date)
    // Twelve months from 2026-04-01 end on 2027-03-31. The company is looked for first where he
    // works on the first day, then in the last contract, then among all companies.
    contracts.add(me, {
      ...{ staff_id, contract_no, contract_type, contract_period, start_date },
      end_date: months ? endOfTerm(start_date, months) : '',
      contract_signing_date: clock.today(),
      customer_contract_company_id: companyOf(me, known.placeOn(me, staff_id, start_date), last),
      is_expiration_reminder: 1,
    })
    employees.log.note(me, staff_id, `${last ? '续签' : '签订'}了合同${contract_no}`)
  }

  // Makes a batch job out of work on one contract. The contract is read when its turn comes, so
  // the work sees what the turns before it have changed.
  const toContracts = <W extends object>(
    name: string,
    work: (me: Member, one: Contract, wanted: W) => void,
  ) => jobs.each<W>(name, '请选择合同', (me, id, wanted) => work(me, store.one(me, id), wanted))
  const terms = (me: Member) =>
    options.dropDown(
      me,
      'contract_type_list',
      'contract_period_list',
      'contract_status_list',
      'contract_company_list',
    )

  get(call('batchRenewSignContract'), {}, terms)
  const renew = toContracts<Term>('renew contracts', (me, contract, wanted) => {
    // Once another contract has taken its place, renewing this one again would give him two that
    // follow the same one.
    if (!contract.is_present) refuse(`${contract.real_name}已续签`)
    sign(me, contract.staff_id, contract, wanted)
  })
  post(
    call('batchRenewSignContract'),
    { ...term, staff_contract_id: ids },
    (me, { staff_contract_id, ...wanted }) => renew(me, staff_contract_id, wanted),
  )
  const signAnew = jobs.each<Term>('sign contracts', '请选择员工', (me, staff_id, wanted) => {
    // Takes employees instead of contracts, for those who have none or whose present one has
    // expired. An expired one is still passed to `sign` as the last, so the new one can begin
    // right after it.
    const last = store.all(me, { staff_id, is_present: 1 })[0]
    if (last && last.contract_status !== ContractState.expired) refuse(`${last.real_name}已签订合同`)
    sign(me, staff_id, last, wanted)
  })
  post(call('batchSignContract'), { ...term, staff_id: ids }, (me, { staff_id, ...wanted }) =>
    signAnew(me, staff_id, wanted),
  )

  function end(me: Member, contract: Contract, day: string) {
    const { staff_contract_id, staff_id, contract_no, real_name } = contract
    const { contract_status, start_date, end_date } = contract
    if (contract_status === ContractState.expired) refuse(`${real_name}的合同已结束`)
    // Only a running contract is held to its first day. One from 2026-06-01 that hasn't begun can
    // be ended as of 2026-05-01, before it ever holds.
    if (contract_status === ContractState.running && day < start_date)
      refuse(`解除时间不能早于${real_name}的合同开始日期`)
    // An open-ended contract has an empty `end_date` and so no upper limit.
    if (end_date && day > end_date) refuse(`解除时间不能晚于${real_name}的合同结束日期`)
    contracts.change(me, { staff_contract_id, contract_dimission_date: day, is_settled: 1 })
    employees.log.note(me, staff_id, `解除了合同${contract_no}`)
  }
  const endOn = toContracts<{ day: string }>('end contracts', (me, one, { day }) => end(me, one, day))
  post(
    call('batchDimissionContract'),
    { staff_contract_id: ids, contract_dimission_date: mustDate('请选择日期') },
    (me, { staff_contract_id, contract_dimission_date: day }) => endOn(me, staff_contract_id, { day }),
  )
  const changeType = toContracts<{ contract_type: number }>('change contract types', (me, one, wanted) => {
    const { staff_contract_id, staff_id, contract_no, real_name } = one
    // Going from open-ended to a type with a term needs a last day from somewhere: the contract's
    // own, or what `contracts.formerTerm` still finds. Otherwise somebody has to fill it in by
    // hand.
    if (!isOpenEnded(wanted.contract_type) && !one.end_date && !contracts.formerTerm(one))
      refuse(`${real_name}的合同${contract_no}没有结束日期，请编辑该合同，填写类型和结束日期`)
    // Open-ended contracts have neither term nor last day, so both are cleared along with the
    // type. For other types this is `false`, which spreads to nothing, and only the type is passed
    // on.
    const endless = isOpenEnded(wanted.contract_type) && { contract_period: 0, end_date: '' }
    contracts.change(me, { staff_contract_id, ...wanted, ...endless })
    employees.log.note(me, staff_id, `调整了合同${contract_no}的类型`)
  })
  post(
    call('batchChangeContractType'),
    { staff_contract_id: ids, contract_type: orNum() },
    (me, { staff_contract_id, contract_type }) => {
      if (!contract_type) refuse('请选择合同类型')
      return changeType(me, staff_contract_id, { contract_type })
    },
  )

  get(call('createContract'), {}, terms)
  post(call('createContract'), { ...written, staff_id: orNum() }, (me, contract) => {
    if (!contract.staff_id) refuse('员工姓名不能为空')
    contracts.checkNumber(me, contract)
    contracts.add(me, contract)
    employees.log.note(me, contract.staff_id, `新增了合同${contract.contract_no}`)
  })
  const onPaper = (me: Member, id: number) => {
    // A contract with a `contract_create_type` is an electronic one and can't be edited. Both the
    // window and the saving go through here, and so can callers outside, to whom it is returned.
    const contract = store.one(me, id)
    return contract.contract_create_type ? refuse('电子合同不能修改') : contract
  }
  get(call('editContract'), { staff_contract_id: num }, (me, { staff_contract_id }) => ({
    info: onPaper(me, staff_contract_id),
    ...terms(me),
  }))
  post(call('editContract'), { ...written, staff_contract_id: num }, (me, contract) => {
    // Whose contract it is comes from the store, not from what was sent, so the note lands in the
    // right file.
    const { staff_id } = onPaper(me, contract.staff_contract_id)
    contracts.change(me, contract)
    employees.log.note(me, staff_id, `修改了合同${contract.contract_no}`)
  })

  // What personnel does with the records of all contracts.
  get(call('batchChangeContractType'), {}, (me) => options.dropDown(me, 'contract_type_list'))
  const remove = toContracts('delete contracts', (me, { staff_contract_id, staff_id, contract_no }) => {
    employees.log.note(me, staff_id, `删除了合同${contract_no}`)
    contracts.remove(me, [staff_contract_id])
  })
  post(call('batchDeleteContract'), { staff_contract_id: ids }, (me, { staff_contract_id }) =>
    remove(me, staff_contract_id, {}),
  )
  /** Those of a department that somebody may have to renew. */
  const ofDepartment = (me: Member, depart_id: number) =>
    store.all(me, { depart_id: [depart_id], is_present: PRESENT })
  get(call('changeWarningServer'), { depart_id: num }, (me, { depart_id }) => {
    // A name is shown only if all these contracts have the same one. If 7 minds them all, that is
    // 7; with 7 and 9, or no contracts, there is none to show.
    const minders = new Set(ofDepartment(me, depart_id).map((one) => one.server_user_id))
    return { info: minders.size === 1 ? { server_user_id: [...minders][0] } : null }
  })
  post(
    call('changeWarningServer'),
    { server_user_id: orNum(), depart_id: orNum(), contract_sign_id: orNum() },
    (me, { server_user_id, depart_id, contract_sign_id }) => {
      if (!contracts.minders(me.customer_id).some((one) => one.staff_id === server_user_id))
        refuse('请先选择负责人')
      // A `contract_sign_id` goes before the department: only the contracts with that number
      // change hands, whatever `depart_id` says.
      const found = contract_sign_id ? store.all(me, { contract_sign_id }) : ofDepartment(me, depart_id)
      if (!found.length) refuse(contract_sign_id ? '合同不存在或已被删除' : '该部门没有合同')
      for (const { staff_contract_id } of found) contracts.mind(me, staff_contract_id, server_user_id)
    },
  )
  post(
    call('processContract'),
    { staff_contract_id: num, is_renew: orNum(), is_delete: orNum() },
    (me, { staff_contract_id, is_renew, is_delete }) => {
      const contract = store.one(me, staff_contract_id)
      if (contract.contract_status !== ContractState.expired) refuse('合同尚未到期')
      if (!is_renew && !is_delete) refuse('请选择处理结果')
      // A void one is as if it had been ended once its term was over.
      const ended =
        is_delete && !contract.contract_dimission_date ? firstWithout(contract) || clock.today() : undefined
      // Either choice settles the contract, and renewing does no more than that here. Deleting
      // keeps the record, too, but gives it an end if it has none: a term up to 2026-03-31 is
      // ended as of 2026-04-01, and one without a last day as of today.
      contracts.change(me, {
        ...{ staff_contract_id, is_settled: 1 },
        ...(ended && { contract_dimission_date: ended }),
      })
      return say('处理成功')
    },
  )

  // Turns the title in a cell into its number in the dictionary. An empty cell becomes 0, and a
  // title that isn't there is refused.
  const titled = (title: '合同类型' | '合同期限') =>
    pipe(
      orText(),
      transform((given) =>
        given
          ? (dictionary(title).find((one) => one.title === given)?.id ?? refuse(`没有${title}“${given}”`))
          : 0,
      ),
    )
  type Told = Parameters<typeof contracts.add>[1] & { contract_no: string }
  /**
   * The one of which a typed row tells. Where somebody writes its number in only there, it is known by its first day, and
   * where that is put right, by its last one.
   */
  function knownBy(me: Member, { staff_id, contract_no, start_date, end_date }: Told) {
    // The order matters. The same first day and number is the surest match, then the same first
    // day where no number is stored yet, then the same number and last day. The last one needs a
    // day that isn't empty, or two open-ended contracts would match by having none.
    const his = store.all(me, { staff_id })
    const begun = his.filter((one) => one.start_date === start_date)
    return (
      begun.find((one) => one.contract_no === contract_no) ??
      begun.find((one) => !one.contract_no) ??
      his.find((one) => one.contract_no === contract_no && end_date && one.end_date === end_date)
    )
  }
  interface Line {
    row: number
    me: Member
    contract: Told
    /** The one from which the row was made: `contract` has only what was edited of it. */
    staff_contract_id?: number
  }
  // A line with `staff_contract_id` comes from an exported row and carries only what was edited.
  // Any other is a typed row, whose contract is looked up once more, because a line before it may
  // have added it.
  const takeIn = jobs.many('import contracts', ({ me, contract, staff_contract_id }: Line) => {
    const { staff_id, contract_dimission_date: ended, ...given } = contract
    if (staff_contract_id) {
      // An end that was emptied is taken back. One that wasn't edited is undefined here, not
      // empty, and stays.
      const goesOn = ended === '' && { contract_dimission_date: '' }
      contracts.change(me, { staff_contract_id, ...given, ...goesOn })
      // The contract is read again after the change, because `end` checks against its dates. If a
      // row moves the last day from June to December and ends the contract in October, the old
      // record would refuse that.
      if (ended) end(me, store.one(me, staff_contract_id), ended)
      return
    }
    const known = knownBy(me, contract)
    // A renewal can't be told from another first day of the same contract.
    if (!known && store.all(me, { contract_no: contract.contract_no }).length) refuse('合同编号已存在')
    // What ended before it begins was copied from the last contract.
    const isOver = ended && ended > (contract.start_date ?? '')
    // Nor can an end that is new be told from one that was taken back since.
    if (known && isOver && ended !== known.contract_dimission_date)
      refuse(`请重新导出签订记录，再填写${SHEET.contract_dimission_date}`)
    // The end isn't among `given`, so a typed row never changes that of a known contract, and an
    // empty cell doesn't take it back. For a new one it counts only if it lies after the first
    // day: 2026-03-31 on a renewal from 2026-04-01 is dropped.
    if (known) contracts.change(me, { staff_contract_id: known.staff_contract_id, ...given })
    else
      contracts.add(me, {
        ...{ staff_id, is_expiration_reminder: 1, ...given },
        ...(isOver && { contract_dimission_date: ended }),
      })
  })
  const sheets = sentSheets({ service })
  /** What an export says beside that, and nobody can change there. */
  const titles: string[] = Object.values(SHEET)
  // These columns are read only to notice that somebody has written in them, so that he can be
  // told it had no effect.
  const further = COLUMNS.flatMap(({ title }) => (titles.includes(title) ? [] : title))
  const ENDED = 'contract_dimission_date'
  const importCall = 'desktop/excel.Excel/batchSignedContractDimission'
  post(importCall, whatIsKnown, (me, known, [file]) => async (tell: Tell) => {
    const columns = {
      real_name: [SHEET.real_name, mustName('请填写姓名')],
      mobile: [SHEET.mobile, mobileNumber('请填写手机号')],
      contract_no: [SHEET.contract_no, must('请填写合同编号')],
      contract_type: [SHEET.contract_type, titled('合同类型')],
      contract_period: [SHEET.contract_period, titled('合同期限')],
      start_date: [SHEET.start_date, day(SHEET.start_date)],
      end_date: [SHEET.end_date, day(SHEET.end_date)],
      contract_signing_date: [SHEET.contract_signing_date, day(SHEET.contract_signing_date)],
      company: [SHEET.company, orText()],
      [ENDED]: [SHEET[ENDED], day(SHEET[ENDED]), 'may be missing'],
      made: MADE,
      ...Object.fromEntries(further.map((title) => [title, [title, orText(), 'may be missing'] as const])),
    } as const
    // Both start empty and are handed to `readSheet` to be filled: `others` is told as unread
    // below, and `missing` decides whether the end is among the fields. They can be used only
    // after the reading.
    const [others, missing]: [string[], string[]] = [[], []]
    const sheet = await readSheet(file, columns, others, missing)
    // Where that column is left out, nobody has taken an end back.
    const fields = TOLD.filter((name) => name !== ENDED || !missing.includes(SHEET[name]))
    type Cells = (typeof sheet.rows)[number]
    /** Who adds a renewal may copy the row of the last contract, or write over it: its own has kept its number or first day. */
    const own = new Map<string, Cells>()
    // From 0 to 2: how much of the exported number and first day a row still has. A typed row
    // without `made` gets 0.
    const kept = ({ made, contract_no, start_date }: Cells) =>
      Number(contract_no === made?.contract_no) + Number(start_date === made?.start_date)
    for (const one of sheet.rows) {
      const id = one.made?.[SYSTEM_NUMBER]
      const other = id && own.get(id)
      // For each exported contract the row that kept the most is its own; of equal ones the first
      // stays. A row that kept neither never becomes one, even if it is alone, and is treated as
      // typed.
      if (id && kept(one) > (other ? kept(other) : 0)) own.set(id, one)
    }
    const isEdited = (title: string) =>
      [...own.values()].some(({ made, ...cells }) => {
        // An emptied cell doesn't count as edited, only another text than the exported one does.
        const [text] = Object.values(only(cells, [title]))
        return text && text !== made![title]
      })
    tellUnread([...others, ...further.filter(isEdited)], known)

    const nameIn = (one: { real_name: string; mobile: string }) => `${one.real_name} ${one.mobile}`
    /** Who works here comes first: somebody who has left may have had the same number. */
    const everybody = new Map<string, number[]>()
    for await (const some of pagesOf((page) => employees.files.list(me, page)))
      for (const one of some) {
        const others = everybody.get(nameIn(one)) ?? []
        const hasLeft = one.employee_status === LEFT
        // Those who work here go to the front and those who have left to the back: 12, who has
        // left, and 30, who hasn't, give [30, 12]. The choice of `those[0]` below relies on it.
        everybody.set(nameIn(one), hasLeft ? [...others, one.staff_id] : [one.staff_id, ...others])
      }
    const companies = options.contractCompanies.all(me)
    const sent = { by: me.staff_id, about: 'contracts', file: file!.name }
    // What the same person has sent before in a file of this name. It is fetched before the rows
    // are read, while this sending is kept at the very end.
    const earlier = sheets.earlier(sent)
    const rows: FilledRow[] = []
    const added = new Map<string, string>()
    // Nothing is written in this pass. It only collects lines for `takeIn`, so each row is
    // compared with the contracts as they were before the import.
    const taken = await readAll(sheet, (cells): Line[] => {
      const { row, made = {}, real_name, mobile, company } = cells
      const id = made[SYSTEM_NUMBER] ?? ''
      // Only the contract's own row is tied to it; a copy with the same system number isn't. It is
      // undefined as well when the contract has been deleted since.
      const its = own.get(id) === cells ? store.find(me, Number(id)) : undefined
      const told = only(cells, fields) as Omit<Told, 'staff_id'>
      // He may have another mobile number since.
      const isHis = its && made.real_name === real_name && made.mobile === mobile
      const those =
        (isHis ? [its.staff_id] : everybody.get(nameIn(cells))) ?? refuse('花名册中没有该姓名和手机号的员工')
      // Where several share name and mobile number, the owner of the exported contract comes
      // first, then whoever has a contract that the row fits, then the first of the list.
      const staff_id =
        those.find((one) => one === its?.staff_id) ??
        those.find((one) => knownBy(me, { ...told, staff_id: one })) ??
        those[0]!
      const signed = meantBy(companies, 'company_name', company)
      // As long as the company's name is as exported, the exported id is kept and the name isn't
      // looked up. A company that has since been renamed therefore doesn't stop a row in which
      // nobody touched it.
      const isSame = company === made[SHEET.company]
      if (company && !signed && !isSame) refuse(`没有合同公司“${company}”`)
      const customer_contract_company_id = isSame
        ? Number(made.customer_contract_company_id)
        : (signed?.customer_contract_company_id ?? 0)
      const contract = { ...told, staff_id, customer_contract_company_id }
      // A new or typed row, or one that now names somebody else. The rows before it aren't in the
      // store yet, so `added` remembers which employee and first day a number went to, such as "12
      // 2026-04-01". The same number for another pair is refused unless the store already knows
      // that contract.
      if (its?.staff_id !== staff_id) {
        const which = `${staff_id} ${told.start_date}`
        const other = added.get(told.contract_no) ?? which
        if (!knownBy(me, contract) && other !== which) refuse('合同编号已存在')
        added.set(told.contract_no, which)
        return [{ row, me, contract }]
      }

      const { staff_contract_id, contract_no } = its
      // What was exported is text, so the values are made text, too, before they are compared with
      // it.
      const written = Object.fromEntries(
        Object.entries(contract).map(([name, value]) => [name, String(value)]),
      )
      // `staff_id` holds the id of the contract here, not of the employee.
      const filled = { staff_id: staff_contract_id, made, written }
      rows.push(filled)
      // What an earlier sending of this file put in is laid over the export, so it doesn't look
      // like a change by somebody else when the file is sent again.
      const before = { ...made, ...earlier(filled) }
      // Edited is what differs both from the export and from the store. With 2026-03-31 exported
      // and 2026-06-30 in the sheet, the row counts if the store still has March. If the store has
      // June already there is nothing to do, and if it has May the check below refuses the row.
      const edited = changedIn(only(contract, changedIn(contract, before)), its)
      if (changedIn(only(its, edited), before).length)
        refuse(`${real_name}的合同${contract_no}在导出后已有修改，请重新导出后再修改`)
      // Only the edited fields go on, so that the rest of an old export doesn't overwrite newer
      // values. A row without edits makes no line.
      return edited.length
        ? [{ row, me, staff_contract_id, contract: { ...only(contract, edited), staff_id } as Told }]
        : []
    })
    await takeIn(taken.flat(), tell, refuseRows)
    // Comes after `takeIn`, so a sending that fails there isn't remembered as one whose values
    // were put in.
    sheets.keep(sent, rows)
  })

  return { onPaper }
}
