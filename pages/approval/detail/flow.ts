/*
 * Turns an approval record and the flow lists handed in beside it into one flat list of timeline
 * entries. A list of steps takes precedence: then the first person of `by_list` stands at the head
 * and the steps follow. Without steps, the persons themselves become the entries, with the copy
 * recipients behind them. Comments come last, and only on request. Codes may arrive as numbers or
 * as text, so they are compared through `is` or converted before a lookup.
 */
import { toMinutes } from '@/core/time-label.ts'
import { ApprovalStatus } from '../status.ts'
import {
  type ApprovalComment,
  type ApprovalFlowPerson,
  type ApprovalNode,
  type ApprovalRecord,
  type CopyRecipient,
  is,
} from './record.ts'

export interface Note {
  text: string
  colour: string
}
/** One entry of the timeline, from top to bottom. */
export type FlowEntry =
  | { kind: 'person'; person: ApprovalFlowPerson; notes: Note[] }
  | { kind: 'step'; node: ApprovalNode; heading: string; state?: Note; time: string }
  | { kind: 'copies'; people: CopyRecipient[] }
  | { kind: 'automatic'; heading: string; time: string }
  | { kind: 'comment'; comment: ApprovalComment }

export interface ShownFlow {
  record: ApprovalRecord
  node_List?: ApprovalNode[]
  by_list?: ApprovalFlowPerson[]
  /** Comments after the record's own. */
  discussList?: ApprovalComment[]
  /** Comments are part of it. */
  isCx?: boolean
  /** The flow of a revocation: it tells the persons' notes, and nobody who no longer needs to decide. */
  isPl?: boolean
}

const grey = 'var(--app-ink-3)'
const orange = 'var(--app-warning)'
const green = 'var(--app-success)'
const red = 'var(--app-danger)'
/**
 * Keys are strings at run time, which is why the lookup wraps the method in `String`.
 */
const methods: Readonly<Record<string, string>> = { 1: '依次审批', 2: '或签', 3: '会签' }

export function flowOf({ record, node_List, by_list, discussList, isCx, isPl }: ShownFlow): FlowEntry[] {
  const steps: FlowEntry[] = node_List?.length
    ? [
        ...(by_list ?? [])
          .slice(0, 1)
          .map((person) => ({ kind: 'person', person, notes: [stateOf(person)] }) satisfies FlowEntry),
        ...node_List.flatMap((node) => stepOf(node, record)),
      ]
    : by_list
      ? flat(record, by_list, Boolean(isPl))
      : []
  // The record's own comments keep their place before the later ones; either list may be absent.
  const comments = isCx ? [...(record.discuss ?? []), ...(discussList ?? [])] : []
  return [...steps, ...comments.map((comment) => ({ kind: 'comment', comment }) as const)]
}

function stepOf(node: ApprovalNode, record: ApprovalRecord): FlowEntry[] {
  const time = toMinutes(node.update_time)
  // This comes before the check for people, so an automatic step is told even when its list is
  // empty.
  if (!is(node.auto_type, 1))
    return [{ kind: 'automatic', heading: is(node.auto_type, 2) ? '自动通过' : '自动拒绝', time }]
  if (!node.list?.length) return []
  if (is(node.node_type, 2)) return [{ kind: 'copies', people: node.list }]
  if (!is(node.node_type, 1)) return []
  // Three people with method 2 give "3人或签"; a method without an entry leaves just "3人".
  const heading = `${node.list.length}人${methods[String(node.approval_method)] ?? ''}`
  return [{ kind: 'step', node, heading, state: stepState(node, record), time }]
}

function stepState({ node_status }: ApprovalNode, { approval_status }: ApprovalRecord): Note | undefined {
  const revoked = is(approval_status, ApprovalStatus.revoked)
  // The position is the step's status, so the order matters. Status 0, or one beyond 3, yields
  // undefined and the step shows no state. Only a step in progress looks at the record: once that
  // is revoked, it reads as revoked instead of pending.
  const states: (Note | undefined)[] = [
    undefined,
    revoked ? { text: '审批撤销', colour: grey } : { text: '审批中', colour: orange },
    { text: '审批通过', colour: green },
    { text: '审批拒绝', colour: red },
  ]
  return states[Number(node_status)]
}

/**
 * A status outside 0 to 3 falls back to grey, so a person with 4 (revoked) looks like one with 0.
 */
const stateOf = ({ approval_status, approval_status_cn }: ApprovalFlowPerson): Note => ({
  text: approval_status_cn ?? '',
  colour: [grey, orange, green, red][Number(approval_status)] ?? grey,
})

function flat(record: ApprovalRecord, people: ApprovalFlowPerson[], isPl: boolean): FlowEntry[] {
  const { approval_method, approval_status, cc_list } = record
  const anyOne = is(approval_method, 2)
  // Where any one person suffices and the request is revoked, those still at status 1 are left out
  // of a revocation's flow.
  const settled = isPl && anyOne && is(approval_status, ApprovalStatus.revoked)
  const entries: FlowEntry[] = people
    .filter((person) => !(settled && is(person.approval_status, 1)))
    .map((person) => {
      const notes = [stateOf(person)]
      if (is(person.is_hr_handle, 1)) notes.push({ text: '(管理员操作)', colour: red })
      // A missing method counts as 0 and is treated like 1, one after another; method 3 never gets
      // this note.
      const refused =
        !anyOne && Number(approval_method ?? 0) < 2 && is(approval_status, ApprovalStatus.refused)
      // The note about somebody else's refusal takes the place of the person's own message, so the
      // two never stand together.
      if (refused && is(person.approval_status, 1)) notes.push({ text: '(已被他人拒绝)', colour: grey })
      else if (isPl && person.approval_msg) notes.push({ text: `(${person.approval_msg})`, colour: grey })
      return { kind: 'person', person, notes }
    })
  if (cc_list?.length) entries.push({ kind: 'copies', people: cc_list })
  return entries
}
