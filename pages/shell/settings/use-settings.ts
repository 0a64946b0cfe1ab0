/*
 * Loads the stored settings over a copy of the defaults and hands out a reactive object with a
 * setter. Each call builds its own copy, so a choice made through one isn't seen by another.
 */
import { reactive } from 'vue'
import { getAppSetting, setAppSetting } from '@/core/settings.ts'
import { defaults, type Shown } from './sections.ts'

export type Values = { -readonly [K in Shown]: (typeof defaults)[K] }

/** The person's settings as the page shows them; `set` keeps a choice. */
export function useSettings() {
  const values = reactive({ ...defaults }) as Values
  for (const key of Object.keys(defaults) as Shown[])
    Object.assign(values, { [key]: getAppSetting(key, defaults[key]) })
  return {
    values,
    set<K extends Shown>(key: K, value: Values[K]) {
      // The page's copy changes first, then the choice is stored.
      Object.assign(values, { [key]: value })
      setAppSetting(key, value)
    },
  }
}
export type ShownSettings = ReturnType<typeof useSettings>
