/*
 * Runs planned work, background work and large changes against a test house. The tests of planned
 * work move the clock by hand and call `catchUp` themselves, so they decide when time passes and
 * when the service looks. Two tests close a house and open another on the same directory, to show
 * what the database carries over. Handlers often note their runs in plain variables, which a
 * rolled-back transaction doesn't undo, so failed attempts are seen too.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished, vi } from 'vitest'
import { refuse } from '../frame.ts'
import { openTestHouse } from '../testing.ts'
import { JobStatus } from './jobs.ts'

it('does what is due once, in order, also after a restart', () => {
  const data = mkdtempSync(join(tmpdir(), 'velqa-jobs-'))
  onTestFinished(() => rmSync(data, { recursive: true, force: true }))
  const done: unknown[] = []
  // Like a start of the service: both houses share the directory and so the planned rows, but the
  // functions aren't stored and must be registered anew. A row whose name isn't registered is not
  // picked.
  const open = () => {
    const house = openTestHouse({ data })
    const wish = house.jobs.later('wish', (who: { name: string }) => {
      // Noted before the throw, so a failed attempt counts as well, though its row stays planned.
      done.push(who.name)
      if (who.name === 'broken') throw new Error('broken')
    })
    const daily = house.jobs.later('daily', (day: number) => {
      done.push(day)
      // The clock here shows the time the work was due, not the present, so the next time is a day
      // after the planned one.
      daily.at(house.service.clock.stamp(house.service.clock.now() + 86_400_000), day)
    })
    return {
      house,
      wish,
      daily,
      day: (n: number) => house.service.clock.stamp(house.service.clock.now() + n * 86_400_000),
    }
  }

  const first = open()
  first.wish.at(first.day(2), { name: 'late' })
  first.wish.at(first.day(1), { name: 'early' })
  first.wish.at(first.day(1), { name: 'dropped' })
  first.wish.drop({ name: 'dropped' })
  first.wish.at(first.day(1), { name: 'moved' })
  // Name and content are the key of a row, so day 9 replaces day 1.
  first.wish.at(first.day(9), { name: 'moved' })
  first.house.jobs.catchUp()
  first.house.close()
  expect(done).toEqual([])

  vi.spyOn(console, 'error').mockReturnValue()
  const { house, wish, daily, day } = open()
  house.service.clock.advance(3 * 86_400_000)
  // Set late but due earliest, so it comes first: the order is that of the due times.
  wish.at(day(-4), { name: 'broken' })
  daily.at(day(0), 7)
  // The first round does all four. Then `broken` rests for an hour and 7 has moved to the next
  // day, so the other rounds add nothing.
  for (let i = 0; i < 3; i++) house.jobs.catchUp()
  expect(done).toEqual(['broken', 'early', 'late', 7])
  house.service.clock.advance(86_400_000)
  house.jobs.catchUp()
  // Sorted, so that it doesn't matter which of the two came first.
  expect(done.slice(4).toSorted()).toEqual([7, 'broken'])
  house.close()
})

it('does what was planned with the clock of its own day, then once what comes regularly', () => {
  const house = openTestHouse()
  const { service, jobs } = house
  const { clock } = service
  const done: string[] = []
  const note = (what: string) => done.push(`${what} ${clock.stamp()}`)
  const every = jobs.later(
    'every hour',
    () => {
      note('hour')
      every.at(clock.stamp(clock.now() + 3_600_000), 0)
    },
    { within: 3_600_000 },
  )
  const planned = jobs.later('planned', note)
  every.at('2026-03-11 11:00:00', 0)
  planned.at('2026-03-16', 'begins')
  // Planned last but due first. Hour 24 of the 13th is read as midnight of the 14th, and as text
  // it still sorts before `2026-03-16`.
  planned.at('2026-03-13 24:00:00', 'ends')
  clock.set(Date.parse('2026-03-20T12:30:00'))
  jobs.catchUp()
  jobs.catchUp()
  // Nine days of missed hours give a single run, after the planned works. It sets itself 13:30,
  // exactly an hour ahead and so still within the limit; the second round does nothing.
  expect(done).toEqual(['ends 2026-03-14 00:00:00', 'begins 2026-03-16 00:00:00', 'hour 2026-03-20 12:30:00'])

  // The clock was ahead.
  clock.set(Date.parse('2026-03-11T12:30:00'))
  // The row still says 13:30 on the 20th, more than an hour ahead of 12:30 on the 11th, so it is
  // done at once and sets itself 13:30 on the 11th.
  jobs.catchUp()
  jobs.catchUp()
  expect(done.slice(3)).toEqual(['hour 2026-03-11 12:30:00'])
  house.close()
})

it('says once why something can not be done, and outlasts a database that takes nothing', () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const house = openTestHouse()
  const { service, jobs } = house
  const told: string[] = []
  const wish = jobs.later('wish', (why: string) => void (why && refuse(why)), {
    refused: (_, reason) => told.push(reason),
  })
  const past = service.clock.stamp()
  wish.at(past, '没有这个部门')
  wish.at(past, '')
  // SQLite now takes no writes, so deleting the row fails before the work runs. That is no
  // refusal: both rows stay, rest for an hour, and nobody is told.
  service.db.pragma('query_only = ON')
  jobs.catchUp()
  service.db.pragma('query_only = OFF')
  expect(told).toEqual([])
  // The rest is over exactly at the first hour. Telling the refusal and deleting its row are one
  // transaction, so later rounds find nothing.
  for (let hour = 0; hour < 3; hour++) {
    service.clock.advance(3_600_000)
    jobs.catchUp()
  }
  expect(told).toEqual(['没有这个部门'])
  expect(service.db.prepare(`SELECT * FROM due_jobs WHERE name = 'wish'`).all()).toEqual([])
  house.close()
})

it('tries again an hour later what comes regularly, and to say what could not be said', () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const { service, jobs, close } = openTestHouse()
  const tried = { regular: 0, told: 0 }
  // With `within` a refusal isn't final: the deletion of the row is rolled back, and the same row
  // is tried again.
  const every = jobs.later('every hour', () => refuse(`没有班次${++tried.regular}`), { within: 3_600_000 })
  const wish = jobs.later('wish', () => refuse('没有这个部门'), {
    refused() {
      if (++tried.told > 9) throw new Error('again and again')
      // Refusing here rolls back the giving up as well, so the wish stays planned and both steps
      // are repeated.
      refuse('没有这个人')
    },
  })
  every.at(service.clock.stamp(), 0)
  wish.at(service.clock.stamp(), 0)
  for (let hour = 0; hour < 3; hour++) {
    jobs.catchUp()
    // Finds both resting. Tries at hours 0, 1 and 2 make three.
    jobs.catchUp()
    service.clock.advance(3_600_000)
  }
  expect(tried).toEqual({ regular: 3, told: 3 })
  close()
})

it('tells how far long work is, and what became of it, to who began it', async () => {
  const house = openTestHouse()
  const [me, other] = [1, 2].map((ending) => {
    const staff = house.people.staff(house.as(ending).staff_id)!
    return { ...staff, session_id: 0 }
  })
  let go = () => {}
  // Holds the work back, so that it can be seen running until `go` is called.
  const wait = new Promise<void>((resolve) => (go = resolve))
  const id = house.jobs.run(me!, 'report', '月报', async (tell) => {
    tell(1, 3)
    await wait
    return { path: 'a.xlsx' }
  })
  const fails = house.jobs.run(me!, 'report', '月报', async () => refuse('没有数据'))
  // Nothing was awaited since `run`, so the work has already come to its own `await` and told 1 of
  // 3.
  expect(house.jobs.state(me!, id)).toMatchObject({ status: JobStatus.running, done: 1, total: 3 })
  expect(() => house.jobs.state(other!, id)).toThrow()
  go()
  // The outcome is written in a callback of the work's promise, hence after `go` has returned.
  await vi.waitFor(() =>
    expect(house.jobs.state(me!, id)).toMatchObject({ status: JobStatus.done, result: { path: 'a.xlsx' } }),
  )
  const paging = { page: 1, page_size: 10 }
  expect(house.jobs.list(me!, 'report', paging)).toMatchObject({
    total: 2,
    data: [{ job_id: fails, status: JobStatus.failed, reason: '没有数据' }, { job_id: id }],
  })
})

it('changes many as a whole or not at all, with others in between, and goes on after a restart', async () => {
  const data = mkdtempSync(join(tmpdir(), 'velqa-jobs-'))
  onTestFinished(() => rmSync(data, { recursive: true, force: true }))
  const open = () => {
    const house = openTestHouse({ data })
    const { db } = house.service
    db.exec('CREATE TABLE IF NOT EXISTS counted (n INTEGER PRIMARY KEY)')
    const count = house.jobs.many('count', ({ n }: { n: number }) => {
      if (n < 0) refuse(`${n} is none`)
      db.prepare('INSERT INTO counted VALUES (?)').run(n)
      // Blocks for 2 ms, so that fifty changes last at least 100 ms and can be caught half done.
      const end = performance.now() + 2
      while (performance.now() < end);
    })
    const counted = () => db.prepare<[], number>('SELECT count(*) FROM counted').pluck().get()!
    return { house, count, counted }
  }
  const first = open()
  const told = vi.fn()
  // The insertion of 1 succeeds in the trial but is rolled back; -2 is refused there, so the real
  // changes aren't begun.
  await expect(first.count([{ n: 1 }, { n: -2 }], told)).rejects.toMatchObject({ msg: '-2 is none' })
  expect(first.counted()).toBe(0)

  const broken = first.count(
    Array.from({ length: 50 }, (_, n) => ({ n })),
    told,
  )
  // Attached before the house closes, so that the rejection is already handled when the next
  // change finds the database closed.
  const cut = expect(broken).rejects.toThrow()
  await vi.waitUntil(() => first.counted() > 0, { interval: 1, timeout: 10_000 })
  expect(first.counted()).toBeLessThan(50)
  // Fifty trials and fifty changes make 100 steps, and step 50 is the last trial.
  expect(told).toHaveBeenCalledWith(50, 100)
  first.house.close()
  await cut

  const { house, counted } = open()
  // Takes up the rows that are left. A change and the deletion of its row are one transaction, so
  // what was done isn't done again.
  house.jobs.start()
  await vi.waitUntil(() => counted() === 50, 10_000)
  house.close()
})
