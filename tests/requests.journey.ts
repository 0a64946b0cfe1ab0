/*
 * Sends requests of several kinds as an employee and follows what becomes of them. The tests share
 * the service and the page that the beforeJourneys callback fills in, and read results from the
 * top row of the list. Where a verdict is needed, decideFirst gives it outside this page, which
 * then has to show the outcome without being reloaded.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { atWork, people, type Service, until } from './client.ts'
import { approvers, choose, decideFirst, openRequest, pick, send } from './requests.ts'
import { beforeJourneys } from './shared.ts'

/** Kinds of requests beside leave, each with what only its form does. */

let service: Service
let main: Page
beforeJourneys(async () => {
  ;({ service, main } = await atWork(people.employee))
})

/**
 * Index 0 is the header, so this is the topmost request, expected to be the one just sent. It is a
 * function because main is assigned only once the hook has run.
 */
const row = () => main.getByRole('row').nth(1)
const field = (name: string) => main.getByLabel(name, { exact: true })
it('goes on with the draft of an errand', async () => {
  await openRequest(main, '外出')
  await choose(field('开始时间'), '2027-03-10 14:00')
  await choose(field('外出结束时间'), '2027-03-10 16:30')
  await main.getByText('2.5', { exact: true }).waitFor()
  await main.getByRole('button', { name: '存草稿' }).click()
  await main.getByRole('button', { name: '草稿箱（1）' }).waitFor()

  // Reloading clears what the page held in its fields, so the 2.5 hours from 14:00 to 16:30 can
  // only come back with the draft.
  await main.reload()
  await openRequest(main, '外出')
  await main.getByText('2.5', { exact: true }).waitFor()
  // Clicked directly, because send would wait for a success that can't come while the reason is
  // empty.
  await main.getByRole('button', { name: '发起审批' }).click()
  await main.getByText('请填写外出事由').waitFor()
  await field('外出事由').fill('给客户送样机')
  await send(main)
  await row().getByText('时长(小时): 2.5').waitFor()
  expect(await decideFirst(service, people.head, 1)).toBe('陈思雨的外出申请')
  await row().getByText('审批通过').waitFor()
})

it('has a missing punch repaired at the second try', async () => {
  await openRequest(main, '补卡')
  await pick(main, field('补卡时间'), /^\d{4}-/)
  await field('补卡理由').fill('手机没电')
  await send(main)
  await row().getByText('审批中').waitFor()
  await decideFirst(service, people.head, 2)
  await row().getByText('审批拒绝').waitFor()
  await row().getByRole('button').click()
  await main.getByRole('button', { name: '再次提交' }).click()
  // The old reason shows that the form has been filled in again; text typed before that could be
  // overwritten.
  await until('what was asked for', async () => (await field('补卡理由').inputValue()) === '手机没电')
  await field('补卡理由').fill('手机没电，有同事作证')
  await send(main)
  await row().getByText('有同事作证').waitFor()
})

it('asks the head of the department in which somebody is to begin', async () => {
  await openRequest(main, '入职')
  // Whoever goes on from where the cursor was hasn't left that out.
  await field('手机号').fill('13911112222')
  await main.getByText('男', { exact: true }).click()
  expect(await main.locator('.el-form-item__error').count()).toBe(0)
  await field('申请人（员工姓名）').fill('沈一舟')
  await choose(field('入职日期'), '2027-01-31')
  await pick(main, field('试用期'), '一个月')
  // 31 January plus one month would be 31 February. With 28 days in that month, the three left
  // over lead to 3 March.
  await until('the regular date', async () => (await field('转正日期').inputValue()) === '2027-03-03')
  await pick(main, field('入职部门'), '客户服务部')
  await approvers(main).getByText('冯建国').waitFor()
  await pick(main, field('员工类型'), '全职')
  await send(main)
  await row().getByText('入职部门: 客户服务部').waitFor()
})

it('asks both heads when somebody is to move', async () => {
  await openRequest(main, '异动')
  await pick(main, field('新部门'), '客户服务部')
  for (const head of ['林晓峰', '冯建国']) await approvers(main).getByText(head).waitFor()
})
