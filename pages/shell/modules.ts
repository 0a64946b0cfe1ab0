import { CHILD_WINDOW_ID_KEYS, MODULE_JUMP_TABLE, MULTI_INSTANCE_COMPONENTS } from '@/core/windows.ts'
import type { Module, LazyView } from '@/kit/module.ts'

/** What the modules declare, and the frame beside them, put together. */
export const modules = Object.values(
  import.meta.glob<Module>('../*/index.ts', { eager: true, import: 'default' }),
)

export const pages = modules.flatMap((module) => module.pages ?? [])
export const keptViews = modules.flatMap((module) => module.kept ?? [])
export const navigationEntries = modules
  .flatMap((module) => module.navigation ?? [])
  .sort((one, other) => one.place - other.place)
/** Lets every module finish what was left when the client ended or the connection was lost. */
export const catchUp = () => modules.forEach((module) => module.catchUp?.())
/** What each child window shows, by the name that its opener gives. */
export const windows: Readonly<Record<string, LazyView>> = Object.assign(
  {},
  ...modules.map((module) => module.windows),
)

for (const { jumps = [], perRecord = {} } of modules) {
  for (const path of jumps) MODULE_JUMP_TABLE[path] = `/home/${path}`
  for (const name of Object.keys(perRecord)) MULTI_INSTANCE_COMPONENTS.add(name)
  Object.assign(CHILD_WINDOW_ID_KEYS, perRecord)
}
