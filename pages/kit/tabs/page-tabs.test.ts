// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { expect, it } from 'vitest'
import PageTabs from './PageTabs.vue'

it('goes from tab to tab with the arrows, and the keyboard with it', async () => {
  const tabs = ['一', '二', '三'].map((label) => ({ name: label, label }))
  // The strip has to stand in the document, because an element outside it can't take the focus.
  const strip = mount(PageTabs, {
    attachTo: document.body,
    props: {
      tabs,
      modelValue: '一',
      'onUpdate:modelValue': (modelValue: string) => strip.setProps({ modelValue }),
    },
  })
  // The third step wraps from the last tab to the first, and the fourth goes back round the other
  // way.
  for (const [key, label] of [
    ['ArrowRight', '二'],
    ['ArrowRight', '三'],
    ['ArrowRight', '一'],
    ['ArrowLeft', '三'],
  ] as const) {
    // The key goes to whichever tab is selected by now, so every step starts where the one before
    // ended.
    await strip.get('[aria-selected=true]').trigger('keydown', { key })
    await expect.poll(() => document.activeElement?.textContent).toBe(label)
  }
})
