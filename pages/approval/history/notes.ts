/**
 * Headings with fixed texts on how monthly counts and balances are reckoned.
 */
const MONTH = '月份按申请人提交申请的时间计算。'
const AGAIN = '被拒绝、已撤销或被退回的申请不计入，已扣的额度会退还。'

export const monthNotes = [
  ['本月考勤有异常', `${MONTH}考勤数据保留6个月，以考勤报表为准。`],
  ['本月请假几次', `${MONTH}${AGAIN}`],
  ['某假余额几天', `提交申请后的剩余额度。${AGAIN}`],
] as const
