/*
 * Turns the notices of the service into `CardContent`, one shape for all kinds. A card function
 * reads its notice without changing it, words the tags, rows and buttons, and names what a click
 * does as a `NoticeAction`, which `useNoticeActions` carries out later. The functions share small
 * builders for tags and rows, and `is` for comparing codes. Within a function the order of the
 * tests matters, because states overlap: a notice can be deleted, closed and answered at once, and
 * the first match wins.
 */
import { type TimeValue, formatChatTime } from '@/core/time-label.ts'

/** One entry of a notification session as the service sends it; what it carries depends on its kind. */
export interface NoticeItem {
  id: number
  title: string
  is_read?: Code
  [more: string]: unknown
}
/** Codes come as numbers and as text. */
type Code = number | string | null
/**
 * A missing code equals none. The null check is needed because `Number(null)` is 0: without it a
 * notice whose `deal_state` is null would pass for one in progress. `'1'` and 1 are the same here.
 */
const is = (value: Code | undefined, code: number) => value != null && Number(value) === code

/** What a click does. Each also counts as reading the notice. */
export type NoticeAction =
  'read' | 'open' | 'agree' | 'refuse' | 'confirm' | 'repair' | 'archive' | 'reason' | 'write' | 'fill'

/** What one notice shows. All kinds are drawn from it. */
export interface CardContent {
  time: string
  title: string
  /** A picture before the title. */
  picture?: [name: string, folder: string]
  /** Somebody is waiting for the person. */
  urgent?: boolean
  /** Said beside the title. */
  aside?: string
  tags?: Tag[]
  /** A row without a name runs over the whole width. */
  rows?: CardRow[]
  /** A row whose value is markup from others. */
  html?: CardRow
  greeting?: Greeting
  /** A picture of the folder "Approval", stamped on the corner. */
  stamp?: string
  /** What a click anywhere on it does. */
  click?: NoticeAction
  buttons?: Button[]
}
export interface Tag {
  text: string
  tone: 'warning' | 'success' | 'danger' | 'info' | 'primary'
}
interface CardRow {
  name?: string
  value: string
  /** Long texts are read elsewhere: one line of it is enough here. */
  cut?: boolean
}
export interface Button {
  text: string
  act: NoticeAction
  main?: boolean
  disabled?: boolean
}
/** A birthday or an anniversary. */
export interface Greeting {
  person: { staff_id?: number; real_name?: string; avatar?: string }
  /** Address of the picture behind it. */
  picture: string
  /**
   * Empty for a birthday, otherwise such as `3周年`.
   */
  years: string
}

const tag = (text: string, tone: Tag['tone']): Tag => ({ text, tone })
/**
 * One object shared by many cards, so it must not be changed. A card that needs it different
 * spreads it into a new one.
 */
const SEE: Button = { text: '查看详情', act: 'open' }
/**
 * Null and undefined become an empty text, while 0 stays `0`, as a count of days must.
 */
const row = (name: string, value: unknown): CardRow => ({ name, value: String(value ?? '') })
/**
 * Anything but a list gives no rows, so a notice without fields needs no test of its own. A field
 * `事由` with the value `搬家` becomes the name `事由：` beside that value.
 */
const named = (fields: { field: string; value: unknown }[] | null | undefined) =>
  (Array.isArray(fields) ? fields : []).map(({ field, value }) => row(`${field}：`, value))

interface Update extends NoticeItem {
  create_time: TimeValue
  short_content: string
}
export const updateCard = ({ title, create_time, short_content }: Update): CardContent => ({
  time: formatChatTime(create_time),
  title,
  rows: [row('标题：', title), row('内容：', short_content)],
  click: 'open',
  buttons: [{ ...SEE, main: true }],
})

