import { showOver } from '@/kit/dialogs/overlay.ts'

/** A day that is no usual one. */
export interface LegalHolidayDay {
  /** The digits of the date. */
  date: string | number
  /** 1 is a holiday itself. */
  holiday_legal: number
  /** 2 and 3 are days that are free, or worked, because of one. */
  holiday_value: number
  holiday_value_cn: string
  holiday_or_cn: string
}

/** What the calendar says of each day, by its date. */
export const tagsOf = (days: readonly LegalHolidayDay[]): ReadonlyMap<string, string> =>
  new Map(
    days.flatMap(({ date, holiday_legal, holiday_value, holiday_value_cn, holiday_or_cn }) => {
      const isMoved = [2, 3].includes(Number(holiday_value))
      if (!isMoved && Number(holiday_legal) !== 1) return []
      const day = String(date).replace(/^(\d{4})(\d\d)/, '$1-$2-')
      return [[day, isMoved ? holiday_value_cn : holiday_or_cn]]
    }),
  )

/** Shows which days are free or worked by law. */
export const showHolidays = () => showOver(() => import('./HolidayCalendar.vue'), {})
