/*
 * Two people chat at two clients against one service, while phones look at what the service itself
 * has stored. The journeys share the service, both clients and their pages, so they clear input
 * that would get in the way of the next, and the last one quits his client and signs in as
 * somebody else. What is checked on screen is often checked again through said, because a message
 * can be shown without having arrived. Going from one chat to another is a step of its own in many
 * places: it is what stores a draft, leaves a message unread or puts the sending of a picture to
 * the test.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { input, messages, session, type, write } from './chat.ts'
import { type Client, fillIn, people, type Phone, Service, until } from './client.ts'
import { beforeJourneys } from './shared.ts'

/** What two people see while they talk, and what is still there when something went wrong in between. */

const message = (page: Page, text: string) => messages(page).getByText(text, { exact: true })

interface Said {
  uid: number
  type: number
  content: string
}
/** The newest messages of a chat as the service has them, oldest first; pictures and files by their names. */
async function said(phone: Phone, name: string, count: number): Promise<string[]> {
  const { group_id } = await chatOf(phone, name)
  const { list } = await phone.get<{ list: (Said & { file_info: { name?: string } })[] }>(
    'desktop/mit.chat/getMessageList',
    { page: 1, group_id },
  )
  // The service lists the newest first, so the first count entries are taken and turned round: of
  // c, b, a the newest two come out as b, c. Only one page is asked for, which limits how large
  // count may be. Pictures and files have no content, so their name stands in.
  return list
    .slice(0, count)
    .reverse()
    .map(({ content, file_info }) => content || file_info.name!)
}
async function chatOf(phone: Phone, name: string) {
  const { data } = await phone.get<{ data: { name: string; group_id: number; notices: number }[] }>(
    'desktop/mit.chat/sessions',
  )
  // The name has to match in full and to exist; without a match, callers fail when they take the
  // group_id out of nothing.
  return data.find((one) => one.name === name)!
}

/** How many records wait in the tray, as its menu says. */
async function inTray(client: Client): Promise<number> {
  const tray = await client.window('tray')
  // Each call opens the menu anew with a right click and so reads the present number. An entry
  // such as 查看未读 (3) gives 3, and a menu without a number gives 0.
  await tray.locator('[data-icon]').first().click({ button: 'right' })
  const menu = await tray.locator('menu').innerText()
  return Number(/查看未读 \((\d+)\)/.exec(menu)?.[1] ?? 0)
}

/** 陈思雨 and 王子轩, each at a client; 王子轩 has his phone at hand too. */
let service: Service
/**
 * Both start out undefined, which is why the journeys write hers! and his!. They are filled before
 * the journeys run.
 */
let [hers, his]: Client[] = []
let she: Page, he: Page, hisPhone: Phone
beforeJourneys(async () => {
  // The order matters: the service has to run before clients and phone turn to it, and both
  // clients have to exist before somebody signs in there.
  service = await Service.start()
  ;[hers, his, hisPhone] = await Promise.all([
    service.client(),
    service.client(),
    service.phone(people.colleague),
  ])
  ;[she, he] = await Promise.all([hers.signIn(people.employee), his.signIn(people.colleague)])
})

it('shows a message wherever the other one looks, and takes it for read when he opens it', async () => {
  await session(she, '王子轩').click()
  await write(she, '子轩，下午一起看一下接口？')
  await messages(she).getByText('未读').last().waitFor()

  const row = session(he, '陈思雨')
  await row.getByText('子轩，下午一起看一下接口？').waitFor()
  await row.getByLabel('1条未读').waitFor()
  // He has no chat open yet, so list and tray are what tells him, and nothing marks the message as
  // read too early.
  expect(await messages(he).count()).toBe(0)
  await until('the tray to tell', async () => (await inTray(his!)) === 1)

  await row.click()
  await message(he, '子轩，下午一起看一下接口？').waitFor()
  await expect.poll(() => row.getByLabel(/条未读/).count()).toBe(0)
  // That he has opened the chat must get back to her: her own message loses its mark without her
  // doing anything.
  await expect.poll(() => messages(she).getByText('未读').count()).toBe(0)
  await until('the tray to be quiet', async () => (await inTray(his!)) === 0)

  // What he has before his eyes is read at once, and counted nowhere.
  const counted = () => he.getByRole('button', { name: '消息' }).innerText()
  // The button's text includes any number shown on it. Comparing it with the text from before
  // holds whatever other chats add to it.
  const before = await counted()
  await write(she, '三点可以吗？')
  await message(he, '三点可以吗？').waitFor()
  await expect.poll(() => messages(she).getByText('未读').count()).toBe(0)
  expect(await row.getByLabel(/条未读/).count()).toBe(0)
  await expect.poll(counted).toBe(before)
})

