/*
 * Plays one signed-in person's dealings with colleagues, groups and messages in the client's
 * windows. The service, the client and its main window are set up once and shared, so what a test
 * leaves open, creates or sends is still there for the next. The other side is played through
 * service.phone, which calls the server as another person, and the main window has to show the
 * outcome without being reloaded. Child windows are fetched by name when a click has opened them,
 * and clicks that close them go through leaveBy. The last test leaves the shared state alone and
 * starts a larger company of its own.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { input, session, type, write } from './chat.ts'
import { type Client, leaveBy, people, Service, until } from './client.ts'
import { beforeJourneys } from './shared.ts'

/** Finding people, groups from their first to their last day, and what can be done with a message later. */

const inBook = (page: Page, name: string) => page.locator('.contacts').getByRole('button', { name }).first()
/**
 * Matches any row that contains the text, so a name should not be part of another that is shown at
 * the same time.
 */
const row = (page: Page, name: string) => page.locator('.entry-row', { hasText: name })
/**
 * Some lists let one choose several and offer checkboxes, others just one and offer radio buttons.
 * Whichever is there gets ticked.
 */
const tick = (page: Page, name: string) =>
  page.getByRole('checkbox', { name }).or(page.getByRole('radio', { name })).check()
/**
 * Exact, because names contain one another: 确认 would also match 确认转让, and a click fails when it
 * finds two buttons.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()

const openBook = (page: Page) => page.getByRole('navigation').getByText('通讯录', { exact: true }).click()

let service: Service
let client: Client
let main: Page
// Everything below acts as this person, except the last test and what is done by phone.
beforeJourneys(async () => {
  service = await Service.start()
  client = await service.client()
  main = await client.signIn(people.head)
})

/**
 * Hides the global type of the same name within these tests. Of its fields only id is read.
 */
interface Request {
  id: number
  type: number
}

it('makes a colleague a friend, who then can be written to', async () => {
  await openBook(main)
  await main.getByPlaceholder('请搜索组织名称或姓名').fill('刘浩')
  await row(main, '刘浩然').click()

  const card = await client.window('BusinessCard')
  await press(card, '添加好友')
  await card.getByLabel('申请内容').fill('你好，项目 100% 需要你')
  await leaveBy(press(card, '提交申请'))
  await client.gone('BusinessCard')

  await inBook(main, '我的好友').click()
  await main.getByRole('tab', { name: '新的请求' }).click()
  await row(main, '刘浩然').getByText('等待对方通过').waitFor()

  // The colleague's side: he finds the request among his own and accepts it, while the main window
  // stays open.
  const phone = await service.phone('13800000011')
  const { data } = await phone.get<{ data: Request[] }>('desktop/mit.chat_user/friend_add_flows')
  // Takes the first request in the list. The type is 1 for a friend here, and 2 for a group
  // further down.
  await phone.post('desktop/mit.chat_user/deal_apply', { id: data[0]!.id, state: 1, type: 1 })
  await main.getByRole('tab', { name: '我的好友' }).click()
  await row(main, '刘浩然').click()
  const known = await client.window('BusinessCard')
  await leaveBy(known.getByRole('button', { name: '发送消息' }).click())
  await session(main, '刘浩然').waitFor()
  await main.getByText('你们已成为好友，现在可以开始聊天了').last().waitFor()
})

