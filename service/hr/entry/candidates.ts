import { randomBytes } from 'node:crypto'
import { type InferOutput, object, type ObjectSchema, parse } from 'valibot'
import { ApprovalStatus } from '../../approval/codes.ts'
import { Refusal, refuse } from '../../frame.ts'
import { event } from '../../ground/events.ts'
import { changedIn, only } from '../../ground/fields.ts'
import { records } from '../../ground/records.ts'
import type { House } from '../../house.ts'
import type { Staff } from '../../people/directory.ts'
import type { Background } from '../file/background.ts'
import { openBrought, type ToldBrought } from './brought.ts'
import { candidateFields, offerFields, RegistrationState } from './candidate-fields.ts'
import { toldByCard } from '../employees/consequences.ts'
import { type Employees, isFilled } from '../employees/employees.ts'
import { refuseFaults } from '../employees/faults.ts'
import { asRegistered, IdDocument, type IdNumber } from '../employees/id-documents.ts'
import { toldBy } from '../employees/resident-id.ts'
import { answersWith } from '../registration/custom-fields.ts'
import { allToldBy, HIS, isSigned, ownWords, placeOf, withNames } from './told.ts'

type Reader = Parameters<Employees['one']>[0]
type Offer = InferOutput<ObjectSchema<typeof offerFields, undefined>>

const blank = parse(object(candidateFields), { real_name: '-', mobile: '0' })

/**
 * What is written down of people who are to come: each is pending until he becomes an employee or is given up, and
 * registers meanwhile.
 *
 *     const id = candidates.add(me, { real_name, mobile, expect_entry_date, depart_id })
 *     const { mobile, nation } = candidates.asKnown(me, candidates.store.one(me, id))
 */
