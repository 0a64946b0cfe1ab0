import { nextTick, reactive } from 'vue'
import { failureText, type ServiceReply } from '@/core/http.ts'
import { type BoxOptions, confirm, toast } from '@/core/message.ts'

type Said<A extends unknown[]> = string | ((...args: A) => string)

export interface ActionOptions<T, A extends unknown[]> {
  /** A question that must be agreed to first. */
  ask?: Said<A> | ({ text: Said<A> } & BoxOptions)
  /** What is said about success; a function may take it from the reply. */
  ok?: string | ((reply: ServiceReply<T>) => string)
  /** What is said about a refusal that gives no reason. */
  failed?: string
  /** Runs after success only: closing, emptying and reloading belong here. */
  then?: (data: T, ...args: A) => unknown
  /** Runs after a refusal: what is shown may have changed since it was loaded. */
  refused?: (...args: A) => unknown
  /** Clicks that follow within this time are ignored. */
  throttle?: number
}

/**
 * Something that a button does at the service. Asks first if wanted, ignores repeated clicks, is busy
 * until the end, takes only code 200 for success and tells a refusal once.
 *
 *     const giveUp = useAction(cancelResignation, { ask: '确定放弃离职吗？', ok: '已放弃离职', then: list.reload })
 *     <el-button :loading="giveUp.busy" @click="giveUp.run(row.id)">放弃离职</el-button>
 */
export function useAction<T, A extends unknown[]>(
  call: (...args: A) => Promise<ServiceReply<T>>,
  { ask, ok, failed = '操作失败，请稍后再试', then, refused, throttle = 800 }: ActionOptions<T, A> = {},
) {
  let last = -Infinity

  /** The reply of a success, else null. */
  async function run(...args: A): Promise<ServiceReply<T> | null> {
    if (action.busy || performance.now() - last < throttle) return null
    last = performance.now()
    const pressed = globalThis.document?.activeElement
    let isDone = false
    action.busy = true
    try {
      if (ask && !(await agreed(ask, args))) return null
      const reply = await call(...args)
      if (reply.code !== 200) {
        toast.error(reply.msg || failed)
        await refused?.(...args)
        return null
      }
      const said = typeof ok === 'function' ? ok(reply) : ok
      if (said) toast.success(said)
      isDone = true
      await then?.(reply.data, ...args)
      return reply
    } catch (error) {
      const text = failureText(error)
      if (text) toast.error(text)
      return null
    } finally {
      action.busy = false
      if (!isDone && pressed) void nextTick(() => giveBack(pressed))
    }
  }

  const action = reactive({ busy: false, run })
  return action
}

/** A button loses the keyboard while it is busy; whoever tries again goes on from there. */
function giveBack(pressed: Element) {
  if (document.activeElement === document.body) (pressed as HTMLElement).focus({ preventScroll: true })
}

function agreed<A extends unknown[]>(ask: NonNullable<ActionOptions<never, A>['ask']>, args: A) {
  const { text, ...options } = typeof ask === 'object' ? ask : { text: ask }
  return confirm(typeof text === 'function' ? text(...args) : text, options)
}
