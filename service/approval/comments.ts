/*
 * Keeps what is said about an approval in one table, each comment tied to an approval and to one
 * of its flows. The constructor registers the table before anything else uses it, and every method
 * then works straight on the database, with no state cached here. Attachment lists travel as JSON
 * text: written on adding, parsed again on listing. Whoever wrote a comment is the one who can
 * take it back, and the listing marks that per viewer.
 */
import { type Member, refuse, type Service } from '../frame.ts'
import { countFrom } from '../numbers.ts'
import type { People } from '../people/directory.ts'

interface Attachment {
  name: string
  path: string
}
/**
 * Both files and images hold JSON text here, not lists; they become Attachment lists in the
 * listing below.
 */
interface Row {
  staff_approval_discuss_id: number
  staff_id: number
  content: string
  files: string
  images: string
  update_time: string
}

/** What people say about an approval. */
export class Comments {
  readonly #service: Service
  readonly #people: People

  constructor(service: Service, people: People) {
    this.#service = service
    this.#people = people
    service.steps('approval comments', [
      `CREATE TABLE IF NOT EXISTS approval_comments (
        staff_approval_discuss_id INTEGER PRIMARY KEY AUTOINCREMENT,
        staff_approval_id INTEGER NOT NULL REFERENCES approvals, flow_id INTEGER NOT NULL, staff_id INTEGER NOT NULL,
        content TEXT NOT NULL, files TEXT NOT NULL, images TEXT NOT NULL, update_time TEXT NOT NULL);
      CREATE INDEX IF NOT EXISTS approval_comments_of ON approval_comments (staff_approval_id, flow_id);`,
    ])
    countFrom(service.db, 'approval_comments', 'approval_comments')
  }

  /**
   * Gives the id of the new comment, which is what withdraw asks for.
   */
  add(
    me: Member,
    about: { staff_approval_id: number; flow_id: number },
    comment: { content: string; files: Attachment[]; images: Attachment[] },
  ) {
    // An empty list is stored as "[]", which meets NOT NULL and parses back to an empty list.
    const { lastInsertRowid } = this.#service.db
      .prepare(
        `INSERT INTO approval_comments (staff_approval_id, flow_id, staff_id, content, files, images, update_time)
         VALUES (?, ?, ?, ?, ?, ?, ?)`,
      )
      .run(
        about.staff_approval_id,
        about.flow_id,
        me.staff_id,
        comment.content,
        JSON.stringify(comment.files),
        JSON.stringify(comment.images),
        this.#service.clock.stamp(),
      )
    // The driver types the row id as number or bigint, so it is made a plain number.
    return Number(lastInsertRowid)
  }

  /** Takes back what the person said himself. Gives the approval that it was about. */
  withdraw = (me: Member, staff_approval_discuss_id: number): number =>
    this.#service.db
      .prepare<[number, number], number>(
        `DELETE FROM approval_comments WHERE staff_approval_discuss_id = ? AND staff_id = ?
         RETURNING staff_approval_id`,
      )
      .pluck()
      .get(staff_approval_discuss_id, me.staff_id) ?? refuse('只能撤回自己的评论')

  /** Who has said something there. */
  authors = ({ staff_approval_id, flow_id }: { staff_approval_id: number; flow_id: number }) =>
    this.#service.db
      .prepare<[number, number], number>(
        'SELECT DISTINCT staff_id FROM approval_comments WHERE staff_approval_id = ? AND flow_id = ?',
      )
      .pluck()
      .all(staff_approval_id, flow_id)

  /**
   * Ids grow with each insert, so ordering by them puts the oldest first. What was said in another
   * flow of the same approval stays out.
   */
  of = (me: Member, staff_approval_id: number, flow_id: number) =>
    this.#service.db
      .prepare<[number, number], Row>(
        `SELECT * FROM approval_comments WHERE staff_approval_id = ? AND flow_id = ? ORDER BY staff_approval_discuss_id`,
      )
      .all(staff_approval_id, flow_id)
      .map(({ staff_id, files, images, staff_approval_discuss_id, content, update_time }) => {
        // A comment whose author can't be found is still listed, with an empty name and avatar.
        const author = this.#people.staff(staff_id)
        return {
          staff_approval_discuss_id,
          staff_id,
          real_name: author?.real_name ?? '',
          avatar: author?.avatar ?? '',
          content,
          update_time,
          addrs: '',
          is_revokable: Number(staff_id === me.staff_id),
          file: JSON.parse(files) as Attachment[],
          file_new: JSON.parse(images) as Attachment[],
        }
      })
}
