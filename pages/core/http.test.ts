// @vitest-environment happy-dom
import { clearTray, diagnosticEvent, readFile, signedOut, statFile, stopFlash } from '@bridge'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { alert, toast } from './message.ts'
import { failureText, httpCreate, httpGet, httpPost, sessionIn, switchInWords } from './http.ts'
import { currentStaff, isSessionKicked, keepSession, resetKickState, sessionToken } from './session.ts'
import { secureStorage } from './storage.ts'
import { fakeHost } from './testing.ts'

// Drives the request functions through a stubbed `fetch` and a fake desktop host, so that what
// would leave the machine and what the host is told can both be read back. `serve` sets the answer
// and keeps the last request in `request`, while `events` lists the diagnostic notes. Storage,
// session and kick state outlive a single test, so they are put back before each one. The cases
// run from the shape of a request through replies and errors to repeated presses and the end of a
// session.
vi.mock('./message.ts')
let host: ReturnType<typeof fakeHost>
let request: { url: URL; init: RequestInit & { headers: Headers } }

function serve(body: unknown, status = 200) {
  // A new Response is built for each call because its body can be read only once. A string goes
  // out as it is, which lets a test serve something that isn't JSON.
  vi.stubGlobal('fetch', async (url: string, init: typeof request.init) => {
    request = { url: new URL(url), init }
    return new Response(typeof body === 'string' ? body : JSON.stringify(body), { status })
  })
}
const events = () => host.toldOf(diagnosticEvent).map(({ event }) => event)

beforeEach(() => {
  vi.clearAllMocks()
  vi.mocked(alert).mockResolvedValue()
  secureStorage.clear()
  resetKickState()
  host = fakeHost()
  // The session comes last, since clearing the storage would take the token away again.
  keepSession({ token: 'secret' })
})

// Null and undefined are dropped but 0 stays, because the query leaves out what is missing, not
// what is falsy. The list of two becomes two `ids[]` entries.
it('sends what it is given, and the token only when there is one', async () => {
  serve({ code: 200, msg: '', data: 1 })
  await httpGet('/desktop/x', { name: '张 三', none: null, missing: undefined, ids: [1, 2], zero: 0 })
  expect(request.url.pathname).toBe('/desktop/x')
  expect([...request.url.searchParams]).toEqual([
    ['name', '张 三'],
    ['ids[]', '1'],
    ['ids[]', '2'],
    ['zero', '0'],
  ])
  expect(request.init.headers.get('X-Token')).toBe('secret')
  expect(request.init.headers.get('isToken')).toBe('true')

  // The token is read from storage for each request, so removing it shows in the very next call.
  // The path without its leading slash must reach the same address.
  secureStorage.remove('token')
  await httpPost('desktop/x', { a: [1] })
  expect(request.url.pathname).toBe('/desktop/x')
  expect(request.init.body).toBe('{"a":[1]}')
  expect(['X-Token', 'isToken'].filter((name) => request.init.headers.has(name))).toEqual([])

  const limit = vi.spyOn(AbortSignal, 'timeout')
  const form = new FormData()
  await httpPost('x', form)
  // Files take their time.
  expect(limit).toHaveBeenLastCalledWith(600_000)
  // A form whose files are all readable is passed on as the same object, not as a copy.
  expect(request.init.body).toBe(form)
  // The browser has to set this header itself, because only it knows the boundary between the
  // parts of the form.
  expect(request.init.headers.has('Content-Type')).toBe(false)
})

it('sends a file as somebody has saved it since it was chosen, and says so when it is gone', async () => {
  serve({ code: 200, msg: '', data: 1 })

  window.hostBridge!.getPathForFile = async () => '/home/li/a.xlsx'
  host.answer(statFile, () => ({ size: 3, isFile: true, isDirectory: false, mtime: 1, ctime: 1 }))
  host.answer(readFile, () => ({ success: true, content: btoa('new') }))
  const chosen = new File(['old'], 'a.xlsx')
  // A DOMException on reading the first byte marks the file as changed, which makes the request
  // fetch the bytes from the host through path, size and content.
  vi.spyOn(chosen, 'slice').mockImplementation(() => {
    throw new DOMException('', 'NotReadableError')
  })
  const form = new FormData()
  // An empty text entry must survive the rebuilding of the form: only undefined counts as a file
  // that is gone, not every falsy value.
  form.append('name', '')
  form.append('file', chosen)
  await httpPost('x', form)
  const sent = request.init.body as FormData
  expect([sent.get('name'), await (sent.get('file') as File).text()]).toEqual(['', 'new'])

  host.answer(readFile, () => ({ success: false }))
  // A vanished file reports size 0 and its slices read without error, so only reading the whole
  // file reveals the loss. With no content from the host either, the post fails before anything is
  // sent.
  vi.spyOn(chosen, 'size', 'get').mockReturnValue(0)
  vi.spyOn(chosen, 'slice').mockReturnValue(new Blob())
  vi.spyOn(chosen, 'arrayBuffer').mockRejectedValue(new DOMException('', 'NotFoundError'))
  const reason = await httpPost('x', form).catch((error: unknown) => error)
  expect(failureText(reason)).toBe('文件已被修改、移动或删除，请重新添加')
})

