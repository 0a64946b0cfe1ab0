/*
 * Two journeys take a running client through an update, one of its pages and one of the whole
 * program. Both begin with a service dated after the build and a public key that goes into the
 * client's settings, then put an offer into the service's folder before the client starts. What
 * the client does is read from its log, from its windows and from files on disk. The second
 * journey also has to close a client that the test did not start itself.
 */
import dayjs from 'dayjs'
import { cpSync, existsSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import { expect, it, onTestFinished } from 'vitest'
import { offerInstaller, offerPages, pack } from '../scripts/offer-update.mjs'
import { dist } from '../scripts/setup.mjs'
import { publicKey, signatureOf } from '../scripts/update-key.mjs'
import { type Client, people, Service, takeErrors, until } from './client.ts'

const appVersion = '1.0.0'

/** A service whose updates its clients trust. Only pages that came after the client was built are newer. */
async function start() {
  const { buildDate } = JSON.parse(readFileSync(join(dist, 'host/build-info.json'), 'utf8')) as {
    buildDate: string
  }
  // A build of 2030-05-01 meets a service that starts on 2030-05-02, so pages offered now count as
  // newer than the built ones.
  const service = await Service.startOn(dayjs(buildDate).add(1, 'day').format('YYYY-MM-DD'))
  // Called for what it does in the folder, as the signature is dropped; it runs before publicKey
  // asks the same folder for the key.
  signatureOf(service.folder, [])
  return { service, trust: { HOT_UPDATE_PUBLIC_KEY: publicKey(service.folder) } }
}

/** The built pages, with another title. */
function newPages(title: string) {
  const folder = mkdtempSync(join(tmpdir(), 'velqa-pages-'))
  for (const name of ['index.html', 'assets', 'images'])
    cpSync(join(dist, name), join(folder, name), { recursive: true })
  const entry = join(folder, 'index.html')
  // The mark is a meta tag, which isNew counts: 0 on the built pages, 1 on these. An index.html
  // without a closing head tag would stay unmarked.
  writeFileSync(
    entry,
    readFileSync(entry, 'utf8').replace('</head>', `<meta name="new" content="${title}"></head>`),
  )
  return pack(folder)
}
const isNew = async (client: Client) => (await client.window('login')).locator('meta[name=new]').count()

it('uses new pages after a restart, and goes on with its own when a package was tampered with', async () => {
  const { service, trust } = await start()
  offerPages(service.folder, { content: await newPages('第一版'), appVersion, id: 'first' })
  const client = await service.client(trust)
  await client.program.says(/前端热更新安装完成.*first/)
  // The installation is already reported, yet the running client still shows the pages it started
  // with.
  expect(await isNew(client)).toBe(0)

  const broken = await newPages('第二版')
  offerPages(service.folder, { content: broken, appVersion, id: 'second' })
  // The offer was made from the intact bytes. One flipped bit in the middle keeps the length but
  // changes the digest, so the order of these three steps matters.
  broken[broken.length >> 1]! ^= 1
  writeFileSync(join(service.folder, 'updates/second.zip'), broken)
  await client.restart()
  expect(await isNew(client)).toBe(1)
  const main = await client.signIn(people.employee)
  await main.getByRole('button', { name: '消息' }).waitFor()
  // Both packages carry the mark, so the count can't tell them apart; the address can.
  expect(main.url()).toContain('/hot-updates/releases/first/index.html')
  await client.program.says(/前端热更新失败.*SHA256/)
  await client.restart('SIGKILL')
  expect(await isNew(client)).toBe(1)
})

it('fetches, runs and outlives a newer installer; a broken download leaves the client usable', async () => {
  const { service, trust } = await start()
  const folder = mkdtempSync(join(tmpdir(), 'velqa-installer-'))
  const path = join(folder, 'velqa-2.0.0')
  const feed = join(service.folder, 'updates/latest.json')
  const nothing = JSON.stringify({ version: '0.0.0', files: [] })
  // What it installs is there from now on: the client that starts after it finds nothing newer.
  const script = `#!/bin/sh\necho '${nothing}' > '${feed}'\ntouch '${folder}/installed'\n#`
  // The script ends in a # so that the shell takes the padding for a comment. The size gives ten
  // pieces of 40,000 bytes to send.
  writeFileSync(path, script.padEnd(400_000, ' '))
  offerInstaller(service.folder, { path, version: '2.0.0', releaseNotes: '更快的启动\n修复若干问题' })

  // The first time the line breaks in the middle.
  const content = readFileSync(path)
  let tries = 0
  const server = createServer(async (_request, reply) => {
    reply.writeHead(200, { 'content-length': content.length })
    const isBroken = ++tries === 1
    for (let at = 0; at < content.length; at += 40_000) {
      // The first try stops at 240,000, after six pieces, while the header has promised 400,000
      // bytes.
      if (isBroken && at > content.length / 2) return reply.destroy()
      reply.write(content.subarray(at, at + 40_000))
      // Ten pauses make a whole download last about three seconds, long enough to see its
      // progress.
      await new Promise((resolve) => setTimeout(resolve, 300))
    }
    reply.end()
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => void server.close())
  const { port } = server.address() as { port: number }
  const offered = JSON.parse(readFileSync(feed, 'utf8'))
  offered.files[0].url = `http://127.0.0.1:${port}/velqa-2.0.0`
  writeFileSync(feed, JSON.stringify(offered))

  const client = await service.client(trust)
  const prompt = await client.window('prompt')
  await prompt.getByText('版本: 2.0.0').waitFor()
  await prompt.getByRole('alert').waitFor()
  await client.screenshot(prompt, 'update-failed')
  const main = await client.signIn(people.employee)
  await main.getByRole('button', { name: '消息' }).waitFor()
  expect(existsSync(join(folder, 'installed'))).toBe(false)

  await prompt.getByRole('button', { name: '重试' }).click()
  await prompt.getByText(/已下载: 0\.[1-9] MB/).waitFor()
  await client.screenshot(prompt, 'update-downloading')
  await client.program.ended
  // The script touches this file after it has rewritten the feed, so once it exists the next
  // client finds version 0.0.0.
  await until('the installation', () => existsSync(join(folder, 'installed')))
  await endSuccessor(client)
})

/** The client that the update has started is no child of the test. */
async function endSuccessor(client: Client) {
  const place = join(client.folder, 'data/browser/DevToolsActivePort')
  const browser = await until('the client to start again', async () => {
    const port = existsSync(place) ? readFileSync(place, 'utf8').split('\n')[0] : ''
    // A missing file, an empty one or a port where nobody answers gives undefined, and the wait
    // goes on.
    return port ? chromium.connectOverCDP(`http://127.0.0.1:${port}`).catch(() => undefined) : undefined
  })
  const session = await browser.newBrowserCDPSession()
  await session.send('Browser.close')
  takeErrors()
}
