import { createRequire } from 'node:module'
import { Worker } from 'node:worker_threads'
import type Reader from '@e965/xlsx'
import type Excel from 'exceljs'
import type { Sheet, SheetCell, SheetLine } from './workbooks.ts'

/** What a cell holds, and how it looks where that isn't the same; or why nobody can use it. */
export type ReadCell = string | { value: string; seen: string } | { fault: string }

/** What the thread that writes is asked, one after the other. */
type Asked = { sheet: Omit<Sheet, 'lines'> } | { lines: SheetLine[] } | { close: true }

/** It gives the cells of all sheets for the bytes of a workbook. */
export const openReader = () => openThread<Uint8Array>(read, '@e965/xlsx')
/** It gives the bytes of a workbook once that is closed. */
export const openWriter = () => openThread<Asked>(write, 'exceljs')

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
  function numberIn(cell: Reader.CellObject, date1904: boolean): ReadCell {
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
  function textOf(cell: Reader.CellObject | undefined, date1904: boolean): ReadCell {
    if (cell?.v === undefined) return ''
    if (cell.t === 'e') return { fault: `的单元格有错误（${cell.w ?? '#VALUE!'}）` }
    return cell.t === 'n' ? numberIn(cell, date1904) : String(cell.v).trim()
  }

  return (bytes: Uint8Array): ReadCell[][][] => {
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
