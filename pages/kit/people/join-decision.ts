/*
 * Puts a request to the owner through `choose` and sends the answer with `deal_friend_apply`;
 * `useAction` then hands the same request on to the caller's `then`.
 */
import type { Id } from '@bridge'
import { deal_friend_apply } from '@/core/api/people.ts'
import { choose } from '@/core/message.ts'
import { useAction } from '../action.ts'

/** Lets a group's owner say who may come in; closing the question decides nothing. */
export function useJoinDecision<Request extends { id: Id }>({
  question,
  then,
}: {
  question(request: Request): string
  then(request: Request): unknown
}) {
  const decide = useAction(({ id }: Request, state: 1 | 2) => deal_friend_apply({ type: 2, id, state }), {
    ok: '审核成功',
    failed: '删除失败',
    then: (_, request) => then(request),
  })
  return async (request: Request) => {
    const answer = await choose(question(request), { title: '温馨提示', ok: '通过', cancel: '拒绝' })
    // Approval goes out as state 1, refusal as 2. A falsy answer ends here, so neither the service
    // nor `then` is called.
    if (answer) await decide.run(request, answer === 'ok' ? 1 : 2)
  }
}
