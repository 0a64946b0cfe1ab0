import { randomBytes } from 'node:crypto'
import { type InferOutput, object, type ObjectSchema, parse } from 'valibot'
import { ApprovalStatus } from '../../approval/codes.ts'
import { Refusal, refuse } from '../../frame.ts'
import { changedIn, only } from '../../ground/fields.ts'
import { records } from '../../ground/records.ts'
import type { House } from '../../house.ts'
import { PROBATION, type Staff } from '../../people/directory.ts'
import type { Background } from '../file/background.ts'
import type { ToldLine } from '../registration/answers.ts'
import { openBrought } from './brought.ts'
import { candidateFields, type entryFields, offerFields, RegistrationState } from './candidate-fields.ts'
import type { Documents } from '../file/documents.ts'
import type { Salaries } from '../pay/salaries.ts'
import { probationUntil, toldByCard } from '../employees/consequences.ts'
import { type EmployeeChanges, type Employees, isFilled } from '../employees/employees.ts'
import { refuseFaults } from '../employees/faults.ts'
import { asRegistered, IdDocument } from '../employees/id-documents.ts'
import { toldBy } from '../employees/resident-id.ts'
import { answersWith } from '../registration/custom-fields.ts'
import { fileOf, HIS, isSigned, own, placeOf, withNames, words } from './told.ts'

type Reader = Parameters<Employees['one']>[0]
type Offer = InferOutput<ObjectSchema<typeof offerFields, undefined>>
/** What is settled when somebody begins: his place, his pay, and the days that count. */
export type Induction = Partial<InferOutput<ObjectSchema<typeof entryFields, undefined>>>

const blank = parse(object(candidateFields), { real_name: '-', mobile: '0' })

/**
 * People who are to come: each is pending until he becomes an employee or is given up, and registers meanwhile.
 *
 *     const { staff_employee_id: id } = candidates.add(me, { real_name, mobile, expect_entry_date, depart_id })
 *     candidates.begin(me, id, { entry_time: '2026-03-20' }) // an employee from that day on
 */