it('leads a group from its first day to another owner', async () => {
  await openBook(main)
  await inBook(main, '我的群组').click()
  await press(main, '新建群聊')

  const picker = await client.window('Organization')
  // Ticking a department stands for the people in it, so no member is chosen by name.
  await tick(picker, '产品设计部')
  await leaveBy(press(picker, '下一步'))
  const naming = await client.window('Initiate')
  await naming.getByRole('textbox').fill('创新')
  await leaveBy(press(naming, '完成'))
  await client.gone('Initiate')
  await row(main, '创新').click()

  await main.getByTitle('聊天设置').click()
  const settings = main.getByRole('dialog', { name: '群设置' })
  await settings.getByText('群名称').click()
  // The box for the name lies outside the settings dialog, so it is looked for in the whole page.
  await main.locator('.el-message-box input').fill('创新 100%')
  await press(main, '提交修改')
  await session(main, '创新 100%').waitFor()
  await settings.getByText('创新 100%').first().waitFor()

  const quiet = settings.getByRole('switch', { name: '消息免打扰' })
  // The event goes straight to the switch's own element, whether or not the mouse could reach it
  // there.
  await quiet.dispatchEvent('click')
  await session(main, '创新 100%').getByAltText('免打扰').waitFor()
  await expect.poll(() => quiet.isChecked()).toBe(true)

  // A member would like to bring somebody; the owner has the last word.
  const member = await service.phone('13800000017')
  const newcomer = await service.phone(people.employee)
  // The server knows people by an id, not by the mobile number they sign in with, so each is asked
  // for his own.
  const uid = async (phone: typeof member) =>
    (await phone.get<{ staff: { staff_account_id: number } }>('desktop/staff.MyInfo/GetMyinfo')).staff
      .staff_account_id
  const groups = await member.get<{ list: { id: number; name: string }[] }>(
    'desktop/mit.chat_books/getGroupList',
  )
  // Found by the new name in another member's list, which shows that the renaming has reached the
  // server. No match would fail here.
  const group_id = groups.list.find(({ name }) => name === '创新 100%')!.id
  // Coming from a member, this only makes a request: the newcomer appears in the settings after
  // the owner has approved it below.
  await member.post('desktop/mit.chat_group/addGroupMember', { group_id, uids: await uid(newcomer) })

  await settings.getByText('群管理').click()
  const management = main.getByRole('dialog', { name: '群管理' })
  await management.getByText('邀请进群申请确认').click()
  const requests = await client.window('RequestsList')
  await row(requests, '陈思雨').getByRole('button', { name: '审核' }).click()
  await press(requests, '通过')
  await requests.getByText('暂无申请记录').waitFor()
  await leaveBy(requests.getByTitle('关闭').click())
  await settings.getByTitle('陈思雨').waitFor()

  // The order matters: the group goes to the member first, and only then does the former owner
  // leave it.
  await management.getByText('群主管理权转让').click()
  const members = await client.window('Person')
  await tick(members, '高若曦')
  await leaveBy(press(members, '确认'))
  await press(main, '确认转让')
  await press(main, '退出群聊')
  await press(main, '确认退出')
  await expect.poll(() => session(main, '创新 100%').count()).toBe(0)
  const setting = await member.get<{ admin_uid: number; users: number }>(
    'desktop/mit.chat_group/getGroupSetting',
    { group_id },
  )
  // One person came in and the former owner left, so 5 is also the number that the group began
  // with.
  expect(setting).toMatchObject({ admin_uid: await uid(member), users: 5 })
})

it("lets who got a group's card ask to come in", async () => {
  const owner = await service.phone('13800000017')
  // Adds the ending to a base number: 18 gives the mobile number that ends in 018, by which the
  // account is then found.
  const uidOf = async (ending: number) =>
    (
      await owner.get<{ uid: number }>('desktop/mit.chat_user/search_account', {
        keyword: 13_800_000_000 + ending,
      })
    ).uid
  // The card sent to this account turns up in the main window, so this is the person signed in
  // there.
  const guest = await uidOf(2)
  const { id: group_id } = await owner.post<{ id: number }>('desktop/mit.chat_group/create', {
    name: '读书会',
    join_method: 2,
    uids: [await uidOf(18), await uidOf(19)].join(),
  })
  await owner.post('desktop/mit.chat_group/sendGroupCard', { group_id, to_uids: guest })

  await session(main, '高若曦').click()
  await main.locator('article').getByText('读书会').click()
  const card = await client.window('QrCode')
  await press(card, '申请加入群聊')
  // The button itself changes to say that the request is waiting. The conversation appears only
  // once the owner has accepted.
  await card.getByRole('button', { name: '正在审核中' }).waitFor()

  const { data } = await owner.get<{ data: Request[] }>('desktop/mit.chat_user/apply_flows')
  await owner.post('desktop/mit.chat_user/deal_apply', { id: data[0]!.id, state: 1, type: 2 })
  await session(main, '读书会').waitFor()
})