describe('replies', () => {
  it.each([200, 422])('hands over code %i', async (code) => {
    serve({ code, msg: '不行', data: null })
    expect(await httpGet('x')).toEqual({ code, msg: '不行', data: null })
    expect(events()).toEqual([])
  })

  // Codes are compared strictly, so the text "200" is no success. Here -1 has no `mode_type` and
  // 1001 brings no new session, so both end as ordinary refusals.
  it.each([['200'], [201], [402], [-1], [1001]])(
    'rejects code %s with the reply and notes it',
    async (code) => {
      serve({ code, msg: '不行', data: null })
      await expect(httpGet('x')).rejects.toMatchObject({ code, msg: '不行' })
      expect(events()).toEqual(['api-biz-error'])
      expect(toast.error).not.toHaveBeenCalled()
    },
  )

  it('shows the words of code 400, and only once', async () => {
    serve({ code: 400, msg: '', data: null })
    // The toast has already told the person, so the failure text is empty and a caller that shows
    // it won't repeat the message.
    const reason: unknown = await httpGet('x').catch((error: unknown) => error)
    expect(toast.error).toHaveBeenCalledExactlyOnceWith('请求错误，请稍后再试')
    expect(failureText(reason)).toBe('')
  })

  it('stays in the company that was begun in when another device has switched, and tells of it', async () => {
    const told = vi.fn()
    window.addEventListener('global-refresh', told)
    keepSession({ staff: { staff_id: 3 } as never })
    const data = { new_token_data: { 'X-Token': 'new', staff: { staff_id: 7 } } }
    // The code comes as text here and is still recognised, as 1001 is compared after conversion to
    // a number. The call rejects with `data` itself, not with the whole reply.
    serve({ code: '1001', msg: '', data })
    await expect(httpPost('save')).rejects.toEqual(data)
    await expect(httpPost('save')).rejects.toEqual(data)
    expect(request.init.headers.get('X-Token')).toBe('secret')
    // The new session is only handed along: the kept token and staff stay those of the old
    // company, so a second save can't land in the new one.
    expect([sessionToken(), currentStaff()?.staff_id]).toEqual(['secret', 3])
    expect(told.mock.lastCall![0].detail).toEqual({ source: 'join', elsewhere: true })
    expect(sessionIn(data)).toMatchObject({ token: 'new', staff: { staff_id: 7 } })
    expect(switchInWords(data)).toBe('企业已在其他设备切换？')
    const next = { new_token_data: { customer: { customer_name: '新司' } } }
    expect(switchInWords({ ...next, left: '旧司' })).toBe('您已不在“旧司”，将进入“新司”')
  })

  it('hands files over unread', async () => {
    serve('not JSON')
    expect(await (await httpGet('x', {}, { isBlob: true })).text()).toBe('not JSON')
    const bytes = await httpGet('x', {}, { isDownload: true, responseType: 'arraybuffer' })
    // "not JSON" is eight characters of one byte each.
    expect(bytes.byteLength).toBe(8)
  })

  it('rejects errors and nonsense with words for the person', async () => {
    serve({ code: 500, msg: '维护中' }, 503)
    expect(failureText(await httpGet('x').catch((e: unknown) => e))).toBe('维护中')
    serve('<html>')
    expect(failureText(await httpGet('x').catch((e: unknown) => e))).toContain('无法识别')
    vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')))
    expect(failureText(await httpGet('x').catch((e: unknown) => e))).toContain('网络')
    // A bad status, an unreadable body and a broken connection all pass through the same catch,
    // which notes each once.
    expect(events()).toEqual(Array(3).fill('api-network-error'))

    const complain = vi.spyOn(console, 'error').mockImplementation(() => {})
    expect(failureText([])).toBe('操作失败，请稍后再试')
    expect(complain).not.toHaveBeenCalled()
    // The browser's words about a mistake in a page go to the console, and the person gets the
    // general sentence.
    expect(failureText(new TypeError("reading 'list'"))).toBe('操作失败，请稍后再试')
    expect(complain).toHaveBeenCalledOnce()
  })
})

