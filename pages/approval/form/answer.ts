import { nextTick, reactive, watch } from 'vue'
import { useChanges } from '@/core/news.ts'
import { useComeback } from '@/core/comeback.ts'
import { failureText, type ServiceReply } from '@/core/http.ts'
import { toast } from '@/core/message.ts'

/**
 * Something that the service works out from what a form holds. It is asked again whenever the question
 * changes, and only the answer to the newest question counts. What nobody answered is asked again by itself.
 *
 *     const length = useAnswer(() => stretchOf(form), calculateDuration, { take: (found) => (shown.value = found) })
 *     if (await length.settled()) send()
 */
export function useAnswer<Q extends object, A>(
  question: () => Q | undefined,
  ask: (question: Q) => Promise<ServiceReply<A>>,
  {
    take,
    none,
    failed,
    follows = false,
  }: {
    take(answer: A): void
    /** There is nothing to ask at the moment. */
    none?(): void
    /** The service refused, or could not be reached; the person has been told. */
    failed?(isRefusal: boolean): void
    /** It is asked again when others change what the answer was made from. */
    follows?: boolean
  },
) {
  let newest = 0
  const comeback = useComeback()
  let running: Promise<void> | undefined
  const answer = reactive({ busy: false, failed: false, settled })
  const changes = useChanges(
    () => (running = run(true)),
    () => answer.busy,
  )

  async function run(unasked = false) {
    const mine = ++newest
    comeback.forget()
    const asked = question()
    Object.assign(answer, { busy: Boolean(asked), failed: false })
    if (!asked) return none?.()
    const fail = (text: string, isRefusal: boolean) => {
      if (text && !unasked) toast.error(text)
      answer.failed = true
      failed?.(isRefusal)
    }
    try {
      const { code, data, msg, sources } = await ask(asked)
      if (mine !== newest) return
      if (follows) changes.saw(sources)
      if (code === 200) take(data)
      else fail(msg, true)
    } catch (error) {
      if (mine !== newest) return
      fail(failureText(error), false)
      comeback.after(error, () => (running = run(true)))
    } finally {
      if (mine === newest) answer.busy = false
    }
  }
  watch(
    () => JSON.stringify(question()),
    () => (running = run()),
    { immediate: true },
  )

  /** Ends when the newest question has its answer; a failed one is asked once more. False: there is none. */
  async function settled(): Promise<boolean> {
    await nextTick()
    if (answer.failed) running = run()
    while (answer.busy) await running
    return !answer.failed
  }
  return answer
}
