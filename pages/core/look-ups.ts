import type { Id } from '@bridge'
import { getPhoneBook, type PhoneBook, type PhoneBookDepartment, type PhoneBookEntry } from './api/account.ts'

/** The phone-book entries of a person: one for each department in which he works. */
export async function findPhoneBookStaff(staffId: Id | null | undefined): Promise<PhoneBookEntry[]> {
  if (!staffId) return []
  const { code, data } = await getPhoneBook()
  if (code !== 200) return []
  return everybodyIn(data).filter((person) => String(person.staff_id) === String(staffId))
}
/** Who works in several departments is there once for each. */
export const everybodyIn = ({ department, not_in_department_staff_phone_nook: others }: PhoneBook) => [
  ...department.flatMap(peopleIn),
  ...others,
]
const peopleIn = ({ PhoneBook, child }: PhoneBookDepartment): PhoneBookEntry[] => [
  ...(PhoneBook ?? []),
  ...(child ?? []).flatMap(peopleIn),
]
