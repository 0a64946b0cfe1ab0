// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest'
import { computeRegularDate } from './onboarding.ts'
import { modeFor, sameHours } from './overtime.ts'
import { outcome, type ShiftChange } from './shift-change.ts'

// Vitest hoists both mocks above the imports, so the request modules already load with them.
vi.mock('../api.ts')
vi.mock('../form/StandardRequestForm.vue', () => ({ default: {} }))

// A day the target month lacks runs over into the next one: 31 January plus 3 months would be 31
// April, so it gives 1 May, and 30 November plus 3 would be 30 February, so it gives 1 March in
// the leap year 2024.
it.each([
  ['2024-01-31', 3, '2024-05-01'],
  ['2024-01-31', 1, '2024-03-02'],
  ['2023-12-15', 0, '2023-12-15'],
  ['2023-11-30', 3, '2024-03-01'],
])('lets who begins on %s become regular after %i months on %s', (entry, months, day) =>
  expect(computeRegularDate(entry, months)).toBe(day),
)

it('says what becomes of the shifts, once both sides are known', () => {
  const [early, late] = [1, 2].map((id) => ({ shift_setting_id: id, shift_name: id === 1 ? '早班' : '晚班' }))
  // new_shift_id is text while the shifts carry numbers, so these sentences also depend on ids
  // being compared as text.
  const record = { applicant_name: '董晓燕', change_name: '萧逸辰', new_shift_id: '2' } as ShiftChange
  const say = (change_type: number, answers: object, day: 'change_date' | 'back_date' | 'target_date') =>
    outcome(
      {
        record: { ...record, change_type, file: [], file_img: [] },
        answers,
        settings: { mode_list: [early, late] },
      },
      day,
    )
  const change_date = { apply_list: early!, change_list: late! }
  const free = { apply_list: [] as [], change_list: [] as [] }
  expect(say(1, { change_date }, 'change_date')).toBe('董晓燕当日将从“早班”换为“晚班”')
  expect(say(1, { change_date: free }, 'change_date')).toBe('董晓燕当日将从“无班次”换为“晚班”')
  expect(say(2, { change_date }, 'change_date')).toBe(
    '董晓燕当日将从“早班”换为“晚班”，萧逸辰从"晚班"换为“早班”',
  )
  expect(say(2, { change_date }, 'back_date')).toBe('')
  expect(say(3, { change_date }, 'target_date')).toBe('')
  expect(say(3, { change_date, target_date: free }, 'target_date')).toBe('董晓燕将从"早班"换为"无班次"')
})

// Rule 2 gives 2 although 1 was chosen; under rule 3 the choice counts, and with nothing chosen
// the result is 1.
it.each([
  [2, 1, 2],
  [3, '2', 2],
  [3, '', 1],
  [undefined, '', 1],
])('counts overtime under the rule %s, where %s was chosen, as %i', (calculate, chosen, mode) =>
  expect(modeFor({ info: { calculate } }, chosen)).toBe(mode),
)

// The first span is 50.5 hours long. The second ends at an earlier hour than it began, hence 次日.
// Ten hours, bare dates and a missing end say nothing.
it.each([
  ['2026-03-16 19:00', '2026-03-18 21:30', '超过24小时，按每天19:00至21:30计算'],
  ['2026-03-13 22:00', '2026-03-15 02:00', '超过24小时，按每天22:00至次日02:00计算'],
  ['2026-03-13 20:00', '2026-03-14 06:00', ''],
  ['2026-03-14', '2026-03-16', ''],
  ['2026-03-14 09:00', '', ''],
])('says how overtime from %s to %s counts: %s', (start_time, end_time, said) =>
  expect(sameHours({ start_time, end_time })).toBe(said),
)
