/*
 * Gives somebody signed in on the desktop a random token and trades it once for a session on the
 * site. Both desktop routes check that the request names the caller and then share codeFor, which
 * stores who asked and when; the open route takes the token out and begins the session. The codes
 * live in a map in memory, so a restart forgets them.
 */
import { randomBytes } from 'node:crypto'
import { type Member, refuse } from '../frame.ts'
import type { House } from '../house.ts'
import { num, text } from '../input.ts'
import { presentWork } from './records.ts'

const LIFE = 60_000

interface TemporaryCode {
  staff_account_id: number
  staff_id: number
  customer_id: number
  at: number
}

/** Opens pages of the staff site for who is signed in on the desktop: a code that works once, for a minute. */
export function temporaryCodes({ service, people, sessions }: House) {
  const codes = new Map<string, TemporaryCode>()

  function codeFor({ staff_id, staff_account_id, customer_id }: Member) {
    const now = service.clock.now()
    // Codes nobody used are swept only when another is made, so the redeeming route checks the age
    // itself.
    for (const [code, { at }] of codes) if (now - at > LIFE) codes.delete(code)
    const token = randomBytes(24).toString('base64url')
    codes.set(token, { staff_account_id, staff_id, customer_id, at: now })
    return { token }
  }

  service.post('desktop/staff.Auth/noLoginRequired', { staff_id: num, customer_id: num }, (me, input) => {
    if (input.staff_id !== me.staff_id || input.customer_id !== me.customer_id) refuse('只能为自己登录')
    return codeFor(me)
  })

  service.post('desktop/registration.Index/QuickLogin', { customer_id: num, mobile: text }, (me, input) => {
    if (input.mobile !== people.account(me.staff_account_id)!.mobile || input.customer_id !== me.customer_id)
      refuse('只能为自己登录')
    return codeFor(me)
  })

  service.open(
    'POST',
    'site/staff.Auth/tempCodeLogin',
    { tempCode: text, staff_id: num, customer_id: num },
    (_, { tempCode, staff_id, customer_id }) => {
      const code = codes.get(tempCode)
      // Deleted before the checks, so a try with the wrong staff or customer number uses up the
      // code too.
      codes.delete(tempCode)
      if (
        !code ||
        service.clock.now() - code.at > LIFE ||
        code.staff_id !== staff_id ||
        code.customer_id !== customer_id
      )
        refuse('临时登录已失效，请关闭窗口后重新打开')
      return {
        'X-Token': sessions.begin(code.staff_account_id, 'site', customer_id),
        ...presentWork(people, { ...people.account(code.staff_account_id)!, customer_id }),
      }
    },
  )
}
