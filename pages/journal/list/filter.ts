import dayjs from 'dayjs'
import type { InjectionKey } from 'vue'
import type { JournalListRow } from '../api.ts'

/** What the lists are narrowed to; the frame owns it, and every list reads it. */
export interface JournalFilter {
  /** 0 for all templates. */
  journal_setting_id: number
  name: string
  start_time: string
  end_time: string
  staff_ids: number | ''
  is_read: boolean
}
export const everything = (): JournalFilter => ({
  journal_setting_id: 0,
  name: '',
  start_time: '',
  end_time: '',
  staff_ids: '',
  is_read: false,
})
export const fromData: InjectionKey<JournalFilter> = Symbol('fromData')

/** The ids of lists that aren't those of a template. */
export const Which = { received: '0', sent: '00', copied: '000' } as const

/** Unread journals, with those that were read among them where they stood: the newest first. */
export function withOpened<Row extends JournalListRow>(unread: Row[], opened: readonly Row[]): Row[] {
  const known = new Set(unread.map(({ journal_id }) => journal_id))
  const read = opened
    .filter(({ journal_id }) => !known.has(journal_id))
    .map((row) => ({ ...row, is_read: 1 }))
  return [...unread, ...read].toSorted(
    (a, b) => b.release_time.localeCompare(a.release_time) || b.journal_id - a.journal_id,
  )
}

const day = (date: dayjs.Dayjs) => date.format('YYYY-MM-DD')
export const stretches = [
  { value: '1', label: '今天', of: (now = dayjs()) => [day(now), day(now)] },
  {
    value: '2',
    label: '本周',
    of(now = dayjs()) {
      const monday = now.subtract((now.day() + 6) % 7, 'day')
      return [day(monday), day(monday.add(6, 'day'))]
    },
  },
  { value: '3', label: '本月', of: (now = dayjs()) => [day(now.startOf('month')), day(now.endOf('month'))] },
]
