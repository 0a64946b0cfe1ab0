/*
 * Fills the chat with sample data. `seedChats` writes department groups, a project group, pairs,
 * friendships, open requests and quick replies; `fillConversation` makes one long group of any
 * length. People are named by the ending of their mobile number and must already have accounts.
 * Both write through `Messages.add` with times in the past, then set how far the members have
 * read, and both do nothing when their data is already there.
 */
import dayjs from 'dayjs'
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { House } from '../house.ts'
import { Chats } from './chats.ts'
import { ChatGroupType } from './conversations.ts'
import { type MessageFile, MessageType, type NewMessage } from './messages.ts'

/** How many days ago, when, who (ending of the mobile number), and what he said or sent. */
type Line = [days: number, time: string, who: number, what: string | Sent]
/**
 * With `text` this becomes a text file holding it; without, `file` names a picture read from the
 * pictures folder.
 */
interface Sent {
  file: string
  text?: string
}

const MINUTES = `新版客户端周会纪要

一、聊天：历史消息翻页已完成，本周联调文件发送。
二、审批：请假流程周四提测，马文博负责验收。
三、考勤：排班页面等设计稿，梁雨桐周五前给到。

下次会议：下周一上午十点，三楼会议室。
`
/**
 * The leading byte order mark lets spreadsheet programs recognise UTF-8, without which the Chinese
 * text may come out garbled. The subtotals add up: 52000 + 18000 + 6000 = 76000.
 */
const QUOTE = `\uFEFF项目,数量,单价(元),小计(元)
标准版授权,200,260,52000
实施服务,10,1800,18000
培训,2,3000,6000
合计,,,76000
`

/** Groups that follow a department; the first is the company's own. */
const DEPARTMENT_GROUPS: { depart: string; name: string; des: string; lines: Line[]; unread: number }[] = [
  {
    depart: '松涛智能科技有限公司',
    name: '松涛智能全员群',
    des: '公司通知与日常交流',
    unread: 2,
    lines: [
      [6, '09:12', 5, '各位同事早上好，本月考勤确认单将在周五发出，请大家留意查收。'],
      [6, '09:20', 30, '三楼会议室的投影已经修好，可以正常预约了。'],
      [4, '14:05', 10, '下周三下午两点全员大会，请各部门负责人提前准备材料。'],
      [4, '14:11', 20, '收到，销售部准备下半年目标。'],
      [1, '10:30', 1, '上半年大家辛苦了，下半年我们继续加油！'],
      [1, '16:45', 5, '提醒：团建报名今天下班前截止，还没填的同事抓紧时间。'],
    ],
  },
  {
    depart: '研发中心',
    name: '研发中心',
    des: '研发中心内部沟通',
    unread: 1,
    lines: [
      [3, '09:40', 2, '本周五下午代码评审，每个小组挑一个模块来讲。'],
      [3, '09:46', 11, '软件开发部讲消息队列的改造。'],
      [3, '09:52', 15, '测试部想讲一下自动化用例，大概二十分钟。'],
      [1, '17:20', 13, '测试环境今晚八点升级，预计半小时，有需要的同事提前保存数据。'],
    ],
  },
  {
    depart: '晴川文化传播有限公司',
    name: '晴川文化全员群',
    des: '公司通知与日常交流',
    unread: 1,
    lines: [
      [2, '11:00', 41, '新一期的选题会改到周四上午，大家带上自己的想法。'],
      [2, '11:08', 42, '好的，我这边有两个插画系列想一起讨论。'],
    ],
  },
]

/**
 * `owner` and `members` are mobile endings, not account ids, and the owner is listed among the
 * members too.
 */
const PROJECT = { name: '新版客户端', owner: 17, members: [17, 2, 3, 4, 18, 19, 15], unread: 2 }
const PROJECT_LINES: Line[] = [
  [5, '10:02', 17, '首页的草图先发出来，大家看看信息层级合不合适。'],
  [5, '10:03', 19, { file: 'home-sketch.png' }],
  [5, '10:15', 3, '左侧导航很清楚，待办的数字可以再醒目一点。'],
  [5, '10:18', 19, '好，我把主色调深一档再发一版。'],
  [2, '15:30', 18, { file: '新版客户端周会纪要.txt', text: MINUTES }],
  [2, '15:31', 18, '周会纪要放上来了，有遗漏的地方直接补充。'],
  [1, '11:05', 4, '聊天页已经可以联调，文档在接口平台上。'],
  [1, '11:26', 2, '很好，下午我们把文件发送一起过一遍。'],
]

