/*
 * Drives the desktop client through Playwright pages and checks what it does with settings, hidden
 * windows, crashed processes, the text menu, screenshots and foreign pages. Control goes from
 * clicks, or from messages sent through hostBridge, to the host; the outcome is read back from a
 * page, from files in the client's folder or from the program itself. Tests hand nothing to each
 * other: each gets its client from Service.start or atWork and keeps its pages in locals. Windows
 * open, hide and close in their own time, so outcomes are mostly awaited rather than read once. A
 * Page belongs to one window, so after a restart or a crash it has to be fetched again by name.
 */
import type { HostBridge } from '@bridge'
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { expect, it, onTestFinished } from 'vitest'
import { atWork, leaveBy, people, Service, until } from './client.ts'

/** What surrounds the modules: settings that hold, windows that wait in the tray, and strangers kept outside. */

declare const hostBridge: HostBridge

/** By events of their own: the debugger's mouse misses its targets in a window that is zoomed. */
async function openSettings(main: Page) {
  // dispatchEvent reaches the element itself, without coordinates, so this also works on the
  // second call in the first test, when the window is at 80%.
  await main.getByRole('button', { name: '更多' }).dispatchEvent('click')
  await main.getByRole('button', { name: '设置', exact: true }).dispatchEvent('click')
  await main.getByRole('heading', { name: '通用' }).waitFor()
}
/**
 * Reads the attribute data-ui-theme of the root element.
 */
const theme = (page: Page) => page.evaluate(() => document.documentElement.dataset.uiTheme)
/**
 * Counted in CSS pixels, which grow as the zoom shrinks: a window that gives 1000 at 100% gives
 * 1250 at 80%.
 */
const width = (page: Page) => page.evaluate(() => innerWidth)

it('applies every setting at once, and again after a restart', async () => {
  const service = await Service.start()
  const client = await service.client()
  let main = await client.signIn(people.employee)
  await openSettings(main)
  // Must be taken before the zoom is changed, because both later widths are worked out from it.
  const before = await width(main)

  await main.getByText('商务蓝').click()
  expect(await theme(main)).toBe('blue')

  const entries = join(client.folder, 'config/autostart')
  const autoStart = main.getByText('开机自启动Velqa')
  const ticked = () => main.getByRole('checkbox', { name: '开机自启动Velqa' }).isChecked()
  await expect.poll(ticked).toBe(false)
  await autoStart.click()
  // A missing folder would make readdirSync throw. Here a missing and an empty folder both give
  // undefined, so that until goes on waiting.
  const entry = () => (existsSync(entries) ? readdirSync(entries)[0] : undefined)
  const file = await until('the entry that starts the client', entry)
  // execPath is the Node binary that runs these tests, and the client has to be started by the
  // same one. The last quote opens a second argument, so the program alone isn't enough.
  expect(readFileSync(join(entries, file), 'utf8')).toContain(`Exec="${process.execPath}" "`)
  await expect.poll(ticked).toBe(true)
  await autoStart.click()
  // The folder itself has to stay when its entry goes, since there is no check here for a missing
  // one.
  await until('the entry to go', () => readdirSync(entries).length === 0)

  // Files go where the person says, without a question if he wants none.
  const folder = join(client.folder, 'mine')
  mkdirSync(folder)
  // The promise settles once the file is saved, so while the client still asks for a place, the
  // dialog has to be answered first.
  const save = () =>
    main.evaluate((url) => hostBridge.saveFile(url, '图标.svg'), `${service.origin}/film.svg`)
  await main.getByRole('button', { name: '更改', exact: true }).click()
  let dialog = await client.window('dialog')
  // Enter leads there; it is chosen by the button, or by Enter again.
  await dialog.getByLabel('位置').fill(folder)
  await dialog.keyboard.press('Enter')
  await client.screenshot(dialog, 'choose-folder')
  // The click closes the very window it is made in, so its promise goes to leaveBy instead of
  // being awaited alone.
  await leaveBy(dialog.getByRole('button', { name: '选择' }).click())
  await main.getByText(folder).waitFor()
  // Another dialog with the same name is fetched below; the old one must be gone by then, or it
  // could be taken for the new one.
  await client.gone('dialog')

  // Takes the name that save proposes, so that the dialog has to object.
  writeFileSync(join(folder, '图标.svg'), 'mine')
  // Not awaited yet: the answer depends on the dialog, which is only served in the next lines.
  const saved = save()
  dialog = await client.window('dialog')
  await dialog.getByRole('button', { name: '保存' }).click()
  await dialog.getByText('已有同名文件').waitFor()
  // A whole path counts as such.
  await dialog.getByLabel('文件名').fill(join(folder, '新图标.svg'))
  await leaveBy(dialog.getByRole('button', { name: '保存' }).click())
  expect(await saved).toMatchObject({ success: true, filePath: join(folder, '新图标.svg') })
  await main.getByText('下载前询问每个文件的保存位置').click()
  // Without the question a taken name gets a number: 图标.svg is there, so this one becomes 图标
  // (1).svg, and the same call after the restart gives 图标 (2).svg.
  expect(await save()).toMatchObject({ success: true, filePath: join(folder, '图标 (1).svg') })
  // Neither the refused name nor the numbered one may have touched the file that was there first.
  expect(readFileSync(join(folder, '图标.svg'), 'utf8')).toBe('mine')

  await main.locator('.el-select', { has: main.getByRole('combobox', { name: '窗口缩放' }) }).click()
  await main.getByRole('option', { name: '80%' }).click()
  await expect.poll(() => width(main)).toBe(Math.round(before / 0.8))

  await client.restart()
  const login = await client.window('login')
  // The theme has to hold before anybody has signed in, so it can't depend on the session.
  await until('the theme', async () => (await theme(login)) === 'blue')
  await login.getByRole('button', { name: '直接登录' }).click()
  main = await client.window('main')
  await expect.poll(() => width(main)).toBe(Math.round(before / 0.8))
  expect(await theme(main)).toBe('blue')
  await openSettings(main)
  await main.getByText(folder).waitFor()
  await client.screenshot(main, 'settings')
  // Both were switched off above, the first after having been on for a while. What is kept must be
  // the last state.
  for (const name of ['开机自启动Velqa', '下载前询问每个文件的保存位置'])
    expect(await main.getByRole('checkbox', { name }).isChecked()).toBe(false)
  expect(await save()).toMatchObject({ success: true, filePath: join(folder, '图标 (2).svg') })
})

