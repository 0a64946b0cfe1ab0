import { createPrivateKey, createPublicKey, generateKeyPairSync, sign } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

const keyFile = (data) => join(data, 'update-key.pem')

/** The key that clients of this service trust; nothing before something was offered. */
export const publicKey = (data) =>
  existsSync(keyFile(data))
    ? createPublicKey(readFileSync(keyFile(data))).export({ type: 'spki', format: 'pem' })
    : undefined

/** Signs, at first with a key that it makes. */
export function signatureOf(data, lines) {
  if (!existsSync(keyFile(data))) {
    const { privateKey } = generateKeyPairSync('rsa', { modulusLength: 3072 })
    writeFileSync(keyFile(data), privateKey.export({ type: 'pkcs8', format: 'pem' }), { mode: 0o600 })
  }
  const key = createPrivateKey(readFileSync(keyFile(data)))
  return sign('RSA-SHA256', Buffer.from(lines.join('\n')), key).toString('base64')
}
