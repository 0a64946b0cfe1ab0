/*
 * Registers the call that sends a text or a file message to a group. A request is first tied to
 * the sender's seat there; a repeat is answered with the message kept from the first time, and
 * only a new one goes through the checks and on to chats.post. Both ways end in the same recorder.
 * Two helpers work out what the message carries: the stored file, and the people it calls.
 */
import { optional, pipe, record, string, transform, unknown } from 'valibot'
import { type Member, refuse, say } from '../frame.ts'
import type { House } from '../house.ts'
import { json, num, orMade, orNum, orText } from '../input.ts'
import type { Chats } from './chats.ts'
import { ChatGroupType } from './conversations.ts'
import { type MessageFile, type Message, MessageType } from './messages.ts'
import { rightsOf } from './rights.ts'

const MAX_TEXT = 5000

/** A record, its JSON text, or nothing. */
const FILE_INFO = pipe(
  optional(unknown(), ''),
  transform((value) => value || {}),
  json(record(string(), unknown())),
)

/** Takes what people write, as far as it may travel. */
export function sending(house: House, chats: Chats) {
  const { service, files } = house
  const { conversations, messages } = chats
  const { seat, checkPeer } = rightsOf(house, chats)

  const attachment = (type: number, info: Record<string, unknown>): MessageFile => {
    const given = (...names: string[]) => String(names.map((name) => info[name]).find(Boolean) ?? '')
    // Only what lies in the storage travels, so no sender can name a path on somebody's disk.
    const stored = files.find(given('path', 'file_path').replace(/^https?:\/\/[^/]+\//, ''))
    if (!stored) refuse('附件不存在，请重新上传')
    // Folders go with either kind of slash, so C:\Users\chen\a.png gives a.png; if nothing is
    // left, as after a trailing slash, the stored name steps in.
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
    if (!call_uids || group.group_type === ChatGroupType.pair) return ''
    // The Set drops repeats before the filter looks anybody up: 0,5,5 from a member who isn't the
    // owner becomes 5, provided 5 is active.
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
      content: orMade,
      call_uids: orMade,
      file_info: FILE_INFO,
      quote_id: orNum(),
      emoji_id: orNum(),
      video_height: orNum(),
      request_id: orText(),
    },
    (me, { group_id, type, content, file_info, request_id, ...rest }) => {
      const place = seat(me, group_id)
      const uid = me.staff_account_id
      const told = (message: Message) => say('发送成功', chats.recorder(group_id)(message, place))
      // Comes before checkPeer and the content checks, so that a repeat gets its first answer even
      // where a new message would now be refused.
      const earlier = messages.requested(uid, group_id, request_id)
      if (earlier) return told(earlier)

      checkPeer(me, group_id)
      if (type === MessageType.text) {
        if (!content.trim()) refuse('消息不能为空')
        if (content.length > MAX_TEXT) refuse(`消息长度不能超过${MAX_TEXT}个字符`)
      } else if (type < MessageType.text || type > MessageType.video) refuse('不支持的消息类型')

      // A quote that isn't found, is of another group or is out of the writer's sight becomes 0
      // below: the message still goes out, without it.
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
          quote_id:
            quote?.group_id === group_id && conversations.sees(place, quote.seq) ? quote.message_id : 0,
        }),
      )
    },
  )
}
