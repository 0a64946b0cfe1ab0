/*
 * Sends cells out to workbooks and back, to pin down what survives the trip and what is refused.
 * Some files come from the writers under test, others straight from the xlsx library, which can
 * also put formats and errors into cells. `readSheet` hands back usable rows beside faults, while
 * `readLines` refuses the whole file for one bad cell. Looks such as frozen panes are read with
 * exceljs, and the last test times the writing.
 */
import { type BookType, utils, write } from '@e965/xlsx'
import Excel from 'exceljs'
import { expect, it } from 'vitest'
import { must, num, orDate, text } from '../input.ts'
import { readLines, readSheet, writeLines, writeSheet } from './workbooks.ts'

const columns = {
  real_name: ['姓名', must('请填写姓名')],
  mobile: ['手机号', text],
  born: ['生日', orDate],
  pay: ['工资', num],
} as const

it('reads back what it wrote, in any order of columns, and says which rows can’t be used and why', async () => {
  const file = await writeLines(
    '员工/导入',
    [10, 10],
    [
      { cells: ['请勿修改标题行'], across: [1, 4] },
      { cells: ['手机号', '姓名', '工资', '生日', '备注'], heading: 11 },
      { cells: [13800000001, '周明远', 12000.5, '1979-05-18', 'x'] },
      { cells: [] },
      { cells: ['13800000002', ' ', 'many', '1984-11-02'] },
    ],
  )
  expect(file).toMatchObject({ name: '员工/导入.xlsx' })
  // 邮箱 stands nowhere in the file, but an optional column isn't needed to find the heading; its
  // schema then gets an empty text.
  const more = { ...columns, email: ['邮箱', text, 'may be missing'] } as const
  expect((await readSheet(file, more)).rows).toMatchObject([{ real_name: '周明远', email: '' }])
  // Rows count from the top of the sheet, with the words above the heading and the empty fourth
  // line, so the people stand in 3 and 5. Both reasons for row 5 come joined in one fault.
  expect(await readSheet(file, columns)).toEqual({
    rows: [{ row: 3, real_name: '周明远', mobile: '13800000001', born: '1979-05-18', pay: 12000.5 }],
    faults: [{ row: 5, reason: '请填写姓名；工资填写有误' }],
  })
  // Without 工号 no line passes for the heading, so the call itself rejects instead of listing
  // faults.
  await expect(readSheet(file, { code: ['工号', text] })).rejects.toMatchObject({
    msg: expect.stringContaining('“工号”'),
  })
  const other = { name: 'a.xlsx', type: '', bytes: Buffer.from('no workbook') }
  await expect(readSheet(other, columns)).rejects.toMatchObject({ code: 422 })
})

/**
 * `SheetCell` has no room for number formats or error values, so these books are built without the
 * service's writers, and as xls too.
 */
const sheetsAs = (bookType: BookType, sheets: Record<string, unknown[][]>) => {
  const book = utils.book_new()
  for (const [name, lines] of Object.entries(sheets))
    utils.book_append_sheet(book, utils.aoa_to_sheet(lines), name)
  return { name: `a.${bookType}`, type: '', bytes: write(book, { type: 'buffer', bookType }) as Buffer }
}
const error = { t: 'e', v: 0x2a }
const formatted = (v: number, z: string) => ({ t: 'n', v, z })

it.each(['xlsx', 'xls'] as const)('takes what was typed into an %s as it looks', async (type) => {
  // `value` is what `readSheet` gives, `seen` what `readLines` gives, left out where both agree.
  // So 12.345 with the format 0.00 stays 12.345 as a value, but looks like 12.35.
  const typed: [unknown, value: string, seen?: string][] = [
    ['00123', '00123'],
    [13800000001, '13800000001'],
    [110101199003, '110101199003'],
    [0.1 + 0.2, '0.3'],
    [formatted(21, '0000'), '0021'],
    [formatted(0.15, '0%'), '15%'],
    [formatted(1200.5, '#,##0.00'), '1200.50', '1,200.50'],
    [formatted(12.345, '0.00'), '12.345', '12.35'],
    [formatted(0.375, 'hh:mm'), '09:00'],
    [formatted(46086, 'yyyy"年"m"月"d"日"'), '2026-03-05', '2026年3月5日'],
    [formatted(46086, 'm/d/yy'), '2026-03-05', '2026/3/5'],
    [formatted(46086, '[DBNum1][$-804]yyyy"年"m"月"d"日"'), '2026-03-05', '2026年3月5日'],
    [formatted(46086, '[$-F800]dddd, mmmm dd, yyyy'), '2026-03-05'],
    [formatted(0.75, '上午/下午h"时"mm"分"'), '18:00'],
    [formatted(17100, '¥#,##0.00'), '17100.00', '¥17,100.00'],
    [formatted(17100, '_ ¥* #,##0.00_ ;_ ¥* -#,##0.00_ ;_ @_ '), '17100.00', '¥17,100.00'],
    [formatted(17100, '[$-804]#,##0元'), '17100', '17,100元'],
    [formatted(17100, '[DBNum2][$-804]General'), '17100'],
    [formatted(17100, 'G/通用格式'), '17100'],
    [formatted(17100, ';;;'), '17100'],
  ]
  const cells = typed.map(([cell]) => cell)
  const titles = cells.map((_, at) => `列${at}`)
  // The sheet of instructions comes first, so both readers have to find 员工 by its titles.
  const sheets = { 说明: [['请勿修改标题行']], 员工: [titles, cells] }
  const wanted = Object.fromEntries(titles.map((title) => [title, [title, text] as const]))
  const { rows } = await readSheet(sheetsAs(type, sheets), wanted)
  expect(rows).toEqual([{ row: 2, ...Object.fromEntries(typed.map(([, value], at) => [titles[at], value])) }])
  expect((await readLines(sheetsAs(type, sheets), titles))[1]).toEqual(
    typed.map(([, value, seen = value]) => seen),
  )
})

