import { type Member, refuse } from '../frame.ts'
import type { House } from '../house.ts'
import { ids, num, orText, text } from '../input.ts'
import { companyChanged, companyRecord, presentWork } from './records.ts'

/** For who tries a number that his company has written down, but not he. */
export const OTHER_NUMBER = '您已是该企业的员工，请用原来的手机号登录，登录后可在设置中更换手机号'

/** The companies of a person: which he has, which he may join, and in which he works at the moment. */
export function companies({ service, people, sessions }: House) {
  const joinable = (me: Member) =>
    people.companiesFor(me.staff_account_id).map((company) => companyRecord(company))

  /** The person goes on in another company: here with a new token, his other windows hear of it. */
  function workIn(me: Member, customer_id: number, request_id: string) {
    people.changeAccount(me.staff_account_id, { customer_id })
    service.push(me.staff_account_id, companyChanged(customer_id, request_id))
    return {
      'X-Token': sessions.token(me.session_id, customer_id),
      ...presentWork(people, people.account(me.staff_account_id)!),
    }
  }

  service.personal('GET', 'desktop/staff.Company/GetMyCompany', {}, (me) =>
    people
      .openFor(me.staff_account_id)
      .map((company) => companyRecord(company, people.staffOf(me.staff_account_id, company.customer_id))),
  )

  service.personal('GET', 'desktop/staff.Company/GetJoinCompany', {}, joinable)

  service.personal(
    'POST',
    'desktop/staff.Company/SwitchCompany',
    { customer_id: num, request_id: orText() },
    (me, { customer_id, request_id }) => {
      const staff = people.staffOf(me.staff_account_id, customer_id) ?? refuse('您不在该企业中')
      if (!staff.opened) refuse('该企业尚未为您开通员工端')
      if (customer_id === me.customer_id) refuse('您已在当前企业')
      return workIn(me, customer_id, request_id)
    },
  )

  service.personal(
    'POST',
    'desktop/staff.Company/JoinCompany',
    { customer_id: ids, request_id: orText() },
    (me, { customer_id: chosen, request_id }) => {
      const open = new Set(joinable(me).map((company) => company.customer_id))
      const [first] = chosen
      if (!first) refuse('请选择企业')
      for (const customer_id of chosen) {
        if (!open.has(customer_id) || people.isBarred(me.staff_account_id, customer_id))
          refuse('无法加入所选企业，请联系企业管理员')
        const staff_id = people.join(me.staff_account_id, customer_id, service.clock.today())
        people.walksIn.tell(people.staff(staff_id)!)
      }
      return workIn(me, first, request_id)
    },
  )

  service.personal(
    'POST',
    'desktop/staff.Company/JoinCompanyByCode',
    { type: num, code: text },
    (me, { code }) => {
      const company = people.companyByCode(code.trim()) ?? refuse('识别码不正确或已过期，请向企业管理员确认')
      if (company.joining === 'closed') refuse('该企业未开放自助申请，请联系企业管理员')
      if (people.staffOf(me.staff_account_id, company.customer_id)) refuse('您已加入该企业')
      const { mobile, real_name } = people.account(me.staff_account_id)!
      if (people.isCalledOn(mobile, company.customer_id)) refuse(OTHER_NUMBER)
      // Whoever has just come has still to say his name.
      if (company.joining === 'apply' || !real_name)
        return { ...companyRecord(company), is_pop_up: 1, mobile, real_name }
      people.invite(me.staff_account_id, company.customer_id)
      return companyRecord(company)
    },
  )

  return { joinable, workIn }
}
