/*
 * Three flows run against a test house through its routes: a certificate from application to
 * issue, an invitation to complete the personnel file, and the weekly statistics of approvals.
 * Control routes and the house's clock bring about what the signed-in person can't do himself.
 * What he sees is then read back from his notice lists, whose cards are expected to follow the
 * state of the record. Each test opens a house of its own, but within a test the steps build on
 * each other and can't be reordered.
 */
import { expect, it } from 'vitest'
import { Method } from '../approval/codes.ts'
import { openTestHouse, type TestPerson } from '../testing.ts'

type Card = Record<string, unknown>
/**
 * Takes the first row, so it relies on lists that give the newest first. The `!` only quiets the
 * type checker: an empty list yields undefined.
 */
const newest = async (person: TestPerson, path: string, query = {}) =>
  ((await person.get(path, query)).data as { list: { data: Card[] } }).list.data[0]!

it('shows a certificate to its owner, once it was issued', async () => {
  const house = openTestHouse({ control: true })
  const [me, other] = [house.as(26), house.as(27)]
  // Fetches the list anew at each call, so that the same notice can be compared before and after
  // the issue.
  const card = () => newest(me, 'desktop/staff.Message/certificateList')
  const added = await me.post('control/certificate', {
    apply_type_cn: '收入证明',
    apply_reason: '<b>贷款</b>',
  })
  const { apply_certificate_id } = added.data as { apply_certificate_id: number }
  expect(await card()).toMatchObject({
    apply_status: 1,
    apply_status_cn: '待审核',
    staff_table_preview_id: 0,
  })
  // Detail is asked under the number of the application. The card shows 0 in this field until the
  // issue and the same number afterwards.
  const certificate = { staff_table_preview_id: apply_certificate_id }
  const detail = (person = me) => person.get('desktop/staff.ApplyCertificate/Detail', certificate)
  expect((await detail()).msg).toBe('证明尚未开具')

  await me.post('control/certificate_state', { apply_certificate_id, apply_status: 2, issue_status: 2 })
  expect(await card()).toMatchObject({ apply_status_cn: '通过', ...certificate })
  const { content } = ((await detail()).data as { info: { content: string } }).info
  expect(content).toContain('兹证明董晓燕')
  // The reason was sent with `<b>` around it. It has to arrive escaped, so that typed markup shows
  // as text in the certificate.
  expect(content).toContain('&lt;b&gt;贷款')
  // Asked after the issue, so the refusal is about the person and not about a certificate that
  // isn't ready.
  expect((await detail(other)).code).toBe(422)
})

it('asks people to complete their file, until personnel has confirmed it', async () => {
  const house = openTestHouse({ control: true })
  const me = house.as(26)
  // Goes from 1 (asked) to 2 (handed in) to 3 (confirmed) in the course of this test.
  const state = async () => (await newest(me, 'desktop/staff.Message/archivesList')).remind_status
  await me.post('control/invite_archives', { remind_list_cn: '紧急联系人、教育经历' })
  expect(await state()).toBe(1)
  // The empty object matches whatever the second part holds, but the array must still have exactly
  // two parts, one for each that was asked for.
  expect((await me.post('site/archives/asked')).data).toMatchObject({
    list: [{ remind_list_cn: '紧急联系人、教育经历' }],
    parts: [{ part: 'contact', fields: [{ f: 'urgent_contact' }, { f: 'urgent_contact_number' }] }, {}],
  })
  // `code` belongs to none of the fields asked for; it is sent along to see that it stays out of
  // the file.
  const handIn = (school: string) =>
    me.post('site/archives/handIn', {
      answers: JSON.stringify({
        contact: { urgent_contact: '董建军', urgent_contact_number: '13912345678', code: 'A-1' },
        education: [{ school, major: '法学', education: '' }],
      }),
    })
  // One empty field turns the whole answer down and is named by part and field. The card stays at
  // 1.
  expect(await handIn('')).toMatchObject({ code: 422, data: { part: 'education', field: 'school' } })
  expect(await state()).toBe(1)
  expect((await handIn('北京大学')).code).toBe(200)
  const file = async (type: number) =>
    (
      (await house.as(5).get('desktop/hr.Staff/info', { type, staff_id: me.staff_id })).data as {
        info: object
      }
    ).info
  expect(await file(3)).toMatchObject({ urgent_contact: '董建军', urgent_contact_number: '13912345678' })
  expect(await file(3)).not.toMatchObject({ code: 'A-1' })
  expect(await file(2)).toMatchObject({
    staffEducation: expect.arrayContaining([expect.objectContaining({ school: '北京大学' })]) as unknown[],
  })
  expect(await state()).toBe(2)
  expect((await me.post('site/archives/asked')).data).toEqual({ list: [] })
  await me.post('control/confirm_archives')
  expect(await state()).toBe(3)
})

it('tells those who had to do with requests how long they took, every Monday', async () => {
  const house = openTestHouse({ control: true })
  const told = async (person: TestPerson) => {
    const list = 'desktop/staff.Message/ApproveWeekStatList'
    return ((await person.get(list)).data as { list: { total: number } }).list.total
  }
  const [head, applicant, idle] = [house.as(25), house.as(27), house.as(28)]
  const { kinds } = house.approvals
  const cardRepair = kinds.find(1001, 344)!
  const step = (staff_id: number) => ({
    title: '审批人',
    method: Method.inTurn,
    who: [{ is: 'staff' as const, staff_id }],
  })
  // Two approvers in turn: 25 has to decide before the request reaches 28, who never acts in this
  // test.
  const ways = [{ when: [], steps: [step(25), step(28)], copies: [] }]
  kinds.save({ ...cardRepair, settings: { ...cardRepair.settings, ways } })
  const { data: repair_time } = await applicant.post('control/miss_punch')
  const repair = { repair_time, remarks: '忘记打卡' }
  const { data } = await applicant.post('desktop/approval.StaffApproval/senRepairApproval', repair)
  // It waits for the next one only since the week is over.
  house.service.clock.set(Date.parse('2026-03-16T08:00:00'))
  await head.post('desktop/approval.StaffApproval/approvalAction', { ...(data as object), type: 1 })
  house.service.clock.set(Date.parse('2026-03-16T23:00:00'))
  house.jobs.catchUp()
  expect([await told(applicant), await told(head), await told(idle)]).toEqual([1, 1, 0])
  house.service.clock.set(Date.parse('2026-03-23T23:00:00'))
  // The job comes round on the next Monday, too, but the applicant's total stays at 1.
  house.jobs.catchUp()
  expect(await told(applicant)).toBe(1)
})
