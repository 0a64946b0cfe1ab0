/*
 * Fills in forms on a phone-sized page, breaks off by reloading, changing the person or losing the
 * session, and checks what is restored. Drafts live in the page's localStorage under keys that
 * begin with "draft ", and `left` lists them to show whether sending has cleared them. One page
 * stands for the phone of everybody in a test, so drafts of different people meet in the same
 * storage. Signed-in `Phone` objects act beside it through the service's interface, preparing data
 * or making the changes that the page has to cope with.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { password, people, type Phone, Service, smsCode } from './client.ts'
import { signOnPhone } from './forms.ts'

/** What is half written on the pages for phones: it waits for who wrote it, and goes when it has been sent. */

const click = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()
/**
 * Reads the storage of the origin that the page is on, so the page must still be at the service.
 * It finds the drafts of everybody who has used the page, not just those of the person signed in.
 */
const left = (page: Page) =>
  page.evaluate(() => Object.keys(localStorage).filter((key) => /^draft /.test(key)))

/**
 * The phone is a further page in the main window's browser context, cut to a small screen. Each
 * call starts a service of its own, so no test finds the data of another.
 */
async function start() {
  const service = await Service.start('--control')
  const client = await service.client()
  const main = await client.signIn(people.boss)
  const phone = await main.context().newPage()
  await phone.setViewportSize({ width: 360, height: 640 })
  return { service, client, main, phone }
}

/**
 * Needs somebody who is signed in, and gives the ids under which the service knows him in his
 * present company.
 */
async function whoIs(person: Phone) {
  type Mine = { staff: { staff_id: number; customer_id: number } }
  return (await person.get<Mine>('desktop/staff.MyInfo/GetMyinfo')).staff
}

/** The page of his own file, as his computer opens it. */
async function openFile(phone: Page, who: Phone, mobile: string) {
  // A quick login yields a temporary token, which travels in the address together with the ids.
  // The page thus knows whose file it shows without a login form.
  const { staff_id, customer_id } = await whoIs(who)
  const { token: tempCode } = await who.post<{ token: string }>('desktop/registration.Index/QuickLogin', {
    ...{ customer_id, mobile },
  })
  // The ids are numbers; `URLSearchParams` writes them as text, and the cast further down merely
  // satisfies the compiler.
  const query = { tempCode, staff_id, customer_id, targetPage: '/pages/file/file' }
  // Addresses that differ only after the # don't reload a page. Going through a blank one forces a
  // fresh start, so what shows up afterwards can't be left over in memory.
  await phone.goto('about:blank')
  await phone.goto(
    `${who.service.origin}/#/pages/file/file?${new URLSearchParams(query as unknown as Record<string, string>)}`,
  )
  await phone.getByText('请完善您的档案').waitFor()
}

it('keeps what people fill in of their own files, with its pictures, each for himself', async () => {
  const { service, client, phone } = await start()
  const [chen, wang] = [await service.phone(people.employee), await service.phone(people.colleague)]
  for (const one of [chen, wang])
    await one.post('control/invite_archives', { remind_list_cn: '联系信息、教育经历、附件材料' })

  // Chen leaves three kinds of things unsent: a plain field, an added entry of a list, and a
  // picture. All three are looked for again below.
  await openFile(phone, chen, people.employee)
  await phone.getByLabel('现居住地').fill('文三路218号')
  await click(phone, '添加教育经历')
  await phone.getByLabel('毕业院校').fill('东湖大学')
  await phone.getByLabel('毕业证').setInputFiles('service/public/pictures/anniversary.png')
  // The picture must have been taken in before the page is left.
  await phone.getByRole('img', { name: '已选择的图片' }).waitFor()

  await openFile(phone, wang, people.colleague)
  // Wang may have an address on file, so the check is that it isn't Chen's, not that the field is
  // empty.
  expect(await phone.getByLabel('现居住地').inputValue()).not.toBe('文三路218号')
  expect(await phone.getByLabel('毕业院校').count()).toBe(0)
  expect(await phone.getByRole('img', { name: '已选择的图片' }).count()).toBe(0)

  await openFile(phone, chen, people.employee)
  // The picture is waited for first, since the two values below are read once and without
  // retrying.
  await phone.getByRole('img', { name: '已选择的图片' }).waitFor()
  expect(await phone.getByLabel('现居住地').inputValue()).toBe('文三路218号')
  expect(await phone.getByLabel('毕业院校').inputValue()).toBe('东湖大学')
  await client.screenshot(phone, 'file-by-phone')
  await click(phone, '提交')
  await phone.getByText('已提交，内容已写入您的档案').waitFor()
  // Empty for both people: Chen's draft went with the sending, and Wang had typed nothing.
  expect(await left(phone)).toEqual([])
})

