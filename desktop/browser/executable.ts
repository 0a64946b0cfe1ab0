import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'

/** The program itself comes before the shell script that some systems put around it: it starts sooner. */
const places = [
  '/usr/lib/chromium/chromium',
  '/opt/google/chrome/chrome',
  '/opt/microsoft/msedge/msedge',
  '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
  '/Applications/Chromium.app/Contents/MacOS/Chromium',
]
const commands = ['chromium', 'chromium-browser', 'google-chrome', 'microsoft-edge']

/** The installed browser, or the one that CHROME_PATH names. */
export function findBrowser(): string | undefined {
  const onPath = (process.env.PATH ?? '').split(delimiter)
  return (
    process.env.CHROME_PATH ||
    places.find(existsSync) ||
    commands.flatMap((command) => onPath.map((folder) => join(folder, command))).find(existsSync)
  )
}
