/*
 * Answers the desktop calls for the session list, a single session, group details, history,
 * reading, recalling and deleting. The calls work on the caller's own row in a group, looked up
 * through `conversations`, while `messages` holds what was said. How far somebody has read is one
 * mark, `read_seq`, compared with the `seq` of the messages. Frames are pushed from inside the
 * handlers but leave only after the commit, so a refusal on the way sends nothing.
 */
import { refuse, say } from '../frame.ts'
import { PEOPLE } from '../ground/news.ts'
import type { House } from '../house.ts'
import { ids, num, orNum, pageNumber } from '../input.ts'
import { type Chats, RECALL_SECONDS } from './chats.ts'
import { ChatGroupType, type Stay } from './conversations.ts'
import { rightsOf } from './rights.ts'
import { tipId } from './wording.ts'

const PAGE = 20
/** A frame stays far below the size that clients take. */
const IDS_PER_FRAME = 5000

/** Sessions, history, reading and recalling. */
export function talking(house: House, chats: Chats, greet: (customer_id: number) => void) {
  const { service, people, notices, badges, channel } = house
  const { conversations, messages } = chats
  const { place: placeIn, seat: seatIn } = rightsOf(house, chats)

  badges.add('message_num', (me) => messages.unreadOf(me.staff_account_id))

  service.get('desktop/mit.chat/sessions', {}, (me) => {
    greet(me.customer_id)
    const talks = conversations.chatsOf(me.staff_account_id).map((chat) => chats.session(chat))
    // Whoever talks with a colleague sees what he is called now.
    for (const { uid } of talks) {
      // A falsy `uid` ends here, and so does one that isn't found in the caller's company; neither
      // is marked as read.
      const colleague = uid && people.staffOf(uid, me.customer_id)
      if (colleague) service.news.read(me.customer_id, PEOPLE, colleague.staff_id)
    }
    const all = [...talks, ...notices.sessions(me)]
    // A higher `top_status` wins over any time: status 1 at time 100 comes before status 0 at time
    // 500. If both are equal, the smaller `id` goes first, so the order stays the same from call
    // to call.
    return { data: all.sort((a, b) => b.top_status - a.top_status || b.time - a.time || a.id - b.id) }
  })

  service.get(
    'desktop/mit.chat/simpleSession',
    { id: num, open_active: orNum() },
    (me, { id, open_active }) => {
      // Notices are asked first, so an `id` known to both is answered as a notice.
      const notice = notices.session(me, id)
      if (notice) return notices.record(notice)
      const chat = conversations.chat(id)
      // A missing chat has no `uid` to compare, so it gets the same refusal as somebody else's
      // chat.
      if (chat?.uid !== me.staff_account_id) refuse('会话不存在')
      if (chat.hidden && !open_active) refuse('会话已删除')
      if (chat.hidden) conversations.change(id, { hidden: 0 })
      return chats.session(chat)
    },
  )

  const detail = service.get('desktop/mit.chat/detail', { group_id: num }, (me, { group_id }) => {
    const group = conversations.get(group_id) ?? refuse('会话不存在')
    const place = placeIn(me, group_id)
    // Who has left learns nothing of who came after him.
    const members = place.active ? chats.faces(conversations.members(group_id)) : []
    const paired = group.group_type === ChatGroupType.pair
    return {
      id: place.chat_id,
      group_id,
      name: group.name,
      current_member_state: place.active,
      des: paired ? chats.workOf(chats.peer(group_id, me.staff_account_id).uid, me) : group.des,
      type: paired ? 1 : 2,
      group_type: group.group_type,
      admin_uid: group.owner,
      user_list: members.map((one) => ({ ...one, admin: Number(one.uid === group.owner) })),
    }
  })

  service.get(
    'desktop/mit.chat/getMessageList',
    { page: pageNumber, group_id: num },
    (me, { page, group_id }) => {
      const place = placeIn(me, group_id)
      const { list, isEnd } = messages.page(group_id, conversations.stays(place), page, PAGE)
      const record = chats.recorder(group_id)
      return { list: list.map((message) => record(message, place)), is_end: Number(isEnd) }
    },
  )

  /** Without `ids` everything that was said so far. */
  service.post('desktop/mit.chat/setRead', { group_id: num, ids }, (me, { group_id, ids }) => {
    const place = placeIn(me, group_id)
    const { uid, chat_id, read_seq } = place
    const newest = conversations.lastSeen(place)
    // Named ids can't move the mark past what he may see: with `newest` 40, ids reaching 55 give
    // 40 and ids reaching 30 give 30.
    const to = ids.length ? Math.min(messages.lastOf(group_id, ids), newest) : newest
    // The mark only moves forward. A late or repeated call ends here, with nothing changed and
    // nobody told.
    if (to <= read_seq) return
    const others = chats.readers(group_id).filter((one) => one.uid !== uid)
    // `read_seq` was taken out above, so the loop below still starts from the old mark.
    conversations.change(chat_id, { read_seq: to })

    // Their writers hear of it, unless somebody else was first.
    const news = new Map<number, number[]>()
    const stays = conversations.stays(place)
    for (const message of messages.fromOthers(group_id, uid, read_seq, to)) {
      // The start is left out and the end counts: a stay from 10 until 20 holds messages 11 to 20.
      const isIn = ({ from_seq, until_seq }: Stay) => from_seq < message.seq && message.seq <= until_seq
      // The writer's own reading doesn't count. If another member has read up to 15, message 12 is
      // known already, but 16 is news.
      const known = others.some((one) => one.uid !== message.uid && isIn(one) && message.seq <= one.read_seq)
      if (known || !stays.some(isIn)) continue
      if (!news.has(message.uid)) news.set(message.uid, [])
      news.get(message.uid)!.push(message.message_id)
    }
    // 12,000 ids for one writer leave as three frames of 5000, 5000 and 2000.
    for (const [writer, all] of news)
      for (let i = 0; i < all.length; i += IDS_PER_FRAME)
        service.push(writer, {
          action: 'chat_msg_read',
          msg: {
            group_id,
            chat_id: conversations.membership(group_id, writer)?.chat_id,
            ids: all.slice(i, i + IDS_PER_FRAME),
          },
        })
    // The reader's other devices take the whole chat for read, so they hear of it once nothing is left.
    const left = chats.unread(conversations.chat(chat_id)!)
    if (!left.notices) service.push(uid, { action: 'chat_msg_my_read', msg: { group_id, chat_id, ...left } })
  })

  service.post('desktop/mit.chat/setRevoke', { id: num }, (me, { id }) => {
    const message = messages.get(id)
    if (!message || message.recalled || !message.type) refuse('消息不存在或已被撤回')
    const { group_id, uid, time, message_id, seq } = message
    seatIn(me, group_id)
    if (uid !== me.staff_account_id) refuse('只能撤回自己的消息')
    const now = service.clock.seconds()
    // A message exactly `RECALL_SECONDS` old can still be recalled; one second later it can't.
    if (now > time + RECALL_SECONDS) refuse(`发送超过${RECALL_SECONDS / 60}分钟的消息不能撤回`)
    // This comes before the frames are built, so their unread counts are taken after the recall.
    messages.recall(message_id)
    const { name } = chats.face(group_id, uid)
    // Who has left since could still read it, too.
    for (const reader of conversations.readersAmong(group_id, seq, channel.present()))
      service.push(reader.uid, {
        action: 'chat_msg_revoke',
        other: {
          id: message_id,
          revoke_tips_msg_id: tipId(message_id),
          group_id,
          chat_id: reader.chat_id,
          uid,
          nickname: name,
          isMe: Number(reader.uid === uid),
          time: now,
          ...chats.unread(reader),
        },
      })
    return say('撤回成功')
  })

  service.post('desktop/mit.chat/deleteSession', { id: num }, (me, { id }) => {
    const chat = conversations.chat(id)
    if (chat?.uid !== me.staff_account_id) refuse('会话不存在')
    // Nothing may have been said yet since he came back: then he has last seen something long ago.
    const unread_from = Math.max(chat.unread_from, conversations.lastSeen(chat))
    // The row is hidden, not removed, so `simpleSession` with `open_active` can bring it back.
    // `unread_from` never moves back: 30 stays 30 if he has last seen 12.
    conversations.change(id, { hidden: 1, unread_from })
    service.push(chat.uid, {
      action: 'chat_setting',
      chat_setting: { type: 'delete_chat', id, group_id: chat.group_id },
    })
  })

  // This is the bare handler: called directly, it runs without the input check and the transaction
  // of its route.
  return { detail }
}
