import type { Member } from '../frame.ts'
import type { House } from '../house.ts'
import { NoticeType } from '../notices/kinds.ts'
import { ApprovalStatus, ApprovalType, PlaceStatus } from './codes.ts'
import { stemOf } from './kinds.ts'
import { type Approval, type ApprovalStore, type Flow, question, type StoredPlace } from './store.ts'

/** Has done what happens by itself. */
export const NOBODY = { staff_id: 0 }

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
  /** To whom it was handed on. He may have agreed already, and then it is somebody else's turn. */
  heir?: number
  /** How the request stood until then, where that may have changed. */
  before?: ApprovalStatus
  /** What has ended it, when nobody has. */
  why?: string
  /** `others` have commented on it before. */
  comment?: { id: number; content: string; others: number[] }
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
/** What stands below it for who decides, by what he has done. */
const BUTTONS: Partial<Record<PlaceStatus, typeof TO_READ>> = {
  [PlaceStatus.deciding]: TO_DECIDE,
  [PlaceStatus.agreed]: [{ key: 'pass', name: '已同意' }],
  [PlaceStatus.refused]: [{ key: 'reject', name: '驳回' }],
}
const DONE: PlaceStatus[] = [PlaceStatus.agreed, PlaceStatus.refused, PlaceStatus.transferred]

/** What tells the notices of a wish to take a request back from those of the request itself. */
const markOf = ({ revokes, flow_id }: Flow) => ({ revokes: revokes ? flow_id : undefined })

type Send = (to: number[], action: string, content: string, more?: Record<string, unknown>) => void

