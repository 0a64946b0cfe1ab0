/*
 * Shows a contract to read, fill in and sign, or previews a template. `open` draws everything from
 * the service's reply and runs again after each successful submission, so the page's state comes
 * from there. Answers in the form are kept as a draft, and the paper is redrawn with them whenever
 * they change. With neither `template` nor `key` in the address, the received SMS can be read
 * instead.
 */
import { draftIn } from '/draft.js'
import { question, signaturePad } from '/fields.js'
import { readMessages } from '/messages.js'
import { act, call, element, handIn, make, show } from '/page.js'

/** The address says which contract it is, or which template. */
const { company, key, template } = Object.fromEntries(new URLSearchParams(location.search))
/**
 * Submissions pass `handIn` as `send`, so that a repeat after a lost answer keeps its call number;
 * plain reads use `call`.
 */
const ask = (name, input, send = call) => send(`phone/signing/${name}`, { company, key, template, ...input })

readMessages(ask, {
  title: '电子合同',
  about: '输入员工的手机号，查看他收到的签署短信。',
  none: '没有收到签署短信',
})

function drawPaper({ title, facts, clauses }) {
  element('title').textContent = document.title = title
  const rows = facts.flatMap(([name, value]) => [
    make('dt', { textContent: name }),
    make('dd', { textContent: value }),
  ])
  element('paper').replaceChildren(
    make('dl', { className: 'facts' }, rows),
    ...clauses.map(({ text, isHeading }) => make(isHeading ? 'h2' : 'p', { textContent: text })),
  )
  show('contract')
}

const answers = element('answers')
const told = () => Object.fromEntries(new FormData(answers))
const draft = draftIn(answers, told)
/** What he has to fill in before he can sign. */
async function drawAnswers(asked, isFilled) {
  answers.hidden = !asked.length
  const stored = Object.fromEntries(asked.map(({ key, value }) => [key, value]))
  await draft.begin(`signing ${company} ${key}`, stored, (values) =>
    answers.replaceChildren(
      make('h2', { textContent: isFilled ? '您填写的内容，签署前可以修改' : '请填写合同内容' }),
      ...asked.map(({ key, name }) =>
        make('label', {}, [name, make('input', { name: key, value: values[key] })]),
      ),
      make('button', { className: 'main', textContent: isFilled ? '保存修改' : '提交填写内容' }),
    ),
  )
}
/** The contract reads as he is about to sign it. */
const readAlong = async () => drawPaper((await ask('open', { answers: JSON.stringify(told()) })).paper)
// Only a preview: if it fails, the paper stays as it was and no message appears.
answers.addEventListener('change', () => readAlong().catch(() => {}))
answers.addEventListener('submit', (event) => {
  event.preventDefault()
  void act(async () => {
    await ask('fill', { answers: JSON.stringify(told()) }, handIn)
    // Forgotten only once `fill` has succeeded, so a failed submission keeps the draft, and before
    // `open` begins the next one.
    await draft.forget()
    await open()
  })
})

const signature = signaturePad()
const signing = element('signing')
signing.querySelector('.main').before(question('本人签名（手写）', signature.control).box)
signing.addEventListener('submit', (event) => {
  event.preventDefault()
  void act(async () => {
    const sign = signature.read()
    const given = { real_name: signing.real_name.value, code: signing.code.value }
    await ask('sign', { sign, ...given, answers: JSON.stringify(told()) }, handIn)
    await draft.forget()
    await open()
    scrollTo(0, 0)
  })
})
element('prove').addEventListener('click', () =>
  act(async () => {
    await ask('prove')
    element('prove').textContent = '重新获取'
    signing.code.focus()
  }),
)

/**
 * The first match wins: `ended` goes before all else, and with `maySign` true and `isFilled` false
 * he is told to fill in first.
 */
function stateOf({ ended, isFilled, maySign, isSealed }) {
  if (ended) return ended
  if (maySign) return !isFilled ? '请仔细阅读，填写后签署' : '请仔细阅读后签署'
  return isSealed ? '双方已签署完成' : '您已签署，等待公司盖章'
}

/** Until the document is there, also over a break of the connection. */
const lookAgain = () => setTimeout(() => open().catch(lookAgain), 2000)
async function open() {
  if (template) {
    const { paper } = await ask('template')
    element('state').textContent = '合同模板预览'
    return drawPaper(paper)
  }
  if (!key) return show('messages')
  const contract = await ask('open')
  drawPaper(contract.paper)
  await drawAnswers(contract.asked, contract.isFilled)
  // The first paper was fetched without answers; this one takes what the form now holds, which a
  // draft may have changed.
  if (contract.asked.length) await readAlong()
  element('state').textContent = `${contract.company}　${stateOf(contract)}`
  // Even someone who may sign sees the signing form only after the answers have been submitted.
  signing.hidden = !contract.maySign || !contract.isFilled
  element('mobile').textContent = contract.mobile
  element('identity').hidden = contract.isProven
  Object.assign(element('download'), { hidden: !contract.document, href: contract.document })
  // One timer per round: a successful `open` sets the next here while the document is coming, a
  // failed one through `lookAgain`'s own catch.
  if (contract.isComing) lookAgain()
}
void act(open)
