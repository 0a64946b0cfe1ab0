import { choice, type Field, own, text } from '@/kit/form/fields.ts'
import ChoicesInput from './ChoicesInput.vue'

/** What is asked of those who register, and how. Its properties have names of one letter on the wire. */
export interface EntryConfigField {
  /** Identifies it; "custom" for those that the company added. */
  f: string
  /** What it is called. */
  n: string
  /** 1 when it is shown, and 1 when it has to be filled in. */
  h: number
  r: number
  /** What is said beside it. */
  p: string
  [more: string]: unknown
}
/** A field that the company added. */
export interface OwnField extends EntryConfigField {
  /** Its number, once it is stored. */
  k: number | string
  /** The part of the record to which it belongs. */
  l: string
  t: 'input' | 'select' | 'checkbox'
  /** What there is to choose. */
  i: string[]
  m: string
}
export interface Configuration {
  header: Record<string, string>
  config: Record<string, EntryConfigField[]> & { custom: OwnField[] }
}

const LOCKED = ['id_card', 'real_name', 'id_card_type']
/** Nobody is taken on without these. */
export const isAlwaysAsked = ({ f }: EntryConfigField) => LOCKED.includes(f)

/** What isn't shown can't be required. */
export function show(field: EntryConfigField, isShown: boolean) {
  field.h = Number(isShown)
  if (!isShown) field.r = 0
}

/** Each part travels as a text of its own. */
export const configurationBody = (config: Configuration['config']) =>
  Object.fromEntries(Object.entries(config).map(([part, fields]) => [part, JSON.stringify(fields)]))

export const newField = (): OwnField => ({
  ...{ f: 'custom', k: '', l: 'post', n: '', h: 1, r: 0, p: '', t: 'input', i: [], m: '' },
})

const options = (titles: Record<string, string>) =>
  Object.entries(titles).map(([value, label]) => ({ value, label }))
const required = (message: string) => ({ required: message })

export const ownFieldFields: Field<OwnField>[] = [
  choice(
    'l',
    '所属模块',
    options({
      post: '岗位信息',
      base: '基本信息',
      card: '工资卡',
      social: '社保信息',
      contact: '联系信息',
      education: '教育信息',
      work: '工作经历',
      family: '家庭成员',
      training: '培训经历',
    }),
    required('请选择所属模块'),
  ),
  text('n', '字段名称', { required: '请输入字段名称', placeholder: '请输入内容' }),
  choice(
    't',
    '字段类型',
    options({ input: '文本', select: '下拉', checkbox: '复选' }),
    required('请选择字段类型'),
  ),
  text('p', '说明'),
  own(ChoicesInput)<OwnField>('i', '设置项', {
    when: ({ t }) => t !== 'input',
    required: '请添加设置项',
    check: (choices) =>
      (choices as string[]).every((choice) => choice.trim()) ? undefined : '请输入添加的设置项',
  }),
]
