import { type ServiceReply, httpPost } from '@/core/http.ts'
import { getStsToken, type UploadPolicy } from '@/core/api/account.ts'
import { toast } from '@/core/message.ts'
import { currentStaff } from '@/core/session.ts'

/** Choosing files and sending them to the service or its object storage. */

export type PickKind = 'image' | 'images' | 'file' | 'files'

/** Lets the person choose files; rejects when he chooses none. `accept` narrows them, as a browser knows it. */
export const pickFiles = (kind: PickKind = 'file', multiple = true, accept = '') =>
  new Promise<File[]>((resolve, reject) => {
    const input = document.createElement('input')
    input.type = 'file'
    input.multiple = multiple
    input.accept = accept || (kind.startsWith('image') ? 'image/*' : '')
    const finish = () =>
      input.files?.length ? resolve([...input.files]) : reject(new DOMException('未选择文件', 'AbortError'))
    input.addEventListener('change', finish)
    input.addEventListener('cancel', finish)
    input.click()
  })

type Transfer = Pick<DataTransfer, 'files'> & Partial<Pick<DataTransfer, 'items'>>
/** What was dropped or pasted. A folder, which the browser hands over as a small file, is refused. */
export function transferredFiles(data: Transfer | null): File[] {
  const entries = [...(data?.items ?? [])].map((item) => item.webkitGetAsEntry())
  const folders = entries.flatMap((entry) => (entry?.isDirectory ? entry.name : []))
  if (folders.length) toast.warning('不能上传文件夹，请压缩后再上传')
  return [...(data?.files ?? [])].filter(({ name }) => !folders.includes(name))
}

/** Lets the person choose a file, or several, and posts them as one form. */
export async function pickAndUploadFiles<T = unknown>(
  kind: PickKind,
  fields: Record<string, string | number>,
  path: string,
  fileField = 'file',
) {
  const form = new FormData()
  for (const file of await pickFiles(kind, kind.endsWith('s'))) form.append(fileField, file)
  for (const [name, value] of Object.entries(fields)) form.append(name, String(value))
  return httpPost<T>(path, form)
}

interface OssFile {
  file_name: string
  /** The address on the object storage; `full_file_path` is the same. */
  path: string
  full_file_path: string
  size: number
  type: string
}

const failed: ServiceReply<OssFile[]> = { code: 400, data: [], msg: '文件上传失败,请检查网络是否正常' }

/** Sends files straight to the object storage. A file that fails is left out; none at all is a failure. */
export async function uploadFilesToOss(
  _kind: string,
  uploadAction: string,
  _flag: boolean,
  files: readonly File[],
): Promise<ServiceReply<OssFile[]>> {
  try {
    const reply = await getStsToken({ time: Date.now(), upload_action: uploadAction, number: randomText(8) })
    if (reply.code !== 200 || !reply.data) return failed
    const data: OssFile[] = []
    let reason = failed
    for (const file of files)
      try {
        data.push(await uploadToStorage(reply.data, await compressImage(file)))
      } catch (error) {
        console.error('文件上传失败:', file.name, error)
        if (error instanceof NoRoom) reason = { code: 507, data, msg: error.message }
      }
    return data.length ? { code: 200, data, msg: `成功上传${data.length}个文件` } : reason
  } catch (error) {
    console.error('获取上传凭证失败:', error)
    return failed
  }
}

/** The storage is full. */
class NoRoom extends Error {}

async function uploadToStorage(policy: UploadPolicy, file: File): Promise<OssFile> {
  const key = `${policy.dir}/${currentStaff()?.staff_id ?? 'unknown'}_${uniqueTime()}`
  const form = new FormData()
  form.append('key', key)
  const fields = {
    'x-oss-date': policy['x-oss-date'],
    'x-oss-credential': policy['x-oss-credential'],
    policy: policy.policy,
    'x-oss-signature': policy.signature,
    'x-oss-signature-version': policy['x-oss-signature-version'],
    success_action_status: '200',
    'security-token': policy.security_token,
    'x-oss-security-token': policy.security_token,
  }
  for (const [name, value] of Object.entries(fields)) if (value) form.append(name, value)
  form.append('file', file)
  const response = await fetch(policy.host, { method: 'POST', body: form })
  if (response.status === 507) throw new NoRoom('服务端存储空间不足，请联系管理员')
  if (!response.ok) throw new Error(`${response.status}: ${await response.text()}`)
  const address = `${policy.host}/${key}`
  return { file_name: file.name, path: address, full_file_path: address, size: file.size, type: file.type }
}

let lastTime = 0
/** The time names the file, so two files never share a millisecond. */
const uniqueTime = () => (lastTime = Math.max(Date.now(), lastTime + 1))
const randomText = (length: number) =>
  Array.from({ length }, () => Math.floor(Math.random() * 36).toString(36)).join('')

export const IMAGE_COMPRESSION = {
  MAX_LONG_EDGE: 1920,
  QUALITY: 1,
  SKIP_TYPES: ['image/gif', 'image/svg+xml'],
} as const

/** The size at which a picture is sent, or nothing when it is small enough. */
export function scaledSize(width: number, height: number) {
  const scale = IMAGE_COMPRESSION.MAX_LONG_EDGE / Math.max(width, height)
  if (scale >= 1) return
  return { width: Math.round(width * scale), height: Math.round(height * scale) }
}

/** Scales large pictures down. Whatever fails or grows by it stays as it is. */
export async function compressImage(file: File): Promise<File> {
  const skipped: readonly string[] = IMAGE_COMPRESSION.SKIP_TYPES
  if (!file.type.startsWith('image/') || skipped.includes(file.type)) return file
  try {
    const picture = await createImageBitmap(file)
    const size = scaledSize(picture.width, picture.height)
    if (!size) return file
    const canvas = new OffscreenCanvas(size.width, size.height)
    canvas.getContext('2d')!.drawImage(picture, 0, 0, size.width, size.height)
    const blob = await canvas.convertToBlob({ type: file.type, quality: IMAGE_COMPRESSION.QUALITY })
    return blob.size < file.size ? new File([blob], file.name, { type: file.type }) : file
  } catch {
    return file
  }
}