it('passes a message on to three chats, and finds it again in the records', async () => {
  await session(main, '新版客户端').click()
  // Text that a careless decoding would spoil: the bare percent sign makes decodeURIComponent
  // throw, and %20 would turn into a space.
  await write(main, '测试覆盖 100%，%20 也别丢')

  const said = main.locator('article', { hasText: '测试覆盖 100%，%20 也别丢' })
  await said.getByText('未读').waitFor()
  await said.locator('.body').click({ button: 'right' })
  await main.getByRole('menuitem', { name: '转发' }).click()
  const forward = await client.window('Forward')
  for (const name of ['周明远', '松涛智能全员群', '研发中心']) await tick(forward, name)
  await leaveBy(press(forward, '确认'))
  for (const name of ['周明远', '松涛智能全员群', '研发中心'])
    await session(main, name).getByText('测试覆盖 100%，%20 也别丢').waitFor()

  await session(main, '研发中心').click()
  await main.getByTitle('聊天记录和文件').click()
  const records = await client.window('Records')
  await records.getByPlaceholder('搜索').fill('100%')
  await press(records, '搜索')
  // Exactly one hit, so the percent sign is looked for as it was typed.
  await expect.poll(() => records.getByTitle('定位聊天位置').count()).toBe(1)
  await leaveBy(records.getByTitle('定位聊天位置').click())
  await client.gone('Records')
  await main.locator('article', { hasText: '测试覆盖 100%，%20 也别丢' }).waitFor()
})

it('keeps phrases, and sends them without touching what was typed', async () => {
  await session(main, '周明远').click()
  // Typed but not sent. The phrase chosen below goes out at once as a message of its own, and this
  // has to stay in the input.
  await type(main, '还没写完')

  await main.getByTitle('常用语').click()
  const drawer = main.getByRole('dialog', { name: '常用语-快捷回复' })
  await press(main, '添加常用语')
  await main.locator('.el-message-box input').fill('进度 100%，请查收')
  await press(main, '保存')
  await drawer.getByText('进度 100%，请查收').click()
  await main.locator('article', { hasText: '进度 100%，请查收' }).waitFor()
  expect(await input(main).innerText()).toContain('还没写完')
})

it('reaches the first of many groups', async () => {
  const phone = await service.phone(people.head)
  const uids: number[] = []
  for (const keyword of [people.employee, people.colleague])
    uids.push((await phone.get<{ uid: number }>('desktop/mit.chat_user/search_account', { keyword })).uid)
  // More groups than the list shows at once, made by the same person who is signed in here.
  for (let number = 1; number <= 25; number++)
    await phone.post('desktop/mit.chat_group/create', { name: `第${number}小组`, uids: uids.join() })

  await openBook(main)
  await inBook(main, '我的群组').click()
  // The wheel turns whatever lies under the mouse, so the mouse has to be over the list first.
  await row(main, '第25小组').hover()
  // Each try scrolls 400 pixels further and looks again. The name is not part of 第11小组 or 第21小组,
  // so no other row can pass for it.
  await until('the first group', async () => {
    await main.mouse.wheel(0, 400)
    return row(main, '第1小组').isVisible()
  })
})

it('shows a company of 5,000 people by drawing only what is seen', async () => {
  // These names hide the shared ones, so this test doesn't touch the small company of the others.
  const service = await Service.start('--people', '5000')
  const client = await service.client()
  const main = await client.signIn(people.boss)
  await openBook(main)
  await row(main, '第1事业部').click()
  await row(main, '第1事业部3组').click()
  await main.getByText('部门：第1事业部-第1事业部3组').first().waitFor()

  await main.getByPlaceholder('请搜索组织名称或姓名').fill('王')
  // Two digits or more, so at least ten hits.
  await main.getByText(/搜索结果：\d{2,}项/).waitFor()
  // Counts the rows in the DOM, seen or not. More than 5 rules out an empty list, and fewer than
  // 60 a list drawn in full.
  const drawn = await main.locator('.entry-row').count()
  expect(drawn).toBeGreaterThan(5)
  expect(drawn).toBeLessThan(60)
})
