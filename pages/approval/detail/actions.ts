import type { Id } from '@bridge'
import { ApprovalType } from '../kinds.ts'
import { ApprovalStatus } from '../status.ts'
import { type ApprovalRecord, is } from './record.ts'

/**
 * The viewer's part: "1" waiting for him, "2" handled by him, "3" his own, "4" copied to him, "-1" and any
 * other text only to be read, and nothing when the record itself decides.
 */
export type ApprovalPanelMode = string | number | undefined
export const TO_READ = '-1'

export type ActionName =
  | 'rewards'
  | 'urge'
  | 'revoke'
  | 'stopRevoke'
  | 'resubmit'
  | 'comment'
  | 'transfer'
  | 'download'
  | 'refuse'
  | 'agree'
interface OfferedAction {
  name: ActionName
  /** Shown, but there is nothing to do. */
  off?: boolean
}

export interface Viewing {
  mode: ApprovalPanelMode
  viewer: Id | undefined
  /** The viewer's own part in the decision, 0 for none. */
  slot: Id
  /** The service still has what was sent, so that it can be sent again. */
  resubmittable: boolean
}

/** What the bar below a record offers, in its order. */
export function actionsOf(
  record: ApprovalRecord,
  { mode, viewer, slot, resubmittable }: Viewing,
): OfferedAction[] {
  const role = String(mode ?? '')
  const status = Number(record.approval_status)
  const running = status === ApprovalStatus.running
  const decides = running && is(record.show_approval_btn, 1)
  const withRewards =
    role !== '' && is(record.approval_type, ApprovalType.reward) && is(record.is_application, 1)
  const rewards = withRewards ? entries('rewards') : []
  const off = (name: ActionName): OfferedAction[] => [{ name, off: true }]

  const toDecide = () => [
    ...entries('comment'),
    ...(Number(slot) > 0 ? entries('transfer') : off('transfer')),
    ...entries('refuse', 'agree'),
  ]
  function ofApprover(): OfferedAction[] {
    if (decides) return toDecide()
    const done = status === ApprovalStatus.approved || status === ApprovalStatus.refused
    return [...rewards, ...off('revoke'), ...entries('comment'), ...(done ? entries('download') : [])]
  }
  function ofApplicant(): OfferedAction[] {
    if (running)
      return [
        ...(is(record.approval_urge, 1) ? entries('urge') : []),
        ...entries(is(record.is_revoke_flow, 1) ? 'stopRevoke' : 'revoke'),
        ...entries('comment'),
      ]
    if (status === ApprovalStatus.approved)
      return [
        ...rewards,
        ...entries('revoke'),
        ...(resubmittable && !is(record.approval_type, ApprovalType.salarySetting)
          ? entries('resubmit')
          : []),
        ...entries('comment', 'download'),
      ]
    return [
      ...(resubmittable ? entries('resubmit') : off('revoke')),
      ...entries('comment'),
      ...(status === ApprovalStatus.refused ? entries('download') : []),
    ]
  }

  if (role === '1' || role === '2') return ofApprover()
  if (role === '3') return ofApplicant()
  if (role === '4') return [...rewards, ...off('revoke'), ...entries('comment', 'download')]
  if (role !== '') return []
  if (String(viewer) !== String(record.promoter)) return ofApprover()
  return decides ? toDecide() : ofApplicant()
}
const entries = (...names: ActionName[]): OfferedAction[] => names.map((name) => ({ name }))

/** Said with one click. */
export const recommended = {
  agree: ['同意', 'OK', '情况属实', '已审核', '通过', '已核对', '可以', '已复核'],
  refuse: ['拒绝', '不同意', '取消', '作废', '未解决', '请核实', '请补充材料', '时间不对'],
  comment: ['已阅知悉', '情况属实', '合格', '已阅', '收到', '已核对', '确认', '已复核'],
} as const
