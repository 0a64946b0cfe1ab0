/*
 * Walks through the ways into the client and out of it: password, SMS code, a code scanned by a
 * phone, a remembered session, and a session ended by another client. Most journeys start a
 * service and one or more clients of their own, then follow the windows: signing in leads from the
 * login window to the main one, and signOut leads back. Failures are provoked by stopping the
 * service or by a small server that answers nonsense. Expected errors are taken out of
 * client.errors, and whatever else is in there fails the journey.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Locator, Page } from 'playwright-core'
import { describe, expect, it, onTestFinished } from 'vitest'
import { endpoints } from '../scripts/service.mjs'
import { Client, fillIn, password, people, Phone, Service, smsCode, until } from './client.ts'
import { toTray } from './tray.ts'

/**
 * Exact, as 扫码登录 and 直接登录 contain the same word and would match as well.
 */
const signInButton = (login: Page) => login.getByRole('button', { name: '登录', exact: true })
const toast = (page: Page, text: string | RegExp) =>
  page.getByRole('alert').filter({ hasText: text }).waitFor()
const greets = (main: Page, name: string) =>
  main.getByRole('button', { name: '我的菜单' }).getByText(name).waitFor()

/**
 * Plays a paste without the system's clipboard. dispatchEvent gives false if the page called
 * preventDefault, which means that it puts the text in by itself; otherwise the text is inserted
 * here as if it were typed.
 */
const paste = (field: Locator, text: string) =>
  field.evaluate((input: HTMLInputElement, text) => {
    input.focus()
    const clipboardData = new DataTransfer()
    clipboardData.setData('text', text)
    const isFree = input.dispatchEvent(
      new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }),
    )
    // What no page takes care of is cut off at the field's end.
    if (isFree) document.execCommand('insertText', false, text)
  }, text)

/** The person's menu in the main window; the answer is the sign-in window. */
async function signOut(client: Client, main: Page): Promise<Page> {
  await main.getByRole('button', { name: '我的菜单' }).click()
  await main.getByText('退出登录').click()
  // The new window is awaited first, and then the end of the old one, so the caller goes on with
  // the sign-in window alone.
  const login = await client.window('login')
  await client.gone('main')
  return login
}

/** On a computer, while the person's phone stays as it was. */
async function changeCompany(service: Service, mobile: string) {
  // A Phone of its own with a token of its own, so the session of the page that plays the phone is
  // not touched.
  const desktop = new Phone(service)
  const session = await desktop.post<{ 'X-Token': string; Myinfo: { customer: { customer_id: number } } }>(
    'desktop/staff.Auth/passwordLogin',
    { mobile, password },
  )
  desktop.token = session['X-Token']
  const companies = await desktop.get<{ customer_id: number }[]>('desktop/staff.Company/GetMyCompany')
  // Takes the first company that is not the present one. The person must belong to at least two,
  // or there is nothing to switch to.
  const other = companies.find(({ customer_id }) => customer_id !== session.Myinfo.customer.customer_id)!
  await desktop.post('desktop/staff.Company/SwitchCompany', { customer_id: other.customer_id })
}

