// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils'
import ElementPlus from 'element-plus'
import { afterEach, expect, it } from 'vitest'
import { found } from './staff.ts'
import StaffChooser from './StaffChooser.vue'

// The chooser is attached to the body and its dialog is looked up through `document`, so whatever
// a test leaves there would be found by the next one.
afterEach(() => (document.body.innerHTML = ''))

/**
 * 300 departments with 10 people each make 3000. The ids carry the department, such as "7/1", so
 * nobody is counted as somebody else.
 */
const departments = Array.from({ length: 300 }, (_, at) => ({
  depart_id: `${at}`,
  path: `总部>${at}组`,
  staff: Array.from({ length: 10 }, (_, who) => ({
    staff_id: `${at}/${who}`,
    real_name: `员工${at}-${who}`,
  })),
}))

it('chooses everybody in a large company, though few are drawn and others are being looked for', async () => {
  const chooser = mount(StaffChooser, {
    attachTo: document.body,
    global: { plugins: [ElementPlus] },
    props: { departments: departments as never, chosen: ['7/1'] },
  })
  await flushPromises()
  const dialog = document.querySelector('.el-dialog')!
  expect(dialog.querySelectorAll('.person').length).toBeLessThan(100)

  const search = dialog.querySelector<HTMLInputElement>('input[placeholder="请选择部门/成员"]')!
  // This narrows the list to the 30 departments whose number ends in 7, as "总部>17组" contains the
  // text too.
  search.value = '7组'
  // Setting `value` from a script fires no event, so the component has to be told.
  search.dispatchEvent(new Event('input'))
  await flushPromises()
  dialog.querySelector<HTMLElement>('.all input')!.click()
  await flushPromises()
  ;[...dialog.querySelectorAll('button')].find((one) => one.innerText === '确定')!.click()
  // Everybody counts, not just the 300 people found, and 7/1, who was chosen before, isn't there
  // twice.
  expect(chooser.emitted<[string[]]>('chosen')![0]![0]).toHaveLength(3000)
})

it('finds people however their names are typed', () => {
  const staff = ['David 王', '阿依古丽·买买提'].map((real_name) => ({ real_name, staff_id: real_name }))
  const all = [{ depart_id: '1', path: '总部', staff }] as never
  for (const [text, name] of [
    ['david　王', 'David 王'],
    ['古丽•买', '阿依古丽·买买提'],
  ] as const)
    expect(found(all, text).flatMap((one) => one.staff.map(({ real_name }) => real_name))).toEqual([name])
})
