/*
 * Follows new hires from both sides, the personnel office in its windows and the candidate on a
 * phone page opened in the same browser context. The first test goes the whole way in one run,
 * from configuring the form through registering, correcting and printing to the confirmed entry,
 * and later steps rely on what earlier ones saved. The second reads the code on an exported poster
 * back out of the PDF and opens its address. The third has a colleague give up a hire while both
 * the record and the phone page are open.
 */
import jsQR from 'jsqr'
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Locator, Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { atWork, people, Service, smsCode } from './client.ts'
import { fillDate, pick, signOnPhone } from './forms.ts'

/** What people tell of themselves before their first day. */

const row = (main: Page, name: string) => main.getByRole('row').filter({ hasText: name }).first()
/**
 * Matches only while the section is unfolded, since the button with its title must be expanded.
 */
const section = (page: Page, title: string) =>
  page.locator('section').filter({ has: page.getByRole('button', { name: title, expanded: true }) })
const click = (place: Page | Locator, name: string) =>
  place.getByRole('button', { name, exact: true }).click()

async function start() {
  const service = await Service.start()
  const client = await service.client()
  const main = await client.signIn(people.personnel)
  await main.evaluate(() => (location.hash = '#/home/Hr/entry'))
  await row(main, '顾清扬').waitFor()
  return { service, client, main }
}

