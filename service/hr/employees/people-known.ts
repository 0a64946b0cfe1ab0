import { type Member, refuse } from '../../frame.ts'
import type { House } from '../../house.ts'
import { num, orDate } from '../../input.ts'
import { isDay } from '../../ground/days.ts'
import type { Employees } from './employees.ts'
import { PROBATION, type Staff } from '../../people/directory.ts'

type Reader = Pick<Member, 'staff_id' | 'customer_id'>

/** Nothing happens to somebody here before his first day. */
export function checkSinceEntry(
  { real_name, entry_date }: Pick<Staff, 'real_name' | 'entry_date'>,
  what: string,
  day: string,
) {
  if (isDay(entry_date) && day < entry_date) refuse(`${what}早于${real_name}的入职日期${entry_date}`)
}

/** Who is still to begin can also stay away, from today on. */
export function checkLastDay(
  staff: Parameters<typeof checkSinceEntry>[0],
  what: string,
  day: string,
  today: string,
) {
  if (day < today) checkSinceEntry(staff, what, day)
}

/** A company always has an owner. */
export function checkNoOwner({ role }: Pick<Staff, 'role'>) {
  if (role === 'owner') refuse('超级管理员不能离职，请先在管理后台将超级管理员移交给他人')
}

/** Whom the forms of the department are about, and the places that people can have, by name. */
export function openPeopleKnown({ service, people, options, standings }: House, employees: Employees) {
  const lists = (me: Reader) => {
    const { contract_company_list, ...others } = options.dropDown(
      me,
      'post_list',
      'job_list',
      'contract_company_list',
      'dictionary_list',
    )
    return { ...others, customer_contract_company_list: contract_company_list }
  }
  const named = {
    depart: (id: number) => people.department(id)?.depart_name ?? '',
    post: (me: Reader, id: number) =>
      people.posts(me.customer_id).find(({ post_id }) => post_id === id)?.post_name ?? '',
    job: (me: Reader, id: number) => (id && options.jobs.find(me, id)?.job_name) || '',
    company: (me: Reader, id: number) => (id && options.contractCompanies.find(me, id)?.company_name) || '',
  }
  const about = (me: Reader, staff_id: number) => {
    const staff = people.staff(staff_id)
    return staff?.customer_id === me.customer_id ? staff : refuse('请选择申请人')
  }
  /** An employee as he is on a day, as far as anybody knows by now. */
  const onDay = (me: Reader, staff_id: number, day?: string) => ({
    ...employees.one(me, staff_id),
    ...standings.known({ ...me, staff_id }, day || undefined),
  })
  /** What the forms show of somebody, and where he works on a day. What is planned isn't for all his colleagues to know. */
  function known(me: Reader, staff_id: number, day?: string) {
    const employee = employees.one(me, about(me, staff_id).staff_id)
    const mayKnow = staff_id === me.staff_id || people.may(me.staff_id, 'transfer_employee')
    const place = placeOf(me, onDay(me, staff_id, mayKnow ? day : undefined))
    return {
      staff_id,
      real_name: employee.real_name,
      entry_time: employee.entry_time,
      expect_to_formal_time:
        employee.employee_status === PROBATION && isDay(employee.to_formal_time)
          ? employee.to_formal_time
          : '0000-00-00',
      to_formal_time: employee.to_formal_time,
      depart_cn: place.depart_name,
      post_cn: place.post_name,
      job_cn: place.job_name,
      company_cn: place.company_name,
    }
  }
  service.get(
    'desktop/approval.StaffApproval/staffInfo',
    { staff_id: num, date: orDate },
    (me, { staff_id, date }) => known(me, staff_id, date),
  )

  /** Where somebody works, with the names that go with the numbers; they may be called otherwise one day. */
  function placeOf(me: Reader, place: Place): Place & PlaceNames {
    const { depart_id, post_id, job_id, customer_contract_company_id } = place
    return {
      ...{ depart_id, post_id, job_id, customer_contract_company_id },
      depart_name: named.depart(depart_id),
      post_name: named.post(me, post_id),
      job_name: named.job(me, job_id),
      company_name: named.company(me, customer_contract_company_id),
    }
  }
  const placeOn = (me: Reader, staff_id: number, day?: string) => placeOf(me, onDay(me, staff_id, day))
  return { lists, named, about, known, placeOf, placeOn }
}
export type PeopleKnown = ReturnType<typeof openPeopleKnown>

export interface Place {
  depart_id: number
  post_id: number
  job_id: number
  customer_contract_company_id: number
}
interface PlaceNames {
  depart_name: string
  post_name: string
  job_name: string
  company_name: string
}
