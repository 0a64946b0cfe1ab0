import type { Id } from '@bridge'

/** The kinds of request that every company has. 0 is a form of the company's own, told by its template. */
export const ApprovalType = {
  template: 0,
  onboarding: 321,
  regularisation: 322,
  jobChange: 323,
  resignation: 324,
  salarySetting: 326,
  salaryChange: 327,
  leave: 343,
  cardRepair: 344,
  goingOut: 345,
  businessTrip: 346,
  overtime: 347,
  staffing: 356,
  purchase: 362,
  requisition: 365,
  expense: 366,
  payment: 367,
  reward: 387,
  shiftChange: 388,
} as const
export type ApprovalType = (typeof ApprovalType)[keyof typeof ApprovalType]

/** These go by the attendance records, so whoever asks must belong to an attendance group. */
export const needsAttendanceGroup = (type: Id) =>
  ([ApprovalType.leave, ApprovalType.cardRepair, ApprovalType.overtime] as number[]).includes(Number(type))

/** Kinds that are counted by the month have an image there. */
export const monthIcons: Readonly<Record<Id, string>> = {
  [ApprovalType.leave]: 'list18.png',
  [ApprovalType.cardRepair]: 'list19.png',
  [ApprovalType.goingOut]: 'list20.png',
  [ApprovalType.businessTrip]: 'list21.png',
  [ApprovalType.overtime]: 'list22.png',
}

/** A kind of request as a company offers it; codes may come as texts. */
export interface ApprovalKindEntry {
  approval_type: Id
  /** The company's own form; set where `approval_type` is 0. */
  template_id: Id
  approval_name: string
  field_name?: string
  /** Paths of the service. */
  complete_icon_path?: string
  icon_path?: string
  /** Name of the image that stands in for them. */
  field?: string
}
export interface ApprovalKindGroup {
  approval_group_id: Id
  approval_group_name: string
  list?: ApprovalKindEntry[] | null
}

export type ApprovalKindKey = { approval_type?: Id; template_id?: Id }
export const isCustom = ({ approval_type }: ApprovalKindKey) =>
  Number(approval_type ?? 0) === ApprovalType.template
/** Tells kinds apart: a company's own form may have the number of a standard one. */
export const approvalKindKey = (kind: ApprovalKindKey) =>
  isCustom(kind) ? `${kind.template_id}_custom` : String(Number(kind.approval_type))
