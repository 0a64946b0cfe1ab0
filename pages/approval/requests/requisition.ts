/*
 * Describes the request for taking supplies: what they are for, a table of items, remarks and a
 * related approval. The rows are edited as a list, which itemsAsText converts for sending and
 * restoreRows brings back when an earlier record is opened.
 */
import type { Id } from '@bridge'
import { type Field, notes, number, rows, text } from '@/kit/form/fields.ts'
import { sendConsuming } from '../api.ts'
import { mustHave } from '../form/must-have.ts'
import { requestForm } from '../form/request-form.ts'
import { ApprovalType } from '../kinds.ts'
import { related } from '../related/related.ts'
import { firstRow, restoreRows, itemsAsText } from './items.ts'

interface Item {
  name: string
  number: Id
  unit: string
  consuming_code: string
}
interface Requisition {
  consuming_use: string
  items: Item[]
  consuming_info: string
  relation_approval: string
}

/**
 * The blank first row, the table and the restoring of rows all work from this list, so a column
 * added here reaches all three.
 */
const itemFields: Field<Item>[] = [
  text('name', '物品名称', { required: '请填写物品名称' }),
  number('number', '数量', { required: '请填写物品数量' }),
  text('unit', '单位', { required: '请填写物品单位' }),
  text('consuming_code', '项目名称及编码', { required: '请填写项目名称及编码' }),
]

export const requisition = requestForm<Requisition>({
  type: ApprovalType.requisition,
  name: '领用',
  defaults: () => ({
    consuming_use: '',
    items: firstRow(itemFields),
    consuming_info: '',
    relation_approval: '',
  }),
  fields: (filling) =>
    mustHave(filling, [
      text('consuming_use', '物品用途', { required: true, wide: true }),
      rows('items', '物品明细', itemFields, { more: '增加明细' }),
      notes('consuming_info', '领用详情', { max: 800, placeholder: '请输入备注' }),
      related('relation_approval', '关联审批单', { wide: true }),
    ]),
  restore: ({ record }) => restoreRows(record, itemFields),
  // Written after the spread, so the top-level consuming_code goes out empty whatever itemsAsText
  // returns; the codes people fill in belong to the rows.
  payload: ({ record }) => ({ ...itemsAsText(record), consuming_code: '' }),
  send: sendConsuming,
})
