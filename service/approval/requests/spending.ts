/*
 * Describes four requests about goods and money: purchase, requisition, expense and payment. The
 * declared fields parse what was sent, then read turns it into captioned lines, optional rows of
 * details and, except for requisition, a condition with the amount. The first three carry rows of
 * items and refuse an empty list; payment has a single sum instead. Totals of rows are worked out
 * here, so the form has no field for them.
 */
import { array, object } from 'valibot'
import { refuse } from '../../frame.ts'
import { ids, json, moment, num, orNum, orText, text } from '../../input.ts'
import { ApprovalType } from '../codes.ts'
import { requestType } from './request.ts'

/**
 * Ids follow the position from 1, so reordering the names changes what a condition on the type
 * matches.
 */
const PURCHASE_TYPES = ['办公用品', '电子设备', '办公家具', '服务采购', '其他'].map((name, index) => ({
  id: index + 1,
  name,
}))
const PAYEES: Record<number, string> = { 1: '对公', 2: '对私' }
const WAYS: Record<number, string> = { 1: '支票', 2: '贷记', 3: '电汇', 4: '现金', 5: '银行卡', 6: '其他' }
const yesNo = (value: number) => (value ? '是' : '否')
/**
 * Text for reading, such as '1194.00' for 1194; conditions get the bare number.
 */
const money = (value: number) => value.toFixed(2)

/** Rows of items; there is always one, and all that counts is filled in. */
const rows = <T>(items: T[]) => (items.length ? items : refuse('请填写明细'))
/**
 * Rounds to cents, as floats stray: three times 0.1 adds up to 0.30000000000000004 and comes out
 * as 0.3.
 */
const sum = (values: number[]) => Math.round(values.reduce((all, value) => all + value, 0) * 100) / 100

export const purchase = requestType({
  type: ApprovalType.purchase,
  call: 'sendPurchase',
  fields: {
    purchase_reason: text,
    purchase_code: text,
    use_time: moment,
    purchase_type: text,
    remarks: orText(),
    items: json(array(object({ name: text, number: num, unit: text, price: num }))),
    relation_approval: ids,
  },
  settings: () => ({ purchase_type: PURCHASE_TYPES }),
  read(form) {
    const items = rows(form.items)
    // Two screens at 3299 and two brackets at 129 make 6598 + 258 = 6856, shown as '6856.00'.
    const amount = sum(items.map(({ number, price }) => number * price))
    // The form sends the name, while the condition holds the id: '电子设备' becomes 2. A name outside
    // the list gives ''.
    const type = PURCHASE_TYPES.find((one) => one.name === form.purchase_type)?.id ?? ''
    return {
      condition: { amount, type },
      lines: [
        ['purchase_reason', '申请事由', form.purchase_reason],
        ['purchase_code', '项目名称及编码', form.purchase_code],
        ['use_time', '预计使用时间', form.use_time],
        ['purchase_type', '采购类型', form.purchase_type],
        ['amount', '总价格（元）', money(amount)],
        ['remarks', '备注', form.remarks],
      ],
      details: {
        amount: money(amount),
        approve_attr: items.map((item) => [
          ['名称', item.name],
          ['数量', item.number],
          ['单位', item.unit],
          ['单价', item.price],
        ]),
      },
      related: form.relation_approval,
    }
  },
})

/**
 * Goods without prices: there is nothing to add up, so it returns no condition.
 */
export const requisition = requestType({
  type: ApprovalType.requisition,
  call: 'sendConsuming',
  fields: {
    consuming_use: text,
    consuming_info: orText(),
    items: json(array(object({ name: text, number: num, unit: text, consuming_code: text }))),
    relation_approval: ids,
  },
  read: (form) => ({
    lines: [
      ['consuming_use', '物品用途', form.consuming_use],
      ['consuming_info', '领用详情', form.consuming_info],
    ],
    details: {
      approve_attr: rows(form.items).map((item) => [
        ['物品名称', item.name],
        ['数量', item.number],
        ['单位', item.unit],
        ['项目名称及编码', item.consuming_code],
      ]),
    },
    related: form.relation_approval,
  }),
})

export const expense = requestType({
  type: ApprovalType.expense,
  call: 'sendReimburse',
  fields: {
    remarks: orText(),
    items: json(
      array(
        object({
          reimburse_user: text,
          reimburse_money: num,
          reimburse_type: text,
          reimburse_attr: text,
          reimburse_code: text,
          reimburse_info: orText(),
        }),
      ),
    ),
    relation_approval: ids,
  },
  read(form) {
    const items = rows(form.items)
    // Rows of 438 for 交通费 and 756 for 住宿费 give 1194, and the line of types reads '交通费、住宿费'. The
    // Set names a type once however many rows have it.
    const amount = sum(items.map((item) => item.reimburse_money))
    return {
      condition: { amount },
      lines: [
        ['reimburse_type', '报销类别', [...new Set(items.map((item) => item.reimburse_type))].join('、')],
        ['amount', '总报销金额（元）', money(amount)],
        ['remarks', '备注', form.remarks],
      ],
      details: {
        amount: money(amount),
        approve_attr: items.map((item) => [
          ['报销人', item.reimburse_user],
          ['报销金额(元)', item.reimburse_money],
          ['报销类别', item.reimburse_type],
          ['费用归属部门', item.reimburse_attr],
          ['项目编码', item.reimburse_code],
          ['费用明细', item.reimburse_info],
        ]),
      },
      related: form.relation_approval,
    }
  },
})

/**
 * The total is taken as sent, since there are no rows to add up.
 */
export const payment = requestType({
  type: ApprovalType.payment,
  call: 'sendPaying',
  fields: {
    reason: text,
    expend: text,
    code: text,
    is_advance: num,
    is_invoice: num,
    advance_money: orNum(),
    all_money: num,
    pay_time: moment,
    pay_type: num,
    pay_way: num,
    account: text,
    remarks: orText(),
    relation_approval: ids,
  },
  // Anything but 0 in is_advance means yes; with 0 the advance stays blank even if a sum came
  // along. Payee and way must be keys of their tables, or the request is refused: 1 and 3 read
  // '对公' and '电汇'.
  read: (form) => ({
    condition: { amount: form.all_money, is_advance: form.is_advance },
    lines: [
      ['reason', '付款理由', form.reason],
      ['expend', '支出/费用归属部门', form.expend],
      ['code', '项目编码', form.code],
      ['is_advance', '是否垫资', yesNo(form.is_advance)],
      ['is_invoice', '是否存在发票', yesNo(form.is_invoice)],
      ['advance_money', '垫款金额', form.is_advance ? money(form.advance_money) : ''],
      ['all_money', '付款总额', money(form.all_money)],
      ['pay_time', '支付日期', form.pay_time],
      ['pay_type', '支付对象', PAYEES[form.pay_type] ?? refuse('请选择支付对象')],
      ['pay_way', '付款方式', WAYS[form.pay_way] ?? refuse('请选择付款方式')],
      ['account', '账户信息', form.account],
      ['remarks', '备注', form.remarks],
    ],
    related: form.relation_approval,
  }),
})
