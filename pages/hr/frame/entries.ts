/*
 * Turns short rows of texts into the entries of the personnel side menu; each path is also that of
 * a page under `hr`.
 */
import type { SideMenuEntry } from '@/kit/tabs/side-menu.ts'

/**
 * The image of the chosen state comes before the usual one. Rows need all five texts: the `!`
 * marks silence the type check for a missing one.
 */
export const hrEntries: readonly SideMenuEntry[] = [
  ['花名册', 'roster', 'staff_roster', 'icon_left_01_.png', 'icon_left_01.png'],
  ['入职管理', 'entry', 'entry_employee', 'icon_left_02_.png', 'icon_left_02.png'],
  ['转正管理', 'straight', 'become_employee', 'icon_left_3_.png', 'icon_left_03.png'],
  ['异动管理', 'different', 'transfer_employee', 'icon_left_04_.png', 'icon_left_04.png'],
  ['离职管理', 'resign', 'resign_employee', 'icon_left_05_.png', 'icon_left_05.png'],
  ['员工关怀', 'care', 'employee_care', 'icon_left_06_.png', 'icon_left_06.png'],
  ['合同管理', 'contract', 'contract_manage', 'icon_left_07_.png', 'icon_left_07.png'],
].map(([title, path, right, chosen, usual]) => ({
  title: title!,
  path: path!,
  right: right!,
  images: [chosen!, usual!],
}))
