import { array, nullish, object, parse, string } from 'valibot'
import { type Member, refuse, type UploadedFile } from '../../frame.ts'
import { choiceTitle } from '../../ground/dictionaries.ts'
import { changedIn } from '../../ground/fields.ts'
import { records } from '../../ground/records.ts'
import type { House } from '../../house.ts'
import { num, orDate, orMade, orNum, orText } from '../../input.ts'
import { LEFT, type Staff } from '../../people/directory.ts'
import { roleMay } from '../../people/rights.ts'
import { addDays } from '../../ground/days.ts'
import type { Employees } from '../employees/employees.ts'
import {
  ContractState,
  contractStateOn,
  type Dates,
  endByTerm,
  firstWithout,
  isOpenEnded,
  lastDay,
  periodOf,
  presentOf,
} from './contract-days.ts'

type Reader = Pick<Member, 'staff_id' | 'customer_id'>

/** Those whose ends somebody has to mind. */
export const PRESENT = [1, 2]
const ON_AGAIN = { contract_dimission_date: '', is_last_day: 0, contract_status: ContractState.running }

/** Who minds a contract hears so many days ahead that it ends. */
const TOLD_BEFORE = 30

/** What a sheet of contracts calls what it says of them. */
export const SHEET = {
  real_name: '姓名',
  mobile: '手机号',
  contract_no: '合同编号',
  contract_type: '合同类型',
  contract_period: '合同期限',
  start_date: '合同开始日期',
  end_date: '合同结束日期',
  contract_signing_date: '合同签订日期',
  company: '合同签约公司',
  contract_dimission_date: '合同解除日期',
} as const

/** What is written down of a contract. */
export const written = {
  contract_no: orText(),
  contract_type: orNum(),
  contract_period: orNum(),
  contract_status: orNum(),
  start_date: orDate,
  end_date: orDate,
  customer_contract_company_id: orNum(),
  contract_signing_date: orDate,
  is_expiration_reminder: orNum(),
  contract_remarks: orText(),
}
/** What both sides have agreed on, of one that was signed online. */
const AGREED = [
  'contract_no',
  'contract_type',
  'contract_period',
  'start_date',
  'end_date',
  'customer_contract_company_id',
  'contract_signing_date',
] as const
/** What a sheet can change. */
export const TOLD = [...AGREED, 'contract_dimission_date'] as const

/**
 * What employees have signed with the companies of their employer, one record for each contract: not yet in force, in
 * force, expired (dealt with or not) or ended before its time. It follows the calendar by itself, and the employee's
 * own record always knows his present one.
 *
 *     const { staff_contract_id } = contracts.add(me, { staff_id, contract_no: 'HT2026001', contract_type: 101, … })
 *     contracts.change(me, { staff_contract_id, contract_dimission_date: '2026-06-30' })
 *     contracts.store.list(me, { contract_status: ContractState.expired, is_processed: 0, page: 1, page_size: 10 })
 */
