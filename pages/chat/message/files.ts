import { plainName } from '@bridge'
import { baseName } from '@/kit/files/file-kinds.ts'
import type { ChatMessage, FileInfo } from '../types.ts'

/** The part after the last dot of a name, path or address, in lower case. */
export function fileExtension(text: string | null | undefined): string {
  const name = baseName(text ?? '')
  const dot = name.lastIndexOf('.')
  return dot > 0 ? name.slice(dot + 1).toLowerCase() : ''
}

/** The window can't draw tif pictures: they travel and show as files. */
export const isShowableImageExt = (ext: string) => !/^tiff?$/i.test(ext)
export const isShowableImageFile = (file: Pick<File, 'type' | 'name'>) =>
  file.type.includes('image') && isShowableImageExt(fileExtension(file.name))
export const isShowableImageInfo = (info: unknown) => {
  const { ext, name, path } = normalizeFileInfo(info)
  return isShowableImageExt(ext || fileExtension(name) || fileExtension(path))
}

/** An attachment as the service writes it: under two sets of names, as a record or as its JSON text. */
export function normalizeFileInfo(info: unknown): FileInfo {
  if (!info) return {}
  if (typeof info === 'string') {
    try {
      return normalizeFileInfo(JSON.parse(info))
    } catch {
      return { path: info }
    }
  }
  const given = info as Record<string, string | number | undefined>
  const path = text(given.path || given.file_path)
  const name = plainName(text(given.name || given.file_name)) || path.split('?')[0]!.split(/[/\\]/).pop()!
  const size = given.size ?? given.file_size
  return {
    name,
    path,
    ext: text(given.ext || given.file_ext) || fileExtension(name) || fileExtension(path),
    ...(size != null && size !== '' ? { size: Number(size) } : {}),
  }
}
const text = (value: unknown) => (value == null ? '' : String(value))

/** Turns a picture that the window can't draw into a file, in the message and in its quote. */
export function normalizeMessageImages(message: ChatMessage): ChatMessage {
  let result = message
  if (message.type === 2 && !message.is_emoji && !isShowableImageInfo(message.file_info))
    result = {
      ...result,
      type: 3,
      file_info: { ...message.file_info, ...normalizeFileInfo(message.file_info) },
    }
  const quote = message.quote_info
  if (quote?.type === 2 && !isShowableImageInfo(quote)) {
    const file = normalizeFileInfo(quote)
    result = {
      ...result,
      quote_info: {
        ...quote,
        type: 3,
        file_name: file.name || quote.file_name,
        path: file.path,
        file_ext: file.ext,
        file_size: file.size,
      },
    }
  }
  return result
}
