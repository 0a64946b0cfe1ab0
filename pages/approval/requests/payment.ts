/*
 * Asks for a payment: its reason, cost bearer, amounts, date, payee and account. One constant list
 * of fields both draws the form and provides its starting values, as nothing in it depends on
 * settings. The amount paid in advance is asked only after 是.
 */
import type { Id } from '@bridge'
import { choice, dateTime, type Field, notes, number, text, valuesOf } from '@/kit/form/fields.ts'
import { sendPaying } from '../api.ts'
import { requestForm } from '../form/request-form.ts'
import { ApprovalType } from '../kinds.ts'
import { related } from '../related/related.ts'

interface Payment {
  reason: string
  expend: string
  code: string
  is_advance: Id
  is_invoice: Id
  advance_money: Id
  all_money: Id
  pay_time: string
  pay_type: Id
  pay_way: Id
  account: string
  remarks: string
  relation_approval: string
}

const YES_NO = [
  { value: 1, label: '是' },
  { value: 0, label: '否' },
]
/**
 * The values follow from the position: 对公 is 1 and 对私 is 2. Another order would change what is
 * sent.
 */
const PAYEES = ['对公', '对私'].map((label, index) => ({ value: index + 1, label }))
/**
 * Numbered the same way, from 支票 as 1 to 其他 as 6, so a new way belongs at the end.
 */
const WAYS = ['支票', '贷记', '电汇', '现金', '银行卡', '其他'].map((label, index) => ({
  value: index + 1,
  label,
}))
const must = { required: true }

const fields: Field<Payment>[] = [
  notes('reason', '付款理由', { ...must, max: 800 }),
  text('expend', '支出/费用归属部门', must),
  text('code', '项目编码', must),
  choice('is_advance', '是否垫资', YES_NO, must),
  choice('is_invoice', '是否存在发票', YES_NO, must),
  number('advance_money', '垫款金额', { ...must, when: ({ is_advance }) => Number(is_advance) === 1 }),
  number('all_money', '付款总额', must),
  dateTime('pay_time', '支付日期', must),
  choice('pay_type', '支付对象', PAYEES, must),
  choice('pay_way', '付款方式', WAYS, must),
  notes('account', '账户信息', { ...must, max: 800 }),
  notes('remarks', '备注'),
  related('relation_approval', '关联审批单', { wide: true }),
]

export const payment = requestForm<Payment>({
  type: ApprovalType.payment,
  name: '付款申请',
  // Read from the fields themselves, so a field added to the list gets its starting value too.
  defaults: () => valuesOf(fields),
  fields,
  // The flow goes by the total and by whether money was advanced, not by the advanced amount.
  flow: ({ record }) => ({ amount: record.all_money, is_advance: record.is_advance }),
  send: sendPaying,
})
