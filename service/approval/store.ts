import type { Service } from '../frame.ts'
import { countFrom } from '../numbers.ts'
import { LEFT } from '../people/directory.ts'
import { ApprovalStatus, ApprovalType, type Method, Origin, PlaceStatus } from './codes.ts'
import type { FlowPlace, FlowStep } from './flow.ts'
import type { FlowPerson, FlowPlan } from './ways.ts'

/** A field as it was filled in: what the company calls it, and its value as people read it. */
export type FilledLine = [label: string, value: unknown]

export interface StoredAttachment {
  file_name: string
  file_path: string
}

export interface Approval {
  staff_approval_id: number
  customer_id: number
  approval_type: ApprovalType
  template_id: number
  approval_name: string
  approval_no: string
  approval_title: string
  /** Who asks, and whom it is about; mostly the same. */
  promoter: number
  staff_id: number
  approval_status: ApprovalStatus
  /** 1: shown in steps. */
  staged: number
  /** The flow that runs, or ran last. */
  flow_id: number
  lines: FilledLine[]
  /** How long it takes, where that counts. */
  hours: number
  /** What the record shows beside its lines. */
  details: Record<string, unknown>
  /** What the form sent. */
  content: Record<string, unknown>
  /** What the form keeps for making the request again, once it has said so. */
  init_post: Record<string, unknown> | null
  files: StoredAttachment[]
  images: StoredAttachment[]
  create_time: string
  finish_time: string
  urge_time: string
  /** It has ended only because he has left: 1 was granted, 2 was still to be decided. */
  lapsed: number
}

/** The last day of what is asked for a time. */
const LAST_DAY = `substr(content ->> 'end_time', 1, 10)`

const RECORDS = ['lines', 'details', 'content', 'init_post', 'files', 'images'] as const

/** The road of a request through the company; to revoke an approved one is another. */
export interface Flow {
  flow_id: number
  staff_approval_id: number
  revokes: number
  reason: string
  create_time: string
}
type Running = Pick<Approval, 'staff_approval_id' | 'approval_status' | 'flow_id'>
export interface StoredPlace extends FlowPlace {
  staff_approval_cc_by_id: number
  step_id: number
  /** Whoever decides in his place has the same one. */
  position: number
  approved_by: Origin
  approval_opinion: string
  update_time: string
  /** 1: others decide there because he has left or moved, not because he wanted that. */
  passed_on: number
}
export interface StoredStep extends FlowStep<StoredPlace> {
  step_id: number
  update_time: string
}

/** A request as it is decided on. To take back what was granted is another question than to grant it. */
export function question<A extends Pick<Approval, 'approval_title' | 'lines'>>(
  { approval_title, lines }: A,
  flow: Flow | undefined,
): Pick<Approval, 'approval_title' | 'lines'> {
  if (!flow?.revokes) return { approval_title, lines }
  return { approval_title: `撤销：${approval_title}`, lines: [['撤销理由', flow.reason], ...lines] }
}

/** What a search looks into, beside the number. */
const wordsOf = (applicant: string, { approval_title, lines }: Pick<Approval, 'approval_title' | 'lines'>) =>
  [applicant, approval_title, ...lines.map(([, value]) => String(value ?? ''))].join('\n').toLowerCase()

/** Approvals as they are kept. */
export class ApprovalStore {
  readonly #service: Service

