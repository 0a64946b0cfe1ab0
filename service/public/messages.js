import { act, element, make } from '/page.js'

/**
 * The SMS that somebody has received. Nothing leaves this machine, so whoever knows the number and the code that was sent
 * to it reads them here. The page has a form `sign-in` and a place for what was `received`.
 */
export function readMessages(ask, none) {
  const signIn = element('sign-in')
  signIn.addEventListener('submit', (event) => {
    event.preventDefault()
    const { mobile, code } = signIn
    void act(async () => {
      if (code.disabled) {
        await ask('code', { mobile: mobile.value })
        code.disabled = false
        signIn.querySelector('button').textContent = '查看短信'
        return code.focus()
      }
      const messages = await ask('messages', { mobile: mobile.value, code: code.value })
      element('received').replaceChildren(
        ...messages.map(({ from, text, address }) =>
          make('p', { className: 'card' }, [
            `【${from}】${text}`,
            make('a', { href: address, textContent: address }),
          ]),
        ),
        ...(messages.length ? [] : [make('p', { className: 'quiet', textContent: none })]),
      )
      signIn.hidden = true
    })
  })
}
