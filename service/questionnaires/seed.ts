/*
 * Fills a service with two sample questionnaires by calling the methods of `forms` and `answers`
 * rather than writing records itself. Both are saved and given their questions; only the one about
 * lunch is then released and filled in by a number of colleagues. The order matters: answers need
 * the ids of questions and options, and these are read back after the release. Without the sample
 * account or its staff record nothing is made.
 */
import type { House } from '../house.ts'
import type { Submissions } from './answers.ts'
import type { Questionnaires } from './definitions.ts'
import { offersChoices, QuestionType as Type, Range } from './kinds.ts'

/**
 * `more` is spread last over the finished question, so it can override any field set before it.
 */
type First = [type: number, name: string, choices?: string[], more?: Record<string, number | string>]

const required = { questionnaire_problem_required: 1 }
const LUNCH: First[] = [
  [Type.single, '您对目前的午餐满意吗？', ['很满意', '满意', '一般', '不满意'], required],
  [
    Type.multiple,
    '您希望增加哪些菜品？',
    ['素食', '面食', '轻食沙拉', '地方风味'],
    { questionnaire_problem_other_options: 1 },
  ],
  [Type.text, '您还有什么建议？', undefined, { questionnaire_problem_tips: '请输入' }],
]
const OUTING: First[] = [
  [Type.single, '您参加这次团建吗？', ['参加', '不参加'], required],
  [Type.date, '您哪天方便？', undefined, { questionnaire_problem_format: 3 }],
]
/**
 * Picked with `nth % 6`, so the list has to keep six entries: a shorter one would yield undefined,
 * and the end of a longer one would go unused.
 */
const SUGGESTIONS = ['希望晚一点收餐', '', '汤可以少放一点盐', '水果种类再多一些', '', '排队时间有点长']

/** A questionnaire that some have answered, and one that isn't published yet. */
export function seedQuestionnaires({ service, people }: House, forms: Questionnaires, answers: Submissions) {
  service.steps('first questionnaires', [
    () => {
      const account = people.accountByMobile('13800000005')
      const me = account && people.staffOf(account.staff_account_id, account.customer_id)
      if (!me) return
      const make = (title: string, describe: string, questions: First[]) => {
        const { questionnaire_list_id } = forms.save(me, { questionnaire_list_id: 0, title, describe })
        forms.setProblems(
          me,
          questions.map(([questionnaire_type, questionnaire_problem_name, names = [], more], at) => ({
            ...forms.blank,
            questionnaire_list_id,
            questionnaire_type,
            questionnaire_problem_name,
            questionnaire_problem_sort: at + 1,
            questionnaire_problem_item: names.map((name) => ({
              questionnaire_problem_item_id: 0,
              questionnaire_problem_item_name: name,
            })),
            ...more,
          })),
        )
        return forms.find(questionnaire_list_id)
      }

      make('秋季团建报名', '', OUTING)
      // The id is split off because `release` takes it as an argument of its own; the rest is
      // passed back with the release settings laid over it.
      const { questionnaire_list_id: id, ...lunch } = make(
        '午餐满意度调查',
        '用一分钟告诉我们您的想法。',
        LUNCH,
      )
      const form = forms.release(me, id, {
        ...lunch,
        range: Range.company,
        all_staff: 1,
        write_limit: 1,
        is_modify: 1,
      })
      // The options were saved with id 0, so the ids that answers refer to have to be read back
      // here.
      const asked = forms.problems(id)
      // Whoever signs in to have a look finds it still to be filled in.
      people
        .colleagues(me.customer_id)
        .slice(8, 20)
        .forEach(({ staff_id }, nth) => {
          const sent = asked.map(({ questionnaire_type: type, questionnaire_problem_id, item }, at) => {
            const ids = item.map((one) => one.questionnaire_problem_item_id)
            // Spreads the choices without chance, so each run gives the same answers. For the
            // first question, with four options, colleagues 0 to 3 get 0, 1, 4 and 9 modulo 4,
            // that is options 0, 1, 0 and 1. Without options the remainder is NaN and `chosen`
            // undefined, which does no harm, as such a question takes a suggestion below.
            const chosen = ids[(nth * nth + at) % ids.length]!
            // A multiple choice is answered with a list, even for one option, other choices with
            // the bare id, and the rest with text.
            const answer =
              type === Type.multiple ? [chosen] : offersChoices(type) ? chosen : SUGGESTIONS[nth % 6]
            return { questionnaire_problem_id, answer }
          })
          answers.submit(form, { staff_id }, sent, service.clock.stamp())
        })
    },
  ])
}