it('waits in the tray when it is closed, and comes back when it is started again', async () => {
  const service = await Service.start()
  const client = await service.client()
  const login = await client.window('login')
  await login.getByTitle('关闭').click()
  // The window is hidden, not closed: the same page object is asked again below and must still
  // answer.
  await until('the window to hide', async () => !(await client.isShown(login)))
  // The second start ends with 0, and what appears is the window that was hidden, not another one.
  expect(await client.startAgain()).toBe(0)
  await until('the window', () => client.isShown(login))

  const main = await client.signIn(people.employee)
  // The request is passed as an argument because a function run in the page can't see the
  // variables of the test. The const assertion keeps windowType as the literal that send expects.
  const control = (action: 'close' | 'resize', payload = {}) =>
    main.evaluate((request) => hostBridge.messages.send('window.control', request), {
      windowType: 'main',
      action,
      payload,
    } as const)
  // It grows where the person has moved it, also by the system's own means.
  await client.place(main, { left: 40, top: 30 })
  // Its page hears of that a moment later.
  await expect.poll(() => main.evaluate(() => [screenX, screenY])).toEqual([40, 30])
  await main.getByRole('navigation').hover()
  // By the time of its answer, the host has looked where the window is.
  await main.evaluate(() => hostBridge.getAppBuildId())
  await control('resize', { width: 1100 })
  // Called without a place, this gives the present one. The request named a width only, so left
  // and top must still be those the window was moved to.
  await expect.poll(() => client.place(main)).toMatchObject({ left: 40, top: 30, width: 1100 })

  // As the system asks for it. The window may refuse to end.
  await control('close')
  await until('the window to hide', async () => !(await client.isShown(main)))
  // A page that wants another size gets it when its window comes back.
  await control('resize', { width: 1200 })
  const tray = await client.window('tray')
  await tray.locator('[data-icon]').hover()
  // Hovering over the icon must not bring the window back; that is left to the click.
  expect(await client.isShown(main)).toBe(false)
  await tray.locator('[data-icon]').click()
  await until('the window', () => client.isShown(main))
  // This width was asked for while the window was hidden.
  await expect.poll(() => width(main)).toBe(1200)
  await tray.locator('[data-icon]').click({ button: 'right' })
  await tray.getByText('退出Velqa').click()
  // Resolves with the exit code when the program ends, so quitting from the menu has to be an
  // orderly end, unlike closing the window above.
  expect(await client.program.ended).toBe(0)
})

