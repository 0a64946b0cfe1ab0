import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { buildIfChanged, prepare, root } from './setup.mjs'

/**
 * Runs every measurement, or those whose names contain one of the arguments. A measurement is a `*.bench.ts` beside
 * the code it measures; its default export gives the rows to show.
 */
prepare()
buildIfChanged()
const { runnerImport } = await import('vite')

const folders = ['desktop', 'host', 'pages', 'service', 'tests']
const wanted = process.argv.slice(2)
const files = folders
  .flatMap((folder) => readdirSync(join(root, folder), { recursive: true }).map((file) => join(folder, file)))
  .filter((file) => file.endsWith('.bench.ts'))
  .filter((file) => wanted.length === 0 || wanted.some((name) => file.includes(name)))

const readable = (value) => (typeof value === 'number' ? Number(value.toPrecision(3)) : value)
for (const file of files) {
  const { module } = await runnerImport(join(root, file), { root, resolve: { tsconfigPaths: true } })
  console.log(`\n${file.replace(/^.*[\\/]|\.bench\.ts$/g, '')}`)
  const rows = await module.default()
  console.table(
    rows.map((row) =>
      Object.fromEntries(Object.entries(row).map(([name, value]) => [name, readable(value)])),
    ),
  )
}
process.exit()
