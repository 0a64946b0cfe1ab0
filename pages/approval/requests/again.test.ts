// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { type Component, defineComponent } from 'vue'
import { expect, it, vi } from 'vitest'
import type { Field } from '@/kit/form/fields.ts'
import type { Filling, RequestForm } from '../form/request-form.ts'
import StandardRequestForm from '../form/StandardRequestForm.vue'
import { payment } from './payment.ts'
import { purchase } from './purchase.ts'
import { salaryChange } from './salary.ts'
import { staffing } from './staffing.ts'

vi.mock('@/core/session.ts', () => ({ currentStaff: () => ({ staff_id: 7, real_name: '林晓峰' }) }))
vi.mock('../api.ts')
// The stub draws nothing, but it must declare `form`: an undeclared value would land in the
// attributes, and `props()` would not return it.
vi.mock('../form/StandardRequestForm.vue', () => ({
  default: defineComponent({ props: { form: Object }, setup: () => () => null }),
}))

/**
 * Mounts the page and takes the definition that it passes to the stubbed form, so the tests call
 * `payload`, `restore` and the rest directly, without any fields being drawn.
 */
const formOf = (page: Component) => {
  const { form } = mount(page)
    .findComponent(StandardRequestForm as Component)
    .props() as { form: unknown }
  return form as RequestForm<Record<string, unknown>>
}

/** Of somebody who earns so much, and 500 for his meals. */
const payOf = (basic: number) => ({
  info: { pay_confirm_template_id: 1, status_then: 53 },
  template_list: [
    {
      ...{ pay_confirm_template_id: 1, template_name: '标准薪资' },
      template_item: [
        { field_id: 1, name: '基本工资', value1: '', value2: basic },
        { field_id: 4, name: '餐补', value1: '', value2: 500 },
      ],
    },
  ],
})
const name = (id: number, name: string, pid = 0) => ({ id, name, pid })

// Each row gives what was filled in, what else the form knows, and a part of what is sent. The
// payload changes shape on the way: purchase type 2 goes out as its name, and the path [1, 12] as
// '1.12' with the last name alone. In the raise only item 4 is written, so item 1 is sent with the
// present 9100.
it.each<[string, Component, record: object, known: Partial<Filling<object>>, sent: object]>([
  [
    'a purchase',
    purchase,
    { purchase_type: 2, items: [{ name: '显示器', number: 2, unit: '台', price: 0.1 }] },
    { settings: { purchase_type: [name(2, '电子设备')] } },
    { purchase_type: '电子设备', items: '[{"name":"显示器","number":2,"unit":"台","price":0.1}]' },
  ],
  [
    'a colleague to be found',
    staffing,
    {
      post_category: [1, 12],
      post_categories: ['技术', '测试'],
      work_addr: [32, 3205],
      work_places: ['江苏省', '苏州市'],
    },
    { settings: {} },
    {
      applicant: 7,
      post_category: '1.12',
      post_category_cn: '测试',
      work_province: 32,
      work_city_cn: '苏州市',
      work_area: '',
    },
  ],
  [
    'a raise',
    salaryChange,
    { pay_confirm_template_id: 1, regular: { 4: 600 } },
    { settings: {}, answers: { pay: payOf(9100) } },
    {
      probation_item: '[{"field_id":1,"salary":0},{"field_id":4,"salary":0}]',
      regular_item: '[{"field_id":1,"salary":9100},{"field_id":4,"salary":600}]',
      written: '4',
    },
  ],
])('makes %s again as it was sent', (_, page, own, known, sent) => {
  const form = formOf(page)
  // Defaults go in first and the given record over them, so a row names only what matters to it.
  // The record is a new object, and `restore` changes that copy, not the payload it came from.
  const filling = (record: object) =>
    ({ answers: {}, ...known, record: { ...form.defaults(), ...record } }) as never as Filling<
      Record<string, unknown>
    >
  const payload = form.payload!(filling(own))
  expect(payload).toMatchObject(sent)
  const again = filling(payload)
  form.restore!(again)
  // Comparing with the whole first payload also covers the fields that `sent` leaves out.
  expect(form.payload!(again)).toEqual(payload)
})

