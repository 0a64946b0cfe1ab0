// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import {
  objectionToAnswers,
  type QuestionnaireAnswers,
  readAnswers,
  withFilled,
  writeAnswers,
} from './answer/answers.ts'
import FilledForm from './answer/FilledForm.vue'
import { fetchQuestionnaireShow, type QuestionnaireProblem } from './api.ts'
import { copiedQuestion, readProblem, writeProblem } from './designer/questions.ts'
import { writeSettings } from './designer/settings.ts'

vi.mock('@/kit/files/files.ts')
vi.mock('./api.ts')
// A region tree of two levels. Its codes and labels are those that the region answer further down
// uses.
vi.mock('@/kit/form/sources.ts', () => ({
  colleagues: () => [],
  companyDepartments: () => [],
  regionsTo: () => () => [{ value: 11, label: '北京市', children: [{ value: 1101, label: '市辖区' }] }],
}))

/**
 * Stands for an optional multiple choice question with id 3 unless a test overrides it. Answers
 * keyed by 3 below belong to it.
 */
const problem = (more: Partial<QuestionnaireProblem>): QuestionnaireProblem => ({
  questionnaire_list_id: 7,
  questionnaire_type: 2,
  questionnaire_problem_name: '爱好',
  questionnaire_problem_sort: 1,
  questionnaire_problem_describe: '',
  questionnaire_problem_tips: '',
  questionnaire_problem_other_options: 0,
  questionnaire_problem_required: 0,
  questionnaire_problem_min_elected: 1,
  questionnaire_problem_max_elected: 3,
  questionnaire_problem_format: 0,
  questionnaire_problem_guide: '',
  questionnaire_problem_elected_limit: 0,
  questionnaire_problem_id: 3,
  ...more,
})
/**
 * Ids count from 1 in the order given. Without a flag the mark stays undefined, which sends
 * `readProblem` to the comparison by name.
 */
const items = (...names: [name: string, flag?: number][]) =>
  names.map(([questionnaire_problem_item_name, questionnaire_problem_item_is_other_options], at) => ({
    questionnaire_problem_item_id: at + 1,
    questionnaire_problem_item_name,
    questionnaire_problem_item_is_other_options,
  }))

// In the first case an unmarked '其他' comes before the marked one and must survive. In the last,
// the question's own flag is 0, so the name alone proves nothing.
it.each<[what: string, options: number, QuestionnaireProblem['item'], kept: string[]]>([
  ['the one that the service marks', 1, items(['其他'], ['书'], ['其他', 1]), ['其他', '书']],
  ['the one of that name, without a mark', 1, items(['书'], ['其他']), ['书']],
  ['none, when it was written as an answer', 0, items(['书'], ['其他']), ['书', '其他']],
])('takes for "其他" %s', (_, questionnaire_problem_other_options, item, kept) => {
  const question = readProblem(problem({ questionnaire_problem_other_options, item }))
  expect(question.choices.map(({ name }) => name)).toEqual(kept)
})

it('stores a question as it came, and a copy as a new one', () => {
  const stored = problem({ item: items(['书'], ['球']), questionnaire_problem_guide: 'a.png' })
  // Items arrive as an array but are written as JSON text, so they are set apart here and checked
  // on their own.
  const { item: _, ...fields } = stored
  const question = readProblem(stored)
  const written = writeProblem(7)(question, 0)
  // Works because the question is a multiple choice: the limit flag among `fields` is written for
  // that type alone. Place 0 gives the stored sort 1.
  expect(written).toMatchObject(fields)
  // Items are numbered from 0, unlike questions, so the second one has sort 1.
  expect(JSON.parse(written.questionnaire_problem_item)).toMatchObject([
    { questionnaire_problem_item_id: 1 },
    { questionnaire_problem_item_id: 2, questionnaire_problem_item_sort: 1 },
  ])
  // Both levels must lose their ids, or storing the copy would refer to the original question or
  // its choices.
  expect(writeProblem(7)(copiedQuestion(question), 1)).toMatchObject({
    questionnaire_problem_id: '',
    questionnaire_problem_item: expect.stringContaining('"questionnaire_problem_item_id":""'),
  })
})

it('keeps its own invitation out of what the designer wrote', () => {
  // The tip equals the default text, so the designer shows an empty field, and writing fills the
  // default in again.
  const stored = problem({ questionnaire_type: 3, questionnaire_problem_tips: '请输入' })
  const question = readProblem(stored)
  expect([question.tip, writeProblem(7)(question, 0).questionnaire_problem_tips]).toEqual(['', '请输入'])
})

