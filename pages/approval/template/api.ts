import type { Id } from '@bridge'
import { httpCreate, httpGet } from '@/core/http.ts'
import type { CustomFieldDefinition } from '@/kit/custom/definition.ts'
import type { SentApproval } from '../api.ts'
import type { ApproverEntry } from '../types.ts'

const base = 'desktop/approval.SelfApproval'

/** A value on which the approvers depend. */
export interface ConditionValue {
  name: string
  value: unknown
}
export interface TemplateForm {
  approval_setting_info: { icon: string; approval_describe: string; approval_name: string }
  fields?: CustomFieldDefinition[]
  condition_fields?: ConditionValue[]
}
export const fetchSelfApprovalForm = (template_id: Id) =>
  httpGet<TemplateForm>(`${base}/getForm`, { template_id, is_preview: 0 })

/** A step of the way, as the form shows it before anything is sent. */
export interface TemplateNode {
  node_id: Id
  node_type: Id
  approved: {
    /** 1 decided by people, 2 passed by itself, 3 refused by itself. */
    type: Id
    /** 1 one after another, 2 any one, 3 all. */
    approver_way: Id
    /** The title of a step for copies. */
    cc_notice?: string
    staff?: ApproverEntry[]
  }
}
export const fetchSelfApprovalNodeList = (query: { template_id: Id; condition: string }) =>
  httpGet<{
    approval_list: TemplateNode[]
    direct_leader: Partial<Pick<ApproverEntry, 'staff_id' | 'real_name' | 'avatar'>>
  }>(`${base}/getApprovalNodeList`, { ...query, distinguish: Date.now() })
export const submitSelfApproval = (payload: object) =>
  httpCreate<SentApproval>(`${base}/submitApproval`, payload)