it('puts a tip in the place of what was recalled, which only its writer can write anew', async () => {
  await session(she, '王子轩').click()
  // He looks at another chat, so the message stays unread with him and the row in his list can
  // show both the number and the tip.
  await session(he, '新版客户端').click()
  await write(she, '文档发错了')
  const row = session(he, '陈思雨')
  await row.getByLabel('1条未读').waitFor()

  await message(she, '文档发错了').click({ button: 'right' })
  await she.getByRole('menuitem', { name: '撤回' }).click()
  await messages(she).getByText('你撤回了一条消息').waitFor()
  // The list says 撤回一条消息 and the chat 撤回了一条消息, so the two texts cannot be checked with one
  // pattern.
  await row.getByText('"陈思雨"撤回一条消息').waitFor()
  // Nobody has to read it any more.
  await expect.poll(() => row.getByLabel(/条未读/).count()).toBe(0)
  await row.click()
  await messages(he).getByText('"陈思雨"撤回了一条消息').waitFor()
  expect(await message(he, '文档发错了').count()).toBe(0)
  expect(await messages(he).getByText('重新编辑').count()).toBe(0)

  await messages(she).getByText('重新编辑').click()
  await expect.poll(() => input(she).innerText()).toBe('文档发错了')
  // A text left here would become a draft and stand in the way of the next journey in this chat.
  await input(she).fill('')
})

it('keeps what was begun and quoted with its chat', async () => {
  await session(she, '王子轩').click()
  await write(she, '周五前能好吗？')
  await session(he, '陈思雨').click()
  await message(he, '周五前能好吗？').click({ button: 'right' })
  await he.getByRole('menuitem', { name: '引用' }).click()
  await type(he, '应该可以')

  // Leaving the chat stores text and quotation. The other chat must show neither, or they could be
  // sent to the wrong people.
  await session(he, '新版客户端').click()
  await session(he, '陈思雨').getByText('草稿').waitFor()
  expect(await he.getByTitle('取消引用').count()).toBe(0)
  expect(await input(he).innerText()).not.toContain('应该')

  await session(he, '陈思雨').click()
  await he.getByTitle('取消引用').waitFor()
  await expect.poll(() => input(he).innerText()).toBe('应该可以')
  // What is too long to be sent stays as well.
  const long = '应该可以'.repeat(1251)
  await input(he).fill(long)
  await he.keyboard.press('Enter')
  await he.getByText('消息长度不能超过5000个字符').waitFor()
  expect(await input(he).innerText()).toBe(long)
  await input(he).fill('应该可以')
  await input(he).click()
  await he.keyboard.press('Enter')
  await message(she, '应该可以').waitFor()
  // Once as the message itself and once as the quotation above his answer, which shows that the
  // quotation outlasted both the change of chats and the refused text.
  await expect.poll(() => messages(she).getByText('周五前能好吗？').count()).toBe(2)
  expect(await he.getByTitle('取消引用').count()).toBe(0)
})

it('offers nothing to write on where nobody can write any more', async () => {
  const { group_id } = await chatOf(hisPhone, '新版客户端')
  const { user_list } = await hisPhone.get<{ user_list: { uid: number }[] }>('desktop/mit.chat/detail', {
    group_id,
  })
  const uids = user_list.map(({ uid }) => uid).join()
  // The new group gets the members of an existing one, their uids joined by commas. It has a chat
  // of its own, so dissolving it leaves the other journeys alone.
  const lunch = await hisPhone.post<{ id: number }>('desktop/mit.chat_group/create', { name: '午餐', uids })
  await session(she, '午餐').click()
  await write(she, '吃饭吗')
  await message(she, '吃饭吗').click({ button: 'right' })
  await she.getByRole('menuitem', { name: '撤回' }).click()
  await messages(she).getByText('重新编辑').waitFor()
  await hisPhone.post('desktop/mit.chat/send', { group_id: lunch.id, type: 1, content: '随便' })
  // While the group exists, a right click on the sender offers to mention him. The same click
  // after it is dissolved must open no menu, so this one shows that the later check would notice a
  // difference.
  await messages(she).locator('[data-click=sender]').click({ button: 'right' })
  await she.getByRole('menuitem', { name: '@王子轩' }).waitFor()
  await she.keyboard.press('Escape')
  await type(she, '吃面吗')
  await session(she, '王子轩').click()
  // The draft has to be in the list before the group is dissolved, because the notice must then
  // take its place there.
  await session(she, '午餐').getByText('草稿').waitFor()
  await hisPhone.post('desktop/mit.chat_group/dissolve', { group_id: lunch.id })
  await session(she, '午餐').getByText('群主解散了该群聊').waitFor()
  await session(she, '午餐').click()
  await messages(she).getByText('你撤回了一条消息').waitFor()
  expect(await messages(she).getByText('重新编辑').count()).toBe(0)
  await messages(she).locator('[data-click=sender]').click({ button: 'right' })
  expect(await she.getByRole('menuitem').count()).toBe(0)
})

