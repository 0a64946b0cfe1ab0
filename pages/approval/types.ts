import type { Id } from '@bridge'
import type { CustomFieldDefinition } from '@/kit/custom/definition.ts'
import type { FieldNaming } from './labels.ts'

/** Somebody in the row of approvers or copy recipients of a request that isn't sent yet. */
export interface ApproverEntry {
  /** 0 while nobody has been chosen for the place. */
  staff_id: number
  real_name: string
  avatar?: string
  /** How he got there; other values than these come from the administrator and stay as they are. */
  approved_by?: number
  node_title?: string
  /** Says who it will be, while the company's own place holds nobody. */
  describe?: string
  /** The step that he belongs to, where a request goes by steps. */
  step?: Id
}
/** A step of a request's way: who decides there or gets a copy. */
export interface ApproverStep {
  id: Id
  /** How they decide. */
  title: string
  copies: boolean
  /** Its kind on the wire. */
  type: Id
  /** Nobody is asked. */
  automatic: boolean
}
export const ApprovedBy = {
  leader: 1,
  named: 2,
  /** A place that the applicant has to fill. */
  picked: 3,
  /** Added by the applicant, who alone may take him out again. */
  added: -1,
} as const

/** What a company has laid down for one kind of request. */
export interface ApprovalFormSettings {
  default_approver?: ApproverEntry[]
  default_cc?: ApproverEntry[]
  /** What the way consists of, where the applicant sees it. */
  steps?: ApproverStep[]
  /** Not 0: who approves depends on what the form holds. */
  is_self_process?: Id | boolean
  /** Fields that the company added. */
  custom_field?: { fields?: CustomFieldDefinition[] }
  system_field_naming?: FieldNaming
  icon_path?: string
  approval_describe?: string
  /** Rules of this kind alone. */
  info?: Record<string, unknown>
  [lists: string]: unknown
}

export interface ApprovalDraft {
  staff_approval_draft_id: Id
  title: string
  create_time: string
  update_time: string
  content: Record<string, unknown>
}

export interface ApprovalListQuery {
  institution_type_id: string
  /** Which list within a call. */
  type: Id
  /** "0" for all. */
  approval_type: Id
  template_id: Id
  search_value: string
  status: Id
  /** When it was sent and when it ended, as `YYYY-MM-DD HH:mm:ss`. */
  beginTime: string
  endTime: string
  finishStart: string
  finishEnd: string
}

/** An approval as lists show it. */
export interface ApprovalRow {
  staff_approval_id: Id
  approval_type?: Id
  approval_no?: string
  approval_title: string
  depart_name?: string
  promoter_name: string
  promoter_avatar?: string
  /** Labels and values in the same order. */
  field_serialize?: string[]
  value_serialize?: unknown[]
  /** Of expenses: the items, each a list of labels and values. */
  approve_attr?: [label: string, value: unknown][][]
  create_time: string
  finish_time?: string
  approval_status: Id
  approval_status_cn: string
  /** How far the viewer's own part is. */
  sa_approval_status?: Id
  curr_approval_list?: { real_name: string; approval_status?: Id }[]
  history_by?: string
  staffApprovalCcBy?: { is_hr_handle?: Id; approval_opinion?: string }[]
}
