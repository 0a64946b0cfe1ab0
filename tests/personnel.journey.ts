/*
 * Tries what personnel does with the company's people: editing a file, going through the lists,
 * using a long table by keyboard, and inviting colleagues. Each journey gets its own client from
 * atWork and goes to 智能人事 first. The editing journey checks that the parts of a file are saved
 * apart from each other, also against a change made elsewhere at the same time. The helpers
 * between the journeys find a list and judge whether a column is within view.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { atWork, people, smsCode } from './client.ts'

it('keeps what a colleague works as and has worked as, part by part', async () => {
  const { main, service } = await atWork(people.personnel)
  await main.getByRole('navigation', { name: '主导航' }).getByRole('button', { name: '智能人事' }).click()
  await main.getByPlaceholder('姓名/手机号/员工编号').fill('陈思雨')
  const file = main.getByRole('dialog', { name: '员工档案' })
  // Used again after the file was closed, so that what it shows then comes from a new opening and
  // not from the form just sent.
  const open = async () => {
    await main
      .getByRole('row', { name: /陈思雨/ })
      .getByRole('button', { name: '查看' })
      .click()
    await file.getByRole('tab', { name: '在职信息' }).click()
    await file.getByText('工位号').waitFor()
  }
  // Inside this journey the name means a fold of the file, and hides the function further down
  // that finds a list in the navigation.
  const part = (title: string) =>
    file.locator('.fold').filter({ has: main.getByRole('button', { name: title, exact: true }) })
  const job = part('在职信息')
  const history = part('工作履历')
  // Whoever marks a number to copy it opens nothing.
  await expect.poll(() => main.locator('.list-page .body').getByRole('row').count()).toBe(1)
  const number = main.getByRole('row', { name: /陈思雨/ }).getByRole('cell', { name: /^1\d{10}$/ })
  const { x, y, width, height } = (await number.boundingBox())!
  // Starts 14 pixels inside the cell and ends as far before its other edge, at half its height, so
  // the drag stays within the number.
  await main.mouse.move(x + 14, y + height / 2)
  await main.mouse.down()
  // Steps send moves in between, as a hand would, and not one jump to the end.
  await main.mouse.move(x + width - 14, y + height / 2, { steps: 4 })
  await main.mouse.up()
  // Five digits are enough, since a drag that starts and ends inside the cell may miss some at
  // either side.
  expect(await main.evaluate(() => getSelection()?.toString())).toMatch(/^\d{5,}/)
  // A plain click on the row may open the file; the end of a drag must not.
  expect(await file.count()).toBe(0)
  await open()

  await history.getByRole('button', { name: '添加' }).click()
  await history.getByLabel('工作开始时间').fill('2024-05-01')
  // One day before the start, and the duties are left empty, so both complaints have to appear
  // after a single attempt.
  await history.getByLabel('工作结束时间').fill('2024-04-30')
  await history.getByLabel('擅长领域').fill('带新人')
  await history.getByRole('button', { name: '确定' }).click()
  await history.getByText('开始时间不能大于结束时间').waitFor()
  await history.getByText('请填写主要职责').waitFor()

  // What stands beside it comes and goes on its own.
  await job.getByRole('button', { name: '编辑' }).click()
  const directly = main.getByRole('button', { name: '直接编辑' })
  await directly.click()
  // As long as the question is there, it holds the keyboard.
  await directly.waitFor({ state: 'hidden' })
  await job.getByLabel('工位号').fill('A12')
  // Enter opens the list of places, and sends nothing yet.
  await job.getByLabel('工作城市').press('Enter')
  await main.getByRole('menuitem', { name: '北京市' }).waitFor()
  await job.getByLabel('工作城市').press('Enter')
  await job.getByRole('button', { name: '确定' }).click()
  await job.getByText('A12').waitFor()
  // Saving the job part must not redraw the history part beside it, whose refused entry is still
  // being written.
  expect(await history.getByLabel('擅长领域').inputValue()).toBe('带新人')

  // Switches off the end date, so the one that lay before the start no longer stands in the way.
  await history.locator('.el-switch').click()
  expect(await history.getByLabel('工作结束时间').isDisabled()).toBe(true)
  await history.getByLabel('主要职责').fill('培养架构师')
  await history.getByRole('button', { name: '确定' }).click()
  await history.getByText('培养架构师').waitFor()

  await file.getByRole('button', { name: '关闭此对话框' }).click()
  await file.waitFor({ state: 'detached' })
  await open()
  await history.getByRole('button', { name: '工作履历' }).click()
  const added = history.getByRole('article').filter({ hasText: '培养架构师' })
  await added.getByRole('button', { name: '删除' }).click()
  await main.getByRole('dialog', { name: '提示' }).getByRole('button', { name: '确定' }).click()
  await added.waitFor({ state: 'detached' })
  // Deleting from the history leaves the job part as it was saved.
  expect(await job.getByText('A12').count()).toBe(1)

  // A colleague answers another of the company's questions at the same time: both answers are kept.
  await file.getByRole('tab', { name: '联系信息' }).click()
  const contact = part('联系信息')
  await contact.getByRole('button', { name: '编辑' }).click()
  // Chosen but not yet sent: the change from the phone has to fall between opening this part and
  // confirming it.
  await contact.getByText('骑行').click()
  const phone = await service.phone(people.personnel)
  const { list } = await phone.post<{ list: { data: { staff_id: number; real_name: string }[] } }>(
    'desktop/hr.Staff/list',
    { search_value: '陈思雨' },
  )
  // A search may find more than one person, so the id is taken from the one whose name is exactly
  // this.
  const { staff_id } = list.data.find(({ real_name }) => real_name === '陈思雨')!
  const read = async () =>
    (await phone.get<{ info: { custom: string } }>('desktop/hr.Staff/info', { type: 1, staff_id })).info
  const info = await read()
  // The answers to the company's own questions travel together as one string, so a form that sent
  // back its old copy would undo B34.
  const custom = info.custom.replace('A12', 'B34')
  await phone.post('desktop/hr.Staff/modify', { ...info, method: 1, custom })
  await contact.getByRole('button', { name: '确定' }).click()
  await contact.getByRole('button', { name: '编辑' }).waitFor()
  // Both must be in the same string: B34 from the phone, and 骑行 as the last choice of a list
  // further on.
  expect((await read()).custom).toMatch(/B34.*骑行"\]/)

  // What he did before he came here.
  await file.getByRole('tab', { name: '个人信息' }).click()
  const studies = part('教育经历')
  await studies.getByRole('button', { name: '添加' }).click()
  await studies.getByLabel('毕业院校').fill('滨海夜校')
  await studies.getByRole('button', { name: '确定' }).click()
  // The same words may stand there more than once, for example as placeholder and as complaint,
  // hence last().
  await studies.getByText('请选择学历情况').last().waitFor()
  await studies.getByLabel('学历情况').press('Enter')
  await main.getByRole('option', { name: '其他学历' }).click()
  await studies.getByRole('button', { name: '确定' }).click()
  await studies.getByRole('article').filter({ hasText: '滨海夜校' }).waitFor()
})

const part = (main: Page, name: string) =>
  main.getByRole('navigation', { name: '智能人事' }).getByRole('button', { name })
/**
 * Tables that are in the document but hidden are left out, so the locator means the list in view.
 */