  constructor(service: Service) {
    this.#service = service
    service.steps('approvals', [
      `CREATE TABLE IF NOT EXISTS approvals (
        staff_approval_id INTEGER PRIMARY KEY AUTOINCREMENT, customer_id INTEGER NOT NULL REFERENCES companies,
        approval_type INTEGER NOT NULL, template_id INTEGER NOT NULL, approval_name TEXT NOT NULL,
        approval_no TEXT NOT NULL DEFAULT '', approval_title TEXT NOT NULL, promoter INTEGER NOT NULL REFERENCES staff,
        staff_id INTEGER NOT NULL REFERENCES staff, approval_status INTEGER NOT NULL, staged INTEGER NOT NULL,
        flow_id INTEGER NOT NULL DEFAULT 0, lines TEXT NOT NULL, hours REAL NOT NULL, search TEXT NOT NULL, create_time TEXT NOT NULL,
        finish_time TEXT NOT NULL DEFAULT '', urge_time TEXT NOT NULL DEFAULT '', details TEXT NOT NULL,
        content TEXT NOT NULL,
        init_post TEXT NOT NULL DEFAULT 'null', files TEXT NOT NULL DEFAULT '[]', images TEXT NOT NULL DEFAULT '[]');
      CREATE INDEX IF NOT EXISTS approvals_by ON approvals (promoter, approval_type, template_id);
      CREATE TABLE IF NOT EXISTS approval_flows (
        flow_id INTEGER PRIMARY KEY AUTOINCREMENT, staff_approval_id INTEGER NOT NULL REFERENCES approvals,
        revokes INTEGER NOT NULL, reason TEXT NOT NULL, create_time TEXT NOT NULL);
      CREATE INDEX IF NOT EXISTS approval_flows_of ON approval_flows (staff_approval_id);
      CREATE TABLE IF NOT EXISTS approval_steps (
        step_id INTEGER PRIMARY KEY AUTOINCREMENT, flow_id INTEGER NOT NULL REFERENCES approval_flows,
        method INTEGER NOT NULL, status INTEGER NOT NULL DEFAULT 0, update_time TEXT NOT NULL DEFAULT '');
      CREATE INDEX IF NOT EXISTS approval_steps_of ON approval_steps (flow_id);
      CREATE TABLE IF NOT EXISTS approval_places (
        staff_approval_cc_by_id INTEGER PRIMARY KEY AUTOINCREMENT, step_id INTEGER NOT NULL REFERENCES approval_steps,
        staff_approval_id INTEGER NOT NULL REFERENCES approvals, position INTEGER NOT NULL,
        staff_id INTEGER NOT NULL REFERENCES staff, approved_by INTEGER NOT NULL, status INTEGER NOT NULL DEFAULT 0,
        approval_opinion TEXT NOT NULL DEFAULT '', update_time TEXT NOT NULL DEFAULT '');
      CREATE INDEX IF NOT EXISTS approval_places_in ON approval_places (step_id, position);
      CREATE INDEX IF NOT EXISTS approval_places_of ON approval_places (staff_id, status, staff_approval_id);
      CREATE TABLE IF NOT EXISTS approval_copies (
        staff_approval_id INTEGER NOT NULL REFERENCES approvals, staff_id INTEGER NOT NULL REFERENCES staff,
        is_read INTEGER NOT NULL DEFAULT 0, PRIMARY KEY (staff_approval_id, staff_id)) WITHOUT ROWID;
      CREATE INDEX IF NOT EXISTS approval_copies_of ON approval_copies (staff_id, is_read, staff_approval_id);
      CREATE TABLE IF NOT EXISTS approval_relations (
        staff_approval_id INTEGER NOT NULL REFERENCES approvals, related_id INTEGER NOT NULL REFERENCES approvals,
        PRIMARY KEY (staff_approval_id, related_id)) WITHOUT ROWID;
      CREATE INDEX IF NOT EXISTS approval_relations_to ON approval_relations (related_id);`,
      'CREATE INDEX approvals_in ON approvals (create_time, promoter)',
      'CREATE INDEX approvals_about ON approvals (staff_id, approval_status)',
      // Of all that people have asked for in years, few requests reach to the days that are asked about.
      `CREATE INDEX approvals_until ON approvals (promoter, approval_type, ${LAST_DAY}) WHERE template_id = 0`,
      `CREATE INDEX approval_places_on ON approval_places (staff_approval_id, staff_id);
      CREATE INDEX approvals_running ON approvals (staff_id) WHERE approval_status = ${ApprovalStatus.running};`,
      `ALTER TABLE approvals ADD COLUMN lapsed INTEGER NOT NULL DEFAULT 0;
      CREATE INDEX approvals_lapsed ON approvals (promoter) WHERE lapsed = 1`,
      `CREATE INDEX approvals_unasked ON approvals (staff_id) WHERE lapsed = 2;
      ALTER TABLE approval_places ADD COLUMN passed_on INTEGER NOT NULL DEFAULT 0;
      UPDATE approval_places SET passed_on = 1
        WHERE status = ${PlaceStatus.transferred} AND approval_opinion LIKE '__交接给%';
      UPDATE approval_places AS p SET approved_by = ${Origin.added}
        WHERE approved_by = ${Origin.leader}
          AND status IN (${PlaceStatus.waiting}, ${PlaceStatus.deciding}, ${PlaceStatus.transferred}) AND EXISTS (
          SELECT 1 FROM approval_places b WHERE b.step_id = p.step_id AND b.position = p.position
            AND b.staff_approval_cc_by_id < p.staff_approval_cc_by_id AND b.approval_opinion LIKE '转交给%')`,
    ])
    countFrom(service.db, 'approvals', 'approvals')
    countFrom(service.db, 'approval_flows', 'approval_flows')
    countFrom(service.db, 'approval_steps', 'approval_steps')
    countFrom(service.db, 'approval_places', 'approval_places')
  }

