/*
 * Turns an employee's file into the titled parts of a printed sheet. Fixed parts are laid out as
 * rows of labels and values, while education, work, family and training become tables with a row
 * for each entry. Codes are translated on the way, either by the dictionaries in the lists or by a
 * plain yes or no.
 */
import type { HrLists } from '@/core/api/records.ts'
import { asPlace } from '@/core/utils.ts'
import { hrOptions } from '@/kit/form/hr-options.ts'
import { findOption } from '@/kit/form/fields.ts'
import { sheetList, type SheetPart, sheetRow } from './sheet.ts'

/**
 * A code can come as a number or as text, so it goes through Number before it is compared with
 * one.
 */
type Code = number | string | null
type Entry = Partial<Record<string, string>>
/** The whole file of an employee. */
export interface Archive {
  customer?: { customer_name: string }
  department?: { depart_name: string } | null
  post?: { post_name: string } | null
  real_name: string
  nation: Code
  face: Code
  id_card_type_name?: string
  id_card: string
  sex: Code
  birth: string
  marriage: Code
  bred: Code
  first_working_time: string
  native_place: string
  census_register: Code
  census_register_province_cn?: string
  census_register_city_cn?: string
  census_register_area_cn?: string
  permanent_address: string
  mobile: string
  qq: string
  wechat_number: string
  mailbox: string
  current_address: string
  urgent_contact: string
  urgent_contact_number: string
  /**
   * Where one of these is null or absent, its part is still printed, with blank values.
   */
  staffBankCard?: Entry | null
  staffSocialSecurityAccount?: Entry | null
  staffAnnex?: Entry | null
  staffEducation?: Entry[]
  staffWork?: Entry[]
  staffFamily?: Entry[]
  staffTraining?: Entry[]
}

/**
 * 0 is a known code: yesNo prints 否 for it, but nothing for null or ''.
 */
const isUnknown = (code: Code | undefined) => code == null || code === ''
const yesNo = (code: Code) => (isUnknown(code) ? '' : Number(code) === 1 ? '是' : '否')

/** What is printed of it. Parts without anything are left out. */
export function archiveParts(archive: Archive, lists: HrLists | undefined): SheetPart[] {
  const { dictionary } = hrOptions(lists)
  // Without options for the title the cell stays blank; 未填写 appears only when there are options
  // and the code matches none of them.
  function named(title: string, code: Code) {
    const options = dictionary(title)
    return options.length ? (findOption(options, code)?.label ?? '未填写') : ''
  }
  const { staffBankCard: card, staffSocialSecurityAccount: social } = archive
  const city = [
    archive.census_register_province_cn,
    archive.census_register_city_cn,
    archive.census_register_area_cn,
  ]
  /** The photo stands beside these. */
  const narrow = (...entries: Parameters<typeof sheetRow>[0]) => sheetRow(entries, 6)
  // These parts are printed even when their values are blank. Narrow rows fill six columns: three
  // entries take 1 + 1 each, two take 1 + 2 each. The others fill eight, so a single entry takes 1
  // + 7. A sex of null or '' becomes index 0 and prints blank.
  const parts: SheetPart[] = [
    {
      title: '基本信息',
      rows: [
        narrow(
          ['姓名', archive.real_name],
          ['民族', named('民族', archive.nation)],
          ['政治面貌', named('政治面貌', archive.face)],
        ),
        narrow(['证件类型', archive.id_card_type_name ?? '身份证'], ['证件号码', archive.id_card]),
        narrow(
          ['性别', ['', '男', '女'][Number(archive.sex)]],
          ['生日', archive.birth],
          ['是否已婚', yesNo(archive.marriage)],
        ),
        narrow(
          ['是否已育', yesNo(archive.bred)],
          ['参加工作时间', archive.first_working_time],
          ['籍贯', archive.native_place],
        ),
        narrow(
          ['户口性质', named('户口性质', archive.census_register)],
          ['户籍城市', asPlace(city, ' '), true],
        ),
        sheetRow([['户籍地址', archive.permanent_address, true]]),
      ],
    },
    {
      title: '工资卡信息',
      note: '（请填写本人本市开户的银行卡信息）',
      rows: [
        sheetRow([['银行名称', card?.bank_name], ['工资卡开户行', card?.bank_card_deposit_bank]]), // prettier-ignore
        sheetRow([['工资卡卡号', card?.bank_card_no, true]]),
      ],
    },
    {
      title: '社保公积金信息',
      note: '（请填写本人本市社保账号和公积金账号）',
      rows: [
        sheetRow([
          ['个人社保账号', social?.personal_social_security_account],
          ['个人公积金账号', social?.personal_provident_fund_account],
        ]),
      ],
    },
    {
      title: '联系信息',
      rows: [
        sheetRow([['手机号码', archive.mobile], ['个人邮箱', archive.mailbox]]), // prettier-ignore
        sheetRow([['QQ号', archive.qq], ['微信号', archive.wechat_number]]), // prettier-ignore
        sheetRow([['现居住地', archive.current_address, true]]),
        sheetRow([['紧急联系人', archive.urgent_contact], ['紧急联系人联系方式', archive.urgent_contact_number]]), // prettier-ignore
      ],
    },
  ]
  // An `is_so_far` of 1 wins over any end date, so the cell then reads 至今.
  const period = (what: string): Column[] => [
    [`${what}开始时间`, (one: Entry) => one.start_date],
    [`${what}结束时间`, (one: Entry) => (Number(one.is_so_far) === 1 ? '至今' : one.end_date)],
  ]
  // sheetList fills the eight columns only with four to eight headings. The five of education get
  // spans 1, 1, 2, 2, 2, and the six of work 1, 1, 1, 1, 2, 2.
  return [
    ...parts,
    ...records('教育经历', '（请从最高学历填起）', archive.staffEducation, [
      ...period('教育'),
      ['毕业院校', (one) => one.school],
      ['毕业专业', (one) => one.major],
      ['学历', (one) => named('学历', one.education!)],
    ]),
    ...records('工作经历', '（请从最近工作经历填起，应届毕业生可不填写）', archive.staffWork, [
      ...period('工作'),
      ['工作单位', (one) => one.work_unit],
      ['职务', (one) => one.job],
      ['证明人', (one) => one.witness],
      ['证明人联系电话', (one) => one.witness_phone],
    ]),
    ...records('家庭情况', '（请填写家庭情况）', archive.staffFamily, [
      ['成员姓名', (one) => one.full_name],
      ['关系', (one) => one.self_relation],
      ['电话', (one) => one.telephone],
      ['工作单位', (one) => one.work_unit],
      ['任职职位', (one) => one.take_office],
    ]),
    ...records('培训经历', '（请从最近培训经历填起）', archive.staffTraining, [
      ...period('培训'),
      ['培训名称', (one) => one.training_name],
      ['培训单位', (one) => one.training_unit],
      ['所获证书', (one) => one.training_certificate_name],
    ]),
  ]
}

/**
 * Taken from the parameter of sheetList, so that headings and values keep the shape it expects.
 */
type Column = Parameters<typeof sheetList<Entry>>[0][number]
/**
 * Returns a list of no or one part, which the caller spreads; an absent or empty list thus leaves
 * no title behind.
 */
const records = (
  title: string,
  note: string,
  entries: readonly Entry[] = [],
  columns: readonly Column[],
): SheetPart[] => (entries.length ? [{ title, note, rows: sheetList(columns, entries) }] : [])