const tableIn = (main: Page) => main.getByRole('table').locator('visible=true')
/**
 * Passes once the whole heading lies between the table's left and right edges. With a table from
 * 200 to 1100, a heading from 1000 to 1120 fails, as its end is cut off.
 */
async function sees(main: Page, column: string) {
  const table = tableIn(main)
  const head = table.getByRole('columnheader', { name: column, exact: true })
  await expect
    .poll(
      async () => {
        const [inner, outer] = await Promise.all([head.boundingBox(), table.boundingBox()])
        // An element that isn't drawn has no box, which counts as not seen yet, and the poll tries
        // again.
        return inner && outer && inner.x >= outer.x && inner.x + inner.width <= outer.x + outer.width
      },
      { message: column },
    )
    .toBe(true)
}

it('has in the first screen of each list what it is for, also once the window is narrower', async () => {
  const { client, main } = await atWork(people.personnel)
  await main.getByRole('navigation', { name: '主导航' }).getByRole('button', { name: '智能人事' }).click()
  for (const [list, column] of [
    ['花名册', '手机号码'],
    ['入职管理', '预计入职日期'],
    ['转正管理', '计划转正日期'],
    ['异动管理', '异动日期'],
    ['离职管理', '离职日期'],
    ['员工关怀', '距离生日还有'],
    ['合同管理', '合同结束日期'],
  ] as const) {
    await part(main, list).click()
    await sees(main, column)
  }
  // The width is read before narrowing, so that the window can be given it back at the end.
  const { width } = await client.place(main)
  await client.place(main, { width: 760 })
  // The last list of the loop is still open, so this is the one tried at 760.
  await sees(main, '合同结束日期')
  await client.place(main, { width })
})

