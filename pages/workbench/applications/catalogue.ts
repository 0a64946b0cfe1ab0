import type { AppCatalogue, AppEntry } from '@/core/api/account.ts'
import { resolveAsset } from '@/core/assets.ts'

/** Categories as they are shown, with a shorter name where they head a list. */
export const categories = [
  { key: 'personnel', title: '人事管理' },
  { key: 'attendance', title: '考勤管理' },
  { key: 'approval', title: 'OA审批', short: '审批' },
  { key: 'performance', title: '目标绩效' },
  { key: 'knowledge', title: '知识管理' },
  { key: 'micro', title: '微应用' },
  { key: 'caidan', title: '企业应用' },
] as const
export type Category = (typeof categories)[number]['key']

export interface Applications {
  of: Partial<Record<string, AppEntry[]>>
  all: AppEntry[]
  /** What the person uses every day, in his own order. */
  daily: AppEntry[]
}

/** The catalogue as it is worked with. The company's own forms share one key there, and get one each. */
export function readCatalogue({ all_list, used_list }: AppCatalogue): Applications {
  const own = (entry: AppEntry) =>
    Number(entry.approval_type) === 0 ? { ...entry, field: `${entry.field}_${entry.template_id}` } : entry
  const of = { ...all_list, approval: all_list.approval?.map(own) ?? [] }
  const all = Object.values(of).flat()
  const daily = (used_list ?? '').split(',').flatMap((field) => all.find((one) => one.field === field) ?? [])
  return { of, all, daily }
}

export const entriesNamed = (all: readonly AppEntry[], text: string) => {
  const wanted = text.trim().toLowerCase()
  return wanted ? all.filter(({ field_name }) => field_name.toLowerCase().includes(wanted)) : []
}

/** How an entry looks. */
export const tileOf = ({ field, field_name, icon_path }: AppEntry) => ({
  name: field_name,
  icon: resolveAsset(icon_path, '', true) || resolveAsset(`${field}.png`, 'Dashboard'),
  given: Boolean(icon_path),
  fallback: resolveAsset('list1.png', 'Dashboard'),
})
