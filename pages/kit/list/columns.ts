/** A column: a field of the row, or a text made from it. A slot named `cell-<key>` draws it. */
export interface Column<Row> {
  key: keyof Row & string
  label: string
  width?: number
  minWidth?: number
  align?: 'left' | 'center' | 'right'
  fixed?: 'left' | 'right'
  text?(row: Row): string | number
}

/** Columns that belong together, under a heading of their own. */
export interface ColumnGroup<Row> {
  label: string
  columns: readonly (Column<Row> | ColumnGroup<Row>)[]
}
