/*
 * Checks how stored tables are brought up to date, first with `runSteps` alone and then through a
 * whole house. The first test lengthens one list of steps call by call on a database in memory,
 * with rows put in between to show what survives. The second loads an old state from SQL into a
 * file and starts a house on it twice: the first start has to bring it up to date, the second has
 * to accept the result.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { expect, it, onTestFinished } from 'vitest'
import { openTestHouse } from '../testing.ts'
import { runSteps } from './steps.ts'

it('runs each step once, keeps what is there, and leaves a newer state alone', () => {
  const db = new Database(':memory:')
  const first = `CREATE TABLE pens (id INTEGER PRIMARY KEY); CREATE TABLE caps (pen_id INTEGER REFERENCES pens ON DELETE CASCADE)`
  const second =
    "ALTER TABLE pens ADD COLUMN colour TEXT NOT NULL DEFAULT 'blue'; INSERT INTO pens VALUES (2, 'red')"
  // Dropping `pens` with foreign keys on would delete its rows first, and the cascade would empty
  // `caps`; the count of `caps` below guards against that.
  const anew = `CREATE TABLE new_pens (id INTEGER PRIMARY KEY, colour TEXT NOT NULL, length REAL);
    INSERT INTO new_pens SELECT *, 14 FROM pens; DROP TABLE pens; ALTER TABLE new_pens RENAME TO pens`
  runSteps(db, 'pens', [first])
  db.exec('INSERT INTO pens VALUES (1); INSERT INTO caps VALUES (1)')
  runSteps(db, 'pens', [first, second])
  // Nothing may run here: adding `colour` a second time would throw.
  runSteps(db, 'pens', [first, second])
  // The last step fails after `anew` has run, so the transaction takes back both the new table and
  // the count of steps. Otherwise the next call with `anew` would skip it or trip over what it
  // left.
  expect(() => runSteps(db, 'pens', [first, second, anew, 'not SQL'])).toThrow()
  expect(db.prepare('SELECT * FROM pens').all()).toHaveLength(2)
  runSteps(db, 'pens', [first, second, anew])
  expect(db.prepare('SELECT * FROM pens').all()).toEqual([
    { id: 1, colour: 'blue', length: 14 },
    { id: 2, colour: 'red', length: 14 },
  ])
  expect(db.prepare('SELECT * FROM caps').all()).toHaveLength(1)
  // Three steps are recorded and one is given, so it throws before touching a table.
  expect(() => runSteps(db, 'pens', [first])).toThrow('newer version')
})

it('starts on the state from before there were numbered steps', async () => {
  const data = mkdtempSync(join(tmpdir(), 'velqa-first-state-'))
  const db = new Database(join(data, 'service.db'))
  db.exec(readFileSync(join(import.meta.dirname, 'first-state.sql'), 'utf8'))
  db.close()
  for (const start of ['first', 'second']) {
    const house = openTestHouse({ data })
    // Registered in both rounds for the same folder; `force` lets the second removal pass when the
    // folder is already gone.
    onTestFinished(() => rmSync(data, { recursive: true, force: true }))
    const signIn = { mobile: '13800000012', password: 'velqa-demo' }
    const me = house.as(12)
    expect((await me.post('desktop/staff.Auth/passwordLogin', signIn)).code, start).toBe(200)
    const again = house.signIn(12)
    const approvals = await again.get('desktop/approval.StaffApproval/myInitiateApproval', { page: 1 })
    expect(approvals.data, start).toMatchObject({ data: [{ staff_approval_id: 90_000_001 }] })
    const { data: chats } = await house
      .as(1)
      .get('desktop/mit.chat/getGroupMessageRecord', { group_id: 6_000_001 })
    expect(chats, start).toMatchObject({ list: [{}, {}] })
    expect(house.people.staff(me.staff_id), start).toMatchObject({ post_name: '前端工程师' })
    const draft = await again.get('desktop/approval.StaffApproval/getDraft', { type: 343 })
    expect(draft.data, start).toMatchObject({
      staff_approval_draft_id: 100_000_001,
      content: { remarks: '搬家' },
    })
    const asked = await house.as(5).get('desktop/hr.NonStaffApply/list')
    expect(asked.data, start).toMatchObject({ list: { data: [{ real_name: '顾南星', apply_status: '1' }] } })
    // The next round opens the same folder, and so reads what this one stored.
    house.close()
  }
})
