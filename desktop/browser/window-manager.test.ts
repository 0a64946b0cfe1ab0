/*
 * Runs the window manager code against a pretend X server: a map from window number to properties,
 * in which a test can read back what was written. Both that server and DISPLAY have to be in place
 * before the module is loaded, hence the import further down. The test takes a window, forgets it,
 * and takes the same number again for another browser.
 */
import { expect, it, vi } from 'vitest'

/** A screen on which browsers open windows: their properties, by name. */
const windows = vi.hoisted(() => {
  process.env.DISPLAY = ':none'
  return new Map<number, Map<string, number[]>>()
})
const ROOT = 1
const FRAME = '_MOTIF_WM_HINTS'

vi.mock('x11', () => {
  const names: string[] = []
  const client = {
    // An atom is the index at which its name was pushed. The same name may get several atoms, but
    // each leads back to it.
    InternAtom: (_only: boolean, name: string, done: (error: null, atom: number) => void) =>
      done(null, names.push(name) - 1),
    GetProperty(_remove: 0, window: number, name: number, ...rest: unknown[]) {
      const values = windows.get(window)?.get(names[name]!) ?? []
      const done = rest.at(-1) as (error: null, found: { data: Buffer }) => void
      done(null, { data: Buffer.from(Uint32Array.from(values).buffer) })
    },
    ChangeProperty: (_mode: 0, window: number, name: number, _type: number, _bits: 32, data: Buffer) =>
      windows.get(window)?.set(
        names[name]!,
        Array.from({ length: data.length / 4 }, (_, at) => data.readUInt32LE(at * 4)),
      ),
    ChangeWindowAttributes() {},
    // With an error here the code goes on without shapes, and its optional calls on them are
    // skipped.
    require: (_name: string, done: (error: Error) => void) => done(new Error('has none')),
    on() {},
  }
  const display = { client, screen: [{ root: ROOT, pixel_width: 1, pixel_height: 1 }] }
  return {
    default: {
      // The client is returned before `ready` runs, since the caller first attaches its error
      // listener to it.
      createClient: (ready: (e: null, d: object) => void) => (setImmediate(ready, null, display), client),
    },
  }
})

const { forgetWindows, nextWindow } = await import('./window-manager.ts')

function show(window: number, browser: number) {
  windows.set(
    ROOT,
    new Map([
      ['_NET_SUPPORTING_WM_CHECK', [ROOT]],
      ['_NET_CLIENT_LIST', [window]],
    ]),
  )
  windows.set(window, new Map([['_NET_WM_PID', [browser]]]))
}

it('finds the windows of a browser that came after another one, though they have the same numbers', async () => {
  show(0x600002, 10)
  expect((await nextWindow(10, true))?.id).toBe(0x600002)
  forgetWindows()
  show(0x600002, 20)
  const again = await nextWindow(20, true)
  await again?.setFrame(false)
  // Taking away the frame writes [2, 0, 0, 0, 0]; the third value is the flag.
  expect(windows.get(0x600002)?.get(FRAME)?.[2]).toBe(0)
})
