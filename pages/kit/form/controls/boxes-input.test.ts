// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import ElementPlus from 'element-plus'
import { expect, it } from 'vitest'
import BoxesInput from './BoxesInput.vue'

it('gives up what is no longer offered, which else would count for good', async () => {
  const options = [1, 2, 3].map((value) => ({ value, label: `选项${value}` }))
  const input = mount(BoxesInput, {
    global: { plugins: [ElementPlus] },
    props: {
      ...{ field: { max: 2 } as never, record: {}, names: {}, placeholder: '', options },
      ...{ disabled: false, clearable: true, modelValue: [2, 7] },
    },
  })
  // The value 7 has no box. If it counted, 2 and 7 would fill the maximum of 2 and the third box
  // could not be ticked; instead it is dropped and 3 joins 2.
  await input.findAll('input')[2]!.setValue(true)
  expect(input.emitted('update:modelValue')).toEqual([[[2, 3]]])
})
