import type { Id } from '@bridge'
import { reactive, watch } from 'vue'

/** What a form is opened with by somebody else. */
interface FormHandOver {
  /** A request to be made again. */
  staff_approval_id?: Id
  /** Fields that are filled in already. */
  filled?: object
}
const waiting = reactive(new Map<string, FormHandOver>())

/** Leaves something for the form of a kind, whether it is open already or opens now. */
export const handOver = (kind: Id, handover: FormHandOver) => void waiting.set(String(kind), handover)

/** Takes what was left for this form, each once. */
export const useHandover = (kind: Id, take: (handover: FormHandOver) => unknown) =>
  watch(
    () => waiting.get(String(kind)),
    (handover) => {
      if (!handover) return
      waiting.delete(String(kind))
      take(handover)
    },
    { immediate: true },
  )
