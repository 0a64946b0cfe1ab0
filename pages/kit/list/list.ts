import { getCurrentInstance, reactive } from 'vue'
import { useChanges } from '@/core/news.ts'
import { useComeback } from '@/core/comeback.ts'
import { failureText, type ServiceReply } from '@/core/http.ts'
import { toast } from '@/core/message.ts'
import { holdsEdits, holdsFragileEdits } from '../unsaved.ts'

/** The ways in which the service hands out a page of a list. */
export type ListData<Row> =
  | Row[]
  | { data: Row[]; total?: number; last_page?: number; current_page?: number; is_end?: number }
  | { list: Row[]; total?: number; last_page?: number; current_page?: number; is_end?: number }
  | { list: { data: Row[]; total?: number; last_page?: number } }

export interface PagedListOptions<Row, Query extends object, Data = ListData<Row>> {
  load: (query: Query & PageQuery) => Promise<ServiceReply<Data>>
  /**
   * Finds the rows in a reply of another shape, and is the place to keep what comes with them. It only gets
   * the reply that is shown.
   */
  pick?: (reply: ServiceReply<Data>) => ListData<Row>
  /** What the list starts with, and what a reset returns to. A function is told the query that is being reset. */
  query?: Query | ((before?: Query) => Query)
  /**
   * `pager` shows one page, `down` appends the next ones below. `up` is for what is read like a conversation: the
   * service begins with the newest row, which stands last, and older pages come above.
   */
  mode?: 'pager' | 'down' | 'up'
  /** What tells rows apart, for a list that moves on while it grows: a row that comes again isn't shown twice. */
  key?: (row: Row) => unknown
  size?: number
  /** False: the first page waits for `reload`. */
  immediate?: boolean
}
export interface PageQuery {
  page: number
  page_size: number
  limit: number
}

/** Where rows come from, as far as whoever shows them must know. */
export interface Source {
  loading: boolean
  /** Why the last request gave nothing. */
  error: string
  reload(): unknown
}

/** What a page with a list needs of it. */
export interface PagedList<Row, Query> extends Source {
  rows: Row[]
  query: Query
  /** The query to which the rows are the answer, for an export of just these. */
  shown: Query
  /** What a reset returns to. */
  initial: Query
  total: number
  page: number
  size: number
  ready: boolean
  /** Loads what is shown once more, without a sign of it. */
  renew(): unknown
  search(): unknown
  searchFor(query: Query): unknown
  reset(): unknown
  goTo(page: number): unknown
  resize(size: number): unknown
}

/**
 * A list of the service, page by page. The newest request wins, loading always ends, a failure keeps the
 * rows and says so, and is made good by itself when the service is back; what the service refuses isn't shown any
 * longer. A new search starts at page 1 and a page past the end steps back. What others change shows by itself,
 * without a sign of loading.
 *
 *     const list = usePagedList({ load: fetchResignations, query: { name: '', departs: [] } })
 *     list.query.name = '张'; list.search()
 *
 * Where the reply has its own shape, and numbers beside the rows:
 *
 *     usePagedList({ load: fetchOvertime, pick: ({ data }) => ((hours.value = data.hours), data.records) })
 */
export function usePagedList<Row, Query extends object = object>(
  options: PagedListOptions<Row, Query>,
): List<Row, Query>
export function usePagedList<Row, Data, Query extends object = object>(
  options: PagedListOptions<Row, Query, Data> & { pick: object },
): List<Row, Query>
export function usePagedList<Row, Query extends object>(options: PagedListOptions<Row, Query>) {
  return pagedList(options)
}
type List<Row, Query extends object> = ReturnType<typeof pagedList<Row, Query>>

