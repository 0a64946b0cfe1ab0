/*
 * Builds the full record of one approval for the person who looks at it, in the shape that the
 * client expects. The first flow of an approval is the request itself, and each later one is a
 * wish to take it back; both kinds go through the same helpers for steps and people. What depends
 * on the viewer, such as buttons and confirmation, is worked out from `me` and handed over as 0 or
 * 1. Details that a kind of request has stored are spread into the record, so their names share
 * one space with the fixed keys.
 */
import type { Member } from '../frame.ts'
import type { House } from '../house.ts'
import { type Approvals, APPROVALS } from './approvals.ts'
import type { Comments } from './comments.ts'
import {
  ApprovalStatus,
  ApprovalType,
  METHOD_NAMES,
  PlaceStatus,
  PLACE_STATUS_NAMES,
  APPROVAL_STATUS_NAMES,
  StepStatus,
} from './codes.ts'
import { countData } from './month.ts'
import {
  type Approval,
  type Flow,
  question,
  type StoredAttachment,
  type StoredPlace,
  type StoredStep,
} from './store.ts'

/** Copy recipients are a step of their own at the end of the flow. */
const StepKind = { decide: 1, copy: 2 } as const
/** A step that nobody had to decide passed by itself. */
const Auto = { byPeople: 1, passed: 2 } as const

/**
 * The label comes first; the record later splits such pairs into two parallel lists.
 */
export type Pair = [label: string, value: unknown]
/** A filled field that the company has designed; sections hold rows of them. */
export interface ShownField {
  label: string
  tag: string
  type?: string
  layout?: string
  rowType?: string
  calculationMode?: boolean
  value?: unknown
  /** Of uploads the files, of sections the rows. */
  value1?: ShownField[][]
  fileName?: string[]
  sectionValue?: ShownField[][]
  startTime?: string
  endTime?: string
  timeDifference?: string
}
/** What some kinds of requests show beside their lines: items, or what somebody earns. */
export interface Details extends Partial<
  Record<
    'probation' | 'probation_after' | 'regular' | 'regular_after',
    { name: string; salary: unknown; was?: unknown }[]
  >
> {
  /**
   * Entries come in two shapes, a list of pairs or a filled field, so a reader has to tell them
   * apart with an array check.
   */
  approve_attr?: (Pair[] | ShownField)[]
  amount?: string
  employee_status?: number
}

/** Added fields travel as they were sent: a list, or its JSON text. */
function customFields(sent: unknown): ShownField[] {
  try {
    // Empty text counts as an empty list, since parsing it would throw.
    const list: unknown = typeof sent === 'string' ? JSON.parse(sent || '[]') : sent
    // Anything else that parses, such as an object or null, shows as no fields. The entries
    // themselves aren't checked.
    return Array.isArray(list) ? list : []
  } catch {
    // Text that can't be parsed costs only the added fields, not the whole record.
    return []
  }
}

interface Means {
  house: House
  approvals: Approvals
  comments: Comments
}

