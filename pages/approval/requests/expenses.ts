/*
 * Claims expenses in rows, with remarks and a related approval beside them. The same `itemFields`
 * draw the rows, make the first blank one and refill a record that comes back without any. While
 * the form is open the rows are an array; they become JSON text only in the payload.
 */
import type { Id } from '@bridge'
import { type Field, notes, number, rows, text, totalOf } from '@/kit/form/fields.ts'
import { sendReimburse } from '../api.ts'
import { requestForm } from '../form/request-form.ts'
import { ApprovalType } from '../kinds.ts'
import { related } from '../related/related.ts'
import { firstRow, restoreRows, itemsAsText } from './items.ts'

interface Item {
  reimburse_user: string
  reimburse_money: Id
  reimburse_type: string
  reimburse_attr: string
  reimburse_code: string
  reimburse_info: string
}
interface Expenses {
  items: Item[]
  remarks: string
  relation_approval: string
}

const itemFields: Field<Item>[] = [
  text('reimburse_user', '报销人', { required: '请填写报销人' }),
  number('reimburse_money', '报销金额(元)', { required: '请填写报销金额(元)' }),
  text('reimburse_type', '报销类别', { required: '请填写报销类别' }),
  text('reimburse_attr', '费用归属部门', { required: '请填写费用归属部门' }),
  text('reimburse_code', '项目编码', { required: '请填写项目编码' }),
  notes('reimburse_info', '费用明细', { max: 800 }),
]
/**
 * Amounts may be held as text, so they become numbers before they are added; a blank one counts as
 * 0.
 */
const cost = ({ reimburse_money }: Item) => Number(reimburse_money)

export const expenses = requestForm<Expenses>({
  type: ApprovalType.expense,
  name: '报销',
  defaults: () => ({ items: firstRow(itemFields), remarks: '', relation_approval: '' }),
  fields: [
    rows('items', '报销明细', itemFields, {
      more: '增加报销明细',
      total: { label: '总价格（元）', of: cost },
    }),
    notes('remarks', '备注'),
    related('relation_approval', '关联审批单', { wide: true }),
  ],
  restore: ({ record }) => restoreRows(record, itemFields),
  // Uses the same `cost` as the total under the rows, so the flow is chosen by the amount that the
  // person sees.
  flow: ({ record }) => ({ amount: totalOf(record.items, cost) }),
  payload: ({ record }) => itemsAsText(record),
  send: sendReimburse,
})
