import { createRequire } from 'node:module'
import { Worker } from 'node:worker_threads'
import type Excel from 'exceljs'
import { type GenericSchema, type InferOutput, safeParse } from 'valibot'
import { Refusal, refuse, type UploadedFile } from '../frame.ts'

export type Cell = string | number | null | undefined

export interface Line {
  cells: Cell[]
  /** Size of its letters, which are then bold. */
  heading?: number
  /** The first and last column that its last cell stretches over. */
  across?: [from: number, to: number]
}

/** A sheet whose lines come in parts, so that none has to wait in memory for the last. */
interface Sheet {
  name: string
  widths: number[]
  lines: Iterable<Line[]> | AsyncIterable<Line[]>
}

/** What a thread is asked, one after the other. */
type Asked =
  { sheet: Pick<Sheet, 'name' | 'widths'> } | { lines: Line[] } | { close: true } | { read: Uint8Array }

/** As many lines as Excel can open. */
const MOST_LINES = 1_048_576

/** Sheets as a file, `name` without its ending. Nobody waits while it is written. */
export async function writeBook(name: string, sheets: Iterable<Sheet>): Promise<UploadedFile> {
  const { ask, end } = openThread()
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
export const writeLines = (name: string, widths: number[], lines: Line[]) =>
  writeBook(name, [{ name, widths, lines: [lines] }])

export interface Column<T> {
  title: string
  value: (row: T) => Cell
  width?: number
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
export const writeSheet = <T>(name: string, columns: readonly Column<T>[], rows: readonly T[]) =>
  writeBook(name, [sheetOf({ name, columns, rows: [rows] })])

/** A list that is too long to be made at once. */
interface LongList<T> {
  name: string
  columns: readonly Column<T>[]
  rows: Iterable<readonly T[]> | AsyncIterable<readonly T[]>
}

/** For `writeBook('考勤报表', [sheetOf({ name: '月度汇总', columns, rows })])`, where each list is a sheet. */
export function sheetOf<T>({ name, columns, rows }: LongList<T>): Sheet {
  async function* lines() {
    yield [{ cells: columns.map(({ title }) => title), heading: 11 }]
    for await (const some of rows)
      yield some.map((row) => ({ cells: columns.map(({ value }) => value(row)) }))
  }
  const widths = columns.map(({ title, width }) => width ?? Math.max(12, title.length * 2 + 4))
  return { name, widths, lines: lines() }
}

/** The cells of an uploaded workbook, line by line, for whoever tells its columns apart by their place. */
export async function readLines(file: UploadedFile | undefined): Promise<string[][]> {
  if (!file) refuse('请选择文件')
  const { ask, end } = openThread()
  try {
    return await ask<string[][]>({ read: file.bytes })
  } catch {
    return refuse('文件无法读取，请上传xlsx格式的表格')
  } finally {
    end()
  }
}

type Wanted = Record<string, readonly [title: string, schema: GenericSchema, may?: 'may be missing']>
type Read<C extends Wanted> = { [name in keyof C]: InferOutput<C[name][1]> }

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
 * A workbook without one of the columns is refused, unless that `'may be missing'`.
 */
export async function readSheet<const C extends Wanted>(
  file: UploadedFile | undefined,
  columns: C,
): Promise<{ rows: (Read<C> & { row: number })[]; faults: Fault[] }> {
  const lines = await readLines(file)
  const asked = Object.entries(columns)
  const needed = asked.filter(([, [, , may]]) => !may)
  // Above the heading there may be a few words on how to fill it in.
  const top = lines.findIndex((line) => needed.every(([, [title]]) => line.includes(title)))
  if (top < 0) {
    const missing = needed.find(([, [title]]) => !lines.some((line) => line.includes(title))) ?? needed[0]!
    refuse(`表格中缺少“${missing[1][0]}”列，请使用下载的模板填写`)
  }
  const places = asked.map(([name, [title, schema]]) => ({
    name,
    title,
    schema,
    at: lines[top]!.indexOf(title),
  }))
  const rows: (Read<C> & { row: number })[] = []
  const faults: Fault[] = []
  lines.forEach((line, index) => {
    if (index <= top || !line.some(Boolean)) return
    const row = index + 1
    const record: Record<string, unknown> = { row }
    const reasons: string[] = []
    for (const { name, title, schema, at } of places) {
      const value = parse(schema, line[at] ?? '')
      if ('reason' in value) reasons.push(value.reason || `${title}填写有误`)
      else record[name] = value.output
    }
    if (reasons.length) faults.push({ row, reason: reasons.join('；') })
    else rows.push(record as Read<C> & { row: number })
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
 * Takes a workbook in as a whole or, when a single row can't come, not at all, so that a mended one can come once more:
 *
 *     const sheet = await readSheet(file, columns)
 *     service.transact(() => takeAll(sheet, ({ row: _, ...employee }) => employees.add(me, employee)))
 */
export function takeAll<R extends { row: number }>(
  { rows, faults }: { rows: R[]; faults: Fault[] },
  take: (row: R) => unknown,
) {
  for (const one of rows) tryRow(faults, one.row, () => take(one))
  if (faults.length) refuse(reasonsOf(faults))
  if (!rows.length) refuse('表格中没有内容')
}

/** The first few faults in words. */
const reasonsOf = (faults: Fault[]) =>
  faults
    .toSorted((a, b) => a.row - b.row)
    .slice(0, 5)
    .map(({ row, reason }) => `第${row}行：${reason}`)
    .join('；')

const { resolve: pathOf } = createRequire(import.meta.url)

/** Thousands of rows take seconds, in which the service has to answer others. */
function openThread() {
  const program = `const { parentPort, workerData } = require('node:worker_threads');
    const answer = (${work.toString()})(require(workerData), require('node:stream'));
    parentPort.on('message', async (asked) => parentPort.postMessage(await answer(asked)))`
  const worker = new Worker(program, {
    eval: true,
    workerData: pathOf('exceljs'),
    // A small file can unpack to any size.
    resourceLimits: { maxOldGenerationSizeMb: 1024 },
  })
  const ask = <T>(asked: Asked) =>
    new Promise<T>((resolve, reject) => {
      const failed = (error?: unknown) =>
        reject(error instanceof Error ? error : new Error('the thread ended early'))
      worker.removeAllListeners().once('message', resolve).once('error', failed).once('exit', failed)
      worker.postMessage(asked)
    })
  return { ask, end: () => void worker.removeAllListeners().terminate() }
}

/** Runs in the thread, from its own text: it can use nothing from outside itself. */
function work({ stream, Workbook }: typeof Excel, { PassThrough }: typeof import('node:stream')) {
  const parts: Uint8Array[] = []
  const out = new PassThrough().on('data', (part: Uint8Array) => parts.push(part))
  let book: Excel.stream.xlsx.WorkbookWriter | undefined
  let sheet: Excel.Worksheet | undefined

  async function read(bytes: Uint8Array) {
    const book = new Workbook()
    await book.xlsx.load(bytes as unknown as ArrayBuffer)
    const lines: string[][] = []
    book.worksheets[0]?.eachRow({ includeEmpty: true }, (row) => {
      const line: string[] = []
      row.eachCell({ includeEmpty: true }, (cell, column) => {
        // A formula counts with its result, and a day is written as people write it.
        const value = cell.result ?? cell.value
        const day =
          value instanceof Date
            ? value.toISOString().slice(0, 19).replace('T', ' ').replace(' 00:00:00', '')
            : ''
        line[column - 1] = (day || cell.text).trim()
      })
      lines.push(line)
    })
    return lines
  }

  return async (asked: Asked): Promise<unknown> => {
    if ('read' in asked) return read(asked.read)
    book ??= new stream.xlsx.WorkbookWriter({ stream: out, useStyles: true })
    if ('sheet' in asked) {
      const { name, widths } = asked.sheet
      sheet?.commit()
      // Excel forbids some characters in the names of sheets, and longer ones.
      sheet = book.addWorksheet(name.replace(/[*?:\\/[\]]/g, ' ').slice(0, 31), {
        pageSetup: { paperSize: 9, fitToPage: true, fitToHeight: 0 },
      })
      sheet.columns = widths.map((width) => ({ width }))
      return
    }
    if ('lines' in asked) {
      for (const { cells, heading, across } of asked.lines) {
        const row = sheet!.addRow(cells)
        if (across) sheet!.mergeCells(row.number, across[0], row.number, across[1])
        row.alignment = { wrapText: true, vertical: heading ? 'middle' : 'top' }
        if (heading) {
          row.font = { bold: true, size: heading }
          row.height = heading * 2
        }
        row.commit()
      }
      return
    }
    await book.commit()
    return Buffer.concat(parts)
  }
}
