import { type Field, itemsOf, valuesOf } from '@/kit/form/fields.ts'

/** Forms with rows of items begin with one, and send them as JSON text. */
export const firstRow = <I extends object>(fields: readonly Field<I>[]): I[] => [valuesOf(fields)]
export const itemsAsText = <R extends { items: object[] }>(record: R) => ({
  ...record,
  items: JSON.stringify(record.items),
})
export const restoreRows = <I extends object>(record: { items: I[] }, fields: readonly Field<I>[]) => {
  const items = itemsOf<I>(record.items)
  record.items = items.length ? items : firstRow(fields)
}
