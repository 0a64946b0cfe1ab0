/*
 * Opens the calls by which somebody signs in: by password, by SMS code, or with a phone that reads
 * a QR code off the desktop. Each way proves who he is and then ends in `begin`, which chooses a
 * company, starts the session and answers with the token. With a QR code the desktop shows, the
 * phone accepts, and the desktop redeems the key it was told over its channel. Wrong passwords and
 * QR codes are kept by objects made in `signIn`, so its routes share them.
 */
import { randomBytes } from 'node:crypto'
import { type Clock, refuse, say } from '../frame.ts'
import type { House } from '../house.ts'
import { num, orNum, text } from '../input.ts'
import type { Account } from './directory.ts'
import { isPassword } from './password.ts'
import { isMobile } from './profile.ts'
import { presentWork } from './records.ts'
import type { Device } from './sessions.ts'
import type { Purpose } from './sms.ts'
import { WrongPasswords } from './wrong-passwords.ts'

const MINUTE = 60_000
/** The code that tells the client to ask for a sign-in by SMS instead. */
const USE_SMS = 402
const NO_COMPANY = 201
/** What `method` says an SMS is for; the sign-in page sends none. */
const SMS_METHODS: Record<number, Purpose> = { 0: 'login', 3: 'payslip' }

export function signIn(house: House) {
  const { service, people, sessions, channel, sms } = house
  const wrongPasswords = new WrongPasswords(service.clock)
  const codes = new QrCodes(service.clock)

  // Refusals come before the account is changed or a session starts, so a refused sign-in leaves
  // both as they were. Somebody whose companies are all closed to him is refused, while somebody
  // in no company at all goes on and gets 201.
  function begin(account: Account, device: Device, byClient?: string) {
    const works = people.openFor(account.staff_account_id).map((company) => company.customer_id)
    if (!works.length && people.companiesOf(account.staff_account_id).length)
      refuse('您的员工端尚未开通，请联系人事部门')
    // Stays with the company used last while that is open to him, or else takes the first open
    // one: with 1001 used last and [1002, 1003] open it is 1002. 0 means none.
    const customer_id = works.includes(account.customer_id) ? account.customer_id : (works[0] ?? 0)
    people.changeAccount(account.staff_account_id, { customer_id, activated: 1 })
    const token = { 'X-Token': sessions.begin(account.staff_account_id, device, customer_id, byClient) }
    const work = presentWork(people, { ...account, customer_id })
    if (!work) return say('您还未加入企业，请先加入企业', token, NO_COMPANY)
    return { ...token, Myinfo: work }
  }

  for (const device of ['desktop', 'phone'] as const) {
    service.open(
      'POST',
      `${device}/staff.Auth/passwordLogin`,
      { mobile: text, password: text },
      (_, input) => {
        const account = people.accountByMobile(input.mobile)
        const isKnown = account && !sessions.isCancelled(account.staff_account_id)
        if (isKnown && !people.passwordOf(account.staff_account_id))
          refuse('您还没有设置密码，请使用验证码登录', USE_SMS)
        // Must come before the password is compared, or guessing could go on past the limit.
        if (wrongPasswords.tooMany(input.mobile)) refuse('密码错误次数过多，请使用验证码登录', USE_SMS)
        if (!account || !isPassword(input.password, people.passwordOf(account.staff_account_id))) {
          wrongPasswords.count(input.mobile)
          refuse('手机号或密码错误')
        }
        wrongPasswords.forget(input.mobile)
        return begin(account, device)
      },
    )

    service.open('POST', `${device}/staff.Auth/mobileCodeLogin`, { mobile: text, code: text }, (_, input) => {
      const { mobile, code } = input
      // The callback runs once the code has proved right, and `check` deletes the code after it.
      // When `begin` refuses, the code is left for another try.
      return sms.check(mobile, 'login', code, () => {
        wrongPasswords.forget(mobile)
        // Whoever is new here asks a company to take him in, or is expected by one.
        const known = people.accountByMobile(mobile)
        // A cancelled account that is also forgotten goes through `cancelAccount` and a new one is
        // made for the number; one that is cancelled but not forgotten is signed in as it is.
        const isOver = known && sessions.isCancelled(known.staff_account_id) && people.isForgotten(known)
        if (isOver) people.cancelAccount(known.staff_account_id)
        const present = isOver ? undefined : known?.staff_account_id
        return begin(people.account(present ?? people.addAccount({ mobile, real_name: '', sex: 0 }))!, device)
      })
    })

    service.open(
      'POST',
      `${device}/staff.Auth/SenSms`,
      { mobile: text, method: orNum() },
      (_, { mobile, method }) => {
        if (!isMobile(mobile)) refuse('请输入正确的手机号')
        sms.send(mobile, SMS_METHODS[method] ?? refuse('未知的验证码类型'))
        return say('验证码已发送')
      },
    )
  }

  // Signing in with the phone: the desktop shows a code, the phone reads it and lets the desktop in.

  service.open('GET', 'desktop/staff.Auth/getQrcode', { socket_id: text }, (_, { socket_id }) => {
    if (!channel.has(socket_id)) refuse('连接已断开，请刷新二维码')
    return { qrcode: codes.make(socket_id) }
  })

  // A phone that is only a page has no camera: it "sees" the code that was shown last.
  service.personal('POST', 'phone/staff.Auth/readQrcode', {}, () => ({
    qrcode_content: codes.newest() ?? refuse('没有看到二维码，请在电脑的登录页切换到扫码登录'),
  }))

  const scanned = { qrcode_content: text }
  service.personal('POST', 'phone/staff.Auth/scanQrcode', scanned, (_, { qrcode_content }) => {
    channel.tell(codes.clientOf(qrcode_content), { action: 'code_scaned' })
  })
  service.personal('POST', 'phone/staff.Auth/acceptLogin', scanned, (me, { qrcode_content }) => {
    // Has to be read first: once `accept` has run, the code no longer counts as usable and
    // `clientOf` would refuse it.
    const client = codes.clientOf(qrcode_content)
    const auth_key = codes.accept(qrcode_content, me.staff_account_id)
    if (!channel.tell(client, { action: 'accept_login', auth_key }))
      refuse('电脑端已断开，请刷新二维码后重试')
  })
  service.personal('POST', 'phone/staff.Auth/cancelLogin', scanned, (_, { qrcode_content }) => {
    channel.tell(codes.clientOf(qrcode_content), { action: 'cancel_login' })
    codes.drop(qrcode_content)
  })
  service.open('POST', 'desktop/staff.Auth/authLogin', { auth_key: text }, (_, { auth_key }) => {
    // The code is gone from here on, also when `begin` refuses; the desktop then needs a new one.
    const { account, client } = codes.redeem(auth_key)
    return begin(people.account(account)!, 'desktop', client)
  })

  service.personal(
    'POST',
    'desktop/staff.Auth/bindClient',
    { client_type: num, client_id: text, uid: text },
    (me, { client_id, uid }) => {
      if (Number(uid) !== me.staff_account_id) refuse('只能绑定自己的账号')
      if (!channel.bind(client_id, me)) refuse('连接已断开，请重新连接')
      return { client_id }
    },
  )

  return { begin }
}

