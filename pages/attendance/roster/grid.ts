import type { DrawnStretch } from '@/kit/list/in-view.ts'

export interface GridPlace {
  row: number
  day: number
}

/** In pixels; the styles have them, too. */
export const SIZE = { name: 100, day: 100, row: 40, head: 64, rest: 180 }

/** The rectangle between two days, however a drag went. */
export const stretchBetween = ({ start, end }: { start: GridPlace; end: GridPlace }) => {
  const between = (one: number, other: number): DrawnStretch => [
    Math.min(one, other),
    Math.max(one, other) + 1,
  ]
  return { rows: between(start.row, end.row), days: between(start.day, end.day) }
}
