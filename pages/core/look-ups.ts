import type { Id } from '@bridge'
import { getPhoneBook, type PhoneBookDepartment, type PhoneBookPerson } from './api/account.ts'

/** The phone-book entries of a person: one for each department in which he works. */
export async function findPhoneBookStaff(staffId: Id | null | undefined): Promise<PhoneBookPerson[]> {
  if (!staffId) return []
  const { code, data } = await getPhoneBook()
  if (code !== 200) return []
  const everyone = [...data.department.flatMap(peopleIn), ...data.not_in_department_staff_phone_nook]
  return everyone.filter((person) => String(person.staff_id) === String(staffId))
}
const peopleIn = ({ PhoneBook, child }: PhoneBookDepartment): PhoneBookPerson[] => [
  ...(PhoneBook ?? []),
  ...(child ?? []).flatMap(peopleIn),
]
