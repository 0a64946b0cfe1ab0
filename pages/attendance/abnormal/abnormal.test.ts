// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils'
import ElementPlus from 'element-plus'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { toValue } from 'vue'
import { confirm, toast } from '@/core/message.ts'
import Abnormal from './Abnormal.vue'
import AdjustDialog from './AdjustDialog.vue'
import * as api from './api.ts'

/** The day that pages know of. */
const today = await vi.hoisted(async () => (await import('vue')).shallowRef(''))
vi.mock('@/core/time-label.ts', async (original) => ({
  ...(await original<object>()),
  // Reading the ref makes a computed or an effect that calls this depend on it, so a test can
  // start a new day by changing today; the date itself comes from the faked clock.
  nowUntilMidnight: () => (toValue(today), new Date()),
}))
vi.mock('./api.ts')
vi.mock('@/core/message.ts', () => ({
  confirm: vi.fn(async () => true),
  toast: { info: vi.fn(), error: vi.fn(), warning: vi.fn(), success: vi.fn() },
}))

const reply = <T>(data: T) => ({ code: 200, msg: '', data: data as never })
const DAYS = ['2026-03-09', '2026-03-10', '2026-03-11']
/**
 * Day, text and is_adjust show up in the button's label, as in "2026-03-09 迟到 已调整", by which the
 * tests find a day.
 */
const day = (day: string, abnormal_type = 3, abnormal_type_cn = '迟到') => ({
  day,
  abnormal_type,
  abnormal_type_cn,
  abnormal_type_cn_simple: abnormal_type_cn,
  is_adjust: 1,
  staff_status: '',
})
/**
 * Two days that can be corrected, then one marked 未入职, which has nothing to correct.
 */
const person = (staff_id: number, real_name: string, attendance_group_cn = '总部') => ({
  staff_id,
  real_name,
  attendance_group_cn,
  calendar: [day(DAYS[0]!), day(DAYS[1]!), day(DAYS[2]!, 1, '未入职')],
})
const shift = {
  shift_setting_id: 1,
  shift_name: '白班',
  values: [{ work_type: 1, work_time: '09:00', closing_type: 1, closing_time: '18:00' }],
}
const info = {
  intraday: { attendance_type: 1, attendance_value: { shift_setting_id: 1 }, shift_setting_list: [shift] },
}

beforeEach(() => {
  // The clock stands on 12 March, after the last of DAYS, which makes 2026-03 the month that is
  // asked for.
  vi.useFakeTimers({ now: new Date('2026-03-12T10:00') })
  vi.mocked(api.fetchAttendanceAbnormalList).mockResolvedValue(
    reply({
      header_calendar: DAYS.map((date) => ({ day: date.slice(5), week: '周一' })),
      list: { data: [person(1, '王芳'), person(2, '李强', '未加入考勤组')], total: 2 },
    }),
  )
  vi.mocked(api.fetchStaffAttendanceGroupClasses).mockResolvedValue(reply(info))
})
afterEach(() => {
  vi.clearAllMocks()
  vi.useRealTimers()
  // Pages are attached to the body and not unmounted, so their elements would otherwise stay for
  // the next test.
  document.body.innerHTML = ''
})
async function open() {
  const page = mount(Abnormal, { attachTo: document.body, global: { plugins: [ElementPlus] } })
  await flushPromises()
  /** Clicks that follow each other more quickly count as one. */
  const click = async (name: string, at = 0) => {
    // Compares the whole text or aria-label. Both people have the same days, so at chooses between
    // equal labels; a button that is missing throws.
    page
      .findAll('button')
      .filter((one) => [one.text(), one.attributes('aria-label')].includes(name))
      [at]!.element.click()
    await flushPromises()
    vi.advanceTimersByTime(1000)
  }
  return { page, click, dialog: () => page.find('.adjust-dialog') }
}

it('exports those who are shown, not those who are being looked for', async () => {
  const { page, click } = await open()
  // The refusal arrives as a reply with another code, not as a rejected promise, and its msg is
  // what the toast has to show.
  vi.mocked(api.exportAttendanceAbnormal).mockResolvedValue({
    code: 422,
    msg: '正在导出',
    data: null as never,
  })
  // Typed but not searched for: the export must still carry the empty search of the list on
  // screen.
  await page.get('input[placeholder="员工姓名/手机号"]').setValue('李')
  await click('导出')
  expect(api.exportAttendanceAbnormal).toHaveBeenCalledWith(
    expect.objectContaining({ month: '2026-03', search: '', code: '', ids: '', depart_ids: '' }),
  )
  expect(toast.error).toHaveBeenCalledWith('正在导出')
})

