import { type Frame, type Member, refuse } from '../frame.ts'
import type { House } from '../house.ts'
import { onlineState } from '../people/online.ts'
import {
  Conversations,
  ChatGroupType,
  MAX_MEMBERS,
  type Membership,
  type Stay,
  STAYS,
} from './conversations.ts'
import { Friends } from './friends.ts'
import { Invitations } from './invitations.ts'
import {
  type MessageFile,
  type MessageCard,
  type Message,
  type NewMessage,
  Messages,
  MessageType,
} from './messages.ts'
import { preview, quoted, recallText, wireId } from './wording.ts'

/** How long a message may be recalled. */
export const RECALL_SECONDS = 120

/** A person as a conversation shows him. */
interface Face {
  uid: number
  name: string
  real_name: string
  nickname: string
  group_nickname: string
  avatar: string
}

/** The service speaks under this name: greetings have no person behind them. */
const ASSISTANT: Face = {
  uid: 0,
  name: '企业小助手',
  real_name: '企业小助手',
  nickname: '',
  group_nickname: '',
  avatar: '',
}

/** Conversations as their members see them: what each one reads, and what each one is told. */
export class Chats {
  readonly conversations: Conversations
  readonly messages: Messages
  readonly friends: Friends
  readonly invitations: Invitations
  readonly #house: House

  constructor(house: House) {
    this.#house = house
    this.conversations = new Conversations(house.service, house.people)
    this.messages = new Messages(house.service)
    this.friends = new Friends(house.service)
    this.invitations = new Invitations(house.service)
    this.conversations.regrouped(this.#renew)
  }

  /** Their open windows look at what they are in this group by now. */
  #renew = (group_id: number, uids: number[]) => {
    const { service, channel } = this.#house
    const present = uids.length ? channel.present() : new Set()
    for (const uid of uids.filter((one) => present.has(one))) {
      const { chat_id } = this.conversations.membership(group_id, uid)!
      service.push(uid, { action: 'add_chat', chat_info: { chat_id, group_id } })
      this.decided(uid)
    }
  }

  /** Stores a message and tells every member, its writer included. */
  post(group_id: number, given: NewMessage): Message {
    const message = this.messages.add(group_id, given)
    this.#house.service.db
      .prepare('UPDATE chat_members SET hidden = 0 WHERE group_id = ? AND hidden = 1 AND active = 1')
      .run(group_id)
    const record = this.recorder(group_id)
    this.tell(group_id, (member) => ({
      action: 'chat_msg',
      msg: {
        ...record(message, member),
        chat_notice_status: Number(member.notice_status === 1 && message.type !== MessageType.tip),
      },
    }))
    return message
  }

  /** A grey line about what somebody did with the group. */
  tip = (group_id: number, uid: number, content: string) =>
    void this.post(group_id, { uid, type: MessageType.tip, content })

  /** A frame of his own for every member who is there; he knows the conversation by the number of his own chat. */
  tell(group_id: number, frame: (member: Membership) => Frame) {
    const { service, channel } = this.#house
    for (const member of this.conversations.membersAmong(group_id, channel.present()))
      service.push(member.uid, frame(member))
  }

  /**
   * What waited for these people was decided, or waits for another one now, or they have a friend or a group less: their
   * windows count anew.
   */
  decided(...uids: number[]) {
    for (const uid of uids) this.#house.service.push(uid, { action: 'chat_apply_deal' })
  }

  /** Nobody has to decide any more whether they come into the group. */
  dropInvitations(group_id: number, uids: number[]) {
    if (this.invitations.remove(group_id, uids)) this.decided(this.conversations.get(group_id)!.owner)
  }

  /** They aren't in a group of colleagues or friends any more. */
  dismiss(group_id: number, uids: number[]) {
    this.conversations.leave(group_id, uids)
    this.#renew(group_id, uids)
  }

  /** Takes people into a group, as far as there is room. */
  admit(group_id: number, uids: number[], by: number) {
    const fresh = uids.filter((uid) => !this.conversations.membership(group_id, uid)?.active)
    if (!fresh.length) return
    if (this.conversations.size(group_id) + fresh.length > MAX_MEMBERS)
      refuse(`群成员不能超过${MAX_MEMBERS}人`)
    this.bring(group_id, fresh, by)
  }

