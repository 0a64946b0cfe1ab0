import {
  array,
  type GenericSchema,
  type InferOutput,
  nullish,
  number,
  type ObjectEntries,
  type ObjectSchema,
  pipe,
  string,
  transform,
  union,
} from 'valibot'
import { choiceTitle, type DictionaryTitle, withReasons } from '../../ground/dictionaries.ts'
import { orDate, orMade, orNum, orText } from '../../input.ts'

const texts = pipe(
  nullish(array(union([string(), number()])), []),
  transform((values) => values ?? []),
)

export type Choices = readonly (readonly [code: number, title: string])[]
/** How something is filled in: as words, a day, a city, a place with its district, or one of several choices. */
export type FieldForm = 'text' | 'date' | 'city' | 'region' | DictionaryTitle | Choices

/** What a company keeps of each employee: how people call it, how it is filled in, and how calls and files carry it. */
export interface FieldDescription<S extends GenericSchema = GenericSchema> {
  title: string
  form: FieldForm
  schema: S
}
const field =
  <S extends GenericSchema>(usual: FieldForm, schema: S) =>
  (title: string, form = usual): FieldDescription<S> => ({ title, form, schema })
const text = field('text', orText())
export const dateField = field('date', orDate)
const choice = field([], orNum())
const place = field('region', texts)
/** Yes, no, or nothing while nobody has said. */
const perhaps = field([], orText())
/** The same as a number. */
export const ifSaid = pipe(
  orText(),
  transform((answer): number | '' => (answer === '' ? '' : Number(answer === '1'))),
)
/** Follows from others, or nobody fills it in by itself. */
const unseen = <S extends GenericSchema>(schema: S) => field('text', schema)('')

export const YES_NO: Choices = [
  [1, '是'],
  [0, '否'],
]
export const SEXES: Choices = [
  [1, '男'],
  [2, '女'],
]
const SALARY_TYPES: Choices = [
  [1, '月薪'],
  [2, '日薪'],
  [3, '时薪'],
]

/**
 * Fields for which pages have a place and a control of their own, by the part of the file in which they are changed.
 * The names of places follow their codes.
 */
export const fileParts = {
  post: {
    code: text('工号'),
    customer_contract_company_id: choice('合同公司'),
    work_city_ids: place('工作城市'),
    work_location: text('工作地点'),
    salary_type: choice('计薪方式', SALARY_TYPES),
    job_id: choice('职务'),
  },
  employment: {
    dimission_reason: choice('离职原因', '离职原因'),
    dimission_time: dateField('离职日期'),
    probation_type: choice('试用期', '试用时间'),
    to_formal_time: dateField('转正日期'),
    company_age_start_time: dateField('司龄开始日期'),
  },
  retirement: {
    is_retire: choice('是否已退休', YES_NO),
    retire_time: dateField('退休日期'),
    policy_enjoy_date_start: dateField('政策享受开始日期'),
    policy_enjoy_date_end: dateField('政策享受结束日期'),
  },
  base: {
    name_used_before: text('曾用名'),
    english_name: text('英文名'),
    id_card_type: { ...choice('证件类型', '证件类型'), schema: orNum(1) },
    id_card: text('证件号码'),
    id_card_effect: dateField('证件生效日期'),
    /** The document never expires. */
    is_long: choice('证件是否长期', YES_NO),
    id_card_validity: dateField('证件有效日期'),
    sex: choice('性别', SEXES),
    birth: dateField('出生日期'),
    marriage: choice('是否已婚', '婚姻状况'),
    bred: choice('是否已育', '生育状况'),
    nation: choice('民族', '民族'),
    face: choice('政治面貌', '政治面貌'),
    native_city_ids: place('籍贯', 'city'),
    city_ids: place('户籍城市'),
    census_register: choice('户口性质', '户口性质'),
    permanent_address: text('户籍地址'),
    first_working_time: dateField('参加工作时间'),
    specialty: text('特长'),
    health_certificate_start: dateField('健康证生效日期'),
    health_certificate_validity: dateField('健康证截止日期'),
  },
  contact: {
    qq: text('QQ号'),
    wechat_number: text('微信号'),
    mailbox: text('个人邮箱'),
    work_phone: text('工作电话'),
    work_qq: text('工作QQ号'),
    work_wechat_number: text('工作微信号'),
    work_mailbox: text('工作邮箱'),
    current_address: text('现居住地'),
    urgent_contact: text('紧急联系人姓名'),
    urgent_contact_number: text('紧急联系人电话'),
    urgent_relation: text('紧急联系人与本人关系'),
  },
  card: {
    bank_card_no: text('工资卡卡号'),
    bank_card_opening_city: text('工资卡开户城市'),
    bank_name: text('银行名称'),
    bank_card_deposit_bank: text('工资卡开户行'),
  },
  social: {
    personal_social_security_account: text('个人社保账号'),
    is_local_first_payment: perhaps('是否本地首次缴纳社保', YES_NO),
    personal_provident_fund_account: text('个人公积金账号'),
    is_local_first_payment_of_provident_fund: perhaps('是否本地首次缴纳公积金', YES_NO),
  },
  /** What his highest degree and his present contract say, and what is only remembered. */
  others: {
    education: choice('最高学历', '学历'),
    school: text('毕业院校'),
    education_major: text('专业'),
    education_type: choice('学历情况', '学历情况'),
    education_full_time: { ...choice('是否全日制', YES_NO), schema: ifSaid },
    contract_no: text('现合同编号'),
    contract_type: choice('现合同类型', '合同类型'),
    contract_period: choice('现合同期限', '合同期限'),
    contract_company_id: choice('合同签约公司'),
    contract_start_time: dateField('现合同开始日期'),
    contract_end_time: dateField('现合同结束日期'),
    contract_signing_date: dateField('现合同签订日期'),

    work_city_cns: unseen(texts),
    native_city_cns: unseen(texts),
    city_cns: unseen(texts),
    /** The days on which he became a regular employee when he worked here before. */
    formerly_regular: unseen(texts),
    /** 1 for somebody who left and is not to come back. */
    is_black: unseen(orNum()),
    /** When he was asked to use the client, and to register what the department must know. */
    invite_time: unseen(orText()),
    register_time: unseen(orText()),
    /** 1 once somebody has vouched for who he is, and what there was against him. */
    is_auth: unseen(orNum()),
    social_risk_info: unseen(orText()),
    /** His answers to the company's own fields, as JSON. */
    custom: unseen(orMade),
  },
}

