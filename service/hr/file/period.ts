/*
 * Describes a span of dates for records and refuses one that ends before it starts.
 */
import { refuse } from '../../frame.ts'
import { orDate } from '../../input.ts'

/** From when until when something lasted. */
export const period = { start_date: orDate, end_date: orDate }
/**
 * Passes where either date is empty, and where both are the same day.
 */
export function inOrder({ start_date, end_date }: { start_date: string; end_date: string }) {
  if (start_date && end_date && start_date > end_date) refuse('开始时间不能大于结束时间')
}
