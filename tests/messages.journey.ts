/*
 * Plays two people in one group chat, each with a client of their own at the same service: what
 * one sends is checked in the window of the other. `beforeJourneys` signs both in and opens the
 * chat, and the tests share these windows. What a test leaves in the chat or in an input is
 * therefore there for the next one. Steps that depend on the other side wait for the message to
 * arrive before they go on.
 */
import { readFileSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { FileChooser, Locator, Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { input, messages, session, type, write } from './chat.ts'
import { type Client, people, Service, until } from './client.ts'
import { beforeJourneys } from './shared.ts'

/** What can be said and sent, and what can be done with it afterwards. */

const GROUP = '新版客户端'
/**
 * Finds a message by any text inside it, also by text that it quotes. If two messages match,
 * acting on the result throws.
 */
const bubble = (page: Page, text: string) => messages(page).getByRole('article').filter({ hasText: text })
async function choose(page: Page, part: Locator, entry: string) {
  await part.click({ button: 'right' })
  await page.getByRole('menuitem', { name: entry }).click()
}
/**
 * `complete` is also true for an image that failed to load; the natural width is what tells the
 * two apart.
 */
const isShown = (picture: Locator) =>
  picture.evaluate((image: HTMLImageElement) => image.complete && image.naturalWidth > 0)

/** As a person does it: the page gets the file that lies there, and no copy of it. */
async function chooseThere(chooser: FileChooser, file: string) {
  const browser = await chooser.page().context().newCDPSession(chooser.page())
  // The expression below can only reach what is in the document. Appending makes the field the
  // last child of the head, where it can be fetched and its object id taken.
  await chooser.element().evaluate((field) => document.head.append(field))
  const { result } = await browser.send('Runtime.evaluate', { expression: 'document.head.lastChild' })
  await browser.send('DOM.setFileInputFiles', { files: [file], objectId: result.objectId })
}

/**
 * Both are undefined until `beforeJourneys` has run, hence the `!` where the tests use them.
 */
let [hers, his]: Client[] = []
let she: Page, he: Page
beforeJourneys(async () => {
  const service = await Service.start()
  ;[hers, his] = await Promise.all([service.client(), service.client()])
  ;[she, he] = await Promise.all([hers.signIn(people.employee), his.signIn(people.head)])
  for (const page of [she, he]) await session(page, GROUP).click()
})

it('sends a link, a mention, a pasted picture and a file, and the other side opens them', async () => {
  // The full-width comma follows the link directly and must not become part of it: the address
  // expected to open below ends before it.
  await type(she, '见https://velqa.example/plan，')
  await she.keyboard.type('@林')
  // Enter also sends messages, so the suggestion has to be there before it is pressed.
  await she.getByRole('button', { name: '林晓峰' }).waitFor()
  await she.keyboard.press('Enter')
  await she.keyboard.insertText('请看')

  await she.evaluate(async () => {
    const canvas = new OffscreenCanvas(400, 240)
    canvas.getContext('2d')!.fillRect(40, 40, 200, 100)
    await navigator.clipboard.write([new ClipboardItem({ 'image/png': await canvas.convertToBlob() })])
  })
  await she.keyboard.press('Control+V')
  await input(she).locator('img').waitFor()

  const report = join(hers!.folder, '季度报告.txt')
  // This text must not reach him, as the file is rewritten after it was chosen. Its time is set to
  // one second after the start of 1970, since two writings in quick succession could otherwise
  // fall into the same second.
  writeFileSync(report, '大多顺利')
  // A browser compares whole seconds.
  utimesSync(report, 1, 1)
  // The listener is set up before the click, or the event could pass unnoticed. Awaiting it here
  // instead would wait for a chooser that nobody has opened.
  const chooser = she.waitForEvent('filechooser')
  await she.getByRole('button', { name: '上传文件' }).click()
  await chooseThere(await chooser, report)
  await input(she).getByText('季度报告.txt').waitFor()
  // It goes out as she has saved it since.
  writeFileSync(report, '一切顺利')

  // What was typed stays while another chat is open.
  await session(she, '王子轩').click()
  // A single line break is what the empty input reports as its text.
  await expect.poll(() => input(she).innerText()).toBe('\n')
  await session(she, GROUP).click()
  await input(she).getByText('季度报告.txt').waitFor()
  // A click takes nobody away from the end, though the picture grows there while it loads.
  await messages(he).click()
  await input(she).press('Enter')

  const text = bubble(he, '请看')
  await text.waitFor()
  expect(await text.locator('.text').innerText()).toBe('见https://velqa.example/plan，@林晓峰 请看')
  expect(await text.locator('.mention').innerText()).toBe('@林晓峰')
  const picture = messages(he).getByRole('img', { name: '图片' }).last()
  await until('the picture', () => isShown(picture))
  // The distance to the end: a height of 1500 with 600 visible and 900 scrolled gives 0. Less than
  // 2 leaves room for fractions of a pixel.
  await expect
    .poll(() =>
      messages(he)
        .locator('.list')
        .evaluate((list) => list.scrollHeight - list.clientHeight - list.scrollTop),
    )
    .toBeLessThan(2)
  await text.getByRole('link').click()
  await until('the link to open', () => his!.opened.includes('https://velqa.example/plan'))

  // Whatever he looks at, he can go on writing where he was.
  await type(he, '好的，看完')
  // Puts the cursor before 完. What is typed from here on, "ok ", 我, 会 and 再, has to land there one
  // after the other, which makes 好的，看ok 我会再完. No step clicks into the input, so each thing he
  // opens has to give the focus back.
  await he.keyboard.press('ArrowLeft')
  await picture.click()
  const large = he.locator('.el-image-viewer__img')
  await until('the picture in the viewer', () => isShown(large))
  await he.keyboard.press('Escape')
  await large.waitFor({ state: 'detached' })
  await he.keyboard.type('ok ')
  // Both keys are meant for the menu. An Enter that got through to the input would send the
  // half-written line.
  for (const key of ['Escape', 'Enter']) {
    await text.locator('.text').click({ button: 'right' })
    await he.keyboard.press(key)
  }
  await he.keyboard.type('我')
  await choose(he, text.locator('.text'), '复制')
  await he.keyboard.type('会')

  await messages(he).getByRole('button', { name: '季度报告.txt' }).click()
  const opened = await until('the file to open', () => his!.opened.find((one) => one.endsWith('.txt')))
  expect(readFileSync(opened, 'utf8')).toBe('一切顺利')
  await he.keyboard.type('再')
  expect(await input(he).innerText()).toBe('好的，看ok 我会再完')
  // Empties the input, because the next test writes in the same window.
  await input(he).fill('')
})

it('takes a message back, and lets its writer say it better', async () => {
  await write(she, '明天下午两点')
  await bubble(he, '明天下午两点').waitFor()
  await choose(he, bubble(he, '明天下午两点').locator('.text'), '引用')
  await write(he, '哪个会议室？')
  await bubble(she, '哪个会议室？').getByText('陈思雨： 明天下午两点').waitFor()

  // His reply quotes her message, so both contain this text. Without the second filter two
  // messages would match.
  const mine = bubble(she, '明天下午两点').filter({ hasNotText: '会议室' })
  await choose(she, mine.locator('.text'), '撤回')
  await messages(he).getByText('"陈思雨"撤回了一条消息').waitFor()
  await messages(she).getByRole('button', { name: '重新编辑' }).click()
  await expect.poll(() => input(she).innerText()).toBe('明天下午两点')
  // Inserted without a click, so the old text must come back with the focus in the input and the
  // cursor at its end.
  await she.keyboard.insertText('，三楼')
  await she.keyboard.press('Enter')
  await bubble(he, '明天下午两点，三楼').waitFor()
})

it('keeps a sticker and sends it, and forgets it again', async () => {
  const stickers = (page: Page) => messages(page).locator('.sticker img')
  const openEmojis = async (page: Page, group: string) => {
    await page.locator('.editor').getByRole('button', { name: '表情' }).first().click()
    await page.getByRole('button', { name: group, exact: true }).click()
  }
  const panel = (page: Page) => page.locator('.pictures img')

  // The text stands there unsent: choosing a sticker must send the sticker alone and leave this as
  // it is.
  await type(she, '打了一半')
  await openEmojis(she, '心情')
  await panel(she).first().click()
  await until('the sticker', () => isShown(stickers(he).last()))
  expect(await input(she).innerText()).toBe('打了一半')

  await choose(he, stickers(he).last(), '添加为表情')
  await he.getByText('收藏成功！').waitFor()
  // The sticker may reach the collection later than the notice appears, so the panel is closed and
  // opened again until it is there.
  await until('the collection', async () => {
    await openEmojis(he, '收藏')
    if (await panel(he).count()) return true
    await he.keyboard.press('Escape')
  })
  // Without `first()` this throws if there are several pictures, so it also checks that one
  // sticker was kept.
  await panel(he).click()
  // Hers and the one he sent back. It is polled because his has to arrive first.
  await expect.poll(() => stickers(she).count()).toBe(2)

  await openEmojis(he, '收藏')
  await choose(he, panel(he), '删除')
  await he.getByText('暂无表情，快去添加吧！').waitFor()
})
