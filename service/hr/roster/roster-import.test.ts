import { expect, it, vi } from 'vitest'
import type { UploadedFile } from '../../frame.ts'
import { readSheet, writeLines } from '../../ground/workbooks.ts'
import { orText } from '../../input.ts'
import { openTestHouse } from '../../testing.ts'

const book = (...lines: (string | number)[][]) =>
  writeLines('员工', [], lines.map((cells) => ({ cells }))) // prettier-ignore
function open() {
  const house = openTestHouse()
  const me = house.as(5)
  const upload = (name: string, file: UploadedFile) => me.post(`desktop/excel.Excel/${name}`, {}, [file])
  const list = async (query: object) =>
    (await me.post('desktop/hr.Staff/list', query)).data as { url: string; list: { total: number } }
  const outcome = async () => {
    let data: unknown
    await vi.waitFor(async () => {
      data = (await me.get('desktop/excel.Excel/checkImportStaffInfo')).data
      expect(data).toMatchObject({ total: 0 })
    })
    return data
  }
  return { house, me, upload, list, outcome }
}

it('takes in who can be taken in, and says of every other row why not', async () => {
  const { house, me, upload, list, outcome } = open()
  const file = await book(
    ['姓名', '手机号码', '部门', '岗位', '入职日期'],
    ['叶知秋', '13900000001', '测试部', '测试工程师', '2026/3/1'],
    ['陈思雨', '13800000003', '研发中心', '', ''],
    ['', '13900000002', '火星分部', '', '去年'],
  )
  expect(await upload('importStaffInfo', file)).toMatchObject({ code: 200 })
  expect(await outcome()).toEqual({
    total: 0,
    success: 1,
    fail: 2,
    fail_list: [
      { row: 3, reason: '该手机号的员工已在花名册中' },
      { row: 4, reason: '请填写姓名；部门“火星分部”不存在；入职日期应写成2026-01-31' },
    ],
  })
  expect((await list({ search_value: '叶知秋', entry_start_time: '2026-03-01' })).list.total).toBe(1)
  const other = { name: 'a.xlsx', type: '', bytes: Buffer.from('no workbook') }
  expect(await upload('importStaffInfo', other)).toMatchObject({ code: 422 })
  expect(await house.as(3).post('desktop/excel.Excel/importStaffInfo', {}, [file])).toMatchObject({
    code: 422,
  })

  const { path } = (await me.get('desktop/excel.Excel/createStaffImportTemplate')).data as { path: string }
  expect(house.files.find(path)).toMatchObject({ name: '员工导入模板.xlsx' })
})

it('writes the chosen fields of those who are listed, in their order', async () => {
  const { house, list } = open()
  const { url } = await list({ is_export: 1, field: 'mobile,real_name,education', search_value: '陈思雨' })
  const { key, name } = house.files.find(url)!
  const { readFileSync } = await import('node:fs')
  const bytes = readFileSync(`${house.files.folder}/${house.files.nameOnDisk(key)}`)
  const columns = {
    mobile: ['手机号码', orText()],
    name: ['姓名', orText()],
    level: ['最高学历', orText()],
  } as const
  expect((await readSheet({ name, type: '', bytes }, columns)).rows).toEqual([
    { row: 2, mobile: '13800000003', name: '陈思雨', level: '硕士研究生' },
  ])
})

it('lets everybody of a workbook go, or nobody', async () => {
  const { house, upload, list } = open()
  const titles = ['姓名', '手机号码', '离职日期']
  const two = [['王子轩', '13800000004', '2026-03-01'], ['没有谁', '13800000099', '']] // prettier-ignore
  expect(await upload('batchExcelDimission', await book(titles, ...two))).toMatchObject({
    code: 422,
    msg: expect.stringContaining('第3行'),
  })
  expect((await list({ employee_status: [55] })).list.total).toBe(0)
  expect(await upload('batchExcelDimission', await book(titles, two[0]!))).toMatchObject({ code: 200 })
  expect((await list({ dimission_start_time: '2026-03-01' })).list.total).toBe(1)
  expect(await house.as(4).get('desktop/staff.MyInfo/GetMyinfo')).not.toMatchObject({ code: 200 })
})
