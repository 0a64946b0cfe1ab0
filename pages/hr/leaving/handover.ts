import type { Id } from '@bridge'

export interface HandoverPerson {
  staff_id: Id
  real_name: string
  avatar?: string
}
interface Held {
  total: number
  list?: { approval_title?: string }[]
}
interface HandedOver extends Held {
  handover_staff_id?: Id | null
}
/** What somebody who leaves still holds, and who gets it as far as that is known. */
export interface ResignRiskReport {
  employee_info?: HandoverPerson
  approval?: HandedOver
  manage_power?: number
  manage_power_receive_staff_id?: Id | null
  attendance_group_head?: Held
  attendance_group_head_receive_staff_id?: Id | null
  department_head?: Held
  department_head_receive_staff_id?: Id | null
  journal?: HandedOver
  /** What was chosen the last time, by the names below. */
  last_setting?: Record<string, unknown> | null
  department_leader_head_info?: { head?: HandoverPerson | null; leader?: HandoverPerson[] | null }
}

type Receiver =
  `${'approval' | 'manage_power' | 'attendance_group_head' | 'department_head' | 'journal'}_receive_staff_id`
/** Whom each kind of duty goes to. */
export type Heirs = Record<Receiver, Id>
export type Handover = Partial<Heirs> & { resign_staff_id: Id }

/** A kind of duty: what it is called, who gets it, and what is said of it. */
export interface HandoverItem {
  title: string
  heir: string
  receiver: Receiver
  held(risk: ResignRiskReport): number
  /** What the report says of who gets it. */
  known(risk: ResignRiskReport): Id | null | undefined
  /** What he still holds, and what becomes of it. */
  owes(count: number): string
  then: string
  none: string
}
const VOID = '如未设置交接人，权限将自动失效。'
export const handoverItems: readonly HandoverItem[] = [
  {
    title: '审批',
    heir: '审批交接人',
    receiver: 'approval_receive_staff_id',
    held: ({ approval }) => approval?.total ?? 0,
    known: ({ approval }) => approval?.handover_staff_id,
    owes: (count) => `该员工尚有${count}个待处理的审批单`,
    then: '，由该员工负责的审批单将在其离职后转交给交接人。',
    none: '离职时无待处理的审批单，该员工离职后不会影响审批单进度',
  },
  {
    title: '管理权限',
    heir: '管理权限交接人',
    receiver: 'manage_power_receive_staff_id',
    held: ({ manage_power }) => Number(manage_power ?? 0),
    known: (risk) => risk.manage_power_receive_staff_id,
    owes: (count) => `该员工尚有${count}个子管理权限`,
    then: `将在离职后转交给交接人，${VOID}`,
    none: '离职时无待处理的管理员身份，该员工离职后不会影响',
  },
  {
    title: '考勤负责人',
    heir: '考勤负责人交接人',
    receiver: 'attendance_group_head_receive_staff_id',
    held: (risk) => risk.attendance_group_head?.total ?? 0,
    known: (risk) => risk.attendance_group_head_receive_staff_id,
    owes: (count) => `该员工尚有${count}个考勤负责人身份`,
    then: `将在离职后转交给交接人，${VOID.replace('权限', '身份')}`,
    none: '离职时无待交接的考勤负责人，该员工离职后不会影响',
  },
  {
    title: '组织负责人',
    heir: '组织负责人交接人',
    receiver: 'department_head_receive_staff_id',
    held: (risk) => risk.department_head?.total ?? 0,
    known: (risk) => risk.department_head_receive_staff_id,
    owes: (count) => `该员工尚有${count}个组织负责人身份`,
    then: `将在离职后转交给交接人，${VOID.replace('权限', '身份')}`,
    none: '离职时无待处理的组织负责人身份。该员工离职后不会影响。',
  },
  {
    title: '日志',
    heir: '日志交接人',
    receiver: 'journal_receive_staff_id',
    held: ({ journal }) => journal?.total ?? 0,
    known: ({ journal }) => journal?.handover_staff_id,
    owes: (count) => `该员工尚有${count}个日志模板管理权限或汇报人`,
    then: `将在离职后转交给交接人，${VOID}`,
    none: '离职时无待交接的日志模板管理权限或汇报人，该员工离职后不会影响日志功能使用',
  },
]

/** Who gets what as it stands: what was chosen the last time goes before what the company knows itself. */
export const heirsOf = (risk: ResignRiskReport): Heirs =>
  Object.fromEntries(
    handoverItems.map(({ receiver, known }) => [
      receiver,
      Number(risk.last_setting?.[receiver]) || Number(known(risk)) || '',
    ]),
  ) as Heirs

export const heldDuties = (risk: ResignRiskReport) => handoverItems.filter(({ held }) => held(risk) > 0)

/** The first duty that nobody gets yet. */
export const orphan = (risk: ResignRiskReport, heirs: Heirs) =>
  heldDuties(risk).find(({ receiver }) => !Number(heirs[receiver]))

/** Who usually takes over: the head of the department, or somebody above him. */
export function usualHeirs({ department_leader_head_info: leaders }: ResignRiskReport) {
  const { head, leader } = leaders ?? {}
  const options = [
    ...(head ? [{ role: '部门主管', heir: head }] : []),
    ...(leader ?? []).map((heir) => ({ role: '分管领导', heir })),
  ]
  return options.filter(({ heir }) => Number(heir.staff_id))
}
/** He gets what nobody gets yet. */
export const givenTo = (risk: ResignRiskReport, heirs: Heirs, { staff_id }: HandoverPerson): Heirs => ({
  ...heirs,
  ...Object.fromEntries(
    heldDuties(risk).flatMap(({ receiver }) => (Number(heirs[receiver]) ? [] : [[receiver, staff_id]])),
  ),
})

/** What happens by itself. */
export const byItself = [
  { title: '组织架构', lines: ['组织信息：该员工退出组织架构'] },
  {
    title: '智能办公',
    lines: [
      '人事：该员工无法查看人事档案，将记录到已离职员工中',
      '考勤：该员工无法打卡、无法查看考勤记录',
      '日志：该员工无法查看、填写日志',
      '工作台：该员工无法访问组织工作台',
    ],
  },
]
