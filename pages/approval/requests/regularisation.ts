/*
 * Asks to make somebody on probation a regular employee. The chosen applicant is looked up as
 * `answers.who`, and `datesOf` takes his entry date and planned date from there, both for showing
 * and for sending. The person filling the form enters only the actual date and the notes on his
 * work.
 */
import { date, isEmpty, notes, shown } from '@/kit/form/fields.ts'
import { sendFormalApproval, type StaffInfo } from '../api.ts'
import { type About, aboutMe, applicant, knownOf } from '../form/about.ts'
import { requestForm } from '../form/request-form.ts'
import { ApprovalType } from '../kinds.ts'

interface Regularisation extends About {
  /** These two as the company has them. */
  entry_time: string
  expect_to_formal_time: string
  to_formal_time: string
  work_and_achievement: string
  problems_and_improvement: string
  comments_and_suggestions: string
}

/** Who has no day on which he is to become regular has none on which he began. */
const datesOf = ({ expect_to_formal_time = '', entry_time = '' }: StaffInfo = {}) =>
  isEmpty(expect_to_formal_time)
    ? { entry_time: '', expect_to_formal_time: '' }
    : { entry_time, expect_to_formal_time }

export const regularisation = requestForm<Regularisation, { who: StaffInfo }>({
  type: ApprovalType.regularisation,
  name: '转正',
  defaults: () => ({
    ...aboutMe(),
    entry_time: '',
    expect_to_formal_time: '',
    to_formal_time: '',
    work_and_achievement: '',
    problems_and_improvement: '',
    comments_and_suggestions: '',
  }),
  asks: { who: knownOf(ApprovalType.regularisation, ({ applicant }) => applicant) },
  fields(filling) {
    // Before there is an answer both dates are blank. They are blank too for someone with an entry
    // date but no planned one, and the form then shows 暂无入职日期.
    const { entry_time, expect_to_formal_time } = datesOf(filling.answers.who)
    return [
      applicant(filling, { wide: true, title: '选转正人员', only: 'probation_period' }),
      shown('entry_time', '入职日期', { show: () => entry_time || '暂无入职日期' }),
      shown('expect_to_formal_time', '计划转正日期', { show: () => expect_to_formal_time }),
      date('to_formal_time', '实际转正日期', { required: true }),
      notes('work_and_achievement', '试用期内主要的工作和成绩'),
      notes('problems_and_improvement', '存在问题及改进意见'),
      notes('comments_and_suggestions', '对公司的意见和建议'),
    ]
  },
  // The approval route follows the person who is to become regular, who needn't be the one filling
  // the form.
  flow: ({ record }) => ({ staff_id: record.applicant }),
  leaders: ({ record }) => ({ staff_id: record.applicant }),
  // The dates are only shown and never written to the record, so they are added here. They come
  // last in order to replace the record's own, which begin blank.
  payload: ({ record, answers }) => ({ ...record, ...datesOf(answers.who) }),
  send: sendFormalApproval,
})
