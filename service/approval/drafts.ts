/*
 * Keeps half-filled requests in the `request_drafts` records and offers routes to list, read, save
 * and delete them. Saving looks the draft up by id and either changes it or adds a new one. The
 * service steps move the rows of the former `approval_drafts` table over and then drop that table.
 */
import { array, record, string, union, unknown } from 'valibot'
import { refuse } from '../frame.ts'
import { records } from '../ground/records.ts'
import type { House } from '../house.ts'
import { json, num, orNum, orText } from '../input.ts'
import type { Approvals } from './approvals.ts'
import { stemOf } from './kinds.ts'

/**
 * Compared with the length of the JSON string, which counts UTF-16 units and not bytes.
 */
const LONGEST = 2_000_000

/** Half-filled requests; each person has his own. */
export function drafts(house: House, { kinds }: Approvals) {
  const { service } = house
  // Sorted with the latest change first; `getDraft` relies on that when it takes the first entry.
  const drafts = records(house, 'request_drafts', {
    id: 'staff_approval_draft_id',
    fields: { type: orNum(), template_id: orNum(), title: orText(), content: unknown() },
    by: ['type', 'template_id'],
    order: 'update_time DESC',
    own: true,
  })
  // The order matters: the first step makes sure that the old table exists, so the second can read
  // from it on a new database too. The company is taken from the staff row, as the old table had
  // none.
  service.steps('approval drafts', [
    `CREATE TABLE IF NOT EXISTS approval_drafts (
      staff_approval_draft_id INTEGER PRIMARY KEY AUTOINCREMENT, staff_id INTEGER NOT NULL REFERENCES staff,
      approval_type INTEGER NOT NULL, template_id INTEGER NOT NULL, title TEXT NOT NULL, content TEXT NOT NULL,
      create_time TEXT NOT NULL, update_time TEXT NOT NULL)`,
    `INSERT INTO request_drafts (id, customer_id, create_time, update_time, data)
       SELECT staff_approval_draft_id, customer_id, create_time, update_time, json_object('staff_id', staff_id,
         'type', approval_type, 'template_id', template_id, 'title', title, 'content', json(content))
       FROM approval_drafts JOIN staff USING (staff_id);
     DROP TABLE approval_drafts`,
  ])

  const kind = { type: orNum(), template_id: orNum() }
  service.get('desktop/approval.StaffApproval/getDraftList', kind, drafts.all)
  // Without a draft the answer is an empty object.
  service.get('desktop/approval.StaffApproval/getDraft', kind, (me, of) => drafts.all(me, of)[0] ?? {})

  service.post(
    'desktop/approval.StaffApproval/saveDraft',
    { ...kind, draft_id: orNum(), content: json(union([array(unknown()), record(string(), unknown())])) },
    (me, { type, template_id, draft_id, content }) => {
      const kind = kinds.find(me.customer_id, type, template_id) ?? refuse('该审批不存在')
      if (JSON.stringify(content).length > LONGEST) refuse('文件或内容过大，请减小后重试')
      const before = drafts.find(me, draft_id)
      // A missing draft, or one of another kind, leads to a new draft. If draft 7 belongs to type
      // 2 and is sent with type 3, a second draft is added and 7 stays as it was.
      if (before?.type !== type || before.template_id !== template_id)
        return drafts.add(me, { type, template_id, title: `${me.real_name}的${stemOf(kind)}申请`, content })
      // Only the content changes; the title remains the one from the first save.
      drafts.change(me, { staff_approval_draft_id: draft_id, content })
      return { staff_approval_draft_id: draft_id }
    },
  )

  service.post('desktop/approval.StaffApproval/delDraft', { draft_id: num }, (me, { draft_id }) =>
    drafts.remove(me, { staff_approval_draft_id: [draft_id] }),
  )

  return { drafts }
}
