import { showOver } from './overlay.ts'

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
  if (items.length) await showOver(() => import('./MediaViewer.vue'), { items, start })
}
