/*
 * Describes the questionnaire data as the service sends it and makes the functions that fetch and
 * change it. Most are built once, when the module loads, by giving `get`, `post` or `create` the
 * name of a call; the resulting function then takes the query or body. Saving the basics yields
 * the `questionnaire_list_id` that ties together the questions, list rows and statistics. Nothing
 * is cached here, and replies are passed on as they come.
 */
import type { Id } from '@bridge'
import { callsOf, httpGet } from '@/core/http.ts'
import { uploadTo } from '@/kit/files/upload.ts'

/**
 * These three share the base path, so the calls below give only the last part of it. Calls outside
 * that path, and uploads, spell theirs out in full.
 */
const { get, post, create } = callsOf('/desktop/questionnaire.Questionnaire')

/** One of the answers that a question offers. */
export interface QuestionnaireItem {
  /**
   * Choices are stored by this id, not by their name, so renaming an option keeps earlier answers
   * while removing it drops them on reading.
   */
  questionnaire_problem_item_id: number
  questionnaire_problem_item_name: string
  questionnaire_problem_item_is_other_options?: number
}
/**
 * One question together with its rules. Which of the rules apply depends on `questionnaire_type`;
 * the flags are numbers, with 0 for off.
 */
export interface QuestionnaireProblem {
  questionnaire_list_id: Id
  questionnaire_type: number
  questionnaire_problem_name: string
  questionnaire_problem_sort: number
  questionnaire_problem_describe: string
  /**
   * Shown inside the field where an answer is typed, and below the question for other types.
   */
  questionnaire_problem_tips: string
  questionnaire_problem_other_options: number
  questionnaire_problem_required: number
  /**
   * This and the maximum have an effect only for multiple choice, and only while
   * `questionnaire_problem_elected_limit` is set.
   */
  questionnaire_problem_min_elected: number
  questionnaire_problem_max_elected: number
  /**
   * Matters only for dates: one value asks for the day alone, anything else for day and time.
   */
  questionnaire_problem_format: number
  /** A picture that shows what is wanted. */
  questionnaire_problem_guide: string
  questionnaire_problem_elected_limit?: number
  /**
   * With 0 or nothing here, the number of files is not limited.
   */
  questionnaire_problem_max_upload?: number
  /**
   * May be an empty string instead of a number. Answers are filed under this id, so two questions
   * that both have an empty one would share a single answer.
   */
  questionnaire_problem_id: number | ''
  item?: QuestionnaireItem[]
}
/**
 * For editing, these arrive in one flat object with the definition and the status, so field names
 * must not clash between them.
 */
export interface QuestionnairePublishSettings {
  range: number
  all_staff: number
  staff_ids: string
  depart_ids: string
  platform_push: number
  internal_push: number
  write_limit: number
  expiration: number
  expiration_time: string
  is_modify: number
  is_anonymous: number
  visible_staff_ids: string
  visible_depart_ids: string
}
export interface QuestionnaireBasics {
  title: string
  describe: string
  banner: string
}
export interface QuestionnaireDefinition extends QuestionnaireBasics {
  questionnaire_list_id: Id
  problem: QuestionnaireProblem[]
}

export interface QuestionnaireListRow {
  questionnaire_list_id: Id
  title: string
  status: number
  promoter_id: number
  create_time: string
  release_time: string
  /** How many answers there are. */
  within: number
  filled: number
  is_modify: number
}
export interface QuestionnaireListQuery {
  title: string
  start_time: string
  end_time: string
  status: string
  type: number
}
interface Page<T> {
  data: T[]
  total: number
}

/**
 * Belongs to another part of the service, hence `httpGet` with its own path. The permissions are
 * numbers, not booleans.
 */
export const fetchHomePermissions = () =>
  httpGet<{
    microapplications_questionnaire_create: number
    microapplications_questionnaire_alluser_create: number
  }>('/desktop/home.Home/Home')
/**
 * Reads a list although it is sent as a post, unlike the two lists below.
 */
