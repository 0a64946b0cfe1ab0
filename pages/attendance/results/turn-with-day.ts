import { nextTick, onActivated, onDeactivated, watch } from 'vue'
import { nowUntilMidnight } from '@/core/time-label.ts'
import type { PagedList } from '@/kit/list/list.ts'

/**
 * Results until today go on with the calendar, for people leave their page open. `days` says what they begin with; days
 * that somebody has chosen himself stay.
 */
export function turnWithDay<Row, Query extends object>(
  list: PagedList<Row, Query>,
  days: (now: Date) => Partial<Query>,
) {
  const { pause, resume } = watch(nowUntilMidnight, (now, before) => {
    const begun = Object.entries(days(before)) as [keyof Query, unknown][]
    for (const query of [list.query, list.shown, list.initial])
      if (begun.every(([key, day]) => query[key] === day)) Object.assign(query, days(now))
    return list.renew()
  })
  // A page out of sight turns once somebody comes back to it, and it stands where he had left it.
  onDeactivated(pause)
  onActivated(() => void nextTick(resume))
}
