import { optional } from 'valibot'
import { type Member, refuse } from '../frame.ts'
import { regions } from '../ground/regions.ts'
import type { House } from '../house.ts'
import { num, orText, text } from '../input.ts'
import { given, type Respondent, type Submissions } from './answers.ts'
import type { Questionnaires, StoredQuestionnaire } from './definitions.ts'
import { QuestionType } from './kinds.ts'

/** The page behind the link: whoever has it may read the questions, and answer where that is open to all. */
export function questionnairesByPhone(
  { service, people, files }: House,
  forms: Questionnaires,
  answers: Submissions,
) {
  const linked = { id: num, key: text, visitor: orText() }
  type Linked = { id: number; key: string; visitor: string }
  /** The questionnaire, and who answers: the employee of the company that asks, whichever he has open. */
  function open(me: Member | null, { id, key, visitor }: Linked) {
    const form = forms.find(id)
    if (form.link_key !== key) refuse('链接已失效')
    const staff = me ? people.staffOf(me.staff_account_id, form.customer_id) : undefined
    const who: Respondent = staff ? { staff_id: staff.staff_id } : { staff_id: 0, visitor }
    if (!answers.isFor(form, who)) refuse(me ? '您不在该表单的填写范围内' : '请先登录', -1)
    return { form, who, staff }
  }
  const asks = ({ questionnaire_list_id: id }: StoredQuestionnaire, type: number) =>
    forms.problems(id).some((one) => one.questionnaire_type === type)

  service.open('POST', 'phone/form/show', linked, (me, link) => {
    const { form, who, staff } = open(me, link)
    const { questionnaire, answer, closed } = answers.show(form, who)
    return {
      questionnaire,
      // Where each answer is one more, nothing of the last belongs into the next.
      answer: closed || form.is_modify ? answer : [],
      closed,
      staff_id: who.staff_id,
      person: staff?.real_name ?? '',
      is_anonymous: form.is_anonymous,
      regions: asks(form, QuestionType.region) ? regions() : [],
    }
  })
  service.open('POST', 'phone/form/upload', linked, (me, link, [file]) => {
    const { form, who } = open(me, link)
    const closed = answers.closed(form, who)
    if (closed) refuse(closed)
    if (!asks(form, QuestionType.pictures)) refuse('该表单不收集图片')
    if (!file?.type.startsWith('image/')) refuse('只能上传图片')
    return { path: `storage/${files.keep('forms', file, me?.staff_account_id ?? 0).path}` }
  })
  service.open(
    'POST',
    'phone/form/answer',
    { ...linked, answer: given, staff_id: optional(num), entry_time: orText(), call_number: orText() },
    (me, { answer, staff_id, entry_time, ...link }) => {
      const { form, who } = open(me, link)
      // Somebody else has signed in on this phone since he wrote it, or nobody is any more.
      if (staff_id !== undefined && staff_id !== who.staff_id) refuse('登录状态已变化，请重新登录后提交', -1)
      answers.submit(form, who, answer, entry_time)
    },
  )
}
