// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils'
import ElementPlus from 'element-plus'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { toValue } from 'vue'
import { saveFileAs } from '@/kit/files/files.ts'
import ListPage from '@/kit/list/ListPage.vue'
import type { PagedList } from '@/kit/list/list.ts'
import * as api from './api.ts'
import type { ReportQuery } from './report.ts'
import Statistics from './Statistics.vue'

/** The day that pages know of. */
const today = await vi.hoisted(async () => (await import('vue')).shallowRef(''))
// Only `nowUntilMidnight` is replaced; the other exports of the module stay real.
vi.mock('@/core/time-label.ts', async (original) => ({
  ...(await original<object>()),
  // Reading `today` makes whatever computes with this function depend on the ref, so setting the
  // ref acts as midnight passing. The date itself comes from the fake clock.
  nowUntilMidnight: () => (toValue(today), new Date()),
}))
// Without a factory, each function of the api becomes a mock that answers undefined. A test that
// opens another tab therefore needs a reply for it in beforeEach.
vi.mock('./api.ts')
vi.mock('@/core/message.ts', () => ({ busyMask: () => () => {}, toast: { info: vi.fn(), error: vi.fn() } }))
vi.mock('@/kit/files/files.ts', () => ({
  extensionOf: () => 'xlsx',
  saveFileAs: vi.fn(async () => ({ success: true })),
}))

const reply = <T>(data: T) => ({ code: 200, msg: '', data })
/**
 * `vacation_data` and `calendar_data` have one entry each, to match the single header that each
 * gets in the reply below.
 */
const row = {
  real_name: '王芳',
  attendance_data: { attendance: 20, late: 0 },
  vacation_data: [1.5],
  calendar_data: [{ attendance_results: ['上班迟到5分钟', '下班早退9分钟'], normal: 2, tag: '入' }],
}
beforeEach(() => {
  // Makes 12 March the end of the month so far. A time without a zone is read as local, so the day
  // is the same wherever the tests run.
  vi.useFakeTimers({ now: new Date('2026-03-12T10:00') })
  vi.mocked(api.fetchMonthlyReport).mockResolvedValue(
    reply({
      list: { data: [row], total: 1 },
      header_vacation: ['年假(天)'],
      header_calendar: ['03-01 周日'],
    } as never),
  )
  // One column without a `num`, then one day. The row has a text and a list of punches in that
  // order, which covers both branches of the cell's text.
  vi.mocked(api.fetchClockInTimeStatistics).mockResolvedValue(
    reply({
      header: [
        { date: 'name', num: '', title: '姓名', workday: 1 },
        { date: '20260301', num: '1', title: '周日', workday: 2 },
      ],
      list: {
        data: [
          {
            list: [
              '王芳',
              [
                { id: 1, clocking_time: '08:59' },
                { id: 2, clocking_time: '18:03' },
              ],
            ],
          },
        ],
        total: 1,
      },
    }),
  )
  vi.mocked(api.exportMonthlyReport).mockResolvedValue(reply({ download: 'http://files/a.xlsx' }))
})
// Calls have to be forgotten, or the exactly-once check would count those of earlier tests. Pages
// are attached to the document, so its body is emptied too.
afterEach(() => {
  vi.clearAllMocks()
  vi.useRealTimers()
  document.body.innerHTML = ''
})
/**
 * Gives a page whose first report has loaded: the mocked reply arrives during flushPromises,
 * before anything is looked up.
 */
async function open() {
  const page = mount(Statistics, { attachTo: document.body, global: { plugins: [ElementPlus] } })
  await flushPromises()
  const click = async (name: string) => {
    // Clicks on one button that follow each other more quickly count as one.
    vi.advanceTimersByTime(1000)
    // Found by its whole visible text; a name that no button bears makes the click throw.
    await page
      .findAll('button')
      .find((one) => one.text() === name)!
      .trigger('click')
    await flushPromises()
  }
  const search = page.get<HTMLInputElement>('input[placeholder="员工姓名/手机号"]')
  return { page, click, search }
}

it('shows what was counted of a month, each day in its column', async () => {
  const { page } = await open()
  // Nobody has chosen days, so monthSoFar gives the first of the month until the faked 12 March.
  expect(api.fetchMonthlyReport).toHaveBeenCalledWith(
    expect.objectContaining({ code: '', ids: '', start_date: '20260301', end_date: '20260312' }),
  )
  const heads = page.findAll('[role=columnheader]').map((head) => head.text())
  expect(heads).toEqual(expect.arrayContaining(['请假', '年假(天)', '考勤结果', '03-01 周日']))
  expect(page.get('[role=table]').text()).toContain('王芳')
})

it('exports what is shown, not what is being typed, and begins afresh in another tab', async () => {
  const { page, click, search } = await open()
  // Typed but not yet searched for, so the export that follows must still go without it.
  await search.setValue('李')
  await click('导出报表')
  expect(api.exportMonthlyReport).toHaveBeenCalledWith(expect.objectContaining({ search: '', page: 1 }))
  expect(saveFileAs).toHaveBeenCalledExactlyOnceWith('http://files/a.xlsx', '')
  await click('搜索')
  await click('导出报表')
  expect(api.exportMonthlyReport).toHaveBeenLastCalledWith(expect.objectContaining({ search: '李' }))

  await click('打卡时间')
  // `keeps` lists `search` for this report too, but that holds for a reset: a change of tab starts
  // without 李. `is_origin` comes from the report's `always`.
  expect(api.fetchClockInTimeStatistics).toHaveBeenCalledWith(
    expect.objectContaining({ search: '', code: '1', is_origin: 1 }),
  )
  // The last cell is that of 1 March, with its two punches on two lines.
  expect(page.get('[role=cell]:last-child').element.textContent).toBe('08:59\n18:03')
})

it('keeps the words and the days of a month when it is reset, but nothing else', async () => {
  const { page, click, search } = await open()
  await search.setValue('李')
  await click('搜索')
  await (page.vm as unknown as { refresh(): Promise<void> }).refresh()
  expect(api.fetchMonthlyReport).toHaveBeenLastCalledWith(expect.objectContaining({ search: '李' }))
})

it('goes on with the calendar while it is open, unless somebody has chosen its days', async () => {
  const { page, click } = await open()
  const nextMorning = async (day: string) => {
    // The clock moves before the ref, so whatever reacts to `today` already reads the new day.
    vi.setSystemTime(`${day}T08:00`)
    today.value = day
    await flushPromises()
    await click('导出报表')
    const [{ start_date, end_date }] = vi.mocked(api.exportMonthlyReport).mock.lastCall as [ReportQuery]
    // The table must have been loaded for the same days that the export has just asked for.
    expect(api.fetchMonthlyReport).toHaveBeenLastCalledWith(expect.objectContaining({ start_date, end_date }))
    return [start_date, end_date]
  }
  expect(await nextMorning('2026-03-13')).toEqual(['20260301', '20260313'])
  // A new month starts over: on its first day, start and end are the same.
  expect(await nextMorning('2026-04-01')).toEqual(['20260401', '20260401'])
  const chosen = { start_date: '20260302', end_date: '20260401' }
  const { list } = page.getComponent(ListPage).props() as { list: PagedList<object, object> }
  // Sets the days through the list that the page hands to ListPage. From then on they are a
  // choice, which the coming of 2 April must not move.
  await list.searchFor(chosen)
  expect(await nextMorning('2026-04-02')).toEqual(Object.values(chosen))
})
