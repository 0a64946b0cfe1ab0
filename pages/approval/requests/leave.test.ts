/*
 * Checks the leave form's rules without drawing it: which unit a kind is counted in, what its
 * options say, what a change of kind resets, and what is sent to count the length. The helpers
 * build a blank leave and the filling around it, so each case names just what differs. The modules
 * that reach files, the service and the form component are mocked.
 */
import { describe, expect, it, vi } from 'vitest'
import { optionsOf } from '@/kit/form/fields.ts'
import { type Leave, leaveFields, leaveStretch, resetForLeaveKind, leaveUnitOf } from './leave.ts'

// Vitest lifts these mocks above the imports, so `leave.ts` already gets them when it loads.
vi.mock('@/kit/files/stored-files.ts')
vi.mock('../api.ts')
// An empty object is enough for the component, since nothing is rendered here.
vi.mock('../form/StandardRequestForm.vue', () => ({ default: {} }))

/**
 * One kind for each unit: 3 is half days, 2 hours and 1 days. The second has its id and unit as
 * text, so the cases also cover numbers and text being mixed.
 */
const answers = {
  kinds: [
    {
      vacation_setting_id: 1,
      vacation_name: '年假',
      vacation_unit: 3,
      set_leave_balance: 1,
      surplus: 5.5,
      surplus_cn: '天',
    },
    { vacation_setting_id: '2', vacation_name: '事假', vacation_unit: '2', vacation_unit_cn: '按小时' },
    { vacation_setting_id: 3, vacation_name: '婚假', vacation_unit: 1, vacation_unit_cn: '按天' },
  ],
}
/**
 * Begins with both halves at '1', as the form's own defaults do.
 */
const leave = (own: Partial<Leave> = {}): Leave => ({
  type: '',
  start_time: '',
  end_time: '',
  start_action: '1',
  end_action: '1',
  remarks: '',
  ...own,
})
/**
 * The lengths in hours and days differ, 12 and 1.5, so the shown value proves which unit was
 * taken.
 */
const fieldsOf = (
  own: Partial<Leave>,
  names: Record<string, string> = {},
  duration = { hour: 12, day: 1.5 },
) =>
  leaveFields({
    record: { ...leave(own), file: [], file_img: [] },
    answers,
    duration,
    label: (key, given) => names[key] ?? given,
  })

describe('leave', () => {
  // Each row gives the name, the record, the kinds of the two time fields, the label and value of
  // the length, and whether halves are asked. Kind 9 matches none, so its ten-character start time
  // alone makes it count in days.
  it.each([
    ['nothing chosen yet', {}, ['datetime', 'datetime'], '时长(小时)', '12', false],
    ['half days', { type: '1' }, ['date', 'date'], '时长(天)', '1.5', true],
    ['hours', { type: 2 }, ['datetime', 'datetime'], '时长(小时)', '12', false],
    ['days', { type: 3 }, ['date', 'date'], '时长(天)', '1.5', false],
    [
      'a kind that is gone',
      { type: 9, start_time: '2027-03-12' },
      ['date', 'date'],
      '时长(天)',
      '1.5',
      false,
    ],
  ])('asks in the unit of its kind: %s', (_, own, kinds, label, length, halves) => {
    // Relies on the order of the fields: kind, start, end, length.
    const [, start, end, duration] = fieldsOf(own)
    expect([start!.kind, end!.kind]).toEqual(kinds)
    expect([duration!.label, duration!.show!(leave())]).toEqual([label, length])
    expect(Boolean(start!.beside && end!.beside)).toBe(halves)
  })

  // Only the first kind has `set_leave_balance` at 1, so it tells the balance; the others tell
  // their unit.
  it('tells what is left of each kind', () => {
    const [type] = fieldsOf({})
    expect(optionsOf(type!, leave()).map(({ label, detail }) => label + detail)).toEqual([
      '年假（剩余5.5天）',
      '事假（按小时请假）',
      '婚假（按天请假）',
    ])
  })

  it('asks with the names that the company gives', () => {
    const [, start, end] = fieldsOf({ type: 3 }, { start_time: '首日' })
    expect([start!.placeholder, end!.placeholder]).toEqual(['请选择首日', '请选择请假结束时间'])
  })

  it('chooses the times anew for another kind, with halves only where they count', () => {
    const chosen = leave({
      type: 1,
      start_time: '2027-03-12 09:00',
      end_time: '2027-03-12 18:00',
      start_action: '',
    })
    // Kind 1 counts in half days, so the blank start half becomes '1' again; kind 3 counts in
    // whole days, so both halves are emptied.
    resetForLeaveKind(chosen, answers)
    expect(chosen).toMatchObject({ start_time: '', end_time: '', start_action: '1', end_action: '1' })
    chosen.type = 3
    resetForLeaveKind(chosen, answers)
    expect(chosen).toMatchObject({ start_action: '', end_action: '' })
    // The times are blank by now, so the 1 comes from the kind itself.
    expect(leaveUnitOf(chosen, answers)).toBe(1)
  })

  it('counts from half to half', () => {
    // The start half isn't given here; its '1' comes from the helper.
    const record = leave({ type: 1, start_time: '2027-03-12', end_time: '2027-03-16', end_action: '2' })
    expect(leaveStretch({ record: { ...record, file: [], file_img: [] }, answers })).toEqual({
      start_time: '2027-03-12',
      end_time: '2027-03-16',
      start_action: '1',
      end_action: '2',
      ask_type: 1,
      overtime_duration_unit: 3,
    })
  })
})
