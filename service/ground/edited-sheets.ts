import { optional, pipe, record, string, transform, unknown } from 'valibot'
import type { UploadedFile } from '../frame.ts'
import { json, num, orText } from '../input.ts'
import type { Staff } from '../people/directory.ts'
import { readSheet, type SheetColumn, SYSTEM_NUMBER, type Wanted } from './workbooks.ts'

/** What stands in a row, by the titles of its columns. */
export type SheetTexts = Partial<Record<string, string>>
const textsIn = <T>(columns: readonly SheetColumn<T>[], row: T): SheetTexts =>
  Object.fromEntries(columns.map(({ title, value }) => [title, String(value(row) ?? '').trim()]))

const MADE_FROM = '导出时的内容（请勿修改）'
/**
 * A list of people that others edit and send back, while colleagues go on changing what it is about. What each row was
 * made from goes along with it, out of sight, unless the sheet is an older one:
 *
 *     writeSheet('排班表', comingBack(columns, ({ staff }) => staff), rows)
 *     const told = await readAll(await readBack(file, titles), ({ written, ...row }) => {
 *       const { before, now } = begunWith(columns, row, present.get(row.staff_id))
 *       const edited = differing(titles, written, before)
 *       if (differing(edited, before, now).length) refuse('…在导出后已修改')
 *       …
 *     })
 */
export function comingBack<T>(
  columns: readonly SheetColumn<T>[],
  whose: (row: T) => Pick<Staff, 'staff_id' | 'real_name'>,
): SheetColumn<T>[] {
  const seen: SheetColumn<T>[] = [
    { title: SYSTEM_NUMBER, value: (row) => whose(row).staff_id },
    { title: '姓名', value: (row) => whose(row).real_name },
    ...columns,
  ]
  return [...seen, { title: MADE_FROM, value: (row) => JSON.stringify(textsIn(seen, row)), hidden: true }]
}

const cellText = pipe(
  orText(),
  transform((cell) => cell.trim()),
)
const madeFrom = pipe(
  unknown(),
  transform((cell) => cell || undefined),
  optional(json(record(string(), string()))),
)
/** What stands in these columns, each read as text unless `others` say how. */
export async function readBack(
  file: UploadedFile | undefined,
  titles: readonly string[],
  others: Wanted = {},
) {
  const { rows, faults } = await readSheet(file, {
    staff_id: [SYSTEM_NUMBER, num],
    made: [MADE_FROM, madeFrom, 'may be missing'],
    ...Object.fromEntries(titles.map((title) => [title, [title, cellText] as const])),
    ...others,
  })
  return {
    rows: rows.map(({ row, staff_id, made, ...written }) => {
      return { row, staff_id, made, written: written as SheetTexts }
    }),
    faults,
  }
}

/**
 * What somebody's row began with, and what would stand there now. An older sheet doesn't tell the first, nor does a row
 * that was copied from somebody else's.
 */
export function begunWith<T>(
  columns: readonly SheetColumn<T>[],
  { staff_id, made }: { staff_id: number; made?: SheetTexts },
  present: T | undefined,
) {
  const now = present ? textsIn(columns, present) : {}
  return { before: made?.[SYSTEM_NUMBER] === String(staff_id) ? made : now, now }
}
export const differing = (titles: readonly string[], one: SheetTexts, other: SheetTexts) =>
  titles.filter((title) => (one[title] ?? '') !== (other[title] ?? ''))
