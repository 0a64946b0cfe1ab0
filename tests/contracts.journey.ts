import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { people, Service } from './client.ts'
import { fillDate, pick, pickPeople } from './forms.ts'

/** Contracts of employees on paper: who has none, whose runs out, and how that is mended. */

const row = (main: Page, name: string) => main.getByRole('row').filter({ hasText: name }).first()

it('signs, renews and ends contracts, which the overview counts at once', async () => {
  const service = await Service.start()
  const { day } = service
  const client = await service.client()
  const main = await client.signIn(people.personnel)
  const boss = await service.phone(people.boss)
  await main.getByRole('navigation', { name: '主导航' }).getByRole('button', { name: '智能人事' }).click()
  await main.getByRole('button', { name: '合同管理', exact: true }).click()
  const tab = (name: string) => main.getByRole('tab', { name, exact: true })
  const counted = async (text: string) => {
    await tab('合同概况').click()
    const found = row(main, '松涛智能科技有限公司').getByRole('button', { name: text, exact: true })
    await found.waitFor()
    return found
  }
  const dialog = (name: string) => main.getByRole('dialog', { name })
  const confirm = (name: string) => dialog(name).getByRole('button', { name: '确定' }).click()

  // One runs out. What the service refuses can be mended where it was written.
  await (await counted('1人合同即将到期')).click()
  await row(main, '唐语嫣').getByRole('button', { name: '续签' }).click()
  const renewal = dialog('续签合同')
  await pick(renewal, '合同类型', '固定期限劳动合同')
  await pick(renewal, '合同期限', '三年')
  await fillDate(renewal, '合同开始时间', '2020-01-01')
  await confirm('续签合同')
  await main.getByText(/唐语嫣的新合同须晚于/).waitFor()
  expect(await renewal.getByLabel('合同开始时间').inputValue()).toBe('2020-01-01')
  await renewal.getByText('按上份合同结束日期').click()
  await confirm('续签合同')
  await main.getByText('续签合同成功').waitFor()
  await row(main, '唐语嫣').waitFor({ state: 'detached' })
  await counted('0人合同即将到期')

  // Another has run out. Who looks at the numbers meanwhile sees them move.
  await (await counted('1人未签订')).click()
  await row(main, '徐梓萱').getByText('未续签').waitFor()
  await row(main, '徐梓萱').locator('.el-checkbox').click()
  await main.getByRole('button', { name: '批量线下签订合同' }).click()
  await pick(dialog('批量续签合同'), '合同类型', '无固定期限劳动合同')
  // Enter takes the date, and then opens the calendar: whom it concerns is sent by its button.
  const begins = dialog('批量续签合同').getByLabel('合同开始时间')
  await begins.fill(day(0))
  await begins.press('Enter')
  await expect.poll(() => begins.getAttribute('aria-expanded')).toBe('false')
  await begins.press('Enter')
  await expect.poll(() => begins.getAttribute('aria-expanded')).toBe('true')
  await begins.press('Enter')
  await expect.poll(() => begins.getAttribute('aria-expanded')).toBe('false')
  await confirm('批量续签合同')
  await main.getByText('没有符合条件的数据').waitFor()
  const signed = await counted('29人已签订')
  const { list } = await boss.post<{ list: { data: { staff_contract_id: number }[] } }>(
    'desktop/hr.StaffContract/list',
    { search_value: '徐梓萱' },
  )
  await boss.post('desktop/hr.StaffContract/batchDimissionContract', {
    ...list.data[0],
    contract_dimission_date: day(0),
  })
  await signed.waitFor({ state: 'detached' })

  // What was signed on paper is entered, and what the service refuses stays in the form.
  await tab('签订记录').click()
  await main.getByRole('button', { name: '新增线下签署合同' }).click()
  const paper = dialog('新增合同信息')
  await paper.getByLabel('选择员工').click()
  await pickPeople(client, '徐梓萱')
  await paper.getByLabel('合同编号').fill('HT-纸质-1')
  await pick(paper, '合同类型', '固定期限劳动合同')
  await fillDate(paper, '合同开始日期', day(0))
  await fillDate(paper, '合同结束日期', day(0))
  await confirm('新增合同信息')
  await paper.getByText('合同开始日期要小于合同结束日期').waitFor()
  await fillDate(paper, '合同结束日期', day(400))
  await confirm('新增合同信息')
  await main.getByText('新增成功').waitFor()
  await row(main, 'HT-纸质-1').waitFor()
  await (await counted('29人已签订')).click()

  await main.getByPlaceholder('姓名/手机号码').fill('唐语嫣')
  await row(main, '唐语嫣').getByText('未生效').waitFor()
  await row(main, '唐语嫣').getByRole('button', { name: '解除' }).click()
  // Nothing but a date is asked for here.
  await dialog('解除合同').getByLabel('解除合同时间').fill(day(0))
  await dialog('解除合同').getByLabel('解除合同时间').press('Enter')
  // The one before it still runs, for a few days.
  await row(main, '唐语嫣').getByText('生效中').waitFor()
  await counted('1人合同即将到期')
  await client.screenshot(main, 'contracts')

  // Whoever follows a number sees those whom it counts, whatever he has searched for before.
  await (await counted('29人已签订')).click()
  await row(main, '徐梓萱').waitFor()
  expect(await main.getByPlaceholder('姓名/手机号码').inputValue()).toBe('')
})
