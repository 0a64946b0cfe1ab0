/*
 * Defines the form with which somebody becomes a regular employee, and the further questions for
 * those who agree to it. A salary that counts as 0, such as '0.00', is emptied beforehand. The
 * hint on the actual day compares days as strings, so the planned one must be written as
 * YYYY-MM-DD.
 */
import dayjs from 'dayjs'
import { choice, date, type Field, isEmpty, notes, shown, text, tree } from '@/kit/form/fields.ts'
import type { HrOptions } from '@/kit/form/hr-options.ts'
import type { Beginner } from './beginners.ts'

/** What is settled when somebody becomes a regular employee. */
export interface TurnRegularForm extends Pick<
  Beginner,
  | 'depart_id'
  | 'post_id'
  | 'job_id'
  | 'regular_salary'
  | 'expect_to_formal_time'
  | 'to_formal_time'
  | 'remarks'
> {
  work_and_achievement: string
  problems_and_improvement: string
  comments_and_suggestions: string
}
/** A salary of nothing hasn't been settled. */
export const withoutZero = (beginner: Beginner): Beginner => ({
  ...beginner,
  regular_salary: Number(beginner.regular_salary) ? beginner.regular_salary : '',
})

/**
 * An empty salary passes. The test is negated to catch text as well: 'abc' becomes NaN, for which
 * >= 0 is false, just as for -5; a plain < 0 would let it through.
 */
const noMoney = (salary: unknown) => (salary && !(Number(salary) >= 0) ? '请输入正确的金额' : undefined)
export const regularisationFields = (options: HrOptions): Field<TurnRegularForm>[] => [
  tree('depart_id', '部门', options.departments, { required: '请选择入职部门' }),
  choice('post_id', '岗位', options.posts),
  choice('job_id', '职务', options.jobs),
  text('regular_salary', '实际转正薪资', { check: noMoney }),
  shown<TurnRegularForm>('expect_to_formal_time', '计划转正日期', {
    show: ({ expect_to_formal_time: day }) => (isEmpty(day) ? '未选择' : day),
  }),
  date('to_formal_time', '实际转正日期', {
    // Nobody becomes regular in the past unasked.
    hint: ({ expect_to_formal_time: day }) =>
      day > dayjs().format('YYYY-MM-DD') ? '不填则在计划转正日期当天转正' : '不填则在今天转正',
  }),
  notes('remarks', '备注'),
]
/** What those who agree to it want to read. */
export const reviewFields: Field<TurnRegularForm>[] = [
  notes('work_and_achievement', '试用期内主要工作和成绩'),
  notes('problems_and_improvement', '存在问题及改进'),
  notes('comments_and_suggestions', '对公司意见和建议'),
]
