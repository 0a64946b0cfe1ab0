/*
 * Checks and stores what people answer to a questionnaire, and turns the stored answers into
 * totals, charts, searches and table rows. An answer comes in through the shape `given`, has to
 * get past `closed`, `objection` and the picture check in `submit`, and ends in one JSON column
 * keyed by question number. On the way back `read` wraps the row, and its `to` hands out the
 * answer to a question. The questions and the people who are asked come from the `Questionnaires`
 * object. No submissions are kept in memory between calls, and long reads go through `inParts`.
 */
import { array, type InferOutput, nullish, number, object, optional, safeParse, string, union } from 'valibot'
import { refuse } from '../frame.ts'
import type { House } from '../house.ts'
import { checkLength, json, num } from '../input.ts'
import type { Staff } from '../people/directory.ts'
import type {
  StoredQuestionnaire,
  QuestionnaireItem,
  QuestionnaireProblem,
  Questionnaires,
} from './definitions.ts'
import { bitByBit } from '../ground/bit-by-bit.ts'
import { type Paging, selectPage } from '../ground/pages.ts'
import { personName } from '../ground/person-name.ts'
import { isWholePlace } from '../ground/regions.ts'
import { NoticeType } from '../notices/kinds.ts'
import { offersChoices, QuestionnaireStatus, QuestionType, Range } from './kinds.ts'

/**
 * The number of a choice may come as text or as a number, which is why later code puts it through
 * `Number` before comparing.
 */
const one = union([string(), number()])
const part = optional(one)
/**
 * Only the province has to be there, and it may be ''. Such a region passes the shape and is then
 * taken for no answer by `isEmpty`.
 */
const region = object({
  province: one,
  province_cn: part,
  city: part,
  city_cn: part,
  area: part,
  area_cn: part,
})
/** Choices and pictures come as lists. */
const answer = nullish(union([one, array(one), region]))
/**
 * An answer may be missing or null here. Whether the question could be left out is decided later,
 * in `objection`, which knows the question.
 */
export const given = json(array(object({ questionnaire_problem_id: num, answer })))
type Given = InferOutput<typeof given>

/** By the number of the question, as it was sent. */
type Values = Record<number, unknown>
/** Who answers. */
export interface Respondent {
  /** 0 for somebody from outside, who only had the link. */
  staff_id: number
  /** By which he is known again: a mark that his browser keeps. */
  visitor?: string
}
/**
 * `Required`, because the table has a mark for everybody: it is '' for employees.
 */
interface Submission extends Required<Respondent> {
  questionnaire_answer_id: number
  questionnaire_list_id: number
  /** All that was stored, also for questions that aren't asked any more. */
  values: Values
  /** The answer to a question. */
  to(problem: Pick<QuestionnaireProblem, 'questionnaire_problem_id'>): unknown
  entry_time: string
  submission_time: string
}
type Row = Omit<Submission, 'to' | 'values'> & { answers: string }
/** Answers of a shape that nobody can read were stored before shapes were checked; they count as none. */
function read({ answers, ...row }: Row): Submission {
  const values = JSON.parse(answers) as Values
  return {
    ...row,
    values,
    // Works on `values` from the closure and not on `this`, so callers can take `to` out of the
    // submission and call it alone, as `isAnswered`, `remove` and `row` do.
    to({ questionnaire_problem_id: id }) {
      const value = values[id] ?? ''
      // Text and numbers pass unchecked; only lists and objects are held against the shape. An
      // object without a province, for example, comes out as ''.
      return typeof value !== 'object' || safeParse(answer, value).success ? value : ''
    },
  }
}

/**
 * The plain fields hold codes, which `isWhole` checks; those with `_cn` hold the names, which
 * `textOf` prints.
 */
interface RegionAnswer {
  province_cn?: string
  city_cn?: string
  area_cn?: string
  province?: string | number
  city?: string | number
  area?: string | number
}
/**
 * Null has to be ruled out first, since reading `province` from it would throw. The number 0 is
 * not empty, but an empty list is.
 */
const isEmpty = (value: unknown) =>
  value == null ||
  value === '' ||
  (Array.isArray(value) && !value.length) ||
  (value as RegionAnswer).province === ''
