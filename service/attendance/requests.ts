/*
 * Two kinds of request are registered with the house's approvals: one repairs a missed punch, the
 * other changes shifts. Lookups beside them tell a form which punches are missing and which shifts
 * can be chosen. For both kinds `read` turns the form into a condition and readable lines, while
 * the hooks around it hand the outcome to `punches` or `turns`, which do the changing. A shift
 * change also fixes its days when it is read, so that approval can carry out what was agreed then
 * rather than work it out anew.
 */
import { custom, type InferOutput, object, optional, pipe, transform } from 'valibot'
import { ApprovalType } from '../approval/codes.ts'
import { refuse } from '../frame.ts'
import type { House } from '../house.ts'
import { must, mustDate, num, orDate, orNum, realMoment } from '../input.ts'
import type { Staff } from '../people/directory.ts'
import { AttendanceType } from './groups/groups-plans.ts'
import { openPunches } from './punches.ts'
import type { AgreedDay } from './shifts/shifts.ts'

/** Works another shift; changes with a colleague, and perhaps back; changes two of his own days. */
export const Change = { shift: 1, colleague: 2, days: 3 } as const
/**
 * The keys have to match the values of `Change`: a type without an entry here is refused by
 * `read`.
 */
const CHANGES: Record<number, string> = { 1: '调班', 2: '换班', 3: '自调' }

