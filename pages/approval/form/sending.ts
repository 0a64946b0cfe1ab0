import type { Id } from '@bridge'
import { resubmitApproval } from './resubmit.ts'
import { failureText, findAnswer, isReply, type ServiceReply } from '@/core/http.ts'
import { currentStaff } from '@/core/session.ts'
import { secureStorage } from '@/core/storage.ts'
import type { StoredFile } from '@/kit/files/stored-files.ts'
import {
  annexSave,
  deleteApprovalDraftById,
  fetchMyInitiateApproval,
  fetchNewApproval,
  type SentApproval,
} from '../api.ts'
import type { Attached } from './request-form.ts'

/**
 * Requests on their way. Each is written down before it is sent and forgotten when all is done: its files are
 * attached, it is kept to be made again, and the draft that it came from is gone. So neither a lost answer nor
 * the end of the client makes a second request or leaves one half done.
 */

/** A kind of request; `template_id` tells the company's own ones apart. */
interface SentKind {
  type: Id
  template_id: Id
}
interface Sending {
  kind: SentKind
  payload: Record<string, unknown>
  attached: Attached
  /** Under whom the files are filed. */
  staff_id: Id
  draft_id: Id
  /** By which the service knows it again; an earlier version of the client gave none. */
  call_number?: string
  /** The person's newest request of this kind before it. */
  after: Id
  /** Missing until the service has answered. */
  staff_approval_id?: Id
  owes: Step[]
}

const KEY = `approvals_sending_${currentStaff()?.staff_id ?? ''}`
let all = secureStorage.get<Sending[]>(KEY, { decrypt: true }) ?? []
/** What an earlier run of the client left; nobody has it on the screen. */
const left = new Set(all)
const keep = (list: Sending[]) => secureStorage.set(KEY, (all = list), { encrypt: true })
const forget = (sending: Sending) => keep(all.filter((other) => other !== sending))

const isOf =
  ({ type, template_id }: SentKind) =>
  ({ kind }: Sending) =>
    String([kind.type, kind.template_id]) === String([type, template_id])

/** Whether one is on its way of which nobody knows yet if it has arrived. */
export const isUnderWay = (kind: SentKind) => all.some((one) => isOf(kind)(one) && !one.staff_approval_id)

async function ownRequests({ type, template_id }: SentKind) {
  const query = { type: 0, approval_type: type, template_id, status: '0', page: 1, page_size: 10 }
  const { code, data, msg } = await fetchMyInitiateApproval({ ...query, time: Date.now() })
  if (code !== 200) throw new Error(msg)
  return data.data.map(({ staff_approval_id }) => staff_approval_id)
}

