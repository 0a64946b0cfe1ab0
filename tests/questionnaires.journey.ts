/*
 * Plays one questionnaire through in two signed-in windows: main designs and evaluates it for the
 * personnel side, and from fills it in as an employee. Each part builds on the one before: the
 * employee's count must rise when main publishes, and the statistics in main must show what from
 * has sent. Screenshots are taken along the way.
 */
import { expect, it } from 'vitest'
import { people, Service } from './client.ts'

/** A questionnaire from its first title to the picture of what came back. */
it('is designed, sent out, filled in and evaluated', async () => {
  const service = await Service.start()
  const [client, other] = await Promise.all([service.client(), service.client()])
  const [main, from] = await Promise.all([client.signIn(people.personnel), other.signIn(people.employee)])
  for (const page of [main, from]) {
    await page.getByRole('button', { name: '更多' }).click()
    await page.getByRole('button', { name: '智能填表' }).click()
  }
  const asked = from.getByRole('tab', { name: /需要我填写/ })
  // The count before anything is published. Without it, the 2 awaited later would not show that
  // the new form made the difference.
  await expect.poll(() => asked.innerText()).toMatch(/1/)

  await main.getByRole('button', { name: '创建' }).click()
  await main.getByPlaceholder('请输入表单标题').fill('新年晚会')
  await main.getByRole('button', { name: /^单选题/ }).click()
  await main.getByPlaceholder('请输入题目').fill('您来吗？')
  await main.getByPlaceholder('请输入选项').first().fill('来')
  await main.locator('.card .el-switch').first().click()
  await main.getByRole('button', { name: /^多选题/ }).click()
  await client.screenshot(main, 'form-designer')
  await main.getByRole('button', { name: '发布' }).click()
  await main.getByText('仅组织内填写').click()
  // exact matters, since getByText otherwise matches parts of a text, and the label 是否发送全员 holds 是
  // too.
  await main.locator('.el-form-item', { hasText: '是否发送全员' }).getByText('是', { exact: true }).click()
  await client.screenshot(main, 'form-settings')
  // The button that opened this dialog has the same name, so the search stays within the dialog.
  await main.getByRole('dialog').getByRole('button', { name: '发布' }).click()
  await main.getByText('已成功发布').waitFor()
  await client.screenshot(main, 'form-published')
  await main.getByRole('button', { name: '返回列表' }).click()

  // The other window learns of it by itself.
  await expect.poll(() => asked.innerText()).toMatch(/2/)
  await asked.click()
  const row = from.getByRole('row', { name: /新年晚会/ })
  await row.getByRole('button', { name: '立即填写' }).click()
  // Nothing is chosen yet, so this try has to end at the note that the question is 必填, not in a
  // sent form.
  await from.getByRole('button', { name: '提交填写' }).click()
  await from.getByText('您来吗？ 必填').waitFor()
  await from.getByText('来', { exact: true }).click()
  // What isn't sent yet stays while one looks elsewhere.
  await from.getByRole('button', { name: '智能填表' }).click()
  await row.waitFor()
  await from.getByRole('tab', { name: '填写表单' }).click()
  expect(await from.getByRole('radio', { name: '来', exact: true }).isChecked()).toBe(true)
  await other.screenshot(from, 'form-fill')
  await from.getByRole('button', { name: '提交填写' }).click()
  await from.getByRole('button', { name: '确定' }).click()
  await row.getByRole('button', { name: '已完成' }).waitFor()
  await other.screenshot(from, 'form-list')

  await main.getByRole('button', { name: '创建' }).click()
  // A second form begins blank: the title 新年晚会 must not linger in the designer.
  await expect.poll(() => main.getByPlaceholder('请输入表单标题').inputValue()).toBe('')
  await main.getByRole('tab', { name: '智能填表' }).click()
  await main.getByRole('tab', { name: '我创建的' }).click()
  await main.getByRole('button', { name: '新年晚会的操作' }).click()
  await client.screenshot(main, 'form-menu')
  await main.getByRole('menuitem', { name: '统计' }).click()
  await main.getByRole('cell', { name: '来', exact: true }).waitFor()
  await client.screenshot(main, 'form-answers')
  await main.getByText('数据统计').click()
  await main.locator('canvas').first().waitFor()
  await client.screenshot(main, 'form-charts')
})
