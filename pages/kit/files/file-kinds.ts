/** What files are, by their names, and how large they may be. */

const MB = 1024 * 1024

export const MESSAGE_LIMITS = { MAX_MESSAGE_LENGTH: 5000, MAX_FILE_NAME_LENGTH: 255 } as const
export const FILE_LIMITS = {
  MAX_FILE_SIZE: 200 * MB,
  MAX_IMAGE_SIZE: 80 * MB,
  MAX_VIDEO_SIZE: 200 * MB,
  MAX_FILE_NAME_LENGTH: 255,
  MAX_FILES_PER_UPLOAD: 10,
} as const

export const ALLOWED_MIME_TYPES = {
  IMAGE: ['image/jpeg', 'image/png', 'image/gif', 'image/webp'],
  VIDEO: ['video/mp4', 'video/avi', 'video/mov', 'video/wmv'],
  AUDIO: ['audio/mpeg', 'audio/wav', 'audio/ogg'],
  DOCUMENT: [
    'application/pdf',
    'application/msword',
    'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
    'application/vnd.ms-excel',
    'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
    'application/vnd.ms-powerpoint',
    'application/vnd.openxmlformats-officedocument.presentationml.presentation',
    'text/plain',
    'text/csv',
    'application/json',
    'application/zip',
    'application/x-rar-compressed',
    'application/x-7z-compressed',
  ],
} as const

export interface Check {
  isValid: boolean
  /** What is wrong, for the person. */
  message: string
}
const fine: Check = { isValid: true, message: '' }
const wrong = (message: string): Check => ({ isValid: false, message })

export const validateMessageLength = (text: string) =>
  text.length > MESSAGE_LIMITS.MAX_MESSAGE_LENGTH
    ? wrong(`消息长度不能超过${MESSAGE_LIMITS.MAX_MESSAGE_LENGTH}个字符`)
    : fine

export function validateUploadFile({ size, name, type }: Pick<File, 'size' | 'name' | 'type'>) {
  const is = (types: readonly string[]) => types.includes(type)
  if (size > FILE_LIMITS.MAX_FILE_SIZE) return wrong(`文件大小不能超过${FILE_LIMITS.MAX_FILE_SIZE / MB}MB`)
  if (name.length > FILE_LIMITS.MAX_FILE_NAME_LENGTH)
    return wrong(`文件名长度不能超过${FILE_LIMITS.MAX_FILE_NAME_LENGTH}个字符`)
  if (is(ALLOWED_MIME_TYPES.IMAGE) && size > FILE_LIMITS.MAX_IMAGE_SIZE)
    return wrong(`图片大小不能超过${FILE_LIMITS.MAX_IMAGE_SIZE / MB}MB`)
  if (is(ALLOWED_MIME_TYPES.VIDEO) && size > FILE_LIMITS.MAX_VIDEO_SIZE)
    return wrong(`视频大小不能超过${FILE_LIMITS.MAX_VIDEO_SIZE / MB}MB`)
  return fine
}

/** The last segment of a path or address, without query and fragment. A mere name may have such signs: 3#厂房.pdf. */
export const baseName = (address: string) =>
  /^[^/\\]*\.\w+$/.test(address) ? address : address.split(/[?#]/)[0]!.split(/[/\\]/).pop()!

/** In lower case, without the dot; empty when there is none. */
export const extensionOf = (address: string) => /\.([^.]+)$/.exec(baseName(address))?.[1]?.toLowerCase() ?? ''

/** Whether a file is of one of the types that a browser's chooser was given: `image/*, .pdf`. */
export const isOfType = ({ name, type }: Pick<File, 'name' | 'type'>, accept: string) =>
  accept
    .toLowerCase()
    .split(',')
    .map((one) => one.trim())
    .some((one) =>
      one.startsWith('.') ? extensionOf(name) === one.slice(1) : type.startsWith(one.replace('*', '')),
    )

const icons = [
  ['jpg', 'jpeg', 'png', 'gif', 'bmp'],
  ['zip', 'rar', '7z', 'tar', 'gz', 'bz2'],
  ['xls', 'xlsx', 'csv'],
  ['ppt', 'pptx'],
  ['pdf'],
  ['txt'],
  ['doc', 'docx'],
]
/** The number of the icon for an extension, if there is one. */
export function fileIconIndex(extension: string): number | undefined {
  const index = icons.findIndex((extensions) => extensions.includes(extension))
  return index < 0 ? undefined : index
}

const kinds = {
  image: ['jpg', 'jpeg', 'png', 'gif', 'webp', 'bmp'],
  pdf: ['pdf'],
  excel: ['xlsx', 'xls'],
  word: ['docx', 'doc'],
} as const
export type FileKind = keyof typeof kinds | 'unknown'
export const fileKindOf = (address: string): FileKind =>
  (Object.keys(kinds) as (keyof typeof kinds)[]).find((kind) =>
    (kinds[kind] as readonly string[]).includes(extensionOf(address)),
  ) ?? 'unknown'

/** The plain path of a file of this machine, with forward slashes. */
export const normalizeLocalFilePath = (path: unknown) =>
  typeof path === 'string' ? path.replace(/^local:\/{2,3}/, '').replaceAll('\\', '/') : ''

/** Where a page finds a file of this machine. */
export const localUrl = (path: string) => {
  const encoded = encodeURI(normalizeLocalFilePath(path)).replace(/[?#]/g, encodeURIComponent)
  return `local:///${encoded.replace(/^\/+/, '')}`
}
