/*
 * Checks designed forms from their definitions to what is stored and back, along with the formulas
 * and durations they compute. The two places, extra and template, share definitions and values but
 * differ in rounding, blank operands, joined paths and required uploads, so many expectations come
 * in pairs. Sources that would need files, regions or an organization are mocked away, which
 * leaves the conversion itself under test.
 */
import { describe, expect, it, vi } from 'vitest'
import { fault, fieldText } from '../form/fields.ts'
import type { CustomFieldDefinition, CustomValues, CustomFieldPlace, FormulaToken } from './definition.ts'
import { compact, customForm } from './form.ts'
import { calculate } from './formulas.ts'
import { computeDurationText } from './stretch.ts'

vi.mock('../files/files.ts')
vi.mock('../form/sources.ts', () => ({
  regionsTo: () => () => [],
  companyDepartments: () => [],
  colleagues: () => [],
}))

const field = (vModel: string, tag: string, more: Partial<CustomFieldDefinition> = {}) => ({
  vModel,
  label: vModel,
  tag,
  ...more,
})

describe('formulas', () => {
  const a = { vModel: 'a' }
  const b = { vModel: 'b' }
  // The last two columns are the results for extra and for template. They differ for 2 ÷ 3, with
  // 0.666667 against 0.666666666666667, and for a blank operand, which counts as 0 in extra but
  // leaves a template without a result.
  const cases: [
    what: string,
    FormulaToken[],
    values: CustomValues,
    extra: number | '',
    template: number | '',
  ][] = [
    ['keeps to the usual order', [a, '+', b, '×', '2'], { a: 1, b: '3' }, 7, 7],
    ['divides', [a, '÷', b], { a: 2, b: 3 }, 0.666667, 0.666666666666667],
    ['takes what is below zero', [a, '-', b], { a: 5, b: -5 }, 10, 10],
    ['leaves no dust behind tenths', [a, '+', b], { a: 0.1, b: 0.2 }, 0.3, 0.3],
    ['has no result of a division by nothing', [a, '÷', b], { a: 5, b: 0 }, '', ''],
    ['counts what is missing as 0, but not in a whole form', [a, '-', b], { a: 5, b: '' }, 5, ''],
    ['runs nothing', ['alert(1)', '1', '+', 'constructor', '1'], {}, 2, 2],
    ['is nothing without parts', [], {}, '', ''],
  ]
  it.each(cases)('%s', (_, expression, values, extra, template) => {
    const in_ = (place: CustomFieldPlace) => calculate({ expression }, (key) => values[key], place)
    expect([in_('extra'), in_('template')]).toEqual([extra, template])
  })

  // total stands before the half it depends on, so results can't rely on the order of the fields,
  // and round refers to itself.
  const fields = [
    field('price', 'fc-amount'),
    field('total', 'fc-calculate', { expression: [{ vModel: 'half' }, '×', '2'] }),
    field('half', 'fc-calculate', { expression: [{ vModel: 'price' }, '÷', '2'] }),
    field('round', 'fc-calculate', { expression: [{ vModel: 'round' }, '+', '1'], required: true }),
  ]
  it('follows other formulas, but never in a circle', () => {
    const { fields: shown } = customForm(fields, 'template')
    const text = (values: CustomValues) => shown.slice(1).map((one) => fieldText(one, values))
    // Price 5 makes half 2.5 and total 2.5 × 2 = 5; round would never end and stays empty instead.
    expect(text({ price: 5 })).toEqual(['5', '2.5', ''])
    // In a template the blank price passes through half to total, so neither shows 0.
    expect(text({ price: '' })).toEqual(['', '', ''])
    expect(fault(shown[3]!, { price: 5 })).toBe('请检查round')
  })
})

// Whole days count both ends, so one date to itself is 1天. Times are subtracted: 08:00 to 09:30 on
// the next day is 25.5 hours. An end before the start gives no text.
it.each([
  ['2024-05-01', '2024-05-01', true, '1天'],
  ['2024-05-01 08:00', '2024-05-02 09:30', false, '1天1小时30分钟'],
  ['2024-05-01 09:00', '2024-05-01 09:00', false, '0分钟'],
  ['2024-05-02', '2024-05-01', true, ''],
])('%s to %s takes %s %s', (startTime, endTime, inDays, text) =>
  expect(computeDurationText({ startTime, endTime }, inDays)).toBe(text),
)

