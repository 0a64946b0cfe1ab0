import { open, stat } from 'node:fs/promises'
import { extname } from 'node:path'
import { browser } from './browser/browser.ts'
import { Page } from './browser/page.ts'
import { mediaType } from './media-type.ts'

/** A path to serve, or the network error (such as -6, file not found) that the page gets. */
type FileReply = (result: string | { path: string } | { error: number }) => void
type FileHandler = (request: { url: string }, reply: FileReply) => void

const handlers = new Map<string, FileHandler>()
/** Films come in pieces, so that they start at once and can be wound. */
const PIECE = 4 << 20
/** The browser ends itself over a message of more than 100 MB, and bytes travel as text. */
const LARGEST = 70 << 20

export const protocol = {
  /** Serves local files under a scheme of our own, such as `local:`, to the pages of all windows. */
  registerFileProtocol(scheme: string, handler: FileHandler): boolean {
    if (handlers.has(scheme)) return false
    handlers.set(scheme, handler)
    Page.serve = { schemes: [...handlers.keys()], answer }
    for (const page of browser.pages) page.serveSchemes()
    return true
  },
}

const answer: NonNullable<typeof Page.serve>['answer'] = (event, send) => {
  if (event.method !== 'Fetch.requestPaused') return
  const { requestId, request } = event.params
  const refuse = () => send('Fetch.failRequest', { requestId, errorReason: 'Failed' })
  const handler = handlers.get(new URL(request.url).protocol.slice(0, -1))
  if (!handler) return void refuse()
  handler({ url: request.url }, async (result) => {
    try {
      if (typeof result === 'object' && 'error' in result) throw new Error('The handler found nothing')
      const path = typeof result === 'string' ? result : result.path
      const range = Object.entries(request.headers).find(([name]) => /^range$/i.test(name))?.[1]
      const file = await read(path, range)
      await send('Fetch.fulfillRequest', { requestId, ...file })
    } catch {
      await refuse().catch(() => {})
    }
  })
}

async function read(path: string, range?: string) {
  const { size } = await stat(path)
  const [, from, to] = /^bytes=(\d+)-(\d*)$/.exec(range ?? '') ?? []
  const start = Number(from ?? 0)
  const end = from ? Math.min(to ? Number(to) + 1 : size, start + PIECE, size) : size
  if (end - start > LARGEST) throw new Error(`${path} is too large`)
  const bytes = Buffer.alloc(Math.max(0, end - start))
  const file = await open(path)
  try {
    await file.read(bytes, 0, bytes.length, start)
  } finally {
    await file.close()
  }
  const headers: Record<string, string> = {
    'Content-Type': mediaType(extname(path)),
    'Content-Length': String(bytes.length),
    'Accept-Ranges': 'bytes',
    'Access-Control-Allow-Origin': '*',
    ...(from ? { 'Content-Range': `bytes ${start}-${end - 1}/${size}` } : {}),
  }
  return {
    responseCode: from ? 206 : 200,
    responseHeaders: Object.entries(headers).map(([name, value]) => ({ name, value })),
    body: bytes.toString('base64'),
  }
}
