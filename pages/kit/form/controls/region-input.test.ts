// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils'
import ElementPlus from 'element-plus'
import { expect, it, vi } from 'vitest'
import { takeFirstFound } from '../first-found.ts'
import RegionInput from './RegionInput.vue'

const place = (value: number, label: string, children?: object[]) => ({ value, label, children })
const options = [
  place(320000, '江苏省', [place(320500, '苏州市', [place(320508, '姑苏区'), place(320583, '昆山市')])]),
] as never
const given = { field: {} as never, record: {}, names: {}, disabled: false, clearable: true }

// A path may end above the lowest level, and ids may come as text: '320000' still finds the option
// 320000.
it.each([
  [[320000, 320500], '江苏省 / 苏州市'],
  [['320000'], '江苏省'],
  [[], '请选择省市'],
])('shows of %j what is known: %s', (modelValue, shown) => {
  const input = mount(RegionInput, {
    global: { plugins: [ElementPlus] },
    props: { ...given, options, placeholder: '请选择省市', modelValue },
  })
  // What is chosen appears as the placeholder, since the input's own value is the word being
  // searched.
  expect(input.get('input').attributes('placeholder')).toBe(shown)
})

it('takes with Enter the place that was found, and leaves it to the person among several', async () => {
  takeFirstFound()
  const input = mount(RegionInput, {
    attachTo: document.body,
    global: { plugins: [ElementPlus] },
    props: { ...given, options, placeholder: '请选择省市', modelValue: [] },
  })
  const sent = vi.fn()
  // Counts key presses that arrive here with their default action intact, as those are the ones
  // that could still send a form.
  document.addEventListener('keydown', (event) => event.defaultPrevented || sent())
  const find = async (name: string) => {
    await input.get('input').setValue(name)
    await flushPromises()
    await input.get('input').trigger('keydown', { key: 'Enter' })
  }
  // Only one place matches, so Enter takes it with its whole path, from province to district.
  await find('昆山')
  expect(input.emitted('update:modelValue')).toEqual([[[320000, 320500, 320583]]])
  // Two districts lie under this city, so Enter chooses nothing: the count of changes stays at 1
  // and the focus moves to the first suggestion.
  await find('苏州')
  expect(input.emitted('update:modelValue')).toHaveLength(1)
  expect(document.activeElement!.textContent).toContain('姑苏区')
  // It must bubble to reach the listener on the document, and be cancelable, or `defaultPrevented`
  // would stay false whatever the control does.
  document.activeElement!.dispatchEvent(
    new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true }),
  )
  expect(sent).not.toHaveBeenCalled()
})
