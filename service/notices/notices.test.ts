/*
 * Checks the notices from sending to reading, through the house's own methods as well as the
 * client's calls. `pushed` collects what reached a person's devices, so the tests empty it or
 * measure against it wherever only the latest step should count.
 */
import { expect, it } from 'vitest'
import { openTestHouse, type TestPerson } from '../testing.ts'
import { NoticeType } from './kinds.ts'

interface List {
  list: { data: Record<string, unknown>[]; current_page: number; last_page: number }
}

it('tells nobody who works on elsewhere what goes on in a company that he has left', () => {
  const house = openTestHouse()
  const { staff_id, staff_account_id, pushed } = house.as(6)
  const send = () => {
    // Emptied at each call, so the number returned is that of this round alone.
    pushed.length = 0
    const notice = { notice_type: NoticeType.companyNotice, title: '裁员计划', customer_id: 1001 }
    for (const to of [staff_id, staff_account_id]) house.notices.send(to, notice)
    return pushed.length
  }
  // One push for each of the two sends, the one to the staff id and the one to the account. After
  // he has left, neither way reaches him.
  expect(send()).toBe(2)
  house.people.leave(staff_id)
  expect(send()).toBe(0)
})

it('tells people, collects their notices by kind and counts what they have not read', async () => {
  const house = openTestHouse()
  const [huang, wu] = [house.as(12), house.as(13)]
  const unread = ({ staff_account_id }: TestPerson) =>
    house.notices.unread({ staff_account_id, customer_id: 1001 })
  // Taken before the send, so that the test holds whatever the badge counts already.
  const badge = house.badges.of(huang).message_num
  // A staff id and an account name the same person: he hears it once.
  house.notices.send([huang.staff_id, huang.staff_account_id, wu.staff_id], {
    notice_type: NoticeType.companyNotice,
    title: '清明节放假安排',
    content: '4月4日至6日放假三天',
    card: { content: [{ field: '公告类型', value: '放假通知' }] },
    about: 71,
  })

  const { notice_id } = huang.pushed[0]!.notice_data as { notice_id: number }
  expect(huang.pushed).toMatchObject([
    { action: 'message_notice', notice_data: { notice_type: 6, customer_id: 1001, title: '清明节放假安排' } },
  ])
  // Three addressees were given, but two of them are the same person, hence one unread notice.
  expect(unread(huang)).toBe(1)
  expect(house.badges.of(huang).message_num).toBe(badge + 1)

  const path = 'desktop/staff.Message/systemRemindListNew'
  // Page and `remind_type` come as text here and as numbers below; both are understood.
  const { data } = await huang.get(path, { page: '1', type: '0', remind_type: '1' })
  const entry = { relation_id: 71, remind_status: 1, content: [{ field: '公告类型', value: '放假通知' }] }
  expect((data as List).list).toMatchObject({ data: [entry], current_page: 1, last_page: 1 })
  // The same path with another `remind_type` is another kind, and the notice must not turn up
  // there.
  expect((await huang.get(path, { page: 1, remind_type: 2 })).data).toMatchObject({ list: { data: [] } })

  const mine = house.notices.sessions({ staff_account_id: huang.staff_account_id, customer_id: 1001 })
  expect(mine).toMatchObject([{ type: 0, notice_type: 6, notices: 1, des: '4月4日至6日放假三天' }])
  // Nobody reads for another.
  expect((await wu.post('/index.php/desktop/mit.chat/setServiceRead', { id: mine[0]!.id })).code).toBe(422)
  // Naming another's notice isn't refused as the session above is, but it must leave his count at
  // 1.
  await wu.post('desktop/mit.chat/setAppNoticeRead', { chat_id: mine[0]!.id, ids: notice_id })
  expect(unread(huang)).toBe(1)
  await huang.post('/index.php/desktop/mit.chat/setServiceRead', { id: mine[0]!.id })
  expect(unread(huang)).toBe(0)
  // Wu got a notice of his own in the same send, which stays unread when Huang reads his.
  expect(unread(wu)).toBe(1)
})

it('tells nobody of what was refused in the end', () => {
  const { service, notices, as } = openTestHouse()
  const huang = as(12)
  const refused = () => {
    notices.send([huang.staff_id], {
      notice_type: NoticeType.approval,
      title: '请假审批',
      about: 1,
      card: {},
    })
    throw new Error('refused')
  }
  // The notice is sent before the error comes, so this shows that pushes wait until the whole
  // transaction has succeeded.
  expect(() => service.transact(refused)).toThrow('refused')
  expect(huang.pushed).toEqual([])
})

it('keeps the to-dos of the approval list apart and shows what became of a request', async () => {
  const house = openTestHouse()
  const [boss, ma] = [house.as(1), house.as(15)]
  const path = 'desktop/mit.chat/getApproveNoticeList'
  // Twelve requests, because a page holds ten: the first page starts with the newest, 12, and
  // isn't the end, and the second has the remaining two.
  for (let approval = 1; approval <= 12; approval++)
    house.notices.send([boss.staff_id, ma.staff_id], {
      notice_type: NoticeType.approval,
      title: '请假审批',
      about: approval,
      card: { deal_state: 0 },
      waiting: true,
    })

  const first = (await ma.get(path, { page: 1, deal_type: 0 })).data as { list: { id: number }[] }
  expect(first).toMatchObject({ is_end: 0, list: { length: 10, 0: { approval_id: 12, read_state: 0 } } })
  expect((await ma.get(path, { page: 2 })).data).toMatchObject({ is_end: 1, list: { length: 2 } })

  boss.pushed.length = ma.pushed.length = 0
  house.notices.change(NoticeType.approval, 12, { waiting: false, card: { deal_state: 1 } })
  // Request 12 no longer waits, so the to-dos now begin with 11, while the full list below still
  // begins with 12 and shows the decision.
  expect((await ma.get(path, { deal_type: 1 })).data).toMatchObject({ list: { 0: { approval_id: 11 } } })
  expect((await boss.get(path)).data).toMatchObject({ list: { 0: { approval_id: 12, deal_state: 1 } } })
  // Who decided hears it too: other devices of his still show it as waiting.
  expect([boss.pushed.length, ma.pushed.length]).toEqual([1, 1])

  // Marks it as read by the number of the request, for Ma alone.
  house.notices.read({ ...ma, customer_id: 1001 }, NoticeType.approval, 12)
  const notice_id = first.list[0]!.id
  expect((await ma.get(path, { notice_id })).data).toMatchObject({
    list: [{ read_state: 1, deal_state: 1 }],
  })
  // Both were told of request 12, but each has an entry of his own: the id of Ma's finds nothing
  // for the boss.
  expect((await boss.get(path, { notice_id })).data).toMatchObject({ list: [] })
})
