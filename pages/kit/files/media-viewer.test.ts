// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { nextTick, ref } from 'vue'
import { expect, it, vi } from 'vitest'
import { toast } from '@/core/message.ts'
import { saveFileAs } from './files.ts'
import MediaViewer from './MediaViewer.vue'
import { copyPicture } from './media.ts'

// The factory gives saveFileAs an answer that resolves to success; media.ts is mocked without one,
// so copyPicture merely records its calls.
vi.mock('./files.ts', () => ({ saveFileAs: vi.fn(async () => ({ success: true })) }))
vi.mock('./media.ts')
vi.mock('@/core/message.ts')

it('saves and copies the picture that is shown, wherever the person began', async () => {
  const items = ['a', 'b', 'c'].map((name) => ({ url: `https://files/${name}.png`, name: `${name}.png` }))
  // The third picture is expired, while the viewer begins at the first; each step forward thus
  // changes what the buttons should act on.
  const viewer = mount(MediaViewer, {
    props: { items: [...items.slice(0, 2), { ...items[2]!, isExpired: true }], start: 0 },
    global: { stubs: { teleport: true } },
  })
  const press = (title: string) => viewer.get(`[title=${title}]`).trigger('click')
  const next = () => viewer.get('.el-image-viewer__next').trigger('click')
  await nextTick()

  // One step from the start shows b, so a button still bound to `start` would hand over a.png and
  // fail here.
  await next()
  await press('下载')
  expect(saveFileAs).toHaveBeenLastCalledWith('https://files/b.png', 'b.png')
  await press('复制')
  expect(copyPicture).toHaveBeenLastCalledWith('https://files/b.png')

  await next()
  // Now the expired picture is shown: the count of savings stays at the one from before, and a
  // warning comes instead.
  await press('下载')
  expect(saveFileAs).toHaveBeenCalledTimes(1)
  expect(toast.warning).toHaveBeenCalledWith('文件已过期')
})

it('goes on to the next picture when the one that is shown is taken away, and closes after the last', async () => {
  // A ref, so that pictures can be taken out while the viewer stays mounted.
  const all = ['a', 'b', 'c'].map((name) => ({ url: `https://files/${name}.png`, name }))
  const items = ref(all)
  const viewer = mount(MediaViewer, {
    props: { items, start: 1 },
    global: { stubs: { teleport: true } },
  })
  // Finds out which picture is shown by pressing copy and reading the address that copyPicture
  // got.
  const shown = async () => {
    await nextTick()
    await nextTick()
    await viewer.get('[title=复制]').trigger('click')
    return vi.mocked(copyPicture).mock.lastCall?.[0]
  }
  expect(await shown()).toBe('https://files/b.png')
  // Taking out b moves c to its position, 1, and c is shown.
  items.value = [all[0]!, all[2]!]
  expect(await shown()).toBe('https://files/c.png')
  // Now nothing is left at position 1, so the viewer falls back to a, the last that remains.
  items.value = [all[0]!]
  expect(await shown()).toBe('https://files/a.png')
  items.value = []
  await nextTick()
  expect(viewer.emitted('close')).toHaveLength(1)
})
