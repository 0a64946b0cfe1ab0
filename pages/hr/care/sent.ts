/*
 * Builds the filters and columns for the log of sent greetings, fitted to the occasion that is
 * passed in. The filters take its `day` for a label, while the columns look at its `care_type` to
 * decide which date to show and where. Both read the same table of sending ways, so a way added
 * there can be filtered by and is named in the rows too.
 */
import type { Id } from '@bridge'
import { choice, dates, type Field, isEmpty, text } from '@/kit/form/fields.ts'
import type { Column } from '@/kit/list/columns.ts'
import type { Occasion } from './occasions.ts'

/** A greeting that was sent, or will be. */
export interface CareSendRecord {
  greeting_id: number
  real_name: string
  mobile: string
  depart_name: string
  post_name: string
  job_name: string
  entry_time: string
  birth: string
  send_type: Id
  release_type: Id
  release_status: Id
  template_name: string
  release_time: string
}
export interface CareSendLogQuery {
  search_value: string
  send_type: string
  /** The first and the last day. */
  release_time: string[]
}

/**
 * Object keys are strings, so a row's 2 and "2" find the same label, and the filter offers "1" and
 * "2" as strings, as `send_type` in the query wants them. A number without an entry shows as an
 * empty cell.
 */
const WAYS: Record<string, string> = { 1: '公众号', 2: '短信' }
const RELEASES: Record<string, string> = { 1: '立即发布', 2: '定时发布' }

export const careLogFilters = ({ day }: Occasion): Field<CareSendLogQuery>[] => [
  text('search_value', '请输入姓名或手机号码'),
  choice(
    'send_type',
    '请选择发送方式',
    Object.entries(WAYS).map(([value, label]) => ({ value, label })),
  ),
  dates('release_time', `${day}开始日期`),
]

export const careLogColumns = ({ care_type }: Occasion): Column<CareSendRecord>[] => [
  { key: 'real_name', label: '姓名', fixed: 'left' },
  ...(care_type === 2 ? [{ key: 'entry_time', label: '入职日期' } as const] : []),
  { key: 'mobile', label: '手机号' },
  { key: 'depart_name', label: '部门' },
  { key: 'post_name', label: '岗位' },
  { key: 'job_name', label: '职务' },
  ...(care_type === 1
    ? [
        {
          key: 'birth',
          label: '生日',
          // Leaves out the year: 1990-03-15 shows as 03-15.
          text: ({ birth }: CareSendRecord) => (isEmpty(birth) ? '' : birth.slice(5, 10)),
        } as const,
      ]
    : []),
  { key: 'send_type', label: '方式', text: (row) => WAYS[row.send_type] ?? '' },
  { key: 'release_type', label: '发布方式', text: (row) => RELEASES[row.release_type] ?? '' },
  { key: 'release_status', label: '发布状态', width: 95, fixed: 'right' },
  { key: 'template_name', label: '模板' },
  {
    key: 'release_time',
    label: '发送时间',
    fixed: 'right',
  },
]
