import { envConfig } from '@/core/endpoints.ts'
import type { ServiceReply } from '@/core/http.ts'
import { sessionToken } from '@/core/session.ts'
import type { StoredFile } from './stored-files.ts'

export interface UploadOptions {
  /** Form fields beside the file. */
  fields?: Record<string, string | number | undefined>
  progress?: (percent: number) => void
  signal?: AbortSignal
}
export type Upload = (file: File, options?: UploadOptions) => Promise<StoredFile>

/** Sends a file to a call of the service and gives the record that it keeps of it. */
export const uploadTo =
  (path: string, fileField = 'file'): Upload =>
  async (file, { fields = {}, progress, signal } = {}) => {
    const form = new FormData()
    form.append(fileField, file)
    for (const [name, value] of Object.entries(fields))
      if (value !== undefined) form.append(name, String(value))
    const base = envConfig.getBaseApiUrl().replace(/\/+$/, '')
    const reply = await post(`${base}/${path.replace(/^\/+/, '')}`, form, progress, signal)
    return reply.data ?? {}
  }

/** For files that stay in their form until that is sent, which brings them along in `formOf`. */
export const hold: Upload = async (file) => ({
  file,
  ...(file.type.startsWith('image/') && { url: URL.createObjectURL(file) }),
})
export const heldIn = (files: readonly StoredFile[]) =>
  files.flatMap(({ file }) => (file instanceof File ? file : []))

/** Fields and files as one form; a name may have both. */
export function formOf(fields: object, files: Readonly<Record<string, readonly File[]>>) {
  const form = new FormData()
  for (const [name, value] of Object.entries(fields)) if (value != null) form.append(name, String(value))
  for (const [name, held] of Object.entries(files)) for (const file of held) form.append(name, file)
  return form
}

/** The attachments of requests. */
export const uploadAnnex = uploadTo('api/approval.StaffApproval/annexUpload')

/** `fetch` can't tell how far an upload is. */
const post = (url: string, form: FormData, progress?: (percent: number) => void, signal?: AbortSignal) =>
  new Promise<ServiceReply<StoredFile>>((resolve, reject) => {
    const request = new XMLHttpRequest()
    request.open('POST', `${url}${url.includes('?') ? '&' : '?'}time=${Date.now()}_${crypto.randomUUID()}`)
    const token = sessionToken()
    if (token) request.setRequestHeader('x-token', token)
    request.upload.onprogress = ({ lengthComputable, loaded, total }) =>
      lengthComputable && progress?.(Math.round((loaded / total) * 100))
    request.onerror = () => reject(new Error('上传文件请勿超过30MB'))
    request.onabort = () => reject(new DOMException('已取消', 'AbortError'))
    request.onload = () => {
      const ok = request.status >= 200 && request.status < 300
      const reply = readReply(request.responseText)
      if (ok && reply && (reply.code === undefined || reply.code === 200))
        resolve(reply as ServiceReply<StoredFile>)
      else reject(new Error(reply?.msg || reply?.message || request.statusText || `HTTP ${request.status}`))
    }
    signal?.addEventListener('abort', () => request.abort())
    request.send(form)
  })

function readReply(text: string): (Partial<ServiceReply<StoredFile>> & { message?: string }) | undefined {
  try {
    return text ? JSON.parse(text) : {}
  } catch {
    return undefined
  }
}

/** What is said about a file that could not be sent. */
export const uploadFailureText = (fileName: string, reason: unknown) => {
  const text = reason instanceof Error ? reason.message || '未知错误' : '请稍后重试'
  return `「${fileName || '文件'}」上传失败：${text}`
}
