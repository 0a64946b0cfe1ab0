// @vitest-environment happy-dom
import { beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import { Unreachable } from '@/core/comeback.ts'
import { effectScope, nextTick } from 'vue'
import { secureStorage } from '@/core/storage.ts'
import { showSubmitSuccess } from '@/core/utils.ts'
import * as message from '@/core/message.ts'
import { resubmitApproval } from './resubmit.ts'
import * as api from '../api.ts'
import type { ApprovalDraft } from '../types.ts'
import type { RequestForm } from './request-form.ts'
import { useStandardApprovalWorkflow } from './workflow.ts'

// Mocked without a factory, a module keeps its exports but its functions answer undefined. Vitest
// lifts these calls above the imports, so the workflow and the tests hold the same mocks.
vi.mock('../api.ts')
vi.mock('@/core/message.ts')
vi.mock('./resubmit.ts')
vi.mock('@/core/utils.ts')
// Only `findAnswer` is replaced. `failureText` stays real, so the messages the tests look for are
// made the way the client makes them.
vi.mock('@/core/http.ts', async (original) => ({ ...(await original<object>()), findAnswer: vi.fn() }))
// Staff 3 is signed in. `submitForm` falls back to this id when the record names no applicant.
vi.mock('@/core/session.ts', () => ({ currentStaff: () => ({ staff_id: 3 }) }))

interface Trip {
  start_time: string
  end_time: string
  remarks: string
}
const ok = <T>(data: T) => Promise.resolve({ code: 200, msg: '', data })
/**
 * A refusal is a reply that arrives with another code, so it resolves. A lost connection is played
 * by rejecting with `Unreachable` instead.
 */
const refused = (msg: string) => Promise.resolve({ code: 422, msg, data: null as never })
const person = (staff_id: number, real_name: string) => ({ staff_id, real_name })
const picture = { file_name: '票.png', file_path: 'a/1', full_file_path: 'http://old/a/1' }
const send = vi.fn<RequestForm<Trip>['send']>()

const form: RequestForm<Trip> = {
  type: 346,
  name: '出差',
  defaults: () => ({ start_time: '', end_time: '', remarks: '' }),
  fields: [],
  duration: ({ record: { start_time, end_time } }) => ({ start_time, end_time }),
  // Undefined while no day is known or it is 0; three counted days give `{ day: 3 }`, which
  // reaches the service as the condition.
  flow: ({ duration: { day } }) => (day ? { day } : undefined),
  send,
}
let scope = effectScope()
/**
 * Stopping the last scope ends the earlier page's watchers, as leaving the page does. A test that
 * puts a new scope in `scope` beforehand leaves the old page unstopped, which stands for a client
 * that ended without closing it.
 */
async function open() {
  scope.stop()
  scope = effectScope()
  const hooks = { validate: async () => true, filled: vi.fn(), sent: vi.fn() }
  const workflow = scope.run(() => useStandardApprovalWorkflow(form, hooks))!
  // The workflow starts loading by itself and sets `loading` before its first await, so this can
  // not pass before the load has begun.
  await vi.waitFor(() => expect(workflow.state.loading).toBe(false))
  return { ...workflow, ...hooks }
}
/** An answer that comes when the test says so. */
function later<T>() {
  // The promise runs its executor at once, so `answer` is set by the time the object below reads
  // it. This holds only while `reply` stands before `answer` there.
  let answer!: (reply: { code: number; msg: string; data: T }) => void
  return {
    reply: new Promise<{ code: number; msg: string; data: T }>((resolve) => (answer = resolve)),
    answer,
  }
}

beforeEach(() => {
  // Also drops the implementations and unused one-time answers, so every default has to be given
  // again below.
  vi.resetAllMocks()
  // Serves both as the form's settings and as the answer about the flow. Unless a test says
  // otherwise, approver 2 and copy 5 are therefore what gets sent.
  const settings = {
    is_self_process: 1,
    default_approver: [person(2, '林晓峰')],
    default_cc: [person(5, '赵雅婷')],
  }
  vi.mocked(api.fetchInitiateApprovalForm).mockImplementation(() => ok(settings))
  vi.mocked(api.fetchApprovalDraft).mockImplementation(() => ok({}))
  vi.mocked(api.fetchApprovalDraftList).mockImplementation(() => ok([]))
  vi.mocked(api.calculateDuration).mockImplementation(() => ok({ hour: 8, day: 1 }))
  vi.mocked(api.fetchApprovalFlow).mockImplementation(() => ok(settings))
  vi.mocked(api.fetchMyInitiateApproval).mockImplementation(() => ok({ data: [], total: 0 }))
  vi.mocked(resubmitApproval).mockImplementation(() => ok(null))
  vi.mocked(api.annexSave).mockImplementation(() => ok(null))
  vi.mocked(api.deleteApprovalDraftById).mockImplementation(() => ok(null))
  send.mockImplementation(() => ok({ staff_approval_id: 90 }))
})

describe('a request form', () => {
  it('sends to the approvers of what it holds, however late the answers come', async () => {
    const { state, submitForm } = await open()
    const [first, second] = [later<{ hour: number; day: number }>(), later<{ hour: number; day: number }>()]
    // One-time answers are handed out in the order of asking: `first` belongs to the end '2',
    // `second` to the end '3'.
    vi.mocked(api.calculateDuration).mockReturnValueOnce(first.reply).mockReturnValueOnce(second.reply)
    // The approver's id is the number of days asked about, so `approved_by` tells which length was
    // used: '3' for the newest, '2' for the outdated one.
    vi.mocked(api.fetchApprovalFlow).mockImplementation(({ condition }) =>
      ok({ default_approver: [person(JSON.parse(condition).day, '按天数')], default_cc: [] }),
    )
    Object.assign(state.record, { start_time: '1', end_time: '2' })
    // Vue gathers changes made in one tick. Without this pause the end '2' would never be asked
    // about, and there would be no older answer to come late.
    await nextTick()
    state.record.end_time = '3'
    // Not awaited yet: `submitForm` waits for the questions to settle, and their answers are given
    // only further down.
    const sending = submitForm()
    await vi.waitFor(() => expect(api.calculateDuration).toHaveBeenCalledTimes(2))
    // The newer answer comes first. The older one, two days, arrives after it and must not take
    // its place.
    second.answer({ code: 200, msg: '', data: { hour: 24, day: 3 } })
    first.answer({ code: 200, msg: '', data: { hour: 16, day: 2 } })
    await sending
    expect(send).toHaveBeenCalledExactlyOnceWith(
      expect.objectContaining({ approved_by: '3', cc: '', end_time: '3' }),
    )
  })

  it('is there again half written after the window or the session has ended, until it is sent or closed', async () => {
    const write = async (remarks: string) => {
      const page = await open()
      page.state.record.remarks = remarks
      await vi.waitFor(() => expect(Object.keys(localStorage).join()).toContain('halfWritten.request.346'))
      return page
    }
    await write('回家探亲')
    // With a new scope here, `open` stops that empty one and the page just written in is never
    // closed. Clearing `secureStorage` plays the end of the session, which the kept text must
    // outlive.
    scope = effectScope()
    secureStorage.clear()
    const again = await open()
    expect(again.state.record.remarks).toBe('回家探亲')
    expect(message.toast.success).toHaveBeenCalledExactlyOnceWith('已恢复上次填写的内容')
    // This `open` does stop the page before it, so closing in the ordinary way drops the text and
    // the form is blank.
    expect((await open()).state.record.remarks).toBe('')

    const { submitForm } = await write('参加展会')
    await submitForm()
    scope = effectScope()
    expect((await open()).state.record.remarks).toBe('')
  })

  it('keeps the approvers that the company has fixed, whatever the form holds', async () => {
    const fixed = [person(2, '林晓峰')]
    vi.mocked(api.fetchInitiateApprovalForm).mockReturnValueOnce(
      ok({ is_self_process: 0, default_approver: fixed }),
    )
    const { state } = await open()
    Object.assign(state.record, { start_time: '1', end_time: '2' })
    await vi.waitFor(() => expect(state.duration).toEqual({ hour: 8, day: 1 }))
    // Emptying the ends takes the length away again, a second moment at which the approvers could
    // have been replaced.
    Object.assign(state.record, { start_time: '', end_time: '' })
    await vi.waitFor(() => expect(state.duration).toEqual({}))
    expect(state.approvers).toEqual(fixed)
    expect(api.fetchApprovalFlow).not.toHaveBeenCalled()
  })

  it('keeps whom the applicant has chosen when the approvers are asked anew', async () => {
    const { state } = await open()
    // An open place has staff id 0 until the applicant fills it. Its title carries the day, which
    // shows from which answer the place comes.
    const place = (day: number) => ({ ...person(0, '发起人自选'), approved_by: 3, node_title: `第${day}天` })
    vi.mocked(api.fetchApprovalFlow).mockImplementation(({ condition }) => {
      const { day } = JSON.parse(condition)
      return ok({ default_approver: [person(day, '按天数'), place(day)], default_cc: [person(5, '赵雅婷')] })
    })
    Object.assign(state.record, { start_time: '1', end_time: '2' })
    await vi.waitFor(() => expect(state.approvers).toHaveLength(2))
    state.approvers = [state.approvers[0]!, { ...person(7, '交接人'), approved_by: 3 }]
    state.approvers.push({ ...person(8, '加的'), approved_by: -1 })
    state.copies.push({ ...person(9, '抄送'), approved_by: -1 })
    vi.mocked(api.calculateDuration).mockImplementation(() => ok({ hour: 16, day: 2 }))
    state.record.end_time = '3'
    // The first approver's id is the day, so 2 means that the answer for the new length has
    // arrived.
    await vi.waitFor(() => expect(state.approvers[0]!.staff_id).toBe(2))
    // 2 comes from the new answer, 7 stays in the place he was chosen for, and 8, who was added,
    // stays behind them.
    expect(state.approvers.map(({ staff_id }) => staff_id)).toEqual([2, 7, 8])
    // The place itself is taken from the new answer; only the person in it is carried over.
    expect(state.approvers[1]!.node_title).toBe('第2天')
    expect(state.copies.map(({ staff_id }) => staff_id)).toEqual([5, 9])
  })

  it('asks what a field leads to, and sends under the applicant what is made of the whole', async () => {
    interface Change {
      applicant: number
      post: string
    }
    const ask = vi.fn(({ staff_id }: { staff_id: number }) => ok({ post_name: `岗位${staff_id}` }))
    const change: RequestForm<Change, { who: { post_name: string } }> = {
      type: 323,
      name: '异动',
      // Applicant 0 makes `of` give undefined, so there is nothing to ask about until somebody is
      // chosen.
      defaults: () => ({ applicant: 0, post: '' }),
      asks: {
        who: { of: ({ record }) => (record.applicant ? { staff_id: record.applicant } : undefined), ask },
      },
      fields: [],
      leaders: ({ record }) => ({ staff_id: record.applicant }),
      payload: ({ record, answers }) => ({ applicant: record.applicant, from: answers.who?.post_name }),
      send: vi.fn(() => ok({ staff_approval_id: 91 })),
    }
    vi.mocked(api.fetchInitiateApprovalForm).mockImplementation(() => ok({ is_self_process: 0 }))
    // Leader ids are ten times the staff id: applicant 6 leads to approver 60.
    vi.mocked(api.fetchApprovalHeaderList).mockImplementation(({ staff_id }) =>
      ok([person(Number(staff_id) * 10, '上级')]),
    )
    // `open` is bound to the other form, so this one runs in whatever scope is current. That must
    // still be active, since a stopped scope's `run` returns undefined.
    const hooks = { validate: async () => true, filled: vi.fn(), sent: vi.fn() }
    const { state, submitForm } = scope.run(() => useStandardApprovalWorkflow(change, hooks))!
    await vi.waitFor(() => expect(state.ready).toBe(true))
    Object.assign(state.record, { applicant: 6, file_img: [picture] })
    await submitForm()
    const payload = { applicant: 6, from: '岗位6', approved_by: '60', cc: '' }
    // The whole payload is compared, so this also shows that `file_img` does not travel with it;
    // pictures go through `annexSave`.
    expect(change.send).toHaveBeenCalledExactlyOnceWith({ ...payload, call_number: expect.any(String) })
    // The applicant, 6, goes before the signed-in staff 3.
    expect(vi.mocked(api.annexSave).mock.lastCall![0].staff_id).toBe(6)
  })

  it('makes one draft, though the answer to the first try was lost', async () => {
    const { state, getSetDraft } = await open()
    state.record.remarks = '回家'
    vi.mocked(api.saveApprovalDraft).mockRejectedValueOnce(new Unreachable('offline'))
    await getSetDraft()
    // What the first try carried is put in the draft list below, as if the service had stored it
    // and only its answer was lost.
    const { content } = vi.mocked(api.saveApprovalDraft).mock.lastCall![0]
    const draft = { staff_approval_draft_id: 4, title: '', create_time: '', update_time: '刚才' }
    vi.mocked(api.fetchApprovalDraftList).mockImplementation(() =>
      ok([{ ...draft, content: JSON.parse(content) }]),
    )
    vi.mocked(api.saveApprovalDraft).mockImplementation(() => ok(draft))
    state.record.remarks = '回家探亲'
    await getSetDraft()
    // The draft found in the list is written over. A draft_id of 0 would have made a second one.
    expect(vi.mocked(api.saveApprovalDraft).mock.lastCall![0].draft_id).toBe(4)
  })

  it('has the end chosen again when the service refuses the stretch', async () => {
    const { state } = await open()
    vi.mocked(api.calculateDuration).mockReturnValueOnce(refused('结束时间必须晚于开始时间'))
    Object.assign(state.record, { start_time: '2', end_time: '1' })
    await vi.waitFor(() => expect(state.record.end_time).toBe(''))
    expect(state.duration).toEqual({})
    expect(message.toast.error).toHaveBeenCalledWith('结束时间必须晚于开始时间')
  })

  it('sends no copy to whom was taken out after a refusal', async () => {
    const { state, submitForm } = await open()
    // After a refusal `submitForm` returns before it forgets or reloads anything, so the same form
    // can be changed and sent again.
    send.mockReturnValueOnce(refused('余额不足'))
    await submitForm()
    expect(send).toHaveBeenLastCalledWith(expect.objectContaining({ approved_by: '2', cc: '5' }))
    expect(message.toast.error).toHaveBeenCalledWith('余额不足')
    state.copies = []
    await submitForm()
    expect(send).toHaveBeenLastCalledWith(expect.objectContaining({ cc: '' }))
  })

  it('waits until somebody is chosen for every open place', async () => {
    const { state, submitForm } = await open()
    state.approvers = [{ staff_id: 0, real_name: '发起人自选', approved_by: 3 }]
    await submitForm()
    expect(send).not.toHaveBeenCalled()
    expect(message.toast.error).toHaveBeenCalledWith('请选择自选审批人')
  })

  it('is sent only after the person has said that what looks like a slip is none', async () => {
    form.doubt = () => '降薪吗？'
    // `form` is shared by the tests, so the doubt has to go even when this one fails; otherwise
    // later sends would stop at the question.
    onTestFinished(() => void delete form.doubt)
    const { submitForm } = await open()
    for (const isMeant of [false, true]) {
      vi.mocked(message.confirm).mockResolvedValueOnce(isMeant)
      await submitForm()
      // The number of sends so far: 0 after the first answer, no, and 1 after the second, yes.
      expect(send).toHaveBeenCalledTimes(Number(isMeant))
    }
    expect(message.confirm).toHaveBeenCalledWith('降薪吗？')
  })

  it('is sent once, even when its files can not be attached', async () => {
    const { state, submitForm, sent } = await open()
    state.record.file_img = [picture]
    // The request itself has gone out by now. Only attaching fails, so the form must still be
    // emptied, or the person would send it twice.
    vi.mocked(api.annexSave).mockRejectedValueOnce(new Unreachable('offline'))
    await submitForm()
    expect(vi.mocked(message.alert).mock.lastCall![0]).toMatch(/^文件上传失败,原因:/)
    expect(showSubmitSuccess).not.toHaveBeenCalled()
    expect(sent).toHaveBeenCalledOnce()
    expect(state).toMatchObject({ tab: 'records', record: { file_img: [] } })
    // The service gets the path alone; what is kept for another time can still be opened.
    const { file_name, file_path } = picture
    expect(vi.mocked(api.annexSave).mock.lastCall![0].file_img).toEqual([{ file_name, file_path }])
    expect(vi.mocked(resubmitApproval).mock.lastCall![0].file_img).toEqual([picture])
  })

  it('makes a request again beside its drafts, and keeps what is written meanwhile', async () => {
    const draft = { staff_approval_draft_id: 7, update_time: '昨天', content: { remarks: '草稿' } }
    vi.mocked(api.fetchApprovalDraft).mockImplementation(() => ok(draft))
    vi.mocked(api.fetchNewApproval).mockImplementation(() =>
      ok({ update_time: '上周', init_post: { remarks: '上次', approved_by: '9', cc: '9' } }),
    )
    vi.mocked(api.saveApprovalDraft).mockImplementation(() => ok({ staff_approval_draft_id: 8 }))
    const { state, againSubmit, getSetDraft, submitForm, refresh } = await open()
    expect(state.record.remarks).toBe('草稿')
    await againSubmit(55)
    expect([state.record.remarks, state.savedAt]).toEqual(['上次', '上周'])
    await submitForm()
    // Draft 7 was there first, but the form was then filled from an earlier request, so sending
    // has no draft of its own to remove.
    expect(api.deleteApprovalDraftById).not.toHaveBeenCalled()
    // The 9s stored in the earlier request are not reused; who approves comes from today's
    // settings.
    expect(send).toHaveBeenLastCalledWith(expect.objectContaining({ approved_by: '2', cc: '5' }))

    await againSubmit(55)
    state.record.remarks = '改过'
    await getSetDraft()
    expect(message.choose).not.toHaveBeenCalled()
    expect(state.record.remarks).toBe('改过')
    state.record.remarks = '又改过'
    // Not by hand, and there is no error to recover from, so this refresh must leave the form
    // alone.
    await refresh(false)
    expect(state.record.remarks).toBe('又改过')
    await submitForm()
    expect(api.deleteApprovalDraftById).toHaveBeenCalledExactlyOnceWith({ draft_id: 8 })
  })

  it.each(['being written', 'being sent'])(
    'makes the chosen request again; what was %s when the client ended waits among the drafts',
    async (doing) => {
      /** The client as it starts, which may end whatever it is doing. */
      async function begin() {
        // Drops the loaded modules, so the import below starts with nothing in memory, and only
        // what is in storage carries over.
        vi.resetModules()
        scope = effectScope()
        const { useStandardApprovalWorkflow } = await import('./workflow.ts')
        const hooks = { validate: async () => true, filled: vi.fn(), sent: vi.fn() }
        return scope.run(() => useStandardApprovalWorkflow(form, hooks))!
      }
      const half = () => vi.waitFor(() => expect(Object.keys(localStorage).join()).toContain('halfWritten.'))
      const { state, submitForm } = await begin()
      await vi.waitFor(() => expect(state.loading).toBe(false))
      state.record.remarks = '写到一半'
      await half()
      // A send that never answers leaves the request under way when the client ends.
      send.mockReturnValueOnce(new Promise(() => {}))
      if (doing === 'being sent') void submitForm()
      await vi.waitFor(() => expect(send).toHaveBeenCalledTimes(Number(doing === 'being sent')))

      vi.mocked(api.fetchNewApproval).mockImplementation(() => ok({ init_post: { remarks: '上次' } }))
      // The left text can not be put aside, so `start` brings it back in place of the chosen
      // request and nothing is lost.
      vi.mocked(api.saveApprovalDraft).mockReturnValueOnce(refused('草稿箱已满'))
      const full = await begin()
      await full.againSubmit(55)
      expect(full.state.record.remarks).toBe('写到一半')
      // The restored text has to be in storage again before the next start, which could not find
      // it otherwise.
      await half()

      vi.mocked(api.saveApprovalDraft).mockImplementation(() => ok({ staff_approval_draft_id: 8 }))
      const chosen = await begin()
      await chosen.againSubmit(55)
      expect(chosen.state.record.remarks).toBe('上次')
      const { content } = vi.mocked(api.saveApprovalDraft).mock.lastCall![0]
      expect(JSON.parse(content)).toMatchObject({ remarks: '写到一半' })
      expect(message.toast.success).toHaveBeenLastCalledWith('之前填写的内容已存入草稿箱')
      // What is saved now is a draft of its own.
      await chosen.getSetDraft()
      expect(vi.mocked(api.saveApprovalDraft).mock.lastCall![0].draft_id).toBe(0)
    },
  )

  // 'cancel' writes over draft 7, 'ok' makes a new one under 0, and null saves nothing, so there
  // is no last call. As 0 is a valid place, `getSetDraft` compares with undefined.
  it.each([
    ['cancel', 7],
    ['ok', 0],
    [null, undefined],
  ] as const)('asks what to do with the draft it came from: %s', async (answer, draft_id) => {
    vi.mocked(api.fetchApprovalDraft).mockImplementation(() =>
      ok({ staff_approval_draft_id: 7, content: {} }),
    )
    vi.mocked(api.saveApprovalDraft).mockImplementation(() => ok({ staff_approval_draft_id: 7 }))
    const { getSetDraft } = await open()
    vi.mocked(message.choose).mockResolvedValueOnce(answer)
    await getSetDraft()
    expect(vi.mocked(api.saveApprovalDraft).mock.lastCall?.[0].draft_id).toBe(draft_id)
  })

  it('puts what somebody comes with over what the form is loaded with', async () => {
    scope.stop()
    scope = effectScope()
    const hooks = { validate: async () => true, filled: vi.fn(), sent: vi.fn() }
    const { state, bring } = scope.run(() => useStandardApprovalWorkflow(form, hooks))!
    // The form is still loading, so the values wait, and `load` puts them in after it has filled
    // the record.
    bring({ start_time: '2027-03-12 09:00' })
    await vi.waitFor(() => expect(state.loading).toBe(false))
    expect(state.record.start_time).toBe('2027-03-12 09:00')
    // Nothing was written by hand, so no draft has to be saved first and the change is made before
    // `bring` reaches an await.
    bring({ start_time: '2027-03-13 09:00' })
    expect(state.record.start_time).toBe('2027-03-13 09:00')
  })

  it('leaves what is written about something else among the drafts, and goes on with it when it is wanted again', async () => {
    const { state, bring } = await open()
    const drafts: ApprovalDraft[] = []
    vi.mocked(api.saveApprovalDraft).mockImplementation(({ content }) => {
      const draft = { staff_approval_draft_id: 7, title: '', create_time: '', update_time: '刚才' }
      drafts.push({ ...draft, content: JSON.parse(content) })
      return ok(draft)
    })
    vi.mocked(api.fetchApprovalDraftList).mockImplementation(() => ok([...drafts]))
    const [first, second] = [{ start_time: '2027-03-12 09:00' }, { start_time: '2027-03-13 09:00' }]

    state.record.remarks = '手机没电'
    // `start_time` was still empty, so the values join what is written instead of replacing it.
    await bring(first)
    expect(state.record).toMatchObject({ ...first, remarks: '手机没电' })
    // When the draft can not be saved, the error leaves `turnTo` before the form is filled anew,
    // and the first subject stays.
    vi.mocked(api.saveApprovalDraft).mockReturnValueOnce(refused('草稿箱已满'))
    await bring(second)
    expect(message.toast.error).toHaveBeenCalledExactlyOnceWith('草稿箱已满')
    expect(state.record).toMatchObject({ ...first, remarks: '手机没电' })
    await bring(second)
    expect(state).toMatchObject({ record: { ...second, remarks: '' }, drafts: 1 })
    await bring(first)
    expect(state.record).toMatchObject({ ...first, remarks: '手机没电' })
    // Nothing was written by hand about the second subject, so leaving it adds no draft.
    expect(drafts).toHaveLength(1)
  })

  it('says why it can not be filled in, and may be tried again; drafts it can do without', async () => {
    // Refused once only, so the second load finds the settings. The drafts fail both times and
    // must not keep the form from becoming ready.
    vi.mocked(api.fetchInitiateApprovalForm).mockReturnValueOnce(refused('该审批已停用'))
    vi.mocked(api.fetchApprovalDraft).mockRejectedValue(new Unreachable('offline'))
    vi.mocked(api.fetchApprovalDraftList).mockRejectedValue(new Unreachable('offline'))
    const { state, refresh } = await open()
    expect(state).toMatchObject({ error: '该审批已停用', ready: false, loading: false })
    await refresh(false)
    expect(state).toMatchObject({ error: '', ready: true })
  })
})
