/*
 * Sends real requests through the posts of a test house, downloads each as a workbook and reads
 * that back, so that building the record, writing the sheet and storing the file are checked
 * together. Three requests follow one another: a raise by somebody who sees his own pay, one by a
 * colleague who doesn't, and an outing with an added field.
 */
import { expect, it } from 'vitest'
import { readLines } from '../ground/workbooks.ts'
import { openTestHouse } from '../testing.ts'

const call = (name: string) => `desktop/approval.StaffApproval/${name}`

it('saves of a request what the screen shows: also the amounts of a raise and the fields that the company added', async () => {
  const house = openTestHouse()
  const me = house.as(27)
  async function sheetOf(sent: { data: unknown }, by = me) {
    const { data } = await by.get(call('downLoadApproval'), sent.data as object)
    // The reply to the download carries just a url; the stored file is found by it and then read
    // by its key.
    const file = house.files.find((data as { url: string }).url)!
    const lines = await readLines({ name: 'a.xlsx', type: '', bytes: await house.files.read(file.key) })
    // Empty cells are dropped and the rest joined by a space, so a label and its value read as
    // "label value".
    return lines.map((cells) => cells.filter(Boolean).join(' '))
  }
  const { data } = await me.post(call('GetStaffChangeSalaryInfo'), { staff_id: me.staff_id })
  const { pay_confirm_template_id } = (data as { info: { pay_confirm_template_id: number } }).info
  const raise = await me.post(call('sendChangeSalaryApprovalV2'), {
    applicant: me.staff_id,
    pay_confirm_template_id,
    probation_item: '[]',
    regular_item: JSON.stringify([
      { field_id: 1, salary: 20_000.5 },
      { field_id: 2, salary: 300 },
    ]),
    change_salary_reason: 151,
    change_salary_date: house.service.clock.today(),
  })
  // The two amounts sent make 20300.5, so the expected sum includes 2500 that this request didn't
  // name.
  expect(await sheetOf(raise)).toEqual(expect.arrayContaining(['基本工资 20000.5', '合计 22800.5']))

  // A colleague who isn't shown what he earns is told no sum.
  const by = house.as(26)
  const hidden = await by.post(call('sendChangeSalaryApprovalV2'), {
    ...{ applicant: me.staff_id, pay_confirm_template_id, probation_item: '[]' },
    ...{ regular_item: JSON.stringify([{ field_id: 1, salary: 21_000 }]) },
    ...{ change_salary_reason: 151, change_salary_date: house.service.clock.today() },
  })
  // Fetched by the colleague herself, as the default would ask for it with the rights of the
  // applicant.
  const lines = await sheetOf(hidden, by)
  expect(lines).toContain('基本工资 21000')
  expect(lines.filter((line) => line.startsWith('合计'))).toEqual([])

  const out = await me.post(call('sendOutApproval'), {
    start_time: '2026-03-12 09:00',
    end_time: '2026-03-12 11:00',
    remarks: '布展',
    custom: JSON.stringify([{ name: 'way', value: '自驾' }]),
  })
  expect(await sheetOf(out)).toContain('交通方式 自驾')
})
