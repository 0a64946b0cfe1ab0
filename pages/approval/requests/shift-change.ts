/*
 * Describes the request to change shifts in three ways: taking another shift, swapping with a
 * colleague, or moving between two of one's own days. The chosen type decides which fields are
 * shown and which days are looked up. Each lookup answers under the name of its date field, and
 * outcome turns those answers into the sentence shown as a hint. Changing the applicant or the
 * type clears the selection, because people, days and shifts chosen for one don't hold for the
 * other.
 */
import type { Id } from '@bridge'
import dayjs from 'dayjs'
import { toast } from '@/core/message.ts'
import { choice, date, notes, person, radio, shown } from '@/kit/form/fields.ts'
import {
  fetchChangeShiftInfo,
  fetchChangeShiftList,
  getAttendanceGroupId,
  sendChangeShift,
  type NamedShift,
  type ShiftLookup,
  type StaffInfo,
} from '../api.ts'
import { type About, aboutMe, applicant, knownOf } from '../form/about.ts'
import { type Ask, type Filling, requestForm } from '../form/request-form.ts'
import { ApprovalType } from '../kinds.ts'

export interface ShiftChange extends About {
  change_type: number
  change_staff_id: Id
  change_name: string
  change_date: string
  back_date: string
  target_date: string
  new_shift_id: Id
  change_reason: string
  /** Shown only. */
  applicant_depart?: undefined
  applicant_post?: undefined
  replace_depart?: undefined
  replace_post?: undefined
  old_shift_id?: undefined
}
type Day = 'change_date' | 'back_date' | 'target_date'
/**
 * The days serve as keys both in the record and here, so one name leads to the date and to the
 * shifts found for it.
 */
interface Answers extends Record<Day, ShiftLookup> {
  who: StaffInfo
  other: StaffInfo
  shifts: { list: NamedShift[] }
}
/**
 * Only what outcome needs, so it can be called with a plain object and no whole form.
 */
type ShiftFilling = Pick<Filling<ShiftChange, Answers>, 'record' | 'answers' | 'settings'>

/** Works another shift, changes with a colleague, or changes two of his own days. */
export const ShiftChangeKind = { shift: 1, colleague: 2, days: 3 } as const
/**
 * The values count from 1 and have to match ShiftChangeKind, so the order of the labels matters;
 * the title of the reason field also finds its label by position.
 */
const CHANGES = ['调班', '换班', '自调'].map((label, index) => ({ value: index + 1, label }))
const WITH_SHIFTS = 2
const must = { required: true }

/**
 * Serves both as the start values and as the reset, so a selection added here is covered by both.
 * The applicant, the type and the reason aren't part of it and survive a reset.
 */
const cleared = {
  change_staff_id: '',
  change_name: '',
  change_date: '',
  back_date: '',
  target_date: '',
  new_shift_id: '',
}
const resetShiftChangeSelection = (record: ShiftChange) => void Object.assign(record, cleared)

/**
 * Returns why a person can't take part, or undefined if he can. It is asked about the applicant
 * and the colleague alike, and a failed call refuses him with the service's own message.
 */
async function checkSchedulingGroup({ staff_id }: { staff_id: Id }) {
  const { code, data, msg } = await getAttendanceGroupId({ staff_id })
  if (code !== 200) return msg
  if (!Number(data.attendance_group_id)) return '未加入考勤组'
  return Number(data.attendance_type) === WITH_SHIFTS ? undefined : '非排班制不允许调换班'
}

/** Which shifts those concerned have on one of the days. */
const lookupShiftForDate = (
  day: Day,
  ...types: number[]
): Ask<Filling<ShiftChange, Answers>, ShiftLookup> => ({
  of({ record: { applicant, change_type, change_staff_id, [day]: date } }) {
    const isExchange = change_type === ShiftChangeKind.colleague
    // There is no question while the type doesn't use this day or a part is missing. A swap also
    // needs the colleague, as the answer has to hold the shifts of both.
    if (!types.includes(change_type) || !applicant || !date || (isExchange && !change_staff_id)) return
    return { apply_staff_id: applicant, date, ...(isExchange && { change_staff_id }) }
  },
  ask: fetchChangeShiftInfo,
})
/**
 * An empty array means no shift that day. It has no shift_name, so it ends up as 无班次, just like a
 * shift with an empty name.
 */
