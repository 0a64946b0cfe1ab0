import type { Id } from '@bridge'
import { computed, reactive } from 'vue'
import { useChanges } from '@/core/news.ts'
import { failureText, type ServiceReply } from '@/core/http.ts'
import { currentStaff } from '@/core/session.ts'
import { showSubmitSuccess } from '@/core/utils.ts'
import { alert, choose, confirm, toast } from '@/core/message.ts'
import { compact, customForm } from '@/kit/custom/form.ts'
import { type Field, fieldText, type FieldKind, itemsOf } from '@/kit/form/fields.ts'
import { sayRestored, useHalfWritten } from '@/kit/half-written.ts'
import { useUnsaved } from '@/kit/unsaved.ts'
import {
  calculateDuration,
  fetchApprovalDraft,
  fetchApprovalDraftList,
  fetchApprovalFlow,
  fetchApprovalHeaderList,
  fetchInitiateApprovalForm,
  fetchNewApproval,
  saveApprovalDraft,
} from '../api.ts'
import { labelOf } from '../labels.ts'
import type { ApprovalDraft, ApprovalFormSettings, ApproverEntry, ApproverStep } from '../types.ts'
import { useAnswer } from './answer.ts'
import { approverIds, isAdded, isOpenPlace, isPlace, renewed } from './approvers.ts'
import type { Ask, Attached, Filling, RequestForm } from './request-form.ts'
import { agrees, isUnderWay, sendOnce, takeUnsent } from './sending.ts'

export interface Workflow<R extends object, A extends object> extends Filling<R, A> {
  tab: 'form' | 'records'
  /** What the way consists of, where it is shown in steps. */
  steps: ApproverStep[]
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

/** What says little in a few words, or isn't the person's own. */
const UNTOLD: readonly FieldKind[] = ['shown', 'own', 'files', 'pictures']

export const fieldsOf = <R extends object, A extends object>(
  { fields }: RequestForm<R, A>,
  filling: Filling<R, A>,
): readonly Field<R>[] => (typeof fields === 'function' ? fields(filling) : fields)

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
  const {
    settings: fetchSettings = () => fetchInitiateApprovalForm({ type }),
    approvers: fetchApprovers = (condition: object) =>
      fetchApprovalFlow({ approval_type: type, condition: JSON.stringify(condition) }),
  } = form.source ?? {}
  const blank = () => ({ ...form.defaults(), file: [], file_img: [] }) as R & Attached