function pagedList<Row, Query extends object>({
  load,
  pick = ({ data }) => data,
  query = {} as Query,
  mode = 'pager',
  key,
  size = 20,
  immediate = true,
}: PagedListOptions<Row, Query>) {
  const copy = (query: unknown) => JSON.parse(JSON.stringify(query)) as Query
  const begin = (before?: Query) => copy(typeof query === 'function' ? query(before) : query)
  let newest = 0
  /** What has changed comes before anything is added to it. */
  let renewal: Promise<void> | undefined
  /** The latest request for what the person wants to see. */
  let asked: Promise<void> | undefined
  /** Makes it once more, while the service is out of reach. */
  let missed: (() => Promise<void>) | undefined
  const comeback = useComeback()
  const place = getCurrentInstance()
  const changes = useChanges(renew, () => list.loading || holdsFragileEdits(place))

  const list = reactive({
    rows: [] as Row[],
    query: begin(),
    shown: begin(),
    initial: begin(),
    total: 0,
    page: 1,
    size,
    loading: false,
    /** At least one page has arrived. */
    ready: false,
    /** Nothing follows the rows. */
    ended: false,
    /** Why the last request gave nothing. */
    error: '',
    /** From page 1, with the query as it is. */
    search: () => show(1),
    searchFor(query: Query) {
      Object.assign(list.query as Query, query)
      return show(1)
    },
    /** The query as it was at the start. */
    reset() {
      const initial = begin(list.query as Query)
      Object.assign(list, { initial, query: copy(initial) })
      return show(1)
    },
    /** The page that is shown, once more; a growing list starts over. */
    reload: () => show(mode === 'pager' ? list.page : 1),
    goTo: (page: number) => show(page),
    resize(size: number) {
      list.size = size
      return show(1)
    },
    /** What is shown, as the service has it now, without a sign of loading. */
    renew,
    /** Gives up what could not be loaded: whoever goes on with what is shown doesn't want to be taken there later. */
    stay() {
      newest++
      missed = undefined
      return renew()
    },
    /** The next page of a list that grows. */
    async more() {
      await renewal
      if (!list.loading && !list.ended) await show(list.page + 1)
    },
  })

  const ask = (query: Query, page: number) => load({ ...query, page, page_size: list.size, limit: list.size })

  /** The rows with the next page. */
  function grown(rows: Row[], next: Row[]) {
    const known = key && new Set(rows.map(key))
    const added = known ? next.filter((row) => !known.has(key(row))) : next
    return mode === 'up' ? [...added.toReversed(), ...rows] : [...rows, ...added]
  }

  /** What is shown, as it is now: the same pages for the same query, whatever stands in the filters. */
  function renew() {
    return (renewal = bringUpToDate())
  }
  async function bringUpToDate() {
    // What the person asked for comes first, then what is new.
    for (let request: typeof asked; request !== asked;) await (request = asked)
    if (!list.ready) return show(1)
    await missed?.()
    if (missed) return
    await (mode === 'pager' ? fetchPage(list.page, true, list.shown as Query) : renewAll())
  }
  async function renewAll() {
    const mine = ++newest
    comeback.forget()
    try {
      const pages = []
      for (let page = 1; page <= list.page && !pages.at(-1)?.ended; page++) {
        const reply = await ask(list.shown as Query, page)
        if (mine !== newest) return
        if (reply.code !== 200) return refused(reply.msg)
        pages.push(readPage(pick(reply), page, list.size))
        changes.saw(reply.sources, page > 1)
      }
      const { total, ended } = pages.at(-1)!
      const rows = pages.reduce<Row[]>((rows, page) => grown(rows, page.rows), [])
      Object.assign(list, { rows, total, ended, page: pages.length, error: '' })
    } catch (error) {
      if (mine === newest) comeback.after(error, renewAll)
    }
  }

  const show = (...which: Parameters<typeof fetchPage>) => (asked = fetchPage(...which))

  /** `unasked`: nobody waits for it, so what is shown stays as it is until there is an answer. */
  async function fetchPage(page: number, unasked = false, wanted = list.query as Query): Promise<void> {
    const mine = ++newest
    comeback.forget()
    missed = undefined
    if (!unasked) Object.assign(list, { loading: true, error: '' })
    try {
      const query = copy(wanted)
      const reply = await ask(query, page)
      if (mine !== newest) return
      if (reply.code !== 200) return refused(reply.msg)
      const found = readPage(pick(reply), page, list.size)
      if (mode === 'pager' && page > 1 && found.rows.length === 0 && found.total > 0)
        return await fetchPage(Math.min(page - 1, Math.ceil(found.total / list.size)), unasked, wanted)
      const old = page === 1 || mode === 'pager' ? [] : (list.rows as Row[])
      list.rows = grown(old, found.rows) as typeof list.rows
      Object.assign(list, {
        shown: query,
        page,
        total: found.total,
        ended: found.ended,
        ready: true,
        error: '',
      })
      changes.saw(reply.sources, page > 1 && mode !== 'pager')
    } catch (error) {
      if (mine !== newest) return
      fail(failureText(error), unasked)
      const again = () => show(page, true, wanted)
      if (comeback.after(error, again)) missed = again
    } finally {
      if (mine === newest) list.loading = false
    }
  }
  /** Such as when the person may no longer see it: then it isn't for his eyes. Rows on which he is writing stay. */
  function refused(text: string) {
    if (holdsEdits(place)) return fail(text, true)
    Object.assign(list, { rows: [], total: 0, ended: true, error: text || '无法查看' })
  }
  /** An empty list says it in its place. */
  function fail(text: string, unasked: boolean) {
    list.error = text || '加载失败'
    if (text && list.rows.length && !unasked) toast.error(text)
  }

  if (immediate) void show(1)
  return list
}

/** Rows, total and end of a page, however the service wrapped them. */
export function readPage<Row>(data: ListData<Row>, page: number, size: number) {
  const wrapped = (Array.isArray(data) ? { data } : data) as Record<string, unknown> | null
  const inner = (Array.isArray(wrapped?.list) || !wrapped?.list ? wrapped : wrapped.list) as typeof wrapped
  const rows = (inner?.data ?? inner?.list ?? []) as Row[]
  const total = Number(inner?.total ?? wrapped?.total ?? rows.length)
  return { rows, total, ended: rows.length === 0 || isLast() }

  function isLast() {
    if (inner?.is_end !== undefined) return Number(inner.is_end) !== 0
    if (inner?.last_page !== undefined) return page >= Number(inner.last_page)
    return inner?.total !== undefined ? page * size >= total : rows.length < size
  }
}
