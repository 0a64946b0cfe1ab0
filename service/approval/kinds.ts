import type { Service } from '../frame.ts'
import { ApprovalType, Method } from './codes.ts'

/** Whom a company lets decide or know, until it is clear who asks. */
export type Who =
  /** The applicant's own leader, or with 2 the one above him … */
  | { is: 'leader'; level: number }
  | { is: 'owner' }
  | { is: 'personnel' }
  | { is: 'staff'; staff_id: number }
  /** The applicant picks somebody. */
  | { is: 'pick' }

/** A value that a form depends on, such as its length in days. */
export type Condition = Record<string, number | string>
export interface Test {
  key: string
  is: 'at least' | 'less than' | 'one of'
  value: number | (number | string)[]
}

/** One way through the company. The first whose tests all hold is taken. */
export interface Way {
  when: Test[]
  steps: { title: string; method: Method; who: Who[] }[]
  copies: Who[]
}

/** A field that a company has designed; sections hold the fields of their rows. */
export interface FieldDefinition {
  vModel: string
  label: string
  tag: string
  type?: string
  required?: boolean
  calculationMode?: boolean
  layout?: string
  rowType?: string
  children?: FieldDefinition[]
  [more: string]: unknown
}

export interface KindSettings {
  /** What the company calls the fields, as far as it has changed their names. */
  naming: Record<string, string>
  /** True when the way depends on what is asked for, and is shown in steps. */
  conditional: boolean
  ways: Way[]
  /** Fields that the company has added; nothing without any. */
  custom_field?: { fields: FieldDefinition[] }
  /** The whole form, of the company's own kinds. */
  template?: { fields: FieldDefinition[] }
}

/** A kind of request of a company: a standard type, or with type 0 one of its own templates. */
export interface ApprovalKind {
  customer_id: number
  approval_type: ApprovalType
  template_id: number
  approval_group_id: number
  approval_name: string
  approval_describe: string
  icon: string
  settings: KindSettings
}

/** What its requests are called before the word 申请, with which some names end already. */
export const stemOf = ({ approval_name }: Pick<ApprovalKind, 'approval_name'>) =>
  approval_name.replace(/申请$/, '')

const GROUPS = { 1: '假勤', 2: '人事', 3: '财务', 4: '行政' } as const
type Group = keyof typeof GROUPS

const LEADER: Way = {
  when: [],
  steps: [{ title: '直属上级', method: Method.inTurn, who: [{ is: 'leader', level: 1 }] }],
  copies: [],
}
export const OWNER = { title: '总经理', method: Method.inTurn, who: [{ is: 'owner' as const }] }
const WITH_PERSONNEL: Way = { ...LEADER, copies: [{ is: 'personnel' }] }

/** Short leave is for the leader; from three days on the head of the company decides as well. */
const LEAVE: Way[] = [
  {
    when: [{ key: 'day', is: 'at least', value: 3 }],
    steps: [...LEADER.steps, OWNER],
    copies: [{ is: 'personnel' }],
  },
  WITH_PERSONNEL,
]

/** Spending beyond an amount is for the head of the company as well. */
const spending = (amount: number): Way[] => [
  {
    when: [{ key: 'amount', is: 'at least', value: amount }],
    steps: [...LEADER.steps, OWNER],
    copies: [],
  },
  LEADER,
]

type Usual = [type: ApprovalType, group: Group, name: string, icon: string, describe: string, ways: Way[]]

/** What every company has; one that an update brings is there for those that exist, too. */
const USUAL: Usual[] = [
  [ApprovalType.leave, 1, '请假', 'leave', '年假、事假、病假等各类假期申请', LEAVE],
  [ApprovalType.cardRepair, 1, '补卡', 'repair', '漏打卡时补上缺少的打卡记录', [LEADER]],
  [ApprovalType.goingOut, 1, '外出', 'out', '工作时间内外出办事', [LEADER]],
  [ApprovalType.businessTrip, 1, '出差', 'trip', '前往外地办理公务', LEAVE],
  [ApprovalType.overtime, 1, '加班', 'overtime', '工作时间以外加班', [WITH_PERSONNEL]],
  [ApprovalType.shiftChange, 1, '调换班', 'shift', '与同事调换班次，或调整自己的班次', [LEADER]],
  [ApprovalType.onboarding, 2, '入职', 'onboarding', '为新同事办理入职', [WITH_PERSONNEL]],
  [ApprovalType.regularisation, 2, '转正', 'regular', '试用期满申请转为正式员工', [WITH_PERSONNEL]],
  [ApprovalType.jobChange, 2, '异动', 'change', '调整部门、岗位、职务或合同公司', [WITH_PERSONNEL]],
  [ApprovalType.resignation, 2, '离职', 'leaving', '申请离开公司', LEAVE],
  [ApprovalType.salarySetting, 2, '入职定薪', 'salary', '确定员工的薪资', [WITH_PERSONNEL]],
  [ApprovalType.salaryChange, 2, '调薪', 'raise', '调整员工的薪资', [WITH_PERSONNEL]],
  [ApprovalType.reward, 2, '奖惩', 'reward', '对员工进行奖励或处罚', [WITH_PERSONNEL]],
  [ApprovalType.staffing, 2, '用人需求', 'staffing', '申请招聘新同事', [WITH_PERSONNEL]],
  [ApprovalType.expense, 3, '报销', 'expense', '报销因公支出的费用', spending(1_000)],
  [ApprovalType.payment, 3, '付款申请', 'payment', '向供应商或合作方付款', spending(10_000)],
  [ApprovalType.purchase, 4, '采购', 'purchase', '采购办公用品、设备或服务', spending(5_000)],
  [ApprovalType.requisition, 4, '领用', 'requisition', '领用公司的物品', [LEADER]],
]

