/*
 * Registers the approval by which somebody resigns and the desktop calls that write a resignation
 * down, edit it, confirm it or give it up. A request goes through the approval's read, which
 * checks it and builds the lines to show, and is then stored by write under the approval's id. The
 * later calls look up the pending resignation through open, change its row in the store shared
 * with resignations, and then have it planned again. That order matters, since plan is given only
 * the id and not the new values.
 */
import { ApprovalStatus, ApprovalType } from '../../approval/codes.ts'
import { consentFields, type Input } from '../../approval/requests/request.ts'
import { type Member, refuse, say } from '../../frame.ts'
import { choiceTitle } from '../../ground/dictionaries.ts'
import type { House } from '../../house.ts'
import { ids, mustDate, num, orDate, orNum, orText } from '../../input.ts'
import { LEFT } from '../../people/directory.ts'
import type { Employees } from '../employees/employees.ts'
import { checkLastDay, checkNoOwner, type PeopleKnown } from '../employees/people-known.ts'
import { contractEnds, movedTo, writtenResignation } from './resignation-records.ts'
import { checkStaying, type Resignations, staying } from './resignations.ts'
import type { PersonnelSettings } from '../settings.ts'

/** Where a resignation comes from that somebody has asked for himself. */
const OWN = '员工申请'
/**
 * Labels for the is_black numbers of the form; another number shows as an empty text in the
 * approval.
 */
const BLACKLIST: Record<number, string> = { 1: '加入黑名单', 2: '不加入黑名单' }
const INHERITED =
  '离职生效后，待处理的审批、组织负责人、考勤负责人及排班等由所选交接人接手；管理权限只转交给离职安全检测中指定的交接人'

/** What becomes of the contracts of those who leave together. */
const ContractRule = { withThem: 1, onDay: 2, stay: 3 } as const

