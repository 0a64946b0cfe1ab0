import { normalize, resolve } from 'node:path'

/** The path behind a `local://` address. On Windows a drive letter stands behind the first slash. */
export function pathOfLocalUrl(url: string, windows = process.platform === 'win32'): string {
  const path = decodeURIComponent(url.replace(/^local:\/\//i, ''))
  return normalize(windows ? path.replace(/^\/+(?=[a-z]:)/i, '') : path)
}

/** The full path of what a page calls a local file. */
export const localPath = (given: string) => resolve(given.replace(/^local:\/\//i, '').replaceAll('\\', '/'))
