/*
 * Issues a company code that runs for a week, as text, link and QR code, and lets employees redeem
 * it. The desktop endpoints renew the code, count who has the client and switch applications from
 * outside on or off. The phone endpoints go from code to company and from mobile number to roster
 * entry; a checked SMS code then marks staff and account as opened.
 */
import { randomInt } from 'node:crypto'
import { toDataURL } from 'qrcode'
import { refuse, say } from '../frame.ts'
import type { House } from '../house.ts'
import { num, orNum, text } from '../input.ts'
import { OTHER_NUMBER } from './companies.ts'
import { hasClient, LEFT } from './directory.ts'

const WEEK = 7 * 86_400_000
/** Without what is easily taken for something else. */
const LETTERS = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789'
/** What the switch for people from outside says. */
const Outside = { mayApply: 1, mayNot: 2 }

/** Companies invite their employees to use the client, and others to ask whether they may join. */
export function invitations({ service, people, sms }: House) {
  const { clock, db, news } = service

  // Draws six of 32 characters, about 1.07 billion combinations, and draws again while some
  // company has the result as its present code.
  function newCode(): string {
    const code = Array.from({ length: 6 }, () => LETTERS[randomInt(LETTERS.length)]).join('')
    return people.companies().some(({ identify_code }) => identify_code === code) ? newCode() : code
  }

  const { post } = service.for('staff_roster')
  const invitation = post('desktop/hr.Staff/GetIdentifyingCode', { reset: orNum() }, (me, { reset }) => {
    const before = people.company(me.customer_id)!
    const inAWeek = clock.stamp(clock.now() + WEEK)
    // Without an expiry this is falsy, so the existing code is kept and gets its first week below.
    // Stamps are compared as they stand, which relies on their sorting by time.
    const isOver = before.code_expires && before.code_expires < clock.stamp()
    if (reset === 1 || isOver) people.renewCode(before, newCode(), inAWeek)
    else if (!before.code_expires) people.changeCompany(me.customer_id, { code_expires: inAWeek })
    // Read again, so that the reply carries what was just written and not the values in `before`.
    const { identify_code, code_expires } = people.company(me.customer_id)!
    const short_ink = `${service.origin}/join/?code=${identify_code}`
    return async () => ({
      customer_invitation_code: identify_code,
      expires_time: code_expires,
      qr_code: await toDataURL(short_ink, { width: 480 }),
      short_ink,
    })
  })

  const opening = post('desktop/hr.Staff/GetOpeningStatistics', {}, ({ customer_id }) => {
    news.read(customer_id, 'join_applications')
    const everybody = people.colleagues(customer_id)
    const is_open = everybody.filter(hasClient).length
    const not_open = everybody.length - is_open
    // A count yields one row even when nothing matches, so the result is 0 and not undefined.
    const non_staff_apply_num = db
      .prepare<[number], number>(
        'SELECT count(*) FROM join_applications WHERE customer_id = ? AND apply_status = 1',
      )
      .pluck()
      .get(customer_id)!
    return {
      is_open,
      not_open,
      // Whoever uses the client follows the official account, too.
      bot_bind: not_open,
      non_staff_apply_num,
      is_apt_white_list_reg:
        people.company(customer_id)!.joining === 'closed' ? Outside.mayNot : Outside.mayApply,
    }
  })
  post(
    'desktop/hr.Staff/EditIsSptWhiteListReg',
    { is_apt_white_list_reg: num },
    (me, { is_apt_white_list_reg }) => {
      // Every number but 1 closes the company to applicants, not just 2.
      people.changeCompany(me.customer_id, {
        joining: is_apt_white_list_reg === Outside.mayApply ? 'apply' : 'closed',
      })
      return say(is_apt_white_list_reg === Outside.mayApply ? '已允许自助申请' : '已关闭自助申请')
    },
  )

  // Where the link and the QR code lead: employees prove their number, and may use the client.

  const invitedBy = (code: string) =>
    people.companyByCode(code) ?? refuse('邀请已失效，请向人事部门索取新的邀请')
  service.open('POST', 'phone/staff.Invitation/company', { code: text }, (_, { code }) => ({
    customer_name: invitedBy(code).customer_name,
  }))
  // Relies on `refuse` never returning. The staff entry must belong to the inviting company: an
  // account known only elsewhere is refused, as is somebody who has left.
  const employee = (code: string, mobile: string) => {
    const { customer_id } = invitedBy(code)
    const account = people.accountByMobile(mobile)
    const staff = account && people.staffOf(account.staff_account_id, customer_id)
    if (!staff && people.isCalledOn(mobile, customer_id)) refuse(OTHER_NUMBER)
    return staff && staff.staff_status !== LEFT
      ? staff
      : refuse('您不在企业的花名册中，请在客户端用企业识别码申请加入')
  }
  service.open(
    'POST',
    'phone/staff.Invitation/sendSms',
    { code: text, mobile: text },
    (_, { code, mobile }) => {
      // Called for its refusals alone: no SMS goes out to a number that is not on the roster.
      employee(code, mobile)
      sms.send(mobile, 'invitation')
    },
  )
  service.open(
    'POST',
    'phone/staff.Invitation/accept',
    { code: text, mobile: text, sms_code: text },
    (_, { code, mobile, sms_code }) => {
      // Looked up afresh, since the code may have expired or the person left after the SMS was
      // sent.
      const { staff_id, staff_account_id, real_name } = employee(code, mobile)
      // Must come before both changes, so that a wrong code leaves staff and account untouched.
      sms.check(mobile, 'invitation', sms_code)
      people.changeStaff(staff_id, { opened: 1 })
      people.changeAccount(staff_account_id, { activated: 1 })
      return { real_name }
    },
  )

  return { invitation, opening }
}
