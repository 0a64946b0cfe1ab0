import type { Database } from 'better-sqlite3'
import {
  type GenericSchema,
  type InferOutput,
  nullish,
  type ObjectEntries,
  type ObjectSchema,
  optional,
  type OptionalSchema,
  pipe,
  safeParse,
  transform,
  unknown,
} from 'valibot'
import { type Member, refuse, refuseInput } from '../frame.ts'
import type { House } from '../house.ts'
import { ids, num, orText } from '../input.ts'
import { countApart } from '../numbers.ts'
import { PEOPLE } from './news.ts'
import {
  employeeQuery,
  type EmployeeQuery,
  employeeRow,
  type EmployeeRow,
  employeesLike,
} from './employees.ts'
import { type PagedRows, paging, type Paging, selectPage } from './pages.ts'

type Values<E extends ObjectEntries> = InferOutput<ObjectSchema<E, undefined>>
type Name<E> = keyof E & string
/** Who reads or writes: records never leave their company. */
type Reader = Pick<Member, 'staff_id' | 'customer_id'>
/** One value, any of several, or a stretch with both ends; nothing or an empty text mean all. */
type Wanted<V> = V | V[] | { from?: string; to?: string } | '' | undefined
type Key<K extends string> = { [key in K]: number }

interface Description<
  K extends string,
  E extends ObjectEntries,
  B extends Name<E>,
  S extends object,
  A extends boolean,
> {
  /** The name under which calls carry the number of a record. */
  id: K
  fields: E
  /** What lists are narrowed to. */
  by?: readonly B[]
  /** What `search_value` looks into. */
  search?: readonly Name<E>[]
  /** Without it the newest come first. */
  order?: `${Name<E> | 'id' | 'create_time' | 'update_time'}${'' | ' DESC'}`
  /** Refuses what no field can tell by itself. */
  check?(record: Values<E>, me: Reader): void
  /** What readers get beside the fields, such as the names that belong to codes. */
  show?(record: Values<E> & Key<K>): S
  /** Each person has his own and sees no others. */
  own?: boolean
  /** Whoever shows them learns of changes in another way. */
  quiet?: boolean
  /** Each is about the employee in `staff_id`: lists can ask for what he is, and show him with it. */
  employees?: A
}

/**
 * A kind of record that a company keeps, complete from its description: its table, and calls that add, change,
 * remove, search and page.
 *
 *     const jobs = records(house, 'former_jobs', {
 *       id: 'staff_work_id',
 *       fields: { staff_id: num, work_unit: must('请输入工作单位'), start_date: orText(), duty: orText() },
 *       by: ['staff_id'],
 *       search: ['work_unit', 'duty'],
 *     })
 *     const { get, post } = service.for('staff_roster')
 *     get('desktop/hr.FormerJob/list', jobs.query, (me, query) => ({ list: jobs.list(me, query) }))
 *     post('desktop/hr.FormerJob/add', jobs.fields, jobs.add)
 *     post('desktop/hr.FormerJob/edit', jobs.changes, jobs.change)
 *     post('desktop/hr.FormerJob/delete', jobs.chosen, jobs.remove)
 *
 * Open windows that show them learn when they change. A `staff_id` is always somebody of the same company. With `employees: true`, rows carry who he is, and lists can ask
 * for departments, posts or names, as most lists of the personnel department do. Fields may come, go and move between
 * `by` and `search` at any time; only what a field means must stay.
 */
export function records<
  K extends string,
  E extends ObjectEntries,
  B extends Name<E> = never,
  S extends object = object,
  const A extends boolean = false,
