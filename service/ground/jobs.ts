import { setImmediate } from 'node:timers/promises'
import dayjs from 'dayjs'
import { unknown } from 'valibot'
import { type Member, Refusal, refuse, type Tell } from '../frame.ts'
import type { House } from '../house.ts'
import { orNum, orText } from '../input.ts'
import { bitByBit } from './bit-by-bit.ts'
import type { Paging } from './pages.ts'
import { records } from './records.ts'

const HOUR = 3_600_000

interface Due {
  name: string
  about: string
  due: string
}

interface Work<A = never> {
  run(about: A): void
  /**
   * It sets itself a next time again and again, at most so many milliseconds ahead. However long the service was off,
   * it is done once, with the present time, after all that was planned. What takes long does a part and sets itself
   * the present time: it goes on at once, with others' calls in between.
   */
  within?: number
  /** It can't be done: says so to whoever planned it. He may plan it anew. */
  refused?(about: A, reason: string): void
}

/** Where a long work stands; the numbers are on the wire. */
export const JobStatus = { running: 0, done: 1, failed: 2 } as const

/** Work for later, and work that takes long. */
export class Jobs {
  readonly #service: House['service']
  readonly #works = new Map<string, Work>()
  readonly #changes = new Map<string, (about: never) => void>()
  /** What has failed, and when it is tried again. It isn't written down, for the disk may be full. */
  readonly #failed = new Map<string, number>()
  readonly #running = new Map<number, { done: number; total: number }>()
  readonly #long
  #timer: NodeJS.Timeout | undefined