it('asks again for the raise alone, not for all that was earned then', () => {
  const { defaults, payload, restore } = formOf(salaryChange)
  // `basic` is what he earns when the form is opened: 9100 at the first request, 20000 when it is
  // made again.
  const filling = (basic: number, record: object) =>
    ({ settings: {}, answers: { pay: payOf(basic) }, record: { ...defaults(), ...record } }) as never
  const refused = payload!(filling(9100, { pay_confirm_template_id: 1, regular: { 4: 600 } }))
  // The service keeps ids as numbers.
  const again = filling(20_000, { ...refused, written: [4] })
  restore!(again)
  // Item 1 was sent as 9100 but isn't named in `written`, so it follows the present pay to 20000.
  // Item 4 is named there and stays at 600.
  expect(payload!(again)).toMatchObject({
    regular_item: '[{"field_id":1,"salary":20000},{"field_id":4,"salary":600}]',
    written: '4',
  })
})

// For the purchase 2 * 5000 gives 10000. For the payment the 2000 paid in advance is not taken off
// the 10000.
it.each<[string, Component, record: object]>([
  ['a purchase', purchase, { items: [{ number: 2, price: 5000 }] }],
  ['a payment', payment, { all_money: 10_000, advance_money: 2000 }],
])('chooses who decides on %s by all that it costs', (_, page, record) => {
  const filling = { record, settings: {}, answers: {} } as never as Filling<Record<string, unknown>>
  expect(formOf(page).flow!(filling)).toMatchObject({ amount: 10_000 })
})

/**
 * Builds the fields anew for the given filling, since hints and options depend on it; undefined
 * when no field has the key.
 */
const fieldIn = (filling: object, wanted: string) =>
  (formOf(salaryChange).fields as (filling: object) => Field[])(filling).find(({ key }) => key === wanted)
/**
 * The status decides which set of amounts counts: in these tests 53 goes with `regular` and 52
 * with `probation`. `label` returns the form's own names, as for a company that has changed none.
 */
const fillingOf = (record: object, status_then: number) => {
  const pay = { ...payOf(9100), info: { pay_confirm_template_id: 1, status_then } }
  return { settings: {}, answers: { pay }, record, label: (_: string, own: string) => own } as never
}

it('says at once whose pay nobody changes any more', () => {
  // The hint gets the same empty record both times, so the difference can only come from the
  // status in the loaded pay.
  const hintFor = (status: number) => fieldIn(fillingOf({}, status), 'applicant')!.hint!({})
  expect([hintFor(53), hintFor(54)]).toEqual(['', '正在离职，不能调整薪资'])
})

it('shows what he earns on the day beside what was written, and asks before he gets less', () => {
  const { doubt } = formOf(salaryChange)
  const less = fillingOf({ pay_confirm_template_id: 1, regular: { 1: 5500, 4: 600 } }, 53)
  expect(fieldIn(less, 'regular')!.options).toMatchObject([
    { detail: '调薪前 9100.00' },
    { detail: '调薪前 500.00' },
  ])
  // Only item 1 falls, from 9100 to 5500; the meals rise from 500 to 600 and so are not mentioned.
  expect(doubt!(less)).toBe('基本工资由9100元降为5500元。确定发起审批吗？')
  // An amount equal to the present one raises no question, nor does item 4, which is left
  // unwritten and doesn't count as a fall to nothing.
  const more = fillingOf({ pay_confirm_template_id: 1, regular: { 1: 9100 } }, 53)
  expect(doubt!(more)).toBeUndefined()
})

it('has what was written in a refused request also for a day on which he is something else', () => {
  const { defaults, payload, restore } = formOf(salaryChange)
  const written = { ...defaults(), pay_confirm_template_id: 1, regular: { 1: 5500 } }
  const again = { ...defaults(), ...payload!(fillingOf(written, 53)) }
  // `fillingOf` passes the record on without copying, so what `restore` sets can be read from
  // `again`. The 5500 was sent under 53 and is restored under 52, and it has to stand in both sets
  // whichever day is chosen next.
  restore!(fillingOf(again, 52))
  expect(again).toMatchObject({ probation: { 1: 5500 }, regular: { 1: 5500 } })
})

it('keeps the amounts when a day is chosen on which he is something else', () => {
  const { defaults, payload } = formOf(salaryChange)
  const record = { ...defaults(), pay_confirm_template_id: 1, probation: { 1: 12_000 } }
  // Calls `changed` by hand, as no field is drawn that would do so after an edit. It has to come
  // before the payload, which is then made for status 53 and must send the 12000 entered under
  // `probation` as the regular amount, with the unwritten meals at their present 500.
  fieldIn(fillingOf(record, 52), 'probation')!.changed!(record, record)
  expect(payload!(fillingOf(record, 53))).toMatchObject({
    probation_item: '[{"field_id":1,"salary":0},{"field_id":4,"salary":0}]',
    regular_item: '[{"field_id":1,"salary":12000},{"field_id":4,"salary":500}]',
    written: '1',
  })
})
