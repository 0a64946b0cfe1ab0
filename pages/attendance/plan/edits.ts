/** Days that somebody edits before he saves them: those of a month, or one day with its hours. It needs no screen. */

/** How the service calls the state in which a day was loaded. */
interface Seen {
  seen?: string
}
export type Days<D> = ReadonlyMap<string, D & Seen>
/** What is different from the loaded days and not yet saved, by their keys. It is never changed, only replaced. */
export type Edits<D> = Days<D>

/** What became of an edit. */
export interface Outcome<D> {
  edits: Edits<D>
  /** Why some of it, or all, was refused. */
  refusals: readonly string[]
}

/** Writes into days; one that is as the service has it is no edit any more. */
export function write<D extends object>(
  days: Days<D>,
  edits: Edits<D>,
  written: readonly (readonly [key: string, day: D])[],
  isSame: (one: D, other: D) => boolean,
): Edits<D> {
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
export function keep<D, L extends D>(
  days: ReadonlyMap<string, L>,
  edits: Edits<D>,
  isMeant: (edit: D, loaded: L) => boolean,
): Edits<D> {
  const left = [...edits].filter(([key, edit]) => {
    const loaded = days.get(key)
    return loaded && isMeant(edit, loaded)
  })
  return left.length === edits.size ? edits : new Map(left)
}

/** Whether others have changed days since they were edited here. */
export const isContested = <D>(days: Days<D>, edits: Edits<D>) =>
  [...edits].some(([key, { seen }]) => seen !== days.get(key)?.seen)
