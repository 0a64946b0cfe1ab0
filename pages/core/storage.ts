import { decrypt, decryptLegacy, deriveKey, encrypt, PREFIX, randomHex } from './cipher.ts'

const DEVICE_SALT = '__velq_storage_device_salt'
const SETTINGS = 'settings.'
const SESSION_KEYS = ['token', 'staff', 'customer', 'revoke_txt', 'is_attendance_group']
const secrets = import.meta.env

interface Place {
  /** The storage of this window alone, which ends with it. */
  isSession?: boolean
}

/**
 * The one store of every window: JSON values in the local storage, which all windows share, or in the
 * session storage. Whoever reads a key says again whether it was written encrypted. Nothing here throws.
 */
export const secureStorage = {
  /** Answers whether the value was stored. */
  set(
    key: string,
    value: unknown,
    { encrypt: hidden = false, isSession }: Place & { encrypt?: boolean } = {},
  ) {
    if (!isKey(key)) {
      console.error('Storage set error: Invalid key')
      return false
    }
    try {
      const json = JSON.stringify(value) as string | undefined
      area(isSession).setItem(key, hidden ? conceal(json) : (json ?? 'null'))
      return true
    } catch (error) {
      console.error('Storage set error:', error)
      return false
    }
  },

  get<T = unknown>(key: string, { decrypt: hidden = false, isSession }: Place & { decrypt?: boolean } = {}) {
    try {
      const store = area(isSession)
      const stored = store.getItem(key)
      if (!stored?.trim()) return null
      const json = hidden ? reveal(stored, key, store) : stored
      return json ? (JSON.parse(json) as T | null) : null
    } catch (error) {
      console.error('Storage parse error:', error)
      return null
    }
  },

  remove(key: string, isSession = false) {
    attempt(() => area(isSession).removeItem(key))
  },

  /** Empties the storage but for the settings, and the salt without which they could not be read again. */
  clear(isSession = false) {
    attempt(() => {
      const store = area(isSession)
      for (const key of Object.keys(store))
        if (!key.startsWith(SETTINGS) && key !== DEVICE_SALT) store.removeItem(key)
    })
  },

  clearSensitiveForReinstall() {
    for (const key of SESSION_KEYS) {
      secureStorage.remove(key)
      secureStorage.remove(key, true)
    }
  },
}

const isKey = (key: unknown) => typeof key === 'string' && key !== ''
const area = (isSession = false) => (isSession ? sessionStorage : localStorage)

const conceal = (json: string | undefined) =>
  json === undefined || json === '""' ? '' : encrypt(json, key())

function reveal(stored: string, name: string, store: Storage): string {
  if (stored.startsWith(PREFIX)) return quietly(() => decrypt(stored, key()))
  const json = quietly(() => decryptLegacy(stored, secrets.VITE_STORAGE_LEGACY_PASSPHRASE))
  if (!json) return ''
  try {
    store.setItem(name, conceal(json))
  } catch (error) {
    console.warn('Storage migrate encrypt error:', error)
  }
  return json
}

let derived: Uint8Array | undefined
/** Derived on the first encrypted value: a window that stores none never waits for it. */
const key = () =>
  (derived ??= deriveKey(`${secrets.VITE_STORAGE_PASSPHRASE}:${deviceSalt()}`, secrets.VITE_STORAGE_SALT))

function deviceSalt() {
  try {
    const known = localStorage.getItem(DEVICE_SALT)
    if (known) return known
    const made = randomHex(16)
    localStorage.setItem(DEVICE_SALT, made)
    return made
  } catch {
    return secrets.VITE_STORAGE_DEVICE_FALLBACK
  }
}

/** A value that can't be decrypted counts as none. */
function quietly(read: () => string) {
  try {
    return read()
  } catch {
    return ''
  }
}

function attempt(work: () => void) {
  try {
    work()
  } catch (error) {
    console.error('Storage remove error:', error)
  }
}
