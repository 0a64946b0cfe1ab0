/*
 * Takes a form through its whole life: it is built and published in the client, answered by three
 * phones, then counted and exported in the client again. The QR code saved on publishing is
 * decoded to prove that its link opens a page. The position of a question ties the parts together:
 * the order in which the kinds are added is the order in which the answers are given. The service
 * assigns the ids, so they are read back before anything is answered.
 */
import jsQR from 'jsqr'
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import ExcelJS from 'exceljs'
import { expect, it } from 'vitest'
import { leaveBy, people, type Phone, Service, until } from './client.ts'
import { pickPeople } from './forms.ts'

const FORM = 'desktop/questionnaire.Questionnaire'
interface Row {
  questionnaire_list_id: number
  title: string
}
interface Asked {
  questionnaire: {
    problem: { questionnaire_problem_id: number; item: { questionnaire_problem_item_id: number }[] }[]
  }
}

/** One question of each kind, answered by several people: what is counted, listed and exported agrees. */
it('counts what several people answered, reminds the others, and is passed on by its code', async () => {
  const service = await Service.start()
  const client = await service.client()
  const main = await client.signIn(people.personnel)
  await main.getByRole('button', { name: '更多' }).click()
  await main.getByRole('button', { name: '智能填表' }).click()
  await main.getByRole('button', { name: '创建' }).click()
  await main.getByPlaceholder('请输入表单标题').fill('团建意向')
  // The order matters: the phones answer by position, so the first answer is for the single
  // choice, the second for the multiple choice, and so on.
  const kinds = ['单选题', '多选题', '问答题', '手机号', '身份证', '文件', '省市区', '日期时间']
  for (const kind of kinds) {
    await main.getByRole('button', { name: new RegExp(`^${kind}`) }).click()
    await main.getByPlaceholder('请输入题目').last().fill(`${kind}？`)
  }
  // The option fields are counted across the whole form. Places 0 to 2 belong to the single choice
  // (爬山, 看海, 在家), and 3 to 5 to the multiple choice (周六, 周日, 都行).
  for (const [at, choice] of ['爬山', '看海', '在家', '周六', '周日', '都行'].entries())
    await main.getByPlaceholder('请输入选项').nth(at).fill(choice)
  await client.screenshot(main, 'form-kinds')
  await main.getByRole('button', { name: '预览' }).click()
  await main.waitForTimeout(1000)
  await client.screenshot(main, 'form-preview')
  await main.getByRole('dialog').getByRole('button', { name: '关闭' }).first().click()
  await main.getByRole('button', { name: '发布' }).click()
  await main.getByText('仅组织内填写').click()
  await main.getByLabel('发送范围').click()
  await pickPeople(client, '研发中心')
  // What was answered can be changed.
  await main.getByLabel('可修改已提交内容').press('Space')
  await client.screenshot(main, 'form-settings-full')
  await main.getByRole('dialog').getByRole('button', { name: '发布' }).click()
  await main.getByText('已成功发布').waitFor()
  await main.getByRole('button', { name: '保存二维码' }).click()
  const code = join(client.downloads, '团建意向_分享二维码.png')
  await until('the code', () => existsSync(code))
  // The page decodes the picture, since it has an image decoder and a canvas at hand. The bytes
  // are spread into a plain array to get back out of the page, and made a `Uint8ClampedArray`
  // again for jsQR.
  const pixels = await main.evaluate(
    async (data) => {
      const image = new Image()
      image.src = `data:image/png;base64,${data}`
      await image.decode()
      const canvas = new OffscreenCanvas(image.width, image.height)
      const context = canvas.getContext('2d')!
      context.drawImage(image, 0, 0)
      const { width, height, data: bytes } = context.getImageData(0, 0, image.width, image.height)
      return { width, height, bytes: [...bytes] }
    },
    readFileSync(code, 'base64'),
  )
  const link = jsQR(Uint8ClampedArray.from(pixels.bytes), pixels.width, pixels.height)!.data
  expect(await (await fetch(link)).text()).toContain('<html')

  const phones = await Promise.all(
    [people.head, people.employee, people.colleague].map((one) => service.phone(one)),
  )
  const { data } = await phones[0]!.get<{ data: Row[] }>(`${FORM}/Collecting`, { page: 1, limit: 10 })
  const { questionnaire_list_id } = data.find(({ title }) => title === '团建意向')!
  const { questionnaire } = await phones[0]!.get<Asked>(`${FORM}/Show`, { questionnaire_list_id })
  // A number stands for the option at that place, an array for several, and a string is sent as it
  // is. So `0, [0, 1]` picks 爬山, then 周六 and 周日. Questions beyond the given answers are sent as an
  // empty string.
  const answer = (phone: Phone, ...given: (number | string | number[])[]) =>
    phone.post(`${FORM}/Answer`, {
      questionnaire_list_id,
      answer: JSON.stringify(
        questionnaire.problem.map(({ questionnaire_problem_id, item }, at) => {
          const chosen = (place: number) => item[place]!.questionnaire_problem_item_id
          const one = given[at] ?? ''
          const answer = Array.isArray(one) ? one.map(chosen) : typeof one === 'number' ? chosen(one) : one
          return { questionnaire_problem_id, answer }
        }),
      ),
    })
  await answer(phones[0]!, 0, [0, 1], '早点出发', '+86 13800000002')
  await answer(phones[1]!, 0, [1])
  // First 在家 and 都行; the second answer replaces them with 看海, and with 周日 and 都行.
  await answer(phones[2]!, 2, [2])
  // He has changed his mind.
  await answer(phones[2]!, 1, [1, 2])

  await main.getByRole('button', { name: '返回列表' }).click()
  await main.getByRole('tab', { name: '我创建的' }).click()
  await main.getByRole('button', { name: '团建意向的操作' }).click()
  await main.getByRole('menuitem', { name: '统计' }).click()
  // Three people make three rows, and the header is the fourth. A changed answer that was added
  // instead of replaced would make five.
  await until('all answers', async () => (await main.getByRole('row').count()) === 4)
  await client.screenshot(main, 'form-answers-full')
  await main.getByRole('button', { name: '提醒未填写人员' }).click()
  await main.getByText('提醒已发送').waitFor()
  await main.mouse.move(0, 0)
  await main.getByRole('button', { name: '导出数据' }).click()
  const save = await client.window('dialog')
  await leaveBy(save.getByRole('button', { name: '保存' }).click())
  // The number in the file's name isn't known beforehand, so the folder is searched until a
  // matching name turns up, and that name is what `until` hands back.
  const file = await until('the workbook', () =>
    readdirSync(client.received).find((name) => /^智能填表_\d+\.xlsx$/.test(name)),
  )
  const book = new ExcelJS.Workbook()
  await book.xlsx.readFile(join(client.received, file))
  // ExcelJS counts rows from 1, so the first entry of the values is empty and the second is the
  // heading. Dropping two leaves the answers alone.
  const column = (at: number) => (book.worksheets[0]!.getColumn(at).values as string[]).slice(2)
  // The answers to the single choice were 0, 0 and, after the change of mind, 1. They are sorted
  // because the order of the rows doesn't matter here.
  expect(column(4).toSorted()).toEqual(['爬山', '爬山', '看海'])
  await main.getByText('数据统计').click()
  await main.locator('canvas').first().waitFor()
  await main.waitForTimeout(1000)
  await client.screenshot(main, 'form-charts-full')
  // The second question is the multiple choice. '周日、都行' is the changed answer `[1, 2]`, shown as
  // one person's.
  await main.getByRole('button', { name: '详细作答情况' }).nth(1).click()
  await main.getByRole('dialog').getByText('周日、都行').waitFor()
  await client.screenshot(main, 'form-one-question')
})