it('asks candidates what the company wants to know, and takes them on with it', async () => {
  const { service, client, main } = await start()
  await click(main, '更多功能')
  await main.getByRole('menuitem', { name: '入职登记配置' }).click()
  await click(main, '新增')
  const own = main.getByRole('dialog', { name: '自定义' })
  await pick(own, '所属模块', '基本信息')
  await own.getByLabel('字段名称').fill('鞋码')
  await pick(own, '字段类型', '下拉')
  // Confirmed without options on purpose, to be refused with 请添加设置项.
  await click(own, '确定')
  await own.getByText('请添加设置项').waitFor()
  for (const [at, size] of ['41', '42'].entries()) {
    // at runs from 0 and the labels from 1, so 41 goes into 选项1 and 42 into 选项2.
    await click(own, '添加')
    await own.getByLabel(`选项${at + 1}`).fill(size)
  }
  await click(own, '确定')
  // Makes 鞋码 compulsory, which the candidate's form has to insist on further down.
  await main.getByRole('switch', { name: '鞋码是否必填' }).press('Space')
  // What is hidden can't be required.
  await main.getByRole('switch', { name: 'QQ号是否可见' }).press('Space')
  expect(await main.getByRole('switch', { name: 'QQ号是否必填' }).isDisabled()).toBe(true)
  await client.screenshot(main, 'registration-configuration')
  await click(main, '保存')
  await row(main, '顾清扬').getByRole('button', { name: '查看' }).click()

  const record = await client.window('InductionDetail')
  await record.getByText('(入职查看无法编辑)').first().waitFor()
  // Nothing can be edited before the candidate has registered; afterwards the sections of this
  // same window offer 编辑.
  expect(await record.getByRole('button', { name: '编辑', exact: true }).count()).toBe(0)

  const phone = await main.context().newPage()
  await phone.goto(`${service.origin}/entry/`)
  await phone.getByLabel('手机号').fill('13700000002')
  await click(phone, '获取验证码')
  await phone.getByLabel('短信验证码').fill(smsCode)
  await click(phone, '查看短信')
  await phone.getByRole('link').click()
  await phone.getByLabel('证件号码').fill('320599199604121239')
  const home = phone.getByRole('group', { name: '籍贯' })
  await home.getByLabel('省份').selectOption('山东省')
  await home.getByLabel('城市').selectOption('青岛市')
  await phone.getByLabel('* 紧急联系人', { exact: true }).fill('顾平')
  await phone.getByLabel('紧急联系人联系方式').fill('13700000090')
  // The second job is there to be deleted again: after the reload just one 工作单位 may be left.
  for (const name of ['晨曦咨询', '误填']) {
    await click(phone, '添加工作经历')
    await phone.getByLabel('工作单位').last().fill(name)
  }
  await phone.getByRole('button', { name: '删除' }).last().click()
  await phone.getByLabel('毕业证').setInputFiles('service/public/pictures/anniversary.png')
  await phone.getByRole('img').waitFor()
  // What he has filled in stays on his phone.
  await phone.reload()
  await phone.getByRole('img').waitFor()
  expect(await phone.getByLabel('证件号码').inputValue()).toBe('320599199604121239')
  expect(await phone.getByLabel('工作单位').count()).toBe(1)
  await phone.getByLabel('生日', { exact: true }).fill('2999-01-01')
  // Leaving the field is enough to bring up the complaint about the date; nothing is submitted for
  // it.
  await phone.getByLabel('性别').focus()
  await phone.getByText('生日不能晚于今天').waitFor()
  await phone.getByLabel('生日', { exact: true }).fill('1996-04-12')
  // He signs what he has read, and may do it anew.
  await phone.getByText('1、本人承诺').waitFor()
  await signOnPhone(phone)
  // With the signature cleared and 鞋码 still empty, the form names 鞋码 first, and the signature only
  // at the next try.
  await click(phone, '清空')
  await click(phone, '提交登记')
  await phone.getByText('请填写鞋码').waitFor()
  await phone.getByLabel('鞋码').selectOption('42')
  await click(phone, '提交登记')
  await phone.getByText('请签名').waitFor()
  await signOnPhone(phone)
  await click(phone, '添加教育经历')
  await phone.getByLabel('毕业院校').fill('东湖大学')
  const education = phone.locator('#registration section', { hasText: '添加教育经历' })
  // This choice is what the record later shows as 至今.
  await education.getByLabel('是否长期').selectOption('是')
  await click(phone, '提交登记')
  await phone.getByText('登记已提交').waitFor()
  await phone.close()

  // Whoever looks at it sees it come in.
  await record.getByText('已登记', { exact: true }).waitFor()
  await section(record, '基本信息 *').getByText('42', { exact: true }).waitFor()
  await section(record, '教育经历 *').getByText('至今').waitFor()

  // Both sections are being edited at once. Saving 工资卡 must neither close the contact section nor
  // lose the 文三路218号 that is typed there but not yet saved.
  const [contact, card] = [section(record, '联系信息 *'), section(record, '工资卡')]
  await click(contact, '编辑')
  await contact.getByLabel('个人邮箱').fill('abc')
  await contact.getByLabel('现居住地').fill('文三路218号')
  await click(card, '编辑')
  await card.getByLabel('银行名称').fill('招商银行')
  await click(card, '确定')
  await card.getByText('招商银行').waitFor()
  expect(await contact.getByLabel('现居住地').inputValue()).toBe('文三路218号')
  // abc is no mail address, so this must be refused and the section stay open for the correction.
  await click(contact, '确定')
  await contact.getByText('请输入正确的邮箱地址').waitFor()
  await contact.getByLabel('个人邮箱').fill('gu@example.com')
  await click(contact, '确定')
  await contact.getByText('文三路218号').waitFor()
  await client.screenshot(record, 'registration-record')

  await click(record, '打印/下载')
  const paper = await client.window('PrintDownload')
  await paper.getByText('入职声明与签名').waitFor()
  await paper.getByText('东湖大学').waitFor()
  await client.screenshot(paper, 'registration-form')
  await click(paper, '关闭')

  await click(record, '确认入职')
  const form = await client.window('EntryForm')
  await fillDate(form.locator('.consent-form'), '实际入职日期', service.day())
  await click(form, '确认入职')
  await client.gone('EntryForm')
  await record.getByText('已确认', { exact: true }).waitFor()
  expect(await record.getByRole('button', { name: '确认入职' }).count()).toBe(0)
  await click(record, '关闭')
  // A confirmed hire leaves this list and turns up under 近期入职.
  await row(main, '顾清扬').waitFor({ state: 'detached' })
  await main.getByRole('tab', { name: '近期入职' }).click()
  await row(main, '顾清扬').getByText('已确认').waitFor()
})