/** Between two people: the last `unread` messages wait for the one who didn't write them. */
const PAIRS: { lines: Line[]; unread?: number }[] = [
  {
    lines: [
      [3, '08:55', 1, '晓峰，新版客户端的上线时间定了吗？'],
      [3, '09:03', 2, '计划月底灰度，下月初全量。风险点在数据迁移，我们预留了一周。'],
      [3, '09:04', 1, '好，有需要协调的地方随时找我。'],
      [1, '18:10', 2, '周总，今天的演练顺利通过，报告稍后发您。'],
    ],
    unread: 1,
  },
  {
    lines: [
      [1, '09:30', 20, { file: 'sales-chart.png' }],
      [1, '09:31', 20, '这是上半年的签约情况，六月创了新高。'],
      [1, '09:50', 1, '不错！下周全员大会上你来分享一下经验。'],
    ],
  },
  {
    lines: [
      [2, '14:20', 3, '子轩，推荐算法的接口文档更新了吗？'],
      [2, '14:26', 4, '刚更新完，返回里多了一个置信度字段。'],
      [2, '14:27', 3, '看到了，谢谢！'],
      [1, '12:05', 4, '中午一起吃饭吗？楼下新开了一家面馆。'],
    ],
    unread: 1,
  },
  {
    lines: [
      [4, '10:10', 5, '晓峰，这个月有两位同事转正，评估表麻烦周四前填一下。'],
      [4, '10:32', 2, '好的，今天下班前给你。'],
    ],
  },
  {
    lines: [
      [2, '16:00', 22, { file: '标准版报价单.csv', text: QUOTE }],
      [2, '16:01', 22, '郑经理，给客户的报价单请您过目。'],
      [2, '16:40', 21, '可以，培训那一项再优惠一点。'],
    ],
  },
  {
    lines: [
      [1, '15:10', 41, '博文，周四选题会之前我们先碰一下？'],
      [1, '15:22', 6, '没问题，周三下午我有空。'],
    ],
  },
]

const FRIENDS = [
  [1, 41],
  [3, 4],
  [2, 3],
  [6, 42],
] as const
/**
 * These are only asked, never decided, so they wait in the receivers' lists.
 */
const REQUESTS: [from: number, to: number, message: string][] = [
  [42, 1, '周总您好，我是晴川文化的江疏影，想和您聊聊品牌插画的合作。'],
  [41, 2, '您好，我是沈清秋，上次展会上见过。'],
]
const PHRASES = ['好的，收到。', '我正在开会，稍后回复您。', '麻烦您提供一下详细信息，谢谢！']

