import { expect, it, vi } from 'vitest'
import * as f from './fields.ts'

vi.mock('../files/stored-files.ts')

interface Leave {
  type: number | string
  days: string[]
  remarks: string
  paid: number
  file: object[]
  half: string
  from: string
  to: string
}
const units = [
  { value: 1, label: '天' },
  { value: 2, label: '小时' },
]
const record: Leave = {
  type: '2',
  days: ['2026-07-01', '2026-07-02'],
  remarks: ' ',
  paid: 0,
  file: [],
  half: '',
  from: '2026-07-03',
  to: '2026-07-04',
}

it.each<[f.Field<Leave>, wrong: string | undefined]>([
  [f.notes('remarks', '请假事由', { required: true }), '请输入请假事由'],
  [f.notes('remarks', '请假事由', { required: '请填写请假事由' }), '请填写请假事由'],
  [f.files('file', '附件', { required: true }), '请上传附件'],
  [f.choice('half', '半天', units, { required: true }), '请选择半天'],
  [f.number('paid', '天数', { required: true }), undefined],
  [f.dates('days', '日期', { check: (days) => `${(days as string[])[0]}不行` }), '2026-07-01不行'],
  [f.text('half', '半天'), undefined],
])('says what is wrong: %o', (field, wrong) => expect(f.fault(field, record)).toBe(wrong))

it.each<[f.Field<Leave>, text: string]>([
  [f.choice('type', '单位', units), '小时'],
  [f.choices('days', '日期', () => [{ value: '2026-07-01', label: '一日' }]), '一日、2026-07-02'],
  [f.dates('days', '日期'), '2026-07-01 至 2026-07-02'],
  [f.dates('from', '日期', { until: 'to' }), '2026-07-03 至 2026-07-04'],
  [f.yesNo('paid', '带薪'), '否'],
  [f.number('paid', '天数'), '0'],
  [f.text('half', '半天', { show: ({ type }) => `第${type}种` }), '第2种'],
  [f.text('half', '半天'), ''],
])('puts a value into words: %o', (field, text) => expect(f.fieldText(field, record)).toBe(text))
