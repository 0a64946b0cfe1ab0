import type { Id } from '@bridge'
import { reactive } from 'vue'
import { failureText } from '@/core/http.ts'
import { currentStaff } from '@/core/session.ts'
import { showSubmitSuccess } from '@/core/utils.ts'
import { alert, choose, confirm, toast } from '@/core/message.ts'
import type { StoredFile } from '@/kit/files/stored-files.ts'
import { resubmitApproval } from './resubmit.ts'
import {
  annexSave,
  calculateDuration,
  delDraft,
  fetchApprovalDraft,
  fetchApprovalDraftList,
  fetchApprovalFlow,
  fetchInitiateApprovalForm,
  fetchNewApproval,
  saveApprovalDraft,
} from '../api.ts'
import { labelOf } from '../labels.ts'
import type { ApprovalDraft, ApproverEntry } from '../types.ts'
import { useAnswer } from './answer.ts'
import { idsOf, isOpenPlace } from './approvers.ts'
import type { Attached, Filling, RequestForm } from './request-form.ts'

export interface Workflow<R extends object, L extends object> extends Filling<R, L> {
  tab: 'form' | 'records'
  approvers: ApproverEntry[]
  /** Who gets a copy. */
  copies: ApproverEntry[]
  /** How many drafts of this kind there are. */
  drafts: number
  /** When the draft or request that the form was filled from was saved. */
  savedAt: string
  /** It has been loaded once. */
  ready: boolean
  loading: boolean
  /** What the person has asked for and waits for. */
  doing: '' | 'saving' | 'sending'
  /** Why there is nothing to fill in. */
  error: string
}
interface Hooks {
  /** Whether all that must be filled in is; shows what isn't. */
  validate(): Promise<boolean>
  filled(): void
  sent(): void
}

/**
 * What all request forms do: load, fill from a draft or an earlier request, find out who approves, keep drafts
 * and send. What somebody is writing is never replaced without asking.
 */
