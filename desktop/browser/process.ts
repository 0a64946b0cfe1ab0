import { spawn } from 'node:child_process'
import {
  existsSync,
  mkdirSync,
  openSync,
  readFileSync,
  readlinkSync,
  renameSync,
  rmSync,
  statfsSync,
  writeFileSync,
} from 'node:fs'
import { dirname, join } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { argument } from '../program.ts'
import { findBrowser } from './executable.ts'

/** Below this, pages with many pictures crash for lack of shared memory. */
const SHARED_MEMORY = 1 << 30
const ORPHAN_MS = 1500

export const headless = process.platform === 'linux' && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY

const root = process.getuid?.() === 0

/** A browser for windows only: no tabs, no first-run pages, no background traffic, full pace when hidden. */
const switches = [
  '--remote-debugging-pipe',
  '--no-first-run',
  '--no-default-browser-check',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-default-apps',
  '--disable-extensions',
  '--disable-sync',
  '--disable-background-timer-throttling',
  '--disable-renderer-backgrounding',
  '--disable-backgrounding-occluded-windows',
  '--disable-features=Translate,MediaRouter,OptimizationHints,GlobalMediaControls',
  '--autoplay-policy=no-user-gesture-required',
  '--allow-file-access-from-files',
  '--hide-crash-restore-bubble',
  '--password-store=basic',
  // Only there can windows be put where they belong. Elsewhere this says nothing.
  ...(process.env.DISPLAY ? ['--ozone-platform=x11'] : []),
  ...(headless ? ['--headless=new', '--screen-info={1920x1080}', '--hide-scrollbars=false'] : []),
  // The system lets root start a browser only this way; the second switch keeps it from warning in every window.
  ...(root ? ['--no-sandbox', '--test-type'] : []),
]

export interface BrowserProcess {
  readonly pid: number
  /** One before it couldn't write down what pages had stored last, and they don't have it back yet. */
  readonly followsKilled: boolean
  /** Now they have. */
  restored(): void
  readonly output: Writable
  readonly input: Readable
  /** What it said about itself, which it does when it can't start. */
  said(): string
  /** Its pipes close earlier, while it still writes down what pages stored. */
  readonly ended: Promise<unknown>
  /** Ends it without delay. */
  kill(): void
}

export function startBrowser(profile: string, more: string[]): BrowserProcess {
  const executable = findBrowser()
  if (!executable) throw new Error('No browser found: install Chromium, Chrome or Edge, or set CHROME_PATH')
  mkdirSync(profile, { recursive: true })
  const followsKilled = endOrphan(profile)
  writePreferences(profile)
  const port = argument('remote-debugging-port')
  const log = join(profile, 'browser.log')
  const child = spawn(
    executable,
    [
      ...switches,
      `--user-data-dir=${profile}`,
      // Elsewhere it would be out of sight for those who ask for its size.
      `--disk-cache-dir=${profile}`,
      ...(port ? [`--remote-debugging-port=${port}`] : []),
      ...(shortOfSharedMemory() ? ['--disable-dev-shm-usage'] : []),
      ...more,
    ],
    // In a group of its own, so that Ctrl+C reaches only us and the windows are closed in good order.
    { detached: true, stdio: ['ignore', 'ignore', openSync(log, 'w'), 'pipe', 'pipe'] },
  )
  child.on('error', (error) => console.error(`The browser does not start: ${error.message}`))
  child.unref()
  return {
    followsKilled,
    restored: () => rmSync(join(profile, KILLED), { force: true }),
    pid: child.pid ?? 0,
    output: child.stdio[3] as Writable,
    input: child.stdio[4] as Readable,
    said: () => readFileSync(log, 'utf8').trim(),
    ended: new Promise((resolve) => child.once('exit', resolve)),
    kill: () => void child.kill('SIGKILL'),
  }
}

/** Before the first start; afterwards they are the person's own. */
function writePreferences(profile: string) {
  const file = join(profile, 'Default/Preferences')
  if (existsSync(file)) return forgetZoom(file)
  const preferences = {
    // Frames that the browser draws by itself could not be taken away.
    browser: { custom_chrome_frame: false },
    // Nobody wants the address of a page of ours on his paper.
    printing: {
      print_preview_sticky_settings: {
        appState: JSON.stringify({ version: 2, isHeaderFooterEnabled: false }),
      },
    },
  }
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, JSON.stringify(preferences))
}

interface Preferences {
  partition?: { per_host_zoom_levels?: object }
}
/** Windows once took the keys by which the browser zooms. Without them nobody would get out of it again. */
function forgetZoom(file: string) {
  try {
    const preferences = JSON.parse(readFileSync(file, 'utf8')) as Preferences
    if (!preferences.partition?.per_host_zoom_levels) return
    delete preferences.partition.per_host_zoom_levels
    writeFileSync(file, JSON.stringify(preferences))
  } catch (error) {
    // The browser begins anew where it can't read them either.
    console.warn('The preferences of the browser are unreadable:', error)
  }
}

function shortOfSharedMemory(): boolean {
  try {
    const { bavail, bsize } = statfsSync('/dev/shm')
    return bavail * bsize < SHARED_MEMORY
  } catch {
    return false
  }
}

/** The lock of a browser that was killed. */
const KILLED = 'killed'

/**
 * After a hard end of our program its browser needs a moment to notice. A new one must not start before: it
 * would hand its window over to the old one. What it left behind would keep a new one from starting, and says that it was
 * killed. This is kept, for the new one may also end before pages have back what they had stored.
 */
function endOrphan(profile: string): boolean {
  const lock = join(profile, 'SingletonLock')
  const pid = Number(readLink(lock)?.split('-').at(-1))
  const until = performance.now() + ORPHAN_MS
  while (pid && usesProfile(pid, profile)) {
    if (performance.now() > until) process.kill(pid, 'SIGKILL')
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 10)
  }
  if (readLink(lock)) renameSync(lock, join(profile, KILLED))
  for (const name of ['SingletonCookie', 'SingletonSocket']) rmSync(join(profile, name), { force: true })
  return readLink(join(profile, KILLED)) !== undefined
}

function readLink(path: string): string | undefined {
  try {
    return readlinkSync(path)
  } catch {
    return undefined
  }
}

function usesProfile(pid: number, profile: string): boolean {
  try {
    return readFileSync(`/proc/${pid}/cmdline`, 'utf8').includes(profile)
  } catch {
    return false
  }
}
