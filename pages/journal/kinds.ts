import { resolveAsset } from '@/core/assets.ts'
import type { Question, QuestionKind } from '@/kit/questions/questions.ts'

/** What a template can ask for; the codes are on the wire. */
export const FieldType = {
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
export const offersChoices = (type: number) => type >= FieldType.radio && type <= FieldType.choice
export const takesFiles = (type: number) => type === FieldType.pictures || type === FieldType.files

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
export const kinds = [
  kind(FieldType.text, '单行文本', '可输入单行文本内容'),
  kind(FieldType.notes, '多行文本', '可输入多行文本内容，支持展开收起'),
  kind(FieldType.radio, '单选题', '在几个备选项中选择，只可选择一项', { offers: 3 }),
  kind(FieldType.boxes, '多选题', '在几个备选项中选择，可选择多项', { offers: 3 }),
  kind(FieldType.choice, '下拉选择', '从下拉列表中选择一项', { offers: 3 }),
  kind(FieldType.pictures, '图片上传', '支持上传图片文件'),
  kind(FieldType.files, '文件上传', '支持上传文档、压缩包等文件'),
  kind(FieldType.signature, '电子签名', '手写电子签名'),
]
