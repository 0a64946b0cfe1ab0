/*
 * Drives a running service from outside over HTTP and WebSocket, and reaches into `running.house`
 * where a test has to move the clock, open a call or push a frame. The tests of uploads, unknown
 * calls and sockets share one service, one token and one data folder; those about damage and held
 * connections start services of their own. An upload first asks for a permission through `permit`
 * and then posts a form with it. The shared clock is moved forward by one test and not put back,
 * so later tests run at the advanced time.
 */
import { createHash, randomBytes } from 'node:crypto'
import Database from 'better-sqlite3'
import {
  existsSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { WebSocket } from 'ws'
import type { Frame } from './frame.ts'
import { type RunningService, startService } from './server.ts'

let running: RunningService
let token: string
const data = mkdtempSync(join(tmpdir(), 'velqa-test-'))

/**
 * A form gets no content type here, because `fetch` must write it itself together with the
 * boundary that separates the parts.
 */
const post = (path: string, body: object | FormData, headers = {}) =>
  fetch(`${running.origin}/${path}`, {
    method: 'POST',
    headers: body instanceof FormData ? headers : { 'content-type': 'application/json', ...headers },
    body: body instanceof FormData ? body : JSON.stringify(body),
  })

beforeAll(async () => {
  running = await startService({ data, pages: join(import.meta.dirname, 'public') })
  const reply = await post('desktop/staff.Auth/passwordLogin', {
    mobile: '13800000003',
    password: 'velqa-demo',
  })
  token = ((await reply.json()) as { data: { 'X-Token': string } }).data['X-Token']
})
afterAll(async () => {
  // Stopped before the folder is removed, so the service isn't still working in it.
  await running.stop()
  rmSync(data, { recursive: true })
})

async function permit(): Promise<Record<'host' | 'dir' | 'policy' | 'signature', string>> {
  // The doubled slash in the address means that each upload also depends on such a path still
  // finding its call.
  const reply = await fetch(`${running.origin}//desktop/staff.Upload/getStsToken?upload_action=mit&time=1`, {
    headers: { 'X-Token': token },
  })
  return ((await reply.json()) as { data: Record<string, string> }).data as Awaited<ReturnType<typeof permit>>
}

/**
 * `change` is laid over a valid set of fields, so a test can spoil one and leave the others right.
 * The returned address comes from the fresh permission and ignores a changed `key`; tests that
 * change it look at the status alone.
 */
async function upload(bytes: Buffer, type: string, change: Record<string, string> = {}) {
  const { host, dir, policy, signature } = await permit()
  const form = new FormData()
  const fields = {
    key: `${dir}/300003_1`,
    policy,
    'x-oss-signature': signature,
    success_action_status: '200',
  }
  for (const [name, value] of Object.entries({ ...fields, ...change })) form.append(name, value)
  // The file goes last, after the fields that decide whether it may be stored. Its name has a
  // space and Chinese characters, which the download header has to bring back encoded.
  form.append('file', new Blob([new Uint8Array(bytes)], { type }), '合同 第一稿.pdf')
  const { status } = await fetch(host, { method: 'POST', body: form })
  return { status, address: `${host}/${dir}/300003_1` }
}

it('stores a posted file and serves any part of it', async () => {
  const bytes = randomBytes(12 * 1024 * 1024)
  const { status, address } = await upload(bytes, 'application/pdf')
  expect(status).toBe(200)

  const whole = await fetch(address)
  expect(whole.headers.get('content-type')).toBe('application/pdf')
  expect(whole.headers.get('content-disposition')).toContain(encodeURIComponent('合同 第一稿.pdf'))
  // Comparing digests keeps a failure readable; comparing the content itself would print
  // megabytes.
  const digest = (content: Uint8Array) => createHash('md5').update(content).digest('hex')
  expect(digest(new Uint8Array(await whole.arrayBuffer()))).toBe(digest(bytes))

  // Both ends of an HTTP range are included, while `subarray` leaves its end out: 1000-1999 is
  // 1000 bytes, the same as `subarray(1000, 2000)`.
  const part = await fetch(address, { headers: { range: 'bytes=1000-1999' } })
  expect(part.status).toBe(206)
  expect(Buffer.from(await part.arrayBuffer())).toEqual(bytes.subarray(1000, 2000))
})

it('never runs what it stores', async () => {
  const headersOf = async (type: string) =>
    (await fetch((await upload(Buffer.from('<script>alert(1)</script>'), type)).address)).headers
  // Types that a browser would run or render as a page must come back as plain bytes to be
  // downloaded.
  for (const type of ['text/html', 'application/xhtml+xml', 'text/javascript']) {
    const headers = await headersOf(type)
    expect(headers.get('content-type')).toBe('application/octet-stream')
    expect(headers.get('content-disposition')).toMatch(/^attachment/)
  }
  // An SVG can carry scripts too, but needs its own type to be shown as an image, so here the
  // policy header has to forbid them.
  const drawing = await headersOf('image/svg+xml')
  expect(drawing.get('content-type')).toBe('image/svg+xml')
  expect(drawing.get('content-security-policy')).toContain("script-src 'none'")
})

it('refuses files that no permission covers, and leaves nothing of them', async () => {
  // The folder may not exist yet when this test runs alone, which counts as nothing stored.
  const stored = () => (existsSync(join(data, 'files')) ? readdirSync(join(data, 'files')).length : 0)
  const { dir, policy, signature } = await permit()
  const place = { key: `${dir}/1`, policy, 'x-oss-signature': signature }
  const file = Buffer.from('x')
  // What lies there already is never replaced.
  const twice = [await upload(file, 'text/plain', place), await upload(file, 'text/plain', place)]
  expect(twice.map(({ status }) => status)).toEqual([200, 409])
  // Counted after the one upload that succeeded, so every refusal below must leave this number as
  // it is.
  const before = stored()
  // The policy is JSON in base64. Raising its `maxSize` gives a well-formed permission that the
  // signature sent along wasn't made for.
  const larger = Buffer.from(policy, 'base64')
    .toString()
    .replace(/"maxSize":\d+/, '"maxSize":9999999999')
  const attempts: [string, Record<string, string>][] = [
    ['another folder', { key: 'mit/20260101/elsewhere/1' }],
    ['a way out of the folder', { key: '../../service.db' }],
    ['no signature', { 'x-oss-signature': '' }],
    ['a permission of his own making', { policy: Buffer.from(larger).toString('base64') }],
  ]
  // `what` is the message shown on failure, which tells the attempts apart.
  for (const [what, change] of attempts)
    expect((await upload(file, 'text/plain', change)).status, what).toBe(403)

  // The permission that worked above is now eleven minutes older. Its key is already taken, so a
  // 403 instead of a 409 also shows that the permission is judged before the place.
  running.house.service.clock.advance(11 * 60_000)
  const late = await upload(file, 'text/plain', place)
  expect(late.status).toBe(403)
  expect(stored()).toBe(before)
})

it('answers what it does not know without telling more than that', async () => {
  const log = console.error
  const logged: unknown[] = []
  console.error = (...all) => logged.push(all)
  // The error text holds a path and a name, so the checks below can tell if any of it gets into
  // the reply.
  running.house.service.open('GET', 'test/fails', {}, () => {
    throw new Error('secret place /etc/velqa')
  })
  const replies = await Promise.all(
    ['test/fails', 'no/such/call', '..%2Fserver.ts'].map(async (path) => {
      const reply = await fetch(`${running.origin}/${path}`)
      return [reply.status, await reply.text()] as const
    }),
  )
  // Put back before the expectations, so a failing one doesn't leave the console replaced for
  // later tests.
  console.error = log
  expect(replies.map(([status]) => status)).toEqual([500, 404, 404])
  // Only the call that threw is logged; the two unknown paths are answered without a word on the
  // console.
  expect(logged).toHaveLength(1)
  for (const [, text] of replies) {
    expect(JSON.parse(text)).toMatchObject({ data: null })
    // Covers the words of the error as well as the "at " that begins the lines of a stack trace.
    expect(text).not.toMatch(/velqa|etc|at /)
  }
})

it.each(['/ws', '/ws/'])('gives each window at %s its number and brings it what happens', async (path) => {
  const socket = new WebSocket(running.origin.replace('http', 'ws') + path)
  const frames: Frame[] = []
  let heard = () => {}
  socket.on('message', (text) => {
    frames.push(JSON.parse(String(text)) as Frame)
    heard()
  })
  // Frames that arrive early wait in `frames`; if there are none, the resolver is parked in
  // `heard` for the next message to call. There is room for one resolver, so calls to `next` must
  // follow one another.
  const next = async () => {
    while (!frames.length) await new Promise<void>((resolve) => (heard = resolve))
    return frames.shift()!
  }

  const { client_id } = await next()
  // Unreadable text must neither close the socket nor be answered: the next frame has to be the
  // reply to the heartbeat.
  socket.send('rubbish')
  socket.send(JSON.stringify({ action: 'heartbeat', client_id, uid: 1 }))
  expect((await next()).action).toBe('heartbeat')

  // A push is addressed to a person, not to a window, so the window has to be bound to 20003
  // before anything can reach it.
  await post('desktop/staff.Auth/bindClient', { client_type: 3, client_id, uid: 20003 }, { 'X-Token': token })
  running.house.service.push(20003, { action: 'chat_msg', msg: { content: '你好' } })
  expect(await next()).toEqual({ action: 'chat_msg', msg: { content: '你好' } })
  socket.close()
})

it('sets a damaged state aside and starts anew', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'velqa-test-'))
  // Begins as a database file does and goes on with question marks up to 9000 characters, so it
  // can't be read as one.
  writeFileSync(join(folder, 'service.db'), 'SQLite format 3'.padEnd(9000, '?'))
  const logged = vi.spyOn(console, 'error').mockReturnValue()
  const service = await startService({ data: folder, pages: join(import.meta.dirname, 'public') })
  const call = `${service.origin}/desktop/staff.MyInfo/GetMyinfo`
  // The new state doesn't know this token, and it is the reply to an unknown token that names the
  // folder where the old data went.
  const reply = await (await fetch(call, { headers: { 'X-Token': 'from before' } })).json()
  await service.stop()
  expect(reply).toMatchObject({
    code: -1,
    mode_type: '1',
    msg: expect.stringContaining(`${folder}/damaged-`),
  })
  expect(logged.mock.calls.join()).toContain('was damaged')
  const aside = readdirSync(folder).find((name) => name.startsWith('damaged-'))!
  expect(readdirSync(join(folder, aside))).toContain('service.db')
  rmSync(folder, { recursive: true })
})

