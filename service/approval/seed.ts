/*
 * Fills a house with example requests by sending, deciding and revoking them through the approvals
 * service, with the clock set to past moments. seedApprovals plays the fixed list PAST once;
 * fillApprovals gives one person a long history. Both act as demo accounts found by memberOf and
 * let conclude take the approvers' turns. Dates in PAST are offsets in working days, turned into
 * real ones while seeding.
 */
import dayjs from 'dayjs'
import type { Member } from '../frame.ts'
import type { House } from '../house.ts'
import type { Approvals } from './approvals.ts'
import { ApprovalType } from './codes.ts'
import { CAR_FORM } from './designed.ts'
import { templateRequest } from './requests/template.ts'

const DAY = 86_400_000

/** What became of a request, by those whose turn it was. */
type Course = 'approved' | 'refused' | 'revoked' | 'waiting'

/** Working days from today on, or with a minus before it: 0 is today or the next one. */
type Day = (offset: number) => string

interface Past {
  /** Ending of the applicant's mobile number, and how many working days ago he asked. */
  by: number
  /**
   * Counted back from today, like the offsets in form; those are not relative to the day of
   * asking.
   */
  ago: number
  type: ApprovalType
  /** Of a form of the company's own. */
  template_id?: number
  /**
   * Called only while seeding, when day and leave can look up real dates and the company's ids for
   * kinds of leave.
   */
  form(day: Day, leave: (name: string) => number): Record<string, unknown>
  /**
   * Left out, it means approved, with '同意' as the opinion.
   */
  course?: Course
  opinion?: string
}

/**
 * Whole days of leave, from the morning of the first to the afternoon of the last. more is spread
 * last and so may replace anything, form included.
 */
const leave = (
  by: number,
  ago: number,
  kind: string,
  [first, last]: [number, number],
  remarks: string,
  more: Partial<Past> = {},
): Past => ({
  by,
  ago,
  type: ApprovalType.leave,
  form: (day, type) => ({
    type: type(kind),
    start_time: day(first),
    end_time: day(last),
    start_action: '1',
    end_action: '2',
    remarks,
  }),
  ...more,
})
/**
 * Hours within a single day. Unlike in leave, more goes into the form here, not into the entry, so
 * course and opinion can't be set through it.
 */
const hours = (
  by: number,
  ago: number,
  type: ApprovalType,
  [offset, from, to]: [number, string, string],
  remarks: string,
  more: Record<string, unknown> = {},
): Past => ({
  by,
  ago,
  type,
  form: (day) => ({
    start_time: `${day(offset)} ${from}`,
    end_time: `${day(offset)} ${to}`,
    remarks,
    ...more,
  }),
})

