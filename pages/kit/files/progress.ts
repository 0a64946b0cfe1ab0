import { effectScope, getCurrentScope, onScopeDispose, reactive } from 'vue'
import { useComeback } from '@/core/comeback.ts'
import { failureText, findProgress, type ServiceReply } from '@/core/http.ts'
import { showOver } from '../dialogs/overlay.ts'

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

/** Sends a call under a number, and hears how far it is until it is answered. */
export async function sendNumbered<R>(
  send: (call_number: string) => Promise<R>,
  hear: (progress: { done: number; total: number }) => void,
): Promise<R> {
  const call_number = crypto.randomUUID()
  const scope = effectScope(true)
  const progress = scope.run(() =>
    useProgress({
      every: 1000,
      ask: () => findProgress(call_number),
      told({ progress }) {
        if (progress) hear(progress)
        return false
      },
      // The call itself says what went wrong.
      failed() {},
    }),
  )!
  progress.follow()
  try {
    return await send(call_number)
  } finally {
    scope.stop()
  }
}

/**
 * Sends what may take the service long, such as a change of everybody. If it does, its progress covers the window:
 *
 *     send: (place) => withProgress('分配中请稍等...', (call_number) => moveStaff({ ...place, staff_id, call_number }))
 */
export function withProgress<R>(text: string, send: (call_number: string) => Promise<R>): Promise<R> {
  const job = reactive({ percent: 0 })
  let isShown = false
  const answer = sendNumbered(send, ({ done, total }) => {
    job.percent = (done / total) * 100
    if (isShown) return
    isShown = true
    const onReady = (close: () => void) => void answer.then(close, close)
    void showOver(() => import('./ProgressDialog.vue'), { job, text, onReady })
  })
  return answer
}
