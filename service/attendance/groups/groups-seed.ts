/*
 * Sets up the first attendance groups of each company, then gives those that have no way to clock
 * in a common place for it. The first step saves groups through the same fields and plans that
 * other input goes through, and spreads the people of the service group over its cycles. The
 * second looks at what is stored by then and changes it directly in the database, so it has to
 * come after the first.
 */
import { object } from 'valibot'
import { readInput } from '../../frame.ts'
import type { House } from '../../house.ts'
import type { CardRules } from '../card-rules.ts'
import type { AttendanceGroups } from './groups.ts'
import { groupFields } from './groups-records.ts'
import type { ClockPlaces } from './groups-places.ts'
import { AttendanceType, ShiftCycleType, shiftGroup } from './groups-plans.ts'
import type { OvertimeRules } from '../overtime-rules.ts'
import type { ShiftSettings } from '../shifts/shift-settings.ts'

/**
 * The groups' rules and the cycles of their members both start here. It needn't be a Monday, since
 * the cycles below go by weekday and not by distance from their start.
 */
const FIRST_DAY = '2000-01-01'
/**
 * Monday has to come first: the index plus 1 becomes the weekday, which must agree with
 * `weekdayOf`.
 */
const WEEK = ['周一', '周二', '周三', '周四', '周五', '周六', '周日']
/** Sales people are often out, and those who answer customers work in turns. */
const SALES = '市场销售部'
/**
 * Compared with department names as they are; a company without such a department gets no group
 * for it.
 */
const SERVICE = '客户服务部'

/** Companies work from Monday to Friday until they decide otherwise. */
export function seedGroups(
  { service, people }: Pick<House, 'service' | 'people'>,
  groups: AttendanceGroups,
  rules: { shifts: ShiftSettings; overtime: OvertimeRules; cards: CardRules; places: ClockPlaces },
) {
  // Does nothing for a company that has no department or no default shift, as every group below
  // needs both.
  const begin = ({ customer_id }: { customer_id: number }) => {
    const me = { customer_id, staff_id: 0 }
    const departments = people.departments(customer_id)
    const [company] = departments
    const shifts = rules.shifts.all(me)
    const usual = shifts.find((shift) => shift.is_default)
    if (!company || !usual) return

    // Serves as a fixed week and as the days of a cycle. Each schema takes the keys it knows and
    // drops the others: a week keeps `date`, a cycle `shift_setting_cn`. Index 4 gives weekday '5'
    // with the shift, index 5 gives '6' with shift '0', a free day.
    const weekly = (shift: typeof usual) =>
      WEEK.map((weekday_cn, index) => {
        const works = index < 5
        return {
          weekday: String(index + 1),
          weekday_cn,
          check: works ? '1' : '0',
          shift_setting_id: works ? shift.shift_setting_id : '0',
          shift_setting_cn: works ? shift.shift_name : '休息',
          date: works ? shift.values : ['休息'],
        }
      })
    // Whatever is in `more` comes last and so replaces the fixed type and week.
    const add = (attendance_group_name: string, departs: number[], more: object = {}) =>
      groups.save(
        me,
        readInput(object(groupFields), {
          attendance_group_name,
          depart_id: company.depart_id,
          join_attendance_depart: departs,
          auto_join_depart_ids: departs,
          attendance_head: [people.withRole(customer_id, 'personnel')[0]?.staff_id ?? company.head_staff_id],
          overtime_rule_id: rules.overtime.all(me)[0]?.overtime_rule_id,
          card_replacement_rule_id: rules.cards.all(me)[0]?.card_replacement_rule_id,
          attendance_type: AttendanceType.fixed,
          attendance_value: { weekday: weekly(usual) },
          ...more,
        }),
        { staff: [], leftOut: [] },
        FIRST_DAY,
      )

    const named = (name: string) => departments.find((one) => one.depart_name === name)?.depart_id
    // Spans the whole company, yet `attendsAt` prefers the nearest department: who has departments
    // [7, 1] goes to a group for 7 before one for 1.
    add('总部考勤组', [company.depart_id])
    const sales = named(SALES)
    if (sales) add('销售考勤组', [sales], { allow_clock_in_type: '2,3' })
    const answering = named(SERVICE)
    if (!answering) return
    const turns = shifts.filter((shift) => shift !== usual)
    const { attendance_group_id } = add('客服排班组', [answering], {
      attendance_type: AttendanceType.shifts,
      attendance_value: {
        shift_setting_ids: turns.map((shift) => shift.shift_setting_id),
        shift_cycle: turns.map((shift) => ({
          cycle_name: `${shift.shift_name}周`,
          cycle_type: ShiftCycleType.week,
          cycle_days: 7,
          set_shift: weekly(shift),
          is_auto_monthly: 1,
        })),
      },
    })
    // Read back because the cycles get their ids only when they are stored; those handed in above
    // had none.
    const { shift_cycle } = readInput(shiftGroup, groups.one(me, attendance_group_id).attendance_value)
    // Counts only members of this group, so they are dealt out evenly: with two cycles they get
    // the first, the second, the first again.
    let turn = 0
    for (const [staff_id, member] of groups.members(me))
      if (member.attendance_group_id === attendance_group_id)
        groups.follow(
          staff_id,
          attendance_group_id,
          shift_cycle[turn++ % shift_cycle.length]!.shift_cycle_id,
          FIRST_DAY,
        )
  }

  /** Where nobody had said how people punch, all of them could with their phones. */
  function allowPhones({ customer_id }: { customer_id: number }) {
    const me = { customer_id, staff_id: 0 }
    // A group that has places or has the switch on is left as it is.
    const unset = groups
      .all(me)
      .filter((group) => !group.clock_in_mode_open && !group.clock_in_mode_setting_id.length)
    if (!unset.length) return
    const { clock_in_mode_setting_id } = rules.places.add(me, {
      clock_in_method: 1,
      clock_in_name: '公司',
      depart_id: people.departments(customer_id)[0]?.depart_id ?? 0,
      clock_in_city: '上海',
      clock_in_range: 300,
      clock_in_address: '上海市浦东新区张杨路500号',
      clock_in_value: '121.5197,31.2303',
    })
    // The rules hold copies of each group by date, and those are what `on` reads, so the record
    // alone wouldn't be enough. Every dated copy is changed, past ones too. The id goes in through
    // `json_array` because the field is a list.
    for (const [table, id] of [
      ['attendance_groups', 'id'],
      ['attendance_rules', 'attendance_group_id'],
    ] as const)
      service.db
        .prepare(
          `UPDATE ${table} SET data = json_set(data, '$.clock_in_mode_open', 1,
             '$.clock_in_mode_setting_id', json_array(?)) WHERE ${id} IN (SELECT value FROM json_each(?))`,
        )
        .run(clock_in_mode_setting_id, JSON.stringify(unset.map((group) => group.attendance_group_id)))
  }
  service.steps('first_attendance_groups', [
    () => people.companies().forEach(begin),
    () => people.companies().forEach(allowPhones),
  ])
}
