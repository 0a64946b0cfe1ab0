/*
 * Answers questionnaires through their link on pages of a phone's size, first without signing in
 * and then as a colleague with a code. Personnel prepares each one by requests in a fixed order:
 * Create gives the id that the questions, the release and the address all need. The answering is
 * then done by hand on the page. Reloads play the part of leaving and coming back, so much of what
 * is checked is what the page still knows afterwards, and what it has forgotten once 换人填写 was
 * pressed.
 */
import { expect, it } from 'vitest'
import { password, people, Service, smsCode } from './client.ts'

const FORM = 'desktop/questionnaire.Questionnaire'
/**
 * The part of the reply to Create that the later requests carry along.
 */
interface Id {
  questionnaire_list_id: number
}

/** Somebody from outside answers by the link, with a picture, and comes back to change it. */
it('keeps what was answered behind the link of a questionnaire, and what was only half written', async () => {
  const service = await Service.start()
  const client = await service.client()
  const main = await client.signIn(people.employee)
  // A second page in the client's browser context, so what it stores lasts through the reloads
  // below.
  const phone = await main.context().newPage()
  const maker = await service.phone(people.personnel)
  const { questionnaire_list_id } = await maker.post<Id>(`${FORM}/Create`, { title: '访客登记' })
  const common = { questionnaire_list_id, questionnaire_problem_required: 1 }
  const items = ['开车', '地铁'].map((questionnaire_problem_item_name) => ({
    questionnaire_problem_item_name,
  }))
  // Each question is spread over the common fields, so its own values win: the last one, at
  // position 3, turns required from 1 to 0. The position becomes the sort number, and the answers
  // are later expected in the same order.
  await maker.post(`${FORM}/batchSetProblem`, {
    data: [
      { questionnaire_type: 1, questionnaire_problem_item: JSON.stringify(items), name: '您怎么来？' },
      { questionnaire_type: 3, name: '您找谁？' },
      { questionnaire_type: 6, questionnaire_problem_max_upload: 1, name: '证件' },
      { questionnaire_type: 7, name: '您从哪里来？', questionnaire_problem_required: 0 },
    ].map(({ name, ...one }, at) => ({
      ...common,
      ...one,
      questionnaire_problem_name: name,
      questionnaire_problem_sort: at,
    })),
  })
  await maker.post(`${FORM}/Release`, { questionnaire_list_id, range: 1, is_modify: 1, write_limit: 1 })
  const { url } = await maker.post<{ url: string }>(`${FORM}/GetQuestionnaireUrl`, { questionnaire_list_id })

  await phone.setViewportSize({ width: 375, height: 667 })
  await phone.goto(url)
  await phone.getByRole('radio', { name: '地铁' }).check()
  // Sent with a required question still open, to see that it is named and nothing goes out.
  await phone.getByRole('button', { name: '提交' }).click()
  await phone.getByText('您找谁？ 必填').waitFor()
  await phone.getByLabel(/您找谁/).fill('林晓峰')
  // A screenshot serves as a real PNG, so no file has to be kept for it.
  const picture = { name: '证件.png', mimeType: 'image/png', buffer: await phone.screenshot() }
  await phone.locator('input[type=file]').setInputFiles([picture])
  // The reload must not cut the upload short, so the picture has to be shown first.
  await phone.getByAltText('已上传的图片').waitFor()
  await phone.reload()
  // Without a name it could be anybody's who has held this phone.
  await phone.getByText('继续上次的填写？').waitFor()
  await client.screenshot(phone, 'form-left')
  await phone.getByRole('button', { name: '继续填写' }).click()
  await phone.getByAltText('已上传的图片').waitFor()
  expect(await phone.getByLabel(/您找谁/).inputValue()).toBe('林晓峰')
  await client.screenshot(phone, 'form-by-phone')
  await phone.getByRole('button', { name: '提交' }).click()
  await phone.getByText('已提交，谢谢').waitFor()

  await phone.reload()
  // Another text than the one for a half-written form: this time the answers had been submitted.
  // It also shows that they are filled in before they are read.
  await phone.getByText('以下是您上次填写的内容').waitFor()
  expect(await phone.getByRole('radio', { name: '地铁' }).isChecked()).toBe(true)
  await phone.getByLabel(/您找谁/).fill('陈思雨')
  await phone.getByRole('button', { name: '提交' }).click()
  await phone.getByText('已提交，谢谢').waitFor()
  const answers = () =>
    maker.get<{ answer: { answer: { answer_value_cn: string }[][] } }>(`${FORM}/AnswerStat`, {
      questionnaire_list_id,
      type: 'left',
    })
  const { answer } = await answers()
  // One row, although the form was submitted twice: the second time replaced the first, and 林晓峰
  // became 陈思雨. The optional question, never answered, comes back as an empty text.
  expect(answer.answer.map((cells) => cells.map((cell) => cell.answer_value_cn))).toEqual([
    ['地铁', '陈思雨', expect.stringContaining('/storage/forms/'), ''],
  ])

  await phone.reload()
  await phone.getByRole('button', { name: '换人填写' }).click()
  // The hint has to disappear before the field is read, as inputValue doesn't wait for it to
  // become empty.
  await phone.getByText('以下是您上次填写的内容').waitFor({ state: 'hidden' })
  expect(await phone.getByLabel(/您找谁/).inputValue()).toBe('')
})