it('reads answers back as they were sent', () => {
  // Single choice, multiple choice, text, files and region: one of each form that an answer can
  // take here.
  const types = [1, 2, 3, 6, 7]
  const item = items(['书'], ['球'], ['琴'], ['棋'], ['画'], ['茶'])
  const problems = types.map((questionnaire_type, at) =>
    problem({ questionnaire_type, questionnaire_problem_id: at + 1, item }),
  )
  const empty = readAnswers(problems)
  // The area stays empty because the tree above ends at the city.
  const region = { province: 11, province_cn: '北京市', city: 1101, city_cn: '市辖区', area: '', area_cn: '' }
  const sent = [4, [5, 6], '你好', ['a/b.png'], region]
  // Files come back as one text joined by commas but are sent as an array, so the earlier answer
  // is joined for type 6. The other answers have the same form both ways.
  const earlier = sent.map((answer, at) => ({
    questionnaire_problem_id: at + 1,
    questionnaire_type: types[at]!,
    answer: Array.isArray(answer) && types[at] === 6 ? answer.join(',') : answer,
  }))
  // Compares by position, so the answers must also come out in the order of the questions.
  expect(writeAnswers(problems, readAnswers(problems, earlier)).map(({ answer }) => answer)).toEqual(sent)
  // Unanswered questions differ by type: choices and text send '', files an empty array, and a
  // region all its fields empty.
  const nowhere = { province: '', province_cn: '', city: '', city_cn: '', area: '', area_cn: '' }
  expect(writeAnswers(problems, empty).map(({ answer }) => answer)).toEqual(['', '', '', [], nowhere])
})

it('leaves out of earlier answers what is no longer offered, since nobody could take it away', () => {
  const item = items(['书'], ['球'])
  const asked = [1, 2].map((type) =>
    problem({ questionnaire_type: type, questionnaire_problem_id: type, item }),
  )
  // Choice 7 is not among the offered ids 1 and 2. The single choice has nothing else, while the
  // multiple one also holds 2.
  const earlier = asked.map(({ questionnaire_type }) => ({
    ...{ questionnaire_type, questionnaire_problem_id: questionnaire_type },
    answer: questionnaire_type === 1 ? 7 : [2, 7],
  }))
  expect(readAnswers(asked, earlier)).toEqual({ 1: '', 2: [2] })
})

// Spaces alone don't answer a required question. The minimum of 2 binds only once something is
// chosen, so an optional question left empty raises no objection.
it.each<[Partial<QuestionnaireProblem>, unknown, string | undefined]>([
  [{ questionnaire_problem_required: 1 }, [], '爱好 必填'],
  [{ questionnaire_type: 3, questionnaire_problem_required: 1 }, '  ', '爱好 必填'],
  [{ questionnaire_problem_elected_limit: 1, questionnaire_problem_min_elected: 2 }, [1], '爱好 最少选 2 项'],
  [{ questionnaire_problem_elected_limit: 1, questionnaire_problem_min_elected: 2 }, [], undefined],
])('says what keeps answers from being sent: %j, %j', (more, given, text) =>
  expect(objectionToAnswers([problem(more)], { 3: given } as QuestionnaireAnswers)?.text).toBe(text),
)

it('leaves out settings that do not apply', () => {
  // Range 1 is open to anybody, yet staff, reminders and an end time are still held from earlier
  // choices.
  const held = {
    range: 1,
    all_staff: 0,
    staff_ids: '1',
    depart_ids: '2',
    platform_push: 1,
    internal_push: 1,
    write_limit: 1,
    expiration: 0,
    expiration_time: '2027-01-01',
    is_modify: 0,
    is_anonymous: 0,
    visible_staff_ids: '3',
    visible_depart_ids: '',
  }
  expect(writeSettings(held)).toMatchObject({
    staff_ids: '',
    internal_push: 0,
    expiration_time: '',
    write_limit: 1,
  })
  // Inside the organization the reminder survives, but sending to everybody still blanks the
  // staff. The departments go through as they are.
  expect(writeSettings({ ...held, range: 2, all_staff: 1 })).toMatchObject({
    staff_ids: '',
    depart_ids: '2',
    internal_push: 1,
  })
})

it('keeps what is being filled in when questions come, go or are answered elsewhere', () => {
  // `before` is what had been loaded, and `answers` what the form holds now. Answer 1 differs from
  // it, so it was being filled in; answer 2 does not, although its array is another object.
  const before = { 1: '', 2: [3], 3: 'old' }
  const answers = { 1: 'half', 2: [3], 3: 'gone with its question' }
  // Untouched answer 2 takes the newer [4], 'half' stays, 3 goes with its question and 4 comes in
  // empty.
  expect(withFilled({ 1: '', 2: [4], 4: '' }, answers, before)).toEqual({ 1: 'half', 2: [4], 4: '' })
})

it('shows a form anew without taking away what is being filled in', async () => {
  const questionnaire = { problem: [problem({ questionnaire_problem_id: 1, questionnaire_type: 3 })] }
  const reply = { code: 200, msg: '', data: { questionnaire, answer: [] } }
  // Each load gets its own copy, as from a real service. With a shared object, changes made by the
  // form could leak into the next reply.
  vi.mocked(fetchQuestionnaireShow).mockImplementation(async () => structuredClone(reply) as never)
  const page = mount(FilledForm, {
    props: { id: 7, mode: 'write' },
    global: { stubs: { AnswerSheet: true } },
  })
  await flushPromises()
  // The stub has no inputs, so the test writes straight into the object that the form passes to
  // its sheet.
  const answers = page.getComponent({ name: 'AnswerSheet' }).props('answers') as QuestionnaireAnswers
  answers[1] = '写到一半'
  const record = page.getComponent({ name: 'RecordView' }).props('record') as { reload(): Promise<void> }
  await record.reload()
  await flushPromises()
  expect(answers).toEqual({ 1: '写到一半' })
})
