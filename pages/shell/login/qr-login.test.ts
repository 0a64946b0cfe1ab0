// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, it, vi } from 'vitest'
import { authLogin, fetchAuthQrcode } from '@/core/api/account.ts'
import { type SocketEvent, websocketManager } from '@/core/socket.ts'
import QrLogin from './QrLogin.vue'

vi.mock('@/core/api/account.ts')
vi.mock('@/core/message.ts')
// Nothing is drawn: the tests look at the requests for codes, not at the picture.
vi.mock('qrcode', () => ({ default: { toCanvas: vi.fn() } }))

/**
 * The sets of the real manager, which isn't mocked as a module. Calling what is in them plays the
 * push channel.
 */
const { messageListeners, reconnectListeners } = websocketManager.state
let socket_id: string
const push = async (frame: SocketEvent) => {
  // Goes through a copy, since a listener may add or remove listeners while it runs.
  for (const hear of [...messageListeners]) hear(frame)
  await flushPromises()
}
/**
 * The connection for which each code was requested, in order.
 */
const codes = () => vi.mocked(fetchAuthQrcode).mock.calls.map(([call]) => call.socket_id)
const reply = (code: number, data: unknown) => ({ code, msg: '', data }) as never

beforeEach(() => {
  vi.clearAllMocks()
  socket_id = 'c1'
  // Reads `socket_id` at the time of the call, so a test that changes it later gets a new
  // connection.
  vi.spyOn(websocketManager, 'connect').mockImplementation(async () => socket_id)
  vi.mocked(fetchAuthQrcode).mockResolvedValue(reply(200, { qrcode: 'x' }))
})

it('makes a new code when the old one is refused or its connection is gone', async () => {
  const page = mount(QrLogin)
  await flushPromises()
  await push({ action: 'code_scaned' })
  expect(page.text()).toContain('正在授权登录中...')
  await push({ action: 'cancel_login' })
  expect(page.text()).not.toContain('正在授权登录中...')

  socket_id = 'c2'
  for (const back of [...reconnectListeners]) back()
  await flushPromises()
  // One code on mounting, one after the cancelled login on the same connection, and one for the
  // new connection.
  expect(codes()).toEqual(['c1', 'c1', 'c2'])
  page.unmount()
  expect([messageListeners.size, reconnectListeners.size]).toEqual([0, 0])
})

it('signs in with what the phone agreed to, and not with less', async () => {
  const page = mount(QrLogin)
  await flushPromises()
  // The first exchange is refused, later ones succeed.
  vi.mocked(authLogin).mockResolvedValueOnce(reply(422, null)).mockResolvedValue(reply(200, 'session'))
  await push({ action: 'accept_login', auth_key: 'k1' })
  expect(page.emitted('signedIn')).toBeUndefined()
  // The refusal has used up the first code, so a second was requested without anybody asking.
  expect(codes()).toHaveLength(2)
  await push({ action: 'accept_login', auth_key: 'k2' })
  expect(authLogin).toHaveBeenLastCalledWith({ auth_key: 'k2' })
  expect(page.emitted('signedIn')).toEqual([['session']])
  page.unmount()
})
