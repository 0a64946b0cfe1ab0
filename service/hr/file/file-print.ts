/*
 * Answers one call with everything that the printed file of an employee needs. It starts from the
 * employee's own record, lays titles and groups of fields over it, and adds his documents and
 * background. Nothing is written.
 */
import type { House } from '../../house.ts'
import { choiceTitle } from '../../ground/dictionaries.ts'
import { asPlace } from '../../ground/regions.ts'
import { num } from '../../input.ts'
import type { Background } from './background.ts'
import type { Documents } from './documents.ts'
import type { Employees } from '../employees/employees.ts'
import { documentTitle } from '../employees/id-documents.ts'

/** The whole file of an employee, as it is printed. */
export function filePrint(
  { service, people }: House,
  {
    employees,
    background,
    documents,
  }: { employees: Employees; background: Background; documents: Documents },
) {
  /** 1 yes, 0 no; empty while nothing is known. */
  const isYes = (code: number, yes: number) => (code ? Number(code === yes) : '')
  return service
    .for('staff_roster')
    .get('desktop/hr.StaffCompleteArchives/getPrintInfo', { staff_id: num }, (me, { staff_id }) => {
      // The record is flat, while the answer wants the bank card and the insurance accounts each
      // as an object, so their fields are picked out first.
      const employee = employees.one(me, staff_id)
      const { bank_card_no, bank_name, bank_card_deposit_bank } = employee
      const { personal_social_security_account, personal_provident_fund_account } = employee
      // The names stand by position: province, city, district. A shorter list leaves the later
      // ones undefined.
      const [census_register_province_cn, census_register_city_cn, census_register_area_cn] =
        employee.city_cns
      // `staffFamily` is taken out because each relative gets his relation in words; the other
      // lists go out as they are.
      const { staffFamily, ...others } = background.of(me, staff_id)
      // Order matters, as later keys win: `marriage` and `bred` must follow the spread of the
      // employee to replace his codes. A `marriage` of 6 becomes 1, any other code 0, and 0 an
      // empty text.
      return {
        ...employee,
        customer: { customer_name: people.company(me.customer_id)!.customer_name },
        depart_cn: employee.depart_name,
        id_card_type_name: documentTitle(employee.id_card_type),
        marriage: isYes(employee.marriage, 6),
        bred: isYes(employee.bred, 12),
        native_place: asPlace(employee.native_city_cns),
        ...{ census_register_province_cn, census_register_city_cn, census_register_area_cn },
        staffBankCard: { bank_card_no, bank_name, bank_card_deposit_bank },
        staffSocialSecurityAccount: { personal_social_security_account, personal_provident_fund_account },
        staffAnnex: documents.of(me, staff_id),
        ...others,
        staffFamily: staffFamily.map((one) => ({
          ...one,
          self_relation: choiceTitle('关系(家人)', one.self_relation_id),
        })),
      }
    })
}
