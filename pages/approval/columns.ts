import type { Column } from '@/kit/list/columns.ts'
import type { ApprovalRow } from './types.ts'

/** What every list of approvals tells first. No department and no date breaks, and the rest fits beside them. */
export const about: readonly Column<ApprovalRow>[] = [
  { key: 'approval_title', label: '标题' },
  { key: 'depart_name', label: '部门', width: 88 },
  { key: 'promoter_name', label: '发起人', width: 120 },
  { key: 'field_serialize', label: '摘要', minWidth: 204 },
]
/** A moment: its day above its hour. */
export const moment = (key: 'create_time' | 'finish_time', label: string): Column<ApprovalRow> => ({
  key,
  label,
  width: 88,
})
export const progress: Column<ApprovalRow> = {
  key: 'approval_status',
  label: '审批状态',
  width: 72,
  fixed: 'right',
}
