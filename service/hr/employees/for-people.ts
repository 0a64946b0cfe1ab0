/*
 * Gives `people` its answers from the employee files by assigning functions to it, each of which
 * queries the database when called. Where a file is missing or says nothing, most of them fall
 * back to an empty value or to what the staff entry or account says.
 */
import type { Member } from '../../frame.ts'
import { isDay } from '../../ground/days.ts'
import type { House } from '../../house.ts'
import { LEFT } from '../../people/directory.ts'

type Reader = Pick<Member, 'staff_id' | 'customer_id'>

/**
 * What `people` asks of the files, as it knows no other module. Lists of everybody ask for it, so no file is opened.
 * `takeIn` begins those that are missing.
 */
export function answerPeople(
  { service: { db, news }, people, sessions }: House,
  takeIn: (me: Reader) => void,
) {
  /** The index of files begins with the company. */
  const fieldOf = <T>(staff_id: number, field: string) =>
    db
      .prepare<[object], T>(
        `SELECT ${field} FROM employee_files WHERE staff_id = @staff_id
           AND customer_id = (SELECT customer_id FROM staff WHERE staff_id = @staff_id)`,
      )
      .pluck()
      .get({ staff_id })
  people.codeOf = (staff_id) => fieldOf<string>(staff_id, 'code') ?? ''
  // `fieldOf` puts its second argument into the SQL text as it is, so an expression works as well
  // as a column; it must stay a literal from the code.
  people.salaryTypeOf = (staff_id) => fieldOf<number>(staff_id, "data ->> 'salary_type'") ?? 0

  const countedSince = db
    .prepare<[object], string>(
      `SELECT data ->> 'company_age_start_time' FROM employee_files
       WHERE customer_id = @customer_id AND staff_id = @staff_id`,
    )
    .pluck()
  people.serviceSince = ({ staff_id, customer_id, entry_date }) => {
    news.read(customer_id, 'employee_files', staff_id)
    const since = countedSince.get({ customer_id, staff_id }) ?? ''
    // No file, an empty value and something that isn't a day all end at the entry date.
    return isDay(since) ? since : entry_date
  }

  // Any row found means not forgotten: a staff entry that hasn't left, or one that has left but
  // still has a file while the account isn't cancelled. An account without staff entries is
  // forgotten too, unless activated.
  people.isForgotten = ({ staff_account_id, activated }) =>
    !activated &&
    !db
      .prepare<[number, number]>(
        `SELECT 1 FROM staff s WHERE staff_account_id = ? AND (staff_status <> ${LEFT} OR NOT ? AND EXISTS (
           SELECT 1 FROM employee_files f WHERE f.customer_id = s.customer_id AND f.staff_id = +s.staff_id))`,
      )
      .get(staff_account_id, Number(sessions.isCancelled(staff_account_id)))

  people.sexOf = ({ staff_id, staff_account_id }) =>
    fieldOf<number>(staff_id, 'sex') ?? people.account(staff_account_id)!.sex

  people.birthdays = (customer_id) => {
    // Has to come before the query, or people whose files are still missing would be left out of
    // the map.
    takeIn({ customer_id, staff_id: 0 })
    return new Map(
      db
        .prepare<[number], [staff_id: number, birth: string]>(
          'SELECT staff_id, birth FROM employee_files INDEXED BY employee_files_counted WHERE customer_id = ?',
        )
        .raw()
        .all(customer_id),
    )
  }
}
