import type { IconTable } from '../tints.ts'
import settingUp from './settingUp.ts'

/** Image folder to its table of name, icon and tint. A module that needs an image adds a row. */
export const tables: Readonly<Record<string, IconTable>> = { settingUp }
