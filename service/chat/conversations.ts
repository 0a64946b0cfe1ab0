import { randomBytes } from 'node:crypto'
import type { Service } from '../frame.ts'
import { event } from '../ground/events.ts'
import { countFrom } from '../numbers.ts'
import { LEFT, type People } from '../people/directory.ts'

/** Two people, the whole company, a department, or whoever somebody brought together. */
export const ChatGroupType = { pair: 0, company: 1, department: 2, free: 3 } as const
export type ChatGroupType = (typeof ChatGroupType)[keyof typeof ChatGroupType]

/** What is said in it belongs to all its members. */
export interface Conversation {
  group_id: number
  group_type: ChatGroupType
  name: string
  des: string
  /** The group's owner; 0 between two people. */
  owner: number
  /** Of company and department groups, whose members follow the staff. */
  customer_id: number
  depart_id: number
  /** 1 anybody may join and invite, 2 the owner decides. */
  join_method: 1 | 2
  /** 1 any member may rename the group, 2 only the owner. */
  name_edit_method: 1 | 2
  dissolved: number
  /** Messages are numbered 1, 2, 3 … within their conversation. */
  last_seq: number
  created: number
  /** In its QR code, so that nobody finds the group by guessing numbers. */
  code: string
}

/** A person's place in a conversation, and his chat with it. */
export interface Membership {
  chat_id: number
  group_id: number
  uid: number
  nickname: string
  /** His latest stay: the messages after `from_seq`, and once he has left only those up to `left_seq`. */
  from_seq: number
  left_seq: number
  active: number
  read_seq: number
  /** Whatever was said up to here doesn't count as unread: he has come since, or taken the chat out of his list. */
  unread_from: number
  top_status: number
  notice_status: number
  /** Taken out of his list until something new is said. */
  hidden: number
  /** Brought in by a person, not by the department. */
  invited: number
}

/** A time that somebody was in a conversation: he sees what was said after `from_seq`, up to `until_seq`. */
export interface Stay {
  from_seq: number
  until_seq: number
}

export const MAX_MEMBERS = 500

/** All stays of all members, with how far each has read; who is there now stays for good. */
export const STAYS = `(
  SELECT group_id, chat_id, uid, read_seq, from_seq, iif(active, ${Number.MAX_SAFE_INTEGER}, left_seq) AS until_seq
    FROM chat_members
  UNION ALL SELECT f.group_id, chat_id, uid, read_seq, f.from_seq, f.until_seq
    FROM chat_former_stays f JOIN chat_members m USING (chat_id))`

/** Whoever changes the staff need not know that groups follow it. */
const FOLLOW_STAFF = [
  ['joins', 'INSERT ON staff'],
  ['moves', 'UPDATE OF depart_id, staff_status ON staff'],
  ['head', 'UPDATE OF head_staff_id ON departments'],
].map(
  ([name, event]) => `
    CREATE TRIGGER IF NOT EXISTS chat_groups_${name} AFTER ${event} BEGIN
      UPDATE chat_groups SET settled = 0 WHERE depart_id <> 0 AND customer_id = NEW.customer_id;
    END`,
)

/** Who talks with whom. */
export class Conversations {
  readonly #service: Service
  readonly #people: People
  /** These have come into a group, left it or got another part in it, because a place in the company changed. */
  readonly regrouped = event<[group_id: number, uids: number[]]>()

