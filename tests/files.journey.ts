/*
 * Follows files from a server to the disk and to the program that opens them. Pages ask through
 * hostBridge, either by clicks in the chat or by calls made inside page.evaluate, and the outcome
 * is read outside the page: from the folders below client.folder and from client.opened, which
 * lists what was handed over for opening. That list only grows during a test, so later checks look
 * at its end or at what came after a remembered length.
 */
import type { HostBridge } from '@bridge'
import { readdirSync, readFileSync, statSync } from 'node:fs'
import { createServer, type RequestListener } from 'node:http'
import type { AddressInfo } from 'node:net'
import { basename, join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, it, onTestFinished } from 'vitest'
import { type Client, leaveBy, people, Service, until } from './client.ts'

/** Files come whole or not at all, come once, and open with the system's program for them. */

declare const hostBridge: HostBridge

/**
 * Binary megabytes: the large file of 150 MB below has 157,286,400 bytes.
 */
const MB = 1024 * 1024

/** Sends files to a colleague, as his phone does. */
async function sendFiles(service: Service, from: string, to: string, files: File[]) {
  const phone = await service.phone(from)
  const sessions = await phone.get<{ data: { name: string; group_id: number }[] }>(
    'desktop/mit.chat/sessions',
  )
  // If the sender has no session of that name, find gives undefined and taking group_id from it
  // throws, so the two must already be in touch.
  const { group_id } = sessions.data.find(({ name }) => name === to)!
  for (const file of files) {
    // A permit is fetched for each file. The last part of the key is always 1, so files sent one
    // after another are kept apart by the folder in their permits.
    const permit = await phone.get<Record<'host' | 'dir' | 'policy' | 'signature', string>>(
      'desktop/staff.Upload/getStsToken',
      { upload_action: 'mit' },
    )
    const key = `${permit.dir}/1`
    const form = new FormData()
    form.append('key', key)
    form.append('policy', permit.policy)
    form.append('x-oss-signature', permit.signature)
    // Goes in last, as form uploads to OSS require: fields after the file are not taken into
    // account.
    form.append('file', file)
    // The message below names the stored file, so the upload must have succeeded first. The name
    // people see travels in that message and isn't part of the path.
    expect((await fetch(permit.host, { method: 'POST', body: form })).ok).toBe(true)
    const file_info = { name: file.name, path: `${permit.host}/${key}` }
    await phone.post('desktop/mit.chat/send', { group_id, type: 3, file_info })
  }
}

/** How far downloads are, as the page is told. */
async function watchProgress(page: Page) {
  const seen: { received: number; total: number }[] = []
  // Makes a function of this process callable from the page. It has to exist before the listener
  // is registered, as that calls it with each step. A reload would drop the listener, though not
  // the function.
  await page.exposeFunction('__progress', (step: (typeof seen)[number]) => void seen.push(step))
  await page.evaluate(() =>
    hostBridge.messages.on('file.progress', (_event, step) =>
      (globalThis as unknown as { __progress(step: unknown): void }).__progress(step),
    ),
  )
  // The caller gets the array itself, which goes on filling while downloads run.
  return seen
}

/** All files below a folder of the client, without the browser's own. */
const filesIn = (client: Client, folder: string) =>
  readdirSync(join(client.folder, folder), { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name))

it('downloads a large file once, and opens it from the cache after that', async () => {
  const service = await Service.start()
  // The pattern is five bytes long and so doesn't line up with pieces of a power of two. A piece
  // of 65,536 bytes written one place too far is off by one letter, as 65,536 is 5 × 13,107 + 1,
  // and the comparison notices.
  const large = Buffer.alloc(150 * MB, 'velqa')
  // Both have the same name and different contents, so neither may be served as the copy of the
  // other.
  await sendFiles(service, people.colleague, '陈思雨', [
    new File([large], '设计稿.zip'),
    new File(['another one'], '设计稿.zip'),
  ])
  const client = await service.client()
  const main = await client.signIn(people.employee)
  // Has to listen before the first click, or early steps would be missed.
  const progress = await watchProgress(main)
  await main.getByRole('option', { name: '王子轩' }).click()
  const files = main.locator('.messages').getByTitle('设计稿.zip')

  await files.first().click()
  const path = await until('the file to open', () => client.opened[0])
  expect(basename(path)).toBe('设计稿.zip')
  expect(readFileSync(path).equals(large)).toBe(true)
  // Picked by total size, which leaves out the small file. The first step must lie below the whole
  // and the last must equal it, so progress was told on the way and not just at the end.
  const steps = progress.filter(({ total }) => total === large.length)
  expect(steps[0]!.received).toBeLessThan(large.length)
  expect(steps.at(-1)!.received).toBe(large.length)

  await files.last().click()
  await until('the other file to open', () => client.opened.length === 2)
  expect(basename(client.opened[1]!)).toBe('设计稿.zip')
  expect(readFileSync(client.opened[1]!, 'utf8')).toBe('another one')

  // Without the service there is only the copy on this machine.
  await service.program.end('SIGKILL')
  // The click is part of what is retried, so the copy may open more than once. That is why the
  // count is compared with > 2 and the path is taken from the end of the list.
  await until('the copy to open', async () => {
    await files.first().click()
    return client.opened.length > 2
  })
  expect(client.opened.at(-1)).toBe(path)
  // What pages say about a missing service is expected.
  await client.quit()
  // Emptied after quitting, so that complaints made while closing are dropped too.
  client.errors.length = 0
})

