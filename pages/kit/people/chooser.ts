import type { ListEntry } from './entry.ts'

/** One line of a chooser, and what can be done with it. */
export interface ChooserRow extends ListEntry {
  key: string | number
  /** Can't be chosen. */
  disabled?: boolean
  /** Chosen for good. */
  locked?: boolean
  /** Holds rows of its own, which "下级" opens. */
  opens?: boolean
}
