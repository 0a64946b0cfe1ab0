import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { root } from './setup.mjs'

const folders = ['assets', 'bridge', 'desktop', 'host', 'pages', 'scripts', 'service', 'tests']

/** Files that end so. With names, only those where a folder or the file itself begins with one of them. */
export const findFiles = (ending, names = []) =>
  folders
    .flatMap((folder) =>
      readdirSync(join(root, folder), { recursive: true }).map((file) =>
        `${folder}/${file}`.replaceAll('\\', '/'),
      ),
    )
    .filter((file) => file.endsWith(ending))
    .filter((file) => names.length === 0 || names.some((name) => `/${file}`.includes(`/${name}`)))
