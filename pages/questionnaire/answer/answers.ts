/*
 * Turns the questions of a questionnaire into form controls, and carries answers between the
 * shapes of the service and those that the controls hold. `readAnswers` fills the record that the
 * controls edit and `writeAnswers` turns it back for sending, so a type handled in one must be
 * handled to match in the other. Controls, reading, checking and writing meet through `keyOf`, the
 * key of a question in the record. `writeAnswers` checks nothing itself; `objectionToAnswers` has
 * to be asked before it.
 */
import dayjs from 'dayjs'
import { resolveAsset } from '@/core/assets.ts'
import type { StoredFile } from '@/kit/files/stored-files.ts'
import {
  boxes,
  date,
  dateTime,
  type Field,
  findOption,
  isEmpty,
  notes,
  pictures,
  radio,
  region,
  text,
} from '@/kit/form/fields.ts'
import { regionsTo } from '@/kit/form/sources.ts'
import { type EarlierAnswer, type QuestionnaireProblem, uploadQuestionnaireFile } from '../api.ts'
import { DateFormat, QuestionType as Type } from '../kinds.ts'

/** What is filled in, by the numbers of the questions. */
export type QuestionnaireAnswers = Record<string, unknown>

/**
 * As a string the id fits a record's keys, and an id that comes as `7` in one place and `'7'` in
 * another still matches.
 */
const keyOf = ({ questionnaire_problem_id: id }: Pick<QuestionnaireProblem, 'questionnaire_problem_id'>) =>
  String(id)

/** A stored picture, by the path that the service gave it. */
export const pictureAt = (path: string): StoredFile => ({
  path,
  full_file_path: resolveAsset(path, '', true),
  name: path.split('/').at(-1),
})
/**
 * Splitting an empty string gives one empty path, which the filter removes, so no pictures means
 * an empty list.
 */
export const picturesAt = (paths: string) => paths.split(',').filter(Boolean).map(pictureAt)

/** The control for a question. */
export function questionFieldOf(problem: QuestionnaireProblem): Field<QuestionnaireAnswers> {
  const { questionnaire_type: type, questionnaire_problem_name: label, item = [] } = problem
  const key = keyOf(problem)
  const options = item.map((one) => ({
    value: one.questionnaire_problem_item_id,
    label: one.questionnaire_problem_item_name,
  }))
  // The maximum counts only while the limit is switched on; otherwise the control gets none.
  const most = problem.questionnaire_problem_elected_limit
    ? problem.questionnaire_problem_max_elected
    : undefined
  const placeholder = problem.questionnaire_problem_tips || '请输入'
  switch (type) {
    case Type.single:
      return radio(key, label, options)
    case Type.multiple:
      return boxes(key, label, options, { max: most })
    case Type.text:
      return notes(key, label, { placeholder })
    // A maximum of 0 or a missing one reaches the control as undefined, not as a limit of zero
    // files.
    case Type.pictures:
      return pictures(key, label, {
        max: problem.questionnaire_problem_max_upload || undefined,
        what: '文件',
        upload: uploadQuestionnaireFile,
      })
    case Type.region:
      return region(key, label, { placeholder: '请选择省/市/区' })
    case Type.date:
      return problem.questionnaire_problem_format === DateFormat.day
        ? date(key, label, { placeholder: '请选择年月日' })
        : dateTime(key, label, { placeholder: '请选择年月日时分' })
    // Types without a case of their own, among them ones unknown here, get a plain text field.
    default:
      return text(key, label, { placeholder })
  }
}

/** What somebody has answered before; questions and choices that are gone are left out. */
export function readAnswers(
  problems: readonly QuestionnaireProblem[],
  earlier: readonly EarlierAnswer[] = [],
): QuestionnaireAnswers {
  // Unanswered questions get an entry too. `withFilled` needs that, as it drops a change whose key
  // is not among the stored answers.
  return Object.fromEntries(
    problems.map((problem) => {
      const type = problem.questionnaire_type
      const given = earlier.find((one) => keyOf(one) === keyOf(problem))?.answer
      return [keyOf(problem), isEmpty(given) ? blank(type) : read(problem, given)]
    }),
  )
}
/**
 * Lists for the types whose controls hold several values; `write` maps or destructures pictures
 * and regions without checking for a string first.
 */
const blank = (type: number) =>
  [Type.multiple, Type.pictures, Type.region].includes(type as never) ? [] : ''
