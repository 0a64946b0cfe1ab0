import type { Id } from '@bridge'

/** An approval as one person may see it. */
export interface ApprovalRecord {
  staff_approval_id: Id
  /** The kind of request; "0" with a `template_id` is a form of the company's own. */
  approval_type: Id
  template_id?: Id
  approval_type_cn: string
  approval_title: string
  approval_status: Id
  approval_status_cn: string
  approval_no?: string
  depart_name?: string
  post_name?: string
  avatar?: string
  real_name: string
  /** Whose approval it is, and who asked for it. */
  staff_id: Id
  promoter: Id
  countData?: { month: string; abnormal_num: Id; apply_num_cn: string; left_info: string } | null
  /** Labels and values of the request's fields, in the same order. */
  field_serialize?: string[]
  value_serialize?: unknown[]
  approve_attr?: unknown[]
  amount?: Id
  /** 52 on probation, 53 regular. */
  employee_status?: Id
  probation?: SalaryItem[]
  regular?: SalaryItem[]
  probation_after?: SalaryItem[]
  regular_after?: SalaryItem[]
  staffApprovalFileImg?: { staff_approval_file_id?: Id; file: string }[]
  staffApprovalFile?: FileRecord[]
  join_approval?: { name: string; list: RelatedApprovalEntry[] } | null
  fullStructure?: CustomField[] | null
  custom?: CustomField[] | null

  node_List?: ApprovalNode[]
  by_list?: ApprovalFlowPerson[]
  cc_list?: CopyRecipient[]
  discuss?: ApprovalComment[]
  /** Whether comments tell where they were written. */
  discuss_location?: Id
  approval_method?: Id
  approval_method_cn?: string
  revoke_flow?: RevokeFlow[] | null
  rp_feedback?: { real_name: string; content: string }[] | null

  /** What the viewer may do, as the service sees it. */
  show_approval_btn?: Id
  approval_urge?: Id
  is_revoke_flow?: Id
  is_application?: Id
  staff_confirm_status?: Id
}

export interface SalaryItem {
  name: string
  salary: Id
  /** Before a change, where whoever asked for it knew that. */
  was?: Id
}
export interface FileRecord {
  id?: Id
  file: string
  file_name?: string
  name?: string
}
export interface RelatedApprovalEntry {
  staff_approval_id: Id
  approval_title: string
  approval_status?: Id
  approval_status_cn?: string
}
export interface RevokeFlow {
  revoke_id: Id
  node_List?: ApprovalNode[]
  list?: ApprovalFlowPerson[]
  discuss?: ApprovalComment[]
}

/** One step of a flow. */
export interface ApprovalNode {
  node_id: Id
  /** 1 approvers, 2 copy recipients. */
  node_type: Id
  /** 1 decided by people, 2 passed by itself, 3 refused by itself. */
  auto_type: Id
  /** 1 one after another, 2 any one, 3 all. */
  approval_method: Id
  /** 0 not yet, 1 in progress, 2 passed, 3 refused. */
  node_status: Id
  list: ApprovalFlowPerson[]
  update_time?: string
}
export interface CopyRecipient {
  staff_id: Id
  real_name: string
  avatar?: string
}
export interface ApprovalFlowPerson extends CopyRecipient {
  /** 0 not yet, 1 deciding now, 2 agreed, 3 refused, 4 revoked. */
  approval_status: number
  approval_status_cn?: string
  update_time?: string
  approval_opinion?: string
  /** 1: an administrator acted for this person. */
  is_hr_handle?: Id
  approval_msg?: string
  /** The person's own part in the decision. */
  staff_approval_cc_by_id?: Id
}
export interface ApprovalComment {
  staff_approval_discuss_id: Id
  real_name: string
  avatar?: string
  update_time: string
  content?: string
  is_revokable?: Id
  addrs?: string
  file_new?: { path: string; name?: string }[]
  file?: { path: string; name?: string }[]
}

/** A filled field that the company added to a form or built one from. */
export interface CustomField {
  label: string
  tag?: string
  type?: string
  layout?: string
  rowType?: string
  value?: unknown
  value1?: unknown
  /** Of uploads: the names of the files in `value1`. */
  fileName?: string[]
  sectionValue?: unknown
  calculationMode?: boolean
  startTime?: string
  endTime?: string
  timeDifference?: string
}

/** Answers "is it this code?" for values that replies carry as numbers or as text. */
export const is = (value: Id | null | undefined, code: number) => value != null && Number(value) === code

/** The viewer's own part in the decision, which he may hand to somebody else; 0 when he has none. */
export function decisionSlot({ node_List, by_list }: ApprovalRecord, viewer: Id | undefined): Id {
  const people = node_List?.length ? node_List.flatMap(({ list }) => list ?? []) : (by_list ?? [])
  const mine = people.find(
    ({ approval_status, staff_id, staff_approval_cc_by_id }) =>
      is(approval_status, 1) && String(staff_id) === String(viewer) && staff_approval_cc_by_id,
  )
  return mine?.staff_approval_cc_by_id ?? 0
}
