/*
 * Drives the desktop client's windows through Playwright against a service that each test starts
 * for itself. The main window opens smaller ones, which are fetched by name with `client.window`
 * and awaited closing with `client.gone`; a page that has closed can't be used any further, so
 * each test goes on with the window that follows. Where a second device matters, `service.phone`
 * calls the service directly and the open windows have to react. Codes sent by SMS are the fixed
 * `smsCode` throughout.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { type Client, fillIn, leaveBy, password, people, Service, smsCode, until } from './client.ts'

/** What a person changes of his account and of his company, and what of it is there afterwards. */

const choose = (main: Page, name: string) => main.getByRole('button', { name, exact: true }).last().click()
/**
 * Leaves the main window on the settings page. Waiting for the heading keeps the next click from
 * landing on the page before.
 */
async function settings(main: Page) {
  await choose(main, '更多')
  await choose(main, '设置')
  await main.getByRole('heading', { name: '我的账号' }).waitFor()
}
/**
 * Returns the login window, because the main one is closed by the time this resolves.
 */
async function signOut(client: Client, main: Page) {
  await main.getByRole('button', { name: '我的菜单' }).click()
  await choose(main, '退出登录')
  const login = await client.window('login')
  await client.gone('main')
  return login
}
/**
 * Serves every window here that has a code field and a confirming button. The send button is
 * matched loosely, since its text changes once the code is sent and it still has to be found then;
 * an exact name would leave `innerText` waiting for a button that no longer matches.
 */
async function confirmByCode(window: Page) {
  const send = window.getByRole('button', { name: /获取/ })
  // Clicks that follow each other within a moment count as one.
  await until('the code to be sent', async () => {
    // The changed text is the sign that a click was taken. Until then each round clicks again, and
    // `dispatchEvent` does so without Playwright's wait for the button to be clickable.
    if ((await send.innerText()) !== '获取验证码') return true
    await send.dispatchEvent('click')
  })
  await window.getByText('验证码已发送.').waitFor()
  await window.getByLabel('手机验证码').fill(smsCode)
  await window.getByRole('button', { name: '确认' }).click()
}

it('changes number and password, each confirmed by a code, and signs in with both', async () => {
  const service = await Service.start()
  const client = await service.client()
  const main = await client.signIn(people.employee)
  await settings(main)

  await choose(main, '更换手机号')
  const mobile = await client.window('CPhoneNumber')
  // This number belongs to somebody else. The refusal must leave the window open, so that the
  // number can be corrected in place.
  await mobile.getByLabel('手机号').fill(people.colleague)
  await mobile.getByRole('button', { name: '获取验证码' }).click()
  await mobile.getByText('该手机号已被使用').waitFor()
  await mobile.getByLabel('手机号').fill('13900000003')
  // A code was requested only a moment ago for the refused number, so the next click may be
  // swallowed. The repeated clicks of `confirmByCode` get past that.
  await confirmByCode(mobile)
  await client.gone('CPhoneNumber')
  await main.getByText('13900000003').waitFor()

  await choose(main, '设置密码')
  const secret = await client.window('CPassword')
  await secret.getByLabel('设置新密码').fill('new-secret')
  // Two letters are swapped, so the passwords differ. The code is filled with a made-up one, yet
  // the complaint must be about the passwords; `confirmByCode` later overwrites it, as `fill`
  // replaces what is there.
  await secret.getByLabel('确认新密码').fill('new-sercet')
  await secret.getByLabel('手机验证码').fill('000000')
  await secret.getByRole('button', { name: '确认' }).click()
  await secret.getByText('两次输入密码不一致').waitFor()
  await secret.getByLabel('确认新密码').fill('new-secret')
  await confirmByCode(secret)
  await secret.getByText('密码修改成功').waitFor()
  // Enter closes the very window it is pressed in, which is why the press is wrapped in `leaveBy`.
  await leaveBy(secret.keyboard.press('Enter'))
  await client.gone('CPassword')

  // Escape closes what was opened last.
  const menu = main.getByRole('button', { name: '我的菜单' })
  // Two layers are opened, the menu and the choice of status within it. The first Escape may close
  // only the inner one, so `aria-expanded` must still be true; the second closes the menu itself.
  await menu.click()
  await main.getByRole('button', { name: '在线' }).click()
  const busy = main.getByRole('menuitem', { name: '忙碌' })
  await busy.waitFor()
  await main.keyboard.press('Escape')
  await busy.waitFor({ state: 'hidden' })
  expect(await menu.getAttribute('aria-expanded')).toBe('true')
  await main.keyboard.press('Escape')
  await expect.poll(() => menu.getAttribute('aria-expanded')).toBe('false')

  const login = await signOut(client, main)
  // The old password is tried with the new number first. Its refusal shows that the password
  // really was replaced, not merely that the new one is accepted as well.
  await fillIn(login, '13900000003', password)
  await login.getByRole('button', { name: '登录', exact: true }).click()
  await login.getByText('手机号或密码错误').waitFor()
  await fillIn(login, '13900000003', 'new-secret')
  await login.getByRole('button', { name: '登录', exact: true }).click()
  await client.window('main')
})

