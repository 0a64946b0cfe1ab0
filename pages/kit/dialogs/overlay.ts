import { closeOverlays } from '@bridge'
import { ElConfigProvider } from 'element-plus'
import locale from 'element-plus/es/locale/lang/zh-cn'
import { type Component, h, onScopeDispose, render } from 'vue'
import { hear } from '@/core/host.ts'
import { mayLeave } from '../unsaved.ts'

/** A component as it is imported; `P` is what it takes. */
type Part<P> = { default: new () => { $props: P } }

const open = new Set<() => void>()
/** Ends whatever lies over the window, because something else comes to the front. What is being written may stay. */
export const closeAllOver = () => open.forEach((close) => close())
hear(closeOverlays, closeAllOver)
/** For a component that lies over a part of the page only: it ends with the others. */
export function useOver(close: () => void) {
  open.add(close)
  onScopeDispose(() => open.delete(close))
}

/** The second half of a double click is for what was there before, and doesn't close what the first half has opened. */
globalThis.document?.addEventListener(
  'click',
  (event) => {
    if (event.detail > 1 && (event.target as Element).matches('.el-overlay, .el-overlay-dialog'))
      event.stopPropagation()
  },
  true,
)

/**
 * Shows a component over the window, from anywhere; ends when it emits `close`. It loads on first use.
 *
 *     await showOver(() => import('./ChatSettings.vue'), { session })
 */
export async function showOver<P extends object>(load: () => Promise<Part<P>>, props: Omit<P, 'onClose'>) {
  const place = document.body.appendChild(document.createElement('div'))
  // Lies over the page until the component does, so that a second press doesn't open another.
  place.style.cssText = 'position: fixed; z-index: 9999; inset: 0'
  let leave = () => {}
  let before: HTMLElement | null = null
  try {
    const { default: part } = await load()
    before = document.activeElement as HTMLElement | null
    await new Promise<void>((onClose) => {
      const shown = h(part as Component, { ...props, onClose })
      open.add((leave = async () => (await mayLeave(shown.component)) && onClose()))
      render(
        h(ElConfigProvider, { locale }, () => shown),
        place,
      )
      place.removeAttribute('style')
    })
  } finally {
    open.delete(leave)
    render(null, place)
    place.remove()
    // What was open may have taken the keyboard along.
    if (document.activeElement === document.body) before?.focus()
  }
}
