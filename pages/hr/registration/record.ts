/*
 * Describes how a registration is shown and changed: sections that are told once, lists with any
 * number of lines, papers to upload and the declaration. The two builders make field definitions
 * from the option lists. A section's `of` picks the object that its fields read, while a list
 * names the property that holds its lines. Both builders pass their parts through `worded`, so
 * that a field without a value reads as words instead of a blank.
 */
import type { Id } from '@bridge'
import { asPlace } from '@/core/utils.ts'
import {
  choice,
  city,
  date,
  type Field,
  fieldText,
  isEmpty,
  notes,
  number,
  region,
  shown,
  text,
  tree,
} from '@/kit/form/fields.ts'
import type { HrOptions } from '@/kit/form/hr-options.ts'
import { mobile } from '../mobile.ts'
import type { CustomFieldEntry } from '../file/company-fields.ts'
import { idDocuments } from '../id-documents.ts'
import type { NamedOption } from '../roster/api.ts'

/** A part of what was told, or a line of one of its lists. */
export type ToldPart = Record<string, unknown> & { custom?: string; mobile?: string }

/** What somebody told of himself before his first day, as the service keeps it. */
export interface Registration extends ToldPart {
  staff_employee_id: Id
  real_name: string
  depart_cn: string
  post?: { post_name?: string } | null
  employee_type: Id
  employee_status: Id
  entry_time: string
  registerStatus?: { title: string }
  /** Whether the company still waits for him. */
  state?: 'pending' | 'hired' | 'given up'
  /**
   * This and the account below may be null or missing; their sections then read an empty object.
   */
  staffBankCard?: ToldPart | null
  staffSocialSecurityAccount?: ToldPart | null
  staffAnnex?: Record<string, string> | null
  sign: string
  sign_date: string
  is_auth: Id
  /** The fields that the company added. */
  customConfigField?: CustomFieldEntry[]
}

/**
 * What sections and lists have in common; they differ in how they find their data.
 */
interface Part {
  title: string
  /** The part of the company's own fields that belongs to it. */
  own: string
  /** What its changes are called; without it nothing can be changed. */
  save?: Id
  required?: boolean
  fields: Field<ToldPart>[]
}
export interface RegistrationSection extends Part {
  /**
   * Gives the object whose keys the fields read: the registration itself, a record inside it, or a
   * copy with further keys.
   */
  of(told: Registration): ToldPart
  /** Belongs to it, though nobody sees it here, and is stored with it. */
  unseen?: readonly string[]
}
export interface RegistrationLines extends Part {
  /**
   * The property of the registration that holds the lines. Lines of staffFamily have no is_long
   * and no last day, unlike those of the other three.
   */
  list: 'staffEducation' | 'staffWork' | 'staffFamily' | 'staffTraining'
  remove: Id
}

/**
 * Object keys come out as strings, so they are turned back into numbers to serve as values.
 */
const options = (titles: Record<string, string>) =>
  Object.entries(titles).map(([value, label]) => ({ value: Number(value), label }))
/**
 * Integer keys are listed in ascending order however they are written, so 0 (否) comes before 1
 * (是). Reversing puts 是 on top.
 */
const YES_NO = options({ 1: '是', 0: '否' }).toReversed()
/**
 * The values are strings here, unlike those of YES_NO: index 0 gives '1' for 是, index 1 gives '0'
 * for 否.
 */
const FIRST_TIME = ['是', '否'].map((label, index) => ({ value: String(1 - index), label }))
const SEXES = options({ 1: '男', 2: '女' })
/**
 * An undefined list gives no options instead of failing.
 */
const named = (list: readonly NamedOption[] = []) => list.map(({ id, name }) => ({ value: id, label: name }))

/**
 * Takes 1 and '1' alike; a missing value becomes NaN and counts as not long.
 */
const isLong = ({ is_long }: ToldPart) => Number(is_long) === 1
/** Says for how long, where there is no last day. What is stored stays as it is. */
const until = (key: string, label: string, words: string, more?: Partial<Field<ToldPart>>) =>
  date<ToldPart>(key, label, {
    // The words win over a stored day: with is_long 1 and '2030-01-01' still stored, only the
    // words are shown.
    show: (told) => (isLong(told) ? words : isEmpty(told[key]) ? '' : String(told[key])),
    ...more,
  })
/** The last day of a stretch, or that it goes on; `first` is what its first day is called. */
const last = (label: string, first: string, missing?: string) =>
  until('end_date', label, '至今', {
    // is_long has to be looked at first, or a stretch that goes on would be refused for want of a
    // last day, or for an old one that is still stored.
    check(value, told) {
      if (isLong(told)) return undefined
      // Without `missing` this returns undefined, so the last day may stay empty, as in education
      // and training. Work passes a message and thereby demands it.
      if (isEmpty(value)) return missing
      // Strings are compared, which puts days in order as long as both are written year first with
      // padded numbers: '2024-05-01' against a start of '2024-06-01' is refused, the same day
      // passes. Without a first day the comparison is with '', and nothing sorts before that.
      return String(value) < String(told.start_date ?? '') ? `${label}不能早于${first}` : undefined
    },
  })
