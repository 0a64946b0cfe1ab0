/*
 * Turns staff rows into the cells of the roster. The fixed columns bring their own keys and texts,
 * while columnFor takes the name lists once and then makes a column of a field title, whose cells
 * go through rosterText.
 */
import type { Column } from '@/kit/list/columns.ts'
import { personColumn } from '../columns.ts'
import type { FieldTitle, NamedOption, StaffRow } from './api.ts'

/** What the roster shows of everybody. */
export const fixed: Column<StaffRow>[] = [
  personColumn('员工姓名'),
  { key: 'code', label: '工号' },
  { key: 'id_card', label: '身份证号' },
  { key: 'sex', label: '性别', text: ({ sex }) => ['', '男', '女'][Number(sex)] ?? '' },
  { key: 'mobile', label: '手机号码', sought: true },
  { key: 'entry_time', label: '入职时间', text: (row) => dayIn(row.entry_time) },
  { key: 'employee_type', label: '员工类型' },
  { key: 'employee_status', label: '员工状态' },
  { key: 'depart_id', label: '部门', minWidth: 140 },
  { key: 'post_id', label: '岗位', minWidth: 120 },
]
const dayIn = (day: string) => (day === '0000-00-00' ? '' : day)

/** Years are numbers, whatever they come to. */
const YEARS = ['si_ling', 'working_years', 'age']

/** What stands in a column that the company chose. */
export function rosterText(
  field: string,
  value: unknown,
  names: Record<string, readonly NamedOption[] | undefined>,
) {
  if (value === '' || value == null || value === '0000-00-00') return ''
  // Tested before zero and before the codes below: an age of 0 stays "0", and 2 working years stay
  // "2" instead of becoming 未.
  if (YEARS.includes(field)) return String(value)
  if (Number(value) === 0) return ''
  // Ids are compared as strings, so 5 finds '5'. An id that its list lacks, or a list that is
  // undefined, gives an empty cell.
  if (field in names) return names[field]?.find(({ id }) => String(id) === String(value))?.name ?? ''
  return { 1: '已', 2: '未' }[Number(value)] ?? String(value)
}

export const columnFor =
  (names: Record<string, readonly NamedOption[] | undefined>) =>
  ({ field, title }: FieldTitle): Column<StaffRow> => ({
    key: field,
    label: title,
    text: (row) => rosterText(field, row[field], names),
  })
