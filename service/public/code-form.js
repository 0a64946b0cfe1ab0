import { act, make } from '/page.js'

/** Whatever is typed next takes the place of what was wrong. Where all was emptied, that is the number. */
export function writeOver(form, name) {
  const wrong = form[name].value ? form[name] : form.mobile
  wrong.focus()
  wrong.select()
}

/**
 * A form that asks for a mobile number, and then for the code that was sent to it. `next` is what its button says then.
 *
 *     codeForm({ next: '登录', send: (mobile) => call(…, { mobile }), done: ({ mobile, code }) => signIn(mobile, code) })
 */
export function codeForm({ next, send, done }) {
  const digits = (name, more) => make('input', { name, inputMode: 'numeric', required: true, ...more })
  const mobile = digits('mobile', { maxLength: 11, autocomplete: 'tel' })
  const code = digits('code', { autocomplete: 'one-time-code' })
  // Each code lives for minutes and a few tries only.
  const again = make('button', { type: 'button', className: 'link', textContent: '重新获取' })
  const button = make('button', { className: 'main' })
  let isSent = false
  /** He may have one already, from before he opened this page anew. */
  const hasCode = () => isSent || code.value !== ''
  function offer() {
    code.required = isSent
    again.hidden = !hasCode()
    button.textContent = hasCode() ? next : '获取验证码'
  }
  function expectCode(sent) {
    isSent = sent
    code.value = ''
    offer()
  }
  async function sendCode() {
    await send(mobile.value)
    expectCode(true)
    code.focus()
  }
  async function takeCode() {
    try {
      await done({ mobile: mobile.value, code: code.value })
    } catch (error) {
      writeOver(form, 'code')
      throw error
    }
  }
  expectCode(false)
  // Another number gets a code of its own.
  mobile.addEventListener('input', () => expectCode(false))
  code.addEventListener('input', offer)
  again.addEventListener('click', () => act(sendCode))

  const form = make('form', { className: 'card' }, [
    make('label', {}, ['手机号', mobile]),
    make('label', {}, ['短信验证码', code]),
    again,
    button,
  ])
  form.addEventListener('reset', () => expectCode(false))
  form.addEventListener('submit', (event) => {
    event.preventDefault()
    void act(hasCode() ? takeCode : sendCode)
  })
  return form
}
