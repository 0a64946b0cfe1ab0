import { resolveAsset } from '@/core/assets.ts'
import type { Question, QuestionKind } from '@/kit/questions/questions.ts'

/** What a template can ask for; the codes are on the wire. */
export const JournalFieldType = {
  text: 1,
  notes: 2,
  radio: 3,
  boxes: 4,
  choice: 5,
  pictures: 6,
  files: 7,
  signature: 8,
  department: 9,
  member: 10,
} as const
export const fieldOffersChoices = (type: number) =>
  type >= JournalFieldType.radio && type <= JournalFieldType.choice
export const takesFiles = (type: number) =>
  type === JournalFieldType.pictures || type === JournalFieldType.files

/** A field as the designer holds it. */
export interface DesignField extends Question {
  key: string
  max: number
  limit: number
}
const kind = (
  type: number,
  name: string,
  about: string,
  more: Partial<QuestionKind<DesignField>> = {},
): QuestionKind<DesignField> => ({
  type,
  name,
  about,
  get icon() {
    return resolveAsset(`icon_q${type}.png`, 'journal')
  },
  begin: { key: '', max: 3, limit: 1 },
  ...more,
})
/** In the order of the palette. Departments and members come with templates of the service only. */
export const fieldKinds = [
  kind(JournalFieldType.text, '单行文本', '可输入单行文本内容'),
  kind(JournalFieldType.notes, '多行文本', '可输入多行文本内容，支持展开收起'),
  kind(JournalFieldType.radio, '单选题', '在几个备选项中选择，只可选择一项', { offers: 3 }),
  kind(JournalFieldType.boxes, '多选题', '在几个备选项中选择，可选择多项', { offers: 3 }),
  kind(JournalFieldType.choice, '下拉选择', '从下拉列表中选择一项', { offers: 3 }),
  kind(JournalFieldType.pictures, '图片上传', '支持上传图片文件'),
  kind(JournalFieldType.files, '文件上传', '支持上传文档、压缩包等文件'),
  kind(JournalFieldType.signature, '电子签名', '手写电子签名'),
]
