// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils'
import ElementPlus from 'element-plus'
import { expect, it, vi } from 'vitest'
import { confirm } from '@/core/message.ts'
import { secureStorage } from '@/core/storage.ts'
import TimePicker from '@/kit/form/TimePicker.vue'
import { editOvertimeRule } from '../api.ts'
import { newMode, type OvertimeModeRule, type OvertimeRule } from './overtime.ts'
import OvertimeForm from './OvertimeForm.vue'

// Without a factory, the mocked functions return undefined, so `confirm` counts as refused until a
// test gives it an answer.
vi.mock('@/core/message.ts')
vi.mock('../api.ts')

/**
 * The first argument changes the workday, the second the day of rest and the third the holiday. A
 * missing one spreads nothing and leaves the defaults of `newMode`.
 */
const ruleWith = (...days: Partial<OvertimeModeRule>[]): OvertimeRule => ({
  ...{ overtime_name: '通用', suit_range: '' },
  modes: [1, 2, 3].map((mode, at) => ({ ...newMode(mode), ...days[at] })),
})
/**
 * Starts at 12:00 as the default rest does, so that just the end differs.
 */
const until = (end_time: string) => [{ start_time: '12:00', end_time }]

it('says which rest somebody else has set meanwhile, and keeps what he has changed beside it', async () => {
  const form = mount(OvertimeForm, {
    props: { rule: ruleWith(), id: 7 },
    global: { plugins: [ElementPlus] },
  })
  // The second picker holds the end of the workday's rest, which goes from 13:00 to 14:00 here.
  form.findAllComponents(TimePicker)[1]!.vm.$emit('update:modelValue', '14:00')
  // Meanwhile the rest has become 13:30 elsewhere, which collides with the 14:00. The two new
  // `total_less` touch nothing that was edited in the form.
  await form.setProps({
    rule: ruleWith({ rest_time_range: until('13:30'), total_less: 5 }, { total_less: 9 }),
  })
  const save = form.findAll('button').find((one) => one.text() === '保存')!
  await save.trigger('click')
  await flushPromises()
  expect(vi.mocked(confirm).mock.lastCall![0]).toContain('他人已将“休息时间”改为“12:00至13:30”。')
  // The question has no yes for an answer yet, so nothing may be sent.
  expect(editOvertimeRule).not.toHaveBeenCalled()

  vi.mocked(confirm).mockResolvedValue(true)
  vi.mocked(editOvertimeRule).mockResolvedValue({ code: 200, msg: '', data: null })
  await save.trigger('click')
  await flushPromises()
  const { value } = vi.mocked(editOvertimeRule).mock.lastCall![0] as { value: string }
  // His own 14:00 wins over 13:30, while the 5 and the 9 of the other person survive. Sending the
  // form as it was first loaded would have put both back to 30.
  expect(JSON.parse(value)).toEqual(
    ruleWith({ rest_time_range: until('14:00'), total_less: 5 }, { total_less: 9 }).modes,
  )
})

it('has again what was half written before each kind of day waited by itself', async () => {
  const now = { modes: ruleWith({ total_less: 45 }).modes }
  const left = { now, began: { modes: ruleWith().modes } }
  // Has to be stored before mounting, under the id that the form gets. The draft has all modes in
  // one piece, with what was typed and what it began from.
  secureStorage.set('settings.halfWritten.form.overtimeRule.8.0', left, { encrypt: true })
  const props = { rule: ruleWith(), id: 8 }
  const form = mount(OvertimeForm, { props, global: { plugins: [ElementPlus] } })
  // 45 comes from the draft; the rule itself says 30.
  expect(form.get<HTMLInputElement>('input[aria-label^=累计加班少于]').element.value).toBe('45')
})
