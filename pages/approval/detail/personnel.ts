import type { Id } from '@bridge'
import { httpGet } from '@/core/http.ts'
import { itemsOf } from '@/kit/form/fields.ts'
import { mapReply } from '@/kit/form/record.ts'
import type { ApprovalComment, ApprovalFlowPerson, ApprovalRecord, FileRecord } from './record.ts'

/** How the personnel department's own lists tell of an approval. */
export interface PersonnelApproval extends Omit<ApprovalRecord, 'discuss' | 'staffApprovalFile'> {
  /** Who asked for it; nobody else's list has him at its head. */
  promoter_info?: Partial<ApprovalFlowPerson> & { promoter_name?: string }
  /** Their pictures are JSON text. */
  discuss?: (Omit<Partial<ApprovalComment>, 'file_new'> & { file_new?: string })[]
  /** Some are only addresses. */
  staffApprovalFile?: (FileRecord | string)[]
  staffApprovalImages?: string[]
}

/** An approval for who deals with its consequences: he reads it, and can do nothing with it. */
export const fetchHrApprovalDetails = async (staff_approval_id: Id) =>
  mapReply(
    await httpGet<PersonnelApproval>('/desktop/hr.StaffApproval/details', { staff_approval_id }),
    toRecord,
  )

export function toRecord({ promoter_info, staffApprovalImages = [], ...record }: PersonnelApproval) {
  const { promoter_name = record.real_name, ...promoter } = promoter_info ?? {}
  return {
    ...record,
    by_list: [
      { ...promoter, staff_id: record.promoter, real_name: promoter_name, approval_status: 0 },
      ...(record.by_list ?? []),
    ],
    discuss: (record.discuss ?? []).map((comment) => ({
      ...comment,
      file_new: itemsOf(comment.file_new),
      is_revokable: 0,
    })),
    staffApprovalFile: (record.staffApprovalFile ?? []).map((file) =>
      typeof file === 'string' ? { file } : file,
    ),
    staffApprovalFileImg: [
      ...(record.staffApprovalFileImg ?? []),
      ...staffApprovalImages.map((file) => ({ file })),
    ],
  } as ApprovalRecord
}
