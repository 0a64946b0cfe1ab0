/*
 * Shows a questionnaire on a phone and sends its answers, for an employee with a session or a
 * visitor known by a mark in localStorage. open fetches the questionnaire and draws it, by way of
 * the draft unless it is closed; drawing fills asked with a control and its read for each
 * question, and send collects those reads. asked, staff_id, entry_time and visitor are shared, so
 * open has to come before send. orSignIn wraps both and answers an error of code -1 with the
 * sign-in view.
 */
import { draftIn } from '/draft.js'
import { boxes, placeInput, question } from '/fields.js'
import { act, call, element, handIn, make, show } from '/page.js'
import { phone } from '/session.js'
import { signInWithin } from '/sign-in.js'

/** What stands behind the link and the code of a questionnaire, with no more than it takes to answer. */
const { id, key } = Object.fromEntries(new URLSearchParams(location.search))

/** By this mark somebody is known again who has not signed in. */
const MARK = 'velqa-visitor'
function newMark() {
  const mark = crypto.randomUUID()
  localStorage.setItem(MARK, mark)
  return mark
}
let visitor = localStorage.getItem(MARK) || newMark()
/**
 * A function, because visitor changes when somebody else takes over the page.
 */
const linked = () => ({ id, key, visitor })
const ask = (name, input = {}, send = call) =>
  send(`phone/form/${name}`, { ...linked(), ...input }, phone.session?.token)

const Type = { single: 1, multiple: 2, text: 3, mobile: 4, idCard: 5, pictures: 6, region: 7, date: 8 }
const WITH_TIME = 2
/**
 * Relies on the order of the numbers in Type: 3 to 5 count as typed and show their tips as a
 * placeholder. A date, 8, doesn't, so its tips go into the hint.
 */
const isTyped = (type) => type >= Type.text && type < Type.pictures

/** One answer out of several. */
function radios(name, options, value) {
  const inputs = options.map(([one]) =>
    make('input', { type: 'radio', name, value: one, checked: one === Number(value) }),
  )
  const labels = inputs.map((input, at) => make('label', {}, [input, options[at][1]]))
  // With nothing checked, Number(undefined) is NaN and becomes ''; an option numbered 0 would read
  // as '' too.
  const read = () => Number(inputs.find(({ checked }) => checked)?.value) || ''
  return { control: make('span', { className: 'choices' }, labels), read }
}

/** How many pictures are on their way. */
let uploading = 0
/** Pictures are sent as soon as they are chosen. */
function pictures({ questionnaire_problem_max_upload: most }, paths) {
  let all = [...paths]
  const shown = make('span', { className: 'choices' })
  const status = make('small', { role: 'status' })
  // It has no name, so the draft doesn't store its files: the answer is the list of uploaded
  // paths.
  const input = make('input', { type: 'file', accept: 'image/*', multiple: most !== 1 })
  const control = make('span', { className: 'picture' }, [shown, input, status])
  function set(now) {
    all = now
    shown.replaceChildren(
      ...all.map((path) => {
        const remove = make('button', { type: 'button', className: 'link', textContent: '删除' })
        remove.addEventListener('click', () => {
          change(all.filter((one) => one !== path))
        })
        return make('span', { className: 'picture' }, [
          make('img', { src: `/${path}`, alt: '已上传的图片' }),
          remove,
        ])
      }),
    )
  }
  set(all)
  // Setting alone only redraws. A change made by script raises no event, so this one is
  // dispatched, and bubbles up to the form, where the draft listens and saves.
  function change(now) {
    set(now)
    control.dispatchEvent(new Event('change', { bubbles: true }))
  }
  async function send(file) {
    const body = new FormData()
    for (const [name, value] of Object.entries(linked())) body.set(name, value)
    body.set('file', file)
    const { path } = await call('phone/form/upload', body, phone.session?.token, (percent) => {
      status.textContent = `正在上传…${percent}%`
    })
    change([...all, path])
  }
  input.addEventListener('change', async () => {
    const chosen = [...input.files]
    input.value = ''
    // With a limit of 3, two pictures there and two more chosen, 4 > 3 turns away the whole
    // choice, not just the last one. A limit of 0 means none here.
    if (most && all.length + chosen.length > most) {
      status.textContent = `最多只能上传 ${most} 个文件，请先删除部分文件后再上传`
      return
    }
    // Counts one choice of files, however many are in it. send refuses until this is back at 0,
    // hence the finally below.
    uploading++
    try {
      for (const file of chosen) await send(file)
      status.textContent = ''
    } catch (error) {
      status.textContent = `上传失败：${error.message}`
    } finally {
      uploading--
    }
  })
  return { control, read: () => all }
}

