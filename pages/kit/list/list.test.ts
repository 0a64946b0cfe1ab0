/*
 * Checks paged and growing lists without mounting a component: a test sets what the mocked `load`
 * answers, opens a list on it, calls its methods and compares its fields and the requests made.
 * Messages and the text of a failure are mocked, while news of changes and the comeback of the
 * service are the real modules, set off by `recordsChanged` and `serviceIsBack`. Several tests
 * start two calls at once or hold an answer back, since much of what is checked is which request
 * wins.
 */
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { effectScope } from 'vue'
import { recordsChanged } from '@/core/news.ts'
import { Unreachable, serviceIsBack } from '@/core/comeback.ts'
import type { ServiceReply } from '@/core/http.ts'
import { toast } from '@/core/message.ts'
import { type ListData, type PagedListOptions, type PageQuery, readPage, usePagedList } from './list.ts'

vi.mock('@/core/message.ts')
// Whatever the error is, its text is the same here, so tests can compare `error` with one string.
vi.mock('@/core/http.ts', () => ({ failureText: () => '网络连接失败' }))

type Query = { name: string } & PageQuery
const load = vi.fn<(query: Query) => Promise<ServiceReply<ListData<number>>>>()
const reply = (data: ListData<number>, code = 200, msg = '') => ({ code, msg, data })
/** The service's list of the numbers below `total`. */
const numbers =
  (total: number) =>
  async ({ page, page_size }: Query) =>
    reply({
      data: Array.from({ length: total }, (_, at) => at).slice((page - 1) * page_size, page * page_size),
      total,
    })
/**
 * Tries until the latest request has been answered. A rejected one never passes, so a test that
 * begins with a failure can't use `open`.
 */
const settled = () => vi.waitFor(() => expect(load.mock.results.at(-1)?.value).resolves.toBeDefined())
const open = async (options: Partial<PagedListOptions<number, { name: string }>> = {}) => {
  const list = usePagedList({ load, query: { name: '' }, size: 2, ...options })
  await settled()
  return list
}
// Clears the recorded calls but not the implementations, so a test that uses `load` sets its
// answer before it opens a list.
beforeEach(() => void vi.clearAllMocks())

it('pages, searches from page 1 and resets what was asked', async () => {
  load.mockImplementation(numbers(5))
  const list = await open()
  expect([list.rows, list.total, list.loading]).toEqual([[0, 1], 5, false])
  await list.goTo(3)
  expect(list.rows).toEqual([4])
  list.query.name = '张'
  await list.search()
  expect(load).toHaveBeenLastCalledWith(expect.objectContaining({ name: '张', page: 1 }))
  await list.reset()
  expect(load).toHaveBeenLastCalledWith(expect.objectContaining({ name: '', page: 1 }))
})

it('finds rows in any reply, and keeps the query that they answer', async () => {
  const ask = async ({ name }: Query) => ({ code: 200, msg: '', data: { records: [name], hours: 8 } })
  let hours = 0
  const list = usePagedList({
    load: ask,
    // Keeps the hours aside and returns just the rows, a bare array that `readPage` understands.
    pick: ({ data }) => ((hours = data.hours), data.records),
    query: { name: '王' },
  })
  await vi.waitFor(() => expect(list.rows).toEqual(['王']))
  expect(hours).toBe(8)
  list.query.name = '王芳'
  expect(list.shown).toEqual({ name: '王' })
  await list.search()
  expect(list.shown).toEqual({ name: '王芳' })
})

it('goes on to the page that somebody waits for, also when it is renewed meanwhile', async () => {
  load.mockImplementation(numbers(5))
  const list = await open()
  // The renewal waits for the request for page 2 before it makes its own. Otherwise it would be
  // the newest, and page 2 would be dropped.
  await Promise.all([list.goTo(2), list.renew()])
  expect([list.page, list.rows, list.loading]).toEqual([2, [2, 3], false])
})

it('shows what was asked for before what is new, also once the service is back', async () => {
  const rows: Record<string, number[]> = { '': [4, 3, 2, 1], due: [3, 1] }
  const answer = async ({ name, page }: Query) =>
    reply({ data: rows[name]!.slice(2 * page - 2, 2 * page), total: rows[name]!.length })
  load.mockImplementation(answer)
  const list = await open({ mode: 'up', key: (row) => row })
  rows['']!.unshift(5)
  // `more` asks for its page only after the renewal has begun, which therefore looks again for a
  // newer request before it goes on. Page 2 is [3, 2] by now and adds only 2, giving [2, 3, 4];
  // then pages 1 and 2 are read again and bring 5.
  await Promise.all([list.more(), list.renew()])
  expect(list.rows).toEqual([2, 3, 4, 5])

  rows.due!.unshift(5)
  await Promise.all([list.searchFor({ name: 'due' }), list.renew()])
  expect([list.rows, list.loading]).toEqual([[3, 5], false])

  load.mockRejectedValue(new Unreachable('down'))
  await list.searchFor({ name: '' })
  // A renewal first tries the missed search again, and leaves it at that when it fails. So the
  // empty name isn't forgotten in favour of "due", and its newest rows [4, 5] come once the
  // service is back.
  await list.renew()
  load.mockImplementation(answer)
  serviceIsBack()
  await vi.waitFor(() => expect(list.rows).toEqual([4, 5]))
})

