/*
 * Checks how windows are centred in a work area and pushed back into it, on an area that starts at
 * 40 rather than 0.
 */
import { expect, it } from 'vitest'
import { centred, fittedInto } from './screen.ts'

/** A small notebook with a taskbar at its left. */
const area = { x: 40, y: 0, width: 1326, height: 768 }

it.each([
  ['has room', { width: 1050, height: 728 }, { x: 178, y: 20, width: 1050, height: 728 }],
  ['is taller than the screen', { width: 1050, height: 800 }, { x: 178, y: 0, width: 1050, height: 768 }],
])('opens a window that %s in the middle, with its title bar in reach', (_what, size, place) => {
  // x is 40 + (1326 - 1050) / 2 = 178; at height 800 the middle would be y = -16, which is raised
  // to 0.
  expect(centred(area, size)).toEqual(place)
})

// The furthest x for a width of 1200 is 40 + 1326 - 1200 = 166.
it.each([
  ['stays where it is seen whole', { x: 100, y: 30, width: 900, height: 700 }, {}],
  ['moves when it grows over the edge', { x: 300, y: 30, width: 1200, height: 700 }, { x: 166 }],
  ['grows no further than the screen', { x: 300, y: 30, width: 1388, height: 800 }, area],
])('a window %s', (_what, bounds, change) => {
  expect(fittedInto(area, bounds)).toEqual({ ...bounds, ...change })
})
