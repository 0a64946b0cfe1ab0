/*
 * Follows newcomers through the personnel pages: taken on with approval, given up and brought
 * back, or let in after applying. Several clients run against one service, and lists already open
 * in one must follow what is done in another without a reload. `row` and `state` find a person by
 * name in a table, and waiting on them is how a test notices such a change. Where somebody is let
 * in, the test ends with that person signing in on a client of her own.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { fillIn, people, Service } from './client.ts'
import { fillDate, pick } from './forms.ts'

/** From the first line about somebody to his own client. */

const DEPARTMENT_HEAD = '13800000025'
/**
 * Finds the row by any text in it and takes the first match. It is looked up anew at each use, so
 * it stays valid when the table is redrawn.
 */
const row = (main: Page, name: string) => main.getByRole('row').filter({ hasText: name }).first()
const state = (main: Page, name: string, text: string) => row(main, name).getByText(text).waitFor()

async function openEntry(main: Page) {
  await main.getByRole('navigation', { name: '主导航' }).getByRole('button', { name: '智能人事' }).click()
  await main.getByRole('button', { name: '入职管理' }).click()
}
/**
 * Menus of other rows can be in the page while hidden, so the item is narrowed down to the visible
 * one.
 */
async function more(main: Page, name: string, item: string) {
  await row(main, name).getByRole('button', { name: '更多' }).click()
  await main.getByRole('menuitem', { name: item }).locator('visible=true').click()
}
const agree = (main: Page, title: string) =>
  main.getByRole('dialog', { name: title }).getByRole('button', { name: '确认' }).click()

it('takes somebody on once those have agreed who must, and lets her in', async () => {
  const service = await Service.start()
  const client = await service.client()
  const main = await client.signIn(people.personnel)
  const other = await service.client()
  const boss = await other.signIn(people.boss)
  await openEntry(main)
  await openEntry(boss)
  // The boss's list is loaded before anybody is added, so the new row further down has to arrive
  // in an open list.
  await row(boss, '沈若溪').waitFor()

  await main.getByRole('button', { name: '添加待入职' }).click()
  const dialog = main.getByRole('dialog', { name: '添加待入职' })
  await dialog.getByLabel('员工姓名').fill('江晚晴')
  await dialog.getByLabel('手机号码').fill('13911112222')
  await fillDate(dialog, '预计入职日期', service.day())
  await dialog.getByRole('button', { name: '添加合同公司' }).click()
  const company = main.getByRole('dialog', { name: '添加合同公司' })
  await company.getByLabel('合同公司').fill('松涛云服务有限公司')
  await company.getByRole('button', { name: '确定' }).click()
  // The small dialog hands the new company back to the larger one, where it must be listed before
  // the rest is filled in.
  await dialog.getByText('松涛云服务有限公司').waitFor()
  await pick(dialog, '计薪方式', '月薪')
  await dialog.getByRole('button', { name: '保存', exact: true }).click()
  await row(boss, '江晚晴').waitFor()

  // The button has another name after a refusal, hence the parameter; either way the same kind of
  // window opens.
  const begin = async (name = '办理入职') => {
    await row(main, '江晚晴').getByRole('button', { name }).click()
    return client.window('EntryForm')
  }
  let window = await begin()
  let form = window.locator('.consent-form')
  const consent = form.getByRole('switch', { name: '入职审批' })
  // Nobody knows yet who would have to agree.
  await consent.press('Space')
  // Without a department there is no approver to be found, so the switch must give a hint and then
  // fall back to off.
  await window.getByText('请先选择入职部门').waitFor()
  await expect.poll(() => consent.isChecked()).toBe(false)
  await fillDate(form, '实际入职日期', service.day())
  await pick(form, '入职部门', '客户服务部')
  await pick(form, '入职岗位', '客服专员')
  await form.getByLabel('预计转正薪酬').fill('9000')
  // The department is chosen by now, so the same switch stays on and names the person who has to
  // agree.
  await consent.press('Space')
  await form.getByText('冯建国').waitFor()
  await form.getByRole('button', { name: '确认发起审批' }).click()
  await client.gone('EntryForm')

  await state(boss, '江晚晴', '审批中')
  // While the approval is under way, nobody else may start a second one for her.
  expect(await row(boss, '江晚晴').getByRole('button', { name: '办理入职' }).isDisabled()).toBe(true)
  await row(main, '江晚晴').getByRole('button', { name: '查看' }).click()
  const approval = main.getByRole('dialog', { name: '查看审批详情' })
  await approval.getByText('江晚晴的入职申请').waitFor()

  const head = await service.phone(DEPARTMENT_HEAD)
  // Here 1 agrees and 2 refuses; the `type: 1` in the query below is a separate filter. The first
  // entry of the list is decided, so her application has to be the one on top.
  const decide = async (type: 1 | 2) => {
    const waiting = await head.get<{ data: { staff_approval_id: number }[] }>(
      'desktop/approval.StaffApproval/myApproval',
      { type: 1, page: 1, page_size: 1 },
    )
    const { staff_approval_id } = waiting.data[0]!
    await head.post('desktop/approval.StaffApproval/approvalAction', { staff_approval_id, type })
  }
  // The details are still open in the main window, and the refusal has to appear there by itself.
  await decide(2)
  await approval.getByText('已拒绝').waitFor()
  await approval.getByRole('button', { name: '关闭此对话框' }).click()
  await state(main, '江晚晴', '审批拒绝')

  // What was settled is there for the second try.
  window = await begin('重新发起')
  // The first window is closed, so the locator has to be made again for the new one.
  form = window.locator('.consent-form')
  await form.getByText('冯建国').waitFor()
  // The salary typed at the first try must be back, though the new window was opened empty-handed.
  // Polled, as it may be filled in after the form is drawn.
  await expect.poll(() => form.getByLabel('预计转正薪酬').inputValue()).toBe('9000')
  await form.getByRole('button', { name: '确认发起审批' }).click()
  await client.gone('EntryForm')
  await state(boss, '江晚晴', '审批中')
  await decide(1)
  // Once agreed, she no longer belongs to those waiting, and the boss's list drops her too.
  await row(boss, '江晚晴').waitFor({ state: 'detached' })

  await main.getByRole('tab', { name: '近期入职' }).click()
  await row(main, '江晚晴').getByRole('button', { name: '入职事项' }).click()
  await main.getByText('未开通').waitFor()
  await client.screenshot(main, 'entry-matters')
  // The exact name keeps other buttons whose names merely contain these characters out of the
  // match.
  await main.getByRole('button', { name: '开通', exact: true }).click()
  await main.getByText('已开通').waitFor()

  await other.quit()
  const own = await service.client()
  const login = await own.window('login')
  await login.getByRole('tab', { name: '验证码' }).click()
  await login.locator('input[name=mobile]').fill('13911112222')
  await login.getByRole('button', { name: '获取验证码' }).click()
  await login.locator('input[name=captcha]').fill('888888')
  await login.getByRole('checkbox').check()
  await login.getByRole('button', { name: '登录', exact: true }).click()
  // Reaching the main window shows that the account just opened really lets her in.
  await own.window('main')
})

