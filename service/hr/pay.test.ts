/*
 * Sends pay requests through approval and revocation in a test house and reads the result back
 * through the call that fills the form. `payOf` fetches the pay as a chosen viewer sees it,
 * `basic` picks one amount out of it, and `agree` approves the request whose reply it is given.
 * The steps of a test build on each other, since they share one house.
 */
import { expect, it } from 'vitest'
import { openTestHouse, type Person } from '../testing.ts'

const call = (name: string) => `desktop/approval.StaffApproval/${name}`
interface Pay {
  info: { employee_status: number; pay_confirm_template_id: number }
  template_list: {
    pay_confirm_template_id: number
    template_item: { field_id: number; name: string; value1: number; value2: number }[]
  }[]
}
const payOf = async (by: Person, { staff_id }: Person) =>
  (await by.post(call('GetStaffChangeSalaryInfo'), { staff_id })).data as Pay
/**
 * `value2` is what he earns as a regular employee. A viewer who may not know it gets '' here,
 * although `Pay` types it as a number.
 */
const basic = ({ template_list }: Pay) => template_list[0]!.template_item[0]!.value2
const agree = (by: Person, { data }: { data: unknown }) =>
  by.post(call('approvalAction'), { ...(data as { staff_approval_id: number }), type: 1 })

it('pays from its day on what was approved, and again what it was when that is taken back', async () => {
  const house = openTestHouse()
  const [personnel, head, about, mate] = [31, 25, 27, 26].map(house.as) as [Person, Person, Person, Person]
  const { info, template_list } = await payOf(personnel, about)
  const before = basic({ info, template_list })
  expect(before).toBeGreaterThan(0)
  expect(basic(await payOf(about, about))).toBe(before)
  expect(basic(await payOf(head, about))).toBe(before)
  expect(basic(await payOf(mate, about))).toBe('')

  const today = house.service.clock.today()
  const raise = {
    applicant: about.staff_id,
    pay_confirm_template_id: info.pay_confirm_template_id,
    // The form shows a regular employee only what he earns as such.
    probation_item: JSON.stringify([{ field_id: 1, salary: 0 }]),
    regular_item: JSON.stringify([{ field_id: 1, salary: 20_000.5 }]),
    change_salary_reason: 151,
    change_salary_date: today,
  }
  expect((await about.post(call('sendConfirmSalaryApprovalV2'), raise)).msg).toBe('萧逸辰已定薪，请发起调薪')
  const sent = await about.post(call('sendChangeSalaryApprovalV2'), raise)
  expect(basic(await payOf(about, about))).toBe(before)
  await agree(head, sent)
  // The form sent 0 for probation, yet `value1` has to stay as it was, because only the list of
  // his present state is applied.
  const after = await payOf(about, about)
  expect(after.template_list[0]!.template_item[0]).toMatchObject({
    value1: template_list[0]!.template_item[0]!.value1,
    value2: 20_000.5,
  })

  // Approved, but dated 2099, so today's pay stays at 20,000.5.
  const later = { ...raise, change_salary_date: '2099-01-01' }
  await agree(head, await about.post(call('sendChangeSalaryApprovalV2'), later))
  expect(basic(await payOf(about, about))).toBe(20_000.5)

  // Revoking needs the head's consent as well, hence the second `agree` on the same request. The
  // raise of 2099 still stands but isn't due, so the pay falls back to `before`.
  await about.post(call('revoke'), { ...(sent.data as object), remarks: '金额有误' })
  await agree(head, sent)
  expect(basic(await payOf(about, about))).toBe(before)
})

it('lets the one above decide when a head asks for one of his people', async () => {
  const house = openTestHouse()
  const [head, about] = [house.as(25), house.as(27)]
  const approvers = await head.get(call('getApprovalHeaderList'), {
    approval_type: 327,
    staff_id: about.staff_id,
  })
  expect(approvers.data).toMatchObject([{ real_name: '周明远' }])
})