/**
 * Lets callers treat single values and lists alike: 7 becomes [7], '' becomes [], and [7, 8] stays
 * as it is.
 */
const listOf = (value: unknown) => (Array.isArray(value) ? value : isEmpty(value) ? [] : [value])

/**
 * Types without an entry take any text. Both patterns are tied to start and end, so the whole
 * answer has to fit and not just a part of it.
 */
const CHECKS: Partial<Record<number, [RegExp, string]>> = {
  // A mobile or fixed number of the country, or one from abroad with its code in front.
  [QuestionType.mobile]: [
    /^(1[3-9]\d{9}|0\d{3}-?\d{7}|0\d{2}-?\d{8}|(\(\+\d{1,3}\)|\+\d{1,3})[\s-]?\d{6,11}|\(\d{2}\)\d{4}-\d{4})$/,
    '电话号码格式不正确',
  ],
  [QuestionType.idCard]: [/^(\d{15}|\d{17}[\dX])$/i, '身份证号格式不正确'],
}

/**
 * Levels left empty are dropped before the check, so a province 11 without city and area is judged
 * as [11].
 */
const isWhole = ({ province, city, area }: RegionAnswer) =>
  isWholePlace([province, city, area].filter(Boolean).map(Number), 3)

/** What speaks against an answer, if anything. */
function objection(problem: QuestionnaireProblem, answer: unknown): string | undefined {
  const { questionnaire_type: type, item } = problem
  // Settled before the other checks, so they only meet filled answers. An optional question may be
  // left out even where at least two choices are wanted.
  if (isEmpty(answer)) return problem.questionnaire_problem_required ? '必填' : undefined
  if (offersChoices(type)) {
    // `submit` passes questions without the choices that are gone, so a choice removed while
    // somebody was filling in the form is unknown here and has to be chosen again. Text that isn't
    // a number becomes NaN and is refused the same way.
    const known = new Set(item.map((one) => one.questionnaire_problem_item_id))
    const chosen = listOf(answer).map(Number)
    if (chosen.some((id) => !known.has(id))) return '选项已变更，请重新选择'
    // The limits count only where they are switched on, and both ends are allowed: with 1 and 3,
    // three choices pass and four don't.
    if (type === QuestionType.multiple && problem.questionnaire_problem_elected_limit) {
      if (chosen.length < problem.questionnaire_problem_min_elected)
        return `最少选${problem.questionnaire_problem_min_elected}项`
      if (chosen.length > problem.questionnaire_problem_max_elected)
        return `最多选${problem.questionnaire_problem_max_elected}项`
    }
  }
  if (type === QuestionType.region && !isWhole(answer as RegionAnswer)) return '请选择完整的省市区'
  // 0 means that there is no upper limit.
  const most = problem.questionnaire_problem_max_upload
  if (type === QuestionType.pictures && most && listOf(answer).length > most) return `最多上传${most}个文件`
  // Without a pattern the test gives undefined, which isn't false, so nothing is objected. Blanks
  // at the ends are ignored for the test only; `submit` stores the answer as it was sent.
  const [pattern, fault] = CHECKS[type] ?? []
  return pattern?.test(String(answer).trim()) === false ? fault : undefined
}

/** An answer in words. */
function textOf({ questionnaire_type: type, item }: QuestionnaireProblem, answer: unknown): string {
  if (isEmpty(answer)) return ''
  // A choice that is gone has a name here only if the questions were read with `withGone`;
  // otherwise its place between the separators stays empty.
  if (offersChoices(type))
    return listOf(answer)
      .map((id) => nameOf(item, Number(id)))
      .join('、')
  if (type === QuestionType.region) {
    const { province_cn = '', city_cn = '', area_cn = '' } = answer as RegionAnswer
    return [province_cn, city_cn, area_cn].filter(Boolean).join(' ')
  }
  return listOf(answer).join(',')
}
const nameOf = (items: QuestionnaireItem[], id: number) =>
  items.find((one) => one.questionnaire_problem_item_id === id)?.questionnaire_problem_item_name ?? ''

