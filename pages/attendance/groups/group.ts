import type { Id } from '@bridge'
import type { DepartmentEntry } from '@/core/api/records.ts'
import type { Rule } from '../rules/choose.ts'
import {
  AttendanceType,
  type FixedWeekPlan,
  type FreeHoursPlan,
  isOn,
  newFixedWeek,
  newFreeHours,
  newShiftGroup,
  type PlanShift,
  readFixedWeek,
  readFreeHours,
  readShiftGroup,
  type ShiftGroupPlan,
} from './time/plans.ts'

/** A department or an employee, as it is shown. */
export interface ScopeName {
  id: Id
  name: string
}
/** What a chosen department brings into a group: `in_child` attend in it, `not_in_child` don't. */
export interface ScopeDepartmentRow {
  depart_id: Id
  depart_cn: string
  in_child: Id[]
  not_in_child: Id[]
  /** 1: who comes to the department later joins by himself. */
  auto_join_state: number
}
/** A place at which people clock in. */
export interface ClockPlace {
  clock_in_mode_setting_id: Id
  clock_in_name: string
  clock_in_range: number
  clock_in_address: string
}
/** An attendance group while it is edited, with the plans of all types. */
export interface AttendanceGroup {
  attendance_group_name: string
  depart_id: Id
  departs: ScopeName[]
  staff: ScopeName[]
  exempt: ScopeName[]
  rows: ScopeDepartmentRow[]
  /** People of the departments who don't attend. */
  leftOut: string
  heads: ScopeName[]
  lack_clock_remind: number
  places: ClockPlace[]
  clock_in_mode_open: number
  clock_in_out_open: number
  overtime: Rule
  cards: Rule
  start_time: string
  type: number
  allow_clock_in: number
  /** What is asked for when somebody clocks in elsewhere: codes of `OUTDOOR`. */
  outdoor: string[]
  allow_clock_in_approval: number
  allow_clock_in_out_approval: number
  allow_clock_in_evection_approval: number
  freeDeparts: ScopeName[]
  freeStaff: ScopeName[]
  take_picture: number
  take_remarks: number
  face_check_open: number
  attendance_type: number
  week: FixedWeekPlan
  shifts: ShiftGroupPlan
  hours: FreeHoursPlan
  /** What the service keeps with the group and no screen shows. */
  others: object
}

const NO_RULE: Rule = { id: '', name: '', rule_content: [] }

/** What the editor chooses from. */
export interface Lists {
  shifts: readonly PlanShift[]
  /** Departments, and the people in them. */
  organization: readonly OrganizationEntry[]
  overtime: readonly { overtime_rule_id: Id; overtime_name: string; rule_content: string[] }[]
  cards: readonly { card_replacement_rule_id: Id; card_replacement_name: string; rule_content: string[] }[]
}
export type OrganizationEntry = DepartmentEntry & { staff_id?: Id }

/** A group with usual rules. */
export function newGroup({ shifts, overtime: [overtime], cards: [cards] }: Lists): AttendanceGroup {
  return {
    attendance_group_name: '',
    depart_id: '',
    departs: [],
    staff: [],
    exempt: [],
    rows: [],
    leftOut: '',
    heads: [],
    lack_clock_remind: 0,
    places: [],
    clock_in_mode_open: 0,
    clock_in_out_open: 0,
    overtime: overtime
      ? { id: overtime.overtime_rule_id, name: overtime.overtime_name, rule_content: overtime.rule_content }
      : NO_RULE,
    cards: cards
      ? {
          id: cards.card_replacement_rule_id,
          name: cards.card_replacement_name,
          rule_content: cards.rule_content,
        }
      : NO_RULE,
    start_time: '05:00',
    type: 1,
    allow_clock_in: 1,
    outdoor: [],
    allow_clock_in_approval: 0,
    allow_clock_in_out_approval: 0,
    allow_clock_in_evection_approval: 0,
    freeDeparts: [],
    freeStaff: [],
    take_picture: 0,
    take_remarks: 0,
    face_check_open: 0,
    attendance_type: AttendanceType.fixed,
    week: newFixedWeek(shifts[0]),
    shifts: newShiftGroup(),
    hours: newFreeHours(),
    others: { need_approval: '0', approval_method: '1' },
  }
}

