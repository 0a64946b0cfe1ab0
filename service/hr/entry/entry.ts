/*
 * Registers the calls with which the personnel department handles candidates: adding or importing
 * them, listing, editing, giving up and bringing back, induction, and opening the client. The
 * handlers check and shape what is sent, while candidates, inductions and approvals hold the
 * records and carry out the changes. A single induction is turned into a request by askedFor and
 * goes through approvals.carryOut; the batch goes straight to inductions.begin and is therefore
 * refused while entries need consent. Lists of candidates get their lines from row, and forms get
 * theirs from formOf, which leaves out the candidate's secret.
 */
import { type Member, refuse, say, type Tell } from '../../frame.ts'
import { APPROVALS } from '../../approval/approvals.ts'
import { APPROVAL_STATUS_NAMES, ApprovalStatus } from '../../approval/codes.ts'
import { consentFields } from '../../approval/requests/request.ts'
import { choiceTitle } from '../../ground/dictionaries.ts'
import { paged, paging } from '../../ground/pages.ts'
import { personName } from '../../ground/person-name.ts'
import { readAll, readSheet, refuseRows, tellUnread, whatIsKnown } from '../../ground/workbooks.ts'
import { day } from '../../ground/written.ts'
import type { House } from '../../house.ts'
import { ids, must, num, orDate, orNum, orText } from '../../input.ts'
import { hasClient, LEFT } from '../../people/directory.ts'
import { entryFields, offerFields, RegistrationState } from './candidate-fields.ts'
import type { Candidate, Candidates } from './candidates.ts'
import { addDays, isDay } from '../../ground/days.ts'
import { employeeCells, placesOf, toldIn } from '../employees/employee-sheet.ts'
import type { Employees } from '../employees/employees.ts'
import { asSent, fileChange } from '../file/file-change.ts'
import { askedFor, type EntryRequest } from './entry-request.ts'
import { firstCandidates } from './first-candidates.ts'
import type { Inductions } from './inductions.ts'
import { checkNotGoing, checkStaying, staying } from '../leaving/resignations.ts'
import type { PersonnelSettings } from '../settings.ts'

/** Who came within so many days is new. */
const NEW_FOR = 90

/** What a sheet can say of those who are to come. */
const OFFERED = ['sex', 'mailbox', 'post_name', 'job_name', 'employee_type', 'work_location']

/** How lists of people who are to come, or have just come, are narrowed. */
const hireQuery = {
  ...paging,
  search_value: orText(),
  post_id: orNum(),
  start_date: orDate,
  end_date: orDate,
  register_status: orNum(),
  employee_type: orNum(),
}

