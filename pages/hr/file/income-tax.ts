/*
 * Builds the form for an employee's tax report and converts the record in both directions.
 * `reportOf` turns a stored record into what the form edits: codes become numbers and the separate
 * flags become the `situations` list. `taxFields` then describes the fields, and a valid resident
 * identity number fills in birth, sex and taxpayer number by itself. `storedOf` finally spreads
 * `situations` out into flags again and passes the rest on unchanged.
 */
import {
  boxes,
  choice,
  date,
  type Field,
  isEmpty,
  notes,
  number,
  type Option,
  radio,
  text,
} from '@/kit/form/fields.ts'
import { birthIn, sexIn, validateResidentIdNumber } from './resident-id.ts'

/** How an employee is reported to the tax office. Numbers are empty where nothing was chosen. */
export interface TaxReport {
  real_name: string
  mobile: string
  education: number | ''
  depart_id: number | ''
  /** Which of the flags below are set. */
  situations: (keyof typeof SITUATIONS)[]
  physical_disability_number: string
  martyrs_families_number: string
  card_type: number | ''
  id_card: string
  birth: string
  sex: number | ''
  nationality: number | ''
  personnel_type: number | ''
  taxpayer_identification_number: string
  customer_pay_withholding_agent_id: number | ''
  employment_type: number | ''
  employment_date: string
  personnel_status: number | ''
  dimission_date: string
  job: number | string
  personal_investment_amount: string
  /**
   * The form offers 0 as 是 and 1 as 否, the other way round from the situation flags, where 1 means
   * set.
   */
  is_deduction_expenses: number | ''
  remarks: string
}
/**
 * Keys are the names of the stored flags, values their labels. The types, the boxes and both
 * conversions derive from this object, so a flag is added or removed here.
 */
const SITUATIONS = { is_physical_disability: '残疾', is_martyrs_families: '烈属', is_lonely_elderly: '孤老' }
type Flags = Record<keyof typeof SITUATIONS, number | string>
/**
 * Both conversions walk this list. `reportOf` keeps the flags stored as 1 or '1'; `storedOf`
 * writes 1 or 0 for each flag, so `['is_lonely_elderly']` goes out as 0, 0 and 1, and a box that
 * was cleared is sent as well.
 */
const flags = Object.keys(SITUATIONS) as (keyof typeof SITUATIONS)[]

/** What there is to choose from: some by position in a list, some by code. */
export interface TaxLists {
  withholding_agent: {
    customer_pay_withholding_agent_id: number
    customer_name: string
    tax_authority_name: string
  }[]
  depart_list: { depart_id: number; depart_name: string; customer_name: string; tax_authority_name: string }[]
  education: readonly string[]
  employment_type: readonly string[]
  card_type: Record<number, string>
  nationality: Record<number, string>
  personnel_type: Record<number, string>
  job: readonly string[] | Record<string, string>
}
/**
 * `Object.entries` gives keys as texts, for arrays too, where the position becomes the value:
 * `['a', 'b']` yields 0 and 1. Numeric keys are turned into numbers to match the numeric codes of
 * the report; other keys stay texts. A list that is undefined yields no options.
 */
const coded = (texts: readonly string[] | Record<string, string> = {}): Option[] =>
  Object.entries(texts).map(([code, label]) => ({
    value: Number.isNaN(Number(code)) ? code : Number(code),
    label,
  }))
/**
 * Drops empty parts together with their separator: 'A' and '' give 'A', not 'A / '.
 */
const joined = (...parts: string[]) => parts.filter(Boolean).join(' / ')