it('starts without reading all that was left in order, and learns of damage while people work', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'velqa-test-'))
  const file = join(folder, 'service.db')
  const onDamage = vi.fn()
  const start = () => startService({ data: folder, pages: join(import.meta.dirname, 'public'), onDamage })
  /** As a disk damages it: nobody has written to the file. */
  function spoil(table: string) {
    // Remembered here and restored after the write, so the file's times don't give the change
    // away.
    const { atime, mtime } = statSync(file)
    const db = new Database(file)
    const page = db.prepare('SELECT rootpage FROM sqlite_schema WHERE name = ?').pluck().get(table) as number
    const size = db.pragma('page_size', { simple: true }) as number
    db.close()
    const content = readFileSync(file)
    // SQLite counts pages from 1, so page 3 of 4096 bytes covers bytes 8192 up to 12288. Only the
    // table's root page is overwritten; the rest of the file stays readable.
    writeFileSync(file, content.fill('?', (page - 1) * size, page * size))
    utimesSync(file, atime, mtime)
  }
  const logged = vi.spyOn(console, 'error').mockReturnValue()

  // One start and an orderly stop leave a complete database behind, which the next start takes as
  // it is.
  await (await start()).stop()
  spoil('chat_phrases')
  const damaged = await start()
  expect(damaged.house.state!.setAside).toBeUndefined()
  // The damage is found only after the start, while the service is running, hence the polling. The
  // data is not set aside until the next start.
  await expect.poll(() => onDamage.mock.calls, { timeout: 20_000 }).toHaveLength(1)
  await damaged.stop()
  const anew = await start()
  expect(anew.house.state!.setAside).toContain('damaged-')
  await anew.stop()

  // What the start itself needs.
  spoil('schema_steps')
  const again = await start()
  expect(again.house.state!.setAside).toContain('damaged-')
  // Closes the house without stopping the service, so that the next start finds the state of one
  // that never ended in order.
  again.house.close()

  // Nobody has ended it, so all is read before anybody works.
  spoil('chat_phrases')
  const crashed = await start()
  expect(crashed.house.state!.setAside).toContain('damaged-')
  await crashed.stop()
  // The single call came from the damage found while running; what the later starts found
  // themselves was set aside without it.
  expect(onDamage).toHaveBeenCalledTimes(1)
  logged.mockRestore()
  rmSync(folder, { recursive: true })
})

it('tells when no client holds on to it any more', async () => {
  const unheld = vi.fn()
  const service = await startService({ pages: join(import.meta.dirname, 'public'), onUnheld: unheld })
  const clients = [new AbortController(), new AbortController()]
  // `fetch` resolves as soon as the headers are there, so both connections are still open when the
  // loop ends and can be dropped one by one.
  for (const { signal } of clients) await fetch(`${service.origin}/held`, { signal })
  clients[0]!.abort()
  // A full round trip gives the service time to notice the first client leaving; without it, the
  // next expectation could pass too early.
  await fetch(`${service.origin}/health`)
  expect(unheld).not.toHaveBeenCalled()
  clients[1]!.abort()
  await expect.poll(() => unheld.mock.calls).toHaveLength(1)
  await service.stop()
})
