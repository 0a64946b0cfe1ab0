/** A page of a list, with what a pager needs to know. */
export function paged<T>(rows: T[], page: number, limit = 20) {
  const last_page = Math.max(1, Math.ceil(rows.length / limit))
  return {
    data: rows.slice((page - 1) * limit, page * limit),
    total: rows.length,
    current_page: page,
    last_page,
  }
}
