/*
 * Drives a head and an employee, signed in on two clients of one service, through the cards their
 * notices arrive as. Requests sent through a phone create what a card is about, and the pages must
 * then show it without being reloaded. The clients, pages and phone are shared by the journeys, so
 * the order matters: a journey begins with the conversation, drafts and scroll position the one
 * before it left. Steps that go offline end by going online again and emptying the collected
 * errors.
 */
import dayjs from 'dayjs'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { session } from './chat.ts'
import { type Client, people, type Phone, Service } from './client.ts'
import { loaded } from './requests.ts'
import { beforeJourneys } from './shared.ts'

/** Notices as cards: what people do on them, and how they are read. */

const EMPLOYEE = '300003'
let service: Service
let office: Client, client: Client
let head: Page, main: Page
let employee: Phone
beforeJourneys(async () => {
  service = await Service.start('--control')
  ;[office, client, employee] = await Promise.all([
    service.client(),
    service.client(),
    service.phone(people.employee),
  ])
  ;[head, main] = await Promise.all([office.signIn(people.head), client.signIn(people.employee)])
})

/**
 * A string matches anywhere in a card's text, so it has to be distinctive enough to leave one
 * card.
 */
const card = (page: Page, text: string | RegExp) => page.getByRole('article').filter({ hasText: text })
const button = (page: Page, text: string, name: string) => card(page, text).getByRole('button', { name })
const open = (page: Page, name: string) => session(page, name).click()

it('decides on a card, and it is done on both sides', async () => {
  const punch = await employee.post<string>('control/miss_punch')
  // The card is found by the time written on it: month and day without a leading zero, the hour
  // with one, so 2024-03-05 09:00 becomes 2024年3月5日 09:00.
  const missed = dayjs(punch).format('YYYY年M月D日 HH:mm')
  await open(main, '考勤异常')
  // More than one card may offer this button, and waiting on a locator that matches several
  // elements throws, hence first().
  await button(main, missed, '处理异常').first().waitFor()

  await open(head, '审批助手')
  const repair = { repair_time: punch, remarks: '忘记打卡' }
  // Sent from the phone and not from the open page, so the employee's card has to change to 处理中 by
  // news from the service.
  await employee.post('desktop/approval.StaffApproval/senRepairApproval', repair)
  await card(main, missed).getByText('处理中').waitFor()
  await button(head, '忘记打卡', '同意').click()
  const drawer = head.getByRole('dialog', { name: '确认同意' })
  // A click on this ready-made phrase puts it into the text box, as the check after the failed
  // sending shows.
  await drawer.getByRole('button', { name: '情况属实' }).click()
  await office.screenshot(head, 'notices-decide')

  // What can't be sent is still there, and is sent once.
  await head.context().setOffline(true)
  await drawer.getByRole('button', { name: '确认同意' }).click()
  await head.getByText('网络连接失败').first().waitFor()
  // The failed sending must leave both the drawer and its text, because the second click below
  // sends them without filling in anything again.
  expect(await drawer.getByRole('textbox').inputValue()).toBe('情况属实')
  await head.context().setOffline(false)
  await drawer.getByRole('button', { name: '确认同意' }).click()
  await drawer.waitFor({ state: 'detached' })
  await card(head, '忘记打卡').getByText('已处理').waitFor()
  await button(head, '忘记打卡', '已同意').waitFor()

  await card(main, missed).getByText('已处理').waitFor()
  await button(main, missed, '查看详情').click()
  // The head's remark has come through to the details the employee opens.
  await main.locator('.approval-panel').getByText('情况属实').waitFor()
  await client.screenshot(main, 'notices-exception')

  // A comment that isn't sent yet is lost only to whoever says so.
  await main.getByRole('button', { name: '评论' }).click()
  // A locator is looked up anew at each use, so this one still works after the question about
  // leaving has been answered.
  const comment = main.getByRole('dialog', { name: '添加评论' }).getByRole('textbox')
  await comment.fill('补卡理由')
  await open(main, '考勤确认')
  await main.getByRole('button', { name: '继续填写' }).click()
  expect(await comment.inputValue()).toBe('补卡理由')
  await open(main, '考勤确认')
  // Without exact, the name would also match a longer one that contains 离开.
  await main.getByRole('button', { name: '离开', exact: true }).click()
  await comment.waitFor({ state: 'detached' })
  // Empties the array in place, so errors collected up to here, as while the head was offline,
  // aren't carried into what follows.
  office.errors.splice(0)
})

