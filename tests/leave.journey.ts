import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { type Client, people, Service, until } from './client.ts'

/** A leave request from the form to the decision, as both sides see it. */

/** A Friday and the Tuesday after it, with no holiday near: three working days, or two and a half. */
const FRIDAY = '2027-03-12'
const TUESDAY = '2027-03-16'
const PICTURE = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkYPhfDwAChwGA60e6kgAAAABJRU5ErkJggg==',
  'base64',
)

async function openLeave(main: Page) {
  await main.getByRole('navigation', { name: '主导航' }).getByRole('button', { name: 'OA审批' }).click()
  await main.getByRole('button', { name: '请假', exact: true }).first().click()
  await loaded(main)
}
/** While a form loads, nothing can be typed into it. */
const loaded = (main: Page) => main.locator('.request-form .scroller:not([inert]) form').waitFor()
const reason = (main: Page) => main.getByLabel('请假事由')
/** Drop-downs of the component kit: the input lies below the words that it shows. */
async function pick(main: Page, select: ReturnType<Page['locator']>, option: RegExp | string) {
  await select.click({ force: true })
  await main.getByRole('option', { name: option }).locator('visible=true').click()
}
async function choose(main: Page, placeholder: string, day: string) {
  const field = main.getByPlaceholder(placeholder)
  await field.fill(day)
  await field.press('Enter')
}
async function askFor(main: Page, { kind = /^年假/, why = '回家探亲' } = {}) {
  await pick(main, main.getByLabel('请假类型'), kind)
  await choose(main, '请选择请假开始时间', FRIDAY)
  await choose(main, '请选择请假结束时间', TUESDAY)
  await reason(main).fill(why)
}
/** Days of annual leave that are left. */
async function balance(main: Page) {
  await main.getByLabel('请假类型').click({ force: true })
  const option = main.getByRole('option', { name: /^年假/ }).locator('visible=true')
  const [, days] = /剩余([\d.]+)天/.exec((await option.textContent()) ?? '') ?? []
  await main.keyboard.press('Escape')
  return Number(days)
}
const untilDay = (main: Page, half: string) =>
  pick(main, main.locator('.el-form-item', { hasText: '结束时间' }).getByRole('combobox').last(), half)
const approvers = (main: Page) => main.getByRole('list', { name: '审批人' })

async function send(main: Page) {
  await main.getByRole('button', { name: '发起审批' }).click()
  await main.getByText('发起成功').waitFor()
  await main.getByRole('button', { name: '确认', exact: true }).click()
}
async function decide(main: Page, verdict: '同意' | '拒绝', opinion: string) {
  await main.getByRole('button', { name: verdict, exact: true }).click()
  await main.getByPlaceholder('请输入审批意见').fill(opinion)
  await main.getByRole('button', { name: `确认${verdict}` }).click()
  await main.getByText('已完成审批操作').waitFor()
}

it('asks for leave with a picture, goes on after a restart, and hears that it was granted', async () => {
  const service = await Service.start()
  const client = await service.client()
  let main = await client.signIn(people.employee)
  await openLeave(main)
  await main.getByRole('button', { name: '发起审批' }).click()
  await main.getByText('请填写请假事由').waitFor()

  const before = await balance(main)
  await askFor(main)
  await main.getByText('2.5', { exact: true }).waitFor()
  await approvers(main).getByText('林晓峰').waitFor()
  expect(await approvers(main).getByText('周明远').count()).toBe(0)
  // From three days on the head of the company decides as well.
  await untilDay(main, '下午')
  await approvers(main).getByText('周明远').waitFor()

  const chooser = main.waitForEvent('filechooser')
  await main.getByRole('button', { name: '+ 图片' }).click()
  await (await chooser).setFiles({ name: '车票.png', mimeType: 'image/png', buffer: PICTURE })
  await main.getByRole('img', { name: '车票.png' }).waitFor()
  await main.getByRole('button', { name: '存草稿' }).click()
  await main.getByRole('button', { name: '草稿箱（1）' }).waitFor()
  await client.screenshot(main, 'leave')

  await client.restart()
  main = await signInAgain(client)
  await openLeave(main)
  await main.getByRole('img', { name: '车票.png' }).waitFor()
  expect(await reason(main).inputValue()).toBe('回家探亲')
  await approvers(main).getByText('周明远').waitFor()
  await send(main)

  const row = main.locator('.el-table__row').first()
  await row.getByText('审批中').waitFor()
  for (const mobile of [people.head, people.boss]) {
    const phone = await service.phone(mobile)
    const { data } = await phone.get<{ data: { staff_approval_id: number }[] }>(
      'desktop/approval.StaffApproval/myApproval',
      { type: 1 },
    )
    const { staff_approval_id } = data[0]!
    const yes = { type: 1, approval_opinion: '注意交接', staff_approval_id }
    await phone.post('desktop/approval.StaffApproval/approvalAction', yes)
  }
  // The list follows by itself.
  await row.getByText('审批通过').waitFor()
  await row.getByRole('button').click()
  await main.getByRole('dialog').getByText('注意交接').first().waitFor()
  await main.keyboard.press('Escape')

  // Neither the draft nor what was sent comes back, and the balance is smaller.
  await main.getByRole('tab', { name: '发起申请' }).click()
  await loaded(main)
  await main.getByRole('button', { name: '草稿箱（0）' }).waitFor()
  expect(await reason(main).inputValue()).toBe('')
  expect(await balance(main)).toBe(before - 3)
})

it('makes a refused request again, and takes it back', async () => {
  const service = await Service.start()
  const [client, office] = await Promise.all([service.client(), service.client()])
  const [main, head] = await Promise.all([client.signIn(people.employee), office.signIn(people.head)])
  const navigation = head.getByRole('button', { name: /OA审批/ })
  const waiting = Number(await navigation.locator('b').textContent())

  await openLeave(main)
  await askFor(main, { kind: /^事假/, why: '搬家' })
  await send(main)

  await navigation.filter({ hasText: String(waiting + 1) }).click()
  await head.getByRole('tab', { name: /审批中心/ }).click()
  await head.locator('.el-table__row').first().getByText('搬家').click()
  await decide(head, '拒绝', '那几天要上线')

  const row = main.locator('.el-table__row').first()
  await row.getByText('审批拒绝').waitFor()
  await row.getByRole('button').click()
  await main.getByText('那几天要上线').first().waitFor()
  await main.getByRole('button', { name: '再次提交' }).click()
  await until('what was asked for', async () => (await reason(main).inputValue()) === '搬家')
  await reason(main).fill('搬家，已和同事说好')
  await send(main)

  await row.getByText('审批中').waitFor()
  await row.getByRole('button').click()
  await main.getByRole('button', { name: '撤销' }).click()
  await main.getByRole('button', { name: '确认', exact: true }).click()
  await row.getByText('审批撤销').waitFor()
  await navigation.filter({ hasText: String(waiting) }).waitFor()
})

async function signInAgain(client: Client) {
  const login = await client.window('login')
  await login.getByRole('button', { name: '直接登录' }).click()
  return client.window('main')
}
