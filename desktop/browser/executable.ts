import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import places from './places.json' with { type: 'json' }

/**
 * The installed browser, or the one that CHROME_PATH names. The program itself comes before the shell script that
 * some systems put around it: it starts sooner.
 */
export function findBrowser(): string | undefined {
  const folders = (process.env.PATH ?? '').split(delimiter)
  const commands = places.commands.flatMap((name) => folders.map((folder) => join(folder, name)))
  return process.env.CHROME_PATH || [...places.files, ...commands].find(existsSync)
}