function place(regions, { province, city, area } = {}) {
  const { control, read } = placeInput([province, city, area].filter(Boolean), regions, 3)
  const nameOf = (wanted) => regions.find(({ code }) => code === wanted)?.name ?? ''
  return {
    control,
    read() {
      const [province = '', city = '', area = ''] = read()
      const names = { province_cn: nameOf(province), city_cn: nameOf(city), area_cn: nameOf(area) }
      return { province, city, area, ...names }
    },
  }
}

function controlFor(problem, value, regions) {
  const { questionnaire_type: type, questionnaire_problem_id: name, item } = problem
  const options = item.map((one) => [one.questionnaire_problem_item_id, one.questionnaire_problem_item_name])
  if (type === Type.single) return radios(name, options, value)
  if (type === Type.multiple) {
    // A single value, a list and nothing all become a list: 5 gives [5], [5, 6] stays, undefined
    // gives []. Ids are compared as numbers, but checkboxes read as strings, so both ways are
    // converted.
    const { control, read } = boxes(options, [value || []].flat().map(Number))
    return { control, read: () => read().map(Number) }
  }
  if (type === Type.region) return place(regions, value || undefined)
  if (type === Type.pictures) return pictures(problem, [value || []].flat())
  const withTime = problem.questionnaire_problem_format === WITH_TIME
  const control =
    type === Type.text
      ? make('textarea', { rows: 4 })
      : make('input', { type: type !== Type.date ? 'text' : withTime ? 'datetime-local' : 'date' })
  // Date inputs want a T between day and time where answers have a space: '… 08:30' goes in as
  // '…T08:30', and read turns it back.
  control.value = type === Type.date ? String(value ?? '').replace(' ', 'T') : (value ?? '')
  if (isTyped(type)) control.placeholder = problem.questionnaire_problem_tips
  return { control, read: () => (type === Type.date ? control.value.replace('T', ' ') : control.value) }
}

/** What is said below a question, as where it is designed. */
function hintOf(problem) {
  const { questionnaire_type: type, questionnaire_problem_max_upload: most } = problem
  const isLimited = type === Type.multiple && problem.questionnaire_problem_elected_limit
  const { questionnaire_problem_min_elected: min, questionnaire_problem_max_elected: max } = problem
  return [
    type === Type.pictures && '只有发起人可以查看提交的文件',
    isLimited && `最少选 ${min} 项，最多选 ${max} 项。`,
    type === Type.pictures && most && `最大上传数量 ${most} 项。`,
    type === Type.mobile && '*将自动校验电话号码!',
    !isTyped(type) && problem.questionnaire_problem_tips,
  ]
    .filter(Boolean)
    .join(' ')
}
function sampleOf({ questionnaire_problem_guide: guide }) {
  if (!guide) return []
  return [make('span', { className: 'picture' }, [make('img', { src: `/${guide}`, alt: '示例' }), '示例'])]
}

/**
 * toISOString tells UTC, so the offset is taken off first to get local time: at UTC+8 it is -480
 * minutes, which adds 8 hours. The slice drops milliseconds and the Z.
 */
const stamp = () =>
  new Date(Date.now() - new Date().getTimezoneOffset() * 60_000).toISOString().slice(0, 19).replace('T', ' ')

let asked = []
let entry_time = ''
/** The employee who fills it in; 0 for a visitor. */
let staff_id = 0
const read = () => Object.fromEntries(asked.map(({ id, read }) => [id, read()]))
const draft = draftIn(element('answers'), read)