interface QrCode {
  client: string
  at: number
  /** Who let the desktop in, and the key with which it may come in, once. */
  accepted?: { account: number; auth_key: string }
}

/**
 * Two limits count from the making of a code: three minutes to accept it, five to come in with the
 * key. Made at 10:00 and accepted at 10:02, it lets the desktop in until just before 10:05. Old
 * ones stay in the map until a later `make` clears them away.
 */
class QrCodes {
  readonly #codes = new Map<string, QrCode>()
  readonly #clock: Clock
  constructor(clock: Clock) {
    this.#clock = clock
  }

  make(client: string): string {
    for (const [code, { at }] of this.#codes)
      if (this.#clock.now() - at > 5 * MINUTE) this.#codes.delete(code)
    const code = secret()
    this.#codes.set(code, { client, at: this.#clock.now() })
    return code
  }

  /**
   * A map keeps the order of insertion, so the reversed keys start with the latest; accepted and
   * old codes are passed over.
   */
  newest = () => [...this.#codes.keys()].reverse().find((code) => this.#usable(code))

  #usable(code: string): QrCode | undefined {
    const found = this.#codes.get(code)
    return found && !found.accepted && this.#clock.now() - found.at <= 3 * MINUTE ? found : undefined
  }
  #find(code: string): QrCode {
    return this.#usable(code) ?? refuse('二维码已失效，请刷新后重试')
  }
  clientOf = (code: string) => this.#find(code).client
  drop = (code: string) => void this.#codes.delete(code)

  accept(code: string, account: number): string {
    const auth_key = secret()
    // `#find` refuses a code that was accepted before, so a second phone can't take it over.
    this.#find(code).accepted = { account, auth_key }
    return auth_key
  }

  redeem(auth_key: string): { account: number; client: string } {
    for (const [code, { client, accepted, at }] of this.#codes)
      if (accepted?.auth_key === auth_key && this.#clock.now() - at < 5 * MINUTE) {
        // Deleting before the answer makes the key work once.
        this.#codes.delete(code)
        return { account: accepted.account, client }
      }
    return refuse('授权已失效，请重新扫码')
  }
}

const secret = () => randomBytes(24).toString('base64url')
