import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'

/**
 * Where updates of the client lie, as files that anybody may fetch; `npm run offer-update` puts them there. Until then
 * the folder says that there is nothing new.
 */
export function updatesFolder(data: string): string {
  const folder = resolve(data, 'updates')
  mkdirSync(folder, { recursive: true })
  const nothing = {
    'latest.json': { version: '0.0.0', files: [] },
    [`hot-update-${process.platform}-${process.arch}.json`]: { disabled: true },
  }
  for (const [name, content] of Object.entries(nothing))
    if (!existsSync(join(folder, name))) writeFileSync(join(folder, name), JSON.stringify(content))
  return folder
}