/** Numbers come back as texts, lists as their JSON text, and records in another order. */
function inWords(value: unknown): string {
  if (typeof value !== 'string') return JSON.stringify(value ?? '', inOrder)
  try {
    return /^[[{]/.test(value) ? inWords(JSON.parse(value)) : value
  } catch {
    return value
  }
}
const inOrder = (_key: string, value: unknown) =>
  value && typeof value === 'object' && !Array.isArray(value)
    ? Object.fromEntries(Object.entries(value).sort(([one], [other]) => (one < other ? -1 : 1)))
    : value
/** What both hold is the same. */
export function agrees(payload: object, kept: object) {
  const known = new Map<string, unknown>(Object.entries(kept))
  return Object.entries(payload).every(
    ([key, value]) => !known.has(key) || inWords(known.get(key)) === inWords(value),
  )
}

/** Whether it has arrived, though nobody heard the answer. */
async function hasArrived(sending: Sending): Promise<boolean> {
  const answer = sending.call_number && (await findAnswer<SentApproval>(sending.call_number))
  const found = answer || answer === null ? answer?.data.staff_approval_id : await findEqual(sending)
  if (!found) return false
  sending.staff_approval_id = found
  keep(all)
  return true
}
/** Where the service knows no numbers. */
async function findEqual({ kind, after, payload }: Sending): Promise<Id | undefined> {
  for (const staff_approval_id of await ownRequests(kind)) {
    if (Number(staff_approval_id) <= Number(after)) continue
    const { data } = await fetchNewApproval({ staff_approval_id })
    if (agrees(payload, data?.init_post ?? {})) return staff_approval_id
  }
  return undefined
}

const steps = {
  async files({ staff_approval_id = 0, staff_id, attached: { file, file_img } }: Sending) {
    if (!file.length && !file_img.length) return
    const stored = { file: file.map(withoutAddress), file_img: file_img.map(withoutAddress) }
    return annexSave({ staff_approval_id, staff_id, ...stored })
  },
  record: ({ kind, staff_approval_id = 0, payload, attached }: Sending) =>
    resubmitApproval({
      staff_approval_id,
      init_post: { ...payload, ...attached },
      ...attached,
      pagesType: kind.type,
      template_id: kind.template_id,
    }),
  draft: async ({ draft_id }: Sending) => (draft_id ? deleteApprovalDraftById({ draft_id }) : undefined),
}
type Step = keyof typeof steps
/** The address is the service's own and may change; it goes by the path. */
const withoutAddress = ({ full_file_path: _address, ...file }: StoredFile) => file

/** Does what is left to do for a request that has arrived. Gives why its files could not be attached, if so. */
async function finish(sending: Sending): Promise<string | undefined> {
  let lost: string | undefined
  const results = await Promise.all(
    sending.owes.map(async (step) => {
      const refuse = (reason: string) => void (step === 'files' && (lost = reason))
      try {
        const reply = await steps[step](sending)
        if (reply && reply.code !== 200) refuse(reply.msg)
      } catch (error) {
        refuse(failureText(error))
        // Nobody has answered: it is tried again later.
        if (!isReply(error)) return [step]
      }
      return []
    }),
  )
  sending.owes = results.flat()
  if (sending.owes.length) keep(all)
  else forget(sending)
  return lost && sending.owes.includes('files') ? `${lost}。附件会自动补传，无需重新发起` : lost
}

/** One after another: the same is never done twice at a time. */
let work: Promise<unknown> = Promise.resolve()
const inTurn = <T>(next: () => Promise<T>): Promise<T> => {
  const mine = work.then(next)
  work = mine.catch(() => {})
  return mine
}

/** Finishes what is still owed, at the start and when the connection is back. */
export const finishSendings = () =>
  inTurn(async () => {
    for (const sending of all)
      try {
        if (sending.staff_approval_id || (left.has(sending) && (await hasArrived(sending))))
          await finish(sending)
      } catch (error) {
        console.warn('申请尚未处理完毕:', error)
      }
  })

/** The same for one kind, before its form is filled; gives what an earlier run could not send. */
export const takeUnsent = (kind: SentKind) =>
  inTurn(async () => {
    let unsent: Sending['payload'] | undefined
    for (const sending of all.filter(isOf(kind)))
      if (sending.staff_approval_id || (await hasArrived(sending))) await finish(sending)
      else {
        if (left.has(sending)) unsent = { ...sending.payload, ...sending.attached }
        forget(sending)
      }
    return unsent
  })

interface Outcome {
  /** What the service says to it, when it doesn't take it. */
  refused?: string
  /** Why its files could not be attached. */
  lost?: string
  /** What arrived is an earlier version, of which no answer was heard. */
  isEarlier?: boolean
}

/** Sends a request and does what belongs to it. After a lost answer it first asks what came of that. */
export const sendOnce = (
  given: Pick<Sending, 'kind' | 'payload' | 'attached' | 'staff_id' | 'draft_id'>,
  send: (payload: object) => Promise<ServiceReply<SentApproval>>,
) =>
  inTurn(async (): Promise<Outcome> => {
    const { kind, payload } = given
    const earlier = all.find((one) => isOf(kind)(one) && !one.staff_approval_id)
    const isSame = earlier && inWords(earlier.payload) === inWords(payload)
    if (earlier && (await hasArrived(earlier))) return { lost: await finish(earlier), isEarlier: !isSame }
    // It may still be on its way.
    const call_number = (isSame && earlier.call_number) || crypto.randomUUID()
    if (earlier) forget(earlier)

    const after = Math.max(0, ...(await ownRequests(kind)).map(Number))
    const sending: Sending = { ...given, call_number, after, owes: Object.keys(steps) as Step[] }
    keep([...all, sending])
    const reply = await send({ ...payload, call_number }).catch((error: unknown) => {
      if (isReply(error)) forget(sending)
      throw error
    })
    if (reply.code !== 200) {
      forget(sending)
      return { refused: reply.msg }
    }
    sending.staff_approval_id = reply.data.staff_approval_id
    keep(all)
    return { lost: await finish(sending) }
  })