export interface ApprovalNotice extends NoticeItem {
  create_time: TimeValue
  approval_id: number
  approval_staff_id?: number
  /**
   * `approve_urge` and `approve_comment` have cards of their own; any other value gets the full
   * card.
   */
  action: string
  read_state: Code
  /** 0 in progress, 1 handled, 2 revoked. */
  deal_state: Code
  /** 1 approved, 2 refused. */
  deal_result?: Code
  /**
   * Only 1 lets the card bear a stamp.
   */
  approval_complete?: Code
  content?: string
  infos?: { field: string; value: string }[]
  btn_group?: { key: string; name: string }[]
  ext_param?: { approval_title?: string; comment_user?: string; audit_user?: string[] }
}
export function approvalCard(notice: ApprovalNotice): CardContent {
  const { action, content, ext_param = {}, deal_state, read_state } = notice
  const time = formatChatTime(notice.create_time)
  // `||` and not `??`, so that an empty `approval_title` also falls back to the title of the
  // notice.
  const title = ext_param.approval_title || notice.title
  const unseen = is(read_state, 0) ? [tag('未查看', 'danger')] : []
  const handled = is(deal_state, 1) ? [tag('已处理', 'success')] : []
  // An urging card has no buttons: a click opens the request. It can still be marked as handled,
  // since the tags are made before the branch.
  if (action === 'approve_urge')
    return {
      time,
      title: '[催办审批]',
      picture: ['05.png', 'Approval'],
      urgent: true,
      tags: [...unseen, ...handled],
      rows: [{ value: title }, { value: `${title}需要你审批` }],
      click: 'open',
    }
  // Here `content` is the headline, and the title of the request moves into the row, behind the
  // name of whoever commented.
  if (action === 'approve_comment')
    return {
      time,
      title: content ?? '',
      rows: [row(`${ext_param.comment_user ?? ''}评论了审批：`, title)],
      click: 'open',
    }
  // Whoever else has the request now. They are named only once `deal_state` is 1, when this
  // person's part is done.
  const others = ext_param.audit_user ?? []
  // The service chooses the buttons and their texts; the key decides what they do. `detail` opens,
  // `reject` refuses and any other key agrees. Two are results rather than choices and are
  // disabled: `pass`, and `reject` once its text is `驳回`. So `reject` with `拒绝` can be pressed,
  // and with `驳回` it can't. Rows without a value are dropped too.
  return {
    time,
    title,
    tags: [
      ...unseen,
      ...(is(deal_state, 0) ? [tag('处理中', 'warning')] : handled),
      ...(is(deal_state, 2) ? [tag('撤销', 'info')] : []),
      ...(is(deal_state, 1) && others.length ? [tag(`${others.join('、')}处理中`, 'warning')] : []),
    ],
    // Addresses of files are no text to read.
    rows: named(notice.infos).filter(({ value }) => value && !value.includes('http')),
    stamp: is(notice.approval_complete, 1) ? stampOf(notice) : undefined,
    click: 'open',
    buttons: (notice.btn_group ?? []).map(({ key, name }) => ({
      text: name,
      act: key === 'detail' ? 'open' : key === 'reject' ? 'refuse' : 'agree',
      main: key === 'approve' || key === 'pass',
      disabled: key === 'pass' || (key === 'reject' && name === '驳回'),
    })),
  }
}
/**
 * Revoked is tested first because the earlier result stays on the notice: `deal_state` 2 with
 * `deal_result` 1 gets the revoke stamp, not the one for success.
 */
function stampOf({ deal_state, deal_result }: ApprovalNotice) {
  if (is(deal_state, 2)) return 'approval-revoke.png'
  if (is(deal_result, 2)) return 'approval-refuse.png'
  return is(deal_result, 1) ? 'approval-success.png' : undefined
}

/** Reminders whose state the service words itself. */
interface Reminder extends NoticeItem {
  create_time?: TimeValue
  send_time?: string
  remind_status?: Code
  remind_status_cn?: string
  content?: { field: string; value: string }[]
}
/**
 * Without a wording from the service there is no tag, whatever the code. Codes 1 and 5 are toned
 * as waiting and 2 as neutral; any other, a missing one included, counts as success.
 */
const stateOf = ({ remind_status, remind_status_cn }: Reminder): Tag[] => {
  if (!remind_status_cn) return []
  const waits = is(remind_status, 1) || is(remind_status, 5)
  return [tag(remind_status_cn, waits ? 'warning' : is(remind_status, 2) ? 'info' : 'success')]
}

