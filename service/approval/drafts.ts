import { array, record, string, union, unknown } from 'valibot'
import { type Member, refuse } from '../frame.ts'
import type { House } from '../house.ts'
import { json, num, orNum } from '../input.ts'
import { countFrom } from '../numbers.ts'
import type { Approvals } from './approvals.ts'

interface Draft {
  staff_approval_draft_id: number
  title: string
  content: string
  create_time: string
  update_time: string
}

const LONGEST = 2_000_000

/** Half-filled requests; each person has his own. */
export function drafts({ service }: House, { kinds }: Approvals) {
  const { db, clock } = service
  service.steps('approval drafts', [
    `CREATE TABLE IF NOT EXISTS approval_drafts (
      staff_approval_draft_id INTEGER PRIMARY KEY AUTOINCREMENT, staff_id INTEGER NOT NULL REFERENCES staff,
      approval_type INTEGER NOT NULL, template_id INTEGER NOT NULL, title TEXT NOT NULL, content TEXT NOT NULL,
      create_time TEXT NOT NULL, update_time TEXT NOT NULL);
    CREATE INDEX IF NOT EXISTS approval_drafts_of ON approval_drafts (staff_id, approval_type, template_id);`,
  ])
  countFrom(db, 'approval_drafts', 'approval_drafts')

  const kind = { type: orNum(), template_id: orNum() }
  const find = (me: Member, type: number, template_id: number) =>
    db
      .prepare<[number, number, number], Draft>(
        `SELECT staff_approval_draft_id, title, content, create_time, update_time FROM approval_drafts
         WHERE staff_id = ? AND approval_type = ? AND template_id = ?
         ORDER BY update_time DESC, staff_approval_draft_id DESC`,
      )
      .all(me.staff_id, type, template_id)
      .map((draft) => ({ ...draft, content: JSON.parse(draft.content) as object }))

  service.get('desktop/approval.StaffApproval/getDraftList', kind, (me, { type, template_id }) =>
    find(me, type, template_id),
  )
  service.get(
    'desktop/approval.StaffApproval/getDraft',
    kind,
    (me, { type, template_id }) => find(me, type, template_id)[0] ?? {},
  )

  service.post(
    'desktop/approval.StaffApproval/saveDraft',
    { ...kind, draft_id: orNum(), content: json(union([array(unknown()), record(string(), unknown())])) },
    (me, { type, template_id, draft_id, content }) => {
      const { approval_name } = kinds.find(me.customer_id, type, template_id) ?? refuse('该审批不存在')
      const text = JSON.stringify(content)
      if (text.length > LONGEST) refuse('草稿内容过大')
      const time = clock.stamp()
      const { changes } = db
        .prepare(
          `UPDATE approval_drafts SET content = ?, update_time = ?
           WHERE staff_approval_draft_id = ? AND staff_id = ? AND approval_type = ? AND template_id = ?`,
        )
        .run(text, time, draft_id, me.staff_id, type, template_id)
      if (changes) return { staff_approval_draft_id: draft_id }
      const { lastInsertRowid } = db
        .prepare(
          `INSERT INTO approval_drafts (staff_id, approval_type, template_id, title, content, create_time, update_time)
           VALUES (?, ?, ?, ?, ?, ?, ?)`,
        )
        .run(me.staff_id, type, template_id, `${me.real_name}的${approval_name}申请`, text, time, time)
      return { staff_approval_draft_id: Number(lastInsertRowid) }
    },
  )

  service.post('desktop/approval.StaffApproval/delDraft', { draft_id: num }, (me, { draft_id }) => {
    const { changes } = db
      .prepare('DELETE FROM approval_drafts WHERE staff_approval_draft_id = ? AND staff_id = ?')
      .run(draft_id, me.staff_id)
    if (!changes) refuse('草稿不存在或已被删除')
  })
}
