import { h, render } from 'vue'

export interface Media {
  url: string
  /** The name under which it is saved. */
  name?: string
}

/**
 * Shows pictures and films over the whole window, from the one at `start` on; ends when they are closed.
 *
 *     await showMedia([{ url, name: '合照.jpg' }])
 */
export async function showMedia(items: readonly Media[], start = 0) {
  if (items.length === 0) return
  const { default: MediaViewer } = await import('./MediaViewer.vue')
  const place = document.body.appendChild(document.createElement('div'))
  await new Promise<void>((onClose) => render(h(MediaViewer, { items, start, onClose }), place))
  render(null, place)
  place.remove()
}
