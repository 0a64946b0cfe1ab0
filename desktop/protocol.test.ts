/*
 * Registers a scheme for a ten-byte file, then hands the answering function made-up requests, with
 * no browser, and checks status and bytes.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished } from 'vitest'
import { Page } from './browser/page.ts'
import { protocol } from './protocol.ts'

it('serves the piece of a film that was asked for', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'velqa-film-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  writeFileSync(join(folder, 'film.mp4'), '0123456789')
  protocol.registerFileProtocol('local', (_request, reply) => reply(join(folder, 'film.mp4')))
  const ask = (headers: object) =>
    new Promise<{ body: string; responseCode: number }>((resolve) => {
      const params = { requestId: '1', request: { url: 'local://film.mp4', headers } }
      const event = { method: 'Fetch.requestPaused', params } as never
      // In place of a browser, the send function hands the reply's parameters to the promise.
      Page.serve!.answer(event, async (_method, sent) => resolve(sent as never) as never)
    })
  const read = async (headers: object) => {
    const { responseCode, body } = await ask(headers)
    return [responseCode, Buffer.from(body, 'base64').toString()]
  }
  expect(await read({})).toEqual([200, '0123456789'])
  // Both ends count: 4-6 reads from 4 up to, not including, 7, which is three bytes.
  expect(await read({ Range: 'bytes=4-6' })).toEqual([206, '456'])
  // Without an end the range runs to the file's size, 10, as that lies within one piece.
  expect(await read({ Range: 'bytes=7-' })).toEqual([206, '789'])
})