it('keeps the place of whoever reads older notices, whatever comes or fails', async () => {
  const phone = await service.phone(people.head)
  const publish = (name: string) => phone.post('control/notice', { notice_type: 0, title: name })
  // Each notice is awaited before the next, which fixes their order. The full stop belongs to the
  // title: 更新4 alone would also match 更新40 to 更新45, while 更新4。 matches one card.
  for (let at = 1; at <= 45; at++) await publish(`更新${at}。`)
  await open(head, '版本更新')
  await card(head, '更新45。').waitFor()
  // The distance from the top of the viewport, so it changes when the list shifts under the
  // reader, even if the card itself stays the same.
  const top = async (name: string) => (await card(head, name).first().boundingBox())?.y
  const back = (px: number) => head.mouse.wheel(0, -px)
  // The wheel acts on whatever lies under the mouse, so the pointer has to rest on the list before
  // any scrolling.
  await card(head, '更新45。').hover()

  // Away from the newest end, a new notice has to be announced by a button and must not pull the
  // list down.
  await back(200)
  await publish('更新46。')
  await head.getByRole('button', { name: '1条新通知' }).waitFor()
  const before = await top('更新43。')
  // Half a second in which a late shift of the list would show. Comparing at once could pass too
  // early.
  await head.waitForTimeout(500)
  expect(await top('更新43。')).toBe(before)

  await head.context().setOffline(true)
  const failed = head.getByRole('button', { name: '更早的通知加载失败，重试' })
  await expect
    .poll(async () => {
      // One turn of the wheel may not reach the end of what is loaded, so each poll scrolls
      // further up until the failure is shown.
      await back(600)
      return failed.isVisible()
    })
    .toBe(true)
  await office.screenshot(head, 'notices-older')
  // The older ones come by themselves, above what the person looks at.
  const headings = head.getByRole('article').getByRole('heading')
  // The card is remembered by its title, since its index changes as soon as older ones are put
  // before it.
  const inView = (await headings.nth(3).textContent())!
  const place = await top(inView)
  await head.context().setOffline(false)
  // Nobody clicks the button to try again: being online must be enough to make it go.
  await failed.waitFor({ state: 'detached' })
  await expect.poll(() => headings.first().textContent()).not.toBe(inView)
  expect(await top(inView)).toBe(place)
  await expect
    .poll(async () => {
      await back(600)
      return card(head, 'Velqa桌面端1.0正式发布').count()
    })
    .toBe(1)
  // The list may hold just a part of its cards at a time, so titles are gathered on the way down
  // from the oldest.
  const seen = new Set<string>()
  // Ends once the newest title was seen, or after 60 turns of 500 pixels, so a list that gets
  // stuck fails at the count below and doesn't run forever.
  for (let turn = 0; turn < 60 && !seen.has('更新46。'); turn++) {
    const names = await headings.allTextContents()
    // A set drops duplicates, so the sizes differ as soon as one title stands in the list twice.
    expect(new Set(names).size).toBe(names.length)
    names.forEach((name) => seen.add(name))
    await head.mouse.wheel(0, 500)
    await head.waitForTimeout(50)
  }
  // 45 notices published first, one more while reading, and the release notice found at the top
  // make 47. A gap between loaded pages would give fewer.
  expect(seen.size).toBe(47)
  office.errors.splice(0)
})

it('confirms a month, asks about it, and saves a certificate', async () => {
  await open(main, '考勤确认')
  const month = card(main, '所属公司')
  await month.getByText('应出勤天数').click()
  const panel = main.locator('section', { has: main.getByRole('heading', { name: '考勤确认详情' }) })
  await panel.getByText('缺卡次数').waitFor()
  await panel.getByRole('button', { name: '对考勤有疑问' }).click()
  const question = main.getByRole('dialog', { name: '员工反馈' })
  await question.getByRole('textbox').fill('5日已经打卡')
  await question.getByRole('button', { name: '取消' }).click()
  await panel.getByRole('button', { name: '对考勤有疑问' }).click()
  // Cancelling closes the question but keeps its text for the next opening.
  expect(await question.getByRole('textbox').inputValue()).toBe('5日已经打卡')
  await question.getByRole('button', { name: '反馈' }).click()
  await main.getByText('反馈成功').waitFor()
  await month.getByRole('button', { name: '确认无误' }).click()
  // The card and the dialog both have a button of this name, so each click is bound to its own
  // container.
  await main.getByRole('dialog', { name: '温馨提示' }).getByRole('button', { name: '确认无误' }).click()
  await panel.getByRole('button', { name: '已确认' }).waitFor()
  await month.getByText('待确认').waitFor({ state: 'detached' })
  // Many laptops show no more than this, and still all three columns.
  await client.place(main, { left: 0, width: 1280 })
  // The page learns of its new width some time after the window was resized, so this has to hold
  // before the columns are looked at.
  await expect.poll(() => main.evaluate(() => innerWidth)).toBe(1280)
  for (const column of [session(main, '考勤确认'), month, panel]) expect(await column.isVisible()).toBe(true)
  await client.screenshot(main, 'notices-confirmed')

  await open(main, '证明开具')
  await main.getByRole('button', { name: '查看证明' }).click()
  await main.getByText('兹证明陈思雨').waitFor()
  await main.getByRole('button', { name: '下载证明' }).click()
  await client.letSave()
  await main.getByText('文件保存成功').waitFor()
  // latin1 turns every byte into one character, so a binary file can be read as text, and %PDF- is
  // how a PDF begins.
  expect(readFileSync(join(client.received, '证明.pdf'), 'latin1')).toMatch(/^%PDF-/)
})

