import { readFile, statFile } from '@bridge'
import { ask, host } from './host.ts'

/** A browser gives up a file that is written to, moved or deleted after the person has chosen it. */

export const FILE_GONE = '文件已被修改、移动或删除，请重新添加'

export async function isReadable(file: File) {
  try {
    // One that is gone seems to be empty, and so does each part of it.
    await (file.size ? file.slice(0, 1) : file).arrayBuffer()
    return true
  } catch (error) {
    return !(error instanceof DOMException)
  }
}

/** Bytes come from the host as text, which a page can't take of any length. */
const LARGEST = 50 << 20

/** The file as it lies on the disk by now; nothing where there is none any more, or a very large one. */
export async function readAgain(file: File): Promise<File | undefined> {
  try {
    const path = await host()!.getPathForFile(file)
    if (!path || (await ask(statFile, path)).size > LARGEST) return undefined
    const { content } = await ask(readFile, { path })
    if (!content) return undefined
    const text = atob(content)
    const bytes = new Uint8Array(text.length)
    for (let at = 0; at < text.length; at++) bytes[at] = text.charCodeAt(at)
    return new File([bytes], file.name, { type: file.type })
  } catch {
    return undefined
  }
}