describe('a call that makes something new', () => {
  // Newest first, so the first two entries are the current press and the one before it.
  const numbers: unknown[] = []
  const numberIn = (body: unknown) =>
    body instanceof FormData
      ? body.get('call_number')
      : (JSON.parse(body as string) as { call_number: string }).call_number
  /** Presses the button; gives whether the number is the one of the press before. */
  async function isRepeat(press: () => Promise<unknown>, reply?: object) {
    vi.stubGlobal('fetch', async (_: string, { body }: RequestInit) => {
      numbers.unshift(numberIn(body))
      // Without a reply the connection breaks after the number was noted, as when an answer gets
      // lost on its way.
      if (!reply) throw new TypeError('Failed to fetch')
      return new Response(JSON.stringify(reply))
    })
    await press().catch(() => {})
    return numbers[0] === numbers[1]
  }
  const ok = { code: 200, msg: '', data: null }
  const add = (content: string) => () => httpCreate('/hr.Todo/add', { content })
  const other = async (call: () => Promise<unknown>, reply = ok) => {
    // This goes through `serve`, which notes no number, so the next press is still compared with
    // the last press of the button.
    serve(reply)
    await call()
  }

  it('keeps its number until it is answered', async () => {
    expect(await isRepeat(add('买票'))).toBe(false)
    expect(await isRepeat(add('买票'))).toBe(true)
    // A refusal is an answer too: this press still carries the old number, but uses it up, so the
    // next one gets another.
    expect(await isRepeat(add('买票'), { code: 422, msg: '不行', data: null })).toBe(true)
    expect(await isRepeat(add('买票'))).toBe(false)
    expect(await isRepeat(add('订房'))).toBe(false)
    keepSession({ staff: { staff_id: 8 } as never })
    expect(await isRepeat(add('订房'))).toBe(false)
  })

  it('keeps it while lists load, and gets another where something was taken back or an hour has gone by', async () => {
    await isRepeat(add('买票'))
    await other(() => httpGet('hr.Todo/list'))
    await other(() => httpPost('hr.Todo/list'))
    await other(() => httpPost('hr.Friend/delete'))
    // Neither reading, nor a deletion at another address, nor a refused one at the same address
    // releases the number. Only the successful deletion below does.
    await other(() => httpPost('hr.Todo/delete'), { ...ok, code: 422 })
    expect(await isRepeat(add('买票'))).toBe(true)
    await other(() => httpPost('hr.Todo/delete'))
    expect(await isRepeat(add('买票'))).toBe(false)
    vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 61 * 60_000)
    expect(await isRepeat(add('买票'))).toBe(false)
  })

  it('knows forms by their files, and leaves out what passes', async () => {
    const send = (text: string) => () => {
      const form = new FormData()
      form.append('file', new File([text], '表.xlsx', { lastModified: 1 }))
      return httpCreate('hr.Excel/import', form)
    }
    await isRepeat(send('one'))
    // Each press builds a new form and a new File, so equality can't rest on object identity.
    // "three" has the same name and time as "one" but other contents and length.
    expect(await isRepeat(send('one'))).toBe(true)
    expect(await isRepeat(send('three'))).toBe(false)
    const answer = (time: number) => () => httpCreate('form/answer', { answer: 1, time }, ['time'])
    await isRepeat(answer(1))
    // `time` is named as passing, so 1 and 2 still make the same call.
    expect(await isRepeat(answer(2))).toBe(true)
  })
})

it('ends the session once when the account signed in elsewhere', async () => {
  let close = () => {}
  // The dialog stays open until `close` is called, which gives both requests time to fail while it
  // stands.
  vi.mocked(alert).mockReturnValue(new Promise((resolve) => (close = resolve)))
  const socket = (window.__websocketManager = { closeWebSocket: vi.fn() })
  secureStorage.set('settings.ui.theme', 'blue', { encrypt: true })
  secureStorage.set('contacts', ['王子轩'])
  serve({ code: -1, mode_type: 0, msg: '', data: null })
  await Promise.allSettled([httpGet('a'), httpGet('b')])
  expect(alert).toHaveBeenCalledTimes(1)
  expect(isSessionKicked()).toBe(true)
  // The host hears of the sign-out only after the person has closed the dialog.
  expect(host.toldOf(signedOut)).toEqual([])

  close()
  await vi.waitFor(() => expect(host.toldOf(signedOut)).toHaveLength(1))
  // The reason kept is that of the first call to be refused, "a"; the second adds nothing.
  expect(host.toldOf(signedOut)[0]).toMatchObject({ reason: 'api-single-login-kick', detail: { url: 'a' } })
  expect(host.told.map(([name]) => name)).toEqual(expect.arrayContaining([clearTray.name, stopFlash.name]))
  expect(socket.closeWebSocket).toHaveBeenCalled()
  expect([sessionToken(), isSessionKicked()]).toEqual([null, false])
  // The theme outlasts the session, while the contacts, which belong to the account, are wiped.
  expect(secureStorage.get('settings.ui.theme', { decrypt: true })).toBe('blue')
  expect(secureStorage.get('contacts')).toBeNull()
})

it('leaves a session alone that began while the end of the last one still stood on the screen', async () => {
  let close = () => {}
  vi.mocked(alert).mockReturnValue(new Promise((resolve) => (close = resolve)))
  serve({ code: -1, mode_type: 0, msg: '', data: null })
  await httpGet('a').catch(() => {})
  keepSession({ token: 'next' })
  close()
  // Nothing is expected to happen, so there is nothing to wait for; a turn of the timer lets the
  // pending steps after the dialog run first.
  await new Promise((resolve) => setTimeout(resolve))
  expect(sessionToken()).toBe('next')
  expect(host.toldOf(signedOut)).toEqual([])
})
