import type { Id } from '@bridge'
import { computed, ref } from 'vue'
import { GetMyinfo } from '@/core/api/account.ts'
import { resolveAsset } from '@/core/assets.ts'
import { keepSession } from '@/core/session.ts'
import { secureStorage } from '@/core/storage.ts'
import { toast } from '@/core/message.ts'
import { mapReply } from '@/kit/form/record.ts'
import { usePagedList } from '@/kit/list/list.ts'
import type { PathRequest } from '@/kit/tabs/module-tabs.ts'
import { recentApprovalKinds } from '../form/resubmit.ts'
import { fetchApprovalPublicSettingList } from '../api.ts'
import { canFillIn } from '../forms.ts'
import {
  type ApprovalKindEntry,
  type ApprovalKindGroup,
  isCustom,
  approvalKindKey,
  type ApprovalKindKey,
  needsAttendanceGroup,
} from '../kinds.ts'

/** The kinds of request that the company offers and the client can fill in, by group. */
export const kindGroups = usePagedList<ApprovalKindGroup>({
  load: async () =>
    mapReply(await fetchApprovalPublicSettingList({ is_new: 1 }), (groups) =>
      (groups ?? [])
        .map((group) => ({ ...group, list: group.list?.filter(canFillIn) }))
        .filter(({ list }) => list?.length),
    ),
  immediate: false,
})
export const allKinds = () => kindGroups.rows.flatMap(({ list }) => list ?? [])

const usedLast = ref<readonly Id[]>([])
export const updateRecent = () => (usedLast.value = recentApprovalKinds())
/** Used last, the newest first. */
export const recent = computed(() => recentKindsInOrder(allKinds(), usedLast.value))

/** The kinds of the stored keys, in their order; a kind that is gone is left out. */
export function recentKindsInOrder(all: readonly ApprovalKindEntry[], stored: readonly Id[]) {
  const found = stored.flatMap((key) => {
    // Older entries name a company's own form by its number alone.
    const kind =
      all.find((one) => approvalKindKey(one) === String(key)) ??
      all.find((one) => isCustom(one) && Number(one.template_id) === Number(key))
    return kind ?? []
  })
  return [...new Set(found)]
}

export const findKind = (all: readonly ApprovalKindEntry[], wanted: ApprovalKindKey) =>
  all.find((kind) => approvalKindKey(kind) === approvalKindKey(wanted))

export const kindsNamed = (all: readonly ApprovalKindEntry[], text: string) => {
  const wanted = text.trim().toLowerCase()
  return wanted ? all.filter(({ approval_name }) => approval_name.toLowerCase().includes(wanted)) : []
}

export const iconOf = ({ complete_icon_path, icon_path, field }: ApprovalKindEntry) =>
  resolveAsset(complete_icon_path || icon_path, '', true) || resolveAsset(`${field}.png`, 'Dashboard')

/** The tab in which a kind is filled in; nothing when the person may not ask for it, which he is told. */
export async function tabFor(kind: ApprovalKindEntry): Promise<PathRequest | undefined> {
  if (needsAttendanceGroup(kind.approval_type) && !(await isInAttendanceGroup()))
    return void toast.error('请注意:未加入考勤组,无法申请')
  const title = kind.approval_name || kind.field_name
  return { path: approvalKindKey(kind), title, icon: iconOf(kind), isIdentical: true }
}

/** What is known may be older than the person's membership. */
async function isInAttendanceGroup() {
  if (Number(secureStorage.get('is_attendance_group', { decrypt: true }))) return true
  const { code, data } = await GetMyinfo().catch(() => ({ code: 0, data: undefined }))
  if (code !== 200 || !data) return false
  keepSession({ is_attendance_group: data.is_attendance_group })
  return Boolean(Number(data.is_attendance_group))
}
