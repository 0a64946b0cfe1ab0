import { app } from '../../desktop/index.ts'

/** A page that crashes again sooner than this waits before it loads once more. */
const PAUSE_MS = 10_000

/** A page that has crashed loads anew by itself; what was half written there is kept by the page. */
export function reviveCrashedPages() {
  app.on('browser-window-created', (_event, { webContents }) => {
    let last = -Infinity
    webContents.on('render-process-gone', () => {
      const isFirst = performance.now() - last > PAUSE_MS
      last = performance.now()
      setTimeout(() => !webContents.isDestroyed() && webContents.reload(), isFirst ? 0 : PAUSE_MS)
    })
  })
}