it('stays with whoever goes on, though another page could not be loaded', async () => {
  load.mockImplementation(numbers(5))
  const list = await open()
  load.mockRejectedValue(new Unreachable())
  await list.goTo(2)
  // Page 2 is given up here. The renewal fails as well, but what it leaves to be made good is page
  // 1, the one in sight.
  await list.stay()
  load.mockImplementation(numbers(5))
  serviceIsBack()
  await vi.waitFor(() => expect(list.error).toBe(''))
  await list.renew()
  expect([list.page, list.rows]).toEqual([1, [0, 1]])
})

it('steps back when the last rows of the last page have gone', async () => {
  load.mockImplementation(numbers(5))
  const list = await open()
  await list.goTo(3)
  load.mockImplementation(numbers(2))
  // Page 3 is empty now, with a total of 2: the list goes to the lesser of page 2 and ceil(2 / 2)
  // = 1.
  await list.reload()
  expect([list.page, list.rows]).toEqual([1, [0, 1]])
})

it('shows the answer to the newest question, whatever comes first', async () => {
  load.mockImplementation(numbers(5))
  const list = await open()
  let late = (_: ReturnType<typeof reply>) => {}
  // Only the search gets this held promise; `goTo` is answered at once. When [99] arrives it is no
  // longer the newest and changes neither rows nor `loading`.
  load.mockReturnValueOnce(new Promise((resolve) => (late = resolve)))
  const first = list.search()
  await list.goTo(2)
  late(reply({ data: [99], total: 1 }))
  await first
  expect([list.rows, list.page, list.loading]).toEqual([[2, 3], 2, false])
})

it('keeps its rows after a failure, says why, and can go on', async () => {
  load.mockImplementation(numbers(5))
  const list = await open()
  load.mockRejectedValueOnce(new Error('down'))
  await list.goTo(2)
  expect([list.rows, list.page, list.error, list.loading]).toEqual([[0, 1], 1, '网络连接失败', false])
  expect(toast.error).toHaveBeenLastCalledWith('网络连接失败')
  await list.goTo(2)
  expect([list.rows, list.error]).toEqual([[2, 3], ''])
})

it.each(['pager', 'down'] as const)(
  'shows nothing any longer that the service refuses (%s)',
  async (mode) => {
    load.mockImplementation(numbers(5))
    const list = await open({ mode })
    // The two modes renew by different ways, one page or all pages from the first, and both must
    // empty the list on a refusal.
    load.mockResolvedValue(reply([], 422, '没有权限'))
    await list.renew()
    expect([list.rows, list.total, list.error]).toEqual([[], 0, '没有权限'])
  },
)

it('loads by itself when the service is back, once any question was answered', async () => {
  vi.useFakeTimers()
  load.mockRejectedValue(new Unreachable('down'))
  const lists = [
    usePagedList({ load, query: { name: '' }, size: 2 }),
    usePagedList({ load, query: { name: '' }, size: 2 }),
  ]
  await vi.advanceTimersByTimeAsync(0)
  const gone = effectScope()
  gone.run(() => usePagedList({ load, query: { name: '' } }))
  await vi.advanceTimersByTimeAsync(0)
  gone.stop()
  expect(lists.map(({ rows, error }) => [rows, error])).toEqual(Array(2).fill([[], '网络连接失败']))
  await vi.advanceTimersByTimeAsync(60_000)
  expect(lists.map(({ error, loading }) => [error, loading])).toEqual(Array(2).fill(['网络连接失败', false]))
  // With no rows in sight the list says the failure in its own place, so no toast is needed.
  expect(toast.error).not.toHaveBeenCalled()

  load.mockImplementation(numbers(1))
  serviceIsBack()
  await vi.advanceTimersByTimeAsync(0)
  expect(lists.map(({ rows, error }) => [rows, error])).toEqual(Array(2).fill([[0], '']))
  const asked = load.mock.calls.length
  await vi.advanceTimersByTimeAsync(60_000)
  expect(load).toHaveBeenCalledTimes(asked)
  vi.useRealTimers()
})

it('leaves a refusal as it is', async () => {
  vi.useFakeTimers()
  load.mockResolvedValue(reply([], 422, '没有权限'))
  const list = usePagedList({ load, query: { name: '' } })
  // A refusal is an answer, not a thrown error, so nothing is tried again however long one waits.
  await vi.advanceTimersByTimeAsync(60_000)
  expect([list.error, load.mock.calls.length]).toEqual(['没有权限', 1])
  vi.useRealTimers()
})

