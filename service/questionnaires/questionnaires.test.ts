/*
 * Drives the questionnaires through their routes, as a desktop, a phone or a visitor behind a link
 * would, and reads the outcome back through other routes. Each test opens a house of its own, so
 * nothing carries over between them. The helper open gives a maker, two colleagues and functions
 * that create, release and answer a form of three questions; openPictures builds on it for a form
 * with one question for pictures. Time passes only where a test moves the clock of the house, and
 * the tests about ending rely on that.
 */
import { expect, it } from 'vitest'
import { handleCall } from '../reply.ts'
import { asking, openTestHouse, type TestPerson } from '../testing.ts'
import { Questionnaires } from './definitions.ts'

const path = (name: string) => `desktop/questionnaire.Questionnaire/${name}`
type Row = Record<string, number | string>
interface Problem {
  questionnaire_problem_id: number
  item: Row[]
}

function open() {
  const house = openTestHouse({ control: true })
  const [maker, chen, wang] = [house.as(5), house.as(3), house.as(4)]
  const ask = asking(path)
  const question = { questionnaire_problem_id: '', questionnaire_problem_required: 1 }
  /** Both ways to choose, and a mobile number. */
  async function make(settings: object = {}) {
    // The order matters: the questions need the id that Create gives, and the release comes last
    // so that it finds them in place.
    const { questionnaire_list_id: id } = await ask<Row>(maker, 'Create', { title: '满意度' })
    // An empty id marks a choice as new. The ids come back from batchSetProblem, and the tests
    // answer with those.
    const items = ['好', '一般', '差'].map((questionnaire_problem_item_name) => ({
      questionnaire_problem_item_name,
      questionnaire_problem_item_id: '',
    }))
    // The first question is required and takes one choice. The second is optional, but whoever
    // answers it must pick at least two, and it gets a fourth choice for anything else. The third
    // is an optional mobile number.
    const questions = [
      { questionnaire_type: 1, questionnaire_problem_item: JSON.stringify(items) },
      {
        questionnaire_type: 2,
        questionnaire_problem_item: JSON.stringify(items),
        questionnaire_problem_other_options: 1,
        questionnaire_problem_elected_limit: 1,
        questionnaire_problem_min_elected: 2,
        questionnaire_problem_required: 0,
      },
      { questionnaire_type: 4, questionnaire_problem_item: '', questionnaire_problem_required: 0 },
    ]
    // The question's own fields are spread after the shared ones, so a required of 0 wins over the
    // default of 1.
    const data = questions.map((one, at) => ({
      ...question,
      ...one,
      questionnaire_list_id: id,
      questionnaire_problem_sort: at + 1,
      questionnaire_problem_name: `第${at + 1}题`,
    }))
    const problems = await ask<Problem[]>(maker, 'batchSetProblem', { data })
    // The settings come last and can replace the range and the people, as the tests for everybody
    // and for all staff do.
    const release = {
      questionnaire_list_id: id,
      range: 2,
      staff_ids: `${chen.staff_id},${wang.staff_id}`,
      ...settings,
    }
    // Posted and checked here, so that a refused release fails at once and not as some odd count
    // later on.
    expect(await maker.post(path('Release'), release)).toMatchObject({ code: 200 })
    return { id, problems }
  }
  // Matches answers to questions by position and sends '' for each one left out. It returns the
  // whole reply without judging it, since many tests want a refusal.
  const answer = (who: TestPerson, id: unknown, problems: Problem[], given: unknown[]) =>
    who.post(path('Answer'), {
      questionnaire_list_id: id,
      answer: JSON.stringify(
        problems.map(({ questionnaire_problem_id }, at) => ({
          questionnaire_problem_id,
          answer: given[at] ?? '',
        })),
      ),
    })
  // Turns positions into the ids of choices. Spread into the list of answers, chosen(one, 0) gives
  // a single id for the first question; left unspread, chosen(several, 0, 1) is the array that a
  // question with several choices takes.
  const chosen = ({ item }: Problem, ...at: number[]) =>
    at.map((one) => item[one]!.questionnaire_problem_item_id)
  const one = (id: unknown) => ({ questionnaire_list_id: id })
  interface Statistics {
    statis: { complete: number; wait: number; count: number }
    chart: { questionnaire_problem_name: string; item: { count: number }[] }[]
  }
  const statistics = (id: unknown) =>
    ask<Statistics>(maker, 'AnswerStat', { ...one(id), type: 'right' }, 'get')
  /** What the person's notice says of a questionnaire. */
  async function notice(who: TestPerson, id: unknown) {
    const { data } = await who.get('desktop/staff.Message/systemRemindListNew', { remind_type: 13 })
    const { list } = data as { list: { data: Row[] } }
    // Undefined if the person has no notice of this form.
    return list.data.find(({ questionnaire_list_id }) => questionnaire_list_id === id)
  }
  return { house, maker, chen, wang, ask, make, answer, chosen, one, statistics, notice }
}