export function useStandardApprovalWorkflow<R extends object, L extends object>(
  form: RequestForm<R, L>,
  { validate, filled, sent }: Hooks,
) {
  const { type } = form
  const kind = { type, template_id: 0 }
  const blank = () => ({ ...form.defaults(), file: [], file_img: [] }) as R & Attached

  const state = reactive({
    tab: 'form',
    record: blank(),
    settings: {},
    lists: {},
    duration: {},
    approvers: [],
    copies: [],
    drafts: 0,
    savedAt: '',
    ready: false,
    loading: false,
    doing: '',
    error: '',
    label: (field, own) => labelOf(state.settings.system_field_naming, field, own),
  } satisfies Workflow<R, L>) as Workflow<R, L>

  /** The draft that the form came from, and the request that is made again. */
  let draft_id: Id = 0
  let staff_approval_id_again: Id = 0
  let newest = 0
  let untouched = JSON.stringify(state.record)
  const isTouched = () => JSON.stringify(state.record) !== untouched
  const mayReplace = async () =>
    !isTouched() || (await confirm('当前填写的内容尚未保存，继续后将被替换。', { ok: '继续' }))

  const length = useAnswer(
    () => form.duration?.(state),
    (stretch) => calculateDuration({ ...stretch, type }),
    {
      take: (duration) => (state.duration = duration),
      none: () => (state.duration = {}),
      // The end has to be chosen again.
      failed: () => Object.assign(state.record, { end_time: '' }),
    },
  )
  const round = reactive({ fills: 0 })
  const flow = useAnswer(
    () => {
      const condition = Number(state.settings.is_self_process) ? form.flow?.(state) : undefined
      return condition && { condition: JSON.stringify(condition), ...round }
    },
    ({ condition }) => fetchApprovalFlow({ approval_type: type, condition }),
    { take: ({ default_approver, default_cc }) => setPeople(default_approver, default_cc) },
  )
  function setPeople(approvers: ApproverEntry[] = [], copies: ApproverEntry[] = []) {
    Object.assign(state, { approvers, copies })
  }

  /** Loads the form anew, with what was to be filled in. */
  async function load() {
    const mine = ++newest
    state.loading = true
    try {
      const [lists, settings, origin] = await Promise.all([
        form.load?.(),
        fetchInitiateApprovalForm({ type }),
        fetchOrigin(),
        countDrafts(),
      ])
      if (mine !== newest) return
      if (settings.code !== 200) throw settings
      Object.assign(state, { lists: lists ?? {}, settings: settings.data ?? {}, error: '', ready: true })
      setPeople(state.settings.default_approver, state.settings.default_cc)
      fill(origin)
    } catch (error) {
      if (mine === newest) state.error = failureText(error) || '加载失败'
    } finally {
      if (mine === newest) state.loading = false
    }
  }
  /** The request to be made again, else the latest draft. */
  async function fetchOrigin(): Promise<Partial<ApprovalDraft>> {
    const staff_approval_id = staff_approval_id_again
    if (!staff_approval_id) {
      const reply = await fetchApprovalDraft(kind).catch(() => undefined)
      return (reply?.code === 200 && reply.data) || {}
    }
    const { code, data, msg } = await fetchNewApproval({ staff_approval_id })
    if (code === 200 && data?.init_post) return { content: data.init_post, update_time: data.update_time }
    toast.error(msg && code !== 200 ? msg : '该申请无法再次提交')
    return {}
  }
  async function countDrafts() {
    const reply = await fetchApprovalDraftList(kind).catch(() => undefined)
    state.drafts = (reply?.code === 200 && reply.data?.length) || 0
  }

  /** Whoever was to approve or get a copy is not taken over: those are as the company has them now. */
  function fill({ content = {}, update_time = '', staff_approval_draft_id = 0 }: Partial<ApprovalDraft>) {
    const { approved_by: _approvers, cc: _copies, file, file_img, ...own } = content
    const filesOf = (list: unknown) => (Array.isArray(list) ? list : [])
    state.record = { ...blank(), ...own, file: filesOf(file), file_img: filesOf(file_img) } as R & Attached
    form.restore?.(state)
    draft_id = staff_approval_draft_id
    state.savedAt = update_time
    untouched = JSON.stringify(state.record)
    round.fills++
    filled()
  }

  async function againSubmit(staff_approval_id: Id) {
    state.tab = 'form'
    if (!(await mayReplace())) return
    staff_approval_id_again = staff_approval_id
    await load()
  }
  async function useDraft(draft: ApprovalDraft) {
    state.tab = 'form'
    if (!(await mayReplace())) return
    staff_approval_id_again = 0
    fill(draft)
  }
  async function draftDeleted(id: Id) {
    if (String(id) === String(draft_id)) {
      draft_id = 0
      state.savedAt = ''
      if (!isTouched()) return load()
    }
    await countDrafts()
  }
  /** By hand it starts over; otherwise only a form that could not be shown is tried again. */
  async function refresh(byHand: boolean) {
    if (state.doing) return
    if (state.error || (byHand && (await mayReplace()))) await load()
  }

  async function getSetDraft() {
    const answer =
      draft_id && (await choose('草稿箱已存在，是否覆盖还是另存为？', { ok: '另存为', cancel: '覆盖' }))
    if (answer === null) return
    const saved = JSON.stringify(state.record)
    const people = { approved_by: idsOf(state.approvers), cc: idsOf(state.copies) }
    const { code, data, msg } = await saveApprovalDraft({
      ...kind,
      content: JSON.stringify({ ...state.record, ...people }),
      draft_id: answer === 'cancel' ? draft_id : 0,
    })
    if (code !== 200) return toast.error(msg)
    toast.success('保存成功')
    // What was written meanwhile stays; a reload later brings back this draft.
    const latest = data?.update_time ? data : (await fetchApprovalDraft(kind)).data
    draft_id = data?.staff_approval_draft_id ?? latest?.staff_approval_draft_id ?? 0
    state.savedAt = latest?.update_time ?? ''
    staff_approval_id_again = 0
    untouched = saved
    await countDrafts()
  }

  async function submitForm() {
    // The approvers on screen must be those for what is sent.
    const known = (await length.settled()) && (await flow.settled())
    if (!(await validate())) return toast.error('请注意填写上方必填项')
    if (!known) return
    if (state.approvers.some(isOpenPlace)) return toast.error('请选择自选审批人')

    const { file, file_img, ...own } = state.record
    const payload = {
      ...(form.payload?.(own as unknown as R) ?? own),
      approved_by: idsOf(state.approvers),
      cc: idsOf(state.copies),
    }
    const { code, data, msg } = await form.send(payload)
    if (code !== 200) return toast.error(msg)

    // It has been sent, whatever becomes of the rest.
    const { staff_approval_id } = data
    const attached = { file, file_img }
    const [annex] = await Promise.allSettled([
      attach(staff_approval_id, attached),
      resubmitApproval({
        staff_approval_id,
        init_post: { ...payload, ...attached },
        ...attached,
        pagesType: type,
      }),
      draft_id ? delDraft({ draft_id }) : undefined,
    ])
    const lost = annex.status === 'fulfilled' ? annex.value : failureText(annex.reason)
    await (lost === undefined
      ? showSubmitSuccess()
      : alert(`文件上传失败,原因:${lost}`, { title: '温馨提示', ok: '确认' }))
    staff_approval_id_again = 0
    state.tab = 'records'
    sent()
    await load()
  }
  /** Why the files could not be attached, if so. */
  async function attach(staff_approval_id: Id, { file, file_img }: Attached): Promise<string | undefined> {
    if (!file.length && !file_img.length) return
    const staff_id = currentStaff()?.staff_id ?? 0
    const stored = { file: file.map(withoutAddress), file_img: file_img.map(withoutAddress) }
    const { code, msg } = await annexSave({ staff_approval_id, staff_id, ...stored })
    return code === 200 ? undefined : msg
  }

  /** One thing at a time; failures are told. */
  const alone = (doing: 'saving' | 'sending', work: () => Promise<unknown>) => async () => {
    if (state.doing) return
    state.doing = doing
    try {
      await work()
    } catch (error) {
      const text = failureText(error)
      if (text) toast.error(text)
    } finally {
      state.doing = ''
    }
  }

  void load()
  return {
    state,
    load,
    refresh,
    againSubmit,
    useDraft,
    draftDeleted,
    getSetDraft: alone('saving', getSetDraft),
    submitForm: alone('sending', submitForm),
  }
}

/** The address is the service's own and may change; it goes by the path. */
const withoutAddress = ({ full_file_path: _address, ...file }: StoredFile) => file