/** Oldest first. The newest employee has asked for nothing yet. */
const PAST: Past[] = [
  leave(12, 61, '年假', [-55, -53], '带家人出游'),
  hours(22, 57, ApprovalType.goingOut, [-55, '14:00', '17:30'], '拜访老客户，确认续约意向'),
  {
    by: 30,
    ago: 53,
    type: ApprovalType.purchase,
    // Asked for 53 working days ago for use 42 days ago, so 11 working days ahead. The price comes
    // to 2 × 3299 + 2 × 129 = 6856.
    form: (day) => ({
      purchase_reason: '会议室显示器老化，更换两台',
      purchase_code: '行政-设备更新',
      use_time: `${day(-42)} 09:00`,
      purchase_type: '电子设备',
      items: [
        { name: '55寸会议显示器', number: 2, unit: '台', price: 3299 },
        { name: '壁挂支架', number: 2, unit: '个', price: 129 },
      ],
    }),
  },
  leave(18, 49, '病假', [-48, -48], '感冒发烧，需要休息一天'),
  hours(13, 47, ApprovalType.overtime, [-46, '19:00', '22:00'], '版本上线值守', { calculate: 1 }),
  leave(23, 44, '年假', [-40, -36], '回老家参加婚礼', {
    course: 'refused',
    opinion: '月底冲刺，请改到下月初',
  }),
  {
    by: 21,
    ago: 41,
    type: ApprovalType.businessTrip,
    form: (day) => ({
      out_addrs: '杭州、宁波',
      start_time: `${day(-38)} 09:00`,
      end_time: `${day(-36)} 18:00`,
      remarks: '走访经销商，落实四季度订单',
      tool: '高铁',
    }),
  },
  {
    by: 21,
    ago: 34,
    type: ApprovalType.expense,
    form: () => ({
      remarks: '杭州、宁波出差费用',
      items: [
        {
          reimburse_user: '郑凯文',
          reimburse_money: 438,
          reimburse_type: '交通费',
          reimburse_attr: '华东大区',
          reimburse_code: 'HD-Q4',
          reimburse_info: '往返高铁二等座',
        },
        {
          reimburse_user: '郑凯文',
          reimburse_money: 756,
          reimburse_type: '住宿费',
          reimburse_attr: '华东大区',
          reimburse_code: 'HD-Q4',
          reimburse_info: '两晚酒店',
        },
      ],
    }),
  },
  leave(26, 32, '事假', [0, 0], '', {
    // Replaces the form that leave would build, because this one runs by the hour. The [0, 0] and
    // the empty remark passed above are therefore not used.
    form: (day, type) => ({
      type: type('事假'),
      start_time: `${day(-31)} 14:00`,
      end_time: `${day(-31)} 18:00`,
      remarks: '孩子开家长会',
    }),
  }),
  leave(3, 29, '年假', [-27, -27], '处理个人事务'),
  leave(16, 26, '病假', [-25, -24], '肠胃炎，医生建议休息', {}),
  {
    by: 24,
    ago: 24,
    type: ApprovalType.requisition,
    form: () => ({
      consuming_use: '产品发布会布展',
      consuming_info: '会后归还易拉宝支架',
      items: [
        { name: '易拉宝', number: 6, unit: '个', consuming_code: '市场-发布会' },
        { name: '宣传册', number: 200, unit: '本', consuming_code: '市场-发布会' },
      ],
    }),
  },
  {
    by: 29,
    ago: 21,
    type: ApprovalType.payment,
    // advance_money can be left out since is_advance is 0. Type 1 and way 3 read '对公' and '电汇'.
    form: (day) => ({
      reason: '支付办公室四季度物业费',
      expend: '财务行政部',
      code: '行政-物业',
      is_advance: 0,
      is_invoice: 1,
      all_money: 18600,
      pay_time: `${day(-18)} 10:00`,
      pay_type: 1,
      pay_way: 3,
      account: '松涛大厦物业管理有限公司',
    }),
  },
  {
    by: 27,
    ago: 20,
    type: ApprovalType.template,
    template_id: CAR_FORM,
    form(day) {
      // The keys have to be those of the template's fields, since answers are looked up by name.
      const field = { where: '跨市', aim: '苏州工业园区', day: day(-19), people: 3, why: '客户现场验收' }
      return { field: Object.entries(field).map(([name, value]) => ({ name, value })) }
    },
  },
  hours(4, 17, ApprovalType.overtime, [-16, '19:00', '21:30'], '模型训练排期紧，晚上盯训练任务', {
    calculate: 1,
  }),
  leave(27, 14, '年假', [-10, -9], '搬家', { course: 'revoked' }),
  leave(11, 12, '年假', [-9, -9], '体检'),
  leave(4, 11, '事假', [0, 0], '', {
    form: (day, type) => ({
      type: type('事假'),
      start_time: `${day(-8)} 09:00`,
      end_time: `${day(-8)} 12:00`,
      remarks: '办理证件',
    }),
  }),
  hours(24, 9, ApprovalType.goingOut, [-7, '09:30', '11:30'], '与场地方确认年会布置'),
  leave(3, 6, '年假', [-3, -1], '外地朋友来访', { course: 'refused', opinion: '联调阶段，请错开本周' }),
  hours(2, 4, ApprovalType.goingOut, [-2, '13:30', '17:00'], '参加行业技术沙龙'),
  leave(19, 4, '年假', [-2, -2], '处理个人事务'),
  leave(4, 1, '年假', [6, 6], '参加同学聚会', { course: 'waiting' }),
  leave(20, 1, '年假', [4, 5], '陪父母复查', { course: 'waiting' }),
]

