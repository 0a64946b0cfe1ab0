import { anotherCode } from '/fields.js'
import { act, call, element, show } from '/page.js'

const code = new URLSearchParams(location.search).get('code') ?? ''
const ask = (name, input) => call(`phone/staff.Invitation/${name}`, { code, ...input })

const form = document.querySelector('form')
const sendCode = () => ask('sendSms', { mobile: form.mobile.value })
const again = anotherCode(form.sms_code, sendCode)
form.addEventListener('submit', (event) => {
  event.preventDefault()
  const { mobile, sms_code } = form
  void act(async () => {
    if (sms_code.disabled) {
      await sendCode()
      sms_code.disabled = again.hidden = false
      form.querySelector('.main').textContent = '开通'
      return sms_code.focus()
    }
    const { real_name } = await ask('accept', { mobile: mobile.value, sms_code: sms_code.value })
    element('outcome').textContent = `${real_name}，员工端已开通`
    show('done')
  })
})

void act(async () => {
  const { customer_name } = await ask('company')
  element('company').textContent = customer_name
  show('invitation')
})
