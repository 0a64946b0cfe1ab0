/*
 * Describes two form templates and some extra fields for the going-out form as plain data, and
 * writes them into the approval kinds of the first company. The small helpers build field
 * definitions, choices and formulas; conditions and formulas refer to fields by their `vModel`.
 * `designedForms` saves a template when its id isn't taken yet and adds extra fields where a kind
 * has no custom ones, so running it again leaves stored settings alone.
 */
import type { House } from '../house.ts'
import { NUMBERS_FROM } from '../numbers.ts'
import type { Approvals } from './approvals.ts'
import { ApprovalType, Method } from './codes.ts'
import { type FieldDefinition, type ApprovalKind, OWNER, type Way } from './kinds.ts'

/** What the company has designed for itself. Nobody here changes it, so it stands there from the start. */

const leader = { title: '直属上级', method: Method.inTurn, who: [{ is: 'leader' as const, level: 1 }] }
/**
 * Has no condition, and both templates list it after the way that has one.
 */
const byLeader: Way = { when: [], steps: [leader], copies: [] }

/**
 * `more` is spread last and can therefore override what comes before it.
 */
const field = (vModel: string, label: string, tag: string, more: Partial<FieldDefinition> = {}) => ({
  vModel,
  label,
  tag,
  ...more,
})
const must = { required: true }
/**
 * The value of a choice is its label, and its id is the position. A condition compares with the
 * label, so renaming 跨市 here means renaming it in the ways of the form too.
 */
const options = (...labels: string[]) => ({
  options: labels.map((label, id) => ({ id, label, value: label })),
})
/**
 * Two levels: each key becomes a branch, and its strings become the leaves below it.
 */
const tree = (branches: Record<string, string[]>) => ({
  options: Object.entries(branches).map(([label, leaves]) => ({
    label,
    children: leaves.map((leaf) => ({ label: leaf })),
  })),
})
/**
 * Strings made up of word characters become references to fields, the rest stays as it is.
 * `of('amount', '÷', 'people')` gives `{ vModel: 'amount' }`, `'÷'`, `{ vModel: 'people' }`.
 * Constants must be passed as numbers, like 0.8 below: the string `'5'` would be taken for a
 * field.
 */
const of = (...expression: (string | number)[]) => ({
  expression: expression.map((part) =>
    typeof part === 'string' && /^\w+$/.test(part) ? { vModel: part } : part,
  ),
})

/**
 * What is missing from a kind here, such as company, type, id and icon, is added when it is saved.
 */
type Template = Pick<ApprovalKind, 'approval_name' | 'approval_describe' | 'approval_group_id'> & {
  ways: Way[]
  fields: FieldDefinition[]
}

/**
 * A trip marked 跨市 goes to the leader and then to `OWNER`. The key `where` has to match the
 * `vModel` of the field below.
 */
const car: Template = {
  approval_group_id: 4,
  approval_name: '用车',
  approval_describe: '因公使用公司车辆',
  ways: [
    { when: [{ key: 'where', is: 'one of', value: ['跨市'] }], steps: [leader, OWNER], copies: [] },
    byLeader,
  ],
  fields: [
    field('where', '用车范围', 'el-radio-group', { ...must, ...options('市内', '跨市') }),
    field('aim', '目的地', 'el-input', { ...must, placeholder: '请输入' }),
    field('day', '用车日期', 'el-date-picker', must),
    field('people', '乘车人数', 'el-input-number'),
    field('why', '用车事由', 'el-input', { ...must, type: 'textarea' }),
  ],
}

/** From this amount on the head of the company decides as well, and somebody whom the applicant picks. */
const LARGE = 5_000
/**
 * `at least` includes the limit, so 5000 itself already takes the longer way. The text of the
 * `rules` field names the amount in words and has to be changed together with `LARGE`.
 */