interface PaySlip extends Reminder {
  /** 3 not yet received, 4 received. */
  remind_type: Code
}
/**
 * Signing is offered while `remind_type` is 3 and `remind_status` isn't 3 yet. Both are tested
 * because a slip just signed can still have type 3. Both buttons open the panel, and with no
 * `click` the rest of the card does nothing.
 */
export const paySlipCard = (notice: PaySlip): CardContent => ({
  time: formatChatTime(notice.create_time),
  title: notice.title,
  tags: stateOf(notice),
  rows: named(notice.content),
  buttons: [
    SEE,
    ...(is(notice.remind_type, 3) && !is(notice.remind_status, 3)
      ? [{ text: '签收', act: 'open', main: true } as const]
      : []),
  ],
})

/** Somebody came late, left early or forgot to punch. */
export interface Exception extends NoticeItem {
  create_time: TimeValue
  /** 1 to be handled, 2 handled; 3 is too late for it. */
  processing_status: Code
  processing_status_cn?: string
  content?: string
  /** The request that settles it. */
  staff_approval_id?: number
  /** As `20260407`. */
  day?: Code
  /**
   * Joined to `day` when a repair is begun: `20260407` and `09:00` become `2026-04-07 09:00`.
   */
  attendance_time?: string
}
/**
 * An open exception offers the repair even if a request is already linked to it. Only when it is
 * no longer open does `staff_approval_id` count: 5 gives the button for details, 0 or none gives
 * no button.
 */
export function exceptionCard(notice: Exception): CardContent {
  const { processing_status, processing_status_cn, content = '' } = notice
  const isOpen = is(processing_status, 1)
  const tone = isOpen ? 'warning' : is(processing_status, 2) ? 'success' : 'info'
  return {
    time: formatChatTime(notice.create_time),
    title: notice.title,
    tags: processing_status_cn ? [tag(processing_status_cn, tone)] : [],
    rows: [{ value: content }],
    buttons: isOpen
      ? [{ text: '处理异常', act: 'repair', main: true }]
      : notice.staff_approval_id
        ? [SEE]
        : [],
  }
}

interface Confirmation extends NoticeItem {
  send_time: string
  confirm_send_id: number
  /**
   * 0 still waits for the person; any other value takes away the tag and the confirm button.
   */
  confirm_status: Code
  customer_name: string
  confirm_period_start: string
  confirm_period_end: string
  attendance_due: Code
  attendance_day: Code
}
export function confirmationCard(notice: Confirmation): CardContent {
  const isOpen = is(notice.confirm_status, 0)
  return {
    time: notice.send_time,
    title: notice.title,
    tags: isOpen ? [tag('待确认', 'warning')] : [],
    rows: [
      row('所属公司：', notice.customer_name),
      row('考勤周期：', `${notice.confirm_period_start} - ${notice.confirm_period_end}`),
      row('应出勤天数：', notice.attendance_due),
      row('实出勤天数：', notice.attendance_day),
    ],
    click: 'open',
    buttons: [SEE, ...(isOpen ? [{ text: '确认无误', act: 'confirm', main: true } as const] : [])],
  }
}

export interface CertificateNotice extends NoticeItem {
  apply_time: string
  apply_type_cn: string
  /** 1 waiting, 2 approved, 3 refused. */
  apply_status: Code
  apply_status_cn?: string
  /** 0 applied for by the employee, 1 issued by personnel. */
  issue_type: Code
  /** 1 being issued, 2 issued. */
  issue_status?: Code
  apply_reason?: string
  remark?: string
  staff_table_preview_id?: number
}
export function certificateCard(notice: CertificateNotice): CardContent {
  const { apply_status, apply_status_cn, remark } = notice
  const applied = is(notice.issue_type, 0)
  // Refused and waiting are worded here, the rest by the service. A bare `通过`, or no wording at
  // all, becomes `申请通过`; another wording is shown as it came.
  const state = is(apply_status, 3)
    ? tag('审批拒绝', 'danger')
    : is(apply_status, 1)
      ? tag('待审核', 'warning')
      : tag(!apply_status_cn || apply_status_cn === '通过' ? '申请通过' : apply_status_cn, 'success')
  // `remark` has two roles. On an application it is the reason for the refusal and gets a row only
  // if there is one; on a certificate from personnel it is the whole text of the card.
  return {
    time: notice.apply_time,
    title: notice.apply_type_cn,
    aside: applied ? '主动申请' : 'HR出具',
    tags: [state],
    rows: applied
      ? [
          row('申请时间：', notice.apply_time),
          row('申请理由：', notice.apply_reason),
          ...(remark ? [row('拒绝理由：', remark)] : []),
        ]
      : [{ value: remark ?? '' }],
    buttons: certificateButtons(notice),
  }
}
/**
 * Approval comes before issuing: `issue_status` is looked at only when `apply_status` is 2. While
 * the certificate is being issued the button is there but disabled, and with neither issue code
 * there is none.
 */