it('asks whom it is for, counts who has answered, and reminds the others', async () => {
  const { house, maker, chen, wang, ask, make, answer, chosen } = open()
  const waiting = () => ask<number>(chen, 'WaitFill', {}, 'get')
  // The house may come with forms that wait for the same person, so the test compares with this
  // number and not with zero.
  const before = await waiting()
  const { id, problems } = await make({ write_limit: 1, internal_push: 1 })
  expect(await waiting()).toBe(before + 1)
  expect(house.badges.of(wang).message_num).toBeGreaterThan(0)
  const [one, several] = problems as [Problem, Problem]
  // Four choices although only three were sent: the one for anything else is put at the end, at
  // position 3.
  expect(several.item.at(-1)).toMatchObject({
    questionnaire_problem_item_name: '其他',
    questionnaire_problem_item_is_other_options: 1,
  })

  // In turn: nothing at all, one choice where two are needed, a choice that belongs to the other
  // question, and a number that is too short. None of these may be stored, or the good answer
  // below would already be one too many.
  for (const [given, msg] of [
    [[], '第1题 必填'],
    [[...chosen(one, 0), chosen(several, 1)], '第2题：最少选2项'],
    [[...chosen(several, 0)], '第1题：选项已变更，请重新选择'],
    [[...chosen(one, 0), '', '12'], '第3题：电话号码格式不正确'],
  ] as const)
    expect(await answer(chen, id, problems, [...given])).toMatchObject({ code: 422, msg })
  // Positions 0 and 3 are two choices, just enough for the minimum, and the second of them is the
  // added one.
  const good = [...chosen(one, 0), chosen(several, 0, 3), '13800000003']
  expect(await answer(house.as(2), id, problems, good)).toMatchObject({ msg: '您不在该表单的填写范围内' })
  expect(await answer(chen, id, problems, good)).toMatchObject({ code: 200 })
  // The form takes one answer from each person and allows no changes, so the same answer is
  // refused the second time.
  expect(await answer(chen, id, problems, good)).toMatchObject({ msg: '您已填写过该表单' })
  expect(await waiting()).toBe(before)

  const stat = await ask<{ statis: object; chart: { item: object[] }[] }>(
    maker,
    'AnswerStat',
    { questionnaire_list_id: id, type: 'right' },
    'get',
  )
  // Two were asked and one has answered: 1 complete and 1 waiting make 2. In the second chart, the
  // picks at positions 0 and 3 give 1, 0, 0, 1.
  expect(stat.statis).toEqual({ complete: 1, wait: 1, count: 2 })
  expect(stat.chart[1]!.item).toMatchObject([{ count: 1 }, { count: 0 }, { count: 0 }, { count: 1 }])
  // Having been asked and having answered gives no right to the results.
  for (const name of ['AnswerStat', 'ExportAnswer'])
    expect(await chen.get(path(name), { questionnaire_list_id: id, type: 'right' })).toMatchObject({
      msg: '您没有查看统计的权限',
    })
  // Sharing puts the form on the colleague's list, where within is the number of answers so far.
  await ask(maker, 'SetShare', { questionnaire_list_id: id, visible_staff_ids: String(chen.staff_id) })
  expect((await ask<{ data: Row[] }>(chen, 'ShareMyList', {}, 'get')).data).toMatchObject([
    { title: '满意度', within: 1 },
  ])
})

it('asks nobody anew because its rules have changed, but whoever it is for now as well', async () => {
  const { house, maker, wang, ask, make } = open()
  const { id } = await make({ internal_push: 1 })
  const lin = house.as(2)
  const numbers = () => [wang, lin].map((one) => house.badges.of(one).message_num!)
  const [his, hers] = numbers() as [number, number]
  // The second release leaves out one colleague, keeps another and adds a third. The one kept has
  // had a notice and gets no new one; the one added gets her first.
  const range = { range: 2, staff_ids: `${wang.staff_id},${lin.staff_id}` }
  await ask(maker, 'Release', { questionnaire_list_id: id, ...range, internal_push: 1, is_modify: 1 })
  expect(numbers()).toEqual([his, hers + 1])
  // A reminder by hand goes to everybody who hasn't answered, so both numbers rise by one: his to
  // one more than at the start, hers to two more.
  await ask(maker, 'NoticeStaff', { questionnaire_list_id: id })
  expect(numbers()).toEqual([his + 1, hers + 2])
})

