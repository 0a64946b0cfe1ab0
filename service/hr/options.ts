/*
 * Registers two parameterless reads that supply choices for forms, and one post that passes a new
 * contract company on to the house's options; nothing is kept here.
 */
import type { House } from '../house.ts'
import { dictionary } from '../ground/dictionaries.ts'
import { regions } from '../ground/regions.ts'
import { must } from '../input.ts'

/** What the forms and filters of several modules choose from. */
export function hrOptions({ service, options }: House) {
  service.get('desktop/hr.Staff/getDictionary', {}, () => {
    // Entries carry their label as title, but these lists give it as name, so each is cut down to
    // id and name.
    const named = (title: '婚姻状况' | '生育状况') =>
      dictionary(title).map((one) => ({ id: one.id, name: one.title }))
    return { marriage_list: named('婚姻状况'), bred_list: named('生育状况') }
  })
  service.get('desktop/dictionary.Dictionary/getAreaDictionary', {}, regions)
  service
    .for('hr_open')
    .post(
      'desktop/customer.CustomerContractCompany/add',
      { company_name: must('请输入合同公司名称') },
      (me, company) => options.contractCompanies.add(me, company),
    )
}
