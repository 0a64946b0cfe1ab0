/*
 * Measures how long the two roster grids take to change their page size, and how heavy scrolling
 * and dragging are, at 200 and at 50 people a page. Planning has to come before each comparison,
 * as it decides whether the month grid or the line grid is on show. The same group is planned
 * first by the month and then by the half hour, with a reload between. Within a comparison both
 * page sizes go to inTurns, and a turn resizes, scrolls, drags and takes the drag back on one
 * page.
 */
import type { Page } from 'playwright-core'
import { cleanUp, people, type Phone, Service } from './client.ts'
import { inTurns } from './in-turns.ts'
import { scrolling, pageWorkOf } from './work.ts'

/** The largest page of both kinds of rosters beside the usual one. */

const ROUNDS = 7
const groups = 'desktop/customer.CustomerAttendanceGroup'

/** Plans everybody in the company in one group, by the month or by the half hour. */
export async function planEverybody(phone: Phone, shift_line: 0 | 1) {
  const { data } = await phone.get<{ data: { attendance_group_id: number }[] }>(`${groups}/list`, {
    only_shift: 1,
  })
  const { attendance_group_id } = data[0]!
  const { info } = await phone.get<{ info: { depart_id: number; attendance_value: object } }>(
    `${groups}/edit`,
    { attendance_group_id },
  )
  // Sends back what was just read. The fields after ...info win over it, so attendance_value goes
  // out as a JSON string in which only shift_line is replaced.
  await phone.post(`${groups}/edit`, {
    ...info,
    attendance_group_id,
    attendance_value: JSON.stringify({ ...info.attendance_value, shift_line }),
    join_attendance_depart: info.depart_id,
    effect_type: 1,
  })
  return attendance_group_id
}

/** From the choice until that many people are there. */
async function resize(main: Page, grid: string, size: number) {
  await main.locator('.el-pagination .el-select').click()
  const option = main.getByRole('option', { name: `${size}条/页` })
  await option.waitFor()
  // The list of sizes is already open here, so only the change of page is timed. The grid counts
  // one row more than people: 201 for a size of 200.
  const start = performance.now()
  await option.click()
  await main.locator(`${grid}[aria-rowcount="${size + 1}"]`).waitFor()
  return performance.now() - start
}

/** Over hours or days, and people, and back. */
const dragging = (main: Page, grid: string) =>
  pageWorkOf(main, async () => {
    const { x, y, width, height } = (await main.locator(grid).boundingBox())!
    await main.mouse.move(x + 350, y + 90)
    await main.mouse.down()
    await main.mouse.move(x + width - 250, y + height - 20, { steps: 30 })
    await main.waitForTimeout(500)
    await main.mouse.move(x + 350, y + 90, { steps: 30 })
    await main.mouse.up()
    await main.keyboard.press('Escape')
  })

async function compare(main: Page, grid: string) {
  await main.getByRole('navigation', { name: '主导航' }).getByRole('button', { name: '智能考勤' }).click()
  const part = (name: string) =>
    main.getByRole('navigation', { name: '智能考勤' }).getByRole('button', { name })
  await part('考勤排班').click()
  await main.getByRole('button', { name: '编辑排班' }).click()
  await main.locator(grid).waitFor()

  async function use(size: number) {
    const opening = await resize(main, grid, size)
    const scrolled = await scrolling(main, grid, -4000)
    // Dragging begins at the top, wherever scrolling has left the grid.
    await main.locator(grid).evaluate((grid) => (grid.scrollTop = 0))
    const dragged = await dragging(main, grid)
    const undo = main.getByRole('button', { name: '撤销上一步' })
    // A drag that changed the plan is undone, so that changes don't pile up from one turn to the
    // next.
    if (await undo.isVisible()) await undo.click()
    return {
      [`${grid}: opening, ms`]: opening,
      'work for a frame while scrolling, ms': scrolled.perFrame,
      'longest task while scrolling, ms': scrolled.longest,
      'work for a frame while dragging, ms': dragged.perFrame,
      'longest task while dragging, ms': dragged.longest,
    }
  }
  return inTurns(ROUNDS, { '200 people': () => use(200), '50 people': () => use(50) })
}

export default async function measure() {
  // More than 200, or the larger page would never reach the row count that resize waits for.
  const service = await Service.start('--people', '300')
  const phone = await service.phone(people.personnel)
  await planEverybody(phone, 0)
  const main = await (await service.client()).signIn(people.personnel)
  const months = await compare(main, '.roster-grid')
  await planEverybody(phone, 1)
  // Otherwise the list of groups shows for a moment how they were planned before.
  await main.reload()
  const lines = await compare(main, '.line-grid')
  await cleanUp()
  return [...months, ...lines]
}