  constructor(house: Pick<House, 'service' | 'people'>) {
    this.#service = house.service
    house.service.steps('jobs', [
      `CREATE TABLE due_jobs (name TEXT NOT NULL, about TEXT NOT NULL, due TEXT NOT NULL,
         PRIMARY KEY (name, about)) WITHOUT ROWID;
       CREATE INDEX due_jobs_next ON due_jobs (due)`,
      'CREATE TABLE begun_changes (id INTEGER PRIMARY KEY, name TEXT NOT NULL, about TEXT NOT NULL)',
    ])
    this.#long = records(house, 'long_jobs', {
      id: 'job_id',
      fields: { kind: orText(), title: orText(), status: orNum(), result: unknown(), reason: orText() },
      by: ['kind', 'status'],
      own: true,
      quiet: true,
    })
  }

  /**
   * Work that is done at a given time, once, also when the service was not running then:
   *
   *     const release = jobs.later('release journal', (journal_id: number) => journals.release(journal_id))
   *     release.at('2026-03-12 09:00', journal_id) // a second time moves it
   *     release.drop(journal_id)
   *
   * It is one transaction, done in order and with the clock of its time. What the service fails at is tried again an
   * hour later; a refusal is final, but for what comes regularly.
   */
  later<A>(name: string, run: (about: A) => void, more: Omit<Work<A>, 'run'> = {}) {
    const { db } = this.#service
    this.#works.set(name, { run, ...more })
    const all = (time: string, those: readonly A[]) =>
      void db
        .prepare('INSERT OR REPLACE INTO due_jobs SELECT ?, value, ? FROM json_each(?)')
        .run(name, time, JSON.stringify(those.map((about) => JSON.stringify(about))))
    return {
      at: (time: string, about: A) => all(time, [about]),
      /** The same for each of many, one by one, so that nobody else has to wait. */
      all,
      drop: (about: A) =>
        void db.prepare('DELETE FROM due_jobs WHERE name = ? AND about = ?').run(name, JSON.stringify(about)),
    }
  }

  /**
   * Work that looks back at each month, in the morning after its last day. The answer plans the first time:
   *
   *     service.steps('pay slips', [jobs.monthly('pay slips of a month', () => issue(lastMonth()))])
   */
  monthly(name: string, run: () => void) {
    const { clock } = this.#service
    const plan = () => work.at(dayjs(clock.now()).add(1, 'month').format('YYYY-MM-01 10:00:00'), 0)
    const work = this.later(name, () => {
      run()
      plan()
    })
    return plan
  }

  /** Does all that is due, the oldest first. */
  catchUp = () => {
    for (const job of this.#due()) this.#do(job)
  };

  *#due() {
    const next = () => this.#nextPlanned() ?? this.#nextRegular()
    for (let job = next(); job; job = next()) yield job
  }

  #names = (isRegular: boolean) =>
    JSON.stringify(
      [...this.#works].flatMap(([name, { within }]) => (Boolean(within) === isRegular ? name : [])),
    )

  #rests = (key: string) => {
    const wait = (this.#failed.get(key) ?? 0) - this.#service.clock.now()
    return wait > 0 && wait <= HOUR
  }

  #nextPlanned() {
    const { db, clock } = this.#service
    const waiting = [...this.#failed.keys()].filter(this.#rests)
    return db
      .prepare<[string, string, string], Due>(
        `SELECT * FROM due_jobs WHERE due <= ? AND name IN (SELECT value FROM json_each(?))
           AND name || about NOT IN (SELECT value FROM json_each(?)) ORDER BY due LIMIT 1`,
      )
      .get(clock.stamp(), this.#names(false), JSON.stringify(waiting))
  }

  /** What is further ahead than it may be was planned while the clock stood wrong. */
  #nextRegular() {
    const { db, clock } = this.#service
    const now = clock.now()
    return db
      .prepare<[string], Due>('SELECT * FROM due_jobs WHERE name IN (SELECT value FROM json_each(?))')
      .all(this.#names(true))
      .find(
        ({ name, about, due }) =>
          (due <= clock.stamp(now) || due > clock.stamp(now + this.#works.get(name)!.within!)) &&
          !this.#rests(name + about),
      )
  }

  #do({ name, about: key, due }: Due) {
    const { db, clock, transact } = this.#service
    const { run, within, refused } = this.#works.get(name)!
    const about = JSON.parse(key) as never
    const work = () => {
      // Gone before it is done, so that it can set itself a next time.
      db.prepare('DELETE FROM due_jobs WHERE name = ? AND about = ?').run(name, key)
      run(about)
    }
    const attempt = (work: () => void) => {
      try {
        transact(work)
        this.#failed.delete(name + key)
      } catch (error) {
        this.#failed.set(name + key, clock.now() + HOUR)
        if (error instanceof Refusal && !within) return error
        console.error(`${name} failed:`, error)
      }
    }
    const refusal = attempt(within ? work : () => clock.at(dayjs(due).valueOf(), work))
    if (!refusal) return
    const untold = attempt(() => {
      db.prepare('DELETE FROM due_jobs WHERE name = ? AND about = ?').run(name, key)
      if (refused) refused(about, refusal.msg)
      else console.error(`${name} was refused:`, refusal.msg)
    })
    if (untold) console.error(`${name} could not be given up:`, untold)
  }

  /**
   * A change of so many things that others would wait for it:
   *
   *     const move = jobs.many('move people', ({ staff_id, depart_id }: Move) => people.move(staff_id, depart_id))
   *     post('…/move', fields, (_, { staff_ids, depart_id }) => (tell) =>
   *       move(staff_ids.map((staff_id) => ({ staff_id, depart_id })), tell))
   *
   * First all are tried, and when one is refused, nothing changes; `refused` may put that in words. Then each is a
   * transaction of its own, with others' calls in between. A restart only interrupts it: what is left is done next.
   */
  many<A extends object>(name: string, change: (about: A) => void) {
    this.#changes.set(name, change as (about: never) => void)
    return async (
      all: readonly A[],
      tell: Tell,
      refused: (faults: (A & { reason: string })[]) => void = ([first]) => first && refuse(first.reason),
    ) => {
      const { db, transact } = this.#service
      const told = (reasons: (string | undefined)[]) =>
        refused(all.flatMap((about, at) => (reasons[at] ? { ...about, reason: reasons[at] } : [])))
      const isTried = new Error('tried')
      const attempt = (about: A) => {
        try {
          transact(() => {
            change(about)
            throw isTried
          })
        } catch (error) {
          if (error instanceof Refusal) return error.msg
          if (error !== isTried) throw error
        }
      }
      let steps = 0
      const counted =
        <T, R>(work: (one: T) => R) =>
        (one: T) => {
          tell(++steps, 2 * all.length)
          return work(one)
        }
      told(await bitByBit(all, counted(attempt)))

      const begin = db.prepare('INSERT INTO begun_changes (name, about) VALUES (?, ?)')
      const begun = transact(() =>
        all.map((about) => ({
          name,
          about,
          id: Number(begin.run(name, JSON.stringify(about)).lastInsertRowid),
        })),
      )
      // What others have changed meanwhile may still refuse one.
      told(await bitByBit(begun, counted(this.#change)))
    }
  }

  /**
   * The same for each of those that somebody has ticked, as with `many`:
   *
   *     const end = jobs.each('end contracts', '请选择合同', (me, id, { day }: { day: string }) => contracts.end(me, id, day))
   *     post('…/end', { id: ids, day }, (me, { id, day }) => end(me, id, { day }))
   */
  each<W extends object>(name: string, nothing: string, change: (me: Member, id: number, wanted: W) => void) {
    interface Ticked {
      me: Member
      id: number
      wanted: W
    }
    const changeAll = this.many(name, ({ me, id, wanted }: Ticked) => change(me, id, wanted))
    return (me: Member, ticked: readonly number[], wanted: W) => {
      if (!ticked.length) refuse(nothing)
      const all = ticked.map((id) => ({ me, id, wanted }))
      return (tell: Tell) => changeAll(all, tell)
    }
  }

  /** Makes one of many changes; why it can't be made, if so. */
  #change = ({ id, name, about }: { id: number; name: string; about: object }): string | undefined => {
    const { db, transact } = this.#service
    if (!db.open) throw new Error('The service has stopped.')
    const end = db.prepare<[number]>('DELETE FROM begun_changes WHERE id = ?')
    try {
      transact(() => {
        this.#changes.get(name)!(about as never)
        end.run(id)
      })
    } catch (error) {
      end.run(id)
      if (error instanceof Refusal) return error.msg
      console.error(`${name} failed:`, error)
      return '服务出现问题，请稍后再试'
    }
  }

  /** What a restart has interrupted. */
  async #goOn() {
    const left = this.#service.db
      .prepare<[], { id: number; name: string; about: string }>('SELECT * FROM begun_changes ORDER BY id')
      .all()
    await bitByBit(left, ({ id, name, about }) => {
      const reason = this.#change({ id, name, about: JSON.parse(about) as object })
      if (reason) console.error(`${name} could not be ended:`, reason)
    })
  }

  /**
   * Long work in the background, for which the client shows a progress bar. Its state stays with the person:
   *
   *     const job_id = jobs.run(me, 'attendance report', '考勤月报', async (tell) => {
   *       for (const [done, part] of parts.entries()) { await add(part); tell(done, parts.length) }
   *       return files.made(me, () => writeSheet('考勤月报', columns, rows))()
   *     })
   */
  run(me: Member, kind: string, title: string, work: (tell: Tell) => Promise<unknown>): number {
    const start = { kind, title, status: JobStatus.running, result: null, reason: '' }
    const { job_id } = this.#long.add(me, start)
    const end = (outcome: { status: number; result?: unknown; reason?: string }) => {
      this.#running.delete(job_id)
      if (this.#service.db.open) this.#long.change(me, { job_id, ...outcome })
    }
    this.#service.afterCommit(() => {
      this.#running.set(job_id, { done: 0, total: 0 })
      work((done, total) => this.#running.set(job_id, { done, total })).then(
        (result) => end({ status: JobStatus.done, result }),
        (error: Error & { msg?: string }) => {
          if (!error.msg) console.error(`${kind} failed:`, error)
          end({ status: JobStatus.failed, reason: error.msg ?? '服务出现问题，请稍后再试' })
        },
      )
    })
    return job_id
  }

  /** How far one of the person's own is, and what came of it. */
  state = (me: Member, job_id: number) => this.#present(this.#long.one(me, job_id))

  /** The person's own of a kind, the newest first. */
  list = (me: Member, kind: string, paging: Paging) => {
    const found = this.#long.list(me, { kind, ...paging })
    return { ...found, data: found.data.map(this.#present) }
  }

  #present = <J extends { job_id: number; status: number; reason: string }>(job: J) => {
    const progress = this.#running.get(job.job_id)
    // A restart cuts it short.
    const lost = job.status === JobStatus.running && !progress
    return {
      ...job,
      ...(progress ?? { done: 0, total: 0 }),
      ...(lost && { status: JobStatus.failed, reason: '服务已重启，请重新开始' }),
    }
  }

  /** Looks every second whether something is due. Whoever calls meanwhile is answered between two works. */
  start() {
    this.#goOn().catch((error: unknown) => console.error('Begun changes could not be read:', error))
    this.#look()
  }
  #look() {
    this.#timer = setTimeout(async () => {
      try {
        for (const job of this.#due()) {
          this.#do(job)
          await setImmediate()
          if (!this.#timer) return
        }
      } catch (error) {
        console.error('Planned work could not be read:', error)
      }
      this.#look()
    }, 1_000)
  }
  stop() {
    clearTimeout(this.#timer)
    this.#timer = undefined
  }
}