/** A group as the service hands it out for editing. */
export interface AttendanceGroupEditForm {
  info: Partial<Record<string, unknown>> & { attendance_value?: object }
  join_depart: Id[]
  join_personnel: Id[]
  no_join_personnel: Id[]
  head: Id[]
  clock_in_mode_list: ClockPlace[]
  overtime_name: string
  overtime_rule: string[]
  card_replacement_name: string
  card_replacement_rule: string[]
}

/** Ids joined by commas, or as a list. */
const idsIn = (given: unknown) =>
  (Array.isArray(given) ? given : String(given ?? '').split(',')).filter(
    (id) => String(id).trim() !== '',
  ) as Id[]

/** `rows` are what its departments bring into it now. */
export function readGroup(
  stored: AttendanceGroupEditForm,
  rows: ScopeDepartmentRow[],
  lists: Lists,
): AttendanceGroup {
  const { info } = stored
  const departs = new Map(
    lists.organization
      .filter((one) => one.type === 'depart')
      .map((one) => [String(one.depart_id), { id: one.depart_id, name: one.depart_name }]),
  )
  const people = new Map(
    lists.organization
      .filter((one) => one.type === 'member')
      .map((one) => [String(one.staff_id), { id: one.staff_id!, name: one.depart_name }]),
  )
  /** Who has left the company meanwhile is named no more. */
  const named = (known: Map<string, ScopeName>, ids: unknown) =>
    idsIn(ids).flatMap((id) => known.get(String(id)) ?? [])
  const number = (name: string, usual = 0) => Number(info[name] ?? usual)
  const text = (name: string, usual = '') => String(info[name] ?? usual)
  const type = number('attendance_type', AttendanceType.fixed)
  const plan = (of: number) => (type === of ? (info.attendance_value ?? {}) : {})
  const blank = newGroup(lists)

  return {
    attendance_group_name: text('attendance_group_name'),
    depart_id: (info.depart_id as Id) || '',
    departs: named(departs, stored.join_depart),
    staff: named(people, stored.join_personnel),
    exempt: named(people, stored.no_join_personnel),
    rows,
    leftOut: text('not_in_child'),
    heads: named(people, stored.head),
    lack_clock_remind: number('lack_clock_remind'),
    places: stored.clock_in_mode_list,
    clock_in_mode_open: number('clock_in_mode_open'),
    clock_in_out_open: number('clock_in_out_open'),
    overtime: {
      id: info.overtime_rule_id as Id,
      name: stored.overtime_name,
      rule_content: stored.overtime_rule,
    },
    cards: {
      id: info.card_replacement_rule_id as Id,
      name: stored.card_replacement_name,
      rule_content: stored.card_replacement_rule,
    },
    start_time: text('start_time', blank.start_time),
    type: number('type', 1),
    allow_clock_in: number('allow_clock_in', 1),
    outdoor: idsIn(info.allow_clock_in_type).map(String),
    allow_clock_in_approval: number('allow_clock_in_approval'),
    allow_clock_in_out_approval: number('allow_clock_in_out_approval'),
    allow_clock_in_evection_approval: number('allow_clock_in_evection_approval'),
    freeDeparts: named(departs, info.allow_clock_in_no_approval_depart),
    freeStaff: named(people, info.allow_clock_in_no_approval_personnel),
    take_picture: number('take_picture'),
    take_remarks: number('take_remarks'),
    face_check_open: number('face_check_open'),
    attendance_type: type,
    week: type === AttendanceType.fixed ? readFixedWeek(plan(AttendanceType.fixed)) : blank.week,
    shifts: readShiftGroup(plan(AttendanceType.shifts)),
    hours: readFreeHours(plan(AttendanceType.free)),
    others: info,
  }
}

