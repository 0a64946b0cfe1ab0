import type { Id } from '@bridge'
import { fetchMyApproval, fetchMyCcApproval, fetchMyInitiateApproval } from '../api.ts'
import { lookOf } from '../status.ts'
import type { ApprovalListQuery, ApprovalRow } from '../types.ts'

export const centreTabs = [
  { name: '1', label: '待处理的', empty: '暂无待处理的审批' },
  { name: '2', label: '已处理的', empty: '暂无已处理的审批' },
  { name: '3', label: '我发起的', empty: '暂无我发起的审批' },
  { name: '4', label: '抄送我的', empty: '暂无抄送我的审批' },
] as const
export type CentreTab = (typeof centreTabs)[number]['name']

/** What the person narrows a list to. */
export interface Wishes {
  search_value: string
  /** "type:343" or "template:12"; empty for all kinds. */
  kind: string
  status: string
  /** First and last moment. */
  sent: string[]
  finished: string[]
}
export const noWishes = (): Wishes => ({ search_value: '', kind: '', status: '', sent: [], finished: [] })
export const isUnfiltered = (wishes: Wishes) => Object.values(wishes).every((wish) => !wish?.length)

export interface KindRecord {
  approval_type: Id
  template_id: Id
  approval_name: string
}
/** Standard kinds and a company's own forms are told apart: their numbers may be the same. */
export const kindOptions = (kinds: readonly KindRecord[]) =>
  kinds.map(({ approval_type, template_id, approval_name }) => ({
    label: approval_name,
    value: Number(approval_type) ? `type:${approval_type}` : `template:${template_id}`,
  }))

/** The wishes as the service takes them. */
export function toQuery({
  search_value,
  kind,
  status,
  sent,
  finished,
}: Wishes): Omit<ApprovalListQuery, 'type'> {
  const [sort, id = '0'] = kind.split(':')
  return {
    institution_type_id: '0',
    search_value: search_value.trim(),
    approval_type: sort === 'type' ? id : '0',
    template_id: sort === 'template' ? id : '',
    status: status || '0',
    beginTime: sent?.[0] ?? '',
    endTime: sent?.[1] ?? '',
    finishStart: finished?.[0] ?? '',
    finishEnd: finished?.[1] ?? '',
  }
}

type Page = { page: number; page_size: number }
export function loadTab(tab: CentreTab, wishes: Wishes & Page, unreadOnly: boolean) {
  const { page, page_size } = wishes
  const query = { ...toQuery(wishes), page, page_size, time: Date.now() }
  if (tab === '3') return fetchMyInitiateApproval({ ...query, type: 0 })
  if (tab === '4') return fetchMyCcApproval({ ...query, type: unreadOnly ? '2' : '1' })
  return fetchMyApproval({ ...query, type: tab })
}

/** The first fields of the request, as one reads them in a list. */
export const summaryLines = ({ field_serialize = [], value_serialize = [] }: ApprovalRow, count = Infinity) =>
  field_serialize
    .slice(0, count)
    .map((label, index) => `${label}: ${[value_serialize[index] ?? ''].flat().map(inWords).join('/')}`)
/** Of a file its name counts. */
const inWords = (value: unknown) =>
  typeof value === 'object' ? ((value as { file_name?: string } | null)?.file_name ?? '') : String(value)

/** How far it is: the person's own part in the lists of what he decides, the whole in the others. */
export function progressOf(row: ApprovalRow, tab: CentreTab) {
  const own = lookOf(row.sa_approval_status)
  const { colour } = tab < '3' ? own : lookOf(row.approval_status)
  if (tab === '1') return { text: own.text, colour }
  const names = (row.curr_approval_list ?? []).map(({ real_name }) => real_name)
  if (String(row.approval_status) !== '329' || !names.length) return { text: row.approval_status_cn, colour }
  const who = names.join('、') + (names.length > 2 ? `等${names.length}人` : '')
  return { text: who + (row.approval_status_cn === '审批中' ? '处理中' : ''), colour }
}
