/*
 * Names the company behind the query's invitation code, then has the visitor confirm a mobile
 * number by SMS to accept.
 */
import { codeForm } from '/code-form.js'
import { act, call, element, show } from '/page.js'

const code = new URLSearchParams(location.search).get('code') ?? ''
const ask = (name, input) => call(`phone/staff.Invitation/${name}`, { code, ...input })

element('invitation').append(
  codeForm({
    next: '开通',
    send: (mobile) => ask('sendSms', { mobile }),
    // Renamed because `ask` spreads its input last: a `code` in there would replace the
    // invitation's.
    async done({ mobile, code: sms_code }) {
      const { real_name } = await ask('accept', { mobile, sms_code })
      element('outcome').textContent = `${real_name}，员工端已开通`
      show('done')
    },
  }),
)

void act(async () => {
  const { customer_name } = await ask('company')
  element('company').textContent = customer_name
  show('invitation')
})
