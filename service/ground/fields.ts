/** The named fields of a record. */
export const only = <T extends object>(record: T, names: readonly string[]) =>
  Object.fromEntries(Object.entries(record).filter(([name]) => names.includes(name))) as Partial<T>

/** A number is its digits, and nothing is empty. */
const asRead = (value: unknown): string => {
  if (Array.isArray(value)) return value.map(asRead).join()
  return typeof value === 'object' && value ? JSON.stringify(value) : String(value ?? '')
}
/** The names of what has another value than before, as people read it. */
export const changedIn = (now: object, before: object) =>
  Object.entries(now).flatMap(([name, value]) =>
    asRead(value) === asRead((before as Record<string, unknown>)[name]) ? [] : name,
  )
