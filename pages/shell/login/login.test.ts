// @vitest-environment happy-dom
import { openChild, signedIn } from '@bridge'
import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { currentStaff, keepSession, sessionToken } from '@/core/session.ts'
import { secureStorage } from '@/core/storage.ts'
import { fakeHost } from '@/core/testing.ts'
import { confirm, toast } from '@/core/message.ts'
import { readEndpoints } from './endpoints.ts'
import Login from './Login.vue'

// Toasts and questions become spies. A `confirm` that a test doesn't answer gives undefined, which
// is no consent.
vi.mock('@/core/message.ts')
const staff = {
  staff_id: 7,
  staff_account_id: 10007,
  customer_id: 3,
  real_name: '张三',
  mobile: '13800000003',
}

let host: ReturnType<typeof fakeHost>
let asked: string[]
/**
 * Stands in for the service. `answer` runs anew for each request, so it can throw like a lost
 * connection or change its mind by what `asked` holds.
 */
function serve(answer: () => unknown) {
  asked = []
  vi.stubGlobal('fetch', async (url: string) => {
    // Noted before the answer is made: during the first request `asked.length` is already 1. Just
    // the last part of the address is kept, such as "SenSms".
    asked.push(url.split('/').pop()!)
    return new Response(JSON.stringify(answer()))
  })
}
// Session and host outlive a single test unless they are renewed here. The timers are fake before
// a page is mounted, so that its waiting can be run through at once.
beforeEach(() => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  secureStorage.clear()
  host = fakeHost()
})
afterEach(() => vi.useRealTimers())

/**
 * Fills in and sends the password form, then runs all timers, so that repeated attempts are over
 * when it returns. `typed` reads a field at the time it is called, which shows what the page has
 * left in it.
 */
async function signIn(answer: unknown) {
  serve(() => (typeof answer === 'function' ? answer() : answer))
  const page = mount(Login)
  await page.get('[name=mobile]').setValue('13800000003')
  await page.get('[name=password]').setValue('velqa-demo')
  // The box has to be ticked as part of a complete form.
  await page.get('[type=checkbox]').setValue(true)
  await page.get('form').trigger('submit')
  await vi.runAllTimersAsync()
  await flushPromises()
  const typed = (name: string) => (page.get(`[name=${name}]`).element as HTMLInputElement).value
  return { page, typed }
}

it('keeps the session that the service opens, and lets the host go on', async () => {
  await signIn({ code: 200, data: { 'X-Token': 'secret', Myinfo: { staff, customer: { customer_id: 3 } } } })
  expect([sessionToken(), currentStaff()?.real_name]).toEqual(['secret', '张三'])
  expect(host.toldOf(signedIn)).toMatchObject([{ staff_id: 7, staff_name: '张三', customer_id: 3 }])
})

it('shows what the service says against it, and leaves what was typed', async () => {
  const { typed } = await signIn({ code: 422, msg: '手机号或密码错误' })
  expect(toast.error).toHaveBeenCalledExactlyOnceWith('手机号或密码错误')
  expect([typed('mobile'), typed('password')]).toEqual(['13800000003', 'velqa-demo'])
})

it('waits for a service that is only starting, and keeps the password when none comes', async () => {
  const { typed } = await signIn(away)
  // However many attempts were made, he is told once.
  expect(toast.error).toHaveBeenCalledExactlyOnceWith('网络连接失败，请检查网络后重试')
  expect(typed('password')).toBe('velqa-demo')

  const session = { 'X-Token': 'secret', Myinfo: { staff, customer: { customer_id: 3 } } }
  // `serve` empties `asked` for the second sign-in. Requests 1 to 4 then fail, and the fifth gets
  // the session.
  await signIn(() => (asked.length < 5 ? away() : { code: 200, data: session }))
  expect(host.toldOf(signedIn)).toMatchObject([{ staff_id: 7 }])
})

// The number moves to the other tab with him, while the code starts out empty.
it('asks for a code instead when the service wants one', async () => {
  const { page, typed } = await signIn({ code: 402, msg: '请使用验证码登录' })
  expect(page.get('[aria-selected=true]').text()).toBe('验证码')
  expect([typed('mobile'), typed('captcha')]).toEqual(['13800000003', ''])
})