  constructor(service: Service, people: People) {
    this.#service = service
    this.#people = people
    service.steps('conversations', [
      `CREATE TABLE IF NOT EXISTS chat_groups (
        group_id INTEGER PRIMARY KEY AUTOINCREMENT, group_type INTEGER NOT NULL, pair TEXT UNIQUE,
        name TEXT NOT NULL DEFAULT '', des TEXT NOT NULL DEFAULT '', owner INTEGER NOT NULL DEFAULT 0,
        customer_id INTEGER NOT NULL DEFAULT 0, depart_id INTEGER NOT NULL DEFAULT 0,
        join_method INTEGER NOT NULL DEFAULT 1, name_edit_method INTEGER NOT NULL DEFAULT 1,
        dissolved INTEGER NOT NULL DEFAULT 0, last_seq INTEGER NOT NULL DEFAULT 0,
        settled INTEGER NOT NULL DEFAULT 1, created INTEGER NOT NULL);
      CREATE INDEX IF NOT EXISTS chat_groups_unsettled ON chat_groups (group_id) WHERE settled = 0;
      CREATE TABLE IF NOT EXISTS chat_members (
        chat_id INTEGER PRIMARY KEY AUTOINCREMENT, group_id INTEGER NOT NULL REFERENCES chat_groups,
        uid INTEGER NOT NULL, nickname TEXT NOT NULL DEFAULT '', from_seq INTEGER NOT NULL DEFAULT 0,
        left_seq INTEGER NOT NULL DEFAULT 0, active INTEGER NOT NULL DEFAULT 1, read_seq INTEGER NOT NULL DEFAULT 0,
        top_status INTEGER NOT NULL DEFAULT 0, notice_status INTEGER NOT NULL DEFAULT 1,
        hidden INTEGER NOT NULL DEFAULT 0, invited INTEGER NOT NULL DEFAULT 0, UNIQUE (group_id, uid));
      CREATE INDEX IF NOT EXISTS chat_members_of ON chat_members (uid);`,
      ...FOLLOW_STAFF,
      // Who has left the company was a member as long as somebody had invited him.
      'UPDATE chat_groups SET settled = 0 WHERE depart_id <> 0',
      `ALTER TABLE chat_groups ADD COLUMN code TEXT NOT NULL DEFAULT '';
      UPDATE chat_groups SET code = lower(hex(randomblob(12))) WHERE group_type <> 0`,
      // The latest stay of each member stands with him.
      `CREATE TABLE chat_former_stays (
        group_id INTEGER NOT NULL REFERENCES chat_groups, chat_id INTEGER NOT NULL REFERENCES chat_members,
        from_seq INTEGER NOT NULL, until_seq INTEGER NOT NULL, PRIMARY KEY (group_id, chat_id, from_seq)) WITHOUT ROWID;
      ALTER TABLE chat_members ADD COLUMN unread_from INTEGER NOT NULL DEFAULT 0`,
      // A head who works elsewhere owned a group that he wasn't in.
      'UPDATE chat_groups SET settled = 0 WHERE depart_id <> 0',
    ])
    countFrom(service.db, 'chat_groups', 'groups')
    countFrom(service.db, 'chat_members', 'chats')
  }

  get(group_id: number): Conversation | undefined {
    this.settle()
    return this.#service.db
      .prepare<[number], Conversation>('SELECT * FROM chat_groups WHERE group_id = ?')
      .get(group_id)
  }

  /** Also of who has left. */
  membership(group_id: number, uid: number): Membership | undefined {
    this.settle()
    return this.#service.db
      .prepare<[number, number], Membership>('SELECT * FROM chat_members WHERE group_id = ? AND uid = ?')
      .get(group_id, uid)
  }

  chat(chat_id: number): Membership | undefined {
    this.settle()
    return this.#service.db
      .prepare<[number], Membership>('SELECT * FROM chat_members WHERE chat_id = ?')
      .get(chat_id)
  }

  members = (group_id: number, limit = -1) =>
    this.#service.db
      .prepare<[number, number], Membership>(
        'SELECT * FROM chat_members WHERE group_id = ? AND active = 1 ORDER BY chat_id LIMIT ?',
      )
      .all(group_id, limit)

  /** Those of these people who are members. */
  membersAmong = (group_id: number, uids: Iterable<number>) =>
    this.#service.db
      .prepare<[number, string], Membership>(
        `SELECT * FROM chat_members WHERE group_id = ? AND active = 1 AND uid IN (SELECT value FROM json_each(?))`,
      )
      .all(group_id, JSON.stringify([...uids]))

  /** Those of these people who can read what was said there under this number, also if they have left since. */
  readersAmong = (group_id: number, seq: number, uids: Iterable<number>) =>
    this.#service.db
      .prepare<[object], Membership>(
        `SELECT * FROM chat_members WHERE group_id = @group_id AND uid IN (SELECT value FROM json_each(@uids))
           AND chat_id IN (SELECT chat_id FROM ${STAYS}
             WHERE group_id = @group_id AND from_seq < @seq AND until_seq >= @seq)`,
      )
      .all({ group_id, seq, uids: JSON.stringify([...uids]) })

  size = (group_id: number) =>
    this.#service.db
      .prepare<[number], number>('SELECT count(*) FROM chat_members WHERE group_id = ? AND active = 1')
      .pluck()
      .get(group_id)!

