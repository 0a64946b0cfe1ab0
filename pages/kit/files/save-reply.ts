import { resolveAsset } from '@/core/assets.ts'
import type { ServiceReply } from '@/core/http.ts'
import { busyMask } from '@/core/message.ts'
import { useAction } from '../action.ts'
import { dataUrlOf, extensionOf, saveFileAs } from './files.ts'

/** Where the service has put a file: a whole address, or a path below it. */
export interface MadeFile {
  url?: string
  path?: string
}

interface Saving {
  /** Where paths begin, below the service. */
  folder?: string
  /** What is said once the file is there. */
  ok?: string
}

/**
 * Saves the file that a call answers with, by its address or as it is, and tells what came of it. `name` needs no
 * ending. True once the file is there.
 *
 *     await saveReply(() => queryStaffList({ ...list.shown, is_export: 1, field: 'code,real_name' }), '花名册')
 *     await saveReply(() => httpGet('desktop/schedule/export', query, { isBlob: true }), '排班表.xlsx')
 */
export async function saveReply(
  call: () => Promise<ServiceReply<MadeFile> | Blob>,
  name = '',
  more: Saving = {},
): Promise<boolean> {
  const close = busyMask('导出中请稍后...')
  const made = await useAction(async () => addressIn(await call(), name), {})
    .run()
    .finally(close)
  return made !== null && (await saveMade(made.data, name, more))
}

export async function saveMade(
  { url, path = '' }: MadeFile,
  name = '',
  { folder = '', ok }: Saving = {},
): Promise<boolean> {
  const address = url || path
  const ending = extensionOf(address)
  const whole = name && ending && extensionOf(name) !== ending ? `${name}.${ending}` : name
  const { success } = await saveFileAs(
    address.startsWith('data:') ? address : resolveAsset(address, folder, true),
    whole,
    ...(ok ? [ok] : []),
  )
  return success
}

/** Every workbook begins like this; a page that says what is wrong doesn't. */
const isWorkbook = async (file: Blob) => (await file.slice(0, 2).text()) === 'PK'

async function addressIn(
  reply: ServiceReply<MadeFile> | Blob,
  name: string,
): Promise<ServiceReply<MadeFile>> {
  if (!(reply instanceof Blob)) return reply
  // In place of a file there can be the reason why there is none.
  if (reply.type.includes('json')) return JSON.parse(await reply.text()) as ServiceReply<MadeFile>
  if (name.endsWith('.xlsx') && !(await isWorkbook(reply))) return { code: 0, msg: '下载失败', data: {} }
  return { code: 200, msg: '', data: { url: await dataUrlOf(reply) } }
}
