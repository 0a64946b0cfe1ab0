/*
 * Registers the desktop routes for questionnaires: making, releasing and sharing them, answering,
 * reminding and reading the results. One store for the forms and one for the answers are created
 * here and passed on to the seeding, the results and the routes for the phone, so all of them work
 * on the same state. A request usually finds its form through the first, which is also asked about
 * rights, and then reads or writes answers through the second. Releasing plans the job that ends a
 * form on its day, and deleting drops that job again.
 */
import { refuse } from '../frame.ts'
import { paged, paging, type Paging } from '../ground/pages.ts'
import type { House } from '../house.ts'
import { num, orDate, orMade, orNum, orText } from '../input.ts'
import { NoticeType } from '../notices/kinds.ts'
import { given, Submissions } from './answers.ts'
import { basics, type StoredQuestionnaire, problems, Questionnaires, settings } from './definitions.ts'
import { questionnairesByPhone } from './by-phone.ts'
import { BASE, QuestionnaireStatus, Range } from './kinds.ts'
import { questionnaireResults } from './results.ts'
import { seedQuestionnaires } from './seed.ts'

/**
 * 31,457,280 bytes; a file of exactly that size still passes, because the comparison below is
 * strict.
 */
const LARGEST = 30 * 1024 * 1024

/** Questions to the company and beyond, and what comes back. */
export function questionnaires(house: House) {
  const { service, people, files, notices, jobs } = house
  const { get, post, clock } = service
  const forms = new Questionnaires(house)
  const answers = new Submissions(house, forms)
  seedQuestionnaires(house, forms, answers)
  const one = { questionnaire_list_id: num }
  type Me = Parameters<typeof forms.all>[0]

  get('desktop/home.Home/Home', {}, (me) => ({
    microapplications_questionnaire_create: Number(forms.mayCreate(me)),
    microapplications_questionnaire_alluser_create: 0,
  }))
  post(`${BASE}/dropDown`, {}, (me) => [
    ...people.colleagues(me.customer_id).map(({ staff_id, real_name }) => ({
      staff_id,
      real_name,
      depart_name: real_name,
    })),
    ...people.departments(me.customer_id).map(({ depart_id, depart_name }) => ({ depart_id, depart_name })),
  ])
  post(`${BASE}/Uploadfile`, {}, (me, _input, [file]) => {
    if (!file) refuse('请选择文件')
    // The limit holds only for files that aren't images; an image of any size gets past this line.
    if (file.bytes.length > LARGEST && !file.type.startsWith('image/')) refuse('附件大小不能超过 30MB')
    const { path, full_file_path, file_name } = files.keep('forms', file, me.staff_account_id)
    return { path: `storage/${path}`, file_path: `storage/${path}`, full_file_path, file_name }
  })

  const query = {
    ...paging,
    title: orText(),
    start_time: orDate,
    end_time: orDate,
    status: orText(),
    type: orNum(),
  }
  type Query = { title: string; start_time: string; end_time: string; status: string }
  // Filters first and pages afterwards, so the pages are cut from the matches. Rows are built only
  // for the page asked for, since each row asks the answers several times.
  function listed(
    me: Me,
    these: StoredQuestionnaire[],
    time: 'create_time' | 'release_time',
    wanted: Query & Paging,
  ) {
    const title = wanted.title.trim().toLowerCase()
    // An empty filter lets everything through. The status comes as text, so '0' counts as given
    // and picks drafts, while '' picks all. The end is compared by day: with end_time
    // '2026-03-12', a stamp of '2026-03-12 09:30:00' is cut to '2026-03-12' and stays in, while
    // uncut it would sort after it.
    const found = these.filter(
      (form) =>
        form.title.toLowerCase().includes(title) &&
        (!wanted.status || form.status === Number(wanted.status)) &&
        (!wanted.start_time || form[time] >= wanted.start_time) &&
        (!wanted.end_time || form[time].slice(0, 10) <= wanted.end_time),
    )
    const { data, ...page } = paged(found, wanted)
    return { ...page, data: data.map((form) => row(me, form)) }
  }
  function row(me: Me, form: StoredQuestionnaire) {
    const { questionnaire_list_id, title, status, promoter_id, create_time, release_time } = form
    return {
      questionnaire_list_id,
      title,
      status,
      promoter_id,
      create_time,
      release_time,
      within: answers.count(form),
      filled: Number(isAnswered(me)(form)),
      is_modify: Number(!answers.closed(form, me)),
    }
  }
  const asked = (me: Me) =>
    forms.all(me, `status <> ${QuestionnaireStatus.draft}`).filter((form) => answers.isCounted(form, me))
  // Takes the person first and the form second, so that the result can be handed to filter as it
  // is.
  const isAnswered = (me: Me) => (form: StoredQuestionnaire) => Boolean(answers.last(form, me))
  const isWaiting = (me: Me) => (form: StoredQuestionnaire) =>
    form.status === QuestionnaireStatus.published && !isAnswered(me)(form)

  post(`${BASE}/MyCreateList`, query, (me, wanted) =>
    listed(
      me,
      forms.all(me).filter((form) => form.promoter_id === me.staff_id),
      'create_time',
      wanted,
    ),
  )
  get(`${BASE}/ShareMyList`, query, (me, wanted) =>
    listed(
      me,
      forms
        .all(me, `status <> ${QuestionnaireStatus.draft}`)
        .filter((form) => form.promoter_id !== me.staff_id && forms.isShared(form, me.staff_id)),
      'release_time',
      wanted,
    ),
  )
  get(`${BASE}/Collecting`, query, (me, wanted) => {
    // 1 keeps what still waits for this person and 2 what he has answered; another number, such as
    // 0, or none keeps both.
    const fits = { 1: isWaiting(me), 2: isAnswered(me) }[wanted.type] ?? (() => true)
    return listed(me, asked(me).filter(fits), 'release_time', wanted)
  })
  get(`${BASE}/WaitFill`, {}, (me) => asked(me).filter(isWaiting(me)).length)

  // save is handed over as a bare function, so it has to be bound or it would lose its store.
  post(`${BASE}/Create`, { ...basics, questionnaire_list_id: orNum() }, forms.save.bind(forms))
  post(`${BASE}/batchSetProblem`, { data: problems }, (me, { data }) => forms.setProblems(me, data))
  const edit = get(`${BASE}/ShowEdit`, one, (me, { questionnaire_list_id: id }) => {
    const form = forms.find(id)
    if (!forms.maySee(me, form)) refuse('您没有查看该表单的权限')
    // The key of the link is blanked out, because whoever may see a form needn't be its owner.
    // GetQuestionnaireUrl gives it out after asking forms.own.
    return { ...form, link_key: undefined, problem: forms.problems(id) }
  })
  post(`${BASE}/DeleteProblem`, { ...one, questionnaire_problem_id: num }, (me, problem) => {
    const { questionnaire_list_id: id, questionnaire_problem_id } = problem
    // Whether the question has answers is found out before it is removed, as the arguments are
    // evaluated first.
    forms.removeProblem(me, id, questionnaire_problem_id, answers.isAnswered(forms.own(me, id), problem))
  })
  post(`${BASE}/CopyQuestionnaire`, one, (me, { questionnaire_list_id: id }) => forms.copy(me, id))
  post(`${BASE}/Delete`, one, (me, { questionnaire_list_id: id }) => {
    // The answers go while their form can still be looked up. The job named below is set by the
    // time a request gets here.
    answers.remove(forms.own(me, id))
    forms.remove(me, id)
    end.drop(id)
  })

  const end = jobs.later('end questionnaire', (id: number) => {
    const form = forms.find(id)
    // It may have got a later end, or none.
    if (form.expiration && form.expiration_time < clock.stamp().slice(0, 10))
      forms.setStatus(form, QuestionnaireStatus.ended)
  })
  // The card is worked out from the form as it is now, so a new title or an early end shows on
  // notices sent long ago.
  notices.views.set(NoticeType.smartForm, (id, customer_id, _card, staff_account_id) => {
    const form = forms.known(Number(id))
    const staff = people.staffOf(staff_account_id, customer_id)
    if (!form || !staff) return { is_delete: 1 }
    const status = Number(Boolean(answers.last(form, staff)))
    return { content: form.title, status, closed: answers.closed(form, staff) }
  })
  /** Tells who hasn't answered yet, perhaps only those who haven't heard of it. */
  function remind(form: StoredQuestionnaire, { again = true } = {}) {
    const { questionnaire_list_id: about, title } = form
    const isNew = (staff_id: number) => !notices.hasTold(people.staff(staff_id)!, NoticeType.smartForm, about)
    const missing = answers.numbers(form).missing.map(({ staff_id }) => staff_id)
    notices.send(again ? missing : missing.filter(isNew), {
      notice_type: NoticeType.smartForm,
      title: '您有一份表单待填写',
      content: title,
      about,
    })
  }
  // This given is the rest of the input and hides the imported one, which describes the answers in
  // the Answer route.
  post(`${BASE}/Release`, { ...one, ...settings.entries }, (me, { questionnaire_list_id: id, ...given }) => {
    // Read before the release, because the old status decides below who gets a notice.
    const before = forms.own(me, id)
    // Otherwise names would appear beside answers that were given without them.
    if (before.is_anonymous && !given.is_anonymous && answers.count(before))
      refuse('已有匿名提交的答案，不能改为实名填写')
    const form = forms.release(me, id, given)
    // Another date or rule is no new questionnaire.
    if (form.internal_push && form.range === Range.company)
      remind(form, { again: before.status !== QuestionnaireStatus.published })
    // Midnight after the last day: for '2026-03-12' the job runs when the clock says 2026-03-13,
    // and only then is the date smaller than today. Without an end, a job planned by an earlier
    // release is dropped.
    if (form.expiration) end.at(`${form.expiration_time} 24:00:00`, id)
    else end.drop(id)
  })
  post(`${BASE}/GetQuestionnaireUrl`, one, (me, { questionnaire_list_id: id }) => {
    const { link_key, status } = forms.own(me, id)
    if (status === QuestionnaireStatus.draft) refuse('表单尚未发布，请先发布')
    return { url: `${service.origin}/form/?id=${id}&key=${link_key}` }
  })
  post(`${BASE}/SetShare`, { ...one, visible_staff_ids: orMade }, (me, input) =>
    forms.share(me, input.questionnaire_list_id, input.visible_staff_ids),
  )

  const times = { entry_time: orText() }
  get(`${BASE}/Show`, one, (me, { questionnaire_list_id: id }) =>
    answers.show(ofCompany(me, id), { staff_id: me.staff_id }),
  )
  post(`${BASE}/Answer`, { ...one, answer: given, ...times }, (me, input) => {
    const { questionnaire_list_id: id, answer, entry_time } = input
    answers.submit(ofCompany(me, id), { staff_id: me.staff_id }, answer, entry_time)
  })
  // A form of another company is refused in words that fit a deleted one as well.
  function ofCompany({ customer_id }: Me, id: number) {
    const form = forms.find(id)
    return form.customer_id === customer_id ? form : refuse('表单不存在或已被删除')
  }

  post(`${BASE}/NoticeStaff`, one, (me, { questionnaire_list_id: id }) => {
    const form = forms.seen(me, id)
    if (form.status !== QuestionnaireStatus.published) refuse('表单未在收集中，无法提醒')
    // Unlike a changed release, this also reaches those who have had a notice before.
    remind(form)
  })
  const statistics = questionnaireResults(house, forms, answers)
  questionnairesByPhone(house, forms, answers)
  // Sets only the status: this handler sends no notice and leaves the planned end alone.
  service.control('questionnaire', { ...one, status: num }, (_me, { questionnaire_list_id: id, status }) =>
    forms.setStatus(forms.find(id), status),
  )

  return { listed, edit, statistics }
}
