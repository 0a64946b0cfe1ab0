// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, it, vi } from 'vitest'
import { toast } from '@/core/message.ts'
import { openMap } from './map.ts'
import type { MapPoint } from './map-service.ts'
import MapDialog from './MapDialog.vue'

vi.mock('@/core/message.ts')
// The key contains an ampersand, which would split the query of an address if it were not encoded.
vi.mock('@/core/endpoints.ts', () => ({ envConfig: { getMapKey: () => 'a&b' } }))
vi.mock('./map.ts')

/** What the map service is asked, and how it answers. */
const asked = new Map<string, (reply: Response) => void>()
beforeEach(() => {
  asked.clear()
  // Each request stays open until the test answers it, which lets answers arrive in any order.
  // They are filed by path without the query, so the key and the limit play no part.
  vi.stubGlobal('fetch', (url: string) => new Promise((answer) => asked.set(new URL(url).pathname, answer)))
})
const mark = vi.fn()
/**
 * Settles the request for this text or position, for example '3,4' under /geocoding/3%2C4.json. It
 * throws when nothing has asked for it.
 */
const answer = async (path: string, features: [name: string, lng: number, lat: number][], status = 200) => {
  const places = features.map(([place_name, ...center]) => ({ place_name, center }))
  asked.get(`/geocoding/${encodeURIComponent(path)}.json`)!(
    new Response(JSON.stringify({ features: places }), { status }),
  )
  await flushPromises()
}

async function open() {
  let click: (point: MapPoint) => void
  // Keeps the handler that the dialog gives to the map, so a test can click at a position without
  // a real map.
  vi.mocked(openMap).mockImplementation((_, { onClick }) => {
    click = onClick
    return { mark, end() {} }
  })
  const picked = vi.fn()
  const dialog = mount(MapDialog, {
    props: { onPicked: picked },
    global: { stubs: { teleport: true, transition: true } },
  })
  await flushPromises()
  // Transitions are stubbed, so the event that follows the opening is emitted by hand.
  dialog.findComponent({ name: 'ElDialog' }).vm.$emit('opened')
  await vi.waitFor(() => expect(openMap).toHaveBeenCalled())
  await flushPromises()
  return {
    dialog,
    click: (point: MapPoint) => click(point),
    async confirm() {
      await dialog
        .findAll('button')
        .find((one) => one.text() === '确定')!
        .trigger('click')
      return picked.mock.lastCall?.[0] as unknown
    },
  }
}

it('keeps marker, position and address together, however late or empty the answers are', async () => {
  const { dialog, click, confirm } = await open()
  // Nothing has been picked yet, so confirming only warns and onPicked is not called.
  expect(await confirm()).toBeUndefined()
  expect(toast.warning).toHaveBeenCalledWith('请在地图上点击或搜索选择一个位置')

  click({ lng: 1, lat: 2 })
  click({ lng: 3, lat: 4 })
  // The answers come in reverse. The late address of 1,2 must not replace that of 3,4, where the
  // marker is.
  await answer('3,4', [['科技园路', 3, 4]])
  await answer('1,2', [['旧址', 1, 2]])
  expect(dialog.text()).toContain('已选择位置：科技园路')
  expect(mark).toHaveBeenLastCalledWith({ lng: 3, lat: 4 })

  click({ lng: 5, lat: 6 })
  // A position without a known address can still be confirmed, with an empty name.
  await answer('5,6', [])
  expect(await confirm()).toEqual({ lng: 5, lat: 6, name: '' })
})

it('finds places by their names', async () => {
  const { dialog, confirm } = await open()
  const search = async (text: string) => {
    await dialog.find('input').setValue(text)
    await dialog.find('form').trigger('submit')
  }
  await search('总部')
  // A refused request makes the map service throw, and its text with the status ends up in the
  // message.
  await answer('总部', [], 403)
  expect(toast.error).toHaveBeenLastCalledWith('地图加载失败：地图服务无法使用（403）')
  await search('总部')
  await answer('总部', [['总部大楼', 7, 8]])
  await dialog.find('li button').trigger('click')
  expect(await confirm()).toEqual({ lng: 7, lat: 8, name: '总部大楼' })
})