>(house: Pick<House, 'service' | 'people'>, table: string, description: Description<K, E, B, S, A>) {
  type Stored = Values<E> & Key<K> & { create_time: string; update_time: string }
  type Shown = (A extends true ? Omit<EmployeeRow, keyof Stored> : unknown) & Stored & S
  type Where = { [name in B]?: Wanted<Values<E>[name]> } & {
    create_time?: Wanted<string>
    search_value?: string
  } & (A extends true ? EmployeeQuery : unknown)

  const { service, people } = house
  const { db, clock, news } = service
  const { id: key, fields, by = [], search = [], order, check, own = false, quiet, employees } = description
  const columns = [...by, ...(own || employees ? ['staff_id'] : [])]
  makeTable(db, table, columns)

  /** What older records lack. */
  const blank = Object.fromEntries(
    Object.entries(fields).flatMap(([name, schema]) => {
      const missing = tryParse(schema, undefined)
      return missing === undefined ? [] : [[name, missing]]
    }),
  )
  const rows = 'id, create_time, update_time, data'
  const column = (name: string) =>
    [...columns, 'id', 'create_time', 'update_time'].includes(name) ? `"${name}"` : `data ->> '${name}'`
  const [first, way = ''] = (order ?? 'id DESC').split(' ')
  const sorted = `${column(first!)} ${way}, id ${way}`

  interface Row {
    id: number
    create_time: string
    update_time: string
    data: string
  }
  function read({ id, data, ...times }: Row): Shown {
    const record = complete(complete(JSON.parse(data) as Stored, blank), times)
    Object.assign(record, { [key]: id })
    const employee = employees && people.staff((record as { staff_id?: number }).staff_id!)
    if (employee) complete(record, employeeRow(employee))
    return Object.assign(record, description.show?.(record)) as Shown
  }

  /** Open windows hear of changes to what they were told of here. */
  function seen({ customer_id, staff_id: me }: Reader, staff_id?: unknown) {
    const whose = own ? me : typeof staff_id === 'number' ? staff_id : undefined
    if (!quiet) news.read(customer_id, table, whose)
    if (employees) news.read(customer_id, PEOPLE, whose)
  }
  const tell = ({ customer_id }: Reader, data: string) =>
    quiet || news.changed(customer_id, table, (JSON.parse(data) as { staff_id?: number }).staff_id)

  /** The records that somebody may see, narrowed to what he asks for. */
  function where(me: Reader, wanted = {} as Where) {
    const values: Record<string, unknown> = { customer_id: me.customer_id, me: me.staff_id }
    const parts = ['customer_id = @customer_id', ...(own ? ['staff_id = @me'] : [])]
    for (const name of [...by, 'create_time'] as (B & 'create_time')[]) {
      const [sql, more] = narrowed(name, wanted[name] as Wanted<string | number>) ?? []
      if (sql) parts.push(sql)
      Object.assign(values, more)
    }
    const isNarrowed = parts.length > 1
    let index = ''
    const text = wanted.search_value?.trim()
    const places = search.map((name) => `instr(lower(data ->> '${name}'), lower(@search))`)
    const those = (conditions: string[]) =>
      `staff_id IN (SELECT s.staff_id FROM staff s JOIN accounts a USING (staff_account_id) WHERE ${conditions.join(' AND ')})`
    if (employees) {
      // A field of the record's own goes first.
      const others = Object.entries(wanted).filter(([name]) => !(by as readonly string[]).includes(name))
      const { search_value, ...rest } = Object.fromEntries(others) as EmployeeQuery
      const named = employeesLike({ search_value })
      const like = employeesLike(rest)
      if (named.where.length) places.push(those(named.where))
      if (like.where.length) parts.push(those(like.where))
      // Of the many indexes of a company's records, this one tells whose they are without opening each.
      if (like.where.length && !isNarrowed) index = `INDEXED BY "${table}_staff_id"`
      Object.assign(values, named.values, like.values)
    }
    if (text && places.length) {
      parts.push(`(${places.join(' OR ')})`)
      values.search = text
    }
    return { from: `${table} ${index} WHERE ${parts.join(' AND ')}`, values }
  }

  const all = (me: Reader, wanted?: Where): Shown[] => {
    seen(me, wanted?.['staff_id' as B])
    const { from, values } = where(me, wanted)
    // Rows are found by what is asked for, and then put in order: the `+` keeps SQLite from going through all of them.
    return db.prepare<[object], Row>(`SELECT ${rows} FROM ${from} ORDER BY +${sorted}`).all(values).map(read)
  }

  const list = (me: Reader, { page, page_size, limit, ...wanted }: Where & Paging): PagedRows<Shown> => {
    seen(me, (wanted as Where)['staff_id' as B])
    const { from, values } = where(me, wanted as Where)
    const found = selectPage<Row>(db, { rows, from, order: sorted }, values, { page, page_size, limit })
    return { ...found, data: found.data.map(read) }
  }

  function find(me: Reader, id: number): Shown | undefined {
    const { from, values } = where(me)
    const row = db.prepare<[object], Row>(`SELECT ${rows} FROM ${from} AND id = @id`).get({ ...values, id })
    const found = row && read(row)
    seen(me, (found as { staff_id?: number } | undefined)?.staff_id)
    return found
  }
  const one = (me: Reader, id: number) => find(me, id) ?? refuse('记录不存在或已被删除')

  /** Goes through all checks, so that nothing else gets into the table. */
  function checked(me: Reader, record: Values<E>): string {
    const { staff_id } = record as { staff_id?: number }
    if (staff_id !== undefined && people.staff(staff_id)?.customer_id !== me.customer_id) refuse('员工不存在')
    check?.(record, me)
    const known = Object.keys(fields).map((name) => [name, record[name as keyof Values<E>]])
    return JSON.stringify({ ...Object.fromEntries(known), ...(own && { staff_id: me.staff_id }) })
  }

  function add(me: Reader, record: Values<E>): Key<K> {
    const data = checked(me, record)
    const { lastInsertRowid } = db
      .prepare(
        `INSERT INTO ${table} (customer_id, create_time, update_time, data) VALUES (?, @now, @now, @data)`,
      )
      .run(me.customer_id, { now: clock.stamp(), data })
    tell(me, data)
    return { [key]: Number(lastInsertRowid) } as Key<K>
  }

  /** Changes the fields that are given. */
  function change(me: Reader, { [key]: id, ...changes }: Key<K> & Partial<Values<E>>) {
    const before = one(me, id as number)
    const data = checked(me, { ...before, ...changes })
    db.prepare(`UPDATE ${table} SET update_time = ?, data = ? WHERE id = ?`).run(clock.stamp(), data, id)
    tell(me, data)
  }

  /** What somebody else has removed meanwhile is no reason to stop, unless nothing is left. */
  function remove(me: Reader, { [key]: chosen }: { [name in K]: number[] }) {
    const { from, values } = where(me)
    const gone = db
      .prepare<[object], Row>(
        `DELETE FROM ${from} AND id IN (SELECT value FROM json_each(@chosen)) RETURNING data`,
      )
      .all({ ...values, chosen: JSON.stringify(chosen) })
    for (const { data } of gone) tell(me, data)
    if (!gone.length) refuse('记录不存在或已被删除')
  }

  /** Removes all that is asked for, if there is any. */
  function clear(me: Reader, wanted: Where) {
    // What is empty means all, and nobody wants to lose them all by a value that is missing.
    const given = Object.values(wanted)
    if (!given.length || given.some((value) => value === undefined || value === ''))
      throw new Error(`It is not clear which ${table} to remove.`)
    const { from, values } = where(me, wanted)
    for (const { data } of db.prepare<[object], Row>(`DELETE FROM ${from} RETURNING data`).all(values))
      tell(me, data)
  }

  return {
    find,
    one,
    all,
    list,
    add,
    change,
    remove,
    clear,
    /** The fields of a call that adds, that changes one, that names some, and that lists. */
    fields,
    changes: {
      [key]: num,
      ...Object.fromEntries(
        Object.entries(fields).map(([name, field]) => [name, optional(field as GenericSchema)]),
      ),
    } as { [name in K]: typeof num } & {
      [name in keyof E]: OptionalSchema<E[name] & GenericSchema, undefined>
    },
    chosen: { [key]: ids } as { [name in K]: typeof ids },
    query: {
      ...paging,
      search_value: orText(),
      ...(employees && employeeQuery),
      ...Object.fromEntries(by.map((name) => [name, wantedIn(fields[name] as GenericSchema)])),
    } as typeof paging & { search_value: ReturnType<typeof orText> } & {
      [name in B]: GenericSchema<unknown, Wanted<Values<E>[name]>>
    } & (A extends true ? typeof employeeQuery : unknown),
  }
}

