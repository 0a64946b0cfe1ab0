import { boxes, placeInput } from '/fields.js'
import { act, call, element, handIn, make, show } from '/page.js'
import { phone } from '/session.js'

/** What stands behind the link and the code of a questionnaire, with no more than it takes to answer. */
const { id, key } = Object.fromEntries(new URLSearchParams(location.search))
const ask = (name, input = {}, send = call) =>
  send(`phone/form/${name}`, { id, key, ...input }, phone.session?.token)

const Type = { single: 1, multiple: 2, text: 3, pictures: 6, region: 7, date: 8 }
const WITH_TIME = 2
const isTyped = (type) => type >= Type.text && type < Type.pictures

/** One answer out of several. */
function radios(name, options) {
  const inputs = options.map(([value]) => make('input', { type: 'radio', name, value }))
  const labels = inputs.map((input, at) => make('label', {}, [input, options[at][1]]))
  const read = () => Number(inputs.find(({ checked }) => checked)?.value) || ''
  return { control: make('span', { className: 'choices' }, labels), read }
}

function controlFor(problem, regions) {
  const { questionnaire_type: type, questionnaire_problem_id: name, item } = problem
  const options = item.map((one) => [one.questionnaire_problem_item_id, one.questionnaire_problem_item_name])
  if (type === Type.single) return radios(name, options)
  if (type === Type.multiple) {
    const { control, read } = boxes(options, [])
    return { control, read: () => read().map(Number) }
  }
  if (type === Type.region) {
    const { control, read } = placeInput([], regions, 3)
    const nameOf = (wanted) => regions.find(({ code }) => code === wanted)?.name ?? ''
    return {
      control,
      read() {
        const [province = '', city = '', area = ''] = read()
        return {
          province,
          province_cn: nameOf(province),
          city,
          city_cn: nameOf(city),
          area,
          area_cn: nameOf(area),
        }
      },
    }
  }
  if (type === Type.pictures)
    return {
      control: make('span', { className: 'quiet', textContent: '请在桌面端上传图片' }),
      read: () => [],
    }
  const withTime = problem.questionnaire_problem_format === WITH_TIME
  const control =
    type === Type.text
      ? make('textarea', { rows: 4 })
      : make('input', { type: type !== Type.date ? 'text' : withTime ? 'datetime-local' : 'date' })
  if (isTyped(type)) control.placeholder = problem.questionnaire_problem_tips
  return { control, read: () => control.value.replace('T', ' ') }
}

const stamp = () =>
  new Date(Date.now() - new Date().getTimezoneOffset() * 60_000).toISOString().slice(0, 19).replace('T', ' ')

async function open() {
  const entry_time = stamp()
  const { questionnaire, regions } = await ask('show')
  element('title').textContent = document.title = questionnaire.title
  element('describe').textContent = questionnaire.describe
  const asked = questionnaire.problem.map((problem) => ({ problem, ...controlFor(problem, regions) }))
  const cards = asked.map(({ problem, control }, at) => {
    const { questionnaire_problem_required: must, questionnaire_problem_name: name } = problem
    return make('div', { className: 'card stack' }, [
      make('strong', { textContent: `${must ? '* ' : ''}${at + 1}. ${name}` }),
      control,
    ])
  })
  const form = element('answers')
  form.replaceChildren(...cards, make('button', { className: 'main', textContent: '提交' }))
  form.onsubmit = (event) => {
    event.preventDefault()
    void act(async () => {
      const answer = asked.map(({ problem, read }) => ({
        questionnaire_problem_id: problem.questionnaire_problem_id,
        answer: read(),
      }))
      await ask('answer', { answer, entry_time }, handIn)
      show('done')
    })
  }
  show('questions')
}

/** Some questionnaires are for colleagues only. */
const openOrSignIn = () =>
  open().catch((error) => {
    if (error.code !== -1) throw error
    phone.session = null
    show('sign-in')
  })
const signIn = document.querySelector('#sign-in form')
signIn.addEventListener('submit', (event) => {
  event.preventDefault()
  void act(async () => {
    const data = await call('phone/staff.Auth/passwordLogin', Object.fromEntries(new FormData(signIn)))
    const { staff, customer } = data.Myinfo
    phone.session = { token: data['X-Token'], person: staff, company: customer.customer_name }
    await openOrSignIn()
  })
})
void act(openOrSignIn)
