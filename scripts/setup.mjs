import { execFileSync, spawnSync } from 'node:child_process'
import { existsSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { delimiter, dirname, join } from 'node:path'

/** Brings a machine to where the client can start. Where nothing is missing it takes no time and says nothing. */
export const root = join(import.meta.dirname, '..')
export const dist = join(root, process.env.VELQA_DIST ?? 'dist')

const isRoot = process.getuid?.() === 0
const read = (file) => (existsSync(file) ? readFileSync(file, 'utf8') : '')

export function prepare() {
  installPackages()
  installBrowser()
}

function installPackages() {
  if (hasPackages()) return
  console.log('Installing packages. The first time this takes a few minutes …')
  // Where Node.js brings its own headers, native modules are built against those.
  const prefix = join(dirname(process.execPath), '..')
  const env = { ...process.env }
  if (existsSync(join(prefix, 'include/node/node.h'))) env.npm_config_nodedir ??= prefix
  // `npm ci` begins by deleting what is there, which programs that run may still need.
  const fresh = !existsSync(join(root, 'node_modules'))
  const command = [
    'npm',
    [...(fresh ? ['ci'] : ['install', '--no-save']), '--loglevel=error'],
    { cwd: root, env },
  ]
  // Without a ready-made build for this machine, native modules are compiled.
  const missing = ['g++', 'make', 'python3'].filter((name) => !findCommand(name))
  if (missing.length > 0) {
    if (quietly(...command).status === 0) return
    installFromDebian(missing, true)
  }
  run(...command)
}

const findCommand = (name) =>
  (process.env.PATH ?? '')
    .split(delimiter)
    .map((folder) => join(folder, name))
    .find(existsSync)

/** npm writes down what it installed. */
function hasPackages() {
  const wanted = join(root, 'package-lock.json')
  const installed = join(root, 'node_modules/.package-lock.json')
  if (!existsSync(installed)) return false
  if (statSync(installed).mtimeMs >= statSync(wanted).mtimeMs) return true
  const packages = (file) => JSON.parse(read(file)).packages
  const there = packages(installed)
  return Object.entries(packages(wanted)).every(
    ([path, { version, optional }]) => !path || optional || there[path]?.version === version,
  )
}

function installBrowser() {
  const places = JSON.parse(read(join(root, 'desktop/browser/places.json')))
  const browser =
    process.env.CHROME_PATH || places.files.find(existsSync) || places.commands.find(findCommand)
  // Looking through the fonts takes a moment, so their being there is remembered.
  const fontsSeen = join(root, 'node_modules/.velqa-fonts')
  const fonts = existsSync(fontsSeen) ? [] : Object.keys(writing).filter((name) => !hasFont(writing[name]))
  const missing = [...(browser ? [] : ['chromium', 'chromium-sandbox']), ...fonts]
  if (missing.length > 0) installFromDebian(missing, !browser)
  if (!existsSync(fontsSeen)) writeFileSync(fontsSeen, '')
}

/** What people write with, by the package that draws it. */
const writing = { 'fonts-noto-cjk': 'zh', 'fonts-noto-color-emoji': 'und-zsye' }

function hasFont(language) {
  const list = spawnSync('fc-list', [`:lang=${language}`, 'family'], { encoding: 'utf8' })
  return list.status === 0 ? list.stdout.trim() !== '' : process.platform !== 'linux'
}

function installFromDebian(packages, needed) {
  const command = `apt-get install -y ${packages.join(' ')}`
  if (!isRoot || !existsSync('/usr/bin/apt-get')) {
    console.log(`Velqa needs ${packages.join(' and ')}. Install with:\n\n  sudo ${command}\n`)
    if (needed) process.exit(1)
    return
  }
  console.log(`Installing ${packages.join(' and ')} …`)
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
  run('apt-get', ['update', '-qq'], { env })
  run('apt-get', ['install', '-y', '-qq', '--no-install-recommends', ...packages], { env })
}

const quietly = (command, args, options) =>
  spawnSync(command, args, { encoding: 'utf8', maxBuffer: 1 << 26, ...options })

/** What the command said is shown when it fails. */
function run(command, args, options) {
  const result = quietly(command, args, options)
  if (result.status === 0) return
  console.error(`${result.stdout ?? ''}${result.stderr ?? ''}${result.error?.message ?? ''}`)
  console.error(`\n${command} ${args.join(' ')} failed.`)
  process.exit(1)
}

const sources = ['assets', 'bridge', 'desktop', 'host', 'pages', 'service', 'scripts/build.mjs']
const settings = ['package-lock.json', 'tsconfig.json', 'vite.config.ts', '.env']

/** Builds when a source is newer than what was built. */
export function buildIfChanged() {
  const stamp = join(dist, '.built')
  const built = existsSync(stamp) ? statSync(stamp).mtimeMs : 0
  if (!sources.concat(settings).some((name) => changedSince(join(root, name), built))) return
  const started = new Date()
  console.log('Building …')
  execFileSync(process.execPath, [join(root, 'scripts/build.mjs')], { stdio: 'inherit' })
  writeFileSync(stamp, started.toISOString())
}

/** A folder's own time changes with what is added to it or taken from it. */
function changedSince(path, time) {
  const info = statSync(path, { throwIfNoEntry: false })
  if (!info) return false
  if (info.mtimeMs > time) return true
  return info.isDirectory() && readdirSync(path).some((name) => changedSince(join(path, name), time))
}