function certificateButtons({ apply_status, issue_status }: CertificateNotice): Button[] {
  if (is(apply_status, 3)) return [{ text: '查看原因', act: 'reason' }]
  if (!is(apply_status, 2)) return []
  if (is(issue_status, 1)) return [{ text: '开具中', act: 'open', main: true, disabled: true }]
  return is(issue_status, 2) ? [{ text: '查看证明', act: 'open', main: true }] : []
}

/** Company notices and institutions. */
export const bulletinCard = (notice: Reminder): CardContent => ({
  time: notice.send_time ?? '',
  title: notice.title,
  tags: stateOf(notice),
  rows: named(notice.content),
  click: 'open',
  buttons: [SEE],
})

interface Invitation extends NoticeItem {
  create_time: string
  /** 1 to fill in, 2 handed in, 3 confirmed. */
  remind_status: Code
  remind_list_cn?: string
  remind_content?: string
}
const invitationStates: Record<number, Tag> = {
  1: tag('待填写', 'warning'),
  2: tag('已提交', 'primary'),
  3: tag('已确认', 'success'),
}
export function invitationCard(notice: Invitation): CardContent {
  // An unknown or missing status finds no entry, and the card then has neither tag nor button.
  const state = invitationStates[Number(notice.remind_status)]
  return {
    time: formatChatTime(notice.create_time),
    title: '管理员邀请您完善档案提醒',
    tags: state ? [state] : [],
    rows: [
      row('待完善内容：', notice.remind_list_cn),
      row('邀请时间：', notice.create_time),
      row('提醒语：', notice.remind_content),
    ],
    buttons: state
      ? [{ text: is(notice.remind_status, 1) ? '去完善' : '查看档案', act: 'archive', main: true }]
      : [],
  }
}

interface Care extends Reminder {
  /**
   * At 0 the tag of the state is held back.
   */
  read_status?: Code
  /** 5 a birthday; any other an anniversary, of which the years are told. */
  remind_type?: Code
  bg_img_data?: Greeting['person'] & { bg_img?: string; year_num?: Code }
  jump_url?: string
}
export function careCard(notice: Care): CardContent {
  // What is left after the picture and the years is the person, so a new field in `bg_img_data`
  // ends up in `person` as well. Without the data the person is an empty object.
  const { bg_img = '', year_num, ...person } = notice.bg_img_data ?? {}
  return {
    time: formatChatTime(notice.create_time),
    title: notice.title,
    picture: ['lh.png', 'message'],
    tags: is(notice.read_status, 0) ? [] : stateOf(notice),
    rows: (notice.content ?? []).map(({ value }) => ({ value })),
    greeting: { person, picture: bg_img, years: is(notice.remind_type, 5) ? '' : `${year_num}周年` },
    buttons: [{ ...SEE, main: true }],
  }
}

export interface JournalNotice extends NoticeItem {
  send_time?: string
  create_time?: string
  /** 1 a journal for the person, 2 a reminder to write one, 3 news about one, as markup. */
  type: Code
  is_delete?: Code
  /** 1 written. */
  status?: Code
  /** Why he can't write it, if that is so. */
  closed?: string
  /** 1 daily, 2 weekly, 3 monthly. */
  journal_type?: Code
  /**
   * Plain text on a reminder, a list of parts on the other two types.
   */
  content?: string | { name: string; value?: string }[]
  submit_time?: string
  journal_id?: number
  journal_setting_id?: number
}
/**
 * The place in the list is the `journal_type`, so the empty first entry keeps daily at 1. An
 * unknown type leaves the span out of the tag.
 */
