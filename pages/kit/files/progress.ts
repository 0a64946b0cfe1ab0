import { getCurrentScope, onScopeDispose } from 'vue'
import { useComeback } from '@/core/comeback.ts'
import { failureText, type ServiceReply } from '@/core/http.ts'

interface Following<T> {
  /** Milliseconds from one answer to the next question. */
  every: number
  ask(): Promise<ServiceReply<T>>
  /** Hears each answer, and tells whether it was the last. */
  told(state: T): boolean
  failed(text: string): unknown
  /** Nobody can be asked at the moment; it goes on when the service is back. */
  lost?(text: string): unknown
}

/**
 * Follows long work of the service until it has ended.
 *
 *     const progress = useProgress({ every: 1000, ask: checkImport, told: ({ total }) => !total, failed: toast.error })
 *     progress.follow()
 */
export function useProgress<T>({ every, ask, told, failed, lost }: Following<T>) {
  const comeback = useComeback()
  let newest = 0
  let timer: ReturnType<typeof setTimeout> | undefined

  function stop() {
    newest++
    clearTimeout(timer)
    comeback.forget()
  }
  function follow() {
    stop()
    const mine = newest
    async function next() {
      comeback.forget()
      try {
        const { code, msg, data } = await ask()
        if (mine !== newest) return
        if (code !== 200) return void failed(msg || '操作失败，请稍后再试')
        if (!told(data)) soon()
      } catch (error) {
        if (mine !== newest) return
        const text = failureText(error)
        if (comeback.after(error, next)) lost?.(text)
        else failed(text || '操作失败，请稍后再试')
      }
    }
    const soon = () => (timer = setTimeout(next, every))
    soon()
  }
  if (getCurrentScope()) onScopeDispose(stop)
  return { follow, stop }
}