it('names nobody in an anonymous one, and lets each change his own answer', async () => {
  const { maker, chen, ask, make, answer, chosen } = open()
  const { id, problems } = await make({ is_anonymous: 1, is_modify: 1, write_limit: 1 })
  const [one] = problems as [Problem]
  await answer(chen, id, problems, chosen(one, 0))
  // With changes allowed, a second answer replaces the first, even though the limit is one.
  expect(await answer(chen, id, problems, chosen(one, 1))).toMatchObject({ code: 200 })
  // The person himself still finds his answer, and it is the later one.
  const own = await ask<{ answer: object[] }>(chen, 'Show', { questionnaire_list_id: id }, 'get')
  expect(own.answer).toMatchObject([{ answer: chosen(one, 1)[0] }])

  const rows = (searchName = '') =>
    ask<{ answer: { answer: object[][] } }>(
      maker,
      'AnswerStat',
      { questionnaire_list_id: id, type: 'left', searchName },
      'get',
    )
  const all = await rows()
  expect(all.answer.answer).toMatchObject([[{ answer_value_cn: '一般' }, {}, {}]])
  // Searches the whole reply as text, so the name can't slip through in a field that nobody
  // thought of.
  expect(JSON.stringify(all)).not.toContain('陈思雨')
  // A search by name has to come back empty, or the maker could learn who has answered by trying
  // names.
  expect((await rows('陈')).answer.answer).toEqual([])
  const { questionnaire_problem_id } = one
  const details = { questionnaire_list_id: id, questionnaire_problem_id }
  expect(await ask(maker, 'GetAnswerByProblem', details, 'get')).toMatchObject({
    answer: [{ real_name: '匿名', staff_id: '', depart_name: '', code: '' }],
  })
})

it('keeps the answers to a choice that was taken out, and ends on its day', async () => {
  const { house, maker, chen, ask, make, answer, chosen } = open()
  // A second form that ends a day earlier. Its end falls due while the one under test must stay
  // open.
  await make({ expiration: 1, expiration_time: '2026-03-11' })
  const { id, problems } = await make({ expiration: 1, expiration_time: '2026-03-12' })
  const [one] = problems as [Problem]
  // Without a limit, one person may answer twice; the chart below still counts him once.
  for (let times = 0; times < 2; times++) await answer(chen, id, problems, chosen(one, 2))
  // Sending only the first two choices takes out the third, which is the one that was answered.
  await ask(maker, 'batchSetProblem', {
    data: [{ ...one, questionnaire_problem_item: JSON.stringify(one.item.slice(0, 2)) }],
  })
  const { chart } = await ask<{ chart: { item: object[] }[] }>(
    maker,
    'AnswerStat',
    { questionnaire_list_id: id, type: 'right' },
    'get',
  )
  // The choice that was taken out stays in the chart, because an answer points to it.
  expect(chart[0]!.item).toMatchObject([
    { count: 0 },
    { count: 0 },
    { questionnaire_problem_item_name: '差', count: 1 },
  ])
  // The last day still belongs to the form: an answer on the 12th is taken, and one on the 13th is
  // refused.
  house.to('2026-03-12')
  expect(await answer(house.as(4), id, problems, chosen(one, 0))).toMatchObject({ code: 200 })
  house.to('2026-03-13')
  expect(await answer(house.as(4), id, problems, chosen(one, 0))).toMatchObject({
    msg: '表单已结束，无法提交',
  })

  const { questionnaire_list_id } = await ask<Row>(maker, 'CopyQuestionnaire', { questionnaire_list_id: id })
  const copy = await ask<{ status: number; problem: Problem[] }>(
    maker,
    'ShowEdit',
    { questionnaire_list_id },
    'get',
  )
  // The copy is a draft again. It has 2 choices in the first question, as the one taken out isn't
  // copied, 4 in the second with the added one, and none for the mobile number.
  expect([copy.status, copy.problem.map(({ item }) => item.length)]).toEqual([0, [2, 4, 0]])
  await ask(maker, 'Delete', { questionnaire_list_id: id })
  expect(await chen.get(path('Show'), { questionnaire_list_id: id })).toMatchObject({ code: 422 })
})

