/*
 * Checks how `place` shares the width of a frame among columns: which of them stand still at a
 * side, at what distance from it, and how wide each becomes. The first test runs through several
 * widths and sets of columns, and besides the sides it checks rules that hold for each result. The
 * others fix exact numbers for single cases.
 */
import { expect, it } from 'vitest'
import { place } from './layout.ts'

const ticks = { own: 44, firm: true, fixed: 'always' } as const
const number = { own: 60, fixed: 'left' } as const
const name = { own: 140, fixed: 'left' } as const
const actions = { own: 130, firm: true, fixed: 'right' } as const
const state = { own: 110, fixed: 'right' } as const
/**
 * These have neither a side nor a firm width, so they move and can be stretched; together they ask
 * for 620.
 */
const others = [170, 120, 180, 150].map((own) => ({ own }))

// Each case gives the room, the columns and the side at which each stands, '' for one that moves.
// With `actions` the second line needs 934 in 700: 314 stand still and 386 are left, which is less
// than the 500 that `beside` asks for in the third.
it.each([
  // There is room for all, and they share what is left.
  [1400, [ticks, name, ...others, actions], ['left', 'left', '', '', '', '', 'right']],
  [700, [ticks, name, ...others, actions], ['left', 'left', '', '', '', '', 'right']],
  [700, [ticks, name, ...others, { ...actions, beside: 500 }], ['left', 'left', '', '', '', '', '']],
  [640, [ticks, name, ...others, state, actions], ['left', 'left', '', '', '', '', '', 'right']],
  [472, [ticks, name, ...others, state, actions], ['left', 'left', '', '', '', '', '', '']],
  [472, [ticks, number, name, ...others], ['left', '', 'left', '', '', '', '']],
  // One that stands still comes to its own place on the way.
  [690, [ticks, name, state, ...others, actions], ['left', 'left', 'right', '', '', '', '', 'right']],
])('lets columns stand still in %i points as long as others can be read', (room, columns, sides) => {
  const placed = place(columns, room)
  expect(placed.map(({ stands }) => stands?.side ?? '')).toEqual(sides)
  const standing = placed.reduce((sum, { width, stands }) => sum + (stands ? width : 0), 0)
  // A wider one could never be seen whole between those that stand still.
  for (const { width, stands } of placed) if (!stands) expect(width).toBeLessThanOrEqual(room - standing)
  // Neither at the start nor at the end is a column cut by one that stands still.
  const moving = [standing]
  for (const { width, stands } of placed) if (!stands) moving.push(moving.at(-1)! + width)
  // Before scrolling, the edge of some moving column has to meet the first one standing at the
  // right. With the widths asked for, 314 + 170 + 120 is 604 and the next edge 784, so for 700 the
  // widths have to change.
  if (sides.includes('right')) expect(moving).toContain(room)
  const edges = [0]
  for (const { width } of placed) edges.push(edges.at(-1)! + width)
  const atLeft = placed.reduce((sum, { width, stands }) => sum + (stands?.side === 'left' ? width : 0), 0)
  // Scrolled to the end, the frame begins at the total less the room, and those at the left cover
  // `atLeft` of it; a column has to begin just there.
  expect(edges).toContain(edges.at(-1)! - room + atLeft)
})

it('puts those that stand still side by side', () => {
  // `at` counts from the column's own side: `name` follows the 44 of `ticks`, and `state` stands
  // 130 from the right, before `actions`.
  const placed = place([ticks, name, ...others, state, actions], 900)
  expect(placed.map(({ stands }) => stands?.at)).toEqual([
    0,
    44,
    undefined,
    undefined,
    undefined,
    undefined,
    130,
    0,
  ])
})

it('makes no column wider than the room in which it moves, unless it says so', () => {
  const [, long] = place([name, { own: 900 }], 500)
  // 500 less the 140 of `name`, which stands still.
  expect(long!.width).toBe(360)
  const firm = place([name, { own: 60 }, { own: 400, firm: true }], 500)
  expect(firm.map(({ width }) => width)).toEqual([140, 60, 400])
})

it('makes a column narrower that can do with less, if all are in sight then', () => {
  const placed = place([name, { own: 200, least: 100 }, { own: 100 }, actions], 560)
  // They ask for 570 in 560, and only the second may shrink, so it gives up the 10.
  expect(placed.map(({ width }) => width)).toEqual([140, 190, 100, 130])
})
