import { ref, watch } from 'vue'

/** What `useRecord` gives, or a part of it. */
export interface Loaded<T> {
  readonly data?: T
  readonly state: 'none' | 'loading' | 'ready' | 'refused' | 'failed'
  readonly error: string
  reload(): unknown
}

/**
 * A part of a record that was loaded together with others, for a section or a list of its own.
 *
 *     <RecordList :source="partOf(file, ({ info }) => info.staffWork)" … />
 */
export const partOf = <T, P>(whole: Loaded<T>, pick: (data: T) => P): Loaded<P> => ({
  get data() {
    return whole.data === undefined ? undefined : pick(whole.data)
  },
  get state() {
    return whole.state
  },
  get error() {
    return whole.error
  },
  reload: () => whole.reload(),
})

/**
 * Keeps the values of a form up with their record: when somebody else changes that, what hasn't been touched in the form
 * follows, and what has stays as it was written.
 *
 *     const edits = keepUp(values)
 *     watch(() => record, () => edits.follow(valuesOf(fields, record)))
 */
export function keepUp<R extends object>(values: R) {
  const textOf = (key: string, of = values) => JSON.stringify(of[key as keyof R])
  const before = new Map(Object.keys(values).map((key) => [key, textOf(key)]))
  const changed = new Set<string>()
  const isTouched = (key: string) => textOf(key) !== before.get(key)
  return {
    isDirty: () => [...before.keys()].some(isTouched),
    follow(now: R) {
      for (const key of Object.keys(now)) {
        if (textOf(key, now) === before.get(key)) continue
        if (isTouched(key)) changed.add(key)
        else values[key as keyof R] = now[key as keyof R]
        before.set(key, textOf(key, now))
      }
    },
    /** Somebody else has changed it since the person began to. */
    isContested: (key: string) => changed.has(key) && isTouched(key),
  }
}

/** What is being edited, until another record takes the place of the one that was loaded. */
export function useEdited<T>(source: () => Loaded<unknown>) {
  const edited = ref<T>()
  watch(
    () => source().state === 'ready',
    (ready) => ready || (edited.value = undefined),
    { flush: 'sync' },
  )
  return edited
}
