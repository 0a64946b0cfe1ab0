/*
 * Answers two calls about one employee's record: one reads it, the other changes what he works as.
 * Both leave finding and storing the record to `employees`. The place of work is stored as two
 * lists side by side, codes and names, ordered province, city, district. Reading spreads them over
 * six single fields by position, so writing has to keep that order.
 */
import { optional } from 'valibot'
import type { House } from '../house.ts'
import { refuse } from '../frame.ts'
import { regions } from '../ground/regions.ts'
import { ids, num, orNum, orText, text } from '../input.ts'
import type { CustomFields } from './custom-fields.ts'
import type { Employees } from './employees.ts'

/** What a call to read or to change somebody's file is about. */
const JOB = 1

/**
 * A code that no region has gives an empty name, so the names stay in step with the codes.
 */
const nameOf = (code: number) => regions().find((region) => region.code === code)?.name ?? ''

/** The file of an employee, in the parts in which it is shown and changed. */
export function staffFile(
  { service, options }: House,
  { employees, customFields }: { employees: Employees; customFields: CustomFields },
) {
  const { get, post } = service.for('staff_roster')
  get('desktop/hr.Staff/info', { type: orNum(), staff_id: num }, (me, { type, staff_id }) => {
    const employee = employees.one(me, staff_id)
    const { depart_name: depart_cn, post_name: post_cn, code, work_city_ids, work_city_cns } = employee
    if (type !== JOB) return { info: { ...employee, depart_cn, post_cn, staffJob: { code } } }

    // [440000, 440300, 440305] gives province 440000, city 440300 and area 440305. In a shorter
    // list the missing codes become 0, while the missing names stay undefined.
    const [work_province = 0, work_city = 0, work_area = 0] = work_city_ids.map(Number)
    const [work_province_cn, work_city_cn, work_area_cn] = work_city_cns
    const place = { work_province, work_city, work_area, work_province_cn, work_city_cn, work_area_cn }
    const { contract_company_list: contract_list, ...lists } = options.dropDown(
      me,
      'depart_list',
      'post_list',
      'job_list',
      'contract_company_list',
    )
    return {
      info: { ...employee, depart_cn, ...place },
      custom: customFields.byPart(me),
      contract_list,
      ...lists,
    }
  })

  post(
    'desktop/hr.Staff/modify',
    {
      method: num,
      staff_id: num,
      code: orText(),
      customer_contract_company_id: orNum(),
      depart_id: orNum(),
      post_id: orNum(),
      /** Province, city and district. */
      city_ids: ids,
      work_location: orText(),
      salary_type: orNum(),
      job_id: orNum(),
      custom: optional(text),
    },
    (me, { method, staff_id, city_ids, ...job }) => {
      if (method !== JOB) refuse('暂不支持修改该信息')
      // The field may be left out of the form, so it is checked here: 0 and nothing are both
      // refused before anything is changed.
      if (!job.depart_id) refuse('请选择部门')
      const place = { work_city_ids: city_ids, work_city_cns: city_ids.map(nameOf) }
      employees.change(me, staff_id, { ...job, ...place })
    },
  )
}
