/*
 * Checks the way of an attendance group from the service's edit form through readGroup to
 * sentGroup, the defaults of newGroup, and the order in which faultInGroup complains. The first
 * two tests share one set of lists, and the stored group refers to ids in them, some on purpose
 * unknown there. None of these functions calls the service, so plain objects are enough and
 * nothing is mocked. The last test changes its own group step by step, so its steps depend on
 * their order.
 */
import { expect, it } from 'vitest'
import { newSegment } from '../shift/shift.ts'
import {
  type AttendanceGroup,
  type AttendanceGroupEditForm,
  faultInGroup,
  type Lists,
  newGroup,
  readGroup,
  sentGroup,
} from './group.ts'
import { AttendanceType, isOn, type PlanShift } from './time/plans.ts'

const shift = (shift_setting_id: number, shift_name: string): PlanShift => ({
  shift_setting_id,
  shift_name,
  shift_color: '',
  values: [newSegment('09:00', '18:00')],
  values_cn: ['当日 09:00 - 当日 18:00'],
})
const depart = (depart_id: number, parent_id: number, depart_name: string) => ({
  type: 'depart',
  depart_id,
  parent_id,
  depart_name,
})
/**
 * An employee is an entry of the same shape as a department, with the person's name in
 * depart_name, which is where readGroup looks for it. The type must come after the spread, or it
 * would stay 'depart'.
 */
const member = (staff_id: number, depart_name: string) => ({
  ...depart(0, 1, depart_name),
  type: 'member',
  staff_id,
})
/**
 * The first rules here are 41 and 51, while the stored group has 42 and 52. A group that wrongly
 * took its rules from the lists would show it.
 */
const lists: Lists = {
  shifts: [shift(31, '标准班'), shift(32, '晚班')],
  organization: [
    depart(1, 0, '公司'),
    depart(2, 1, '研发'),
    member(11, '陈思雨'),
    member(12, '王子轩'),
    member(13, '周明远'),
  ],
  overtime: [{ overtime_rule_id: 41, overtime_name: '通用', rule_content: [] }],
  cards: [{ card_replacement_rule_id: 51, card_replacement_name: '通用', rule_content: [] }],
}
/**
 * Takes a check as text or number, as both occur in stored weeks. A working day gets shift 31, a
 * day off the id '0'.
 */
const days = (...checks: (string | number)[]) =>
  checks.map((check, index) => ({
    weekday: `${index + 1}`,
    weekday_cn: '',
    check,
    shift_setting_id: isOn(check) ? 31 : '0',
    date: [],
  }))

/**
 * Fields such as take_picture are missing, so readGroup has to fill them in with 0. Employee 99 is
 * not in the organization and gets dropped, and unknown_to_screens can survive only through
 * others.
 */
const stored: AttendanceGroupEditForm = {
  info: {
    attendance_group_name: '研发组',
    depart_id: 2,
    not_in_child: '12',
    overtime_rule_id: 42,
    card_replacement_rule_id: 52,
    allow_clock_in_type: '2,4',
    allow_clock_in_no_approval_depart: '2',
    allow_clock_in_no_approval_personnel: '',
    need_approval: '7',
    approval_method: '8',
    start_time: '04:30',
    clock_in_mode_open: 1,
    attendance_type: 1,
    attendance_value: { weekday: days('1', 1, 0, '0', 0, 0, 0), legal_holidays_auto_rest: 0 },
    unknown_to_screens: 'kept',
  },
  join_depart: [2],
  join_personnel: [13],
  no_join_personnel: [11, 99],
  head: [13],
  clock_in_mode_list: [
    { clock_in_mode_setting_id: 61, clock_in_name: '总部', clock_in_range: 100, clock_in_address: '' },
  ],
  overtime_name: '研发加班',
  overtime_rule: ['按审批'],
  card_replacement_name: '研发补卡',
  card_replacement_rule: [],
}
/**
 * The auto_join_state of 1 is what puts department 2 into auto_join_depart_ids. The left out
 * employee 12 is sent from the stored not_in_child, not from this row.
 */
const rows = [{ depart_id: 2, depart_cn: '研发', in_child: [11], not_in_child: [12], auto_join_state: 1 }]

