/*
 * Follows pay from both sides, in two journeys that each start their own service and client. In
 * the first an employee unlocks a pay slip, asks about it and signs it, also across a failed
 * connection and a restart, and then reads a slip that is shown for a few seconds. In the second,
 * personnel sets a new colleague's salary by a template, two people approve it through their
 * phones, and a later change takes effect without them. Sums on the screen serve as evidence
 * throughout.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { session } from './chat.ts'
import { leaveBy, people, Service } from './client.ts'
import { pick, sign } from './forms.ts'

/** What people earn: how it is set, and what they are told of it. */

const panel = (main: Page) =>
  main.locator('section', { has: main.getByRole('heading', { name: '工资条提醒' }) }).last()

/**
 * Entered anew each time a slip is opened. The label is matched exactly because 新的查询密码 and
 * 再次输入查询密码 contain it too.
 */
async function unlock(main: Page, password: string) {
  await panel(main).getByLabel('查询密码', { exact: true }).fill(password)
  await panel(main).getByRole('button', { name: '立即查看' }).click()
}

it('shows a pay slip to who knows its password, and keeps his signature', async () => {
  const service = await Service.start('--control')
  const client = await service.client()
  // Not a constant, since the restart below puts another page in its place.
  let main = await client.signIn(people.employee)
  // A function and not a locator, as is the card below: a locator made now would stay bound to the
  // page from before the restart.
  const receipt = () => main.getByRole('dialog', { name: '工资条签收' })
  const card = () => main.getByRole('article').filter({ hasText: '计薪月份' }).first()
  await session(main, '工资条').click()
  await card().getByRole('button', { name: '签收' }).click()
  await panel(main).getByText('Hi,陈思雨').waitFor()
  // A wrong password comes first, and must be answered with a message and not with the slip.
  await unlock(main, '000004')
  await main.getByText('查询密码错误').waitFor()

  await panel(main).getByRole('button', { name: '忘记/设置密码?' }).click()
  const reset = main.getByRole('dialog', { name: '重置密码' })
  await reset.getByRole('button', { name: '获取验证码' }).click()
  await reset.getByText('秒后重新获取').waitFor()
  await reset.getByLabel('验证码').fill('888888')
  await reset.getByLabel('新的查询密码').fill('mine alone')
  await reset.getByLabel('再次输入查询密码').fill('mine alone')
  await reset.getByRole('button', { name: '重置密码' }).click()
  // The reset dialog has to be gone before the new password is tried in the panel behind it.
  await reset.waitFor({ state: 'detached' })
  await unlock(main, 'mine alone')
  await panel(main).getByText('基本工资').waitFor()
  await client.screenshot(main, 'pay-slip')

  // What somebody asks about one month waits there, and doesn't stand below another.
  const question = main.getByRole('dialog', { name: '员工反馈' })
  // Opens the question for the month in view and reads what its field holds at that moment, before
  // anything is written. The field comes back as well, so a caller can fill it.
  async function asked() {
    await panel(main).getByRole('button', { name: '问题反馈' }).click()
    const written = question.getByLabel('反馈内容')
    return { written, text: await written.inputValue() }
  }
  // Closes the question, opens the list of months and takes the one at this index. It returns once
  // the panel names that month and the list is gone, so the next step can't meet the old month.
  async function turnTo(at: number) {
    await question.getByRole('button', { name: '取消' }).click()
    await panel(main).locator('.head button').click()
    const month = main.locator('.month').nth(at)
    // Read before the click, because choosing a month takes the list away.
    const name = (await month.innerText()).trim()
    await month.click()
    await panel(main).getByText(name).first().waitFor()
    await month.waitFor({ state: 'detached' })
  }
  await (await asked()).written.fill('绩效工资怎么少了？')
  await turnTo(1)
  // Month 1 must start empty although month 0 has an unsent text, and turning back to 0 must bring
  // that text up again.
  expect((await asked()).text).toBe('')
  await turnTo(0)
  expect((await asked()).text).toBe('绩效工资怎么少了？')
  await question.getByRole('button', { name: '取消' }).click()

  await panel(main).getByRole('button', { name: '签收' }).click()
  await sign(main)
  // What can't be sent stays as it is.
  await main.context().setOffline(true)
  await receipt().getByRole('button', { name: '签收确认' }).click()
  await main.getByText('网络连接失败').first().waitFor()
  // The signature survives the failed sending, so the second click confirms without signing anew.
  await receipt().getByRole('img', { name: '手写签名' }).waitFor()
  await main.context().setOffline(false)
  await receipt().getByRole('button', { name: '签收确认' }).click()
  await card().getByText('已查收').waitFor()
  // Drops the errors collected so far, among them any from the stretch offline, before the client
  // is restarted.
  client.errors.splice(0)

  await client.restart()
  main = await client.signInAgain()
  await session(main, '工资条').click()
  await card().getByText('已查收').waitFor()
  await card().getByRole('button', { name: '查看详情' }).click()
  // That the slip is signed outlasts the restart, but to see it the password has to be given
  // again.
  await unlock(main, 'mine alone')
  await panel(main).getByRole('button', { name: '已签收' }).waitFor()
  // Kept as text, to tell later whether a slip shows its sums or hides them.
  const earned = (await panel(main).locator('.amounts dd').first().textContent())!

  // Of the next one nobody reads anything before he has signed it, nor later than his time allows.
  const personnel = await service.phone(people.personnel)
  // Makes a second slip that must be signed before it can be read, and that may be viewed for 6
  // seconds.
  await personnel.post('control/pay-slips', { month: '2020-02', is_sign_to_see: 1, view_seconds: 6 })
  await main
    .getByRole('article')
    .filter({ hasText: '2020年2月' })
    .getByRole('button', { name: '签收' })
    .click()
  await unlock(main, 'mine alone')
  await panel(main).getByText('签收后可查看工资明细').waitFor()
  // This proves something because the same sum does appear after signing: the slip has it, and
  // holds it back until then.
  expect(await panel(main).textContent()).not.toContain(earned)
  await panel(main).getByRole('button', { name: '签收' }).click()
  // Nothing is drawn this time; the confirmation goes through without a call to sign.
  await receipt().getByRole('button', { name: '签收确认' }).click()
  await panel(main).getByText(earned).first().waitFor()
  await panel(main).getByText('查看时间已结束').waitFor()
  // Once the time is over, the sum must have left the document and not merely be covered.
  expect(await panel(main).textContent()).not.toContain(earned)
})