const NOT_MEANT = '您不在该表单的填写范围内'
/** How many are read at once, so that others are answered in between. */
const AT_ONCE = 100
/**
 * These three columns are all that `personOf` needs, so `numbers` can count without loading
 * answers. Employee 12 is 12, a visitor is his mark, and submission 40 with neither is -40, which
 * can't be mistaken for an employee.
 */
type Sender = Pick<Submission, 'questionnaire_answer_id' | 'staff_id' | 'visitor'>
/** Whoever answers again stays the same person. From outside and without a mark, nobody is known again. */
const personOf = ({ questionnaire_answer_id: id, staff_id, visitor }: Sender) => staff_id || visitor || -id
/**
 * Has the same fields as a named person, so rows keep their shape whether or not names are shown.
 */
const NOBODY = { real_name: '匿名', staff_id: '', depart_name: '', code: '' }

/** What people have answered, and what it comes to. */
export class Submissions {
  readonly #house: House
  readonly #forms: Questionnaires

  constructor(house: House, forms: Questionnaires) {
    this.#house = house
    this.#forms = forms
  }

  get #db() {
    return this.#house.service.db
  }
  /**
   * `where` becomes part of the SQL, so it has to be fixed text; anything that varies belongs in
   * `values`. The newest come first.
   */
  #find = (where: string, values: object) =>
    this.#db
      .prepare<[object], Row>(
        `SELECT * FROM questionnaire_answers WHERE ${where} ORDER BY questionnaire_answer_id DESC`,
      )
      .all(values)
      .map(read)
  of = ({ questionnaire_list_id: id }: StoredQuestionnaire) =>
    this.#find('questionnaire_list_id = @id', { id })
  last({ questionnaire_list_id: id }: StoredQuestionnaire, { staff_id, visitor }: Respondent) {
    // Without this, all strangers without a mark would share staff number 0 and the mark '', and
    // one would be shown the answers of another.
    if (!staff_id && !visitor) return undefined
    // For a visitor the staff number 0 is compared as well, so a mark never leads to the
    // submission of an employee.
    const row = this.#db
      .prepare<[object], Row>(
        `SELECT * FROM questionnaire_answers
         WHERE questionnaire_list_id = @id AND staff_id = @staff_id ${staff_id ? '' : 'AND visitor = @visitor'}
         ORDER BY questionnaire_answer_id DESC LIMIT 1`,
      )
      .get({ id, staff_id, visitor })
    return row && read(row)
  }
  /** The chosen ones, or all, in parts. */
  *inParts({ questionnaire_list_id: id }: StoredQuestionnaire, chosen: readonly number[] = []) {
    // The numbers are collected first and the rows fetched later, so what is handed in meanwhile
    // is left out. `chosen` can only narrow the list: numbers from another questionnaire are
    // dropped, and an empty list means all.
    const ids = this.#db
      .prepare<[number], number>(
        `SELECT questionnaire_answer_id FROM questionnaire_answers WHERE questionnaire_list_id = ?
         ORDER BY questionnaire_answer_id DESC`,
      )
      .pluck()
      .all(id)
      .filter((one) => !chosen.length || chosen.includes(one))
    // 250 submissions come as parts of 100, 100 and 50.
    for (let start = 0; start < ids.length; start += AT_ONCE)
      yield this.#find('questionnaire_answer_id IN (SELECT value FROM json_each(@ids))', {
        ids: JSON.stringify(ids.slice(start, start + AT_ONCE)),
      })
  }
  /**
   * Counts submissions and not people: whoever handed in twice counts twice here, but once in
   * `numbers`.
   */
  count = ({ questionnaire_list_id: id }: StoredQuestionnaire): number =>
    this.#db
      .prepare<[number], number>('SELECT count(*) FROM questionnaire_answers WHERE questionnaire_list_id = ?')
      .pluck()
      .get(id)!

  /** Whether anybody has an answer to the question. */
  isAnswered(form: StoredQuestionnaire, problem: Pick<QuestionnaireProblem, 'questionnaire_problem_id'>) {
    // Stops at the first answer found; the parts after it are not loaded.
    for (const some of this.inParts(form)) if (some.some(({ to }) => !isEmpty(to(problem)))) return true
    return false
  }

  /** Who has answered may do so again: to change it, or because it may be filled in more than once. */
  #mayAgain = ({ is_modify, write_limit }: StoredQuestionnaire) => Boolean(is_modify || !write_limit)

  /** The questionnaire with what the person answered last, and why he can't hand in anything, if that is so. */
  show(form: StoredQuestionnaire, who: Respondent) {
    if (!this.isFor(form, who)) refuse(NOT_MEANT)
    const problem = this.#forms.problems(form.questionnaire_list_id)
    const last = this.last(form, who)
    // Goes by the questions asked now, so answers to removed ones don't show up. An empty list
    // makes `flatMap` leave the question out.
    const answer = problem.flatMap((asked) => {
      const given = last?.to(asked)
      if (isEmpty(given)) return []
      const { questionnaire_problem_id, questionnaire_type } = asked
      const isPictures = questionnaire_type === QuestionType.pictures
      return {
        questionnaire_problem_id,
        questionnaire_type,
        answer: isPictures ? listOf(given).join(',') : given,
      }
    })
    // The form is not passed on whole: its link key and settings stay behind.
    const { title, describe, banner, questionnaire_list_id } = form
    const questionnaire = { questionnaire_list_id, title, describe, banner, problem }
    // The reason is returned and not refused, so that somebody who can't hand in anything can
    // still read the form and his answers.
    return { questionnaire, answer, closed: this.closed(form, who) }
  }
  #mayAnswer = (form: StoredQuestionnaire, { staff_id }: Respondent) =>
    form.range === Range.anybody || form.promoter_id === staff_id || this.#forms.isAsked(form, staff_id)
  /** Whoever may answer it, and who has: what he wrote stays his. */
  isFor = (form: StoredQuestionnaire, who: Respondent) =>
    this.#mayAnswer(form, who) || (who.staff_id > 0 && Boolean(this.last(form, who)))

  /** Why he can't hand in anything, if that is so. */
  closed(form: StoredQuestionnaire, who: Respondent): string {
    // Asked before the next line, since an ended form isn't published either and would get the
    // wrong message.
    if (form.status === QuestionnaireStatus.ended) return '表单已结束，无法提交'
    if (form.status !== QuestionnaireStatus.published) return '表单暂未开放填写'
    // Stricter than `isFor`: whoever answered once but is no longer asked may look at it, but not
    // hand in anything more.
    if (!this.#mayAnswer(form, who)) return NOT_MEANT
    return !this.#mayAgain(form) && this.last(form, who) ? '您已填写过该表单' : ''
  }

  submit(form: StoredQuestionnaire, who: Respondent, sent: Given, entry_time: string) {
    // Checked again at this point, because the form may have ended while it was being filled in.
    const closed = this.closed(form, who)
    if (closed) refuse(closed)
    const last = this.last(form, who)
    // If answers may be changed and there is an earlier submission, its row is updated; otherwise
    // a new row is added.
    const isChange = last && form.is_modify
    // A change starts from the old values, so answers to questions that have been removed since
    // are not lost.
    const answers: Values = { ...(isChange && last.values) }
    // Goes through the questions and not through what was sent: unknown numbers are ignored, and a
    // question that wasn't sent counts as empty, so a required one is noticed.
    for (const problem of this.#forms.problems(form.questionnaire_list_id)) {
      const { questionnaire_problem_id: id, questionnaire_problem_name: name } = problem
      const answer = sent.find((one) => one.questionnaire_problem_id === id)?.answer
      const fault = objection(problem, answer) ?? this.#missingPicture(problem, answer)
      if (fault) refuse(fault === '必填' ? `${name} 必填` : `${name}：${fault}`, 422, { question: id })
      checkLength(textOf(problem, answer))
      // An empty answer is stored as '' and so replaces the earlier one; otherwise a cleared
      // answer would come back from the old values.
      answers[id] = answer ?? ''
    }
    const { service } = this.#house
    // `id` is only used by the UPDATE. The mark starts as '' because an employee brings none and
    // the column doesn't take NULL.
    const values = {
      id: last?.questionnaire_answer_id,
      questionnaire_list_id: form.questionnaire_list_id,
      ...{ visitor: '', ...who },
      answers: JSON.stringify(answers),
      entry_time,
      submission_time: service.clock.stamp(),
    }
    service.db
      .prepare(
        isChange
          ? `UPDATE questionnaire_answers SET answers = @answers, entry_time = @entry_time,
               submission_time = @submission_time WHERE questionnaire_answer_id = @id`
          : `INSERT INTO questionnaire_answers
               (questionnaire_list_id, staff_id, visitor, answers, entry_time, submission_time)
             VALUES (@questionnaire_list_id, @staff_id, @visitor, @answers, @entry_time, @submission_time)`,
      )
      .run(values)
    this.#forms.changed(form)
    const staff = this.#house.people.staff(who.staff_id)
    if (staff) this.#house.notices.read(staff, NoticeType.smartForm, form.questionnaire_list_id)
  }
  /** Whoever looks at an answer fetches its pictures: they are here, and nowhere else. */
  #missingPicture({ questionnaire_type: type }: QuestionnaireProblem, answer: unknown) {
    // An empty list passes, so an optional question without pictures is no fault.
    const isHere = (address: unknown) => this.#house.files.find(String(address))?.type.startsWith('image/')
    return type === QuestionType.pictures && !listOf(answer).every(isHere)
      ? '图片已失效，请重新上传'
      : undefined
  }

  /** With the pictures that people have sent. */
  remove(form: StoredQuestionnaire) {
    const { files, people } = this.#house
    // Removed questions are included, since their pictures are still stored. This has to run
    // before the questionnaire itself is deleted, while questions and answers can still be read.
    const pictures = this.#forms
      .problems(form.questionnaire_list_id, true)
      .filter((one) => one.questionnaire_type === QuestionType.pictures)
    // Without a picture question no submissions are loaded.
    for (const { staff_id, to } of pictures.length ? this.of(form) : [])
      files.drop(
        pictures.flatMap((one) => listOf(to(one)).map(String)),
        people.staff(staff_id)?.staff_account_id ?? 0,
      )
  }

  /** Who has answered, each once, and who was asked and hasn't. */
  numbers(form: StoredQuestionnaire) {
    const answered = new Set(
      this.#db
        .prepare<[number], Sender>(
          `SELECT questionnaire_answer_id, staff_id, visitor FROM questionnaire_answers
           WHERE questionnaire_list_id = ?`,
        )
        .all(form.questionnaire_list_id)
        .map(personOf),
    )
    // Whoever answered without being asked counts as complete too. If 12 and 15 are asked, and 12
    // and the maker 3 have answered, that makes 2 complete, 1 waiting and 3 in all.
    const missing = this.#forms.asked(form).filter(({ staff_id }) => !answered.has(staff_id))
    const [complete, wait] = [answered.size, missing.length]
    return { complete, wait, count: complete + wait, missing }
  }
  /** Whether he is one of those. */
  isCounted = (form: StoredQuestionnaire, who: Respondent) =>
    form.range === Range.company && (this.#forms.isAsked(form, who.staff_id) || Boolean(this.last(form, who)))

  /** How many people have chosen each answer. */
  async chart(form: StoredQuestionnaire) {
    const problems = this.#forms.problems(form.questionnaire_list_id, true)
    const choices = problems.filter((one) => offersChoices(one.questionnaire_type))
    // One map serves all questions, as choice numbers are unique across them. The sets hold
    // people: whoever chose 5 in two submissions counts once for it, but 5 and then 6 count once
    // each.
    const chosenBy = new Map<number, Set<unknown>>()
    await bitByBit(this.inParts(form), (some) => {
      for (const one of some)
        for (const id of choices.flatMap((problem) => listOf(one.to(problem)).map(Number)))
          chosenBy.set(id, (chosenBy.get(id) ?? new Set()).add(personOf(one)))
    })
    // A choice on offer is listed even with 0; one that is gone only if somebody chose it.
    return problems.map((problem) => ({
      questionnaire_list_id: form.questionnaire_list_id,
      questionnaire_problem_id: problem.questionnaire_problem_id,
      questionnaire_problem_name: problem.questionnaire_problem_name,
      questionnaire_type: problem.questionnaire_type,
      item: problem.item
        .map((item) => ({
          questionnaire_problem_item_name: item.questionnaire_problem_item_name,
          is_gone: item.questionnaire_problem_item_is_delete,
          count: chosenBy.get(item.questionnaire_problem_item_id)?.size ?? 0,
        }))
        .filter(({ is_gone, count }) => !is_gone || count),
    }))
  }

  /** A page of the submissions in which the name and the time fit; nobody is found by name where nobody is named. */
  search(
    form: StoredQuestionnaire,
    { name, from, to }: { name: string; from: string; to: string },
    page: Paging,
  ) {
    const wanted = personName(name)
    // Empty conditions fall out below. '0' is never true, so a name finds nothing in an anonymous
    // form. `instr` takes % and _ as plain characters. The end of the day is put behind `to`, so
    // the last day counts in full.
    const parts = [
      'q.questionnaire_list_id = @id',
      wanted && (form.is_anonymous ? '0' : 'instr(lower(a.real_name), lower(@wanted))'),
      from && 'q.submission_time >= @from',
      to && "q.submission_time <= @to || ' 23:59:59'",
    ]
    // The joins are LEFT because people from outside have no employee entry and would otherwise
    // vanish from the list. A search by name still leaves them out.
    const these = {
      rows: 'q.*',
      from: `questionnaire_answers q LEFT JOIN staff s USING (staff_id) LEFT JOIN accounts a USING (staff_account_id)
        WHERE ${parts.filter(Boolean).join(' AND ')}`,
      order: 'q.questionnaire_answer_id DESC',
    }
    const values = { id: form.questionnaire_list_id, wanted, from, to: to.slice(0, 10) }
    const { data, ...rest } = selectPage<Row>(this.#db, these, values, page)
    return { ...rest, data: data.map(read) }
  }

  /** A submission as a row of the table: a cell for each question. Pictures are for who made the questionnaire. */
  row(problems: QuestionnaireProblem[], { questionnaire_answer_id, to }: Submission, isMaker: boolean) {
    return problems.map((problem) => {
      const answer = to(problem)
      // Undefined for other questions, an empty list for a picture question without pictures; the
      // two take different ways below.
      const pictures = problem.questionnaire_type === QuestionType.pictures ? listOf(answer) : undefined
      const cell = {
        questionnaire_answer_id,
        problem_name: problem.questionnaire_problem_name,
        problem_type: problem.questionnaire_type,
      }
      if (!pictures) return { ...cell, answer_value: answer ?? '', answer_value_cn: textOf(problem, answer) }
      const { origin } = this.#house.service
      // Others learn only how many there are: three pictures give “3个文件，仅发起人可查看”, and none give an
      // empty cell.
      const hidden = pictures.length ? `${pictures.length}个文件，仅发起人可查看` : ''
      return {
        ...cell,
        answer_value: isMaker ? pictures.join(',') : '',
        answer_value_cn: isMaker ? pictures.map((path) => `${origin}/${path}`).join('\n') : hidden,
      }
    })
  }

  /** All answers to one question, with who gave them unless that is nobody's business. */
  async to(form: StoredQuestionnaire, problem_id: number, isMaker: boolean) {
    // Removed questions can still be looked at; a number that belongs to another form is refused.
    const problem =
      this.#forms
        .problems(form.questionnaire_list_id, true)
        .find((one) => one.questionnaire_problem_id === problem_id) ?? refuse('题目不存在或已被删除')
    const parts = await bitByBit(this.inParts(form), (some) =>
      some.map((submission) => ({
        ...this.who(form, submission),
        create_time: submission.submission_time,
        ...this.row([problem], submission, isMaker)[0],
      })),
    )
    return parts.flat()
  }
  who(form: StoredQuestionnaire, { staff_id }: Submission) {
    // Comes before the lookup, so that neither name nor staff number leaves an anonymous form.
    if (form.is_anonymous) return NOBODY
    const staff: Staff | undefined = this.#house.people.staff(staff_id)
    if (!staff) return { ...NOBODY, real_name: '外部人员' }
    const { real_name, depart_name } = staff
    return { real_name, staff_id, depart_name, code: this.#house.people.codeOf(staff_id) }
  }
}
