import type { Id } from '@bridge'
import { choose, toast } from '@/core/message.ts'
import { fetchApprovalDraft, fetchApprovalDraftList, saveApprovalDraft } from '../api.ts'
import type { ApprovalDraft } from '../types.ts'
import type { Workflow } from './request-form.ts'
import { agrees } from './sending.ts'

/** The drafts of one kind of request, and the one that belongs to what is in the form. `state` shows them. */
export function useDrafts(
  kind: { type: Id; template_id: Id },
  state: Pick<Workflow<object, object>, 'drafts' | 'savedAt'>,
) {
  let all: readonly ApprovalDraft[] = []
  let own: Id = 0
  /** A new draft of which nobody has heard whether it arrived, as JSON text. */
  let unsure = ''
  async function findUnsure() {
    const content = unsure && (JSON.parse(unsure) as Record<string, unknown>)
    if (!content) return 0
    const { data } = await fetchApprovalDraftList(kind)
    return data?.find((draft) => agrees(content, draft.content))?.staff_approval_draft_id ?? 0
  }

  return {
    /** 0: the form holds something else. */
    own: () => own,
    /** The form now holds what was read from there. */
    follow({ staff_approval_draft_id = 0, update_time = '' }: Partial<ApprovalDraft>) {
      own = staff_approval_draft_id
      state.savedAt = update_time
    },
    async count() {
      const reply = await fetchApprovalDraftList(kind).catch(() => undefined)
      all = (reply?.code === 200 && reply.data) || []
      state.drafts = all.length
    },
    about: (values: object) => all.find(({ content }) => agrees(values, content)),
    async latest(): Promise<Partial<ApprovalDraft>> {
      const reply = await fetchApprovalDraft(kind).catch(() => undefined)
      return (reply?.code === 200 && reply.data) || {}
    },

    /** Which draft is to be written over; 0 for a new one, nothing when the person doesn't want either. */
    async choosePlace(): Promise<Id | undefined> {
      const arrived = await findUnsure()
      if (arrived || !own) return arrived
      const answer = await choose('草稿箱已存在，是否覆盖还是另存为？', { ok: '另存为', cancel: '覆盖' })
      return answer === null ? undefined : answer === 'cancel' ? own : 0
    },
    async save(draft: object, over: Id, done: string) {
      const content = JSON.stringify(draft)
      if (!over) unsure = content
      const reply = await saveApprovalDraft({ ...kind, content, draft_id: over })
      unsure = ''
      if (reply.code !== 200) throw reply
      toast.success(done)
      const latest = reply.data?.update_time ? reply.data : (await fetchApprovalDraft(kind)).data
      own = reply.data?.staff_approval_draft_id ?? latest?.staff_approval_draft_id ?? 0
      state.savedAt = latest?.update_time ?? ''
    },
  }
}
