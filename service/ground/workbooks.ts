import { createRequire } from 'node:module'
import { setImmediate } from 'node:timers/promises'
import { Worker } from 'node:worker_threads'
import type Reader from '@e965/xlsx'
import type Excel from 'exceljs'
import {
  type GenericSchema,
  type InferOutput,
  optional,
  pipe,
  record,
  safeParse,
  string,
  transform,
  unknown,
} from 'valibot'
import { Refusal, refuse, type UploadedFile } from '../frame.ts'
import { json, orText } from '../input.ts'
import { bitByBit } from './bit-by-bit.ts'

export type SheetCell = string | number | null | undefined

export interface SheetLine {
  cells: SheetCell[]
  /** Size of its letters, which are then bold. */
  heading?: number
  /** The first and last column that its last cell stretches over. */
  across?: [from: number, to: number]
}

/** A sheet whose lines come in parts, so that none has to wait in memory for the last. */
interface Sheet {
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

/** What the thread that writes is asked, one after the other. */
type Asked = { sheet: Omit<Sheet, 'lines'> } | { lines: SheetLine[] } | { close: true }

/** As many lines as Excel can open. */
const MOST_LINES = 1_048_576

/** Sheets as a file, `name` without its ending. Nobody waits while it is written. */
export async function writeBook(name: string, sheets: Iterable<Sheet>): Promise<UploadedFile> {
  const { ask, end } = openThread<Asked>(write, 'exceljs')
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

/** What stands in a row, by the titles of its columns. */
export type SheetTexts = Partial<Record<string, string>>
export const textsIn = <T>(columns: readonly SheetColumn<T>[], row: T): SheetTexts =>
  Object.fromEntries(columns.map(({ title, value }) => [title, String(value(row) ?? '').trim()]))

/** A cell of a row that is compared with what it was made from. */
export const cellText = pipe(
  orText(),
  transform((cell) => cell.trim()),
)
const MADE_FROM = '导出时的内容（请勿修改）'
/**
 * A list that people edit and send back, while others go on changing what it is about. What each row was made from goes
 * along with it, out of sight, and comes back as `madeFrom`, unless the sheet is an older one:
 *
 *     writeSheet('排班表', comingBack(columns), rows)
 *     const { rows } = await readSheet(file, { staff_id: [SYSTEM_NUMBER, num], made: madeFrom, … })
 *     differing(titles, row, beginOf(row, now)) // what was edited
 */
export const comingBack = <T>(columns: readonly SheetColumn<T>[]): SheetColumn<T>[] => [
  ...columns,
  { title: MADE_FROM, value: (row) => JSON.stringify(textsIn(columns, row)), hidden: true },
]
export const madeFrom = [
  MADE_FROM,
  pipe(
    unknown(),
    transform((cell) => cell || undefined),
    optional(json(record(string(), string()))),
  ),
  'may be missing',
] as const
/** What a row began with. An older sheet doesn't tell, nor does a row that was copied from somebody else's. */
export const beginOf = ({ staff_id, made }: { staff_id: number; made?: SheetTexts }, now: SheetTexts) =>
  made?.[SYSTEM_NUMBER] === String(staff_id) ? made : now
export const differing = (titles: readonly string[], one: SheetTexts, other: SheetTexts) =>
  titles.filter((title) => (one[title] ?? '') !== (other[title] ?? ''))

/** What a cell holds, and how it looks where that isn't the same; or why nobody can use it. */
type Read = string | { value: string; seen: string } | { fault: string }
const valueIn = (cell: Read = '') => (typeof cell === 'string' ? cell : 'value' in cell ? cell.value : '')

async function readBook(file: UploadedFile | undefined): Promise<Read[][][]> {
  if (!file) refuse('请选择文件')
  const { ask, end } = openThread<Uint8Array>(read, '@e965/xlsx')
  try {
    return await ask<Read[][][]>(file.bytes)
  } catch {
    return refuse('文件无法读取，请上传xls或xlsx格式的表格')
  } finally {
    end()
  }
}

/**
 * The cells of an uploaded workbook as they look, line by line, for whoever tells its columns apart by their place. Of
 * several sheets it is the one that begins with `titles`.
 */
export async function readLines(
  file: UploadedFile | undefined,
  titles: readonly string[] = [],
): Promise<string[][]> {
  const sheets = await readBook(file)
  const lines = sheets.find(([top = []]) => titles.every((title, at) => top[at] === title)) ?? sheets[0] ?? []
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

/** What people call the same in their own sheets, or older ones. */
const SAME = [
  [SYSTEM_NUMBER, '员工编号'],
  ['手机号码', '手机号'],
  ['证件号码', '证件号', '身份证号码', '身份证号'],
]
const alike = (title: string) => SAME.find((names) => names.includes(title)) ?? [title]

type Wanted = Record<string, readonly [title: string, schema: GenericSchema, may?: 'may be missing']>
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
 * `others`.
 */
export async function readSheet<const C extends Wanted>(
  file: UploadedFile | undefined,
  columns: C,
  others: string[] = [],
): Promise<{ rows: (Row<C> & { row: number })[]; faults: Fault[] }> {
  const sheets = await readBook(file)
  const asked = Object.entries(columns)
  const needed = asked.filter(([, [, , may]]) => !may).map(([, [title]]) => title)
  // Above the heading, or on sheets of their own, there may be a few words on how to fill it in.
  const headings = sheets.flatMap((lines) =>
    lines.map((line, top) => {
      const titles = Array.from(line, valueIn)
      return {
        lines,
        top,
        titles,
        missing: needed.find((title) => !alike(title).some((one) => titles.includes(one))),
      }
    }),
  )
  const heading = headings.find(({ missing }) => missing === undefined)
  if (!heading) {
    const known = new Set(sheets.flat(2).map(valueIn))
    refuse(`表格中缺少“${needed.find((title) => !known.has(title)) ?? needed[0]}”列，请使用下载的模板填写`)
  }
  const { lines, top, titles } = heading
  // Of two columns with the same title, each is read once.
  const left = new Set(titles.keys())
  const places = asked.map(([name, [title, schema]]) => {
    const placeOf = (title: string) => titles.findIndex((one, at) => one === title && left.has(at))
    const at = [title, ...alike(title)].map(placeOf).find((at) => at >= 0) ?? -1
    left.delete(at)
    return { name, title, schema, at }
  })
  others.push(...[...left].flatMap((at) => titles[at] || []))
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

const { resolve: pathOf } = createRequire(import.meta.url)

/**
 * Thousands of rows take seconds, in which the service has to answer others. `work` runs in the thread, from its own
 * text: it gets a library, and can use nothing else from outside itself.
 */
function openThread<A>(work: (library: never) => (asked: A) => unknown, library: string) {
  const program = `const { parentPort, workerData } = require('node:worker_threads');
    const answer = (${work.toString()})(require(workerData));
    parentPort.on('message', async (asked) => parentPort.postMessage(await answer(asked)))`
  const worker = new Worker(program, {
    eval: true,
    workerData: pathOf(library),
    // A small file can unpack to any size.
    resourceLimits: { maxOldGenerationSizeMb: 1024 },
  })
  const ask = <T>(asked: A) =>
    new Promise<T>((resolve, reject) => {
      const failed = (error?: unknown) =>
        reject(error instanceof Error ? error : new Error('the thread ended early'))
      worker.removeAllListeners().once('message', resolve).once('error', failed).once('exit', failed)
      worker.postMessage(asked)
    })
  return { ask, end: () => void worker.removeAllListeners().terminate() }
}

/** All sheets of a workbook, old or new. */
function read({ read: open, SSF }: typeof Reader) {
  /** Spreadsheets keep no more digits than these. */
  const DIGITS = 15
  const plain = (number: number) => {
    const text = String(Number(number.toPrecision(DIGITS)))
    return text.includes('e') ? number.toFixed(20).replace(/\.?0+$/, '') : text
  }
  const two = (number: number) => String(number).padStart(2, '0')

  /**
   * How a number looks, or `plain` where the library can't tell: it knows neither Chinese numerals nor signs without
   * quotes, and takes a bare language for dollars.
   */
  function seenAs({ v, w = '', z }: Reader.CellObject, plain: string, date1904: boolean) {
    const literal = /"[^"]*"|\\.|[_*].|\[[^\]]*\]/gu
    const format = String(z).replace(new RegExp(`${literal.source}|[^ -~]`, 'gu'), (part) =>
      part.startsWith('[$-') ? '' : /^[^ -~]/.test(part) ? `"${part}"` : part,
    )
    const bare = format.replace(literal, '')
    const isKnown = SSF.is_date(format)
      ? /^[ymdhs0\s./:,;-]*$/i.test(bare) && !/mmm|ddd|午/i.test(format)
      : /^[0#?\s.,%;()+@$-]*$/.test(bare) && !format.includes('[DBNum')
    if (!isKnown) return plain
    return (format === z ? w : SSF.format(format, v, { date1904 })).trim() || plain
  }
  function numberIn(cell: Reader.CellObject, date1904: boolean): Read {
    const { z = 'General' } = cell
    const number = cell.v as number
    const isGeneral = z === 'General'
    if (!isGeneral && SSF.is_date(String(z))) {
      const { y, m, d, H, M, S } = SSF.parse_date_code(number, { date1904 }) as Record<string, number>
      const time = `${two(H!)}:${two(M!)}${S ? `:${two(S)}` : ''}`
      // A time without a day is just that.
      const day = `${y}-${two(m!)}-${two(d!)}`
      const value = number < 1 ? time : number % 1 ? `${day} ${time}` : day
      return { value, seen: seenAs(cell, value, date1904) }
    }
    if (Math.abs(number) >= 10 ** DIGITS)
      return { fault: `超过${DIGITS}位，末尾的数字已丢失，请将单元格设为“文本”格式后重新填写` }
    const value = plain(number)
    if (isGeneral) return value
    // 0021 is more than 21, but 1,200.50 is the same as 1200.5, and 12.35 may be less than what was typed.
    const seen = seenAs(cell, value, date1904)
    const bare = seen.replace(/[\s,¥￥$]/g, '')
    return { value: Number(bare) === number || bare.endsWith('%') ? bare : value, seen }
  }
  function textOf(cell: Reader.CellObject | undefined, date1904: boolean): Read {
    if (cell?.v === undefined) return ''
    if (cell.t === 'e') return { fault: `的单元格有错误（${cell.w ?? '#VALUE!'}）` }
    return cell.t === 'n' ? numberIn(cell, date1904) : String(cell.v).trim()
  }

  return (bytes: Uint8Array): Read[][][] => {
    // Anything else would be taken for a text with commas.
    const isBook = [[0x50, 0x4b, 3, 4], [0xd0, 0xcf, 0x11, 0xe0]].some((start) => start.every((byte, at) => bytes[at] === byte)) // prettier-ignore
    if (!isBook) throw new Error('no workbook')
    const book = open(bytes, { type: 'array', dense: true, cellNF: true, dateNF: 'yyyy/m/d' })
    const date1904 = Boolean(book.Workbook?.WBProps?.date1904)
    return book.SheetNames.map((name) => {
      const rows = (book.Sheets[name] as Reader.DenseWorkSheet)['!data'] ?? []
      return Array.from(rows, (row = []) => Array.from(row, (cell) => textOf(cell, date1904)))
    })
  }
}

/** One workbook, in parts. */
function write({ stream }: typeof Excel) {
  const { PassThrough } = process.getBuiltinModule('node:stream')
  const parts: Uint8Array[] = []
  const out = new PassThrough().on('data', (part: Uint8Array) => parts.push(part))
  /** The format in which a spreadsheet leaves alone what is typed: 00123, or a long number. */
  const TEXT = '@'
  const book = new stream.xlsx.WorkbookWriter({ stream: out, useStyles: true })
  let sheet: Excel.Worksheet | undefined
  let begun: Omit<Sheet, 'lines'> | undefined

  /** In letters; those of Chinese are twice as wide. */
  const lengthOf = (text: string) => text.length + (text.match(/[\u2e80-\uffe6]/g)?.length ?? 0)
  const linesOf = (cell: SheetCell) => String(cell ?? '').split('\n')

  /** A sheet takes its shape from its first lines. */
  function begin({ name, widths, isForm, fixed, hidden = 0 }: Omit<Sheet, 'lines'>, first: SheetLine[]) {
    const seen = widths.length - hidden
    const fitting = widths.map((width, at) => {
      const longest = first.flatMap(({ cells }) => linesOf(cells[at]).map(lengthOf))
      return width || Math.min(40, Math.max(10, ...longest) + 2)
    })
    const total = fitting.slice(0, seen).reduce((sum, width) => sum + width, 0)
    const isList = fixed !== undefined
    // Excel forbids some characters in the names of sheets, and longer ones.
    sheet = book.addWorksheet(name.replace(/[*?:\\/[\]]/g, ' ').slice(0, 31), {
      pageSetup: {
        paperSize: 9,
        orientation: total > 100 && (isList || isForm) ? 'landscape' : 'portrait',
        // Letters of a wider sheet would be too small to read; its further columns go on pages of their own.
        ...(total > 200 ? { fitToPage: false } : { fitToPage: true, fitToHeight: 0 }),
        ...(isList && { printTitlesRow: '1:1' }),
        ...(fixed && { printTitlesColumn: `A:${'ABC'[fixed - 1]}` }),
      },
      ...(isList && { views: [{ state: 'frozen', xSplit: fixed, ySplit: 1 }] }),
    })
    // What people type below a list or into its gaps stays as it is, too, except among numbers.
    const isText = (at: number) =>
      isForm || (isList && !first.some(({ cells }) => typeof cells[at] === 'number'))
    sheet.columns = fitting.map((width, at) => ({
      width,
      hidden: at >= seen,
      ...(isText(at) && { style: { numFmt: TEXT } }),
    }))
  }

  /** Days and moments are what people look for and count. */
  function dateIn(cell: SheetCell) {
    const format = { 10: 'yyyy-mm-dd', 16: 'yyyy-mm-dd hh:mm', 19: 'yyyy-mm-dd hh:mm:ss' }[
      String(cell).length
    ]
    if (!format || !/^[12]\d{3}-\d\d-\d\d( \d\d:\d\d(:\d\d)?)?$/.test(String(cell))) return
    const value = new Date(`${String(cell).replace(' ', 'T')}${format.includes(' ') ? '' : 'T00:00'}Z`)
    // What no calendar has, such as 31 February, stays as it was written.
    const isReal = !Number.isNaN(value.getTime()) && value.toISOString().startsWith(String(cell).slice(0, 10))
    return isReal ? { value, numFmt: format } : undefined
  }

  function add({ cells, heading, across }: SheetLine, { isForm, fixed, hidden = 0 }: Omit<Sheet, 'lines'>) {
    // Only rich text keeps its line breaks.
    const row = sheet!.addRow(
      cells.map((cell) => (linesOf(cell).length > 1 ? { richText: [{ text: String(cell) }] } : cell)),
    )
    if (across) sheet!.mergeCells(row.number, across[0], row.number, across[1])
    const isList = fixed !== undefined
    // On a page, a number stands beside its label.
    const atLeft = !isForm && !isList && ({ horizontal: 'left' } as const)
    row.alignment = { wrapText: true, vertical: heading ? 'middle' : 'top', ...atLeft }
    const widthAt = (at: number) => {
      const [from, to] = across && at === cells.length - 1 ? across : [at + 1, at + 1]
      let width = 0
      for (let column = from; column <= to; column++) width += sheet!.getColumn(column).width ?? 9
      return width
    }
    const heights = cells
      .slice(0, cells.length - hidden)
      .map((cell, at) =>
        linesOf(cell).reduce((sum, text) => sum + Math.max(1, Math.ceil(lengthOf(text) / widthAt(at))), 0),
      )
    const lines = Math.max(1, ...heights)
    if (heading) {
      row.font = { bold: true, size: heading }
      row.height = heading * 2 * lines
    } else if (lines > 1) row.height = Math.min(409, lines * 15)
    if (!heading && !isForm)
      cells.forEach((cell, at) => {
        const date = dateIn(cell)
        // Not at the right, where it would touch the next column.
        if (date)
          Object.assign(row.getCell(at + 1), date, { alignment: { vertical: 'top', horizontal: 'left' } })
        else if (isList && cell) row.getCell(at + 1).numFmt = typeof cell === 'number' ? 'General' : TEXT
      })
    row.commit()
  }

  return async (asked: Asked): Promise<unknown> => {
    if ('sheet' in asked) {
      sheet?.commit()
      sheet = undefined
      begun = asked.sheet
      return
    }
    if ('lines' in asked) {
      if (!sheet) begin(begun!, asked.lines)
      for (const line of asked.lines) add(line, begun!)
      return
    }
    await book.commit()
    return Buffer.concat(parts)
  }
}
