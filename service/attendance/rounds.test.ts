/*
 * Lets the clock of a test house run on and compares what the rounds leave in its database. The
 * first test starts two houses from the same data, lets one run through, makes the other fail at
 * one person's punches, and expects equal clockings and notices once the second is opened again.
 * The other test looks at the punches from before March.
 */
import { cpSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished, vi } from 'vitest'
import { openTestHouse, type TestHouse } from '../testing.ts'

const LATER = '2026-04-08'

it('goes on where it was cut short after four weeks off, with nothing twice and nothing missing', () => {
  const folder = mkdtempSync(join(tmpdir(), 'velqa-rounds-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  const open = (name: string) => openTestHouse({ data: join(folder, name), people: 150 })
  open('whole').close()
  // Copied once the house is closed, so that both runs start from the same files.
  cpSync(join(folder, 'whole'), join(folder, 'cut'), { recursive: true })

  const everything = ({ service: { db } }: TestHouse) => ({
    punches: db.prepare('SELECT staff_id, time FROM clockings ORDER BY staff_id, time').all(),
    notices: db.prepare(`SELECT content FROM notices ORDER BY content`).all(),
  })
  const whole = open('whole')
  const last = whole.people.everybody().at(-1)!
  const daysOfLast = ({ results }: TestHouse) => {
    const days = results.of(last)(last).between('2026-03-11', LATER)
    return days.map(({ date, texts, punches }) => [date, texts, punches.map(({ time }) => time)])
  }
  whole.to(LATER)
  const [expected, days] = [everything(whole), daysOfLast(whole)]
  whole.close()

  const cut = open('cut')
  const failed = vi.spyOn(console, 'error').mockReturnValue()
  const { clockings } = cut.results
  const { add } = clockings
  // Punches of others still go through, so this round gets some of its work done before it fails.
  clockings.add = (punch) => {
    if (punch.staff_id === last.staff_id) throw new Error('cut short')
    add(punch)
  }
  cut.to(LATER)
  expect(failed).toHaveBeenCalled()
  // Asking for his days plays his phone up to now, which would throw again with the failing `add`
  // in place.
  clockings.add = add
  // Whoever is asked about before his turn has punched until now.
  expect(daysOfLast(cut)).toEqual(days)
  cut.close()

  // Opened on the same folder, it has just what the failed run had stored to go on from.
  const again = open('cut')
  again.to(LATER)
  expect(everything(again)).toEqual(expected)
  again.close()
})

it('leaves what a new company has punched before its first day as it was', () => {
  const house = openTestHouse()
  const february = () =>
    house.service.db
      .prepare(`SELECT staff_id, time FROM clockings WHERE time < '2026-03' ORDER BY staff_id, time`)
      .all()
  const before = february()
  house.to('2026-03-12')
  expect(february()).toEqual(before)
  house.close()
})
