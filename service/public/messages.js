import { codeForm } from '/code-form.js'
import { make } from '/page.js'

/**
 * A section with the SMS that somebody has received. Nothing leaves this machine, so whoever knows the number and the
 * code that was sent to it reads them here:
 *
 *     readMessages(ask, { title: '电子合同', about: '输入员工的手机号，…', none: '没有收到签署短信' })
 *     show('messages')
 */
export function readMessages(ask, { title, about, none }) {
  const signIn = codeForm({
    next: '查看短信',
    send: (mobile) => ask('code', { mobile }),
    async done(given) {
      const messages = await ask('messages', given)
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
    },
  })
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
}