it('lets a colleague who has no password answer by the link, with a code', async () => {
  const service = await Service.start()
  const client = await service.client()
  // Taken from the login window, so nobody has signed in to the client beforehand.
  const phone = await (await client.window('login')).context().newPage()
  const maker = await service.phone(people.personnel)
  const mobile = '13911112222'
  const { depart_list } = await maker.get<{ depart_list: { depart_id: number }[] }>('desktop/hr.Staff/add')
  // Takes whichever department comes first; without one there would be nowhere to put her, and
  // this throws.
  const { depart_id } = depart_list[0]!
  const { staff_id } = await maker.post<{ staff_id: number }>('desktop/hr.Staff/add', {
    ...{ real_name: '江晚晴', mobile, id_card_type: 4, depart_id },
    ...{ entry_time: service.day(), employee_status: 52 },
  })
  // Needs the id that adding her returned. No password is set for her here, which the first
  // attempt to sign in relies on.
  await maker.post('desktop/hr.Staff/openStaff', { staff_id })
  const { questionnaire_list_id } = await maker.post<Id>(`${FORM}/Create`, { title: '食堂满意度' })
  const problem = { questionnaire_type: 3, questionnaire_problem_name: '您的意见', questionnaire_list_id }
  await maker.post(`${FORM}/batchSetProblem`, { data: [{ ...problem, questionnaire_problem_sort: 0 }] })
  await maker.post(`${FORM}/Release`, { questionnaire_list_id, range: 2, all_staff: 1, is_modify: 1 })
  const { url } = await maker.post<{ url: string }>(`${FORM}/GetQuestionnaireUrl`, { questionnaire_list_id })

  await phone.setViewportSize({ width: 360, height: 640 })
  await phone.goto(url)
  await phone.getByLabel('手机号').fill(mobile)
  // Any text will do: the page must say that there is no password, not that this one is wrong.
  await phone.getByLabel('密码').fill('不知道')
  await phone.getByRole('button', { name: '登录', exact: true }).click()
  await phone.getByText('您还没有设置密码').waitFor()
  // Another way begins without the complaint about this one.
  await phone.getByRole('button', { name: '密码登录' }).click()
  await phone.getByText('您还没有设置密码').waitFor({ state: 'hidden' })
  await phone.getByRole('button', { name: '验证码登录' }).click()
  // He goes on in the field for the code, as the keyboard does.
  await phone.keyboard.press('Enter')
  // Shows that Enter alone was enough to ask for a code. The number typed before must have been
  // kept when the way of signing in changed.
  await phone.getByRole('button', { name: '重新获取' }).waitFor()
  // The code that he has got counts also after the page was opened anew.
  await phone.reload()
  await phone.getByLabel('手机号').fill(mobile)
  await phone.getByRole('button', { name: '验证码登录' }).click()
  // Typed without choosing a field, so this works only if the page has put the focus on the code.
  await phone.keyboard.type('000000')
  await phone.getByRole('button', { name: '登录', exact: true }).click()
  await phone.getByText('验证码错误').waitFor()
  // Typed straight after the wrong code. If it were added instead of replacing that, the field
  // would begin with 000000 and signing in would fail.
  await phone.keyboard.type(smsCode)
  await client.screenshot(phone, 'form-sign-in')
  await phone.getByRole('button', { name: '登录', exact: true }).click()
  // The name comes from the account, so the code has signed in the right person before she
  // answers.
  await phone.getByText('填写人：江晚晴').waitFor()
  await phone.getByLabel(/您的意见/).fill('很好')
  await phone.getByRole('button', { name: '提交' }).click()
  await phone.getByText('已提交，谢谢').waitFor()

  // Whoever takes over the phone finds nothing of hers.
  await phone.reload()
  await phone.getByRole('button', { name: '换人填写' }).click()
  expect(await phone.getByLabel('手机号').inputValue()).toBe('')
  await phone.getByLabel('手机号').fill(people.employee)
  await phone.getByLabel('密码').fill('不对')
  await phone.keyboard.press('Enter')
  await phone.getByText('手机号或密码错误').waitFor()
  // What is typed next takes the place of what was wrong.
  await phone.keyboard.type(password)
  await phone.keyboard.press('Enter')
  // The same page now names the other colleague, so nothing of the first sign-in has stayed in
  // force.
  await phone.getByText('填写人：陈思雨').waitFor()
})
