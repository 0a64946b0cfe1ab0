/*
 * Fills the first company with notices and institutions of the past months, dated back from the
 * clock's present. Each goes through `Bulletins.add` to everybody, and recent ones also become
 * messages for the people one signs in as. At the end one update marks records as read, and as
 * confirmed where that is asked, at the bulletin's own time. It passes over every record whose
 * number is a multiple of 7, and the recent ones of accounts with the lowest mobile numbers, so
 * that something is left unread.
 */
import dayjs from 'dayjs'
import type { House } from '../house.ts'
import { peopleToSignInAs } from '../people/seed.ts'
import type { Bulletin, Bulletins } from './bulletins.ts'

const CONFIRMED = { is_sign_receive: 1 }
const BY_HAND = { is_sign_receive: 1, is_hand_sign: 1 }

/**
 * `days` counts back from today, and `type_id` belongs to the kind in whose list the entry stands.
 * `more` is spread last into the bulletin and adds what readers must do.
 */
type First = [
  days: number,
  type_id: number,
  signed: string,
  title: string,
  content: string,
  more?: Partial<Bulletin>,
]

const DUTY = `假期值班表

第一天  冯建国  13800000025
第二天  董晓燕  13800000026
第三天  萧逸辰  13800000027
`

/**
 * Newest first. The entries with fewer days than `RECENT` also give messages.
 */
const NOTICES: First[] = [
  [
    1,
    4,
    '财务行政部',
    '关于办公区空调检修的通知',
    '<p>各位同事：本周六 9:00—17:00 检修三楼办公区的空调，届时该区域停止供冷。</p><p>需要加班的同事请前往二楼会议区，给大家带来不便，敬请谅解。</p>',
  ],
  [
    3,
    1,
    '人力资源部',
    '假期值班安排，请相关同事确认',
    '<p>假期期间客户服务不中断，值班安排见附件，请大家确认自己的日期。</p><p>值班当天请在 <b>9:00</b> 前到岗，并保持手机畅通。如需调换，请自行协商后告知人力资源部。</p>',
    CONFIRMED,
  ],
  [
    6,
    2,
    '总经办',
    '关于调整研发中心组织架构的决定',
    '<p>经公司研究决定，研发中心下设软件开发部与测试部，由林晓峰统一负责。</p><p>本决定自发布之日起生效，请全体员工签字确认。</p>',
    BY_HAND,
  ],
  [
    9,
    3,
    '人力资源部',
    '春季登山活动报名开始',
    '<p>周六 8:30 在公司楼下集合，欢迎携带家属，请穿适合徒步的鞋子。</p>',
  ],
  [
    15,
    4,
    '财务行政部',
    '报销单据提交时间调整为每月 25 日前',
    '<p>25 日之后提交的单据并入下月处理。</p>',
    CONFIRMED,
  ],
  [22, 4, '财务行政部', '会议室预订规则更新', '<p>请在会议开始前十分钟签到，逾时自动释放。</p>'],
  [30, 3, '人力资源部', '新员工入职培训安排', '<p>培训为期两天，请各部门提前安排好工作交接。</p>'],
  [41, 2, '总经办', '关于任命高若曦为产品总监的通知', '<p>自发布之日起任职，请各部门予以配合。</p>'],
  [55, 4, '财务行政部', '消防演练通知', '<p>听到警报后请沿绿色指示离开，不要乘坐电梯。</p>'],
  [70, 3, '人力资源部', '年度体检开始预约', '<p>请在两周内选定日期，体检当天请空腹。</p>'],
  [88, 4, '财务行政部', '停车位重新登记', '<p>请有车的同事在本月内登记车牌号。</p>'],
  [120, 1, '人力资源部', '年假使用提醒', '<p>去年剩余的年假请在三月底前使用。</p>'],
]

