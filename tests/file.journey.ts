/*
 * Drives the personnel pages through three journeys around employee files: contracts and papers
 * kept in the file dialog, a tax form with its checks, and one record changed from two clients.
 * Each test works through locators, which look the page up again at every use, so one locator
 * serves a dialog that is closed and opened repeatedly. Within a test the steps build on each
 * other: what an early step saves is what later ones look for in the list, the log or the
 * printout. Reordering them therefore breaks the later expectations.
 */
import { expect, it } from 'vitest'
import { session } from './chat.ts'
import { atWork, leaveBy, people, Service } from './client.ts'

/** The whole of what a company keeps of one employee. */

const pixel = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
)
/**
 * A picture and a document, because the two upload places differ: the contract form takes both,
 * while a paper such as 毕业证 refuses the document for its kind.
 */
const portrait = { name: '证件照.png', mimeType: 'image/png', buffer: pixel }
const scan = { name: '合同.pdf', mimeType: 'application/pdf', buffer: Buffer.from('%PDF-1.4') }

it('keeps contracts and papers with their employee, and prints his file', async () => {
  const { client, main } = await atWork(people.personnel)
  await main.getByRole('navigation', { name: '主导航' }).getByRole('button', { name: '智能人事' }).click()
  const file = main.getByRole('dialog', { name: '员工档案' })
  // Goes through the search, so the employee need not be in the part of the list that is showing.
  // Each call after the first follows a close(), which leaves the list free to be used again.
  async function open(name: string, tab: string) {
    await main.getByPlaceholder('姓名/手机号/员工编号').fill(name)
    await main.getByRole('button', { name: '搜索' }).click()
    await main
      .getByRole('row', { name: new RegExp(name) })
      .getByRole('button', { name: '查看' })
      .click()
    // Content of the file has to be there before a tab is chosen; the click then meets a dialog
    // that has been drawn.
    await file.getByText('成长记录', { exact: true }).waitFor()
    await file.getByRole('tab', { name: tab }).click()
  }
  async function close() {
    await file.getByRole('button', { name: '关闭此对话框' }).click()
    // Waiting for the dialog to leave the page keeps the next open() from finding the previous
    // employee's file under the same name.
    await file.waitFor({ state: 'detached' })
  }
  // Opens the list by keyboard and takes the last visible match, as an earlier list may still be
  // on the page. Once the list closes, the visible filter matches nothing, which counts as hidden,
  // so the next field starts without leftovers.
  async function choose(label: string, option: RegExp) {
    await file.getByLabel(label, { exact: true }).press('Enter')
    const options = main.getByRole('option', { name: option }).locator('visible=true')
    await options.last().click()
    await options.first().waitFor({ state: 'hidden' })
  }
  async function upload(button: () => Promise<void>, ...files: (typeof scan)[]) {
    // The wait begins before the button is pressed and is awaited afterwards. Begun later, it
    // could miss a chooser that had opened at once.
    const chooser = main.waitForEvent('filechooser')
    await button()
    await (await chooser).setFiles(files)
  }

  // A form that opens at the lower edge comes into sight with its buttons.
  await open('王子轩', '在职信息')
  await file.getByRole('button', { name: '编辑' }).last().click()
  const ok = file.getByRole('button', { name: '确定' })
  // Polled, since the form may still be moving into place. The lower edge must lie strictly inside
  // the window: at a height of 800, an edge at 790 passes and one at 800 doesn't.
  await expect
    .poll(() => ok.evaluate((button) => button.getBoundingClientRect().bottom < innerHeight))
    .toBe(true)
  await file.getByRole('button', { name: '取消' }).click()
  await close()

  await open('王子轩', '合同信息')
  // A function, so that the position is measured anew on each call; the first measurement is taken
  // before the form opens.
  const place = () => file.getByRole('tab', { name: '合同信息' }).boundingBox()
  const before = await place()
  await file.getByRole('button', { name: '添加' }).click()
  await file.getByLabel('合同编号').fill('HT-2031')
  await choose('合同类型', /^固定期限/)
  // The end is one day before the start, 2031-05-31 against 2031-06-01, so the first attempt to
  // save has to be refused.
  for (const [label, day] of [
    ['合同开始日期', '2031-06-01'],
    ['合同结束日期', '2031-05-31'],
  ] as const) {
    await file.getByLabel(label).fill(day)
    await file.getByLabel(label).press('Tab')
  }
  await choose('合同签约公司', /松涛/)
  await upload(() => file.getByText('点击或拖放上传').click(), scan, portrait)
  // The name of the second file shows that the form has taken the upload before it is submitted.
  await file.getByText('证件照.png').waitFor()
  await file.getByRole('button', { name: '确定' }).click()
  // However far down the form goes, his name and the tabs stay where they are.
  expect(await place()).toEqual(before)
  await file.getByText('合同开始时间要小于合同结束时间').waitFor()
  // Only the end date is corrected. The number, the type and both attachments must have outlived
  // the refusal, for the saved contract is checked for them without being filled in again.
  await file.getByLabel('合同结束日期').fill('2034-05-31')
  await file.getByLabel('合同结束日期').press('Enter')
  await file.getByRole('button', { name: '确定' }).click()
  // Found by its number, so the same locator can later prove that the contract is absent from
  // another employee's file. The state 未生效 holds as long as the day the program goes by is before
  // 2031-06-01.
  const contract = file.getByRole('article').filter({ hasText: 'HT-2031' })
  await contract.getByText('未生效').waitFor()
  expect(await contract.getByText(/^附件\d$/).count()).toBe(2)

  await file.getByRole('tab', { name: '材料附件' }).click()
  await file.getByRole('button', { name: '上传附件' }).click()
  // The exact name keeps a paper whose name merely contains this one from matching as well.
  const paper = (name: string) => file.getByRole('button', { name, exact: true })
  await upload(() => paper('毕业证').click(), scan)
  await main.getByText('毕业证上传仅支持图片格式').waitFor()
  await upload(() => paper('证件照').click(), portrait)
  // Saving waits until the button holds an element with the role of presentation, which an image
  // with an empty alternative text has.
  await paper('证件照').getByRole('presentation').waitFor()
  await file.getByRole('button', { name: '上传附件' }).click()
  await main.getByText('编辑成功').waitFor()
  await close()

  await open('徐梓萱', '合同信息')
  // count() doesn't wait. Without an article on the page first, the zero below could just mean
  // that nothing had loaded yet.
  await file.getByRole('article').first().waitFor()
  expect(await contract.count()).toBe(0)
  await file.getByRole('tab', { name: '材料附件' }).click()
  await paper('证件照').waitFor()
  // An exact number, so it changes with the kinds of paper on offer; the wait for 证件照 makes sure
  // the list is there to be counted.
  expect(await file.getByText('未上传').count()).toBe(9)
  await close()

  await open('王子轩', '操作记录')
  // Both entries stem from the steps above, so the log is read last, after the paper and the
  // contract were saved.
  await file.getByText(/上传了证件照/).waitFor()
  await file.getByText(/新增了合同HT-2031/).waitFor()
  await file.getByRole('button', { name: '打印' }).click()
  const print = await client.window('EmpPrintDetail')
  await print.getByText('员工档案详情').last().waitFor()
  expect(await print.locator('.photo img').evaluate((photo: HTMLImageElement) => photo.src)).toContain('.png')
  await client.screenshot(print, 'archive')
  await print.getByRole('button', { name: '打印' }).click()
  // Nothing here closes the print window; it has to go by itself once printing was asked for.
  await client.gone('EmpPrintDetail')
})

