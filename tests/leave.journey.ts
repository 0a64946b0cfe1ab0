/*
 * Follows requests for leave between an employee and the head who decides on them, each at his own
 * client of one service. The first test leads from an empty form through a draft, a restart, two
 * approvals and a cut line to a smaller balance; the second has a request refused, sent again and
 * withdrawn. Both fill the form through the helpers at the top. The number of waiting requests and
 * the days left are read before anything is sent, because later checks count from them.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { session } from './chat.ts'
import { people, Service, until } from './client.ts'
import { approvers, choose, decide, loaded, openRequest, pick, send } from './requests.ts'
import { toTray, unreadAt } from './tray.ts'

/** A leave request from the form to the decision, as both sides see it. */

/** From Friday to Tuesday, with no holiday near: three working days, or two and a half. */
const [FRIDAY, TUESDAY] = ['2026-03-13', '2026-03-17'] as const
const PICTURE = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkYPhfDwAChwGA60e6kgAAAABJRU5ErkJggg==',
  'base64',
)

const openLeave = (main: Page) => openRequest(main, '请假')
const reason = (main: Page) => main.getByLabel('请假事由')
/**
 * Either default can be replaced alone, and `= {}` lets the whole argument be left out. The kinds
 * are patterns tied to the start, since an option's text can go on with the days that remain.
 */
async function askFor(main: Page, { kind = /^年假/, why = '回家探亲' } = {}) {
  await pick(main, main.getByLabel('请假类型'), kind)
  await choose(main.getByPlaceholder('请选择请假开始时间'), FRIDAY)
  await choose(main.getByPlaceholder('请选择请假结束时间'), TUESDAY)
  await reason(main).fill(why)
}
/** Days of annual leave that are left. */
async function balance(main: Page) {
  // The balance is taken from the option's own text: 剩余2.5天 gives 2.5. `force` skips Playwright's
  // checks before the click, `visible=true` passes over options in closed lists, and Escape closes
  // the list again without choosing.
  await main.getByLabel('请假类型').click({ force: true })
  const option = main.getByRole('option', { name: /^年假/ }).locator('visible=true')
  const [, days] = /剩余([\d.]+)天/.exec((await option.textContent()) ?? '') ?? []
  await main.keyboard.press('Escape')
  return Number(days)
}
/**
 * The half of the day is the last combobox in the row of the end time.
 */
const untilDay = (main: Page, half: string) =>
  pick(main, main.locator('.el-form-item', { hasText: '结束时间' }).getByRole('combobox').last(), half)