const mail = (value: unknown) =>
  isEmpty(value) || /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(String(value)) ? undefined : '请输入正确的邮箱地址'

/**
 * Kinds of fields in which something is picked rather than typed; they say 未选择 when empty, the
 * others 未填写.
 */
const CHOSEN = ['choice', 'tree', 'region']
/** Says so where nothing was told. */
export const inWords = (field: Field<ToldPart>): Field<ToldPart> => ({
  ...field,
  // fieldText gets the field as it was before this override, so a `show` of its own is still there
  // to be used.
  show: (told) => fieldText(field, told) || (CHOSEN.includes(field.kind) ? '未选择' : '未填写'),
})
const worded = <P extends Part>(parts: P[]) =>
  parts.map((part) => ({ ...part, fields: part.fields.map(inWords) }))

/** Province, city and district come one by one, those that are known. */
function places(told: ToldPart, name: string) {
  // A level without a title is dropped together with its code, so the two lists stay equally long
  // and in step. Province 3 '甲省' with a city of 0 and '' gives [[3], ['甲省']].
  const known = ['province', 'city', 'district']
    .map((level) => [told[`${name}_${level}`], told[`${name}_${level}_cn`]])
    .filter(([, title]) => title)
  return [known.map(([code]) => Number(code)), known.map(([, title]) => title)]
}
/**
 * Adds the lists that the fields native_city_ids and city_ids work with. It makes a copy, so the
 * registration itself stays as the service gave it.
 */
function person(told: Registration): ToldPart {
  const [native_city_ids, native_city_cns] = places(told, 'native')
  const [city_ids, city_cns] = places(told, 'census_register')
  return { ...told, native_city_ids, native_city_cns, city_ids, city_cns }
}

/**
 * Ties a place field to the key that holds its titles. These keys are made by `person`, so a
 * section with such a field needs it as its `of`.
 */
const placed = (names: string) => ({
  named: names,
  show: (told: ToldPart) => asPlace((told[names] ?? []) as string[], '-'),
})

/** What can be told once, in the order in which it is read. */
export const registrationSections = (
  { departments, posts, dictionary }: HrOptions,
  lists: { marriage_list?: NamedOption[]; bred_list?: NamedOption[] } = {},
): RegistrationSection[] =>
  worded<RegistrationSection>([
    {
      title: '在职信息',
      own: 'post',
      save: 1,
      // These fields lie directly on the registration, so nothing has to be picked out.
      of: (told) => told,
      fields: [
        tree('depart_id', '部门', departments),
        choice('post_id', '岗位', posts),
        date('expect_entry_date', '预计入职日期', { required: '请选择预计入职日期' }),
        text('employee_remark', '备注'),
      ],
    },
    {
      title: '社会风险',
      own: '',
      required: true,
      of: (told) => told,
      fields: [
        shown('social_risk_info', '社会风险记录', {
          // People write that there is none in words.
          show: ({ social_risk_info: risk }) =>
            /^(0|无|没有)?$/.test(String(risk ?? '').trim()) ? '无' : '有',
        }),
      ],
    },
    {
      title: '基本信息',
      own: 'base',
      save: '2',
      required: true,
      of: person,
      fields: [
        text('real_name', '姓名', { required: '请填写姓名' }),
        choice('nation', '民族', dictionary('民族')),
        choice('face', '政治面貌', dictionary('政治面貌')),
        choice('id_card_type', '证件类型', idDocuments(0)),
        text('id_card', '证件号码'),
        date('id_card_effect', '证件生效日'),
        until('id_card_validity', '证件到期日', '长期'),
        choice('is_long', '是否长期', YES_NO),
        choice('sex', '性别', SEXES),
        date('birth', '生日'),
        choice('marriage', '婚姻状况', named(lists.marriage_list)),
        choice('bred', '生育状况', named(lists.bred_list)),
        date('first_working_time', '参加工作时间'),
        city('native_city_ids', '籍贯', placed('native_city_cns')),
        choice('census_register', '户口性质', dictionary('户籍性质')),
        region('city_ids', '户籍城市', placed('city_cns')),
        notes('permanent_address', '户籍地址'),
        choice('education', '学历', dictionary('学历')),
        text('domicile_address', '户口所在地'),
        text('height', '身高'),
        text('weight', '体重'),
        date('health_certificate_start', '健康证生效日期'),
        date('health_certificate_validity', '健康证到期日期'),
      ],
    },
    {
      title: '工资卡',
      own: 'card',
      save: '3',
      // Null becomes an empty object, so that the fields find undefined instead of failing on a
      // missing record.
      of: ({ staffBankCard }) => staffBankCard ?? {},
      fields: [
        text('bank_card_no', '工资卡卡号'),
        text('bank_name', '银行名称'),
        notes('bank_card_deposit_bank', '工资卡开户行'),
      ],
    },
    {
      title: '社保公积金',
      own: 'social',
      save: '4',
      of: ({ staffSocialSecurityAccount }) => staffSocialSecurityAccount ?? {},
      unseen: ['personal_provident_fund_account', 'is_local_first_payment_of_provident_fund'],
      fields: [
        text('personal_social_security_account', '个人社保账户'),
        choice('is_local_first_payment', '是否本地首次缴纳', FIRST_TIME),
      ],
    },
    {
      title: '联系信息',
      own: 'contact',
      save: '5',
      required: true,
      of: (told) => told,
      fields: [
        mobile<ToldPart>({ required: '请填写手机号码' }),
        text('qq', 'QQ号'),
        text('wechat_number', '微信号'),
        text('mailbox', '个人邮箱', { check: mail }),
        text('urgent_contact', '紧急联系人', { required: '请填写紧急联系人' }),
        text('urgent_contact_number', '紧急联系人联系方式', { required: '请填写紧急联系人联系方式' }),
        notes('current_address', '现居住地'),
      ],
    },
  ])

