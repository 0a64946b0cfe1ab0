import { reactive, watch } from 'vue'
import { confirm } from '@/core/message.ts'
import { confirmOver, useKeptUp } from './editing.ts'
import type { Field } from './fields.ts'

/** Somebody else has changed the same meanwhile. */
export const confirmOverwriting = () =>
  confirm('您填写期间，他人也修改了其中的内容。是否以您填写的内容为准？', { ok: '保存', cancel: '返回' })

const copy = <R>(record: R) => JSON.parse(JSON.stringify(record)) as R

/**
 * What a form writes in that holds more than fields: a copy of the record. What others change meanwhile comes in, unless
 * it was changed here, too. What is half written waits for its writer under the name `what`, which tells the record from all
 * others. While there is no record yet, the draft is empty; one that `isNew` only says what is proposed. With its `fields`,
 * a person reads what others have changed in them.
 *
 *     const { draft, mayOverwrite, saved } = useFormDraft(`rule.${id}`, () => rule)
 *     const saving = useAction(() => editRule(draft), { then: saved })
 *     const save = async () => (await mayOverwrite()) && saving.run()
 *
 * What is edited in a copy beside the form, such as in a drawer, comes back with `const takeOver = beginPart()`.
 */
export function useFormDraft<R extends object>(
  what: string,
  record: () => R | undefined,
  { isNew = false, fields }: { isNew?: boolean; fields?: readonly Field<R>[] } = {},
) {
  const draft = reactive(copy(record() ?? {})) as R
  const edits = useKeptUp(what, draft, { isNew })
  watch(
    record,
    (now) => {
      if (!now) return
      edits.follow(copy(now))
      edits.begin()
    },
    { immediate: true },
  )
  return {
    draft,
    saved: edits.saved,
    beginPart() {
      const began = copy(draft)
      return (part: Partial<R>) => edits.take(part, began)
    },
    async mayOverwrite() {
      if (fields) return confirmOver(fields, record()!, edits.isContested)
      return !Object.keys(draft).some(edits.isContested) || confirmOverwriting()
    },
  }
}
