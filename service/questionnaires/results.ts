/*
 * Registers three GET calls that let a caller read what came back for one questionnaire: a page of
 * answers or the counts with a chart, the answers to a single question, and an export as a
 * workbook. Each handler gets its form from `forms.seen`, with the caller and the id, and asks
 * `answers` about that form. Work that has to be awaited is returned as an async function instead
 * of being done in the handler. The registration of the first call is handed back to whoever sets
 * this up.
 */
import { refuse } from '../frame.ts'
import { paging } from '../ground/pages.ts'
import { type SheetColumn, sheetOf, writeBook } from '../ground/workbooks.ts'
import type { House } from '../house.ts'
import { ids, num, orText, text } from '../input.ts'
import type { Submissions } from './answers.ts'
import type { Questionnaires } from './definitions.ts'
import { BASE } from './kinds.ts'

/** What came back, for whoever may look into it: as a table, in charts, question by question, and as a sheet. */
export function questionnaireResults(
  { service: { get }, files }: House,
  forms: Questionnaires,
  answers: Submissions,
) {
  const one = { questionnaire_list_id: num }
  const found = { searchName: orText(), start_time: orText(), end_time: orText() }
  const statistics = get(`${BASE}/AnswerStat`, { ...one, ...paging, type: text, ...found }, (me, input) => {
    const form = forms.seen(me, input.questionnaire_list_id)
    const { questionnaire_list_id, title, status, promoter_id, visible_staff_ids, customer_id } = form
    // Picked field by field, so whatever else the form holds stays out of the reply.
    const questionnaire = {
      questionnaire_list_id,
      title,
      status,
      promoter_id,
      visible_staff_ids,
      customer_id,
    }
    // Only 'right' gets the counts and the chart; with another type the handler goes on to the
    // table of answers.
    if (input.type === 'right') {
      const { complete, wait, count } = answers.numbers(form)
      return async () => ({
        questionnaire,
        statis: { complete, wait, count },
        chart: await answers.chart(form),
      })
    }
    const { searchName: name, start_time: from, end_time: to } = input
    // `input` goes along whole because it carries the paging fields. What the search returns
    // besides `data` becomes the page info.
    const { data, ...answer_page_info } = answers.search(form, { name, from, to }, input)
    const asked = forms.problems(questionnaire_list_id, true)
    const isMaker = forms.isMaker(me, form)
    return {
      questionnaire,
      answer: { answer: data.map((submission) => answers.row(asked, submission, isMaker)) },
      answer_page_info,
    }
  })

  get(`${BASE}/GetAnswerByProblem`, { ...one, questionnaire_problem_id: num }, (me, input) => {
    const form = forms.seen(me, input.questionnaire_list_id)
    return async () => ({
      answer: await answers.to(form, input.questionnaire_problem_id, forms.isMaker(me, form)),
    })
  })

  get(`${BASE}/ExportAnswer`, { ...one, answer_id: ids }, (me, { questionnaire_list_id: id, answer_id }) => {
    const form = forms.seen(me, id)
    const parts = answers.inParts(form, answer_id)
    // The first part is fetched ahead of everything else, so an export without answers is refused
    // before a workbook is begun.
    const first = parts.next()
    if (first.done) refuse('暂无可导出的数据')
    const asked = forms.problems(id, true)
    const isMaker = forms.isMaker(me, form)
    type Answered = (typeof first.value)[number]
    type Line = { who: ReturnType<typeof answers.who>; time: string; cells: string[] }
    const lineOf = (one: Answered): Line => ({
      who: answers.who(form, one),
      time: one.submission_time,
      cells: answers.row(asked, one, isMaker).map((cell) => cell.answer_value_cn),
    })
    // The first part has already left the iterator, so it has to be yielded by hand; the loop goes
    // on with the second. Since `parts` can't be rewound, this is good for one pass only.
    function* rows() {
      yield first.value!.map(lineOf)
      for (const part of parts) yield part.map(lineOf)
    }
    // Three fixed columns, then one for each question in the order of `asked`. The cells were
    // built from the same list, so the third question has `at` 2, reads `cells[2]` and stands in
    // the sixth column. Both must keep using one list.
    const columns: SheetColumn<Line>[] = [
      { title: '提交人', value: ({ who }) => who.real_name },
      { title: '部门', value: ({ who }) => who.depart_name },
      { title: '提交时间', value: ({ time }) => time, width: 20 },
      ...asked.map(({ questionnaire_problem_name: title }, at) => ({
        ...{ title, width: 24 },
        value: ({ cells }: Line) => cells[at],
      })),
    ]
    // `rows()` is lazy, so the remaining parts are read only as the book is being written.
    const make = files.made(me, () =>
      writeBook(form.title, [sheetOf({ name: form.title, columns, rows: rows() })]),
    )
    return async () => (await make()).path
  })

  return statistics
}
