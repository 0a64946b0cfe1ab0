import type { Id } from '@bridge'
import type { MessagePage } from './messages.ts'
import { MessageType, sameId } from '../types.ts'

/**
 * Finds the page on which a message stands, without reading all pages before it: ids fall from page to
 * page, so the steps double until the id is passed, and halve on the way back. Tips have numbers of their
 * own, which say nothing about the place.
 */
export async function searchPage(
  fetchPage: (page: number) => Promise<MessagePage>,
  id: Id,
  from = 1,
): Promise<{ page: number; found: MessagePage } | undefined> {
  let newer = from - 1
  let older = Infinity
  let page = from
  while (newer + 1 < older) {
    const found = await fetchPage(page)
    if (found?.list.some((message) => sameId(message.id, id))) return { page, found }
    const ids = found?.list
      .filter(({ type }) => type !== MessageType.tip)
      .map((message) => Number(message.id))
    if (!ids?.length || Number(id) > Math.max(...ids)) older = page
    else if (found!.isEnd) return
    else newer = page
    page = older === Infinity ? page * 2 : Math.floor((newer + older) / 2)
  }
}
