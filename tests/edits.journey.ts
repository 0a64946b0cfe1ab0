/*
 * Writes in a form, tries to leave it in various ways, and checks whether the client asks first
 * and whether the text is there on return. `stay` and `go` answer the question in the main window.
 * Changes of company are made through a second session on a phone, and the client has to follow
 * them. Leaving by one's own choice drops the text, while a change of company or a lost session
 * keeps it for the same person and company.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { atWork, fillIn, leaveBy, people, Service } from './client.ts'
import { pickPeople } from './forms.ts'

/** What somebody has written and not saved. */

const question = (main: Page) => main.getByRole('dialog', { name: '提示' })
/**
 * The click waits for the dialog, so answering it also proves that the question was asked.
 */
const stay = (main: Page) => question(main).getByRole('button', { name: '继续填写' }).click()
const go = (main: Page) => question(main).getByRole('button', { name: '离开' }).click()
const modulesOf = (main: Page) => main.getByRole('navigation', { name: '主导航' })
/**
 * The form can be in the page while its scroller is still inert, that is, deaf to clicks and
 * typing; the wait lasts until it can be used.
 */
async function openLeave(main: Page) {
  await main.getByRole('button', { name: '请假', exact: true }).first().click()
  await main.locator('.request-form .scroller:not([inert]) form').waitFor()
}

it('is asked about before a request, the company or the client is left, and stays where nothing is lost', async () => {
  const { client, main } = await atWork(people.employee)
  const modules = modulesOf(main)
  const reason = main.getByLabel('请假事由')
  await modules.getByRole('button', { name: 'OA审批' }).click()
  await openLeave(main)
  await reason.fill('回家探亲')

  // Going to another module asks nothing, since the form stays behind it. Trying to change the
  // company from there does ask.
  await modules.getByRole('button', { name: '通讯录' }).click()
  await main.getByRole('button', { name: '组织内联系人' }).waitFor()
  await main.getByTitle(/点击切换企业/).click()
  await stay(main)
  await modules.getByRole('button', { name: 'OA审批' }).click()
  await reason.waitFor()
  const tray = await client.window('tray')
  await tray.locator('[data-icon]').click({ button: 'right' })
  await tray.getByText('退出Velqa').click()
  await stay(main)
  await main.getByRole('button', { name: '关闭请假' }).click()
  await stay(main)
  // Three attempts to leave were called off by now: changing the company, quitting from the tray
  // and closing the form.
  expect(await reason.inputValue()).toBe('回家探亲')

  await main.getByRole('button', { name: '关闭请假' }).click()
  await go(main)
  await openLeave(main)
  expect(await reason.inputValue()).toBe('')
  // An empty form has nothing to lose, so it must close without anybody answering a question.
  await main.getByRole('button', { name: '关闭请假' }).click()
  await reason.waitFor({ state: 'detached' })
})

it('waits for its writer in the company that it was written in, also after he has signed in elsewhere', async () => {
  const service = await Service.start()
  const client = await service.client()
  let main = await client.signIn(people.ofTwoCompanies)
  // Looks up `main` at each call, because that variable is given a new window after the second
  // login.
  const reason = async () => {
    await modulesOf(main).getByRole('button', { name: 'OA审批' }).click()
    await openLeave(main)
    return main.getByLabel('请假事由')
  }
  await (await reason()).fill('回家探亲')

  const phone = await service.phone(people.ofTwoCompanies)
  const companies = await phone.get<{ customer_id: number; customer_name: string }[]>(
    'desktop/staff.Company/GetMyCompany',
  )
  const company = main.getByRole('button', { name: '所在企业' })
  // The button may show more lines than the name; the first is compared with the names from the
  // service.
  const here = (await company.innerText()).split('\n')[0]!
  const follow = async (isBack: boolean) => {
    // With `isBack` false this finds a company other than the one at the start, with true that
    // very one.
    const next = companies.find(({ customer_name }) => (customer_name === here) === isBack)!
    const again = await service.phone(people.ofTwoCompanies)
    await again.post('desktop/staff.Company/SwitchCompany', { customer_id: next.customer_id })
    await main.getByText('企业已在其他设备切换？').waitFor()
    await main.getByRole('button', { name: '确认操作' }).click()
    await company.getByText(next.customer_name).waitFor()
    // The form is opened again only when the loading cover has gone, so that it belongs to the new
    // company.
    await main.locator('#company-switch-loading').waitFor({ state: 'hidden' })
    return (await reason()).inputValue()
  }
  // The other company shows an empty form, and going back brings the text: the draft is kept per
  // company.
  expect(await follow(false)).toBe('')
  expect(await follow(true)).toBe('回家探亲')

  const report = async () => {
    await main.getByRole('button', { name: '更多' }).click()
    await main.getByRole('button', { name: '日志汇报' }).click()
    await main.getByRole('button', { name: '写日志' }).click()
    return main.getByPlaceholder('请输入').first()
  }
  // Its draft doesn't reach the service before the session ends.
  await main.route('**/journal.Journal/saveDraft', () => {})
  // The handler neither answers nor passes on the request, so the saving stays pending and the
  // text found later can't have come from the service.
  await (await report()).fill('完成了一半')

  // The same person signing in on a second client ends the session of the first, which then offers
  // to sign in again.
  await (await service.client()).signIn(people.ofTwoCompanies)
  await main.getByRole('button', { name: '重新登录' }).click()
  const login = await client.window('login')
  await client.gone('main')
  await fillIn(login, people.ofTwoCompanies)
  await login.getByRole('button', { name: '登录', exact: true }).click()
  // From here on `reason` and `report` work in the new window.
  main = await client.window('main')
  expect(await (await reason()).inputValue()).toBe('回家探亲')
  const text = await report()
  await expect.poll(() => text.inputValue()).toBe('完成了一半')
  // Calls that were under way when the company changed or the session ended.
  expect(client.errors.splice(0).filter((error) => !/new_token_data|code: -1/.test(error))).toEqual([])
})

