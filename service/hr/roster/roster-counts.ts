/*
 * Counts the employees of a company by type and state, and those for whom something falls due
 * within the next days. `summary` takes its basic figures from one grouped query, adds them up in
 * memory, and asks the helpers for birthdays, departures, ending contracts and retirements. Days
 * are texts such as 2026-03-11, whose order as text is their order in time, so the queries compare
 * them directly.
 */
import { DAY } from '../../ground/news.ts'
import type { House } from '../../house.ts'
import { LEAVING, LEFT, PROBATION, REGULAR } from '../../people/directory.ts'
import { ContractState } from '../contracts/contract-days.ts'
import { addDays } from '../../ground/days.ts'
import { retirementAge } from '../employees/employees.ts'

/**
 * The counts go out without their type, so a client knows them by their place in this list.
 * Somebody of another type is in `total_count` but in none of the counts.
 */
const TYPES = [43, 44, 45, 46, 47, 48]
/** How far ahead the cards of coming events look. */
export const SOON = 30

/** Who has a day has retired from that day on. */
const RETIRED = `iif(f.retire_time > '1', f.retire_time <= @today, f.is_retire = 1)`

/**
 * A row of the grouped query in `summary`. `retired` and `becoming` are parts of `count`. All
 * fields are numbers, so that `sum` can add up whichever is named.
 */
interface Counted {
  type: number
  status: number
  count: number
  retired: number
  becoming: number
}

