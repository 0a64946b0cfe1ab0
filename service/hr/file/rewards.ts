/*
 * Keeps the rewards and punishments of employees in one store that is filled in two ways. The
 * personnel department adds and edits records directly, while a request becomes a record once it
 * is approved. Such a record carries the id of its approval, by which it is cleared when the
 * approval is undone. Both ways take the same categories and refuse one that doesn't belong to the
 * chosen type.
 */
import { ApprovalType } from '../../approval/codes.ts'
import { refuse } from '../../frame.ts'
import { choiceTitle, dictionary } from '../../ground/dictionaries.ts'
import { records } from '../../ground/records.ts'
import type { House } from '../../house.ts'
import { mustDate, num, orNum, orText, text } from '../../input.ts'
import type { Employees } from '../employees/employees.ts'
import { logged } from './file-log.ts'

/**
 * Ids follow from the position, 1 to 6, and records store them. A new category belongs at the end:
 * put in between, it would give the records of all later ones another name.
 */
const CATEGORIES = [
  [1, '优秀员工'],
  [1, '项目贡献'],
  [1, '合理化建议'],
  [2, '迟到早退'],
  [2, '违反制度'],
  [2, '工作失误'],
].map(([category_type, category_name], index) => ({ category_id: index + 1, category_name, category_type }))

/**
 * Type and id must both fit, otherwise it is undefined, which the callers turn into a refusal: id
 * 4 is 迟到早退 with type 2, but nothing with type 1.
 */
const nameOf = (type: number, id: number) =>
  CATEGORIES.find((one) => one.category_id === id && one.category_type === type)?.category_name
/**
 * Whatever isn't 2 reads as a reward; nameOf is what refuses unknown types.
 */
const kindOf = (type: number) => (type === 2 ? '惩罚' : '奖励')

/** Rewards and punishments of the employees: written down by the personnel department, or asked for and approved. */
export function rewards({ service, people, approvals }: House, { log, keeps }: Employees) {
  const rewards = records({ service, people }, 'rewards', {
    id: 'reward_punishment_id',
    fields: {
      staff_id: num,
      category_type: num,
      category_id: num,
      time: mustDate('请选奖惩日期'),
      content: orText(),
      money: orText(),
      reason: orText(),
      remark: orText(),
      staff_approval_id: orNum(),
    },
    by: ['staff_id', 'staff_approval_id'],
    order: 'time DESC',
    // Only the refusal matters here, the name found is thrown away.
    check: ({ category_type, category_id }) =>
      void (nameOf(category_type, category_id) ?? refuse('请选奖励类别')),
    // The names are derived from the stored numbers, so a category that is renamed shows its new
    // name on old records too.
    show: ({ category_type, category_id }) => ({
      category_type_cn: kindOf(category_type),
      category_name: nameOf(category_type, category_id),
    }),
  })
  keeps(rewards)
  const call = (name: string) => `desktop/hr.StaffRewardPunishment/${name}`
  const { get, post } = service.for('staff_roster')
  get(call('categoryDic'), {}, () => ({ category_list: CATEGORIES }))
  get(call('staffRewardPunishment'), { staff_id: num }, (me, of) => ({ list: rewards.all(me, of) }))
  const { add, change } = logged(log, '奖惩记录', 'reward_punishment_id', rewards)
  post(call('add'), rewards.fields, add)
  post(call('edit'), rewards.changes, change)

  approvals.register({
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
    // What the form offers to choose from; the categories are the same list that the personnel
    // department gets.
    settings: () => ({ category_list: CATEGORIES, mode_list: dictionary('奖惩方式') }),
    read(form, staff) {
      const about = people.staff(form.applicant)
      // Somebody unknown has no customer_id and so is refused like somebody of another company.
      // Past this line he is known to exist.
      if (about?.customer_id !== staff.customer_id) refuse('请选择奖惩人员')
      return {
        staff_id: about.staff_id,
        condition: { staff_id: about.staff_id },
        lines: [
          ['applicant', '申请人（员工姓名）', about.real_name],
          ['category_type', '奖励/惩罚', kindOf(form.category_type)],
          [
            'category_id',
            '奖惩类别',
            nameOf(form.category_type, form.category_id) ?? refuse('请选择奖惩类别'),
          ],
          ['mode_type', '奖惩方式', choiceTitle('奖惩方式', form.mode_type)],
          ['time', '奖惩日期', form.time],
          ['money', '奖惩金额', form.money],
          ['remark', '奖惩备注', form.remark],
          // Who decides may have two people of that name. Lists show the first lines only.
          ['code', '工号', people.codeOf(about.staff_id)],
          ['post_name', '岗位', about.post_name],
        ],
      }
    },
    // The applicant of the form is the one rewarded, so he becomes staff_id. The form asks for
    // neither content nor reason, hence the empty ones.
    approved: (staff_approval_id, { applicant: staff_id, ...form }, staff) =>
      rewards.add(staff, { ...form, staff_id, staff_approval_id, content: '', reason: '' }),
    // Found by the approval and not by the person, so his other records stay.
    undone: (staff_approval_id, staff) => rewards.clear(staff, { staff_approval_id }),
  })
  return rewards
}
export type Rewards = ReturnType<typeof rewards>
