import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { Endpoints } from '../../bridge/index.ts'
import type { BrowserWindowOptions } from '../../desktop/index.ts'
import { program, userDataFolder } from '../../desktop/program.ts'
import { developing } from '../environment.ts'
import { clientFolder, pageEntry } from '../places.ts'
import { getRendererEntryPath } from '../update/release.ts'

interface WindowConfig {
  width: number
  height: number
  route: string
  options: BrowserWindowOptions
}

/** The window kinds. A resize that a page asks for also changes the size here, for windows opened later. */
export const windowConfigs: Record<'main' | 'login' | 'childWindow', WindowConfig> = {
  main: {
    width: 1050,
    height: 800,
    route: '/',
    options: { frame: false, titleBarStyle: 'hidden', minWidth: 760, minHeight: 600, resizable: true },
  },
  login: {
    width: 1050,
    height: 728,
    route: '/login',
    options: { frame: false, titleBarStyle: 'hidden', minWidth: 1050, minHeight: 728, resizable: false },
  },
  childWindow: {
    width: 500,
    height: 400,
    route: '/child-window',
    options: { frame: false, modal: true, resizable: true },
  },
}

/** Pages reach the host through the bridge only, and keep their timers running while hidden. */
export const webPreferences: BrowserWindowOptions['webPreferences'] = {
  preload: join(clientFolder, 'host/preload.js'),
  contextIsolation: true,
  nodeIntegration: false,
  webSecurity: true,
  allowRunningInsecureContent: false,
  backgroundThrottling: false,
}

/**
 * The address of a page: a route of the one page application, from its files or the development server. Where
 * the service is stands in front of the route, so that a page knows it from its first line on.
 */
export function pageAddress(route: string, entry = pageEntry) {
  const {
    VELQA_API_URL,
    VELQA_SOCKET_URL,
    VELQA_SITE_URL,
    VELQA_CONSOLE_URL,
    VELQA_FILE_URL,
    VELQA_MAP_KEY,
  } = process.env
  const endpoints: Partial<Endpoints> = {
    api: VELQA_API_URL,
    socket: VELQA_SOCKET_URL,
    site: VELQA_SITE_URL,
    console: VELQA_CONSOLE_URL,
    file: VELQA_FILE_URL,
    mapKey: VELQA_MAP_KEY,
  }
  const url = developing ? new URL('http://localhost:3000/') : pathToFileURL(entry)
  for (const [name, address] of Object.entries(endpoints)) if (address) url.searchParams.set(name, address)
  return `${url.href}#${route}`
}

/** The main and the sign-in window show newer pages once there are some; all others stay with the shipped ones. */
export const primaryAddress = (route: string) =>
  pageAddress(route, getRendererEntryPath(userDataFolder(), program.version) ?? pageEntry)