export function openContracts(house: House, employees: Employees) {
  const { service, people, options, jobs, files, todos, departures } = house
  const { clock } = service

  const store = records(house, 'contracts', {
    id: 'staff_contract_id',
    fields: {
      staff_id: num,
      ...written,
      /** Where its files lie. */
      contract_annex: nullish(array(string()), []),
      /** 0 on paper, 1 signed online. */
      contract_create_type: orNum(),
      /** The day on which it was ended before its time. */
      contract_dimission_date: orDate,
      /** 1 for one that was void after its term, where that day is the last of it; today it is the one after. */
      is_last_day: orNum(),
      /** 1 for one without an end that doesn't hold yet, though its first day has come. */
      is_held: orNum(),
      /** Until when it was to hold, before it was made one without an end. */
      former_term: nullish(object({ end_date: orDate, contract_period: orNum() })),
      /** 1 once somebody has dealt with its end. */
      is_settled: orNum(),
      /** 0 while somebody has to, or will have to. */
      is_processed: orNum(),
      /** Which one it is among those of the employee, from 1. */
      num: orNum(),
      /** 1 for the one by which it is told whether the employee has a contract, 2 for the newest beside it. */
      is_present: orNum(),
      /** Who entered or sent it, and who is to mind its end. */
      admin_user_id: orNum(),
      server_user_id: orNum(),
      /** Who did so until he couldn't any more, the first one first. */
      minded_before: nullish(array(num), []),
      /** Of those signed online: how they were signed, and what they were made from. */
      contract_sign_id: orNum(),
      template_id: orText(),
      template_name: orText(),
    },
    by: [
      'staff_id',
      'contract_no',
      'contract_type',
      'contract_status',
      'start_date',
      'end_date',
      'customer_contract_company_id',
      'contract_signing_date',
      'is_expiration_reminder',
      'contract_create_type',
      'is_processed',
      'num',
      'is_present',
      'admin_user_id',
      'server_user_id',
      'contract_sign_id',
      'template_id',
    ],
    order: 'start_date DESC',
    employees: true,
    check({ contract_type, start_date, end_date }) {
      if (!contract_type) refuse('请选择合同类型')
      if (end_date && start_date >= end_date) refuse('合同开始时间要小于合同结束时间')
    },
    show(contract) {
      const { contract_type, contract_period, contract_status, admin_user_id, server_user_id } = contract
      const [paper] = contract.contract_create_type ? contract.contract_annex! : []
      const address = paper ? `${service.origin}/storage/${paper}` : ''
      const titled = (title: '合同类型' | '合同期限' | '合同状态', dictionary_id: number) =>
        dictionary_id ? { dictionary_id, title: choiceTitle(title, dictionary_id) } : null
      return {
        contractType: titled('合同类型', contract_type),
        contractPeriod: titled('合同期限', contract_period),
        contractStatus: titled('合同状态', contract_status),
        admin_name: people.staff(admin_user_id)?.real_name ?? '',
        server_name: people.staff(server_user_id)?.real_name ?? '',
        /** The signed document of those signed online. */
        viewpdf_url: address,
        download_url: address,
      }
    },
  })
  employees.keeps(store)
  type Contract = ReturnType<typeof store.one>
  type Whole = Parameters<typeof store.add>[1]
  type New = Partial<Whole> & { staff_id: number }

  /** With the company that signed it. */
  function named(me: Reader) {
    const companies = new Map(
      options.contractCompanies.all(me).map((one) => [one.customer_contract_company_id, one.company_name]),
    )
    return (contract: Contract) => {
      const { customer_contract_company_id: id } = contract
      return {
        ...contract,
        customerContractCompany: { customer_contract_company_id: id, company_name: companies.get(id) ?? '' },
      }
    }
  }

  /** Its first day, and the first one without it, change how it stands; before that somebody is told of its end. */
  const turning = jobs.later('contracts', ({ me }: { me: Reader; day: string }) => settle(me))
  function watch({ customer_id, staff_id }: Reader, contract: Dates) {
    const last = lastDay(contract)
    for (const day of [contract.start_date, last && addDays(last, -TOLD_BEFORE), firstWithout(contract)])
      if (day > clock.today()) turning.at(day, { me: { staff_id, customer_id }, day })
  }

  const todoOf = ({ staff_contract_id }: { staff_contract_id: number }) => `contract ${staff_contract_id}`
  /** One that ends without another after it stands among the to-dos of who minds it, until it is dealt with. */
  function remind({ customer_id }: Reader, contract: Contract) {
    const { staff_id, real_name, end_date, is_present, is_processed, is_expiration_reminder } = contract
    const isOpen = is_present && !is_processed && !contract.contract_dimission_date
    const isDue = isOpen && end_date && addDays(end_date, -TOLD_BEFORE) <= clock.today()
    const able = isDue && is_expiration_reminder && people.may(staff_id) ? minders(customer_id) : []
    const minder = able.find((one) => one.staff_id === contract.server_user_id) ?? able[0]
    todos.end(customer_id, todoOf(contract), minder?.staff_id)
    if (minder)
      todos.give(minder, todoOf(contract), {
        content: `${real_name}的合同${end_date}到期，请续签或处理`,
        date: `${end_date} 09:00:00`,
        contract_staff_id: staff_id,
      })
  }
  employees.comes(({ customer_id }, staff_id) => settle({ customer_id, staff_id }))
  /** Who may open contracts, and has the client to hear of them. */
  const canMind = ({ role, staff_status, opened }: Staff) =>
    roleMay(role, 'contract_manage') && staff_status !== LEFT && opened > 0
  const minders = (customer_id: number) => people.minders(customer_id).filter(canMind)
  /** Somebody else minds those that he did, until he can again; unless a third one was chosen since. */
  people.changes((staff, before) => {
    const { staff_id: him, staff_status, role } = staff
    const isBack = canMind(staff)
    // Who has left may hand on his rights only then.
    const isLate = staff_status === LEFT && role !== before.role
    if (isBack === canMind(before) && !isLate) return
    const server_user_id = isBack ? him : departures.minderAfter(staff)?.staff_id
    if (!server_user_id) return
    for (const [staff_contract_id, those] of mindedBefore(staff)) {
      const minded_before = isBack ? those.slice(0, those.indexOf(him)) : those
      if (isBack || those.at(-1) === him)
        store.change(staff, { staff_contract_id, server_user_id, minded_before })
    }
    const his = isBack ? [] : store.all(staff, { server_user_id: him, is_present: PRESENT })
    for (const { staff_contract_id, minded_before: those } of his)
      store.change(staff, { staff_contract_id, server_user_id, minded_before: [...those!, him] })
    remindAll(staff)
  })
  // Who begins anew begins without them.
  people.returns((staff) => {
    for (const [staff_contract_id, those] of mindedBefore(staff))
      store.change(staff, { staff_contract_id, minded_before: those.filter((id) => id !== staff.staff_id) })
  })
  const mindedBefore = ({ customer_id, staff_id }: Staff) =>
    service.db
      .prepare<[number, number], [id: number, minders: string]>(
        `SELECT id, data -> 'minded_before' FROM contracts
         WHERE customer_id = ? AND ? IN (SELECT value FROM json_each(data, '$.minded_before'))`,
      )
      .raw()
      .all(customer_id, staff_id)
      .map(([id, those]) => [id, JSON.parse(those) as number[]] as const)
  function remindAll(me: Reader) {
    const due = { to: addDays(clock.today(), TOLD_BEFORE) }
    for (const one of store.all(me, { is_present: PRESENT, is_processed: 0, end_date: due })) remind(me, one)
  }
  function mind(me: Reader, staff_contract_id: number, server_user_id: number) {
    store.change(me, { staff_contract_id, server_user_id, minded_before: [] })
    remind(me, store.one(me, staff_contract_id))
  }

  /** Brings the contracts of an employee, and his own record, up to the day. Nobody renews those of who leaves. */
  function settle({ customer_id, staff_id }: Reader, isGone = people.staff(staff_id)?.staff_status === LEFT) {
    const me = { customer_id, staff_id }
    const all = store.all(me, { staff_id }).toReversed()
    const { present, beside } = presentOf(all, clock.today())
    for (const [at, contract] of all.entries()) {
      const is_present = contract === present ? 1 : contract === beside ? 2 : 0
      const now = { num: at + 1, is_present, ...standingOf(contract, is_present > 0 && !isGone) }
      if (changedIn(now, contract).length)
        store.change(me, { staff_contract_id: contract.staff_contract_id, ...now })
      remind(me, { ...contract, ...now })
    }
    writeInFile(me, all, present)
  }
  /** How it stands today, and whether somebody still has to deal with its end. */
  function standingOf(contract: Contract, isToRenew: boolean) {
    const contract_status = contractStateOn(contract, clock.today())
    // Nobody can have dealt with an end that is still to come.
    const goesOn = contract_status !== ContractState.expired && !contract.contract_dimission_date
    const is_settled = goesOn ? 0 : contract.is_settled
    return { contract_status, is_settled, is_processed: Number(!isToRenew || is_settled > 0) }
  }
  /** His record names the present one; while that is still to begin, the one before it. */
  function writeInFile(me: Reader, all: readonly Contract[], present: Contract | undefined) {
    const hasBegun = ({ start_date }: Contract) => start_date <= clock.today()
    const shown = present && hasBegun(present) ? present : (all.findLast(hasBegun) ?? all[0])
    const his = {
      contract_no: shown?.contract_no ?? '',
      contract_type: shown?.contract_type ?? 0,
      contract_period: shown?.contract_period ?? 0,
      contract_company_id: shown?.customer_contract_company_id ?? 0,
      contract_start_time: shown?.start_date ?? '',
      contract_end_time: shown ? lastDay(shown) : '',
      contract_signing_date: shown?.contract_signing_date ?? '',
    }
    // Who was deleted has no record any more.
    const employee = employees.find(me, me.staff_id)
    if (employee && changedIn(his, employee).length) employees.writeDown(me, me.staff_id, his)
  }
  function settled(me: Reader, { staff_id, ...contract }: Contract) {
    watch({ customer_id: me.customer_id, staff_id }, contract)
    settle({ customer_id: me.customer_id, staff_id })
  }

  const isHeld = ({ contract_status, start_date = '' }: Partial<Dates>) =>
    Number(contract_status === ContractState.notBegun && start_date <= clock.today())

  /** What is written down late of who has left ended with him, also if he is back. */
  function endOfLeaver({ staff_id, start_date = '', end_date }: New) {
    const staff = people.staff(staff_id)
    if (!staff) return {}
    const stays = departures.formerStays(staff).map(({ until }) => until)
    const left =
      staff.staff_status === LEFT
        ? departures.dayOf(staff)
        : stays.toSorted().find((until) => start_date && start_date < until)
    return left && (!end_date || end_date > left) ? { contract_dimission_date: left } : {}
  }
  function add(me: Reader, contract: New) {
    // Whoever minds the end of the last one does so again.
    const [last] = store.all(me, { staff_id: contract.staff_id, is_present: 1 })
    const minder = minders(me.customer_id).find((one) => one.staff_id === last?.server_user_id)
    const by = {
      ...{ admin_user_id: me.staff_id, server_user_id: minder?.staff_id ?? me.staff_id },
      minded_before: minder && last!.minded_before,
    }
    const known = { ...contract, end_date: contract.end_date || endByTerm(contract) }
    const whole = { ...by, ...endOfLeaver(known), ...known, is_held: isHeld(known) }
    const added = store.add(me, whole as Whole)
    settled(me, store.one(me, added.staff_contract_id))
    return added
  }
  /** People look for a contract by its number. */
  function checkNumber(me: Reader, { contract_no, staff_id }: Pick<Contract, 'contract_no' | 'staff_id'>) {
    const same = contract_no ? store.all(me, { contract_no: contract_no.trim() }) : []
    if (same.some((one) => one.staff_id !== staff_id)) refuse('合同编号已存在')
  }
  type Changes = Parameters<typeof store.change>[1]
  function checkAgreed(contract: Contract, changes: Changes) {
    const isChanged = AGREED.some((name) => (changes[name] ?? contract[name]) !== contract[name])
    if (contract.contract_create_type && isChanged)
      refuse(`${contract.real_name}的电子合同${contract.contract_no}已由双方签署，只能修改备注、附件和提醒`)
  }
  /** Whoever says of one that was ended that it holds takes its end back, unless it would be over by now anyway. */
  const isResumed = (before: Contract, { contract_status: told, ...changes }: Changes) =>
    before.contract_status === ContractState.expired &&
    Boolean(told && told !== ContractState.expired) &&
    contractStateOn({ ...before, ...changes, ...ON_AGAIN }, clock.today()) !== ContractState.expired
  function change(me: Reader, changes: Changes) {
    const before = store.one(me, changes.staff_contract_id)
    checkAgreed(before, changes)
    const { contract_no = before.contract_no } = changes
    // Two that already have the same one can still be changed otherwise.
    if (contract_no !== before.contract_no) checkNumber(me, { ...before, contract_no })
    const resumed = changes.contract_dimission_date === '' || isResumed(before, changes)
    const after = { ...before, ...changes }
    const { end_date, contract_period } = before
    const isEndless = end_date && !after.end_date && isOpenEnded(after.contract_type)
    // Whoever had made it endless by mistake finds its term again.
    const isBack = !isOpenEnded(after.contract_type) && !after.end_date && !after.contract_period
    store.change(me, {
      ...(before.contract_dimission_date && resumed && ON_AGAIN),
      ...changes,
      end_date: after.end_date || endByTerm(after),
      ...(isBack && isOpenEnded(before.contract_type) && formerTerm(after)),
      ...(isEndless && { former_term: { end_date, contract_period } }),
      ...(changes.contract_status && { is_held: isHeld({ ...before, ...changes }) }),
    })
    settled(me, store.one(me, changes.staff_contract_id))
  }

  function remove(me: Reader, staff_contract_id: number[]) {
    const gone = store.all(me).filter((one) => staff_contract_id.includes(one.staff_contract_id))
    store.remove(me, { staff_contract_id })
    for (const { staff_id, ...contract } of gone) {
      todos.end(me.customer_id, todoOf(contract))
      settle({ customer_id: me.customer_id, staff_id })
    }
  }

  /** Until when one without an end was to hold before, unless it begins later by now. */
  const formerTerm = ({ former_term: term, start_date }: Contract) =>
    term && term.end_date > start_date ? term : undefined

  const whole = object(store.fields)
  service.steps('contracts', [
    () => {
      for (const { customer_id } of people.companies())
        for (const known of employees.files.all({ customer_id, staff_id: 0 })) {
          const { staff_id, contract_no, contract_type, contract_period, contract_signing_date } = known
          const { contract_start_time: start_date, contract_end_time: end_date } = known
          const { customer_contract_company_id } = known
          if (!contract_no || !customer_contract_company_id) continue
          const contract = {
            ...{ staff_id, contract_no, contract_type, contract_period, start_date, end_date },
            ...{ contract_signing_date, customer_contract_company_id, contract_status: 0 },
            ...{ contract_dimission_date: '', num: 1, is_present: 1, is_expiration_reminder: 1 },
          }
          const contract_status = contractStateOn(contract, clock.today())
          store.add({ customer_id, staff_id }, parse(whole, { ...contract, contract_status }))
          watch({ customer_id, staff_id }, contract)
        }
    },
    () => {
      for (const { customer_id } of people.companies()) {
        const signed = store.all({ customer_id, staff_id: 0 }).map(({ staff_id }) => staff_id)
        for (const staff_id of new Set(signed)) settle({ customer_id, staff_id })
      }
    },
    // Nobody was told of their ends.
    () => {
      for (const { customer_id } of people.companies())
        for (const contract of store.all({ customer_id, staff_id: 0 }, { is_present: 1 })) {
          watch({ customer_id, staff_id: contract.staff_id }, contract)
          remind({ customer_id, staff_id: 0 }, contract)
        }
    },
    // What somebody had dealt with stood among what follows from the days. Those signed online had no term.
    () => {
      for (const { customer_id } of people.companies()) {
        const me = { customer_id, staff_id: 0 }
        const all = store.all(me)
        for (const { staff_contract_id, ...one } of all) {
          const is_settled = one.is_present && one.is_processed
          const contract_period = one.contract_create_type ? periodOf(one) : one.contract_period
          if (is_settled || contract_period !== one.contract_period)
            store.change(me, { staff_contract_id, is_settled, contract_period })
        }
        for (const staff_id of new Set(all.map((one) => one.staff_id))) settle({ customer_id, staff_id })
      }
    },
    // One that was ended held on for that very day, and hid what was signed from then on.
    () => {
      for (const { customer_id } of people.companies()) {
        const ended = store.all({ customer_id, staff_id: 0 }).filter((one) => one.contract_dimission_date)
        for (const contract of ended) settled({ customer_id, staff_id: 0 }, contract)
      }
    },
    // Of those that were void after their term, its last day was written down. Who ended one on that day stands in the log.
    `UPDATE contracts SET data = json_set(data, '$.is_last_day', 1)
     WHERE end_date <> '' AND data ->> 'contract_dimission_date' = end_date AND date(update_time) > end_date
       AND NOT EXISTS (
         SELECT 1 FROM file_log l WHERE l.customer_id = contracts.customer_id AND l.staff_id = contracts.staff_id
           AND l.data ->> 'content' LIKE '%解除了合同' || contracts.contract_no)`,
    // Those entered without their last day never ended.
    () => {
      for (const { customer_id } of people.companies())
        for (const one of store.all({ customer_id, staff_id: 0 })) {
          const end_date = one.end_date || endByTerm(one)
          if (end_date === one.end_date) continue
          store.change({ customer_id, staff_id: 0 }, { staff_contract_id: one.staff_contract_id, end_date })
          settled({ customer_id, staff_id: 0 }, { ...one, end_date })
        }
    },
    // Who had cancelled his account was told alone.
    () => people.companies().forEach(({ customer_id }) => remindAll({ customer_id, staff_id: 0 })),
  ])

  const { get, post } = service.for('staff_roster')
  get('desktop/hr.StaffContract/add', {}, (me) =>
    options.dropDown(
      me,
      'contract_company_list',
      'contract_type_list',
      'contract_period_list',
      'contract_status_list',
      'dictionary_list',
    ),
  )
  const kept = (me: Member, sent: UploadedFile[]) =>
    sent.map((file) => files.keep('contracts', file, me.staff_account_id).path)
  const form = { ...written, contract_annex: orMade }
  /** A file is to say more of a contract than is known of some old ones. */
  function checkWhole(contract: Pick<Whole, keyof typeof written>) {
    const { contract_no, contract_type, start_date, end_date, customer_contract_company_id } = contract
    if (!contract_no) refuse('请输入合同编号')
    if (!start_date || (!end_date && !isOpenEnded(contract_type))) refuse('请选择日期')
    if (!customer_contract_company_id) refuse('请选择合同签约公司')
  }
  /** Of who has just begun, the rest may come later: `type` is 1 then. */
  post('desktop/hr.StaffContract/add', { ...form, staff_id: num, type: orNum() }, (me, given, sent) => {
    const { type, ...contract } = given
    if (type !== 1) checkWhole(contract)
    checkNumber(me, contract)
    employees.log.note(me, contract.staff_id, `新增了合同${contract.contract_no}`)
    return add(me, { ...contract, contract_annex: kept(me, sent) })
  })
  post(
    'desktop/hr.StaffContract/edit',
    { ...form, staff_contract_id: num },
    (me, { contract_annex: named, ...contract }, sent) => {
      checkWhole(contract)
      const { contract_annex, contract_create_type, staff_id } = store.one(me, contract.staff_contract_id)
      // What both sides have signed online stays with it.
      const isSigned = (at: number) => contract_create_type === 1 && at === 0
      const files = contract_annex!.filter((path, at) => isSigned(at) || named.split(',').includes(path))
      change(me, { ...contract, contract_annex: [...files, ...kept(me, sent)] })
      employees.log.note(me, staff_id, `修改了合同${contract.contract_no}`)
    },
  )

  return {
    store,
    checkNumber,
    add,
    change,
    remove,
    settle,
    mind,
    minders,
    formerTerm,
    /** Those of an employee, the newest first, as his file shows them. */
    of: (me: Reader, staff_id: number) => store.all(me, { staff_id }).map(named(me)),
    named,
  }
}
export type Contracts = ReturnType<typeof openContracts>
