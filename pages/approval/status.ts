/** How far an approval is, as the service counts it. */
export const ApprovalStatus = { running: 329, approved: 330, refused: 331, revoked: 332 } as const
export type ApprovalStatus = (typeof ApprovalStatus)[keyof typeof ApprovalStatus]

export interface StatusLook {
  text: string
  /** Of the component kit's tags. */
  tone: 'warning' | 'success' | 'danger' | 'info'
  /** A variable of the theme. */
  colour: string
  /** The image stamped on the record's corner. */
  stamp: string
}

const looks: Readonly<Record<number, StatusLook>> = {
  [ApprovalStatus.running]: { text: '审批中', tone: 'warning', colour: 'var(--app-warning)', stamp: '' },
  [ApprovalStatus.approved]: {
    text: '审批通过',
    tone: 'success',
    colour: 'var(--app-success)',
    stamp: 'approval-success.png',
  },
  [ApprovalStatus.refused]: {
    text: '审批拒绝',
    tone: 'danger',
    colour: 'var(--app-danger)',
    stamp: 'approval-refuse.png',
  },
  [ApprovalStatus.revoked]: {
    text: '审批撤销',
    tone: 'info',
    colour: 'var(--app-ink-3)',
    stamp: 'approval-revoke.png',
  },
}
const unknown: StatusLook = { text: '', tone: 'info', colour: 'var(--app-ink-3)', stamp: '' }

/** Text, colour and stamp of a status; replies carry it as a number or as text. */
export const lookOf = (status: number | string | null | undefined): StatusLook =>
  looks[Number(status)] ?? unknown

/** What a list can be narrowed to. */
export const statusOptions = [
  { label: '全部', value: '0' },
  ...[ApprovalStatus.approved, ApprovalStatus.refused, ApprovalStatus.running, ApprovalStatus.revoked].map(
    (status) => ({ label: lookOf(status).text, value: String(status) }),
  ),
]
