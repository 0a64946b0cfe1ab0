// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import ElementPlus from 'element-plus'
import { expect, it } from 'vitest'
import TimePicker from '@/kit/form/TimePicker.vue'
import DayStart from './DayStart.vue'

// An emptied picker emits null, which must not reach the group as its start_time. Of null and
// '06:30' only the second may be passed on.
it('lets a day begin as before when somebody empties its time', () => {
  const line = mount(DayStart, { props: { modelValue: '05:00' }, global: { plugins: [ElementPlus] } })
  const picker = line.getComponent(TimePicker)
  for (const time of [null, '06:30']) picker.vm.$emit('update:modelValue', time as string)
  expect(line.emitted('update:modelValue')).toEqual([['06:30']])
})
