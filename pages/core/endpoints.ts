import type { Endpoints } from '@bridge'
import { host } from './host.ts'

const build = import.meta.env
const shipped: Endpoints = {
  console: build.VITE_CONSOLE_URL,
  api: build.VITE_API_URL,
  site: build.VITE_SITE_URL,
  socket: build.VITE_SOCKET_URL,
  file: build.VITE_FILE_URL,
  mapKey: build.VITE_MAP_KEY ?? '',
}

/** Where the service is: as set on this machine, else as the host was configured, else as built. */
export const envConfig = {
  /** The public web console, with a trailing "/". */
  getBaseBUrl: () => endpoint('dev_B_url', 'console'),
  /** The service's API, with a trailing "/". */
  getBaseApiUrl: () => endpoint('dev_api_url', 'api'),
  /** The staff web site, with a trailing "/". */
  getSiteUrl: () => endpoint('dev_site_url', 'site'),
  /** The web page on which people see their own personnel file. */
  getFileUrl: () => endpoint('dev_file_url', 'file'),
  /** The push channel. */
  getWebSocketUrl: () => endpoint('dev_ws_url', 'socket'),
  /** Without one, maps are only drawn. */
  getMapKey: () => endpoint('dev_map_key', 'mapKey'),
  getCurrentEnvironment: () => override('dev_env') || 'production',
}

/** Whether showing a picture tells nobody but the company's service or this machine that somebody looks at it. */
export function isHeldByUs(address: string): boolean {
  if (!address || !URL.canParse(address, document.baseURI)) return false
  const { protocol, host } = new URL(address, document.baseURI)
  if (protocol === 'data:' || protocol === 'blob:') return true
  const { getBaseApiUrl, getSiteUrl, getBaseBUrl } = envConfig
  const places = [document.baseURI, getBaseApiUrl(), getSiteUrl(), getBaseBUrl()]
  return places.some((place) => URL.canParse(place) && new URL(place).host === host)
}

const endpoint = (key: string, name: keyof Endpoints) =>
  override(key) || host()?.endpoints?.[name] || shipped[name]

/** Overrides are plain JSON text; one that was typed in by hand may lack its quotes. */
function override(key: string) {
  try {
    const text = localStorage.getItem(key) ?? ''
    return text.startsWith('"') ? String(JSON.parse(text)) : text === 'null' ? '' : text
  } catch {
    return ''
  }
}
