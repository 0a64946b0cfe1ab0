import { confirm } from '@/core/message.ts'
import { approverIds, isChosen } from './approvers.ts'
import type { Workflow } from './request-form.ts'

/** What the person has filled in or chosen himself, as against what the form was filled with. */
export function useWriting<R extends object, A extends object>(state: Workflow<R, A>) {
  const text = () =>
    JSON.stringify([state.record, approverIds([...state.approvers, ...state.copies].filter(isChosen))])
  let kept = text()
  const isTouched = () => text() !== kept
  return {
    text,
    isTouched,
    /** What was written so far stands elsewhere, too; after '' nothing does. */
    startFrom: (from = text()) => void (kept = from),
    /** For changes that aren't the person's own. */
    fillIn(change: () => void) {
      const isOwn = isTouched()
      change()
      if (!isOwn) kept = text()
    },
    mayReplace: async () =>
      !isTouched() || (await confirm('当前填写的内容尚未保存，继续后将被替换。', { ok: '继续' })),
  }
}