/** The personnel department takes people on: from the first line about a candidate to his opened client. */
export function entry(
  house: House,
  {
    employees,
    candidates,
    inductions,
    request,
    settings,
  }: {
    employees: Employees
    candidates: Candidates
    inductions: Inductions
    /**
     * The approval kind registered by entryRequest. Induction hands it to carryOut together with
     * the form, so the two must agree on the form's fields.
     */
    request: EntryRequest
    settings: PersonnelSettings
  },
) {
  const { service, people, options, approvals, jobs } = house
  // Both are bound to the same right that settledWith asks for in the entry request.
  const { get, post } = service.for('entry_employee')
  const call = (name: string) => `desktop/hr.StaffEmployee/${name}`
  const one = { staff_employee_id: num }
  const some = { staff_employee_id: ids }

  // The update can run again without harm, since whoever has been set to 2 no longer matches
  // opened = 1. In its last condition AND binds before OR: a log entry later than the candidate
  // counts by itself, one of the same moment counts only where is_register is 0.
  service.steps('candidates', [
    () => firstCandidates(house, candidates),
    // Who began without the client has it because somebody opened it for him; not so who was asked to register later.
    `UPDATE staff SET opened = 2 WHERE opened = 1 AND staff_id IN (
       SELECT hired FROM candidates one JOIN file_log l ON l.customer_id = one.customer_id AND l.staff_id = hired
       WHERE one.data ->> 'planned_by' > 0
         AND (l.data ->> 'content' LIKE '%新增了员工' OR l.data ->> 'content' LIKE '%办理了重新入职')
         AND (l.create_time > one.create_time OR l.create_time = one.create_time AND one.data ->> 'is_register' = 0))`,
  ])

  const lists = (me: Member) => options.places(me)

  function row(me: Member, candidate: Candidate) {
    const { depart_id, post_id, hired, employee_type, register_status } = candidate
    const { real_name, mobile, mailbox } = candidates.asKnown(me, candidate)
    const approval = candidates.approvalOf(candidate)
    if (approval) service.news.read(me.customer_id, APPROVALS, approval.promoter)
    // Without an approval the id falls back to 0 and the status stays undefined, so the line below
    // carries approval_status 0, a null staffApproval and an empty status name. With approval 12
    // its approval_status is 1: that field tells whether there is an approval, and how it stands
    // is told by staffApproval.
    const { staff_approval_id = 0, approval_status } = approval ?? {}
    const state = { pending: '待入职', hired: '已入职', 'given up': '放弃入职' }[candidate.state]
    // A post that is no longer among the company's posts keeps its id in the line and gets an
    // empty name.
    const post = people.posts(me.customer_id).find((known) => known.post_id === post_id)
    return {
      staff_employee_id: candidate.staff_employee_id,
      staff_id: hired,
      ...{ real_name, mobile, mailbox, avatar: '' },
      expect_entry_date: candidate.expect_entry_date,
      entry_date: candidate.entry_time,
      is_auto: candidate.is_auto,
      is_register: candidate.is_register,
      department: { depart_id, depart_name: people.department(depart_id)?.depart_name ?? '' },
      post: { post_id, post_name: post?.post_name ?? '' },
      registerStatus: {
        dictionary_id: register_status,
        title: choiceTitle('入职登记状态', register_status),
      },
      employeeType: { dictionary_id: employee_type, title: choiceTitle('员工类型', employee_type) },
      employee_status_cn: state,
      approval_status: Number(staff_approval_id > 0),
      staffApproval: approval ? { staff_approval_id, approval_status } : null,
      approval_status_cn: approval_status ? APPROVAL_STATUS_NAMES[approval_status] : '',
      adminUser: { username: candidate.added_by || '自助入职' },
      remarks: candidate.give_up_remarks,
    }
  }

  // Both lists run the same handler and differ only in the state they ask the store for.
  for (const [name, state] of [
    ['list', 'pending'],
    ['giveUpList', 'given up'],
  ] as const)
    get(call(name), hireQuery, (me, { start_date, end_date, ...query }) => {
      // The keys after the spread replace those of the query, so they have to stay below it.
      // Numbers left at 0 go in as empty strings, not as a search for id 0.
      const found = candidates.store.list(me, {
        ...query,
        search_value: personName(query.search_value),
        state,
        post_id: query.post_id || '',
        register_status: query.register_status || '',
        employee_type: query.employee_type || '',
        expect_entry_date: { from: start_date, to: end_date },
      })
      return { list: { ...found, data: found.data.map((candidate) => row(me, candidate)) } }
    })

  const recent = get(
    'desktop/hr.Staff/recentlyList',
    hireQuery,
    (me, { start_date, end_date, register_status, ...query }) => {
      employees.takeIn(me)
      // Whoever looks for somebody by name finds him, however long he has been here.
      const asked = start_date || end_date || query.search_value.trim()
      // With no dates and no name the list starts 90 days back: on 1 April of a common year, from
      // 1 January. Any one of the three switches that off, and start_date then applies as sent,
      // even when empty. Narrowing by post or employee type alone keeps the 90 days.
      const found = employees.files
        .all(me, {
          ...query,
          entry_start_time: asked ? start_date : addDays(service.clock.today(), -NEW_FOR),
          entry_end_time: end_date,
        })
        .filter((employee) => employee.employee_status !== LEFT)
        .map((employee) => {
          // An employee without a candidate record counts as not sent. The status is worked out
          // here and is not part of the file query, which is why register_status is taken out of
          // the query and filtered below.
          const status = candidates.of(me, employee.staff_id)?.register_status ?? RegistrationState.notSent
          return {
            ...employee,
            registerStatus: { dictionary_id: status, title: choiceTitle('入职登记状态', status) },
          }
        })
        .filter((employee) => !register_status || employee.registerStatus.dictionary_id === register_status)
        .toSorted((a, b) => b.entry_time.localeCompare(a.entry_time))
      // Pages are cut last, after the filters and the sorting by latest entry, so that pages and
      // totals match what is left.
      return { list: paged(found, query) }
    },
  )

  // Other forms of the department offer the same choices.
  service.for('hr_open').get(call('add'), {}, lists)

  post(call('add'), offerFields, (me, offer) => {
    const register_status = offer.is_register ? RegistrationState.sent : RegistrationState.notSent
    const staff_employee_id = candidates.add(me, { ...offer, register_status, added_by: me.real_name })
    return { staff_employee_id }
  })
  // Taken from candidates.add itself, so the import job follows whenever its parameter changes.
  type Offer = Parameters<typeof candidates.add>[1]
  // Each item of the job adds one candidate. The handler has no use for row, which merely travels
  // with the item.
  const expect = jobs.many(
    'import candidates',
    ({ me, offer }: { row: number; me: Member; offer: Offer }) => void candidates.add(me, offer),
  )
  post('desktop/excel.Excel/importStaffEmployee', whatIsKnown, (me, known, [file]) => async (tell: Tell) => {
    const unread: string[] = []
    const columns = {
      ...employeeCells(house, me, OFFERED),
      expect_entry_date: ['预计入职日期', day('预计入职日期')],
    } as const
    const sheet = await readSheet(file, columns, unread)
    tellUnread(unread, known)
    // All rows are turned into offers before the job starts, so a row that cannot be read stops
    // the import before the first candidate is added.
    const expected = await readAll(sheet, ({ row, expect_entry_date, ...cells }) => {
      const offer = placesOf(house, me, toldIn(cells))
      return { row, me, offer: { ...offer, expect_entry_date, added_by: me.real_name } }
    })
    await expect(expected, tell, refuseRows)
    return say(`已导入${sheet.rows.length}人`)
  })

  /** What forms get of him. */
  const formOf = ({ secret: _, ...candidate }: Candidate) => ({
    ...candidate,
    approval_status: Number(candidate.staff_approval_id > 0),
  })
  // The edit form and edit.run both see the candidate through this, so a change is measured
  // against the same view that the form was filled from.
  const known = (me: Member, id: number) => candidates.asKnown(me, candidates.store.one(me, id))
  get(call('edit'), one, (me, { staff_employee_id: id }) => ({ info: formOf(known(me, id)) }))
  // The check comes first, so a refused offer leaves the candidate as he was.
  const edit = fileChange(offerFields, (me, id, offer) => {
    candidates.checkOffer(me, id, offer)
    candidates.change(me, id, offer)
  })
  post(call('edit'), { ...asSent(edit), ...one }, (me, { staff_employee_id: id, ...given }, files) =>
    edit.run(me, id, given, files, known(me, id)),
  )

  post(
    call('giveUp'),
    { ...some, reason: orNum(), remarks: must('请输入备注') },
    (me, { staff_employee_id, reason, remarks }) => {
      // A reason is valid if the dictionary has a title for it; a number without one is refused
      // before anybody is given up.
      if (!choiceTitle('放弃入职原因', reason)) refuse('请选择放弃入职原因')
      candidates.giveUp(me, staff_employee_id, reason, remarks)
      return say('操作成功')
    },
  )
  post(call('modifyStatus'), some, (me, { staff_employee_id }) => {
    candidates.bringBack(me, staff_employee_id)
    return say('已移到待入职')
  })
  post(call('delete'), one, (me, { staff_employee_id }) => {
    candidates.remove(me, staff_employee_id)
    return say('删除成功')
  })

  /** Whether nobody begins without consent. */
  const approval_switch = (me: Member) => ({
    approval_in_require: settings.get(me.customer_id, 'approval of entries', 0),
  })
  // The setting defaults to 0, which lets everything pass; any other number refuses.
  const withoutApproval = (me: Member) =>
    void (approval_switch(me).approval_in_require && refuse('入职需要审批，请在“办理入职”中发起'))
  /** What was asked for in vain is there to be asked for again. */
  function settledBefore(candidate: Candidate) {
    // Only a pending candidate's approval counts. If it was approved, nothing is taken from it;
    // otherwise its settled answers come back, or undefined, which adds nothing when spread.
    const approval = candidate.state === 'pending' ? candidates.approvalOf(candidate) : undefined
    const { settled } = (approval?.content ?? {}) as { settled?: object }
    return approval?.approval_status === ApprovalStatus.approved ? {} : settled
  }

  const induction = get(call('induction'), one, (me, { staff_employee_id }) => {
    const candidate = candidates.store.one(me, staff_employee_id)
    // Earlier answers are spread last and so win over what the candidate's own record says.
    const info = { ...formOf(candidates.asSigned(me, candidate)), ...settledBefore(candidate) }
    return {
      info,
      ...lists(me),
      employee_status_list: staying(info.employee_status),
      personnel_rules_setting: settings.get(me.customer_id, 'rules', { employment_rules: 2, day_status: 2 }),
      approval_switch: approval_switch(me),
    }
  })
  post(
    call('induction'),
    { ...one, ...entryFields, ...consentFields },
    (me, { staff_employee_id, approval_status, approved_by, cc, ...settled }, files) => {
      // Here approval_status is the sender's wish to have the induction approved, not the state of
      // an approval.
      if (!approval_status) withoutApproval(me)
      if (!settled.entry_time) refuse('请选择实际入职日期')
      if (!settled.depart_id) refuse('请选择入职部门')
      const candidate = candidates.store.one(me, staff_employee_id)
      // Who works here already may be leaving, or have left since the form was opened.
      const { employee_status: now } = candidates.asSigned(me, candidate)
      // A status of 0, or the one he has now, is no change and skips both checks. A different one
      // must be among those for people who stay, and he must not be on his way out. Somebody who
      // has left is checked even if the form repeats his status.
      const isOther = settled.employee_status && settled.employee_status !== now
      if (isOther) checkStaying(settled.employee_status)
      if (isOther || now === LEFT) checkNotGoing(now)
      // The form carries staff_employee_id, which leads the request's read into settledWith and
      // its approved step into inductions.begin with the settled answers.
      const form = askedFor(candidate, settled, service.clock.today())
      approvals.carryOut(me, request, form, approval_status ? { approved_by, cc, files } : undefined)
      return say(approval_status ? '已发起入职审批' : '办理成功')
    },
  )
  post(call('batchInduction'), some, (me, { staff_employee_id: chosen }) => {
    withoutApproval(me)
    if (!chosen.length) refuse('请先选择员工')
    for (const id of chosen) {
      // Inside this loop one is the candidate and hides the field definition of the same name
      // above.
      const one = candidates.ready(me, id)
      const { state, expect_entry_date: entry_time } = one
      // Somebody already hired skips the return check and is begun with no entry date, so his
      // expected day is not put in place of the real one.
      if (state !== 'hired') candidates.checkReturn(me, one, entry_time)
      // Somebody else may have taken him on meanwhile, as of another day.
      inductions.begin(me, id, state === 'hired' ? {} : { entry_time })
    }
    return say('办理成功')
  })

  get(call('sendInductionRegistration'), some, (me, { staff_employee_id: chosen }) => {
    // Ids that the store doesn't find are dropped without a refusal: of three chosen with one
    // unknown, two are listed and total is 2.
    const found = chosen.flatMap((id) => candidates.store.find(me, id) ?? [])
    return { list: { data: found.map((candidate) => row(me, candidate)), total: found.length } }
  })
  post(call('sendInductionRegistration'), some, (me, { staff_employee_id }) =>
    candidates.invite(me, staff_employee_id),
  )

  const matters = get('desktop/hr.Staff/inductionMatters', { staff_id: num }, (me, { staff_id }) => {
    const employee = employees.one(me, staff_id)
    const staff = people.staff(staff_id)!
    const { contract_type, contract_start_time, contract_end_time: end } = employee
    // A contract that ends today still runs; it has ended from the next day on. Without a valid
    // end date it never counts as ended, so a valid start date alone gives contract_status 1.
    const hasEnded = isDay(end) && end < service.clock.today()
    return {
      info: {
        real_name: employee.real_name,
        employee_type_cn: employee.employee_type_cn,
        employee_status_cn: employee.employee_status_cn,
        contract_status: Number(!hasEnded && (contract_type > 0 || isDay(contract_start_time))),
        is_salary: Number(people.isPaid(staff)),
        is_open_client: hasClient(staff),
      },
    }
  })
  post('desktop/hr.Staff/openStaff', { staff_id: num }, (me, { staff_id }) => {
    // Called for its check alone, as the result is dropped: if it refuses, the client is not
    // opened.
    employees.one(me, staff_id)
    people.changeStaff(staff_id, { opened: 2 })
  })

  return { row, formOf, recent, induction, matters }
}
