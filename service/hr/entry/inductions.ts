import type { InferOutput, ObjectSchema } from 'valibot'
import type { House } from '../../house.ts'
import { isGoing, PROBATION, type Staff } from '../../people/directory.ts'
import { probationUntil } from '../employees/consequences.ts'
import { type EmployeeChanges, type Employees, isFilled } from '../employees/employees.ts'
import type { Background } from '../file/background.ts'
import type { Documents } from '../file/documents.ts'
import type { Salaries } from '../pay/salaries.ts'
import { answersWith } from '../registration/custom-fields.ts'
import { type entryFields, RegistrationState } from './candidate-fields.ts'
import type { Candidate, Candidates } from './candidates.ts'
import { forFile, ownWords } from './told.ts'

interface Due {
  customer_id: number
  id: number
}
type Reader = Parameters<Employees['one']>[0]
/** What is settled when somebody begins: his place, his pay, and the days that count. */
type Induction = Partial<InferOutput<ObjectSchema<typeof entryFields, undefined>>>

/**
 * How candidates become employees: on the day that was planned for them, or as whoever turns out to work here already.
 *
 *     inductions.begin(me, staff_employee_id, { entry_time: '2026-03-20' }) // an employee from that day on
 */
export function openInductions(
  { service, people, jobs, approvals, notices }: House,
  {
    candidates,
    employees,
    background,
    documents,
    salaries,
  }: {
    candidates: Candidates
    employees: Employees
    background: Background
    documents: Documents
    salaries: Salaries
  },
) {
  const { clock } = service
  const { store, brought } = candidates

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

  /**
   * He begins on his day, which may be today or past: then he is an employee at once. What he has registered is
   * confirmed with it and goes into his file, also when he has been an employee for a while.
   */
  function begin(me: Reader, id: number, entry: Induction) {
    const one = candidates.asSigned(me, candidates.ready(me, id, true))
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

  candidates.plannedDayMoves((me, one, day) => begin(me, one.staff_employee_id, movedTo(day, one)))

  function hire(me: Reader, one: Candidate) {
    const { staff_employee_id } = one
    // Of who comes back, both may have been put right meanwhile.
    const { real_name, mobile } = candidates.asKnown(me, one)
    // Nobody finds him among those who are expected any more.
    store.change(me, { staff_employee_id, state: 'hired' })
    const staff_id = employees.takeOn(me, { ...forFile(one), real_name, mobile }, one.worked_as, one)
    // His client is opened when everything else is settled.
    people.changeStaff(staff_id, { opened: 0 })
    // What he has emptied isn't known of him any more.
    if (one.worked_as) employees.writeDown(me, staff_id, ownWords(one))
    agreeOnPay(me, staff_id, one)
    takeOver(me, staff_id, one)
  }

  /** Who has begun already is confirmed. `before` is how it was settled until now. */
  function confirm(me: Reader, one: Candidate, before: Candidate) {
    const { staff_status: now } = people.staff(one.hired)!
    employees.carryOut(me, one.hired, { ...forFile(one), ...(isGoing(now) && { employee_status: now }) })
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
    const { real_name: _, mobile: __, ...planned } = forFile({ ...one, ...movedTo(entry_time, one) })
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
    employees.writeDown(me, staff_id, { ...Object.fromEntries(rest), custom, entry_time })
    if (!people.isPaid(staff)) agreeOnPay(me, staff_id, { ...one, entry_time })
    takeOver(me, staff_id, { ...one, entry_time })
  }

  const agreeOnPay = (
    me: Reader,
    staff_id: number,
    { entry_time: day, probation_salary: probation, regular_salary: regular }: Candidate,
  ) => salaries.agree(me, { staff_id, day, probation, regular })

  /** What he has told goes into his file, and nobody waits for him any more. */
  function takeOver(me: Reader, staff_id: number, one: Candidate) {
    const { staff_employee_id, entry_time, register_status, staff_approval_id } = one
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
    approvals.cameTrue(staff_approval_id, `${people.staff(staff_id)!.real_name}已入职`)
  }

  return { begin }
}
export type Inductions = ReturnType<typeof openInductions>

/** What was settled for his first day, if that is another one now. */
function movedTo(entry_time: string, one: Candidate): Induction {
  const { entry_time: before, company_age_start_time: since, expect_to_formal_time: until } = one
  return {
    entry_time,
    company_age_start_time: since === before ? entry_time : since,
    expect_to_formal_time: probationUntil(entry_time, { ...one, until }),
  }
}
