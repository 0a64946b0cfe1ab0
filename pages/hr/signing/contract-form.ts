/*
 * Builds the fields of the windows in which contracts are made from a template, for one person or
 * for many with a sheet. Title, type, period and sheet come from small generic makers, so that
 * ContractForm and the larger TemplateContractForm can share them. The blanks of a template are
 * edited under the keys that blankOf gives, and filled() reads them back from the same keys. The
 * sheet's input learns its template, blanks and people through SheetAbout.
 */
import type { Id } from '@bridge'
import { type FunctionalComponent, h } from 'vue'
import { date, type Field, own, people, person, shown, text, yesNo } from '@/kit/form/fields.ts'
import { type OrgMember, pickOrganization } from '@/kit/organization/organization.ts'
import { isOpenEnded } from '../file/contract.ts'
import SheetInput from './SheetInput.vue'
import type { ContractFillKey, ContractTemplate, EsignFillSheet } from './templates.ts'

type ContractType = ContractTemplate['contract_type']

/** What is settled for a contract, or for all that go out together. */
export interface ContractForm {
  doc_title: string
  contract_type_name: string
  contract_start_time: string
  contract_end_time: string
  is_expiration_reminder: Id
  sheet: EsignFillSheet | ''
}

const title = <F extends ContractForm>(more: Partial<Field<F>>) =>
  text<F>('doc_title', '合同标题', { required: '请输入合同标题', ...more })
const type = <F extends ContractForm>() => shown<F>('contract_type_name', '合同类型')
/**
 * An open-ended type gets no end date at all, so contract_end_time has neither an input nor a
 * required check then.
 */
const period = <F extends ContractForm>(contract_type: ContractType, until: string): Field<F>[] => [
  date<F>('contract_start_time', '合同开始日期', { required: '请选择日期' }),
  ...(isOpenEnded({ contract_type })
    ? []
    : [
        date<F>('contract_end_time', until, {
          required: '请选择日期',
          // The days are compared as strings, which follows the calendar only while both are
          // written year first and padded. Equal days are refused too: 2024-05-01 to 2024-05-01
          // gives the message, 2024-05-02 as the end passes. An empty day is left to required.
          check: (end, { contract_start_time: start }) =>
            end && start && start >= String(end) ? '合同开始日期不能大于截止日期' : undefined,
        }),
      ]),
]

/** What a sheet is made and read for. */
export interface SheetAbout<F> {
  template: Pick<ContractTemplate, 'template_id' | 'customer_contract_company_id'>
  /** With what stands in them so far. */
  keys(form: F): ContractFillKey[]
  /**
   * Takes the form because the people may be chosen in the same window; sendContracts ignores it
   * and gives a fixed list.
   */
  staff_ids(form: F): readonly Id[]
  note: string
}
const sheet = <F extends ContractForm>(about: SheetAbout<F>, missing: string) => {
  // Wraps SheetInput so that about reaches it beside what comes in attrs. Each call makes a new
  // component type, which Vue mounts afresh instead of updating, so building the fields again on
  // each render would lose what the input holds.
  const control: FunctionalComponent = (_, { attrs }) => h(SheetInput, { ...attrs, about } as never)
  // h() hands attrs on already; without this Vue would merge class, style and listeners into the
  // root once more.
  control.inheritAttrs = false
  return own(control)<F>('sheet', '合同填充', { required: missing, wide: true })
}

/** Of one template for many employees, whose values come in a sheet. */
export const batchFields = (
  contract_type: ContractType,
  about: SheetAbout<ContractForm>,
  missing: string,
): Field<ContractForm>[] => [
  title({ wide: true }),
  type(),
  yesNo('is_expiration_reminder', '是否到期提醒'),
  ...period<ContractForm>(contract_type, '合同结束日期'),
  sheet(about, missing),
]

/** What the window holds, in which one contract is filled in, or many are with a sheet. */
export interface TemplateContractForm extends ContractForm {
  participants_in_type: Id
  is_disable_download: Id
  is_check: Id
  initiator_auto_sign: Id
  company: string
  staff_id: Id
  depart_name: string
  staff_ids: Id[]
  staff_names: string[]
  /** What stands in the blanks, each below a name of its own. */
  [blank: `key_${string}`]: string
}
export const isSignedOnly = ({ participants_in_type }: Pick<TemplateContractForm, 'participants_in_type'>) =>
  Number(participants_in_type) === 1