export function openCandidates(
  house: House,
  { employees, background }: { employees: Employees; background: Background },
) {
  const { service, people, approvals } = house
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
    `UPDATE candidates SET data = json_set(data, '$.real_name', person_name(data ->> 'real_name'))
     WHERE data ->> 'real_name' <> person_name(data ->> 'real_name')`,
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
        const before = allToldBy(Object.assign(file, { id_card_type: asRegistered(file.id_card_type) }))
        const told = Object.entries(allToldBy(one)).filter(([, value]) => isFilled(value))
        set.run(JSON.stringify(changedIn(Object.fromEntries(told), before)), one.staff_employee_id)
      }
    }
  }

  /** Nobody else registers with the address that went to a number which isn't his. */
  const newSecret = () => ({ secret: randomBytes(18).toString('base64url') })
  function renewAddress(staff: Staff) {
    for (const { staff_employee_id } of store.all(staff, { hired: staff.staff_id }))
      store.change(staff, { staff_employee_id, ...newSecret() })
  }
  people.changes((staff, before) => {
    if (staff.mobile !== before.mobile) renewAddress(staff)
  })
  // Otherwise he would come as a second person, with a number that isn't his any more.
  people.numberChanges(({ staff_account_id, mobile, real_name }, before) => {
    for (const { customer_id } of people.companies()) {
      const me = { customer_id, staff_id: 0 }
      const staff = people.staffOf(staff_account_id, customer_id)
      if (staff) renewAddress(staff)
      for (const one of store.all(me, { mobile: before, state: 'pending' }))
        if (one.real_name === real_name)
          store.change(me, { staff_employee_id: one.staff_employee_id, mobile })
    }
  })

  const approvalOf = ({ staff_approval_id }: Candidate) => approvals.store.get(staff_approval_id)
  /** Nothing about him changes while others decide whether he comes. */
  const isLocked = (one: Candidate) => approvalOf(one)?.approval_status === ApprovalStatus.running

  /** The one whom the company waits for, and about whom nothing is being decided. */
  function pending(me: Reader, id: number): Candidate {
    const one = store.one(me, id)
    if (one.state === 'hired') refuse(`${one.real_name}已入职`)
    if (one.state === 'given up') refuse(`${one.real_name}已放弃入职，请先移到待入职`)
    if (isLocked(one)) refuse(`${one.real_name}的入职审批正在进行中`)
    return one
  }

  /** Refuses who can't come: who works here already, is waited for already, or is on the blacklist. */
  function check(me: Reader, one: Offer & IdNumber & { worked_as?: number }, id = 0, isDecided = false) {
    const { mobile } = one
    employees.checkNew(me, one, one.worked_as)
    if (!isDecided) employees.checkDocument(me, one, one.worked_as)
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

  /** Refuses an offer with which he couldn't come. It says nothing of his documents, unless he has another number. */
  function checkOffer(me: Reader, id: number, offer: Partial<Offer>) {
    const one = pending(me, id)
    check(me, { ...one, ...offer }, id, offer.mobile === one.mobile)
  }
  /** The same for another number alone, also of somebody about whom others decide. */
  function checkMobile(me: Reader, id: number, mobile: string) {
    const one = store.one(me, id)
    if (one.state !== 'hired' && mobile !== one.mobile) check(me, { ...one, mobile }, id)
  }

  /** Whoever has worked here before, and begins anew, does so after he had left. */
  function checkReturn(me: Reader, one: Pick<Candidate, 'mobile'> & Partial<Candidate>, day: string) {
    const before = one.hired || one.worked_as || employees.formerBy(me, one)
    if (before && day) employees.checkReturn(before, day)
  }

  function add(me: Reader, offer: Partial<Candidate> & Pick<Offer, 'real_name' | 'mobile'>) {
    const { worked_as } = offer
    const before = worked_as ? employees.one(me, worked_as) : {}
    refuseFaults(offer, clock.today(), before)
    employees.checkPlace(me, offer)
    const wrote = worked_as ? changedIn(allToldBy(offer), allToldBy(before)) : []
    const one = { ...blank, ...offer, wrote, ...newSecret() }
    check(me, one)
    return store.add(me, one).staff_employee_id
  }

  /** He is expected on another day than the one for which his first day was planned. */
  const plannedDayMoves = event<[me: Reader, planned: Candidate, day: string]>()
  /** Personnel writes down something else than stands there. */
  function change(me: Reader, id: number, given: Partial<Candidate>) {
    const one = store.one(me, id)
    const before = asSigned(me, one)
    const changes = { ...given, ...toldByCard({ ...before, ...given }, before) }
    refuseFaults(changes, clock.today(), before)
    employees.checkPlace(me, changes)
    const wrote = changedIn(allToldBy(changes), allToldBy(before))
    if (one.state === 'pending' && wrote.includes('id_card'))
      employees.checkDocument(me, { ...before, ...changes }, one.worked_as)
    const isOther = changes.mobile && changes.mobile !== before.mobile
    const all = { ...changes, ...(isOther && newSecret()), wrote: withNames(one, wrote) }
    store.change(me, { ...all, staff_employee_id: id })
    const { expect_entry_date: day } = changes
    if (one.is_auto && day && day !== one.expect_entry_date) {
      checkReturn(me, one, day)
      plannedDayMoves.tell(me, one, day)
    }
  }

  /** He has registered himself, and changed what `wrote` names. Whoever came without being expected is a candidate from then on. */
  function register(
    me: Reader,
    known: Candidate | undefined,
    { wrote, ...lists }: { wrote: string[] } & ToldBrought,
    told: Partial<Candidate> & Pick<Offer, 'real_name' | 'mobile'>,
  ) {
    if (known && known.state !== 'hired') check(me, { ...known, ...told }, known.staff_employee_id)
    const id = known?.staff_employee_id ?? add(me, told)
    const planned = known?.is_auto ? known.entry_time : told.expect_entry_date
    const expect_entry_date = planned || known?.expect_entry_date || clock.today()
    const register_status = RegistrationState.filledIn
    const own = withNames(known, wrote)
    store.change(me, { ...told, wrote: own, expect_entry_date, register_status, staff_employee_id: id })
    brought.sign(me, store.one(me, id), lists)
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
      ...{ state: 'hired', hired: staff_id, ...newSecret(), added_by },
      ...{ is_register: 1, register_status: RegistrationState.sent, wrote: [] },
    })
  }

  /** Asks him to register; who has done so already can do it once more. */
  function invite(me: Reader, ids: number[]) {
    if (!ids.length) refuse('请先选择员工')
    for (const id of ids) sendTo(me, pending(me, id))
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
      const { staff_approval_id } = pending(me, id)
      store.change(me, {
        staff_employee_id: id,
        state: 'given up',
        is_auto: 0,
        give_up_reason,
        give_up_remarks,
      })
      approvals.takeBack(me, staff_approval_id)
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

  /**
   * Refuses who can't begin; who has begun already can have it done once more. What `isDecided` comes true, whoever has
   * his identity number by then.
   */
  function ready(me: Reader, id: number, isDecided = false): Candidate {
    const one = store.one(me, id)
    if (one.state !== 'hired') check(me, asKnown(me, pending(me, id)), id, isDecided)
    // He may have registered with a number that is somebody else's.
    else employees.checkMobile(one.hired, asKnown(me, one).mobile)
    return one
  }

  /** Others decide whether he comes; until then he doesn't, even if it was settled before. */
  function ask(me: Reader, id: number, staff_approval_id: number, isNew = false) {
    const is_requested = Number(isNew)
    store.change(me, { staff_employee_id: id, staff_approval_id, is_requested, is_auto: 0 })
  }
  /** Nobody is dismissed by taking back the request that brought him. */
  function checkAwaited(me: Reader, staff_approval_id: number) {
    const begun = store.all(me, { staff_approval_id }).find(({ hired }) => hired)
    if (begun) refuse(`${begun.real_name}已入职，不能撤销，请办理离职`)
  }
  /** They have said no, or it was taken back: the company waits for him if it did before, unless he works there already. */
  function undo(me: Reader, staff_approval_id: number) {
    for (const { staff_employee_id, state, is_requested } of store.all(me, { staff_approval_id })) {
      const isOver = state === 'pending' && is_requested
      const over = { state: 'given up', give_up_remarks: '入职申请已撤销' } as const
      store.change(me, { staff_employee_id, is_auto: 0, ...(isOver && over) })
    }
  }

  /** As he is known by now: who has a file by that, but for what is written down here. */
  function asKnown(me: Reader, one: Candidate): Candidate {
    const employee = one.hired || one.worked_as ? employees.find(me, one.hired || one.worked_as) : undefined
    if (!employee) return one
    const { custom, ...told } = ownWords(one)
    return {
      ...{ ...one, ...only(employee, HIS), ...told, custom: answersWith(employee.custom, custom) },
      id_card_type: asRegistered(told.id_card_type ?? employee.id_card_type),
    }
  }
  /** On which he is reached. Who has left may have passed his number on. */
  const mobileOf = (me: Reader, one: Candidate) =>
    one.hired && !people.may(one.hired) ? '' : asKnown(me, one).mobile
  /**
   * As he has signed it, and until then as he is known. Who has come already may work elsewhere by now, and on other
   * terms: of these, his file tells.
   */
  function asSigned(me: Reader, one: Candidate): Candidate {
    const person = isSigned(one) ? one : asKnown(me, one)
    const employee = one.hired ? employees.find(me, one.hired) : undefined
    if (!employee) return person
    const place = Object.keys(placeOf(one)).filter((name) => name in one && name in employee)
    const { to_formal_time: expect_to_formal_time } = employee
    return { ...person, ...only(employee, place), expect_to_formal_time }
  }
  /** What he has brought with him, likewise. */
  const broughtAsSigned = (me: Reader, one: Candidate) =>
    isSigned(one) ? brought.signed(me, one) : brought.present(me, one)

  return {
    store,
    brought,
    asKnown,
    mobileOf,
    asSigned,
    broughtAsSigned,
    objection,
    checkOffer,
    checkMobile,
    checkReturn,
    approvalOf,
    isLocked,
    add,
    change,
    plannedDayMoves,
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