async function open() {
  const { questionnaire, answer, closed, person, is_anonymous, regions, ...writer } = await ask('show')
  staff_id = writer.staff_id
  // Opening again, as after a refused answer, keeps the first time; send empties it once the
  // answers have arrived, so that the next opening starts anew.
  entry_time ||= stamp()
  element('title').textContent = document.title = questionnaire.title
  element('describe').textContent = questionnaire.describe
  element('banner').hidden = !questionnaire.banner
  if (questionnaire.banner) element('banner').src = `/${questionnaire.banner}`
  element('closed').textContent = closed
  element('closed').hidden = !closed
  element('answers').hidden = Boolean(closed) && !answer.length
  element('asked').disabled = Boolean(closed)
  element('send').hidden = Boolean(closed)
  const known = person ? `填写人：${person}` : answer.length ? '以下是您上次填写的内容' : ''
  element('known').textContent = known && is_anonymous ? `${known}（匿名提交）` : known
  element('who').hidden = !known && !closed

  function draw(answers) {
    // The draft may draw twice in one opening, first what is stored and then his changes on top,
    // so asked is replaced as a whole together with the controls on the page.
    asked = questionnaire.problem.map((problem, at) => {
      const { questionnaire_problem_id: id, questionnaire_problem_required: must } = problem
      const control = controlFor(problem, answers[id], regions)
      const title = `${must ? '* ' : ''}${at + 1}. ${problem.questionnaire_problem_name}`
      return { id, problem, ...control, ...question(title, control.control, { hint: hintOf(problem) }) }
    })
    element('asked').replaceChildren(
      ...asked.map(({ problem, box }) =>
        make('div', { className: 'card stack' }, [...sampleOf(problem), box]),
      ),
    )
  }
  const stored = Object.fromEntries(
    answer.map(({ questionnaire_problem_id: id, questionnaire_type: type, answer }) => [
      id,
      type === Type.pictures ? answer.split(',') : answer,
    ]),
  )
  // A closed questionnaire goes round the draft, so kept changes are neither shown nor lost.
  // Otherwise the draft is named after the employee or the visitor's mark, and a visitor, with
  // staff_id 0, may be asked whether the changes are his.
  if (closed) draw(stored)
  else await draft.begin(`form ${id} ${staff_id || visitor}`, stored, draw, { isKnown: staff_id > 0 })
  show('questions')
}

async function send() {
  if (uploading) throw new Error('请等待上传完成')
  const answer = asked.map(({ id, read }) => ({ questionnaire_problem_id: id, answer: read() }))
  await ask('answer', { answer, staff_id, entry_time }, handIn)
  await draft.forget()
  entry_time = ''
  show('done')
}

/** Some questionnaires are for colleagues only. */
const orSignIn = (work) =>
  work().catch((error) => {
    if (error.code !== -1) throw error
    // Remembered before it is cleared: whoever had a session gets the error as well as the sign-in
    // view, and whoever had none just gets the view.
    const was = phone.session
    phone.session = null
    show('sign-in')
    if (was) throw error
  })

element('answers').addEventListener('submit', (event) => {
  event.preventDefault()
  void act(() =>
    orSignIn(async () => {
      try {
        await send()
      } catch (error) {
        // Looked up anew at each call, because open replaces asked and a question found earlier
        // would no longer be on the page.
        const find = () => asked.find(({ id }) => id === error.data?.question)
        // It may ask for something else since the page was opened.
        if (error.data?.question && !find()) await open()
        throw Object.assign(error, { place: find() })
      }
    }),
  )
})
/** Whoever takes over finds nothing of the one before. Only an employee can come back to what he has written. */
element('other').addEventListener('click', () =>
  act(async () => {
    phone.session = null
    visitor = newMark()
    // staff_id still tells who was here before, as only open sets it. The draft likewise goes by
    // the name it was last begun with, so the new mark doesn't keep the old visitor's changes from
    // being removed.
    if (!staff_id) await draft.forget()
    await orSignIn(open)
  }),
)
signInWithin(element('sign-in'), () => orSignIn(open))
void act(() => orSignIn(open))
