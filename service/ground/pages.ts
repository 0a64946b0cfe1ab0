import type { Database } from 'better-sqlite3'
import { pipe, transform } from 'valibot'
import { orNum, page } from '../input.ts'

/** Which page is asked for, from 1, and how long pages are. */
export interface Paging {
  page: number
  page_size: number
}

/** A page with what a pager needs to know. Replies carry it as their `data`, as `data.list`, or under another name. */
export interface Page<T> {
  data: T[]
  total: number
  current_page: number
  last_page: number
}

export const pageSize = (usual = 10) =>
  pipe(
    orNum(usual),
    transform((size) => Math.min(Math.max(1, Math.trunc(size)), 1_000)),
  )

/**
 * The fields of a call that hands out pages:
 *
 *     get('desktop/staff.Things/list', { ...paging, keyword: orText() }, (me, { keyword, ...where }) => ({
 *       list: paged(thingsLike(keyword), where),
 *     }))
 */
export const paging = { page, page_size: pageSize() }

const pageOf = <T>(data: T[], total: number, { page, page_size }: Paging): Page<T> => ({
  data,
  total,
  current_page: page,
  last_page: Math.max(1, Math.ceil(total / page_size)),
})

/** One page of rows that are all at hand. */
export const paged = <T>(rows: T[], { page, page_size }: Paging): Page<T> =>
  pageOf(rows.slice((page - 1) * page_size, page * page_size), rows.length, { page, page_size })

/**
 * One page of what a query finds; only its own rows are read.
 *
 *     selectPage<Row>(db, { rows: 'notice_id, title', from: 'notices WHERE session_id = @id', order: 'time DESC' }, { id }, where)
 */
export function selectPage<T>(
  db: Database,
  { rows, from, order }: { rows: string; from: string; order: string },
  values: object,
  { page, page_size }: Paging,
): Page<T> {
  const total = db.prepare<[object], number>(`SELECT count(*) FROM ${from}`).pluck().get(values)!
  const data = db
    .prepare<[object], T>(`SELECT ${rows} FROM ${from} ORDER BY ${order} LIMIT @page_size OFFSET @skipped`)
    .all({ ...values, page_size, skipped: (page - 1) * page_size })
  return pageOf(data, total, { page, page_size })
}

/** The same page for lists that grow as they are scrolled. */
export const growing = <T>({ data, current_page, last_page }: Page<T>) => ({
  list: data,
  is_end: Number(current_page >= last_page),
})
