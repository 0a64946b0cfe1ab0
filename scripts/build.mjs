/*
 * Bundles the host, the service and the window scripts with esbuild, and has Vite build the pages.
 * `buildAll` runs both halves, which can also be built alone, by import or from the command line.
 * All esbuild output goes below `out`, which is settled once, when the module loads.
 */
import { build } from 'esbuild'
import { execFileSync } from 'node:child_process'
import { copyFileSync, cpSync, mkdirSync, writeFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { join } from 'node:path'

/** Builds the pages, the host and the service into `dist`, or the folder that VELQA_DIST names. */
const root = join(import.meta.dirname, '..')
/**
 * Read at import: whoever wants another folder must set VELQA_DIST before importing this module,
 * as `builtPages` in `offer-update.mjs` does.
 */
const out = join(root, process.env.VELQA_DIST ?? 'dist')
const { version } = createRequire(import.meta.url)('../package.json')

export async function buildAll() {
  mkdirSync(out, { recursive: true })
  // `buildPages` blocks this process while Vite runs, so the copying and writing that end
  // `buildPrograms` come after it.
  await Promise.all([buildPrograms(), buildPages()])
}

/** The host and the service: one file each, so that they start quickly. */
export async function buildPrograms() {
  // Both builds put files below `host`, so that folder exists when `build-info.json` is written.
  await Promise.all([buildForNode(), buildForWindows()])
  cpSync(join(root, 'service/public'), join(out, 'service/public'), { recursive: true })
  // `buildId` joins the version and the time in base 36, so builds of one version differ.
  // Environment variables that aren't set are left out of the JSON.
  writeFileSync(
    join(out, 'host/build-info.json'),
    JSON.stringify({
      buildId: `${version}-${Date.now().toString(36)}`,
      buildVersion: version,
      buildDate: new Date().toISOString(),
      buildEnvironment: process.env.VELQA_ENV,
      updateServer: process.env.UPDATE_SERVER,
    }),
  )
}

/** What runs in every window before the pages, and in the runtime's own windows. */
function buildForWindows() {
  const common = {
    absWorkingDir: root,
    outdir: out,
    bundle: true,
    minify: true,
    platform: 'browser',
    target: 'chrome120',
    format: 'iife',
    logLevel: 'warning',
  }
  // Each key is an output path without its ending, and matches an entry point below:
  // `desktop/panel` yields `panel.html` beside `panel.js`.
  const own = {
    'desktop/panel': 'desktop/panel/panel.html',
    'desktop/dialog': 'desktop/dialogs/dialog.html',
    'host/prompt': 'host/update/prompt/prompt.html',
  }
  // `copyFileSync` doesn't create folders, and esbuild hasn't written anything yet.
  for (const folder of ['desktop', 'host']) mkdirSync(join(out, folder), { recursive: true })
  for (const [name, file] of Object.entries(own)) copyFileSync(join(root, file), join(out, `${name}.html`))
  // `globalName` holds for a whole build, so the script that exposes `__page` needs one of its
  // own.
  return Promise.all([
    build({
      ...common,
      entryPoints: {
        'host/preload': 'host/preload.ts',
        'host/prompt': 'host/update/prompt/page.ts',
        'desktop/panel': 'desktop/panel/page.ts',
        'desktop/dialog': 'desktop/dialogs/page.ts',
      },
    }),
    build({ ...common, entryPoints: { 'desktop/page': 'desktop/page/main.ts' }, globalName: '__page' }),
  ])
}

/**
 * The output is ES modules, where `require` doesn't exist; the banner defines it for bundled code
 * that calls it. External packages stay imports, and must be installed where the programs run.
 */
const buildForNode = () =>
  build({
    absWorkingDir: root,
    entryPoints: {
      'host/main': 'host/main.ts',
      'host/environment': 'host/environment.ts',
      'service/main': 'service/main.ts',
    },
    outdir: out,
    outExtension: { '.js': '.mjs' },
    bundle: true,
    splitting: true,
    chunkNames: 'shared/[name]-[hash]',
    platform: 'node',
    target: 'node20',
    format: 'esm',
    external: ['better-sqlite3', 'exceljs', '@e965/xlsx'],
    banner: {
      js: "import { createRequire as __createRequire } from 'node:module'; const require = __createRequire(import.meta.url);",
    },
    logLevel: 'warning',
  })

export async function buildPages() {
  // Throws when Vite exits with an error, which rejects the promise of `buildPages`.
  execFileSync(
    process.execPath,
    [join(root, 'node_modules/vite/bin/vite.js'), 'build', '--logLevel', 'warn', '--bypass-lock'],
    // Tests build, too, and what they build stays.
    { cwd: root, stdio: 'inherit', env: { ...process.env, NODE_ENV: 'production' } },
  )
}

// Importing the module builds nothing; running it builds `pages`, `programs` or, for any other
// argument or none, everything.
if (process.argv[1] === import.meta.filename) {
  const part = process.argv[2]
  await (part === 'pages' ? buildPages() : part === 'programs' ? buildPrograms() : buildAll())
}
