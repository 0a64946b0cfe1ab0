// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest'
import { Unreachable } from '@/core/comeback.ts'
import { findAnswer } from '@/core/http.ts'
import { resubmitApproval } from './resubmit.ts'
import * as api from '../api.ts'
import type { Attached } from './request-form.ts'

vi.mock('../api.ts')
vi.mock('./resubmit.ts')
// findAnswer alone is replaced; isReply and failureText stay real, so sending.ts tells a refusal
// from a lost answer by the real rules.
vi.mock('@/core/http.ts', async (original) => ({ ...(await original<object>()), findAnswer: vi.fn() }))
// The staff id becomes part of the storage key when sending.ts loads, so it has to stay the same
// for a restarted client to find its list again.
vi.mock('@/core/session.ts', () => ({ currentStaff: () => ({ staff_id: 3 }) }))

const ok = <T>(data: T) => Promise.resolve({ code: 200, msg: '', data })
/**
 * Rejects without a reply from the service, so sendOnce keeps the request written down as one
 * whose fate is unknown.
 */
const lost = () => Promise.reject(new Unreachable('offline'))
const kind = { type: 343, template_id: 0 }
const attached: Attached = { file: [], file_img: [{ file_name: '票.png', file_path: 'a/1' }] }
const leave = (remarks: string) => ({
  kind,
  payload: { type: 1, remarks },
  attached,
  staff_id: 3,
  draft_id: 7,
})

/** What the service has: the newest first. */
let requests: { staff_approval_id: number; payload: object }[]
/**
 * Ids grow with the list, so the first one to arrive beside the 80 below gets 90 + 1 = 91.
 */
const arrive = (payload: object) => {
  const staff_approval_id = 90 + requests.length
  requests.unshift({ staff_approval_id, payload })
  return ok({ staff_approval_id })
}
/** The client ends here, whatever it was doing, and is started again. */
async function restart() {
  // Loading the module anew reads the list back from storage and counts what it finds as left by
  // an earlier run; variables of the old module are not carried over.
  vi.resetModules()
  return import('./sending.ts')
}

beforeEach(() => {
  vi.resetAllMocks()
  localStorage.clear()
  // Equal in content to the leave request most tests send, with its number as text. Only its id
  // keeps it from being taken for the new one: 80 is not above `after`.
  requests = [{ staff_approval_id: 80, payload: { type: '1', remarks: '回家' } }]
  vi.mocked(api.fetchMyInitiateApproval).mockImplementation(() => ok({ data: requests as never, total: 0 }))
  // Most services keep no numbers.
  vi.mocked(findAnswer).mockResolvedValue(undefined)
  vi.mocked(api.fetchNewApproval).mockImplementation(({ staff_approval_id }) =>
    ok({
      init_post: requests.find((one) => one.staff_approval_id === staff_approval_id)!.payload as never,
    }),
  )
  for (const call of [api.annexSave, api.deleteApprovalDraftById, resubmitApproval])
    vi.mocked(call).mockImplementation(() => ok(null))
})

it('makes one request of two tries when the answer to the first was lost', async () => {
  const { sendOnce } = await restart()
  await expect(sendOnce(leave('回家'), (payload) => arrive(payload).then(lost))).rejects.toThrow()
  // findAnswer gives undefined, so contents are compared: 91 is above 80 and agrees, and `arrive`
  // is not called a second time.
  expect(await sendOnce(leave('回家'), arrive)).toMatchObject({ isEarlier: false })
  expect(requests).toHaveLength(2)
  expect(vi.mocked(api.annexSave).mock.lastCall![0].staff_approval_id).toBe(91)

  // What was changed meanwhile is not taken for sent; what never arrived is sent.
  await expect(sendOnce(leave('看病'), (payload) => arrive(payload).then(lost))).rejects.toThrow()
  expect(await sendOnce(leave('看病，半天'), arrive)).toMatchObject({ isEarlier: true })
  await expect(sendOnce(leave('搬家'), lost)).rejects.toThrow()
  expect(await sendOnce(leave('搬家'), arrive)).toEqual({ lost: undefined })
  // 80, 91, 92 for the first 看病 and 93 for 搬家; the half-day version was not sent.
  expect(requests).toHaveLength(4)
})

