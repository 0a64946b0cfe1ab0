import { randomBytes } from 'node:crypto'
import { array, type InferOutput, object, optional, parse, pipe, transform, unknown } from 'valibot'
import { type Member, refuse } from '../frame.ts'
import { type Audience, audienceOf, isMeant } from '../ground/audience.ts'
import type { House } from '../house.ts'
import { json, num, orDate, orMade, orNum, orText } from '../input.ts'
import { countApart } from '../numbers.ts'
import type { Staff } from '../people/directory.ts'
import { offersChoices, QuestionnaireStatus, Range } from './kinds.ts'

export const basics = { title: orText(), describe: orText(), banner: orText() }
type QuestionnaireBasics = { title: string; describe: string; banner: string }

/**
 * Each field needs a fallback, because `save` parses an empty object to get the settings of a
 * draft. The lists of staff and departments are text with commas, which `numbers` takes apart.
 */
export const settings = object({
  range: orNum(1),
  all_staff: orNum(),
  staff_ids: orMade,
  depart_ids: orMade,
  platform_push: orNum(),
  internal_push: orNum(),
  write_limit: orNum(),
  expiration: orNum(),
  expiration_time: orDate,
  is_modify: orNum(),
  is_anonymous: orNum(),
  visible_staff_ids: orMade,
  visible_depart_ids: orMade,
})
export type QuestionnairePublishSettings = InferOutput<typeof settings>

/**
 * The number is 0 for a choice that isn't stored yet.
 */
const choice = object({
  questionnaire_problem_item_id: orNum(),
  questionnaire_problem_item_name: orText(),
})
/**
 * A missing, null or empty value becomes an empty list before `json` gets to see it, so questions
 * without choices needn't send any.
 */
const choices = pipe(
  optional(unknown(), ''),
  transform((given) => given || []),
  json(array(choice)),
)
/** What is kept of a question as it is, beside its number, its place and its choices. */
const question = object({
  questionnaire_type: num,
  questionnaire_problem_name: orText(),
  questionnaire_problem_describe: orText(),
  questionnaire_problem_tips: orText(),
  questionnaire_problem_other_options: orNum(),
  questionnaire_problem_required: orNum(),
  questionnaire_problem_min_elected: orNum(1),
  questionnaire_problem_max_elected: orNum(3),
  questionnaire_problem_format: orNum(),
  questionnaire_problem_guide: orText(),
  questionnaire_problem_elected_limit: orNum(),
  questionnaire_problem_max_upload: orNum(),
})
/**
 * What `setProblems` takes. A question with number 0 is new; with another number it replaces the
 * stored one.
 */
export const problems = array(
  object({
    ...question.entries,
    questionnaire_list_id: num,
    questionnaire_problem_id: orNum(),
    questionnaire_problem_sort: orNum(),
    questionnaire_problem_item: choices,
  }),
)
type GivenProblem = InferOutput<typeof problems>[number]

export interface StoredQuestionnaire extends QuestionnaireBasics, QuestionnairePublishSettings {
  questionnaire_list_id: number
  customer_id: number
  /** Who made it or, once he has left or lost his rights, who looks after it in his place. */
  promoter_id: number
  /**
   * 0 from `save` on, until the form is released or given another status.
   */
  status: number
  /** What the link carries instead of a number that could be guessed. */
  link_key: string
  create_time: string
  /**
   * Empty until the first release; later ones leave it as it is.
   */
  release_time: string
}
/**
 * An entry with `is_delete` set is no longer offered, but still gives a name to the answers that
 * chose it. It only appears when questions are read with `withGone`.
 */
export interface QuestionnaireItem {
  questionnaire_problem_item_id: number
  questionnaire_problem_item_name: string
  questionnaire_problem_item_sort: number
  questionnaire_problem_item_is_other_options: number
  questionnaire_problem_item_is_delete: number
}
export interface QuestionnaireProblem extends InferOutput<typeof question> {
  questionnaire_list_id: number
  questionnaire_problem_id: number
  questionnaire_problem_sort: number
  item: QuestionnaireItem[]
}
/**
 * As the table has it, with the settings still one JSON text.
 */
