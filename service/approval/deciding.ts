/*
 * Registers the routes for reading one approval and acting on it: deciding, handing on, revoking,
 * urging, commenting, exporting, and answering a reward or punishment. Input is parsed by the
 * schema beside each path, and most handlers that need the approval itself fetch it through
 * `approvals.forViewer`. Changes to the flow are left to `approvals`, comments go through one
 * shared `Comments` object, and reward answers are written straight into the `details` of the
 * stored approval. What clients get to read is built by `show`, which is also returned so that the
 * caller can build the same record.
 */
import { array, object, string } from 'valibot'
import { type Member, refuse, say } from '../frame.ts'
import type { House } from '../house.ts'
import { json, num, orNum, orText, text } from '../input.ts'
import { NoticeType } from '../notices/kinds.ts'
import { type Approvals, checkedText } from './approvals.ts'
import { ApprovalType } from './codes.ts'
import { Comments } from './comments.ts'
import { stored } from './attachments.ts'
import { approvalSheet } from './sheet.ts'
import type { Approval } from './store.ts'
import { approvalRecord } from './view.ts'

const PERSONNEL: ApprovalType[] = [
  ApprovalType.onboarding,
  ApprovalType.regularisation,
  ApprovalType.jobChange,
  ApprovalType.resignation,
  ApprovalType.salarySetting,
  ApprovalType.salaryChange,
]

