/*
 * Takes one request form of a company from the first entry to the approver's list, through a
 * draft, a reload and a refused attempt to send. Along the way it checks what the form works out
 * by itself: the length of a stretch, an amount per person, the sum of each row and who has to
 * approve. The draft is saved with an amount just below the limit and raised afterwards, so both
 * sides of the limit are seen in one request.
 */
import { expect, it } from 'vitest'
import { atWork, people, until } from './client.ts'
import { approvers, choose, openRequest, pick, send } from './requests.ts'

it('fills in a form of the company with sums and rows, goes on with the draft, and reaches the director above a limit', async () => {
  const { service, client, main } = await atWork(people.employee)
  await openRequest(main, '活动经费')
  await main.getByLabel('活动名称').fill('秋季团建')
  await pick(main, main.getByLabel('活动类型'), '团建')
  const ends = main.locator('.stretch input')
  await choose(ends.first(), '2027-05-01 08:00')
  await choose(ends.last(), '2027-05-02 09:30')
  // From 08:00 on one day to 09:30 on the next are 25.5 hours: one day, one hour and 30 minutes.
  await main.getByText('1天1小时30分钟').waitFor()

  await main.getByPlaceholder('请选择联系人').click()
  const colleagues = await client.window('Organization')
  await colleagues.getByPlaceholder('搜索').fill('王子轩')
  await colleagues.getByRole('radio').first().check()
  await colleagues.getByRole('button', { name: '确认' }).click()
  await until(
    'the contact',
    async () => (await main.getByPlaceholder('请选择联系人').inputValue()) === '王子轩',
  )

  await main.getByLabel('申请金额').fill('4999')
  await main.getByLabel('参加人数').fill('10')
  const rows = main.locator('.item-rows section')
  for (const [index, [what, count, price]] of [
    ['大巴', '2', '1200.5'],
    ['午餐', '10', '45.1'],
  ].entries()) {
    // The form starts with one row, so only the second needs the button.
    if (index) await main.getByRole('button', { name: '添加分栏' }).click()
    const row = rows.nth(index)
    await row.getByLabel('项目').fill(what!)
    await row.getByLabel('数量').fill(count!)
    await row.getByLabel('单价').fill(price!)
  }
  await main.getByLabel('活动安排').fill('两天一夜')
  // 4999 / 10 = 499.9 for each person; the rows give 2 × 1200.5 = 2401 and 10 × 45.1 = 451. The
  // exact match keeps a longer number from passing for one of these.
  await main.getByText('499.9', { exact: true }).waitFor()
  await rows.first().getByText('2401', { exact: true }).waitFor()
  await rows.last().getByText('451', { exact: true }).waitFor()
  await approvers(main).getByText('林晓峰').waitFor()
  expect(await approvers(main).getByText('周明远').count()).toBe(0)

  await main.getByRole('button', { name: '存草稿' }).click()
  await main.getByText('保存成功').waitFor()
  await main.reload()
  await openRequest(main, '活动经费')
  await rows.last().getByText('451', { exact: true }).waitFor()
  // One more than in the draft, and 周明远 is added: the limit itself already counts as reached.
  await main.getByLabel('申请金额').fill('5000')
  await main.getByLabel('申请金额').blur()
  await approvers(main).getByText('周明远').waitFor()
  await main.getByRole('button', { name: '发起审批' }).click()
  // The first attempt to send is held back, because the approver whom the sender picks himself is
  // still open.
  await main.getByText('请选择自选审批人').waitFor()
  await main.getByRole('button', { name: '发起人自选' }).click()
  const overseers = await client.window('Organization')
  await overseers.getByPlaceholder('搜索').fill('刘浩然')
  await overseers.getByRole('radio').first().check()
  await overseers.getByRole('button', { name: '确认' }).click()
  await approvers(main).getByText('刘浩然').waitFor()
  await send(main)

  await main.getByRole('row').nth(1).getByText('审批中').waitFor()
  await main.getByRole('row').nth(1).getByRole('button').first().click()
  const record = main.locator('.approval-panel')
  await record.getByText('费用明细2').waitFor()
  await record.getByText('周明远').waitFor()
  const head = await service.phone(people.head)
  const { total } = await head.get<{ total: number }>('desktop/approval.StaffApproval/myApproval', {
    type: 1,
    search_value: '活动经费',
  })
  // Neither the draft nor the attempt that was held back may have left a second request with the
  // head.
  expect(total).toBe(1)
})