/** People who are leaving: they ask to, or the department writes it down; it is confirmed, or they stay after all. */
export function leaving(
  house: House,
  {
    employees,
    known: { about, known },
    resignations,
    settings,
  }: {
    employees: Employees
    known: PeopleKnown
    resignations: Resignations
    settings: PersonnelSettings
  },
) {
  const { service, options, approvals } = house
  const { store } = resignations
  // A function rather than a value, so that each call gets the current day and not the day on
  // which the service was set up.
  const today = () => service.clock.today()

  // The fields named after writtenResignation replace its own of the same name, so here the
  // planned day must be given.
  const resignation = approvals.register({
    type: ApprovalType.resignation,
    call: 'sendDimissionApproval',
    fields: {
      ...writtenResignation,
      applicant: num,
      mobile: orText(),
      expect_dimission_date: mustDate('请选择计划离职日期'),
      dimission_reason: num,
    },
    settings: (me) => ({
      info: known(me, me.staff_id),
      open_black_list: 1,
      dimission_reason_list: options.dropDown(me, 'dimission_reason_list').dimission_reason_list,
    }),
    // Refuses before anything is written: first on the person, then on the day, then on the heir.
    // An unknown reason is refused while the lines are built, because its title comes back empty.
    read(form, me) {
      const staff = whoMayLeave(me, form.applicant)
      checkLastDay(staff, '计划离职日期', form.expect_dimission_date, today())
      const heir = heirFor(me, staff.staff_id, form.inherit_staff_id)
      return {
        staff_id: staff.staff_id,
        condition: { staff_id: staff.staff_id },
        // Nobody is made to leave without knowing of it.
        informed: staff.staff_id === me.staff_id ? [] : [staff.staff_id],
        lines: [
          ['applicant', '申请人', staff.real_name],
          ['depart_cn', '所在部门', staff.depart_name],
          ['entry_time', '入职日期', staff.entry_date],
          ['expect_dimission_date', '计划离职日期', form.expect_dimission_date],
          [
            'dimission_reason',
            '离职原因',
            choiceTitle('离职原因', form.dimission_reason) || refuse('请选择离职原因'),
          ],
          ['is_black', '离职黑名单', BLACKLIST[form.is_black] ?? ''],
          ['inherit_staff_id', '离职转让人', heir?.real_name ?? ''],
          ['remarks', '备注', form.remarks],
        ],
      }
    },
    // read has let an open resignation through only where the person's own request may replace it.
    // The old one is dropped before the new one is written, so that the two aren't pending side by
    // side.
    sent(id, form, me) {
      const open = resignations.pending(me, form.applicant)
      if (open) resignations.drop(me, open.staff_dimission_id)
      write(id, form, me)
    },
    // Settles the row that sent wrote for this approval. If none is found under the id, the row is
    // written now from the form and settled at once.
    approved: (id, form, me) =>
      resignations.settle(me, resignations.find(me, id)?.staff_dimission_id ?? write(id, form, me)),
    // It is for the personnel department to have somebody back.
    revoking(id, me) {
      const one = resignations.find(me, id)
      if (one?.state === 'left') refuse(`${one.real_name}已离职，不能撤销，请联系人事办理撤销离职`)
    },
    undone: resignations.undone,
  })
  // Gives back the staff record or refuses. The page that opens the form and the approval's read
  // both use it, so the same people are turned away at both points.
  function whoMayLeave(me: Parameters<typeof about>[0], staff_id: number) {
    const staff = about(me, staff_id)
    checkNoOwner(staff)
    if (staff.staff_status === LEFT) refuse(`${staff.real_name}已离职`)
    // An open resignation passes only if three things hold: the person is asking for himself, it
    // is still in the state 'asked', and it didn't come from his own request. A second request of
    // his own is therefore refused, and so is one made by somebody else.
    const open = resignations.pending(me, staff_id)
    // What others have asked for him gives way to his own request, until it is granted.
    if (open && !(me.staff_id === staff_id && open.state === 'asked' && open.dimission_from !== OWN))
      refuse(`${staff.real_name}的离职正在办理中`)
    return staff
  }
  /** Nobody inherits from himself. */
  function heirFor(me: Parameters<typeof about>[0], staff_id: number, heir: number) {
    if (heir === staff_id) refuse('交接人不能是离职人员本人')
    const staff = heir ? about(me, heir) : undefined
    if (staff?.staff_status === LEFT) refuse(`交接人${staff.real_name}已离职，请重新选择`)
    return staff
  }
  // Turns the approval's form into a row: applicant becomes staff_id, and mobile is taken out so
  // that it isn't stored. Whether the person himself is acting decides the origin, which
  // whoMayLeave compares with OWN later on.
  function write(
    staff_approval_id: number,
    { applicant: staff_id, mobile: _, ...form }: Input<typeof resignation.fields>,
    me: Parameters<typeof about>[0],
  ) {
    const dimission_from = me.staff_id === staff_id ? OWN : '人事办理'
    // The form is spread first so that the values worked out here win. A missing apply_date
    // becomes today; is_black 1 stays 1, while 2 becomes 0.
    return resignations.write(me, {
      ...form,
      staff_id,
      staff_approval_id,
      dimission_from,
      apply_date: form.apply_date || today(),
      // Some forms say no with a number of its own.
      is_black: Number(form.is_black === 1),
    })
  }

  const { get, post } = service.for('resign_employee')
  const call = (name: string) => `desktop/hr.StaffDimission/${name}`

  const headOf = (me: Member, staff_id: number) => {
    const { real_name, employeeType, employeeStatus, depart_id, is_black } = employees.one(me, staff_id)
    const { customer_id } = me
    return { staff_id, customer_id, real_name, employeeType, employeeStatus, depart_id, is_black }
  }
  const reasons = (me: Member) => options.dropDown(me, 'dimission_reason_list')
  // The pending resignation, or a refusal if there is none, so callers needn't handle a missing
  // one.
  const open = (me: Member, staff_id: number) =>
    resignations.pending(me, staff_id) ??
    refuse(`${about(me, staff_id).real_name}没有待处理的离职，请刷新后查看`)

  /** Whether nobody leaves without consent. */
  const approval_switch = (customer_id: number) => ({
    approval_out_require: settings.get(customer_id, 'approval of resignations', 0),
  })
  const handleDimission = get(call('handleDimission'), { staff_id: num }, (me, { staff_id }) => ({
    info: headOf(me, whoMayLeave(me, staff_id).staff_id),
    inherit_info: { desc: INHERITED },
    open_black_list: 1,
    approval_switch: approval_switch(me.customer_id),
    ...reasons(me),
  }))
  // One path for both ways of leaving: with an approval_status the consent details are handed to
  // carryOut, without one it gets undefined. The second way is refused when the customer's setting
  // requires approval.
  post(
    call('handleDimission'),
    { ...writtenResignation, ...consentFields, staff_id: num },
    (me, { staff_id: applicant, approval_status, approved_by, cc, ...form }, sent) => {
      if (!form.expect_dimission_date || !form.salary_settlement_date) refuse('请选择日期')
      if (!approval_status && approval_switch(me.customer_id).approval_out_require) refuse('离职需要审批')
      approvals.carryOut(
        me,
        resignation,
        { ...form, applicant, mobile: '' },
        approval_status ? { approved_by, cc, files: sent } : undefined,
      )
      return say(approval_status ? '已发起审批' : '操作成功')
    },
  )

  // Uses open and not whoMayLeave, which would refuse the very people who have a resignation to
  // edit.
  const editDimission = get(call('editDimission'), { staff_id: num }, (me, { staff_id }) => ({
    info: headOf(me, staff_id),
    dimission_info: resignations.row(me, open(me, staff_id)),
    ...reasons(me),
  }))
  // Taking these fields out of the accepted input keeps an edit from changing the blacklist mark,
  // the heir and the two insurance end dates.
  const { is_black: _black, inherit_staff_id: _heir, ...edited } = writtenResignation
  const { social_security_end_date: _social, provident_fund_end_date: _fund, ...dates } = edited
  post(call('editDimission'), { ...dates, staff_id: num }, (me, { staff_id, ...changes }) => {
    const one = open(me, staff_id)
    const { staff_dimission_id, staff_approval_id, expect_dimission_date } = one
    // Once an approval is attached, the row has to stay as it was put to the approvers.
    if (staff_approval_id) refuse('该离职已发起审批，不能修改')
    const { expect_dimission_date: day } = changes
    if (!day || !changes.apply_date || !changes.salary_settlement_date) refuse('请选择日期')
    checkLastDay(about(me, staff_id), '计划离职日期', day, today())
    // Undefined when the planned day is unchanged, and spreading undefined adds nothing. If the
    // plan moves from the 10th to the 20th, movedTo gets the 20th, and its fields come last so
    // that they override the form's.
    const dimission_time = day === expect_dimission_date ? undefined : day
    store.change(me, { staff_dimission_id, ...changes, ...(dimission_time && movedTo(one, dimission_time)) })
    resignations.plan(me, staff_dimission_id)
  })

  const confirmDimission = get(call('confirmDimission'), { staff_id: num }, (me, { staff_id }) => {
    const one = open(me, staff_id)
    const { dimission_time, contract_dimission } = one
    // Without a stored list the map is empty and each running contract is shown ending on
    // dimission_time. With a list, a contract shows its own date, or an empty one if it isn't in
    // the list; an empty list therefore differs from null.
    const ends = new Map(
      contract_dimission?.map((end) => [end.staff_contract_id, end.contract_dimission_date]),
    )
    return {
      // What was ticked when it was written down holds until somebody changes it here.
      info: { ...headOf(me, staff_id), is_black: one.is_black },
      dimission_info: resignations.row(me, one),
      open_black_list: 1,
      inherit_info: { can_inherit: 1, desc: INHERITED },
      contract_info: {
        list: resignations.runningContracts(me, staff_id).map((contract) => ({
          ...contract,
          contract_dimission_date: contract_dimission
            ? (ends.get(contract.staff_contract_id) ?? '')
            : dimission_time,
        })),
      },
      ...reasons(me),
    }
  })
  /** Consent that is still to come can't be passed by. */
  function checkConsent({ staff_approval_id, real_name }: ReturnType<typeof open>) {
    if (approvals.store.get(staff_approval_id)?.approval_status === ApprovalStatus.running)
      refuse(`${real_name}的离职审批尚未通过`)
  }
  post(
    call('confirmDimission'),
    {
      ...writtenResignation,
      staff_id: num,
      dimission_time: mustDate('请选择日期'),
      apply_date: mustDate('请选择日期'),
      salary_settlement_date: mustDate('请选择日期'),
      contract_dimission: contractEnds,
    },
    (me, { staff_id, ...confirmed }) => {
      const one = open(me, staff_id)
      checkConsent(one)
      checkLastDay(about(me, staff_id), '实际离职日期', confirmed.dimission_time, today())
      // Called for its refusals alone; the heir's id is already among the confirmed fields.
      heirFor(me, staff_id, confirmed.inherit_staff_id)
      const { staff_dimission_id, expect_dimission_date } = one
      // The planned day comes last so that the stored one is kept whatever the form sends; the
      // actual day goes into dimission_time.
      store.change(me, { staff_dimission_id, ...confirmed, expect_dimission_date })
      resignations.plan(me, staff_dimission_id)
    },
  )
  // Confirms several people with today as their last day. Each is checked, changed and planned
  // before the next one's turn.
  post(
    call('batchConfirmDimission'),
    { staff_id: ids, dimission_contract_type: orNum(1), cancel_contract_date: orDate },
    (me, { staff_id: chosen, dimission_contract_type: rule, cancel_contract_date }) => {
      if (!chosen.length) refuse('请先选择员工')
      if (rule === ContractRule.onDay && !cancel_contract_date) refuse('请选择解除合同的日期')
      for (const staff_id of chosen) {
        const one = open(me, staff_id)
        checkConsent(one)
        const { staff_dimission_id } = one
        // Contracts are looked up only for rule 2, where each gets the chosen date. Rule 1 stores
        // null, which the confirmation page reads as ending with the person; rule 3 leaves the
        // list empty, so no contract is given an end.
        const running = rule === ContractRule.onDay ? resignations.runningContracts(me, staff_id) : []
        store.change(me, {
          staff_dimission_id,
          dimission_time: today(),
          contract_dimission:
            rule === ContractRule.withThem
              ? null
              : running.map(({ staff_contract_id }) => ({
                  staff_contract_id,
                  contract_dimission_date: cancel_contract_date,
                })),
        })
        resignations.plan(me, staff_dimission_id)
      }
    },
  )

  const giveUpDimission = get(call('giveUpDimission'), {}, () => ({ employee_status_list: staying() }))
  post(
    call('giveUpDimission'),
    { staff_id: num, employee_status: orNum() },
    (me, { staff_id, employee_status }) => {
      // The status to return to is checked before the resignation is dropped, so a refusal here
      // leaves it pending.
      checkStaying(employee_status)
      resignations.drop(me, open(me, staff_id).staff_dimission_id, employee_status)
    },
  )

  // Only the reading calls are handed back; the posts are registered above and need no handle.
  return { handleDimission, editDimission, confirmDimission, giveUpDimission }
}
