import { type Member, refuse } from '../../frame.ts'
import type { House } from '../../house.ts'
import { NoticeType } from '../../notices/kinds.ts'
import type { Staff } from '../../people/directory.ts'
import { isMobile } from '../../people/profile.ts'
import type { FileLog } from '../file/file-log.ts'

type Reader = Pick<Member, 'staff_id' | 'customer_id'>

/** How an employee is called, and on which number: his account has both as well, and so have other companies. */
export function openNames({ people, sessions, notices, approvals }: House, log: FileLog) {
  const accountOf = ({ staff_account_id }: Staff) => people.account(staff_account_id)!
  const elsewhere = ({ staff_account_id, customer_id: here }: Staff) =>
    people.companiesOf(staff_account_id).filter(({ customer_id }) => customer_id !== here)

  /** Whether one of the company's people is known by that number. */
  function isColleagues({ customer_id }: Pick<Member, 'customer_id'>, mobile: string) {
    const account = people.accountByMobile(mobile)
    return (
      people.isCalledOn(mobile, customer_id) ||
      (account !== undefined && people.staffOf(account.staff_account_id, customer_id) !== undefined)
    )
  }

  /** Who has signed in, or also works elsewhere, keeps the number that he does it with, until he cancels his account. */
  const keepsOwn = (staff: Staff) =>
    Boolean((staff.activated || elsewhere(staff).length) && accountOf(staff).mobile)
  const isFree = (staff: Staff, mobile: string) =>
    [staff.mobile, accountOf(staff).mobile].includes(mobile) ||
    (!isColleagues(staff, mobile) && (keepsOwn(staff) || sessions.isFree(mobile)))

  return {
    isColleagues,
    checkMobile(staff_id: number, mobile: string) {
      if (!isMobile(mobile)) refuse('请输入正确的手机号')
      if (!isFree(people.staff(staff_id)!, mobile)) refuse('该手机号已被使用')
    },
    /** A number that has become somebody else's meanwhile stays his. */
    callOn(staff_id: number, mobile: string) {
      const staff = people.staff(staff_id)!
      const isOwn = mobile === accountOf(staff).mobile
      if (!isFree(staff, mobile)) return
      if (isOwn || keepsOwn(staff))
        return people.changeStaff(staff_id, { company_mobile: isOwn ? '' : mobile })
      sessions.takeOver(mobile, staff.staff_account_id)
      people.changeStaff(staff_id, { company_mobile: '' })
    },
    /** Whoever finds a mistake in somebody's name puts it right everywhere; the other companies that he works in hear of it. */
    rename({ customer_id: here }: Reader, staff_id: number, real_name: string) {
      const staff = people.staff(staff_id)!
      const { real_name: before, staff_account_id } = staff
      if (real_name === before) return
      people.changeAccount(staff_account_id, { real_name })
      approvals.renamed(people.staff(staff_id)!, before)
      const by = people.company(here)!.customer_name
      for (const { customer_id } of elsewhere(staff)) {
        const there = people.staffOf(staff_account_id, customer_id)!
        approvals.renamed(there, before)
        log.note(
          { customer_id, staff_id: 0 },
          there.staff_id,
          `将姓名由“${before}”改为“${real_name}”（${by}更正）`,
        )
        const infos = Object.entries({ 原姓名: before, 现姓名: real_name, 更正企业: by })
        notices.send(
          people.minders(customer_id).map((minder) => minder.staff_id),
          {
            notice_type: NoticeType.approval,
            title: `${before}的姓名已更正`,
            content: `${before}现为${real_name}`,
            card: { infos: infos.map(([field, value]) => ({ field, value })) },
          },
        )
      }
    },
  }
}
