import { reactive } from 'vue'
import { fetchApprovalFlow, fetchApprovalHeaderList } from '../api.ts'
import type { ApprovalFormSettings } from '../types.ts'
import { useAnswer } from './answer.ts'
import { renewed } from './approvers.ts'
import type { RequestForm, Workflow } from './request-form.ts'

/** Who decides and who gets a copy. Where the company wants it, that depends on what the form holds. */
export function usePeople<R extends object, A extends object>(
  form: RequestForm<R, A>,
  state: Workflow<R, A>,
) {
  const {
    approvers: fetchApprovers = (condition: object) =>
      fetchApprovalFlow({ approval_type: form.type, condition: JSON.stringify(condition) }),
  } = form.source ?? {}

  /** Whom the person has chosen himself stays. */
  function setPeople({ default_approver = [], default_cc = [], steps = [] }: ApprovalFormSettings) {
    const stepsFor = (copies: boolean) => steps.filter((step) => step.copies === copies)
    state.steps = steps
    state.approvers = renewed(default_approver, state.approvers, stepsFor(false))
    state.copies = renewed(default_cc, state.copies, stepsFor(true))
  }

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
        approval_type: form.type,
        ...whose,
      })
      return { ...reply, data: { default_approver, default_cc: state.settings.default_cc } }
    },
    { take: setPeople },
  )

  return {
    settled: flow.settled,
    /** Whoever was to decide or get a copy is not taken over: those are as the company has them now. */
    startOver() {
      Object.assign(state, { approvers: [], copies: [] })
      setPeople(state.settings)
      round.fills++
    },
  }
}
