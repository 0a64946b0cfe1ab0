/*
 * Gives the list of contracts sent together its row and query shapes, an empty query, its filters
 * and its columns. The filters fill the keys that allSends starts empty, and the columns read
 * those of a row.
 */
import type { Id } from '@bridge'
import { choice, dates, type Field } from '@/kit/form/fields.ts'
import type { Column } from '@/kit/list/columns.ts'
import { contractTitle } from '../columns.ts'

/** Contracts that went out together. */
export interface EsignSendLog {
  send_log_id: number
  doc_title: string
  real_name: string
  create_time: string
  /** 1 once somebody has dealt with what failed. */
  status: Id
  total_num: number
  success_num: number
  error_num: number
  remark: string
}
export interface EsignSendLogQuery {
  create_time_start: string
  create_time_end: string
  admin_user_id: Id
  status: string
}
/**
 * A function, so that each list gets an object of its own and its filters can't change those of
 * another.
 */
export const allSends = (): EsignSendLogQuery => ({
  create_time_start: '',
  create_time_end: '',
  admin_user_id: '',
  status: '',
})

export const sendFilters = (
  senders: readonly { admin_user_id: number; name: string }[],
): Field<EsignSendLogQuery>[] => [
  dates('create_time_start', '发起开始日期', { until: 'create_time_end' }),
  choice(
    'admin_user_id',
    '发起客服选择',
    senders.map(({ admin_user_id: value, name: label }) => ({ value, label })),
  ),
]

/**
 * The state is compared as a number, so 1 and '1' both read as dealt with; anything else shows
 * blank.
 */
export const sendColumns: Column<EsignSendLog>[] = [
  contractTitle,
  { key: 'real_name', label: '发起客服' },
  { key: 'create_time', label: '发送时间' },
  { key: 'status', label: '状态', text: ({ status }) => (Number(status) === 1 ? '已处理' : '') },
  { key: 'total_num', label: '本次发起数量' },
  { key: 'success_num', label: '成功数量' },
  { key: 'error_num', label: '失败数量', fixed: 'right' },
  { key: 'remark', label: '备注' },
]
