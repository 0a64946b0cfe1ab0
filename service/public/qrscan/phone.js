/*
 * Lets somebody signed in on this page accept or cancel the login that a QR code stands for.
 * `scan` decides what is shown: sign-in without a session, `scan` without QR content, otherwise
 * the confirmation. It runs on loading, after a sign-in and after `read` has fetched a code, so
 * each path continues at the step still missing.
 */
import { act as run, call, drawPerson, element, show } from '/page.js'
import { phone } from '/session.js'
import { signInWithin } from '/sign-in.js'

/** The accounts that the service starts with. */
const DEMO = {
  13800000001: '周明远',
  13800000002: '林晓峰',
  13800000003: '陈思雨',
  13800000004: '王子轩',
  13800000005: '赵雅婷',
  13800000006: '孙博文',
}
const DEMO_PASSWORD = 'velqa-demo'

let qrcode_content = new URLSearchParams(location.search).get('qrcode_content')
/** A phone whose session is over signs in again. */
const act = (work) =>
  run(async () => {
    try {
      await work()
    } catch (error) {
      // The session is dropped before the error goes on to `run`, which shows its message above
      // the sign-in form.
      if (error.code === -1) {
        phone.session = null
        show('sign-in')
      }
      throw error
    }
  })

const tell = (what) => call(`phone/staff.Auth/${what}`, { qrcode_content }, phone.session.token)

async function scan() {
  if (!phone.session) return show('sign-in')
  if (!qrcode_content) return show('scan')
  // Must succeed first: if the service refuses the code, the confirmation isn't shown.
  await tell('scanQrcode')
  const { person, company } = phone.session
  drawPerson(element('person'), person, company)
  show('confirm')
}

function finish(outcome) {
  element('outcome').textContent = outcome
  show('done')
}

const signIn = signInWithin(element('sign-in'), scan)
for (const [mobile, name] of Object.entries(DEMO)) {
  const button = document.createElement('button')
  button.textContent = name
  button.addEventListener('click', () => run(() => signIn.fill(mobile, DEMO_PASSWORD)))
  element('accounts').append(button)
}

element('read').addEventListener('click', () =>
  act(async () => {
    const seen = await call('phone/staff.Auth/readQrcode', {}, phone.session.token)
    qrcode_content = seen.qrcode_content
    await scan()
  }),
)
element('accept').addEventListener('click', () =>
  act(() => tell('acceptLogin').then(() => finish('已授权电脑登录'))),
)
element('cancel').addEventListener('click', () =>
  act(() => tell('cancelLogin').then(() => finish('已取消登录'))),
)
for (const button of document.querySelectorAll('.change'))
  button.addEventListener('click', () => {
    // `qrcode_content` stays, so the next person to sign in goes on with the same code.
    phone.session = null
    show('sign-in')
  })

void act(scan)
