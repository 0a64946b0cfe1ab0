import { plainName } from '@bridge'
import { resolveAsset } from '@/core/assets.ts'
import { toast } from '@/core/message.ts'
import { extensionOf, fileKindOf, openFileWithCache } from './files.ts'
import { showMedia } from './media.ts'

/** A file as the service keeps it; its modules name the same things differently. */
export interface StoredFile {
  file_name?: string
  name?: string
  full_file_path?: string
  file_path?: string
  path?: string
  url?: string
  size?: number | string
  [more: string]: unknown
}

export const nameOf = (file: StoredFile) => plainName(file.file_name || file.name || '') || '未命名文件'

/** Its full address; empty when it has none. */
export const addressOf = (file: StoredFile) =>
  file.full_file_path ||
  file.url ||
  file.path ||
  (file.file_path ? resolveAsset(file.file_path, 'storage/', true) : '')

const icons: Record<string, string> = {
  jpg: 'jpg',
  jpeg: 'jpg',
  png: 'jpg',
  gif: 'jpg',
  webp: 'jpg',
  bmp: 'jpg',
  doc: 'word',
  docx: 'word',
  xls: 'excel',
  xlsx: 'excel',
  csv: 'excel',
  pdf: 'PDF',
  ppt: 'PPT',
  pptx: 'PPT',
  txt: 'txt',
  zip: 'zip',
  rar: 'zip',
}
export const fileIcon = (name: string) => resolveAsset(`${icons[extensionOf(name)] ?? 'no'}.png`, 'fileType')

/** Its name with an ending, which it takes from the address if it has none of its own. */
export function fullNameOf(file: StoredFile) {
  const name = nameOf(file)
  const ending = extensionOf(name) ? '' : extensionOf(addressOf(file))
  return ending ? `${name}.${ending}` : name
}
export const isPicture = (file: StoredFile) => fileKindOf(fullNameOf(file)) === 'image'

/** Shows a picture among those of its list; anything else opens in the system. */
export async function openStoredFile(file: StoredFile, among: readonly StoredFile[] = [file]) {
  if (!addressOf(file)) return
  if (!isPicture(file)) {
    toast.success('正在打开文件...')
    return void (await openFileWithCache(addressOf(file), fullNameOf(file)))
  }
  const pictures = among.filter((other) => isPicture(other) && addressOf(other))
  await showMedia(
    pictures.map((picture) => ({ url: addressOf(picture), name: nameOf(picture) })),
    Math.max(0, pictures.indexOf(file)),
  )
}

const units = ['B', 'KB', 'MB', 'GB']
/** 1536 is 1.5 KB; nothing for an unknown size. */
export function sizeText(bytes: number | string | null | undefined) {
  const size = Number(bytes || (bytes === 0 ? 0 : NaN))
  if (!(size >= 0)) return ''
  const step = Math.min(Math.floor(Math.log2(size || 1) / 10), units.length - 1)
  return `${Number((size / 1024 ** step).toFixed(2))} ${units[step]}`
}
