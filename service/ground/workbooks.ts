import { setImmediate } from 'node:timers/promises'
import { type GenericSchema, type InferOutput, safeParse } from 'valibot'
import { Refusal, refuse, type UploadedFile } from '../frame.ts'
import { orNum } from '../input.ts'
import { bitByBit } from './bit-by-bit.ts'
import { openReader, openWriter, type ReadCell } from './workbook-threads.ts'

export type SheetCell = string | number | null | undefined

export interface SheetLine {
  cells: SheetCell[]
  /** Size of its letters, which are then bold. */
  heading?: number
  /** The first and last column that its last cell stretches over. */
  across?: [from: number, to: number]
}

/** A sheet whose lines come in parts, so that none has to wait in memory for the last. */
export interface Sheet {
  name: string
  /** 0 where a column is as wide as what stands in its first lines. */
  widths: number[]
  lines: Iterable<SheetLine[]> | AsyncIterable<SheetLine[]>
  /** People fill it in: all that they type stays as it is, a day, too. */
  isForm?: boolean
  /** Of a list, its first line and so many columns stay in sight. */
  fixed?: number
  /** So many of its last columns are out of sight. */
  hidden?: number
}

/** As many lines as Excel can open. */
const MOST_LINES = 1_048_576

/** Sheets as a file, `name` without its ending. Nobody waits while it is written. */
export async function writeBook(name: string, sheets: Iterable<Sheet>): Promise<UploadedFile> {
  const { ask, end } = openWriter()
  try {
    for (const { lines, ...sheet } of sheets) {
      let written = ask({ sheet })
      let count = 0
      // The next lines are made while the thread writes these.
      for await (const some of lines) {
        await written
        count += some.length
        if (count > MOST_LINES) refuse(`“${sheet.name}”超过了表格的最大行数，请缩小范围后重试`)
        written = ask({ lines: some })
        // The thread's answers alone let nobody else in, as long as the next one is there already.
        await setImmediate()
      }
      await written
    }
    const bytes = await ask<Uint8Array>({ close: true })
    const type = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet'
    return { name: `${name}.xlsx`, type, bytes: Buffer.from(bytes) }
  } finally {
    end()
  }
}

/** A workbook with one sheet. */
export const writeLines = (name: string, widths: number[], lines: SheetLine[]) =>
  writeBook(name, [{ name, widths, lines: [lines] }])
/** The same, for people to fill in and send back. */
export const writeForm = (name: string, widths: number[], lines: SheetLine[]) =>
  writeBook(name, [{ name, widths, lines: [lines], isForm: true }])

export interface SheetColumn<T> {
  title: string
  value: (row: T) => SheetCell
  width?: number
  hidden?: true
}

/**
 * A list as a workbook with a heading row:
 *
 *     const columns = [
 *       { title: '姓名', value: (row: Row) => row.real_name },
 *       { title: '主要职责', value: (row: Row) => row.duty, width: 40 },
 *     ]
 *     get('…/export', history.query, (me, query) => {
 *       const rows = history.all(me, query)
 *       return files.made(me, () => writeSheet('工作履历', columns, rows))
 *     })
 */
export const writeSheet = <T>(name: string, columns: readonly SheetColumn<T>[], rows: readonly T[]) =>
  writeBook(name, [sheetOf({ name, columns, rows: inParts(rows) })])

/** How many rows are made at once. */
const PART = 200
function* inParts<T>(rows: readonly T[]) {
  for (let start = 0; start < rows.length; start += PART) yield rows.slice(start, start + PART)
}

/** A list that is too long to be made at once. */
interface LongList<T> {
  name: string
  columns: readonly SheetColumn<T>[]
  rows: Iterable<readonly T[]> | AsyncIterable<readonly T[]>
}

/** For `writeBook('考勤报表', [sheetOf({ name: '月度汇总', columns, rows })])`, where each list is a sheet. */
export function sheetOf<T>({ name, columns, rows }: LongList<T>): Sheet {
  async function* lines() {
    let heading: SheetLine[] = [{ cells: columns.map(({ title }) => title), heading: 11 }]
    for await (const some of rows) {
      yield [...heading, ...some.map((row) => ({ cells: columns.map(({ value }) => value(row)) }))]
      heading = []
    }
    if (heading.length) yield heading
  }
  const names = columns.findIndex(({ title }) => title.endsWith('姓名')) + 1
  return {
    name,
    widths: columns.map(({ width }) => width ?? 0),
    lines: lines(),
    fixed: names > 3 ? 0 : names,
    hidden: columns.filter(({ hidden }) => hidden).length,
  }
}

