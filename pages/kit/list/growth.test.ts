// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { expect, it } from 'vitest'
import { h, nextTick, reactive, ref } from 'vue'
import { useGrowth } from './growth.ts'

it('goes on until its window is full, and further only for who scrolls there', async () => {
  const ROW = 100
  const list = reactive({
    rows: ['a'],
    loading: false,
    error: '',
    // It has to be a new array, as the watcher compares `rows` by identity.
    more: () => void (list.rows = [...list.rows, 'b']),
  })
  const frame = ref<HTMLElement | null>(null)
  mount({
    setup() {
      useGrowth(frame, list)
      return () => h('div', { ref: frame })
    },
  })
  // Nothing is laid out here, and without a height `look` would ask for nothing.
  Object.defineProperties(frame.value!, {
    clientHeight: { value: 500 },
    scrollHeight: { get: () => list.rows.length * ROW },
  })
  list.rows = ['a', 'a']
  for (let step = 0; step < 20; step++) await nextTick()
  // More is wanted while 500 > rows * 100 - 200, which ends at 7.
  expect(list.rows).toHaveLength(7)
  frame.value!.scrollTop = 200
  frame.value!.dispatchEvent(new Event('scroll'))
  // The scroll listener has called `more` at once, as 200 + 500 > 700 - 200. After another tick
  // the watcher would have added a ninth.
  expect(list.rows).toHaveLength(8)
})
