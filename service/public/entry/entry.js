import { draftIn } from '/draft.js'
import { question, signaturePad } from '/fields.js'
import { readMessages } from '/messages.js'
import { act, call, element, handIn, show } from '/page.js'
import { partsIn } from '/parts.js'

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

const form = partsIn(element('asked'))
/** Nobody is known at a poster: its phone may be the one at the entrance. */
const isKnown = Boolean(where.key)
const draft = draftIn(element('answers'), form.read)
const name = ['entry', where.company, where.key || `depart-${where.depart}`].join(' ')

const signature = signaturePad()
const signing = question('本人签名（手写）', signature.control)

async function open() {
  if (!where.company) return show('messages')
  const { company, department, parts, answers, regions } = await ask('open', where)
  element('company').textContent = `欢迎加入${company}`
  element('department').textContent = `入职部门：${department || '待定'}`
  await draft.begin(name, answers, (answers) => form.draw(parts, answers, { regions }), { isKnown })
  show('registration')
}

async function send() {
  const body = form.body(draft.began())
  for (const [name, value] of Object.entries({ ...where, voucher: voucher ?? '' })) body.set(name, value)
  const sign = signature.read()
  if (sign) body.set('sign', await (await fetch(sign)).blob(), 'sign.png')
  await handIn('phone/entry.Registration/send', body)
  await draft.forget()
  show('done')
}

element('promises').after(signing.box)
if (voucher) element('send').textContent = `由${vouchedBy}实名认证并提交`
element('answers').addEventListener('submit', (event) => {
  event.preventDefault()
  void act(async () => {
    try {
      await send()
    } catch (error) {
      const { field } = error.data ?? {}
      const find = () => (field === 'sign' ? signing : form.find(error.data))
      // Personnel may ask for something else since the page was opened.
      if (field && !find()) await open()
      throw Object.assign(error, { place: find() })
    }
  })
})
void act(open)