it("opens windows also after the tray's page has crashed", async () => {
  const service = await Service.start()
  const client = await service.client()
  const main = await client.signIn(people.employee)
  const tray = await client.window('tray')
  // Listening starts before the crash is caused, or the event could be missed.
  const crashed = tray.waitForEvent('crash')
  const session = await tray.context().newCDPSession(tray)
  // The page dies before it can answer, so the call isn't awaited, and its rejection is caught to
  // keep it from failing the run as unhandled.
  session.send('Page.crash').catch(() => {})
  await crashed
  await main.evaluate(() =>
    hostBridge.messages.send('window.open-child', {
      componentName: 'Organization',
      props: { type: 'pepos', id: 'csr' },
      winId: 'people',
      disableMainWindow: true,
    }),
  )
  await (await client.window('Organization')).getByText('研发中心').waitFor()
})

it('is there again after its page, with what was being written, or its browser has died', async () => {
  const service = await Service.start()
  const client = await service.client()
  const first = await client.signIn(people.employee)
  await first.getByRole('option', { name: '王子轩' }).click()
  await first.locator('.editor [contenteditable=true]').fill('周五')
  // Leaving the conversation makes its draft show in the list, where it can be looked for after
  // each crash.
  await first.getByRole('option', { name: '研发中心' }).click()
  await first.getByText('草稿周五').waitFor()
  const session = await first.context().newCDPSession(first)
  const crashed = first.waitForEvent('crash')
  session.send('Page.crash').catch(() => {})
  await crashed
  // The crashed page object is of no more use. The client connects anew, and the window is then
  // fetched by its name.
  await client.connect()
  const second = await client.window('main')
  await second.getByText('草稿周五').waitFor()

  // The browser writes down what pages store some seconds later.
  await second.evaluate(() => localStorage.setItem('settings.last', 'just now'))
  // Too short for the browser's own writing, so a value found after the kill must have been kept
  // in another way.
  await pause(1000)
  await client.killBrowser()
  const third = await client.window('main')
  await third.getByText('草稿周五').waitFor()
  expect(await third.evaluate(() => localStorage.getItem('settings.last'))).toBe('just now')
  await (await client.window('tray')).locator('[data-icon]').waitFor()
  // The host must outlive its browser: it is still the same program that has opened the windows
  // again.
  expect(client.program.running).toBe(true)

  await third.evaluate(() => localStorage.removeItem('token'))
  await leaveBy(third.reload())
  await client.signIn(people.employee)
  // Another window may also end the session, such as the sign-in window while this one is still being opened.
  await (await client.window('tray')).evaluate(() => localStorage.removeItem('token'))
  // Pages share one localStorage, so a token removed in the tray's page has to close the main
  // window as well.
  await client.gone('main')
  await (await client.window('login')).getByRole('button', { name: '登录', exact: true }).waitFor()
})

it('has what was stored last also after it was killed together with its browser, and not what was there before', async () => {
  const service = await Service.start()
  const client = await service.client()
  /** Once somebody could use it: until then it may load once more. */
  const login = async () => {
    const page = await client.window('login')
    await page.getByRole('button', { name: '登录', exact: true }).waitFor()
    return page
  }
  // Fetches the window on each call, because the page from before a kill or a restart is gone.
  const stored = async () => (await login()).evaluate(() => localStorage.getItem('settings.last'))
  const store = async (text: string) => {
    await (await login()).evaluate((text) => localStorage.setItem('settings.last', text), text)
    // The browser itself would take longer.
    const file = join(client.folder, 'data/browser/stored.json')
    // Killing is only fair once the text is on disk. The file may not exist at first, hence the
    // check before reading.
    await until(
      `“${text}” is written down`,
      () => existsSync(file) && readFileSync(file, 'utf8').includes(text),
    )
  }
  await store('first')
  await client.loseAll()
  await client.start()
  expect(await stored()).toBe('first')
  // A newer value over an older one: after the restart the copy on disk must not bring back what
  // was stored first.
  await store('second')
  await client.restart()
  expect(await stored()).toBe('second')
})