export const queryMyCreatedQuestionnaires = post<Page<QuestionnaireListRow>>('MyCreateList')
export const fetchSharedQuestionnaires = get<Page<QuestionnaireListRow>>('ShareMyList')
export const fetchCollectingQuestionnaires = get<Page<QuestionnaireListRow>>('Collecting')
export const fetchWaitFillCount = get<number>('WaitFill')
export const deleteQuestionnaire = post('Delete')
export const copyQuestionnaire = create('CopyQuestionnaire')

/**
 * The picture questions hand this to their control as its upload function.
 */
export const uploadQuestionnaireFile = uploadTo('/desktop/questionnaire.Questionnaire/Uploadfile')
/** Without its number it makes a new questionnaire. */
export const saveQuestionnaireBasics = (
  form: QuestionnaireBasics & { questionnaire_list_id?: Id; call_number?: string },
) => (form.questionnaire_list_id ? post : create)<{ questionnaire_list_id: Id }>('Create')(form)
export const batchSetProblems = create<QuestionnaireProblem[]>('batchSetProblem')
export const fetchQuestionnaireForEdit = get<
  QuestionnaireDefinition & QuestionnairePublishSettings & { status: number }
>('ShowEdit')
export const deleteProblem = post('DeleteProblem')
export const releaseQuestionnaire = post('Release')
export const fetchQuestionnaireUrl = post<{ url: string }>('GetQuestionnaireUrl')
export const setQuestionnaireSharers = post('SetShare')

export interface EarlierAnswer {
  questionnaire_problem_id: number
  questionnaire_type: number
  /**
   * The shape follows the type: an option id, one or several of them, paths of files, an object of
   * region codes, or plain text. `readAnswers` turns it into what the controls hold.
   */
  answer: unknown
}
/**
 * Brings the questions and the person's earlier answers in one reply; `readAnswers` needs both.
 */
export const fetchQuestionnaireShow = get<{
  questionnaire: QuestionnaireDefinition
  answer: EarlierAnswer[]
  /** Why the person can't hand in anything, if that is so. */
  closed: string
}>('Show')
export const submitQuestionnaireAnswer = create('Answer', ['submission_time'])

/**
 * An answer prepared for display: the values are strings here, whatever the type of the question,
 * unlike in `EarlierAnswer`.
 */
export interface AnswerCell {
  questionnaire_answer_id: number
  problem_name: string
  problem_type: number
  answer_value: string
  answer_value_cn: string
}
export interface AnswerPage {
  questionnaire: { promoter_id: number; visible_staff_ids: string }
  answer: { answer: AnswerCell[][] }
  answer_page_info: { total: number }
}
export interface QuestionChartEntry {
  questionnaire_list_id: Id
  questionnaire_problem_id: number
  questionnaire_problem_name: string
  questionnaire_type: number
  /**
   * Options are identified by name only; their ids are not part of the chart data.
   */
  item: { questionnaire_problem_item_name: string; count: number }[]
}
/** How many have answered, how many haven't, and how many were asked. */
export interface AnswerStatCounters {
  complete: number
  wait: number
  count: number
}
export interface AnswerStatistics {
  questionnaire: { status: number }
  statis: AnswerStatCounters
  chart: QuestionChartEntry[]
}
/**
 * Shares its call with `fetchAnswers`; `type` decides whether the reply holds the statistics or a
 * page of answers, so the two reply types must not be mixed up.
 */
export const fetchStatistics = (questionnaire_list_id: Id) =>
  get<AnswerStatistics>('AnswerStat')({ questionnaire_list_id, type: 'right' })
/**
 * `type` comes after the spread, so a `type` in the query can't turn this into the other reply.
 */
export const fetchAnswers = (query: object) => get<AnswerPage>('AnswerStat')({ ...query, type: 'left' })
export const remindNonFillers = post('NoticeStaff')
export const exportAnswers = get<string>('ExportAnswer')

export interface QuestionAnswerRow extends AnswerCell {
  real_name: string
  create_time: string
  /**
   * Can be an empty string, so check it before using it as the number of a person.
   */
  staff_id: number | ''
  depart_name: string
  code: string
}
export const fetchAnswersByProblem = get<{ answer: QuestionAnswerRow[] }>('GetAnswerByProblem')
