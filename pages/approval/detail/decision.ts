import type { Id } from '@bridge'
import { ref } from 'vue'
import { useAction } from '@/kit/action.ts'
import { useUnsavedText } from '@/kit/unsaved.ts'
import { recommended } from './actions.ts'
import { approvalAction } from './api.ts'

export type Decision = 'agree' | 'refuse'
export const decisionTitles = { agree: '确认同意', refuse: '确认拒绝' }

/** Agreeing or refusing, and why; without a reason it is the usual one. */
export function useDecision(
  about: () => { approval: Id; decision: Decision; notice?: Id },
  then: { then(): unknown; refused?(): unknown },
  manner?: Parameters<typeof useUnsavedText>[2],
) {
  const opinion = ref('')
  useUnsavedText(`opinion.${about().approval}`, opinion, manner)
  const send = useAction(
    () => {
      const { approval, decision, notice } = about()
      return approvalAction({
        type: decision === 'agree' ? 1 : 2,
        approval_opinion: opinion.value.trim() || recommended[decision][0],
        message_id: notice,
        staff_approval_id: approval,
      })
    },
    { ok: '已完成审批操作。', failed: '审批操作失败', ...then },
  )
  return { opinion, send }
}