  get(staff_approval_id: number): Approval | undefined {
    const row = this.#service.db
      .prepare<[number], Record<string, unknown>>('SELECT * FROM approvals WHERE staff_approval_id = ?')
      .get(staff_approval_id)
    if (!row) return undefined
    for (const name of RECORDS) row[name] = JSON.parse(row[name] as string)
    return row as unknown as Approval
  }

  add(
    made: Omit<
      Approval,
      | 'staff_approval_id'
      | 'approval_no'
      | 'flow_id'
      | 'init_post'
      | 'files'
      | 'images'
      | 'finish_time'
      | 'urge_time'
      | 'lapsed'
    >,
    applicant: string,
  ): number {
    const { lastInsertRowid } = this.#service.db
      .prepare(
        `INSERT INTO approvals (customer_id, approval_type, template_id, approval_name, approval_title, promoter, staff_id,
           approval_status, staged, lines, hours, search, details, content, create_time)
         VALUES (@customer_id, @approval_type, @template_id, @approval_name, @approval_title, @promoter, @staff_id,
           @approval_status, @staged, @lines, @hours, @search, @details, @content, @create_time)`,
      )
      .run({
        ...made,
        lines: JSON.stringify(made.lines),
        details: JSON.stringify(made.details),
        content: JSON.stringify(made.content),
        search: wordsOf(applicant, made),
      })
    const id = Number(lastInsertRowid)
    const approval_no =
      made.create_time.slice(0, 10).replaceAll('-', '') + String(id % 1_000_000).padStart(6, '0')
    this.#service.db
      .prepare(
        'UPDATE approvals SET approval_no = @no, search = @no || char(10) || search WHERE staff_approval_id = @id',
      )
      .run({ id, no: approval_no })
    return id
  }

  change(
    staff_approval_id: number,
    change: Partial<
      Pick<
        Approval,
        | 'approval_status'
        | 'hours'
        | 'lines'
        | 'flow_id'
        | 'details'
        | 'init_post'
        | 'files'
        | 'images'
        | 'finish_time'
        | 'urge_time'
        | 'lapsed'
      >
    >,
  ) {
    const records: readonly string[] = RECORDS
    const values = Object.entries(change).map(([name, value]) => [
      name,
      records.includes(name) ? JSON.stringify(value) : value,
    ])
    this.#service.db
      .prepare(
        `UPDATE approvals SET ${values.map(([name]) => `${name} = @${name}`).join()} WHERE staff_approval_id = @id`,
      )
      .run({ ...Object.fromEntries(values), id: staff_approval_id })
  }