/** People who know one another have talked before. */
export function seedChats({ service, people, files }: House, chats: Chats) {
  const { conversations, messages, friends } = chats
  // Any group at all stops the seeding, even one that people made themselves.
  if (service.db.prepare('SELECT 1 FROM chat_groups').get()) return
  // Turns an ending into an account id by adding it to a fixed base number. A missing account
  // makes this throw.
  const account = (ending: number) =>
    people.accountByMobile(String(13_800_000_000 + ending))!.staff_account_id

  const sent = ({ file: name, text }: Sent, uid: number): NewMessage => {
    // Compared with `undefined`, so an empty text would still be a text file and not be looked up
    // as a picture.
    const picture = text === undefined
    const bytes = picture ? readFileSync(join(pictures, name)) : Buffer.from(text)
    const type = picture ? 'image/png' : 'text/plain'
    const { path: key, size } = files.keep('files', { name, type, bytes }, uid)
    // `ext` is what follows the last dot, `png` for `home-sketch.png`. `key` and `size` are what
    // the storage reported.
    const file: MessageFile = { name, key, ext: name.split('.').at(-1)!, size }
    return { uid, type: picture ? MessageType.image : MessageType.file, file }
  }

  // Writes the lines into a conversation and leaves the last `unread` of them unread. The
  // conversation must be empty and its members already in, since the read position is worked out
  // from the number of lines and set only for the members found.
  const say = (group_id: number, lines: Line[], unread = 0) => {
    // Lines must run from oldest to newest: `Messages.add` pulls back the time of earlier messages
    // that lie after the one being added, so a line out of order would change those before it.
    for (const [days, time, who, what] of lines) {
      // Days are counted back from the service's clock: on 11 March, `[3, '09:40', …]` becomes 8
      // March, 09:40.
      const day = dayjs(service.clock.now()).subtract(days, 'day').format('YYYY-MM-DD')
      const uid = account(who)
      const message =
        typeof what === 'string' ? { uid, type: MessageType.text, content: what } : sent(what, uid)
      messages.add(group_id, { ...message, time: dayjs(`${day}T${time}`).unix() })
    }
    // Six lines with 2 unread give 4, so messages 5 and 6 are unread. Whoever wrote one of them
    // doesn't have it counted, as the unread queries skip a person's own messages.
    const read_seq = lines.length - unread
    for (const { chat_id } of conversations.members(group_id))
      conversations.change(chat_id, { read_seq, hidden: 0 })
  }

  // All in one `transact`, because the check above looks for any group: a half-finished seeding
  // that stayed would keep the rest from ever being added.
  service.transact(() => {
    for (const { depart, name, des, lines, unread } of DEPARTMENT_GROUPS) {
      // The company is that of whoever wrote the first line, so `lines` can't be empty and must
      // start with one of its people.
      const { customer_id } = people.account(account(lines[0]![2]))!
      const { depart_id, parent_id } = people
        .departments(customer_id)
        .find((one) => one.depart_name === depart)!
      // A department without a parent is the company itself.
      const group_type = parent_id ? ChatGroupType.department : ChatGroupType.company
      const owner = people.headOf(depart_id)!.staff_account_id
      const group_id = conversations.create({
        name,
        des,
        owner,
        group_type,
        customer_id,
        depart_id,
        name_edit_method: 2,
      })
      // Has to come before `say`, which moves the read position only of members it finds.
      conversations.settle()
      say(group_id, lines, unread)
    }

    const project = conversations.create({
      name: PROJECT.name,
      owner: account(PROJECT.owner),
      join_method: 2,
    })
    conversations.join(project, PROJECT.members.map(account), 1)
    say(project, PROJECT_LINES, PROJECT.unread)

    for (const { lines, unread } of PAIRS) {
      // The set keeps the order of first speaking and leaves two ids, so both people must have at
      // least one line.
      const [a, b] = new Set(lines.map((line) => account(line[2])))
      say(conversations.pair(a!, b!), lines, unread)
    }

    for (const [a, b] of FRIENDS) friends.join(account(a), account(b))
    for (const [from, to, message] of REQUESTS) friends.ask(account(from), account(to), message)

    // Written straight to the table, past the checks in `phrases.ts`. The table must exist by now,
    // or `prepare` throws. Six people with three phrases each make 18 rows.
    const add = service.db.prepare('INSERT INTO chat_phrases (uid, content) VALUES (?, ?)')
    for (const ending of [1, 2, 3, 4, 5, 6]) for (const one of PHRASES) add.run(account(ending), one)
  })
}

/** Beside the built program, or one folder up among the sources. */
const pictures = ['public/pictures', '../public/pictures']
  .map((folder) => join(import.meta.dirname, folder))
  .find((folder) => existsSync(folder))!

const SAID = [
  '早上好，今天的站会改到九点半。',
  '接口已经联调通过，可以提测了。',
  '这个问题我复现了，稍后修复。',
  '周报请大家下班前提交。',
  '收到，我来跟进。',
  '文档更新好了，大家看一下有没有问题。',
  '下午三点会议室见。',
]

/**
 * Both the group's name and the mark by which `fillConversation` knows it has run.
 */
const LONG = '历史消息'

/** One conversation with a long past, for trying how history and search behave. */
export function fillConversation(house: House, count: number) {
  const { service, people } = house
  const { conversations, messages } = new Chats(house)
  if (service.db.prepare('SELECT 1 FROM chat_groups WHERE name = ?').get(LONG)) return
  const members = [1, 2, 3, 4, 5].map(
    (ending) => people.accountByMobile(String(13_800_000_000 + ending))!.staff_account_id,
  )
  service.transact(() => {
    const group_id = conversations.create({ name: LONG, owner: members[0]! })
    conversations.join(group_id, members, 1)
    // One message a minute, the last of them a minute before now: with `count` 100, the first lies
    // 100 minutes back.
    const start = service.clock.seconds() - count * 60
    // Stepping by 7 through five members gives the writers 0, 2, 4, 1, 3 in turn. With seven
    // sentences, the same writer and sentence meet again only after 35 messages, and the number at
    // the end keeps each text distinct.
    for (let i = 0; i < count; i++)
      messages.add(group_id, {
        uid: members[(i * 7) % members.length]!,
        type: MessageType.text,
        content: `${SAID[i % SAID.length]}（${i + 1}）`,
        time: start + i * 60,
      })
    // Everything counts as read, so the long past adds nothing to the unread counts.
    for (const { chat_id } of conversations.members(group_id))
      conversations.change(chat_id, { read_seq: count })
  })
}
