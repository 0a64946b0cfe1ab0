import { computed, type ComputedRef } from 'vue'

/** From the first to behind the last. */
export type Stretch = readonly [from: number, to: number]
export interface Place {
  row: number
  day: number
}

/** In pixels; the styles have them, too. */
export const SIZE = { name: 100, day: 100, row: 40, head: 64, rest: 180 }

export const within = (value: number, least: number, most: number) => Math.max(least, Math.min(most, value))
export const cutOut = <T>(all: readonly T[], [from, to]: Stretch) => all.slice(from, to)

/** The rectangle between two days, however a drag went. */
export const stretchBetween = ({ start, end }: { start: Place; end: Place }) => {
  const between = (one: number, other: number): Stretch => [Math.min(one, other), Math.max(one, other) + 1]
  return { rows: between(start.row, end.row), days: between(start.day, end.day) }
}

/** More than can be seen, so that scrolling a little draws nothing anew. */
const MORE = 3

/** Which of things of the same size are in view. It stays the same until others come into view. */
export function reach(
  look: () => { from: number; length: number; size: number; count: number },
): ComputedRef<Stretch> {
  return computed<Stretch>((before) => {
    const { from, length, size, count } = look()
    const step = (value: number) => Math.floor(value / size / MORE) * MORE
    const now: Stretch = [
      within(step(from) - MORE, 0, count),
      within(step(from + length) + 2 * MORE, 0, count),
    ]
    return before && before[0] === now[0] && before[1] === now[1] ? before : now
  })
}