it.each([
  ['when the company changes', false],
  ['when it has changed while nobody could tell', true],
])(
  'waits in a window of its own, too: he is told there %s, and finds it when he is back',
  async (_when, isCutOff) => {
    const service = await Service.start()
    const client = await service.client()
    const main = await client.signIn(people.personnel)
    // Goes the whole way from the menu, so that every call gets a freshly opened window for the
    // same employee.
    const openChange = async () => {
      await modulesOf(main).getByRole('button', { name: '智能人事' }).click()
      await main.getByRole('button', { name: '异动管理' }).click()
      await main.getByRole('button', { name: '办理异动' }).click()
      await pickPeople(client, '韩冬阳')
      return client.window('ManageTransfer')
    }
    const company = (name: string) => main.getByRole('button', { name: '所在企业' }).getByText(name)
    const change = await openChange()
    await change.getByLabel('备注').fill('去华南')
    // The switch is part of the draft as well: it changes the label of the confirming button,
    // which is how it is recognised at the end.
    await change.getByRole('switch', { name: '异动审批' }).press('Space')

    const phone = await service.phone(people.personnel)
    const open = await phone.get<{ customer_id: number; customer_name: string }[]>(
      'desktop/staff.Company/GetJoinCompany',
    )
    // Cuts the network of the main window through the browser's debugging protocol; a throughput
    // of -1 means no limit, so only `offline` matters.
    const line = await main.context().newCDPSession(main)
    const cutOff = (offline: boolean) =>
      line.send('Network.emulateNetworkConditions', {
        ...{ offline, latency: 0, downloadThroughput: -1, uploadThroughput: -1 },
      })
    if (isCutOff) await cutOff(true)
    // Joining also moves him to that company. In the second case this happens while the main
    // window is offline, and it has to find out once the line is back.
    await phone.post('desktop/staff.Company/JoinCompany', { customer_id: [open[0]!.customer_id] })
    if (isCutOff) await cutOff(false)
    await change.getByRole('button', { name: '确认操作' }).click()
    await client.gone('ManageTransfer')
    await company(open[0]!.customer_name).waitFor()
    await main.locator('#company-switch-loading').waitFor({ state: 'hidden' })
    // He has confirmed in the window where he was writing, so the main window mustn't ask a second
    // time.
    expect(await main.getByText('企业已在其他设备切换？').count()).toBe(0)

    await (
      await service.phone(people.personnel)
    ).post('desktop/staff.Company/SwitchCompany', { customer_id: 1001 })
    // No other window is open now, so this time the question is answered in the main one.
    await main.getByRole('button', { name: '确认操作' }).click()
    await company('松涛智能科技').waitFor()
    await main.locator('#company-switch-loading').waitFor({ state: 'hidden' })
    const again = await openChange()
    await expect.poll(() => again.getByLabel('备注').inputValue()).toBe('去华南')
    await again.getByRole('button', { name: '确认发起审批' }).waitFor()

    // Whoever gives it up himself doesn't find it again.
    await leaveBy(again.getByRole('button', { name: '取消' }).click())
    await client.gone('ManageTransfer')
    expect(await (await openChange()).getByLabel('备注').inputValue()).toBe('')
    // `splice(0)` takes the errors out as well as reading them, so the ones filtered out here
    // aren't reported again from that list.
    expect(client.errors.splice(0).filter((error) => !error.includes('new_token_data'))).toEqual([])
  },
)
