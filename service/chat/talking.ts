import dayjs from 'dayjs'
import { optional, pipe, record, string, transform, unknown } from 'valibot'
import { type Member, refuse, say } from '../frame.ts'
import type { House } from '../house.ts'
import { ids, json, num, orNum, orText, page } from '../input.ts'
import { type Chats, RECALL_SECONDS } from './chats.ts'
import { GroupType, type Membership } from './conversations.ts'
import { type Attachment, type Message, MessageType, type RecordQuery } from './messages.ts'
import { tipId } from './wording.ts'

const PAGE = 20
const MAX_TEXT = 5000
/** A frame stays far below the size that clients take. */
const IDS_PER_FRAME = 5000

/** A record, its JSON text, or nothing. */
const FILE_INFO = pipe(
  optional(unknown(), ''),
  transform((value) => value || {}),
  json(record(string(), unknown())),
)

/** Sessions, history, sending, reading and recalling. */
export function talking(house: House, chats: Chats, greet: (customer_id: number) => void) {
  const { service, people, notices, badges } = house
  const { conversations, messages } = chats

  badges.add('message_num', (me) => messages.unreadOf(me.staff_account_id))

  /** The person's own place in a conversation, which he may have left. */
  const placeIn = (me: Member, group_id: number): Membership =>
    conversations.membership(group_id, me.staff_account_id) ?? refuse('您不在该会话中')
  const seatIn = (me: Member, group_id: number): Membership => {
    const place = placeIn(me, group_id)
    return place.active ? place : refuse('您已不在该群聊中')
  }
  /** The newest message that he may see. */
  const lastSeen = (place: Membership) =>
    place.active ? conversations.get(place.group_id)!.last_seq : place.left_seq

  service.get('desktop/mit.chat/sessions', {}, (me) => {
    greet(me.customer_id)
    const all = [
      ...conversations.chatsOf(me.staff_account_id).map((chat) => chats.session(chat)),
      ...notices.sessions(me),
    ]
    return { data: all.sort((a, b) => b.top_status - a.top_status || b.time - a.time || a.id - b.id) }
  })

  service.get(
    'desktop/mit.chat/simpleSession',
    { id: num, open_active: orNum() },
    (me, { id, open_active }) => {
      const notice = notices.session(me, id)
      if (notice) return notices.record(notice)
      const chat = conversations.chat(id)
      if (chat?.uid !== me.staff_account_id) refuse('会话不存在')
      if (chat.hidden && !open_active) refuse('会话已删除')
      if (chat.hidden) conversations.change(id, { hidden: 0 })
      return chats.session(chat)
    },
  )

  service.get('desktop/mit.chat/detail', { group_id: num }, (me, { group_id }) => {
    const group = conversations.get(group_id) ?? refuse('会话不存在')
    const place = placeIn(me, group_id)
    const members = chats.faces(conversations.members(group_id))
    const paired = group.group_type === GroupType.pair
    return {
      id: place.chat_id,
      group_id,
      name: group.name,
      current_member_state: place.active,
      des: paired ? workOf(chats.peer(group_id, me.staff_account_id).uid) : group.des,
      type: paired ? 1 : 2,
      group_type: group.group_type,
      admin_uid: group.owner,
      user_list: members.map((one) => ({ ...one, admin: Number(one.uid === group.owner) })),
    }
  })
  const workOf = (uid: number) => {
    const account = people.account(uid)!
    const post = people.staffOf(uid, account.customer_id)?.post_name
    return [people.company(account.customer_id)?.customer_name, post].filter(Boolean).join(' · ')
  }

  service.get('desktop/mit.chat/getMessageList', { page, group_id: num }, (me, { page, group_id }) => {
    const place = placeIn(me, group_id)
    const to = lastSeen(place) - (page - 1) * PAGE
    const from = Math.max(to - PAGE, place.from_seq) + 1
    const record = chats.recorder(group_id)
    return {
      list: messages.range(group_id, from, to).map((message) => record(message, place)),
      is_end: Number(from <= place.from_seq + 1),
    }
  })

  const attachment = (type: number, info: Record<string, unknown>): Attachment => {
    const given = (...names: string[]) => String(names.map((name) => info[name]).find(Boolean) ?? '')
    // Only what lies in the storage travels, so no sender can name a path on somebody's disk.
    const stored = house.files.find(given('path', 'file_path').replace(/^https?:\/\/[^/]+\//, ''))
    if (!stored) refuse('附件不存在，请重新上传')
    const name = given('name', 'file_name').split(/[\\/]/).at(-1)!.slice(0, 255) || stored.name
    const ext = given('ext', 'file_ext').toLowerCase()
    return {
      name,
      key: stored.key,
      ext: /^[\w.+-]{1,20}$/.test(ext) ? ext : '',
      size: type === MessageType.voice ? Math.trunc(Number(info.size)) || 0 : stored.size,
    }
  }

  /** Whom a message may call: members, and everybody (0) if the owner writes it. */
  const called = (me: Member, group_id: number, call_uids: string) => {
    const group = conversations.get(group_id)!
    if (!call_uids || group.group_type === GroupType.pair) return ''
    return [...new Set(call_uids.split(',').map(Number))]
      .filter((uid) =>
        uid === 0 ? group.owner === me.staff_account_id : conversations.membership(group_id, uid)?.active,
      )
      .join()
  }

  service.post(
    'desktop/mit.chat/send',
    {
      group_id: num,
      type: num,
      content: orText(),
      call_uids: orText(),
      file_info: FILE_INFO,
      quote_id: orNum(),
      emoji_id: orNum(),
      video_height: orNum(),
      request_id: orText(),
    },
    (me, { group_id, type, content, file_info, request_id, ...rest }) => {
      const place = seatIn(me, group_id)
      const uid = me.staff_account_id
      const told = (message: Message) => say('发送成功', chats.recorder(group_id)(message, place))
      const earlier = messages.requested(uid, group_id, request_id)
      if (earlier) return told(earlier)

      const group = conversations.get(group_id)!
      if (group.group_type === GroupType.pair) {
        const peer = chats.peer(group_id, uid).uid
        if (!people.sharedCompany(uid, peer) && !chats.friends.are(uid, peer))
          refuse('对方还不是您的好友，无法发送消息')
      }
      if (type === MessageType.text) {
        if (!content.trim()) refuse('消息不能为空')
        if (content.length > MAX_TEXT) refuse(`消息长度不能超过${MAX_TEXT}个字符`)
      } else if (type < MessageType.text || type > MessageType.video) refuse('不支持的消息类型')

      const quote = rest.quote_id ? messages.get(rest.quote_id) : undefined
      return told(
        chats.post(group_id, {
          uid,
          type,
          request_id,
          ...(type === MessageType.text
            ? { content, call_uids: called(me, group_id, rest.call_uids) }
            : { file: attachment(type, file_info) }),
          ...(type === MessageType.image && { emoji_id: rest.emoji_id }),
          ...(type === MessageType.video && { video_height: rest.video_height }),
          // Quoting shows the text, so it takes a message that its writer may read.
          quote_id: quote?.group_id === group_id && quote.seq > place.from_seq ? quote.message_id : 0,
        }),
      )
    },
  )

  /** Without `ids` everything that was said so far. */
  service.post('desktop/mit.chat/setRead', { group_id: num, ids }, (me, { group_id, ids }) => {
    const place = placeIn(me, group_id)
    const { uid, chat_id, read_seq, from_seq } = place
    const to = ids.length ? messages.lastOf(group_id, ids) : lastSeen(place)
    if (to <= read_seq) return
    const others = chats.readers(group_id).filter((one) => one.uid !== uid)
    conversations.change(chat_id, { read_seq: to })

    // Their writers hear of it, unless somebody else was first.
    const news = new Map<number, number[]>()
    for (const message of messages.fromOthers(group_id, uid, Math.max(read_seq, from_seq), to)) {
      const known = others.some(
        (one) => one.uid !== message.uid && one.from_seq < message.seq && message.seq <= one.read_seq,
      )
      if (known) continue
      if (!news.has(message.uid)) news.set(message.uid, [])
      news.get(message.uid)!.push(message.message_id)
    }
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
    if (!messages.unread({ ...place, read_seq: to }))
      service.push(uid, { action: 'chat_msg_my_read', msg: { group_id, chat_id } })
  })

  service.post('desktop/mit.chat/setRevoke', { id: num }, (me, { id }) => {
    const message = messages.get(id)
    if (!message || message.recalled || !message.type) refuse('消息不存在或已被撤回')
    const { group_id, uid, time, message_id } = message
    seatIn(me, group_id)
    if (uid !== me.staff_account_id) refuse('只能撤回自己的消息')
    const now = service.clock.seconds()
    if (now > time + RECALL_SECONDS) refuse(`发送超过${RECALL_SECONDS / 60}分钟的消息不能撤回`)
    messages.recall(message_id)
    const { name } = chats.face(group_id, uid)
    chats.tell(group_id, (member) => ({
      action: 'chat_msg_revoke',
      other: {
        id: message_id,
        revoke_tips_msg_id: tipId(message_id),
        group_id,
        chat_id: member.chat_id,
        uid,
        nickname: name,
        isMe: Number(member.uid === uid),
        time: now,
      },
    }))
    return say('撤回成功')
  })

  service.post('desktop/mit.chat/deleteSession', { id: num }, (me, { id }) => {
    const chat = conversations.chat(id)
    if (chat?.uid !== me.staff_account_id) refuse('会话不存在')
    conversations.change(id, { hidden: 1 })
    service.push(chat.uid, {
      action: 'chat_setting',
      chat_setting: { type: 'delete_chat', id, group_id: chat.group_id },
    })
  })

  service.get(
    'desktop/mit.chat/getGroupMessageRecord',
    {
      page,
      group_id: num,
      time_limit: orText(),
      time_type: orText(),
      keyword: orText(),
      type: orText('txt'),
    },
    (me, { page, group_id, time_limit, time_type, keyword, type }) => {
      const place = placeIn(me, group_id)
      const query = {
        ...(TABS[type] ?? refuse('没有这种记录')),
        ...period(time_limit, time_type, service.clock.now()),
        keyword,
      }
      const [from, to] = [place.from_seq + 1, lastSeen(place)]
      const found = messages.search(group_id, from, to, query, PAGE + 1, (page - 1) * PAGE)
      const record = chats.recorder(group_id)
      return {
        list: found.slice(0, PAGE).map((message) => {
          const shown = record(message, place)
          const time = service.clock.stamp(message.time * 1000)
          return { ...shown, sender_name: shown.name, time }
        }),
        is_end: Number(found.length <= PAGE),
      }
    },
  )
}

/** What the tabs of the chat records show. */
const TABS: Record<string, Pick<RecordQuery, 'kinds' | 'stickers'>> = {
  txt: { kinds: [MessageType.text] },
  file: { kinds: [MessageType.file] },
  img_video: { kinds: [MessageType.image, MessageType.video], stickers: false },
  other: { kinds: [MessageType.voice] },
}

const DAYS: Record<string, number> = { cur_day: 1, near_three_day: 3, near_week: 7 }

/** A range of days such as `20260301-20260311`, or the last few days up to today. */
function period(time_limit: string, time_type: string, now: number): Pick<RecordQuery, 'since' | 'until'> {
  const [first = '', last = first] = time_limit.split('-')
  const day = (text: string) => dayjs(text.replace(/^(\d{4})(\d\d)(\d\d)$/, '$1-$2-$3')).startOf('day')
  if (first && day(first).isValid() && day(last).isValid())
    return { since: day(first).unix(), until: day(last).add(1, 'day').unix() }
  const days = DAYS[time_type]
  const since = days
    ? dayjs(now)
        .startOf('day')
        .subtract(days - 1, 'day')
        .unix()
    : 0
  return { since, until: Number.MAX_SAFE_INTEGER }
}