it('keeps what was answered to a question that is taken out', async () => {
  const { maker, chen, ask, make, answer, chosen, one, statistics } = open()
  const { id, problems } = await make({ is_modify: 1, write_limit: 1 })
  const [first, second, third] = problems as [Problem, Problem, Problem]
  await answer(chen, id, problems, [...chosen(first, 0), chosen(second, 0, 1)])
  // Both go, but only the second has been answered, and that decides what is left of them below.
  for (const { questionnaire_problem_id } of [second, third])
    await ask(maker, 'DeleteProblem', { ...one(id), questionnaire_problem_id })
  const { questionnaire } = await ask<{ questionnaire: { problem: Problem[] } }>(chen, 'Show', one(id), 'get')
  expect(questionnaire.problem).toMatchObject([{ questionnaire_problem_name: '第1题' }])

  // Whoever changes his answer to the others leaves that one as it was.
  expect(await answer(chen, id, [first], chosen(first, 1))).toMatchObject({ code: 200 })
  // The first question has moved from position 0 to position 1. The second keeps both picks
  // although the new answer didn't mention it, and the third is missing because nobody had
  // answered it.
  const { chart } = await statistics(id)
  expect(
    chart.map(({ questionnaire_problem_name: name, item }) => [name, item.map(({ count }) => count)]),
  ).toEqual([
    ['第1题', [0, 1, 0]],
    ['第2题', [1, 1, 0, 0]],
  ])
  const { answer: rows } = await ask<{ answer: object }>(
    maker,
    'AnswerStat',
    { ...one(id), type: 'left' },
    'get',
  )
  expect(rows).toMatchObject({ answer: [[{ answer_value_cn: '一般' }, { answer_value_cn: '好、一般' }]] })
  const details = { ...one(id), questionnaire_problem_id: second.questionnaire_problem_id }
  expect(await ask(maker, 'GetAnswerByProblem', details, 'get')).toMatchObject({
    answer: [{ answer_value_cn: '好、一般' }],
  })
  // Another window of its maker still shows it.
  const again = { ...second, questionnaire_problem_item: '', questionnaire_problem_name: '第2题' }
  // A window opened before the removal still sends the old id. It is refused by the question's
  // name, and the question doesn't come back.
  expect(await maker.post(path('batchSetProblem'), { data: [again] })).toMatchObject({
    msg: '题目“第2题”已被删除，请刷新后重试',
  })
})

it('counts people, each once, and keeps what stood at the end', async () => {
  const { house, maker, chen, wang, ask, make, answer, chosen, one, statistics } = open()
  const { people } = house
  const ends = { expiration: 1, expiration_time: '2026-03-12' }
  const { id, problems } = await make({ all_staff: 1, staff_ids: '', ...ends })
  const [first] = problems as [Problem]
  // Taken from the form itself, so the expectations below don't depend on how many people the
  // house starts with.
  const { count } = (await statistics(id)).statis
  for (let times = 0; times < 3; times++) await answer(chen, id, problems, chosen(first, 0))
  // Puts the totals beside the count of the first choice, so that both are seen to stay the same
  // together.
  const stands = async () => {
    const { statis, chart } = await statistics(id)
    return [statis, chart[0]!.item[0]!.count]
  }
  const { customer_id } = people.staff(chen.staff_id)!
  // Type 0 filters neither by waiting nor by answered, so this tells only whether the form is
  // meant for the person.
  const asked = async (who: TestPerson) => {
    const { data } = await ask<{ data: Row[] }>(who, 'Collecting', { type: 0 }, 'get')
    return data.some(({ questionnaire_list_id }) => questionnaire_list_id === id)
  }
  const hire = (mobile: string) =>
    people.join(people.addAccount({ mobile, real_name: '新人' }), customer_id, '2026-03-12')
  // As long as it runs, it is for those who come, too, and nobody waits for who has gone.
  hire('13900000001')
  // Three answers from one person count as 1. With a count of 10 at first, the newcomer makes it
  // 11: 1 complete and 10 waiting.
  expect(await stands()).toEqual([{ complete: 1, wait: count, count: count + 1 }, 1])
  people.leave(chen.staff_id)
  people.leave(wang.staff_id)
  // Both have left, but the one who had answered still counts as complete; only the other stops
  // being waited for. In the same example, 11 becomes 10: 1 complete and 9 waiting.
  const atTheEnd = [{ complete: 1, wait: count - 1, count }, 1]
  expect(await stands()).toEqual(atTheEnd)

  // From here on the form has ended. Neither somebody who joins nor somebody who leaves may change
  // its numbers or whom it was for.
  house.to('2026-03-13')
  hire('13800000099')
  expect(await stands()).toEqual(atTheEnd)
  expect([await asked(house.as(2)), await asked(house.as(99))]).toEqual([true, false])
  people.leave(house.as(2).staff_id)
  expect(await stands()).toEqual(atTheEnd)

  // A state of before has nobody written down.
  house.service.db
    .exec(`DROP TABLE questionnaire_asked; ALTER TABLE questionnaire_problems DROP COLUMN is_gone;
    UPDATE schema_steps SET seen = 3 WHERE module = 'questionnaires'`)
  // The step counter was set back above, so making the store anew has to bring back the table and
  // the column before anything can be counted.
  new Questionnaires(house)
  // With nobody written down, the colleague who left after the end is missing too: one less than
  // atTheEnd, both in waiting and in all.
  expect((await stands())[0]).toEqual({ complete: 1, wait: count - 2, count: count - 1 })

  // Published anew, it asks whoever is there now.
  await ask(maker, 'Release', { ...one(id), range: 2, all_staff: 1 })
  // The person hired after the end wasn't asked before; the new release includes him.
  expect(await asked(house.as(99))).toBe(true)
})

