/*
 * Turns a form proposing a reward or punishment into the lines approvers read. The person
 * concerned is picked in the form and must belong to the sender's company; the result then carries
 * that person's staff_id, not the sender's. One fixed list of categories is both the choice
 * offered and the check on what comes back.
 */
import { refuse } from '../../frame.ts'
import { choiceTitle, dictionary } from '../../ground/dictionaries.ts'
import { num, orText, text } from '../../input.ts'
import { ApprovalType } from '../codes.ts'
import { type Means, request } from './request.ts'

/**
 * Ids count on across both types: 1 to 3 reward, 4 to 6 punish. Inserting a row shifts those after
 * it.
 */
const CATEGORIES = [
  [1, '优秀员工'],
  [1, '项目贡献'],
  [1, '合理化建议'],
  [2, '迟到早退'],
  [2, '违反制度'],
  [2, '工作失误'],
].map(([category_type, category_name], index) => ({ category_id: index + 1, category_name, category_type }))

export const reward = ({ people }: Means) =>
  request({
    type: ApprovalType.reward,
    call: 'sendRewardPunishment',
    fields: {
      applicant: num,
      category_type: num,
      category_id: num,
      mode_type: num,
      time: text,
      money: orText(),
      remark: orText(),
    },
    settings: () => ({ category_list: CATEGORIES, mode_list: dictionary('奖惩方式') }),
    read(form, staff) {
      const about = people.staff(form.applicant)
      if (about?.customer_id !== staff.customer_id) refuse('请选择奖惩人员')
      // Both must match: id 5 sent with type 1 finds nothing and is refused below.
      const category = CATEGORIES.find(
        (one) => one.category_id === form.category_id && one.category_type === form.category_type,
      )
      return {
        staff_id: about.staff_id,
        condition: { staff_id: about.staff_id },
        lines: [
          ['applicant', '申请人（员工姓名）', about.real_name],
          ['category_type', '奖励/惩罚', form.category_type === 2 ? '惩罚' : '奖励'],
          ['category_id', '奖惩类别', category?.category_name ?? refuse('请选择奖惩类别')],
          ['mode_type', '奖惩方式', choiceTitle('奖惩方式', form.mode_type)],
          ['time', '奖惩日期', form.time],
          ['money', '奖惩金额', form.money],
          ['remark', '奖惩备注', form.remark],
        ],
      }
    },
  })
