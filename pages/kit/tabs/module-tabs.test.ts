/*
 * Exercises `openTab` and `closeTab` on plain objects, without any component. Both change the
 * object they are given, so each test takes a fresh one from `start`. The state is mostly read
 * through `shown`, which writes the titles in order with the active one in brackets.
 */
import { describe, expect, it } from 'vitest'
import { closeTab, openTab, type Tabs } from './module-tabs.ts'

const start = (): Tabs => ({
  list: [{ key: 'home', title: '首页', props: '', closable: false }],
  active: 'home',
})
const shown = (tabs: Tabs) =>
  tabs.list.map((tab) => (tab.key === tabs.active ? `[${tab.title}]` : tab.title)).join(' ')

describe('module tabs', () => {
  it('opens a tab once by path; asked again it keeps its title and takes the new props', () => {
    const tabs = start()
    openTab(tabs, { path: 'a', title: '甲', props: 1, isIdentical: true })
    openTab(tabs, { path: 'home' })
    expect(shown(tabs)).toBe('[首页] 甲')
    openTab(tabs, { path: 'a', title: '乙', props: 2, isIdentical: true })
    expect(shown(tabs)).toBe('首页 [甲]')
    expect(tabs.list[1]!.props).toBe(2)
    // Unknown and without `isIdentical`, the path neither adds a tab nor changes the active one.
    openTab(tabs, { path: 'nowhere' })
    expect(shown(tabs)).toBe('首页 [甲]')
    openTab(tabs, { inId: 'home' })
    expect(shown(tabs)).toBe('[首页] 甲')
  })

  it('opens by field in any case, closing others first', () => {
    const tabs = start()
    openTab(tabs, { field: 'a', field_name: '甲', props: 1 })
    // `a` goes before `b` is added; `home` can't be closed and `none` matches no tab, so both are
    // passed over.
    openTab(tabs, { field: 'b', field_name: '乙', close: ['a', 'home', 'none'] })
    expect(shown(tabs)).toBe('首页 [乙]')
    openTab(tabs, { field: 'b' })
    expect(tabs.list[1]!.props).toBe('')
  })

  it('shows the last tab left when the active one is closed, and never closes the first', () => {
    const tabs = start()
    for (const path of ['a', 'b', 'c']) openTab(tabs, { path, title: path, isIdentical: true })
    openTab(tabs, { path: 'a' })
    // Home, b and c are left, and the last of them becomes active, not the neighbour b.
    closeTab(tabs, 'a')
    expect(shown(tabs)).toBe('首页 b [c]')
    closeTab(tabs, 'b')
    closeTab(tabs, 'home')
    expect(shown(tabs)).toBe('首页 [c]')
  })
})