it('cancels an account, which ends the session and keeps the settings of this machine', async () => {
  const service = await Service.start()
  const client = await service.client()
  const main = await client.signIn(people.employee)
  await settings(main)
  // The theme stands for the settings of this machine: it is changed here so that the login window
  // can be checked for it after the account is gone.
  await main.getByText('商务蓝').click()
  await main.locator('html[data-ui-theme=blue]').waitFor()

  await choose(main, '注销账号')
  const window = await client.window('Logout')
  // Even with the right code filled in, the missing consent must stop the cancellation. Only after
  // the box is checked does the same window go through.
  await window.getByLabel('手机验证码').fill(smsCode)
  await window.getByRole('button', { name: '确认' }).click()
  await window.getByText('请先同意您已确认注销账号').waitFor()
  await window.getByLabel('申请注销即表示您已确认身份').check()
  await confirmByCode(window)
  await window.getByText('已完成账号注销').waitFor()
  // The session is over, whichever way the window goes.
  await window.getByRole('button', { name: '关闭' }).click()

  const login = await client.window('login')
  await client.gone('main')
  await login.locator('html[data-ui-theme=blue]').waitFor()
  // The cancelled account is answered just like a wrong password.
  await fillIn(login, people.employee)
  await login.getByRole('button', { name: '登录', exact: true }).click()
  await login.getByText('手机号或密码错误').waitFor()
  // Only the key `token` is looked for, as other keys may well remain. An empty result means that
  // no session is left behind to sign in with.
  expect(await login.evaluate(() => Object.keys(localStorage).filter((key) => key === 'token'))).toEqual([])
})

it('hears what was done on the phone: of a new number, and of the end of the account', async () => {
  const service = await Service.start()
  const client = await service.client()
  const main = await client.signIn(people.employee)
  await settings(main)
  const phone = await service.phone(people.employee)
  // These calls come from the phone's own session, so the desktop client learns of them only
  // through the service.
  const change = (call: string, input: object) => phone.post(`desktop/staff.MyInfo/${call}`, input)
  const mobile = '13900000003'
  // The code is requested for the new number before it is used to confirm that number.
  await change('SenSmsForEditMobile', { mobile })
  await change('EditMobile', { mobile, code: smsCode })

  // The password window is opened and confirmed after the number has changed elsewhere, so this
  // also covers a code requested by a client that was signed in under the old number.
  await choose(main, '设置密码')
  const secret = await client.window('CPassword')
  await secret.getByLabel('设置新密码').fill('new-secret')
  await secret.getByLabel('确认新密码').fill('new-secret')
  await confirmByCode(secret)
  await secret.getByText('密码修改成功').waitFor()
  await secret.getByRole('button', { name: '确定' }).click()
  await main.getByText(mobile).waitFor()

  await change('SenSmsForUnAccount', { mobile })
  await change('UnAccount', { code: smsCode })
  await main.getByText('您的账号已注销').waitFor()
  await main.getByRole('button', { name: '重新登录' }).click()
  // The person is led back to a login window that can be used: its number field has to be there,
  // not just the window.
  await (await client.window('login')).locator('input[name=mobile]').waitFor()
  await client.gone('main')
  // Calls that were under way when the account ended.
  expect(client.errors.splice(0).filter((error) => !/code: -1/.test(error))).toEqual([])
})