export const basicFields = (
  contract_type: ContractType,
  /** A renewal tells itself whether somebody is reminded of its end. */
  renews: boolean,
): Field<TemplateContractForm>[] => [
  title<TemplateContractForm>({
    // An empty title passes here and is caught by required; 20 characters pass, 21 don't.
    check: (value) => (String(value).length > 20 ? '标题长度在 1 到 20 个字符' : undefined),
  }),
  type<TemplateContractForm>(),
  ...period<TemplateContractForm>(contract_type, '合同截止日期'),
  shown<TemplateContractForm>('participants_in_type', '乙方签署类型', {
    show: (form) => (isSignedOnly(form) ? '仅签署' : '填写和签署'),
  }),
  shown('company', '发起方（企业）'),
  yesNo('is_expiration_reminder', '是否到期提醒', { disabled: () => !renews }),
  yesNo('is_disable_download', '是否关闭员工下载合同'),
  yesNo<TemplateContractForm>('is_check', '审核后发送短信', {
    when: isSignedOnly,
    wide: true,
    hint: () => '开启状态：发起合同暂不发送短信给员工，审核后点击发送按钮，发送短信',
  }),
  yesNo('initiator_auto_sign', '企业自动盖章', {
    wide: true,
    hint: () => '开启状态：员工签署完成后自动盖章；关闭状态：需要点击【企业盖章】按钮手动盖章',
  }),
]

/** The columns that somebody's contract has nothing from; name and number stand before them. */
export const blanksIn = ({ header, list, reasons }: EsignFillSheet) =>
  header.filter(
    (_, column) => column > 1 && list.some((cells, at) => !reasons?.[at] && !cells[column]?.trim()),
  )

/**
 * The prefix keeps a blank apart from the form's own fields: a key doc_title becomes
 * key_doc_title.
 */
export const blankOf = ({ key }: ContractFillKey) => `key_${key}` as const
/**
 * Gives copies, so the keys passed in stay as they were; a blank that the form lacks becomes ''.
 */
export const filled = (keys: readonly ContractFillKey[], form: TemplateContractForm): ContractFillKey[] =>
  keys.map((one) => ({ ...one, value: form[blankOf(one)] ?? '' }))

/** Two colleagues may have one name. */
const withNumber = (people: OrgMember[]) =>
  people.map(({ staff_id, real_name, mobile }) => ({
    staff_id,
    real_name: mobile ? `${real_name}(${mobile})` : real_name,
  }))
const parties = { kind: 'people', title: '选择参与方' } as const

/**
 * Only the first blank, at 0, carries the heading 填充合同内容, so it stands once above them all.
 */
export const oneFields = (keys: readonly ContractFillKey[]): Field<TemplateContractForm>[] => [
  person('staff_id', '参与方', {
    named: 'depart_name',
    required: '请选择参与方',
    async pick(people) {
      const picked = await pickOrganization({ ...parties, selected: { people: [...people] } })
      // Where nobody is picked, the empty result goes back as it is, and withNumber isn't run on
      // it.
      return picked && withNumber([picked])
    },
  }),
  ...keys.map((one, at) =>
    text<TemplateContractForm>(blankOf(one), one.name, at ? {} : { heading: '填充合同内容' }),
  ),
]
export const manyFields = (
  template: SheetAbout<TemplateContractForm>['template'],
  keys: SheetAbout<TemplateContractForm>['keys'],
): Field<TemplateContractForm>[] => [
  people('staff_ids', '参与方(员工)', {
    named: 'staff_names',
    wide: true,
    async pick(people) {
      const asked = { ...parties, multiple: true, selected: { people: [...people] } } as const
      const picked = await pickOrganization(asked)
      return picked && withNumber(picked)
    },
  }),
  sheet<TemplateContractForm>(
    {
      template,
      keys,
      // Reads the choice of the field above at the time of the call, not when the fields are
      // built.
      staff_ids: (form) => form.staff_ids,
      note: '请操作选择员工“参与方(员工)”后，下载合同后模板填写信息更方便，当然您也可以直接下载模板填写。请将下载的“模板”填写完整后，再上传。（一次最多发起100名员工）',
    },
    '请选择参与方信息',
  ),
]