function read({ questionnaire_type: type, item = [] }: QuestionnaireProblem, given: unknown) {
  const isOffered = (id: number) => item.some((one) => one.questionnaire_problem_item_id === id)
  // Options carry numeric ids, so a stored `'7'` becomes 7 to match. If option 7 is gone, the
  // question counts as unanswered.
  if (type === Type.single) return isOffered(Number(given)) ? Number(given) : ''
  // Takes a single value as well as a list: with options 3 and 4 on offer, `'3'` gives [3] and
  // `['3', '9']` gives [3] too.
  if (type === Type.multiple) return [given].flat().map(Number).filter(isOffered)
  // A list of paths turns into the same comma-separated string as one that was stored that way, so
  // both forms are read.
  if (type === Type.pictures) return picturesAt(String(given))
  if (type !== Type.region) return given
  // The service keeps a region as an object, the control as a list of codes from province to area;
  // `write` does the reverse.
  const { province, city, area } = given as Record<string, string>
  return [province, city, area].filter(Boolean)
}

/** What is no longer as it was. */
export const changedAnswers = (answers: QuestionnaireAnswers, before: QuestionnaireAnswers) =>
  Object.entries(answers).filter(([key, value]) => JSON.stringify(value) !== JSON.stringify(before[key]))

/** The stored answers, with those that were changed since `before`. */
export const withFilled = (
  stored: QuestionnaireAnswers,
  answers: QuestionnaireAnswers,
  before: QuestionnaireAnswers,
): QuestionnaireAnswers => ({
  ...stored,
  ...Object.fromEntries(changedAnswers(answers, before).filter(([key]) => key in stored)),
})

/** The first thing that keeps the answers from being sent, with the question that it is about. */
export function objectionToAnswers(problems: readonly QuestionnaireProblem[], answers: QuestionnaireAnswers) {
  // Follows the order of the questions and stops at the first objection; the result is undefined
  // when there is none.
  for (const problem of problems) {
    const given = answers[keyOf(problem)]
    // Trimming makes an answer of mere spaces count as empty. It affects this check only:
    // `writeAnswers` sends the text as typed.
    const text = objection(problem, typeof given === 'string' ? given.trim() : given)
    if (text) return { problem, text: `${problem.questionnaire_problem_name} ${text}` }
  }
}
function objection(problem: QuestionnaireProblem, given: unknown) {
  // An optional question may stay empty even if it has a minimum; the minimum binds only once
  // something is chosen.
  if (isEmpty(given)) return problem.questionnaire_problem_required ? '必填' : ''
  const least = problem.questionnaire_problem_min_elected
  const isLimited =
    problem.questionnaire_type === Type.multiple && problem.questionnaire_problem_elected_limit
  // With a minimum of 2, one choice is refused and two pass. The maximum is not checked here, only
  // handed to the control.
  return isLimited && (given as unknown[]).length < least ? `最少选 ${least} 项` : ''
}

/** The answers as they are sent, each question once. */
export const writeAnswers = (problems: readonly QuestionnaireProblem[], answers: QuestionnaireAnswers) =>
  problems.map((problem) => ({
    questionnaire_problem_id: problem.questionnaire_problem_id,
    answer: write(problem.questionnaire_type, answers[keyOf(problem)]),
  }))
function write(type: number, given: unknown) {
  if (type === Type.pictures) return (given as StoredFile[]).map(({ path }) => path)
  if (type !== Type.region) return isEmpty(given) ? '' : given
  // A region chosen only down to the province leaves the rest as empty strings, and a code that is
  // not found gets an empty name.
  const [province = '', city = '', area = ''] = given as string[]
  const name = (code: string) => findOption(places(), code)?.label ?? ''
  return { province, province_cn: name(province), city, city_cn: name(city), area, area_cn: name(area) }
}
/**
 * Created once when the module loads, but called at each lookup, so `write` uses the regions as
 * they are at that moment.
 */
const places = regionsTo(3)

/** What is said below a question. */
export function hintsOf(problem: QuestionnaireProblem): string[] {
  const { questionnaire_type: type } = problem
  // Compares numbers, so it depends on the order of the types: one numbered between these two
  // counts as typed. Typed questions show their tips as the placeholder, so the tips are not
  // repeated below; dates and regions have fixed placeholders and need them there.
  const isTyped = type >= Type.text && type <= Type.idCard
  return [
    type === Type.pictures ? '只有发起人可以查看提交的文件' : '',
    type === Type.multiple && problem.questionnaire_problem_elected_limit
      ? `最少选 ${problem.questionnaire_problem_min_elected} 项，最多选 ${problem.questionnaire_problem_max_elected} 项。`
      : '',
    type === Type.pictures && problem.questionnaire_problem_max_upload
      ? `最大上传数量 ${problem.questionnaire_problem_max_upload} 项。`
      : '',
    isTyped ? '' : problem.questionnaire_problem_tips,
  ].filter(Boolean)
}

/**
 * Local time of this computer, such as `2026-03-05 08:07:09`.
 */
export const stamp = () => dayjs().format('YYYY-MM-DD HH:mm:ss')