it('lays what somebody has changed in his lists over what personnel has changed there meanwhile', async () => {
  const { service, phone } = await start()
  const personnel = await service.phone(people.personnel)
  const call = 'desktop/hr.StaffEmployee'
  type Line = { id: number; work_unit: string }
  const { list } = await personnel.get<{
    list: { data: { staff_employee_id: number; real_name: string }[] }
  }>(`${call}/list`)
  const { staff_employee_id } = list.data.find(({ real_name }) => real_name === '陆子谦')!
  // Asks the service anew at each call, and so shows what is stored there, without what is still
  // unsent on the phone.
  const told = () => personnel.get<{ staffWork: Line[] }>(`${call}/info`, { staff_employee_id })

  await phone.goto(`${service.origin}/entry/`)
  await phone.getByLabel('手机号').fill('13700000003')
  await click(phone, '获取验证码')
  await phone.getByLabel('短信验证码').fill(smsCode)
  await click(phone, '查看短信')
  await phone.getByRole('link').click()
  const jobs = phone.locator('#registration section', { hasText: '添加工作经历' })
  // One field of the first saved job is changed, and below a third job is added that the service
  // doesn't know yet.
  await jobs.getByLabel('职务').first().fill('区域经理')
  await click(phone, '添加工作经历')
  await jobs.getByLabel('工作单位').last().fill('松涛智能')

  // Each line is sent back whole with one value replaced, so the other fields keep what the
  // service has.
  const [first, second] = (await told()).staffWork
  for (const line of [
    { ...first, remarks: '已核实' },
    { ...second, work_unit: '远山集团' },
  ])
    await personnel.post(`${call}/modify`, { ...line, method: '7', staff_employee_id })
  // The reload brings the lines as personnel left them, and the draft is laid over them.
  await phone.reload()
  await jobs.getByLabel('工作单位').last().waitFor()
  const valuesOf = (name: string) =>
    jobs
      .getByLabel(name, { exact: true })
      .evaluateAll((fields) => fields.map((field) => (field as HTMLInputElement).value))
  // The merge goes field by field. In the first job the duty comes from the draft and the remark
  // from personnel; the second, untouched on the phone, follows the service entirely; the third
  // exists in the draft alone.
  expect(await valuesOf('* 工作单位')).toEqual([first!.work_unit, '远山集团', '松涛智能'])
  expect(await valuesOf('职务')).toEqual(['区域经理', expect.any(String), ''])
  expect(await valuesOf('工作备注')).toEqual(['已核实', '', ''])
})

it('never shows one person what another has begun in the same form', async () => {
  const { service, phone } = await start()
  const maker = await service.phone(people.personnel)
  const FORM = 'desktop/questionnaire.Questionnaire'
  const { questionnaire_list_id } = await maker.post<{ questionnaire_list_id: number }>(`${FORM}/Create`, {
    ...{ title: '食堂意见', is_anonymous: 1 },
  })
  const question = { questionnaire_type: 3, questionnaire_problem_name: '您的意见', questionnaire_list_id }
  await maker.post(`${FORM}/batchSetProblem`, { data: [question] })
  const asked = await Promise.all(
    [people.employee, people.colleague].map(async (one) => whoIs(await service.phone(one))),
  )
  // Both are asked the same questionnaire, so the same form opens for either of them at one
  // address.
  const staff_ids = asked.map(({ staff_id }) => staff_id).join()
  await maker.post(`${FORM}/Release`, { questionnaire_list_id, range: 2, staff_ids, is_anonymous: 1 })
  const { url } = await maker.post<{ url: string }>(`${FORM}/GetQuestionnaireUrl`, { questionnaire_list_id })
  const opinion = phone.getByLabel(/您的意见/)
  // Used for the first login as well as after a lost session or a change of person; it ends when
  // the question can be answered.
  async function signIn(mobile: string) {
    await phone.getByLabel('手机号').fill(mobile)
    await phone.getByLabel('密码').fill(password)
    await click(phone, '登录')
    await opinion.waitFor()
  }

  await phone.goto(url)
  await signIn(people.employee)
  await opinion.fill('菜太咸')
  // She signs in elsewhere, which ends her session here.
  await service.phone(people.employee)
  // Her session is over, so sending leads back to the login form instead. What she wrote has to
  // survive that, while the next person signs in on the same page.
  await click(phone, '提交')
  await signIn(people.colleague)
  expect(await opinion.inputValue()).toBe('')
  await opinion.fill('很好')
  // Gives the page to somebody else without sending, which leaves two drafts side by side.
  await click(phone, '换人填写')
  await signIn(people.employee)
  expect(await opinion.inputValue()).toBe('菜太咸')
  await click(phone, '提交')
  // Waiting for the thanks makes sure that her draft has had its chance to go before the rest are
  // counted.
  await phone.getByText('已提交，谢谢').waitFor()
  // His own still wait for him.
  expect(await left(phone)).toHaveLength(1)
})