const valueIn = (cell: ReadCell = '') => (typeof cell === 'string' ? cell : 'value' in cell ? cell.value : '')

async function readBook(file: UploadedFile | undefined): Promise<ReadCell[][][]> {
  if (!file) refuse('请选择文件')
  const { ask, end } = openReader()
  try {
    return await ask<ReadCell[][][]>(file.bytes)
  } catch {
    return refuse('文件无法读取，请上传xls或xlsx格式的表格')
  } finally {
    end()
  }
}

/**
 * The cells of an uploaded workbook as they look, line by line, for whoever tells its columns apart by their place. Of
 * several sheets it is the one that begins with `titles`, or has them at its top.
 */
export async function readLines(
  file: UploadedFile | undefined,
  titles: readonly string[] = [],
): Promise<string[][]> {
  const sheets = await readBook(file)
  const begins = ([top = []]: ReadCell[][]) => titles.every((title, at) => top[at] === title)
  const has = ([top = []]: ReadCell[][]) => titles.every((title) => top.includes(title))
  const lines = sheets.find(begins) ?? sheets.find(has) ?? sheets[0] ?? []
  const faults = lines.flatMap((line, at) =>
    line.flatMap((cell, column) =>
      typeof cell === 'object' && 'fault' in cell
        ? { row: at + 1, reason: `${valueIn(lines[0]![column]) || `第${column + 1}列`}${cell.fault}` }
        : [],
    ),
  )
  if (faults.length) refuse(reasonsOf(faults))
  return lines.map((line) =>
    Array.from(line, (cell = '') => (typeof cell === 'string' ? cell : 'seen' in cell ? cell.seen : '')),
  )
}

/** Heads the column by which a sheet finds its people again; they know each other by numbers of their own. */
export const SYSTEM_NUMBER = '系统编号（请勿修改）'

/** What people call the same in their own sheets, or older ones, and what lists call it. */
const SAME = [
  [SYSTEM_NUMBER, '员工编号'],
  ['手机号码', '手机号', '手机'],
  ['证件号码', '证件号', '身份证号码', '身份证号'],
  ['姓名', '员工姓名'],
  ['部门', '所属部门', '所在部门'],
  ['岗位', '职位'],
  ['入职日期', '入职时间'],
  ['转正日期', '转正时间'],
  ['离职日期', '离职时间'],
  ['工作性质', '员工类型', '员工性质'],
]
export const alike = (title: string) => SAME.find((names) => names.includes(title)) ?? [title]
/** Without what people add to it: “入职日期*”, “姓名（必填）”, “手 机 号”. */
export const plainTitle = (title: string) =>
  title.normalize('NFKC').replaceAll(/[\s*]|\((必填|选填|可选)\)/g, '')
/** Which of them a cell means: the one that is spelled exactly so, or else “测试部（苏州）” for “测 试 部(苏州)”. */
export function meantBy<K extends string, T extends Record<K, string>>(
  all: readonly T[],
  key: K,
  name: string,
) {
  const plain = plainTitle(name)
  return all.find((one) => one[key] === name) ?? all.find((one) => plainTitle(one[key]) === plain)
}

/** The columns that somebody asks for, by the names under which he gets them. */
export type Wanted = Record<string, readonly [title: string, schema: GenericSchema, may?: 'may be missing']>
type Row<C extends Wanted> = { [name in keyof C]: InferOutput<C[name][1]> }

export interface Fault {
  /** As the workbook numbers its rows. */
  row: number
  reason: string
}

/**
 * The rows of an uploaded workbook, each column found by its title, and the rows that can't be used with the reason:
 *
 *     const { rows, faults } = await readSheet(file, { real_name: ['姓名', must('请填写姓名')], mobile: ['手机号', text] })
 *
 * A workbook without one of the columns is refused, unless that `'may be missing'`. What nobody asked for is named in
 * `others`, and what isn't there in `missing`.
 */