it('sends text, a picture and text in order, to the chat for which they were written', async () => {
  await session(she, '王子轩').click()
  await type(she, '这是新的首页')
  // The file and its DataTransfer have to be made inside the page, since the drop event needs
  // objects from there; the handle carries them over to dispatchEvent.
  const picture = await she.evaluateHandle(async () => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 320, height: 200 })
    canvas.getContext('2d')!.fillRect(20, 20, 100, 60)
    const blob = await new Promise<Blob | null>((done) => canvas.toBlob(done))
    const carried = new DataTransfer()
    carried.items.add(new File([blob!], '首页.png', { type: 'image/png' }))
    return carried
  })
  await messages(she).dispatchEvent('drop', { dataTransfer: picture })
  await input(she).locator('img').waitFor()
  // The text goes wherever the focus is, so this also depends on the cursor standing in the input,
  // behind the picture, after the drop.
  await she.keyboard.insertText('你觉得怎么样？')
  // In another company the picture would be gone.
  await she.getByTitle('点击切换企业').click()
  await she.getByText('尚未上传的文件除外').waitFor()
  await she.getByRole('button', { name: '继续填写' }).click()
  await input(she).press('Enter')
  // She leaves right after Enter, when the picture may still be on its way. Text and picture have
  // to stay with the chat they were written in, whichever is open when they go out.
  await session(she, '新版客户端').click()
  await write(she, '我先去开会')

  await expect.poll(() => said(hisPhone, '陈思雨', 3)).toEqual(['这是新的首页', '首页.png', '你觉得怎么样？'])
  await expect.poll(() => said(hisPhone, '新版客户端', 1)).toEqual(['我先去开会'])
  await message(she, '我先去开会').waitFor()
  expect(await message(she, '你觉得怎么样？').count()).toBe(0)
})

it('keeps a text to itself while it is being composed', async () => {
  await session(she, '王子轩').click()
  await input(she).click()
  // Composing goes through the browser's own protocol, because Playwright's keyboard has no call
  // for unfinished input.
  const keyboard = await she.context().newCDPSession(she)
  const before = await said(hisPhone, '陈思雨', 1)
  const compose = (text: string) =>
    keyboard.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length })
  await compose('ni')
  await compose('ni hao')
  // The key that takes the letters as they are; input methods mark it as theirs.
  const enter = { key: 'Enter', code: 'Enter', windowsVirtualKeyCode: 229 }
  // The page receives an Enter while letters are still being composed. It belongs to the input
  // method and must not send anything, which the comparison with before checks; only the Enter
  // after the text is settled does.
  await keyboard.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...enter })
  await keyboard.send('Input.insertText', { text: '你好' })
  await keyboard.send('Input.dispatchKeyEvent', { type: 'keyUp', ...enter })
  await expect.poll(() => input(she).innerText()).toBe('你好')
  expect(await said(hisPhone, '陈思雨', 1)).toEqual(before)

  await she.keyboard.press('Enter')
  await expect.poll(() => said(hisPhone, '陈思雨', 1)).toEqual(['你好'])
})