  const state = reactive({
    tab: 'form',
    record: blank(),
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

  /** The draft that the form came from, and the request that is made again. */
  let draft_id: Id = 0
  let staff_approval_id_again: Id = 0
  let newest = 0
  /** All that the person has filled in or chosen. */
  const written = () => {
    const people = [...state.approvers, ...state.copies]
    const own = people.filter((one) => isAdded(one) || (isPlace(one) && !isOpenPlace(one)))
    return JSON.stringify([state.record, approverIds(own)])
  }
  let untouched = written()
  const isTouched = () => written() !== untouched
  useUnsaved(isTouched)

  // What is on its way is written down there.
  const half = useHalfWritten<Partial<ApprovalDraft>>(`request.${type}.${template_id}`, written, () =>
    isTouched() && !isUnderWay(kind)
      ? { content: contentOfDraft(), staff_approval_draft_id: draft_id, update_time: state.savedAt }
      : undefined,
  )

  const mayReplace = async () =>
    !isTouched() || (await confirm('当前填写的内容尚未保存，继续后将被替换。', { ok: '继续' }))

  const length = useAnswer(
    () => {
      const stretch = form.duration?.(state)
      return stretch?.start_time && stretch.end_time ? stretch : undefined
    },
    (stretch) => calculateDuration({ ask_type: '', calculate: '', ...stretch, type }),
    {
      take: (duration) => (state.duration = duration),
      none: () => (state.duration = {}),
      failed(isRefusal) {
        state.duration = {}
        // Then the end has to be chosen again.
        if (isRefusal) Object.assign(state.record, { end_time: '' })
      },
    },
  )
  const asks = (form.asks ?? {}) as Record<string, Ask<Filling<R, A>, unknown>>
  const answers = Object.entries(asks).map(([name, { of, ask, take }]) => {
    const keep = (answer?: unknown) => Object.assign(state.answers, { [name]: answer })
    return useAnswer(() => of(state), ask as (question: object) => Promise<ServiceReply<unknown>>, {
      take(answer) {
        keep(answer)
        const isOwn = isTouched()
        take?.(answer, state)
        if (!isOwn) untouched = written()
      },
      none: keep,
      failed: () => keep(),
      // What is only shown is always as it is now; what was filled in from it is the person's.
      follows: !take,
    })
  })

  const round = reactive({ fills: 0 })
  const flow = useAnswer(
    () => {
      if (!state.ready) return
      const depends = Number(state.settings.is_self_process)
      const condition = depends ? form.flow?.(state) : undefined
      const whose = depends ? undefined : form.leaders?.(state)
      return (condition || whose) && { condition, whose, ...round }
    },
    async ({ condition, whose }) => {
      if (condition) return fetchApprovers(condition)
      const { data: default_approver, ...reply } = await fetchApprovalHeaderList({
        approval_type: type,
        ...whose,
      })
      return { ...reply, data: { default_approver, default_cc: state.settings.default_cc } }
    },
    { take: setPeople },
  )
  /** Whom the person has chosen himself stays. */
  function setPeople({ default_approver = [], default_cc = [], steps = [] }: ApprovalFormSettings) {
    const stepsFor = (copies: boolean) => steps.filter((step) => step.copies === copies)
    state.steps = steps
    state.approvers = renewed(default_approver, state.approvers, stepsFor(false))
    state.copies = renewed(default_cc, state.copies, stepsFor(true))
  }
  const peopleAsSent = () =>
    form.source?.people(state.steps, [...state.approvers, ...state.copies]) ?? {
      approved_by: approverIds(state.approvers),
      cc: approverIds(state.copies),
    }

  /** Fields that the company has added to a standard form. */
  const extras = computed(() => customForm(state.settings.custom_field?.fields, 'extra'))
  function extrasAsSent() {
    const custom = extras.value.write(state.record.custom ?? {})
    return custom.length ? { custom: JSON.stringify(custom), fullStructure: compact(custom) } : {}
  }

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

  /** Loads the form anew, with what was to be filled in. */
  async function load() {
    const mine = ++newest
    state.loading = true
    try {
      if (isUnderWay(kind)) half.forget()
      // First what was sent earlier: its draft may have to go.
      const unsent = await takeUnsent(kind)
      const [known, settings, origin] = await Promise.all([
        form.load?.(),
        fetchSettings(),
        unsent ? { content: unsent } : fetchOrigin(),
        countDrafts(),
      ])
      if (mine !== newest) return
      for (const reply of [known, settings]) if (reply && reply.code !== 200) throw reply
      keepKnown(known)
      Object.assign(state, { settings: settings.data ?? {}, error: '', ready: true })
      const left = half.begin()
      fill(left ?? origin)
      // Neither is kept anywhere else.
      if (left ?? unsent) untouched = ''
      if (left) sayRestored()
      if (unsent) toast.warning('上次的申请没有发出，内容已恢复')
    } catch (error) {
      if (mine === newest) state.error = failureText(error) || '加载失败'
    } finally {
      if (mine === newest) state.loading = false
    }
    await takeBrought()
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
  let drafts: readonly ApprovalDraft[] = []
  async function countDrafts() {
    const reply = await fetchApprovalDraftList(kind).catch(() => undefined)
    drafts = (reply?.code === 200 && reply.data) || []
    state.drafts = drafts.length
  }

  function recordOf(content: Record<string, unknown>) {
    if (form.source) return { ...blank(), ...form.source.read(content, state.settings) }
    const { approved_by: _approvers, cc: _copies, file, file_img, custom, fullStructure, ...own } = content
    const filesOf = (list: unknown) => (Array.isArray(list) ? list : [])
    const stored = [fullStructure, custom].find((list) => itemsOf(list).length)
    return {
      ...blank(),
      ...own,
      file: filesOf(file),
      file_img: filesOf(file_img),
      ...(extras.value.fields.length && { custom: extras.value.read(stored) }),
    } as R & Attached
  }

  /** The first things that a draft says: the titles of several are the same. */
  function gistOf({ content }: Pick<ApprovalDraft, 'content'>) {
    const filling = { ...state, record: recordOf(content) } as Workflow<R, A>
    form.restore?.(filling)
    const told = fieldsOf(form, filling).filter(({ kind }) => !UNTOLD.includes(kind))
    const texts = told.map((field) => fieldText(field, filling.record))
    return texts.filter(Boolean).slice(0, 4).join(' · ')
  }

  /** Whoever was to approve or get a copy is not taken over: those are as the company has them now. */
  function fill({ content = {}, update_time = '', staff_approval_draft_id = 0 }: Partial<ApprovalDraft>) {
    state.record = recordOf(content)
    Object.assign(state, { approvers: [], copies: [] })
    setPeople(state.settings)
    form.restore?.(state)
    draft_id = staff_approval_draft_id
    state.savedAt = update_time
    untouched = written()
    round.fills++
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
      if (isTouched()) await saveDraft(draft_id, '之前填写的内容已存入草稿箱')
      fill(drafts.find(({ content }) => agrees(values, content)) ?? {})
    }
    const isOwn = isTouched()
    Object.assign(state.record, values)
    if (!isOwn) untouched = written()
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

  /** A new draft of which nobody has heard whether it arrived, as JSON text. */
  let unsure = ''
  async function findUnsure() {
    const content = unsure && (JSON.parse(unsure) as Record<string, unknown>)
    if (!content) return 0
    const { data } = await fetchApprovalDraftList(kind)
    return data?.find((draft) => agrees(content, draft.content))?.staff_approval_draft_id ?? 0
  }

  const contentOfDraft = () =>
    (form.source?.draft(state) ?? {
      ...state.record,
      ...form.payload?.(state),
      ...extrasAsSent(),
      ...peopleAsSent(),
    }) as Record<string, unknown>

  async function getSetDraft() {
    const arrived = await findUnsure()
    const answer = arrived
      ? 'cancel'
      : draft_id && (await choose('草稿箱已存在，是否覆盖还是另存为？', { ok: '另存为', cancel: '覆盖' }))
    if (answer !== null) await saveDraft(answer === 'cancel' ? arrived || draft_id : 0, '保存成功')
  }
  /** As a new one, or over another. */
  async function saveDraft(over: Id, done: string) {
    const saved = written()
    const content = JSON.stringify(contentOfDraft())
    if (!over) unsure = content
    const reply = await saveApprovalDraft({ ...kind, content, draft_id: over })
    unsure = ''
    if (reply.code !== 200) throw reply
    toast.success(done)
    // What was written meanwhile stays; a reload later brings back this draft.
    const latest = reply.data?.update_time ? reply.data : (await fetchApprovalDraft(kind)).data
    draft_id = reply.data?.staff_approval_draft_id ?? latest?.staff_approval_draft_id ?? 0
    state.savedAt = latest?.update_time ?? ''
    staff_approval_id_again = 0
    untouched = saved
    half.keep()
    await countDrafts()
  }

  async function submitForm() {
    // What the form shows must belong to what is sent.
    const known = await Promise.all([length, ...answers].map((answer) => answer.settled()))
    const isKnown = known.every(Boolean) && (await flow.settled())
    if (!(await validate())) return toast.error('请注意填写上方必填项')
    if (!isKnown) return
    if (state.approvers.some(isOpenPlace)) return toast.error('请选择自选审批人')

    const { file, file_img, applicant } = state.record as Attached & { applicant?: Id }
    const { file: _file, file_img: _pictures, ...own } = (form.payload?.(state) ?? state.record) as Attached
    const payload = { ...own, ...extrasAsSent(), ...peopleAsSent() }
    const staff_id = applicant || (currentStaff()?.staff_id ?? 0)
    const { refused, lost, isEarlier } = await sendOnce(
      { kind, payload, attached: { file, file_img }, staff_id, draft_id },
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
      draft_id = 0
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
      const text = failureText(error)
      if (text) toast.error(text)
    } finally {
      state.doing = ''
    }
    await takeBrought()
  }

  void load()
  return {
    state,
    extras,
    load,
    refresh,
    bring,
    againSubmit,
    useDraft,
    gistOf,
    draftDeleted,
    getSetDraft: alone('saving', getSetDraft),
    submitForm: alone('sending', submitForm),
  }
}