const nameOf = (shift: NamedShift | [] | undefined) =>
  (shift && 'shift_name' in shift && shift.shift_name) || '无班次'

/**
 * The applicant's own list replaces the general one as soon as it is there, even when it is empty,
 * since ?? passes over only null and undefined.
 */
const shiftsOf = ({ answers, settings }: ShiftFilling) =>
  answers.shifts?.list ?? (settings.mode_list as NamedShift[] | undefined) ?? []

/** What the request comes to, in a sentence; empty until all is known. */
export function outcome(filling: ShiftFilling, day: Day): string {
  const { record, answers } = filling
  const { applicant_name: who, change_name: other, change_type, new_shift_id } = record
  const [shifts, first] = [answers[day], answers.change_date]
  // The shifts of change_date are needed whichever day is asked about, so a return day alone gives
  // no sentence.
  if (!shifts || !first) return ''
  const [mine, theirs] = [nameOf(shifts.apply_list), nameOf(shifts.change_list)]
  if (change_type === ShiftChangeKind.colleague)
    return `${who}当日将从“${mine}”换为“${theirs}”，${other}从"${theirs}"换为“${mine}”`
  // The shift he gives up comes from change_date and the new one from the day passed in, which is
  // why this type is asked with target_date.
  if (change_type === ShiftChangeKind.days) return `${who}将从"${nameOf(first.apply_list)}"换为"${mine}"`
  // Compared as text, so a chosen '2' finds the shift with id 2. Until one is chosen the sentence
  // stays empty.
  const chosen = shiftsOf(filling).find((one) => String(one.shift_setting_id) === String(new_shift_id))
  return chosen ? `${who}当日将从“${mine}”换为“${chosen.shift_name}”` : ''
}