/** How many employees there are of each kind, and of how many something is to be remembered soon. */
export function rosterCounts({ service }: House) {
  const { db, clock, news } = service

  /** Whose birthday is within so many days, also over the turn of the year. */
  function birthdays(customer_id: number, days: number): number[] {
    // Birthdays are compared by month and day. On 2026-03-11, 30 days give 03-11 to 04-10. On
    // 2026-12-20 they give 12-20 to 01-19, where the start is the greater, so the query takes what
    // is after the one or before the other. `days` has to stay below a year.
    const from = clock.today().slice(5)
    const to = addDays(clock.today(), days).slice(5)
    // SQLite refuses a query whose `INDEXED BY` index it can't use, so dropping or renaming that
    // index breaks this. The length of 10 leaves out whoever has no full date of birth.
    return db
      .prepare<[object], number>(
        `SELECT f.staff_id FROM employee_files f INDEXED BY employee_files_counted JOIN staff s USING (staff_id), (SELECT @from AS a, @to AS z)
         WHERE f.customer_id = @customer_id AND s.staff_status <> ${LEFT} AND length(f.birth) = 10
           AND CASE WHEN a <= z THEN substr(f.birth, 6) BETWEEN a AND z
             ELSE substr(f.birth, 6) >= a OR substr(f.birth, 6) <= z END`,
      )
      .pluck()
      .all({ customer_id, from, to })
  }

  /** Who is about to retire within so many days: he has a day, or reaches the age. */
  function retiring(customer_id: number, days: number): number[] {
    const today = clock.today()
    // Makes one `WHEN` for each sex. If the age were 60, a birth on 1966-04-02 would give
    // 2026-04-02: the year is added up and the rest of the date put behind it. Another value of
    // `sex` gives NULL, and so no match.
    const ages = [1, 2].map((sex) => `WHEN ${sex} THEN ${retirementAge(sex)}`).join(' ')
    // A retirement day that is today counts as retired already, so it isn't among these although
    // the range begins today.
    return db
      .prepare<[object], number>(
        `SELECT f.staff_id FROM employee_files f INDEXED BY employee_files_counted JOIN staff s USING (staff_id)
         WHERE f.customer_id = @customer_id AND s.staff_status <> ${LEFT} AND NOT ${RETIRED}
           AND iif(f.retire_time > '1', f.retire_time,
             (substr(f.birth, 1, 4) + CASE f.sex ${ages} END) || substr(f.birth, 5)) BETWEEN @today AND @soon`,
      )
      .pluck()
      .all({ customer_id, today, soon: addDays(today, days) })
  }
  // The state of employment isn't asked here, so people who have left are included; `retire_count`
  // in `summary` is limited to those present.
  const retired = (customer_id: number) =>
    db
      .prepare<[object], number>(
        `SELECT f.staff_id FROM employee_files f INDEXED BY employee_files_counted
         WHERE f.customer_id = @customer_id AND ${RETIRED}`,
      )
      .pluck()
      .all({ customer_id, today: clock.today() })

  /** How many contracts end without another after them. */
  function expiring(customer_id: number, from: string, to: string) {
    news.read(customer_id, 'contracts')
    // Counts contracts and not people. Both ends of the range belong to it.
    return db
      .prepare<[object], number>(
        `SELECT count(*) FROM contracts c JOIN staff s USING (staff_id)
         WHERE c.customer_id = @customer_id AND c.end_date BETWEEN @from AND @to AND c.is_present > 0
           AND c.contract_status <> ${ContractState.expired} AND s.staff_status <> ${LEFT}`,
      )
      .pluck()
      .get({ customer_id, from, to })!
  }

  /** How many are to leave, also where others have still to agree to it. */
  function departing(customer_id: number, from: string, to: string) {
    news.read(customer_id, 'resignations')
    return db
      .prepare<[object], number>(
        `SELECT count(*) FROM resignations
         WHERE customer_id = @customer_id AND state IN ('asked', 'leaving') AND dimission_time BETWEEN @from AND @to`,
      )
      .pluck()
      .get({ customer_id, from, to })!
  }

  /** `waiting` are those whose first day is still to come. */
  function summary(customer_id: number, waiting: number) {
    news.read(customer_id, DAY)
    const today = clock.today()
    const soon = addDays(today, SOON)
    // SQLite gives 1 or 0 for a comparison, so summing the conditions counts the rows for which
    // they hold.
    const groups = db
      .prepare<[object], Counted>(
        `SELECT s.staff_type AS type, s.staff_status AS status, count(*) AS count, sum(${RETIRED}) AS retired,
           sum(f.to_formal_time BETWEEN @today AND @soon) AS becoming
         FROM employee_files f INDEXED BY employee_files_counted JOIN staff s USING (staff_id) WHERE f.customer_id = @customer_id GROUP BY 1, 2`,
      )
      .all({ customer_id, today, soon })
    // Who is about to leave is still present; only who has left is taken out.
    const present = groups.filter(({ status }) => status !== LEFT)
    const sum = (of: Counted[], what: keyof Counted = 'count') =>
      of.reduce((total, group) => total + group[what], 0)
    // Looks in `groups` and not in `present`, because the list of states also wants those who have
    // left.
    const inState = (state: number) => groups.filter(({ status }) => status === state)
    const event = (count: number) => ({ count, days: SOON, start_date: today, end_date: soon })
    // The lists go out by place, without names: first those still to come, then probation,
    // regular, leaving and left. `waiting` isn't part of `total_count`. The reminders have a fixed
    // order too, and share one range of days.
    return {
      employee_type_list: {
        total_count: sum(present),
        list: TYPES.map((type) => ({ count: sum(present.filter((group) => group.type === type)) })),
      },
      employee_status_list: {
        list: [waiting, ...[PROBATION, REGULAR, LEAVING, LEFT].map((state) => sum(inState(state)))].map(
          (count) => ({
            count,
          }),
        ),
      },
      retire_count: sum(present, 'retired'),
      expiration_reminder_list: {
        list: [
          sum(inState(PROBATION), 'becoming'),
          departing(customer_id, today, soon),
          birthdays(customer_id, SOON).length,
          expiring(customer_id, today, soon),
          retiring(customer_id, SOON).length,
        ].map(event),
      },
    }
  }
  return { birthdays, retired, retiring, summary }
}