it('says at once when nobody, or not this person, can fill it in any more', async () => {
  const { maker, chen, wang, ask, make, answer, chosen, one, notice } = open()
  const { id, problems } = await make({ internal_push: 1, is_modify: 1 })
  const [first] = problems as [Problem]
  // An empty text means that the form can be filled in, any other text says why not, and undefined
  // means that the reply had no data.
  const shown = async (who: TestPerson) =>
    ((await who.get(path('Show'), one(id))).data as { closed: string } | null)?.closed
  expect([await shown(chen), await shown(wang)]).toEqual(['', ''])
  expect(await notice(wang, id)).toMatchObject({ status: 0, closed: '' })
  await answer(chen, id, problems, chosen(first, 0))

  const NOT_MEANT = '您不在该表单的填写范围内'
  const release = { ...one(id), range: 2, is_modify: 1 }
  // Released to the maker alone, so neither colleague is meant any longer: one has answered and
  // the other hasn't.
  await ask(maker, 'Release', { ...release, staff_ids: String(maker.staff_id) })
  expect(await notice(wang, id)).toMatchObject({ status: 0, closed: NOT_MEANT })
  // Whoever has answered nothing is turned away altogether, while the other may still open the
  // form to read what he wrote.
  expect(await wang.get(path('Show'), one(id))).toMatchObject({ msg: NOT_MEANT })
  expect(await chen.get(path('ShowEdit'), one(id))).toMatchObject({ msg: '您没有查看该表单的权限' })
  // What somebody has answered stays his to read, and counts.
  expect(await shown(chen)).toBe(NOT_MEANT)
  // Changes are allowed by the form, but being left out counts for more.
  expect(await answer(chen, id, problems, chosen(first, 1))).toMatchObject({ msg: NOT_MEANT })
  const { data } = await ask<{ data: Row[] }>(chen, 'Collecting', { type: 2 }, 'get')
  expect(data).toMatchObject([{ questionnaire_list_id: id, filled: 1, is_modify: 0 }])

  await ask(maker, 'Release', { ...release, staff_ids: `${chen.staff_id},${wang.staff_id}` })
  expect(await shown(wang)).toBe('')
  // Status 3 is ended. Both were asked again just before, so the reason they get now is the end
  // and no longer the range.
  await maker.post('control/questionnaire', { ...one(id), status: 3 })
  const ENDED = '表单已结束，无法提交'
  expect(await notice(wang, id)).toMatchObject({ status: 0, closed: ENDED })
  expect([await shown(wang), await shown(chen)]).toEqual([ENDED, ENDED])
  expect(await maker.post(path('NoticeStaff'), one(id))).toMatchObject({ msg: '表单未在收集中，无法提醒' })
  const waiting = await ask<{ total: number }>(wang, 'Collecting', { type: 1 }, 'get')
  // The list of what waits and the number beside it must agree, also right after a form has ended
  // and left both.
  expect(waiting.total).toBe(await ask(wang, 'WaitFill', {}, 'get'))
  expect(await notice(chen, id)).toMatchObject({ status: 1 })
})

