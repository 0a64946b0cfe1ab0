/** A column: a field of the row, or a text made from it. A slot named `cell-<key>` draws it. */
export interface Column<Row> {
  key: keyof Row & string
  label: string
  width?: number
  minWidth?: number
  align?: 'left' | 'center' | 'right'
  fixed?: 'left' | 'right'
  text?(row: Row): string | number
  /** Of a wide list: what is said when the pointer rests on the mark beside the label. */
  hint?: string
  /** Of a wide list: how many lines it takes, unless those of its text. */
  lines?(row: Row): number
  /** Of a wide list: its label stands out. */
  accent?: boolean
  /** Of a wide list: people come for it, so it is in view as soon as it is there. */
  sought?: boolean
}

/** Columns that belong together, under a heading of their own. */
export interface ColumnGroup<Row> {
  label: string
  columns: readonly (Column<Row> | ColumnGroup<Row>)[]
}

export const cellText = <Row>(column: Column<Row>, row: Row) =>
  String(column.text?.(row) ?? row[column.key] ?? '')

/** A heading of a table, its first column, and the lines of the grid between which it lies. */
interface Heading<Row> {
  column: Column<Row> | ColumnGroup<Row>
  from: number
  area: string
}

/** The columns one by one, and the headings above them, with their groups. */
export function headed<Row>(all: readonly (Column<Row> | ColumnGroup<Row>)[]) {
  const columns: Column<Row>[] = []
  const headings: Heading<Row>[] = []
  const depth = (some: typeof all): number =>
    1 + Math.max(0, ...some.map((one) => ('columns' in one ? depth(one.columns) : 0)))
  const levels = depth(all)
  function add(column: (typeof all)[number], level: number) {
    const from = columns.length + 1
    const isGroup = 'columns' in column
    if (isGroup) column.columns.forEach((inner) => add(inner, level + 1))
    else columns.push(column)
    const to = columns.length + 1
    if (to > from)
      headings.push({
        column,
        from,
        area: `${level} / ${from} / ${isGroup ? level + 1 : levels + 1} / ${to}`,
      })
  }
  all.forEach((column) => add(column, 1))
  return { columns, headings }
}

/**
 * Sizes of columns of which the last ones fill the room that there is: once a table is scrolled to its end, those that
 * are fixed cut none of the others.
 */
export function filling(width: number, sizes: readonly number[], isFixed: readonly boolean[]) {
  const room = sizes.reduce((rest, size, at) => (isFixed[at] ? rest - size : rest), width)
  const last = new Set<number>()
  let taken = 0
  for (let at = sizes.length - 1; at >= 0; at--) {
    if (isFixed[at]) continue
    if (taken + sizes[at]! > room) break
    taken += sizes[at]!
    last.add(at)
  }
  return sizes.map((size, at) => (last.has(at) ? (size * room) / taken : size))
}
