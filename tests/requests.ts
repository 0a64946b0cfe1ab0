import type { Locator, Page } from 'playwright-core'
import { type Service } from './client.ts'

/** Filling in request forms, sending them and deciding on them. */

export async function openRequest(main: Page, kind: string) {
  await main.getByRole('navigation', { name: '主导航' }).getByRole('button', { name: 'OA审批' }).click()
  await main.getByRole('tab', { name: 'OA审批' }).click()
  await main.getByPlaceholder('输入申请名称').fill(kind)
  await main.getByRole('option', { name: kind }).first().click()
  await loaded(main)
}
/** While a form loads, nothing can be typed into it. */
export const loaded = (main: Page) => main.locator('.request-form .scroller:not([inert]) form').waitFor()

/** Drop-downs of the component kit: the input lies below the words that it shows. */
export async function pick(main: Page, select: ReturnType<Page['locator']>, option: RegExp | string) {
  await select.click({ force: true })
  const found = main.getByRole('option', { name: option }).locator('visible=true').first()
  await found.click()
  // While the list closes, it still takes the clicks on what lies below it.
  await found.waitFor({ state: 'hidden' })
}
export async function choose(field: Locator, time: string) {
  await field.fill(time)
  await field.press('Tab')
}
export const approvers = (main: Page) => main.getByRole('list', { name: '审批人' })

export async function send(main: Page) {
  await main.getByRole('button', { name: '发起审批' }).click()
  await main.getByText('发起成功').waitFor()
  await main.getByRole('button', { name: '确认', exact: true }).click()
}
/** In the details of a request; the list beside them may offer the same. */
export async function decide(main: Page, verdict: '同意' | '拒绝', opinion: string) {
  await main.getByRole('button', { name: verdict, exact: true }).last().click()
  await main.getByPlaceholder('请输入审批意见').fill(opinion)
  await main.getByRole('button', { name: `确认${verdict}` }).click()
  await main.getByText('已完成审批操作').waitFor()
}

/** What somebody has to decide on first, decided on his phone: 1 agrees, 2 refuses. */
export async function decideFirst(service: Service, who: string, type: 1 | 2) {
  const phone = await service.phone(who)
  const call = (name: string) => `desktop/approval.StaffApproval/${name}`
  type Waiting = { data: { staff_approval_id: number; approval_title: string }[] }
  const [first] = (await phone.get<Waiting>(call('myApproval'), { type: 1 })).data
  await phone.post(call('approvalAction'), { type, staff_approval_id: first!.staff_approval_id })
  return first!.approval_title
}

/** The list of times takes what is typed, once it is there. */
export async function fillTime(field: Locator, time: string) {
  await field.click()
  await field.page().locator('.el-time-panel').locator('visible=true').last().waitFor()
  await choose(field, time)
}
