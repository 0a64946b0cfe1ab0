/*
 * Plays the work of personnel on transfers, secondments, people made regular and resignations in
 * the desktop windows, while calls through other people's phones prepare data, give approvals and
 * read back what the service holds. `begin` gives each test a service of its own with personnel
 * signed in and the boss on the phone. Dates are written as `day(n)` and the tests move the
 * service's clock through `control/clock`, so steps must stay in the order of their days.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { fillIn, leaveBy, people, Service } from './client.ts'
import { fillDate, pick, pickPeople } from './forms.ts'

/** What happens to people between their first weeks and their last day, and after it. */

const row = (main: Page, name: string) => main.getByRole('row').filter({ hasText: name }).first()

async function open(main: Page, page: string) {
  await main.getByRole('navigation', { name: '主导航' }).getByRole('button', { name: '智能人事' }).click()
  await main.getByRole('button', { name: page, exact: true }).click()
}
/**
 * Closed menus may still be in the page with items of the same name; `visible=true` keeps to the
 * one just opened.
 */
async function more(main: Page, name: string, item: string) {
  await row(main, name).getByRole('button', { name: '更多' }).click()
  await main.getByRole('menuitem', { name: item }).locator('visible=true').click()
}

/** A company whose personnel is at its desk. */
async function begin() {
  const service = await Service.start('--control')
  const client = await service.client()
  const main = await client.signIn(people.personnel)
  const boss = await service.phone(people.boss)
  const { list } = await boss.post<{ list: { data: { staff_id: number; real_name: string }[] } }>(
    'desktop/hr.Staff/list',
    { page_size: 100 },
  )
  // Ids come from the list read once at the start, and a name that isn't on it makes this throw.
  // `fileOf` by contrast asks the service at each call, so it shows the state of that moment.
  const idOf = (name: string) => list.data.find(({ real_name }) => real_name === name)!.staff_id
  const fileOf = async (name: string) =>
    (await boss.get<{ info: object }>('desktop/hr.Staff/info', { type: 1, staff_id: idOf(name) })).info
  return { service, client, main, boss, idOf, fileOf, day: service.day }
}

it('moves somebody once his old and his new head have agreed, and makes two people regular at once', async () => {
  const { service, client, main, boss, fileOf, day } = await begin()
  // The whole file is sent back with the status changed, so the other fields go back as they were
  // read. Both people start from 52; whoever is made regular ends at 53.
  for (const name of ['谢佳琪', '曹雪莹'])
    await boss.post('desktop/hr.Staff/modify', { ...(await fileOf(name)), method: 2, employee_status: 52 })

  // A transfer that others have to agree to.
  await open(main, '异动管理')
  await main.getByRole('button', { name: '办理异动' }).click()
  await pickPeople(client, '韩冬阳')
  const change = await client.window('ManageTransfer')
  const transfer = change.locator('.consent-form')
  await pick(transfer, '异动后部门', '产品设计部')
  // With `day(0)` as the effective date nothing has to wait for the clock: the row can turn to 已生效
  // as soon as both heads have agreed.
  await fillDate(transfer, '生效日期', day(0))
  await transfer.getByRole('switch', { name: '异动审批' }).press('Space')
  await transfer.getByText('高若曦').waitFor()
  await transfer.getByRole('button', { name: '确认发起审批' }).click()
  await row(main, '韩冬阳').getByText('审批中').waitFor()
  const [asked] = (
    await boss.get<{ data: { staffApproval: { staff_approval_id: number } }[] }>(
      'desktop/hr.StaffAbnormalRecord/list',
    )
  ).data
  // Each approval is awaited before the next person's phone is set up, so the two decisions arrive
  // one after the other.
  for (const mobile of ['13800000021', '13800000017']) {
    const head = await service.phone(mobile)
    await head.post('desktop/approval.StaffApproval/approvalAction', { ...asked!.staffApproval, type: 1 })
  }
  await row(main, '韩冬阳').getByText('已生效').waitFor()
  expect(await fileOf('韩冬阳')).toMatchObject({ depart_cn: '产品设计部' })

  // Two at once; one is called off.
  await open(main, '转正管理')
  for (const name of ['谢佳琪', '曹雪莹']) await row(main, name).locator('.el-checkbox').click()
  await main.getByRole('button', { name: '批量办理转正' }).click()
  const batch = await client.window('ManageRegFormList')
  for (const name of ['谢佳琪', '曹雪莹'])
    await fillDate(batch.getByRole('row').filter({ hasText: name }), '实际转正时间', day(2))
  await batch.getByRole('button', { name: '手动确认转正' }).click()
  await batch.getByRole('button', { name: '确定', exact: true }).click()
  // This has to happen before the clock moves, as both are due on `day(2)`.
  await row(main, '曹雪莹').getByRole('button', { name: '取消办理转正' }).click()
  await main.getByRole('button', { name: '确认', exact: true }).click()
  // Without `exact` the name would also match 取消办理转正, the button just clicked, and the wait could
  // end before anything was called off.
  await row(main, '曹雪莹').getByRole('button', { name: '办理转正', exact: true }).waitFor()
  // Three days on, `day(2)` has passed. The one who wasn't called off leaves the list and gets her
  // new status.
  await boss.post('control/clock', { days: 3 })
  await row(main, '谢佳琪').waitFor({ state: 'detached' })
  expect(await fileOf('谢佳琪')).toMatchObject({ employee_status: 53 })
})