  chatsOf(uid: number): Membership[] {
    this.settle()
    return this.#service.db
      .prepare<[number], Membership>('SELECT * FROM chat_members WHERE uid = ? AND hidden = 0')
      .all(uid)
  }

  /** The groups that a person is in, the newest first. */
  groupsOf(uid: number, which: 'make' | 'join' | '', limit = -1, offset = 0): Conversation[] {
    this.settle()
    return this.#service.db
      .prepare<[object], Conversation>(
        `SELECT g.* ${GROUPS_OF} ORDER BY g.group_id DESC LIMIT @limit OFFSET @offset`,
      )
      .all({ uid, which, limit, offset })
  }
  countGroups(uid: number, which: 'make' | 'join' | ''): number {
    this.settle()
    return this.#service.db
      .prepare<[object], number>(`SELECT count(*) ${GROUPS_OF}`)
      .pluck()
      .get({ uid, which })!
  }

  /** The newest message that the member may see. */
  lastSeen(me: Membership): number {
    const { active, group_id, from_seq, left_seq } = me
    const last = active ? this.get(group_id)!.last_seq : left_seq
    return last > from_seq ? last : (this.stays(me)[0]?.until_seq ?? 0)
  }

  /** When the member was there, the latest stay first; only those in which something was said. */
  stays = ({ group_id, chat_id }: Membership): Stay[] =>
    this.#service.db
      .prepare<[object], Stay>(
        `SELECT from_seq, min(until_seq, (SELECT last_seq FROM chat_groups WHERE group_id = @group_id)) AS until_seq
         FROM ${STAYS} WHERE group_id = @group_id AND chat_id = @chat_id ORDER BY from_seq DESC`,
      )
      .all({ group_id, chat_id })
      .filter(({ from_seq, until_seq }) => until_seq > from_seq)

  sees = (me: Membership, seq: number) =>
    this.stays(me).some(({ from_seq, until_seq }) => seq > from_seq && seq <= until_seq)

