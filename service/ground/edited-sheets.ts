import { randomUUID } from 'node:crypto'
import { optional, pipe, record, string, transform, unknown } from 'valibot'
import type { UploadedFile } from '../frame.ts'
import { json, num, orText } from '../input.ts'
import type { House } from '../house.ts'
import type { Staff } from '../people/directory.ts'
import { addDays } from './days.ts'
import { only } from './fields.ts'
import { readSheet, type SheetColumn, SYSTEM_NUMBER, type Wanted } from './workbooks.ts'

/** What stands in a row, by the titles of its columns. */
export type SheetTexts = Partial<Record<string, string>>
const textsIn = <T>(columns: readonly SheetColumn<T>[], row: T): SheetTexts =>
  Object.fromEntries(columns.map(({ title, value }) => [title, String(value(row) ?? '').trim()]))

/** Heads the column that tells a sheet from every other, also from one that was made alike on another day. */
export const SHEET_NUMBER = '表格编号（请勿修改）'
export function sheetNumber(): SheetColumn<unknown> {
  const number = randomUUID()
  return { title: SHEET_NUMBER, value: () => number, hidden: true }
}

const MADE_FROM = '导出时的内容（请勿修改）'
/** Tells, out of sight, what stood in these columns when the sheet was made. */
export function madeOf<T>(columns: readonly SheetColumn<T>[]): SheetColumn<T> {
  const all = [...columns, sheetNumber()]
  return { title: MADE_FROM, value: (row) => JSON.stringify(textsIn(all, row)), hidden: true }
}
/**
 * A list of people that others edit and send back, while colleagues go on changing what it is about. What each row was
 * made from goes along with it, out of sight, unless the sheet is an older one:
 *
 *     writeSheet('排班表', comingBack(columns, ({ staff }) => staff), rows)
 *     const told = await readAll(await readBack(file, titles), ({ written, ...row }) => {
 *       const { before, now } = begunWith(columns, { written, ...row }, present.get(row.staff_id), earlier)
 *       const edited = differing(titles, written, before)
 *       if (differing(edited, before, now).length) refuse('…在导出后已修改')
 *       …
 *     })
 *
 * What else has to be known of that time, `others` tell.
 */
export function comingBack<T>(
  columns: readonly SheetColumn<T>[],
  whose: (row: T) => Pick<Staff, 'staff_id' | 'mobile' | 'real_name'>,
  others: readonly SheetColumn<T>[] = [],
): SheetColumn<T>[] {
  const seen: SheetColumn<T>[] = [
    { title: SYSTEM_NUMBER, value: (row) => whose(row).staff_id },
    { title: '姓名', value: (row) => whose(row).real_name },
    { title: '手机号', value: (row) => whose(row).mobile, width: 14 },
    ...columns,
  ]
  return [...seen, madeOf([...seen, ...others])]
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
/** Reads it, where there is one. */
export const MADE = [MADE_FROM, madeFrom, 'may be missing'] as const
/** What stands in these columns, each read as text unless `others` say how. */
export async function readBack(
  file: UploadedFile | undefined,
  titles: readonly string[],
  others: Wanted = {},
) {
  const { rows, faults } = await readSheet(file, {
    staff_id: [SYSTEM_NUMBER, num],
    made: MADE,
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

/** A row as somebody has filled it in: `made` is what it was made from, and the number of its sheet. */
export interface FilledRow {
  staff_id: number
  made?: SheetTexts | undefined
  written: SheetTexts
}
/** Who sends a sheet, what it is about, and under which name. */
interface Sent {
  by: number
  about: string
  file: string
}
const KNOWN_DAYS = 90

/**
 * What people have brought with their sheets: who puts right a slip of his own sends the same one again, and it begins
 * with what he had brought. Of several copies of a sheet, each still knows only what was edited in it.
 *
 *     const sheets = sentSheets(house)
 *     const earlier = sheets.earlier(sent)
 *     const { before, now } = begunWith(columns, row, present, earlier)
 *     …
 *     sheets.keep(sent, rows)
 */
export function sentSheets({ service }: Pick<House, 'service'>) {
  const { db, clock } = service
  service.steps('sent sheets', [
    `CREATE TABLE sent_rows (
       sent_by INTEGER NOT NULL, about TEXT NOT NULL, staff_id INTEGER NOT NULL, file TEXT NOT NULL,
       made TEXT NOT NULL, edited TEXT NOT NULL, time TEXT NOT NULL,
       PRIMARY KEY (sent_by, about, staff_id, file)) WITHOUT ROWID;
     CREATE INDEX sent_rows_time ON sent_rows (time)`,
  ])
  return {
    earlier({ by, about, file }: Sent) {
      const find = db.prepare<[number, string, number, string], { file: string; edited: string }>(
        'SELECT file, edited FROM sent_rows WHERE sent_by = ? AND about = ? AND staff_id = ? AND made = ? ORDER BY time',
      )
      return ({ staff_id, made, written }: FilledRow): SheetTexts => {
        const sent = find.all(by, about, staff_id, JSON.stringify(made)).map((one) => ({
          isSame: one.file === file,
          edited: JSON.parse(one.edited) as SheetTexts,
        }))
        const others = Object.assign({}, ...sent.map(({ edited }) => edited)) as SheetTexts
        return {
          ...only(others, differing(Object.keys(others), written, made ?? {})),
          ...sent.find(({ isSame }) => isSame)?.edited,
        }
      }
    },
    keep({ by, about, file }: Sent, rows: readonly FilledRow[]) {
      const write = db.prepare('INSERT INTO sent_rows VALUES (?, ?, ?, ?, ?, ?, ?)')
      const forget = db.prepare(
        'DELETE FROM sent_rows WHERE sent_by = ? AND about = ? AND staff_id = ? AND file = ?',
      )
      service.transact(() => {
        db.prepare('DELETE FROM sent_rows WHERE time < ?').run(addDays(clock.today(), -KNOWN_DAYS))
        for (const { staff_id, made, written } of rows) {
          forget.run(by, about, staff_id, file)
          const titles = made ? differing(Object.keys(written), written, made) : []
          const texts = [made, only(written, titles)].map((one) => JSON.stringify(one))
          if (titles.length) write.run(by, about, staff_id, file, ...texts, clock.stamp())
        }
      })
    },
  }
}

/**
 * What somebody's row began with, and what would stand there now. An older sheet doesn't tell the first, nor does a row
 * that was copied from somebody else's.
 */
export function begunWith<T>(
  columns: readonly SheetColumn<T>[],
  row: FilledRow,
  present: T | undefined,
  earlier: (row: FilledRow) => SheetTexts,
) {
  const { staff_id, made } = row
  const now = present ? textsIn(columns, present) : {}
  return { before: made?.[SYSTEM_NUMBER] === String(staff_id) ? { ...made, ...earlier(row) } : now, now }
}
export const differing = (titles: readonly string[], one: SheetTexts, other: SheetTexts) =>
  titles.filter((title) => (one[title] ?? '') !== (other[title] ?? ''))
