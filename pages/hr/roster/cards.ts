import { StaffStatus } from '@/kit/form/hr-options.ts'
import type { Reminder, RosterReply } from './api.ts'
import { everybody, type StaffListQuery } from './query.ts'

/** A number of employees, with what shows just them. */
export interface Card {
  label: string
  count: number
  /** For what is coming: how far ahead it looks. */
  days?: number
  wanted?: Partial<StaffListQuery>
  /** Another page that knows more of it. */
  page?: { path: string; query?: Record<string, string> }
}

type Counts = Pick<
  RosterReply,
  'employee_type_list' | 'employee_status_list' | 'retire_count' | 'expiration_reminder_list'
>
/** Cards made of it take the room that those with the counts will need. */
export const UNCOUNTED: Counts = {
  employee_type_list: { total_count: 0, list: [] },
  employee_status_list: { list: [] },
  retire_count: 0,
  expiration_reminder_list: {
    list: Array.from({ length: 5 }, () => ({ count: 0, days: 30, start_date: '', end_date: '' })),
  },
}

const TYPES = [
  ['全职', 43, 'qz'],
  ['兼职', 44, 'jz'],
  ['实习', 45, 'sx'],
  ['派遣', 46, 'pq'],
  ['外包', 47, 'wb'],
  ['退休返聘', 48, 'txfp'],
] as const

/** The cards above the roster, in their groups: kinds of employees, their state, and what is to be remembered. */
export function cardsOf({
  employee_type_list: types,
  employee_status_list: statuses,
  retire_count,
  expiration_reminder_list: reminders,
}: Counts): Card[][] {
  const inState = (label: string, at: number, status: number): Card => ({
    label,
    count: statuses.list[at]?.count ?? 0,
    wanted: { employee_status: [status] },
  })
  const soon = (label: string, at: number, more: (reminder: Reminder) => Partial<Card>): Card[] => {
    const reminder = reminders.list[at]
    return reminder ? [{ label, count: reminder.count, days: reminder.days, ...more(reminder) }] : []
  }
  const elsewhere =
    (path: string) =>
    ({ start_date, end_date }: Reminder): Partial<Card> => ({
      page: { path, query: { start_date, end_date } },
    })
  return [
    [
      { label: '在职', count: types.total_count, wanted: { mode: 'zz' } },
      ...TYPES.map(([label, employee_type, mode], at) => ({
        label,
        count: types.list[at]?.count ?? 0,
        wanted: { employee_type, mode },
      })),
    ],
    [
      inState('试用期', 1, StaffStatus.probation),
      inState('待离职', 3, StaffStatus.leaving),
      {
        label: '待入职',
        count: statuses.list[0]?.count ?? 0,
        page: { path: 'entry', query: { active: '1' } },
      },
      inState('已离职', 4, StaffStatus.left),
      { label: '已退休', count: retire_count, wanted: { is_retire: 1 } },
    ],
    [
      ...soon('即将生日', 2, ({ days }) => ({ wanted: { expire_birth_days: days } })),
      ...soon('即将转正', 0, elsewhere('straight')),
      ...soon('合同即将到期', 3, elsewhere('contract')),
      ...soon('即将离职', 1, elsewhere('resign')),
      ...soon('即将退休', 4, ({ days }) => ({ wanted: { expire_retire_days: days } })),
    ],
  ]
}

/** Whether the list shows what the card counts, perhaps narrowed further. "在职" is what is shown without another. */
export function isShown({ wanted }: Card, query: StaffListQuery): boolean {
  if (!wanted) return false
  const { mode: _, ...fields } = wanted
  const chosen = Object.entries(fields)
  if (chosen.length)
    return chosen.every(([key, value]) => String(query[key as keyof StaffListQuery]) === String(value))
  const none = everybody()
  const decisive = [
    'employee_type',
    'employee_status',
    'is_retire',
    'expire_birth_days',
    'expire_retire_days',
  ] as const
  return decisive.every((key) => String(query[key]) === String(none[key]))
}
