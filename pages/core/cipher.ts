import { cbc } from '@noble/ciphers/aes.js'
import { md5 } from '@noble/hashes/legacy.js'
import { pbkdf2 } from '@noble/hashes/pbkdf2.js'
import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex, concatBytes, hexToBytes, randomBytes, utf8ToBytes } from '@noble/hashes/utils.js'

/** The two encrypted forms of a stored value. Everything here is synchronous and throws on damaged input. */

export const PREFIX = 'k2:'
const ROUNDS = 10_000
const LEGACY_MARK = 'Salted__'

export const deriveKey = (password: string, salt: string) =>
  pbkdf2(sha256, utf8ToBytes(password), utf8ToBytes(salt), { c: ROUNDS, dkLen: 32 })

export const randomHex = (bytes: number) => bytesToHex(randomBytes(bytes))

/** `k2:<vector as hex>:<ciphertext as Base64>`, with a fresh vector each time. */
export function encrypt(text: string, key: Uint8Array) {
  const vector = randomBytes(16)
  return `${PREFIX}${bytesToHex(vector)}:${toBase64(cbc(key, vector).encrypt(utf8ToBytes(text)))}`
}

export function decrypt(stored: string, key: Uint8Array) {
  const [vector = '', content = ''] = stored.slice(PREFIX.length).split(':', 2)
  return toText(cbc(key, hexToBytes(vector)).decrypt(fromBase64(content)))
}

/** The form that older clients wrote: a salted passphrase, stretched by one round of MD5. */
export function decryptLegacy(stored: string, passphrase: string) {
  const bytes = fromBase64(stored)
  if (toText(bytes.subarray(0, 8)) !== LEGACY_MARK) throw new Error('Not an encrypted value')
  const secret = concatBytes(utf8ToBytes(passphrase), bytes.subarray(8, 16))
  let block: Uint8Array = new Uint8Array()
  let derived: Uint8Array = block
  while (derived.length < 48) {
    block = md5(concatBytes(block, secret))
    derived = concatBytes(derived, block)
  }
  return toText(cbc(derived.subarray(0, 32), derived.subarray(32, 48)).decrypt(bytes.subarray(16)))
}

const toText = (bytes: Uint8Array) => new TextDecoder('utf-8', { fatal: true }).decode(bytes)
const fromBase64 = (text: string) => Uint8Array.from(atob(text), (letter) => letter.charCodeAt(0))

export function toBase64(bytes: Uint8Array) {
  let text = ''
  // In slices: a call takes only so many arguments.
  for (let at = 0; at < bytes.length; at += 0x8000)
    text += String.fromCharCode(...bytes.subarray(at, at + 0x8000))
  return btoa(text)
}
