import type { Database } from 'better-sqlite3'
import { pipe, transform } from 'valibot'
import { orNum, pageNumber } from '../input.ts'

/** Which page is asked for, from 1, and how long pages are. */
export interface Paging {
  page: number
  page_size: number
  /** What some calls name the length by; it goes first. */
  limit?: number
}

/** A page with what a pager needs to know. Replies carry it as their `data`, as `data.list`, or under another name. */
export interface PagedRows<T> {
  data: T[]
  total: number
  current_page: number
  last_page: number
}

const LONGEST = 1_000

export const pageSize = (usual = 10) =>
  pipe(
    orNum(usual),
    transform((size) => Math.min(Math.max(1, Math.trunc(size)), LONGEST)),
  )

/**
 * The fields of a call that hands out pages:
 *
 *     get('desktop/staff.Things/list', { ...paging, keyword: orText() }, (me, { keyword, ...where }) => ({
 *       list: paged(thingsLike(keyword), where),
 *     }))
 */
export const paging = {
  page: pageNumber,
  page_size: pageSize(),
  limit: pipe(
    orNum(),
    transform((size) => Math.min(Math.max(0, Math.trunc(size)), LONGEST)),
  ),
}

const lengthOf = ({ page_size, limit }: Paging) => limit || page_size

const pageOf = <T>(data: T[], total: number, paging: Paging): PagedRows<T> => ({
  data,
  total,
  current_page: paging.page,
  last_page: Math.max(1, Math.ceil(total / lengthOf(paging))),
})

/** One page of rows that are all at hand. */
export function paged<T>(rows: T[], paging: Paging): PagedRows<T> {
  const length = lengthOf(paging)
  return pageOf(rows.slice((paging.page - 1) * length, paging.page * length), rows.length, paging)
}

/** One page of rows that belong to somebody or something, each with some of them; only those of the page are made. */
export function pagedOf<O, T>(
  owners: readonly O[],
  counts: readonly number[],
  rowsOf: (owners: readonly O[]) => readonly T[],
  paging: Paging,
): PagedRows<T> {
  const length = lengthOf(paging)
  let skipped = (paging.page - 1) * length
  let from = 0
  while (from < owners.length && skipped >= counts[from]!) skipped -= counts[from++]!
  let to = from
  for (let missing = skipped + length; to < owners.length && missing > 0; to++) missing -= counts[to]!
  const total = counts.reduce((sum, count) => sum + count, 0)
  return pageOf(rowsOf(owners.slice(from, to)).slice(skipped, skipped + length), total, paging)
}

/**
 * One page of what a query finds; only its own rows are read. Whoever knows how many there are says so.
 *
 *     selectPage<Row>(db, { rows: 'notice_id, title', from: 'notices WHERE session_id = @id', order: 'time DESC' }, { id }, where)
 */
export function selectPage<T>(
  db: Database,
  { rows, from, order }: { rows: string; from: string; order: string },
  values: object,
  paging: Paging,
  total = db.prepare<[object], number>(`SELECT count(*) FROM ${from}`).pluck().get(values)!,
): PagedRows<T> {
  const length = lengthOf(paging)
  const data = db
    .prepare<[object], T>(`SELECT ${rows} FROM ${from} ORDER BY ${order} LIMIT @length OFFSET @skipped`)
    .all({ ...values, length, skipped: (paging.page - 1) * length })
  return pageOf(data, total, paging)
}

/** The same page for lists that grow as they are scrolled. */
export const growing = <T>({ data, current_page, last_page }: PagedRows<T>) => ({
  list: data,
  is_end: Number(current_page >= last_page),
})
