type Heir = number | string | null | undefined
interface Held {
  total: number
  handover_staff_id?: Heir
}
/** What somebody who leaves holds in the company, and who gets it. */
export interface ResignRisk {
  approval?: Held
  manage_power?: number
  manage_power_receive_staff_id?: Heir
  attendance_group_head?: Held
  attendance_group_head_receive_staff_id?: Heir
  department_head?: Held
  department_head_receive_staff_id?: Heir
  journal?: Held
}

/** How much of it nobody gets yet. */
export function sumDepartureRisks(risk: ResignRisk): number {
  const held: [total: number | undefined, heir: Heir][] = [
    [risk.approval?.total, risk.approval?.handover_staff_id],
    [risk.manage_power, risk.manage_power_receive_staff_id],
    [risk.attendance_group_head?.total, risk.attendance_group_head_receive_staff_id],
    [risk.department_head?.total, risk.department_head_receive_staff_id],
    [risk.journal?.total, risk.journal?.handover_staff_id],
  ]
  return held.reduce((sum, [total, heir]) => sum + (Number(heir) ? 0 : Math.max(0, Number(total ?? 0))), 0)
}
