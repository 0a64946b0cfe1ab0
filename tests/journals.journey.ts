/*
 * Takes two clients of one service, the head's and the employee's, through one long scenario in
 * which later steps rest on what earlier ones left behind. The head publishes a template while the
 * employee is half way through another; the employee's draft for the new one outlives a killed
 * client, and the report he sends goes to the head, who likes it, comments on it and exports it.
 * The two windows share nothing but the service. After the kill `writer` takes the place of
 * `first`, which is of no use from then on.
 */
import ExcelJS from 'exceljs'
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import type { Locator } from 'playwright-core'
import { expect, it } from 'vitest'
import { people, Service, until } from './client.ts'
import { TODAY } from './clock.ts'

/** A report from its template over a draft that outlives the client to the answer of who got it. */
it('is designed, half written, gone on with, sent, read, praised and answered', async () => {
  const service = await Service.startOn(TODAY)
  const [client, other] = await Promise.all([service.client(), service.client()])
  const [head, first] = await Promise.all([client.signIn(people.head), other.signIn(people.employee)])
  const open = async (page: typeof head) => {
    await page.getByRole('button', { name: '更多' }).click()
    await page.getByRole('button', { name: '日志汇报' }).click()
  }
  await Promise.all([head, first].map(open))

  await head.getByRole('button', { name: '模板管理' }).click()
  await head.getByText('设置规则').first().waitFor()
  await client.screenshot(head, 'journal-templates')
  await head.getByRole('button', { name: '创建模板' }).click()
  await head.getByRole('button', { name: /新建空白模板/ }).click()
  // The comparison runs inside the page, where `document` exists, and is polled because focus may
  // arrive a moment after the field does.
  const hasCursor = (field: Locator) =>
    expect.poll(() => field.evaluate((it) => it === document.activeElement)).toBe(true)
  await hasCursor(head.getByPlaceholder('请输入日志标题'))
  await head.getByPlaceholder('请输入日志标题').fill('项目周报')
  await head.getByPlaceholder('请输入写日志描述').fill('每周五')
  // The pattern is tied to the start of the button's name only, so more text may follow it.
  // `.last()` fills the question just added, which relies on new questions going to the end.
  for (const kind of ['单行文本', '多选题', '下拉选择']) {
    await head.getByRole('button', { name: new RegExp(`^${kind}`) }).click()
    await head.getByPlaceholder('请输入题目').last().fill(kind)
  }
  await head.locator('.card .el-switch').first().click()
  await client.screenshot(head, 'journal-designer')
  const rules = head.getByRole('dialog', { name: '填写设置' })
  await head.getByRole('button', { name: '发布' }).click()
  await rules.getByRole('radio', { checked: true }).waitFor()
  await hasCursor(rules.getByPlaceholder('请选择提交人'))
  // Who has changed nothing is asked nothing.
  await head.keyboard.press('Escape')
  await rules.waitFor({ state: 'hidden' })
  await head.getByRole('button', { name: '发布' }).click()
  await rules.getByText('白名单内的成员无需汇报').waitFor()
  await client.screenshot(head, 'journal-rules')
  // In time at whatever hour this runs.
  await head.getByRole('button', { name: /按日 每日/ }).click()
  await head.getByText('次日', { exact: true }).click()
  const cycle = head.getByRole('dialog', { name: '汇报方式配置' })
  await cycle.getByRole('button', { name: '确定' }).click()
  await head.getByRole('dialog', { name: '提醒' }).getByRole('button', { name: '确定' }).click()
  // Both ends read 10:00, so a period lasts 24 hours. The statistics further down expect the
  // report under 按时提交, which means sent on time.
  await head.getByText('每日 10:00 - 次日 10:00').waitFor()
  await head.getByPlaceholder('请选择提交人').click()
  // The picker is a window of its own, so it comes from `client` and is not looked for in `head`.
  const picker = await client.window('Organization')
  await picker.getByText('研发中心').first().click()
  await picker.getByRole('button', { name: '确认' }).click()
  // The employee has to begin before 发布 is clicked. The other way round, no new template would
  // arrive in the middle of his writing.
  await first.getByRole('button', { name: '写日志' }).click()
  await first.getByPlaceholder('请输入').first().fill('写到一半')
  await rules.getByRole('button', { name: '发布' }).click()
  await head.getByText('发布成功').waitFor()

  // What was begun stays on its template when a new one comes.
  await first.getByText(/保存时间 \d/).waitFor()
  // `count()` and `inputValue()` read at once without waiting for a particular result, so the
  // notice of the saved draft has to be there first.
  expect(await first.getByRole('heading', { name: '部门周报' }).count()).toBe(1)
  expect(await first.getByPlaceholder('请输入').first().inputValue()).toBe('写到一半')
  // A person gets to the end of the form by the wheel.
  await first.getByRole('heading', { name: '部门周报' }).hover()
  // Wheel events go to whatever lies under the pointer, so the hover before this decides what
  // scrolls.
  await first.mouse.wheel(0, 2000)
  const height = await first.evaluate(() => innerHeight)
  // `boundingBox` is measured from the top of the viewport and is null for a button that isn't
  // visible. In a window 800 high, a button at 760 that is 32 high ends at 792 and counts; at 780
  // it would end at 812 and not count.
  const isInSight = async () => {
    const send = await first.getByRole('button', { name: '提交' }).boundingBox()
    return send !== null && send.y + send.height < height
  }
  await expect.poll(isInSight).toBe(true)
  // There he is still after a look elsewhere.
  await first.getByRole('tab', { name: '日志报表' }).click()
  await first.getByRole('tab', { name: '写日志' }).click()
  await expect.poll(isInSight).toBe(true)
  await first.getByRole('button', { name: /切换模板/ }).click()
  await first.getByRole('button', { name: /项目周报/ }).click()
  await first.getByRole('button', { name: '确定' }).click()
  await first.getByPlaceholder('请输入').first().fill('完成了一半')
  await first.getByText(/保存时间 \d/).waitFor()
  await other.screenshot(first, 'journal-write')
  // A process can't catch SIGKILL, so nothing can be saved on the way out: what comes back must
  // have been stored before.
  await other.restart('SIGKILL')
  const writer = await other.signInAgain()
  await open(writer)
  await writer.getByRole('button', { name: '写日志' }).click()
  await writer.getByRole('button', { name: /切换模板/ }).click()
  await writer.getByRole('button', { name: /项目周报/ }).click()
  await writer.getByRole('button', { name: '确定' }).click()
  // The draft is looked for under its own template, hence the switch before this. Polling gives it
  // time to reach the field.
  await expect.poll(() => writer.getByPlaceholder('请输入').first().inputValue()).toBe('完成了一半')
  // The first attempt names nobody to report to and is answered with a message. The second goes on
  // in the same form without filling it again, so the text has to survive the refusal.
  await writer.getByRole('button', { name: '提交' }).click()
  await writer.getByText('请选择汇报人').waitFor()
  await writer.getByRole('button', { name: '选择汇报人' }).click()
  const people_ = await other.window('Organization')
  await people_.getByPlaceholder(/搜索/).first().fill('林晓峰')
  await people_.getByText('林晓峰').last().click()
  await people_.getByRole('button', { name: '确认' }).click()
  await writer.getByRole('button', { name: '提交' }).click()
  await writer.getByText('提交成功').waitFor()

  await head.getByRole('button', { name: '我收到的' }).click()
  await head.getByRole('button', { name: /陈思雨的项目周报/ }).click()
  await head.getByText('完成了一半').waitFor()
  await head.getByRole('button', { name: '点赞' }).click()
  const comment = head.locator('.comment-input')
  await comment.click()
  // Keystrokes go to whatever has the focus, so the click comes first. The `@` with the beginning
  // of a name brings up the suggestions, one of which is then clicked.
  await head.keyboard.type('辛苦了 @陈')
  await head.locator('.mentions button').click()
  await client.screenshot(head, 'journal-detail')
  await head.getByRole('button', { name: '提交评论' }).click()
  await head.getByText('@陈思雨.').waitFor()
  await client.screenshot(head, 'journal-list')

  await writer.getByRole('button', { name: '我发出的' }).click()
  await writer.getByText('@陈思雨.').waitFor()
  // Absence is read at once and would also hold on an empty page. It means something only after
  // the comment has appeared.
  expect(await writer.getByRole('button', { name: '更多操作' }).count()).toBe(0)
  await head.getByRole('button', { name: '数据统计' }).click()
  await head.getByText('我管理的').click()
  const card = head.locator('section', { hasText: '项目周报' })
  // `\s*` allows a line break between number and label, so a 1 with 按时提交 on the next line matches.
  await until('the count', async () => /1\s*按时提交/.test(await card.innerText()))
  await client.screenshot(head, 'journal-statistics')
  await card.getByRole('button', { name: /按时提交/ }).click()
  await head.getByText('规则创建人').waitFor()
  await head.waitForTimeout(500)
  await client.screenshot(head, 'journal-cycle')

  await head.getByRole('button', { name: '通知填写' }).click()
  await head.getByText('发送填写通知').click()
  await head.getByText('操作成功').waitFor()
  await head.getByRole('button', { name: '导出结果' }).click()
  await client.letSave()
  await head.getByText('导出成功').waitFor()
  // Only the beginning of the file's name is relied on. With no such file `file` is undefined, and
  // `join` throws.
  const [file] = readdirSync(client.received).filter((name) => name.startsWith('项目周报'))
  const book = new ExcelJS.Workbook()
  await book.xlsx.readFile(join(client.received, file!))
  // Searching the whole sheet as text keeps the check independent of the row and column that the
  // answer is in.
  expect(JSON.stringify(book.worksheets[0]!.getSheetValues())).toContain('完成了一半')
})
