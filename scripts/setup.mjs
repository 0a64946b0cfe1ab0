import { spawnSync } from 'node:child_process'
import {
  accessSync,
  closeSync,
  constants,
  existsSync,
  mkdirSync,
  openSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { delimiter, dirname, join } from 'node:path'

/**
 * Brings a machine to where the client can start. Where nothing is missing it takes no time and says nothing.
 * It may be ended at any moment: the next start finishes what this one began.
 */
export const root = join(import.meta.dirname, '..')
export const dist = join(root, process.env.VELQA_DIST ?? 'dist')

const notes = join(root, '.velqa')
const isRoot = process.getuid?.() === 0
const read = (file) => (existsSync(file) ? readFileSync(file, 'utf8') : '')

export function prepare() {
  alone(hasPackages, installPackages)
  alone(hasPrograms, installPrograms)
}

/**
 * Locks an open folder until this process and all that inherited the folder have closed it. The answer is 1 when
 * another one has it.
 */
export const lock = (folder, ...how) =>
  spawnSync('flock', [...how, '3'], { stdio: ['ignore', 'ignore', 'ignore', folder] }).status

/** Open while this start sets up. What it runs keeps the folder locked, since npm outlives a Ctrl+C. */
let folder = 'ignore'

/** Several starts may find the same work to do. One does it; the others wait for it. */
function alone(isDone, work) {
  if (isDone()) return
  try {
    mkdirSync(notes, { recursive: true })
    accessSync(notes, constants.W_OK)
    folder = openSync(notes, 'r')
    if (lock(folder, '-n') === 1) {
      console.log('Waiting for another start that sets up …')
      lock(folder)
    }
    if (!isDone()) work()
    closeSync(folder)
    folder = 'ignore'
  } catch (error) {
    if (!error.code) throw error
    console.error(`Velqa could not be set up: ${error.message}`)
    process.exit(1)
  }
}

/** The Node.js that the native modules work with. */
const worksWith = join(root, 'node_modules/.velqa-works-with')
const runtime = `${process.platform} ${process.arch} ${process.versions.modules}`

const hasPackages = () => read(worksWith) === runtime && hasVersions()

function installPackages() {
  if (!hasVersions() || databaseFault()) {
    console.log('Installing packages. The first time this takes a few minutes …')
    // `npm ci` begins by deleting what is there, which programs that run may still need. But only it mends
    // what was cut short: otherwise a package whose folder is there counts as installed.
    const update = existsSync(installed) && !hasVersions()
    rmSync(installed, { force: true })
    if (update) npm('install', '--no-save')
    if (!update || databaseFault()) npm('ci')
    const fault = databaseFault()
    if (fault) fail(`The local database does not work with Node.js ${process.version}.`, fault)
  }
  writeFileSync(worksWith, runtime)
}

/** Its native part may be missing, or made for another Node.js. */
function databaseFault() {
  const script = "new (require('better-sqlite3'))(':memory:')"
  const { status, stderr } = quietly(process.execPath, ['-e', script], { cwd: root })
  return status === 0 ? '' : stderr
}

function npm(...args) {
  // Where Node.js brings its own headers, native modules are built against those.
  const prefix = join(dirname(process.execPath), '..')
  const env = { ...process.env }
  if (existsSync(join(prefix, 'include/node/node.h'))) env.npm_config_nodedir ??= prefix
  const command = ['npm', [...args, '--loglevel=error'], { cwd: root, env }]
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

/** npm writes down what it installed, when all is there. */
const installed = join(root, 'node_modules/.package-lock.json')

function hasVersions() {
  const wanted = join(root, 'package-lock.json')
  if (!existsSync(installed)) return false
  if (statSync(installed).mtimeMs >= statSync(wanted).mtimeMs) return true
  const packages = (file) => JSON.parse(read(file)).packages
  const there = packages(installed)
  return Object.entries(packages(wanted)).every(
    ([path, { version, optional }]) => !path || optional || there[path]?.version === version,
  )
}

/** Looking through the fonts takes a moment, so it is remembered that nothing more is to be had. */
const extrasSeen = join(root, 'node_modules/.velqa-extras')
/** What Debian was asked for, until all of it is there: programs show up before what they need. */
const fromDebian = join(notes, 'from-debian')

const hasPrograms = () => !existsSync(fromDebian) && existsSync(extrasSeen) && Boolean(browser())

export function browser() {
  const places = JSON.parse(read(join(root, 'desktop/browser/places.json')))
  return process.env.CHROME_PATH || places.files.find(existsSync) || places.commands.find(findCommand)
}

function installPrograms() {
  const cutShort = read(fromDebian).split(' ').filter(Boolean)
  const extras = existsSync(extrasSeen) ? [] : missingExtras()
  const missing = new Set([...cutShort, ...(browser() ? [] : ['chromium', 'chromium-sandbox']), ...extras])
  if (missing.size > 0) installFromDebian([...missing], !browser())
  writeFileSync(extrasSeen, '')
}

/** What the client runs without, but not well. */
function missingExtras() {
  const fonts = Object.keys(writing).filter((name) => !hasFont(writing[name]))
  // What is copied in the client can be pasted elsewhere only with a program of the desktop's.
  const [command, name] = process.env.WAYLAND_DISPLAY ? ['wl-copy', 'wl-clipboard'] : ['xclip', 'xclip']
  return process.platform !== 'linux' || findCommand(command) ? fonts : [...fonts, name]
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
  if (existsSync(fromDebian)) run('dpkg', ['--configure', '-a'], { env })
  writeFileSync(fromDebian, packages.join(' '))
  run('apt-get', ['update', '-qq'], { env })
  run('apt-get', ['install', '-y', '-qq', '--no-install-recommends', ...packages], { env })
  rmSync(fromDebian)
}

const quietly = (command, args, options) =>
  spawnSync(command, args, {
    encoding: 'utf8',
    maxBuffer: 1 << 26,
    stdio: ['ignore', 'pipe', 'pipe', folder],
    ...options,
  })

/** What the command said is shown when it fails. */
function run(command, args, options) {
  const { status, stdout, stderr, error } = quietly(command, args, options)
  if (status !== 0)
    fail(`${command} ${args.join(' ')} failed.`, `${stdout ?? ''}${stderr ?? ''}${error?.message ?? ''}`)
}

function fail(what, details) {
  console.error(`${details}\n\n${what}`)
  process.exit(1)
}

const sources = ['assets', 'bridge', 'desktop', 'host', 'pages', 'service', 'scripts/build.mjs']
const settings = ['package-lock.json', 'tsconfig.json', 'vite.config.ts', '.env']
const stamp = join(dist, '.built')

/** Builds when a source is newer than what was built. */
export const buildIfChanged = () => alone(isBuilt, build)

function isBuilt() {
  const built = statSync(stamp, { throwIfNoEntry: false })?.mtimeMs ?? 0
  return !sources.concat(settings).some((name) => changedSince(join(root, name), built))
}

function build() {
  // Files are dated by the system, whose clock may differ from that of this program.
  const begun = join(notes, 'build-begun')
  writeFileSync(begun, '')
  const started = statSync(begun).mtime
  console.log('Building …')
  const stdio = ['ignore', 'inherit', 'inherit', folder]
  const { status } = spawnSync(process.execPath, [join(root, 'scripts/build.mjs')], { stdio })
  if (status !== 0) fail('Building failed.', '')
  writeFileSync(stamp, '')
  // What changed meanwhile is built the next time.
  utimesSync(stamp, started, started)
}

/** A folder's own time changes with what is added to it or taken from it. */
function changedSince(path, time) {
  const info = statSync(path, { throwIfNoEntry: false })
  if (!info) return false
  if (info.mtimeMs > time) return true
  return info.isDirectory() && readdirSync(path).some((name) => changedSince(join(path, name), time))
}
