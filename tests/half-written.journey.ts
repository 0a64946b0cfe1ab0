/*
 * Checks that unfinished input outlives a lost session, for seven forms and for the roster. A
 * table describes each form by how to get there, what to write and what must be read back, and one
 * test runs through it in rounds. In each round the forms are begun and written, the page is
 * reloaded, a sign-in elsewhere ends the session, and the same forms are opened again and
 * compared. Signing in again gives a new main window, so main is replaced each time, and anything
 * located through the old one is of no more use.
 */
import dayjs from 'dayjs'
import type { Locator, Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { type Client, fillIn, password, people, Phone, Service } from './client.ts'
import { TODAY } from './clock.ts'

/** What somebody has begun in any form is there again after he has signed in elsewhere, which ends his session here. */

const button = (place: Page | Locator, name: string | RegExp) => place.getByRole('button', { name }).first()
/**
 * Looks only within the main navigation, since the same name can also stand on a button in the
 * page.
 */
const open = (main: Page, module: string) =>
  main.getByRole('navigation', { name: '主导航' }).getByRole('button', { name: module }).click()
async function openMore(main: Page, module: string) {
  const more = main.getByRole('navigation', { name: '主导航' })
  // isVisible answers at once without waiting. The menu is opened only if the module isn't in
  // sight already.
  if (!(await more.getByRole('button', { name: module }).isVisible()))
    await more.getByRole('button', { name: '更多' }).click()
  await more.getByRole('button', { name: module }).click()
}
/**
 * Stands for the title fields of all questions at the moment it is used, in their order on the
 * page.
 */
const names = (main: Page) => main.getByPlaceholder('请输入题目')
/**
 * Doesn't wait: with no fields yet it gives an empty list, so callers have to poll.
 */
const texts = (fields: Locator) =>
  fields.evaluateAll((all) => all.map((one) => (one as HTMLInputElement).value))
/** Three questions, each of another kind. */
async function ask(main: Page, kinds: string[]) {
  // Expects a form without questions: the first one added is field 0 and gets 1：单选题, the next is
  // field 1 and gets 2：多选题.
  for (const [at, kind] of kinds.entries()) {
    // The button's name only has to begin with the kind; more may follow it.
    await button(main, new RegExp(`^${kind}`)).click()
    await names(main)
      .nth(at)
      .fill(`${at + 1}：${kind}`)
  }
}
/**
 * Gives the field without touching it, so the caller can see what a newly opened dialog holds.
 */
async function quickEdit(main: Page, who: string) {
  await open(main, '智能人事')
  await main.getByRole('row', { name: who }).getByRole('button', { name: '快速编辑' }).click()
  return main.getByRole('dialog', { name: '快速编辑' }).getByLabel('工作地点')
}

/**
 * The dialog has this title also when a cycle that exists is being edited.
 */
const cycleName = (main: Page) => main.getByRole('dialog', { name: '新增排班周期' }).getByLabel('周期名称')

interface Form {
  /** Leads there, and gives what was written the last time. */
  begin(main: Page): Promise<() => Promise<unknown>>
  /**
   * Expects that begin has led to the form already.
   */
  write(main: Page): Promise<unknown>
  /**
   * Compared with what the function from begin gives, so both need the same shape: a text, or a
   * list with the title first.
   */
  written: unknown
}
const kinds = ['单选题', '多选题', '单选题']
/**
 * The keys are used in the rounds below and in the names of the screenshots.
 */
const forms: Record<string, Form> = {
  'form-designer': {
    async begin(main) {
      await openMore(main, '智能填表')
      await button(main, '创建').click()
      await main.getByPlaceholder('请输入表单标题').waitFor()
      // A function rather than a value, so that polling reads the fields anew each time.
      return async () => [
        await main.getByPlaceholder('请输入表单标题').inputValue(),
        ...(await texts(names(main))),
      ]
    },
    async write(main) {
      await main.getByPlaceholder('请输入表单标题').fill('新年晚会')
      await ask(main, kinds)
    },
    written: ['新年晚会', '1：单选题', '2：多选题', '3：单选题'],
  },
  'template-designer': {
    async begin(main) {
      await openMore(main, '日志汇报')
      await button(main, '模板管理').click()
      await button(main, '创建模板').click()
      await main.getByText('新建空白模板').click()
      await main.getByPlaceholder('请输入日志标题').waitFor()
      return async () => [
        await main.getByPlaceholder('请输入日志标题').inputValue(),
        ...(await texts(names(main))),
      ]
    },
    async write(main) {
      await main.getByPlaceholder('请输入日志标题').fill('值班日志')
      await ask(main, kinds)
    },
    written: ['值班日志', '1：单选题', '2：多选题', '3：单选题'],
  },
  'new-employee': {
    async begin(main) {
      await open(main, '智能人事')
      await button(main, '新增员工').click()
      return () => main.getByRole('dialog', { name: '新增员工' }).getByLabel('姓名').inputValue()
    },
    // Looks the field up again instead of keeping it from begin, since each part gets only the
    // page.
    write: (main) => main.getByRole('dialog', { name: '新增员工' }).getByLabel('姓名').fill('沈星河'),
    written: '沈星河',
  },
  'quick-edit': {
    async begin(main) {
      // The draft belongs to this person. The test later opens somebody else to see that it
      // doesn't show there.
      const field = await quickEdit(main, '韩冬阳')
      return () => field.inputValue()
    },
    write: (main) => main.getByRole('dialog', { name: '快速编辑' }).getByLabel('工作地点').fill('广州'),
    written: '广州',
  },
  'new-todo': {
    async begin(main) {
      await open(main, '工作台')
      await button(main, '新建待办').click()
      return () => main.getByRole('dialog', { name: '新建待办' }).getByLabel('内容').inputValue()
    },
    write: (main) => main.getByRole('dialog', { name: '新建待办' }).getByLabel('内容').fill('订会议室'),
    written: '订会议室',
  },
  'new-group': {
    async begin(main) {
      await open(main, '智能考勤')
      await main
        .getByRole('navigation', { name: '智能考勤' })
        .getByRole('button', { name: '考勤分组' })
        .click()
      await button(main, '新增考勤组').click()
      await main.getByLabel('考勤组名称').waitFor()
      return () => main.getByLabel('考勤组名称').inputValue()
    },
    write: (main) => main.getByLabel('考勤组名称').fill('财务考勤组'),
    written: '财务考勤组',
  },
  'new-cycle': {
    // Runs twice: first with nothing written, and then with the draft waiting. The cycles that
    // exist are opened before the new one, and must show their own names both times.
    async begin(main) {
      await open(main, '智能考勤')
      await button(main.getByRole('navigation', { name: '智能考勤' }), '考勤分组').click()
      await button(main.getByRole('row', { name: /客服排班组/ }), '编辑').click()
      await button(main, '设置考勤时间').click()
      // Each of those that there are is another matter.
      for (const name of ['早班周', '中班周', '晚班周']) {
        await button(main.getByRole('row', { name }), '编辑').click()
        expect(await cycleName(main).inputValue()).toBe(name)
        // Closes the dialog, which would otherwise lie over the next row.
        await button(main.getByRole('dialog', { name: '新增排班周期' }), '取消').click()
      }
      await button(main, '新增排班周期').click()
      return () => cycleName(main).inputValue()
    },
    write: (main) => cycleName(main).fill('三班倒'),
    written: '三班倒',
  },
}

/** The same person signs in elsewhere, and then here again. */
async function signInElsewhere(service: Service, client: Client, main: Page, mobile: string) {
  // A sign-in from another device with the same account is what ends the session in the client.
  await new Phone(service).post('desktop/staff.Auth/passwordLogin', { mobile, password })
  await main.getByRole('button', { name: '重新登录' }).click()
  const login = await client.window('login')
  // The old main window has to be gone before the new one is fetched by the same name, or the old
  // one could be returned.
  await client.gone('main')
  await fillIn(login, mobile)
  await login.getByRole('button', { name: '登录', exact: true }).click()
  return client.window('main')
}

it('waits for its writer in every form, and shows in no other', async () => {
  const service = await Service.start()
  const client = await service.client()
  let main = await client.signIn(people.personnel)
  // What isn't lost when one looks elsewhere can be begun together.
  const rounds = [
    ['form-designer', 'template-designer', 'new-employee', 'quick-edit'],
    ['new-todo'],
    ['new-group'],
    ['new-cycle'],
  ]
  for (const round of rounds) {
    // All forms of a round are left half-written together, so a draft that showed up in the wrong
    // form would be noticed.
    for (const name of round) {
      await forms[name]!.begin(main)
      await forms[name]!.write(main)
      // This dialog would cover the list that the next form starts from. Closing it by its header
      // must not throw the draft away. Of several dialogs in the page, only the visible one is
      // meant.
      if (name === 'new-employee') await main.locator('.el-dialog__headerbtn').locator('visible=true').click()
    }
    // A page that has crashed loads anew by itself.
    await main.reload()
    main = await signInElsewhere(service, client, main, people.personnel)
    for (const name of round) {
      const left = await forms[name]!.begin(main)
      // Polled, because the draft may be filled in a moment after the form opens. The message
      // tells which form has failed.
      await expect.poll(left, { message: name }).toEqual(forms[name]!.written)
      await client.screenshot(main, `half-written-${name}`)
      if (name === 'new-employee') await main.locator('.el-dialog__headerbtn').locator('visible=true').click()
    }
    // The dialog is still open from the comparison and would be in the way of the next round.
    if (round.includes('new-todo'))
      await button(main.getByRole('dialog', { name: '新建待办' }), '取消').click()
    // What follows concerns the first round only.
    if (!round.includes('quick-edit')) continue
    // Another person is another matter.
    await main.getByRole('dialog', { name: '快速编辑' }).getByRole('button', { name: '取消' }).click()
    const place = await quickEdit(main, '萧逸辰')
    expect(await place.inputValue()).not.toBe(forms['quick-edit']!.written)
    await main.getByRole('dialog', { name: '快速编辑' }).getByRole('button', { name: '取消' }).click()
  }
  // Errors gathered on the way are dropped, since sessions were ended in the middle of the work.
  client.errors.splice(0)
})

it('waits on a roster, too, in the month and at the place where it was', async () => {
  const service = await Service.startOn(TODAY)
  const client = await service.client()
  let main = await client.signIn(people.personnel)
  const openRoster = async () => {
    await open(main, '智能考勤')
    await main.getByRole('navigation', { name: '智能考勤' }).getByRole('button', { name: '考勤排班' }).click()
    await main.getByRole('button', { name: '编辑排班', exact: true }).click()
  }
  // Goes to the first of the month before adding one: from the 31st of January a month leads to
  // the end of February, from the 1st to the 1st.
  const next = dayjs(TODAY).startOf('month').add(1, 'month')
  // The second day of the coming month, so the roster has to be turned away from the month of
  // TODAY.
  const day = main.getByRole('gridcell', { name: `董晓燕 ${next.format('YYYY-MM')}-02`, exact: true })
  await openRoster()
  const month = main.getByRole('combobox', { name: '月份' })
  await month.fill(next.format('YYYY年M月'))
  await month.press('Enter')
  // Takes the shift that isn't there yet: if the cell says 晚班 it becomes 早班, otherwise 晚班. The
  // change is thus visible whatever was planned before.
  const planned = (await day.innerText()).includes('晚班') ? '早班' : '晚班'
  // Choosing the shift comes first; the click on the day then puts it there.
  await button(main, new RegExp(`^${planned}: `)).click()
  await day.click()
  await expect.poll(() => day.innerText()).toContain(planned)

  main = await signInElsewhere(service, client, main, people.personnel)
  // No month is chosen this time. That the cell of the coming month is found shows that the month
  // has been kept along with the entry.
  await openRoster()
  // The earlier locator belongs to the window that was closed, so the cell is located once more in
  // the new one.
  const again = main.getByRole('gridcell', { name: `董晓燕 ${next.format('YYYY-MM')}-02`, exact: true })
  await expect.poll(() => again.innerText()).toContain(planned)
  await client.screenshot(main, 'half-written-roster')
  // What has come back must be more than a picture of the draft: it can still be saved.
  await main.getByRole('button', { name: '保存', exact: true }).click()
  await main.getByText('保存成功').waitFor()
  client.errors.splice(0)
})
