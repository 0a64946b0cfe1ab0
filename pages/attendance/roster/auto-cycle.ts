/*
 * Asks in a dialog for people, a cycle and a first day, and has the service fill the month from
 * them. The roster page that is passed in supplies the departments and cycles to pick from. People
 * are picked in a second dialog, whose ids are turned back into staff entries for the field. The
 * request goes out inside a progress wrapper, which hands over the `call_number` it carries.
 */
import type { Id } from '@bridge'
import dayjs from 'dayjs'
import { askFields } from '@/kit/dialogs/ask-fields.ts'
import { showOver } from '@/kit/dialogs/overlay.ts'
import { withProgress } from '@/kit/files/progress.ts'
import { choice, date, people } from '@/kit/form/fields.ts'
import { ShiftCycleType } from '../groups/time/plans.ts'
import { batchSetStaffCycleAutoShift, type RosterPage } from './api.ts'
import { departmentsIn, type StaffGroup } from './staff.ts'

async function chooseStaff(departments: readonly StaffGroup[], chosen: readonly Id[]) {
  // Stays undefined when the chooser closes without reporting a choice; an empty choice gives an
  // empty list instead.
  let ids: Set<string> | undefined
  await showOver(() => import('./StaffChooser.vue'), {
    departments,
    chosen: chosen.map(String),
    onChosen: (staff_ids: string[]) => (ids = new Set(staff_ids)),
  })
  return ids && departments.flatMap((one) => one.staff).filter((one) => ids!.has(one.staff_id))
}

interface AutoCycle {
  staff_ids: string[]
  names: string[]
  shift_cycle_id: string
  start_date: string
}
/** From a day of the month on, chosen people's months are filled from a cycle. `month` is `YYYYMM`. */
export function fillByItself(attendance_group_id: Id, month: string, page: RosterPage) {
  const departments = departmentsIn(page.staff_list_by_department)
  const today = dayjs().format('YYYY-MM-DD')
  // For month 202602, 2026-02-10 is cut down to 202602 and matches. In any other month the form
  // begins on the first, as 2026-03-01 for 202603.
  const isInMonth = (day: string) => day.slice(0, 7).replace('-', '') === month
  const cycleOf = (id: string) => page.rank_auto_list.find((one) => String(one.shift_cycle_id) === id)
  return askFields<AutoCycle, unknown>({
    title: '设置自动排班',
    keep: `roster.cycle.${attendance_group_id}.${month}`,
    record: { start_date: isInMonth(today) ? today : `${month.slice(0, 4)}-${month.slice(4)}-01` },
    isNew: true,
    fields: [
      people('staff_ids', '排班人员', {
        required: '请选择排班人员',
        placeholder: '点击选择',
        named: 'names',
        pick: (chosen) => chooseStaff(departments, chosen),
      }),
      choice(
        'shift_cycle_id',
        '排班周期',
        page.rank_auto_list.map(({ shift_cycle_id, cycle_name, cycle_type }) => ({
          value: String(shift_cycle_id),
          label: `${cycle_name}（${Number(cycle_type) === ShiftCycleType.week ? '周' : '天'}）`,
        })),
        {
          required: '请选择排班周期',
          // Fails for a cycle without entries and also for an id that `rank_auto_list` doesn't
          // have.
          check: (id) =>
            cycleOf(String(id))?.set_shift.length ? undefined : '排班周期无有效班次，请重新选择',
          hint: ({ shift_cycle_id }) =>
            (Number(cycleOf(shift_cycle_id)?.is_overwrite) === 1
              ? '覆盖已排班次：开启则重排覆盖，关闭则保留原有排班。'
              : '') + '按月自动排班：开启首次排班后，每月自动按周期重复。',
        },
      ),
      date('start_date', '排班开始日期', {
        required: '请选择排班开始日期',
        placeholder: '请选择排班开始日期',
        // Days in `YYYY-MM-DD` sort as text. With today 2026-02-10 and month 202602, the 10th to
        // the 28th can be picked.
        isOut: (day) => day < today || !isInMonth(day),
        check: (day) => (isInMonth(String(day)) ? undefined : '排班开始日期只能选择当前排班月份'),
      }),
    ],
    send: ({ staff_ids, shift_cycle_id, start_date }) =>
      withProgress('排班中请稍等...', (call_number) =>
        batchSetStaffCycleAutoShift({
          attendance_group_id,
          staff_ids,
          shift_cycle_id,
          start_date,
          call_number,
        }),
      ),
    ok: '排班成功',
    width: 550,
  })
}
