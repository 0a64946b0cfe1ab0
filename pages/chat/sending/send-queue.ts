import type { Id } from '@bridge'
import type { SendQueueEntry, SendQueueStore } from './outbox.ts'
import type { InputFile } from '../types.ts'

/**
 * Keeps what waits to be sent beyond the life of the page, files included. They lie beside the messages, so
 * that a text is safe at once, however long the file before it takes. Each account has its own store;
 * without one the outbox lives as long as the page.
 */
export function openSendQueue(account: Id): SendQueueStore {
  let opened: Promise<IDBDatabase> | undefined
  /** A full disk can close it. */
  const close = () => (opened = undefined)
  const open = () =>
    (opened ??= new Promise<IDBDatabase>((resolve, reject) => {
      const request = indexedDB.open(`outbox-${account}`, 2)
      request.onupgradeneeded = ({ oldVersion }) => {
        if (oldVersion < 1) request.result.createObjectStore('parcels')
        request.result.createObjectStore('files')
      }
      request.onsuccess = () => {
        request.result.onclose = close
        resolve(request.result)
      }
      request.onerror = () => {
        close()
        reject(request.error)
      }
    }))

  async function run<T>(
    name: 'parcels' | 'files',
    mode: IDBTransactionMode,
    work: (store: IDBObjectStore) => IDBRequest<T>,
  ) {
    const transaction = (await open()).transaction(name, mode)
    const request = work(transaction.objectStore(name))
    return new Promise<T>((resolve, reject) => {
      transaction.oncomplete = () => resolve(request.result)
      transaction.onabort = () => reject(transaction.error)
    })
  }

  /** Files are written once, however often their messages change. */
  const written = new Set<string>()
  async function forgetFile(id: string) {
    if (written.delete(id)) await run('files', 'readwrite', (all) => all.delete(id))
  }

  return {
    async load() {
      const entries = await run<SendQueueEntry[]>('parcels', 'readonly', (all) => all.getAll())
      const ids = await run('files', 'readonly', (all) => all.getAllKeys())
      const files = await run<InputFile[]>('files', 'readonly', (all) => all.getAll())
      const fileOf = new Map(ids.map((id, at) => [String(id), files[at]]))
      for (const id of fileOf.keys()) written.add(id)

      const known = new Set(entries.map(({ message }) => message.request_id))
      for (const id of fileOf.keys()) if (!known.has(id)) void forgetFile(id)
      return entries
        .map((entry) => ({ ...entry, file: entry.file ?? fileOf.get(entry.message.request_id) }))
        .sort((a, b) => timeOf(a) - timeOf(b))
        .map(withPreview)
    },
    file: (request_id) => run<InputFile | undefined>('files', 'readonly', (all) => all.get(request_id)),
    async put({ file, ...entry }) {
      const id = entry.message.request_id
      const kept = run('parcels', 'readwrite', (all) => all.put(entry, id))
      if (file && !written.has(id)) {
        written.add(id)
        await run('files', 'readwrite', (all) => all.put(file, id)).catch((error) => {
          written.delete(id)
          throw error
        })
      }
      await kept
    },
    async delete(request_id) {
      await run('parcels', 'readwrite', (all) => all.delete(request_id))
      await forgetFile(request_id)
    },
  }
}

const timeOf = ({ message }: SendQueueEntry) => Number(message.request_id.split('_').pop())

/** An object URL ends with the page that made it. */
export const withPreview = (entry: SendQueueEntry): SendQueueEntry =>
  entry.file && entry.message.preview
    ? { ...entry, message: { ...entry.message, preview: URL.createObjectURL(entry.file) } }
    : entry
