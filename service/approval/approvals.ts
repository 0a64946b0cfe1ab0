import { type ObjectEntries, optional, unknown } from 'valibot'
import { type Member, refuse } from '../frame.ts'
import type { House } from '../house.ts'
import { NoticeType } from '../notices/kinds.ts'
import type { Staff } from '../people/directory.ts'
import { keepAttachment } from './attachments.ts'
import { ApprovalStatus, ApprovalType, Origin, PlaceStatus } from './codes.ts'
import { advance, decideStep, type FlowOutcome, isOpen, stop, turnOf } from './flow.ts'
import { type ApprovalKind, Kinds, stemOf } from './kinds.ts'
import { filledFields, readFields } from './requests/template.ts'
import {
  approverFields,
  type Approvers,
  type Input,
  type RequestContent,
  type RequestType,
} from './requests/request.ts'
import { type Approval, ApprovalStore, type StoredStep } from './store.ts'
import { Succession } from './succession.ts'
import { type Event, NOBODY, Telling } from './telling.ts'
import { complete, type FlowPlan, mayDecide, planFor } from './ways.ts'

/** What windows that show them are told when something has happened to one. */
export const APPROVALS = 'approvals'
/** Opinions, reasons and comments. */
export const checkedText = (value: string, missing: string) => value.trim() || refuse(missing)

/** Granted, or still to be decided. */
const STANDING: ApprovalStatus[] = [ApprovalStatus.running, ApprovalStatus.approved]

/** Who looks at approvals or decides on them. */
export type Viewer = Pick<Member, 'staff_id' | 'customer_id'>
/** What somebody has done, or what has happened by itself. */
type Happened = Pick<Event, 'what' | 'by' | 'why' | 'heir'>

/** What happens to approvals, and who may make it happen. */
export class Approvals {
  readonly #house: Omit<House, 'approvals'>
  readonly #requests = new Map<ApprovalType, RequestType>()
  readonly #telling: Telling
  readonly kinds: Kinds
  readonly store: ApprovalStore
  readonly succession: Succession

  constructor(house: Omit<House, 'approvals'>) {
    this.#house = house
    this.kinds = new Kinds(house.service)
    this.store = new ApprovalStore(house.service)
    this.#telling = new Telling(house, this.store)
    this.succession = new Succession(house, this)
  }

  /**
   * Adds a type of request: what its form sends, how that reads, and what it changes. Any module may bring its own,
   * and start it:
   *
   *     const regularisation = approvals.register({
   *       type: ApprovalType.regularisation,
   *       fields: { staff_id: num, to_formal_time: text },
   *       read: (form) => ({ staff_id: form.staff_id, lines: [['to_formal_time', '转正日期', form.to_formal_time]] }),
   *       approved: (_, form) => people.changeStaff(form.staff_id, { staff_status: REGULAR }),
   *     })
   *     post('…/handleInduction', { ...regularisation.fields, ...approverFields }, (me, { approved_by, cc, ...form }, files) =>
   *       approvals.send(me, regularisation, form, { approved_by, cc, files }),
   *     )
   */
  register<E extends ObjectEntries>(request: RequestType<E>): RequestType<E> {
    const { type, call, inner = [] } = request
    const fields = Object.entries(request.fields).filter(([name]) => !inner.includes(name))
    if (this.#requests.has(type)) throw new Error(`requests of type ${type} are registered twice`)
    this.#requests.set(type, request as unknown as RequestType)
    if (call)
      this.#house.service.post(
        `desktop/approval.StaffApproval/${call}`,
        // What the company has added to the form is kept with it.
        {
          ...(Object.fromEntries(fields) as ObjectEntries),
          ...approverFields,
          custom: optional(filledFields),
          fullStructure: optional(unknown()),
        },
        (me, { approved_by, cc, ...form }) => ({
          staff_approval_id: this.send(me, request as unknown as RequestType, form, { approved_by, cc }),
        }),
      )
    return request
  }

