import type { ServiceReply } from '@/core/http.ts'
import { calculateDuration } from '../api.ts'
import { useAnswer } from './answer.ts'
import type { Ask, Filling, RequestForm, Workflow } from './request-form.ts'

/**
 * What the service says to a form while it is filled in: how long something takes, and what its kind `asks`. `fillIn`
 * runs what changes the record.
 */
export function useQuestions<R extends object, A extends object>(
  form: RequestForm<R, A>,
  state: Workflow<R, A>,
  fillIn: (change: () => void) => void,
) {
  const length = useAnswer(
    () => {
      const stretch = form.duration?.(state)
      return stretch?.start_time && stretch.end_time ? stretch : undefined
    },
    (stretch) => calculateDuration({ ask_type: '', calculate: '', ...stretch, type: form.type }),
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
        fillIn(() => take?.(answer, state))
      },
      none: keep,
      failed: () => keep(),
      // What is only shown is always as it is now; what was filled in from it is the person's.
      follows: !take,
    })
  })

  return {
    /** Ends when all are answered. False: one isn't. */
    async settled() {
      const known = await Promise.all([length, ...answers].map((answer) => answer.settled()))
      return known.every(Boolean)
    },
  }
}
