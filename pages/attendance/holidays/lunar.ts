import { getLunarDate } from 'chinese-days'
import dayjs from 'dayjs'

/** The month and day of the lunar calendar, such as "腊月廿九". */
export function lunarDay(day: Date) {
  const { isLeap, lunarMonCN, lunarDayCN } = getLunarDate(dayjs(day).format('YYYY-MM-DD'))
  return (isLeap ? '闰' : '') + lunarMonCN + lunarDayCN
}