it('asks by its number whether a request has arrived, and sends it under the same where it has not', async () => {
  const { sendOnce } = await restart()
  const taken = new Map<string, number>()
  // Null says that the number is unknown to the service, which settles the matter; undefined would
  // lead to comparing contents.
  vi.mocked(findAnswer).mockImplementation((number) => {
    const staff_approval_id = taken.get(number)
    return Promise.resolve(
      staff_approval_id ? { code: 200, msg: '', data: { staff_approval_id } as never } : null,
    )
  })
  const numbers: string[] = []
  const send = (payload: object) => {
    const { call_number } = payload as { call_number: string }
    numbers.push(call_number)
    taken.set(call_number, 95)
    return ok({ staff_approval_id: 95 })
  }
  // An equal one of somebody's other device is another request.
  const note = (payload: object) => (numbers.push((payload as { call_number: string }).call_number), lost())
  await expect(sendOnce(leave('回家'), note)).rejects.toThrow()
  // It gets 91 and agrees in content, so a comparison would wrongly take it for the request that
  // was lost.
  void arrive({ type: 1, remarks: '回家' })
  await expect(sendOnce(leave('回家'), (payload) => send(payload).then(lost))).rejects.toThrow()
  expect(await sendOnce(leave('回家'), send)).toMatchObject({ isEarlier: false })
  // Two sends for three tries: the third finds 95 under the number and goes straight to the files.
  expect(numbers).toEqual([numbers[0], numbers[0]])
  expect(vi.mocked(api.annexSave).mock.lastCall![0].staff_approval_id).toBe(95)
  expect(api.fetchNewApproval).not.toHaveBeenCalled()
})

it('attaches files and removes the draft at the next start, when the client ended before', async () => {
  const { sendOnce } = await restart()
  const never = new Promise<never>(() => {})
  // Not awaited, since it never ends. The old module's queue stays blocked, but the restarted one
  // has its own.
  void sendOnce(leave('回家'), (payload) => arrive(payload).then(() => never))
  await vi.waitFor(() => expect(requests).toHaveLength(2))
  const { finishSendings } = await restart()
  await finishSendings()
  expect(vi.mocked(api.annexSave).mock.lastCall![0]).toMatchObject({
    staff_approval_id: 91,
    file_img: attached.file_img,
  })
  expect(api.deleteApprovalDraftById).toHaveBeenCalledExactlyOnceWith({ draft_id: 7 })
  await finishSendings()
  expect(api.annexSave).toHaveBeenCalledOnce()
})

it('tries again what nobody answered, and tells what was refused', async () => {
  const { sendOnce, finishSendings } = await restart()
  // Just the files stay owed; the record and the draft are done in the same round, so the retry
  // doesn't delete the draft again.
  vi.mocked(api.annexSave).mockImplementationOnce(lost)
  expect((await sendOnce(leave('回家'), arrive)).lost).toContain('附件会自动补传')
  await finishSendings()
  expect(api.annexSave).toHaveBeenCalledTimes(2)
  expect(api.deleteApprovalDraftById).toHaveBeenCalledOnce()

  vi.mocked(api.annexSave).mockResolvedValueOnce({ code: 422, msg: '文件不存在', data: null })
  expect((await sendOnce(leave('看病'), arrive)).lost).toBe('文件不存在')
  await finishSendings()
  // Two calls from before and the refused one: a refusal is an answer, so nothing is left to
  // retry.
  expect(api.annexSave).toHaveBeenCalledTimes(3)
})

it('gives back what an earlier run could not send', async () => {
  const { sendOnce } = await restart()
  await expect(sendOnce(leave('回家'), lost)).rejects.toThrow()
  const { takeUnsent } = await restart()
  expect(await takeUnsent(kind)).toEqual({ type: 1, remarks: '回家', ...attached })
  // Handing it over also forgets it, so it can fill a form just once.
  expect(await takeUnsent(kind)).toBeUndefined()
})