it('signs a contract with what stands in its fields, also after a reload, and the company puts its seal below', async () => {
  const { service, client, main, phone } = await start()
  const personnel = await service.phone(people.personnel)
  const { staff_id } = await whoIs(await service.phone(people.employee))
  const ESIGN = 'desktop/esign.ContractTemplate'
  type Templates = { info: { data: { template_id: string; template_name: string }[] } }
  const { info } = await personnel.get<Templates>(`${ESIGN}/getList`)
  const { template_id } = info.data.find(({ template_name }) => template_name === '实习协议')!
  // What the service suggests for this template is spread into the request below, where the values
  // written after it take precedence.
  const known = await personnel.get<{ contract_no: string }>(`${ESIGN}/getFillKeys`, { template_id })
  await personnel.post(`${ESIGN}/fillKeys`, {
    ...{ ...known, template_id, staff_id, doc_title: '实习协议', keys: '{}' },
    ...{ contract_start_time: service.day(), contract_end_time: service.day(90) },
  })
  const { info: tasks } = await personnel.post<{ info: { data: { sign_url: string }[] } }>(
    `${ESIGN}/dealSignList`,
  )

  // The field may hold several addresses separated by commas, and the last is opened. With a
  // single one, splitting gives just that one, so it works too.
  await phone.goto(tasks.data[0]!.sign_url.split(',').at(-1)!)
  const paper = phone.locator('#paper')
  const school = phone.getByLabel('就读学校')
  await school.fill('同济大学')
  await phone.getByLabel('紧急联系人及电话').fill('陈父 13900000000')
  await phone.reload()
  // Nothing has been sent yet, so after the reload both the sentence on the paper and the field
  // can only have been filled from the draft.
  await paper.getByText('乙方就读于同济大学').waitFor()
  expect(await school.inputValue()).toBe('同济大学')
  await click(phone, '提交填写内容')

  await phone.getByLabel('姓名').fill('陈思雨')
  await click(phone, '获取验证码')
  // This button takes the place of the first once a code has been requested, so the code is typed
  // after that.
  await phone.getByRole('button', { name: '重新获取' }).waitFor()
  await phone.getByRole('textbox', { name: '短信验证码' }).fill(smsCode)
  // He reads what he signs, though he hasn't saved it.
  await school.fill('复旦大学')
  await signOnPhone(phone)
  // The paper must show the new school though the submitted one was 同济大学; it is checked again once
  // the signature is in, because that is the text that counts.
  await paper.getByText('乙方就读于复旦大学').waitFor()
  await client.screenshot(phone, 'signing-fields')
  await click(phone, '确认签署')
  await phone.getByText('等待公司盖章').waitFor()
  await paper.getByText('乙方就读于复旦大学').waitFor()
  expect(await left(phone)).toEqual([])

  await main.getByRole('navigation', { name: '主导航' }).getByRole('button', { name: '智能人事' }).click()
  await main.getByRole('button', { name: '合同管理', exact: true }).click()
  await main.getByRole('tab', { name: '待处理电子合同' }).click()
  // The same row is used before and after sealing, so the final state is read from this contract
  // and not from another.
  const task = main.getByRole('row').filter({ hasText: '陈思雨' }).first()
  await task.getByRole('button', { name: '企业盖章' }).click()
  await task.getByText('签署完成').waitFor()
})