it('lets whoever has the link answer, if it is for everybody', async () => {
  const { house, maker, ask, make, chosen } = open()
  const { id, problems } = await make({ range: 1 })
  const { url } = await ask<{ url: string }>(maker, 'GetQuestionnaireUrl', { questionnaire_list_id: id })
  const key = new URL(url).searchParams.get('key')
  const { routes } = house.service
  // Runs the route with null in place of a person, as for a visitor who isn't signed in, and with
  // no files.
  const call = (name: string, input: object) => routes.get(`POST phone/form/${name}`)!.run(null, input, [])
  await expect(call('show', { id, key: 'guessed' })).rejects.toThrow('链接已失效')
  // The right link opens the form to anybody, but the desktop route still refuses somebody from
  // another company.
  const elsewhere = await house.as(41).get(path('Show'), { questionnaire_list_id: id })
  expect(elsewhere.msg).toBe('表单不存在或已被删除')
  expect(await call('show', { id, key })).toMatchObject({ result: { questionnaire: { title: '满意度' } } })
  const [one] = problems as [Problem]
  const answer = [{ questionnaire_problem_id: one.questionnaire_problem_id, answer: chosen(one, 0)[0] }]
  // Whoever presses again because he heard no answer sends the same number.
  const [first, second] = [crypto.randomUUID(), crypto.randomUUID()]
  // Three calls but only two different numbers, so two answers are stored.
  for (const call_number of [first, first, second]) await call('answer', { id, key, answer, call_number })
  const { statis } = await ask<{ statis: object }>(
    maker,
    'AnswerStat',
    { questionnaire_list_id: id, type: 'right' },
    'get',
  )
  // Nobody in particular is awaited when the form is for everybody, so wait is 0 and count is just
  // the number of answers.
  expect(statis).toEqual({ complete: 2, wait: 0, count: 2 })
})

it('takes no answer that nobody can read, and counts what was stored of such as none', async () => {
  const { house, maker, chen, ask, make, answer, chosen } = open()
  const { id, problems } = await make({ is_modify: 1 })
  // An object whose toString is no function throws when it is made into text. It is sent both bare
  // and inside an array, and must be refused as bad input before anything tries to convert it.
  for (const given of [{ toString: 1 }, [{ toString: 1 }]])
    expect(await answer(chen, id, problems, [given])).toMatchObject({ code: 400 })
  const [one] = problems as [Problem]
  await answer(chen, id, problems, chosen(one, 0))
  const stored = Object.fromEntries(
    problems.map(({ questionnaire_problem_id }) => [questionnaire_problem_id, [{ toString: 1 }]]),
  )
  // Writes the same kind of value past the checks and under every question, so that reading has to
  // cope with it as well.
  house.service.db.prepare('UPDATE questionnaire_answers SET answers = ?').run(JSON.stringify(stored))
  for (const type of ['left', 'right'])
    await ask(maker, 'AnswerStat', { questionnaire_list_id: id, type }, 'get')
})

it('knows a colleague behind the link of a questionnaire that is for the company only', async () => {
  const { house, maker, chen, wang, ask, make, chosen, notice: noticeOf } = open()
  const { id, problems } = await make({ internal_push: 1 })
  const { url } = await ask<{ url: string }>(maker, 'GetQuestionnaireUrl', { questionnaire_list_id: id })
  const link = { id, key: new URL(url).searchParams.get('key') }
  const show = { method: 'POST', path: 'phone/form/show', input: link }
  // For a company form the key alone isn't enough: without a person behind the call, the answer is
  // to sign in first.
  expect(await handleCall(house, show)).toMatchObject({ code: -1, msg: '请先登录' })
  expect(await chen.post('phone/form/show', link)).toMatchObject({ code: 200 })
  const [one] = problems as [Problem]
  const answer = [{ questionnaire_problem_id: one.questionnaire_problem_id, answer: chosen(one, 0)[0] }]
  const notice = () => noticeOf(chen, id)
  expect(await notice()).toMatchObject({ is_read: 0 })
  // What a colleague has written on the same phone isn't hers.
  const { staff_id } = wang
  // The page names one colleague while another is signed in. The answer is refused instead of
  // being stored under either name.
  expect(await chen.post('phone/form/answer', { ...link, answer, staff_id })).toMatchObject({ code: -1 })
  expect(await chen.post('phone/form/answer', { ...link, answer })).toMatchObject({ code: 200 })
  // Answering through the link also settles the notice: it is now read, and its status says
  // answered.
  expect(await notice()).toMatchObject({ is_read: 1, status: 1 })
  // What was handed in by phone is found on the desktop too, as it belongs to the same person.
  expect(
    (await ask<{ answer: unknown[] }>(chen, 'Show', { questionnaire_list_id: id }, 'get')).answer,
  ).toHaveLength(1)
  // One that is gone asks nobody any more.
  await ask(maker, 'Delete', { questionnaire_list_id: id })
  expect(await notice()).toMatchObject({ is_delete: 1 })
})

