import folders from 'virtual:images'
import { envConfig } from './endpoints.ts'
import { themeImageFolder } from './settings.ts'

const known = new Set(
  Object.entries(folders).flatMap(([folder, names]) => names.map((name) => `${folder}/${name}`)),
)

/**
 * The address of an image: one that ships with the pages, in the colours of the current theme, or with
 * `absolute` a file of the service ("B" is the web console, "C" the staff site, else below the API).
 */
export function resolveAsset(name: string | null | undefined, folder = '', absolute = false): string {
  if (!name) return ''
  if (absolute) return /^https?:\/\//i.test(name) ? name : serverBase(folder) + name
  if (!known.has(`${folder}/${name}`)) return ''
  const stem = name.replace(/\.\w+$/, '')
  return new URL(`images/${themeImageFolder()}/${folder}/${stem}.svg`, document.baseURI).href
}

const serverBase = (folder: string) =>
  folder === 'B'
    ? envConfig.getBaseBUrl()
    : folder === 'C'
      ? envConfig.getSiteUrl()
      : envConfig.getBaseApiUrl() + folder