type Row = Omit<ApprovalKind, 'settings'> & { settings: string }
const read = (row: Row): ApprovalKind => ({ ...row, settings: JSON.parse(row.settings) as KindSettings })

/** What can be asked for in each company, and who decides on it. */
export class Kinds {
  readonly #service: Service

  constructor(service: Service) {
    this.#service = service
    service.steps('approval kinds', [
      `CREATE TABLE IF NOT EXISTS approval_kinds (
        customer_id INTEGER NOT NULL REFERENCES companies, approval_type INTEGER NOT NULL, template_id INTEGER NOT NULL,
        approval_group_id INTEGER NOT NULL, approval_name TEXT NOT NULL, approval_describe TEXT NOT NULL,
        icon TEXT NOT NULL, settings TEXT NOT NULL, sort INTEGER NOT NULL,
        PRIMARY KEY (customer_id, approval_type, template_id)) WITHOUT ROWID`,
      `UPDATE approval_kinds SET approval_describe = '调整部门、岗位、职务或合同公司'
       WHERE approval_describe = '调整部门、岗位或职级'`,
    ])
  }

  all(customer_id: number): ApprovalKind[] {
    const rows = this.#service.db.prepare<[number], Row>(
      'SELECT * FROM approval_kinds WHERE customer_id = ? ORDER BY sort, template_id',
    )
    const found = rows.all(customer_id)
    const known = new Set(found.map(({ approval_type }) => approval_type))
    if (USUAL.every(([type]) => known.has(type))) return found.map(read)
    USUAL.forEach(
      ([approval_type, approval_group_id, approval_name, icon, approval_describe, ways], sort) => {
        if (known.has(approval_type)) return
        this.save({
          customer_id,
          approval_type,
          template_id: 0,
          approval_group_id,
          approval_name,
          approval_describe,
          icon,
          settings: { naming: {}, conditional: ways.length > 1, ways },
          sort,
        })
      },
    )
    return rows.all(customer_id).map(read)
  }

  find(customer_id: number, approval_type: number, template_id = 0): ApprovalKind | undefined {
    const row = this.#service.db
      .prepare<[number, number, number], Row>(
        'SELECT * FROM approval_kinds WHERE customer_id = ? AND approval_type = ? AND template_id = ?',
      )
      .get(customer_id, approval_type, template_id)
    if (row) return read(row)
    return this.all(customer_id).find(
      (kind) => kind.approval_type === approval_type && kind.template_id === template_id,
    )
  }

  save({ settings, ...kind }: ApprovalKind & { sort?: number }) {
    this.#service.db
      .prepare(
        `INSERT INTO approval_kinds (customer_id, approval_type, template_id, approval_group_id, approval_name,
           approval_describe, icon, settings, sort)
         VALUES (@customer_id, @approval_type, @template_id, @approval_group_id, @approval_name, @approval_describe,
           @icon, @settings, @sort)
         ON CONFLICT DO UPDATE SET approval_group_id = excluded.approval_group_id,
           approval_name = excluded.approval_name, approval_describe = excluded.approval_describe,
           icon = excluded.icon, settings = excluded.settings`,
      )
      .run({ sort: 100, ...kind, settings: JSON.stringify(settings) })
  }

  /** The address of a kind's picture. */
  icon = ({ icon }: ApprovalKind) => `${this.#service.origin}/icons/approval/${icon}.svg`

  /** A kind as it is offered to whoever wants to ask for something. */
  entry = (kind: ApprovalKind) => ({
    approval_type: kind.approval_type,
    template_id: kind.template_id,
    approval_name: kind.approval_name,
    field_name: kind.approval_name,
    complete_icon_path: this.icon(kind),
    icon_path: this.icon(kind),
    field: '',
  })

  groups = (kinds: ApprovalKind[]) =>
    Object.entries(GROUPS)
      .map(([id, approval_group_name]) => ({
        approval_group_id: Number(id),
        approval_group_name,
        list: kinds.filter((kind) => kind.approval_group_id === Number(id)),
      }))
      .filter((group) => group.list.length)
}
