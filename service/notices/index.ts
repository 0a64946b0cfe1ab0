/*
 * Opens the notices of the signed-in person to the client: lists by kind, single entries, read
 * marks and pinned sessions. The calls hold no state of their own; they pick the kind or the
 * session and leave the rest to `house.notices`. Certificates and the seeded notices are set up
 * here as well.
 */
import { optional, record, string, unknown } from 'valibot'
import { type Member, refuse } from '../frame.ts'
import { growing } from '../ground/pages.ts'
import type { House } from '../house.ts'
import { ids, num, orNum, orText, pageNumber, text } from '../input.ts'
import { certificates } from './certificates.ts'
import { LISTS, NoticeType } from './kinds.ts'
import { seedNotices } from './seed.ts'

/** The notification centre: a session of each kind of notice, its list, and the read marks. */
export function notices(house: House) {
  const { service, people, notices, badges } = house
  seedNotices(house)
  certificates(house)
  // An id without a staff record counts as nothing unread.
  badges.add('message_num', ({ staff_id }) => {
    const staff = people.staff(staff_id)
    return staff ? notices.unread(staff) : 0
  })

  for (const [path, kind] of Object.entries(LISTS))
    service.get(path, { page: pageNumber, remind_type: orNum() }, (me, { page, remind_type }) => {
      // Most paths stand for one kind and ignore `remind_type`. On the shared path 13 gives the
      // smart forms, while 3 names no kind and is refused.
      const notice_type = typeof kind === 'number' ? kind : kind[remind_type]
      // Compared with undefined because system updates have the code 0, which a plain truth test
      // would refuse.
      if (notice_type === undefined) refuse('没有这种通知')
      return { list: notices.page(me, notice_type, { page, page_size: 10 }) }
    })

  service.get(
    'desktop/mit.chat/getApproveNoticeList',
    { page: pageNumber, deal_type: orNum(), notice_id: orNum() },
    (me, { page, deal_type, notice_id }) => {
      // With a `notice_id` the page and the filter don't matter. The answer keeps the form of a
      // list, empty if the person has no such notice, and is marked as the end.
      if (notice_id) {
        const found = notices.one(me, NoticeType.approval, notice_id)
        return { list: found ? [found] : [], is_end: 1 }
      }
      const found = notices.page(
        me,
        NoticeType.approval,
        { page, page_size: 10 },
        { waiting: deal_type === 1 },
      )
      return growing(found)
    },
  )

  service.get('desktop/staff.Message/systemUpdateDetail', { content_id: num }, (me, { content_id }) => {
    // An unknown id is refused here, before anything is marked as read.
    const info = notices.one(me, NoticeType.systemUpdate, content_id) ?? refuse('通知不存在或已被删除')
    notices.readThese(me, [content_id])
    return { info }
  })

  service.control(
    'notice',
    { notice_type: num, title: text, content: orText(), card: optional(record(string(), unknown())) },
    (me, { notice_type, ...notice }) =>
      notices.send(me.staff_id, { notice_type: notice_type as NoticeType, ...notice }),
  )

  // Looked up for `me`, so the id of somebody else's session is refused; reading and pinning both
  // go through this.
  const session = (me: Member, id: number) => notices.session(me, id) ?? refuse('会话不存在')

  service.post('desktop/mit.chat/setServiceRead', { id: num }, (me, { id }) =>
    notices.readSession(session(me, id)),
  )
  service.post('desktop/mit.chat/setAppNoticeRead', { ids }, (me, { ids }) => notices.readThese(me, ids))
  service.post('desktop/mit.chat/setServiceTop', { id: num, state: num }, (me, { id, state }) =>
    notices.pin(session(me, id), state ? 1 : 0),
  )
}