  request = (type: ApprovalType) => this.#requests.get(type)
  /** The kinds that people of a company can ask for. */
  offered = (customer_id: number) =>
    this.kinds.all(customer_id).filter(({ approval_type: type }) => !type || this.request(type)?.call)
  /** Does something that nobody needs to hear of. */
  quietly = (work: () => void) => this.#telling.quietly(work)

  /** An approval that the person has to do with: as applicant, approver, copy recipient, or who manages them all. */
  forViewer(me: Viewer, staff_approval_id: number): Approval {
    const approval = this.store.get(staff_approval_id)
    return approval && this.maySee(me, approval) ? approval : refuse('暂无权限访问或已被删除')
  }

  maySee(me: Viewer, approval: Approval): boolean {
    const { store } = this
    const { people, notices } = this.#house
    const { staff_approval_id: id, promoter, staff_id, approval_status } = approval
    if (approval.customer_id !== me.customer_id) return false
    return (
      promoter === me.staff_id ||
      // Whom it is about learns of it when it is decided.
      (staff_id === me.staff_id && approval_status === ApprovalStatus.approved) ||
      store.deciders(id).includes(me.staff_id) ||
      store.copies(id).includes(me.staff_id) ||
      people.may(me.staff_id, 'approval_manage') ||
      // Who was told of it can look it up, whatever has become of it.
      notices.hasTold(people.staff(me.staff_id)!, NoticeType.approval, id) ||
      // Who reads a request reads what was attached to it.
      store.relatedBy(id).some((other) => this.maySee(me, store.get(other)!))
    )
  }

  own(me: Member, staff_approval_id: number): Approval {
    const approval = this.forViewer(me, staff_approval_id)
    return approval.promoter === me.staff_id ? approval : refuse('只有发起人可以操作')
  }