  /** Its title and lines call somebody by another name, and it is found by that. */
  rename({ staff_approval_id, approval_no, approval_title, lines }: Approval, applicant: string) {
    this.change(staff_approval_id, { lines })
    this.#service.db
      .prepare('UPDATE approvals SET approval_title = ?, search = ? WHERE staff_approval_id = ?')
      .run(
        approval_title,
        `${approval_no}\n${wordsOf(applicant, { approval_title, lines })}`,
        staff_approval_id,
      )
  }

  /** A new flow, in which nobody has his turn yet; it becomes the one that runs. */
  addFlow(
    staff_approval_id: number,
    steps: { method: Method; people: Pick<FlowPerson, 'staff_id' | 'approved_by'>[] }[],
    { revokes = 0, reason = '' } = {},
  ) {
    const { db, clock } = this.#service
    const { lastInsertRowid } = db
      .prepare(
        'INSERT INTO approval_flows (staff_approval_id, revokes, reason, create_time) VALUES (?, ?, ?, ?)',
      )
      .run(staff_approval_id, revokes, reason, clock.stamp())
    const flow_id = Number(lastInsertRowid)
    const addStep = db.prepare('INSERT INTO approval_steps (flow_id, method) VALUES (?, ?)')
    const addPlace = db.prepare(
      `INSERT INTO approval_places (step_id, staff_approval_id, position, staff_id, approved_by) VALUES (?, ?, ?, ?, ?)`,
    )
    for (const { method, people } of steps) {
      const step = addStep.run(flow_id, method).lastInsertRowid
      people.forEach((one, position) =>
        addPlace.run(step, staff_approval_id, position, one.staff_id, one.approved_by),
      )
    }
    this.change(staff_approval_id, { flow_id })
    return flow_id
  }

