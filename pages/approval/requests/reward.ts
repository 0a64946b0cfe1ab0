/*
 * Describes the request to reward or punish an employee. The kind chosen first decides which
 * categories can be picked, while the ways of doing it come from the settings unfiltered. There is
 * no payload of its own here, and the route and leaders follow the employee concerned.
 */
import type { Id } from '@bridge'
import { choice, date, notes, radio, text } from '@/kit/form/fields.ts'
import { sendRewardPunishment } from '../api.ts'
import { type About, aboutMe, applicant } from '../form/about.ts'
import { optionsFrom } from '../form/options.ts'
import { requestForm } from '../form/request-form.ts'
import { ApprovalType } from '../kinds.ts'

interface Reward extends About {
  category_type: Id
  category_id: Id
  mode_type: Id
  time: string
  money: string
  remark: string
}
interface Category {
  category_type: Id
}

const KINDS = [
  { value: '1', label: '奖励' },
  { value: '2', label: '惩罚' },
]
const must = { required: true }

export const reward = requestForm<Reward>({
  type: ApprovalType.reward,
  name: '奖惩',
  // A kind is set from the start because the categories are filtered by it; with none, the list
  // would begin empty.
  defaults: () => ({
    ...aboutMe(),
    category_type: '1',
    category_id: '',
    mode_type: '',
    time: '',
    money: '',
    remark: '',
  }),
  fields: (filling) => [
    applicant(filling, { title: '选奖惩人员' }),
    radio('category_type', '奖励/惩罚', KINDS, {
      ...must,
      // The categories on offer change with the kind, so one picked under '1' would otherwise stay
      // in the record after switching to '2', where the list no longer has it.
      changed: (reward) => (reward.category_id = ''),
    }),
    choice(
      'category_id',
      '奖惩类别',
      optionsFrom(
        (filling.settings.category_list as Category[] | undefined)?.filter(
          ({ category_type }) => String(category_type) === String(filling.record.category_type),
        ),
        'category_id',
        'category_name',
      ),
      must,
    ),
    choice('mode_type', '奖惩方式', optionsFrom(filling.settings.mode_list, 'dictionary_id', 'title'), must),
    date('time', '奖惩日期', must),
    text('money', '奖惩金额'),
    notes('remark', '奖惩备注'),
  ],
  flow: ({ record }) => ({ staff_id: record.applicant }),
  leaders: ({ record }) => ({ staff_id: record.applicant }),
  send: sendRewardPunishment,
})
