import type { Id } from '@bridge'
import { reactive } from 'vue'
import { useChanges } from '@/core/news.ts'
import { failureText, type ServiceReply } from '@/core/http.ts'
import { currentStaff } from '@/core/session.ts'
import { showSubmitSuccess } from '@/core/utils.ts'
import { alert, confirm, toast } from '@/core/message.ts'
import { sayRestored } from '@/kit/half-written.ts'
import { useUnsaved } from '@/kit/unsaved.ts'
import { fetchInitiateApprovalForm, fetchNewApproval } from '../api.ts'
import { labelOf } from '../labels.ts'
import type { ApprovalDraft } from '../types.ts'
import { isOpenPlace } from './approvers.ts'
import { blankRecord, useContent } from './content.ts'
import { useDrafts } from './drafts.ts'
import { usePeople } from './people.ts'
import { useQuestions } from './questions.ts'
import type { Attached, RequestForm, Workflow } from './request-form.ts'
import { agrees, isUnderWay, sendOnce, takeUnsent } from './sending.ts'
import { useWriting } from './writing.ts'

interface Hooks {
  /** Whether all that must be filled in is; shows what isn't. */
  validate(): Promise<boolean>
  filled(): void
  sent(): void
}

const sayUnsent = () => toast.warning('上次的申请没有发出，内容已恢复')
const PUT_ASIDE = '之前填写的内容已存入草稿箱'
function tellFailure(error: unknown) {
  const text = failureText(error)
  if (text) toast.error(text)
}

/**
 * What all request forms do: load, fill from a draft or an earlier request, find out who approves, keep drafts
 * and send. What somebody is writing is never replaced without asking.
 */