/**
 * All else that is kept of each employee. A new field is written down here and nowhere else:
 *
 *     driving_licence: { part: 'base', ...dateField('驾驶证有效日期') },
 *
 * Files store it, show it and let it be changed, lists and workbooks have a column for it, and candidates are asked for
 * it, unless it is the department's to know.
 */
export const furtherFields = {
  birth_lunar: { part: 'base', ...choice('是否农历生日', YES_NO) },
  remarks_job: { part: 'post', ...text('备注'), byDepartment: true },
} satisfies Record<string, FurtherField>

export interface FurtherField extends FieldDescription {
  part: 'post' | 'base' | 'contact' | 'social'
  byDepartment?: true
}

const { post, employment, retirement, base, contact, card, social, others } = fileParts
const described = {
  ...{ ...post, ...employment, ...retirement, ...base, ...contact, ...card, ...social, ...others },
  ...furtherFields,
}
export const employeeFields: typeof described = described
export type EmployeeField = keyof typeof employeeFields

type Schemas<F extends Record<string, FieldDescription>> = { [name in keyof F]: F[name]['schema'] }
/** As calls and records describe what they carry. */
export const schemasOf = <F extends Record<string, FieldDescription>>(fields: F) =>
  Object.fromEntries(Object.entries(fields).map(([name, { schema }]) => [name, schema])) as Schemas<F>
export const storedFields = schemasOf(employeeFields) satisfies ObjectEntries
export type EmployeeFile = InferOutput<ObjectSchema<typeof storedFields, undefined>>

/** What there is to choose from; nothing where something is written. */
export const choicesOf = (form: FieldForm): Choices | undefined =>
  typeof form === 'object'
    ? form
    : form === 'text' || form === 'date' || form === 'city' || form === 'region'
      ? undefined
      : withReasons(form).map(({ id, title }) => [id, title])

/** A code as people read it. */
export const codeTitle = (form: FieldForm, code: string | number) =>
  code === ''
    ? ''
    : typeof form === 'object'
      ? (form.find(([known]) => known === Number(code))?.[1] ?? '')
      : choiceTitle(form as DictionaryTitle, Number(code))
