/*
 * Describes the form for one period of work, in which an end date and the mark for "until now"
 * exclude each other.
 */
import { date, type Field, notes, text, yesNo } from '@/kit/form/fields.ts'

/** A time in which somebody worked in one place of the company. */
export interface Period {
  job_work_id: number
  staff_id: number
  start_date: string
  end_date: string
  /** 1 while it lasts. */
  is_long: number
  department: string
  post: string
  duty: string
  achievements: string
  skill: string
  honor: string
  evaluate: string
}

const narrow = { wide: false }
export const periodFields: Field<Period>[] = [
  date('start_date', '工作开始时间'),
  date('end_date', '工作结束时间', {
    disabled: ({ is_long }) => Number(is_long) === 1,
    // Compares the dates as texts, which is right for dates written year first with leading zeros.
    // Equal dates pass, and so does a missing one.
    check: (_, { start_date, end_date }) =>
      start_date && end_date && start_date > end_date ? '开始时间不能大于结束时间' : undefined,
  }),
  yesNo('is_long', '是否至今', {
    wide: true,
    // Empties the end date, since its field is disabled from then on.
    changed: (period) => Number(period.is_long) === 1 && (period.end_date = ''),
  }),
  text('department', '部门'),
  text('post', '岗位'),
  notes('duty', '主要职责', { ...narrow, required: '请填写主要职责' }),
  notes('achievements', '主要成就', narrow),
  notes('skill', '擅长领域', narrow),
  notes('honor', '获得荣誉', narrow),
  notes('evaluate', '综合评价', narrow),
]
