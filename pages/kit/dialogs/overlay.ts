import { closeOverlays } from '@bridge'
import { type Component, h, render } from 'vue'
import { hear } from '@/core/host.ts'

/** A component as it is imported; `P` is what it takes. */
type Part<P> = { default: new () => { $props: P } }

const open = new Set<() => void>()
/** Ends whatever lies over the window, because something else comes to the front. */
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
  let onClose = () => {}
  await new Promise<void>((closed) => {
    open.add((onClose = closed))
    render(h(part as Component, { ...props, onClose }), place)
  })
  open.delete(onClose)
  render(null, place)
  place.remove()
}
