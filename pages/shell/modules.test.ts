// @vitest-environment happy-dom
import { expect, it } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { MODULE_JUMP_TABLE } from '@/core/windows.ts'
import { navigationEntries, keptViews, modules, windows } from './modules.ts'
import { routes } from './routes.ts'

const twice = (names: string[]) => names.filter((name, index) => names.indexOf(name) !== index)

it('finds a page behind every entry of the navigation and every jump', () => {
  const router = createRouter({ history: createMemoryHistory(), routes })
  const paths = [...navigationEntries.map(({ path }) => `/home${path}`), ...Object.values(MODULE_JUMP_TABLE)]
  expect(paths.length).toBeGreaterThan(10)
  expect(paths.filter((path) => !router.resolve(path).name)).toEqual([])
})

it('has no two modules under one name', () => {
  expect(twice(keptViews)).toEqual([])
  expect(twice(modules.flatMap((module) => Object.keys(module.windows ?? {})))).toEqual([])
  expect(Object.keys(windows)).toContain('Approval')
})
