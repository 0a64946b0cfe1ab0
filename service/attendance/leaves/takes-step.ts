/*
 * Moves leave balances to tables where a request takes hours on a day instead of from single
 * grants. `storeTakes` creates the new tables, copies the old uses, corrects the first days of
 * overtime grants, drops the old table, and then hands the yearly grants to `keepChangesOfYears`.
 * It reads `used_by`, `issued_by` and `balance_type`, so it has to run after the steps that add or
 * rename these columns.
 */
import type { Service } from '../../frame.ts'
import { hasTable } from '../../ground/steps.ts'
import type { Staff } from '../../people/directory.ts'
import { rounded } from '../calendar.ts'
import { yearlyGrants, yearOf } from './years.ts'

/**
 * Takes over states in which requests used up single grants, and a year's leave was granted when somebody first looked.
 * Requests take hours of a day here, and of a year's leave only what somebody has changed is kept; all balances stay.
 */
export function storeTakes({ db }: Service) {
  // One row for each request and date. The old uses don't say which day they were for, so all
  // hours of a request go to its first day: 8 from one grant and 16 from another become a single
  // take of 24. A deduction has no approval and gets the day it was issued.
  db.exec(`CREATE TABLE vacation_takes (
      taken_by INTEGER NOT NULL, staff_id INTEGER NOT NULL, vacation_setting_id INTEGER NOT NULL, date TEXT NOT NULL,
      hours REAL NOT NULL, PRIMARY KEY (taken_by, date)) WITHOUT ROWID;
    CREATE INDEX vacation_takes_of ON vacation_takes (staff_id, vacation_setting_id, date, hours);
    CREATE TABLE vacation_kept (
      vacation_balance_id INTEGER NOT NULL, staff_id INTEGER NOT NULL, vacation_setting_id INTEGER NOT NULL,
      until TEXT NOT NULL, hours REAL NOT NULL, PRIMARY KEY (vacation_balance_id, until)) WITHOUT ROWID;
    CREATE INDEX vacation_kept_of ON vacation_kept (staff_id, vacation_setting_id)`)
  // Nobody can have asked for leave before there were requests.
  if (hasTable(db, 'approvals'))
    db.exec(`INSERT INTO vacation_takes
        SELECT used_by, g.staff_id, g.vacation_setting_id,
          ifnull(substr(a.content ->> 'start_time', 1, 10), substr(d.issuing_time, 1, 10)) AS date, round(sum(u.hours), 2)
        FROM vacation_uses u JOIN vacation_balances g USING (vacation_balance_id)
          LEFT JOIN approvals a ON a.staff_approval_id = used_by
          LEFT JOIN vacation_balances d ON d.vacation_balance_id = used_by
        GROUP BY used_by HAVING date IS NOT NULL;
      -- Time off counts from the day of the overtime on.
      UPDATE vacation_balances SET start_date = ifnull(
          (SELECT substr(content ->> 'start_time', 1, 10) FROM approvals a
           WHERE a.staff_approval_id = vacation_balances.staff_approval_id), start_date)
        WHERE staff_approval_id > 0;
      UPDATE vacation_balances SET start_date = date(start_date, '-1 day')
        WHERE staff_approval_id = 0 AND issued_by = 0 AND balance_type = 1
          AND vacation_setting_id IN (SELECT vacation_setting_id FROM vacation_settings WHERE from_overtime = 1)`)
  // Only now, as the takes above are summed from it.
  db.exec('DROP TABLE vacation_uses')
  keepChangesOfYears(db)
}

/**
 * Yearly leave is worked out from the entry date, so a stored grant that equals the rule is
 * deleted, and one that differs shrinks to the difference.
 */
function keepChangesOfYears(db: Service['db']) {
  type Year = Pick<Staff, 'staff_id' | 'entry_date'> & {
    vacation_balance_id: number
    hours: number
    start_date: string
    end_date: string
    isRenamed: number
  }
  // Grants by hand, from overtime and deductions stay out. `isRenamed` compares the reason with
  // the usual one, such as 2026年度年假. The rows are all read before the loop, which changes and
  // deletes in the same table.
  const years = db
    .prepare<[], Year>(
      `SELECT b.vacation_balance_id, b.staff_id, b.hours, b.start_date, b.end_date, s.entry_date,
         b.reason <> substr(b.start_date, 1, 4) || '年度' || k.vacation_name AS isRenamed
       FROM vacation_balances b JOIN vacation_settings k USING (vacation_setting_id) JOIN staff s USING (staff_id)
       WHERE k.yearly = 1 AND b.issued_by = 0 AND b.staff_approval_id = 0 AND b.balance_type = 1`,
    )
    .all()
  const remove = db.prepare('DELETE FROM vacation_balances WHERE vacation_balance_id = ?')
  const keep = db.prepare(
    'UPDATE vacation_balances SET vacation_balance_id = ?, hours = ? WHERE vacation_balance_id = ?',
  )
  for (const {
    vacation_balance_id: id,
    staff_id,
    hours,
    start_date,
    end_date,
    entry_date,
    isRenamed,
  } of years) {
    const year = yearOf(start_date)
    // Asked for a single year, so there is one rule at most, and `rule` is undefined where the
    // year brings nothing.
    const [rule] = yearlyGrants({ staff_id, entered: '' }, entry_date, year, year)
    const isChanged = hours !== rule?.hours || end_date !== rule.end_date || isRenamed
    // The row takes over the id of the rule's grant and holds only what goes beyond it: if the
    // rule brings 80, a grant of 92 is kept as 12 and one of 72 as -8. Where just the end or the
    // reason differs, it is kept with 0 hours.
    if (rule && isChanged) keep.run(rule.vacation_balance_id, rounded(hours - rule.hours), id)
    else remove.run(id)
  }
}