it('gives somebody up and brings her back, and invites several to register', async () => {
  const service = await Service.start()
  const client = await service.client()
  const main = await client.signIn(people.personnel)
  await openEntry(main)

  // The tabs may each have such a field; the visible one belongs to the tab in front.
  const search = main.getByPlaceholder('姓名/手机号码', { exact: true }).locator('visible=true')
  await search.fill('沈若溪')
  await search.press('Enter')
  await more(main, '沈若溪', '放弃入职')
  const dialog = main.getByRole('dialog', { name: '放弃入职' })
  // Confirmed once without a reason on purpose: the dialog must object and stay open, so that it
  // can be completed below.
  await dialog.getByRole('button', { name: '确定' }).click()
  await dialog.getByRole('alert').getByText('请选择放弃入职原因').waitFor()
  await pick(dialog, '放弃入职原因', '个人原因')
  await dialog.getByLabel('备注').fill('家中有事')
  await dialog.getByRole('button', { name: '确定' }).click()
  await row(main, '沈若溪').waitFor({ state: 'detached' })

  await main.getByRole('tab', { name: '放弃入职' }).click()
  await state(main, '沈若溪', '家中有事')
  await row(main, '沈若溪').getByRole('button', { name: '移到待入职' }).click()
  await agree(main, '温馨提示')
  // She must leave this list, while her return to the other is seen when she is picked below.
  await row(main, '沈若溪').waitFor({ state: 'detached' })

  // The card shows those whom it counts, however the lists were left.
  await main.getByRole('button', { name: '花名册', exact: true }).click()
  await main.getByText('待入职', { exact: true }).click()
  // The search for 沈若溪 was never cleared. Were it still in force here, 叶知秋 wouldn't be found.
  for (const name of ['沈若溪', '叶知秋']) await row(main, name).locator('.el-checkbox').click()
  await main.getByRole('button', { name: '更多功能' }).click()
  await main.getByRole('menuitem', { name: '发送入职登记' }).click()
  await main.getByText('邀请名单（2人）').waitFor()
  await client.screenshot(main, 'entry-invitations')
  await main.getByRole('button', { name: '发送邀请' }).click()
  await state(main, '沈若溪', '已发送')
  await state(main, '叶知秋', '已发送')
})

it('lets an applicant in', async () => {
  const service = await Service.start()
  const client = await service.client()
  const main = await client.signIn(people.personnel)
  // Opens the list by its address, already filtered. It is empty at first, so the applicant who
  // turns up later must have arrived while it stood open.
  await main.evaluate(() => (location.hash = '#/home/Hr/applicantsList?apply_status=1'))
  await main.getByText('没有符合条件的数据').waitFor()

  const own = await service.client()
  const login = await own.window('login')
  // Called twice on the same login window: before he belongs to a company, and again after he has
  // been accepted.
  async function signIn() {
    await fillIn(login, '13800000007')
    await login.getByRole('button', { name: '登录', exact: true }).click()
  }
  await signIn()
  // Without a company, signing in leads to this window instead of the main one.
  const companies = await own.window('Join')
  await companies.getByRole('button', { name: '加入其他企业' }).click()
  await companies.getByPlaceholder('请输入识别码').fill('ST2016')
  await companies.getByRole('button', { name: '确认', exact: true }).click()
  await companies.getByLabel('申请理由').fill('应聘设计师')
  await companies.getByRole('button', { name: '提交申请' }).click()
  // His application reaches the list that personnel has had open since the beginning.
  await row(main, '顾南星').waitFor()
  await client.screenshot(main, 'applicants')
  await row(main, '顾南星').getByRole('button', { name: '审核', exact: true }).last().click()
  await main.getByRole('dialog', { name: '审核' }).getByRole('button', { name: '确定' }).click()
  await main.getByText('审批成功').waitFor()
  await row(main, '顾南星').waitFor({ state: 'detached' })

  // Being accepted closes the window for joining, and he signs in once more; this time he gets the
  // main window.
  await own.gone('Join')
  await signIn()
  const theirs = await own.window('main')
  await theirs.getByText('松涛智能科技有限公司').first().waitFor()
})