/**
 * Holds the awkward cases: an option label that contains the path separator, a tag that no control
 * is known for, and a section whose formula reads a field of its own row.
 */
const definitions = [
  field('name', 'el-input', { required: true }),
  field('boxes', 'el-checkbox-group', { required: true, options: [{ label: '甲', value: 'a' }] }),
  field('path', 'el-cascader', {
    separator: '-',
    options: [{ label: '研发-测试', children: [{ label: '一组' }] }],
  }),
  field('period', 'fc-date-duration', { calculationMode: true, format: 'yyyy-MM-dd', required: true }),
  field('days', 'fc-date-duration', { required: true }),
  field('link', 'el-link', { required: true, linkText: '说明' }),
  field('files', 'el-upload', { type: 'upFlie', required: true }),
  field('strange', 'el-hologram', { required: true }),
  field('items', 'section', {
    layout: 'rowFormItem',
    rowType: 'layout',
    children: [
      field('n', 'el-input-number', { required: true }),
      field('n_max', 'el-input-number'),
      field('twice', 'fc-calculate', { expression: [{ vModel: 'n' }, '×', '2'] }),
    ],
  }),
]
const filled = {
  name: '年会',
  boxes: ['a'],
  path: ['研发-测试', '一组'],
  period: { startTime: '2027-05-01', endTime: '2027-05-03' },
  days: ['2027-04-01', '2027-04-02'],
  items: [
    { n: 1, n_max: 3 },
    { n: 2, n_max: 4 },
  ],
}

describe.each(['extra', 'template'] as const)('designed fields, %s', (place) => {
  const form = customForm(definitions, place)

  it('come back as they were stored, whole or in short', () => {
    const stored = form.write(filled)
    // In extra the path is stored as '研发-测试-一组', which a plain split at '-' would cut into three;
    // it has to come back as two steps.
    expect(form.read(JSON.stringify(stored))).toMatchObject(filled)
    expect(form.read(compact(stored))).toMatchObject(filled)
    // Arrays must match in length, so each {} holds the place of an entry whose content isn't
    // checked here. The period from the 1st to the 3rd counts both ends and gives 3天.
    expect(stored).toMatchObject([
      { name: 'name', label: 'name', tag: 'el-input', required: true, value: '年会' },
      { value: 'a', value1: ['a'] },
      { value: place === 'extra' ? '研发-测试-一组' : '研发-测试/一组' },
      { value: '', startTime: '2027-05-01', endTime: '2027-05-03', timeDifference: '3天' },
      { value: '2027-04-01,2027-04-02' },
      {},
      {},
      { name: 'strange', value: '' },
      {
        sectionValue: [
          [{ name: 'n', value: 1 }, {}, { value: 2 }],
          [{ value: 2 }, {}, { value: 4 }],
        ],
      },
    ])
    // Each row's formula reads its own fields.
    const [, , twice] = stored.at(-1)!.sectionValue![1]!
    // The second row's formula points at n_1_0 and no longer at plain n, which is how n = 2 gives
    // 4 there while the first row gives 2.
    expect(twice!.expression).toEqual([{ vModel: 'n_1_0' }, '×', '2'])
  })

  it('ask only for what can be filled in', () => {
    const faults = (values: CustomValues) => form.fields.map((one) => fault(one, values)).filter(Boolean)
    // A required upload is demanded in a template only; the same definition raises no fault in
    // extra.
    const uploads = place === 'template' ? ['请检查files'] : []
    // link and strange are marked as required too, yet raise nothing: a fault there could never be
    // put right by filling in the form.
    expect(faults(form.read())).toEqual([
      '请检查name',
      '请检查boxes',
      '请检查period',
      '请检查days',
      ...uploads,
    ])
    // `filled` has no files, so the template still reports that one field.
    expect(faults(filled)).toEqual(uploads)
    // Reading without stored data starts the section with one row, so there is something to fill
    // in.
    expect(form.read().items).toHaveLength(1)
  })
})
