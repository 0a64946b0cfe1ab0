import type { Id } from '@bridge'
import { choice, dates, type Field, text, trees } from '@/kit/form/fields.ts'
import type { hrOptions } from '@/kit/form/hr-options.ts'
import type { Column } from '@/kit/list/columns.ts'
import { contractTitle } from '../columns.ts'
import type { TasksReply } from './api.ts'

/** A contract on its way between the company and an employee. */
export interface ContractSignTask {
  contract_sign_id: number
  contract_no: string
  doc_title: string
  staff_id: number
  real_name: string
  mobile: string
  id_card: string
  /** Whether he has proved himself as who the company knows: 1 yes, 2 no, else nobody knows yet. */
  name_same: Id
  mobile_same: Id
  admin_name: string
  depart_name: string
  status: Id
  /** Why it went no further. */
  reason?: string
  sign_time_start: string
  sign_time_end: string
  /** His link; where he has to fill in something first, that comes before it. */
  sign_url: string
  can_view: Id
  send_url_again: Id
}

export interface ContractSignTaskQuery {
  doc_title: string
  customer_contract_company_id: Id
  depart_id: number[]
  real_name: string
  mobile: string
  id_card: string
  sign_status: string
  sign_date_start: string
  sign_date_end: string
  template_id: string
  employee_status: string
}
export const allTasks = (): ContractSignTaskQuery => ({
  doc_title: '',
  customer_contract_company_id: '',
  depart_id: [],
  real_name: '',
  mobile: '',
  id_card: '',
  sign_status: '',
  sign_date_start: '',
  sign_date_end: '',
  template_id: '',
  employee_status: '',
})

export const Signing = { held: 0, signed: 2 } as const
type Tone = 'success' | 'warning' | 'danger' | 'info'
export const STATES: Record<number, [text: string, tone: Tone]> = {
  0: ['未发送短信通知', 'info'],
  1: ['乙方未签署', 'warning'],
  2: ['乙方已签署', 'warning'],
  3: ['甲方已签署', 'warning'],
  4: ['签署完成', 'success'],
  5: ['乙方签署失败', 'danger'],
  6: ['甲方签署失败', 'danger'],
  7: ['合同归档失败', 'danger'],
  8: ['乙方填写成功', 'warning'],
}
export const signingStateOf = ({ status }: ContractSignTask) => STATES[Number(status)] ?? ['', 'info']
/** Green where he is who the company knows, red where he isn't. */
export const toneOf = (same: Id) => ({ 1: 'success', 2: 'danger' })[Number(same)]

export const taskSearch = [text<ContractSignTaskQuery>('doc_title', '合同标题')]
export const taskFilters = (
  options: ReturnType<typeof hrOptions>,
  { contract_template_list = [], sign_status_list = [] }: Partial<TasksReply>,
): Field<ContractSignTaskQuery>[] => [
  choice('customer_contract_company_id', '合同公司', options.companies),
  trees('depart_id', '部门', options.departments),
  text('real_name', '参与人'),
  text('mobile', '联系电话'),
  text('id_card', '证件号'),
  choice(
    'sign_status',
    '电子签状态',
    sign_status_list.map(({ value, name: label }) => ({ value, label })),
  ),
  dates('sign_date_start', '合同签订日期', { until: 'sign_date_end' }),
  choice(
    'template_id',
    '合同模板名称',
    contract_template_list.map(({ template_id: value, template_name: label }) => ({ value, label })),
  ),
]

export const taskColumns: Column<ContractSignTask>[] = [
  { key: 'contract_sign_id', label: 'ID', fixed: 'left' },
  { ...contractTitle, fixed: 'left' },
  { key: 'real_name', label: '参与人', fixed: 'left' },
  // How far each is can be seen without scrolling, also in a small window.
  { key: 'status', label: '当前状态', width: 144 },
  { key: 'mobile', label: '联系电话' },
  { key: 'id_card', label: '证件号' },
  { key: 'admin_name', label: '签署客服' },
  { key: 'depart_name', label: '部门' },
  { key: 'sign_time_start', label: '发起时间' },
  { key: 'sign_time_end', label: '签署截止时间' },
]
