/** What employees hand in on paper, in the order in which the file shows it. */
export interface Paper {
  field: string
  title: string
  /** What is taken, as a browser knows it; anything without it. */
  accept?: string
  /** What is said about anything else. */
  wrong?: string
}
const picture = (wrong: string) => ({ accept: 'image/*', wrong })
const idCard = picture('身份证上传仅支持图片格式')

export const papers: readonly Paper[] = [
  { field: 'front_id_card', title: '身份证国徽面', ...idCard },
  { field: 'back_id_card', title: '身份证头像面', ...idCard },
  { field: 'diploma', title: '毕业证', ...picture('毕业证上传仅支持图片格式') },
  { field: 'id_photo', title: '证件照', ...picture('证件照上传仅支持图片格式') },
  { field: 'health_certificate', title: '健康证', ...picture('健康证上传仅支持图片格式') },
  {
    field: 'leaving_certificate',
    title: '上家公司离职证明',
    accept: 'image/*, .doc, .docx, .pdf',
    wrong: '仅支持图片、WORD、PDF格式上传',
  },
  { field: 'title_certificate', title: '职称证书' },
  { field: 'report_book', title: '入职体检报告' },
  { field: 'other_annex', title: '其他附件' },
]
