import { browser, type FirstWindow } from './browser/browser.ts'

/**
 * Starts the browser with the first window already on its way. A program calls this before it loads the rest of
 * itself; the first `BrowserWindow` then takes the window over. `switches` go to the browser.
 */
export function launch(first: FirstWindow, switches: string[] = []): void {
  browser.start(first, switches)
}
