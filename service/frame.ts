import Database from 'better-sqlite3'
import dayjs from 'dayjs'
import { object, safeParse, type InferOutput, type ObjectEntries, type ObjectSchema } from 'valibot'
import { News, type Sources } from './ground/news.ts'
import { personName } from './ground/person-name.ts'
import { type Numbered, type CallOutcome, Repeats } from './ground/repeats.ts'
import { runSteps, type SchemaStep } from './ground/steps.ts'
import type { Right } from './people/rights.ts'

/** The signed-in person in the company that he works in at the moment. */
export interface Member {
  staff_id: number
  staff_account_id: number
  customer_id: number
  real_name: string
  session_id: number
}

/** Why a call is not carried out. Code 422 shows `msg` to the person who asked. */
export class Refusal extends Error {
  constructor(
    readonly msg: string,
    readonly code = 422,
    readonly data: unknown = null,
  ) {
    super(msg)
  }
}
export function refuse(msg: string, code?: number, data?: unknown): never {
  throw new Refusal(msg, code, data)
}

/** A reply whose `msg` or `code` matters to the caller. Unlike a refusal it keeps what the call changed. */
export class Said {
  constructor(
    readonly msg: string,
    readonly data: unknown = null,
    readonly code = 200,
  ) {}
}
export const say = (msg: string, data?: unknown, code?: number) => new Said(msg, data, code)

/** What the caller is told of it. */
export const outcomeOf = (result: unknown): CallOutcome => {
  const { code, msg, data } = result instanceof Said ? result : say('success', result)
  return { code, msg, data }
}

