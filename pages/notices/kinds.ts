import { type Component, defineAsyncComponent } from 'vue'
import { ApprovalDetailPanel } from '@/approval/open.ts'
import { BulletinPanel } from '@/bulletins/open.ts'
import { resolveAsset } from '@/core/assets.ts'
import { currentStaff } from '@/core/session.ts'
import { NoticeType } from '@/core/socket-event.ts'
import type images from '../../assets/icons/message.ts'
import * as cards from './cards.ts'
import type { ApprovalNotice, CardContent, NoticeItem } from './cards.ts'

type Picture = keyof typeof images

/** All that differs from one kind of notice to the next. */
export interface NoticeKind<N extends NoticeItem = NoticeItem> {
  /** Stands for it in the list of chats, above its notices, beside each and in the tray. */
  picture: Picture
  /** The call that lists them; one call serves several kinds, told apart by `remind_type`. */
  list: string
  remind_type?: number | string
  /** The field of a notice that names the record it is about. The panel gets it as `itemId`. */
  key: string
  /** Head of the panel. */
  title?: string
  /**
   * Shows that record beside the list. It gets `itemId`, and tells by `changed` when the record was read or has
   * changed at the service, and by `close` when there is nothing left to show.
   */
  panel?: Component
  /** The panel asks for a password first. */
  locked?: boolean
  /** What the panel needs besides. */
  props?(notice: N): object
  card(notice: N): CardContent
}
const kind = <N extends NoticeItem>(one: NoticeKind<N>) => one as unknown as NoticeKind

const reminders = 'desktop/staff.Message/systemRemindListNew'
const isMine = ({ approval_staff_id }: ApprovalNotice) =>
  String(approval_staff_id) === String(currentStaff()?.staff_id)

/** The kinds of notices by their number on the wire. */
export const noticeKinds: Readonly<Record<number, NoticeKind>> = {
  [NoticeType.systemUpdate]: kind({
    picture: 'mes_icon0.png',
    list: 'desktop/staff.Message/systemUpdateList',
    key: 'content_id',
    title: '查看详情',
    panel: defineAsyncComponent(() => import('./panels/UpdatePanel.vue')),
    card: cards.updateCard,
  }),
  [NoticeType.approval]: kind({
    picture: 'mes_icon1.png',
    list: 'desktop/mit.chat/getApproveNoticeList',
    key: 'approval_id',
    title: '查看审批详情',
    panel: ApprovalDetailPanel,
    props: (notice: ApprovalNotice) => ({ isTitle: true, activeName: isMine(notice) ? 3 : 1 }),
    card: cards.approvalCard,
  }),
  [NoticeType.paySlip]: kind({
    picture: 'mes_icon2.png',
    list: 'desktop/staff.Message/systemRemindListSlip',
    remind_type: '3,4',
    key: 'encry_relation_id',
    title: '工资条提醒',
    panel: defineAsyncComponent(() => import('./payslip/PaySlipPanel.vue')),
    locked: true,
    card: cards.paySlipCard,
  }),
  [NoticeType.attendanceException]: kind({
    picture: 'mes_icon3.png',
    list: 'desktop/platform.MessageReminder/notifyList',
    key: 'staff_approval_id',
    title: '查看审批详情',
    panel: ApprovalDetailPanel,
    props: () => ({ isTitle: true, activeName: 3 }),
    card: cards.exceptionCard,
  }),
  [NoticeType.attendanceConfirmation]: kind({
    picture: 'mes_icon4.png',
    list: 'desktop/staff.Message/attendanceConfirmList',
    key: 'confirm_send_id',
    title: '考勤确认详情',
    panel: defineAsyncComponent(() => import('./panels/ConfirmationPanel.vue')),
    card: cards.confirmationCard,
  }),
  [NoticeType.certificate]: kind({
    picture: 'mes_icon5.png',
    list: 'desktop/staff.Message/certificateList',
    key: 'staff_table_preview_id',
    title: '证明查收',
    panel: defineAsyncComponent(() => import('./panels/CertificatePanel.vue')),
    card: cards.certificateCard,
  }),
  [NoticeType.companyNotice]: kind({
    picture: 'mes_icon6.png',
    list: reminders,
    remind_type: 1,
    key: 'relation_id',
    title: '查看公告',
    panel: BulletinPanel,
    props: () => ({ field: 'customer_notice' }),
    card: cards.bulletinCard,
  }),
  [NoticeType.institution]: kind({
    picture: 'mes_icon7.png',
    list: reminders,
    remind_type: 2,
    key: 'relation_id',
    title: '查看制度',
    panel: BulletinPanel,
    props: () => ({ field: 'customer_institution' }),
    card: cards.bulletinCard,
  }),
  [NoticeType.archive]: kind({
    picture: 'mes_icon9.png',
    list: 'desktop/staff.Message/archivesList',
    key: 'complete_archives_id',
    card: cards.invitationCard,
  }),
  [NoticeType.care]: kind({
    picture: 'mes_icon10.png',
    list: reminders,
    remind_type: 5,
    key: 'jump_url',
    title: '祝福详情',
    panel: defineAsyncComponent(() => import('./panels/GreetingPanel.vue')),
    card: cards.careCard,
  }),
  [NoticeType.journal]: kind({
    picture: 'mes_icon11.png',
    list: 'desktop/staff.Message/journalHelper',
    key: 'journal_id',
    title: '查看日志',
    panel: defineAsyncComponent(() => import('./panels/JournalPanel.vue')),
    props: (notice) => ({ notice }),
    card: cards.journalCard,
  }),
  [NoticeType.smartForm]: kind({
    picture: 'mes_icon13.png',
    list: reminders,
    remind_type: 13,
    key: 'questionnaire_list_id',
    card: cards.formCard,
  }),
}

/** Statistics are no list of notices, and a kind that came after this client is shown with a bell. */
const pictureWithout = (type: number): Picture =>
  type === NoticeType.approvalEfficiency ? 'mes_icon8.png' : 'mes_icon12.png'
export const noticePicture = (type: unknown) =>
  resolveAsset(noticeKinds[Number(type)]?.picture ?? pictureWithout(Number(type)), 'message')