it('keeps the keyboard in its row however far a long list is scrolled, and moves nothing else', async () => {
  const { main } = await atWork(people.personnel)
  await main.getByRole('navigation', { name: '主导航' }).getByRole('button', { name: '智能人事' }).click()
  await part(main, '花名册').click()
  await main.getByText('10条/页').first().click()
  // Fifty rows to a page make the list long enough to scroll its first row far out of view.
  await main.getByRole('option', { name: '50条/页' }).click()
  const table = tableIn(main)
  // By the ARIA convention the heading is row 1, so this is the first person.
  const row = table.locator('[aria-rowindex="2"]')
  await row.getByRole('button', { name: '查看' }).focus()
  await table.hover()
  await main.mouse.wheel(0, 5000)
  // Attached, not visible: the row has left the screen but must stay in the document, or the focus
  // in it would be lost.
  await row.getByText('快速编辑').waitFor({ state: 'attached' })
  // Its neighbour without focus is taken out, which shows that rows do get removed and that the
  // focused one is an exception.
  await table.locator('[aria-rowindex="3"]').waitFor({ state: 'detached' })
  await main.keyboard.press('Tab')
  const next = row.getByRole('button', { name: '快速编辑' })
  // Tab has to reach the next button of the same row, although that row is out of view.
  expect(await next.evaluate((button) => button === document.activeElement)).toBe(true)
  // Moving the focus to something out of view can make the browser scroll its containers; the
  // table's own element must stay at 0, 0.
  expect(await table.evaluate(({ scrollLeft, scrollTop }) => [scrollLeft, scrollTop])).toEqual([0, 0])
})

it('invites colleagues with a link, behind which they open their client', async () => {
  const { main, service } = await atWork(people.personnel)
  await main.getByRole('navigation', { name: '主导航' }).getByRole('button', { name: '智能人事' }).click()
  await main.getByRole('button', { name: '更多功能' }).click()
  await main.getByRole('menuitem', { name: '员工自助' }).click()
  const invitation = await main.getByText(`${service.origin}/join/`).innerText()

  const phone = await main.context().newPage()
  // The invitation is a text with the link in it; the pattern takes everything from http up to the
  // next space.
  await phone.goto(/http\S+/.exec(invitation)![0])
  await phone.getByLabel('手机号').fill(people.colleague)
  await phone.getByRole('button', { name: '获取验证码' }).click()
  await phone.getByLabel('短信验证码').fill(smsCode)
  // Waits until a code could be asked for again, so the form is then sent in that state.
  await phone.getByRole('button', { name: '重新获取' }).waitFor()
  await phone.getByRole('button', { name: '开通' }).click()
  await phone.getByText('王子轩，员工端已开通').waitFor()
  await phone.close()
})