describe('signing in', () => {
  it('takes the password, the SMS code, and the consent of the phone that scans the code', async () => {
    const service = await Service.start()
    const client = await service.client()

    const first = await client.signIn(people.employee)
    await greets(first, '思雨')
    await client.screenshot(first, 'main')
    const login = await signOut(client, first)

    await login.getByRole('tab', { name: '验证码' }).click()
    // Pasted the way address books write it: 13800000026 would become "+86 138 0000 0026", 17
    // characters instead of 11. The code is sent only if the field makes a proper number of it.
    await paste(login.locator('input[name=mobile]'), people.colleague.replace(/(\d{3})(\d{4})/, '+86 $1 $2 '))
    await login.getByRole('button', { name: '获取验证码' }).click()
    await toast(login, '验证码已发送')
    await login.locator('input[name=captcha]').fill(smsCode)
    await login.getByRole('checkbox').check()
    await signInButton(login).click()
    const second = await client.window('main')
    await greets(second, '子轩')

    const scanned = await signOut(client, second)
    await scanned.getByRole('button', { name: '扫码登录' }).click()
    // The picture counts only when it is no longer busy; before that there may be no code to scan.
    await scanned.locator('[aria-busy=false]').getByLabel('登录二维码').waitFor()
    await client.screenshot(scanned, 'sign-in-by-code')
    const phone = await scanned.context().newPage()
    await phone.goto(`${service.origin}/qrscan/index.html`)
    await phone.getByRole('button', { name: '孙博文' }).click()
    await phone.getByRole('button', { name: '登录', exact: true }).click()
    await phone.getByRole('button', { name: '扫描电脑上的二维码' }).waitFor()
    // The phone is already signed in and about to scan when the company changes elsewhere. Its
    // session has to go on working for the scan and the consent.
    await changeCompany(service, people.ofTwoCompanies)
    await phone.getByRole('button', { name: '扫描电脑上的二维码' }).click()
    await scanned.getByText('正在授权登录中').waitFor()
    await phone.getByRole('button', { name: '确认登录' }).click()
    await phone.getByText('已授权电脑登录').waitFor()
    await phone.close()
    await greets(await client.window('main'), '博文')
    await client.gone('login')
  })

  it('says what is wrong, and keeps what was typed', async () => {
    const service = await Service.start()
    const client = await service.client()
    const login = await client.window('login')
    const mobile = login.locator('input[name=mobile]')
    const secret = login.locator('input[name=password]')

    await fillIn(login, people.employee, 'not-the-password')
    await signInButton(login).click()
    await toast(login, '手机号或密码错误')
    expect(await mobile.inputValue()).toBe(people.employee)

    await service.stop()
    // It takes the place of what was wrong.
    await login.keyboard.type(password)
    // Nothing was clicked before typing. The field holds exactly the new password only if it had
    // the focus and its old text was selected.
    expect(await secret.inputValue()).toBe(password)
    await signInButton(login).click()
    await toast(login, '网络连接失败，请检查网络后重试')
    expect(await mobile.inputValue()).toBe(people.employee)
    expect(await login.getByRole('checkbox').isChecked()).toBe(true)
    // splice(0) empties the list while reading it. Refused connections are expected with the
    // service stopped; any other error fails here.
    expect(client.errors.splice(0).filter((error) => !/ERR_CONNECTION_REFUSED/.test(error))).toEqual([])

    // Where it left off, once the service is back.
    await service.start()
    await secret.fill(password)
    await signInButton(login).click()
    await greets(await client.window('main'), '思雨')
  })

  // Each row gives the name of the case, the status, the body and the message that the person
  // should see. The last body is valid JSON, but a list where the sign-in needs an object.
  it.each([
    ['a page instead of data', 200, '<!doctype html><title>Welcome</title>', '服务返回了无法识别的内容'],
    ['a gateway without a service', 502, 'Bad Gateway', '服务暂时不可用（502）'],
    ['data of another kind', 200, '[]', '操作失败，请稍后再试'],
  ])('says so when the service answers with %s', async (_, status, body, message) => {
    const nonsense = createServer((request, response) => {
      // Without these headers the browser would hide the answer from the page, and each case would
      // look like a lost connection. The preflight gets 204 in every case, so that the real
      // request is sent at all.
      const headers = { 'Access-Control-Allow-Origin': '*', 'Access-Control-Allow-Headers': '*' }
      response.writeHead(request.method === 'OPTIONS' ? 204 : status, headers).end(body)
    })
    // Port 0 lets the system choose a free one, which is read from address() below.
    await new Promise<void>((listening) => nonsense.listen(0, '127.0.0.1', listening))
    onTestFinished(() => void nonsense.close())
    // Made directly rather than by a Service, as its endpoints have to lead to the server above.
    const client = new Client(endpoints(`http://127.0.0.1:${(nonsense.address() as AddressInfo).port}`))
    await client.start()

    const login = await client.window('login')
    await fillIn(login, people.employee)
    await signInButton(login).click()
    await toast(login, message)
    expect(await login.locator('input[name=mobile]').inputValue()).toBe(people.employee)
    expect(client.errors.splice(0).filter((error) => !/status of 502/.test(error))).toEqual([])
  })
})

describe('the session', () => {
  it('is remembered after a restart, until the person signs out', async () => {
    const service = await Service.start()
    const client = await service.client()
    await client.signIn(people.employee)

    await client.restart()
    const login = await client.window('login')
    // After a restart the person is known by name, and one click signs in without a password.
    await login.getByText('陈思雨').waitFor()
    await client.screenshot(login, 'sign-in-again')
    await login.getByRole('button', { name: '直接登录' }).click()
    const main = await client.window('main')
    await greets(main, '思雨')

    const after = await signOut(client, main)
    // The field for the number, instead of the name, shows that signing out has forgotten the
    // person; the restart after it shows that this lasts.
    await after.locator('input[name=mobile]').waitFor()
    await client.restart()
    await (await client.window('login')).locator('input[name=mobile]').waitFor()
  })

  it('comes to the front when the client is started once more', async () => {
    const service = await Service.start()
    const client = await service.client()
    const main = await client.signIn(people.employee)
    await main.getByRole('button', { name: '最小化' }).click()
    await until('the window to be minimised', async () => !(await client.isShown(main)))

    // The second start must end with 0 and leave the first program running, whose window it brings
    // back.
    expect(await client.startAgain()).toBe(0)
    await until('the window to come back', () => client.isShown(main))
    expect(client.program.running).toBe(true)
  })

  it('ends with a word when the same person signs in on another client', async () => {
    const service = await Service.start()
    const [here, there] = await Promise.all([service.client(), service.client()])
    // He has gone elsewhere before the chats are there, and hears of it all the same.
    await (await here.window('login')).context().route(/\/ChatPage-/, () => {})
    const main = await here.signIn(people.employee)
    await greets(main, '思雨')
    // The route above neither answers nor goes on, so the page of the chats stays loading for
    // good. The workbench is opened in its place.
    await main.getByRole('button', { name: '工作台' }).click()
    // Later, the connection would be brought back as one that was lost.
    const isConnected = () => main.evaluate(() => window.__websocketManager?.isConnected)
    // Undefined until the manager exists, then false until it is connected. Signing in elsewhere
    // before that would test a connection that was never made.
    await expect.poll(isConnected, { timeout: 20_000 }).toBe(true)

    await toTray(here, main)
    const other = await there.signIn(people.employee)
    // The window was sent to the tray, so it has to show itself for the message to be seen.
    await until('the window to come back', () => here.isShown(main))
    await main.getByText('您的账号已在其他设备登录？').waitFor()
    await here.screenshot(main, 'signed-in-elsewhere')
    await main.getByRole('button', { name: '重新登录' }).click()
    await (await here.window('login')).locator('input[name=mobile]').waitFor()
    await here.gone('main')
    // Only the first client is sent back to signing in; the one that took over stays in.
    await greets(other, '思雨')
    // Calls that were under way when the session ended.
    expect(here.errors.splice(0).filter((error) => !/code: -1/.test(error))).toEqual([])
  })
})
