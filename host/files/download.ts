/*
 * Streams the body of an address into a temporary file beside its target and renames it once
 * everything has arrived. One timer watches from the request to the last chunk, and a failure
 * removes the temporary file before it reaches the caller.
 */
import { randomUUID } from 'node:crypto'
import { createWriteStream } from 'node:fs'
import { mkdir, rename, rm } from 'node:fs/promises'
import { dirname } from 'node:path'
import { Readable, Transform } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import type { ReadableStream } from 'node:stream/web'
import { checkWebAddress } from '../web-address.ts'

/**
 * Each chunk starts this span anew, so it limits a pause and not the length of a download.
 */
const SILENCE_MS = 30_000

export interface Progress {
  received: number
  /** 0 when the service doesn't say. */
  total: number
}
interface Options {
  /** Where the file goes, once the reply's type is known. */
  target: string | ((contentType: string) => string | Promise<string>)
  onProgress?: (progress: Progress) => void
}

/** Brings an address to disk. The file appears under its name only when it is whole. */
export async function download(url: string, { target, onProgress }: Options) {
  if (!url.startsWith('data:')) checkWebAddress(url)
  const abort = new AbortController()
  const silence = setTimeout(() => abort.abort(new Error('下载超时')), SILENCE_MS)
  let part: string | undefined
  try {
    const reply = await fetch(url, { signal: abort.signal })
    if (reply.status !== 200 || !reply.body) {
      await reply.body?.cancel()
      throw new Error(`HTTP请求失败，状态码: ${reply.status}`)
    }
    const path = typeof target === 'string' ? target : await target(reply.headers.get('content-type') ?? '')
    await mkdir(dirname(path), { recursive: true })
    // In the target's folder, so that the rename stays within one file system; the random part
    // keeps simultaneous downloads to one target apart.
    part = `${path}.${randomUUID().slice(0, 8)}.part`

    // A missing length gives 0, and one that is no number gives NaN, which becomes 0 too.
    const total = Number(reply.headers.get('content-length')) || 0
    let received = 0
    const count = new Transform({
      transform(chunk: Buffer, _encoding, next) {
        received += chunk.length
        silence.refresh()
        onProgress?.({ received, total })
        next(null, chunk)
      },
    })
    await pipeline(
      Readable.fromWeb(reply.body as ReadableStream),
      count,
      createWriteStream(part, { flush: true }),
    )
    if (received === 0) throw new Error('下载的文件大小为0，可能是下载失败')
    await rename(part, path)
    return { path, size: received }
  } catch (error) {
    if (part) await rm(part, { force: true })
    // After a timeout its own message goes out, whatever error the stream made of it.
    throw abort.signal.aborted ? abort.signal.reason : error
  } finally {
    clearTimeout(silence)
  }
}
