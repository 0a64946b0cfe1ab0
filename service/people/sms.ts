import { randomInt } from 'node:crypto'
import { type Clock, refuse } from '../frame.ts'

/** What a code was asked for; a code for one thing opens no other. */
export type Purpose =
  'login' | 'password' | 'mobile' | 'cancel' | 'payslip' | 'entry' | 'invitation' | 'contract' | 'signing'

const MINUTE = 60_000
const LIFE = 5 * MINUTE
const WRONG_TRIES = 5
const PER_HOUR = 10

interface Sent {
  code: string
  at: number
  tries: number
}

/** Codes sent by SMS. They live for minutes only, so they are kept in memory. */
export class SmsCodes {
  readonly #codes = new Map<string, Sent>()
  readonly #log = new Map<string, number[]>()
  readonly #clock: Clock
  readonly #fixed: string

  /** No message leaves this machine: `fixed` is the code that every "SMS" carries. */
  constructor(clock: Clock, fixed: string) {
    this.#clock = clock
    this.#fixed = fixed
  }

  send(mobile: string, purpose: Purpose) {
    const now = this.#clock.now()
    const recent = (this.#log.get(mobile) ?? []).filter((at) => now - at < 60 * MINUTE)
    const last = this.#codes.get(`${purpose} ${mobile}`)
    const wait = last ? Math.ceil((last.at + MINUTE - now) / 1000) : 0
    if (wait > 0) refuse(`验证码发送过于频繁，请${wait}秒后再试`)
    if (recent.length >= PER_HOUR) refuse('验证码发送次数过多，请一小时后再试')
    this.#log.set(mobile, [...recent, now])
    const code = this.#fixed || String(randomInt(1_000_000)).padStart(6, '0')
    this.#codes.set(`${purpose} ${mobile}`, { code, at: now, tries: 0 })
  }

  /** Refuses a wrong, used or old code. One that opens something is used up only if that isn't refused. */
  check<T>(mobile: string, purpose: Purpose, code: string, open?: () => T): T | undefined {
    const key = `${purpose} ${mobile}`
    const sent = this.#codes.get(key)
    if (!sent || this.#clock.now() - sent.at > LIFE || sent.tries >= WRONG_TRIES)
      refuse('验证码已失效，请重新获取')
    if (sent.code !== code.trim()) {
      sent.tries++
      refuse('验证码错误')
    }
    const opened = open?.()
    this.#codes.delete(key)
    return opened
  }
}