it('sends a group back as it was loaded, whatever its drawers would show', () => {
  const sent = sentGroup(readGroup(stored, rows, lists))
  expect(sent).toMatchObject({
    attendance_group_name: '研发组',
    join_attendance_depart: '2',
    join_attendance_personnel: '13',
    not_in_child: '12',
    auto_join_depart_ids: '2',
    attendance_head: '13',
    clock_in_mode_setting_id: '61',
    clock_in_mode_open: 1,
    overtime_rule_id: 42,
    card_replacement_rule_id: 52,
    allow_clock_in_type: '2,4',
    allow_clock_in_no_approval_depart: '2',
    allow_clock_in_no_approval_personnel: '',
    need_approval: '7',
    approval_method: '8',
    start_time: '04:30',
    take_picture: 0,
    face_check_open: 0,
    unknown_to_screens: 'kept',
    // Who has left the company goes, number and name.
    no_join_attendance_personnel: '11',
    no_join_range_staff_cn: '陈思雨',
  })
  // The plan travels as a JSON string inside the group, so it is parsed before its days can be
  // compared.
  const plan = JSON.parse(sent.attendance_value) as {
    weekday: { check: string; shift_setting_id: unknown }[]
  }
  // The checks '1', 1 and 0 went in; they come out as text throughout, with their shifts
  // unchanged.
  expect(plan.weekday.map((day) => [day.check, day.shift_setting_id]).slice(0, 3)).toEqual([
    ['1', 31],
    ['1', 31],
    ['0', '0'],
  ])
})

it('begins a group with the first shift and rules, and sends only the plan of its own type', () => {
  const group = newGroup(lists)
  // The first shift of the lists fills five days, and the last two are days off.
  expect(group.week.weekday.map((day) => day.shift_setting_id)).toEqual([31, 31, 31, 31, 31, '0', '0'])
  expect(sentGroup(group)).toMatchObject({
    overtime_rule_id: 41,
    card_replacement_rule_id: 51,
    join_attendance_depart: '',
  })
  group.attendance_type = AttendanceType.free
  expect(Object.keys(JSON.parse(sentGroup(group).attendance_value) as object)).toContain('working_hours')
  // Without rules to begin with, the id is empty, which faultInGroup later reports as a missing
  // choice. An empty shift list must not make newGroup fail either.
  expect(newGroup({ ...lists, shifts: [], overtime: [] })).toMatchObject({ overtime: { id: '' } })
})

it('says what a group lacks, one thing after the other', () => {
  const somebody = [{ id: 1, name: '陈思雨' }]
  // Places and shifts are only asked for when clocking in by place is on and the type is shifts,
  // so both are set from the start.
  const group = {
    ...newGroup({ ...lists, overtime: [], cards: [] }),
    clock_in_mode_open: 1,
    attendance_type: AttendanceType.shifts,
  }
  // Each change is assigned to the same group, so they add up and every step uncovers the next
  // fault. With shift_line on, no shift has to be chosen and nothing is left to say. The last step
  // empties depart_id again for the check below.
  const steps: [Partial<AttendanceGroup>, string | undefined][] = [
    [{}, '请填写考勤组名称'],
    [{ attendance_group_name: '研发组' }, '请选择所属组织'],
    [{ depart_id: 2 }, '请选择参与考勤人员'],
    [{ staff: somebody }, '请选择考勤负责人'],
    [{ heads: somebody }, '开启地点打卡后必须选择打卡地点'],
    [{ places: stored.clock_in_mode_list }, '请选择加班规则'],
    [{ overtime: { id: 41, name: '', rule_content: [] } }, '请选择补卡规则'],
    [{ cards: { id: 51, name: '', rule_content: [] } }, '考勤时间选择固定排班制时，考勤班次必选一项'],
    [{ shifts: { ...group.shifts, shift_line: 1 } }, undefined],
    [{ depart_id: '' }, '请选择所属组织'],
  ]
  for (const [change, fault] of steps) expect(faultInGroup(Object.assign(group, change), true)).toBe(fault)
  // The same empty depart_id is no fault in a company without departments.
  expect(faultInGroup(group, false)).toBeUndefined()
})
