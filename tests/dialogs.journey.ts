/*
 * Opens child windows from the main window, works them as a user would, and checks what comes
 * back. `ask` sends the request and stays pending while the test operates the window that has
 * appeared; awaiting it afterwards yields the answer, whose payload `namesOf` turns into names.
 * The tests share one client and one main window, so each waits until its window is gone, which
 * lets the next open the same component afresh.
 */
import type { HostBridge } from '@bridge'
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { atWork, type Client, leaveBy, people, until } from './client.ts'
import { beforeJourneys } from './shared.ts'

/** Windows that a page opens to ask something: every answer reaches the page that asked, and only it. */

let client: Client
/**
 * Set in `beforeJourneys`, so both variables can be used inside the tests but not while the tests
 * are being declared.
 */
let main: Page
beforeJourneys(async () => {
  ;({ client, main } = await atWork(people.head))
})

/**
 * A confirmed choice brings `data` as JSON text, and a window closed without one brings
 * `dismissed`. `pagesId` repeats the `id` that was passed in the props.
 */
interface Answer {
  pagesId?: string
  data?: unknown
  dismissed?: boolean
}

/** Asks as every page does, under a mark of its own. */
const ask = (page: Page, componentName: string, props: Record<string, unknown>, width = 430) =>
  page.evaluate(
    ({ componentName, props, width }) =>
      new Promise<Answer>((answered) => {
        const { messages } = (window as { hostBridge?: HostBridge }).hostBridge!
        // Results come over one shared channel. The id goes out in the props and comes back with
        // the result, so a listener passes over answers to other questions.
        const callId = crypto.randomUUID()
        // Listening starts before the request is sent, so that even an immediate answer is heard.
        messages.on('window.child-result', (_event: unknown, result: Answer & { callId?: string }) => {
          if (result?.callId === callId) answered(result)
        })
        messages.send('window.open-child', {
          componentName,
          winId: componentName.toLowerCase(),
          title: '选择',
          props: { ...props, callId },
          windowSize: { width, height: 560, resizable: false },
          disableMainWindow: true,
          allowMultiple: false,
        })
      }),
    { componentName, props, width },
  )
/**
 * The payload may be one object or a list; wrapping it and flattening once gives a list either
 * way. People carry `real_name`, departments `depart_name`.
 */
const namesOf = ({ data }: Answer) =>
  [JSON.parse(String(data)) as Record<string, string>]
    .flat()
    .map((node) => node.real_name ?? node.depart_name)

it('answers with one person, who may be found by a part of his name', async () => {
  // Not awaited here: the promise settles when the picker is confirmed further down, so waiting
  // now would hang the test.
  const answer = ask(main, 'Organization', { type: 'pepos', smc: true, id: 'spr' })
  const picker = await client.window('Organization')
  await picker.getByPlaceholder('搜索').fill('雅')
  await picker.getByRole('radio', { name: '赵雅婷' }).check()
  await picker.getByRole('button', { name: '确认' }).click()
  expect(await answer.then((given) => [given.pagesId, ...namesOf(given)])).toEqual(['spr', '赵雅婷'])
  await client.gone('Organization')
})

it('answers with several people of several departments, without those who were taken out again', async () => {
  const answer = ask(main, 'Organization', { type: 'pepos', id: 'csr' }, 720)
  const picker = await client.window('Organization')
  const open = (department: string) =>
    picker
      .locator('.chooser-item')
      .filter({ hasText: department })
      .getByRole('button', { name: '下级' })
      .press('Enter')
  await open('研发中心')
  // The keyboard goes on in the first row.
  const first = picker.locator('.chooser-item').first()
  // Polled, because the focus may arrive a moment after the rows of the department are drawn.
  await expect.poll(() => first.evaluate((row) => row.contains(document.activeElement))).toBe(true)
  await picker.getByRole('checkbox', { name: '陈思雨' }).check()
  await picker.getByRole('checkbox', { name: '王子轩' }).check()
  // Leads back to the top level, from where the second department can be opened.
  await picker.getByRole('button', { name: '松涛智能科技有限公司' }).click()
  await open('人力资源部')
  await picker.getByRole('checkbox', { name: '赵雅婷' }).check()
  // Two from the first department and one from the second: the choice outlives moving between
  // levels. Taking one out leaves the two names expected below.
  await picker.getByText('已选择：3人').waitFor()
  await picker.getByRole('button', { name: '移除王子轩' }).click()
  await picker.getByRole('button', { name: '确认' }).click()
  expect(namesOf(await answer)).toEqual(['陈思雨', '赵雅婷'])
  await client.gone('Organization')
})

it('answers with departments where only those are asked for', async () => {
  const answer = ask(main, 'Organization', { type: 'checkbox', id: 'bm' }, 720)
  const picker = await client.window('Organization')
  await picker.getByRole('checkbox', { name: '研发中心' }).check()
  await picker.getByRole('checkbox', { name: '总经办' }).check()
  // `count` doesn't wait, but the two boxes checked above show that the list is already drawn, so
  // 0 means that people are left out.
  expect(await picker.getByText('周明远').count()).toBe(0)
  await picker.getByRole('button', { name: '确认' }).click()
  expect(namesOf(await answer)).toEqual(['研发中心', '总经办'])
  await client.gone('Organization')
})

it('takes the X of a window for "nothing chosen", and leaves the main window free', async () => {
  const answer = ask(main, 'Organization', { type: 'pepos', id: 'csr' }, 720)
  const picker = await client.window('Organization')
  await picker.getByText('研发中心').waitFor()
  // The cover has to be seen first, or finding it gone at the end would prove nothing.
  await until('the cover over the main window', () => main.locator('.shell > .cover').isVisible())
  await picker.getByRole('button', { name: '关闭' }).click()
  expect((await answer).dismissed).toBe(true)
  await client.gone('Organization')
  await until('the main window to be free', async () => !(await main.locator('.shell > .cover').isVisible()))
})

it('goes with Escape, but not while something typed would go with it', async () => {
  const answer = ask(main, 'Organization', { type: 'pepos', id: 'csr' }, 720)
  const picker = await client.window('Organization')
  const search = picker.getByPlaceholder('搜索')
  await search.fill('雅')
  await search.press('Escape')
  expect(await search.inputValue()).toBe('')
  // The first Escape emptied the field, so this one closes the window that receives the key.
  await leaveBy(search.press('Escape'))
  expect((await answer).dismissed).toBe(true)
  await client.gone('Organization')
})

it("leads from a colleague's card to the conversation with him", async () => {
  // Another conversation is opened first, so that ending up with 王子轩 takes a real change. That is
  // also why the selected row is checked at the end and not just `.messages`.
  await main.getByRole('option').filter({ hasText: '周明远' }).click()
  await main.locator('.messages').waitFor()
  await main.getByRole('button', { name: '通讯录' }).click()
  const directory = main.locator('.directory')
  await directory.getByText('研发中心').first().click()
  await directory.getByText('王子轩').first().click()
  const card = await client.window('BusinessCard')
  await card.getByText('算法工程师').waitFor()
  await leaveBy(card.getByRole('button', { name: '发送消息' }).click())
  await client.gone('BusinessCard')
  await main.locator('.messages').waitFor()
  await main.getByRole('option', { selected: true }).filter({ hasText: '王子轩' }).waitFor()
})
