import { closeOverlays } from '@bridge'
import { ElConfigProvider } from 'element-plus'
import locale from 'element-plus/es/locale/lang/zh-cn'
import { type Component, h, render } from 'vue'
import { hear } from '@/core/host.ts'
import { mayLeave } from '../unsaved.ts'

/** A component as it is imported; `P` is what it takes. */
type Part<P> = { default: new () => { $props: P } }

const open = new Set<() => void>()
/** Ends whatever lies over the window, because something else comes to the front. What is being written may stay. */
export const closeAllOver = () => open.forEach((close) => close())
hear(closeOverlays, closeAllOver)

/**
 * Shows a component over the window, from anywhere; ends when it emits `close`. It loads on first use.
 *
 *     await showOver(() => import('./ChatSettings.vue'), { session })
 */
export async function showOver<P extends object>(load: () => Promise<Part<P>>, props: Omit<P, 'onClose'>) {
  const { default: part } = await load()
  const place = document.body.appendChild(document.createElement('div'))
  let leave = () => {}
  await new Promise<void>((onClose) => {
    const shown = h(part as Component, { ...props, onClose })
    open.add((leave = async () => (await mayLeave(shown.component)) && onClose()))
    render(
      h(ElConfigProvider, { locale }, () => shown),
      place,
    )
  })
  open.delete(leave)
  render(null, place)
  place.remove()
}