it('opens the day that was clicked last, whatever arrives late, and none that has nothing to correct', async () => {
  const { click, dialog } = await open()
  await click(`${DAYS[2]} 未入职 已调整`)
  // Index 1 is the second person, who belongs to no attendance group; the same day opens for the
  // first one.
  await click(`${DAYS[0]} 迟到 已调整`, 1)
  expect(vi.mocked(toast.warning).mock.calls).toEqual([['未入职'], ['未加入考勤组']])
  expect(api.fetchStaffAttendanceGroupClasses).not.toHaveBeenCalled()

  let answerFirst = (_: ReturnType<typeof reply>) => {}
  // Just the first request hangs; the second gets its answer from beforeEach and so overtakes it.
  vi.mocked(api.fetchStaffAttendanceGroupClasses).mockReturnValueOnce(
    new Promise((resolve) => (answerFirst = resolve)),
  )
  await click(`${DAYS[0]} 迟到 已调整`)
  await click(`${DAYS[1]} 迟到 已调整`)
  // The late answer carries a leave that the other lacks, so its text would show if it had
  // replaced the newer day.
  answerFirst(reply({ ...info, approval: [{ id: 1, name: '请假', time: '9日' }] }))
  await flushPromises()
  expect(dialog().text()).toContain(DAYS[1])
  expect(dialog().text()).not.toContain('请假')
})

it('keeps what was written until the service has taken it', async () => {
  const { page, click, dialog } = await open()
  await click(`${DAYS[0]} 迟到 已调整`)
  await page.get('textarea').setValue('门禁故障')
  const adjust = vi.mocked(api.adjustAttendanceAbnormal)
  adjust.mockResolvedValue({ code: 422, msg: '考勤已锁定', data: null })
  await click('确定')
  await click('撤销')
  expect(vi.mocked(toast.error).mock.calls).toEqual([['考勤已锁定'], ['考勤已锁定']])
  expect(toast.success).not.toHaveBeenCalled()
  expect(page.get('textarea').element.value).toBe('门禁故障')

  adjust.mockResolvedValue(reply(null))
  await click('确定')
  // The array's length is compared too, so there are exactly three calls: two refused and one
  // accepted. 撤销 is the one that sends day_type 4.
  expect(adjust.mock.calls.map(([sent]) => sent as object)).toMatchObject([
    { staff_id: 1, date: '20260309', shift_setting_id: 1, day_type: 1, remark: '门禁故障' },
    { day_type: 4 },
    { day_type: 1 },
  ])
  expect(toast.success).toHaveBeenCalledWith('编辑成功')
  expect(dialog().isVisible()).toBe(false)
})

it('asks before it writes over what a colleague has corrected meanwhile', async () => {
  const props = { staff_id: 1, name: '王芳', day: day(DAYS[0]!), info: info as never, outdated: '' }
  const dialog = mount(AdjustDialog, { props, attachTo: document.body, global: { plugins: [ElementPlus] } })
  await flushPromises()
  await dialog.get('textarea').setValue('门禁故障')
  // A remark turns up that wasn't there when the dialog opened, as if somebody else had saved
  // meanwhile.
  await dialog.setProps({ info: { ...info, clocking: [{ adjust_remark: '已核实' }] } as never })
  // The mock says yes by default, so without this single no the correction would be sent.
  vi.mocked(confirm).mockResolvedValueOnce(false)
  await dialog.get('.el-button--primary').trigger('click')
  await flushPromises()
  expect(api.adjustAttendanceAbnormal).not.toHaveBeenCalled()
})

it('takes a time that is typed beyond the end of the day, and brings it back with a word', async () => {
  // A leaving at 05:00 on the 10th still belongs to the 9th, as the working day begins at 06:00.
  // 07:15 would lie beyond its end, so it falls back to 05:59, the last minute before.
  const left = { part: 1, clocking_type: 2, clocking_time: '05:00', clock_time: `${DAYS[1]} 05:00` }
  const free = { today: { attendance_type: 3, working_day_start: '06:00' }, clocking: [left] }
  const props = { staff_id: 1, name: '王芳', day: day(DAYS[0]!), info: free as never, outdated: '' }
  const dialog = mount(AdjustDialog, { props, attachTo: document.body, global: { plugins: [ElementPlus] } })
  await flushPromises()
  const time = dialog.get<HTMLInputElement>('input[aria-label="调整时间"]')
  await time.trigger('focus')
  await time.setValue('07:15')
  await time.trigger('keydown', { key: 'Enter', code: 'Enter' })
  await flushPromises()
  expect(toast.warning).toHaveBeenCalledWith(expect.stringContaining('已自动调整为05:59'))
  expect(time.element.value).toBe('05:59')
})

it('goes on with the next month when it is left open', async () => {
  await open()
  // The clock moves before the ref, so whatever recomputes when today changes reads April from new
  // Date().
  vi.setSystemTime('2026-04-01T08:00')
  today.value = '2026-04-01'
  await flushPromises()
  expect(api.fetchAttendanceAbnormalList).toHaveBeenLastCalledWith(
    expect.objectContaining({ month: '2026-04' }),
  )
})