const spans = ['', '今日', '本周', '本月']
export function journalCard(notice: JournalNotice): CardContent {
  const { content, is_delete, is_read } = notice
  const deleted = is(is_delete, 1)
  const gone = deleted ? [tag('已删除', 'danger')] : []
  const seen = is(is_read, 1) ? tag('已查看', 'warning') : tag('未查看', 'danger')
  // Text gives no parts, so the branches that go through them needn't test for it.
  const parts = Array.isArray(content) ? content : []
  const common = { time: notice.send_time || notice.create_time || '', title: notice.title }
  // Takes the button away from a deleted journal, in all three branches.
  const buttons = (button: Button) => (deleted ? [] : [button])

  if (is(notice.type, 2)) {
    const written = is(notice.status, 1)
    const span = spans[Number(notice.journal_type)] ?? ''
    // Either reason ends the reminder: no button, and a click is just `read`, for which
    // `useNoticeActions` has no act beyond marking the notice. If both hold, the tag tells why it
    // is closed, not that it is deleted. With neither, type 2, `journal_type` 2 and `status` 0
    // give `本周未填写` and a button to write.
    const over = deleted || Boolean(notice.closed)
    return {
      ...common,
      tags: [
        tag(`${span}${written ? '已' : '未'}填写`, written ? 'success' : 'warning'),
        ...(notice.closed ? [tag(notice.closed, 'info')] : gone),
      ],
      rows: [row('通知：', content), ...(written ? [row('提交时间：', notice.submit_time)] : [])],
      click: over ? 'read' : undefined,
      buttons: over ? [] : buttons(written ? SEE : { text: '去填写', act: 'write', main: true }),
    }
  }
  // Only the names of the parts are joined, without a separator, and they go into `html` because
  // they are markup. A `rows` entry is meant for plain text.
  if (is(notice.type, 3))
    return {
      ...common,
      tags: [seen],
      html: row('通知：', parts.map(({ name }) => name).join('')),
      click: deleted ? 'read' : undefined,
      buttons: buttons(SEE),
    }
  // Parts without a value are skipped: `今日` with `联调` and an empty `明日` leave one row. Each is cut
  // to a line, as the whole journal is read in the panel.
  return {
    ...common,
    tags: [...gone, seen],
    rows: parts.flatMap(({ name, value }) => (value ? [{ ...row(`${name}：`, value), cut: true }] : [])),
    click: deleted ? 'read' : 'open',
    buttons: buttons(SEE),
  }
}

export interface FormNotice extends NoticeItem {
  create_time: TimeValue
  questionnaire_list_id: number
  is_delete?: Code
  /** 1 answered. */
  status?: Code
  /** Why he can't fill it in, if that is so. */
  closed?: string
  content?: string
}
export function formCard(notice: FormNotice): CardContent {
  const answered = is(notice.status, 1)
  const common = {
    time: formatChatTime(notice.create_time),
    title: notice.title,
    rows: [row('表单：', notice.content)],
  }
  // Deletion is tested first and holds even for an answered form: nothing is left to open.
  if (is(notice.is_delete, 1))
    return { ...common, tags: [tag('已删除', 'danger')], click: 'read', buttons: [] }
  // A closed form stops only those who haven't answered; whoever has can still open his answers
  // below.
  if (notice.closed && !answered)
    return {
      ...common,
      tags: [tag('未填写', 'info')],
      rows: [...common.rows, row('说明：', notice.closed)],
      click: 'read',
      buttons: [],
    }
  // Both buttons have the act `fill`, so `SEE` gets its own `open` replaced. The handler looks at
  // `status` again and tells `openForm` whether the form was answered.
  return {
    ...common,
    tags: [answered ? tag('已填写', 'success') : tag('待填写', 'warning')],
    click: 'fill',
    buttons: [answered ? { ...SEE, act: 'fill' } : { text: '去填写', act: 'fill', main: true }],
  }
}