/** People who have been working with it for a while. What is still waiting has its notice. */
export function seedApprovals(house: House, approvals: Approvals) {
  const { service, leaves, attendance } = house
  // A single request of any kind stops the seeding, so entries added to PAST later don't reach a
  // house that has some.
  if (service.db.prepare('SELECT 1 FROM approvals').get()) return
  // Taken before the clock is moved: forms are built inside clock.at, and their dates must still
  // count from today.
  const now = service.clock.now()
  service.transact(() => {
    const applicant = memberOf(house, 3)
    // One person's calendar decides what a working day is for everybody in PAST.
    const days = attendance.days(applicant)
    const kinds = leaves.kinds(applicant.customer_id)
    const kind = (name: string) => kinds.find((one) => one.vacation_name === name)!.vacation_setting_id
    // Moves to a working day first, then counts. With a week from Monday to Friday, on a Saturday
    // 0 gives Monday, 1 Tuesday and -1 Thursday, as Friday is the starting point going back.
    const day: Day = (offset) => {
      let time = now
      const worked = () => days(service.clock.stamp(time).slice(0, 10)).minutes > 0
      while (!worked()) time += offset < 0 ? -DAY : DAY
      for (let left = Math.abs(offset); left > 0;) {
        time += offset < 0 ? -DAY : DAY
        if (worked()) left--
      }
      return service.clock.stamp(time).slice(0, 10)
    }

    for (const { by, ago, type, template_id, form, course = 'approved', opinion = '同意' } of PAST) {
      const me = memberOf(house, by)
      // A company's own form needs a request built from its definitions; the other types have a
      // ready one.
      const request = template_id
        ? templateRequest(approvals.kinds.find(me.customer_id, type, template_id)!, house.files)
        : approvals.request(type)!
      // Minutes differ by person, from 09:12 for 2 to 09:40 for 30. An ending above 49 would leave
      // the hour.
      const morning = dayjs(`${day(-ago)} 09:${10 + by}`).valueOf()
      const send = () =>
        approvals.send(me, request, form(day, kind), { approved_by: '', cc: [] }, template_id)
      // Waiting requests are sent outside quietly, and nobody decides on them.
      if (course === 'waiting') service.clock.at(morning, send)
      else
        approvals.quietly(() => {
          const id = service.clock.at(morning, send)
          // Revoked an hour after sending, before an approver has had a turn; conclude would start
          // after an hour and a half.
          if (course === 'revoked')
            return service.clock.at(morning + 3_600_000, () => approvals.revoke(me, id, ''))
          conclude(house, approvals, id, morning, course === 'approved', opinion)
          // Marks the copies as read, so that finished requests don't leave unread ones behind.
          approvals.store.copies(id).forEach((staff_id) => approvals.store.readCopy(id, staff_id))
        })
    }
  })
}

/** The demo account 138000000xx at work. */
function memberOf({ people }: House, ending: number): Member {
  // Adding keeps the number's length: 3 gives an ending of 03. An account that doesn't exist fails
  // at the next use.
  const { staff_account_id, customer_id, real_name } = people.accountByMobile(
    String(13_800_000_000 + ending),
  )!
  const { staff_id } = people.staffOf(staff_account_id, customer_id)!
  return { staff_account_id, customer_id, real_name, staff_id, session_id: 0 }
}

/** Everybody decides when it is his turn, a few hours after the one before. */
function conclude(
  { service, people }: House,
  approvals: Approvals,
  id: number,
  since: number,
  agrees: boolean,
  opinion: string,
) {
  // The first decision falls 1.5 hours after sending and the next ones 2.5 hours apart: sent at
  // 09:12, decided at 10:42 and 13:12. The loop ends when nobody has status 1, so each decision
  // has to move the turn on.
  for (let time = since + 5_400_000; ; time += 9_000_000) {
    // Read anew in each round, since the last decision changed whose turn it is.
    const { flow_id, customer_id } = approvals.store.get(id)!
    const next = approvals.store
      .steps(flow_id)
      .flatMap((step) => step.people)
      .find((one) => one.status === 1)
    if (!next) return
    const { staff_account_id, real_name } = people.staff(next.staff_id)!
    const me = { staff_id: next.staff_id, staff_account_id, real_name, customer_id, session_id: 0 }
    service.clock.at(time, () => approvals.decide(me, id, agrees, opinion))
  }
}

const REASONS = [
  '处理个人事务',
  '身体不适，去医院检查',
  '家里有事',
  '办理证件',
  '孩子学校有活动',
  '陪家人就诊',
]

/** One person with a long past, for trying how lists behave; his leader has decided on all of it. */
export function fillApprovals(house: House, count: number) {
  const { service, approvals } = house
  const me = memberOf(house, 3)
  // Counts his requests of every type, those from PAST too; once there are count of them, another
  // run adds nothing.
  const done = service.db
    .prepare<[number], number>('SELECT count(*) FROM approvals WHERE promoter = ?')
    .pluck()
    .get(me.staff_id)!
  if (done >= count) return
  // One request an hour, the last of them an hour before now.
  const start = service.clock.now() - count * 3_600_000
  service.transact(() =>
    approvals.quietly(() => {
      for (let i = 0; i < count; i++) {
        const time = start + i * 3_600_000
        // A Wednesday, whatever the day of the request: one may go out several times a day.
        const form = { start_time: '2025-03-12 09:00', end_time: `2025-03-12 1${i % 8}:30` }
        // The six reasons repeat, and the number tells them apart: i = 7 gives the second reason
        // with（8）.
        const remarks = `${REASONS[i % REASONS.length]}（${i + 1}）`
        const goingOut = approvals.request(ApprovalType.goingOut)!
        const id = service.clock.at(time, () =>
          approvals.send(me, goingOut, { ...form, remarks }, { approved_by: '', cc: [] }),
        )
        // Every fiftieth stays waiting, beginning with the first, and i = 4, 13, 22 and so on are
        // refused. Of 100 requests, 2 wait, 11 are refused and 87 approved.
        if (i % 50) conclude(house, approvals, id, time, i % 9 !== 4, i % 9 !== 4 ? '同意' : '请补充材料')
      }
    }),
  )
}
