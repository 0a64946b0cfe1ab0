/*
 * Asks for a purchase, with its items in rows and a total below them. The type is chosen by its
 * value but sent by its name, so `restore` and `payload` translate in opposite directions through
 * the same options. The rows likewise are an array in the form and JSON text when sent. The flow
 * is chosen by the total and the type.
 */
import type { Id } from '@bridge'
import { choice, dateTime, type Field, notes, number, rows, text, totalOf } from '@/kit/form/fields.ts'
import { sendPurchase } from '../api.ts'
import { mustHave } from '../form/must-have.ts'
import { requestForm } from '../form/request-form.ts'
import { ApprovalType } from '../kinds.ts'
import { related } from '../related/related.ts'
import { optionsFrom } from '../form/options.ts'
import { firstRow, restoreRows, itemsAsText } from './items.ts'

interface Item {
  name: string
  number: Id
  unit: string
  price: Id
}
interface Purchase {
  purchase_reason: string
  purchase_code: string
  use_time: string
  /** Sent by its name. */
  purchase_type: Id
  items: Item[]
  remarks: string
  relation_approval: string
}

const itemFields: Field<Item>[] = [
  text('name', '名称', { required: '请填写采购名称' }),
  number('number', '数量', { required: '请填写采购数量' }),
  text('unit', '单位', { required: '请填写采购单位' }),
  number('price', '单价', { required: '请填写采购单价' }),
]
/**
 * Both parts may be text and are converted: 3 at 12.5 gives 37.5, and a row with a blank number or
 * price adds 0.
 */
const cost = ({ number, price }: Item) => Number(number) * Number(price)
const must = { required: true }

export const purchase = requestForm<Purchase>({
  type: ApprovalType.purchase,
  name: '采购',
  defaults: () => ({
    purchase_reason: '',
    purchase_code: '',
    use_time: '',
    purchase_type: '',
    items: firstRow(itemFields),
    remarks: '',
    relation_approval: '',
  }),
  // Built from the filling, because the options for the type come from the settings.
  fields: (filling) =>
    mustHave(filling, [
      text('purchase_reason', '申请事由', must),
      text('purchase_code', '项目名称及编码', must),
      dateTime('use_time', '预计使用时间', { ...must, placeholder: '请选择时间' }),
      choice('purchase_type', '采购类型', optionsFrom(filling.settings.purchase_type), {
        ...must,
        placeholder: '请点击选择',
      }),
      rows('items', '采购明细', itemFields, {
        more: '增加明细',
        total: { label: '总价格（元）', of: cost },
        hint: () => '如需采购多种产品，请点击“增加明细”',
      }),
      notes('remarks', '备注'),
      related('relation_approval', '关联审批单', { wide: true }),
    ]),
  // Undoes the payload. The stored name is looked up among the options and replaced by its value,
  // so that the choice shows it; a name that isn't found stays as it is.
  restore({ record, settings }) {
    restoreRows(record, itemFields)
    const type = optionsFrom(settings.purchase_type).find(({ label }) => label === record.purchase_type)
    record.purchase_type = (type?.value as Id | undefined) ?? record.purchase_type
  },
  // Uses the type's value, while the payload uses its name.
  flow: ({ record }) => ({ amount: totalOf(record.items, cost), type: record.purchase_type }),
  // Builds a new object, so the open form keeps its rows and the type's value. The match is
  // strict, so the record must hold the value just as the option has it; a type without an option
  // goes out unchanged.
  payload: ({ record, settings }) => ({
    ...itemsAsText(record),
    purchase_type:
      optionsFrom(settings.purchase_type).find(({ value }) => value === record.purchase_type)?.label ??
      record.purchase_type,
  }),
  send: sendPurchase,
})