/** A question for pictures, and the page behind its link. */
async function openPictures(settings: object = {}) {
  const opened = open()
  const { house, maker, ask } = opened
  const { questionnaire_list_id: id } = await ask<Row>(maker, 'Create', { title: '证件' })
  const question = { questionnaire_list_id: id, questionnaire_problem_required: 1 }
  const data = [{ ...question, questionnaire_type: 6, questionnaire_problem_name: '照片' }]
  const [problem] = await ask<[Problem]>(maker, 'batchSetProblem', { data })
  await ask(maker, 'Release', { questionnaire_list_id: id, range: 1, ...settings })
  const { url } = await ask<{ url: string }>(maker, 'GetQuestionnaireUrl', { questionnaire_list_id: id })
  const link = { id, key: new URL(url).searchParams.get('key') }
  // The bytes are no real picture; what the tests vary is the type that is declared.
  const picture = { name: '图.png', type: 'image/png', bytes: Buffer.from('png') }
  const { questionnaire_problem_id } = problem
  /** As somebody whom only a mark in his browser tells from others. */
  const visit = async (visitor: string, name: string, input: object = {}, files?: (typeof picture)[]) =>
    (await handleCall(house, {
      method: 'POST',
      path: `phone/form/${name}`,
      input: { ...link, visitor, ...input },
      files,
    }))!
  // The upload comes first, because the answer may name only the path that it gave back. The path
  // is returned as well, so that a test can look for the file later.
  const send = async (visitor: string) => {
    const { data } = await visit(visitor, 'upload', {}, [picture])
    const { path } = data as { path: string }
    const answer = [{ questionnaire_problem_id, answer: [path] }]
    return { path, reply: await visit(visitor, 'answer', { answer }) }
  }
  return { ...opened, id, problem, picture, visit, send }
}

it('knows people from outside by a mark, and tells them at once when nothing can be handed in', async () => {
  const { visit, send, ask, maker, id, house } = await openPictures({ write_limit: 1 })
  const shown = async (visitor: string) => (await visit(visitor, 'show')).data
  expect(await shown('a')).toMatchObject({ closed: '', answer: [], person: '' })
  const { path } = await send('a')
  // An empty answer would also miss the required question, so this message shows that the limit is
  // looked at first.
  expect(await visit('a', 'answer', { answer: [] })).toMatchObject({ msg: '您已填写过该表单' })
  expect(await shown('a')).toMatchObject({ closed: '您已填写过该表单', answer: [{ answer: path }] })
  // The limit holds for each mark by itself, so a second visitor starts with an open form.
  expect(await shown('b')).toMatchObject({ closed: '', answer: [] })
  expect((await send('b')).reply).toMatchObject({ code: 200 })
  await maker.post('control/questionnaire', { questionnaire_list_id: id, status: 3 })
  expect(await shown('c')).toMatchObject({ closed: '表单已结束，无法提交' })
  // There is no file in this call either; that the form has ended is what gets reported.
  expect(await visit('c', 'upload', {}, [])).toMatchObject({ msg: '表单已结束，无法提交' })
  await ask(maker, 'Delete', { questionnaire_list_id: id })
  // Deleting the form also removes the pictures that were handed in with it.
  expect(house.files.find(path)).toBeUndefined()
})

it('shows pictures to who made it only, and takes none that lie elsewhere', async () => {
  const { visit, send, ask, maker, chen, id, problem, picture } = await openPictures()
  const { questionnaire_problem_id } = problem
  // A path that didn't come from an upload is refused, even if it looks like the address of a
  // picture.
  const elsewhere = [{ questionnaire_problem_id, answer: ['https://a.example/seen.png'] }]
  expect(await visit('a', 'answer', { answer: elsewhere })).toMatchObject({
    msg: '照片：图片已失效，请重新上传',
  })
  expect(await visit('a', 'upload', {}, [{ ...picture, type: 'text/html' }])).toMatchObject({
    msg: '只能上传图片',
  })
  const { path } = await send('a')
  await ask(maker, 'SetShare', { questionnaire_list_id: id, visible_staff_ids: String(chen.staff_id) })
  const asked = { questionnaire_list_id: id, questionnaire_problem_id }
  // The maker gets the path and a full address. The colleague it is shared with gets an empty
  // value and only the number of files.
  for (const [who, answer_value, words] of [
    [maker, path, `http://127.0.0.1/${path}`],
    [chen, '', '1个文件，仅发起人可查看'],
  ] as const) {
    const cell = { answer_value, answer_value_cn: words }
    // The list for one question and the table of all answers must show the same cell, or one would
    // give away what the other holds back.
    expect(await ask(who, 'GetAnswerByProblem', asked, 'get')).toMatchObject({ answer: [cell] })
    const table = await ask(who, 'AnswerStat', { questionnaire_list_id: id, type: 'left' }, 'get')
    expect(table).toMatchObject({ answer: { answer: [[cell]] } })
  }
})

