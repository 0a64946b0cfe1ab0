import { defineAsyncComponent } from 'vue'
import type { ServiceReply } from '@/core/http.ts'
import { openDialog } from '@/kit/dialogs/dialog.ts'
import { own } from '@/kit/form/fields.ts'
import { fetchOptionalApprovalList } from '../api.ts'
import type { RelatedApprovalEntry } from '../detail/record.ts'
import type { ApprovalRow } from '../types.ts'

/**
 * Earlier approvals that belong to a request. The record holds their ids, joined by commas.
 *
 *     related('relation_approval', '关联审批单')
 */
export const related = own(defineAsyncComponent(() => import('./RelatedApprovalsBlock.vue')))

export const idsIn = (ids: unknown) =>
  String(ids ?? '')
    .split(',')
    .map((id) => id.trim())
    .filter(Boolean)

export const relatedEntry = ({
  staff_approval_id,
  approval_title,
  approval_status,
  approval_status_cn,
}: ApprovalRow | RelatedApprovalEntry): RelatedApprovalEntry => ({
  staff_approval_id: String(staff_approval_id),
  approval_title,
  approval_status,
  approval_status_cn,
})

/** Lets the person choose some of those that he has to do with; null when he leaves it as it is. */
export const pickRelated = (chosen: readonly RelatedApprovalEntry[]) =>
  openDialog<RelatedApprovalEntry[]>('RelationApproval', {
    title: '关联审批单',
    winId: 'elationApproval',
    size: { width: 560, height: 560, resizable: false },
    props: { list: JSON.stringify(chosen) },
  })

const PAGE = 500
/** Those that the ids name, in their order. What the person can no longer see is left out. */
export async function fetchOptionalApprovalsByIds(
  ids: string,
): Promise<ServiceReply<RelatedApprovalEntry[]>> {
  const wanted = idsIn(ids)
  const found = new Map<string, RelatedApprovalEntry>()
  const query = { search_value: '', approval_type: 0, approval_type_id: 0, approval_type_id_type: 0 }
  for (let page = 1; ; page++) {
    const reply = await fetchOptionalApprovalList({ ...query, page, page_size: PAGE })
    if (reply.code !== 200) return { ...reply, data: [] }
    const { data, total } = reply.data
    for (const one of data) {
      const id = String(one.staff_approval_id)
      if (wanted.includes(id)) found.set(id, relatedEntry(one))
    }
    if (found.size === wanted.length || !data.length || page * PAGE >= total)
      return { ...reply, data: wanted.flatMap((id) => found.get(id) ?? []) }
  }
}