it('files a tax report only as far as it is complete, and begins it anew', async () => {
  const { main } = await atWork(people.personnel)
  await main.getByRole('navigation', { name: '主导航' }).getByRole('button', { name: '智能人事' }).click()
  await main
    .getByRole('row', { name: /徐梓萱/ })
    .getByRole('button', { name: '查看' })
    .click()
  const file = main.getByRole('dialog', { name: '员工档案' })
  await file.getByRole('tab', { name: '个税信息' }).click()
  await file.getByText('残疾', { exact: true }).click()
  // The last character is a check on the 17 before it. Their weighted sum is 167, which leaves 2
  // when divided by 11, and 2 stands for X. Ending in 1 is therefore wrong, and the number filled
  // in further down is right.
  await file.getByLabel('证件号码').fill('110105194912310021')
  await file.getByText('你输入的身份证号非法').waitFor()
  await file.getByRole('button', { name: '更新保存' }).click()
  await file.getByText('请输入残疾号').waitFor()
  await file.getByLabel('残疾号').fill('C-11')
  await file.getByLabel('证件号码').fill('11010519491231002X')
  // Read at once and without polling: the date must follow from digits 7 to 14 of the number,
  // 19491231, as soon as that is filled in.
  expect(await file.getByLabel('出生日期').inputValue()).toBe('1949-12-31')
  await file.getByRole('button', { name: '更新保存' }).click()
  await main.getByText('更新保存成功').waitFor()
  // Emptied without saving, so that the reset has something to undo. It must bring back the value
  // saved last, not a blank form.
  await file.getByLabel('残疾号').fill('')
  await file.getByRole('button', { name: '重置' }).click()
  await expect.poll(() => file.getByLabel('残疾号').inputValue()).toBe('C-11')
})

