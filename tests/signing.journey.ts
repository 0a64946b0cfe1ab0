/*
 * Takes an online contract through its whole life: personnel fills in a template, sends it to
 * people listed in a sheet, one of them signs on a phone page, and the signed document ends up
 * among the contracts. The existing contracts are ended first, so that the people turn up among
 * those without one. The main window, the template window and the phone page work on the same
 * service, and a step in one is checked by what appears in another. Of the three people one fails,
 * one signs and one has the contract withdrawn, so the later steps depend on the sheet.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Locator, Page } from 'playwright-core'
import { it } from 'vitest'
import { readLines, writeLines } from '../service/ground/workbooks.ts'
import { people, Service, until } from './client.ts'
import { fillDate, signOnPhone } from './forms.ts'

/** Contracts that are signed online, from a template to the document that both sides have signed. */

const row = (place: Page | Locator, name: string) => place.getByRole('row').filter({ hasText: name }).first()

/** The contracts of these people end today. */
async function endContracts(service: Service, mobiles: string[]) {
  const personnel = await service.phone(people.personnel)
  const base = 'desktop/hr.StaffContract'
  const { list } = await personnel.post<{ list: { data: { staff_contract_id: number; mobile: string }[] } }>(
    `${base}/list`,
    { page_size: 100 },
  )
  // The service knows contracts by their own ids, so the mobiles are looked up in the list. Only
  // people within its first 100 entries are found.
  const ended = list.data.filter(({ mobile }) => mobiles.includes(mobile))
  await personnel.post(`${base}/batchDimissionContract`, {
    staff_contract_id: ended.map((one) => one.staff_contract_id),
    contract_dimission_date: service.day(),
  })
}

/** Somebody signs on the page that plays his phone, with the link from his SMS. */
async function signContract(phone: Page, service: Service, mobile: string, name: string) {
  await phone.goto(`${service.origin}/signing/`)
  // A field that is out of sight has no role.
  await phone.getByRole('textbox', { name: '手机号' }).fill(mobile)
  await phone.getByRole('button', { name: '获取验证码' }).click()
  await phone.getByRole('textbox', { name: '短信验证码' }).fill('888888')
  await phone.getByRole('button', { name: '查看短信' }).click()
  await phone.getByRole('link', { name: /key=/ }).click()
  await phone.getByText('请仔细阅读后签署').waitFor()
  await phone.getByLabel('姓名').fill(name)
  await phone.getByRole('button', { name: '获取验证码' }).click()
  // The button changes its name once the second code has been sent. That code is for signing; the
  // one before it was for reading the SMS.
  await phone.getByRole('button', { name: '重新获取' }).waitFor()
  await phone.getByRole('textbox', { name: '短信验证码' }).fill('888888')
  // Without a signature nothing is signed, and what was typed stays.
  await phone.getByRole('button', { name: '确认签署' }).click()
  await phone.getByText('请先签名').waitFor()
  // Name and code are not filled in again after the refused try, so the second click succeeds only
  // if both were kept.
  await signOnPhone(phone)
  await phone.getByRole('button', { name: '确认签署' }).click()
  // The company's seal follows by itself, and then the document.
  await phone.getByText('双方已签署完成').waitFor()
  await phone.getByRole('link', { name: '下载已签署的合同' }).waitFor()
}