export function taxFields(lists: TaxLists): Field<TaxReport>[] {
  const documents = coded(lists.card_type)
  // Recognises the resident card by its label, not by a fixed code, so rewording that label in the
  // list changes the behaviour of the form. The strict comparison needs `card_type` as a number,
  // which `reportOf` provides; an empty or unknown type counts as not resident.
  const isResident = ({ card_type }: TaxReport) =>
    documents.find(({ value }) => value === card_type)?.label.includes('居民身份证') ?? false
  const has = (flag: keyof typeof SITUATIONS) => (report: TaxReport) => report.situations.includes(flag)
  // Runs after a change of the document type as well as of the number, since either may be the one
  // that completes the pair.
  function readNumber(report: TaxReport) {
    // The validation returns a message, so any text means that the number is wrong. Leaving early
    // keeps a half-typed number from overwriting the three fields; values filled in earlier stay.
    if (!isResident(report) || !report.id_card || validateResidentIdNumber(report.id_card)) return
    Object.assign(report, {
      birth: birthIn(report.id_card),
      sex: sexIn(report.id_card),
      taxpayer_identification_number: report.id_card,
    })
  }
  const must = { required: true }
  const day = { placeholder: '选择日期' }
  return [
    text('real_name', '身份证姓名', { required: '请输入真实姓名', heading: '个税基础信息' }),
    text('mobile', '手机号码', must),
    choice('education', '最高学历', coded(lists.education)),
    choice(
      'depart_id',
      '部门',
      lists.depart_list.map((one) => ({
        value: one.depart_id,
        label: one.depart_name,
        note: joined(one.customer_name, one.tax_authority_name),
      })),
      must,
    ),
    boxes(
      'situations',
      '是否存在以下情况',
      flags.map((value) => ({ value, label: SITUATIONS[value] })),
    ),
    text('physical_disability_number', '残疾号', { ...must, when: has('is_physical_disability') }),
    text('martyrs_families_number', '烈属号', { ...must, when: has('is_martyrs_families') }),
    choice<TaxReport>('card_type', '证件类型', documents, { ...must, changed: readNumber }),
    text<TaxReport>('id_card', '证件号码', {
      ...must,
      changed: readNumber,
      // It can be saved all the same.
      hint: (report) =>
        report.id_card && isResident(report) ? validateResidentIdNumber(report.id_card) : '',
    }),
    date('birth', '出生日期', { ...day, disabled: isResident }),
    radio('sex', '性别', [{ value: 1, label: '男' }, { value: 0, label: '女' }]), // prettier-ignore
    choice<TaxReport>('nationality', '国籍（地区）', coded(lists.nationality), {
      required: '请选择国籍',
      // The field for `personnel_type` is disabled for good, so within this form its value changes
      // only here.
      changed: (report) => (report.personnel_type = 0),
    }),
    choice('personnel_type', '区域', coded(lists.personnel_type), { disabled: () => true }),
    text('taxpayer_identification_number', '纳税识别号', { disabled: isResident }),
    choice(
      'customer_pay_withholding_agent_id',
      '企业/税局',
      lists.withholding_agent.map((one) => ({
        value: one.customer_pay_withholding_agent_id,
        label: joined(one.customer_name, one.tax_authority_name),
      })),
      { ...must, wide: true, heading: '个税申报信息' },
    ),
    choice('employment_type', '任职受雇从业类型', coded(lists.employment_type), {
      required: '请选择就业类型',
    }),
    date('employment_date', '任职受雇从业日期', { ...day, ...must }),
    radio('personnel_status', '人员状态', [{ value: 1, label: '正常' }, { value: 0, label: '非正常' }], must), // prettier-ignore
    date<TaxReport>('dimission_date', '税局离职日期', {
      ...day,
      // Asks for the date unless the status is exactly 1, so also while no status is chosen. The
      // text '1' would not pass, which is one reason why `personnel_status` stands in `NUMBERS`.
      check: ({}, { personnel_status, dimission_date }) =>
        personnel_status !== 1 && isEmpty(dimission_date) ? '请选择离职日期' : undefined,
    }),
    choice('job', '职务', coded(lists.job)),
    number('personal_investment_amount', '个人投资总额', { min: 0, decimals: 2 }),
    radio('is_deduction_expenses', '是否扣除减除费用', [{ value: 0, label: '是' }, { value: 1, label: '否' }]), // prettier-ignore
    notes('remarks', '个税备注', { placeholder: '请输入内容' }),
  ]
}

/**
 * Fields whose codes `reportOf` turns into numbers. One that is missing here keeps the type in
 * which it was stored, and strict comparisons with numeric codes then fail.
 */
const NUMBERS = [
  'education',
  'depart_id',
  'card_type',
  'sex',
  'nationality',
  'personnel_type',
  'customer_pay_withholding_agent_id',
  'employment_type',
  'personnel_status',
  'job',
  'is_deduction_expenses',
]
/** As the form needs it: services write codes as texts, too. */
export function reportOf(stored: Partial<Record<string, unknown>> & Partial<Flags>): TaxReport {
  // Empty values stay '' because `Number('')` is 0, and 0 is a real choice: for `sex` it means 女.
  // So '1' becomes 1 and '' stays ''. The results are spread after the stored record below and
  // thereby replace its texts.
  const numbers = NUMBERS.map((name) => [name, isEmpty(stored[name]) ? '' : Number(stored[name])])
  return {
    ...(stored as object as TaxReport),
    ...Object.fromEntries(numbers),
    situations: flags.filter((flag) => Number(stored[flag]) === 1),
  }
}
/** As it is sent. */
export const storedOf = ({ situations, ...report }: TaxReport) => ({
  ...report,
  ...Object.fromEntries(flags.map((flag) => [flag, Number(situations.includes(flag))])),
})