type Row = Omit<StoredQuestionnaire, keyof QuestionnairePublishSettings> & { settings: string }
type Reader = Pick<Member, 'staff_id' | 'customer_id'>

/**
 * Lays the settings flat beside the columns. They come out as they were stored; fallbacks are not
 * filled in again here.
 */
const read = ({ settings, ...row }: Row): StoredQuestionnaire => ({
  ...row,
  ...(JSON.parse(settings) as QuestionnairePublishSettings),
})
/**
 * Empty parts, 0 and what isn't a number fall out: '3,,x,7' gives [3, 7], and '' gives an empty
 * list.
 */
const numbers = (text: string) => text.split(',').map(Number).filter(Boolean)

const OTHER = '其他'

/** The questionnaires of companies with their questions, from the first title to the day on which they end. */
export class Questionnaires {
  readonly #house: House
  /** A question of which nothing is known yet. */
  readonly blank = { ...parse(question, { questionnaire_type: 0 }), questionnaire_problem_id: 0 }

  constructor(house: House) {
    this.#house = house
    const { db, steps } = house.service
    // The steps build on those above them: the column `visitor` needs the table of answers, and
    // the last step fills `questionnaire_asked`, which the one before it creates.
    steps('questionnaires', [
      `CREATE TABLE questionnaires (
        questionnaire_list_id INTEGER PRIMARY KEY AUTOINCREMENT, customer_id INTEGER NOT NULL,
        promoter_id INTEGER NOT NULL, status INTEGER NOT NULL, link_key TEXT NOT NULL, title TEXT NOT NULL,
        describe TEXT NOT NULL, banner TEXT NOT NULL, settings TEXT NOT NULL, create_time TEXT NOT NULL,
        release_time TEXT NOT NULL);
      CREATE TABLE questionnaire_problems (
        questionnaire_problem_id INTEGER PRIMARY KEY AUTOINCREMENT,
        questionnaire_list_id INTEGER NOT NULL REFERENCES questionnaires ON DELETE CASCADE,
        sort INTEGER NOT NULL, data TEXT NOT NULL);
      CREATE INDEX questionnaire_problems_of ON questionnaire_problems (questionnaire_list_id, sort);
      CREATE TABLE questionnaire_items (
        item_id INTEGER PRIMARY KEY AUTOINCREMENT,
        problem_id INTEGER NOT NULL REFERENCES questionnaire_problems ON DELETE CASCADE,
        sort INTEGER NOT NULL, name TEXT NOT NULL, is_other INTEGER NOT NULL, is_gone INTEGER NOT NULL DEFAULT 0);
      CREATE INDEX questionnaire_items_of ON questionnaire_items (problem_id, sort);
      CREATE TABLE questionnaire_answers (
        questionnaire_answer_id INTEGER PRIMARY KEY AUTOINCREMENT,
        questionnaire_list_id INTEGER NOT NULL REFERENCES questionnaires ON DELETE CASCADE,
        staff_id INTEGER NOT NULL, answers TEXT NOT NULL, entry_time TEXT NOT NULL, submission_time TEXT NOT NULL);
      CREATE INDEX questionnaire_answers_of ON questionnaire_answers (questionnaire_list_id, staff_id);`,
      () => {
        for (const table of [
          'questionnaires',
          'questionnaire_problems',
          'questionnaire_items',
          'questionnaire_answers',
        ])
          countApart(db, table)
      },
      `ALTER TABLE questionnaire_answers ADD COLUMN visitor TEXT NOT NULL DEFAULT ''`,
      'ALTER TABLE questionnaire_problems ADD COLUMN is_gone INTEGER NOT NULL DEFAULT 0',
      `CREATE TABLE questionnaire_asked (
        questionnaire_list_id INTEGER NOT NULL REFERENCES questionnaires ON DELETE CASCADE,
        staff_id INTEGER NOT NULL, PRIMARY KEY (questionnaire_list_id, staff_id)) WITHOUT ROWID`,
      () => {
        const ended = db
          .prepare<[number], Row>('SELECT * FROM questionnaires WHERE status = ?')
          .all(QuestionnaireStatus.ended)
        // Who was asked then is written nowhere; whoever came later wasn't.
        for (const form of ended.map(read)) {
          // With an end date, whoever entered after it is left out. Without one there is no day to
          // compare, so everybody the form is meant for now is kept.
          const wasThere = ({ entered }: Staff) => !form.expiration || entered <= form.expiration_time
          // Takes `#meant` and not `asked`, which for an ended form would read the very table that
          // is being filled.
          this.#keepAsked(form, this.#meant(form).filter(wasThere))
        }
      },
    ])
  }

