// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { expect, it } from 'vitest'
import { h, ref } from 'vue'
import SearchForm from './SearchForm.vue'

it('searches once for each word, and for everything once the field is empty', async () => {
  const keyword = ref('')
  const searched: string[] = []
  const form = mount(() =>
    h(SearchForm, {
      modelValue: keyword.value,
      'onUpdate:modelValue': (text: string) => (keyword.value = text),
      // Records the keyword as the parent holds it at that moment, so the update has to arrive
      // before the search.
      onSearch: () => searched.push(keyword.value),
    }),
  )
  const input = form.get('input')
  await input.setValue('王')
  expect(searched).toEqual([])
  await form.get('form').trigger('submit')
  // The submit has already searched for 王, so leaving the field adds no second entry.
  await input.trigger('focusout')
  await input.setValue('王芳')
  // On the way to the button.
  await input.trigger('focusout', { relatedTarget: form.get('button').element })
  expect(searched).toEqual(['王'])
  await input.trigger('focusout')
  // Emptying the field searches at once, with neither a submit nor a focusout.
  await input.setValue('')
  expect(searched).toEqual(['王', '王芳', ''])
})