it('asks for leave with a picture, goes on after a restart, and hears that it was granted', async () => {
  const service = await Service.start()
  const [client, office] = await Promise.all([service.client(), service.client()])
  const [first, head] = await Promise.all([client.signIn(people.employee), office.signIn(people.head)])
  let main = first
  await openLeave(main)
  // The form is still empty here, so sending it must end at the message about the missing reason.
  await main.getByRole('button', { name: '发起审批' }).click()
  await main.getByText('请填写请假事由').waitFor()

  const before = await balance(main)
  await askFor(main)
  // Friday and Monday count 1 each, the weekend nothing, and Tuesday until noon 0.5, which makes
  // 2.5.
  await main.getByText('2.5', { exact: true }).waitFor()
  await approvers(main).getByText('林晓峰').waitFor()
  // `count()` doesn't wait, so the other approver has to be on the list before the absence of this
  // one means anything.
  expect(await approvers(main).getByText('周明远').count()).toBe(0)
  // From three days on the head of the company decides as well.
  await untilDay(main, '下午')
  await approvers(main).getByText('周明远').waitFor()

  // The wait begins before the click and is awaited after it, as the event could otherwise pass
  // unheard. The picture comes from memory and needs no file on the disk.
  const chooser = main.waitForEvent('filechooser')
  await main.getByRole('button', { name: '+ 图片' }).click()
  await (await chooser).setFiles({ name: '车票.png', mimeType: 'image/png', buffer: PICTURE })
  await main.getByRole('img', { name: '车票.png' }).waitFor()
  await main.getByRole('button', { name: '存草稿' }).click()
  await main.getByRole('button', { name: '草稿箱（1）' }).waitFor()
  await client.screenshot(main, 'leave')

  await client.restart()
  // The restart ends the old page, so `main` is assigned anew and locators made from the old one
  // must not be used again.
  main = await client.signInAgain()
  await openLeave(main)
  await main.getByRole('img', { name: '车票.png' }).waitFor()
  expect(await reason(main).inputValue()).toBe('回家探亲')
  // His name also shows that the draft kept the half of the day: with 2.5 days he would not be on
  // the list.
  await approvers(main).getByText('周明远').waitFor()

  // The head of the department works on something else; the tray tells him, and leads him to the request.
  const navigation = head.getByRole('button', { name: /OA审批/ })
  const waiting = Number(await navigation.locator('b').textContent())
  // The window goes to the tray before the request is sent, so that the news arrives while it is
  // hidden.
  const icon = await toTray(office, head)
  await send(main)
  // `attached` asks only that the new count is in the page, not that it can be seen.
  await navigation.filter({ hasText: String(waiting + 1) }).waitFor({ state: 'attached' })
  const unread = await unreadAt(office, icon)
  await office.screenshot(unread, 'leave-tray')
  await unread.getByRole('button', { name: /陈思雨的请假申请/ }).click()
  await until('the main window', () => office.isShown(head))
  await expect.poll(() => session(head, '审批助手').getAttribute('aria-selected')).toBe('true')
  await head.getByRole('article').filter({ hasText: '陈思雨的请假申请' }).last().click()
  await head.locator('.approval-panel').getByText('回家探亲').waitFor()
  await office.screenshot(head, 'leave-notice')
  await decide(head, '同意', '注意交接')
  await navigation.filter({ hasText: String(waiting) }).waitFor()

  // Row 0 holds the titles, so `nth(1)` is the topmost request.
  const row = main.getByRole('row').nth(1)
  await row.getByText('审批中').waitFor()
  await row.getByRole('button').click()
  const details = main.getByRole('dialog')
  await details.getByText('注意交接').first().waitFor()
  const boss = await service.phone(people.boss)
  const approval = 'desktop/approval.StaffApproval'
  const { data } = await boss.get<{ data: { staff_approval_id: number }[] }>(`${approval}/myApproval`, {
    type: 1,
  })
  // The first entry is taken to be the request sent above.
  const { staff_approval_id } = data[0]!
  const comment = { content: '路上注意安全', filelist: '[]', file_new_list: '[]' }
  await boss.post(`${approval}/Discuss`, { staff_approval_id, ...comment })
  await details.getByText('路上注意安全').waitFor()
  // The list and the request that is open follow by themselves, also what happened while the line was cut.
  await main.context().setOffline(true)
  // The boss acts through his phone, which the page's offline setting doesn't touch. The approval
  // therefore goes through while the window can't hear of it.
  await boss.post(`${approval}/approvalAction`, { type: 1, staff_approval_id })
  await main.context().setOffline(false)
  await row.getByText('审批通过').waitFor()
  await details.getByText('审批通过', { exact: true }).first().waitFor()
  // Whatever the window asked for while the line was cut failed, and may say so.
  const others = client.errors.splice(0).filter((error) => !/DISCONNECTED|Failed to fetch/.test(error))
  // `splice(0)` has also emptied the list, so the tolerated errors won't turn up when it is read
  // later.
  expect(others).toEqual([])
  await details.getByRole('button', { name: '下载' }).click()
  await client.letSave()
  await main.getByText('文件保存成功').waitFor()
  await main.keyboard.press('Escape')

  // Neither the draft nor what was sent comes back, and the balance is smaller.
  await main.getByRole('tab', { name: '发起申请' }).click()
  await loaded(main)
  await main.getByRole('button', { name: '草稿箱（0）' }).waitFor()
  expect(await reason(main).inputValue()).toBe('')
  // With the afternoon included, Friday, Monday and Tuesday are 3 whole days: a balance of 10
  // would now be 7.
  expect(await balance(main)).toBe(before - 3)
})

it('makes a refused request again, and takes it back', async () => {
  const service = await Service.start()
  const [client, office] = await Promise.all([service.client(), service.client()])
  const [main, head] = await Promise.all([client.signIn(people.employee), office.signIn(people.head)])
  const navigation = head.getByRole('button', { name: /OA审批/ })
  const waiting = Number(await navigation.locator('b').textContent())

  await openLeave(main)
  await askFor(main, { kind: /^事假/, why: '搬家' })
  await send(main)

  await navigation.filter({ hasText: String(waiting + 1) }).click()
  await head.getByRole('tab', { name: /审批中心/ }).click()
  await head.getByRole('row').nth(1).getByText('搬家').click()
  // The keyboard stays with the question.
  await head.getByRole('button', { name: '同意', exact: true }).click()
  await head.getByPlaceholder('请输入审批意见').press('Shift+Tab')
  await head.keyboard.press('Shift+Tab')
  // After two steps backwards the focused element must still contain 确认同意. Had the focus slipped
  // to the page behind, nothing would match and the wait would run out.
  await head.locator(':focus').filter({ hasText: '确认同意' }).waitFor()
  // Escape drops the approval without sending it, so the request is still open to be refused.
  await head.keyboard.press('Escape')
  await decide(head, '拒绝', '那几天要上线')

  // A locator is looked up anew at each use. The same `row` therefore shows 审批拒绝 now, and 审批中
  // after the second sending.
  const row = main.getByRole('row').nth(1)
  await row.getByText('审批拒绝').waitFor()
  await row.getByRole('button').click()
  await main.getByText('那几天要上线').first().waitFor()
  await main.getByRole('button', { name: '再次提交' }).click()
  // The old reason arrives some time after the click. Text filled in earlier could be overwritten
  // by it.
  await until('what was asked for', async () => (await reason(main).inputValue()) === '搬家')
  await reason(main).fill('搬家，已和同事说好')
  await send(main)

  await row.getByText('审批中').waitFor()
  await row.getByRole('button').click()
  await main.getByRole('button', { name: '撤销' }).click()
  await main.getByRole('button', { name: '确认', exact: true }).click()
  await row.getByText('审批撤销').waitFor()
  // With 4 waiting at the start, the count goes to 5, back to 4 on the refusal, to 5 on the second
  // sending and to 4 once it is withdrawn.
  await navigation.filter({ hasText: String(waiting) }).waitFor()
})
