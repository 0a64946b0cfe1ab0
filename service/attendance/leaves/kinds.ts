import { HOURS_A_DAY, rounded } from '../calendar.ts'

export const LeaveUnit = { day: 1, hour: 2, halfDay: 3 } as const
export type LeaveUnit = (typeof LeaveUnit)[keyof typeof LeaveUnit]
export const UNIT_NAMES: Record<LeaveUnit, string> = { 1: '按天', 2: '按小时', 3: '按半天' }
/** Hours in one of them. */
export const HOURS_IN: Record<LeaveUnit, number> = { 1: HOURS_A_DAY, 2: 1, 3: HOURS_A_DAY / 2 }

/** A kind of leave that a company grants. */
export interface LeaveKind {
  vacation_setting_id: number
  customer_id: number
  vacation_name: string
  vacation_unit: LeaveUnit
  /** 1: people have a balance, and can't take more than it holds. */
  set_leave_balance: number
  /** 1: the balance grows with every year in the company. */
  yearly: number
  /** 1: the balance grows with overtime. */
  from_overtime: number
  /** 1: weekends and holidays count as well. */
  natural_days: number
  /** 1: it counts as attendance. */
  paid: number
  /** 1 and 2 are open to men and women only. */
  sex: number
  vacation_balance_rules_cn: string
}

type Unit = Pick<LeaveKind, 'vacation_unit'>
export const isInHours = ({ vacation_unit }: Unit) => vacation_unit === LeaveUnit.hour
/** In what people read a balance: who counts in half days has so many days left. */
export const unitName = (kind: Unit) => (isInHours(kind) ? '小时' : '天')
export const hoursInUnit = (kind: Unit) => (isInHours(kind) ? 1 : HOURS_A_DAY)
export const inUnit = (kind: Unit, hours: number) => rounded(hours / hoursInUnit(kind))
export const hoursInWords = (kind: Unit, hours: number) => `${inUnit(kind, hours)}${unitName(kind)}`

type Seed = Omit<LeaveKind, 'vacation_setting_id' | 'customer_id'>
const leave = (
  vacation_name: string,
  vacation_unit: LeaveUnit,
  vacation_balance_rules_cn: string,
  more: Partial<Seed> = {},
): Seed => ({
  vacation_name,
  vacation_unit,
  vacation_balance_rules_cn,
  set_leave_balance: 0,
  yearly: 0,
  from_overtime: 0,
  natural_days: 0,
  paid: 1,
  sex: 0,
  ...more,
})

/** What a company grants until it decides otherwise. */
export const USUAL_KINDS: Seed[] = [
  leave('年假', LeaveUnit.halfDay, '每年发放，次年3月底前有效', { set_leave_balance: 1, yearly: 1 }),
  leave('调休', LeaveUnit.hour, '由加班时长折算', { set_leave_balance: 1, from_overtime: 1 }),
  leave('事假', LeaveUnit.hour, '不限余额', { paid: 0 }),
  leave('病假', LeaveUnit.halfDay, '不限余额，需附证明'),
  leave('婚假', LeaveUnit.day, '按自然日计算', { natural_days: 1 }),
  leave('产假', LeaveUnit.day, '按自然日计算', { natural_days: 1, sex: 2 }),
  leave('陪产假', LeaveUnit.day, '按自然日计算', { natural_days: 1, sex: 1 }),
  leave('丧假', LeaveUnit.day, '不限余额'),
]