export const shiftChange = requestForm<ShiftChange, Answers>({
  type: ApprovalType.shiftChange,
  name: '调换班',
  defaults: () => ({ ...aboutMe(), ...cleared, change_type: ShiftChangeKind.shift, change_reason: '' }),
  // The type is compared strictly with numbers everywhere below, so a restored '2' has to become
  // 2. A missing or unreadable one becomes 1.
  restore: ({ record }) => void (record.change_type = Number(record.change_type) || ShiftChangeKind.shift),
  asks: {
    who: knownOf(ApprovalType.shiftChange, ({ applicant }) => applicant),
    other: knownOf(ApprovalType.shiftChange, ({ change_staff_id }) => change_staff_id),
    shifts: {
      of: ({ record }) => (record.applicant ? { staff_id: record.applicant } : undefined),
      ask: fetchChangeShiftList,
    },
    change_date: lookupShiftForDate(
      'change_date',
      ShiftChangeKind.shift,
      ShiftChangeKind.colleague,
      ShiftChangeKind.days,
    ),
    back_date: lookupShiftForDate('back_date', ShiftChangeKind.colleague),
    target_date: lookupShiftForDate('target_date', ShiftChangeKind.days),
  },
  fields(filling) {
    const { record, answers, label } = filling
    // Makes a condition for a field's when: is(2) holds for records whose change_type is 2.
    const is =
      (...types: number[]) =>
      ({ change_type }: ShiftChange) =>
        types.includes(change_type)
    const kind = CHANGES[record.change_type - 1]?.label ?? ''
    const today = dayjs().format('YYYY-MM-DD')
    // Dates written as YYYY-MM-DD sort as text in the order of time. Past days are closed only to
    // someone moving his own days.
    const isOver = (day: string) => record.change_type === ShiftChangeKind.days && day < today
    // Called when either date changes, and it is the target that gets emptied, even if the first
    // date was the one just picked.
    const apart = (change: ShiftChange) => {
      if (change.change_type !== ShiftChangeKind.days || !change.target_date) return
      if (change.target_date !== change.change_date) return
      change.target_date = ''
      toast.warning('两个日期不能相同')
    }
    // isOver is about the days on offer, while this is about the date the record holds, which may
    // have got there otherwise, for instance from a restored request.
    const inTime = (date: Id = '', { change_type }: ShiftChange) =>
      change_type === ShiftChangeKind.days && String(date) < today ? '只能选择今天及以后的日期' : undefined
    // The text is worked out when fields runs; show merely hands it back.
    const seen = (key: keyof ShiftChange, name: string, text = '', when?: () => boolean) =>
      shown<ShiftChange>(key, name, { show: () => text, when })
    return [
      applicant(filling, {
        title: '选调班申请人',
        wide: true,
        accept: checkSchedulingGroup,
        changed: resetShiftChangeSelection,
      }),
      seen('applicant_depart', '部门', answers.who?.depart_cn),
      seen('applicant_post', '岗位', answers.who?.post_cn),
      radio('change_type', '类型', CHANGES, { wide: true, changed: resetShiftChangeSelection }),
      person('change_staff_id', '替换人', {
        required: '请选择替换人',
        title: '选替换人',
        wide: true,
        named: 'change_name',
        accept: checkSchedulingGroup,
        when: is(ShiftChangeKind.colleague),
      }),
      seen('replace_depart', '部门', answers.other?.depart_cn, () => Boolean(answers.other?.depart_cn)),
      seen('replace_post', '岗位', answers.other?.post_cn, () => Boolean(answers.other?.post_cn)),
      date('change_date', record.change_type === ShiftChangeKind.colleague ? '换班日期' : '调班日期', {
        required: '请选择调班日期',
        isOut: isOver,
        changed: apart,
        check: inTime,
        // Only a swap is summed up here. Taking another shift is summed up under the new shift,
        // and moving days under the target date.
        hint: () => (record.change_type === ShiftChangeKind.colleague ? outcome(filling, 'change_date') : ''),
      }),
      date('back_date', '还班日期', {
        when: is(ShiftChangeKind.colleague),
        // The return day is optional, so this explains it until there is an outcome to show.
        hint: () => outcome(filling, 'back_date') || '班次交换后，如需还班，请选择还班日期',
      }),
      date('target_date', '目标日期', {
        required: '请选择目标日期',
        when: is(ShiftChangeKind.days),
        isOut: isOver,
        changed: apart,
        check: inTime,
        // Equal dates, including two empty ones, say nothing, because moving a day onto itself has
        // no outcome.
        hint: ({ change_date, target_date }) =>
          change_date === target_date ? '' : outcome(filling, 'target_date'),
      }),
      seen('old_shift_id', '原班次', answers.change_date && nameOf(answers.change_date.apply_list), () =>
        is(ShiftChangeKind.shift)(record),
      ),
      choice(
        'new_shift_id',
        '新班次',
        shiftsOf(filling).map(({ shift_setting_id: value, shift_name: label }) => ({
          value: value as number,
          label,
        })),
        {
          required: `请选择${label('new_shift_id', '新班次')}`,
          when: is(ShiftChangeKind.shift),
          hint: () => outcome(filling, 'change_date'),
        },
      ),
      notes('change_reason', `${kind}原因`, { ...must, max: 800, placeholder: '请输入原因' }),
    ]
  },
  // The colleague is passed on only for a swap, where the route may depend on him as well.
  flow: ({ record: { applicant: staff_id, change_type, change_staff_id } }) => ({
    staff_id,
    change_type,
    ...(change_type === ShiftChangeKind.colleague && { change_staff_id }),
  }),
  leaders: ({ record }) => ({ staff_id: record.applicant }),
  send: sendChangeShift,
})