const event: Template = {
  approval_group_id: 3,
  approval_name: '活动经费',
  approval_describe: '团建、培训、会议等活动的预算申请',
  ways: [
    {
      when: [{ key: 'amount', is: 'at least', value: LARGE }],
      steps: [leader, OWNER, { title: '经费监督', method: Method.inTurn, who: [{ is: 'pick' }] }],
      copies: [{ is: 'personnel' }],
    },
    byLeader,
  ],
  fields: [
    field('rules', '经费说明', 'el-link', { linkText: '5000元及以上的活动由总经理审批' }),
    field('title', '活动名称', 'el-input', { ...must, placeholder: '请输入活动名称' }),
    field('sort', '活动类型', 'el-select', { ...must, ...options('团建', '培训', '会议', '其他') }),
    field('period', '活动时间', 'fc-date-duration', {
      ...must,
      calculationMode: true,
      format: 'yyyy-MM-dd HH:mm',
    }),
    field('entry', '报名日期', 'fc-date-duration', { type: 'daterange', format: 'yyyy-MM-dd' }),
    field('city', '活动城市', 'el-cascader', { type: 'city' }),
    field('account', '费用科目', 'el-cascader', {
      separator: '-',
      ...tree({ 员工福利: ['团队建设', '节日活动'], 市场费用: ['线下活动', '客户会议'] }),
    }),
    field('host', '承办部门', 'el-input', { type: 'depart' }),
    field('contact', '联系人', 'el-input', { ...must, type: 'contacts' }),
    field('phone', '联系电话', 'el-input', { type: 'mobile' }),
    field('guide', '领队身份证号', 'el-input', { type: 'idcard' }),
    field('needs', '所需支持', 'el-checkbox-group', options('场地', '设备', '餐饮', '车辆')),
    field('amount', '申请金额（元）', 'fc-amount', must),
    field('people', '参加人数', 'el-input-number', must),
    field('each', '人均费用（元）', 'fc-calculate', of('amount', '÷', 'people')),
    field('items', '费用明细', 'section', {
      type: 'default',
      layout: 'rowFormItem',
      rowType: 'layout',
      children: [
        field('what', '项目', 'el-input', must),
        field('count', '数量', 'el-input-number', must),
        field('price', '单价（元）', 'fc-amount', must),
        field('sum', '小计（元）', 'fc-calculate', of('count', '×', 'price')),
      ],
    }),
    field('why', '活动安排', 'el-input', { type: 'textarea' }),
    field('plan', '活动方案', 'el-upload', { type: 'upFlie' }),
    field('pictures', '场地照片', 'el-upload', { type: 'upImg' }),
    field('related', '关联审批单', 'el-link', { type: 'approval' }),
  ],
}
/**
 * The position decides the id: `car` is saved under `CAR_FORM`, `event` under `CAR_FORM + 1`. New
 * templates belong at the end, since another order would compare them with the stored ids of
 * others.
 */
const TEMPLATES = [car, event]

/** Below the fields of a standard form. */
const EXTRAS: Partial<Record<ApprovalType, FieldDefinition[]>> = {
  [ApprovalType.goingOut]: [
    field('way', '交通方式', 'el-radio-group', options('公共交通', '自驾', '公司车辆')),
    field('with', '同行同事', 'el-input', { type: 'contacts' }),
    field('distance', '往返里程（公里）', 'el-input-number'),
    field('allowance', '里程补贴（元）', 'fc-calculate', of('distance', '×', 0.8)),
  ],
}

export const CAR_FORM = NUMBERS_FROM.approval_templates

export function designedForms({ people }: House, { kinds }: Approvals) {
  // Without a company there is nothing to attach the forms to, and nothing is saved.
  const customer_id = people.companies()[0]?.customer_id
  if (!customer_id) return
  TEMPLATES.forEach(({ ways, fields, ...template }, index) => {
    const template_id = CAR_FORM + index
    // A stored template is left as it is, so later changes to the constants above don't reach a
    // company that already has it.
    if (kinds.find(customer_id, ApprovalType.template, template_id)) return
    const settings = { naming: {}, conditional: true, ways, template: { fields } }
    const own = { customer_id, approval_type: ApprovalType.template, template_id, icon: 'form' }
    kinds.save({ ...own, ...template, settings })
  })
  // Object keys come back as strings, hence `Number(type)`. The kind has to exist by now, because
  // its settings are read without a check.
  for (const [type, fields] of Object.entries(EXTRAS)) {
    const kind = kinds.find(customer_id, Number(type))!
    if (!kind.settings.custom_field)
      kinds.save({ ...kind, settings: { ...kind.settings, custom_field: { fields } } })
  }
}
