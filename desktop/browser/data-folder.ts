import { accessSync, chmodSync, constants, mkdirSync, statfsSync, statSync } from 'node:fs'
import { dirname } from 'node:path'

/** Below this, the browser can't start, or soon loses what pages store. */
const LEAST_SPACE = 32 << 20
const OF_OTHERS = 0o077
const SHARED = 0o1000

/** Makes the folder, open to this user only. Throws when it can't hold a person's data. */
export function prepareDataFolder(folder: string) {
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 })
  } catch (error) {
    // The system's own reason, such as a disk that can only be read, is lost in a row of folders.
    accessSync(dirname(folder), constants.W_OK)
    throw error
  }
  const { mode, uid } = statSync(folder)
  // Everybody may write into such a folder, as into /tmp; to close it would lock them out.
  if (mode & SHARED) throw new Error(`${folder} is open to everybody; choose a folder inside it`)
  const me = process.getuid?.()
  if (me !== undefined && mode & OF_OTHERS) {
    if (me !== 0 && me !== uid) throw new Error(`${folder} belongs to another user`)
    chmodSync(folder, 0o700)
  }
  accessSync(folder, constants.W_OK)
  const { bavail, blocks, bsize } = statfsSync(folder)
  if (blocks > 0 && bavail * bsize < LEAST_SPACE) throw new Error(`there is no space left for ${folder}`)
}
