import type { Service } from '../frame.ts'

/** Somebody would like to come into a group, or a member would like to bring him; the owner decides. */
interface Invitation {
  invitation_id: number
  group_id: number
  uid: number
  /** The member who brings him; the person himself when he asked. */
  from_uid: number
  time: number
}

export class Invitations {
  readonly #service: Service

  constructor(service: Service) {
    this.#service = service
    service.steps('chat invitations', [
      `CREATE TABLE IF NOT EXISTS chat_invitations (
        invitation_id INTEGER PRIMARY KEY AUTOINCREMENT, group_id INTEGER NOT NULL REFERENCES chat_groups,
        uid INTEGER NOT NULL, from_uid INTEGER NOT NULL, time INTEGER NOT NULL, UNIQUE (group_id, uid))`,
    ])
  }

  add = (group_id: number, uid: number, from_uid: number) =>
    void this.#service.db
      .prepare('INSERT OR IGNORE INTO chat_invitations (group_id, uid, from_uid, time) VALUES (?, ?, ?, ?)')
      .run(group_id, uid, from_uid, this.#service.clock.seconds())

  get = (invitation_id: number) =>
    this.#service.db
      .prepare<[number], Invitation>('SELECT * FROM chat_invitations WHERE invitation_id = ?')
      .get(invitation_id)

  of = (group_id: number, uid: number) =>
    this.#service.db
      .prepare<[number, number], Invitation>('SELECT * FROM chat_invitations WHERE group_id = ? AND uid = ?')
      .get(group_id, uid)

  /** The groups into which somebody may come. */
  to = (uid: number) =>
    this.#service.db
      .prepare<[number], number>('SELECT group_id FROM chat_invitations WHERE uid = ?')
      .pluck()
      .all(uid)

  /** What waits for a group's owner, in one of his groups or in all of them. */
  waitingFor = (owner: number, group_id = 0) =>
    this.#service.db
      .prepare<[object], Invitation & { name: string }>(
        `SELECT i.*, g.name FROM chat_invitations i JOIN chat_groups g USING (group_id)
         WHERE g.owner = @owner AND g.dissolved = 0 AND (@group_id = 0 OR g.group_id = @group_id)
         ORDER BY invitation_id DESC`,
      )
      .all({ owner, group_id })

  /** Says whether any of them has waited. */
  remove = (group_id: number, uids: number[]) =>
    this.#service.db
      .prepare('DELETE FROM chat_invitations WHERE group_id = ? AND uid IN (SELECT value FROM json_each(?))')
      .run(group_id, JSON.stringify(uids)).changes > 0
}