it('has the cursor where the code goes, and counts on until there can be another, whatever becomes of that one', async () => {
  // Sending the code succeeds and whatever else is asked is refused, so one service plays both
  // parts of the test.
  serve(() => (asked.at(-1) === 'SenSms' ? { code: 200 } : { code: 422, msg: '验证码错误' }))
  // An element takes the focus only while it is in the document, hence `attachTo` and the
  // `unmount` at the end.
  const page = mount(Login, { attachTo: document.body })
  await page.findAll('[role=tab]')[1]!.trigger('click')
  await page.get('[name=mobile]').setValue('13800000003')
  await page.get('.append').trigger('click')
  await vi.advanceTimersByTimeAsync(2000)
  const code = page.get('[name=captcha]')
  // Two seconds have gone from 60. After the refused sign-in and two more seconds it must say 56:
  // the refusal neither stops the count nor begins it again.
  expect([document.activeElement, page.get('.append').text()]).toEqual([code.element, '58秒后重新获取'])

  await code.setValue('888888')
  await page.get('[type=checkbox]').setValue(true)
  await page.get('form').trigger('submit')
  await vi.advanceTimersByTimeAsync(2000)
  expect(page.get('.append').text()).toBe('56秒后重新获取')
  page.unmount()
})

it('lets who is in no company choose one first', async () => {
  // This answer carries a token but no staff. The token has to be kept all the same, and the
  // window for joining a company opens.
  await signIn({ code: 201, msg: '您还未加入企业', data: { 'X-Token': 'secret' } })
  expect(sessionToken()).toBe('secret')
  expect(host.toldOf(openChild)).toMatchObject([
    { componentName: 'Join', props: { isJoin: true, isLogin: true } },
  ])
})

/** The remembered person comes back while the service behaves like this. */
async function comeBack(answer: () => unknown) {
  // Kept before mounting, so that the page finds somebody to remember. The cast is there because
  // `staff` has just the fields that these tests use.
  keepSession({ token: 'secret', staff: staff as never })
  serve(answer)
  const page = mount(Login)
  await page.get('.submit').trigger('click')
  await vi.runAllTimersAsync()
  return page
}
/**
 * The error with which `fetch` itself rejects when there is no connection.
 */
const away = () => {
  throw new TypeError('Failed to fetch')
}
/**
 * The kind of error that parsing an HTML page as JSON gives, thrown here by `fetch` already.
 */
const broken = () => {
  throw new SyntaxError('<html>')
}

// The last value of a row says whether the request is repeated: trouble on the way is worth
// another attempt, a plain refusal is not.
it.each([
  ['is not there', away, true],
  ['answers nonsense', broken, true],
  ['refuses him', () => ({ code: 422, msg: '账号已停用' }), false],
])('gives the remembered person the form when the service %s', async (_what, answer, again) => {
  const page = await comeBack(answer)
  expect(asked.length > 1).toBe(again)
  // Toast or question, but one of them and once. The sum leaves open which it is.
  expect(vi.mocked(toast.error).mock.calls.length + vi.mocked(confirm).mock.calls.length).toBe(1)
  expect((page.get('[name=mobile]').element as HTMLInputElement).value).toBe('13800000003')
  expect(host.toldOf(signedIn)).toEqual([])
})

it('lets the remembered person go on without any connection if he wants to', async () => {
  // Consent to the question that the page asks when the service can't be reached. The host then
  // gets the staff from the kept session, for no answer ever came.
  vi.mocked(confirm).mockResolvedValueOnce(true)
  await comeBack(away)
  expect(host.toldOf(signedIn)).toMatchObject([{ staff_id: 7, staff_account_id: 10007 }])
})

it('begins in the company that the remembered person has changed to on the phone', async () => {
  const moved = { ...staff, staff_id: 8, customer_id: 4 }
  const data = { new_token_data: { 'X-Token': 'next', staff: moved } }
  // The first request brings the new token and the staff of company 4; those after it are answered
  // normally. Token and host must both end up with the new company, not with the stored 3.
  await comeBack(() => (asked.length < 2 ? { code: 1001, data } : { code: 200, data: { staff: moved } }))
  expect(sessionToken()).toBe('next')
  expect(host.toldOf(signedIn)).toMatchObject([{ staff_id: 8, customer_id: 4 }])
})

it('forgets the person with a new installation, and has the cursor where he begins', async () => {
  keepSession({ token: 'secret', staff: staff as never })
  // The stored id "before" differs from the "now" that the host reports, and mounting alone,
  // without a click, is enough to drop the session.
  secureStorage.set('app_install_id', 'before')
  Object.assign(window.hostBridge!, { getAppBuildId: async () => 'now' })
  const page = mount(Login, { attachTo: document.body })
  await flushPromises()
  expect([sessionToken(), document.activeElement]).toEqual([null, page.get('[name=mobile]').element])
  page.unmount()
})

it('takes only three addresses of the right kinds for another service', () => {
  // The spaces go, each address gets its closing slash, and "dev." in the first one makes it a
  // development service.
  expect(readEndpoints('http://dev.a/ , ws://a/ws,https://b')).toEqual({
    dev_api_url: 'http://dev.a/',
    dev_ws_url: 'ws://a/ws/',
    dev_site_url: 'https://b/',
    dev_env: 'development',
  })
  // Three parts, so the number is right; it is their beginnings that are refused.
  expect(() => readEndpoints('a,b,c')).toThrow('URL格式不正确')
})