  addCopies(staff_approval_id: number, copies: FlowPlan['copies']) {
    const add = this.#service.db.prepare(
      'INSERT OR IGNORE INTO approval_copies (staff_approval_id, staff_id) VALUES (?, ?)',
    )
    copies.forEach((one) => add.run(staff_approval_id, one.staff_id))
  }

  /** The first is the request's own, the others were to revoke it. */
  flows = (staff_approval_id: number) =>
    this.#service.db
      .prepare<[number], Flow>('SELECT * FROM approval_flows WHERE staff_approval_id = ? ORDER BY flow_id')
      .all(staff_approval_id)

  /** The one that runs. */
  runningFlow({ staff_approval_id, approval_status, flow_id }: Running): Flow | undefined {
    if (approval_status !== ApprovalStatus.running) return undefined
    return this.flows(staff_approval_id).find((flow) => flow.flow_id === flow_id)
  }

  steps(flow_id: number): StoredStep[] {
    const { db } = this.#service
    const places = db.prepare<[number], StoredPlace>(
      'SELECT * FROM approval_places WHERE step_id = ? ORDER BY position, staff_approval_cc_by_id',
    )
    return db
      .prepare<[number], Omit<StoredStep, 'people'>>(
        'SELECT step_id, method, status, update_time FROM approval_steps WHERE flow_id = ? ORDER BY step_id',
      )
      .all(flow_id)
      .map((step) => ({ ...step, people: places.all(step.step_id) }))
  }

  /** Keeps what has become of the steps and their people. */
  saveSteps(steps: StoredStep[]) {
    const { db, clock } = this.#service
    const time = clock.stamp()
    const saveStep = db.prepare(
      `UPDATE approval_steps SET status = @status, update_time = @time WHERE step_id = @step_id AND status <> @status`,
    )
    const savePlace = db.prepare(
      `UPDATE approval_places SET status = @status, approval_opinion = @approval_opinion, passed_on = @passed_on,
         update_time = @time
       WHERE staff_approval_cc_by_id = @staff_approval_cc_by_id AND status <> @status`,
    )
    for (const { step_id, status, people } of steps) {
      saveStep.run({ step_id, status, time })
      for (const { staff_approval_cc_by_id, status, approval_opinion, passed_on } of people)
        savePlace.run({ staff_approval_cc_by_id, status, approval_opinion, passed_on, time })
    }
  }

  /** Somebody else decides in his place, at the same point of the same step. */
  addPlaceBeside = (place: StoredPlace, staff_id: number, approved_by = place.approved_by) =>
    void this.#service.db
      .prepare(
        `INSERT INTO approval_places (step_id, staff_approval_id, position, staff_id, approved_by)
         SELECT ?, staff_approval_id, position, ?, ? FROM approval_places
         WHERE staff_approval_cc_by_id = ?`,
      )
      .run(place.step_id, staff_id, approved_by, place.staff_approval_cc_by_id)

  /** What others decide on in his place stays theirs for good. */
  leavePassedOn = (staff_id: number) =>
    void this.#service.db
      .prepare('UPDATE approval_places SET passed_on = 0 WHERE staff_id = ? AND passed_on = 1')
      .run(staff_id)

  approvalOfPlace = (staff_approval_cc_by_id: number) =>
    this.#service.db
      .prepare<[number], number>(
        'SELECT staff_approval_id FROM approval_places WHERE staff_approval_cc_by_id = ?',
      )
      .pluck()
      .get(staff_approval_cc_by_id)

  copies = (staff_approval_id: number) =>
    this.#service.db
      .prepare<[number], number>('SELECT staff_id FROM approval_copies WHERE staff_approval_id = ?')
      .pluck()
      .all(staff_approval_id)

  readCopy = (staff_approval_id: number, staff_id: number) =>
    void this.#service.db
      .prepare('UPDATE approval_copies SET is_read = 1 WHERE staff_approval_id = ? AND staff_id = ?')
      .run(staff_approval_id, staff_id)

  readCopies = (staff_id: number) =>
    void this.#service.db
      .prepare('UPDATE approval_copies SET is_read = 1 WHERE staff_id = ? AND is_read = 0')
      .run(staff_id)

  relate(staff_approval_id: number, related: number[]) {
    const add = this.#service.db.prepare('INSERT OR IGNORE INTO approval_relations VALUES (?, ?)')
    related.forEach((id) => add.run(staff_approval_id, id))
  }

  /** The approvals that belong to one, and those that it belongs to. */
  related = (staff_approval_id: number) =>
    this.#service.db
      .prepare<[number], number>('SELECT related_id FROM approval_relations WHERE staff_approval_id = ?')
      .pluck()
      .all(staff_approval_id)
  relatedBy = (staff_approval_id: number) =>
    this.#service.db
      .prepare<[number], number>('SELECT staff_approval_id FROM approval_relations WHERE related_id = ?')
      .pluck()
      .all(staff_approval_id)

  /** Everybody who has or had a say in it. */
  deciders = (staff_approval_id: number) =>
    this.#service.db
      .prepare<[number], number>('SELECT DISTINCT staff_id FROM approval_places WHERE staff_approval_id = ?')
      .pluck()
      .all(staff_approval_id)

  /** Who has left and would still have to decide on something. */
  formerDeciders = () =>
    this.#service.db
      .prepare<[], number>(
        `SELECT DISTINCT p.staff_id FROM approval_places p JOIN approvals a USING (staff_approval_id)
           JOIN staff s ON s.staff_id = p.staff_id
         WHERE a.approval_status = ${ApprovalStatus.running} AND s.staff_status = ${LEFT}`,
      )
      .pluck()
      .all()

  allRunning = () =>
    this.#service.db
      .prepare<[], number>(
        `SELECT staff_approval_id FROM approvals WHERE approval_status = ${ApprovalStatus.running}`,
      )
      .pluck()
      .all()

  /** Running requests about the people of these departments. */
  runningIn = (depart_ids: ReadonlySet<number>) =>
    this.#service.db
      .prepare<[string], number>(
        `SELECT staff_approval_id FROM approvals WHERE approval_status = ${ApprovalStatus.running}
           AND staff_id IN (SELECT staff_id FROM staff WHERE depart_id IN (SELECT value FROM json_each(?)))`,
      )
      .pluck()
      .all(JSON.stringify([...depart_ids]))

  /** Running requests in which somebody has a place. */
  running = (staff_id: number) =>
    this.#service.db
      .prepare<[number], number>(
        `SELECT DISTINCT staff_approval_id FROM approval_places JOIN approvals a USING (staff_approval_id)
         WHERE approval_places.staff_id = ? AND a.approval_status = ${ApprovalStatus.running}`,
      )
      .pluck()
      .all(staff_id)

  /** What people have asked for and not taken back, granted or not decided yet, as far as it touches these days. */
  standing = (staff_ids: readonly number[], types: readonly ApprovalType[], first: string, last: string) =>
    this.#service.db
      .prepare<
        [object],
        Pick<
          Approval,
          'staff_approval_id' | 'promoter' | 'approval_type' | 'approval_name' | 'approval_status'
        > & {
          content: string
        }
      >(
        `SELECT staff_approval_id, promoter, approval_type, approval_name, approval_status, content
         FROM approvals INDEXED BY approvals_until
         WHERE promoter IN (SELECT value FROM json_each(@staff_ids))
           AND approval_type IN (SELECT value FROM json_each(@types)) AND template_id = 0
           AND approval_status IN (${ApprovalStatus.running}, ${ApprovalStatus.approved})
           AND substr(content ->> 'start_time', 1, 10) <= @last AND ${LAST_DAY} >= @first
         ORDER BY staff_approval_id`,
      )
      .all({ staff_ids: JSON.stringify(staff_ids), types: JSON.stringify(types), first, last })
      .map((one) => ({ ...one, content: JSON.parse(one.content) as Approval['content'] }))

  /** What was granted to somebody and has ended only because he has left. */
  lapsed = (staff_id: number) =>
    this.#service.db
      .prepare<[number], number>('SELECT staff_approval_id FROM approvals WHERE promoter = ? AND lapsed = 1')
      .pluck()
      .all(staff_id)
      .map((id) => this.get(id)!)

  /** What is still to be decided about somebody, or concerns him as well. */
  runningAbout = (staff_id: number) => this.#about(staff_id, `approval_status = ${ApprovalStatus.running}`)
  /** What was, until he or somebody else whom it concerns had left. */
  unaskedAbout = (staff_id: number) => this.#about(staff_id, 'lapsed = 2')
  #about = (staff_id: number, which: string) =>
    this.#service.db
      .prepare<[object], number>(
        `SELECT staff_approval_id FROM approvals WHERE ${which}
           AND (staff_id = @staff_id OR (
             staff_approval_id IN (SELECT staff_approval_id FROM approval_copies WHERE staff_id = @staff_id)
             AND @staff_id IN (SELECT value FROM json_each(details, '$.informed'))))`,
      )
      .pluck()
      .all({ staff_id })
      .map((id) => this.get(id)!)

  /** What colleagues have asked for and nobody has decided yet: that somebody with this number begins. */
  runningFor = (customer_id: number, mobile: string) =>
    this.#service.db
      .prepare<[object], number>(
        `SELECT staff_approval_id FROM approvals INDEXED BY approvals_running
         WHERE approval_status = ${ApprovalStatus.running} AND approval_type = ${ApprovalType.onboarding}
           AND customer_id = @customer_id AND content ->> 'mobile' = @mobile`,
      )
      .pluck()
      .all({ customer_id, mobile })
      .map((id) => this.get(id)!)

  /** Whether something of this type is still to be decided about somebody. */
  isRunning = (approval_type: ApprovalType, staff_id: number) =>
    this.#service.db
      .prepare<[number, number]>(
        `SELECT 1 FROM approvals WHERE approval_type = ? AND staff_id = ? AND approval_status = ${ApprovalStatus.running}`,
      )
      .get(approval_type, staff_id) !== undefined

  /** How many requests others decide on in his place. */
  handedOn = (staff_id: number) =>
    this.#service.db
      .prepare<[number], number>(
        `SELECT count(DISTINCT staff_approval_id) FROM approval_places WHERE staff_id = ? AND status = ${PlaceStatus.transferred}`,
      )
      .pluck()
      .get(staff_id)!
}
