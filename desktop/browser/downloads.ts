import { rm } from 'node:fs/promises'
import type { BrowserEvent } from './connection.ts'
import type { Page } from './page.ts'

/** Small ones are complete before anybody can stop them. */
const refused = new Set<string>()

/** Pages of ours save what they want. Outside pages, which stand in frames, do so only for a person's click. */
export async function watchDownload(
  event: BrowserEvent,
  pages: Page[],
  cancel: (guid: string) => Promise<unknown>,
) {
  if (event.method === 'Browser.downloadWillBegin') {
    const { frameId, guid } = event.params
    if (pages.some((page) => page.targetId === frameId)) return
    refused.add(guid)
    const clicked = await Promise.all(pages.map((page) => page.wasClicked().catch(() => false)))
    if (clicked.includes(true)) refused.delete(guid)
    else await cancel(guid).catch(() => {})
  } else if (event.method === 'Browser.downloadProgress') {
    const { guid, state, filePath } = event.params
    if (state === 'completed' && filePath && refused.has(guid)) await rm(filePath, { force: true })
  }
}
