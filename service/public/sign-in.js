import { codeForm, writeOver } from '/code-form.js'
import { act, call, make } from '/page.js'
import { phone, sessionOf } from '/session.js'

/** The service asks for a code: he has no password, or has forgotten it. */
const USE_CODE = 402

/**
 * Lets somebody sign in on this phone with his password, or with a code that is sent to him. Its form stands at the end of
 * `section`; `then` is what comes next.
 *
 *     const signIn = signInWithin(element('sign-in'), open)
 *     signIn.fill('13800000003', 'velqa-demo')
 */
export function signInWithin(section, then) {
  async function enter(way, given) {
    const data = await call(`phone/staff.Auth/${way}`, given)
    phone.session = sessionOf(data['X-Token'], data.Myinfo)
    // Whoever takes over the phone finds nothing of his.
    form.reset()
    await then()
  }

  const field = (title, input) => make('label', {}, [title, make('input', { required: true, ...input })])
  const byPassword = make('form', { className: 'card' }, [
    field('手机号', { name: 'mobile', inputMode: 'numeric', autocomplete: 'username', maxLength: 11 }),
    field('密码', { name: 'password', type: 'password', autocomplete: 'current-password' }),
    make('button', { className: 'main', textContent: '登录' }),
  ])
  byPassword.addEventListener('submit', (event) => {
    event.preventDefault()
    void act(async () => {
      try {
        await enter('passwordLogin', Object.fromEntries(new FormData(byPassword)))
      } catch (error) {
        if (error.code === USE_CODE) turnTo(byCode)
        else writeOver(byPassword, 'password')
        throw error
      }
    })
  })
  const byCode = codeForm({
    next: '登录',
    send: (mobile) => call('phone/staff.Auth/SenSms', { mobile }),
    done: (given) => enter('mobileCodeLogin', given),
  })

  const other = make('button', { type: 'button', className: 'link' })
  let form = byPassword
  function use(wanted) {
    if (wanted !== form) wanted.mobile.value = form.mobile.value
    form.replaceWith(wanted)
    form = wanted
    other.textContent = form === byCode ? '密码登录' : '验证码登录'
  }
  /** He goes on with what is still missing there. */
  function turnTo(wanted) {
    use(wanted)
    const inputs = [...wanted.querySelectorAll('input')]
    inputs.find(({ value }) => !value)?.focus()
  }
  // What went wrong the one way says nothing about the other.
  other.addEventListener('click', () => act(() => turnTo(form === byCode ? byPassword : byCode)))
  section.append(form, other)
  use(form)
  return {
    fill(mobile, password) {
      use(byPassword)
      Object.assign(form.mobile, { value: mobile })
      Object.assign(form.password, { value: password })
    },
  }
}
