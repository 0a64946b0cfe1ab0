/*
 * Turns stored questions into what the designer edits and back, and compares stored lists with
 * each other. `readProblem` splits the "other" answer from the ordinary choices and hides the
 * default tip; `writeProblem` puts the tip back and passes "other" on as a flag, not as an item.
 * The last helpers work on JSON texts of written questions: `goneSince` finds the ids that
 * disappeared, and `without` removes such ids and numbers the rest from 1 again. A copy loses its
 * own id and those of its choices, so nothing in it points at the original.
 */
import { newChoice, newQuestion } from '@/kit/questions/questions.ts'
import type { QuestionnaireProblem } from '../api.ts'
import { type DesignQuestion, offersChoices, questionKindOf, questionKinds, QuestionType } from '../kinds.ts'

const OTHER = '其他'

/**
 * Covers the codes 3 to 5, which are text, mobile and identity card. The comparison needs these
 * codes to stay next to each other.
 */
const isTyped = (type: number) => type >= QuestionType.text && type <= QuestionType.idCard
/** Stands in fields for which nothing else was written. */
const INVITATION = '请输入'

/** A stored question as the designer holds it. */
export function readProblem(problem: QuestionnaireProblem): DesignQuestion {
  const other = problem.questionnaire_problem_other_options === 1
  const items = problem.item ?? []
  const tip = problem.questionnaire_problem_tips
  // One marked item is enough to make the marks decide for the whole question. Without any, the
  // name has to do.
  const flagged = items.some((item) => item.questionnaire_problem_item_is_other_options)
  // With items '其他', '书' and a marked '其他', just the marked one is taken, and the first stays a
  // normal choice. Without marks, '其他' counts only if the question has its flag set, so a choice
  // that merely bears that name is kept.
  const isOther = (item: (typeof items)[number]) =>
    flagged
      ? item.questionnaire_problem_item_is_other_options === 1
      : other && item.questionnaire_problem_item_name === OTHER
  // A type that no kind has falls back to the first kind, while the stored code is still handed
  // over. A missing upload limit becomes 0, which means any number.
  return newQuestion(questionKindOf(problem.questionnaire_type) ?? questionKinds[0]!, {
    id: problem.questionnaire_problem_id,
    type: problem.questionnaire_type,
    name: problem.questionnaire_problem_name,
    tip: isTyped(problem.questionnaire_type) && tip === INVITATION ? '' : tip,
    describe: problem.questionnaire_problem_describe,
    required: problem.questionnaire_problem_required === 1,
    format: problem.questionnaire_problem_format,
    guide: problem.questionnaire_problem_guide,
    isLimited: problem.questionnaire_problem_elected_limit === 1,
    range: [problem.questionnaire_problem_min_elected, problem.questionnaire_problem_max_elected],
    maxUpload: problem.questionnaire_problem_max_upload ?? 0,
    other,
    choices: items
      .filter((item) => !isOther(item))
      .map((item) => newChoice(item.questionnaire_problem_item_name, item.questionnaire_problem_item_id)),
  })
}

/** The question as it is stored, at its place in the form. */
export const writeProblem = (questionnaire_list_id: unknown) => (question: DesignQuestion, at: number) => ({
  questionnaire_list_id,
  questionnaire_type: question.type,
  questionnaire_problem_name: question.name || '未命名题目',
  questionnaire_problem_sort: at + 1,
  questionnaire_problem_describe: question.describe,
  questionnaire_problem_tips: question.tip || (isTyped(question.type) ? INVITATION : ''),
  questionnaire_problem_other_options: Number(question.other),
  questionnaire_problem_required: Number(question.required),
  questionnaire_problem_min_elected: question.range[0],
  questionnaire_problem_max_elected: question.range[1],
  questionnaire_problem_format: question.format,
  questionnaire_problem_guide: question.guide,
  questionnaire_problem_item: offersChoices(question.type)
    ? JSON.stringify(
        question.choices.map(({ name, id = '' }, sort) => ({
          questionnaire_problem_item_name: name,
          questionnaire_problem_item_sort: sort,
          questionnaire_problem_item_is_delete: 0,
          questionnaire_problem_item_id: id,
        })),
      )
    : '',
  ...(question.type === QuestionType.multiple && {
    questionnaire_problem_elected_limit: Number(question.isLimited),
  }),
  questionnaire_problem_id: question.id,
  ...(question.type === QuestionType.pictures && { questionnaire_problem_max_upload: question.maxUpload }),
})

type Written = ReturnType<ReturnType<typeof writeProblem>>
/**
 * The id is '' for a question that has not been stored yet.
 */
const idIn = ({ questionnaire_problem_id: id }: Written) => id
/** Questions as they are stored, without those that were deleted there. */
export const without = (stored: string, gone: readonly Written['questionnaire_problem_id'][]) =>
  JSON.stringify(
    (JSON.parse(stored) as Written[])
      .filter((one) => !gone.includes(idIn(one)))
      .map((one, at) => ({ ...one, questionnaire_problem_sort: at + 1 })),
  )
/** Which were stored before, and aren't any more. */
export function goneSince(before: string, now: string) {
  // Compares ids alone, so a question that was renamed or moved does not count as gone. Ids 1, 2,
  // 3 before and 1, 3 now give [2].
  const [was, is] = [before, now].map((stored) => (JSON.parse(stored) as Written[]).map(idIn))
  return was!.filter((id) => !is!.includes(id))
}

/** Stored as a question of its own. */
export const copiedQuestion = (question: DesignQuestion): DesignQuestion => ({
  ...question,
  id: '',
  choices: question.choices.map(({ name }) => newChoice(name)),
})
