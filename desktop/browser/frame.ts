import type { Border } from '../page/messages.ts'
import type { Rectangle } from '../screen.ts'
import type { Page } from './page.ts'
import type { ManagedWindow } from './window-manager.ts'

export type FrameState = 'normal' | 'minimized' | 'maximized'

export interface FrameStyle {
  frame?: boolean
  resizable?: boolean
  minWidth?: number
  minHeight?: number
  alwaysOnTop?: boolean
  skipTaskbar?: boolean
  opacity?: number
}

/** After this, a page that has loaded has nothing to show. */
export const BLANK_MS = 2000

const NONE: Border = { width: 0, height: 0 }

/** The browser's window around a page: its place, size and state. */
export class WindowFrame {
  #windowId: Promise<number>
  #style: FrameStyle = {}
  /** What the system draws around the page, and counts into the window's size. */
  #border: Border = NONE

  constructor(readonly page: Page) {
    this.#windowId = page.send('Browser.getWindowForTarget').then(({ windowId }) => windowId)
    this.#windowId.catch(() => {})
    const reveal = () => this.#manage((window) => window.reveal())
    page.once('drawn', reveal)
    page.once('failed', reveal)
    page.once('loaded', () => setTimeout(reveal, BLANK_MS).unref())
  }

  /** Whether the frame could be taken away, as the program wants it. */
  async isBare(): Promise<boolean> {
    return this.#style.frame === false && (await this.page.managed) !== undefined
  }
  /** The page measures early, when its window may not have its size yet. */
  async measured(border: Border) {
    this.#border = (await this.isBare()) ? NONE : border
  }

  /** Size and place of the page itself. */
  async place({ x, y, width, height }: Partial<Rectangle>) {
    await this.#set({
      left: x,
      top: y,
      width: width && width + this.#border.width,
      height: height && height + this.#border.height,
    })
  }

  async set(state: FrameState) {
    await this.#set({ windowState: state })
  }

  /** A browser can't take a window off the screen altogether: hidden, it is minimised, and off the taskbar. */
  async hide() {
    this.#manage((window) => window.setState('SKIP_TASKBAR', true))
    await this.set('minimized')
  }
  /** Brings the window back, to a new place if it has got one. The window manager takes its time for both. */
  async show(state: FrameState, place?: Rectangle) {
    this.#manage((window) => window.setState('SKIP_TASKBAR', this.#style.skipTaskbar ?? false))
    await this.set(state)
    if (!this.page.takesKeyboard) this.#manage((window) => window.unminimise())
    for (let tries = 0; tries < 20; tries++) {
      const now = await this.read()
      if (!now) return
      if (now.state !== 'minimized') {
        if (!place || sameArea(now.bounds, place)) return
        await this.place(place)
      }
      await new Promise((resolve) => setTimeout(resolve, 25))
    }
  }

  /** Done once the system knows whether to draw a frame. */
  async style(style: FrameStyle) {
    this.#style = style
    const { frame = true, alwaysOnTop = false, skipTaskbar = false, opacity = 1 } = style
    const window = await this.page.managed
    if (!window) return
    window.setState('ABOVE', alwaysOnTop)
    if (skipTaskbar) window.setState('SKIP_TASKBAR', true)
    window.setOpacity(opacity)
    await window.setFrame(frame)
  }
  /** Keeps the window above another one, which gives it the keyboard too when it is modal. */
  standAbove(owner: WindowFrame, modal: boolean) {
    this.#manage(async (window) => {
      const below = await owner.page.managed
      if (below) window.setOwner(below)
      window.setState('MODAL', modal)
    })
  }
  flash(flag: boolean) {
    this.#manage((window) => window.setState('DEMANDS_ATTENTION', flag))
  }
  #manage(act: (window: ManagedWindow) => unknown) {
    void this.page.managed.then((window) => window && act(window))
  }

  /** Nothing when the window is gone. */
  async read(): Promise<{ state: FrameState; bounds: Rectangle } | undefined> {
    const found = await this.#windowId
      .then((windowId) => this.page.send('Browser.getWindowBounds', { windowId }))
      .catch(() => undefined)
    if (!found) return undefined
    const { bounds } = found
    const { left = 0, top = 0, width = 0, height = 0, windowState = 'normal' } = bounds
    return {
      state: windowState === 'fullscreen' ? 'maximized' : windowState,
      bounds: {
        x: left,
        y: top,
        width: width - this.#border.width,
        height: height - this.#border.height,
      },
    }
  }

  async #set(bounds: {
    left?: number
    top?: number
    width?: number
    height?: number
    windowState?: FrameState
  }) {
    try {
      const windowId = await this.#windowId
      await this.page.send('Browser.setWindowBounds', { windowId, bounds })
    } catch (error) {
      // A window that was closed meanwhile needs no place any more; any other goes on where it is.
      if (!this.page.closed) console.warn('A window does not take its place:', error)
    }
  }
}

const sameArea = (a: Rectangle, b: Rectangle) =>
  a.x === b.x && a.y === b.y && a.width === b.width && a.height === b.height
