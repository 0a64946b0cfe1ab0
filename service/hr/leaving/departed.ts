/*
 * Serves the calls about people who have already left: cancelling the departure, changing the
 * blacklist mark, hiring again and noting a recall. All but the recall note go through `whoLeft`,
 * which finds the latest finished departure or refuses. Cancelling drops that departure. Hiring
 * again keeps it and adds a candidate tied to the old `staff_id`, whose induction then begins.
 */
import { type Member, refuse } from '../../frame.ts'
import { dictionary } from '../../ground/dictionaries.ts'
import { mobileNumber, mustName } from '../../ground/written.ts'
import type { House } from '../../house.ts'
import { mustDate, num, orDate, orNum, orText } from '../../input.ts'
import { LEFT, PROBATION } from '../../people/directory.ts'
import type { Employees } from '../employees/employees.ts'
import { RegistrationState } from '../entry/candidate-fields.ts'
import type { Candidates } from '../entry/candidates.ts'
import type { Inductions } from '../entry/inductions.ts'
import { checkStaying, type Resignations, staying } from './resignations.ts'

/** Whether somebody is married, as the form for those who come back has it, and what his file calls that. */
const MARRIAGES: Record<string, number> = { 0: 5, 1: 6 }

/** What is done about those who have left: they come back, never left, or had better not return. */
export function departed(
  { service, people, options }: House,
  {
    employees,
    candidates,
    inductions,
    resignations,
  }: {
    employees: Employees
    candidates: Candidates
    inductions: Inductions
    resignations: Resignations
  },
) {
  const { store } = resignations
  const { get, post } = service.for('resign_employee')
  const call = (name: string) => `desktop/hr.StaffDimission/${name}`

  // A departure on record isn't enough, because it outlasts a new start; the present status must
  // be `LEFT` as well.
  const whoLeft = (me: Member, staff_id: number) => {
    const one = store.all(me, { staff_id, state: 'left', is_latest: 1 })[0]
    return one && people.staff(staff_id)!.staff_status === LEFT ? one : refuse('该员工未离职，请刷新后查看')
  }
  const cancelDimission = get(call('cancelDimission'), { staff_id: num }, (me, { staff_id }) => ({
    employeeType: whoLeft(me, staff_id).employeeType,
    employee_status_list: staying(),
  }))
  post(
    call('cancelDimission'),
    { staff_id: num, employee_status: orNum() },
    (me, { staff_id, employee_status }) => {
      checkStaying(employee_status)
      const { real_name, staff_dimission_id } = whoLeft(me, staff_id)
      // Who is being hired again is a pending candidate whose `worked_as` is his old id.
      // Cancelling now would have him back and about to begin at once, so that entry must be given
      // up first.
      if (candidates.store.all(me, { state: 'pending' }).some(({ worked_as }) => worked_as === staff_id))
        refuse(`${real_name}已在待入职名单中，请先放弃入职`)
      checkNumber(me, staff_id)
      // Comes after all the checks, so a refusal leaves the departure as it was.
      resignations.drop(me, staff_dimission_id, employee_status)
    },
  )
  /** He is called on the number that he had, or else on his own, unless colleagues have both by now. */
  function checkNumber({ customer_id }: Member, staff_id: number) {
    const { staff_account_id, mobile, real_name } = people.staff(staff_id)!
    // Empty numbers are dropped. One free number is enough, and who has no number at all passes.
    const numbers = [mobile, people.account(staff_account_id)!.mobile].filter(Boolean)
    const theirs = people.colleagues(customer_id).map((one) => one.mobile)
    if (numbers.length && numbers.every((one) => theirs.includes(one)))
      refuse(`${real_name}的手机号${mobile}已由其他员工使用，请先在花名册中更换其手机号`)
  }
  get(call('removeBlack'), { staff_id: num, is_black: orNum() }, (me, { staff_id, is_black }) => {
    whoLeft(me, staff_id)
    // 1 sets the mark; any other number, or none, clears it.
    employees.change(me, staff_id, { is_black: Number(is_black === 1) })
  })

  const backToJob = get(call('backToJob'), { staff_id: num }, (me, { staff_id }) => {
    whoLeft(me, staff_id)
    const info = employees.one(me, staff_id)
    // The dates of the former employment are blanked, so the form doesn't offer them for the new
    // one.
    const blank = { entry_time: '', to_formal_time: '', company_age_start_time: '' }
    // Reads the table backwards: 6 in the file gives '1', 5 gives '0', and anything else leaves
    // the field empty.
    const marriage = Object.keys(MARRIAGES).find((told) => MARRIAGES[told] === info.marriage) ?? ''
    return {
      info: { ...info, ...blank, marriage, employee_status1: PROBATION, is_register: 0 },
      probation_type_list: dictionary('试用时间'),
      ...options.dropDown(
        me,
        'employee_type_list',
        'contract_company_list',
        'job_list',
        'post_list',
        'depart_list',
      ),
      employee_status_list: staying(),
    }
  })
  post(
    call('backToJob'),
    {
      staff_id: num,
      real_name: mustName('请输入姓名'),
      mobile: mobileNumber('请输入手机号'),
      id_card: orText(),
      sex: orNum(),
      marriage: orText(),
      mailbox: orText(),
      entry_time: mustDate('请选择入职日期'),
      probation_type: orNum(),
      to_formal_time: orDate,
      company_age_start_time: orDate,
      employee_status1: orNum(),
      employee_type: orNum(),
      customer_contract_company_id: orNum(),
      job_id: orNum(),
      depart_id: orNum(),
      post_id: orNum(),
      is_register: orNum(),
    },
    (me, { staff_id, employee_status1, to_formal_time, id_card, marriage, ...offer }) => {
      whoLeft(me, staff_id)
      checkStaying(employee_status1)
      const { entry_time, is_register, mailbox, sex } = offer
      // What this form doesn't know of, such as a divorce, stays.
      const married = marriage in MARRIAGES ? { marriage: MARRIAGES[marriage]! } : {}
      // Refuses a first day before the last departure while nothing has been written yet.
      employees.checkReturn(staff_id, entry_time)
      const register_status = is_register ? RegistrationState.sent : RegistrationState.notSent
      const place = { employee_status: employee_status1, expect_to_formal_time: to_formal_time }
      // `worked_as` is what makes this a return instead of a new employee, and what the cancelling
      // call above looks for.
      const id = candidates.add(me, {
        ...{ ...offer, ...place, ...married, id_card, register_status },
        ...{ expect_entry_date: entry_time, worked_as: staff_id, added_by: me.real_name },
      })
      // These details reach the file at once, while name, mobile number and post travel with the
      // candidate.
      employees.change(me, staff_id, { ...married, id_card, mailbox, sex })
      // With a later `entry_time` he still counts as having left until that day comes.
      inductions.begin(me, id, { entry_time })
    },
  )

  // No message leaves this machine, so it is only written down.
  post(call('sendRecallNotice'), { staff_dimission_id: num }, (me, { staff_dimission_id }) =>
    store.change(me, { staff_dimission_id, recall_time: service.clock.stamp() }),
  )

  return { cancelDimission, backToJob }
}