/** What notices call a request. Who asks for somebody else reads whom it is about, as do all others. */
function wordsFor(approval: Approval, flow: Flow) {
  const { approval_title, approval_type, promoter, staff_id } = approval
  const stem = stemOf(approval)
  // A newcomer isn't known yet: his request is kept as if it were about who sent it.
  const isOwn = promoter === staff_id && approval_type !== ApprovalType.onboarding
  const matter = isOwn ? stem : approval_title.replace(/申请$/, '')
  return {
    stem,
    request: isOwn ? `您的${stem}申请` : approval_title,
    wish: flow.revokes ? `撤销${matter}的申请` : `${matter}申请`,
  }
}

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
    const { staff_approval_id: id, promoter } = approval
    const flows = this.#store.flows(id)
    // Who takes back what was granted asks nobody, and neither does what is granted again.
    const isRunning = approval.approval_status === ApprovalStatus.running
    const isAsked = !event.before || event.before === ApprovalStatus.running || isRunning
    const flow = isAsked ? flows.at(-1)! : flows[0]!
    // What is said once nobody decides any more is about the request itself.
    const asked = event.what === 'commented' ? this.#store.runningFlow(approval) : flow
    const { approval_title } = question(approval, asked)
    const people = this.#peopleOf(flow)
    const deciding = people.filter((one) => one.status === PlaceStatus.deciding).map((one) => one.staff_id)

    // First what earlier notices show, so that the new ones come last.
    if (!['sent', 'urged', 'commented'].includes(event.what)) this.#refresh(approval)

    const send: Send = (to, action, content, more = {}) =>
      this.#house.notices.send(
        to.filter((one) => one !== event.by),
        {
          notice_type: NoticeType.approval,
          title: approval_title,
          content,
          about: id,
          waiting: action === Action.decide || action === Action.transferred,
          card: { ...this.#card(approval, flow), ...markOf(flow), action, btn_group: TO_READ, ...more },
        },
      )

    const [applicant, doer] = [this.#name(promoter), this.#name(event.by)]
    const { wish, request } = wordsFor(approval, flow)
    const forDecision = { btn_group: TO_DECIDE }
    const heirs = event.next.filter((one) => one === event.heir)
    const others = event.next.filter((one) => one !== event.heir)
    const wanted = flow.revokes ? `${applicant}${wish}` : approval.approval_title
    send(heirs, Action.transferred, `${doer}转交给您：${approval_title}`, forDecision)
    send(others, Action.decide, `${wanted}待审批`, forDecision)

    if (event.what === 'sent') send(this.#store.copies(id), Action.copy, `${approval.approval_title}抄送给您`)
    if (event.what === 'urged') send(deciding, Action.urge, `${applicant}催您处理${wish}`)
    if (event.comment) {
      const { id: comment_id, content, others: authors } = event.comment
      const heard = people.filter((one) => one.status !== PlaceStatus.waiting).map((one) => one.staff_id)
      const ext_param = { approval_title, comment_user: doer, audit_user: [] }
      send([...new Set([promoter, ...authors, ...heard])], Action.comment, `${doer}评论了审批：${content}`, {
        content,
        comment_id,
        ext_param,
      })
    }
    const hasEnded = event.before && event.before !== approval.approval_status
    if (hasEnded && !isRunning) this.#tellEnd(approval, flow, event, send)
    // Whoever has read that it ended by itself reads that it didn't.
    if (event.before === ApprovalStatus.revoked && isRunning)
      send([promoter], Action.result, `${flow.revokes ? `您${wish}` : request}已恢复审批`)
  }

  #tellEnd(approval: Approval, flow: Flow, event: Event, send: Send) {
    const { promoter, staff_id } = approval
    const { stem, wish, request } = wordsFor(approval, flow)
    const isGranted = approval.approval_status === ApprovalStatus.approved
    const wasGranted = flow.revokes > 0 || event.before === ApprovalStatus.approved
    const isTakenBack = event.what === 'revoked'
    const taker = this.#name(event.by)
    const ended = (what: string, granted: string) => {
      if (!isTakenBack) return `${what}${isGranted ? granted : wasGranted ? '已撤销' : '被拒绝'}`
      return event.why ? `${event.why}，${what}已自动撤销` : `${taker}撤销了${what}`
    }
    // Its card says so, too.
    const why = event.why ? { field: '撤销原因', value: event.why } : { field: '撤销人', value: taker }
    const more = isTakenBack ? { infos: [why, ...this.#card(approval, flow).infos] } : {}

    const stays = `原${stem}仍然有效`
    const ofWish = event.why
      ? `${event.why}，${stays}`
      : `您${wish}${isGranted ? `未通过，${stays}` : '已通过'}`
    const result = flow.revokes && !isTakenBack ? ofWish : ended(request, '已通过')
    send([promoter], Action.result, result, more)

    // Whom else it concerns hears what has changed for him, and who was told of the request how that has ended.
    if (isGranted && wasGranted) return
    const { informed = [] } = approval.details as { informed?: number[] }
    const hasEffect = isGranted || wasGranted
    const concerned = new Set(hasEffect ? [staff_id, ...informed] : informed)
    concerned.delete(promoter)
    const theirs = `与您有关的${stem}${hasEffect ? '' : '申请'}`
    send([...concerned], Action.result, ended(theirs, '已审批通过'), more)
  }

  /** Whoever decides on it, or has granted it, hears how long it is by now; and so does he who asked for it. */
  tellOfLength(approval: Approval, change: string) {
    if (this.#quiet) return
    this.#refresh(approval)
    const { staff_approval_id: id, promoter, approval_title } = approval
    const [flow] = this.#store.flows(id)
    const card = this.#card(approval, flow!)
    const heads = this.#peopleOf(flow!).filter(
      ({ status }) => status === PlaceStatus.deciding || status === PlaceStatus.agreed,
    )
    this.#house.notices.send([...new Set([promoter, ...heads.map(({ staff_id }) => staff_id)])], {
      notice_type: NoticeType.approval,
      title: approval_title,
      content: `排班有变，${approval_title}的${change}`,
      about: id,
      card: {
        ...card,
        ...markOf(flow!),
        ...{ action: Action.result, btn_group: TO_READ },
        infos: [{ field: '排班有变', value: change }, ...card.infos],
      },
    })
  }

  /** Its notices say by now whom it is about. What is left to do stays the same. */
  rename({ staff_approval_id, approval_title, lines }: Approval) {
    const infos = lines.map(([field, value]) => ({ field, value }))
    const card = { infos, ext_param: { approval_title } }
    this.#house.notices.change(NoticeType.approval, staff_approval_id, { card })
  }

  /** Nobody reads on in a notice what its author has taken back. */
  withdraw(staff_approval_id: number, comment_id: number, by: number) {
    const content = `${this.#name(by)}撤回了评论`
    const where = { comment_id }
    this.#house.notices.change(NoticeType.approval, staff_approval_id, { where, content, card: { content } })
  }

  /** Who takes all copies for read has read of them, too. */
  readCopies = (me: Member) => this.#house.notices.readAll(me, NoticeType.approval, Action.copy)

  #name = (staff_id: number) => this.#house.people.staff(staff_id)?.real_name ?? ''
  #peopleOf = ({ flow_id }: Flow) => this.#store.steps(flow_id).flatMap((step) => step.people)

  /** What became of what its notices ask: to grant the request, or to take it back. */
  #card(approval: Approval, flow: Flow) {
    const { approval_title, lines } = question(approval, flow)
    const people = this.#peopleOf(flow)
    const deciding = people.filter((one) => one.status === PlaceStatus.deciding)
    const audit_user = deciding.map((one) => this.#name(one.staff_id))
    return {
      approval_staff_id: approval.promoter,
      infos: lines.map(([field, value]) => ({ field, value })),
      ext_param: { approval_title, audit_user },
      ...this.#outcome(approval, flow, people),
    }
  }
  #outcome({ approval_status, flow_id }: Approval, flow: Flow, people: StoredPlace[]) {
    const wasRefused = people.some((one) => one.status === PlaceStatus.refused)
    const outcome = (deal_state: number, deal_result: number, approval_complete = 1) => ({
      ...{ deal_state, deal_result, approval_complete },
    })
    const isLast = flow.flow_id === flow_id
    if (isLast && approval_status === ApprovalStatus.running) return outcome(0, 0, 0)
    if (approval_status === ApprovalStatus.revoked && !wasRefused) return outcome(2, 1)
    if (!flow.revokes) return outcome(1, approval_status === ApprovalStatus.refused ? 2 : 1)
    // It stays granted: somebody has refused to take it back, or the applicant has thought better of it.
    return wasRefused ? outcome(1, 2) : outcome(1, 0, 0)
  }

  /** The notices about the request itself, and those about taking it back. */
  #refresh(approval: Approval) {
    const { staff_approval_id: id, promoter } = approval
    const flows = this.#store.flows(id)
    for (const flow of new Set([flows[0]!, flows.at(-1)!])) {
      const people = this.#peopleOf(flow)
      const card = this.#card(approval, flow)
      const concerned = [promoter, ...people.map((one) => one.staff_id), ...this.#store.copies(id)]
      for (const staff_id of new Set(concerned)) {
        const own = people.findLast((one) => one.staff_id === staff_id)?.status ?? PlaceStatus.waiting
        const isDone = DONE.includes(own) && !card.deal_state
        this.#house.notices.change(NoticeType.approval, id, {
          of: staff_id,
          where: markOf(flow),
          waiting: own === PlaceStatus.deciding,
          card: { ...card, btn_group: BUTTONS[own] ?? TO_READ, ...(isDone && { deal_state: 1 }) },
        })
        if (own !== PlaceStatus.deciding) this.#askNoMore(id, staff_id, flow, card.ext_param.approval_title)
      }
    }
  }
  /** The list of messages doesn't ask for it, either. */
  #askNoMore(id: number, staff_id: number, flow: Flow, title: string) {
    for (const action of [Action.decide, Action.transferred, Action.urge])
      this.#house.notices.change(NoticeType.approval, id, {
        of: staff_id,
        where: { ...markOf(flow), action },
        content: `${title}已处理`,
      })
  }
}
