/** A printed form: parts with a title, each a few rows of cells that share eight columns. */
export interface SheetPart {
  title: string
  note?: string
  rows: PrintedCell[][]
}
export interface PrintedCell {
  text: string
  /** It says what the next one holds. */
  isLabel?: boolean
  /** How many columns it takes, 1 without it. */
  span?: number
  left?: boolean
}
export const COLUMNS = 8

type Value = string | number | null | undefined
export const printed = (value: Value) => (value === '0000-00-00' ? '' : String(value ?? ''))

/**
 * A row of labels with their values, which share the columns that are left.
 *
 *     sheetRow([['姓名', info.real_name], ['民族', nation]])
 */
export function sheetRow(
  entries: readonly [label: string, value: Value, left?: boolean][],
  columns = COLUMNS,
): PrintedCell[] {
  const share = Math.floor(columns / entries.length) - 1
  return entries.flatMap(([label, value, left], at) => [
    { text: label, isLabel: true },
    {
      text: printed(value),
      left,
      span: at < entries.length - 1 ? share : columns - (entries.length - 1) * (share + 1) - 1,
    },
  ])
}

/** A list with its headings; the later columns are the wider ones. */
export function sheetList<R>(
  columns: readonly (readonly [heading: string, value: (one: R) => Value])[],
  records: readonly R[],
) {
  const wide = COLUMNS - columns.length
  const span = (at: number) => (at >= columns.length - wide ? 2 : 1)
  return [
    columns.map(([text], at): PrintedCell => ({ text, isLabel: true, span: span(at) })),
    ...records.map((one) =>
      columns.map(([, value], at): PrintedCell => ({ text: printed(value(one)), span: span(at) })),
    ),
  ]
}
