import type { Page } from 'playwright-core'
import { beforeAll, expect, it } from 'vitest'
import { atWork, people, type Service, until } from './client.ts'

/** Kinds of requests beside leave, each with what only its form does. */

let service: Service
let main: Page
beforeAll(async () => {
  ;({ service, main } = await atWork(people.employee))
})

const form = () => main.locator('.request-form:visible')
const label = (name: string | RegExp) => form().getByLabel(name)

async function open(group: string, kind: string) {
  await main.getByRole('navigation', { name: '主导航' }).getByRole('button', { name: 'OA审批' }).click()
  await main.getByRole('tab', { name: 'OA审批' }).click()
  await main.getByText(group, { exact: true }).first().click()
  await main.getByRole('button', { name: kind, exact: true }).first().click()
  await form().locator('.scroller:not([inert]) form').waitFor()
}
async function pick(name: string, option: string | RegExp) {
  await label(name).click({ force: true })
  await main
    .locator('.el-select-dropdown__item, .el-tree-node__content')
    .filter({ hasText: option, visible: true })
    .first()
    .click()
}
async function on(name: string | RegExp, day: string) {
  await label(name).fill(day)
  await label(name).press('Enter')
}
/** Sends it; the list then shows it first. */
async function send() {
  await form().getByRole('button', { name: '发起审批' }).click()
  await main.getByText('发起成功').waitFor()
  await main.getByRole('button', { name: '确认', exact: true }).click()
  return form().locator('.el-table__row').first()
}
/** What somebody has to decide on first, decided on his phone. */
async function decide(who: string, type: 1 | 2) {
  const phone = await service.phone(who)
  const call = (name: string) => `desktop/approval.StaffApproval/${name}`
  type Waiting = { data: { staff_approval_id: number; approval_title: string }[] }
  const [first] = (await phone.get<Waiting>(call('myApproval'), { type: 1 })).data
  await phone.post(call('approvalAction'), { type, staff_approval_id: first!.staff_approval_id })
  return first!.approval_title
}

it('goes on with the draft of an errand', async () => {
  await open('假勤', '外出')
  await on('开始时间', '2027-03-10 14:00')
  await on('结束时间', '2027-03-10 16:30')
  await form().getByText('2.5', { exact: true }).waitFor()
  await form().getByRole('button', { name: '存草稿' }).click()
  await form().getByRole('button', { name: '草稿箱（1）' }).waitFor()

  await main.reload()
  await open('假勤', '外出')
  await form().getByText('2.5', { exact: true }).waitFor()
  await form().getByRole('button', { name: '发起审批' }).click()
  await form().getByText('请填写外出事由').waitFor()
  await label('外出事由').fill('给客户送样机')
  const row = await send()
  await row.getByText('时长(小时): 2.5').waitFor()
  expect(await decide(people.head, 1)).toBe('陈思雨的外出申请')
  await row.getByText('审批通过').waitFor()
})

it('has a missing punch repaired at the second try', async () => {
  await open('假勤', '补卡')
  await pick('补卡时间', /\d{4}-/)
  await label('补卡理由').fill('手机没电')
  let row = await send()
  await decide(people.head, 2)
  await row.getByText('审批拒绝').waitFor()
  await row.getByRole('button').click()
  await main.getByRole('button', { name: '再次提交' }).click()
  await until('what was asked for', async () => (await label('补卡理由').inputValue()) === '手机没电')
  await label('补卡理由').fill('手机没电，有同事作证')
  row = await send()
  await row.getByText('有同事作证').waitFor()
  await decide(people.head, 1)
  await row.getByText('审批通过').waitFor()
})

it('asks the head of the department in which somebody is to begin', async () => {
  await open('人事', '入职')
  await label('申请人（员工姓名）').fill('沈一舟')
  await label('手机号').fill('13911112222')
  await form().getByText('男', { exact: true }).click()
  await pick('入职部门', '客户服务部')
  await form().getByRole('list', { name: '审批人' }).getByText('冯建国').waitFor()
  await pick('员工类型', '全职')
  await pick('试用期', '一个月')
  await on('入职日期', '2027-01-31')
  await until('the regular date', async () => (await label('转正日期').inputValue()) === '2027-03-03')
  await (await send()).getByText('入职部门: 客户服务部').waitFor()
})