export async function readSheet<const C extends Wanted>(
  file: UploadedFile | undefined,
  columns: C,
  others: string[] = [],
  missing: string[] = [],
): Promise<{ rows: (Row<C> & { row: number })[]; faults: Fault[] }> {
  const sheets = await readBook(file)
  const asked = Object.entries(columns)
  const needed = asked.filter(([, [, , may]]) => !may).map(([, [title]]) => title)
  // Above the heading, or on sheets of their own, there may be a few words on how to fill it in.
  function* headings() {
    for (const lines of sheets)
      for (const [top, line] of lines.entries()) {
        const titles = Array.from(line, (cell) => plainTitle(valueIn(cell)))
        const isThere = (title: string) => alike(title).some((one) => titles.includes(plainTitle(one)))
        if (needed.every(isThere)) yield { lines, top, titles }
      }
  }
  // The lines below it are many.
  const [heading] = headings()
  if (!heading) {
    const known = new Set(sheets.flat(2).map((cell) => plainTitle(valueIn(cell))))
    refuse(
      `表格中缺少“${needed.find((title) => !known.has(plainTitle(title))) ?? needed[0]}”列，请使用下载的模板填写`,
    )
  }
  const { lines, top, titles } = heading
  // Of two columns with the same title, each is read once.
  const left = new Set(titles.keys())
  const titled = new Set(asked.map(([, [title]]) => title))
  const places = asked.map(([name, [title, schema]]) => {
    const placeOf = (title: string) =>
      titles.findIndex((one, at) => one === plainTitle(title) && left.has(at))
    const names = [title, ...alike(title).filter((one) => !titled.has(one))]
    const at = names.map(placeOf).find((at) => at >= 0) ?? -1
    left.delete(at)
    return { name, title, schema, at }
  })
  // What only counts the rows nobody misses.
  left.delete(titles.indexOf('序号'))
  others.push(...[...left].flatMap((at) => (titles[at] && valueIn(lines[top]![at])) || []))
  missing.push(...places.flatMap(({ title, at }) => (at < 0 ? title : [])))
  const rows: (Row<C> & { row: number })[] = []
  const faults: Fault[] = []
  lines.forEach((line, index) => {
    if (index <= top || !line.some(Boolean)) return
    const row = index + 1
    const record: Record<string, unknown> = { row }
    const reasons: string[] = []
    for (const { name, title, schema, at } of places) {
      const cell = line[at] ?? ''
      if (typeof cell === 'object' && 'fault' in cell) {
        reasons.push(`${title}${cell.fault}`)
        continue
      }
      const value = parse(schema, valueIn(cell))
      if ('reason' in value) reasons.push(value.reason || `${title}填写有误`)
      else record[name] = value.output
    }
    if (reasons.length) faults.push({ row, reason: reasons.join('；') })
    else rows.push(record as Row<C> & { row: number })
  })
  return { rows, faults }
}

function parse(schema: GenericSchema, value: string): { output: unknown } | { reason: string } {
  try {
    const result = safeParse(schema, value)
    return result.success ? { output: result.output } : { reason: '' }
  } catch (error) {
    if (error instanceof Refusal) return { reason: error.msg }
    throw error
  }
}

/** 1 once who sends a sheet has read what isn't taken in of it. */
export const whatIsKnown = { unread_is_known: orNum() }
/** Before anything is taken in, he hears which columns nobody can use: what stands there may matter to him. */
export function tellUnread(titles: readonly string[], { unread_is_known }: { unread_is_known: number }) {
  if (titles.length && !unread_is_known)
    refuse(`以下列不会导入：${titles.join('、')}`, undefined, { unread: titles.length })
}

/** Does something with a row; why that was refused is its fault. */
export function tryRow(faults: Fault[], row: number, work: () => unknown) {
  try {
    work()
  } catch (error) {
    if (!(error instanceof Refusal)) throw error
    faults.push({ row, reason: error.msg })
  }
}

/**
 * What `make` makes of all rows, with others' calls in between. When a single one has a fault, the workbook is refused
 * as a whole, so that a mended one can come once more:
 *
 *     const told = await readAll(await readSheet(file, columns), ({ row, ...employee }) => ({ row, me, employee }))
 *     await takeIn(told, tell, refuseRows)
 */
export async function readAll<R extends { row: number }, T>(
  { rows, faults }: { rows: R[]; faults: Fault[] },
  make: (row: R) => T,
): Promise<T[]> {
  const made: T[] = []
  await bitByBit(rows, (one) => tryRow(faults, one.row, () => made.push(make(one))))
  refuseRows(faults)
  return rows.length ? made : refuse('表格中没有内容')
}
/** Nothing happens without any. */
export function refuseRows(faults: readonly Fault[]) {
  if (faults.length) refuse(reasonsOf(faults))
}

/** The first few faults in words. */
const reasonsOf = (faults: readonly Fault[]) =>
  faults
    .toSorted((a, b) => a.row - b.row)
    .slice(0, 5)
    .map(({ row, reason }) => `第${row}行：${reason}`)
    .join('；')
