import type { Rectangle } from '../screen.ts'
import type { Page } from './page.ts'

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

/** The browser's window around a page: its place, size and state. */
export class Frame {
  #windowId: Promise<number>
  /** What the system draws around the page, and counts into the window's size. */
  border = { width: 0, height: 0 }

  constructor(readonly page: Page) {
    this.#windowId = page.send('Browser.getWindowForTarget').then(({ windowId }) => windowId)
    this.#windowId.catch(() => {})
  }

  /** Size and place of the page itself. */
  async place({ x, y, width, height }: Partial<Rectangle>) {
    await this.#set({
      left: x,
      top: y,
      width: width && width + this.border.width,
      height: height && height + this.border.height,
    })
  }

  async set(state: FrameState) {
    await this.#set({ windowState: state })
  }

  /** A window can't be taken off the screen altogether: hidden, it lies in the taskbar. */
  async hide() {
    await this.set('minimized')
  }
  async show(state: FrameState) {
    await this.set(state)
  }

  style(_options: FrameStyle) {}
  flash(_flag: boolean) {}

  async read(): Promise<{ state: FrameState; bounds: Rectangle }> {
    const { bounds } = await this.page.send('Browser.getWindowBounds', { windowId: await this.#windowId })
    const { left = 0, top = 0, width = 0, height = 0, windowState = 'normal' } = bounds
    return {
      state: windowState === 'fullscreen' ? 'maximized' : windowState,
      bounds: {
        x: left,
        y: top,
        width: width - this.border.width,
        height: height - this.border.height,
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
      // A window that was closed meanwhile needs no place any more.
      if (!this.page.closed) throw error
    }
  }
}
