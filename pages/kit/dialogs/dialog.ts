import { type ChildWindowResult, childExists, childResultPush, overlay, type WindowSize } from '@bridge'
import { ask, hear } from '@/core/host.ts'
import {
  closeChildWindow,
  openChildWindow,
  type Props,
  reportChildResult,
  resolveChildWindowId,
  thisChildWindow,
} from '@/core/windows.ts'

export interface DialogOptions {
  title?: string
  props?: Props
  size?: WindowSize
  winId?: string
}

/**
 * Opens a component in a window of its own and waits for what the person chooses there; null when he
 * closes it. Every call carries its own mark, so an answer reaches only the call that asked.
 *
 *     const company = await openDialog<Company>('Join', { title: '加入企业', size: { width: 480, height: 560 } })
 */
export function openDialog<T = unknown>(
  name: string,
  { title, props = {}, size, winId }: DialogOptions = {},
): Promise<T | null> {
  const callId = crypto.randomUUID()
  const { winId: parentWindowId } = thisChildWindow()
  const request = {
    type: 'ext-internal',
    name,
    title,
    winId,
    bounds: size,
    parentWindowId: parentWindowId || undefined,
    props: { ...(parentWindowId && { parentWindowId }), ...props, callId },
  } as const
  const opened = resolveChildWindowId(request, name).winId

  return new Promise((resolve, reject) => {
    const stop = [
      hear(childResultPush, (result) => {
        if (result?.callId === callId) settle(read(result))
      }),
      // A window that the host closes by itself answers nothing, but the cover over this one goes. The
      // pause lets a window appear that was asked for while another one closed.
      hear(overlay, (covered) => {
        if (!covered)
          setTimeout(async () => {
            if (!(await ask(childExists, opened))) settle(null)
          }, 1000)
      }),
    ]
    const settle = (answer: unknown) => {
      stop.forEach((silence) => silence())
      resolve(answer as T | null)
    }
    try {
      openChildWindow(request)
    } catch (error) {
      stop.forEach((silence) => silence())
      reject(error)
    }
  })
}

/** Choices travel as JSON text, records and `true` as they are. */
function read({ dismissed, data }: NonNullable<ChildWindowResult>): unknown {
  if (dismissed) return null
  if (typeof data !== 'string') return data ?? null
  try {
    return JSON.parse(data)
  } catch {
    return data
  }
}

/**
 * For the component in the window: what it was given, and how it ends.
 *
 *     const { props, confirm, cancel } = useDialog<{ staff_id: number }>()
 */
export function useDialog<P extends object = Props>() {
  const { props = {}, winId, parentWindowId } = thisChildWindow()
  return {
    props: props as P,
    /** Hands the result to the opener and closes. `named` overrides the names under which it travels. */
    confirm(data: unknown = true, named: ChildWindowResult = {}) {
      reportChildResult({ winId, parentWindowId, data, ...named })
      closeChildWindow(winId)
    },
    cancel() {
      if (props.callId !== undefined) reportChildResult({ parentWindowId, dismissed: true })
      closeChildWindow(winId)
    },
  }
}
