import type { Id } from '@bridge'
import type { PhoneBook } from '@/core/api/account.ts'
import { personName } from '@/core/checks.ts'
import type { OrgDepartment, OrgMember, OrgNode } from '@/kit/organization/organization.ts'
import { fromPhoneBook, pathTo, walk } from '@/kit/organization/tree.ts'

const isDepartment = (node: OrgNode): node is OrgDepartment => node.type === 'depart'
const isMember = (node: OrgNode): node is OrgMember => node.type === 'member'

/** The company to walk through and to search in. Everything is looked up in what was loaded once. */
export function openDirectory(book: PhoneBook) {
  const tree = fromPhoneBook(book)
  // Of thousands of people only those are made ready who are looked at.
  const structure = fromPhoneBook(book, { people: false })
  const departments = [...walk(structure)].filter(isDepartment)
  const byId = new Map(departments.toReversed().map((one) => [one.depart_id, one]))
  let people: OrgMember[] | undefined

  /** In the order of their departments; who is in several belongs to the first. */
  function everybody() {
    const seen = new Set<Id>()
    return (people ??= departments
      .flatMap((one) => tree.childrenOf(one))
      .filter(isMember)
      .filter(({ staff_id }) => !seen.has(staff_id) && seen.add(staff_id)))
  }

  return {
    root: tree.root,
    department: (id: Id | undefined) => byId.get(Number(id)),
    /** Departments first, then people. */
    within: (department: OrgDepartment) => tree.childrenOf(department),
    pathTo: (department: OrgDepartment) => pathTo(structure, department),
    /** Departments whose name contains the text as it is written, and people who are called so. */
    search(text: string): OrgNode[] {
      const name = personName(text)
      return [
        ...departments.filter((one) => one.depart_name.includes(text)),
        ...everybody().filter((one) => one.real_name.includes(name)),
      ]
    },
  }
}
export type CompanyDirectory = ReturnType<typeof openDirectory>

/** What a person is in the company, beside his post. */
export function rolesOf(person: OrgMember): string[] {
  const roles: [string, unknown][] = [
    ['主管', Number(person.is_depart_head)],
    ['借调中', Number(person.transfer_status)],
    ['子管理', Number(person.is_admin)],
    ['超级管理员', Number(person.is_super_admin)],
    ['未激活', person.is_open_client != null && Number(person.is_open_client) === 0],
  ]
  return roles.filter(([, has]) => has).map(([role]) => role)
}