it('takes from her own page and from personnel what each has changed, whoever saves last', async () => {
  const service = await Service.start('--control')
  const [office, own] = [await service.client(), await service.client()]
  const [main, chen] = [await office.signIn(people.personnel), await own.signIn(people.employee)]
  await main.getByRole('navigation', { name: '主导航' }).getByRole('button', { name: '智能人事' }).click()
  const row = main.getByRole('row', { name: /陈思雨/ })
  await main.getByPlaceholder('姓名/手机号/员工编号').fill('陈思雨')
  await main.getByRole('button', { name: '搜索' }).click()
  const dialog = main.getByRole('dialog', { name: '快速编辑' })
  // Looks up the field in whichever quick edit is open, so it can also show a change that arrives
  // while the dialog stands there.
  const cardNumber = dialog.getByLabel('身份证号')
  const save = async () => {
    await dialog.getByRole('button', { name: '确定' }).click()
    await dialog.waitFor({ state: 'detached' })
  }
  const employee = await service.phone(people.employee)
  async function openOwn() {
    await employee.post('control/invite_archives', { remind_list_cn: '基本信息' })
    await session(chen, '档案完善').click()
    // Every call sends another invitation into the same session, so the newest one is at the end.
    // The window of the call before must be gone by then, which send() sees to.
    await chen.getByRole('button', { name: '去完善' }).last().click()
    return own.window('MyFile')
  }
  const send = async (window: Awaited<ReturnType<typeof openOwn>>) => {
    const page = window.frameLocator('iframe')
    await page.getByRole('button', { name: '提交' }).click()
    await page.getByText('内容已写入您的档案').waitFor()
    await own.screenshot(window, 'file-own')
    await leaveBy(window.getByRole('button', { name: '关闭' }).click())
    await own.gone('MyFile')
  }

  // Both are open; first personnel saves, then she does.
  let window = await openOwn()
  await window.frameLocator('iframe').getByLabel('户籍地址').fill('文三路218号')
  await row.getByRole('button', { name: '快速编辑' }).click()
  // Her form was opened before this number is saved and she changes just the address. If sending
  // wrote back the whole form, the number would be lost again, and the wait on the row would fail.
  await cardNumber.fill('320599199204280265')
  await save()
  await send(window)
  await row.getByText('320599199204280265').waitFor()

  // The other way round.
  await row.getByRole('button', { name: '快速编辑' }).click()
  await dialog.getByLabel('工作地点').fill('三楼')
  window = await openOwn()
  const page = window.frameLocator('iframe')
  expect(await page.getByLabel('户籍地址').inputValue()).toBe('文三路218号')
  // Moves the birthday from 0428 to 0429, which changes the check digit from 5 to 0; the separate
  // birthday field is filled to agree with it.
  await page.getByLabel('证件号码').fill('320599199204290260')
  await page.getByLabel('生日', { exact: true }).fill('1992-04-29')
  await send(window)
  // What she has changed stands in the open dialog, too.
  await expect.poll(() => cardNumber.inputValue()).toBe('320599199204290260')
  // The dialog was opened before her change and holds an unsaved place of work. Saving must add 三楼
  // and leave her new number alone, and both are checked afterwards.
  await save()
  await row.getByText('320599199204290260').waitFor()
  await row.getByRole('button', { name: '快速编辑' }).click()
  expect(await dialog.getByLabel('工作地点').inputValue()).toBe('三楼')
  await office.screenshot(main, 'file-quick-edit')
})
