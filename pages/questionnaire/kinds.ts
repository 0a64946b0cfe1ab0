import { resolveAsset } from '@/core/assets.ts'
import type { Question, QuestionKind } from '@/kit/questions/questions.ts'

/** The codes are on the wire. */
export const QuestionType = {
  single: 1,
  multiple: 2,
  text: 3,
  mobile: 4,
  idCard: 5,
  pictures: 6,
  region: 7,
  date: 8,
} as const

export const offersChoices = (type: number) => type === QuestionType.single || type === QuestionType.multiple

/** A question as the designer holds it: what all have, and what only some kinds use. */
export interface DesignQuestion extends Question {
  id: number | ''
  describe: string
  format: number
  /** The path of a picture that shows what is wanted. */
  guide: string
  isLimited: boolean
  range: [least: number, most: number]
  /** 0 for any number. */
  maxUpload: number
}

const PRIVATE = '该题目涉及隐私，请注意保护数据'
const kind = (
  type: number,
  name: string,
  about: string,
  more: Partial<QuestionKind<DesignQuestion>> = {},
): QuestionKind<DesignQuestion> => ({
  type,
  name,
  about,
  get icon() {
    return resolveAsset(`icon_${type}.png`, 'more')
  },
  ...more,
  begin: {
    id: '',
    describe: '',
    format: 0,
    guide: '',
    isLimited: false,
    range: [1, 3],
    maxUpload: 0,
    ...more.begin,
  },
})

/** What can be asked, in the order of the palette. */
export const questionKinds = [
  kind(QuestionType.single, '单选题', '在几个备选项中选择，只可选择一项', { offers: 3 }),
  kind(QuestionType.multiple, '多选题', '在几个备选项中选择，可选择几项', { offers: 3 }),
  kind(QuestionType.text, '问答题', '可输入文本内容'),
  kind(QuestionType.mobile, '手机号', '可输入手机号', { note: PRIVATE }),
  kind(QuestionType.idCard, '身份证', '可输入身份证号', { note: PRIVATE }),
  kind(QuestionType.pictures, '文件', '添加文件收集'),
  kind(QuestionType.region, '省市区', '可选择省市区', { note: PRIVATE, begin: { format: 1 } }),
  kind(QuestionType.date, '日期时间', '可选择日期或日期时间', { begin: { format: 3 } }),
]
export const questionKindOf = (type: number) => questionKinds.find((one) => one.type === type)

/** How a date is asked for. */
export const DateFormat = { withTime: 2, day: 3 } as const

export const MOBILE_NOTE = '将自动校验电话号码！'
export const MOBILE_HELP =
  '支持校验11位大陆手机号，座机01XX-7位数号码，座机01X-8位号码，海外号码(+CC)11位号码.(1X)YYYY-ZZZZ'

export const QuestionnaireStatus = { draft: 0, published: 1, paused: 2, ended: 3 } as const
export const statuses = [
  { value: QuestionnaireStatus.draft, label: '未开始', type: 'info' },
  { value: QuestionnaireStatus.published, label: '已发布', type: 'primary' },
  { value: QuestionnaireStatus.paused, label: '已暂停', type: 'warning' },
  { value: QuestionnaireStatus.ended, label: '已结束', type: 'success' },
] as const
