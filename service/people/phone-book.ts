/*
 * Builds the company's phone book as a department tree and serves it along with flat lists for
 * pickers. One pass makes an entry for each department, a second puts the wanted people into them,
 * and a third, going backwards, links children to parents and adds up the head counts. People
 * without a known department are returned beside the tree.
 */
import type { House } from '../house.ts'
import { orNum, orText } from '../input.ts'
import { type Department, hasClient, type People, PROBATION, type Staff } from './directory.ts'

interface Entry {
  depart_id: number
  depart_name: string
  parent_id: number
  parent_name: string
  /**
   * Holds a staff_id, which `phoneBookEntry` compares with each person to set is_depart_head.
   */
  depart_head_id: number
  /** How many people work in it and below it. */
  statistics: number
  child: Entry[]
  PhoneBook: ReturnType<typeof phoneBookEntry>[]
}

/** The company as a tree of departments with their people. */
export function phoneBook(people: People, customer_id: number, wanted: (staff: Staff) => boolean) {
  const departments = people.departments(customer_id)
  const byId = new Map(departments.map((one) => [one.depart_id, one]))
  const entries = new Map<number, Entry>()
  const away = people.away(customer_id)
  const lent = people.lent(customer_id)
  const outside: Entry['PhoneBook'] = []

  for (const one of departments)
    entries.set(one.depart_id, {
      depart_id: one.depart_id,
      depart_name: one.depart_name,
      parent_id: one.parent_id,
      parent_name: byId.get(one.parent_id)?.depart_name ?? '',
      depart_head_id: one.head_staff_id,
      statistics: 0,
      child: [],
      PhoneBook: [],
    })

  // A Map keeps insertion order, so this is the first department listed. It is undefined if the
  // company has no departments, hence the check before counting.
  const [company] = entries.values()
  for (const staff of people.colleagues(customer_id)) {
    // People left out here are missing from the statistics too, while their departments stay in
    // the tree even when empty.
    if (!wanted(staff)) continue
    const department = byId.get(staff.depart_id)
    const home = entries.get(staff.depart_id)
    // Absence and lending records are laid over the entry, lending last, so it wins where both set
    // a field. For people without such a record Object.assign skips the undefined.
    const entry = phoneBookEntry(staff, department, home?.parent_name ?? '')
    ;(home?.PhoneBook ?? outside).push(
      Object.assign(entry, away.get(staff.staff_id), lent.get(staff.staff_id)),
    )
    // Who is in no department yet works in the company all the same.
    const counted = home ?? company
    if (counted) counted.statistics++
  }

  // Children stand after their parents, so going backwards adds up whole branches.
  for (const { depart_id, parent_id } of departments.toReversed()) {
    // Say 1 holds 2 and 2 holds 3, with 1, 2 and 4 people of their own: 3 brings 2 to 6, then 2
    // brings 1 to 7. A top department finds no parent and is passed over.
    const parent = entries.get(parent_id)
    const entry = entries.get(depart_id)!
    if (!parent) continue
    parent.statistics += entry.statistics
    // Put in front because the loop runs backwards; siblings thus keep the order of `departments`.
    parent.child.unshift(entry)
  }
  return {
    department: departments
      .filter((one) => !entries.has(one.parent_id))
      .map((one) => entries.get(one.depart_id)!),
    not_in_department_staff_phone_nook: outside,
  }
}

/**
 * Without a department the head comparison meets undefined and gives 0.
 */
const phoneBookEntry = (staff: Staff, department: Department | undefined, parent_name: string) => ({
  staff_id: staff.staff_id,
  staff_account_id: staff.staff_account_id,
  real_name: staff.real_name,
  mobile: staff.mobile,
  avatar: staff.avatar,
  depart_id: staff.depart_id,
  depart_name: staff.depart_name,
  parent_name,
  post_name: staff.post_name,
  is_depart_head: Number(department?.head_staff_id === staff.staff_id),
  transfer_status: 0,
  is_admin: Number(staff.role === 'admin'),
  is_super_admin: Number(staff.role === 'owner'),
  is_open_client: hasClient(staff),
  approval_type_cn: '',
  approval_type_time: '',
})

/** Whom the organisation picker asks for; anything else means everybody. */
const CHOICES = new Map<string, (staff: Staff, people: People) => boolean>([
  ['probation_period', (staff) => staff.staff_status === PROBATION],
  ['not_induction_wage', (staff, people) => !people.isPaid(staff)],
])

/**
 * An unknown get_user_type finds no choice, and only then does `?? true` let everybody in; a
 * choice that answers false still excludes.
 */
export function directory({ service, people, options }: House) {
  service.get('desktop/staff.Company/PhoneBook', { get_user_type: orText() }, (me, { get_user_type }) =>
    phoneBook(people, me.customer_id, (staff) => CHOICES.get(get_user_type)?.(staff, people) ?? true),
  )

  service.get('api/staff.Company/departmentList', {}, (me) => options.dropDown(me, 'depart_list').depart_list)

  // `type` 2 lists the people as well, below their departments.
  service.get('desktop/hr.Staff/dropDown', { type: orNum() }, (me, { type }) => {
    const lists = options.places(me)
    // Members carry their department's id as parent_id and their own name as depart_name, so they
    // fit into the same list as the departments.
    const members = type === 2 ? people.colleagues(me.customer_id).map(flatMember) : []
    return { ...lists, depart_list: [...lists.depart_list, ...members] }
  })
}

/** Somebody as an entry of his department. */
export const flatMember = ({
  staff_id,
  staff_account_id,
  real_name,
  avatar,
  mobile,
  depart_id,
  post_name,
}: Staff) => ({
  type: 'member',
  staff_id,
  staff_account_id,
  real_name,
  avatar,
  mobile,
  post_name,
  depart_name: real_name,
  parent_id: depart_id,
})
