import { NoticeType } from '../notices/kinds.ts'

/** What the company publishes. Calls and their fields carry the kind in their names. */
export const BULLETIN_KINDS = {
  notice: {
    name: '公告',
    path: 'desktop/staff.CustomerNotice',
    notice_type: NoticeType.companyNotice,
    /** How lists of messages tell the kinds apart, and which module each belongs to. */
    field: 'customer_notice',
    field_type: 1,
    field_name: '企业公告',
    types: { 1: '放假通知', 2: '人事任免', 3: '活动通知', 4: '行政通知' } as Record<number, string>,
  },
  institution: {
    name: '制度',
    path: 'desktop/staff.CustomerInstitution',
    notice_type: NoticeType.institution,
    field: 'customer_institution',
    field_type: 2,
    field_name: '企业制度',
    types: { 1: '考勤制度', 2: '财务制度', 3: '行政制度', 4: '信息安全' } as Record<number, string>,
  },
}
export type BulletinKind = keyof typeof BULLETIN_KINDS
