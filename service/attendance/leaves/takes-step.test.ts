/*
 * Loads an older state into a database on disk, lets the service bring it up to date on opening,
 * and checks that balance and used hours come out the same.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { expect, it, onTestFinished } from 'vitest'
import { openTestHouse } from '../../testing.ts'

it('leaves everybody what he had in a state whose requests used up single grants', () => {
  const data = mkdtempSync(join(tmpdir(), 'velqa-takes-'))
  onTestFinished(() => rmSync(data, { recursive: true, force: true }))
  const db = new Database(join(data, 'service.db'))
  db.exec(readFileSync(join(import.meta.dirname, '../../ground/first-state.sql'), 'utf8'))
  // Somebody was given more than his years bring.
  db.exec('UPDATE vacation_balances SET hours = 92')
  // The service opens the same file next, so this connection is closed first.
  db.close()

  const house = openTestHouse({ data })
  house.service.clock.set(Date.parse('2026-10-20T10:00'))
  const staff = house.people.staff(300_009)!
  const annual = house.leaves.kinds(staff.customer_id).find((kind) => kind.yearly)!
  const entries = () =>
    house.leaves.balances.entries(staff, annual, { page: 1, page_size: 10, limit: 0 }).data
  // 92 granted less 24 used leaves 68. The used hours must arrive as takes of the request, or the
  // release below would have nothing to give back.
  expect(entries()[0]).toMatchObject({ hours: 92, used: 24, left: 68, reason: '2026年度年假' })
  // What he took is still there to be given back.
  house.leaves.release(90_000_001, staff)
  expect(house.leaves.balances.left(staff, annual)).toBe(92)
  house.close()
})
