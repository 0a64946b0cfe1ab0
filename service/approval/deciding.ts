import { array, object, string } from 'valibot'
import type { House } from '../house.ts'
import { json, num, orNum, orText, text } from '../input.ts'
import { NoticeType } from '../notices/kinds.ts'
import { type Approvals, checkedText } from './approvals.ts'
import { Comments } from './comments.ts'
import { stored } from './attachments.ts'
import { approvalRecord } from './view.ts'

/** Looking at an approval, and everything that can be done with it. */
export function deciding(house: House, approvals: Approvals) {
  const { service, people, notices, files } = house
  const comments = new Comments(service, people)

  service.get('desktop/approval.StaffApproval/details', { staff_approval_id: num }, (me, input) => {
    const approval = approvals.forViewer(me, input.staff_approval_id)
    approvals.store.readCopy(approval.staff_approval_id, me.staff_id)
    notices.read(me, NoticeType.approval, approval.staff_approval_id)
    return approvalRecord(house, approvals, comments, me, approval)
  })

  service.post(
    'desktop/approval.StaffApproval/approvalAction',
    { staff_approval_id: num, type: num, approval_opinion: orText() },
    (me, { staff_approval_id, type, approval_opinion }) => {
      const agrees = type === 1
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

  const attachments = json(array(object({ name: text, path: string() })))
  service.post(
    'desktop/approval.StaffApproval/Discuss',
    { staff_approval_id: num, content: text, filelist: attachments, file_new_list: attachments },
    (me, { staff_approval_id, content, filelist, file_new_list }) => {
      const approval = approvals.forViewer(me, staff_approval_id)
      const comment = checkedText(content, '请输入评论内容')
      const kept = (list: { name: string; path: string }[]) =>
        list.flatMap(({ name, path }) => {
          const file = stored(files, path)
          return file ? [{ name: name || file.file_name, path: file.file_path }] : []
        })
      comments.add(me, approval, { content: comment, files: kept(filelist), images: kept(file_new_list) })
      approvals.commented(me, approval, comment)
    },
  )
  service.post(
    'desktop/approval.StaffApproval/UnDiscuss',
    { staff_approval_discuss_id: num },
    (me, { staff_approval_discuss_id }) => comments.withdraw(me, staff_approval_discuss_id),
  )
}
