import { reactive, watch } from 'vue'
import { keepUp } from '@/kit/form/editing.ts'
import { useUnsaved } from '@/kit/unsaved.ts'

const copy = <R>(record: R) => JSON.parse(JSON.stringify(record)) as R

/**
 * What a form writes in that holds more than fields: a copy of the record, which is asked about before it is lost.
 *
 *     const { draft, saved } = useDraft(() => rule)
 *     const saving = useAction(() => editRule(draft), { then: saved })
 */
export function useDraft<R extends object>(record: () => R) {
  const draft = reactive(copy(record())) as R
  const edits = keepUp(draft)
  watch(record, (now) => edits.follow(copy(now)))
  let isSaved = false
  useUnsaved(() => !isSaved && edits.isDirty())
  return { draft, saved: () => void (isSaved = true) }
}
