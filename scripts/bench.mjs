import { join } from 'node:path'
import { findFiles } from './find.mjs'
import { buildIfChanged, prepare, root } from './setup.mjs'

/**
 * Runs every measurement, or those whose files or folders begin with one of the arguments. A measurement is a `*.bench.ts` beside
 * the code it measures; its default export gives the rows to show.
 */
prepare()
buildIfChanged()
const { runnerImport } = await import('vite')

const files = findFiles('.bench.ts', process.argv.slice(2))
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