it('holds what is written while the service is away, and sends it once and in order', async () => {
  await session(she, '王子轩').click()
  await write(she, '我们继续')
  // The last message before the outage has to have arrived, as it is the fixed point from which
  // the order is compared later.
  await expect.poll(() => said(hisPhone, '陈思雨', 1)).toEqual(['我们继续'])

  await service.stop()
  const texts = ['第一条', '第二条', '第三条', '第四条']
  await write(she, ...texts.slice(0, 3))
  await session(she, '新版客户端').click()
  await write(she, '大家稍等')
  await messages(she).getByText('等待发送').waitFor()
  await session(she, '王子轩').click()
  // The fourth text is written after one for another chat, so both the order within a chat and the
  // separation of chats are put to the test.
  await write(she, texts[3]!)
  await expect.poll(() => messages(she).getByText('等待发送').count()).toBe(4)
  // Not even the page has to stay, nor what was only begun.
  await type(she, '还有')
  // After the reload the waiting texts and the draft can come only from what the client has
  // stored, as the service is still away.
  await she.reload()
  await session(she, '王子轩').getByText('草稿').waitFor()
  await session(she, '王子轩').click()
  for (const text of texts) await message(she, text).waitFor()
  await expect.poll(() => input(she).innerText()).toBe('还有')
  await input(she).fill('')

  await service.start()
  // Exactly these five, newest last: a text sent twice or out of turn would shift the list. The
  // longer limit leaves time for the client to find the service again.
  await expect.poll(() => said(hisPhone, '陈思雨', 5), { timeout: 60_000 }).toEqual(['我们继续', ...texts])
  await expect.poll(() => said(hisPhone, '新版客户端', 1)).toEqual(['大家稍等'])
  await expect.poll(() => messages(she).getByText('等待发送').count()).toBe(0)
  const shown = await messages(she).innerText()
  // The screen has to agree with the service. The pattern picks out the four numbered texts, and a
  // doubled one would make the match longer.
  expect(shown.match(/第.条/g)).toEqual(texts)
  // The way to the service was gone, and the pages said so.
  for (const client of [hers!, his!]) client.errors.length = 0
})

it('has no gap and nothing recalled after time away, and shows it to nobody else', async () => {
  await session(he, '陈思雨').click()
  await messages(he).locator('[data-message]').first().waitFor()
  // Read is what she has been told of.
  await expect.poll(() => messages(she).getByText('未读').count()).toBe(0)
  await his!.quit()
  const herPhone = await service.phone(people.employee)
  const { group_id } = await chatOf(herPhone, '王子轩')
  const numbers = Array.from({ length: 60 }, (_, index) => `第${index + 1}项`)
  const sent: { id: number }[] = []
  // One after another and not all at once, so that the messages are stored in the order of their
  // numbers.
  for (const content of numbers)
    sent.push(await herPhone.post('desktop/mit.chat/send', { group_id, type: 1, content }))
  // Index 29 is 第30项. Recalled, it no longer counts as unread, which leaves 59 of 60.
  await herPhone.post('desktop/mit.chat/setRevoke', { id: sent[29]!.id })

  await his!.start()
  const login = await his!.window('login')
  // The list comes from the last time; the service only confirms it.
  let answer = () => {}
  const asked = new Promise<void>((go) => (answer = go))
  // The request for the list is held back until answer is called. The row awaited before that can
  // therefore only come from what was stored; the number 59 has to come after.
  await login.context().route('**/mit.chat/sessions', (route) => asked.then(() => route.continue()))
  await login.getByRole('button', { name: '直接登录' }).click()
  he = await his!.window('main')
  await session(he, '陈思雨').waitFor()
  answer()
  await session(he, '陈思雨').getByLabel('59条未读').waitFor()

  await session(he, '陈思雨').click()
  await message(he, '第60项').waitFor()
  const seen = new Set<string>()
  await messages(he).hover()
  // Texts are gathered while scrolling up, so they need not be on the page all at the same time.
  // Every round notes what is visible and scrolls on, until 第1项 has been seen; the set swallows
  // what is seen twice.
  await until('the first of them', async () => {
    for (const text of (await messages(he).innerText()).match(/第\d+项|撤回了一条消息/g) ?? []) seen.add(text)
    await he.mouse.wheel(0, -200)
    return seen.has('第1项')
  })
  // The tip has no number and so sorts as 0, before 第1项. All numbers but 30 have to follow, which
  // rules out a gap as well as the recalled text.
  expect([...seen].sort(byNumber)).toEqual(['撤回了一条消息', ...numbers.filter((one) => one !== '第30项')])

  await write(he, '不要套现')
  // The word is masked in what the service hands out: 不要套现 is written, 不要** is stored.
  await expect.poll(() => said(herPhone, '王子轩', 1)).toEqual(['不要**'])

  await his!.restart()
  const again = await his!.window('login')
  await again.getByRole('button', { name: '切换账号' }).click()
  await fillIn(again, people.personnel)
  // Exact, because 直接登录 on the same window contains 登录 as well.
  await again.getByRole('button', { name: '登录', exact: true }).click()
  const another = await his!.window('main')
  await session(another, '林晓峰').waitFor()
  // The stored list that helped him above belongs to his account. With another account at the same
  // client, neither his chats nor their messages may show.
  expect(await another.locator('body').innerText()).not.toMatch(/第\d+项|陈思雨/)
})

const byNumber = (a: string, b: string) => numberIn(a) - numberIn(b)
/**
 * A text without digits gives 0 instead of NaN, which would leave the order of sorting undefined.
 */
const numberIn = (text: string) => Number(/\d+/.exec(text)?.[0] ?? 0)
