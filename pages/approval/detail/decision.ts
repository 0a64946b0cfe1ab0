import type { Id } from '@bridge'
import { ref } from 'vue'
import { useAction } from '@/kit/action.ts'
import { useUnsaved } from '@/kit/unsaved.ts'
import { recommended } from './actions.ts'
import { approvalAction } from './api.ts'

export type Decision = 'agree' | 'refuse'
export const decisionTitles = { agree: '确认同意', refuse: '确认拒绝' }

/** Agreeing or refusing, and why: each has words of its own, and without any the usual ones. */
export function useDecision(
  about: () => { approval: Id; decision: Decision; notice?: Id },
  { then, refused }: { then(): unknown; refused?(): unknown },
  /** Whether it is in sight, and whether its words wait when it is taken away. */
  { isShown = () => true, stays = false }: { isShown?: () => boolean; stays?: boolean } = {},
) {
  const opinions = ref({ agree: '', refuse: '' })
  const written = () => (opinions.value.agree || opinions.value.refuse ? opinions.value : undefined)
  const unsaved = useUnsaved(`decision.${about().approval}`, written, {
    asks: () => isShown() && opinions.value[about().decision] !== '',
    ...{ outlasts: true, stays },
  })
  opinions.value = unsaved.begin() ?? opinions.value
  const send = useAction(
    () => {
      const { approval, decision, notice } = about()
      return approvalAction({
        type: decision === 'agree' ? 1 : 2,
        approval_opinion: opinions.value[decision].trim() || recommended[decision][0],
        message_id: notice,
        staff_approval_id: approval,
      })
    },
    {
      ...{ ok: '已完成审批操作。', failed: '审批操作失败', refused },
      then() {
        opinions.value = { agree: '', refuse: '' }
        then()
      },
    },
  )
  return { opinions, send }
}
