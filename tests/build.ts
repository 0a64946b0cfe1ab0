import { existsSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { buildIfChanged } from '../scripts/setup.mjs'

/** All journeys run the same built client. What they store goes with the run. */
export default function setUp() {
  buildIfChanged()
  const folder = mkdtempSync(join(tmpdir(), 'velqa-journeys-'))
  process.env.TMPDIR = folder
  return async () => {
    // Browsers outlive the journeys for a moment, and still write.
    do {
      try {
        rmSync(folder, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 })
      } catch (error) {
        if ((error as NodeJS.ErrnoException).code !== 'ENOTEMPTY') throw error
      }
      await pause(2000)
    } while (existsSync(folder))
  }
}