export function useStandardApprovalWorkflow<R extends object, A extends object>(
  form: RequestForm<R, A>,
  { validate, filled, sent }: Hooks,
) {
  const { type, template_id = 0 } = form
  const kind = { type, template_id }
  const fetchSettings = form.source?.settings ?? (() => fetchInitiateApprovalForm({ type }))

  const state = reactive({
    tab: 'form',
    record: blankRecord(form),
    settings: {},
    answers: {},
    duration: {},
    steps: [],
    approvers: [],
    copies: [],
    drafts: 0,
    savedAt: '',
    ready: false,
    loading: false,
    doing: '',
    error: '',
    label: (field, own) => labelOf(state.settings.system_field_naming, field, own),
  } satisfies Workflow<R, A>) as Workflow<R, A>
  const content = useContent(form, state)
  const drafts = useDrafts(kind, state)
  const writing = useWriting(state)

  // What is on its way is written down there.
  const half = useUnsaved<Partial<ApprovalDraft>>(
    `request.${type}.${template_id}`,
    () =>
      writing.isTouched() && !isUnderWay(kind)
        ? { content: content.forDraft(), staff_approval_draft_id: drafts.own(), update_time: state.savedAt }
        : undefined,
    { asks: writing.isTouched },
  )

  const questions = useQuestions(form, state, writing.fillIn)
  const people = usePeople(form, state)

  let newest = 0
  function keepKnown(reply?: ServiceReply<Partial<A>>) {
    Object.assign(state.answers, reply?.data)
    changes.saw(reply?.sources)
  }
  /** What the form was told may change while somebody writes; that stays. */
  const changes = useChanges(
    async () => {
      const mine = newest
      const reply = await form.load?.().catch(() => undefined)
      if (mine === newest && reply?.code === 200) keepKnown(reply)
    },
    () => state.loading,
  )

  /** The request that is made again. */
  let staff_approval_id_again: Id = 0
  /** From an earlier run of the client, and kept nowhere else: what was being written, or what could not be sent. */
  let left: { draft: Partial<ApprovalDraft>; tell(): void } | undefined
  /** Loads the form anew, with what was to be filled in. */
  async function load() {
    const mine = ++newest
    state.loading = true
    try {
      if (isUnderWay(kind)) half.forget()
      // First what was sent earlier: its draft may have to go.
      const unsent = await takeUnsent(kind)
      if (unsent) left = { draft: { content: unsent }, tell: sayUnsent }
      const [known, settings, origin] = await Promise.all([
        form.load?.(),
        fetchSettings(),
        staff_approval_id_again ? fetchAgain() : drafts.latest(),
        drafts.count(),
      ])
      if (mine !== newest) return
      for (const reply of [known, settings]) if (reply && reply.code !== 200) throw reply
      keepKnown(known)
      Object.assign(state, { settings: settings.data ?? {}, error: '', ready: true })
      const begun = half.begin()
      if (begun) left = { draft: begun, tell: sayRestored }
      await start(origin)
    } catch (error) {
      if (mine === newest) state.error = failureText(error) || '加载失败'
    } finally {
      if (mine === newest) state.loading = false
    }
    await takeBrought()
  }
  /** What was left comes first. Whoever has chosen a certain request gets that, and finds the rest among his drafts. */
  async function start(origin: Partial<ApprovalDraft>) {
    const rest = left
    left = undefined
    if (!rest || (staff_approval_id_again && origin.content && (await putAside(rest.draft))))
      return fill(origin)
    fill(rest.draft)
    writing.startFrom('')
    rest.tell()
  }
  async function putAside({ content: draft = {}, staff_approval_draft_id = 0 }: Partial<ApprovalDraft>) {
    try {
      await drafts.save(draft, staff_approval_draft_id, PUT_ASIDE)
      await drafts.count()
      return true
    } catch (error) {
      tellFailure(error)
      return false
    }
  }
  async function fetchAgain(): Promise<Partial<ApprovalDraft>> {
    const { code, data, msg } = await fetchNewApproval({ staff_approval_id: staff_approval_id_again })
    if (code === 200 && data?.init_post) return { content: data.init_post, update_time: data.update_time }
    toast.error(msg && code !== 200 ? msg : '该申请无法再次提交')
    return {}
  }
  function fill(origin: Partial<ApprovalDraft>) {
    state.record = content.recordOf(origin.content ?? {})
    people.startOver()
    form.restore?.(state)
    drafts.follow(origin)
    writing.startFrom()
    filled()
  }

  /** What somebody who sent the person here has filled in. It waits until nothing else is going on. */
  let brought: Partial<R> | undefined
  async function bring(values: Partial<R>) {
    state.tab = 'form'
    brought = values
    await takeBrought()
  }
  async function takeBrought() {
    const values = brought
    if (!values || !state.ready || state.error || state.loading || state.doing) return
    brought = undefined
    await alone('saving', () => turnTo(values))()
  }
  /** What is written about something else stays as a draft; what was written about this comes back. */
  async function turnTo(values: Partial<R>) {
    if (agrees(values, state.record)) return
    if (Object.keys(values).some((key) => state.record[key as keyof R])) {
      if (writing.isTouched()) await saveDraft(drafts.own(), PUT_ASIDE)
      fill(drafts.about(values) ?? {})
    }
    writing.fillIn(() => Object.assign(state.record, values))
  }

  async function againSubmit(staff_approval_id: Id) {
    state.tab = 'form'
    if (!(await writing.mayReplace())) return
    staff_approval_id_again = staff_approval_id
    await load()
  }
  async function useDraft(draft: ApprovalDraft) {
    state.tab = 'form'
    if (!(await writing.mayReplace())) return
    staff_approval_id_again = 0
    fill(draft)
  }
  async function draftDeleted(id: Id) {
    if (String(id) === String(drafts.own())) {
      drafts.follow({})
      if (!writing.isTouched()) return load()
    }
    await drafts.count()
  }
  /** By hand it starts over; otherwise only a form that could not be shown is tried again. */
  async function refresh(byHand: boolean) {
    if (state.doing) return
    if (state.error || (byHand && (await writing.mayReplace()))) await load()
  }

  async function getSetDraft() {
    const over = await drafts.choosePlace()
    if (over !== undefined) await saveDraft(over, '保存成功')
  }
  /** What is written meanwhile stays; a reload later brings back this draft. */
  async function saveDraft(over: Id, done: string) {
    const saved = writing.text()
    await drafts.save(content.forDraft(), over, done)
    staff_approval_id_again = 0
    writing.startFrom(saved)
    half.keep()
    await drafts.count()
  }

  async function submitForm() {
    // What the form shows must belong to what is sent.
    const isKnown = (await questions.settled()) && (await people.settled())
    if (!(await validate())) return toast.error('请注意填写上方必填项')
    if (!isKnown) return
    if (state.approvers.some(isOpenPlace)) return toast.error('请选择自选审批人')
    const doubt = form.doubt?.(state)
    if (doubt && !(await confirm(doubt))) return

    const { file, file_img, applicant } = state.record as Attached & { applicant?: Id }
    const staff_id = applicant || (currentStaff()?.staff_id ?? 0)
    const { refused, lost, isEarlier } = await sendOnce(
      { kind, payload: content.forSending(), attached: { file, file_img }, staff_id, draft_id: drafts.own() },
      form.send,
    )
    if (refused !== undefined) return toast.error(refused)
    half.forget()

    // It has been sent, whatever becomes of the rest.
    const box = { title: '温馨提示', ok: '确认' }
    if (lost !== undefined) await alert(`文件上传失败,原因:${lost}`, box)
    else if (!isEarlier) await showSubmitSuccess()
    staff_approval_id_again = 0
    sent()
    if (isEarlier) {
      drafts.follow({})
      return alert('刚才的申请已经发出，之后的修改不在其中。如需修改，请先撤销它，再重新发起。', box)
    }
    state.tab = 'records'
    await load()
  }

  /** One thing at a time; failures are told. */
  const alone = (doing: 'saving' | 'sending', work: () => Promise<unknown>) => async () => {
    if (state.doing) return
    state.doing = doing
    try {
      await work()
    } catch (error) {
      tellFailure(error)
    } finally {
      state.doing = ''
    }
    await takeBrought()
  }

  void load()
  return {
    state,
    extras: content.extras,
    load,
    refresh,
    bring,
    againSubmit,
    useDraft,
    gistOf: content.gistOf,
    draftDeleted,
    getSetDraft: alone('saving', getSetDraft),
    submitForm: alone('sending', submitForm),
  }
}
