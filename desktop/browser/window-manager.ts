import { promisify } from 'node:util'
import type { Display, Shape, WindowEvent } from 'x11'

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
  /** From the taskbar to the screen. The browser can do so only with the keyboard. */
  unminimise(): void
  /** It has something to show. Until then there is nothing of it on the screen. */
  reveal(): void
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
/** Of the root window: what opens on it. */
const WHAT_OPENS = 0x80000
/** Of a window: what its program says of it. */
const WHAT_IT_SAYS = 0x400000
/** Says in `_MOTIF_WM_HINTS` whether the system draws a frame. */
const FRAME = 2
/** Says in `WM_HINTS` whether a window takes the keyboard. */
const TAKES_KEYBOARD = 1
/** Whatever becomes of its page, a window doesn't stay out of sight for longer. */
const OUT_OF_SIGHT_MS = 10_000

interface Connection {
  root: number
  read(window: number, name: string): Promise<number[]>
  write(window: number, name: string, type: string, values: number[]): Promise<void>
  tell(window: number, message: string, values: (number | string)[]): Promise<void>
  capture(): Promise<Pixels>
  show(window: number): void
  /** Keeps a window off the screen, though the browser goes on drawing in it. False when it was so already. */
  conceal(window: number): boolean
  reveal(window: number): void
  forget(): void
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
  const shape = await new Promise<Shape | undefined>((resolve) =>
    client.require('shape', (error, found) => resolve(error ? undefined : found)),
  )
  const concealed = new Map<number, NodeJS.Timeout>()
  const hide = (window: number) => shape?.Rectangles(shape.Op.Set, shape.Kind.Bounding, window, 0, 0, [])
  function reveal(window: number) {
    clearTimeout(concealed.get(window))
    if (!concealed.delete(window)) return
    shape?.SelectInput(window, 0)
    shape?.Mask(shape.Op.Set, shape.Kind.Bounding, window, 0, 0, 0)
  }
  client.ChangeWindowAttributes(root, { eventMask: WHAT_OPENS })
  client.on('event', (event: WindowEvent) => {
    if (event.name === 'CreateNotify' && !event.overrideRedirect && openings.size > 0) {
      client.ChangeWindowAttributes(event.wid, { eventMask: WHAT_IT_SAYS })
      void prepare(event.wid).catch(() => {})
    }
    if (event.name === 'PropertyNotify') void prepare(event.wid).catch(() => {})
    // The browser shows all of it again whenever its size changes.
    if (event.name === 'ShapeNotify' && !event.shaped && concealed.has(event.window)) hide(event.window)
  })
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
    show: (window) => client.MapWindow(window),
    conceal(window) {
      if (concealed.has(window)) return false
      concealed.set(window, setTimeout(reveal, OUT_OF_SIGHT_MS, window).unref())
      shape?.SelectInput(window, 1)
      hide(window)
      return true
    },
    reveal,
    forget() {
      concealed.forEach(clearTimeout)
      concealed.clear()
    },
  }
}

interface Opening {
  browser: number
  takesKeyboard: boolean
}
const openings = new Set<Opening>()

/**
 * The browser is about to open a window; what comes back is to be called once it is there. Its program draws nothing of
 * the window before there is something to see, and one that opens by itself leaves the keyboard where it is. The system
 * has to know both before the window is on the screen.
 */
export function expectWindow(browser: number, takesKeyboard: boolean): () => void {
  if (!hasServer) return () => {}
  connection ??= connect()
  connection.catch(() => {})
  const opening = { browser, takesKeyboard }
  openings.add(opening)
  return () => void openings.delete(opening)
}

/** Whose a window is, and whether it has a frame, its program says bit by bit after it has made it. */
async function prepare(window: number) {
  const expected = [...openings]
  if (expected.length === 0 || taken.has(window)) return
  const { read, conceal } = await connection!
  const [owner] = await read(window, '_NET_WM_PID')
  if (!expected.some(({ browser }) => browser === owner)) return
  if (conceal(window) && expected.every(({ takesKeyboard }) => !takesKeyboard))
    await setKeyboard(window, false)
  const [, , hasFrame = 1] = await read(window, '_MOTIF_WM_HINTS')
  if (hasFrame) await setFrame(window, false)
}
async function setFrame(window: number, has: boolean) {
  const { write } = await connection!
  await write(window, '_MOTIF_WM_HINTS', '_MOTIF_WM_HINTS', [FRAME, 0, Number(has), 0, 0])
}
async function setKeyboard(window: number, takes: boolean) {
  const { write } = await connection!
  await write(window, 'WM_HINTS', 'WM_HINTS', [TAKES_KEYBOARD, Number(takes), 0, 0, 0, 0, 0, 0, 0])
}

/** All screens side by side, with whatever program shows there; nothing where the system keeps that to itself. */
export async function captureScreens(): Promise<Pixels | undefined> {
  if (!hasServer) return undefined
  connection ??= connect()
  return (await connection).capture()
}

const NONE: Promise<ManagedWindow | undefined> = Promise.resolve(undefined)
let last = NONE

/** The browser has died. The next one gives its windows the same numbers. */
export function forgetWindows() {
  taken.clear()
  openings.clear()
  last = NONE
  connection?.then(
    ({ forget }) => forget(),
    () => {},
  )
}

/** Windows come in the order in which the browser tells of them. */
export function nextWindow(browser: number, takesKeyboard: boolean): Promise<ManagedWindow | undefined> {
  if (!hasServer) return last
  last = last.then(() => find(browser, takesKeyboard)).catch(() => undefined)
  return last
}

async function find(browser: number, takesKeyboard: boolean): Promise<ManagedWindow | undefined> {
  connection ??= connect()
  const { root, read, write, tell, show, reveal } = await connection
  const end = performance.now() + PATIENCE_MS
  while (performance.now() < end && (await read(root, '_NET_SUPPORTING_WM_CHECK')).length > 0) {
    for (const window of await read(root, '_NET_CLIENT_LIST')) {
      if (taken.has(window) || (await read(window, '_NET_WM_PID'))[0] !== browser) continue
      taken.add(window)
      // Another one may have opened at the same time.
      await setKeyboard(window, takesKeyboard)
      return {
        id: window,
        setOwner: ({ id }) => void write(window, 'WM_TRANSIENT_FOR', 'WINDOW', [id]),
        setFrame: (has) => setFrame(window, has),
        setState: (state, on) =>
          void tell(window, '_NET_WM_STATE', [Number(on), `_NET_WM_STATE_${state}`, 0, 1, 0]),
        setOpacity: (opacity) =>
          void write(window, '_NET_WM_WINDOW_OPACITY', 'CARDINAL', [Math.round(opacity * OPAQUE)]),
        unminimise: () => show(window),
        reveal: () => reveal(window),
      }
    }
    await new Promise((resolve) => setTimeout(resolve, 20))
  }
  return undefined
}
