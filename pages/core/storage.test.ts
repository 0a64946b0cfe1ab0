// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { secureStorage } from './storage.ts'

/**
 * One object serves both directions: `set` is handed it for `encrypt`, `get` for `decrypt`.
 */
const hidden = { encrypt: true, decrypt: true }
const SALT = '__velq_storage_device_salt'
/**
 * Makes every write fail while reads still reach the real storage. `store` has to be taken before
 * the stub is in place, or `getItem` would end up calling itself. `afterEach` puts the real one
 * back.
 */
const fullStorage = () => {
  const store = localStorage
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => store.getItem(key),
    setItem() {
      throw new DOMException('full', 'QuotaExceededError')
    },
  })
}

afterEach(() => vi.unstubAllGlobals())
beforeEach(() => {
  const salt = localStorage.getItem(SALT)
  localStorage.clear()
  sessionStorage.clear()
  // The key is derived once for each page, so the page keeps its salt.
  if (salt) localStorage.setItem(SALT, salt)
})

// 0 and false are here because a check for truthiness would lose them on the way in or out.
it.each([{ staff_id: 7, real_name: '张三 😀' }, [1, null], 0, false, 'text', 'x'.repeat(200_000)])(
  'gives back what was stored, in the clear and encrypted',
  (value) => {
    secureStorage.set('plain', value)
    secureStorage.set('hidden', value, hidden)
    secureStorage.set('window', value, { ...hidden, isSession: true })
    expect(JSON.parse(localStorage.getItem('plain')!)).toEqual(value)
    // The prefix, 32 hex digits (16 bytes) and a colon make 3 + 32 + 1 = 36 characters, so the
    // Base64 text begins at index 36.
    expect(localStorage.getItem('hidden')).toMatch(/^k2:[0-9a-f]{32}:[A-Za-z0-9+/]+=*$/)
    expect(localStorage.getItem('window')).toBeNull()
    expect(secureStorage.get('plain')).toEqual(value)
    expect(secureStorage.get('hidden', hidden)).toEqual(value)
    expect(secureStorage.get('window', { ...hidden, isSession: true })).toEqual(value)
  },
)

it('stores empty values as the stored form asks for', () => {
  secureStorage.set('empty', '', hidden)
  secureStorage.set('null', null, hidden)
  secureStorage.set('missing', undefined)
  // `undefined` has no JSON text of its own and is stored as that of null, whereas an empty string
  // stays empty even when encryption is asked for.
  expect(localStorage.getItem('empty')).toBe('')
  expect(localStorage.getItem('null')).toMatch(/^k2:/)
  expect(localStorage.getItem('missing')).toBe('null')
  for (const key of ['empty', 'null']) expect(secureStorage.get(key, hidden)).toBeNull()
})

it('draws a fresh vector for every write', () => {
  secureStorage.set('a', 1, hidden)
  secureStorage.set('b', 1, hidden)
  expect(localStorage.getItem('a')).not.toBe(localStorage.getItem('b'))
})

it('reads what can not be decrypted as nothing, and leaves it as it was', () => {
  secureStorage.set('good', { a: 1 }, hidden)
  const good = localStorage.getItem('good')!
  // Nine characters off the end leave padded Base64 at a length that is no multiple of four; the
  // entry after it swaps the first Base64 character, at index 36, for one outside the alphabet.
  const damaged = [
    'k2:',
    'k2:0011',
    'k2::AAAA',
    good.slice(0, -9),
    `${good.slice(0, 36)}!${good.slice(37)}`,
    'nonsense',
  ]
  for (const text of damaged) {
    localStorage.setItem('bad', text)
    expect(secureStorage.get('bad', hidden), text).toBeNull()
    expect(localStorage.getItem('bad')).toBe(text)
  }
})

it('reads the form of older clients once and rewrites it', () => {
  // Written by: openssl enc -aes-256-cbc -md md5 -salt -base64, with the legacy passphrase.
  const legacy = 'U2FsdGVkX185k4Eox6CFEgc2z91C4Xou7wVDp3HcJkv8IzyeAKGUkYWrEg9VqmI49+UtI1hDlAy9XkpYIYWIXg=='
  localStorage.setItem('staff', legacy)
  expect(secureStorage.get('staff', hidden)).toEqual({ staff_id: 7, real_name: '张三' })
  expect(localStorage.getItem('staff')).toMatch(/^k2:/)
  // This second read goes through the rewritten text, so it shows that the rewriting kept the
  // value.
  expect(secureStorage.get('staff', hidden)).toEqual({ staff_id: 7, real_name: '张三' })
})

it('says no and keeps the old value when the storage is full or the value has no JSON text', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  secureStorage.set('a', 1)
  const circle: { self?: object } = {}
  circle.self = circle
  expect(secureStorage.set('a', circle)).toBe(false)
  expect(secureStorage.set('', 1)).toBe(false)
  // Comes only now because the first `set` needs a working storage; the circular value and the
  // empty key are refused before the storage is full.
  fullStorage()
  expect(secureStorage.set('a', 2)).toBe(false)
  expect(secureStorage.get('a')).toBe(1)
})

it('keeps settings readable through a clearing, and forgets only the session after a reinstall', () => {
  secureStorage.set('settings.ui.theme', 'blue', hidden)
  // Removing an entry can shift the others, so a clearing that walks by index while it deletes
  // would leave some of these fifty behind.
  for (let key = 0; key < 50; key++) secureStorage.set(`key${key}`, key)
  secureStorage.clear()
  expect(Object.keys(localStorage).sort()).toEqual([SALT, 'settings.ui.theme'])
  expect(secureStorage.get('settings.ui.theme', hidden)).toBe('blue')

  // Puts the token into both storages, as a reinstall has to remove it from each.
  for (const isSession of [false, true]) secureStorage.set('token', 'x', { isSession })
  secureStorage.set('dev_env', 'development')
  secureStorage.clearSensitiveForReinstall()
  expect(Object.keys(localStorage).sort()).toEqual([SALT, 'dev_env', 'settings.ui.theme'])
  expect(sessionStorage.length).toBe(0)
})
