// @vitest-environment happy-dom
import { expect, it } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { MODULE_JUMP_TABLE } from '@/core/windows.ts'
import { navigationEntries, keptViews, modules, windows } from './modules.ts'
import { routes } from './routes.ts'

/**
 * Gives the second and later appearances of a name: ['a', 'b', 'a'] leads to ['a'], and an empty
 * result means that all differ.
 */
const twice = (names: string[]) => names.filter((name, index) => names.indexOf(name) !== index)

it('finds a page behind every entry of the navigation and every jump', () => {
  const router = createRouter({ history: createMemoryHistory(), routes })
  const paths = [...navigationEntries.map(({ path }) => `/home${path}`), ...Object.values(MODULE_JUMP_TABLE)]
  // Without this an empty list of paths would pass the check below.
  expect(paths.length).toBeGreaterThan(10)
  // An address without a page still resolves, to the catch-all 'Unknown', so that name counts as a
  // failure too.
  expect(
    paths.filter((path) => [undefined, 'Unknown'].includes(router.resolve(path).name as string)),
  ).toEqual([])
  // Leaves out records that have no view of their own. For an unknown address 'Home' remains,
  // which keeps the navigation on screen.
  const shown = (path: string) => router.resolve(path).matched.filter(({ components }) => components)
  expect(shown('/home/customerNoticeNew/customer_notice').at(-1)?.name).toBe('CustomerNoticeNew')
  expect(shown('/home/nowhere/at/all').at(-1)?.name).toBe('Home')
})

it('has no two modules under one name', () => {
  expect(twice(keptViews)).toEqual([])
  // `Object.assign` would hide such a clash by letting the last module win.
  expect(twice(modules.flatMap((module) => Object.keys(module.windows ?? {})))).toEqual([])
  expect(Object.keys(windows)).toContain('Approval')
})
