import { hasHost } from '@/core/host.ts'
import { localCopyOf } from '@/kit/files/files.ts'
import { changeStored, storedById } from '../store/cache.ts'
import type { ChatMessage, FileInfo } from '../types.ts'

/** Where the files of messages lie on this machine. */

/** What has been copied since the messages on the screen were loaded, or is quoted there, by the address at the service. */
const copies = new Map<string, string>()
export const copyOf = ({ local_file_info, path = '' }: FileInfo = {}) => local_file_info ?? copies.get(path)

/** A quote doesn't say where the copy of its file lies, but the message that it was taken from does. */
export async function findCopies<M extends readonly ChatMessage[]>(messages: M): Promise<M> {
  const quoted = messages.flatMap(({ quote_info: { id, path } = {} }) =>
    id && path && !copies.has(path) ? id : [],
  )
  const known = quoted.length ? await storedById(quoted) : []
  for (const { file_info } of known)
    if (file_info?.path && file_info.local_file_info) copies.set(file_info.path, file_info.local_file_info)
  return messages
}

let copying: Promise<unknown> = Promise.resolve()
/**
 * Copies files into the cache, one after the other and without anyone waiting; whole copies are kept. The store learns of the
 * copy, the screen doesn't: a picture that is shown would load again.
 */
export function cacheFiles(messages: readonly ChatMessage[]) {
  for (const { id, file_info } of hasHost() ? messages : [])
    if (file_info?.path?.startsWith('http'))
      copying = copying
        .then(() => localCopyOf(file_info))
        .then((copy) => {
          if (!copy || copy === file_info.local_file_info) return
          copies.set(file_info.path!, copy)
          return changeStored([id!], (stored) => stored.map(withCopy(copy)))
        })
        .catch((error) => console.warn('下载文件失败:', error))
}
const withCopy = (local_file_info: string) => (message: ChatMessage) => ({
  ...message,
  file_info: { ...message.file_info, local_file_info },
})