it('sets a salary by a template once those have agreed who must, and changes it at once', async () => {
  const service = await Service.start()
  const client = await service.client()
  const personnel = await service.phone(people.personnel)
  // The new colleague is entered with the id of a department, which is looked up by name in this
  // answer.
  const { depart_list } = await personnel.get<{
    depart_list: { depart_id: number; depart_name: string }[]
  }>('desktop/hr.Staff/add')
  await personnel.post('desktop/hr.Staff/add', {
    real_name: '江晚晴',
    mobile: '13911112222',
    id_card: '320599200001010025',
    depart_id: depart_list.find(({ depart_name }) => depart_name === '研发中心')!.depart_id,
    entry_time: service.day(),
  })

  const main = await client.signIn(people.personnel)
  await main.getByRole('navigation', { name: '主导航' }).getByRole('button', { name: '智能人事' }).click()
  await main.getByRole('button', { name: '入职管理' }).click()
  await main.getByRole('tab', { name: '近期入职' }).click()
  await main
    .getByRole('row')
    .filter({ hasText: '江晚晴' })
    .first()
    .getByRole('button', { name: '入职事项' })
    .click()
  await main.getByRole('button', { name: '定薪金' }).click()
  const window = await client.window('FixedSalary')
  const form = window.locator('.consent-form')
  await pick(form, '薪级', 'P2')
  // Half a yuan, to see that sums keep two decimals: the total below has to read 12600.50.
  await form.getByLabel('餐补', { exact: true }).fill('600.5')

  // What was written stays while another template is made and chosen.
  await form.getByRole('button', { name: '设置定薪模板' }).click()
  // Templates are made in a window of their own, while the half-written form stays open behind it.
  const templates = await client.window('SetSalaryTemplate')
  await templates.getByRole('button', { name: '添加定薪模板' }).click()
  const template = templates.getByRole('dialog', { name: '添加定薪模板' })
  await template.getByLabel('模板名称').fill('实习薪资')
  await template.getByText('基本工资').click()
  await template.getByText('餐补').click()
  await template.getByRole('button', { name: '确定' }).click()
  await templates
    .getByRole('article')
    .filter({ hasText: '实习薪资' })
    .getByRole('button', { name: '使用模板' })
    .click()
  await templates.getByText('使用成功').waitFor()
  await client.screenshot(templates, 'pay-templates')
  await leaveBy(templates.getByRole('button', { name: '关闭', exact: true }).click())
  await client.gone('SetSalaryTemplate')
  // Waits for attached and not for visible, since a styled radio button may hide its real input.
  // The new template must already be chosen in the form.
  await form.getByRole('radio', { name: '实习薪资', checked: true }).waitFor({ state: 'attached' })
  // 600.50 for meals leaves 12000 for the rest, so neither the level nor the meals were lost when
  // the template changed.
  await form.getByText('12600.50').waitFor()

  await form.getByRole('switch', { name: '入职定薪审批' }).press('Space')
  // Stands there as soon as the switch is on, before anybody is added by hand.
  await form.getByText('林晓峰').waitFor()
  await form.getByRole('button', { name: '添加审批人' }).click()
  const picker = await client.window('Organization')
  await picker.getByPlaceholder('搜索').fill('周明远')
  await picker.getByRole('radio', { name: '周明远' }).check()
  await leaveBy(picker.getByRole('button', { name: '确认' }).click())
  await client.gone('Organization')
  await client.screenshot(window, 'pay-consent')
  await form.getByRole('button', { name: '确认发起审批' }).click()
  await client.gone('FixedSalary')

  await main.getByRole('button', { name: '进入员工详情' }).click()
  await main.getByRole('tab', { name: '工资社保' }).click()
  await main.getByRole('button', { name: '工资信息' }).click()
  const wages = main.locator('.fold', { has: main.getByRole('button', { name: '工资信息' }) })
  // Two sums are still open, because the salary doesn't count before it is approved.
  await expect.poll(() => wages.getByText('--').count()).toBe(2)
  // One after the other, not at the same time: the head decides first, then the boss.
  for (const who of [people.head, people.boss]) {
    const decider = await service.phone(who)
    // Asks for one entry and takes the first, which relies on the new request standing at the top
    // of each one's list.
    const { data } = await decider.get<{ data: { staff_approval_id: number }[] }>(
      'desktop/approval.StaffApproval/myApproval',
      { type: 1, page: 1, page_size: 1 },
    )
    const { staff_approval_id } = data[0]!
    await decider.post('desktop/approval.StaffApproval/approvalAction', { staff_approval_id, type: 1 })
  }
  // What she gets for her meals goes on after her probation, for which only the level was agreed on.
  await expect.poll(() => wages.getByText('12600.50').count()).toBe(2)
  await client.screenshot(main, 'pay-wages')
  await main.getByRole('button', { name: '关闭此对话框' }).click()

  await main.getByRole('button', { name: '去调薪' }).click()
  // Somebody already employed gets the change at once: no approval lies between saving here and
  // the new sum in the file.
  const change = (await client.window('SalaryFixing')).locator('.consent-form')
  await change.getByLabel('基本工资', { exact: true }).fill('13000.25')
  // 13000.25 and the 600.50 for meals from before make 13600.75.
  await change.getByText('13600.75').waitFor()
  await change.getByRole('button', { name: '保存' }).click()
  await client.gone('SalaryFixing')
  await main.getByRole('button', { name: '进入员工详情' }).click()
  await main.getByRole('tab', { name: '工资社保' }).click()
  await main.getByRole('button', { name: '工资信息' }).click()
  // The locator was made for the dialog closed above, but is looked up again and so finds the fold
  // in the one opened since.
  await wages.getByText('13600.75').waitFor()
})
