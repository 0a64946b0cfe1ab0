/*
 * Checks that a child window's address returns the values written into it, and how missing or
 * broken props are read.
 */
import { expect, it } from 'vitest'
import { readChildWindowQuery, writeChildWindowQuery } from './child-window-query.ts'

/**
 * Decoded twice, '50%25' would arrive as '50%'.
 */
const sent = {
  component: 'Organization',
  title: '选择 100% & 更多',
  winId: 'organization',
  resizable: false,
  props: { note: '50%25 + "a=b&c"#?', list: [{ 名: '张三\n李四' }], empty: '' },
}

it('brings every value over unchanged, whatever it holds', () => {
  // The `?api=` before the hash must not be taken for the query.
  const page = `file:///dist/index.html?api=http://a.example/#/child-window?${writeChildWindowQuery(sent)}`
  expect(readChildWindowQuery(page)).toEqual(sent)
  expect(readChildWindowQuery(new URL(page).hash)).toEqual(sent)
})

it('takes missing props for an empty record, and unreadable ones for none', () => {
  expect(readChildWindowQuery('#/child-window?component=Join')).toMatchObject({
    component: 'Join',
    title: '',
    props: {},
  })
  expect(readChildWindowQuery('#/child-window?component=Join&props=%7Bbroken').props).toBeUndefined()
  // `%5B1%5D` is `[1]`: valid JSON, but a list.
  expect(readChildWindowQuery('#/child-window?component=Join&props=%5B1%5D').props).toBeUndefined()
})