it('has a menu of its own for text', async () => {
  const { main } = await atWork(people.employee)
  await main.getByRole('button', { name: '工作台' }).click()
  const field = main.getByPlaceholder('搜索')
  const choose = async (entry: string) => {
    // The menu is part of the page, so its entries can be found by their role like any other
    // element.
    await field.click({ button: 'right' })
    await main.getByRole('menuitem', { name: entry }).click()
  }
  await field.fill('请假')
  // Cutting takes what is selected, so everything has to be selected first. That pasting brings
  // the same text back shows that it went through the clipboard.
  await choose('全选')
  await choose('剪切')
  await expect.poll(() => field.inputValue()).toBe('')
  await choose('粘贴')
  await expect.poll(() => field.inputValue()).toBe('请假')
})

it('takes a picture of what the person marks, and offers it to the open conversation', async () => {
  const { main } = await atWork(people.employee)
  await main.getByRole('option', { name: '王子轩' }).click()
  await main.locator('.editor').waitFor()
  await main.keyboard.press('Control+Alt+a')
  await main.getByText('拖动选择截图区域').waitFor()
  await main.mouse.move(300, 200)
  await main.mouse.down()
  // From 300, 200 to 420, 290 the marked area is 120 wide and 90 high, which is the size expected
  // of the picture below.
  await main.mouse.move(420, 290, { steps: 3 })
  await main.mouse.up()
  await main.getByText('完成', { exact: true }).click()
  const picture = main.locator('.editor [contenteditable=true] img').last()
  await picture.waitFor()
  // The natural size is that of the picture itself, whatever the editor scales it to. It is 0
  // until the picture has loaded, hence the polling.
  const size = () => picture.evaluate((image: HTMLImageElement) => [image.naturalWidth, image.naturalHeight])
  await expect.poll(size).toEqual([120, 90])
})

it('shows outside pages without giving them the host, local files or its own place', async () => {
  // Filled by the foreign page's own requests. A key that is reported twice still counts once.
  const said = new Map<string, string>()
  // One server plays both parts: without a query it gives the probing page, and with one, such as
  // /?host=undefined, it notes the pair and answers with nothing.
  const site = createServer(({ url = '' }, reply) => {
    // The request's url is only a path, so URL needs some base. Without a query there is no first
    // entry, and the empty array leaves key undefined.
    const [key, value] = new URL(url, 'http://here').searchParams.entries().next().value ?? []
    if (key) said.set(key, value!)
    reply.setHeader('content-type', 'text/html').end(
      key
        ? ''
        : `<script>
            const say = (key, value) => fetch('/?' + new URLSearchParams({ [key]: value }))
            say('host', typeof hostBridge)
            fetch('local:///etc/hostname').then(() => say('file', 'read'), () => say('file', 'refused'))
            try { say('parent', parent.location.href) } catch { say('parent', 'refused') }
            const press = new KeyboardEvent('keydown', { key: 'F1', cancelable: true })
            say('help', dispatchEvent(press) ? 'opened' : 'refused')
            say('window', open('about:blank') ? 'opened' : 'refused')
            try { top.location = 'about:blank'; say('place', 'taken') } catch { say('place', 'refused') }
          </script>`,
    )
  }).listen(0, '127.0.0.1')
  // Connections that are kept alive would hold the server open after close, so they are ended too.
  onTestFinished(() => void site.close().closeAllConnections())
  const { client, main } = await atWork(people.employee)
  await main.evaluate(
    (url) =>
      hostBridge.messages.send('window.open-child', {
        componentName: 'ExtWeb',
        props: { url },
        winId: 'outside',
        disableMainWindow: false,
      }),
    `http://127.0.0.1:${(site.address() as AddressInfo).port}/`,
  )
  await until('the page to say all', () => said.size === 6)
  // The value for host is the word that typeof gives for a missing name. For help, dispatchEvent
  // gives false when a listener has cancelled the key, which counts as refused.
  expect(Object.fromEntries(said)).toEqual({
    host: 'undefined',
    file: 'refused',
    help: 'refused',
    parent: 'refused',
    place: 'refused',
    window: 'refused',
  })
  // The browser writes down what it refused, this last.
  await until('the last refusal', () => client.errors.some((error) => error.includes('navigation')))
  // These refusals are what the test wanted, so they are taken out of the errors that the client
  // has collected.
  client.errors.length = 0
})
