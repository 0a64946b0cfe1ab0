import { existsSync, readFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { dirname, join, resolve } from 'node:path'

/** The program that runs on this runtime, read from the package file above its main script. */
const main = resolve(process.argv[1] ?? '.')
const description = readPackage(dirname(main))

function readPackage(folder: string): { folder: string; name: string; version: string } {
  const file = join(folder, 'package.json')
  if (existsSync(file)) {
    const { productName, name, version } = JSON.parse(readFileSync(file, 'utf8')) as Record<string, string>
    return { folder, name: productName ?? name ?? 'desktop', version: version ?? '0.0.0' }
  }
  const above = dirname(folder)
  return above === folder ? { folder, name: 'desktop', version: '0.0.0' } : readPackage(above)
}

export const program = { main, ...description }

/** `--name=value`, or an empty text for a bare `--name`; nothing when it isn't there. */
export function argument(name: string, argv = process.argv): string | undefined {
  const found = argv.findLast((entry) => entry === `--${name}` || entry.startsWith(`--${name}=`))
  return found?.slice(name.length + 3)
}

/** Where programs keep their settings, and with them this program's user data. */
export const configFolder = () => process.env.XDG_CONFIG_HOME || join(homedir(), '.config')
export const userDataFolder = () =>
  resolve(argument('user-data-dir') || join(configFolder(), program.name.toLowerCase()))
