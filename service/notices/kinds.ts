/** What the service sends notices about. The codes are on the wire and in the client's settings. */
export const NoticeType = {
  systemUpdate: 0,
  approval: 1,
  paySlip: 2,
  attendanceException: 3,
  attendanceConfirmation: 4,
  certificate: 5,
  companyNotice: 6,
  institution: 7,
  approvalEfficiency: 8,
  archive: 9,
  care: 10,
  journal: 11,
  smartForm: 13,
} as const
export type NoticeType = (typeof NoticeType)[keyof typeof NoticeType]

interface Kind {
  /** Name of the person's session that collects these notices. */
  name: string
  /** The field that carries the time of an entry. */
  time: 'create_time' | 'send_time' | 'apply_time'
  /** The field that carries the entry's own number, and the one for the record that it is about. */
  own?: string
  about?: string
}

export const NOTICE_KINDS: Record<NoticeType, Kind> = {
  0: { name: '版本更新', time: 'create_time', own: 'content_id' },
  1: { name: '审批助手', time: 'create_time', about: 'approval_id' },
  2: { name: '工资条', time: 'create_time', own: 'remind_id', about: 'encry_relation_id' },
  3: { name: '考勤异常', time: 'create_time', own: 'message_reminder_id' },
  4: { name: '考勤确认', time: 'send_time', about: 'confirm_send_id' },
  5: { name: '证明开具', time: 'apply_time', about: 'apply_certificate_id' },
  6: { name: '企业公告', time: 'send_time', about: 'relation_id' },
  7: { name: '企业制度', time: 'send_time', about: 'relation_id' },
  8: { name: '审批效率', time: 'create_time', about: 'staff_approval_id' },
  9: { name: '档案完善', time: 'create_time', about: 'complete_archives_id' },
  10: { name: '员工关怀', time: 'create_time', own: 'remind_id' },
  11: { name: '日志助手', time: 'send_time', own: 'journal_message_id', about: 'journal_id' },
  13: { name: '智能填表', time: 'create_time', about: 'questionnaire_list_id' },
}

/** Where the client asks for which list; one path serves several kinds, told apart by `remind_type`. */
export const LISTS: Record<string, NoticeType | Record<string, NoticeType>> = {
  'desktop/staff.Message/systemUpdateList': NoticeType.systemUpdate,
  'desktop/staff.Message/systemRemindListSlip': NoticeType.paySlip,
  'desktop/platform.MessageReminder/notifyList': NoticeType.attendanceException,
  'desktop/staff.Message/attendanceConfirmList': NoticeType.attendanceConfirmation,
  'desktop/staff.Message/certificateList': NoticeType.certificate,
  'desktop/staff.Message/systemRemindListNew': {
    1: NoticeType.companyNotice,
    2: NoticeType.institution,
    5: NoticeType.care,
    13: NoticeType.smartForm,
  },
  'desktop/staff.Message/ApproveWeekStatList': NoticeType.approvalEfficiency,
  'desktop/staff.Message/archivesList': NoticeType.archive,
  'desktop/staff.Message/journalHelper': NoticeType.journal,
}
