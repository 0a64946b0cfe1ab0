// @vitest-environment happy-dom
import { writeChildWindowQuery } from '@bridge'
import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, expect, it, vi } from 'vitest'
import { keepSession } from '@/core/session.ts'
import { setAppSetting } from '@/core/settings.ts'
import Diligence from './Diligence.vue'
import ExtWeb from './ExtWeb.vue'
import WebFrame from '@/kit/WebFrame.vue'

/**
 * The space and the `&` in `tempCode` test the encoding: they have to arrive as `%20` and `%26`,
 * or the `&` would begin a new parameter.
 */
const props = { tempCode: 'a b&c', targetPage: '/pages/clock/index', staff_id: 7, customer_id: 3 }
const fetch = vi.fn(async () => ({}))
vi.stubGlobal('fetch', fetch)
afterEach(() => localStorage.clear())

/**
 * The frame is stubbed and `loaded` is emitted by hand with a fake window, so whatever Diligence
 * posts lands in the `postMessage` mock.
 */
function greet() {
  const postMessage = vi.fn()
  const window = mount(Diligence, { props, global: { stubs: { WebFrame: true } } })
  const frame = window.getComponent(WebFrame)
  frame.vm.$emit('loaded', { postMessage } as unknown as Window)
  return { url: String(frame.props('url')), postMessage }
}

it('hands a page of the staff site the session and nothing else that is stored', () => {
  keepSession({ token: 'secret', staff: { staff_id: 7 } as never })
  setAppSetting('settings.ui.theme', 'blue')
  // Like the theme above, this is stored but is no part of the session, so it must not turn up in
  // the message.
  localStorage.setItem('storage_use_approval_3', 'mine')
  const { url, postMessage } = greet()
  expect(url).toMatch(
    /#\/pages\/register_login\/register_login\?tempCode=a%20b%26c&targetPage=\/pages\/clock\/index&staff_id=7&customer_id=3$/,
  )
  const [message, origin] = postMessage.mock.calls[0]!
  expect(Object.keys((message as { data: object }).data).sort()).toEqual(['staff', 'token'])
  // With the frame's own origin as target, the browser withholds the message if the frame shows
  // another site by then.
  expect(origin).toBe(new URL(url).origin)
})

it('hands it nothing while nobody is signed in', () => {
  expect(greet().postMessage).not.toHaveBeenCalled()
})

it.each([
  ['https://a.example/?b=c%20d', true],
  ['file:///etc/passwd', false],
  ['javascript:alert(1)', false],
  [undefined, false],
])('frames %s only if it is a web address', (url, framed) => {
  const query = { component: 'ExtWeb', title: '', winId: 'web', resizable: true, props: { url } }
  location.hash = `#/child-window?${writeChildWindowQuery(query)}`
  const frame = mount(ExtWeb).find('iframe')
  // Without a frame both sides are `false`; with one, the address must be unchanged, its `%20` not
  // encoded again.
  expect(frame.exists() && frame.attributes('src')).toBe(framed && url)
})

it('says that a page can’t be reached, and shows it once it can', async () => {
  // Only the first request fails; the one after the click gets the default `{}`.
  fetch.mockRejectedValueOnce(new TypeError('Failed to fetch'))
  const frame = mount(WebFrame, { props: { url: 'https://a.example/' } })
  await flushPromises()
  expect([frame.text(), frame.find('iframe').exists()]).toEqual(['网络连接失败，请检查网络后重试重试', false])
  await frame.get('button').trigger('click')
  await flushPromises()
  expect(frame.get('iframe').attributes('src')).toBe('https://a.example/')
})
