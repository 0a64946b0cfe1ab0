// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import ElementPlus from 'element-plus'
import { expect, it } from 'vitest'
import RegionInput from './RegionInput.vue'

const place = (value: number, label: string, children?: object[]) => ({ value, label, children })
const options = [place(320000, '江苏省', [place(320500, '苏州市', [place(320508, '姑苏区')])])] as never

it.each([
  [[320000, 320500], '江苏省 / 苏州市'],
  [['320000'], '江苏省'],
  [[], '请选择省市'],
])('shows of %j what is known: %s', (modelValue, shown) => {
  const props = { field: {} as never, record: {}, names: {}, disabled: false, clearable: true }
  const input = mount(RegionInput, {
    global: { plugins: [ElementPlus] },
    props: { ...props, options, placeholder: '请选择省市', modelValue },
  })
  expect(input.get('input').attributes('placeholder')).toBe(shown)
})