/** A web server that is not to be trusted. */
async function serve(answer: RequestListener): Promise<string> {
  // Port 0 lets the system pick a free one, which is known once the server listens; before that,
  // address() gives null.
  const server = createServer(answer).listen(0, '127.0.0.1')
  // close() alone stops new connections and waits for the old ones, so those are cut as well.
  onTestFinished(() => void server.close().closeAllConnections())
  await until('the server', () => server.listening)
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`
}

it('leaves nothing behind when a download fails, and gets the file the next time', async () => {
  // Read by the server at every request, so changing it later mends the same address without a
  // restart.
  let broken = true
  const site = await serve(({ url }, reply) => {
    if (url === '/missing') return reply.writeHead(404).end('no such file')
    // A successful answer without a single byte has to count as a failure, too.
    if (url === '/empty') return reply.end()
    // Promises 2,097,152 bytes. While broken is true, the connection is cut after the first
    // 1,048,576; otherwise the second half follows.
    reply.writeHead(200, { 'content-length': 2 * MB })
    reply.write(Buffer.alloc(MB), () => (broken ? reply.destroy() : reply.end(Buffer.alloc(MB))))
  })
  const service = await Service.start()
  const client = await service.client()
  const page = await client.window('login')
  const open = (path: string) =>
    page.evaluate((url) => hostBridge.openFileDirectly(url, '合同.pdf'), `${site}/${path}`)
  const cache = (path: string) =>
    page.evaluate((url) => hostBridge.cacheFile(url, '合同.pdf'), `${site}/${path}`)

  // Three ways to fail times two ways to fetch. Each must answer with a message that isn't empty,
  // rather than throw.
  for (const path of ['broken', 'missing', 'empty'])
    for (const fetch of [open, cache]) {
      const reply = await fetch(path)
      expect(reply, path).toMatchObject({ success: false, error: expect.stringMatching(/./) })
    }
  expect(client.opened).toEqual([])
  expect(filesIn(client, 'downloads')).toEqual([])
  expect(filesIn(client, 'data/file_cache')).toEqual([])

  broken = false
  // Not cached the first time, which shows that the failed attempts left no entry behind; the same
  // call then finds the copy.
  expect(await cache('broken')).toMatchObject({ success: true, cached: false, size: 2 * MB })
  expect(await cache('broken')).toMatchObject({ success: true, cached: true })
  expect(await open('broken')).toMatchObject({ success: true })
  expect(filesIn(client, 'downloads').map((path) => basename(path))).toEqual(['合同.pdf'])
})

it('keeps a page that was taken over from writing elsewhere and from starting programs', async () => {
  const site = await serve((_request, reply) => reply.end('#!/bin/sh\necho hello'))
  const service = await Service.start()
  const client = await service.client()
  const page = await client.window('login')
  const outside = join(client.folder, 'outside')

  // Names never become paths, and a folder that only the page names is not written into.
  await page.evaluate((folder) => {
    // Answers the page's questions about settings. Because ?? passes over just null and undefined,
    // the false for askSaveLocation stands, and other keys keep their default.
    const settings: Record<string, unknown> = {
      'settings.fileSavePath': folder,
      'settings.askSaveLocation': false,
    }
    Object.assign(globalThis, { __getAppSetting: (key: string, other: unknown) => settings[key] ?? other })
  }, outside)
  // Steps upwards with either slash, an absolute path, and a bare parent folder. The calls must
  // still succeed: the file comes, but under one of the known places.
  const names = ['../../../outside/a.txt', '..\\..\\b.txt', '/etc/c.txt', '..']
  for (const name of names)
    for (const fetch of ['cacheFile', 'openFileDirectly'] as const) {
      // Encoding keeps slashes inside one part of the address. The bare .. stays as it is and
      // leads to the root, which this server answers like any other path.
      const call = { fetch, url: `${site}/${encodeURIComponent(name)}`, name }
      const reply = await page.evaluate(({ fetch, url, name }) => hostBridge[fetch](url, name), call)
      expect(reply, name).toMatchObject({ success: true })
    }
  const written = filesIn(client, '.').filter((path) => !path.includes('/data/browser/'))
  // Compared as beginnings of paths. The closing slash matters: data/ doesn't let a neighbour such
  // as data-old pass.
  const known = ['downloads/velq_downloads/', 'data/', 'config/', 'bin/', 'opened']
  expect(
    written.filter((path) => !known.some((place) => path.startsWith(join(client.folder, place)))),
  ).toEqual([])
  expect(() => statSync(outside)).toThrow()

  // Asked to save there, the host asks the person.
  const saved = page.evaluate((url) => hostBridge.saveFile(url, 'd.txt'), `${site}/d`)
  const dialog = await client.window('dialog')
  await leaveBy(dialog.getByRole('button', { name: '取消' }).click())
  expect(await saved).toMatchObject({ success: false, cancelled: true })

  // A program is shown in its folder instead of being started; what is no web address isn't opened at all.
  const before = client.opened.length
  const program = await page.evaluate((url) => hostBridge.openFileDirectly(url, 'run.sh'), `${site}/run.sh`)
  expect(program).toMatchObject({ success: true })
  await until('the folder', () => client.opened.length > before)
  expect(client.opened.slice(before)).toEqual([join(client.downloads, 'velq_downloads')])
  await page.evaluate(() => {
    for (const address of ['file:///etc/passwd', 'javascript:alert(1)', '--help', '/bin/sh', 'smb://a/b'])
      hostBridge.shell.openExternal(address).catch(() => {})
    // Asked last, so its arrival is the sign to look. The exact comparison shows that none of the
    // five others was opened and that & and $(id) came through unchanged.
    void hostBridge.shell.openExternal('https://example.com/?a=1&b=$(id)')
  })
  await until('the address', () => client.opened.length > before + 1)
  expect(client.opened.slice(before + 1)).toEqual(['https://example.com/?a=1&b=$(id)'])
})