/** Requests that put right what the attendance records say, or plan. */
export function attendanceRequests(house: House) {
  const { service, people, approvals } = house
  const { groups, shifts: settings, turns } = house.attendance
  const punches = openPunches(house)
  const base = 'desktop/approval.StaffApproval'

  service.get(`${base}/getLackOfCardsList`, {}, ({ staff_id }) => punches.missing(people.staff(staff_id)!))
  approvals.register({
    type: ApprovalType.cardRepair,
    call: 'senRepairApproval',
    fields: {
      repair_time: pipe(must('请选择补卡时间'), transform(realMoment)),
      remarks: must('请填写补卡理由'),
    },
    settings: (staff) => ({ info: { card_replacement_rule_describe: punches.rule(staff) } }),
    read: ({ repair_time, remarks }) => ({
      condition: { card_time: repair_time },
      lines: [
        ['repair_time', '补卡时间', repair_time],
        ['remarks', '补卡理由', remarks],
      ],
    }),
    from: ({ repair_time }) => repair_time,
    // The request's id goes along with the claimed time, so the claim is tied to this request.
    sent: (id, { repair_time }, staff) => punches.claim(id, staff, repair_time),
    approved: punches.repair,
    undone: punches.giveBack,
  })

  /** Somebody whose shifts can be changed. */
  function scheduled({ customer_id }: Pick<Staff, 'customer_id'>, staff_id: number, missing: string): Staff {
    const staff = people.staff(staff_id)
    // An unknown id gives undefined, which differs from the customer's id too, so a stranger and a
    // person of another customer are refused with the same words. The caller supplies them because
    // the person may be the applicant or the colleague.
    if (staff?.customer_id !== customer_id) return refuse(missing)
    if (!turns.isScheduled(staff)) refuse('非排班制不允许调换班')
    return staff
  }
  // A day without a shift gets a name as well, so a line can tell of a shift changed for a free
  // day.
  const nameOn = (staff: Staff, date: string) => turns.on(staff, date)?.shift_name ?? '无班次'

  service.post(`${base}/getAttendanceGroupId`, { staff_id: num }, (me, { staff_id }) => {
    // The group is that of today, whatever day the request will be about. Who is in none gets id 0
    // and the fixed type.
    const group = groups.plans(me).group(staff_id, service.clock.today())
    return {
      attendance_group_id: group?.attendance_group_id ?? 0,
      attendance_type: group?.attendance_type ?? AttendanceType.fixed,
    }
  })
  service.get(`${base}/getChangeShiftList`, { staff_id: num }, (me) => ({ list: settings.all(me) }))
  const shiftsOf = service.get(
    `${base}/getChangeShiftInfo`,
    { apply_staff_id: num, change_staff_id: orNum(), date: mustDate('请选择日期') },
    (me, { apply_staff_id, change_staff_id, date }) => {
      // The person is checked before his roster is read; a day with nothing planned gives an empty
      // list rather than a refusal.
      const on = (staff_id: number, missing: string) => turns.on(scheduled(me, staff_id, missing), date) ?? []
      return {
        apply_list: on(apply_staff_id, '请选择申请人'),
        change_list: change_staff_id ? on(change_staff_id, '请选择替换人') : [],
      }
    },
  )

  // Most of these may be left empty here, because which of them are needed depends on
  // `change_type`; `read` asks for those once it knows the type.
  const changeFields = {
    applicant: num,
    change_type: num,
    change_staff_id: orNum(),
    change_date: orDate,
    back_date: orDate,
    target_date: orDate,
    new_shift_id: orNum(),
    change_reason: must('请输入原因'),
  }
  /** The days that change with it. */
  function daysOf(form: InferOutput<ReturnType<typeof object<typeof changeFields>>>): AgreedDay[] {
    const { change_type, change_date, back_date, target_date, new_shift_id } = form
    // Nobody is checked here: the `!` on both persons relies on `read` having put them through
    // `scheduled` first.
    const staff = people.staff(form.applicant)!
    if (change_type === Change.shift) return turns.toShift(staff, change_date, new_shift_id)
    // Both places are his own, so his shifts on the two dates trade places.
    if (change_type === Change.days) return turns.exchanged([staff, change_date], [staff, target_date])
    const other = people.staff(form.change_staff_id)!
    // Without a day for changing back, one date is left and one exchange is made; with 2026-03-09
    // and 2026-03-16 there are two. The set keeps a date that was entered twice from being
    // exchanged twice.
    return [...new Set([change_date, back_date])]
      .filter(Boolean)
      .flatMap((date) => turns.exchanged([staff, date], [other, date]))
  }
  // `read` hands the days over as `agreed.days` and `approved` looks for `form.days`, so the names
  // must stay the same. The schema checks that it is an array, not what is in it.
  approvals.register({
    type: ApprovalType.shiftChange,
    call: 'sendChangeShift',
    fields: { ...changeFields, days: optional(custom<AgreedDay[]>(Array.isArray)) },
    inner: ['days'],
    settings: (me) => ({ mode_list: settings.all(me) }),
    read(form, me) {
      const { change_type, change_date, back_date, target_date } = form
      const staff = scheduled(me, form.applicant, '请选择申请人')
      // `orDate` lets the date be empty, but all three types need it.
      if (!change_date) refuse('请选择调班日期')
      const lines: [string, string, unknown][] = [
        ['applicant', '申请人', staff.real_name],
        ['change_type', '类型', CHANGES[change_type] ?? refuse('请选择类型')],
      ]
      if (change_type === Change.shift) {
        // An id that isn't in this list is refused just as if no shift had been chosen.
        const shift = settings.all(me).find(({ shift_setting_id: id }) => id === form.new_shift_id)
        lines.push(
          ['change_date', '调班日期', change_date],
          ['old_shift_id', '原班次', nameOn(staff, change_date)],
          ['new_shift_id', '新班次', shift?.shift_name ?? refuse('请选择新班次')],
        )
      } else if (change_type === Change.colleague) {
        const other = scheduled(me, form.change_staff_id, '请选择替换人')
        if (other.staff_id === staff.staff_id) refuse('替换人不能是申请人')
        // Both names are read from the roster as it stands before the exchange. With 早班 and 晚班 on
        // 2026-03-09, the line says that the applicant's 早班 becomes 晚班 and the colleague's the
        // reverse.
        const both = (date: string) => {
          const [mine, theirs] = [nameOn(staff, date), nameOn(other, date)]
          return `${date}（${staff.real_name}${mine}换为${theirs}，${other.real_name}${theirs}换为${mine}）`
        }
        lines.push(
          ['change_staff_id', '替换人', other.real_name],
          ['change_date', '换班日期', both(change_date)],
        )
        if (back_date) lines.push(['back_date', '还班日期', both(back_date)])
      } else {
        // What gets here is type 3, since an unknown type was refused while `lines` was being
        // built.
        const today = service.clock.today()
        if (!target_date) refuse('请选择目标日期')
        if (target_date === change_date) refuse('两个日期不能相同')
        // Dates written as year, month and day sort as text in the order of time, so plain
        // comparison will do. Today itself is still allowed.
        if (change_date < today || target_date < today) refuse('只能选择今天及以后的日期')
        const [from, to] = [nameOn(staff, change_date), nameOn(staff, target_date)]
        lines.push(
          ['change_date', '调班日期', `${change_date}（${from}换为${to}）`],
          ['target_date', '目标日期', `${target_date}（${to}换为${from}）`],
        )
      }
      lines.push(['change_reason', `${CHANGES[change_type]}原因`, form.change_reason])
      // A colleague left in the form from another type is dropped here, so he is neither part of
      // the condition nor informed.
      const change_staff_id = change_type === Change.colleague ? form.change_staff_id : 0
      const condition = { staff_id: staff.staff_id, change_type, change_staff_id }
      const informed = change_staff_id ? [change_staff_id] : []
      // Worked out after the checks above, which `daysOf` relies on, and checked against the
      // roster before anything is returned.
      const days = daysOf(form)
      turns.checkScheduled(days)
      return { staff_id: staff.staff_id, condition, informed, lines, agreed: { days } }
    },
    from: ({ change_date }) => change_date,
    // Those who asked before days were kept get what the roster says now.
    approved(id, form, me) {
      const days = form.days ?? daysOf(form)
      // A day may also become one without a shift, whose id is falsy. There is nothing to look up
      // then, and without the first test such a day would count as deleted.
      const isGone = ({ becomes: { shift_setting_id: shift } }: AgreedDay) =>
        shift && !settings.find(me, shift)
      // All days are looked at before the first is carried out, so a request with two dates isn't
      // left half done by a shift that is gone.
      if (days.some(isGone)) refuse('新班次已删除，不能再按申请调换')
      turns.carryOut(id, days)
    },
    revoking: turns.checkLast,
    undone: turns.changeBack,
  })

  return { shiftsOf }
}