it('goes on in another company, where the main window starts anew', async () => {
  const service = await Service.start()
  const client = await service.client()
  const main = await client.signIn(people.ofTwoCompanies)
  const company = main.getByRole('button', { name: '所在企业' })
  // The button's text can span several lines, of which the first is the company's name.
  const before = (await company.innerText()).split('\n')[0]!

  await company.click()
  const window = await client.window('Join')
  // This person has two companies, so the row without the current name is the other one. With a
  // third, the locator would match two rows and Playwright would refuse to read or click it.
  const other = window.locator('.row').filter({ hasNotText: before })
  const after = (await other.innerText()).trim()
  await other.click()
  await client.gone('Join')
  await company.getByText(after).waitFor()
  // The switch is over only when this cover is hidden. Restarting before that could catch the
  // client halfway between the companies.
  await main.locator('#company-switch-loading').waitFor({ state: 'hidden' })

  // After the restart no password is typed: the client signs in directly and must come up in the
  // company chosen last, not in the first one.
  await client.restart()
  const login = await client.window('login')
  await login.getByRole('button', { name: '直接登录' }).click()
  await (await client.window('main')).getByRole('button', { name: '所在企业' }).getByText(after).waitFor()
})

it('says in an open window that another device has switched the company, and follows', async () => {
  const service = await Service.start()
  const client = await service.client()
  const main = await client.signIn(people.ofTwoCompanies)
  const company = main.getByRole('button', { name: '所在企业' })
  await company.click()
  const window = await client.window('Join')
  // The names are read while the window still shows the state before the switch. Read later, the
  // current company and the other one would have changed places.
  const before = (await company.innerText()).split('\n')[0]!
  const other = window.locator('.row').filter({ hasNotText: before })
  const after = (await other.innerText()).trim()

  const phone = await service.phone(people.ofTwoCompanies)
  const companies = await phone.get<{ customer_id: number; customer_name: string }[]>(
    'desktop/staff.Company/GetMyCompany',
  )
  // The window shows only names, while the switch needs an id, so the name read from the row is
  // looked up in the phone's list.
  const { customer_id } = companies.find(({ customer_name }) => customer_name === after)!
  await phone.post('desktop/staff.Company/SwitchCompany', { customer_id })
  // The window still offers the company that the phone has already switched to. Choosing it must
  // bring up the question first, and confirming that closes the window and brings the main one
  // along.
  await other.click()
  await window.getByText('企业已在其他设备切换？').waitFor()
  await window.getByRole('button', { name: '确认操作' }).click()
  await client.gone('Join')
  await company.getByText(after).waitFor()
})

it('tells whom a company lets go while he has a window open there, and takes him to his other one', async () => {
  const service = await Service.start()
  const client = await service.client()
  const main = await client.signIn(people.ofTwoCompanies)
  const company = main.getByRole('button', { name: '所在企业' })
  await company.click()
  // Kept open on purpose: when the person is let go, this window has to close by itself, without a
  // click.
  await client.window('Join')
  const boss = await service.phone(people.boss)
  // The search is by his mobile number, and the first hit is taken as his record.
  const { list } = await boss.post<{ list: { data: { staff_id: number }[] } }>('desktop/hr.Staff/list', {
    search_value: people.ofTwoCompanies,
  })
  const day = service.day()
  // The record found is sent back whole, with the reason and both dates added. Both are the
  // service's current day, so that he is out at once and not at some later date.
  await boss.post('desktop/hr.StaffDimission/handleDimission', {
    ...{ ...list.data[0], dimission_reason: 241 },
    ...{ expect_dimission_date: day, salary_settlement_date: day },
  })
  await client.gone('Join')
  await main.getByText('您已不在“松涛智能科技有限公司”').waitFor()
  await main.getByRole('button', { name: '确认操作' }).click()
  await company.getByText('晴川文化传播有限公司').waitFor()
})

it('lets somebody without a company choose one, and then in', async () => {
  const service = await Service.start()
  const client = await service.client()
  const login = await client.window('login')
  // This number belongs to nobody's staff yet, so signing in leads to the choice of a company
  // instead of the main window.
  await fillIn(login, '13800000007')
  await login.getByRole('button', { name: '登录', exact: true }).click()
  const window = await client.window('Join')
  // Pressed with nothing chosen, the button must only ask for a choice. After one is checked the
  // same button leads on to a confirmation.
  await window.getByRole('button', { name: '加入企业' }).click()
  await window.getByText('请选择企业').waitFor()
  await window.getByRole('checkbox').first().check()
  await window.getByRole('button', { name: '加入企业' }).click()
  await window.getByRole('button', { name: '确认加入' }).click()
  // The main window comes first; only then are the two windows that led to it expected to be gone.
  await (await client.window('main')).getByRole('button', { name: '所在企业' }).waitFor()
  await client.gone('login')
  await client.gone('Join')
})