const ATTENDANCE = `
  <h3>第一条　工作时间</h3>
  <p>周一至周五 9:00—18:00，午休 12:00—13:00。研发与客服岗位按排班执行。</p>
  <h3>第二条　迟到与早退</h3>
  <table><tr><th>情形</th><th>处理</th></tr>
  <tr><td>迟到 10 分钟以内，每月不超过 3 次</td><td>不作处理</td></tr>
  <tr><td>迟到 10 至 60 分钟</td><td>提醒，并计入当月考勤</td></tr>
  <tr><td>迟到 60 分钟以上</td><td>按事假半天计算</td></tr></table>
  <h3>第三条　请假</h3>
  <p>请假须提前在审批中提交；突发情况可于当天补交，并电话告知直属上级。</p>
  <h3>第四条　补卡</h3>
  <p>忘记打卡的，可在当月内申请补卡，每月不超过 3 次。</p>`

/**
 * All of these go to everybody, so whoever joins later gets them, too.
 */
const INSTITUTIONS: First[] = [
  [12, 1, '人力资源部', '员工考勤管理办法', ATTENDANCE, BY_HAND],
  [
    40,
    2,
    '财务行政部',
    '差旅费用管理规定',
    '<p>出差须事先经过审批，返程后十个工作日内提交报销。</p>',
    CONFIRMED,
  ],
  [90, 4, '研发中心', '信息安全守则', '<p>离开座位请锁定屏幕；客户资料不得保存在个人设备上。</p>', CONFIRMED],
  [200, 3, '财务行政部', '办公用品领用制度', '<p>常用物品自行领取并登记，其余按季度申请。</p>'],
]

/** Days for which something is news. */
const RECENT = 20

/** What the first company has published before anybody signs in. */
export function seedBulletins({ service, people, files }: House, bulletins: Bulletins) {
  const newcomers = peopleToSignInAs(people)
  // The company of the first one stands for all of them: each must have a record there for
  // `got.get` below to find.
  const { staff_account_id, customer_id } = newcomers[0]!
  const duty = { name: '假期值班表.txt', type: 'text/plain', bytes: Buffer.from(DUTY) }
  // The file is kept once, before the loop, and bulletins refer to it by its path.
  const { path } = files.keep('bulletins', duty, staff_account_id)
  const range = { all: 1, departs: [], staff: [] }

  // Reversed, so that within a kind the oldest is added first and numbers rise with time, as they
  // do when bulletins are published one by one.
  for (const [kind, all] of [
    ['notice', NOTICES],
    ['institution', INSTITUTIONS],
  ] as const)
    for (const [days, type_id, signed, title, content, more] of all.toReversed()) {
      // Half past nine in the morning: with `days` 1 it is 9:30 yesterday, whatever the hour now.
      const time = dayjs(service.clock.now()).subtract(days, 'day').startOf('day').add(9.5, 'hour')
      // Only the notice about duty on holidays has this word in its title, and its text refers to
      // the attachment.
      const attachments = title.includes('值班') ? [{ name: duty.name, path }] : []
      const bulletin = { kind, type_id, signed, title, content, attachments, ...more }
      // The time is given, as `add` would otherwise take the present one.
      const got = bulletins.add(customer_id, bulletin, { range, time: service.clock.stamp(time.valueOf()) })
      // Older bulletins stay in the lists without a message. The clock is set to the bulletin's
      // time for sending, so that the message doesn't look newer than what it tells of.
      if (days < RECENT)
        service.clock.at(time.valueOf(), () =>
          bulletins.tell(
            bulletin,
            newcomers.map(({ staff_id }) => [staff_id, got.get(staff_id)!]),
          ),
        )
    }

  // Most colleagues have seen them all; those one signs in as have the last ones before them.
  service.db
    .prepare(
      `UPDATE bulletin_recipients SET read_time = b.time, receive_time = iif(b.is_sign_receive, b.time, NULL)
       FROM bulletins b WHERE b.bulletin_id = bulletin_recipients.bulletin_id AND recipient_id % 7
         AND (b.time < @recent OR staff_id NOT IN (SELECT staff_id FROM staff JOIN accounts USING (staff_account_id)
           WHERE mobile <= '13800000006'))`,
    )
    .run({ recent: dayjs(service.clock.now()).subtract(RECENT, 'day').format('YYYY-MM-DD') })
}
