/*
 * Adds the first journal templates in a single step: a daily report for each company that has an
 * owner, then one weekly report for the department of a particular person. Both are built from the
 * same default rules and field shape, and go in through the template store on behalf of the person
 * who will own them. The icons list must hold at least two entries, as the first two are used
 * unchecked.
 */
import type { House } from '../house.ts'
import { CycleType, Deadline } from './cycles.ts'
import { JournalFieldType } from './fields.ts'
import type { Templates } from './templates.ts'

/**
 * Extras are spread last, so they can replace a default, as required: 1 does, or add a key such as
 * limit.
 */
const field = (key: string, name: string, type: number, more: object = {}) => ({
  key,
  name,
  type,
  tip: '',
  required: 0,
  item: [],
  ...more,
})
/**
 * Spread first into each template, so whatever follows overrides it: the weekly report sets both
 * skip rules back to 0, while the daily one keeps them at 1.
 */
const RULES = {
  sub_name: '',
  written_by_staff_id: '',
  written_by_depart_id_for_front_end: '',
  white_list_for_staff_id: '',
  white_list_for_depart_id_for_front_end: '',
  is_remind: 0,
  remind_time_day: '',
  remind_time: '10:00',
  skip_weekend: 1,
  skip_festival: 1,
  is_multiple: 1,
  is_modify: 1,
  is_notice: 1,
  recipient_staff_id: '',
  cc_staff_id: '',
  status: 1,
  is_top: 0,
}

/** A daily report for everybody, and the weekly one of a department. */
export function seedJournals({ service, people }: House, templates: Templates, icons: string[]) {
  service.steps('first journals', [
    () => {
      // A company without an owner is passed over, and the others still get their template.
      for (const { customer_id } of people.companies()) {
        const me = people.withRole(customer_id, 'owner')[0]
        if (!me) continue
        templates.add(me, {
          ...RULES,
          name: '工作日报',
          sub_name: '今天做了什么，明天准备做什么。',
          form: [
            field('done', '今日完成工作', JournalFieldType.notes, { required: 1 }),
            field('plan', '明日工作计划', JournalFieldType.notes),
            field('files', '附件', JournalFieldType.files, { limit: 9 }),
          ],
          type: CycleType.daily,
          end_time_type: Deadline.next,
          end_time_day: '',
          end_time: '10:00',
          icon: icons[0]!,
          owner_staff_id: me.staff_id,
          is_default: 1,
        })
      }
      // If the account or its staff entry isn't found, the step ends here with the daily templates
      // already added, so anything placed below would be skipped too.
      const account = people.accountByMobile('13800000002')
      const head = account && people.staffOf(account.staff_account_id, account.customer_id)
      if (!head) return
      // Staff and department ids are stored as text, hence String(). The same person owns this
      // template and receives its journals.
      templates.add(head, {
        ...RULES,
        name: '部门周报',
        sub_name: '每周五下班前提交。',
        form: [
          field('result', '本周成果', JournalFieldType.notes, { required: 1 }),
          field('state', '进度', JournalFieldType.radio, { item: ['按计划', '提前', '延迟'], required: 1 }),
          field('with', '协作部门', JournalFieldType.department),
          field('thanks', '本周最想感谢的同事', JournalFieldType.member),
        ],
        written_by_depart_id_for_front_end: String(head.depart_id),
        white_list_for_staff_id: String(head.staff_id),
        type: CycleType.weekly,
        end_time_type: Deadline.same,
        end_time_day: '5',
        end_time: '18:00',
        skip_weekend: 0,
        skip_festival: 0,
        icon: icons[1]!,
        recipient_staff_id: String(head.staff_id),
        owner_staff_id: head.staff_id,
        is_default: 0,
      })
    },
  ])
}