it('leads from a reminder to the form that is to be filled in', async () => {
  const personnel = await service.phone(people.personnel)
  // T merely tells the compiler what to expect; the answer isn't checked against it.
  const form = <T>(name: string, input: object) =>
    personnel.post<T>(`desktop/questionnaire.Questionnaire/${name}`, input)
  // The id from this answer ties the next two requests to the form: the question is added first,
  // then the form is released to the employee.
  const { questionnaire_list_id } = await form<{ questionnaire_list_id: number }>('Create', {
    title: '满意度',
  })
  const question = {
    questionnaire_type: 3,
    questionnaire_problem_name: '您的意见',
    questionnaire_problem_item: '',
    questionnaire_problem_sort: 1,
  }
  await form('batchSetProblem', { data: [{ ...question, questionnaire_list_id }] })
  await form('Release', { questionnaire_list_id, range: 2, internal_push: 1, staff_ids: EMPLOYEE })
  // The newest stands first, wherever the list was left.
  await main.getByRole('listbox', { name: '会话' }).hover()
  // The pointer was put on the list of conversations, so this scrolls that list up and not the
  // cards.
  await main.mouse.wheel(0, -2000)
  await open(main, '智能填表')
  await button(main, '满意度', '去填写').click()
  await main.getByText('您的意见').waitFor()
  await main.getByRole('textbox').last().fill('很好')
  await main.getByRole('button', { name: '提交填写' }).click()
  await main.getByRole('button', { name: '确定' }).click()
  await main.getByRole('navigation', { name: '主导航' }).getByRole('button', { name: '消息' }).click()
  await card(main, '满意度').getByText('已填写').waitFor()
})

it('keeps apart what is written about two missed punches', async () => {
  await employee.post('control/clock', { days: 1 })
  await employee.post('control/miss_punch')
  const chat = main.getByRole('navigation', { name: '主导航' }).getByRole('button', { name: '消息' })
  const reason = main.getByLabel('补卡理由')
  // Filling in a form leaves the messages, so each call goes back there first. The number counts
  // the buttons on the page from 0.
  async function repair(at: number) {
    await chat.click()
    await open(main, '考勤异常')
    await main.getByRole('button', { name: '处理异常' }).nth(at).click()
    await loaded(main)
  }
  await repair(0)
  await reason.fill('手机没电')
  await repair(1)
  await main.getByText('之前填写的内容已存入草稿箱').waitFor()
  // The same locator now means the second form, and polling allows for the moment in which the
  // first one's text is still there.
  await expect.poll(() => reason.inputValue()).toBe('')
  await reason.fill('忘记打卡')
  await repair(0)
  await expect.poll(() => reason.inputValue()).toBe('手机没电')
  // Their titles are the same.
  await main.getByRole('button', { name: '草稿箱（2）' }).click()
  const drafts = main.getByRole('dialog', { name: '草稿箱' })
  await drafts.getByText('手机没电').waitFor()
  await drafts.getByText('忘记打卡').waitFor()
  await drafts.getByRole('button', { name: '关闭' }).click()
  // Back to the messages, where the next journey expects to find its conversation.
  await chat.click()
})

it('takes into the file what personnel has asked for', async () => {
  await open(main, '档案完善')
  await button(main, '待完善内容', '去完善').click()
  const window = await client.window('MyFile')
  // The form lies in a frame inside the window, and locators of the window itself don't reach into
  // it.
  const page = window.frameLocator('iframe')
  // Without exact, this label would also match the one for the contact's number, which begins with
  // the same words.
  await page.getByLabel('* 紧急联系人', { exact: true }).fill('陈建国')
  // Emptied on purpose: the first sending must be refused with a message naming this field.
  await page.getByLabel('紧急联系人联系方式').fill('')
  await page.getByRole('button', { name: '提交' }).click()
  await page.getByText('请填写紧急联系人联系方式').waitFor()
  await page.getByLabel('紧急联系人联系方式').fill('13912345678')
  await client.screenshot(window, 'notices-file')
  await page.getByRole('button', { name: '提交' }).click()
  await page.getByText('内容已写入您的档案').waitFor()
  await card(main, '待完善内容').getByText('已提交').waitFor()
})
