// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils'
import ElementPlus from 'element-plus'
import { afterEach, expect, it } from 'vitest'
import { choices, departments } from '../fields.ts'
import { takeFirstFound } from '../first-found.ts'
import ChoiceInput from './ChoiceInput.vue'
import TreeInput from './TreeInput.vue'

// The tests attach to the body and search the whole document, so lists left by an earlier one
// would be found again.
afterEach(() => (document.body.innerHTML = ''))

const place = (value: number, label: string, ...children: object[]) => ({ value, label, children })
const options = [
  place(1, '总部', place(2, '研发中心', place(3, '测试部')), place(4, '销售部', place(5, '华东大区'))),
] as never
async function open(chosen: number[]) {
  const field = departments<Record<string, unknown>>('places', '部门')
  const input = mount(TreeInput, {
    attachTo: document.body,
    global: { plugins: [ElementPlus] },
    props: {
      ...{ field, options, modelValue: chosen, record: {}, names: {} },
      ...{ placeholder: '请选择', disabled: false, clearable: true },
    },
  })
  await input.get('.el-select__wrapper').trigger('click')
  await flushPromises()
  // The list is looked up in the document rather than in the mounted input. Both helpers are
  // functions, so each call reads what is there at that moment.
  const items = () => [...document.querySelectorAll<HTMLElement>('[role=option]')]
  const labels = () => items().map((item) => item.innerText.trim())
  return { input, items, labels }
}

it('shows the way to what is chosen, unfolds the rest, and finds places with those above them', async () => {
  const { input, items, labels } = await open([3])
  expect(input.text()).toContain('测试部')
  // Places 1 and 2 are unfolded because 3 lies below them. Place 4 is visible as a child of 1 but
  // stays folded, so 5 is missing.
  expect(labels()).toEqual(['总部', '研发中心', '测试部', '销售部'])

  // The button inside an item unfolds it, while a click on the item itself chooses it, as further
  // down.
  items().at(-1)!.querySelector('button')!.click()
  await flushPromises()
  expect(labels()).toEqual(['总部', '研发中心', '测试部', '销售部', '华东大区'])

  await input.get('input').setValue('没有')
  await flushPromises()
  expect(labels()).toEqual([])
  await input.get('input').trigger('keydown', { key: 'Escape' })
  await flushPromises()
  // Escape drops the search word but leaves the list open, with place 4 still unfolded: all five
  // are back.
  expect(labels()).toHaveLength(5)

  await input.get('input').setValue('华东')
  await flushPromises()
  // Only 5 matches; 4 and 1 are listed to show where it belongs, and the branch of 2 disappears.
  expect(labels()).toEqual(['总部', '销售部', '华东大区'])
  items().at(-1)!.click()
  // The new place joins the 3 that was already chosen instead of replacing it.
  expect(input.emitted('update:modelValue')).toEqual([[[3, 5]]])
})

it('takes the first place that was found with Enter, not the one above it, and none that only has others below it', async () => {
  takeFirstFound()
  const { input, items } = await open([])
  // The list begins with 1 and 4, which are there only as the way to 5, so taking its first line
  // would be wrong.
  await input.get('input').setValue('大区')
  await flushPromises()
  await input.get('input').trigger('keydown', { key: 'Enter' })
  expect(input.emitted('update:modelValue')).toEqual([[[5]]])

  // Place 6 matches the word itself but is disabled, so clicking it must add no second change.
  await input.setProps({ options: [{ ...place(6, '个人原因', place(7, '其他')), disabled: true }] as never })
  await input.get('input').setValue('个人')
  await flushPromises()
  items()[0]!.click()
  expect(input.emitted('update:modelValue')).toHaveLength(1)
})

// The tree and the plain list are separate components that have to behave alike here.
it.each([
  ['places', TreeInput, departments('places', '部门')],
  ['choices', ChoiceInput, choices('choices', '岗位', [])],
])('begins anew with the next word among several %s', async (_, control, field) => {
  const input = mount(control as typeof TreeInput, {
    attachTo: document.body,
    global: { plugins: [ElementPlus] },
    props: {
      ...{ field, options: Array.from({ length: 9 }, (_, at) => ({ value: at, label: `第${at}组` })) },
      ...{ modelValue: [], record: {}, names: {}, placeholder: '请选择', disabled: false, clearable: true },
    } as never,
  })
  await input.get('.el-select__wrapper').trigger('click')
  await input.get('input').setValue('第3')
  await flushPromises()
  const options = [...document.querySelectorAll<HTMLElement>('[role=option]')]
  options.find((one) => one.textContent.includes('第3组'))!.click()
  await flushPromises()
  expect(input.emitted('update:modelValue')).toEqual([[[3]]])
  // The word is cleared after a choice, so the next one doesn't have to be typed behind it.
  expect(input.get('input').element.value).toBe('')
})
