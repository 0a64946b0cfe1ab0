/*
 * Runs the dialog that changes a leave balance and converts its quantities. Whether
 * vacation_balance_id is given decides the title, whether the type is locked, and whether the
 * answer is added or edited. Loading fetches the types first, then the entry to adjust, whose
 * hours become the unit of this kind of leave. On the way out sentGrant clears the end date of
 * whatever is not an addition.
 */
import type { Id } from '@bridge'
import dayjs from 'dayjs'
import { askFields } from '@/kit/dialogs/ask-fields.ts'
import { mapReply } from '@/kit/form/record.ts'
import { choice, date, type Field, notes, number, type Option } from '@/kit/form/fields.ts'
import {
  addStaffVacationBalance,
  type BalanceDetail,
  BalanceType,
  type DetailQuery,
  editStaffVacationBalance,
  fetchStaffVacationBalanceAddForm,
  fetchStaffVacationBalanceEditForm,
  type SentGrant,
} from './api.ts'

type Unit = Pick<BalanceDetail, 'vacation_unit' | 'workingHours'>
const UNITS = { 1: '天', 2: '小时', 3: '半天' }

/** Hours as people type them for this kind of leave. */
export function quantityOf(hours: number, { vacation_unit, workingHours }: Unit): number {
  // Hours in one unit: with 8 working hours, 12 hours are 1.5 days or 3 half days. As workingHours
  // is a divisor, it must be above zero.
  const inOne = { 1: workingHours, 2: 1, 3: workingHours / 2 }[vacation_unit]
  // Four decimals at most, and Number drops trailing zeros: 10 hours of a 7.5 hour day give
  // 1.3333.
  return Number((hours / inOne).toFixed(4))
}

/**
 * The form holds the type as text, such as '1', while BalanceType has numbers.
 */
const isAddition = ({ balance_type }: SentGrant) => Number(balance_type) === BalanceType.addition
/** What goes out; only what is added can expire. */
export const sentGrant = (grant: SentGrant): SentGrant => ({
  ...grant,
  end_date: isAddition(grant) ? grant.end_date : '',
})

/** Adds to somebody's balance, takes from it, or adjusts what was added or taken. */
export async function askGrant({
  whose,
  name,
  unit,
  vacation_balance_id,
}: {
  whose: DetailQuery
  /** Of the kind of leave. */
  name: string
  unit: Unit
  /** What is adjusted; without it, something new. */
  vacation_balance_id?: Id
}) {
  // Filled by load after the fields are built, which is why the choice reads it through a
  // function.
  let types: Option[] = []
  async function load() {
    const choices = mapReply(await fetchStaffVacationBalanceAddForm(), ({ balance_type }) => {
      types = Object.entries(balance_type).map(([value, label]) => ({ value, label }))
      return { balance_type: types[0]?.value as string, issued_quantity: 1 }
    })
    // The types are needed for an adjustment too, as the locked field shows their labels. If they
    // failed to come, that reply is returned and the entry is not asked for.
    if (!vacation_balance_id || choices.code !== 200) return choices
    return mapReply(await fetchStaffVacationBalanceEditForm({ vacation_balance_id }), (grant) => ({
      ...grant,
      balance_type: String(grant.balance_type),
      issued_quantity: quantityOf(grant.issued_quantity, unit),
    }))
  }
  const fields: Field<SentGrant>[] = [
    choice('balance_type', name, () => types, { required: true, disabled: () => !!vacation_balance_id }),
    number('issued_quantity', `数量（${UNITS[unit.vacation_unit]}）`, {
      required: true,
      min: 0.1,
      hint: () => '修改时间最小0.1，清除假期需要创建一个减少',
    }),
    notes('reason', '理由', { required: '请输入理由' }),
    date('end_date', '过期日期', {
      placeholder: '请选择日期',
      when: isAddition,
      hint: () => '不填过期日期为永久有效',
    }),
  ]
  return askFields<SentGrant, unknown>({
    title: `${vacation_balance_id ? '调整' : '修改'}${name}余额`,
    keep: `balance.${whose.staff_id}.${whose.vacation_setting_id}.${vacation_balance_id ?? 'new'}`,
    onlyByButton: true,
    load,
    fields,
    // The quantity goes out in the unit it was typed in, not turned back into hours. Only a new
    // entry gets a start date, which is today.
    send(grant) {
      const sent = { ...whose, ...sentGrant(grant) }
      return vacation_balance_id
        ? editStaffVacationBalance({ ...sent, vacation_balance_id })
        : addStaffVacationBalance({ ...sent, start_date: dayjs().format('YYYY-MM-DD') })
    },
    ok: '操作成功',
  })
}
