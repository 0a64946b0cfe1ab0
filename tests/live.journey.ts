/*
 * Checks that open windows follow what somebody else changes. One person is signed in to the
 * client, while a second one sends changes straight to the service through `service.phone`,
 * without a window. The tests then wait for the change to show, with no reload in between. Replies
 * to earlier requests supply the names, codes and ids that later steps send or look for, so the
 * requests can't be reordered.
 */
import { expect, it } from 'vitest'
import { session, write } from './chat.ts'
import { leaveBy, people, Service } from './client.ts'

/** What an open window shows when somebody else changes it. */

const EMPLOYEE = 300003

it('shows what others change, and leaves what is being written to who writes it', async () => {
  const service = await Service.start()
  const client = await service.client()
  const main = await client.signIn(people.boss)
  const personnel = await service.phone(people.personnel)
  // Callers pass the whole `info` with single fields replaced. `job` is spread last, so a key of
  // the same name in it wins over `method` and `staff_id`.
  const change = (job: object) =>
    personnel.post('desktop/hr.Staff/modify', { method: 1, staff_id: EMPLOYEE, ...job })
  const { info } = await personnel.get<{ info: { real_name: string; code: string } }>(
    'desktop/hr.Staff/info',
    {
      type: 1,
      staff_id: EMPLOYEE,
    },
  )

  // Another window of the same person.
  await session(main, '松涛智能全员群').click()
  await write(main, '明天上午开会')
  await main.locator('article', { hasText: '明天上午开会' }).locator('.body').click({ button: 'right' })
  await main.getByRole('menuitem', { name: '转发' }).click()
  const forward = await client.window('Forward')
  await forward.getByText('企业通讯录').click()
  // The old name has to be on screen before the change; otherwise the window might just load the
  // new one and prove nothing.
  await forward.getByText(info.real_name, { exact: true }).waitFor()
  const { info: file } = await personnel.get<{ info: object }>('desktop/hr.Staff/edit', {
    staff_id: EMPLOYEE,
  })
  // Changed in the object itself, because `info` is also the base of both `change` calls below.
  // With the old name in it they would undo the renaming.
  info.real_name = '陈新名'
  await personnel.post('desktop/hr.Staff/edit', { ...file, real_name: info.real_name })
  await forward.getByText(info.real_name, { exact: true }).waitFor()
  await leaveBy(forward.getByRole('button', { name: '取消' }).click())
  await client.gone('Forward')

  const modules = main.getByRole('navigation', { name: '主导航' })
  await modules.getByRole('button', { name: '智能人事' }).click()
  await main.getByPlaceholder('姓名/手机号/员工编号').fill(info.real_name)
  const row = main.getByRole('row').filter({ hasText: info.real_name })
  await row.getByText(info.code).waitFor()
  // Ticked before the code changes: the row has to take over the new code and still count as
  // chosen.
  await row.locator('.el-checkbox').click()
  await change({ ...info, code: 'A-7' })
  await row.getByText('A-7').waitFor()
  await main.getByText('已选 1 项').waitFor()

  await row.getByText('查看').click()
  await main.getByRole('tab', { name: '在职信息' }).click()
  await main.getByRole('button', { name: '编辑', exact: true }).first().click()
  await main.getByRole('button', { name: '直接编辑' }).click()
  // This field is touched and the code is not. The change that follows alters both, so the code
  // must become A-8 while 三楼 stays.
  await main.getByLabel('工作地点').fill('三楼')
  await change({ ...info, code: 'A-8', work_location: '五楼' })
  await expect.poll(() => main.getByLabel('工号').inputValue()).toBe('A-8')
  // Read once, without polling: the new code in the form shows that the change has already
  // arrived.
  expect(await main.getByLabel('工作地点').inputValue()).toBe('三楼')
  await main.getByRole('button', { name: '确定', exact: true }).click()
  await main.getByText('他人已将“工作地点”改为“五楼”').waitFor()
  // Saving after the notice puts 三楼 over the other's 五楼. The record read back must also hold A-8,
  // so saving may not bring back the older code.
  await main.getByRole('button', { name: '保存', exact: true }).click()
  await main.getByText('修改成功').waitFor()
  const saved = await personnel.get<{ info: object }>('desktop/hr.Staff/info', {
    type: 1,
    staff_id: EMPLOYEE,
  })
  expect(saved.info).toMatchObject({ code: 'A-8', work_location: '三楼' })
})

it('follows who is moved while his client is open', async () => {
  const service = await Service.start()
  const client = await service.client()
  const main = await client.signIn(people.employee)
  const own = main.locator('aside nav').getByRole('button', { name: '产品设计部' })
  await main.getByRole('navigation', { name: '主导航' }).getByRole('button', { name: '通讯录' }).click()
  // Opens a department before he is moved, so there is something on screen that the move must
  // leave alone.
  await main.locator('aside nav').getByRole('button', { name: '研发中心' }).click()

  const personnel = await service.phone(people.personnel)
  // A colleague is looked up for the id of her department, which is where he is moved. She is also
  // the one expected there once it is opened.
  const { list } = await personnel.post<{ list: { data: { staff_id: number }[] } }>('desktop/hr.Staff/list', {
    search_value: '高若曦',
  })
  const { info } = await personnel.get<{ info: { depart_id: number } }>('desktop/hr.Staff/info', {
    type: 1,
    staff_id: list.data[0]!.staff_id,
  })
  await personnel.post('desktop/hr.StaffAbnormalRecord/handleAbnormal', {
    ...{ staff_id: EMPLOYEE, abnormal_type: 81, change_department: info.depart_id, date: service.day() },
  })
  await own.waitFor()
  // What he looks at stays, and isn't called his own.
  expect(await own.getAttribute('aria-current')).toBe('false')
  await own.click()
  // Looked for in the `main` element, so a name in the sidebar doesn't count.
  await main.locator('main').getByText('高若曦').waitFor()

  await main.getByRole('button', { name: '更多' }).click()
  await main.getByRole('button', { name: '设置', exact: true }).click()
  await main.getByText('产品设计部 · 系统架构师').waitFor()
})
