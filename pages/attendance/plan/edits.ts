/** Days that somebody edits before he saves them: those of a month, or one day with its hours. It needs no screen. */

/** How the service calls the state in which a day was loaded. */
export interface Seen {
  seen?: string
}
export type PlanDays<D> = ReadonlyMap<string, D & Seen>
/** What is different from the loaded days and not yet saved, by their keys. It is never changed, only replaced. */
export type PlanEdits<D> = PlanDays<D>

/** What became of an edit. */
export interface EditOutcome<D> {
  edits: PlanEdits<D>
  /** Why some of it, or all, was refused. */
  refusals: readonly string[]
}

/** Writes into days; one that is as the service has it is no edit any more. */
export function writeDays<D extends object>(
  days: PlanDays<D>,
  edits: PlanEdits<D>,
  written: readonly (readonly [key: string, day: D])[],
  isSame: (one: D, other: D) => boolean,
): PlanEdits<D> {
  const all = new Map(edits)
  let isChanged = false
  for (const [key, next] of written) {
    const loaded = days.get(key)!
    const before = all.get(key) ?? loaded
    if (isSame(before, next)) continue
    isChanged = true
    if (isSame(loaded, next)) all.delete(key)
    else all.set(key, { ...next, seen: before.seen })
  }
  return isChanged ? all : edits
}

/** The edits that still mean something over days that were loaded anew. */
export function keepEdits<D, L extends D>(
  days: ReadonlyMap<string, L>,
  edits: PlanEdits<D>,
  isMeant: (edit: D, loaded: L) => boolean,
): PlanEdits<D> {
  const left = [...edits].filter(([key, edit]) => {
    const loaded = days.get(key)
    return loaded && isMeant(edit, loaded)
  })
  return left.length === edits.size ? edits : new Map(left)
}

/** Whether others have changed days since they were edited here. */
export const isContested = <D>(days: PlanDays<D>, edits: PlanEdits<D>) =>
  [...edits].some(([key, { seen }]) => seen !== days.get(key)?.seen)
