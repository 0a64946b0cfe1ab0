/*
 * Edits attendance groups in the main window, where each rule opens a layer of its own and some of
 * these open further ones. Layers are confirmed from the inside out, and the group itself is
 * stored only by the 保存 at the end, followed by the question of when it takes effect if the group
 * existed before. The first test creates a group and then compares what the service holds before
 * and after renaming it; the second builds a cycle of shifts and reopens the group to see it kept.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { atWork, leaveBy, people } from './client.ts'
import { pickPeople } from './forms.ts'

const groups = 'desktop/customer.CustomerAttendanceGroup'
const rule = (main: Page, name: string) =>
  main.getByRole('button', { name: `设置${name}`, exact: true }).click()
/**
 * Several layers can be open at once, each with a button of this name. The last one belongs to the
 * layer opened last, so repeated calls confirm one layer after another.
 */
const agree = (main: Page, name = '确定') => main.getByRole('button', { name, exact: true }).last().click()

async function openGroups(main: Page) {
  await main.getByRole('navigation', { name: '主导航' }).getByRole('button', { name: '智能考勤' }).click()
  await main.getByRole('navigation', { name: '智能考勤' }).getByRole('button', { name: '考勤分组' }).click()
}
const editGroup = (main: Page, name: string) =>
  main
    .getByRole('row', { name: new RegExp(name) })
    .getByRole('button', { name: '编辑', exact: true })
    .click()

it('makes a group with a colleague of another one, and changes only its name from tomorrow on', async () => {
  const { client, main, service } = await atWork(people.personnel)
  await openGroups(main)
  await main.getByRole('button', { name: '新增考勤组' }).click()
  await main.getByLabel('考勤组名称').fill('财务考勤组')
  await main.locator('.items .el-select').click()
  await main.getByRole('option', { name: '财务行政部' }).last().click()

  await rule(main, '考勤适用范围')
  await main.getByRole('button', { name: '参与考勤人员' }).click()
  // All four people chosen here are in other groups already, so none is moved without being asked
  // about. 谢佳琪 is taken over first, and the three of the department follow through the checkbox in
  // the table's header.
  await pickPeople(client, '财务行政部', '谢佳琪')
  await main.getByText('有4人由于已加入其他考勤组，未添加成功').waitFor()
  await main.getByRole('button', { name: '立即查看' }).click()
  await main
    .getByRole('row', { name: /谢佳琪 销售考勤组/ })
    .locator('.el-checkbox')
    .click()
  await agree(main)
  await main.getByTitle('查看未在此考勤组人员').click()
  await main.getByRole('row', { name: /姓名/ }).locator('.el-checkbox').click()
  await agree(main)
  await main.getByRole('row', { name: /财务行政部 3 0/ }).waitFor()
  await agree(main)

  // With the keyboard alone: found, chosen and confirmed.
  await rule(main, '考勤负责人')
  const heads = await client.window('Organization')
  await heads.getByPlaceholder('搜索').fill('程丽华')
  // The hit has to be on the list before a key is pressed, or ArrowDown would move within the list
  // as it was before the search.
  await heads.locator('.chooser-item').filter({ hasText: '程丽华' }).waitFor()
  // ArrowDown goes to the person found and Enter chooses him; the next Enter confirms the choice
  // and closes the window.
  for (const key of ['ArrowDown', 'Enter']) await heads.keyboard.press(key)
  await leaveBy(heads.keyboard.press('Enter'))
  await main.getByText('主负责人：程丽华').waitFor()

  // The list of times waits for a press.
  await rule(main, '休息日打卡规则')
  const restDays = main.getByRole('dialog', { name: '休息日打卡' })
  // The focus must move into the dialog for the keyboard's sake, but without the list of times
  // springing open because of it.
  await expect.poll(() => restDays.evaluate((it) => it.contains(document.activeElement))).toBe(true)
  expect(await main.locator('.el-time-panel').locator('visible=true').count()).toBe(0)
  await agree(main)

  await rule(main, '打卡方式')
  await main.getByText('地点打卡', { exact: true }).click()
  await main
    .getByRole('dialog', { name: '打卡方式' })
    .getByRole('button', { name: '设置', exact: true })
    .click()
  await main.getByRole('button', { name: '新增', exact: true }).click()
  await main.getByLabel('打卡地点名称').fill('总部大楼')
  await main.getByLabel('考勤范围（米）').fill('200')
  await main.getByLabel('城市').fill('北京')
  await main.getByLabel('考勤地址').fill('科技园路1号')
  await main.getByRole('dialog', { name: '打卡地点' }).locator('.el-select').click()
  await main.getByRole('option', { name: '财务行政部' }).last().click()
  const position = main.getByPlaceholder('经度,纬度')
  // Typed with a full-width comma and a space, the position must be turned into the plain form
  // '116.4,39.9', longitude first.
  await position.fill('116.4， 39.9')
  expect(await position.inputValue()).toBe('116.4,39.9')
  await main.getByRole('button', { name: '获取考勤位置' }).click()
  // The map has to have drawn something before it is clicked; the click then sets the place by its
  // position on the map.
  await main.locator('.leaflet-tile-loaded').first().waitFor()
  await main.locator('.map').click({ position: { x: 300, y: 100 } })
  await agree(main)
  await agree(main, '保存')
  // Saving a place doesn't choose it. Its row is clicked, and then the list of places and the way
  // of punching are each confirmed.
  await main.getByRole('row', { name: /总部大楼 科技园路1号（200米）/ }).click()
  await agree(main)
  await agree(main)
  await main.getByRole('button', { name: '保存' }).click()
  await main.getByRole('row', { name: /财务考勤组 财务行政部 4人 固定班制/ }).waitFor()

  const phone = await service.phone(people.personnel)
  // Reads the group as the service holds it. It is found by the first two characters of its name,
  // which 财务考勤组 and 财务部 share, so the same function works before and after the renaming.
  const stored = async () => {
    const { data } = await phone.get<{
      data: { attendance_group_id: number; attendance_group_name: string }[]
    }>(`${groups}/list`, { type: 1 })
    const { attendance_group_id } = data.find((one) => one.attendance_group_name.startsWith('财务'))!
    return phone.get<{ info: Record<string, unknown> }>(`${groups}/edit`, { attendance_group_id })
  }
  const before = await stored()
  await editGroup(main, '财务考勤组')
  await main.getByText('参与考勤人员：财务行政部、谢佳琪').waitFor()
  await main.getByLabel('考勤组名称').fill('财务部')
  await main.getByRole('button', { name: '保存' }).click()
  await main.getByRole('button', { name: '明天生效' }).click()
  await main.getByRole('row', { name: /财务部 财务行政部 4人 固定班制/ }).waitFor()
  const { info, ...rest } = await stored()
  expect(info).toMatchObject({ attendance_group_name: '财务部', not_in_child: '', clock_in_mode_open: 1 })
  // Besides the name, only the time of the update may differ. It can't be known beforehand, so it
  // is taken from the new state; everything else is compared with the old one and fails on any
  // side effect of saving.
  const renamed = { attendance_group_name: '财务部', update_time: info.update_time }
  expect({ info, ...rest }).toEqual({ ...before, info: { ...before.info, ...renamed } })
})

