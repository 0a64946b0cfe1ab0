/** Notices and institutions, where they differ. */
export const bulletinKinds = {
  notice: {
    kind: 'notice',
    name: '公告',
    title: '企业公告',
    field: 'customer_notice',
    /** The page of the module, and the one of a single bulletin. */
    page: 'CustomerNoticeNew',
    detail: 'CustomerNoticeDetail',
  },
  institution: {
    kind: 'institution',
    name: '制度',
    title: '企业制度',
    field: 'customer_institution',
    page: 'CustomerInstitutionNew',
    detail: 'CustomerInstitutionDetail',
  },
} as const
export type BulletinKind = (typeof bulletinKinds)[keyof typeof bulletinKinds]
export type BulletinField = BulletinKind['field']
export const bulletinKindOf = (field: BulletinField) =>
  field === 'customer_notice' ? bulletinKinds.notice : bulletinKinds.institution
