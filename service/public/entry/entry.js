import { openDraft } from '/draft.js'
import { question, signaturePad } from '/fields.js'
import { readMessages } from '/messages.js'
import { act, call, element, handIn, show } from '/page.js'
import { partOf } from '/parts.js'

/** The address says who registers, or at which poster somebody stands. */
const query = new URLSearchParams(location.search)
const where = Object.fromEntries(
  ['company', 'key', 'depart', 'code'].map((name) => [name, query.get(name) ?? '']),
)
/** Posters can ask for somebody who vouches for the name; this page plays him. */
const VOUCHERS = { alipay_auth: [1, '支付宝'], shujubao_auth: [2, '微信'] }
const [voucher, vouchedBy] = Object.entries(VOUCHERS).find(([mode]) => query.has(mode))?.[1] ?? []

const ask = (name, input) => call(`phone/entry.Registration/${name}`, input)

readMessages(ask, {
  title: '入职邀请',
  about: '输入候选人的手机号，查看他收到的邀请短信。',
  none: '没有收到邀请短信',
})

// The form that the company asks to fill in.

/** What stands in it waits on this phone until it has been sent. */
const draft = openDraft(['entry', where.company, where.key || `depart-${where.depart}`].join(' '))

/** The parts as they stand on the page, by their names. */
let form = {}
const read = () => Object.fromEntries(Object.entries(form).map(([part, { read }]) => [part, read()]))
/** How it began: only what he changes is his to keep. */
let began = {}
const isChanged = (now, before) => JSON.stringify(now) !== JSON.stringify(before)
function keep() {
  const changes = Object.entries(read()).map(([part, now]) => [
    part,
    Array.isArray(now)
      ? isChanged(now, began[part]) && now
      : Object.fromEntries(Object.entries(now).filter(([f, value]) => isChanged(value, began[part][f]))),
  ])
  draft.write(Object.fromEntries(changes.filter(([, part]) => part)))
}
const withDraft = (answers, kept) =>
  kept && !Array.isArray(kept) ? { ...answers, ...kept } : (kept ?? answers)

const signature = signaturePad()
const signing = question('本人签名（手写）', signature.control)

async function open() {
  if (!where.company) return show('messages')
  const { company, department, parts, answers, regions } = await ask('open', where)
  element('company').textContent = `欢迎加入${company}`
  element('department').textContent = `入职部门：${department || '待定'}`
  const draw = (of) =>
    (form = Object.fromEntries(
      parts.map((one) => [one.part, partOf(one, of(one.part), { regions, changed: keep })]),
    ))
  draw((part) => answers[part])
  began = read()
  const kept = draft.words()
  draw((part) => withDraft(answers[part], kept[part]))
  const pictures = Object.values(form).flatMap(({ asked }) => asked.filter(({ put }) => put))
  for (const { f, put } of pictures) {
    const waiting = await draft.picture(f)
    if (waiting) put(waiting)
  }
  element('asked').replaceChildren(...Object.values(form).map(({ part }) => part))
  show('registration')
}

async function send() {
  const body = new FormData()
  for (const [name, value] of Object.entries({ ...where, voucher: voucher ?? '' })) body.set(name, value)
  body.set('answers', JSON.stringify(read()))
  for (const { name, files } of element('answers').querySelectorAll('input[type=file]'))
    if (files[0]) body.set(name, files[0])
  const sign = signature.read()
  if (sign) body.set('sign', await (await fetch(sign)).blob(), 'sign.png')
  await handIn('phone/entry.Registration/send', body)
  await draft.forget()
  show('done')
}

element('answers').addEventListener('input', keep)
element('answers').addEventListener('change', ({ target }) => {
  keep()
  if (target.type === 'file') void draft.keepPicture(target.name, target.files[0])
})
element('promises').after(signing.box)
if (voucher) element('send').textContent = `由${vouchedBy}实名认证并提交`
element('answers').addEventListener('submit', (event) => {
  event.preventDefault()
  void act(async () => {
    try {
      await send()
    } catch (error) {
      const { part, line, field } = error.data ?? {}
      const find = () => (field === 'sign' ? signing : form[part]?.find(line, field))
      // Personnel may ask for something else since the page was opened.
      if (field && !find()) await open()
      throw Object.assign(error, { place: find() })
    }
  })
})
void act(open)