it('plans shifts in turns that rest on public holidays', async () => {
  const { main } = await atWork(people.personnel)
  await openGroups(main)
  await editGroup(main, '客服排班组')
  await rule(main, '考勤时间')
  await main.getByRole('button', { name: '新增排班周期' }).click()
  const cycle = main.getByRole('dialog', { name: '新增排班周期' })
  await cycle.getByPlaceholder('请输入周期名称').fill('三班倒')
  const days = cycle.getByLabel('周期天数')
  // Only the height at which the field stands in the window is of interest, as the dialog grows
  // and shrinks with the number of days.
  const place = async () => (await days.boundingBox())?.y
  await days.click()
  // Measured after the click, since clicking may itself scroll the field into view.
  const before = await place()
  // What was pressed stays under the mouse, however much the dialog grows.
  for (const length of ['6', '3']) {
    // Six days make the dialog grow and three make it shrink again. The new length is acted on
    // when the field loses the focus, hence the `blur`.
    await days.fill(length)
    await days.blur()
    await cycle.getByText(`第${length}天`).waitFor()
    expect(await place()).toBe(before)
  }
  // The first day is left as it is: it already holds 早班, as the row 早班-中班-晚班 further down shows.
  for (const [day, name] of [
    ['第2天', '中班'],
    ['第3天', '晚班'],
  ] as const) {
    await cycle.locator('label').filter({ hasText: day }).locator('.el-select').click()
    await main.getByRole('option', { name, exact: true }).last().click()
  }
  await agree(main, '确认')
  // A drawer that is closed takes nothing along.
  await main.getByRole('row', { name: /三班倒/ }).waitFor()
  await agree(main)
  await main.getByRole('button', { name: '保存' }).click()
  await main.getByRole('button', { name: '立即生效' }).click()
  // The group is opened afresh, so what is seen from here on comes from what was saved and not
  // from the form just filled in.
  await editGroup(main, '客服排班组')
  await rule(main, '考勤时间')
  await main
    .getByRole('row', { name: /三班倒 天 早班-中班-晚班 3/ })
    .getByRole('button', { name: '编辑' })
    .click()
  // The test never touches this box, so it must be checked from the start and stay so through
  // saving.
  expect(await cycle.getByLabel('法定节假日自动排休').isChecked()).toBe(true)
})