it('takes the answer of who works here, whichever company he has open', async () => {
  const { house, ask, maker, make, chosen } = open()
  const both = house.signIn(6, 'phone')
  const here = both.staff_id
  const { id, problems } = await make({ staff_ids: String(here) })
  const { url } = await ask<{ url: string }>(maker, 'GetQuestionnaireUrl', { questionnaire_list_id: id })
  const link = { id, key: new URL(url).searchParams.get('key') }
  const { customer_id } = house.people.staff(here)!
  const other = house.people
    .companiesOf(both.staff_account_id)
    .find((company) => company.customer_id !== customer_id)!
  // Opens the other company, so the staff member now active is not the one who was asked.
  house.people.changeAccount(both.staff_account_id, { customer_id: other.customer_id })
  expect(await both.post('phone/form/show', link)).toMatchObject({ data: { person: '孙博文' } })
  const [one] = problems as [Problem]
  const answer = [{ questionnaire_problem_id: one.questionnaire_problem_id, answer: chosen(one, 0)[0] }]
  expect(await both.post('phone/form/answer', { ...link, answer })).toMatchObject({ code: 200 })
  const asked = { questionnaire_list_id: id, questionnaire_problem_id: one.questionnaire_problem_id }
  // The answer is stored under the staff id of the company that asked, not of the one that is
  // open.
  expect(await ask(maker, 'GetAnswerByProblem', asked, 'get')).toMatchObject({ answer: [{ staff_id: here }] })
})

it('is looked after by somebody else once its maker has left, under the title that it has now', async () => {
  const { house, maker, wang, ask, make, notice } = open()
  const { id } = await make({ internal_push: 1 })
  // Create with an existing id changes that form, so this only gives it another title.
  await ask(maker, 'Create', { questionnaire_list_id: id, title: '满意度调查' })
  expect(await notice(wang, id)).toMatchObject({ content: '满意度调查' })
  house.people.leave(maker.staff_id)
  const [heir] = house.people.minders(1001)
  // The last two digits of the mobile number are the number by which the test house knows a
  // person.
  const next = house.as(Number(heir!.mobile.slice(-2)))
  const { data } = await ask<{ data: Row[] }>(next, 'MyCreateList')
  expect(data[0]).toMatchObject({ questionnaire_list_id: id, promoter_id: next.staff_id })
  // Deleting works only for whoever the form counts as belonging to, so this shows that the heir
  // has full charge.
  await ask(next, 'Delete', { questionnaire_list_id: id })
})

it('is looked after by who may as long as its maker may not, or has cancelled his account', async () => {
  const { house, maker, ask, make } = open()
  const { people } = house
  const { id } = await make()
  const mine = async (who: TestPerson) =>
    (await ask<{ data: Row[] }>(who, 'MyCreateList')).data.some((one) => one.questionnaire_list_id === id)
  const [next, last] = [house.as(31), house.as(32)]
  people.changeStaff(maker.staff_id, { role: 'staff' })
  // The maker has lost the right with his new role. The form goes to the first in line only, not
  // to everybody who may.
  expect([await mine(next), await mine(last)]).toEqual([true, false])
  await next.post('desktop/staff.MyInfo/SenSmsForUnAccount', { mobile: '13800000031' })
  expect((await next.post('desktop/staff.MyInfo/UnAccount', { code: '888888' })).code).toBe(200)
  // The first in line has cancelled his account, and so the next one takes over.
  expect(await mine(last)).toBe(true)
  people.changeStaff(maker.staff_id, { role: 'personnel' })
  // The maker gets his right back and the form with it, so it was only looked after and never
  // handed over for good.
  expect([await mine(maker), await mine(last)]).toEqual([true, false])
})
