/*
 * Builds the fields for a reward or punishment, where the kind decides which categories are
 * offered. The same field objects go into two lists: `usual`, and `ofNew`, which adds content and
 * reason.
 */
import { choice, date, type Field, number, radio, text } from '@/kit/form/fields.ts'

/** Something for which an employee was rewarded or punished. */
export interface Reward {
  reward_punishment_id: number
  /** 1 reward, 2 punishment. */
  category_type: number
  category_id: number
  category_name: string
  time: string
  content: string
  money: string
  reason: string
  remark: string
}
export interface RewardCategory {
  category_id: number
  category_name: string
  category_type: number
}

const KINDS = [
  { value: 1, label: '奖励' },
  { value: 2, label: '惩罚' },
]

export function rewardFields(categories: readonly RewardCategory[] = []) {
  // A function of the record, so the offer follows the chosen kind. `Number` lets a stored '2'
  // find the categories of type 2.
  const offered = ({ category_type }: Reward) =>
    categories
      .filter((one) => one.category_type === Number(category_type))
      .map(({ category_id: value, category_name: label }) => ({ value, label }))
  const kind = radio<Reward>('category_type', '奖励/惩罚', KINDS, {
    // A category belongs to one kind. Without this reset a punishment could keep the id of a
    // reward category; being required, the category must then be chosen again.
    changed: (reward) => Object.assign(reward, { category_id: '' }),
  })
  const category = choice<Reward>('category_id', '奖惩类别', offered, { required: '请选奖励类别' })
  const time = date<Reward>('time', '奖惩日期', { required: '请选奖惩日期' })
  const content = text<Reward>('content', '奖惩内容', { required: true })
  const money = number<Reward>('money', '奖惩金额')
  const reason = text<Reward>('reason', '奖惩原因')
  const remark = text<Reward>('remark', '奖惩备注')
  const usual: Field<Reward>[] = [kind, category, time, money, remark]
  return { usual, ofNew: [kind, category, time, content, money, reason, remark] }
}
