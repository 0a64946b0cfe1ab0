import { expect, it } from 'vitest'
import { must, num, orDate, text } from '../input.ts'
import { readSheet, writeLines, writeSheet } from './workbooks.ts'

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
  const more = { ...columns, email: ['邮箱', text, 'may be missing'] } as const
  expect((await readSheet(file, more)).rows).toMatchObject([{ real_name: '周明远', email: '' }])
  expect(await readSheet(file, columns)).toEqual({
    rows: [{ row: 3, real_name: '周明远', mobile: '13800000001', born: '1979-05-18', pay: 12000.5 }],
    faults: [{ row: 5, reason: '请填写姓名；工资填写有误' }],
  })
  await expect(readSheet(file, { code: ['工号', text] })).rejects.toMatchObject({
    msg: expect.stringContaining('“工号”'),
  })
  const other = { name: 'a.xlsx', type: '', bytes: Buffer.from('no workbook') }
  await expect(readSheet(other, columns)).rejects.toMatchObject({ code: 422 })
})

it('keeps answering while thousands of rows are written', async () => {
  const start = performance.now()
  let longest = 0
  let last = start
  const watch = setInterval(() => {
    longest = Math.max(longest, performance.now() - last)
    last = performance.now()
  }, 5)
  const rows = Array.from({ length: 5_000 }, (_, row) => row)
  const twenty = Array.from({ length: 20 }, (_, i) => ({
    title: `列${i}`,
    value: (row: number) => `${row}-${i}`,
  }))
  const file = await writeSheet('大表', twenty, rows)
  clearInterval(watch)
  expect(file.bytes.length).toBeGreaterThan(100_000)
  expect(longest).toBeLessThan((performance.now() - start) / 2)
})
