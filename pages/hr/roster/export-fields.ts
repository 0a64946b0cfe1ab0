import type { FieldTitle } from './api.ts'

/** What an export can hold of everybody, in the order in which it usually does. */
const USUAL =
  'code 工号 real_name 姓名 name_used_before 曾用名 english_name 英文名 depart_ame 部门 job_name 职务 post_name 岗位 ' +
  'mobile 手机号码 id_card 证件号码 work_area 工作城市 work_location 工作地点 customer_contract_company_id 合同公司 ' +
  'employee_type 工作性质 employee_status 员工状态 entry_time 入职日期 si_ling 司龄 probation_type 试用期 ' +
  'to_formal_time 转正日期 dimission_time 离职日期 id_card_validity 证件有效日期 sex 性别 age 年龄 birth 出生日期 ' +
  'birth_lunar 是否农历生日 marriage 是否已婚 bred 是否已育 nation 民族 face 政治面貌 native_place 籍贯 ' +
  'census_register_area 户籍城市 census_register 户口性质 permanent_address 户籍地址 first_working_time 参加工作时间 ' +
  'qq QQ号 wechat_number 微信号 mailbox 个人邮箱 work_phone 工作电话 work_mailbox 工作邮箱 current_address 现居住地 ' +
  'bank_card_no 工资卡卡号 bank_name 银行名称 bank_card_deposit_bank 工资卡开户行 bank_card_opening_city 工资卡开户城市 ' +
  'personal_social_security_account 个人社保账号 personal_provident_fund_account 个人公积金账号 ' +
  'urgent_contact 紧急联系人姓名 urgent_contact_number 紧急联系人电话 education 最高学历 school 毕业院校 ' +
  'c_company_ame 合同签约公司 contract_no 现合同编号 contract_type 现合同类型 start_date 现合同开始日期 ' +
  'end_date 现合同结束日期 contract_period 现合同期限 contract_signing_date 现合同签订日期 remarks_job 备注 ' +
  'education_type 学历情况 education_full_time 是否全日制 education_major 专业'

export interface ExportField extends FieldTitle {
  ticked: boolean
}
/** The fields of an export in their order, and those that it leaves out. */
export interface ExportFields {
  chosen: ExportField[]
  left: ExportField[]
}
export type Side = keyof ExportFields

const unticked = ({ field, title }: FieldTitle): ExportField => ({ field, title, ticked: false })

export const usualFields = (): ExportFields => {
  const words = USUAL.split(' ')
  const chosen = words.flatMap((field, at) => (at % 2 ? [] : unticked({ field, title: words[at + 1]! })))
  return { chosen, left: [] }
}

/** The company has these fields of its own now: nothing is there twice, and nothing gets lost. */
export function know(fields: ExportFields, own: readonly FieldTitle[]) {
  const usual = usualFields().chosen
  const known = new Map([...usual, ...own].map((one) => [one.field, one]))
  for (const side of ['chosen', 'left'] as const)
    fields[side] = fields[side].filter(({ field }) => known.delete(field))
  fields.left.push(...[...known.values()].map(unticked))
}

/** Moves what is ticked to the end of the other side; false when nothing is. */
export function moveTicked(fields: ExportFields, from: Side): boolean {
  const moved = fields[from].filter(({ ticked }) => ticked)
  fields[from] = fields[from].filter(({ ticked }) => !ticked)
  fields[from === 'chosen' ? 'left' : 'chosen'].push(...moved.map(unticked))
  return moved.length > 0
}

export const matching = (fields: readonly ExportField[], text: string) =>
  fields.filter(({ title }) => title.toLowerCase().includes(text.trim().toLowerCase()))

/** Puts a field in front of another, or at the end. */
export function place(fields: ExportFields, moved: string, to: Side, before?: string) {
  const from = fields.chosen.some(({ field }) => field === moved) ? 'chosen' : 'left'
  const at = fields[from].findIndex(({ field }) => field === moved)
  if (at < 0 || moved === before) return
  const [one] = fields[from].splice(at, 1)
  const next = fields[to].findIndex(({ field }) => field === before)
  fields[to].splice(next < 0 ? fields[to].length : next, 0, from === to ? one! : unticked(one!))
}
