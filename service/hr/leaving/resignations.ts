import { type Member, refuse } from '../../frame.ts'
import { dictionary } from '../../ground/dictionaries.ts'
import { standing } from '../../ground/dated-changes.ts'
import { changedIn, only } from '../../ground/fields.ts'
import { records } from '../../ground/records.ts'
import type { House } from '../../house.ts'
import { num, orNum } from '../../input.ts'
import type { Duty } from '../../people/departures.ts'
import { isGoing, isStaying, LEAVING, LEFT, PROBATION, REGULAR, type Staff } from '../../people/directory.ts'
import { ContractState } from '../contracts/contract-days.ts'
import type { Contracts } from '../contracts/contracts.ts'
import { addDays } from '../../ground/days.ts'
import type { EmployeeChanges, Employees } from '../employees/employees.ts'
import type { PeopleKnown } from '../employees/people-known.ts'
import { PLACE } from '../changes/change-records.ts'
import type { JobChanges } from '../changes/job-changes.ts'
import {
  blank,
  type Fields,
  movedTo,
  openResignationRecords,
  PENDING,
  type Resignation,
} from './resignation-records.ts'

type Reader = Pick<Member, 'staff_id' | 'customer_id'>

/** Who takes over what, in this order: who has become the head decides on what was his people's own. */
export const RECEIVERS = {
  department_head: 'department_head_receive_staff_id',
  approval: 'approval_receive_staff_id',
  manage_power: 'manage_power_receive_staff_id',
  attendance_group_head: 'attendance_group_head_receive_staff_id',
  journal: 'journal_receive_staff_id',
} as const satisfies Record<Duty, string>
export const receivers = {
  approval_receive_staff_id: orNum(),
  manage_power_receive_staff_id: orNum(),
  attendance_group_head_receive_staff_id: orNum(),
  department_head_receive_staff_id: orNum(),
  journal_receive_staff_id: orNum(),
}

/** What somebody can be who stays after all; also what he is now, where that can be left as it is. */
export const staying = (now = 0) => dictionary('员工状态').filter(({ id }) => isStaying(id) || id === now)
export const checkStaying = (status: number) =>
  staying().some(({ id }) => id === status) || refuse('请选择员工状态')
/** Who is leaving or gone becomes something else only where that is taken back, with all that came of it. */
export function checkNotGoing(status: number) {
  if (status === LEAVING) refuse('请在“离职管理”中放弃离职')
  if (status === LEFT) refuse('请在“离职管理”中撤销离职或办理重新入职')
}

/**
 * Who leaves, has left, or was to: one record for each time. It waits for consent if it needs some, comes on its day,
 * and whichever way somebody leaves, his contracts end and his heirs take over what he was responsible for.
 *
 *     const id = resignations.write(me, { staff_id, expect_dimission_date, dimission_reason })
 *     resignations.settle(me, id)
 *     resignations.drop(me, id)
 */