  /** The conversation of two people; it shows in their lists once something is said. */
  pair(a: number, b: number): number {
    const key = [a, b].sort((x, y) => x - y).join('-')
    const found = this.#service.db
      .prepare<[string], number>('SELECT group_id FROM chat_groups WHERE pair = ?')
      .pluck()
      .get(key)
    if (found) return found
    const group_id = Number(
      this.#service.db
        .prepare('INSERT INTO chat_groups (group_type, pair, created) VALUES (0, ?, ?)')
        .run(key, this.#service.clock.seconds()).lastInsertRowid,
    )
    this.join(group_id, [a, b])
    for (const uid of [a, b]) this.change(this.membership(group_id, uid)!.chat_id, { hidden: 1 })
    return group_id
  }

  companyGroup(customer_id: number) {
    this.settle()
    return this.#service.db
      .prepare<[number], number>('SELECT group_id FROM chat_groups WHERE group_type = 1 AND customer_id = ?')
      .pluck()
      .get(customer_id)
  }

  create(group: Partial<Conversation> & Pick<Conversation, 'name' | 'owner'>): number {
    const settled = Number(!group.depart_id)
    const code = randomBytes(12).toString('hex')
    const row = {
      group_type: ChatGroupType.free,
      created: this.#service.clock.seconds(),
      settled,
      code,
      ...group,
    }
    const names = Object.keys(row)
    const { lastInsertRowid } = this.#service.db
      .prepare(`INSERT INTO chat_groups (${names.join()}) VALUES (${names.map((name) => `@${name}`).join()})`)
      .run(row)
    return Number(lastInsertRowid)
  }

  /**
   * They see what is said from now on, and who comes back also what he could see before. Who is a member already stays
   * as he is.
   */
  join(group_id: number, uids: number[], invited = 0) {
    const keep = this.#service.db.prepare(
      `INSERT INTO chat_former_stays SELECT group_id, chat_id, from_seq, left_seq FROM chat_members
       WHERE group_id = ? AND uid = ? AND active = 0 AND left_seq > from_seq`,
    )
    const add = this.#service.db.prepare(
      `INSERT INTO chat_members (group_id, uid, invited, from_seq, read_seq, unread_from)
         SELECT group_id, @uid, @invited, last_seq, last_seq, last_seq FROM chat_groups WHERE group_id = @group_id
       ON CONFLICT DO UPDATE SET active = 1, left_seq = 0, hidden = 0, invited = excluded.invited,
         from_seq = excluded.from_seq, unread_from = excluded.unread_from WHERE active = 0`,
    )
    for (const uid of uids) {
      keep.run(group_id, uid)
      add.run({ group_id, uid, invited })
    }
  }

  /** They keep what they have seen so far. */
  leave(group_id: number, uids: number[]) {
    const end = this.#service.db.prepare(
      `UPDATE chat_members SET active = 0, left_seq = (SELECT last_seq FROM chat_groups g WHERE g.group_id = chat_members.group_id)
       WHERE group_id = ? AND uid = ? AND active = 1`,
    )
    for (const uid of uids) end.run(group_id, uid)
  }

  change = (
    chat_id: number,
    change: Partial<
      Pick<Membership, 'nickname' | 'read_seq' | 'unread_from' | 'top_status' | 'notice_status' | 'hidden'>
    >,
  ) => this.#update('chat_members', 'chat_id', chat_id, change)

  changeGroup = (
    group_id: number,
    change: Partial<Pick<Conversation, 'name' | 'owner' | 'join_method' | 'name_edit_method' | 'dissolved'>>,
  ) => this.#update('chat_groups', 'group_id', group_id, change)

  /** Table and columns come from the types above, never from outside. */
  #update(table: 'chat_members' | 'chat_groups', key: 'chat_id' | 'group_id', id: number, change: object) {
    const set = Object.keys(change).map((name) => `${name} = @${name}`)
    this.#service.db.prepare(`UPDATE ${table} SET ${set.join()} WHERE ${key} = @id`).run({ ...change, id })
  }

  /** Company and department groups take in who has come and let go who has left. */
  settle() {
    const groups = this.#service.db
      .prepare<[], Conversation>('SELECT * FROM chat_groups WHERE settled = 0')
      .all()
    const regrouped = groups.map<[number, number[]]>((group) => {
      const { group_id, group_type, customer_id, depart_id } = group
      const staff =
        group_type === ChatGroupType.company
          ? this.#people.colleagues(customer_id)
          : this.#people.membersOf(depart_id, { deep: true })
      // Who leads it belongs to it, also if he works elsewhere.
      const head = this.#people.headOf(depart_id)
      const there = new Set([...staff, ...(head ? [head] : [])].map((one) => one.staff_account_id))
      const former = new Set(
        this.#service.db
          .prepare<[number], number>(
            `SELECT staff_account_id FROM staff WHERE customer_id = ? AND staff_status = ${LEFT}`,
          )
          .pluck()
          .all(customer_id),
      )
      const before = this.members(group_id)
      const gone = before
        .filter(({ uid, invited }) => !there.has(uid) && (!invited || former.has(uid)))
        .map((one) => one.uid)
      const known = new Set(before.map((one) => one.uid))
      const come = [...there].filter((uid) => !known.has(uid))
      this.leave(group_id, gone)
      this.join(group_id, come)
      // Without a head the owner stays; once he is gone, it is who has been there longest.
      const longest = this.members(group_id, 1)[0]?.uid ?? null
      const owner = this.#service.db
        .prepare<[object], number>(
          `UPDATE chat_groups SET settled = 1, owner = CASE
             WHEN @head IS NOT NULL THEN @head
             WHEN owner IN (SELECT uid FROM chat_members m WHERE m.group_id = @group_id AND active = 1) THEN owner
             ELSE IFNULL(@longest, owner) END
           WHERE group_id = @group_id RETURNING owner`,
        )
        .pluck()
        .get({ group_id, head: head?.staff_account_id ?? null, longest })!
      const owners = owner === group.owner ? [] : [owner, group.owner].filter((uid) => known.has(uid))
      return [group_id, [...new Set([...gone, ...come, ...owners])]]
    })
    for (const [group_id, uids] of regrouped) this.regrouped.tell(group_id, uids)
  }
}

const GROUPS_OF = `FROM chat_members m JOIN chat_groups g USING (group_id)
  WHERE m.uid = @uid AND m.active = 1 AND g.group_type > 0 AND g.dissolved = 0
    AND (@which = '' OR (@which = 'make') = (g.owner = @uid))`