it('prolongs a secondment, which ends on its new day', async () => {
  const { client, main, boss, idOf, fileOf, day } = await begin()
  // His own department is read before the secondment is entered, since the file shows where he
  // works at the moment. The last check needs the value from before.
  const { depart_cn: home, depart_id } = (await fileOf('韩冬阳')) as { depart_cn: string; depart_id: number }
  const { depart_id: change_department } = (await fileOf('高若曦')) as { depart_id: number }
  // The first secondment, from `day(1)` to `day(5)`, is entered directly. Only its prolonging goes
  // through the form.
  await boss.post('desktop/hr.StaffAbnormalRecord/handleAbnormal', {
    ...{ staff_id: idOf('韩冬阳'), abnormal_type: 385, change_department, date: day(1), end_date: day(5) },
  })

  await open(main, '异动管理')
  await main.getByRole('button', { name: '办理异动' }).click()
  await pickPeople(client, '韩冬阳')
  const change = await client.window('ManageTransfer')
  const form = change.locator('.consent-form')
  await form.getByText('借调', { exact: true }).click()
  // Where he works depends on the day, and what nobody has chosen goes with it.
  const was = form.locator('.el-form-item').filter({ hasText: '原部门' })
  const becomes = form.locator('.el-form-item').filter({ hasText: '异动后部门' })
  await was.getByText(home).waitFor()
  // `day(3)` lies within the first secondment, so on that date he already works at 产品设计部. 原部门 has
  // to change from his home to it, and the untouched target follows.
  await fillDate(form, '生效日期', day(3))
  await was.getByText('产品设计部').waitFor()
  await becomes.getByText('产品设计部').waitFor()
  await fillDate(form, '借调结束日期', day(10))
  await client.screenshot(change, 'prolonged')
  await form.getByRole('button', { name: '确定', exact: true }).click()
  await row(main, '韩冬阳').getByText(day(10)).waitFor()

  // The days rise because the clock is set to each in turn. Day 5 was the old end, day 6 shows
  // that it no longer counts, day 10 is the last day away, and on day 11 he is back home.
  for (const [days, there] of [
    [5, change_department],
    [6, change_department],
    [10, change_department],
    [11, depart_id],
  ] as const) {
    await boss.post('control/clock', { to: `${day(days)} 09:00` })
    expect(await fileOf('韩冬阳'), day(days)).toMatchObject({ depart_id: there })
  }
})

