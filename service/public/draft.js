/**
 * What somebody is filling in on this phone, until it has been sent: words, and pictures by their fields. Where a browser
 * keeps nothing, forms work as well, as long as they are open.
 *
 *     const draft = openDraft('entry 7')
 *     draft.write({ name: '王芳' })
 *     await draft.keepPicture('diploma', file)
 */
export function openDraft(name) {
  const key = `draft ${name}`
  return {
    words() {
      try {
        return JSON.parse(localStorage.getItem(key)) ?? {}
      } catch {
        return {}
      }
    },
    write(words) {
      try {
        localStorage.setItem(key, JSON.stringify(words))
      } catch {
        // It is full, or isn't to keep anything.
      }
    },
    picture: (field) => pictures('readonly', (store) => store.get(`${key} ${field}`)),
    keepPicture: (field, file) => pictures('readwrite', (store) => store.put(file, `${key} ${field}`)),
    async forget() {
      localStorage.removeItem(key)
      await pictures('readwrite', (store) => store.delete(IDBKeyRange.bound(`${key} `, `${key} \uffff`)))
    },
  }
}

/** What comes of it; nothing where pictures can't be kept. */
async function pictures(mode, work) {
  try {
    const opening = indexedDB.open('drafts')
    opening.onupgradeneeded = () => opening.result.createObjectStore('pictures')
    const database = await settled(opening)
    try {
      return await settled(work(database.transaction('pictures', mode).objectStore('pictures')))
    } finally {
      database.close()
    }
  } catch {
    return undefined
  }
}
const settled = (request) =>
  new Promise((done, failed) => {
    request.onsuccess = () => done(request.result)
    request.onerror = () => failed(request.error)
  })