export function openCandidates(
  house: House,
  {
    employees,
    background,
    documents,
    salaries,
  }: { employees: Employees; background: Background; documents: Documents; salaries: Salaries },
) {
  const { service, people, jobs, approvals, notices } = house
  const { clock } = service
  const store = records(house, 'candidates', {
    id: 'staff_employee_id',
    fields: candidateFields,
    by: [
      'state',
      'mobile',
      'hired',
      'secret',
      'staff_approval_id',
      'post_id',
      'employee_type',
      'register_status',
      'expect_entry_date',
    ],
    search: ['real_name', 'mobile'],
    show: ({ id_card_type, id_card, sex }) => ({
      // Who works here already brings along what his file has.
      id_card_type: asRegistered(id_card_type),
      sex: (id_card_type === IdDocument.resident && toldBy(id_card)?.sex) || sex,
    }),
  })
  const brought = openBrought(house, background)
  type Candidate = ReturnType<typeof store.one>
  service.steps('registrations', [
    // Who has a file and hasn't registered is shown what stands there, no longer a copy that nobody has touched.
    `DELETE FROM candidate_background AS line WHERE update_time = create_time AND EXISTS (
       SELECT 1 FROM candidates one WHERE id = line.staff_employee_id AND register_status < ${RegistrationState.filledIn}
         AND (hired > 0 OR data ->> 'worked_as' > 0)
         AND unixepoch(line.create_time) - unixepoch(one.create_time) < 5)`,
    keepWordsOfReturners,
  ])
  employees.keeps({
    clear(me, { staff_id: hired }) {
      for (const { staff_employee_id } of store.all(me, { hired })) brought.clear(me, { staff_employee_id })
      store.clear(me, { hired })
    },
  })

  /** Of somebody who comes back, personnel may have written down what his file doesn't know yet. */
  function keepWordsOfReturners() {
    const set = service.db.prepare(
      "UPDATE candidates SET data = json_set(data, '$.wrote', json(?)) WHERE id = ?",
    )
    for (const { customer_id } of people.companies()) {
      const me = { customer_id, staff_id: 0 }
      for (const one of store.all(me, { hired: 0 })) {
        const file = one.worked_as && !one.wrote && !isSigned(one) && employees.find(me, one.worked_as)
        if (!file) continue
        const before = words(Object.assign(file, { id_card_type: asRegistered(file.id_card_type) }))
        const told = Object.entries(words(one)).filter(([, value]) => isFilled(value))
        set.run(JSON.stringify(changedIn(Object.fromEntries(told), before)), one.staff_employee_id)
      }
    }
  }

  // Otherwise he would come as a second person, with a number that isn't his any more.
  people.numberChanges(({ mobile, real_name }, before) => {
    for (const { customer_id } of people.companies()) {
      const me = { customer_id, staff_id: 0 }
      for (const one of store.all(me, { mobile: before, state: 'pending' }))
        if (one.real_name === real_name)
          store.change(me, { staff_employee_id: one.staff_employee_id, mobile })
    }
  })

  const approvalOf = ({ staff_approval_id }: Candidate) => approvals.store.get(staff_approval_id)
  /** Nothing about him changes while others decide whether he comes. */
  const isLocked = (one: Candidate) => approvalOf(one)?.approval_status === ApprovalStatus.running

  function open(me: Reader, id: number): Candidate {
    const one = store.one(me, id)
    if (one.state === 'hired') refuse(`${one.real_name}已入职`)
    if (one.state === 'given up') refuse(`${one.real_name}已放弃入职，请先移到待入职`)
    if (isLocked(one)) refuse(`${one.real_name}的入职审批正在进行中`)
    return one
  }

  /** Refuses who can't come: who works here already, is waited for already, or is on the blacklist. */
  function check(me: Reader, one: Offer & { id_card?: string; worked_as?: number }, id = 0) {
    const { mobile } = one
    employees.checkNew(me, one, one.worked_as)
    if (store.all(me, { mobile, state: 'pending' }).some((other) => other.staff_employee_id !== id))
      refuse('该手机号的员工已在待入职列表中')
  }

  /** Why he can't be waited for, if anything speaks against it. */
  function objection(me: Reader, one: Parameters<typeof check>[1], id?: number) {
    try {
      check(me, one, id)
    } catch (error) {
      if (error instanceof Refusal) return error.msg
      throw error
    }
  }

  /** Refuses a number with which he couldn't begin. */
  function checkMobile(me: Reader, id: number, mobile: string) {
    const one = store.one(me, id)
    if (one.state !== 'hired' && mobile !== one.mobile) check(me, { ...one, mobile }, id)
  }

  function add(me: Reader, offer: Partial<Candidate> & Pick<Offer, 'real_name' | 'mobile'>) {
    const { worked_as } = offer
    const before = worked_as ? employees.one(me, worked_as) : {}
    refuseFaults(offer, clock.today(), before)
    const wrote = worked_as ? changedIn(words(offer), words(before)) : []
    const one = { ...blank, ...offer, wrote, secret: randomBytes(18).toString('base64url') }
    check(me, one)
    return store.add(me, one).staff_employee_id
  }

  function change(me: Reader, id: number, changes: Partial<Candidate>) {
    const one = open(me, id)
    check(me, { ...one, ...changes }, id)
    amend(me, one, changes)
  }
  /** What personnel writes down of him. The day for which he is expected is also the one that was planned. */
  function amend(me: Reader, one: Candidate, changes: Partial<Candidate>) {
    const { staff_employee_id, expect_entry_date: before } = one
    correct(me, staff_employee_id, changes)
    const { expect_entry_date: entry_time = before } = changes
    if (one.is_auto && entry_time && entry_time !== before)
      begin(me, staff_employee_id, movedTo(entry_time, one))
  }

  /** Personnel writes down something else than stands there. */
  function correct(me: Reader, id: number, given: Partial<Candidate>) {
    const one = store.one(me, id)
    const before = asNow(me, one)
    const changes = { ...given, ...toldByCard({ ...before, ...given }, before) }
    refuseFaults(changes, clock.today(), before)
    const wrote = changedIn(words(changes), words(before))
    store.change(me, { ...changes, wrote: withNames(one, wrote), staff_employee_id: id })
  }

  /** He has registered himself, and changed what `wrote` names. Whoever came without being expected is a candidate from then on. */
  function register(
    me: Reader,
    known: Candidate | undefined,
    { wrote, lines }: { wrote: string[]; lines: ToldLine[] },
    told: Partial<Candidate> & Pick<Offer, 'real_name' | 'mobile'>,
  ) {
    if (known && known.state !== 'hired') check(me, { ...known, ...told }, known.staff_employee_id)
    const id = known?.staff_employee_id ?? add(me, told)
    const planned = known?.is_auto ? known.entry_time : told.expect_entry_date
    const expect_entry_date = planned || known?.expect_entry_date || clock.today()
    const register_status = RegistrationState.filledIn
    const own = withNames(known, wrote)
    store.change(me, { ...told, wrote: own, expect_entry_date, register_status, staff_employee_id: id })
    brought.sign(me, store.one(me, id), lines)
  }

  /** Somebody who began without having been expected is asked to register as well; personnel confirms what he tells. */
  function askEmployee(me: Reader, staff_id: number, added_by: string) {
    const employee = employees.one(me, staff_id)
    const [known] = store.all(me, { hired: staff_id })
    if (known && known.register_status < RegistrationState.confirmed) return sendTo(me, known)
    store.add(me, {
      ...blank,
      ...(only(employee, Object.keys(offerFields)) as Partial<Candidate>),
      ...{ expect_entry_date: employee.entry_time, expect_to_formal_time: employee.to_formal_time },
      ...{ state: 'hired', hired: staff_id, secret: randomBytes(18).toString('base64url'), added_by },
      ...{ is_register: 1, register_status: RegistrationState.sent, wrote: [] },
    })
  }

  /** Asks him to register; who has done so already can do it once more. */
  function invite(me: Reader, ids: number[]) {
    if (!ids.length) refuse('请先选择员工')
    for (const id of ids) sendTo(me, open(me, id))
  }
  const sendTo = (me: Reader, { staff_employee_id, register_status }: Candidate) =>
    store.change(me, {
      staff_employee_id,
      is_register: 1,
      register_status: Math.max(register_status, RegistrationState.sent),
    })

  function giveUp(me: Reader, ids: number[], give_up_reason: number, give_up_remarks: string) {
    if (!ids.length) refuse('请先选择员工')
    for (const id of ids) {
      const { staff_approval_id } = open(me, id)
      due.drop({ customer_id: me.customer_id, id })
      store.change(me, {
        staff_employee_id: id,
        state: 'given up',
        is_auto: 0,
        give_up_reason,
        give_up_remarks,
      })
      approvals.drop(me, staff_approval_id)
    }
  }

  function bringBack(me: Reader, ids: number[]) {
    if (!ids.length) refuse('请先选择员工')
    for (const id of ids) {
      const one = store.one(me, id)
      if (one.state !== 'given up') refuse(`${one.real_name}不在放弃入职列表中`)
      check(me, one, id)
      store.change(me, { staff_employee_id: id, state: 'pending', give_up_reason: 0, give_up_remarks: '' })
    }
  }

  function remove(me: Reader, id: number) {
    if (store.one(me, id).state !== 'given up') refuse('只能删除已放弃入职的人员')
    brought.clear(me, { staff_employee_id: id })
    store.remove(me, { staff_employee_id: [id] })
  }

  interface Due {
    customer_id: number
    id: number
  }
  const due = jobs.later('entry', arrive, { refused: stay })
  function arrive({ customer_id, id }: Due) {
    const me = { customer_id, staff_id: 0 }
    const one = store.find(me, id)
    if (one?.state !== 'pending' || !one.is_auto) return
    const there = people.colleagues(customer_id).find((staff) => isHe(staff, one))
    // His number may have been another one when he came.
    if (there) settleIn(me, there, one, employees.one(me, there.staff_id))
    else hire(me, one)
  }
  /** The company waits for him as before, until somebody plans his first day anew. */
  function stay({ customer_id, id }: Due, reason: string) {
    const me = { customer_id, staff_id: 0 }
    const one = store.find(me, id)
    if (!one) return
    store.change(me, { staff_employee_id: id, is_auto: 0 })
    notices.notDone(one.planned_by, `${one.real_name}未能按计划入职`, reason)
  }

  /** Refuses who can't begin; who has begun already can have it done once more. */
  function ready(me: Reader, id: number): Candidate {
    const one = store.one(me, id)
    if (one.state !== 'hired') check(me, known(me, open(me, id)), id)
    return one
  }

  /** Others decide whether he comes; until then he doesn't, even if it was settled before. */
  function ask(me: Reader, id: number, staff_approval_id: number) {
    due.drop({ customer_id: me.customer_id, id })
    store.change(me, { staff_employee_id: id, staff_approval_id, is_auto: 0 })
  }
  /** Nobody is dismissed by taking back the request that brought him. */
  function checkAwaited(me: Reader, staff_approval_id: number) {
    const begun = store.all(me, { staff_approval_id }).find(({ hired }) => hired)
    if (begun) refuse(`${begun.real_name}已入职，不能撤销，请办理离职`)
  }
  /** They have said no, or it was taken back: the company waits for him as before, unless he works there already. */
  function undo(me: Reader, staff_approval_id: number) {
    for (const { staff_employee_id } of store.all(me, { staff_approval_id })) {
      due.drop({ customer_id: me.customer_id, id: staff_employee_id })
      store.change(me, { staff_employee_id, is_auto: 0 })
    }
  }

  /**
   * He begins on his day, which may be today or past: then he is an employee at once. What he has registered is
   * confirmed with it and goes into his file, also when he has been an employee for a while.
   */
  function begin(me: Reader, id: number, entry: Induction) {
    const one = asNow(me, ready(me, id))
    const entry_time = entry.entry_time || one.entry_time || one.expect_entry_date || clock.today()
    const is_auto = Number(one.state !== 'hired' && entry_time > clock.today())
    store.change(me, {
      ...{ ...entry, entry_time, is_auto, planned_by: me.staff_id, staff_employee_id: id },
      ...(is_auto && { expect_entry_date: entry_time }),
    })
    if (is_auto) due.at(entry_time, { customer_id: me.customer_id, id })
    else if (one.hired) confirm(me, { ...one, ...entry, entry_time }, one)
    else hire(me, store.one(me, id))
  }

  function hire(me: Reader, one: Candidate) {
    const { staff_employee_id } = one
    // Of who comes back, both may have been put right meanwhile.
    const { real_name, mobile } = known(me, one)
    // Nobody finds him among those who are expected any more.
    store.change(me, { staff_employee_id, state: 'hired' })
    const staff_id = employees.add(me, { ...fileOf(one), real_name, mobile }, one.worked_as)
    // His client is opened when everything else is settled.
    people.changeStaff(staff_id, { opened: 0 })
    // What he has emptied isn't known of him any more.
    if (one.worked_as) employees.follow(me, staff_id, own(one))
    agreeOnPay(me, staff_id, one)
    takeOver(me, staff_id, one)
  }

  /** Who has begun already is confirmed. `before` is how it was settled until now. */
  function confirm(me: Reader, one: Candidate, before: Candidate) {
    employees.change(me, one.hired, fileOf(one))
    // He may earn something else by now.
    if (one.probation_salary !== before.probation_salary || one.regular_salary !== before.regular_salary)
      agreeOnPay(me, one.hired, one)
    takeOver(me, one.hired, one)
  }

  /** Somebody for whom the company waits may come on another way, as who he is or by his number and name. */
  const isHe = ({ staff_id, mobile, real_name }: Staff, one: Candidate) =>
    one.worked_as === staff_id || (one.mobile === mobile && one.real_name === real_name)
  employees.comes((me, staff_id, said) => {
    const staff = people.staff(staff_id)!
    const one = store.all(me, { state: 'pending' }).find((one) => isHe(staff, one))
    if (one) settleIn(me, staff, one, said)
  })
  /** He works here, and not by what was planned for him: of that he gets only what nobody has said otherwise. */
  function settleIn(me: Reader, staff: Staff, one: Candidate, said: EmployeeChanges) {
    const { staff_id, entry_date: entry_time } = staff
    const { real_name: _, mobile: __, ...planned } = fileOf({ ...one, ...movedTo(entry_time, one) })
    // The kind of a document says nothing without its number.
    const isSaid = (name: string) =>
      isFilled(said[(name === 'id_card_type' ? 'id_card' : name) as keyof EmployeeChanges])
    const status = said.employee_status || planned.employee_status
    // How long he is on probation, and until when, is one answer.
    const isKnown = status !== PROBATION || isSaid('probation_type') || isSaid('to_formal_time')
    const rest = Object.entries(planned).filter(
      ([name]) => !isSaid(name) && !(isKnown && ['probation_type', 'to_formal_time'].includes(name)),
    )
    const custom = answersWith(planned.custom ?? '', said.custom ?? '')
    employees.follow(me, staff_id, { ...Object.fromEntries(rest), custom, entry_time })
    if (!people.isPaid(staff)) agreeOnPay(me, staff_id, { ...one, entry_time })
    takeOver(me, staff_id, { ...one, entry_time })
    approvals.drop(me, one.staff_approval_id)
  }

  const agreeOnPay = (
    me: Reader,
    staff_id: number,
    { entry_time: day, probation_salary: probation, regular_salary: regular }: Candidate,
  ) => salaries.agree(me, { staff_id, day, probation, regular })

  /** What he has told goes into his file, and nobody waits for him any more. */
  function takeOver(me: Reader, staff_id: number, one: Candidate) {
    const { staff_employee_id, entry_time, register_status } = one
    const isRegistered = register_status === RegistrationState.filledIn
    if (isRegistered) {
      background.begin(me, staff_id, brought.signed(me, one))
      documents.bring(me, staff_id, one.annex ?? {})
    }
    store.change(me, {
      // From now on his file may know better.
      ...{ staff_employee_id, entry_time, state: 'hired', is_auto: 0, hired: staff_id, wrote: [] },
      ...(isRegistered && { register_status: RegistrationState.confirmed }),
    })
  }

  /** Who has a file is known by it, but for what is written down here. */
  function known(me: Reader, one: Candidate): Candidate {
    const employee = one.hired || one.worked_as ? employees.find(me, one.hired || one.worked_as) : undefined
    if (!employee) return one
    const { custom, ...told } = own(one)
    return {
      ...{ ...one, ...only(employee, HIS), ...told, custom: answersWith(employee.custom, custom) },
      id_card_type: asRegistered(told.id_card_type ?? employee.id_card_type),
    }
  }
  /**
   * Who has come already may work elsewhere by now, and on other terms. What he has signed stays as it was, until then
   * he is as his file has him.
   */
  function asNow(me: Reader, one: Candidate): Candidate {
    const person = isSigned(one) ? one : known(me, one)
    const employee = one.hired ? employees.find(me, one.hired) : undefined
    if (!employee) return person
    const place = Object.keys(placeOf(one)).filter((name) => name in one && name in employee)
    const { to_formal_time: expect_to_formal_time } = employee
    return { ...person, ...only(employee, place), expect_to_formal_time }
  }

  return {
    store,
    brought,
    known,
    asNow,
    /** What he has brought with him, as far as he has signed it, otherwise as it is known. */
    broughtBy: (me: Reader, one: Candidate) =>
      isSigned(one) ? brought.signed(me, one) : brought.present(me, one),
    correct,
    objection,
    checkMobile,
    approvalOf,
    isLocked,
    add,
    change,
    amend,
    register,
    askEmployee,
    invite,
    giveUp,
    bringBack,
    remove,
    ready,
    ask,
    checkAwaited,
    undo,
    begin,
    /** The one with this number whom the company waits for. */
    awaited: (me: Reader, mobile: string) => store.all(me, { mobile, state: 'pending' })[0],
    /** How many the company waits for. */
    waiting: (me: Reader) => store.list(me, { state: 'pending', page: 1, page_size: 1 }).total,
    /** The candidate that an employee was. */
    of: (me: Reader, staff_id: number) => store.all(me, { hired: staff_id })[0],
  }
}
export type Candidates = ReturnType<typeof openCandidates>
export type Candidate = ReturnType<Candidates['store']['one']>

/** What was settled for his first day, if that is another one now. */
function movedTo(entry_time: string, one: Candidate): Induction {
  const { entry_time: before, company_age_start_time: since, expect_to_formal_time: until } = one
  return {
    entry_time,
    company_age_start_time: since === before ? entry_time : since,
    expect_to_formal_time: probationUntil(entry_time, { ...one, until }),
  }
}
