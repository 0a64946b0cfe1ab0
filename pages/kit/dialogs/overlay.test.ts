// @vitest-environment happy-dom
import { closeOverlays } from '@bridge'
import { expect, it } from 'vitest'
import { defineComponent, h } from 'vue'
import { fakeHost } from '@/core/testing.ts'

const host = fakeHost()
const { showOver } = await import('./overlay.ts')
const part = async () => ({
  default: defineComponent({
    props: { text: { type: String, required: true } },
    emits: ['close'],
    setup:
      ({ text }, { emit }) =>
      () =>
        h('button', { onClick: () => emit('close') }, text),
  }),
})

it('takes away what lies over the window, by itself or all at once', async () => {
  const ended: string[] = []
  const shown = ['a', 'b', 'c'].map((text) => showOver(part, { text }).then(() => ended.push(text)))
  await expect.poll(() => document.body.textContent).toBe('abc')
  document.querySelectorAll('button')[1]!.click()
  await shown[1]
  expect([document.body.textContent, ended]).toEqual(['ac', ['b']])
  host.push(closeOverlays)
  await Promise.all(shown)
  expect(document.body.childElementCount).toBe(0)
})
