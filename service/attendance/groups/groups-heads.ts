import type { House } from '../../house.ts'
import type { Staff } from '../../people/directory.ts'
import type { GroupRecords } from './groups-records.ts'
import type { GroupRules } from './groups-rules.ts'

/** Somebody else leads the groups of who leaves. */
export function passOnGroups(
  { people, departures }: Pick<House, 'people' | 'departures'>,
  groups: GroupRecords,
  rules: GroupRules,
) {
  function lead(staff: Staff, attendance_group_id: number, attendance_head: number[]) {
    groups.change(staff, { attendance_group_id, attendance_head })
    rules.patch(attendance_group_id, { attendance_head })
  }
  const ledBy = (staff: Staff) =>
    groups.all(staff).filter(({ attendance_head }) => attendance_head.includes(staff.staff_id))
  const setHeads = (staff: Staff, heir?: number) =>
    ledBy(staff).flatMap(({ attendance_group_id, attendance_head: before }) => {
      const after = [...new Set(before.map((one) => (one === staff.staff_id ? heir : one)))].filter(
        (one) => one !== undefined,
      )
      // Without any heir the last one stays until somebody names another.
      if (!after.length) return []
      lead(staff, attendance_group_id, after)
      return { attendance_group_id, before, after }
    })
  departures.duty('attendance_group_head', {
    held: (staff) => ledBy(staff).map(({ attendance_group_name }) => attendance_group_name),
    pass: (from, to) => setHeads(from, to.staff_id),
    lapse: (from) => setHeads(from),
    back(staff, passed) {
      for (const { attendance_group_id, before: attendance_head, after } of passed)
        if (groups.find(staff, attendance_group_id)?.attendance_head.join() === after.join())
          lead(staff, attendance_group_id, attendance_head)
    },
  })
  // Who begins anew leads nobody: where nobody has been named since, it is for the personnel department.
  people.returns((staff) => {
    setHeads(staff, people.minders(staff.customer_id).find(people.canAnswer)?.staff_id)
  })
}