it('sends a template to three people, of whom one signs, and leaves his contract with its document', async () => {
  const service = await Service.start()
  // Done before the client starts, so the list is right when it is first opened.
  await endContracts(service, [people.head, people.employee, people.colleague])
  const client = await service.client()
  const main = await client.signIn(people.personnel)
  const tab = (name: string) => main.getByRole('tab', { name, exact: true }).click()
  await main.getByRole('navigation', { name: '主导航' }).getByRole('button', { name: '智能人事' }).click()
  await main.getByRole('button', { name: '合同管理' }).click()
  await tab('未签订')

  await row(main, '陈思雨').getByRole('button', { name: '电子签' }).click()
  const templates = main.getByRole('dialog', { name: '电子签续签' })
  await client.screenshot(main, 'signing-templates')
  await row(templates, '固定期限劳动合同').getByRole('button', { name: '选择' }).click()
  const window = await client.window('UseTemplate')
  // Runs from the service's own today to 365 days later, not by the clock of the computer.
  await fillDate(window.locator('body'), '合同开始日期', service.day())
  await fillDate(window.locator('body'), '合同截止日期', service.day(365))
  await window.getByText('企业自动盖章').waitFor()
  await client.screenshot(window, 'signing-one')
  // No file knows where the company is; nothing goes out unnoticed.
  await window.getByRole('button', { name: '发起合同' }).click()
  const question = window.getByRole('dialog', { name: '提示' })
  await question.getByText('“甲方送达地址（公司）”尚未填写').waitFor()
  await client.screenshot(window, 'signing-blanks')
  await question.getByRole('button', { name: '返回填写' }).click()
  await window.getByRole('tab', { name: '多人发送' }).click()
  await window.getByRole('button', { name: '发起合同' }).click()
  await window.getByText('请选择参与方信息').waitFor()
  await window.getByRole('button', { name: '下载模板' }).click()
  await client.letSave()
  const sheet = join(client.received, '固定期限劳动合同模板.xlsx')
  // Asks again until the file is there and has content: a failed read counts as an empty file, and
  // an empty one as no answer yet. Its first line gives the headings for the sheet that is sent
  // back.
  const [header] = await until('the sheet', async () => {
    const file = { name: '', type: '', bytes: await readFile(sheet).catch(() => Buffer.alloc(0)) }
    return file.bytes.length ? readLines(file) : null
  })

  // These follow name and mobile and must keep the order of the downloaded headings. The third row
  // below pairs a mobile from the staff with a name that isn't its owner's, which makes it the one
  // that can't be sent.
  const values = ['工程师', '上海市', '12000', '南京路1号', '延安路2号']
  const { bytes } = await writeLines(
    '名单',
    [],
    [
      { cells: header! },
      { cells: ['陈思雨', people.employee, ...values] },
      { cells: ['林晓峰', people.head, ...values] },
      { cells: ['某某', people.colleague, ...values] },
    ],
  )
  // Begun before the click and awaited after it, so the event can't slip by in between.
  const chooser = window.waitForEvent('filechooser')
  await window.getByRole('button', { name: '上传模板' }).click()
  await (await chooser).setFiles({ name: '名单.xlsx', mimeType: '', buffer: bytes })
  await window.getByText('另有1行无法发起').waitFor()
  await window.getByRole('button', { name: '查看详情' }).click()
  await window.getByRole('dialog', { name: '详情' }).getByText('延安路2号').first().waitFor()
  await client.screenshot(window, 'signing-sheet')
  await window.getByRole('button', { name: '关闭此对话框' }).click()
  await client.screenshot(window, 'signing-many')
  await window.getByRole('button', { name: '发起合同' }).click()
  // The window closes by itself after sending, and the result is told in the main one: of three
  // rows, two sent and one not.
  await client.gone('UseTemplate')
  await main.getByText('已发起2份，1份未能发起').waitFor()
  await templates.getByRole('button', { name: '关闭此对话框' }).click()

  await tab('电子合同发送记录')
  await client.screenshot(main, 'signing-sends')
  // The button is the number of failures, 1, and opens the reason for them. Exact, as any name
  // with a 1 in it would match otherwise.
  await row(main, '固定期限劳动合同').getByRole('button', { name: '1', exact: true }).click()
  await main.getByText('姓名与花名册中该手机号的员工不一致').waitFor()
  await client.screenshot(main, 'signing-failures')
  await main.getByRole('button', { name: '关闭此对话框' }).click()

  await tab('待处理电子合同')
  await row(main, '陈思雨').getByText('乙方未签署').waitFor()
  // The phone is one more page beside the main window, which stays open on the list, so the change
  // of state can be seen arriving there.
  const phone = await main.context().newPage()
  await signContract(phone, service, people.employee, '陈思雨')
  await client.screenshot(phone, 'signing-phone')
  // Personnel sees it without a click on refresh.
  await row(main, '陈思雨').getByText('签署完成').waitFor()
  await client.screenshot(main, 'signing-tasks')
  await row(main, '陈思雨').getByRole('button', { name: '查看' }).click()
  const paper = await client.window('ExtWeb')
  await client.screenshot(paper, 'signing-paper')

  await row(main, '林晓峰').getByRole('button', { name: '催办' }).click()
  await main.getByText('催办成功').waitFor()
  await row(main, '林晓峰').getByRole('button', { name: '更多' }).click()
  // Menus of other rows can remain in the page unseen, so only the item on show is clicked.
  await main.getByRole('menuitem', { name: '作废' }).locator('visible=true').click()
  await main.getByRole('dialog', { name: '提示' }).getByRole('button', { name: '确定' }).click()
  // A withdrawn contract leaves the list of those pending, whereas the signed one stayed there as
  // 签署完成.
  await row(main, '林晓峰').waitFor({ state: 'detached' })

  await tab('已签订劳动合同')
  // The signed contract has to arrive here by itself, marked as electronic; nobody enters it by
  // hand.
  await row(main, '陈思雨').getByText('电子合同').waitFor()
  await client.screenshot(main, 'signing-signed')
})