/** What is told in any number of lines. */
export const registrationLists = ({ dictionary }: HrOptions): RegistrationLines[] =>
  worded<RegistrationLines>([
    {
      title: '教育经历',
      own: 'education',
      list: 'staffEducation',
      save: '6',
      remove: '10',
      required: true,
      fields: [
        text('school', '毕业院校', { required: '请填写毕业院校' }),
        text('major', '专业'),
        choice('education', '学历', dictionary('学历')),
        choice('scholar', '学位', dictionary('学位')),
        date('start_date', '教育开始时间'),
        last('教育结束时间', '教育开始时间'),
        choice('is_long', '是否长期', YES_NO),
        notes('remarks', '教育备注'),
      ],
    },
    {
      title: '工作经历',
      own: 'work',
      list: 'staffWork',
      save: '7',
      remove: '11',
      required: true,
      fields: [
        text('work_unit', '工作单位', { required: '请填写工作单位' }),
        text('job', '职务'),
        date('start_date', '工作开始时间', { required: '请选择工作开始时间' }),
        last('工作结束时间', '工作开始时间', '请选择工作结束时间'),
        choice('is_long', '是否长期', YES_NO),
        text('witness', '证明人'),
        text('witness_phone', '证明人联系电话'),
        text('quit_reason', '离职原因'),
        number('quit_amount', '离职薪资', { min: 0 }),
        notes('remarks', '工作备注'),
      ],
    },
    {
      title: '家庭背景',
      own: 'family',
      list: 'staffFamily',
      save: '8',
      remove: '12',
      fields: [
        text('full_name', '成员姓名', { required: '请填写成员姓名' }),
        text('self_relation', '关系', { required: '请填写关系' }),
        text('telephone', '成员电话', { required: '请填写成员电话' }),
        text('work_unit', '工作单位'),
        text('take_office', '任职职位'),
      ],
    },
    {
      title: '培训经历',
      own: 'training',
      list: 'staffTraining',
      save: '9',
      remove: '13',
      fields: [
        text('training_name', '培训名称', { required: '请填写培训名称' }),
        text('training_unit', '培训单位'),
        date('start_date', '培训开始时间'),
        last('培训结束时间', '培训开始时间'),
        choice('is_long', '是否长期', YES_NO),
        number('training_hours', '培训总学时', { min: 0 }),
        number('training_score', '培训成绩', { min: 0 }),
        text('training_certificate_name', '培训证书名称'),
        text('remarks', '培训备注'),
      ],
    },
  ])

/** What has to be photographed, by the field in which it is sent. */
export const registrationPapers = Object.entries({
  front_id_card: ['证件正面', '请上传证件正面照片或复印件'],
  back_id_card: ['证件反面', '请上传证件反面照片或复印件'],
  diploma: ['毕业证', '请上传个人获得的学历学位证件照片或复印件'],
  id_photo: ['证件照', '请上传最近一寸免冠照片'],
  health_certificate: ['健康证', '请上传健康证'],
  title_certificate: ['职称证书', '请上传职称证书'],
  leaving_certificate: ['上家公司离职证明', '请上传上家公司离职证明，确保您已与上家公司无劳动纠纷'],
  report_book: ['入职体检报告', '请上传入职体检报告'],
  other_annex: ['其他附件', '请上传其他附件'],
}).map(([field, [title, hint]]) => ({ field, title: title!, hint: hint! }))

/**
 * The numbers are part of the text, so a list that numbers its items would show them twice.
 */
export const DECLARATION = [
  '1、本人承诺以上各项信息资料均真实完整有效，如有不实，公司可立即无条件辞退本人。',
  '2、我保证到贵公司报到前，已与原工作单位解除劳动合同等关系，并不会将原工作单位的任何商业秘密带到贵公司。如与原工作单位因劳动合同或商业秘密问题出现法律纠纷，我愿意承担一切责任。',
  '3、我同意授权公司对所填写信息进行核实。',
]
