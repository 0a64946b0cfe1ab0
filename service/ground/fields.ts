/** The named fields of a record. */
export const only = <T extends object>(record: T, names: readonly string[]) =>
  Object.fromEntries(Object.entries(record).filter(([name]) => names.includes(name))) as Partial<T>

/** The names of what has another value than before, as people read it: a number is its digits, and nothing is empty. */
export const changedIn = (now: object, before: object) =>
  Object.entries(now).flatMap(([name, value]) =>
    String(value ?? '') === String((before as Record<string, unknown>)[name] ?? '') ? [] : name,
  )
