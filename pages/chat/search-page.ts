/** Something that pages list from the newest, page 1, to the oldest. */
interface Listed {
  list: readonly { id?: string | number }[]
  isEnd: boolean
}

/**
 * Finds the page on which an id stands, without reading all pages before it: ids fall from page to page,
 * so the steps double until the id is passed, and halve on the way back.
 */
export async function searchPage<Page extends Listed>(
  fetchPage: (page: number) => Promise<Page | null>,
  id: string | number,
  from = 1,
): Promise<{ page: number; found: Page } | undefined> {
  let newer = from - 1
  let older = Infinity
  for (let page = from; newer + 1 < older;) {
    const found = await fetchPage(page)
    if (found?.list.some((one) => String(one.id) === String(id))) return { page, found }
    const ids = found?.list.map((one) => Number(one.id)) ?? []
    if (!ids.length || Number(id) > Math.max(...ids)) older = page
    else if (found!.isEnd) return
    else newer = page
    page = older === Infinity ? page * 2 : Math.floor((newer + older) / 2)
  }
}
