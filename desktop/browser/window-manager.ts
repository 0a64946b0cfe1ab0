import { promisify } from 'node:util'
import type { Display } from 'x11'

/**
 * What a browser can't say to the system itself: windows without a frame, above others, or off the taskbar. It is
 * said to the window manager of an X server; where there is none, nothing happens.
 */
export interface ManagedWindow {
  readonly id: number
  /** Stays above that window, and comes to the front with it. */
  setOwner(owner: ManagedWindow): void
  setFrame(has: boolean): Promise<void>
  setState(state: WindowState, on: boolean): void
  setOpacity(opacity: number): void
}
export type WindowState = 'MODAL' | 'ABOVE' | 'SKIP_TASKBAR' | 'SKIP_PAGER' | 'DEMANDS_ATTENTION'

const hasServer = process.platform === 'linux' && Boolean(process.env.DISPLAY)
/** A window is managed a moment after the browser has opened it. */
const PATIENCE_MS = 2000
/** Both ends of the root window's own redirection, which is how a window manager listens. */
const TO_MANAGER = 0x180000
const ANY_TYPE = 0
const POINTS = 2
const ALL_PLANES = 0xffffffff
const OPAQUE = 0xffffffff

interface Connection {
  root: number
  read(window: number, name: string): Promise<number[]>
  write(window: number, name: string, type: string, values: number[]): Promise<void>
  tell(window: number, message: string, values: (number | string)[]): Promise<void>
  capture(): Promise<Pixels>
}

/** A picture as the server has it: four bytes for each point, blue first. */
export interface Pixels {
  width: number
  height: number
  data: Buffer
}

let connection: Promise<Connection> | undefined
const taken = new Set<number>()

async function connect(): Promise<Connection> {
  const { default: x11 } = await import('x11')
  const { client, screen } = await new Promise<Display>((resolve, reject) => {
    const starting = x11.createClient((error, display) => (error ? reject(error) : resolve(display)))
    // Most often: the window that was meant is gone.
    starting.on('error', reject)
  })
  const { root, pixel_width: width, pixel_height: height } = screen[0]!
  const atom = (name: string) => promisify(client.InternAtom).call(client, false, name)
  return {
    root,
    async read(window, name) {
      const { data } = await promisify(client.GetProperty).call(
        client,
        ...([0, window, await atom(name), ANY_TYPE, 0, 1000] as const),
      )
      return Array.from({ length: data.length >> 2 }, (_, index) => data.readUInt32LE(index * 4))
    },
    async write(window, name, type, values) {
      const data = Buffer.from(Uint32Array.from(values).buffer)
      client.ChangeProperty(0, window, await atom(name), await atom(type), 32, data)
    },
    async tell(window, message, values) {
      const numbers = await Promise.all(
        values.map((value) => (typeof value === 'string' ? atom(value) : value)),
      )
      client.SendClientMessage(root, window, await atom(message), 32, numbers, TO_MANAGER)
    },
    async capture() {
      const area = [0, 0, width, height] as const
      const { data } = await promisify(client.GetImage).call(client, POINTS, root, ...area, ALL_PLANES)
      return { width, height, data }
    },
  }
}

/** All screens side by side, with whatever program shows there; nothing where the system keeps that to itself. */
export async function captureScreens(): Promise<Pixels | undefined> {
  if (!hasServer) return undefined
  connection ??= connect()
  return (await connection).capture()
}

let last: Promise<ManagedWindow | undefined> = Promise.resolve(undefined)

/** Windows come in the order in which the browser tells of them. */
export function nextWindow(browser: number): Promise<ManagedWindow | undefined> {
  if (!hasServer) return last
  last = last.then(() => find(browser)).catch(() => undefined)
  return last
}

async function find(browser: number): Promise<ManagedWindow | undefined> {
  connection ??= connect()
  const { root, read, write, tell } = await connection
  const end = performance.now() + PATIENCE_MS
  while (performance.now() < end && (await read(root, '_NET_SUPPORTING_WM_CHECK')).length > 0) {
    for (const window of await read(root, '_NET_CLIENT_LIST')) {
      if (taken.has(window) || (await read(window, '_NET_WM_PID'))[0] !== browser) continue
      taken.add(window)
      return {
        id: window,
        setOwner: ({ id }) => void write(window, 'WM_TRANSIENT_FOR', 'WINDOW', [id]),
        setFrame: (has) => write(window, '_MOTIF_WM_HINTS', '_MOTIF_WM_HINTS', [2, 0, Number(has), 0, 0]),
        setState: (state, on) =>
          void tell(window, '_NET_WM_STATE', [Number(on), `_NET_WM_STATE_${state}`, 0, 1, 0]),
        setOpacity: (opacity) =>
          void write(window, '_NET_WM_WINDOW_OPACITY', 'CARDINAL', [Math.round(opacity * OPAQUE)]),
      }
    }
    await new Promise((resolve) => setTimeout(resolve, 20))
  }
  return undefined
}
