import type { Id } from '@bridge'
import { currentCompany } from '@/core/session.ts'
import { secureStorage } from '@/core/storage.ts'
import { type InitPost, saveApprovalInitPost } from '../api.ts'

const RECENT_KINDS = 12

/** Keeps a request to be made again, and puts its kind first among the recently used ones. */
export async function resubmitApproval(record: InitPost) {
  const { file, file_img, pagesType, template_id } = record
  const init_post = { ...record.init_post }
  if (file?.length) init_post.file = file
  if (file_img?.length) init_post.file_img = file_img
  const reply = await saveApprovalInitPost({ ...record, init_post })
  rememberApprovalKind(Number(pagesType) === 0 && template_id ? `${template_id}_custom` : pagesType)
  return reply
}

const recentKey = () => `storage_use_approval_${currentCompany()?.customer_id ?? ''}`
/** The kinds of request that the person used last in this company, newest first. */
export const recentApprovalKinds = () => secureStorage.get<Id[]>(recentKey(), { decrypt: true }) ?? []

export function rememberApprovalKind(kind: Id | undefined) {
  if (!kind) return
  const others = recentApprovalKinds().filter((other) => String(other) !== String(kind))
  secureStorage.set(recentKey(), [kind, ...others].slice(0, RECENT_KINDS), { encrypt: true })
}
