/*
 * Checks how a described field is judged, put into words and turned into the values of a form,
 * without mounting a component. The two tables run one shared `record` through `fault` and
 * `fieldText`. The later tests follow the way from record to form with `valuesOf` and back from a
 * control with `valuesFrom`. `record` itself is never changed; a test that needs other values
 * spreads it into a new object.
 */
import { describe, expect, it, vi } from 'vitest'
import { audience } from './audience.ts'
import * as f from './fields.ts'

vi.mock('../files/stored-files.ts')

vi.mock('@/core/api/account.ts')
vi.mock('@/core/api/regions.ts')

interface Leave {
  type: number | string
  days: string[]
  remarks: string
  paid: number
  file: unknown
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

// 0 is an answer for a number, but none for a choice whose options are 1 and 2. Dates with `until`
// count as missing as soon as one of the two days is empty, as `half` is here.
it.each<[f.Field<Leave>, wrong: string | undefined]>([
  [f.notes('remarks', '请假事由', { required: true }), '请输入请假事由'],
  [f.notes('remarks', '请假事由', { required: '请填写请假事由' }), '请填写请假事由'],
  [f.files('file', '附件', { required: true }), '请上传附件'],
  [f.choice('half', '半天', units, { required: true }), '请选择半天'],
  [f.number('paid', '天数', { required: true }), undefined],
  [f.dates('days', '日期', { check: (days) => `${(days as string[])[0]}不行` }), '2026-07-01不行'],
  [f.text('half', '半天'), undefined],
  // Stored as a number, none is 0.
  [f.choice('paid', '职务', units, { required: true }), '请选择职务'],
  [f.dates('from', '日期', { until: 'half', required: true }), '请选择日期'],
])('says what is wrong: %o', (field, wrong) => expect(f.fault(field, record)).toBe(wrong))

// Options are compared as text, so the stored '2' finds 2. A value without an option stands for
// itself, as 2026-07-02 does, but an empty list of options gives no text at all. Where `named`
// holds words, the options aren't consulted.
it.each<[f.Field<Leave>, text: string]>([
  [f.choice('type', '单位', units), '小时'],
  [f.choices('days', '日期', () => [{ value: '2026-07-01', label: '一日' }]), '一日、2026-07-02'],
  [f.dates('days', '日期'), '2026-07-01 至 2026-07-02'],
  [f.dates('from', '日期', { until: 'to' }), '2026-07-03 至 2026-07-04'],
  [f.yesNo('paid', '带薪'), '否'],
  [f.number('paid', '天数'), '0'],
  [f.text('half', '半天', { show: ({ type }) => `第${type}种` }), '第2种'],
  [f.text('half', '半天'), ''],
  [f.choice('paid', '职务', units), ''],
  [
    f.tree('to', '部门', [{ value: 1, label: '总部', children: [{ value: record.to, label: '研发' }] }]),
    '研发',
  ],
  [f.tree('to', '部门', []), ''],
  [f.person('type', '证明人', { named: 'to' }), record.to],
])('puts a value into words: %o', (field, text) => expect(f.fieldText(field, record)).toBe(text))

describe('rows', () => {
  interface Item {
    name: string
    price: number | string
  }
  const items = [f.text<Item>('name', '名称'), f.number<Item>('price', '单价')]
  const field = f.rows<Leave, Item>('file', '明细', items)
  const bought = [
    { name: '电脑', price: 5000 },
    { name: '键盘', price: '90.5' },
  ]
  // The price '90.5' is text: without `Number`, adding it to 5000 would join the two into
  // '500090.5'.
  it.each([[bought], [JSON.stringify(bought)]])('are read as a list or as its text', (file) => {
    expect(f.fieldText(field, { ...record, file })).toBe('电脑 5000\n键盘 90.5')
    expect(f.totalOf(f.itemsOf<Item>(file), ({ price }) => Number(price))).toBe(5090.5)
  })
  it('are none where the text makes no sense', () => expect(f.itemsOf('{')).toEqual([]))
})

it('begins a form with what its fields hold, and with nothing of the rest', () => {
  const fields: f.Field<Leave>[] = [
    f.text('remarks', '事由'),
    f.choice('paid', '职务', units),
    f.people('days', '同行人', { named: 'file' }),
    f.dates('from', '日期', { until: 'to' }),
  ]
  const stored = { ...record, file: ['王雨桐'], from: '0000-00-00' }
  // The first day is empty, so the pair is, and `to` comes out empty although the record has one.
  // The blank in `remarks` stays, since only `fault` trims.
  expect(f.valuesOf(fields, stored)).toEqual({
    remarks: ' ',
    paid: '',
    days: record.days,
    file: ['王雨桐'],
    from: '',
    to: '',
  })
  expect(f.valuesOf(fields)).toEqual({ remarks: '', paid: '', days: [], file: [], from: '', to: '' })
  // Its control is off or on from the start: nothing else may stand there that it would have to change.
  const paid = [f.yesNo<Leave>('paid', '带薪')]
  expect([undefined, {}, { paid: 1 }].map((known) => f.valuesOf(paid, known).paid)).toEqual([0, 0, 1])
})

it('keeps people and departments of an audience apart, and wants one of them', () => {
  interface Form {
    staff: string
    departs: string
  }
  const field = audience<Form>('staff', 'departs', '提交人', { required: true })
  const form = f.valuesOf([field])
  expect([form, f.fault(field, form)]).toEqual([{ staff: '', departs: '' }, '请选择提交人'])
  // The pair is split over the two keys in order. One filled half is enough for `required`,
  // because a field is missing only when all its parts are empty.
  Object.assign(form, f.valuesFrom(field, ['', '4001']))
  expect([form, f.fault(field, form), f.valueOf(field, form)]).toEqual([
    { staff: '', departs: '4001' },
    undefined,
    ['', '4001'],
  ])
})