it('hands on what somebody held who leaves, and hires him again', async () => {
  const { service, client, main, boss, idOf, fileOf, day } = await begin()

  // Somebody resigns who has something to decide on and leads a department.
  const colleague = await service.phone('13800000026')
  // This request is what the leaver has to decide on. `out` is kept because his successor approves
  // it after he has gone.
  const trip = { start_time: `${day(9)} 09:00`, end_time: `${day(9)} 18:00`, remarks: '巡检' }
  const out = await colleague.post<object>('desktop/approval.StaffApproval/sendOutApproval', trip)
  await open(main, '离职管理')
  await main.getByRole('button', { name: '办理离职' }).click()
  await pickPeople(client, '冯建国')
  const resignation = (await client.window('Fordeoarture')).locator('.consent-form')
  await fillDate(resignation, '计划离职日期', day(5))
  await fillDate(resignation, '薪资结算日期', day(5))
  await pick(resignation, '离职原因', '个人发展')
  await resignation.getByRole('button', { name: '确定', exact: true }).click()
  // A function, because the check is opened three times: to turn back, to go through it, and again
  // after the reload.
  const settle = () => row(main, '冯建国').getByRole('button', { name: '确认离职' }).click()
  // Who turns back has confirmed nothing.
  await settle()
  const looked = await client.window('DepartureSafetyCheck')
  await leaveBy(looked.getByRole('button', { name: '返回' }).click())
  // The next check opens under the same name, so the first window has to be gone before
  // `client.window` asks for it again.
  await client.gone('DepartureSafetyCheck')
  await settle()
  const check = await client.window('DepartureSafetyCheck')
  await check.getByText('检测完成，有2项待处理').waitFor()
  // No successor is named yet, so this attempt must end at the dialog that says which one is
  // missing.
  await check.getByRole('button', { name: '确认并下一步' }).click()
  const missing = check.getByRole('dialog', { name: '请设置【审批交接人】' })
  await missing.getByText('该员工尚有1个待处理的审批单').waitFor()
  await missing.getByRole('button', { name: '我知道了' }).click()
  await check.getByPlaceholder('设置交接人').first().click()
  await pickPeople(client, '萧逸辰')
  await check.getByRole('button', { name: '快捷设置交接人' }).click()
  await check.getByRole('menuitem', { name: '部门主管 周明远' }).click()
  await check.getByRole('button', { name: '确认并下一步' }).click()
  // The last step is a dialog in the main window, no longer in the window of the check.
  const last = main.getByRole('dialog', { name: '确认离职' })
  await fillDate(last, '实际离职日期', day(3))
  // His window loads anew, and he goes on where he was.
  await main.reload()
  await open(main, '离职管理')
  await settle()
  const anew = await client.window('DepartureSafetyCheck')
  // This time the check is confirmed without naming anybody, so the successors have outlived the
  // reload as well as the date has.
  await anew.getByRole('button', { name: '确认并下一步' }).click()
  expect(await last.getByLabel('实际离职日期').inputValue()).toBe(day(3))
  // Contracts go with him also after the field was empty.
  await fillDate(last, '实际离职日期', '')
  await fillDate(last, '实际离职日期', day(4))
  // The end of the contract follows the day of leaving. The service is asked for the same date
  // further down, as `contract_dimission_date`.
  expect(await last.getByLabel('解除合同日期').inputValue()).toBe(day(4))
  await last.getByRole('button', { name: '确定', exact: true }).click()
  await row(main, '冯建国').getByText(day(4)).waitFor()

  // The days pass.
  await boss.post('control/clock', { to: `${day(4)} 09:00` })
  // The planned date was `day(5)`, but the actual one, `day(4)`, decides when he moves to the tab
  // 已离职.
  await row(main, '冯建国').waitFor({ state: 'detached' })
  await main.getByRole('tab', { name: '已离职' }).click()
  await row(main, '冯建国').waitFor()
  const heir = await service.phone('13800000027')
  // The trip is decided by the successor, on a day when the person it first went to has already
  // left.
  await heir.post('desktop/approval.StaffApproval/approvalAction', { ...out, type: 1 })
  // `type` chooses the part of the file: 1 gives `info` in `fileOf`, 5 gives a `list` with the
  // dates of contracts.
  const file = await boss.get<{ list: { contract_dimission_date: string }[] }>('desktop/hr.Staff/info', {
    type: 5,
    staff_id: idOf('冯建国'),
  })
  expect(file.list[0]).toMatchObject({ contract_dimission_date: day(4) })
  // The leaver signs in at a client of his own and comes to the window `Join`, not to the
  // company's main window.
  const other = await service.client()
  const login = await other.window('login')
  await fillIn(login, '13800000025')
  await login.getByRole('button', { name: '登录', exact: true }).click()
  await (await other.window('Join')).getByText('远帆物流有限公司').waitFor()

  // He comes back, and is who he was.
  await row(main, '冯建国').getByRole('button', { name: '重新入职' }).click()
  const again = main.getByRole('dialog', { name: '重新入职' })
  await fillDate(again, '入职日期', day(4))
  await again.getByRole('button', { name: '保存' }).click()
  await row(main, '冯建国').waitFor({ state: 'detached' })
  // `fileOf` still uses the id from the start of the test, so finding him under it shows that he
  // came back with the same id.
  expect(await fileOf('冯建国')).toMatchObject({ employee_status: 52, entry_time: day(4), code: 'ST0008' })

  // Another resignation is given up.
  const before = await fileOf('程丽华')
  await boss.post('desktop/hr.StaffDimission/handleDimission', {
    ...{ staff_id: idOf('程丽华'), expect_dimission_date: day(6), apply_date: day(4) },
    ...{ salary_settlement_date: day(6), dimission_reason: 241 },
  })
  await main.getByRole('tab', { name: '待离职' }).click()
  await more(main, '程丽华', '放弃离职')
  const staying = main.getByRole('dialog', { name: '放弃离职' })
  // Confirming without a status must be refused, and the dialog stays open for the second attempt.
  await staying.getByRole('button', { name: '确定' }).click()
  await staying.getByText('请先选择放弃离职状态').waitFor()
  await pick(staying, '员工状态', '正式')
  await staying.getByRole('button', { name: '确定' }).click()
  await row(main, '程丽华').waitFor({ state: 'detached' })
  // The clock goes from `day(4)` to `day(9)`, past the planned `day(6)`. A resignation still in
  // force would have taken effect by then.
  await boss.post('control/clock', { days: 5 })
  // Only time has passed.
  const passes = { update_time: expect.anything(), si_ling: expect.anything() }
  // The old file is compared with the new one as the pattern, so each field it holds now must have
  // been there before with an equal value. The two in `passes` may differ but can't have been null
  // or missing.
  expect(before).toMatchObject({ ...(await fileOf('程丽华')), ...passes })
})
