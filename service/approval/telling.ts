import type { Member } from '../frame.ts'
import type { House } from '../house.ts'
import { NoticeType } from '../notices/kinds.ts'
import { ApprovalStatus, PlaceStatus } from './codes.ts'
import { stemOf } from './kinds.ts'
import type { Approval, ApprovalStore } from './store.ts'

/** What has happened to an approval. */
export interface Event {
  what:
    | 'sent'
    | 'agreed'
    | 'refused'
    | 'transferred'
    | 'revoked'
    /** The applicant wants an approved request back; or doesn't any more. */
    | 'revoking'
    | 'kept'
    | 'urged'
    | 'commented'
  by: number
  /** Whose turn it has become. */
  next: number[]
  comment?: { id: number; content: string }
}

/** What a notice is about, as the client's list tells it apart. */
const Action = {
  decide: 'approve_audit',
  transferred: 'approve_transmit',
  urge: 'approve_urge',
  comment: 'approve_comment',
  copy: 'approve_cc',
  result: 'approve_result',
} as const

const TO_DECIDE = [
  { key: 'reject', name: '拒绝' },
  { key: 'approve', name: '同意' },
]
const TO_READ = [{ key: 'detail', name: '查看详情' }]

/** Tells everybody concerned by a notice, and keeps the earlier ones up to date. */
export class Telling {
  readonly #house: Omit<House, 'approvals'>
  readonly #store: ApprovalStore
  #quiet = false

  constructor(house: Omit<House, 'approvals'>, store: ApprovalStore) {
    this.#house = house
    this.#store = store
  }

  quietly(work: () => void) {
    this.#quiet = true
    try {
      work()
    } finally {
      this.#quiet = false
    }
  }

  tell(approval: Approval, event: Event) {
    if (this.#quiet) return
    const { staff_approval_id: id, promoter, approval_title } = approval
    const stem = stemOf(approval)
    const running = approval.approval_status === ApprovalStatus.running
    const name = (staff_id: number) => this.#house.people.staff(staff_id)?.real_name ?? ''
    const people = this.#store.steps(approval.flow_id).flatMap((step) => step.people)
    const deciding = people.filter((one) => one.status === PlaceStatus.deciding).map((one) => one.staff_id)

    // First what earlier notices show, so that the new ones come last.
    if (!['sent', 'urged', 'commented'].includes(event.what)) this.#refresh(approval, people, deciding)

    const send = (to: number[], action: string, content: string, more: Record<string, unknown> = {}) =>
      this.#house.notices.send(
        to.filter((one) => one !== event.by),
        {
          notice_type: NoticeType.approval,
          title: approval_title,
          content,
          about: id,
          waiting: action === Action.decide || action === Action.transferred,
          card: { ...this.#card(approval, deciding), action, btn_group: TO_READ, ...more },
        },
      )

    const applicant = name(promoter)
    const wish = this.#store.flows(id).at(-1)?.revokes ? '撤销' : ''
    const forDecision = { btn_group: TO_DECIDE }
    if (event.what === 'transferred')
      send(event.next, Action.transferred, `${name(event.by)}转交给您：${approval_title}`, forDecision)
    else if (event.next.length)
      send(event.next, Action.decide, `${applicant}的${stem}${wish}申请需要您审批`, forDecision)

    if (event.what === 'sent') send(this.#store.copies(id), Action.copy, `${applicant}的${stem}申请抄送给您`)
    if (event.what === 'urged') send(deciding, Action.urge, `${applicant}催您处理${stem}申请`)
    if (event.what === 'commented')
      send(
        [
          ...new Set([
            promoter,
            ...people.filter((one) => one.status !== PlaceStatus.waiting).map((one) => one.staff_id),
          ]),
        ],
        Action.comment,
        `${name(event.by)}评论了审批：${event.comment?.content}`,
        {
          content: event.comment?.content,
          comment_id: event.comment?.id,
          ext_param: { approval_title, comment_user: name(event.by), audit_user: [] },
        },
      )
    if (!running && ['agreed', 'refused', 'sent'].includes(event.what)) {
      const { approval_status } = approval
      const result = wish
        ? approval_status === ApprovalStatus.revoked
          ? '已撤销'
          : '撤销被拒绝'
        : approval_status === ApprovalStatus.approved
          ? '已通过'
          : '被拒绝'
      send([promoter], Action.result, `您的${stem}申请${result}`)
      if (approval.staff_id !== promoter && approval_status === ApprovalStatus.approved)
        send([approval.staff_id], Action.result, `关于您的${stem}申请已通过`)
    }
  }

  /** Nobody reads on in a notice what its author has taken back. */
  withdraw(staff_approval_id: number, comment_id: number, by: number) {
    const content = `${this.#house.people.staff(by)?.real_name ?? ''}撤回了评论`
    const where = { comment_id }
    this.#house.notices.change(NoticeType.approval, staff_approval_id, { where, content, card: { content } })
  }

  /** Who takes all copies for read has read of them, too. */
  readCopies = (me: Member) => this.#house.notices.readAll(me, NoticeType.approval, Action.copy)

  #card(approval: Approval, deciding: number[]) {
    const { approval_status, approval_title } = approval
    const over = approval_status !== ApprovalStatus.running
    const audit_user = deciding.map((id) => this.#house.people.staff(id)?.real_name ?? '')
    return {
      approval_staff_id: approval.promoter,
      infos: approval.lines.map(([field, value]) => ({ field, value })),
      deal_state: !over ? 0 : approval_status === ApprovalStatus.revoked ? 2 : 1,
      deal_result: !over ? 0 : approval_status === ApprovalStatus.refused ? 2 : 1,
      approval_complete: Number(over),
      ext_param: { approval_title, audit_user },
    }
  }

  #refresh(approval: Approval, people: { staff_id: number; status: PlaceStatus }[], deciding: number[]) {
    const { staff_approval_id: id } = approval
    const card = this.#card(approval, deciding)
    const concerned = [approval.promoter, ...people.map((one) => one.staff_id), ...this.#store.copies(id)]
    for (const staff_id of new Set(concerned)) {
      const own = people.filter((one) => one.staff_id === staff_id).at(-1)?.status
      const done =
        own === PlaceStatus.agreed || own === PlaceStatus.refused || own === PlaceStatus.transferred
      const btn_group =
        own === PlaceStatus.deciding
          ? TO_DECIDE
          : own === PlaceStatus.agreed
            ? [{ key: 'pass', name: '已同意' }]
            : own === PlaceStatus.refused
              ? [{ key: 'reject', name: '驳回' }]
              : TO_READ
      this.#house.notices.change(NoticeType.approval, id, {
        of: staff_id,
        waiting: own === PlaceStatus.deciding,
        card: { ...card, btn_group, ...(done && !card.deal_state && { deal_state: 1 }) },
      })
    }
  }
}