export function openResignations(
  house: House,
  {
    employees,
    contracts,
    jobChanges,
    known,
  }: { employees: Employees; contracts: Contracts; jobChanges: JobChanges; known: PeopleKnown },
) {
  const { service, people, approvals, departures, standings, jobs, notices } = house
  const today = () => service.clock.today()
  const { store, row } = openResignationRecords(house, { employees, known })
  const handovers = records(house, 'handovers', {
    id: 'handover_id',
    fields: { staff_id: num, ...receivers },
    by: ['staff_id'],
  })
  employees.keeps(store, handovers)

  const pending = (me: Reader, staff_id: number) => store.all(me, { staff_id, state: PENDING })[0]
  const handoverOf = (me: Reader, staff_id: number) => handovers.all(me, { staff_id })[0]
  /** Whom his resignation names; one that was refused or given up, or is from an earlier time here, names nobody. */
  const heirOf = (me: Reader, staff_id: number, until = PENDING) => {
    const state = people.staff(staff_id)?.staff_status === LEFT ? ['left'] : until
    return store.all(me, { staff_id, is_latest: 1, state })[0]?.inherit_staff_id ?? 0
  }

  departures.heirs = (staff) => {
    const heir = heirOf(staff, staff.staff_id, ['leaving'])
    const chosen = handoverOf(staff, staff.staff_id)
    return Object.fromEntries(
      Object.entries(RECEIVERS).map(([duty, receiver]) => [
        duty,
        // Anybody can file a resignation and name an heir in it, but rights are for the personnel department to give.
        chosen?.[receiver] || (duty === 'manage_power' ? 0 : heir),
      ]),
    )
  }
  departures.dayOf = (staff) =>
    employees.files.all(staff, { staff_id: staff.staff_id })[0]?.dimission_time ?? ''
  departures.statusBefore = (staff) => {
    const [one] = store.all(staff, { staff_id: staff.staff_id, is_latest: 1 })
    // What made him a regular employee may have been taken back since, or only been written down then.
    return one?.status_before ? statusOn(staff, one, stayedUntil(one)) : 0
  }
  function statusOn(whose: Reader, { status_before }: Resignation, day: string) {
    const { is_regular } = standings.known(whose, day)
    return is_regular === undefined ? status_before : is_regular ? REGULAR : PROBATION
  }
  /** Earlier records don't tell on which day they found him a regular employee. */
  const stayedUntil = ({ stayed_until, status_before, create_time }: Resignation) =>
    stayed_until || (status_before === REGULAR ? today() : create_time.slice(0, 10))
  standings.changed((staff_id) => {
    const staff = people.staff(staff_id)!
    const [one] = isGoing(staff.staff_status) ? store.all(staff, { staff_id, is_latest: 1 }) : []
    const status_before = departures.statusOf(staff)
    if (one && one.status_before !== status_before)
      store.change(staff, { staff_dimission_id: one.staff_dimission_id, status_before })
  })
  departures.formerStays = (staff) =>
    store
      .all(staff, { staff_id: staff.staff_id, state: 'left' })
      // Who has left has ended his last one, and no earlier one.
      .filter(({ is_latest }) => !is_latest || staff.staff_status !== LEFT)
      .map(({ entry_time, dimission_time }) => ({ from: entry_time, until: dimission_time }))
      .filter(({ until }) => until <= staff.entry_date)
  departures.ends(finish)
  people.returns((staff) => {
    endFormer(staff)
    // Whoever took over from him then doesn't do so again.
    if (handoverOf(staff, staff.staff_id)) handovers.clear(staff, { staff_id: staff.staff_id })
  })

  function write(me: Reader, written: Partial<Fields> & Pick<Fields, 'staff_id'>): number {
    const { staff_id, expect_dimission_date = '' } = written
    const staff = people.staff(staff_id)!
    if (pending(me, staff_id)) refuse(`${staff.real_name}的离职正在办理中`)
    for (const { staff_dimission_id } of store.all(me, { staff_id, is_latest: 1 }))
      store.change(me, { staff_dimission_id, is_latest: 0 })
    if (handoverOf(me, staff_id)) handovers.clear(me, { staff_id })
    const { staff_dimission_id } = store.add(me, {
      ...blank,
      dimission_time: expect_dimission_date,
      apply_date: today(),
      status_before: staff.staff_status,
      entry_time: staff.entry_date,
      ...written,
    })
    return staff_dimission_id
  }

  /** What he was until that day, unless he has been leaving already. */
  const statusUntil = (staff_id: number, stayed_until: string) => {
    const staff = people.staff(staff_id)!
    const { is_regular = Number(staff.staff_status === REGULAR) } = standings.known(staff, stayed_until)
    return isStaying(staff.staff_status)
      ? { status_before: is_regular ? REGULAR : PROBATION, stayed_until }
      : {}
  }
  /** Who has gone on working since he asked leaves once that was decided, not before. */
  function dayAgreed({ staff_approval_id, dimission_time }: Resignation) {
    const asked = approvals.store.get(staff_approval_id)?.create_time.slice(0, 10)
    const hasWorkedOn = asked && asked <= dimission_time && dimission_time < today()
    return hasWorkedOn ? addDays(today(), 1) : dimission_time
  }
  /** Nothing stands in its way any more. */
  function settle(me: Reader, id: number) {
    const one = store.one(me, id)
    const { state, staff_id } = one
    if (state !== 'asked') return
    const dimission_time = dayAgreed(one)
    store.change(me, {
      staff_dimission_id: id,
      state: 'leaving',
      dimission_time,
      ...statusUntil(staff_id, today()),
    })
    if (dimission_time > today()) employees.carryOut(me, staff_id, { employee_status: LEAVING })
    plan(me, id)
  }
  interface Due {
    id: number
    customer_id: number
  }
  const due = jobs.later('departure', go, { refused: stay })
  function go({ id, customer_id }: Due) {
    const one = store.find({ staff_id: 0, customer_id }, id)
    if (!one || one.state !== 'leaving') return
    const { staff_id, dimission_time, dimission_reason, is_black } = one
    employees.dismiss({ staff_id: one.by, customer_id }, staff_id, {
      dimission_time,
      dimission_reason,
      is_black,
    })
  }
  function stay({ id, customer_id }: Due, reason: string) {
    const one = store.find({ staff_id: 0, customer_id }, id)
    if (!one) return
    standings.undo({ customer_id }, id)
    notices.notDone(one.by, `${one.real_name}的离职未能按计划生效`, reason)
  }
  /** He is gone on his day, which may have changed. */
  function plan(me: Reader, id: number) {
    const { staff_id, dimission_time } = store.one(me, id)
    store.change(me, { staff_dimission_id: id, by: me.staff_id })
    goesOn(me, id, dimission_time)
    const job = { id, customer_id: me.customer_id }
    if (dimission_time <= today()) return go(job)
    // Lists tell who is to leave, and when.
    employees.writeDown(me, staff_id, { dimission_time })
    due.at(dimission_time, job)
  }
  function goesOn(me: Reader, id: number, from: string) {
    const staff = people.staff(store.one(me, id).staff_id)!
    standings.undo(me, id)
    standings.write(staff, { from, change: { has_left: 1 }, cause: id }, {})
  }

  const runningContracts = (me: Reader, staff_id: number) =>
    contracts
      .of(me, staff_id)
      .filter((one) => one.contract_status !== ContractState.expired && !one.contract_dimission_date)

  /** He leaves, whether somebody has planned it or not. */
  function finish({ staff_id, customer_id, real_name }: Staff, day: string) {
    const me = { staff_id: 0, customer_id }
    const file = employees.one(me, staff_id)
    const open = pending(me, staff_id)
    const isAsked = open?.state === 'asked'
    // Who is gone before the day that was planned is gone today.
    if (file.dimission_time !== day) employees.writeDown(me, staff_id, { dimission_time: day })
    const { dimission_reason, is_black } = file
    const id =
      open?.staff_dimission_id ??
      write(me, {
        staff_id,
        dimission_reason,
        is_black,
        dimission_from: '花名册',
      })
    store.change(me, {
      staff_dimission_id: id,
      state: 'left',
      dimission_time: day,
      ...statusUntil(staff_id, 'is_regular' in putRight({ ...me, staff_id }) ? today() : day),
      // Nobody has agreed to the heir of a request that was still to be decided.
      ...(isAsked && { inherit_staff_id: 0 }),
    })
    goesOn(me, id, day)
    leavesFrom({ ...me, staff_id }, id, day)
    due.drop({ id, customer_id })
    if (open) approvals.cameTrue(open.staff_approval_id, `${real_name}已离职`)
    endContracts(me, id)
    contracts.settle({ ...me, staff_id }, true)
  }
  /** Who enters a last day late may put his record right before, and that stays. */
  function putRight(whose: Reader) {
    const from = standings.presentDay(whose)
    const byHand = standings.of(whose).filter((one) => !one.cause && one.from === from)
    return standing(byHand, from)
  }
  /** He goes from where he worked for good on that day, whatever has changed since then. */
  function leavesFrom(whose: Reader, id: number, day: string) {
    const from = standings.presentDay(whose)
    const place = only({ ...standings.lasting(whose, day), ...putRight(whose) }, PLACE)
    if (changedIn(place, { ...place, ...standings.known(whose, from) }).length)
      standings.write(
        people.staff(whose.staff_id)!,
        { from, change: { has_left: 1, ...place }, cause: id },
        {},
      )
  }
  const placeAsKnown = (staff: Staff) =>
    employees.writeDown(staff, staff.staff_id, only(standings.known(staff), PLACE))
  people.changes((staff, before) => {
    if (staff.staff_status === LEFT && before.staff_status !== LEFT) placeAsKnown(staff)
  })
  /** They end with him, or on the days that were written down. His record keeps which these were. */
  function endContracts(me: Reader, id: number) {
    const { staff_id, dimission_time, contract_dimission: wanted } = store.one(me, id)
    const contract_dimission = runningContracts(me, staff_id).flatMap(({ staff_contract_id }) => {
      const end = wanted
        ? wanted.find((one) => one.staff_contract_id === staff_contract_id)
        : { staff_contract_id, contract_dimission_date: dimission_time }
      return end?.contract_dimission_date ? end : []
    })
    for (const end of contract_dimission) contracts.change(me, end)
    store.change(me, { staff_dimission_id: id, contract_dimission })
  }

  employees.departureCorrected((me, staff_id) => {
    const file = employees.one(me, staff_id)
    const { dimission_time: day, dimission_reason } = file
    const [one] = store.all(me, { staff_id, state: 'left', is_latest: 1 })
    if (!one) return
    const { staff_dimission_id, dimission_time: before } = one
    const stayed_until = one.stayed_until === before ? day : one.stayed_until
    store.change(me, { staff_dimission_id, ...movedTo(one, day), stayed_until, dimission_reason })
    if (day === before) return
    const whose = { ...me, staff_id }
    const isPlaceCorrected = changedIn(only(standings.lasting(whose, before), PLACE), file).length > 0
    goesOn(me, staff_dimission_id, day)
    if (!isPlaceCorrected) {
      leavesFrom(whose, staff_dimission_id, day)
      placeAsKnown(people.staff(staff_id)!)
    }
    for (const { staff_contract_id, contract_dimission_date } of contracts.of(me, staff_id))
      if (contract_dimission_date === before)
        contracts.change(me, { staff_contract_id, contract_dimission_date: day })
    departures.undone.tell(people.staff(staff_id)!, [day, before].toSorted()[0]!)
  })

  // His present stay, or the one that was his last, began then.
  people.firstDayChanged((staff, before) => {
    const [one] = store.all(staff, { staff_id: staff.staff_id, is_latest: 1 })
    if (one?.entry_time !== before || (one.state === 'left' && staff.staff_status !== LEFT)) return
    store.change(staff, { staff_dimission_id: one.staff_dimission_id, entry_time: staff.entry_date })
  })

  /** What he had signed before he left, and kept, has an end when he begins anew. */
  function endFormer(staff: Staff) {
    const { staff_id } = staff
    const [left] = store.all(staff, { staff_id, state: 'left', is_latest: 1 })
    for (const { staff_contract_id, contract_status, start_date } of left
      ? contracts.of(staff, staff_id)
      : [])
      if (contract_status !== ContractState.expired && start_date < left!.dimission_time)
        contracts.change(staff, { staff_contract_id, contract_dimission_date: left!.dimission_time })
  }

  /** It doesn't come, or is taken back. */
  function drop(me: Reader, id: number, employee_status?: number) {
    const one = store.one(me, id)
    const { state, staff_id } = one
    if (state === 'dropped' || state === 'returned') return
    const hasLeft = state === 'left'
    store.change(me, { staff_dimission_id: id, state: hasLeft ? 'returned' : 'dropped' })
    due.drop({ id, customer_id: me.customer_id })
    standings.undo(me, id)
    if (handoverOf(me, staff_id)) handovers.clear(me, { staff_id })
    if (employees.files.all(me, { staff_id }).length)
      employees.carryOut(me, staff_id, withoutIt(me, one, employee_status))
    if (hasLeft) {
      departures.takeBack(people.staff(staff_id)!, one.dimission_time)
      resumeContracts(me, one)
    }
    contracts.settle({ ...me, staff_id })
    approvals.takeBack(me, one.staff_approval_id)
  }
  /** What he is without it, also by what has come due since then, unless somebody makes something else of him. */
  function withoutIt(me: Reader, one: Resignation, employee_status?: number): EmployeeChanges {
    const { state, staff_id, status_before } = one
    const { staff_status } = people.staff(staff_id)!
    const wasGoing = isGoing(staff_status)
    // He may have become something else between his last day and the one on which that was entered.
    const [entered = ''] = [stayedUntil(one), one.create_time.slice(0, 10)].toSorted().reverse()
    const before = wasGoing ? statusOn({ ...me, staff_id }, one, entered) : staff_status
    const isOther = employee_status && employee_status !== before
    return {
      ...(wasGoing && { employee_status: status_before, ...jobChanges.present(me, staff_id) }),
      ...(isOther && { employee_status }),
      ...(state !== 'asked' && { dimission_time: '' }),
      ...(state === 'left' && { dimission_reason: 0, is_black: 0 }),
    }
  }
  /** Those that ended with him go on. */
  function resumeContracts(me: Reader, { staff_id, dimission_time, contract_dimission }: Resignation) {
    for (const { staff_contract_id, ...contract } of contracts.of(me, staff_id)) {
      const ended = contract_dimission?.some((one) => one.staff_contract_id === staff_contract_id)
      // Those that were written down since then ended with him, too.
      const isLater = contract.create_time.slice(0, 10) >= dimission_time
      if (ended || (isLater && contract.contract_dimission_date === dimission_time))
        contracts.change(me, { staff_contract_id, contract_dimission_date: '' })
    }
  }

  service.steps('resignations', [
    // Whoever left before anybody wrote it down.
    () =>
      service.db
        .prepare<[], { staff_id: number; customer_id: number }>(
          `SELECT staff_id, customer_id FROM employee_files JOIN staff USING (staff_id, customer_id)
           WHERE staff_status = ${LEFT}`,
        )
        .all()
        .forEach(({ staff_id, customer_id }) => {
          const me = { staff_id: 0, customer_id }
          const { dimission_time, dimission_reason } = employees.one(me, staff_id)
          const left = { state: 'left', dimission_from: '花名册', dimission_time, dimission_reason }
          write(me, { staff_id, ...left, expect_dimission_date: dimission_time, apply_date: dimission_time })
        }),
    // The files of those who are to leave didn't say when.
    () => {
      for (const { customer_id } of people.companies())
        for (const { staff_id, dimission_time } of store.all(
          { customer_id, staff_id: 0 },
          { state: 'leaving' },
        ))
          if (employees.find({ customer_id, staff_id }, staff_id))
            employees.writeDown({ customer_id, staff_id }, staff_id, { dimission_time })
    },
    // From which day on people aren't there was to be read here only.
    () => {
      for (const { customer_id } of people.companies())
        for (const one of store.all(
          { customer_id, staff_id: 0 },
          { state: ['leaving', 'left'], is_latest: 1 },
        )) {
          const { staff_dimission_id: id, staff_id, state, dimission_time } = one
          if (state === 'left' && people.staff(staff_id)!.staff_status !== LEFT) continue
          goesOn({ customer_id, staff_id: 0 }, id, dimission_time)
          if (state === 'leaving') due.at(dimission_time, { id, customer_id })
        }
    },
  ])

  return {
    store,
    handovers,
    handoverOf,
    heirOf,
    pending,
    write,
    settle,
    plan,
    drop,
    row,
    runningContracts,
    /** The last day on which whoever is leaving could be made a regular employee. */
    stayedUntil(me: Reader, staff_id: number) {
      const one = pending(me, staff_id)
      return one ? stayedUntil(one) : ''
    },
    find: (me: Reader, staff_approval_id: number) =>
      staff_approval_id ? store.all(me, { staff_approval_id })[0] : undefined,
    /** Its request was refused or taken back. */
    undone: (staff_approval_id: number, me: Reader) =>
      void store.all(me, { staff_approval_id }).forEach((one) => drop(me, one.staff_dimission_id)),
  }
}
export type Resignations = ReturnType<typeof openResignations>
