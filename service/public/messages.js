import { anotherCode } from '/fields.js'
import { act, make } from '/page.js'

const digits = (name, more) => make('input', { name, inputMode: 'numeric', required: true, ...more })

/**
 * A section with the SMS that somebody has received. Nothing leaves this machine, so whoever knows the number and the
 * code that was sent to it reads them here:
 *
 *     readMessages(ask, { title: '电子合同', about: '输入员工的手机号，…', none: '没有收到签署短信' })
 *     show('messages')
 */
export function readMessages(ask, { title, about, none }) {
  const mobile = digits('mobile', { maxLength: 11 })
  const code = digits('code')
  const next = make('button', { className: 'main' })
  const expectCode = (isSent) => {
    code.disabled = again.hidden = !isSent
    code.value = ''
    next.textContent = isSent ? '查看短信' : '获取验证码'
  }
  // Another number gets a code of its own.
  mobile.addEventListener('input', () => expectCode(false))
  const signIn = make('form', { className: 'card' }, [
    make('label', {}, ['手机号', mobile]),
    make('label', {}, ['短信验证码', code]),
    next,
  ])
  const sendCode = () => ask('code', { mobile: mobile.value })
  const again = anotherCode(code, sendCode)
  expectCode(false)
  const received = make('div', { className: 'stack' })
  document
    .querySelector('main')
    .prepend(
      make('section', { id: 'messages', className: 'stack', hidden: true }, [
        make('h1', { textContent: title }),
        make('p', { className: 'quiet', textContent: `这里是一部模拟的手机。${about}` }),
        signIn,
        received,
      ]),
    )

  signIn.addEventListener('submit', (event) => {
    event.preventDefault()
    void act(async () => {
      if (code.disabled) {
        await sendCode()
        expectCode(true)
        return code.focus()
      }
      const messages = await ask('messages', { mobile: mobile.value, code: code.value })
      received.replaceChildren(
        ...messages.map(({ from, text, address }) =>
          make('p', { className: 'card' }, [
            `【${from}】${text}`,
            make('a', { href: address, textContent: address }),
          ]),
        ),
        ...(messages.length ? [] : [make('p', { className: 'quiet', textContent: none })]),
      )
      signIn.hidden = messages.length > 0
    })
  })
}
