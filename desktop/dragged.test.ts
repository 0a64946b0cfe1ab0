/*
 * Checks `dragged` for the title bar, for edges and corners, and for the smallest size.
 */
import { expect, it } from 'vitest'
import { dragged } from './dragged.ts'

const bounds = { x: 100, y: 100, width: 800, height: 600 }

// For "w", 800 - 700 = 100 is raised to 400, and x becomes 100 + 800 - 400 = 500: the right edge
// stays at 900.
it.each([
  ['', [30, -20], [130, 80, 800, 600]],
  ['se', [30, -20], [100, 100, 830, 580]],
  ['nw', [30, -20], [130, 80, 770, 620]],
  ['e', [30, 500], [100, 100, 830, 600]],
  // The smallest size is reached before the pointer stops.
  ['w', [700, 0], [500, 100, 400, 600]],
  ['n', [0, 900], [100, 400, 800, 300]],
] as const)('held by "%s" and moved by %j, a window is at %j', (edge, by, [x, y, width, height]) => {
  expect(dragged({ bounds, edge }, [...by], { minWidth: 400, minHeight: 300 })).toEqual({
    x,
    y,
    width,
    height,
  })
})
