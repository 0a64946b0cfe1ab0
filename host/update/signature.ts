import { verify } from 'node:crypto'

/** Whether the publisher has signed these lines. Without his key nobody has, and nothing is installed. */
export function isSigned(lines: (string | number)[], signature: string): boolean {
  // In a settings file the key stands on one line.
  const key = process.env.HOT_UPDATE_PUBLIC_KEY?.replaceAll('\\n', '\n')
  if (!key) return false
  try {
    return verify('RSA-SHA256', Buffer.from(lines.join('\n')), key, Buffer.from(signature, 'base64'))
  } catch {
    return false
  }
}
