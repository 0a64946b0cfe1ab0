import { type Component, h, render } from 'vue'

/** A component as it is imported; `P` is what it takes. */
type Part<P> = { default: new () => { $props: P } }

/**
 * Shows a component over the window, from anywhere; ends when it emits `close`. It loads on first use.
 *
 *     await showOver(() => import('./ChatSettings.vue'), { session })
 */
export async function showOver<P extends object>(load: () => Promise<Part<P>>, props: Omit<P, 'onClose'>) {
  const { default: part } = await load()
  const place = document.body.appendChild(document.createElement('div'))
  await new Promise<void>((onClose) => render(h(part as Component, { ...props, onClose }), place))
  render(null, place)
  place.remove()
}
