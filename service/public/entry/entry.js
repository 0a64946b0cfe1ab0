import { boxes, choices, placeInput, signaturePad } from '/fields.js'
import { readMessages } from '/messages.js'
import { act, call, element, handIn, make, show } from '/page.js'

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

/** A control for the field, with what it holds now. */
function controlFor({ f, kind, options }, value, regions) {
  if (kind === 'city' || kind === 'region') return placeInput(value || [], regions, kind === 'city' ? 2 : 3)
  if (kind === 'boxes') return boxes(options, value || [])
  const control =
    kind === 'choice'
      ? choices(options, value)
      : kind === 'picture'
        ? make('input', { type: 'file', name: f, accept: '.png,.jpg,.jpeg' })
        : make('input', { type: kind, value: value ?? '' })
  return { control, read: () => (kind === 'picture' ? undefined : control.value) }
}

/** Some fields as a card, and what is in them. */
function card(fields, answers, regions) {
  const controls = fields.map((field) => ({ ...field, ...controlFor(field, answers[field.f], regions) }))
  for (const { r, control } of controls) control.required = Boolean(r)
  const labels = controls.map(({ n, p, r, control }) =>
    make('label', {}, [`${r ? '* ' : ''}${n}`, control, ...(p ? [make('small', { textContent: p })] : [])]),
  )
  return {
    card: make('div', { className: 'card stack' }, labels),
    read: () => Object.fromEntries(controls.map(({ f, read }) => [f, read()])),
  }
}

/** One card, or as many as he has lines to fill in. */
function partOf({ title, list, fields }, answers, regions) {
  const part = make('section', { className: 'stack' }, [make('h2', { textContent: title })])
  if (!list) {
    const only = card(fields, answers ?? {}, regions)
    part.append(only.card)
    return { part, read: only.read }
  }
  const lines = []
  const more = make('button', { type: 'button', textContent: `添加${title}` })
  const add = (answer) => {
    const line = card(fields, answer, regions)
    lines.push(line)
    more.before(line.card)
  }
  part.append(more)
  more.addEventListener('click', () => add({}))
  for (const answer of answers ?? []) add(answer)
  // A line without a word in it was opened by mistake.
  const isFilled = (line) => Object.values(line).some((value) => String(value ?? ''))
  return { part, read: () => lines.map(({ read }) => read()).filter(isFilled) }
}

async function open() {
  if (!where.company) return show('messages')
  const { company, department, parts, answers, regions } = await ask('open', where)
  element('company').textContent = `欢迎加入${company}`
  element('department').textContent = `入职部门：${department || '待定'}`
  const form = element('answers')
  const asked = parts.map((part) => ({ ...part, ...partOf(part, answers[part.part], regions) }))
  const signature = signaturePad()
  form.replaceChildren(
    ...asked.map(({ part }) => part),
    make('h2', { textContent: '本人签名（手写）' }),
    signature.canvas,
    make('button', { className: 'main', textContent: voucher ? `由${vouchedBy}实名认证并提交` : '提交登记' }),
  )
  // The service says what is missing.
  form.noValidate = true
  form.addEventListener('submit', (event) => {
    event.preventDefault()
    void act(async () => {
      const body = new FormData()
      for (const [name, value] of Object.entries({ ...where, voucher: voucher ?? '' })) body.set(name, value)
      body.set(
        'answers',
        JSON.stringify(Object.fromEntries(parts.map(({ part }, at) => [part, asked[at].read()]))),
      )
      for (const { name, files } of form.querySelectorAll('input[type=file]'))
        if (files[0]) body.set(name, files[0])
      const sign = await signature.read()
      if (sign) body.set('sign', sign, 'sign.png')
      await handIn('phone/entry.Registration/send', body)
      show('done')
    })
  })
  show('registration')
}
void act(open)
