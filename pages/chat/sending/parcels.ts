import type { Id } from '@bridge'
import type { Parcel, ParcelStore } from './outbox.ts'

/**
 * Keeps what waits to be sent beyond the life of the page, files included. Each account has its own
 * store; without one the outbox lives as long as the page.
 */
export function openParcels(account: Id): ParcelStore {
  const opened = new Promise<IDBDatabase>((resolve, reject) => {
    const request = indexedDB.open(`outbox-${account}`, 1)
    request.onupgradeneeded = () => request.result.createObjectStore('parcels')
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error)
  })
  opened.catch(() => {})

  async function run<T>(mode: IDBTransactionMode, work: (parcels: IDBObjectStore) => IDBRequest<T>) {
    const transaction = (await opened).transaction('parcels', mode)
    const request = work(transaction.objectStore('parcels'))
    return new Promise<T>((resolve, reject) => {
      transaction.oncomplete = () => resolve(request.result)
      transaction.onabort = () => reject(transaction.error)
    })
  }

  return {
    async load() {
      const parcels = await run<Parcel[]>('readonly', (all) => all.getAll())
      return parcels.sort((a, b) => timeOf(a) - timeOf(b)).map(withPreview)
    },
    async put(parcel) {
      await run('readwrite', (all) => all.put(parcel, parcel.message.request_id))
    },
    async delete(request_id) {
      await run('readwrite', (all) => all.delete(request_id))
    },
  }
}

const timeOf = ({ message }: Parcel) => Number(message.request_id.split('_').pop())

/** An object URL ends with the page that made it. */
const withPreview = (parcel: Parcel): Parcel =>
  parcel.file && parcel.message.preview
    ? { ...parcel, message: { ...parcel.message, preview: URL.createObjectURL(parcel.file) } }
    : parcel
