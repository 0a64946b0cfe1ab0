// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils'
import ElementPlus from 'element-plus'
import { afterEach, expect, it } from 'vitest'
import StaffChooser from './StaffChooser.vue'

afterEach(() => (document.body.innerHTML = ''))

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
  search.value = '7组'
  search.dispatchEvent(new Event('input'))
  await flushPromises()
  dialog.querySelector<HTMLElement>('.all input')!.click()
  await flushPromises()
  ;[...dialog.querySelectorAll('button')].find((one) => one.innerText === '确定')!.click()
  expect(chooser.emitted<[string[]]>('chosen')![0]![0]).toHaveLength(3000)
})