/** Looking at an approval, and everything that can be done with it. */
export function deciding(house: House, approvals: Approvals) {
  const { service, people, notices, files } = house
  const comments = new Comments(service, people)
  // The record depends on who looks: `is_application`, for one, is read from it below to tell
  // whether `me` may answer a reward. Details, personnel's view and the export all start from it.
  const show = (me: Member, approval: Approval) =>
    approvalRecord({ house, approvals, comments }, me, approval)

  // Both the copy and the notice are marked as read before the record is built, so it is made from
  // the state after this visit.
  service.get('desktop/approval.StaffApproval/details', { staff_approval_id: num }, (me, input) => {
    const approval = approvals.forViewer(me, input.staff_approval_id)
    approvals.store.readCopy(approval.staff_approval_id, me.staff_id)
    notices.read(me, NoticeType.approval, approval.staff_approval_id)
    return show(me, approval)
  })

  /** The personnel department reads what it has to deal with, whoever decides on it. */
  service
    .for('hr_open')
    .get('desktop/hr.StaffApproval/details', { staff_approval_id: num }, (me, { staff_approval_id }) => {
      // Taken from the store and not through `forViewer`, since personnel may have no part in the
      // flow. The check of company and type that follows therefore has to stand here. An unknown
      // id gives undefined, whose company differs from that of `me`, and is refused with the same
      // message.
      const approval = approvals.store.get(staff_approval_id)
      if (approval?.customer_id !== me.customer_id || !PERSONNEL.includes(approval.approval_type))
        refuse('暂无权限访问或已被删除')
      const { by_list, discuss, ...record } = show(me, approval)
      // The first entry of `by_list` is shown as the promoter and the rest as those who decide.
      // The list must not be empty, or reading `real_name` fails.
      const [promoter, ...others] = by_list
      return {
        ...record,
        promoter_info: { ...promoter, promoter_name: promoter!.real_name },
        by_list: others,
        discuss: discuss.map((comment) => ({ ...comment, file_new: JSON.stringify(comment.file_new) })),
      }
    })

  service.post(
    'desktop/approval.StaffApproval/approvalAction',
    { staff_approval_id: num, type: num, approval_opinion: orText() },
    (me, { staff_approval_id, type, approval_opinion }) => {
      // 1 agrees and each other number refuses, so 2 and 0 have the same effect.
      const agrees = type === 1
      // An empty opinion is filled in before the check, so `checkedText` gets 同意 or 拒绝 instead of
      // an empty text.
      const opinion = checkedText(approval_opinion || (agrees ? '同意' : '拒绝'), '')
      approvals.decide(me, staff_approval_id, agrees, opinion)
    },
  )

  service.post(
    'desktop/approval.StaffApproval/transmitApprover',
    { staff_approval_cc_by_id: num, new_staff_id: orNum(), change_remarks: orText() },
    (me, { staff_approval_cc_by_id, new_staff_id, change_remarks }) =>
      approvals.transfer(
        me,
        staff_approval_cc_by_id,
        new_staff_id,
        checkedText(change_remarks, '请填写转交备注！'),
      ),
  )

  service.post(
    'desktop/approval.StaffApproval/revoke',
    { staff_approval_id: num, remarks: orText() },
    (me, { staff_approval_id, remarks }) => approvals.revoke(me, staff_approval_id, remarks),
  )
  service.get(
    'desktop/approval.StaffApproval/urge',
    { staff_approval_id: num },
    (me, { staff_approval_id }) => approvals.urge(me, staff_approval_id),
  )

  // Both lists arrive as JSON text. An empty list has to be sent as `[]`, as the field itself is
  // parsed.
  const attachments = json(array(object({ name: text, path: string() })))
  service.post(
    'desktop/approval.StaffApproval/Discuss',
    { staff_approval_id: num, content: text, filelist: attachments, file_new_list: attachments },
    (me, { staff_approval_id, content, filelist, file_new_list }) => {
      const approval = approvals.forViewer(me, staff_approval_id)
      const comment = checkedText(content, '请输入评论内容')
      const kept = (list: { name: string; path: string }[]) =>
        list.flatMap(({ name, path }) => {
          // What the client sends only serves to look the file up; the path that is kept comes
          // from the stored file. Entries without a stored file drop out silently, and an empty
          // name falls back to the name of the file.
          const file = stored(files, path)
          return file ? [{ name: name || file.file_name, path: file.file_path }] : []
        })
      const sent = { content: comment, files: kept(filelist), images: kept(file_new_list) }
      // Read before `comments.add` runs in the next statement, so that the new comment alone
      // doesn't put its writer among the earlier ones.
      const others = comments.authors(approval)
      approvals.commented(me, approval, { id: comments.add(me, approval, sent), content: comment, others })
    },
  )
  // The comment is withdrawn first, as an argument, and what that returns is handed to
  // `commentWithdrawn` together with the id.
  service.post(
    'desktop/approval.StaffApproval/UnDiscuss',
    { staff_approval_discuss_id: num },
    (me, { staff_approval_discuss_id: id }) => approvals.commentWithdrawn(me, comments.withdraw(me, id), id),
  )

  service.get(
    'desktop/approval.StaffApproval/downLoadApproval',
    { staff_approval_id: num },
    (me, { staff_approval_id }) => {
      // The approval is looked up and the record built right away; the sheet is made and kept
      // under `exports` when the returned function runs.
      const record = show(me, approvals.forViewer(me, staff_approval_id))
      // Clients know where approvals are stored.
      return async () => ({
        url: files.keep('exports', await approvalSheet(record), me.staff_account_id).path,
      })
    },
  )

  // Whom a reward or punishment is about confirms it, and says what he thinks of it.
  function rewarded(me: Member, staff_approval_id: number) {
    // Shared entry of the two routes below. The approval it returns carries `details` as they were
    // before the route writes to them.
    const approval = approvals.forViewer(me, staff_approval_id)
    if (!show(me, approval).is_application) refuse('只有奖惩对象本人可以操作')
    approvals.changed(approval)
    return approval
  }
  service.post(
    'desktop/approval.StaffApproval/confirmReward',
    { staff_approval_id: num },
    (me, { staff_approval_id }) => {
      const { details } = rewarded(me, staff_approval_id)
      if (details.confirmed) refuse('您已确认过')
      // The old `details` are spread first because the whole object is replaced; without that,
      // feedback given earlier would be lost.
      approvals.store.change(staff_approval_id, { details: { ...details, confirmed: true } })
    },
  )
  service.post(
    'desktop/staff.Feedback/rpFeedback',
    { staff_approval_id: num, content: text },
    (me, { staff_approval_id, content }) => {
      const { details } = rewarded(me, staff_approval_id)
      const said = { real_name: me.real_name, content: checkedText(content, '奖惩反馈不能为空') }
      // Feedback is appended, so somebody can answer more than once. The first answer starts from
      // an empty list.
      const feedback = [...((details.feedback as unknown[] | undefined) ?? []), said]
      approvals.store.change(staff_approval_id, { details: { ...details, feedback } })
      return say('反馈成功')
    },
  )

  return { show }
}