/** An approval as this person sees it: what was asked, how far it is, and what he may do. */
export function approvalRecord({ house, approvals, comments }: Means, me: Member, approval: Approval) {
  const { people, service } = house
  const { store } = approvals
  const { staff_approval_id: id, approval_status, promoter } = approval
  service.news.read(approval.customer_id, APPROVALS, promoter)
  // The applicant has to be on record: his department and post are read below without a fallback,
  // whereas `person` gets by without one.
  const applicant = people.staff(promoter)!
  // With flows 11, 14 and 15, `own` is 11 and the other two are wishes to take the request back,
  // in that order.
  const [own, ...revoking] = store.flows(id)
  const running = approval_status === ApprovalStatus.running
  // Undefined when it isn't this person's turn; the button flag below rests on that alone.
  const mine = approvals.turnOf(me, approval)
  // `person` can be used before its place in the text because it is a function declaration. As a
  // `const` arrow it would throw here.
  const copies = store.copies(id).map((staff_id) => person(staff_id))
  const steps = store.steps(own!.flow_id)
  // The record names one method for the whole request, that of the first step, or 1 when there are
  // no steps.
  const method = steps[0]?.method ?? 1
  // The person whom the reward is about confirms it, not whoever asked for it, and only once it is
  // approved. The flag for confirming stays 1 until `confirmed` is set.
  const rewarded =
    approval.approval_type === ApprovalType.reward &&
    approval_status === ApprovalStatus.approved &&
    approval.staff_id === me.staff_id
  // The inner names hide the outer ones on purpose: title and status here are those of the related
  // approval.
  const related = store.related(id).flatMap((one) => {
    const { approval_title, approval_status } = store.get(one)!
    const approval_status_cn = APPROVAL_STATUS_NAMES[approval_status]
    return { staff_approval_id: one, approval_title, approval_status, approval_status_cn }
  })
  // These three must not reach the client through the spread below. `confirmed` and `feedback` go
  // out in another form, and `informed` doesn't go out at all.
  const { confirmed, feedback, informed: _, ...details } = approval.details
  // The title follows the flow that is running, so it can differ from the stored title, while the
  // lines below remain those of the request.
  const { approval_title } = question(approval, store.runningFlow(approval))
  const address = (file: StoredAttachment) => `${service.origin}/storage/${file.file_path}`

  // Someone who is no longer found keeps his number, with an empty name and picture, so old flows
  // can still be shown.
  function person(staff_id: number) {
    const staff = people.staff(staff_id)
    return { staff_id, real_name: staff?.real_name ?? '', avatar: staff?.avatar ?? '' }
  }
  // Whoever has handed his turn on is reported with the number for waiting, while the text beside
  // it still names the transfer. Number and text therefore differ in this one case.
  const decider = (place: StoredPlace) => ({
    ...person(place.staff_id),
    staff_approval_cc_by_id: place.staff_approval_cc_by_id,
    approval_status: place.status === PlaceStatus.transferred ? PlaceStatus.waiting : place.status,
    approval_status_cn: PLACE_STATUS_NAMES[place.status],
    approval_opinion: place.approval_opinion,
    update_time: place.update_time,
    is_hr_handle: 0,
  })
  /** The flow opens with who asked for it. */
  const everybody = (flow: Flow, steps: StoredStep[]) => [
    {
      ...person(promoter),
      staff_approval_cc_by_id: 0,
      approval_status: PlaceStatus.agreed,
      approval_status_cn: flow.revokes ? '申请撤销' : '发起申请',
      approval_opinion: flow.reason,
      update_time: flow.create_time,
      is_hr_handle: 0,
    },
    ...steps.flatMap((step) => step.people).map(decider),
  ]
  // A step counts as passed by itself only if it has no people and its status is passed; an empty
  // step not yet reached is still shown as one for people. Copy recipients follow as node 0, but
  // only if there are any, and they are added for flows that take a request back as well.
  const nodes = (steps: StoredStep[]) => [
    ...steps.map((step) => ({
      node_id: step.step_id,
      node_type: StepKind.decide,
      auto_type: step.people.length || step.status !== StepStatus.passed ? Auto.byPeople : Auto.passed,
      approval_method: step.method,
      node_status: step.status,
      list: step.people.map(decider),
      update_time: step.update_time,
    })),
    ...(copies.length
      ? [
          {
            node_id: 0,
            node_type: StepKind.copy,
            auto_type: Auto.byPeople,
            approval_method: 0,
            node_status: 0,
            list: copies,
            update_time: '',
          },
        ]
      : []),
  ]

  // The order of keys matters. `person(promoter)` also sets `staff_id`, which the next line
  // replaces: when 27 asks on behalf of 31, name and picture are those of 27, `staff_id` is 31 and
  // `promoter` is 27. The stored details override keys above them and are overridden by those
  // below. File numbers are just positions counted from 1. A request that isn't staged gets an
  // empty `node_List`, but `by_list` still names its people.
  return {
    staff_approval_id: id,
    approval_type: approval.approval_type,
    template_id: approval.template_id,
    approval_type_cn: approval.approval_name,
    approval_title,
    approval_status,
    approval_status_cn: APPROVAL_STATUS_NAMES[approval_status],
    approval_no: approval.approval_no,
    create_time: approval.create_time,
    finish_time: approval.finish_time,
    ...person(promoter),
    staff_id: approval.staff_id,
    depart_name: applicant.depart_name,
    post_name: applicant.post_name,
    promoter,

    field_serialize: approval.lines.map(([label]) => label),
    value_serialize: approval.lines.map(([, value]) => value),
    custom: customFields(approval.content.custom),
    ...(details as Details),
    join_approval: related.length ? { name: '关联审批单', list: related } : undefined,
    countData: countData(house, me, approval),
    staffApprovalFile: approval.files.map((file, index) => ({
      id: index + 1,
      file: address(file),
      file_name: file.file_name,
      name: file.file_name,
    })),
    staffApprovalFileImg: approval.images.map((file, index) => ({
      staff_approval_file_id: index + 1,
      file: address(file),
      file_name: file.file_name,
    })),

    approval_method: method,
    approval_method_cn: METHOD_NAMES[method],
    node_List: approval.staged ? nodes(steps) : [],
    by_list: everybody(own!, steps),
    cc_list: copies,
    discuss: comments.of(me, id, own!.flow_id),
    discuss_location: 0,
    revoke_flow: revoking.map((flow) => {
      // Hides the steps of the request, so that each wish to take it back shows its own people and
      // its own discussion.
      const steps = store.steps(flow.flow_id)
      return {
        revoke_id: flow.flow_id,
        node_List: approval.staged ? nodes(steps) : [],
        list: everybody(flow, steps),
        discuss: comments.of(me, id, flow.flow_id),
      }
    }),

    show_approval_btn: Number(mine !== undefined),
    approval_urge: Number(promoter === me.staff_id && approvals.mayUrge(approval)),
    is_revoke_flow: Number(running && approvals.isRevoking(approval)),
    is_application: Number(rewarded),
    staff_confirm_status: Number(rewarded && !confirmed),
    rp_feedback: (feedback ?? []) as { real_name: string; content: string }[],
  }
}