  /** They get the group's chat, and everybody reads who brought them. */
  bring(group_id: number, fresh: number[], by: number) {
    this.conversations.join(group_id, fresh, 1)
    this.dropInvitations(group_id, fresh)
    for (const uid of fresh) this.#showGroup(group_id, uid, by)

    const others = fresh.filter((uid) => uid !== by)
    const names = this.faces(others.slice(0, 10).map((uid) => ({ uid, nickname: '' }))).map((one) => one.name)
    const who = `“${names.join('、')}”${others.length > names.length ? `等${others.length}人` : ''}`
    const { name } = this.face(group_id, by)
    this.tip(group_id, by, others.length ? `“${name}”邀请${who}加入了群聊` : `“${name}”加入了群聊`)
  }

  /** The group is somebody else's from now on. */
  handOver(group_id: number, uid: number) {
    const { owner } = this.conversations.get(group_id)!
    this.conversations.changeGroup(group_id, { owner: uid })
    this.tip(group_id, uid, `“${this.face(group_id, uid).name}”已成为新群主`)
    this.decided(owner, uid)
  }

  /** Puts a group into the list of a person who has just come into it. */
  #showGroup(group_id: number, uid: number, add_uid: number) {
    const session = this.session(this.conversations.membership(group_id, uid)!)
    this.#house.service.push(uid, {
      action: 'add_group_chat',
      chat_info: { ...session, chat_id: session.id, add_uid },
    })
  }

  faces(members: readonly Pick<Membership, 'uid' | 'nickname'>[]): Face[] {
    const accounts = new Map(
      this.#house.people.accounts(members.map((one) => one.uid)).map((one) => [one.staff_account_id, one]),
    )
    return members.map(({ uid, nickname }) => {
      const { real_name = '', avatar = '' } = accounts.get(uid) ?? {}
      return { uid, name: nickname || real_name, real_name, nickname, group_nickname: nickname, avatar }
    })
  }

  face(group_id: number, uid: number): Face {
    if (!uid) return ASSISTANT
    const nickname = this.conversations.membership(group_id, uid)?.nickname ?? ''
    return this.faces([{ uid, nickname }])[0]!
  }

  /** Where somebody works, and as what: in the reader's company, if he is there, too. */
  workOf(uid: number, reader: Pick<Member, 'customer_id'>): string {
    const { people } = this.#house
    const isColleague = people.staffOf(uid, reader.customer_id) !== undefined
    const { customer_id } = isColleague ? reader : people.account(uid)!
    return [people.company(customer_id)?.customer_name, people.staffOf(uid, customer_id)?.post_name]
      .filter(Boolean)
      .join(' · ')
  }

  /** Turns messages of a conversation into the records that a member gets. */
  recorder(group_id: number) {
    const faces = new Map<number, Face>()
    const face = (uid: number) => {
      if (!faces.has(uid)) faces.set(uid, this.face(group_id, uid))
      return faces.get(uid)!
    }
    const quotes = new Map<number, Partial<ReturnType<typeof quoted>>>()
    const quote = (id: number) => {
      if (!quotes.has(id)) {
        const found = this.messages.get(id)
        quotes.set(id, found ? quoted(found, face(found.uid).name, this.address) : {})
      }
      return quotes.get(id)!
    }
    return (message: Message, me: Membership) => {
      const { uid, type, recalled, card, file } = message
      const own = uid === me.uid
      const { name, real_name, nickname, avatar } = face(uid)
      const content = recalled ? recallText(own, name) : message.content
      return {
        id: wireId(message),
        group_id,
        chat_id: me.chat_id,
        uid,
        name,
        real_name,
        nickname,
        avatar,
        type,
        content,
        last_msg_content: preview(message, own, name),
        file_info: (file ? this.attachment(file) : {}) as Partial<ReturnType<typeof this.attachment>>,
        quote_id: message.quote_id,
        quote_info: message.quote_id ? quote(message.quote_id) : {},
        call_uids: message.call_uids,
        is_emoji: message.emoji_id > 0,
        emoji_id: message.emoji_id,
        module_info: (card ? { id: message.message_id, ...card, cover: this.#cover(card) } : {}) as Partial<
          MessageCard & { id: number }
        >,
        module_data: [],
        video_height: message.video_height || '',
        read_status: Number(own ? this.#isRead(message) : message.seq <= me.read_seq),
        send_status: 0,
        revoke_expire_time: message.time + RECALL_SECONDS,
        is_expired: false,
        time: message.time,
        // The number of a tip doesn't tell where it stands.
        ...(recalled && { rank: message.message_id }),
        ...(own && { request_id: message.request_id }),
      }
    }
  }

  /** To the minute, as lists of people and of requests show it. */
  when = (seconds: number) => this.#house.service.clock.stamp(seconds * 1000).slice(0, 16)

  #cover = ({ cover }: MessageCard) => cover && `${this.#house.service.origin}/pictures/${cover}.png`
  address = (key: string) => `${this.#house.service.origin}/storage/${key}`
  attachment = ({ key, ...shown }: MessageFile) => ({ ...shown, path: this.address(key) })

  /** One reader besides its writer is enough. */
  #isRead = ({ group_id, uid, seq }: Message) =>
    this.#house.service.db
      .prepare(
        `SELECT 1 FROM ${STAYS} WHERE group_id = @group_id AND uid <> @uid
           AND from_seq < @seq AND until_seq >= @seq AND read_seq >= @seq LIMIT 1`,
      )
      .get({ group_id, uid, seq }) !== undefined

  /** Who has read something in which of his stays, and how far. */
  readers = (group_id: number) =>
    this.#house.service.db
      .prepare<[number], Stay & Pick<Membership, 'uid' | 'read_seq'>>(
        `SELECT * FROM ${STAYS} WHERE group_id = ? AND read_seq > from_seq`,
      )
      .all(group_id)

  /** What is unread of a chat. Whoever has heard of messages after `counted_to` adds them. */
  unread(me: Membership) {
    const [last] = this.#last(me)
    return {
      notices: this.messages.unread(me),
      notice_call_num: this.messages.unreadCalls(me),
      counted_to: last?.message_id ?? 0,
    }
  }
  #last(me: Membership) {
    const seq = this.conversations.lastSeen(me)
    return this.messages.range(me.group_id, seq, seq)
  }

  /** The conversation as an entry of the person's session list. */
  session(me: Membership, group = this.conversations.get(me.group_id)!) {
    const { group_id, chat_id, uid, top_status, notice_status } = me
    const [last] = this.#last(me)
    const paired = group.group_type === ChatGroupType.pair
    const members = paired ? [] : this.#pictured(me)
    const peer = paired ? this.peer(group_id, uid) : undefined
    const writer = last ? this.face(group_id, last.uid).name : ''
    return {
      id: chat_id,
      group_id,
      type: paired ? 1 : 2,
      notice_type: 0,
      uid: peer?.uid ?? 0,
      name: peer?.name ?? group.name,
      real_name: peer?.real_name ?? group.name,
      avatar: peer?.avatar ?? '',
      cover: peer?.avatar ?? '',
      des: last ? preview(last, last.uid === uid, writer) : '',
      last_notice_msg: '',
      last_writer: !paired && last?.type ? writer : '',
      time: last?.time ?? group.created,
      ...this.unread(me),
      notice_status,
      top_status,
      tags: TAGS[group.group_type],
      members,
      ...(peer && onlineOf(this.#house.people.account(peer.uid)?.online_state ?? 0)),
      customer_id: null,
      group_type: group.group_type,
      group_is_delete: group.dissolved,
      current_member_state: me.active,
    }
  }

  /** The first members, of whom a group's picture is made. Who has left learns nothing of who came after him. */
  #pictured = ({ group_id, active, left_seq }: Membership) =>
    this.faces(
      this.conversations.members(group_id, 9).filter(({ from_seq }) => active || from_seq < left_seq),
    )

  /** The other one of two people. */
  peer(group_id: number, uid: number): Face {
    const members = this.conversations.members(group_id)
    return this.faces(members.filter((one) => one.uid !== uid))[0]!
  }
}

const onlineOf = (state: number) => ({ online_state: state, online_state_info: onlineState(state) })

/** Shown beside the name. */
export const TAGS: Record<ChatGroupType, string[]> = { 0: [], 1: ['公司'], 2: ['内部'], 3: [] }