  get #db() {
    return this.#house.service.db
  }
  /**
   * Names the same company and subject that `known` and `all` report as read, so the two sides
   * have to stay alike.
   */
  changed = ({ customer_id }: Pick<StoredQuestionnaire, 'customer_id'>) =>
    this.#house.service.news.changed(customer_id, 'questionnaires')

  /** Whatever its state; who may see it is for the caller to say. */
  find = (id: number): StoredQuestionnaire => this.known(id) ?? refuse('表单不存在或已被删除')
  /** Nothing, once it is deleted. */
  known(id: number): StoredQuestionnaire | undefined {
    const row = this.#db
      .prepare<[number], Row>('SELECT * FROM questionnaires WHERE questionnaire_list_id = ?')
      .get(id)
    // The company is only known from the row, so for a missing form nothing is reported as read.
    if (row) this.#house.service.news.read(row.customer_id, 'questionnaires')
    return row && this.#read(row)
  }
  #read(row: Row): StoredQuestionnaire {
    const { people, departures } = this.#house
    const maker = people.staff(row.promoter_id)
    // Two things are needed to look after a form: the right to create one, and an account that
    // hasn't been cancelled.
    const mayMind = (one: Staff | undefined) =>
      one && this.mayCreate(one) && !people.hasCancelled(one.staff_account_id)
    // Looked for only if the maker is found but may no longer mind the form. The first who fits is
    // taken: the heir named for the maker, then the minders of the company in their order.
    const heir =
      maker &&
      !mayMind(maker) &&
      [departures.heirOf('manage_power', maker), ...people.minders(row.customer_id)].find(mayMind)
    return { ...read(row), ...(heir && { promoter_id: heir.staff_id }) }
  }

  /**
   * `#read` asks for the same right, so whoever loses it also loses hold of the questionnaires he
   * made, if there is somebody to take over.
   */
  mayCreate = ({ staff_id }: Reader) => this.#house.people.may(staff_id, 'hr_open')

  /** One that the person made himself. */
  own(me: Reader, id: number): StoredQuestionnaire {
    const form = this.find(id)
    return form.promoter_id === me.staff_id ? form : refuse('只有创建人可以进行该操作')
  }

  isMaker = ({ staff_id }: Reader, { promoter_id }: StoredQuestionnaire) => promoter_id === staff_id
  /**
   * The company is compared first, so even the promoter sees the form only while he acts for the
   * company it belongs to.
   */
  maySee = (me: Reader, form: StoredQuestionnaire) =>
    form.customer_id === me.customer_id && (this.isMaker(me, form) || this.isShared(form, me.staff_id))
  /** One whose answers the person may look into. */
  seen(me: Reader, id: number): StoredQuestionnaire {
    const form = this.find(id)
    return this.maySee(me, form) ? form : refuse('您没有查看统计的权限')
  }

  /** Whoever it is meant for, as long as it runs; once it has ended, who was asked then. Nobody, where anybody may answer. */
  asked(form: StoredQuestionnaire): { staff_id: number }[] {
    if (form.status !== QuestionnaireStatus.ended) return this.#meant(form)
    return this.#db
      .prepare<[number], { staff_id: number }>(
        'SELECT staff_id FROM questionnaire_asked WHERE questionnaire_list_id = ?',
      )
      .all(form.questionnaire_list_id)
  }
  #keepAsked({ questionnaire_list_id: id }: StoredQuestionnaire, asked: { staff_id: number }[]) {
    // A form can be released again after it has ended. The old list has to go first, or the
    // primary key would reject people who are on both.
    this.#db.prepare('DELETE FROM questionnaire_asked WHERE questionnaire_list_id = ?').run(id)
    // The whole list goes in as one JSON value and one statement; an empty list adds no rows.
    this.#db
      .prepare('INSERT INTO questionnaire_asked SELECT ?, value FROM json_each(?)')
      .run(id, JSON.stringify(asked.map(({ staff_id }) => staff_id)))
  }
  /**
   * Answers for one person what `asked` answers for all, without building the whole audience. The
   * two have to agree. The range isn't looked at for an ended form, since the table has no rows
   * where the form wasn't limited to the company.
   */
  isAsked(form: StoredQuestionnaire, staff_id: number): boolean {
    if (form.status !== QuestionnaireStatus.ended)
      return form.range === Range.company && this.#isIn(form, staff_id, whoIsAsked(form))
    return (
      this.#db
        .prepare<[number, number]>(
          'SELECT 1 FROM questionnaire_asked WHERE questionnaire_list_id = ? AND staff_id = ?',
        )
        .get(form.questionnaire_list_id, staff_id) !== undefined
    )
  }
  #meant = (form: StoredQuestionnaire) =>
    form.range === Range.company ? audienceOf(this.#house.people, form.customer_id, whoIsAsked(form)) : []
  /**
   * `all` is fixed at 0: answers can be shared with chosen people and departments, but there is no
   * setting that shares them with everybody.
   */
  isShared = (form: StoredQuestionnaire, staff_id: number) =>
    this.#isIn(form, staff_id, {
      all: 0,
      staff: numbers(form.visible_staff_ids),
      departs: numbers(form.visible_depart_ids),
    })
  /**
   * Somebody unknown, such as the number 0 of a visitor, has no company and fails the comparison
   * before the range is looked at.
   */
  #isIn({ customer_id }: StoredQuestionnaire, staff_id: number, range: Audience) {
    const staff = this.#house.people.staff(staff_id)
    return staff?.customer_id === customer_id && isMeant(this.#house.people, staff, range)
  }

  /** All of a company, the newest first. */
  all({ customer_id }: Reader, where = '1') {
    // Reported even if the company has no questionnaires yet, since an empty list can change too.
    this.#house.service.news.read(customer_id, 'questionnaires')
    return this.#db
      .prepare<[number], Row>(
        `SELECT * FROM questionnaires WHERE customer_id = ? AND ${where} ORDER BY questionnaire_list_id DESC`,
      )
      .all(customer_id)
      .map((row) => this.#read(row))
  }

  save(
    me: Reader,
    { questionnaire_list_id: id, ...given }: Partial<QuestionnaireBasics> & { questionnaire_list_id: number },
  ) {
    if (!this.mayCreate(me)) refuse('您没有创建表单的权限')
    const { title = '', describe = '', banner = '' } = given
    // A field that isn't given is stored empty, also on a change, so callers have to send all
    // three each time. A title of blanks only gets the default name.
    const values = { title: title.trim() || '未命名问卷', describe, banner }
    // 0 stands for a new questionnaire. For an existing one, the right to create is not enough; it
    // has to be the person's own.
    if (id) {
      this.own(me, id)
      this.#db
        .prepare(
          `UPDATE questionnaires SET title = @title, describe = @describe, banner = @banner
           WHERE questionnaire_list_id = @id`,
        )
        .run({ ...values, id })
      this.changed(me)
      return { questionnaire_list_id: id }
    }
    // A draft starts with status 0, an empty release time and the fallback settings. Its link key
    // is nine random bytes, which make twelve characters that fit into a link as they are.
    const { lastInsertRowid } = this.#db
      .prepare(
        `INSERT INTO questionnaires
           (customer_id, promoter_id, status, link_key, title, describe, banner, settings, create_time, release_time)
         VALUES (@customer_id, @staff_id, 0, @link_key, @title, @describe, @banner, @settings, @now, '')`,
      )
      .run({
        customer_id: me.customer_id,
        staff_id: me.staff_id,
        link_key: randomBytes(9).toString('base64url'),
        ...values,
        settings: JSON.stringify(parse(settings, {})),
        now: this.#house.service.clock.stamp(),
      })
    this.changed(me)
    // The driver may give the row number as a bigint, which JSON can't carry.
    return { questionnaire_list_id: Number(lastInsertRowid) }
  }

  /** What is asked; `withGone` also what people have answered while it was, with the choices of then. */
  problems(id: number, withGone = false): QuestionnaireProblem[] {
    // The same condition serves questions and choices, so without `withGone` neither contains
    // anything removed.
    const gone = withGone ? '' : 'AND is_gone = 0'
    // Prepared once and run for each question below.
    const items = this.#db.prepare<
      [number],
      { item_id: number; name: string; sort: number; is_other: number; is_gone: number }
    >(`SELECT * FROM questionnaire_items WHERE problem_id = ? ${gone} ORDER BY sort, item_id`)
    // Removed questions come last, whatever their place was, so those still asked keep their order
    // in front.
    return this.#db
      .prepare<[number], { questionnaire_problem_id: number; sort: number; data: string }>(
        `SELECT * FROM questionnaire_problems WHERE questionnaire_list_id = ? ${gone}
         ORDER BY is_gone, sort, questionnaire_problem_id`,
      )
      .all(id)
      .map(({ questionnaire_problem_id, sort, data }) => ({
        ...(JSON.parse(data) as InferOutput<typeof question>),
        questionnaire_list_id: id,
        questionnaire_problem_id,
        questionnaire_problem_sort: sort,
        item: items.all(questionnaire_problem_id).map((item) => ({
          questionnaire_problem_item_id: item.item_id,
          questionnaire_problem_item_name: item.name,
          questionnaire_problem_item_sort: item.sort,
          questionnaire_problem_item_is_other_options: item.is_other,
          questionnaire_problem_item_is_delete: item.is_gone,
        })),
      }))
  }

  /** Stores questions in their order; those that aren't named stay as they are. */
  setProblems(me: Reader, given: GivenProblem[]) {
    // The first question says which questionnaire is meant, and the others have to name the same
    // one. An empty list names none and is refused.
    const id = given[0]?.questionnaire_list_id ?? refuse('请至少添加一个题目')
    const form = this.own(me, id)
    // Holds only what is still asked in this form, so neither a removed question nor one from
    // another questionnaire can be overwritten through its number.
    const known = new Set(this.problems(id).map((one) => one.questionnaire_problem_id))
    for (const one of given) {
      if (one.questionnaire_list_id !== id) refuse('题目不属于同一个表单')
      // Parsing with `question` strips the numbers, the place and the choices, which have columns
      // and rows of their own and would otherwise be stored twice.
      const data = JSON.stringify(
        parse(question, {
          ...one,
          questionnaire_problem_name: one.questionnaire_problem_name || '未命名题目',
        }),
      )
      const sort = one.questionnaire_problem_sort
      let problem_id = one.questionnaire_problem_id
      if (problem_id) {
        if (!known.has(problem_id)) refuse(`题目“${one.questionnaire_problem_name}”已被删除，请刷新后重试`)
        this.#db
          .prepare('UPDATE questionnaire_problems SET sort = ?, data = ? WHERE questionnaire_problem_id = ?')
          .run(sort, data, problem_id)
      } else
        problem_id = Number(
          this.#db
            .prepare(
              'INSERT INTO questionnaire_problems (questionnaire_list_id, sort, data) VALUES (?, ?, ?)',
            )
            .run(id, sort, data).lastInsertRowid,
        )
      // Comes after the insert, because the choices of a new question need its number.
      this.#setItems(problem_id, one)
    }
    this.changed(form)
    return this.problems(id)
  }

  /** Choices that are gone are kept for the answers that name them. */
  #setItems(problem_id: number, problem: GivenProblem) {
    // For other types the rows of earlier choices are left untouched.
    if (!offersChoices(problem.questionnaire_type)) return
    const given = problem.questionnaire_problem_item.map((one) => ({
      id: one.questionnaire_problem_item_id,
      name: one.questionnaire_problem_item_name,
      is_other: 0,
    }))
    // Found even if it is gone, so that switching the extra choice off and on again gives it its
    // old number and earlier answers still point to it.
    const other = this.#db
      .prepare<[number], number>(
        'SELECT item_id FROM questionnaire_items WHERE problem_id = ? AND is_other = 1',
      )
      .pluck()
      .get(problem_id)
    // Added at the end, which puts it behind the other choices in the order.
    if (problem.questionnaire_problem_other_options) given.push({ id: other ?? 0, name: OTHER, is_other: 1 })
    // First all are marked as gone, then those still named are brought back below. The other way
    // round, nothing would be left on offer.
    this.#db.prepare('UPDATE questionnaire_items SET is_gone = 1 WHERE problem_id = ?').run(problem_id)
    const add = this.#db.prepare(
      'INSERT INTO questionnaire_items (problem_id, sort, name, is_other) VALUES (@problem_id, @sort, @name, @is_other)',
    )
    // The question is part of the condition, so a number that belongs to another question changes
    // no row and the choice is added as a new one.
    const change = this.#db.prepare(
      `UPDATE questionnaire_items SET sort = @sort, name = @name, is_gone = 0
       WHERE item_id = @id AND problem_id = @problem_id`,
    )
    // The place in the list becomes the order. If 4 and 5 are stored, and 5 and a new choice are
    // given, 4 stays gone, 5 moves to place 0 and the new one gets place 1.
    given.forEach((item, sort) => {
      const values = { ...item, problem_id, sort }
      if (!item.id || !change.run(values).changes) add.run(values)
    })
  }

  /** It isn't asked any more. One that `isAnswered` is kept for its answers. */
  removeProblem(me: Reader, id: number, problem_id: number, isAnswered: boolean) {
    const form = this.own(me, id)
    // The caller has to find out beforehand whether there are answers. The questionnaire is part
    // of the condition, so a question from another one is left alone; a number that isn't found
    // changes nothing.
    this.#db
      .prepare(
        `${isAnswered ? 'UPDATE questionnaire_problems SET is_gone = 1' : 'DELETE FROM questionnaire_problems'}
         WHERE questionnaire_problem_id = ? AND questionnaire_list_id = ?`,
      )
      .run(problem_id, id)
    this.changed(form)
  }

  /** Keeps the settings, and opens the questionnaire to answers. */
  release(me: Reader, id: number, given: QuestionnairePublishSettings): StoredQuestionnaire {
    const form = this.own(me, id)
    if (!this.problems(id).length) refuse('请至少添加一个题目')
    const released = { ...form, ...given }
    // Only asks whether anything was chosen, not whether the chosen departments have people in
    // them.
    if (given.range === Range.company && !hasSomebody(whoIsAsked(released))) refuse('请选择发送范围')
    const { clock } = this.#house.service
    if (given.expiration && !given.expiration_time) refuse('请选择填表结束时间')
    // Compared as text and by the day, so a form may still end today.
    if (given.expiration && given.expiration_time < clock.stamp().slice(0, 10))
      refuse('填表结束时间不能早于今天')
    // The earlier status doesn't matter: this also changes the settings of a running form and
    // opens an ended one again.
    this.#set(form, given, QuestionnaireStatus.published, clock.stamp())
    return this.find(id)
  }
  #set(
    { questionnaire_list_id, customer_id }: StoredQuestionnaire,
    given: QuestionnairePublishSettings,
    status: number,
    time: string,
  ) {
    // `share` hands over the whole form, and parsing keeps only the settings of it. The release
    // time is written only while it is empty, so the first one stays.
    this.#db
      .prepare(
        `UPDATE questionnaires SET settings = ?, status = ?,
           release_time = CASE release_time WHEN '' THEN ? ELSE release_time END
         WHERE questionnaire_list_id = ?`,
      )
      .run(JSON.stringify(parse(settings, given)), status, time, questionnaire_list_id)
    this.changed({ customer_id })
  }

  setStatus(form: StoredQuestionnaire, status: number) {
    // `asked` is worked out before `#keepAsked` deletes the old rows, so ending a form that has
    // already ended writes the same list back. Whether the person may do this is for the caller to
    // check.
    if (status === QuestionnaireStatus.ended) this.#keepAsked(form, this.asked(form))
    this.#db
      .prepare('UPDATE questionnaires SET status = ? WHERE questionnaire_list_id = ?')
      .run(status, form.questionnaire_list_id)
    this.changed(form)
  }

  share(me: Reader, id: number, visible_staff_ids: string) {
    const form = this.own(me, id)
    // Status and release time are passed on as they are, so sharing a draft doesn't release it.
    // The departments that may look stay as they were.
    this.#set(form, { ...form, visible_staff_ids }, form.status, form.release_time)
  }

  copy(me: Reader, id: number) {
    const { title, describe, banner } = this.own(me, id)
    // Only title, texts and questions are taken over. The copy is a draft with fallback settings
    // and its own link key, and belongs to the person who copies.
    const { questionnaire_list_id } = this.save(me, {
      questionnaire_list_id: 0,
      title: `${title}（副本）`,
      describe,
      banner,
    })
    // The numbers are set to 0 so that everything is stored anew and the original isn't touched.
    // The extra choice is left out because `#setItems` adds it itself when the question has that
    // option, and it would be there twice.
    const copied = this.problems(id).map(({ item, ...problem }) => ({
      ...problem,
      questionnaire_list_id,
      questionnaire_problem_id: 0,
      questionnaire_problem_item: item
        .filter((one) => !one.questionnaire_problem_item_is_other_options)
        .map((one) => ({ ...one, questionnaire_problem_item_id: 0 })),
    }))
    // `setProblems` refuses an empty list, but a form without questions may be copied.
    if (copied.length) this.setProblems(me, copied)
    return { questionnaire_list_id }
  }

  /** With its questions and answers. */
  remove(me: Reader, id: number) {
    const form = this.own(me, id)
    // Questions, choices, answers and the list of those asked go with it through ON DELETE
    // CASCADE. Pictures are not covered by that; `Submissions.remove` drops them and needs the
    // rows to find them.
    this.#db.prepare('DELETE FROM questionnaires WHERE questionnaire_list_id = ?').run(id)
    // Uses the form read before the delete, since the company can't be looked up afterwards.
    this.changed(form)
  }
}

/**
 * Doesn't look at `range`, so callers check first that the form is limited to the company.
 */
const whoIsAsked = ({ all_staff, staff_ids, depart_ids }: QuestionnairePublishSettings): Audience => ({
  all: all_staff,
  staff: numbers(staff_ids),
  departs: numbers(depart_ids),
})
const hasSomebody = ({ all, staff, departs }: Audience) => Boolean(all || staff.length || departs.length)
