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

declare module 'solarlunar' {
  const lunar: {
    /** The lunar day of a solar one; -1 for dates that it doesn't know. */
    solar2lunar(year: number, month: number, day: number): { monthCn: string; dayCn: string } | -1
    /** The solar day of a lunar one. */
    lunar2solar(
      year: number,
      month: number,
      day: number,
    ): { cYear: number; cMonth: number; cDay: number } | -1
    /** On which day of its month one of the 24 terms of a year falls. */
    getTerm(year: number, term: number): number
  }
  export default lunar
}