it('prints a poster that leads to the registration of its department', async () => {
  const { client, main } = await start()
  await click(main, '自助入职')
  const dialog = main.getByRole('dialog', { name: '自助入职' })
  await dialog.getByText('打开支付宝扫一扫').waitFor()
  await dialog.getByRole('combobox').fill('测试部')
  // An option of this name could also stand in a list that is hidden, so the click goes to the
  // visible one.
  await main.getByRole('option', { name: '测试部', exact: true }).locator('visible=true').click()
  await dialog.locator('strong').getByText('测试部').waitFor()
  await dialog.getByRole('radio', { name: '微信扫码' }).click()
  await dialog.getByText('打开微信扫一扫').waitFor()
  await client.screenshot(main, 'registration-poster')
  await click(dialog, '导出文档')
  await main.getByText('文件保存成功').waitFor()
  const [saved] = readdirSync(client.downloads).filter((name) => /^入职登记_测试部_\d+\.pdf$/.test(name))
  // Its page holds one picture.
  const pdf = readFileSync(join(client.downloads, saved!))
  // A JPEG can lie in a PDF with its bytes unchanged, so it is cut out from the first start mark
  // to the last end mark. The end given to subarray is exclusive, and + 2 takes in the two bytes
  // of the end mark.
  const picture = pdf.subarray(
    pdf.indexOf(Buffer.from([0xff, 0xd8, 0xff])),
    pdf.lastIndexOf(Buffer.from([0xff, 0xd9])) + 2,
  )
  // The browser does the decoding. The pixels come back as a plain array, four numbers for each,
  // and are put into a clamped array again for jsQR.
  const { data, width, height } = await main.evaluate(async (base64) => {
    const image = new Image()
    image.src = `data:image/jpeg;base64,${base64}`
    await image.decode()
    // The code stands in the lower half, and can be read at half its size.
    const [width, height] = [image.width >> 1, image.height >> 2]
    const pen = new OffscreenCanvas(width, height).getContext('2d')!
    // An image of 800 by 1200 gives a canvas of 400 by 300 and is drawn at 400 by 600, starting
    // 300 above it. So the upper half falls outside, and the lower half fills the canvas.
    pen.drawImage(image, 0, -height, width, height * 2)
    return { data: [...pen.getImageData(0, 0, width, height).data], width, height }
  }, picture.toString('base64'))
  const address = jsQR(Uint8ClampedArray.from(data), width, height)?.data
  expect(address).toMatch(/&shujubao_auth=1$/)

  const phone = await main.context().newPage()
  await phone.goto(address!)
  await phone.getByText('入职部门：测试部').waitFor()
  await phone.close()
})

it('says in an open registration, and on his phone, that the company waits no longer', async () => {
  const { service, client, main } = await atWork(people.personnel)
  await main.evaluate(() => (location.hash = '#/home/Hr/entry'))
  await row(main, '陆子谦').getByRole('button', { name: '查看' }).click()
  const record = await client.window('InductionDetail')
  const begin = record.getByRole('button', { name: '确认入职' })
  // Seen first, so that its absence after the giving up means something.
  await begin.waitFor()

  // The colleague acts through the service alone, so the open windows can't know of the change
  // from anything done in them.
  const colleague = await service.phone(people.boss)
  const invited = { mobile: '13700000003', code: smsCode }
  await colleague.post('phone/entry.Registration/code', invited)
  const [{ address }] = await colleague.post<[{ address: string }]>(
    'phone/entry.Registration/messages',
    invited,
  )
  // Opened before the hire is given up, so that the form on the phone is out of date when it is
  // submitted.
  const phone = await main.context().newPage()
  await phone.goto(address)
  await phone.getByText('入职部门').waitFor()

  const { list } = await colleague.get<{
    list: { data: { staff_employee_id: number; real_name: string }[] }
  }>('desktop/hr.StaffEmployee/list')
  // filter and map leave a list, here with the id of 陆子谦, and giveUp is sent that list as it is.
  const staff_employee_id = list.data
    .filter(({ real_name }) => real_name === '陆子谦')
    .map((one) => one.staff_employee_id)
  const given = { staff_employee_id, reason: 431, remarks: '已去别处' }
  await colleague.post('desktop/hr.StaffEmployee/giveUp', given)
  await record.getByText('已放弃入职').waitFor()
  expect(await begin.count()).toBe(0)
  await client.screenshot(record, 'registration-given-up')
  await click(record, '关闭')
  await click(phone, '提交登记')
  await phone.getByText('该链接已失效，请联系人事部门').waitFor()
  await phone.close()
})