/** What a list asks of a column, with the values for it; nothing where all will do. */
function narrowed(name: string, wanted: Wanted<string | number>): [sql: string, values: object] | undefined {
  if (wanted === undefined || wanted === '') return undefined
  if (Array.isArray(wanted))
    return [`"${name}" IN (SELECT value FROM json_each(@${name}))`, { [name]: JSON.stringify(wanted) }]
  if (typeof wanted !== 'object') return [`"${name}" = @${name}`, { [name]: wanted }]
  const { from, to } = wanted
  if (!from && !to) return undefined
  // A day is over when its last second is; what has no date lies in no stretch.
  const until = to?.length === 10 ? `${to} 23:59:59` : to
  const ends = { [`${name}_from`]: from || '0', [`${name}_to`]: until || '9' }
  return [`"${name}" BETWEEN @${name}_from AND @${name}_to`, ends]
}

/** Adds what a record lacks. Long lists have too many records, and these too many fields, to copy each. */
function complete<R extends object>(record: R, missing: object): R {
  for (const name in missing)
    if (!(name in record)) (record as Record<string, unknown>)[name] = missing[name as never]
  return record
}

const tryParse = (schema: unknown, value: unknown): unknown => {
  try {
    const result = safeParse(schema as GenericSchema, value)
    return result.success ? result.output : undefined
  } catch {
    return undefined // A field that must be filled in refuses at once.
  }
}

/** A filter as calls carry it: one value or a list of them, each as the field would read it. */
const wantedIn = (field: GenericSchema) =>
  pipe(
    nullish(unknown()),
    transform((value) => {
      const parse = (one: unknown) => tryParse(field, one) ?? refuseInput('what a list is narrowed to')
      if (value == null || value === '' || (Array.isArray(value) && !value.length)) return undefined
      return Array.isArray(value) ? value.map(parse) : parse(value)
    }),
  )

/** Everything lies in `data`; what lists are narrowed to can be read from there as a column, with an index. */
function makeTable(db: Database, table: string, columns: string[]) {
  db.exec(`CREATE TABLE IF NOT EXISTS ${table} (
    id INTEGER PRIMARY KEY AUTOINCREMENT, customer_id INTEGER NOT NULL, create_time TEXT NOT NULL,
    update_time TEXT NOT NULL, data TEXT NOT NULL)`)
  countApart(db, table)
  const known = db.prepare<[string], string>('SELECT name FROM pragma_table_xinfo(?)').pluck().all(table)
  for (const name of new Set(columns)) {
    if (!known.includes(name))
      db.exec(`ALTER TABLE ${table} ADD COLUMN "${name}" AS (data ->> '${name}') VIRTUAL`)
    db.exec(`CREATE INDEX IF NOT EXISTS "${table}_${name}" ON ${table} (customer_id, "${name}")`)
  }
}
