import { toMinutes } from '@/core/time-label.ts'

/** A column: a field of the row, or a text made from it. A slot named `cell-<key>` draws it. */
export interface Column<Row> {
  key: keyof Row & string
  label: string
  /** Without it, a column is as wide as what stands in it. */
  width?: number
  /** It is at least that wide, and no wider where all columns are in sight then. */
  minWidth?: number
  /** Texts that need more are cut, unless there is room to spare. */
  longest?: number
  align?: 'left' | 'center' | 'right'
  /** It stands still while others are scrolled, as long as that leaves room for them; the last one at the left always does. */
  fixed?: 'always' | 'left' | 'right'
  /** Of a fixed one: it stands still only where the others have at least so much room. */
  beside?: number
  text?(row: Row): string | number
  /** What a slot draws beside its text takes so many pixels. */
  extra?(row: Row): number
  /** What is said when the pointer rests on the mark beside the label. */
  hint?: string
  /** How many lines it takes, unless those of its text. */
  lines?(row: Row): number
  /** Its label stands out. */
  accent?: boolean
  /** People come for it, so it is in view as soon as it is there. */
  sought?: boolean
}

/** Columns that belong together, under a heading of their own. */
export interface ColumnGroup<Row> {
  label: string
  columns: readonly (Column<Row> | ColumnGroup<Row>)[]
}

export const cellText = <Row>(column: Column<Row>, row: Row) =>
  toMinutes(String(column.text?.(row) ?? row[column.key] ?? ''))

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
