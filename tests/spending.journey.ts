/*
 * Drives the desktop client through an expense claim and a request for a raise, each refused once
 * by the head of the department and then sent again. The hook fills the service, the client and
 * the main window, and both tests share them. What the person does goes through the window, while
 * the refusal is posted straight to the service. The order matters: a request has to be sent
 * before refuse can find it by its title, and refused before again can take it up.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { atWork, type Client, people, type Service, until } from './client.ts'
import { approvers, choose, loaded, openRequest, pick, send } from './requests.ts'
import { beforeJourneys } from './shared.ts'

/** Requests with rows of amounts: what was bought, and what somebody earns. */

let service: Service
let client: Client
let main: Page
beforeJourneys(async () => {
  ;({ service, client, main } = await atWork(people.employee))
})

const call = (name: string) => `desktop/approval.StaffApproval/${name}`
/** The head of the department refuses what waits for him longest under this title. */
async function refuse(title: string) {
  // Takes the first entry found, so a request under this title must already be waiting; on an
  // empty list data[0] is undefined and this throws.
  const head = await service.phone(people.head)
  type Waiting = { data: { staff_approval_id: number }[] }
  const { data } = await head.get<Waiting>(call('myApproval'), { type: 1, search_value: title })
  await head.post(call('approvalAction'), { type: 2, staff_approval_id: data[0]!.staff_approval_id })
}
/** Takes up again what was refused last. */
async function again() {
  // Counted from 0, this is the second row. Waiting for 审批拒绝 in it keeps the click from coming
  // before the refusal shows.
  const row = main.getByRole('row').nth(1)
  await row.getByText('审批拒绝').waitFor()
  await row.getByRole('button').click()
  await main.getByRole('button', { name: '再次提交' }).click()
  await loaded(main)
}

it('claims expenses to the cent with an approval that belongs to them, from a draft and after a refusal', async () => {
  await openRequest(main, '报销')
  const rows = main.locator('.item-rows section')
  // Fills only the labels it is given, so a later call with the amount alone leaves the other
  // fields of that row as they were.
  const claim = async (index: number, values: Record<string, string>) => {
    for (const [name, value] of Object.entries(values)) await rows.nth(index).getByLabel(name).fill(value)
  }
  const usual = { 报销人: '陈思雨', 报销类别: '交通费', 费用归属部门: '研发中心', 项目编码: 'RD-1' }
  await claim(0, { ...usual, '报销金额(元)': '700.1' })
  await main.getByRole('button', { name: '增加报销明细' }).click()
  await main.getByRole('button', { name: '发起审批' }).click()
  // Only the new, empty row may complain. count() does not wait, so the first row is checked after
  // this message has appeared.
  await rows.last().getByText('请填写报销金额(元)').waitFor()
  expect(await rows.first().getByText('请填写').count()).toBe(0)
  await claim(1, { ...usual, '报销金额(元)': '299.89' })
  await main.getByLabel('备注').fill('客户拜访')
  // 700.1 + 299.89 = 999.99, one cent short of the 1000.00 at which 周明远 joins the approvers
  // further down.
  await main.getByText('999.99').waitFor()
  expect(await approvers(main).getByText('周明远').count()).toBe(0)

  await main.getByRole('button', { name: '点击添加关联审批单' }).click()
  const picker = await client.window('RelationApproval')
  await picker.getByRole('checkbox').first().check()
  await picker.getByRole('button', { name: '确认' }).click()
  // A locator looks the button up anew at each use, so the same one serves after the reload and
  // after the refusal.
  const related = main.getByRole('button', { name: /^移除.*申请$/ })
  await related.waitFor()
  await main.getByRole('button', { name: '存草稿' }).click()
  await main.getByText('保存成功').waitFor()

  await main.reload()
  await openRequest(main, '报销')
  await related.waitFor()
  // 700.1 + 299.9 = 1000.00. The other fields of the row have to come from the draft, as only the
  // amount is typed here.
  await claim(1, { '报销金额(元)': '299.9' })
  await main.getByLabel('备注').click()
  await main.getByText('1000.00').waitFor()
  await approvers(main).getByText('周明远').waitFor()
  await send(main)
  await refuse('报销')

  await again()
  await main.getByText('1000.00').waitFor()
  await related.waitFor()
  await rows.last().getByRole('button', { name: '删除' }).click()
  await main.getByRole('button', { name: '确认删除' }).click()
  await main.getByText('700.10').waitFor()
  await send(main)
  await main.getByRole('row').nth(1).getByText('总报销金额（元）: 700.10').waitFor()
})

it('asks for a raise from what somebody earns, and keeps the amounts for the second try', async () => {
  await openRequest(main, '调薪')
  await main.getByLabel('申请人（员工姓名）').click()
  const picker = await client.window('Organization')
  await picker.getByPlaceholder('搜索').fill('陈思雨')
  await picker.getByRole('radio').first().check()
  await picker.getByRole('button', { name: '确认' }).click()
  const basic = main.getByRole('spinbutton', { name: '基本工资' })
  // An empty field gives Number('') = 0, so this waits until an amount has arrived before it is
  // written over.
  await until('what he earns', async () => Number(await basic.inputValue()) > 0)
  await basic.fill('20000.5')
  await pick(main, main.getByLabel('调整原因'), '年度调薪')
  await choose(main.getByLabel('生效日期'), '2027-02-01')
  await approvers(main).getByText('林晓峰').waitFor()
  await send(main)
  await refuse('调薪')

  await again()
  await until('the amounts', async () => (await basic.inputValue()) === '20000.5')
  await send(main)
  await main.getByRole('row').nth(1).getByRole('button').click()
  await main.locator('.approval-panel').getByText('20000.5').waitFor()
})
