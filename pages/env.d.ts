/**
 * Types the variables read from `import.meta.env`: all are texts, and only the map key may be
 * absent.
 */
interface ImportMetaEnv {
  readonly VITE_CONSOLE_URL: string
  readonly VITE_API_URL: string
  readonly VITE_SITE_URL: string
  readonly VITE_FILE_URL: string
  readonly VITE_SOCKET_URL: string
  readonly VITE_MAP_KEY?: string
  readonly VITE_STORAGE_PASSPHRASE: string
  readonly VITE_STORAGE_SALT: string
  readonly VITE_STORAGE_DEVICE_FALLBACK: string
  readonly VITE_STORAGE_LEGACY_PASSPHRASE: string
}
