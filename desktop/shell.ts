import { spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import { dirname } from 'node:path'

const [opener, ...before] =
  process.platform === 'darwin' ? ['open'] : process.platform === 'win32' ? ['explorer.exe'] : ['xdg-open']

/** A program that is still there after this time has taken over; some openers end only with it. */
const TAKEN_OVER_MS = 1500

/** Hands something to the system's program for it, which then lives on without us. */
function open(what: string): Promise<void> {
  return new Promise((resolve, reject) => {
    const child = spawn(opener!, [...before, what], { detached: true, stdio: 'ignore' })
    child.on('error', reject)
    child.on('exit', (code) => {
      // The explorer of Windows ends with 1 whatever happens.
      if (code && process.platform !== 'win32') reject(new Error(`${opener} could not open it (${code})`))
      else resolve()
    })
    setTimeout(resolve, TAKEN_OVER_MS).unref()
    child.unref()
  })
}

export const shell = {
  /** Opens a file or folder. The answer is empty, or says what went wrong. */
  async openPath(path: string): Promise<string> {
    if (!existsSync(path)) return `${path} does not exist`
    return open(path).then(
      () => '',
      (error: Error) => error.message,
    )
  },
  async openExternal(url: string): Promise<void> {
    await open(new URL(url).href)
  },
  showItemInFolder(path: string): void {
    void shell.openPath(dirname(path))
  },
}
