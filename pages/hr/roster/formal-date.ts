import type { Id } from '@bridge'
import dayjs from 'dayjs'
import { Chinese_to_Arabia } from '@/core/chinese-numbers.ts'
import { StaffStatus } from '@/kit/form/hr-options.ts'

/** When the company makes people regular: 1 the day before their probation ends, 2 that day, 3 the day after. */
export interface Rules {
  employment_rules?: number
  day_status?: number
}
interface Probation {
  value: unknown
  label: string
}
/** The choice that stands for no probation. */
const NO_PROBATION = 69

const shiftOf = (rule: number | undefined) => ({ 1: -1, 3: 1 })[Number(rule)] ?? 0
const written = (day: Date) =>
  `${day.getUTCFullYear()}-${[day.getUTCMonth() + 1, day.getUTCDate()].map((part) => String(part).padStart(2, '0')).join('-')}`

/**
 * The day on which somebody becomes a regular employee, as it is proposed; nothing where the probation can't be read.
 *
 *     computeFormalDate('2024-03-15', { value: 72, label: '三个月' }, rules.employment_rules) // 2024-06-15
 *
 * `dayStatus` is a second shift by the same codes.
 */
export function computeFormalDate(
  entry: string,
  probation: Probation | undefined,
  rule?: number,
  dayStatus?: number,
): string | undefined {
  const months = Chinese_to_Arabia(probation?.label.slice(0, -2).replace('两', '二') ?? '?')
  const [year, month, date] = entry.split('-').map(Number)
  if (Number.isNaN(months) || !year || !month || !date) return undefined
  // Days past the end of a month are carried into the next, first one month on and then in the last.
  const day = new Date(Date.UTC(year, month, date))
  day.setUTCMonth(day.getUTCMonth() + months - 1)
  day.setUTCDate(day.getUTCDate() + shiftOf(rule) + shiftOf(dayStatus))
  return written(day)
}

interface Beginner {
  entry_time: string
  probation_type: number | ''
  company_age_start_time: string
  employee_status?: Id
  employee_status1?: Id
}
/** What a form does about the formal date when somebody's first day or probation is changed in it. */
export function formalDateSteps<Day extends string = 'to_formal_time'>(
  probations: readonly Probation[],
  rules: Rules = {},
  /** Where the form keeps it. */
  formalDate = 'to_formal_time' as Day,
) {
  type Employee = Beginner & { [day in Day]: string }
  const put = (employee: Employee, day: string) => Object.assign(employee, { [formalDate]: day })
  function propose(employee: Employee) {
    const probation = probations.find(({ value }) => value === employee.probation_type)
    const day =
      employee.entry_time &&
      probation &&
      computeFormalDate(employee.entry_time, probation, rules.employment_rules, rules.day_status)
    if (day) put(employee, day)
  }
  /** Without probation he is a regular employee from his first day, and with one not before its end. */
  function statusChanged(employee: Employee) {
    // Who comes back has both: what he was, and what he is to be.
    const name = 'employee_status1' in employee ? 'employee_status1' : 'employee_status'
    const status = Number(employee[name])
    const { probation, regular } = StaffStatus
    const isToCome = hasProbation(employee) && employee[formalDate] > dayjs().format('YYYY-MM-DD')
    if (status === probation && employee.probation_type === NO_PROBATION) employee[name] = regular
    if (status === regular && isToCome) employee[name] = probation
  }
  return {
    propose,
    statusChanged,
    entryChanged(employee: Employee) {
      employee.company_age_start_time = employee.entry_time
      propose(employee)
    },
    probationChanged(employee: Employee) {
      if (hasProbation(employee)) propose(employee)
      else put(employee, '')
      statusChanged(employee)
    },
  }
}
export const hasProbation = ({ probation_type: type }: Pick<Beginner, 'probation_type'>) =>
  Number(type) !== 0 && type !== NO_PROBATION
