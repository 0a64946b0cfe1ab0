/*
 * Checks the arithmetic of clampMenuPosition with given sizes, so no menu is opened or measured.
 * The host is mocked before the import because menu.ts calls hear while it loads.
 */
import { expect, test, vi } from 'vitest'

vi.mock('@/core/host.ts', () => ({ hear: () => () => {} }))
const { clampMenuPosition } = await import('./menu.ts')

const room = { width: 1000, height: 600 }
// With a margin of 8, 590 + 120 passes 592, so the top becomes 590 - 120 = 470; 990 + 208 passes
// 992, so the left becomes 1000 - 208 - 8 = 784.
test.each([
  ['stays at the pointer', [100, 100], [100, 100]],
  ['goes above the pointer at the bottom', [100, 590], [100, 470]],
  ['keeps off the right edge', [990, 100], [784, 100]],
])('a menu %s', (_name, [x, y], [left, top]) => {
  expect(clampMenuPosition({ x: x!, y: y! }, { width: 208, height: 120 }, room)).toEqual({ x: left, y: top })
})
// Above the pointer it would begin at 300 - 900 = -600, which is raised to the margin.
test('a menu higher than the window begins at its top', () =>
  expect(clampMenuPosition({ x: 8, y: 300 }, { width: 100, height: 900 }, room).y).toBe(8))