/** The one clock of the service; tests set it. */
export class Clock {
  #shift = 0
  #fixed: number | undefined
  now = () => this.#fixed ?? Date.now() + this.#shift
  seconds = () => Math.floor(this.now() / 1000)
  /** As the clock on the wall shows it: `YYYY-MM-DD HH:mm:ss`. */
  stamp = (ms = this.now()) => dayjs(ms).format('YYYY-MM-DD HH:mm:ss')
  today = () => this.stamp().slice(0, 10)
  set(ms: number) {
    this.#fixed = ms
  }
  advance(ms: number) {
    if (this.#fixed === undefined) this.#shift += ms
    else this.#fixed += ms
  }
  /** Does something as it would have been done at that moment. */
  at<T>(ms: number, work: () => T): T {
    const now = this.#fixed
    this.#fixed = ms
    try {
      return work()
    } finally {
      this.#fixed = now
    }
  }
}

export interface UploadedFile {
  /** The field of the form that it came in. */
  field?: string
  name: string
  type: string
  bytes: Buffer
}

export type Frame = { action: string } & Record<string, unknown>

type Input<E extends ObjectEntries> = InferOutput<ObjectSchema<E, undefined>>
type Handler<E extends ObjectEntries, M, R = unknown> = (me: M, input: Input<E>, files: UploadedFile[]) => R

/** What a call was given, as it is described; refuses what doesn't fit. */
export function readInput<E extends ObjectEntries>(
  schema: ObjectSchema<E, undefined>,
  input: unknown,
): Input<E> {
  const checked = safeParse(schema, input)
  if (checked.success) return checked.output
  const [issue] = checked.issues
  return refuseInput(issue.path?.map((step) => step.key).join('.') ?? 'the whole')
}

/** Nobody can mend what his window has sent wrong, so only the log says what it was. */
export function refuseInput(what: string): never {
  console.warn('Input that can not be read:', what)
  return refuse('操作失败，请刷新后重试', 400)
}

const callerOf = ({ staff_account_id, call_number }: Omit<Numbered, 'path'>) =>
  `${staff_account_id} ${call_number}`

/** The number by which a call is known again; what is so short that callers could meet by chance is none. */
function callNumber(input: unknown): string | undefined {
  const number = (input as { call_number?: unknown } | null)?.call_number
  return typeof number === 'string' && /^[\w-]{16,64}$/.test(number) ? number : undefined
}

/** Says how far a call is that takes its time. */
export type Tell = (done: number, total: number) => void
/** What a call returns that takes its time, such as a workbook: it runs after the commit. */
type Lasting = (tell: Tell) => Promise<unknown>

/** Who may call: anybody, who is signed in, or who also works in a company. */
type Caller = 'anybody' | 'account' | 'member'

export interface Route {
  method: 'GET' | 'POST'
  path: string
  caller: Caller
  run(
    me: Member | null,
    input: unknown,
    files: UploadedFile[],
  ): Promise<{ result: unknown; sources?: Sources }>
}

/** Callers write one path with and without a leading slash and `index.php`, and in any case. */
export const normalisePath = (path: string) =>
  path
    .replace(/^\/+/, '')
    .replace(/^index\.php\//, '')
    .toLowerCase()

const MOST_STATEMENTS = 1_000

/** To read a statement often takes longer than to run it, so each text is read once. */
function keepStatements(db: Database.Database) {
  const read = db.prepare.bind(db)
  const kept = new Map<string, Database.Statement>()
  db.prepare = ((sql: string) => {
    const known = kept.get(sql)
    if (known) return known
    const statement = read(sql)
    // Whoever wants values instead of rows gets a statement of his own.
    let values: Database.Statement | undefined
    statement.pluck = () => (values ??= read(sql).pluck())
    if (kept.size >= MOST_STATEMENTS) kept.clear()
    kept.set(sql, statement)
    return statement
  }) as typeof db.prepare
}

/**
 * What every module of the service builds on: its calls, the state, the clock and the push channel.
 *
 * A call is a function from the signed-in person and the checked input to the data. All that it
 * changes is one transaction, and what it pushes leaves after the commit, so nobody hears of a change
 * that was refused in the end.
 */
export class Service {
  readonly db: Database.Database
  readonly clock = new Clock()
  readonly routes = new Map<string, Route>()
  /** Where clients reach the service, such as `http://127.0.0.1:7300`. */
  origin = 'http://127.0.0.1'
  #waiting: (() => void)[] | null = null
  readonly #controlled: boolean
  /** Set by the push channel: delivers a frame to the open windows of an account. */
  deliver: (account: number, frame: Frame) => void = () => {}
  /** Set by those who know the people: whether somebody works in his company, and has a right there. */
  may: (staff_id: number, right?: Right) => boolean = () => false
  /** Tells open windows when what they show has changed. */
  readonly news = new News({
    may: (staff_id, right) => this.may(staff_id, right),
    deliver: (account, frame) => this.deliver(account, frame),
    afterCommit: (work) => this.afterCommit(work),
  })

  /** What callers are told who ask for the same again. */
  readonly repeats: Repeats
  /** Numbered calls that take their time: whoever asks again meanwhile waits for the same. */
  readonly #running = new Map<string, Promise<unknown>>()
  readonly #progress = new Map<string, { done: number; total: number }>()

  constructor(file = ':memory:', { control = false } = {}) {
    this.#controlled = control
    this.db = new Database(file)
    this.db.pragma('journal_mode = WAL')
    this.db.pragma('synchronous = NORMAL')
    this.db.pragma('foreign_keys = ON')
    keepStatements(this.db)
    // For steps that put names right.
    this.db.function('person_name', { deterministic: true }, (name) =>
      typeof name === 'string' ? personName(name) : name,
    )
    this.repeats = new Repeats(this.db, this.clock.now)
  }

  /** Makes the tables of a module, or brings those of an earlier version up to date. */
  steps = (module: string, steps: readonly SchemaStep[]) => runSteps(this.db, module, steps)

  get = <E extends ObjectEntries, R>(path: string, fields: E, handler: Handler<E, Member, R>) =>
    this.#add('GET', path, fields, handler, 'member')

  post = <E extends ObjectEntries, R>(path: string, fields: E, handler: Handler<E, Member, R>) =>
    this.#add('POST', path, fields, handler, 'member')

  /** Calls for people who have a right: `service.for('staff_roster').post(…)`. */
  for = (right: Right) => {
    const guarded =
      (method: 'GET' | 'POST') =>
      <E extends ObjectEntries, R>(path: string, fields: E, handler: Handler<E, Member, R>) =>
        this.#add(method, path, fields, handler, 'member', right)
    return { get: guarded('GET'), post: guarded('POST') }
  }

  /**
   * What tests do beyond any screen: what a phone or another system would do, and what only time brings. These calls
   * exist only in a service that was started with `--control`:
   *
   *     service.control('punch', { time: orText() }, (me, { time }) => punches.add(me, time))
   *     await phone.post('control/punch', { time: '2026-03-11 08:58' }) // in a journey
   */
  control = <E extends ObjectEntries>(name: string, fields: E, handler: Handler<E, Member>) => {
    if (this.#controlled) this.post(`control/${name}`, fields, handler)
  }

  /** A call that needs no session, such as signing in; who has one is known all the same. */
  open = <E extends ObjectEntries, R>(
    method: 'GET' | 'POST',
    path: string,
    fields: E,
    handler: Handler<E, Member | null, R>,
  ) => this.#add(method, path, fields, handler, 'anybody')

  /** A call for people who may not be in any company yet; `staff_id` and `customer_id` are then 0. */
  personal = <E extends ObjectEntries, R>(
    method: 'GET' | 'POST',
    path: string,
    fields: E,
    handler: Handler<E, Member, R>,
  ) => this.#add(method, path, fields, handler, 'account')

  /** Sends a frame to every open window of the accounts, once the running call has succeeded. */
  push = (accounts: number | Iterable<number>, frame: Frame) => {
    const all = typeof accounts === 'number' ? [accounts] : [...new Set(accounts)]
    this.afterCommit(() => all.forEach((account) => this.deliver(account, frame)))
  }

  /** Runs now, or after the commit while a call is running. */
  afterCommit = (work: () => void) => {
    if (this.#waiting) this.#waiting.push(work)
    else work()
  }

  /** One transaction; what it pushes leaves after the commit. Nests. */
  transact = <T>(work: () => T): T => {
    if (this.#waiting) return work()
    const waiting: (() => void)[] = (this.#waiting = [])
    let result: T
    try {
      result = this.db.transaction(work)()
    } finally {
      this.#waiting = null
    }
    waiting.forEach((tell) => tell())
    return result
  }

  /** Does what a call asks for, unless that has been done. */
  #once(call: Numbered, work: () => unknown): unknown {
    const known = this.repeats.find(call)
    if (known) return say(known.msg, known.data, known.code)
    const name = Object.values(call).join(' ')
    const running = this.#running.get(name)
    if (running) return () => running

    const result = work()
    if (typeof result !== 'function') {
      this.repeats.keep(call, outcomeOf(result))
      return result
    }
    return () => {
      const caller = callerOf(call)
      const tell: Tell = (done, total) => void this.#progress.set(caller, { done, total })
      const running = (result as Lasting)(tell).then((made) => {
        this.repeats.keep(call, outcomeOf(made))
        return made
      })
      this.#running.set(name, running)
      return running.finally(() => {
        this.#running.delete(name)
        this.#progress.delete(caller)
      })
    }
  }
  /** How far a numbered call is, as long as it runs and says so. */
  progressOf = (call: Omit<Numbered, 'path'>) => this.#progress.get(callerOf(call))

  /** Gives back what answers the call, so that a module can return it: `tests/replies.ts` compares its type. */
  #add<E extends ObjectEntries, M extends Member | null, R>(
    method: 'GET' | 'POST',
    path: string,
    fields: E,
    handler: Handler<E, M, R>,
    caller: Caller,
    right?: Right,
  ) {
    const schema = object(fields)
    const key = `${method} ${normalisePath(path)}`
    if (this.routes.has(key)) throw new Error(`${key} is answered twice`)
    // What anybody may call also signs people in, of which nothing is kept. So these calls say that they take a number.
    const isNumbered = method === 'POST' && (caller !== 'anybody' || 'call_number' in fields)
    this.routes.set(key, {
      method,
      path: normalisePath(path),
      caller,
      run: async (me, input, files) => {
        // Whoever may not call doesn't learn what the call takes.
        if (right && !this.may(me?.staff_id ?? 0, right)) refuse('您没有该操作的权限')
        // Some calls send nothing but a list.
        const checked = readInput(schema, Array.isArray(input) ? { list: input } : (input ?? {}))
        const ask = () => handler(me as M, checked, files)
        const call_number = isNumbered ? callNumber(input) : undefined
        const call = { staff_account_id: me?.staff_account_id ?? 0, path: normalisePath(path) }
        const work = call_number ? () => this.#once({ ...call, call_number }, ask) : ask
        const answer = this.news.follow(me, () => this.transact(work), right)
        const { result } = answer
        return typeof result === 'function'
          ? { ...answer, result: await (result as Lasting)(() => {}) }
          : answer
      },
    })
    return handler
  }
}
