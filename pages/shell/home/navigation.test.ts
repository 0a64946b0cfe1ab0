// @vitest-environment happy-dom
import { controlWindow } from '@bridge'
import { flushPromises, mount } from '@vue/test-utils'
import { createMemoryHistory, createRouter } from 'vue-router'
import { expect, it } from 'vitest'
import { fakeHost } from '@/core/testing.ts'
import { navItems } from './nav-items.ts'
import NavigationMain from './NavigationMain.vue'

/**
 * Mounts the navigation with a router in memory whose pages are all the same empty view, so that
 * paths and marks can be tested without loading a module.
 */
async function navigation() {
  const host = fakeHost()
  const component = { template: '<i />' }
  const paths = ['message', 'dashboard', 'hr/roster', 'settingUp', 'questionnaire']
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [
      { path: '/', component },
      { path: '/home', component, children: paths.map((path) => ({ path, component })) },
    ],
  })
  // Copies, because `navItems` is shared by whoever imports it. Each item gets a number, so a
  // badge that doesn't show is held back by the component and not by a missing count.
  const items = navItems.map((item) => ({ ...item, num: item.name === 'Message' ? 120 : 3 }))
  const shown = mount(NavigationMain, { props: { navItems: items }, global: { plugins: [router] } })
  // Selects through the hook that the mounted component puts on `window`, waits for the route to
  // settle, and gives the labels of the entries then marked as current. An array shows a second
  // mark as well as a missing one.
  const go = async (path: string, query?: Record<string, string>) => {
    window.__navigationSelect!(path, query)
    await flushPromises()
    return shown.findAll('[aria-current=page]').map((entry) => entry.get('.label').text())
  }
  return { host, router, shown, go }
}

it('shows another module, whatever the case of its path, and gives it the whole window', async () => {
  const { host, router, shown, go } = await navigation()
  expect(await go('/Dashboard')).toEqual(['工作台'])
  // The router matches without regard to case but keeps the path as it was pushed, hence the lower
  // case.
  expect(router.currentRoute.value.path.toLowerCase()).toBe('/home/dashboard')
  expect(host.toldOf(controlWindow)).toMatchObject([{ windowType: 'main', action: 'resize' }])
  expect(await go('/message', { id: '7' })).toEqual(['消息'])
  expect(router.currentRoute.value.query).toEqual({ id: '7' })
  // Both counts cover the two moves together: going to the messages has asked for no second
  // resize.
  expect(host.toldOf(controlWindow)).toHaveLength(1)
  expect(shown.emitted('fatherSelect')).toHaveLength(1)
})

it('marks the entry that a page belongs to, also under "more"', async () => {
  const { router, shown, go } = await navigation()
  expect(await go('/SettingUp')).toEqual(['设置'])
  // Pushed past the hook: the mark has to follow the route itself.
  await router.push('/home/hr/roster')
  expect(shown.get('[aria-current=page]').text()).toBe('智能人事')
})

it('counts what waits where it is counted, and leaves nothing behind', async () => {
  const { shown } = await navigation()
  // 120 is cut to "99+", while 3 is shown as it is.
  expect(shown.findAll('.badge').map((badge) => badge.text())).toEqual(['99+', '3', '3'])
  shown.unmount()
  // The hook lives on `window` and would otherwise outlast the component.
  expect(window.__navigationSelect).toBeUndefined()
})