it.each([
  ['down', [0, 1, 2, 3, 4]],
  ['up', [4, 3, 2, 1, 0]],
] as const)('grows %s until its end', async (mode, rows) => {
  load.mockImplementation(numbers(5))
  const list = await open({ mode })
  // The second call finds the first one loading and does nothing. Then page 3 brings the last row,
  // and the fourth call finds the end: three requests with the opening.
  await Promise.all([list.more(), list.more()])
  await list.more()
  await list.more()
  expect([list.rows, list.ended, load.mock.calls.length]).toEqual([rows, true, 3])
})

it('shows each row once, and goes on where it was, though new ones have come meanwhile', async () => {
  const from = (newest: number) =>
    load.mockImplementation(async ({ page }) => {
      // With 7 as the newest, page 2 begins at 7 - 2 = 5. After [5, 6] it hands out [5, 4], and
      // the key keeps 5 from standing twice.
      const first = newest - 2 * (page - 1)
      return reply({ data: [first, first - 1].filter((row) => row > 0), total: newest })
    })
  from(6)
  const list = await open({ mode: 'up', key: (row) => row })
  from(7)
  await list.more()
  expect(list.rows).toEqual([4, 5, 6])
  load.mockRejectedValueOnce(new Error('down'))
  await list.more()
  // Whoever scrolls on meanwhile doesn't make it forget what is new.
  await Promise.all([list.renew(), list.more()])
  // `more` waits for the renewal: pages 1 and 2 give [4, 5, 6, 7], then page 3 adds 3 and 2.
  expect(list.rows).toEqual([2, 3, 4, 5, 6, 7])
  await list.more()
  expect([list.rows, list.ended]).toEqual([[1, 2, 3, 4, 5, 6, 7], true])
})

it.each<[ListData<number>, rows: number, total: number, ended: boolean]>([
  [[1, 2], 2, 2, false],
  [[1], 1, 1, true],
  [{ data: [1, 2], total: 4 }, 2, 4, false],
  [{ data: [1, 2], last_page: 1 }, 2, 2, true],
  [{ list: [1, 2], is_end: 0 }, 2, 2, false],
  [{ list: [1, 2], is_end: 1 }, 2, 2, true],
  [{ list: [], is_end: 0 }, 0, 0, true],
  [{ list: { data: [1, 2], total: 2 } }, 2, 2, true],
  [null as never, 0, 0, true],
])('reads a page as the service wraps it: %j', (data, rows, total, ended) => {
  // Each is read as page 1 of size 2. A mark of the end counts before the last page, that before
  // the total, and without them a page that isn't full is the last. No rows are the end in any
  // case.
  const page = readPage(data, 1, 2)
  expect([page.rows.length, page.total, page.ended]).toEqual([rows, total, ended])
})

it('shows what others change without a sign, once, and only when somebody looks', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  let at = 1
  const answer = (total: number) =>
    load.mockImplementation(async (query) => ({
      ...(await numbers(total)(query)),
      sources: { at, of: ['1/jobs'] },
    }))
  // Tells of a change newer than the answers so far, and gives the lists time to load. Calls are
  // counted from here on.
  const hear = async (of: string) => {
    load.mockClear()
    recordsChanged({ at: ++at, of: [of] })
    await vi.advanceTimersByTimeAsync(300)
  }
  answer(5)
  const [paged, growing] = [await open(), await open({ mode: 'down' })]
  await Promise.all([paged.goTo(2), growing.more()])
  // Typed but not searched for: the renewal must ask with the query that is shown, so the name
  // stays empty in the calls below.
  paged.query.name = '还没有'
  answer(4)
  vi.stubGlobal('document', { hidden: true })
  await hear('1/jobs/7')
  expect(load).not.toHaveBeenCalled()
  vi.unstubAllGlobals()
  await hear('1/jobs/7')
  expect([paged.rows, growing.rows, growing.ended, paged.loading]).toEqual([
    [2, 3],
    [0, 1, 2, 3],
    true,
    false,
  ])
  expect(load.mock.calls.map(([{ name, page }]) => [name, page])).toEqual([
    ['', 2],
    ['', 1],
    ['', 2],
  ])

  // A similar beginning isn't enough: 1/jobs/7 concerns a list of 1/jobs, 1/job_levels doesn't.
  await hear('1/job_levels')
  expect(load).not.toHaveBeenCalled()
  // Whoever made the change has loaded it already.
  const told = hear('1/jobs')
  await Promise.all([paged.reload(), growing.reload()])
  await told
  expect(load).toHaveBeenCalledTimes(2)
})

it('shows a change of which it was told before its first answer came', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const at = Date.now()
  const made = (at: number) => ({ ...reply({ data: [at] }), sources: { at, of: ['1/files'] } })
  let answer!: () => void
  // The first answer is held back until the change is told. Its stamp is older than the change, so
  // the list asks again; the second answer carries the stamp of the change, and it stays at two
  // requests.
  load.mockReturnValueOnce(new Promise((resolve) => (answer = () => resolve(made(at)))))
  load.mockResolvedValue(made(at + 1))
  const opened = open()
  recordsChanged({ at: at + 1, of: ['1/files'] })
  answer()
  await opened
  await vi.advanceTimersByTimeAsync(5_000)
  expect(load).toHaveBeenCalledTimes(2)
})