it('refuses cells that nobody can use, and names columns that nobody asked for', async () => {
  // An 18-digit number typed as a number can't keep its last digits, hence the fault in row 3. The
  // error under 星座 adds none there, since that column isn't asked for.
  const lines = [
    ['姓名', '姓名', '身份证号', '星座'],
    [error, '', '1', ''],
    ['周明远', '', 110101199003070000, error],
  ]
  const file = sheetsAs('xlsx', { 员工: lines })
  const others: string[] = []
  // 证件号码 is found under 身份证号 because `alike` holds them for the same, yet the fault uses the title
  // asked for.
  expect(await readSheet(file, { name: ['姓名', text], id_card: ['证件号码', text] }, others)).toEqual({
    rows: [],
    faults: [
      { row: 2, reason: '姓名的单元格有错误（#N/A）' },
      { row: 3, reason: expect.stringMatching(/^证件号码超过15位/) },
    ],
  })
  // The first 姓名 is taken by `name`, so the second is left over and named here.
  expect(others).toEqual(['姓名', '星座'])
  await expect(readLines(file)).rejects.toMatchObject({ msg: expect.stringContaining('第2行') })
})

it('writes lists of which all can be read, sorted and printed', async () => {
  const list = [{ name: '周明远', id: '110101197905180011', born: '1979-05-18', sent: '2026-03-05 09:30', pay: 1200, why: `第一行\n${'很长的理由'.repeat(20)}` }] // prettier-ignore
  const columns = [
    { title: '编号', value: () => '00021' },
    { title: '姓名', value: (one: (typeof list)[0]) => one.name },
    { title: '证件', value: (one: (typeof list)[0]) => one.id },
    { title: '生日', value: (one: (typeof list)[0]) => one.born },
    { title: '理由', value: (one: (typeof list)[0]) => one.why, width: 30 },
    { title: '提交时间', value: (one: (typeof list)[0]) => one.sent },
    { title: '工资', value: (one: (typeof list)[0]) => one.pay },
    { title: '银行卡号', value: () => '' },
  ]
  const { bytes } = await writeSheet('名单', columns, list)
  const book = new Excel.Workbook()
  await book.xlsx.load(bytes as never)
  const [sheet] = book.worksheets
  // 姓名 is the second column, so two columns stay in sight beside the heading row.
  expect(sheet!.views).toMatchObject([{ state: 'frozen', xSplit: 2, ySplit: 1 }])
  expect(sheet!.pageSetup).toMatchObject({ printTitlesRow: '1:1', printTitlesColumn: 'A:B' })
  // No width was given for 证件, so it follows its contents, here 18 digits.
  expect(sheet!.getColumn(3).width).toBeGreaterThanOrEqual(18)
  const row = sheet!.getRow(2)
  // Digits given as text stay text, while a written day becomes a real date at midnight UTC, which
  // sorts as one.
  expect([row.getCell(1).value, row.getCell(4).value]).toEqual(['00021', new Date('1979-05-18T00:00:00Z')])
  expect(row.getCell(6)).toMatchObject({
    value: new Date('2026-03-05T09:30:00Z'),
    numFmt: 'yyyy-mm-dd hh:mm',
  })
  // What is typed into a text cell or below it keeps its zeros; with numbers one reckons.
  expect([1, 7, 8].map((column) => row.getCell(column).numFmt ?? 'General')).toEqual(['@', 'General', '@'])
  expect([1, 7, 8].map((column) => sheet!.getColumn(column).numFmt)).toEqual(['@', undefined, '@'])
  // The reason has 100 wide characters after its first line. At about two units each in a width of
  // 30 they fill seven lines, which makes eight in all.
  expect(row.height).toBeGreaterThanOrEqual(8 * 15)
  expect((await readLines({ name: '', type: '', bytes }))[1]![4]).toBe(list[0]!.why)
})

it('keeps answering while thousands of rows are written', async () => {
  const start = performance.now()
  let longest = 0
  let last = start
  // The timer can only tick when the event loop is free, so the longest gap shows how long others
  // had to wait.
  const watch = setInterval(() => {
    longest = Math.max(longest, performance.now() - last)
    last = performance.now()
  }, 5)
  // Rows are made 200 at a time, so 5,000 give 25 parts with a pause after each.
  const rows = Array.from({ length: 5_000 }, (_, row) => row)
  const twenty = Array.from({ length: 20 }, (_, i) => ({
    title: `列${i}`,
    value: (row: number) => `${row}-${i}`,
  }))
  const file = await writeSheet('大表', twenty, rows)
  clearInterval(watch)
  expect(file.bytes.length).toBeGreaterThan(100_000)
  // Measured against the whole run, the limit moves with the speed of the machine.
  expect(longest).toBeLessThan((performance.now() - start) / 2)
})