  /** Colleagues by their ids, in that order. Nobody is left out silently. */
  #colleagues(me: Viewer, staff_ids: number[]): Staff[] {
    const { people } = this.#house
    return [...new Set(staff_ids)].map((id) => {
      const staff = people.staff(id)
      if (staff && people.staffOf(staff.staff_account_id, me.customer_id)?.staff_id === id) return staff
      const who = staff?.customer_id === me.customer_id ? staff.real_name : '所选人员'
      return refuse(`${who}不在本企业，请重新选择`)
    })
  }
  /** The same for those who are to decide: who has cancelled his account couldn't. */
  #deciders = (me: Viewer, staff_ids: number[]) =>
    this.#colleagues(me, staff_ids).map((one) =>
      this.#house.people.hasCancelled(one.staff_account_id)
        ? refuse(`${one.real_name}已注销账号，请重新选择`)
        : one,
    )

  planFor = (me: Member, type: ApprovalType, condition = {}, template_id = 0) => {
    const kind = this.kinds.find(me.customer_id, type, template_id) ?? refuse('该审批不存在')
    return planFor(this.#house.people, this.#house.people.staff(me.staff_id)!, kind.settings, condition)
  }

  /** Sends a request on its way. `approved_by` are the ids of the approvers as the form shows them. */
  send<E extends ObjectEntries>(
    me: Member,
    request: RequestType<E>,
    form: Input<E>,
    approvers: Approvers = { approved_by: '', cc: [] },
    template_id = 0,
  ): number {
    const { people, service } = this.#house
    const kind = this.kinds.find(me.customer_id, request.type, template_id) ?? refuse('该审批不存在')
    const staff = people.staff(me.staff_id)!
    const made = request.read(form, staff, me)
    const about = made.staff_id ? people.staff(made.staff_id)! : staff
    const related = (made.related ?? []).filter((id) => this.forViewer(me, id))
    const { naming, conditional, custom_field } = kind.settings
    const { custom } = form as { custom?: Parameters<typeof readFields>[1] }
    const extras = custom &&
      custom_field && { custom: readFields(custom_field.fields, custom, this.#house.files, 'extra').shown }

    const plan = this.#roadOf(staff, about, kind, made, approvers)
    const id = this.store.add(
      {
        customer_id: me.customer_id,
        approval_type: kind.approval_type,
        template_id: kind.template_id,
        approval_name: kind.approval_name,
        approval_title: `${made.newcomer ?? about.real_name}的${stemOf(kind)}申请`,
        promoter: me.staff_id,
        staff_id: about.staff_id,
        approval_status: ApprovalStatus.running,
        staged: Number(conditional),
        lines: made.lines.map(([key, name, value]) => [naming[key] ?? name, value]),
        hours: made.hours ?? 0,
        details: { ...made.details, ...extras, ...(made.informed && { informed: made.informed }) },
        content: { ...form, ...made.agreed },
        create_time: service.clock.stamp(),
      },
      staff.real_name,
    )
    request.sent?.(id, form, staff)
    const kept = (approvers.files ?? []).map((file) => keepAttachment(this.#house.files, me, file))
    if (kept.length)
      this.store.change(id, { files: kept.map(({ file_name, path }) => ({ file_name, file_path: path })) })
    this.store.relate(id, related)
    this.store.addCopies(id, plan.copies)
    this.store.addFlow(id, plan.steps)
    this.goOn(id, { what: 'sent', by: me.staff_id })
    return id
  }

  /** Who decides on it, and who gets a copy: whom the company has set, and whom the applicant has chosen. */
  #roadOf(
    applicant: Staff,
    about: Staff,
    { settings }: ApprovalKind,
    { condition = {}, informed = [] }: RequestContent,
    { approved_by, steps, cc }: Approvers,
  ): FlowPlan {
    const { people } = this.#house
    // A place that is still free has no id yet.
    const chosen = steps?.flat() ?? approved_by.split(',').map(Number).filter(Boolean)
    if (chosen.includes(applicant.staff_id)) refuse('审批人不能是发起人本人，请重新选择')
    const parties = { promoter: applicant.staff_id, staff_id: about.staff_id }
    if (chosen.some((one) => !mayDecide(people.staff(one) ?? applicant, parties)))
      refuse(`${about.real_name}不能审批关于自己的申请，请重新选择审批人`)
    const set = planFor(people, applicant, settings, condition)
    // What he adds himself can't stand in for those whom the company has set.
    if (applicant.role !== 'owner' && set.steps.length && !set.steps.some((step) => step.people.length))
      refuse('企业内没有可以审批该申请的人，请先设置部门负责人')
    const plan = complete(
      set,
      steps
        ? { steps: steps.map((ids) => this.#deciders(applicant, ids)) }
        : { all: this.#deciders(applicant, chosen) },
      this.#colleagues(applicant, [...cc, ...informed]),
    )
    if (plan.steps.some((step) => step.people.some((one) => !one.staff_id))) refuse('请选择自选审批人')
    return plan
  }

  /**
   * What a personnel form comes to: a request if its approval is switched on; if not, it takes effect at once, by the
   * same rules.
   *
   *     service.for('entry_employee').post(
   *       'desktop/hr.StaffEmployee/induction',
   *       { ...hire.fields, ...consentFields },
   *       (me, { approval_status, approved_by, cc, ...form }, files) =>
   *         approvals.carryOut(me, hire, form, approval_status ? { approved_by, cc, files } : undefined),
   *     )
   */
  carryOut<E extends ObjectEntries>(
    me: Member,
    request: RequestType<E>,
    form: Input<E>,
    consent?: Approvers,
  ) {
    if (consent) return void this.send(me, request, form, consent)
    const staff = this.#house.people.staff(me.staff_id)!
    const { agreed } = request.read(form, staff, me)
    request.approved?.(0, { ...form, ...agreed }, staff)
  }

  /** Open windows that show it look again. */
  changed = ({ customer_id, promoter }: Approval) =>
    this.#house.service.news.changed(customer_id, APPROVALS, promoter)

  /** It takes longer or shorter than when it was sent, because days are planned otherwise. `line` is the one that says so. */
  measureAnew(id: number, hours: number, line: number, length: string | number) {
    const approval = this.store.get(id)!
    const [name, before] = approval.lines[line] ?? []
    if (!name || before === length) return
    this.store.change(id, { hours, lines: approval.lines.with(line, [name, length]) })
    this.changed(approval)
    this.#telling.tellOfLength(this.store.get(id)!, `${name}由${String(before)}变为${length}`)
  }

  /** Somebody's name was wrong `before`: what is still to be decided about him has the right one. */
  renamed({ staff_id, real_name }: Staff, before: string) {
    for (const approval of this.store.runningAbout(staff_id)) {
      const { approval_type, approval_title: title, lines, promoter } = approval
      // A newcomer may have the name of who asks for him.
      if (approval.staff_id !== staff_id || approval_type === ApprovalType.onboarding) continue
      // What was granted stays word for word, also while it is to be taken back.
      if (this.isRevoking(approval)) continue
      const named = {
        ...approval,
        approval_title: title.startsWith(`${before}的`) ? real_name + title.slice(before.length) : title,
        // Forms that say whom they are about begin with him.
        lines: lines[0]?.[1] === before ? lines.with(0, [lines[0][0], real_name]) : lines,
      }
      this.store.rename(named, this.#house.people.staff(promoter)!.real_name)
      this.changed(approval)
      this.#telling.rename(named)
    }
  }

  /** Lets those decide whose turn it is by now. */
  goOn = (id: number, event: Happened) => this.#go(id, event, advance)

  /** Lets the running flow move, keeps what comes of it, and tells everybody concerned. */
  #go(id: number, event: Happened, move: (steps: StoredStep[]) => FlowOutcome | void) {
    const before = this.store.get(id)!
    const steps = this.store.steps(before.flow_id)
    const had = new Set(
      steps.flatMap((step) => step.people.filter((one) => one.status === PlaceStatus.deciding)),
    )
    const outcome = move(steps)
    this.store.saveSteps(steps)
    if (outcome && outcome !== 'running') this.#finish(before, outcome)
    this.changed(before)
    const next = steps
      .flatMap((step) => step.people)
      .filter((one) => one.status === PlaceStatus.deciding && !had.has(one))
    this.#telling.tell(this.store.get(id)!, {
      ...event,
      next: next.map((one) => one.staff_id),
      before: before.approval_status,
    })
  }

  #finish(approval: Approval, outcome: 'approved' | 'refused') {
    const { staff_approval_id: id, approval_type } = approval
    const revoking = this.isRevoking(approval)
    const approved = revoking ? outcome === 'refused' : outcome === 'approved'
    const status = approved
      ? ApprovalStatus.approved
      : revoking
        ? ApprovalStatus.revoked
        : ApprovalStatus.refused
    const request = this.#requests.get(approval_type)
    const staff = this.#house.people.staff(approval.promoter)!
    if (revoking && !approved) request?.revoking?.(id, staff)
    this.#end(id, status)
    if (!approved) request?.undone?.(id, staff)
    else if (!revoking) request?.approved?.(id, approval.content, staff)
  }

  #end = (id: number, approval_status: ApprovalStatus) =>
    this.store.change(id, { approval_status, finish_time: this.#house.service.clock.stamp() })

  /** An approved request is on its way back. */
  isRevoking = (approval: Approval) => this.store.runningFlow(approval)?.revokes === 1

  /** The person's place in the running flow, when it is his turn. */
  turnOf = (me: Pick<Member, 'staff_id'>, approval: Approval) =>
    approval.approval_status === ApprovalStatus.running
      ? turnOf(this.store.steps(approval.flow_id), me.staff_id)
      : undefined

  decide(me: Member, id: number, agrees: boolean, opinion: string) {
    const approval = this.forViewer(me, id)
    if (approval.approval_status !== ApprovalStatus.running) refuse('该审批已结束，无需处理')
    if (this.turnOf(me, approval) && !mayDecide(this.#house.people.staff(me.staff_id)!, approval))
      refuse('您不能审批关于自己的申请，请转交给他人')
    this.#go(id, { what: agrees ? 'agreed' : 'refused', by: me.staff_id }, (steps) => {
      const place = turnOf(steps, me.staff_id) ?? refuse('您不是当前审批人，无法处理')
      place.approval_opinion = opinion
      return decideStep(steps, place, agrees)
    })
    this.#house.notices.read(me, NoticeType.approval, id)
  }

  /** Another decides in his place. */
  transfer(me: Viewer, place_id: number, new_staff_id: number, remark: string) {
    const id = this.store.approvalOfPlace(place_id) ?? refuse('该审批已结束，无法转交')
    const approval = this.forViewer(me, id)
    const place = this.turnOf(me, approval)
    if (place?.staff_approval_cc_by_id !== place_id) refuse('您不是当前审批人，无法转交')
    if (!new_staff_id) refuse('请选择转交对象！')
    const heir = this.#deciders(me, [new_staff_id])[0]!
    if (heir.staff_id === me.staff_id) refuse('不能转交给自己')
    if (heir.staff_id === approval.promoter) refuse('不能转交给发起人')
    if (!mayDecide(heir, approval)) refuse(`${heir.real_name}不能审批关于自己的申请`)
    const steps = this.store.steps(approval.flow_id)
    const there = steps.find((step) => step.step_id === place.step_id)!
    if (there.people.some((one) => one.staff_id === heir.staff_id && isOpen(one)))
      refuse(`${heir.real_name}已是本步骤的审批人`)

    place.status = PlaceStatus.transferred
    place.approval_opinion = `转交给${heir.real_name}，备注：${remark}`
    this.store.saveSteps([{ ...there, people: [place] }])
    // He was chosen, whoever leads the applicant.
    this.store.addPlaceBeside(place, heir.staff_id, Origin.added)
    this.goOn(id, { what: 'transferred', by: me.staff_id, heir: heir.staff_id })
  }

  /**
   * Nobody wants it any more, be it granted or still to be decided: what it has brought is undone. What has lost its
   * sense by itself says `why`.
   *
   *     approvals.takeBack(me, staff_approval_id)
   */
  takeBack(me: Pick<Viewer, 'staff_id'>, id: number, why?: string) {
    const approval = this.store.get(id)
    if (!approval || !STANDING.includes(approval.approval_status)) return
    const { approval_type, promoter } = approval
    this.#close(me, id, ApprovalStatus.revoked, why, () =>
      this.#requests.get(approval_type)?.undone?.(id, this.#house.people.staff(promoter)!),
    )
  }

  /**
   * What it asks for is so by now, and stays. One that was granted remains so, also if that was to be taken back; one
   * that is still to be decided ends. Both say `why`, and nothing is undone.
   *
   *     approvals.cameTrue(staff_approval_id, `${real_name}已入职`)
   */
  cameTrue(id: number, why: string) {
    const approval = this.store.get(id)
    if (approval?.approval_status !== ApprovalStatus.running) return
    const status = this.isRevoking(approval) ? ApprovalStatus.approved : ApprovalStatus.revoked
    this.#close(NOBODY, id, status, why)
  }

  /** Nobody answers any more what is being asked now: whether to grant it, or whether to take it back. */
  stopAsking(me: Pick<Viewer, 'staff_id'>, approval: Approval, why?: string) {
    const { staff_approval_id: id } = approval
    if (this.isRevoking(approval)) this.#close(me, id, ApprovalStatus.approved, why)
    else this.takeBack(me, id, why)
  }

  /** It ends without an answer of those who decide. */
  #close(
    me: Pick<Viewer, 'staff_id'>,
    id: number,
    status: typeof ApprovalStatus.approved | typeof ApprovalStatus.revoked,
    why?: string,
    undo?: () => void,
  ) {
    const isKept = status === ApprovalStatus.approved
    const close = (steps: StoredStep[]) => {
      stop(steps, isKept)
      this.#end(id, status)
      undo?.()
    }
    this.#go(id, { what: isKept ? 'kept' : 'revoked', by: me.staff_id, why }, close)
  }

  /** It was granted, and taken back only for a reason that has turned out to be none. */
  grantAgain(id: number) {
    const { approval_type, content, promoter } = this.store.get(id)!
    this.#go(id, { what: 'agreed', by: NOBODY.staff_id }, () => {
      this.#end(id, ApprovalStatus.approved)
      this.#requests.get(approval_type)?.approved?.(id, content, this.#house.people.staff(promoter)!)
    })
  }

  /** The same for what was still to be decided, also whether to take it back: those decide whose turn it was. */
  askAgain(id: number) {
    const { approval_type, content, promoter, flow_id } = this.store.get(id)!
    const request = this.#requests.get(approval_type)
    const staff = this.#house.people.staff(promoter)!
    this.#go(id, { what: 'agreed', by: NOBODY.staff_id }, (steps) => {
      for (const one of steps.flatMap((step) => step.people))
        if (one.status === PlaceStatus.revoked) one.status = PlaceStatus.waiting
      this.store.change(id, { approval_status: ApprovalStatus.running, finish_time: '' })
      if (this.store.flows(id)[0]!.flow_id === flow_id) request?.sent?.(id, content, staff)
      else request?.approved?.(id, content, staff)
      return advance(steps)
    })
  }

  /**
   * What the applicant does with his own request: takes it back while it runs; asks to revoke it once it is
   * approved, by the same road; or stops that.
   */
  revoke(me: Member, id: number, remarks: string) {
    const approval = this.own(me, id)
    const { approval_status } = approval
    if (approval_status === ApprovalStatus.approved) {
      const reason = checkedText(remarks, '填写撤销理由')
      this.#requests.get(approval.approval_type)?.revoking?.(id, this.#house.people.staff(me.staff_id)!)
      const [first] = this.store.flows(id)
      const asked = new Set<number>()
      const road = this.store.steps(first!.flow_id).map(({ method, people }) => ({
        method,
        people: people
          .filter((one) => one.status !== PlaceStatus.transferred)
          .map((one) => ({ ...one, staff_id: this.succession.present(approval, one.staff_id) }))
          .filter(({ staff_id }) => staff_id && !asked.has(staff_id) && asked.add(staff_id)),
      }))
      this.store.addFlow(id, road, { revokes: 1, reason })
      this.store.change(id, { approval_status: ApprovalStatus.running, finish_time: '' })
      return this.goOn(id, { what: 'revoking', by: me.staff_id })
    }
    if (approval_status !== ApprovalStatus.running) refuse('该审批已结束，无法撤销')
    this.stopAsking(me, approval)
  }

  commented(me: Member, approval: Approval, comment: Event['comment']) {
    this.#telling.tell(approval, { what: 'commented', by: me.staff_id, next: [], comment })
    this.changed(approval)
  }
  commentWithdrawn(me: Member, staff_approval_id: number, comment_id: number) {
    this.#telling.withdraw(staff_approval_id, comment_id, me.staff_id)
    this.changed(this.store.get(staff_approval_id)!)
  }

  readCopies(me: Member) {
    this.store.readCopies(me.staff_id)
    this.#telling.readCopies(me)
  }

  /** Reminds those whose turn it is, once an hour at most. */
  urge(me: Member, id: number) {
    const approval = this.own(me, id)
    if (approval.approval_status !== ApprovalStatus.running) refuse('该审批已结束，无需催办')
    if (!this.mayUrge(approval)) refuse('刚刚已催办过，请稍后再试')
    this.store.change(id, { urge_time: this.#house.service.clock.stamp() })
    this.#telling.tell(approval, { what: 'urged', by: me.staff_id, next: [] })
  }

  mayUrge({ approval_status, urge_time }: Approval) {
    const { clock } = this.#house.service
    return (
      approval_status === ApprovalStatus.running &&
      (!urge_time || urge_time <= clock.stamp(clock.now() - 3_600_000))
    )
  }
}
