// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { afterEach, expect, it, vi } from 'vitest'
import { h, ref } from 'vue'
import { dates, type Field, text } from '../form/fields.ts'
import { goOnInLists } from './go-on.ts'
import { usePagedList } from './list.ts'
import ListPage from './ListPage.vue'

interface Wishes {
  name: string
  from: string
  to: string
}
interface Row {
  id: number
  name: string
  days: number
}
/**
 * `load` reads this with each request, so rows that a test assigns anew show only after a `renew`
 * or `reload`.
 */
let rows: Row[]
const asked = vi.fn<(query: object) => void>()
const settled = () => new Promise((resolve) => setTimeout(resolve, 20))

const opened = vi.fn<(row: Row) => void>()
/**
 * Mounts the page with rows 1 to 3 and waits for the first answer. It is attached to the body
 * because an element outside the document can't take the focus. `ticked` comes back as a function,
 * so that a test reads the ids as they are at that moment.
 */
async function open(filters: Field<Wishes>[] = []) {
  rows = [1, 2, 3].map((id) => ({ id, name: `员工${id}`, days: id }))
  const list = usePagedList({
    load: async (query: Wishes & { page: number }) => {
      asked(query)
      return { code: 200, msg: '', data: rows }
    },
    query: { name: '', from: '', to: '' },
  })
  const ticked = ref<Row[]>([])
  const page = mount(
    () =>
      h(ListPage<Row, Wishes>, {
        list,
        rowKey: 'id',
        filters,
        more: [text<Wishes>('name', '姓名'), dates<Wishes>('from', '日期', { until: 'to' })],
        columns: [
          { key: 'name', label: '姓名' },
          { label: '假期', columns: [{ key: 'days', label: '天数', text: ({ days }) => `${days}天` }] },
        ],
        // Row 3 may not be ticked: its box is disabled, and the box at the head gives [1, 2].
        tickable: ({ id }) => id !== 3,
        ticked: ticked.value,
        'onUpdate:ticked': (chosen) => (ticked.value = chosen ?? []),
        onOpen: opened,
      }),
    { attachTo: document.body },
  )
  await settled()
  return { list, page, ticked: () => ticked.value.map(({ id }) => id) }
}
// The tests share one body, so it is emptied after each. `asked` starts from zero again, on which
// the count of requests below relies.
afterEach(() => {
  document.body.innerHTML = ''
  asked.mockClear()
})

it('keeps no tick on a row that is gone or after he has done something, and has none where it may not be', async () => {
  const { list, page, ticked } = await open()
  expect(page.text()).toContain('假期')
  expect(page.text()).toContain('2天')
  const boxes = page.findAll<HTMLInputElement>('.body input[type=checkbox]')
  expect(boxes.map(({ element }) => element.disabled)).toEqual([false, false, true])
  await page.get('.head input[type=checkbox]').setValue(true)
  await settled()
  expect(ticked()).toEqual([1, 2])
  rows = rows.slice(1)
  // Row 1 has gone, so [1, 2] becomes [2]: a renewal leaves the other tick where it is.
  await list.renew()
  await settled()
  expect(ticked()).toEqual([2])
  // It is there still, but what he ticks next is about something else.
  await list.reload()
  await settled()
  expect(ticked()).toEqual([])
})

it('searches with what stands behind "更多" when that is wanted, by whichever button', async () => {
  const { list, page } = await open()
  // Looked up anew at each call and by its whole text, for the label becomes 更多（1） once a filter
  // behind it is filled.
  const button = (name: string) => page.findAll('button').find((one) => one.text() === name)!
  await button('更多').trigger('click')
  await page.get('.more-filters input').setValue('王')
  await settled()
  // The one request is that of the opening: typing asks for nothing by itself.
  expect(asked).toHaveBeenCalledTimes(1)

  // Who presses beside it finds it as he left it, and goes on from its button.
  await page.get('[role=table]').trigger('pointerdown')
  await settled()
  expect(page.find('.more-filters').exists()).toBe(false)
  expect(document.activeElement?.textContent).toBe('更多（1）')
  await button('更多（1）').trigger('click')
  await settled()
  // The panel also closes when the focus goes elsewhere without a press.
  page.get<HTMLElement>('[role=table]').element.focus()
  await settled()
  expect(page.find('.more-filters').exists()).toBe(false)
  await button('更多（1）').trigger('click')
  expect(page.get<HTMLInputElement>('.more-filters input').element.value).toBe('王')
  await page.get('.more-filters form').trigger('submit')
  await settled()
  expect(asked).toHaveBeenLastCalledWith(expect.objectContaining({ name: '王', from: '', to: '' }))
  expect([page.find('.more-filters').exists(), list.shown.name]).toEqual([false, '王'])
  expect(button('更多（1）')).toBeDefined()

  await button('更多（1）').trigger('click')
  await page.get('.more-filters input').setValue('李')
  // This is the form of the bar, not the one in the panel, and yet it sends what was typed there.
  await page.get('form.bar').trigger('submit')
  await settled()
  expect(asked).toHaveBeenLastCalledWith(expect.objectContaining({ name: '李' }))
  expect(list.shown.name).toBe('李')
})

it('says of which days a filter is, and which of the two is the first', async () => {
  // Handed over among `filters`, the field stands in the bar itself, with one input for each end.
  const { page } = await open([dates<Wishes>('from', '创建时间', { until: 'to' })])
  const bar = page.get('form.bar')
  expect(bar.text()).toContain('创建时间')
  const words = bar.findAll('input').map((input) => input.attributes('placeholder'))
  expect(words).toEqual(['开始日期', '结束日期'])
})

it('opens a row by mouse and keyboard, but not with what is in it', async () => {
  const { page } = await open()
  // Index 1 is the row with id 2. A click and Enter on the row open it once each, hence [2, 2];
  // Enter in its tick box must not add a third.
  const row = page.findAll('.body .row')[1]!
  await row.trigger('click')
  await row.trigger('keydown', { key: 'Enter' })
  await row.get('input').trigger('keydown', { key: 'Enter' })
  expect(opened.mock.calls.map(([{ id }]) => id)).toEqual([2, 2])
})

it('goes on with the next row when somebody has dealt with one by keyboard', async () => {
  goOnInLists()
  const { list, page } = await open()
  const row = (id: number) => page.get(`[data-key="${id}"]`).element as HTMLElement
  // The row leaves the service first, then the list loads again. From row 2 the focus goes to the
  // next, 3; from 3, the last, back to 1; and from 1, with no row left, to the table itself.
  async function remove(gone: number) {
    rows = rows.filter(({ id }) => id !== gone)
    await list.reload()
    await settled()
  }
  row(2).focus()
  await remove(2)
  expect(document.activeElement).toBe(row(3))
  await remove(3)
  expect(document.activeElement).toBe(row(1))
  await remove(1)
  expect(document.activeElement).toBe(page.get('[role=table]').element)
})