/** Some fields for a rule's drawer to work on, none of them shared with the group. */
export const copyOf = <K extends keyof AttendanceGroup>(group: AttendanceGroup, keys: readonly K[]) =>
  JSON.parse(JSON.stringify(Object.fromEntries(keys.map((key) => [key, group[key]])))) as Pick<
    AttendanceGroup,
    K
  >

export const chosenPlan = ({ attendance_type, week, shifts, hours }: AttendanceGroup) =>
  attendance_type === AttendanceType.shifts ? shifts : attendance_type === AttendanceType.free ? hours : week

export const joined = (all: readonly ScopeName[]) => all.map((one) => one.id).join()

export const leftOutBy = (rows: readonly ScopeDepartmentRow[]) =>
  rows.flatMap((row) => row.not_in_child).join()

/** A group as the service takes it. Only the plan of its type goes along. */
export function sentGroup(group: AttendanceGroup) {
  return {
    ...group.others,
    attendance_group_name: group.attendance_group_name,
    depart_id: group.depart_id,
    join_attendance_depart: joined(group.departs),
    join_attendance_personnel: joined(group.staff),
    not_in_child: group.leftOut,
    no_join_attendance_personnel: joined(group.exempt),
    auto_join_depart_ids: group.rows
      .filter((row) => isOn(row.auto_join_state))
      .map((row) => row.depart_id)
      .join(),
    attendance_head: joined(group.heads),
    lack_clock_remind: group.lack_clock_remind,
    clock_in_mode_setting_id: group.places.map((place) => place.clock_in_mode_setting_id).join(),
    clock_in_mode_open: group.clock_in_mode_open,
    overtime_rule_id: group.overtime.id,
    start_time: group.start_time,
    type: group.type,
    allow_clock_in: group.allow_clock_in,
    allow_clock_in_type: group.outdoor.join(),
    allow_clock_in_approval: group.allow_clock_in_approval,
    allow_clock_in_out_approval: group.allow_clock_in_out_approval,
    allow_clock_in_evection_approval: group.allow_clock_in_evection_approval,
    allow_clock_in_no_approval_depart: joined(group.freeDeparts),
    allow_clock_in_no_approval_personnel: joined(group.freeStaff),
    card_replacement_rule_id: group.cards.id,
    take_picture: group.take_picture,
    take_remarks: group.take_remarks,
    attendance_type: group.attendance_type,
    attendance_value: JSON.stringify(chosenPlan(group)),
    no_join_range_staff_cn: group.exempt.map((one) => one.name).join(),
    face_check_open: group.face_check_open,
    clock_in_out_open: group.clock_in_out_open,
  }
}
export type SentGroup = ReturnType<typeof sentGroup>

/** What a group lacks, in the words for who makes it. `hasDepartments`: the company has any to choose from. */
export function faultInGroup(group: AttendanceGroup, hasDepartments: boolean): string | undefined {
  const { departs, staff, heads, places, attendance_type, shifts } = group
  if (!group.attendance_group_name) return '请填写考勤组名称'
  if (hasDepartments && !group.depart_id) return '请选择所属组织'
  if (!departs.length && !staff.length) return '请选择参与考勤人员'
  if (!heads.length) return '请选择考勤负责人'
  if (isOn(group.clock_in_mode_open) && !places.length) return '开启地点打卡后必须选择打卡地点'
  if (!group.overtime.id) return '请选择加班规则'
  if (!group.cards.id) return '请选择补卡规则'
  if (attendance_type === AttendanceType.shifts && !isOn(shifts.shift_line) && !shifts.shift_setting_ids)
    return '考勤时间选择固定排班制时，考勤班次必选一项'
}
