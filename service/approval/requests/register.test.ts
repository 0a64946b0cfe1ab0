/*
 * Shows that a module can bring its own type of request: it registers fields, reading and effects,
 * offers its own route, and sends through `approvals`. The test follows one such request from
 * sending to approval and watches the staff status, which the effects change.
 */
import { expect, it } from 'vitest'
import { num, text } from '../../input.ts'
import { PROBATION } from '../../people/directory.ts'
import { openTestHouse } from '../../testing.ts'
import { ApprovalType } from '../codes.ts'
import { approverFields } from './request.ts'

it('takes kinds of requests from other modules, started by them, with their effects', async () => {
  const house = openTestHouse()
  const { approvals, people, service } = house
  const [personnel, newcomer] = [house.as(31), house.as(14).staff_id]
  people.changeStaff(newcomer, { staff_status: PROBATION })

  const type = 999 as ApprovalType
  // The new type borrows the settings of an existing kind under another number and name; the title
  // checked below is built from that name.
  const known = approvals.kinds.find(people.staff(newcomer)!.customer_id, ApprovalType.regularisation)!
  approvals.kinds.save({ ...known, approval_type: type, approval_name: '提前转正' })
  // There is no `call` here, so the route below does the sending with what `register` returns.
  const regularisation = approvals.register({
    type,
    fields: { staff_id: num, to_formal_time: text },
    // Returning `staff_id` makes the newcomer the one it is about, not the sender from personnel;
    // the title therefore carries the newcomer's name.
    read: (form) => ({
      staff_id: form.staff_id,
      lines: [['to_formal_time', '转正日期', form.to_formal_time]],
    }),
    approved: (_, form) => people.changeStaff(form.staff_id, { staff_status: 53 }),
    // Only the id is used here, so the person is looked up in the stored request.
    undone: (id) => people.changeStaff(approvals.store.get(id)!.staff_id, { staff_status: PROBATION }),
  })
  // The approver fields are parsed together with the form and then split off, so that `form` holds
  // just what the type declared.
  service
    .for('become_employee')
    .post(
      'hr/handle',
      { ...regularisation.fields, ...approverFields },
      (me, { approved_by, cc, ...form }, files) =>
        approvals.send(me, regularisation, form, { approved_by, cc, files }),
    )

  const form = { staff_id: newcomer, to_formal_time: '2026-04-01' }
  const report = { name: '试用期总结.txt', type: 'text/plain', bytes: Buffer.from('认真负责') }
  const { data: id } = await personnel.post('hr/handle', form, [report])
  const status = () => people.staff(newcomer)!.staff_status
  // Sending alone must not change the status; the 53 further down comes from `approved`, once the
  // leader has agreed.
  expect(status()).toBe(PROBATION)
  const agree = { staff_approval_id: id, type: 1, approval_opinion: '同意' }
  expect((await house.as(5).post('desktop/approval.StaffApproval/approvalAction', agree)).code).toBe(200)
  expect(status()).toBe(53)
  expect(approvals.store.get(id as number)).toMatchObject({
    staff_id: newcomer,
    approval_title: '徐梓萱的提前转正申请',
    files: [{ file_name: '试用期总结.txt' }],
  })

  // Other forms don't offer what has no form of its own.
  const offered = await personnel.get('desktop/approval.ApprovalPublicSetting/list')
  expect(JSON.stringify(offered.data)).not.toContain('提前转正')
})
